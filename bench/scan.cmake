find_package(PkgConfig REQUIRED)
pkg_check_modules(SANE REQUIRED IMPORTED_TARGET sane-backends)
target_link_libraries(bench_scan PRIVATE PkgConfig::SANE)
