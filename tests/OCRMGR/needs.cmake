find_package(Freetype REQUIRED)
target_link_libraries(test_OCRMGR PRIVATE Freetype::Freetype)
add_dependencies(test_OCRMGR module_QVCore_so module_QVLineTest_so module_QVSpHunspell_so module_QVTovan_so module_QVGlimmrok_so module_QVDot_so)
set_tests_properties(OCRMGR PROPERTIES LABELS threads)

# A host that knows only the public headers and opens the library itself.
add_executable(read_page ${folder}/host/read_page.c)
target_include_directories(read_page PRIVATE ${PROJECT_SOURCE_DIR}/Engine/Include)
target_compile_options(read_page PRIVATE -std=c11 -pedantic-errors)
target_link_libraries(read_page PRIVATE ${CMAKE_DL_LIBS})
add_dependencies(read_page qvkit module_QVCore_so module_QVSpHunspell_so)
add_dependencies(test_OCRMGR read_page)
add_test(NAME OCRMGR_host COMMAND read_page $<TARGET_FILE:qvkit> ${folder}/host/lines.png
  "The quick brown fox jumps over the lazy dog in 1642.")
if(QV_SANITIZE) # a forked child has its parent's memory, but not the threads that own it
  set_tests_properties(OCRMGR_host PROPERTIES ENVIRONMENT "ASAN_OPTIONS=detect_leaks=0;TSAN_OPTIONS=die_after_fork=0")
endif()
