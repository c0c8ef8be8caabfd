find_package(PkgConfig REQUIRED)
pkg_check_modules(LEPTONICA REQUIRED IMPORTED_TARGET lept)
target_link_libraries(test_ImgProc PRIVATE PkgConfig::LEPTONICA)
add_dependencies(test_ImgProc module_QVLineTest_so)  # reads lines to tell up from down
