# Warnings, sanitizers, and the faster tools where the machine has them.
if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Release)
endif()

# A warning ends the build only with the compiler that the game is written with: other ones know other warnings.
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION MATCHES "^12\\.")
  set(errors -Werror)
endif()
add_library(strict INTERFACE)  # for our own code only
target_compile_options(strict INTERFACE -Wall -Wextra ${errors} -Wno-missing-field-initializers
                       -Wno-psabi $<$<CXX_COMPILER_ID:GNU>:-Wno-subobject-linkage>)

# The world must come out the same on every machine: no fused or reordered floating point.
add_compile_options(-ffp-contract=off -fno-math-errno)

set(QUARVO_SANITIZE "" CACHE STRING "Sanitizers to build with, as the compiler names them")
if(QUARVO_SANITIZE)
  add_compile_options(-fsanitize=${QUARVO_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${QUARVO_SANITIZE})
endif()

# Work trees share what they compile: paths are looked at from the top of each.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()
