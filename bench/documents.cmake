target_compile_definitions(bench_documents PRIVATE QV_SHARED_PAGES="${PROJECT_SOURCE_DIR}/../shared/pages")
add_dependencies(bench_documents module_QVCore_so module_QVSpHunspell_so all_modules)
