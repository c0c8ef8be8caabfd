find_package(PkgConfig REQUIRED)
pkg_check_modules(LEPTONICA REQUIRED IMPORTED_TARGET lept)
find_package(TIFF REQUIRED)
target_link_libraries(bench_imf PRIVATE TIFF::TIFF PkgConfig::LEPTONICA)
