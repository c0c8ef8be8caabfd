# The converter's reading and writing, without its module.
target_sources(test_ATMTXT PRIVATE ${PROJECT_SOURCE_DIR}/Modules/J3J11T/document.cpp
  ${PROJECT_SOURCE_DIR}/Modules/J3J11T/flow.cpp
  ${PROJECT_SOURCE_DIR}/Modules/J3J11T/text_writer.cpp ${PROJECT_SOURCE_DIR}/Modules/J3J11T/html_writer.cpp)
target_include_directories(test_ATMTXT PRIVATE ${PROJECT_SOURCE_DIR}/Modules/J3J11T)
set_tests_properties(ATMTXT PROPERTIES LABELS threads)
