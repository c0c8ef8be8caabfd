# A host that knows only the public headers and opens the library itself.
add_executable(api_host ${folder}/host/host.c)
target_include_directories(api_host PRIVATE ${PROJECT_SOURCE_DIR}/Engine/Include)
target_compile_options(api_host PRIVATE -std=c11 -pedantic-errors)
target_link_libraries(api_host PRIVATE ${CMAKE_DL_LIBS})
add_dependencies(api_host qvkit)
add_dependencies(test_API api_host)
add_test(NAME API_host COMMAND api_host $<TARGET_FILE:qvkit>)

# The same with an installed copy that nobody may write to; needs everything built.
add_test(NAME installed_host
  COMMAND ${CMAKE_COMMAND} -DBUILD=${CMAKE_BINARY_DIR} -DHOST=$<TARGET_FILE:api_host>
    -DCOMPILER=${CMAKE_CXX_COMPILER} -DSANITIZE=${QV_SANITIZE} -P ${folder}/host/installed.cmake)

# A module to load, with one entry of its own.
add_library(api_module MODULE ${folder}/host/module.c)
set_target_properties(api_module PROPERTIES PREFIX "" OUTPUT_NAME QVApiTest)
target_link_libraries(api_module PRIVATE qvkit)
add_library(api_file_manager MODULE ${folder}/host/file_manager.c)
set_target_properties(api_file_manager PROPERTIES PREFIX "" OUTPUT_NAME ApiTestFileMan)
target_include_directories(api_file_manager PRIVATE ${PROJECT_SOURCE_DIR}/Engine/Include)
add_dependencies(test_API api_module api_file_manager)

set_tests_properties(API PROPERTIES LABELS threads)

# Threads of a host that do not end as usual.
foreach(host thread_ends thread_cancelled)
  add_executable(${host} ${folder}/host/${host}.c)
  target_include_directories(${host} PRIVATE ${PROJECT_SOURCE_DIR}/Engine/Include)
  target_link_libraries(${host} PRIVATE ${CMAKE_DL_LIBS})
  add_dependencies(${host} qvkit module_QVCore_so)
  add_dependencies(test_API ${host})
  add_test(NAME API_${host} COMMAND ${host} $<TARGET_FILE:qvkit> ${folder}/page.tif)
endforeach()
if(QV_SANITIZE) # nobody can wait for a thread whose caller has ended
  set_tests_properties(API_thread_ends PROPERTIES
    ENVIRONMENT "ASAN_OPTIONS=detect_leaks=0;TSAN_OPTIONS=report_thread_leaks=0")
endif()

add_test(NAME API_long_document COMMAND sh ${folder}/host/long_document.sh $<TARGET_FILE:recognize>)
