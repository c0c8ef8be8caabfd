target_include_directories(test_Networks PRIVATE ${PROJECT_SOURCE_DIR}/Modules/Reading)
target_link_libraries(test_Networks PRIVATE networks tesseract lept ${CMAKE_DL_LIBS})
target_compile_definitions(test_Networks PRIVATE QV_MODELS="${QV_MODELS}")
