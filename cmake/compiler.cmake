# How everything is compiled and linked.

find_program(CCACHE ccache)
if(CCACHE)
  # With these settings a second checkout finds the objects of the first, also those made with a precompiled header.
  # The last two spare every file a run of the preprocessor and the hashing of that header's 150 MB. The check that a
  # header is older than the compilation stays on: a rebase during a build would else store objects of the old headers
  # under the new ones, for every checkout.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_SLOPPINESS=pch_defines,time_macros
      CCACHE_DEPEND=1 CCACHE_INODECACHE=1 ${CCACHE})
  add_compile_options(-fpch-preprocess)
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

add_compile_options(-Wall -Wextra)
add_compile_definitions(QT_NO_FOREACH QT_NO_CAST_TO_ASCII QT_NO_NARROWING_CONVERSIONS_IN_CONNECT)

# Rooms are shared libraries, so that packages and plug-ins meet the same registries as the program. These options keep
# calls and thread-local variables as direct as in one static program. Their price: an inline function has another
# address in each room. Programs are compiled alike, which lets them share the precompiled headers.
add_compile_options(-fPIC -fno-semantic-interposition -fvisibility-inlines-hidden -fno-plt -ftls-model=initial-exec)
add_link_options(LINKER:--no-undefined LINKER:-Bsymbolic-functions)

if(SANITIZE STREQUAL "address")
  # Line tables are enough for a report. What address sanitizing or the processor reports anyway is not checked twice:
  # those checks alone would cost a third of the build.
  set(CMAKE_CXX_FLAGS_DEBUG "-Og -g1")
  add_compile_options(-fsanitize=address,undefined -fno-sanitize=vptr,null,alignment,return,object-size
                      -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
elseif(SANITIZE STREQUAL "thread")
  set(CMAKE_CXX_FLAGS_DEBUG "-Og -g1")
  add_compile_options(-fsanitize=thread)
  add_link_options(-fsanitize=thread)
elseif(SANITIZE)
  message(FATAL_ERROR "SANITIZE is address, thread or empty, not ${SANITIZE}")
endif()

# The build tree and the installed tree can both be moved.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib/cement)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
set(CMAKE_INSTALL_RPATH "$ORIGIN/../../lib/cement;$ORIGIN")

# moc reads only sources, so a room need not wait for the rooms below it to be linked.
set(CMAKE_AUTOGEN_ORIGIN_DEPENDS OFF)

# Most of a file's compile time goes into the headers of Qt and the standard library. None of our own headers is
# precompiled: editing one would rebuild everything.
function(add_precompiled name)
  cmake_parse_arguments(PCH "" "" "LINKS;HEADERS" ${ARGN})
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/empty.cpp CONTENT "\n")
  add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/generated/empty.cpp)
  target_link_libraries(${name} PRIVATE ${PCH_LINKS})
  list(TRANSFORM PCH_HEADERS REPLACE "(.+)" "<\\1>")
  target_precompile_headers(${name} PRIVATE ${PCH_HEADERS})
endfunction()
