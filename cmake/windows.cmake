# What Windows shows of the program's file and window: icon, version, manifest.
set(TL_BUILD 14)
set(icon ${CMAKE_BINARY_DIR}/tinkerloft.ico)
add_custom_command(OUTPUT ${icon} COMMAND ${draw_mark} ${CMAKE_SOURCE_DIR}/assets/brand/mark.svg ${icon}
  DEPENDS ${draw_mark} assets/brand/mark.svg VERBATIM)
set(manifest ${CMAKE_SOURCE_DIR}/src/runner/tinkerloft.manifest)
string(REPLACE "." "," version_numbers "${PROJECT_VERSION}.${TL_BUILD}")
configure_file(src/runner/tinkerloft.rc.in tinkerloft.rc @ONLY)
set_source_files_properties(${CMAKE_BINARY_DIR}/tinkerloft.rc PROPERTIES OBJECT_DEPENDS "${icon};${manifest}")
target_sources(tinkerloft PRIVATE ${CMAKE_BINARY_DIR}/tinkerloft.rc ${icon})
set_target_properties(tinkerloft PROPERTIES WIN32_EXECUTABLE ON)
# From within a library the linker would drop them.
target_link_libraries(tinkerloft PRIVATE tl_resources)
