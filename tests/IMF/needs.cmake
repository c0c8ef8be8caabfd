set_tests_properties(IMF PROPERTIES LABELS threads)
add_dependencies(test_IMF module_QVPdf_so)
