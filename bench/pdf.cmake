target_compile_definitions(bench_pdf PRIVATE QV_SHARED_PAGES="${PROJECT_SOURCE_DIR}/../shared/pages")
add_dependencies(bench_pdf module_QVPdf_so)
