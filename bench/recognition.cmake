target_link_libraries(bench_recognition PRIVATE tesseract lept)
target_compile_definitions(bench_recognition PRIVATE QV_SCORE="${PROJECT_SOURCE_DIR}/bench/paper/score.py")
add_dependencies(bench_recognition module_QVCore_so module_QVSpHunspell_so)
