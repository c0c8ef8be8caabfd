target_sources(bench_older_formats PRIVATE ${PROJECT_SOURCE_DIR}/tests/ATMTXT/icf_file.cpp)
target_compile_definitions(bench_older_formats PRIVATE QV_SHARED_PAGES="${PROJECT_SOURCE_DIR}/../shared/pages")
add_dependencies(bench_older_formats all_modules)
