find_package(Freetype REQUIRED)
target_link_libraries(test_OCRMGR PRIVATE Freetype::Freetype)
add_dependencies(test_OCRMGR module_QVCore_so module_QVLineTest_so module_QVSpHunspell_so module_QVTovan_so module_QVGlimmrok_so module_QVDot_so module_QVOmr_so module_QVHandprint_so module_QVBraille_so module_QVMatrix_so module_QVAsian_so)
add_dependencies(test_OCRMGR module_QVBarcode_so module_QVBarcode2D_so)
set_tests_properties(OCRMGR PROPERTIES LABELS threads)
if(NOT QV_SANITIZE)
  set_tests_properties(OCRMGR_votes PROPERTIES RUN_SERIAL ON) # on a busy machine engines come too late to have a say
endif()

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

# Hosts beside engines of the tests' own: a folder with the library, the omnifont engine and these.
set(engines ${QV_BIN}/zone_engines)
add_library(test_handprint_engine MODULE ${folder}/host/handprint_engine.cpp)
set_target_properties(test_handprint_engine PROPERTIES PREFIX "" OUTPUT_NAME QVHandprint2
  LIBRARY_OUTPUT_DIRECTORY ${engines})
target_include_directories(test_handprint_engine PRIVATE ${QV_INTERFACES})
target_link_libraries(test_handprint_engine PRIVATE qvkit)
add_executable(zone_engines ${folder}/host/zone_engines.cpp)
set_target_properties(zone_engines PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${engines}
  BUILD_WITH_INSTALL_RPATH ON INSTALL_RPATH $ORIGIN)
target_compile_definitions(zone_engines PRIVATE DOCTEST_CONFIG_USE_STD_HEADERS
  LINES="${folder}/host/lines.png" ENGINE="${engines}/QVHandprint2.so")
target_link_libraries(zone_engines PRIVATE qvkit doctest::doctest ${CMAKE_DL_LIBS})
add_dependencies(zone_engines test_handprint_engine module_QVCore_so module_QVSpHunspell_so)
add_custom_command(TARGET zone_engines POST_BUILD COMMAND ${CMAKE_COMMAND} -E copy_if_different
  $<TARGET_FILE:qvkit> $<TARGET_FILE:module_QVCore_so> $<TARGET_FILE:module_QVSpHunspell_so> ${engines})
add_dependencies(test_OCRMGR zone_engines)
add_test(NAME OCRMGR_zone_engines COMMAND zone_engines)

# An engine that works before the omnifont engine does.
add_executable(quiet_engine ${folder}/host/quiet_engine.cpp)
target_include_directories(quiet_engine PRIVATE ${QV_INTERFACES})
target_link_libraries(quiet_engine PRIVATE qvkit ${CMAKE_DL_LIBS})
add_dependencies(quiet_engine module_QVAsian_so)
add_dependencies(test_OCRMGR quiet_engine)
add_test(NAME OCRMGR_quiet_engine COMMAND quiet_engine $<TARGET_FILE:module_QVAsian_so>)
if(QV_SANITIZE)
  set_tests_properties(OCRMGR_quiet_engine PROPERTIES ENVIRONMENT "ASAN_OPTIONS=detect_leaks=0")
endif()

# One that uses the engines' picture library, too, but is not linked with it.
add_executable(picture_library ${folder}/host/picture_library.c)
target_link_libraries(picture_library PRIVATE qvkit ${CMAKE_DL_LIBS})
add_dependencies(picture_library module_QVCore_so)
add_dependencies(test_OCRMGR picture_library)
add_test(NAME OCRMGR_picture_library COMMAND picture_library ${folder}/host/lines.png)
if(QV_SANITIZE) # the host leaves its pictures to the system
  set_tests_properties(OCRMGR_picture_library PROPERTIES ENVIRONMENT "ASAN_OPTIONS=detect_leaks=0")
endif()

# Settings, from one process to the next.
add_executable(settings ${folder}/host/settings.cpp)
target_link_libraries(settings PRIVATE qvkit)
add_dependencies(test_OCRMGR settings)

# A plug-in, which knows only the public headers.
add_library(test_plug_in MODULE ${folder}/host/plug_in.cpp)
set_target_properties(test_plug_in PROPERTIES PREFIX "")
target_include_directories(test_plug_in PRIVATE ${QV_INTERFACES})
add_dependencies(test_OCRMGR test_plug_in)
