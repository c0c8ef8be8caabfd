target_compile_definitions(bench_file_row PRIVATE QV_SHARED_PAGES="${PROJECT_SOURCE_DIR}/../shared/pages")
