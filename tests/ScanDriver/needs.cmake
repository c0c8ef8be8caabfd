# The program lies in a folder of its own, with a scripted driver in place of the real one.
set(scripted ${QV_BIN}/scripted)
set_target_properties(test_ScanDriver PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${scripted})
add_library(scripted_driver MODULE ${folder}/driver/driver.cpp)
target_include_directories(scripted_driver PRIVATE ${PROJECT_SOURCE_DIR}/Engine/Include)
set_target_properties(scripted_driver PROPERTIES PREFIX "" OUTPUT_NAME QVScan LIBRARY_OUTPUT_DIRECTORY ${scripted})
add_dependencies(test_ScanDriver scripted_driver)
