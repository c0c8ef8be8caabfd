find_package(PkgConfig REQUIRED)
pkg_check_modules(LEPTONICA REQUIRED IMPORTED_TARGET lept)
target_link_libraries(test_ImgProc PRIVATE PkgConfig::LEPTONICA)
