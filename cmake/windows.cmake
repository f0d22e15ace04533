# Cross build for 32-bit Windows; its programs run under Wine.
set(CMAKE_SYSTEM_NAME Windows)
set(CMAKE_SYSTEM_PROCESSOR x86)
set(CMAKE_C_COMPILER i686-w64-mingw32-gcc-posix)
set(CMAKE_CXX_COMPILER i686-w64-mingw32-g++-posix)
set(CMAKE_RC_COMPILER i686-w64-mingw32-windres)
set(tools ${CMAKE_CURRENT_LIST_DIR}/../tools)
set(CMAKE_CROSSCOMPILING_EMULATOR ${tools}/run32 ${tools}/wine)
set(CMAKE_FIND_ROOT_PATH_MODE_PROGRAM NEVER)
