set_tests_properties(IMF PROPERTIES LABELS threads)
add_dependencies(test_IMF module_QVPdf_so module_QVMrc_so module_QVAwd_so module_QVOrb_so)
find_package(TIFF REQUIRED) # makes layered pages
target_link_libraries(test_IMF PRIVATE TIFF::TIFF)
