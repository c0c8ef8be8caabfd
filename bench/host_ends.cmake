set_target_properties(bench_host_ends PROPERTIES LINK_LIBRARIES qvkit ENABLE_EXPORTS OFF)
target_compile_definitions(bench_host_ends PRIVATE QV_SHARED_PAGES="${PROJECT_SOURCE_DIR}/../shared/pages"
  QV_PAGE="${PROJECT_SOURCE_DIR}/tests/API/page.tif")
add_test(NAME host_ends COMMAND bench_host_ends 27)
set_tests_properties(host_ends PROPERTIES TIMEOUT 600)
