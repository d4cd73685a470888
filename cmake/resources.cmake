# The program's resources: fonts and icons from Debian's packages, and the
# translation tables. An object library, because the linker would drop the
# self-registering resource code from a static one.
set(TL_DEBIAN "" CACHE PATH "On other systems: a folder in which those packages are unpacked")
set(fonts
  ${TL_DEBIAN}/usr/share/fonts/opentype/inter/Inter-Regular.otf
  ${TL_DEBIAN}/usr/share/fonts/opentype/inter/Inter-Medium.otf
  ${TL_DEBIAN}/usr/share/fonts/opentype/inter/Inter-SemiBold.otf
  ${TL_DEBIAN}/usr/share/fonts/opentype/inter/Inter-Bold.otf
  ${TL_DEBIAN}/usr/share/fonts/truetype/material-design-icons-iconfont/MaterialIcons-Regular.ttf)
file(GLOB_RECURSE assets CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} assets/*)

set(qrc "<RCC><qresource prefix=\"/\">\n")
foreach(font IN LISTS fonts)
  if(NOT EXISTS ${font})
    message(FATAL_ERROR "${font} is missing: ./run installs the packages that hold the fonts")
  endif()
  cmake_path(GET font FILENAME name)
  string(APPEND qrc "<file alias=\"fonts/${name}\">${font}</file>\n")
endforeach()
foreach(asset IN LISTS assets)
  string(APPEND qrc "<file alias=\"${asset}\">${CMAKE_SOURCE_DIR}/${asset}</file>\n")
endforeach()
# The terms of what the program ships, as Debian's packages state them.
foreach(package IN ITEMS adb libimobiledevice6 libplist3 libusbmuxd6 fonts-inter fonts-material-design-icons-iconfont libcurl4 libhidapi-hidraw0 libqcoro6core0 libqt6core6
        libqpdf29 libqt6svg6 libssl3 libzip4 libzxing2 zlib1g)
  string(APPEND qrc "<file alias=\"licenses/${package}\">${TL_DEBIAN}/usr/share/doc/${package}/copyright</file>\n")
endforeach()
foreach(license IN ITEMS Apache-2.0 GPL-3 LGPL-2.1 LGPL-3)
  string(APPEND qrc "<file alias=\"licenses/${license}\">${TL_DEBIAN}/usr/share/common-licenses/${license}</file>\n")
endforeach()
# What Qt itself says. It lacks some languages.
file(GLOB tables RELATIVE ${CMAKE_SOURCE_DIR}/assets/l10n assets/l10n/*.json)
foreach(table IN LISTS tables)
  cmake_path(GET table STEM language)
  set(texts ${TL_DEBIAN}/usr/share/qt6/translations/qtbase_${language}.qm)
  if(EXISTS ${texts})
    string(APPEND qrc "<file alias=\"qt/qtbase_${language}.qm\">${texts}</file>\n")
  elseif(language STREQUAL "de")
    message(FATAL_ERROR "${texts} is missing: ./run installs the package that holds it")
  endif()
endforeach()
# The brand mark is kept as a drawing; documents and windows want a picture.
set(mark ${CMAKE_BINARY_DIR}/mark.png)
if(CMAKE_CROSSCOMPILING)
  set(draw_mark ${CMAKE_SOURCE_DIR}/build/release/draw_mark)  # ./windows builds it
else()
  set(draw_mark draw_mark)
  add_executable(draw_mark tools/draw_mark.cpp)
  target_link_libraries(draw_mark PRIVATE Qt6::Svg)
endif()
add_custom_command(OUTPUT ${mark} COMMAND ${draw_mark} ${CMAKE_SOURCE_DIR}/assets/brand/mark.svg ${mark}
  DEPENDS ${draw_mark} assets/brand/mark.svg VERBATIM)
add_custom_target(brand_mark DEPENDS ${mark})
string(APPEND qrc "<file alias=\"assets/brand/mark.png\">${mark}</file>\n")
if(WIN32)
  string(APPEND qrc "<file alias=\"qt/etc/qt.conf\">${CMAKE_SOURCE_DIR}/cmake/windows_qt.conf</file>\n")
endif()
string(APPEND qrc "</qresource></RCC>\n")
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/tinkerloft.qrc CONTENT "${qrc}" @ONLY)

add_library(tl_resources OBJECT ${CMAKE_BINARY_DIR}/tinkerloft.qrc)
add_dependencies(tl_resources brand_mark)
set_target_properties(tl_resources PROPERTIES AUTOGEN_TARGET_DEPENDS ${mark} AUTORCC ON AUTOMOC OFF LINKER_LANGUAGE CXX)
target_link_libraries(tl_resources PRIVATE Qt6::Core)
