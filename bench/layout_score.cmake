target_sources(bench_layout_score PRIVATE layout_score/copies.cpp layout_score/scores.cpp layout_score/truth.cpp
  layout_score/zones.cpp)
target_include_directories(bench_layout_score PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
target_link_libraries(bench_layout_score PRIVATE tesseract lept)
