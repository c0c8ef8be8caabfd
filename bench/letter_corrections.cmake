# A host with the library, whose engine finds the functions of this program.
set(host ${PROJECT_SOURCE_DIR}/examples)
target_sources(bench_letter_corrections PRIVATE ${host}/languages.cpp ${host}/photograph.cpp ${host}/resolution.cpp)
set_target_properties(bench_letter_corrections PROPERTIES LINK_LIBRARIES qvkit)
target_include_directories(bench_letter_corrections PRIVATE ${PROJECT_SOURCE_DIR}/Modules/Reading ${QV_INTERFACES})
add_dependencies(bench_letter_corrections module_QVCore_so module_QVLineTest_so module_QVSpHunspell_so)
add_test(NAME letter_corrections COMMAND bench_letter_corrections --without read_colons_between_figures
  ${PROJECT_SOURCE_DIR}/tests/OCRMGR/colons.png)
set_tests_properties(letter_corrections PROPERTIES PASS_REGULAR_EXPRESSION "11:42 -> 11242")
