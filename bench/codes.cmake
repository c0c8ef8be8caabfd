find_package(PkgConfig REQUIRED)
pkg_check_modules(ZBAR REQUIRED IMPORTED_TARGET zbar)
target_link_libraries(bench_codes PRIVATE PkgConfig::ZBAR lept)
add_dependencies(bench_codes module_QVBarcode_so module_QVBarcode2D_so)
