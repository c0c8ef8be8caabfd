find_package(PkgConfig REQUIRED)
pkg_check_modules(LEPTONICA REQUIRED IMPORTED_TARGET lept)
target_link_libraries(bench_views PRIVATE PkgConfig::LEPTONICA)
