target_link_libraries(test_Networks PRIVATE networks tesseract lept ${CMAKE_DL_LIBS})
target_compile_definitions(test_Networks PRIVATE QV_MODELS="${QV_MODELS}")
