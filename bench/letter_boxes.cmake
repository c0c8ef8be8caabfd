find_package(PkgConfig REQUIRED)
pkg_check_modules(POPPLER_CPP REQUIRED IMPORTED_TARGET poppler-cpp)
target_link_libraries(bench_letter_boxes PRIVATE PkgConfig::POPPLER_CPP lept)
