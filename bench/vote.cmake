find_package(PkgConfig REQUIRED)
pkg_check_modules(EDLIB REQUIRED IMPORTED_TARGET edlib-1)
target_link_libraries(bench_vote PRIVATE PkgConfig::EDLIB)
