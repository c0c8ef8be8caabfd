add_dependencies(test_Scan module_QVScan_so)
if(QV_SANITIZE) # SANE's drivers keep memory when they are unloaded; test_ScanDriver watches our own
  set_tests_properties(Scan PROPERTIES ENVIRONMENT
    "ASAN_OPTIONS=detect_odr_violation=0:intercept_tls_get_addr=0:detect_leaks=0")
endif()
