target_sources(bench_older_formats PRIVATE ${PROJECT_SOURCE_DIR}/tests/ATMTXT/icf_file.cpp)
add_dependencies(bench_older_formats all_modules)
