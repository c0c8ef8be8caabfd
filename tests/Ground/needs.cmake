add_dependencies(test_Ground api_module)
set_tests_properties(Ground PROPERTIES LABELS threads)
