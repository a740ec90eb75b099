# Compiler, linker and libraries: what holds for every target.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)

# Every compiler start asks the shared compiler cache first, and then takes one of the user's build slots.
set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/cmake/compile)
set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/cmake/compile)

add_compile_options(
	-Wall -Wextra -Werror
	-Wno-unused-parameter -Wno-missing-field-initializers -Wno-invalid-offsetof
	-fno-gnu-unique                              # or a library never really unloads
	-fno-strict-aliasing                         # reflected memory is read by type descriptions
	-fno-semantic-interposition
	-fno-lifetime-dse                            # objects are constructed in zeroed memory that already holds their class and name
	-ffile-prefix-map=${CMAKE_SOURCE_DIR}=.      # checkouts share the compiler cache
	$<$<COMPILE_LANGUAGE:CXX>:-Wno-class-memaccess>)
add_link_options(-fuse-ld=mold -Wl,--no-undefined)

set(TESSELLARIS_SANITIZER "" CACHE STRING "address or thread")
if(TESSELLARIS_SANITIZER)
	# The compiler loses track of values between the sanitizer's own instructions.
	add_compile_options(-fsanitize=${TESSELLARIS_SANITIZER} -fno-omit-frame-pointer -Wno-maybe-uninitialized)
	if(TESSELLARIS_SANITIZER MATCHES undefined)
		add_compile_options(-fno-sanitize=vptr)	# objects have their name and class before their constructor runs
	endif()
	add_link_options(-fsanitize=${TESSELLARIS_SANITIZER})
	add_compile_definitions(WITH_SANITIZER=1)
endif()

find_package(Threads REQUIRED)
find_package(ZLIB REQUIRED)
find_package(OpenSSL REQUIRED)
find_package(ICU REQUIRED COMPONENTS uc i18n)
find_package(CURL 7.85 REQUIRED)
find_package(nlohmann_json REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(Bullet REQUIRED IMPORTED_TARGET bullet-float64)

# Recast brings no description of itself for CMake.
find_path(Recast_INCLUDE_DIR DetourNavMesh.h PATH_SUFFIXES recastnavigation REQUIRED)
find_library(Recast_LIBRARY Recast REQUIRED)
find_library(Detour_LIBRARY Detour REQUIRED)
add_library(Recast INTERFACE IMPORTED)
target_include_directories(Recast INTERFACE ${Recast_INCLUDE_DIR})
target_link_libraries(Recast INTERFACE ${Recast_LIBRARY} ${Detour_LIBRARY})
