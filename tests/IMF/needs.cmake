set_tests_properties(IMF PROPERTIES LABELS threads)
