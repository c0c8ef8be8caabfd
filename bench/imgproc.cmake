find_package(PkgConfig REQUIRED)
pkg_check_modules(LEPTONICA REQUIRED IMPORTED_TARGET lept)
target_link_libraries(bench_imgproc PRIVATE PkgConfig::LEPTONICA)
target_include_directories(bench_imgproc PRIVATE ${PROJECT_SOURCE_DIR}/tests)
