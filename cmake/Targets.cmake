option(QUARVO_JOIN "Compile the sources of each folder as one" ON)

function(quarvo_sources out)
  set(all "")
  foreach(folder ${ARGN})
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
    list(APPEND all ${found})
  endforeach()
  set(${out} ${all} PARENT_SCOPE)
endfunction()

# Replaces the sources of each folder by one that includes them all, because most of the time goes into their headers.
# File-local names must then differ within a folder. The presets debug and asan compile each source by itself, and
# so find includes that are missing. The joined files name no absolute path: all work trees find them in the cache.
function(quarvo_join list)
  if(NOT QUARVO_JOIN)
    return()
  endif()
  set(folders "")
  foreach(source ${${list}})
    cmake_path(GET source PARENT_PATH folder)
    cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${CMAKE_SOURCE_DIR})
    string(REGEX REPLACE "^src/" "" included "${folder}")
    cmake_path(GET source FILENAME name)
    list(APPEND folders ${folder})
    string(APPEND text_${folder} "#include \"${included}/${name}\"\n")
  endforeach()
  list(REMOVE_DUPLICATES folders)
  set(joined "")
  foreach(folder ${folders})
    set(file ${CMAKE_BINARY_DIR}/joined/${folder}.cpp)
    file(CONFIGURE OUTPUT ${file} CONTENT "${text_${folder}}" @ONLY)
    list(APPEND joined ${file})
  endforeach()
  set(${list} ${joined} PARENT_SCOPE)
endfunction()

# ALONE after the name: each source is compiled by itself; WITHOUT: a folder among them that belongs to another library.
function(quarvo_library name)
  cmake_parse_arguments(PARSE_ARGV 1 with "ALONE" "WITHOUT" "")
  quarvo_sources(sources ${with_UNPARSED_ARGUMENTS})
  list(FILTER sources EXCLUDE REGEX "/Main\\.cpp$")
  if(with_WITHOUT)
    list(FILTER sources EXCLUDE REGEX "/${with_WITHOUT}/")
  endif()
  if(NOT with_ALONE)
    quarvo_join(sources)
  endif()
  if(NOT sources)
    file(WRITE ${CMAKE_BINARY_DIR}/${name}_empty.cpp "")
    set(sources ${CMAKE_BINARY_DIR}/${name}_empty.cpp)
  endif()
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
  target_link_libraries(${name} PRIVATE strict)
endfunction()

# Builds a library's sources a second time, for processors with AVX2 and its like (x86-64-v3), and adds them to it as one
# object whose only visible name is `entry`. Everything else in there is hidden, or the linker, which keeps one copy of
# an inline function, could give the wide one to code that runs everywhere. `once`: sources that exist once, such as
# owners of memory. Sanitizers, which look at names, see the plain build alone.
function(quarvo_wide_build library entry once)
  if(QUARVO_SANITIZE OR NOT CMAKE_SYSTEM_PROCESSOR MATCHES "x86_64|AMD64" OR NOT CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    return()
  endif()
  get_target_property(sources ${library} SOURCES)
  list(FILTER sources EXCLUDE REGEX "/(${once})\\.cpp$")
  add_library(${library}_wide OBJECT ${sources})
  target_link_libraries(${library}_wide PRIVATE $<TARGET_PROPERTY:${library},LINK_LIBRARIES>)
  target_include_directories(${library}_wide PRIVATE ${CMAKE_SOURCE_DIR}/src)
  target_compile_options(${library}_wide PRIVATE -march=x86-64-v3 -fno-gnu-unique)
  target_compile_definitions(${library}_wide PRIVATE QEL_IS_WIDE_BUILD)

  set(joined ${CMAKE_BINARY_DIR}/${library}_wide)
  add_custom_command(
    OUTPUT ${joined}.o
    COMMAND ${CMAKE_LINKER} -r --force-group-allocation -o ${joined}_open.o $<TARGET_OBJECTS:${library}_wide>
    COMMAND ${CMAKE_OBJCOPY} --keep-global-symbol=${entry} ${joined}_open.o ${joined}.o
    DEPENDS $<TARGET_OBJECTS:${library}_wide>
    COMMAND_EXPAND_LISTS VERBATIM)
  # Linked by programs, not a part of the library: whatever uses the library would wait for it before it is compiled.
  add_custom_target(${library}_wide_joined DEPENDS ${joined}.o)
  target_link_libraries(${library} INTERFACE ${joined}.o)
  target_compile_definitions(${library} PRIVATE QEL_HAS_WIDE_BUILD)
endfunction()

# Defines `name` as a text that changes with any source of the folder.
function(quarvo_version_of_sources library name folder)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*)
  set(all "")
  foreach(source ${sources})
    file(SHA256 ${source} hash)
    string(APPEND all ${hash})
  endforeach()
  string(SHA256 all "${all}")
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${sources})
  target_compile_definitions(${library} PRIVATE ${name}="${all}")
endfunction()

function(quarvo_program name main)
  add_executable(${name} ${main})
  target_link_libraries(${name} PRIVATE strict)
endfunction()

# Tests run once after each compilation.
function(quarvo_compile_fast target)
  target_compile_options(${target} PRIVATE $<$<CONFIG:Release>:-O1>)
endfunction()

# The main() of all test programs, which fails tests on error lines they did not announce.
function(quarvo_test_support)
  quarvo_sources(sources tests/support)
  list(FILTER sources EXCLUDE REGEX "/Folders\\.cpp$|/support/game/")
  quarvo_join(sources)
  set(folders ${CMAKE_SOURCE_DIR}/tests/support/Folders.cpp)  # the only source that knows where the project lies
  set_property(SOURCE ${folders} PROPERTY COMPILE_DEFINITIONS QUARVO_SOURCE_DIR="${CMAKE_SOURCE_DIR}"
               QUARVO_ASSET_DIR="${CMAKE_BINARY_DIR}/assets")
  add_library(test_support STATIC ${sources} ${folders})
  target_include_directories(test_support PRIVATE ${CMAKE_SOURCE_DIR})
  target_link_libraries(test_support PRIVATE strict engine GTest::gtest)
  quarvo_compile_fast(test_support)
  add_dependencies(test_support copied_assets)
endfunction()

# Sources that only tests of the game need: whole games, and players in them.
function(quarvo_game_test_support)
  quarvo_sources(sources tests/support/game)
  quarvo_join(sources)
  add_library(game_test_support STATIC ${sources})
  target_include_directories(game_test_support PRIVATE ${CMAKE_SOURCE_DIR})
  target_link_libraries(game_test_support PRIVATE strict GTest::gtest PUBLIC attic)
  quarvo_compile_fast(game_test_support)
endfunction()

# One test program a folder, mirroring src/. A folder without tests has no program.
function(quarvo_tests folder)
  quarvo_sources(sources tests/${folder})
  if(NOT sources)
    return()
  endif()
  quarvo_join(sources)
  add_executable(test_${folder} ${sources})
  target_include_directories(test_${folder} PRIVATE ${CMAKE_SOURCE_DIR})
  target_link_libraries(test_${folder} PRIVATE strict ${ARGN} test_support GTest::gtest GTest::gmock)
  quarvo_compile_fast(test_${folder})
  add_test(NAME ${folder} COMMAND test_${folder} --gtest_brief=1)
endfunction()

# benchmarks/ holds one program: registered benchmarks (Google Benchmark) and named scenes share it.
function(quarvo_benchmarks)
  quarvo_sources(sources benchmarks)
  if(NOT sources)
    return()
  endif()
  quarvo_join(sources)
  add_executable(quarvo_bench ${sources})
  target_include_directories(quarvo_bench PRIVATE ${CMAKE_SOURCE_DIR})
  target_link_libraries(quarvo_bench PRIVATE strict ${ARGN} benchmark::benchmark)
endfunction()
