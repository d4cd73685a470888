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
set(late_libraries "")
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
    # The linker loads late only what it knows from a library of its own kind. The tables of MinGW's kind lie in memory
    # that must not be written: the first call ends the program.
    set(late ${CMAKE_BINARY_DIR}/lib${name}_late.a)
    execute_process(COMMAND lld-link-19 /lib /machine:x64 /def:${CMAKE_BINARY_DIR}/${name}.def /out:${late}
      COMMAND_ERROR_IS_FATAL ANY)
    list(APPEND late_libraries ${late} LINKER:--delayload=${library}.dll)
  endforeach()
endif()

# Also for the tests of its screens, so that they run what the shops get.
function(tl_link_like_program target)
  # Before all others: the linker takes a function from where it is named first.
  target_link_options(${target} PRIVATE ${late_libraries})
  target_link_libraries(${target} PRIVATE $<$<BOOL:${MINGW}>:delayimp>)
  if(MINGW)
    target_sources(${target} PRIVATE ${CMAKE_SOURCE_DIR}/src/runner/jump.cpp)
    target_link_options(${target} PRIVATE LINKER:--wrap=_setjmp)
  endif()
endfunction()
tl_link_like_program(tinkerloft)
