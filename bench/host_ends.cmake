set_target_properties(bench_host_ends PROPERTIES LINK_LIBRARIES qvkit ENABLE_EXPORTS OFF)
add_test(NAME host_ends COMMAND bench_host_ends 27)
set_tests_properties(host_ends PROPERTIES TIMEOUT 600)
