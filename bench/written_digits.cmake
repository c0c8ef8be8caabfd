add_dependencies(bench_written_digits module_QVHandprint_so)
target_sources(bench_written_digits PRIVATE ${CMAKE_SOURCE_DIR}/Modules/Handprint/varied_digits.cpp)
target_include_directories(bench_written_digits PRIVATE ${CMAKE_SOURCE_DIR}/Modules/Handprint ${QV_INTERFACES})
target_link_libraries(bench_written_digits PRIVATE lept)
