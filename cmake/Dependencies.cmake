# Everything comes from the distribution's packages; scripts/install lists them.
find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
find_package(glm REQUIRED)  # this one and the next are only headers
find_package(nlohmann_json REQUIRED)

pkg_check_modules(SDL2 REQUIRED IMPORTED_TARGET sdl2)
pkg_check_modules(X11 REQUIRED IMPORTED_TARGET x11)
pkg_check_modules(WAYLAND REQUIRED IMPORTED_TARGET wayland-client)
pkg_check_modules(EPOXY REQUIRED IMPORTED_TARGET epoxy)
pkg_check_modules(EGL REQUIRED IMPORTED_TARGET egl)
pkg_check_modules(HTTPLIB REQUIRED IMPORTED_TARGET cpp-httplib)
pkg_check_modules(CURL REQUIRED libcurl)  # its headers; the game loads the library itself
pkg_check_modules(FREETYPE REQUIRED IMPORTED_TARGET freetype2)
pkg_check_modules(HARFBUZZ REQUIRED IMPORTED_TARGET harfbuzz)
pkg_check_modules(FRIBIDI REQUIRED IMPORTED_TARGET fribidi)
pkg_check_modules(UNIBREAK REQUIRED IMPORTED_TARGET libunibreak)
pkg_check_modules(THAI REQUIRED IMPORTED_TARGET libthai)
pkg_check_modules(PUGIXML REQUIRED IMPORTED_TARGET pugixml)
pkg_check_modules(ZSTD REQUIRED IMPORTED_TARGET libzstd)
pkg_check_modules(LZ4 REQUIRED IMPORTED_TARGET liblz4)
pkg_check_modules(ZLIB REQUIRED IMPORTED_TARGET zlib)
pkg_check_modules(CRYPTO REQUIRED IMPORTED_TARGET libcrypto)
pkg_check_modules(LIBZIP REQUIRED IMPORTED_TARGET libzip)
pkg_check_modules(PNG REQUIRED IMPORTED_TARGET libpng)
pkg_check_modules(TURBOJPEG REQUIRED IMPORTED_TARGET libturbojpeg)
pkg_check_modules(OPENAL REQUIRED IMPORTED_TARGET openal)
pkg_check_modules(VORBISFILE REQUIRED IMPORTED_TARGET vorbisfile)
pkg_check_modules(VORBISENC REQUIRED IMPORTED_TARGET vorbisenc vorbis ogg)
pkg_check_modules(EBUR128 REQUIRED IMPORTED_TARGET libebur128)

add_library(glm_headers INTERFACE)
target_compile_definitions(glm_headers INTERFACE GLM_FORCE_LEFT_HANDED GLM_FORCE_XYZW_ONLY)

add_library(engine_deps INTERFACE)
target_link_libraries(engine_deps INTERFACE PkgConfig::SDL2 PkgConfig::X11 PkgConfig::WAYLAND PkgConfig::EPOXY PkgConfig::EGL
                      PkgConfig::FREETYPE PkgConfig::HARFBUZZ PkgConfig::FRIBIDI PkgConfig::UNIBREAK PkgConfig::THAI PkgConfig::PUGIXML PkgConfig::ZLIB PkgConfig::LIBZIP
                      PkgConfig::CRYPTO PkgConfig::PNG PkgConfig::TURBOJPEG
                      PkgConfig::OPENAL PkgConfig::VORBISFILE)
add_library(common_deps INTERFACE)
target_link_libraries(common_deps INTERFACE PkgConfig::CRYPTO Threads::Threads)
add_library(native_deps INTERFACE)
target_link_libraries(native_deps INTERFACE PkgConfig::ZSTD)
add_library(game_deps INTERFACE)
target_link_libraries(game_deps INTERFACE PkgConfig::PUGIXML PkgConfig::LZ4 PkgConfig::ZLIB PkgConfig::CRYPTO
                      PkgConfig::LIBZIP)
add_library(sound_tool_deps INTERFACE)
target_link_libraries(sound_tool_deps INTERFACE PkgConfig::VORBISFILE PkgConfig::VORBISENC PkgConfig::EBUR128
                      PkgConfig::CRYPTO PkgConfig::PNG)
