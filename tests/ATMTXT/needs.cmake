# The converter's reading and writing, without its module.
file(GLOB converter CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/Modules/J3J11T/*.cpp
  ${PROJECT_SOURCE_DIR}/Modules/documents/*.cpp)
list(FILTER converter EXCLUDE REGEX "/converter.cpp$")
target_sources(test_ATMTXT PRIVATE ${converter})
target_include_directories(test_ATMTXT PRIVATE ${PROJECT_SOURCE_DIR}/Modules/J3J11T
  ${PROJECT_SOURCE_DIR}/Modules/documents)
add_dependencies(test_ATMTXT module_J3J11T_DLN module_QVSpHunspell_so)
set_tests_properties(ATMTXT PROPERTIES LABELS threads)
find_package(PkgConfig REQUIRED)
pkg_check_modules(CAIRO REQUIRED IMPORTED_TARGET cairo-pdf cairo-ft)
target_link_libraries(test_ATMTXT PRIVATE PkgConfig::CAIRO child_process)
