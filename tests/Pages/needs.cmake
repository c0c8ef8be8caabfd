find_package(Freetype REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(LEPTONICA REQUIRED IMPORTED_TARGET lept)
target_sources(test_Pages PRIVATE ${CMAKE_CURRENT_SOURCE_DIR}/OCRMGR/typeset.cpp)
target_link_libraries(test_Pages PRIVATE Freetype::Freetype PkgConfig::LEPTONICA)
add_dependencies(test_Pages recognize all_modules)
set_tests_properties(Pages PROPERTIES COST 10)

# A host that edits pages between reading and writing them.
add_executable(edited_pages ${folder}/host/edited_pages.cpp)
target_include_directories(edited_pages PRIVATE ${QV_INTERFACES})
target_compile_definitions(edited_pages PRIVATE QV_PAGES="${tests}/Pages/set")
target_link_libraries(edited_pages PRIVATE qvkit)
add_dependencies(edited_pages all_modules)
add_dependencies(test_Pages edited_pages)
add_test(NAME Pages_edited COMMAND edited_pages WORKING_DIRECTORY ${QV_BIN})
if(QV_SANITIZE) # engines keep a little for threads that may still read when the program ends
  set_tests_properties(Pages_edited PROPERTIES ENVIRONMENT
    "ASAN_OPTIONS=detect_leaks=0:detect_odr_violation=0:intercept_tls_get_addr=0")
endif()
