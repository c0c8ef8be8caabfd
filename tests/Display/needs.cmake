add_dependencies(test_Display qv-viewer)
set_tests_properties(Display PROPERTIES LABELS threads)
