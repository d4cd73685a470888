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

# Windows' "N" editions lack these libraries, which only cameras need. They are loaded when they are first
# called; ui/shared/camera.cpp asks before whether they are there.
if(MINGW)
  foreach(library IN ITEMS MF MFPlat MFReadWrite EVR)
    string(TOLOWER ${library} name)
    find_library(${library}_LIBRARY ${name} REQUIRED)
    execute_process(COMMAND ${CMAKE_NM} --defined-only --extern-only ${${library}_LIBRARY}
      OUTPUT_VARIABLE symbols ERROR_QUIET COMMAND_ERROR_IS_FATAL ANY)
    string(REGEX MATCHALL " T [^\n]+" functions "${symbols}")
    list(TRANSFORM functions REPLACE " T " "")
    list(JOIN functions "\n" functions)
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/${name}.def CONTENT "LIBRARY ${library}.dll\nEXPORTS\n${functions}\n" @ONLY)
    set(late ${CMAKE_BINARY_DIR}/lib${name}_late.a)
    execute_process(COMMAND x86_64-w64-mingw32-dlltool --input-def ${CMAKE_BINARY_DIR}/${name}.def --output-delaylib ${late}
      COMMAND_ERROR_IS_FATAL ANY)
    # Before all others: the linker takes a function from where it is named first.
    target_link_options(tinkerloft PRIVATE ${late})
  endforeach()
  target_link_libraries(tinkerloft PRIVATE delayimp)
endif()
