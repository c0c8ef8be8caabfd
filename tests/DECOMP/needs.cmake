target_link_libraries(test_DECOMP PRIVATE lept)
