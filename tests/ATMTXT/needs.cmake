# The converter's reading and writing, without its module. The reader of result files is among the rooms' objects already.
file(GLOB pdf CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/Modules/J3J11T/pdf/*.cpp)
target_sources(test_ATMTXT PRIVATE ${pdf} $<TARGET_OBJECTS:documents>
  $<FILTER:$<TARGET_OBJECTS:result_documents>,EXCLUDE,ATMTXT/reader>)
target_include_directories(test_ATMTXT PRIVATE ${PROJECT_SOURCE_DIR}/Modules/J3J11T
  ${PROJECT_SOURCE_DIR}/Modules/documents)
add_dependencies(test_ATMTXT module_J3J11T_DLN module_W4W01T_DLN module_W4W02T_DLN module_W4W19T_DLN module_W4W21T_DLN
  module_W4W108T_DLN module_W4W701T_DLN module_QVSpHunspell_so)
set_tests_properties(ATMTXT PROPERTIES LABELS threads)
find_package(PkgConfig REQUIRED)
pkg_check_modules(CAIRO REQUIRED IMPORTED_TARGET cairo-pdf cairo-ft)
target_link_libraries(test_ATMTXT PRIVATE PkgConfig::CAIRO child_process)
# Converters that write down how they are called; they lie apart, where no host looks for converters.
foreach(recorder recorder direct_recorder)
  add_library(${recorder} MODULE ${CMAKE_CURRENT_SOURCE_DIR}/ATMTXT/recorder/recorder.cpp)
  target_include_directories(${recorder} PRIVATE ${QV_INTERFACES})
  set_target_properties(${recorder} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${CMAKE_CURRENT_BINARY_DIR})
  add_dependencies(test_ATMTXT ${recorder})
endforeach()
target_compile_definitions(direct_recorder PRIVATE DIRECT)
target_compile_definitions(test_ATMTXT PRIVATE QV_RECORDER="$<TARGET_FILE:recorder>"
  QV_DIRECT_RECORDER="$<TARGET_FILE:direct_recorder>")
