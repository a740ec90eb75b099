# How a library, a program, a test area and a benchmark come about. Sources are found by pattern: nobody keeps lists.

# add_module(Name [REFLECTED] FOLDERS ... LINK ... PRIVATE_LINK ...)
#   REFLECTED  the header tool describes its types
function(add_module module)
	cmake_parse_arguments(arg "REFLECTED" "" "FOLDERS;LINK;PRIVATE_LINK" ${ARGN})

	add_library(${module} SHARED ${CMAKE_SOURCE_DIR}/cmake/Empty.cpp)
	foreach(folder ${arg_FOLDERS})
		file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/Private/*.cpp)
		target_sources(${module} PRIVATE ${sources})
		if(IS_DIRECTORY ${CMAKE_SOURCE_DIR}/${folder}/Public)
			target_include_directories(${module} PUBLIC ${folder}/Public)
		endif()
		if(IS_DIRECTORY ${CMAKE_SOURCE_DIR}/${folder}/Private)
			target_include_directories(${module} PRIVATE ${folder}/Private)
		endif()
		get_filename_component(name ${folder} NAME)
		string(TOUPPER ${name} name)
		target_compile_definitions(${module} PUBLIC "${name}_API=__attribute__((visibility(\"default\")))")
	endforeach()
	target_compile_definitions(${module} PRIVATE UE_MODULE_NAME="${module}")
	target_link_libraries(${module} PUBLIC ${arg_LINK} Threads::Threads PRIVATE ${arg_PRIVATE_LINK} ${CMAKE_DL_LIBS})

	if(arg_REFLECTED)
		reflect_module(${module} FOLDERS ${arg_FOLDERS} LINK ${arg_LINK})
	endif()
endfunction()

# add_game_module(Name LINK ...): the library of the folder Source/Name. It exports only what its API macro marks.
function(add_game_module module)
	add_module(${module} REFLECTED FOLDERS Source/${module} ${ARGN})
	set_target_properties(${module} PROPERTIES CXX_VISIBILITY_PRESET hidden)
	precompile_headers(${module} PRIVATE ${GAME_PRECOMPILED_HEADERS})
	merge_sources(${module})
	check_sources(${module} refuse-stand-in-names StandInNames.txt Source/${module})
endfunction()

# check_sources(Module check list folder): fails the module's build where the program cmake/check finds fault with the folder's code.
function(check_sources module check list folder)
	file(GLOB_RECURSE files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.h ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
	set(stamp ${CMAKE_BINARY_DIR}/${module}.${check}.stamp)
	add_custom_command(
		OUTPUT ${stamp}
		COMMAND cmake/${check} cmake/${list} ${folder}
		COMMAND ${CMAKE_COMMAND} -E touch ${stamp}
		DEPENDS ${files} ${CMAKE_SOURCE_DIR}/cmake/${list} ${CMAKE_SOURCE_DIR}/cmake/${check}
		WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
		COMMENT "Checking ${folder} with ${check}"
		VERBATIM)
	target_sources(${module} PRIVATE ${stamp})
endfunction()

# add_program(Name [LIBRARY...]): the program of the folder Programs/Name. It links the engine and these libraries, and loads the other modules when it runs.
function(add_program name)
	file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/Programs/${name}/*.cpp)
	if(NOT sources)
		return()
	endif()
	add_executable(${name} ${sources})
	target_link_libraries(${name} PRIVATE Engine ${ARGN})
	add_dependencies(${name} Tessellaris SampleContent DedicatedServer)
endfunction()

# Test programs spend their time in the libraries, so their own code is not worth optimising. -fPIC lets them use a library's precompiled header.
set(TEST_COMPILE_OPTIONS -O0 -fPIC)

# Each folder Tests/Room/Area is an area with a program of its own, run in shards. An area links everything, unless its file "links"
# names less (the lowest areas must build while the upper libraries do not); a file "needs" names what else must be built for it,
# and a file "shards" gives the number of processes.
# Programs are named after their areas, so no two rooms may have an area of the same name.
# Headers of tests may declare reflected types, like any module.
function(add_test_areas)
	file(GLOB folders CONFIGURE_DEPENDS LIST_DIRECTORIES true RELATIVE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/Tests/*/*)
	list(FILTER folders EXCLUDE REGEX "^Tests/Support/")
	set(outside ${folders})
	list(FILTER outside INCLUDE REGEX "\\.cpp$")
	if(outside)
		list(JOIN outside " " outside)
		message(FATAL_ERROR "Tests lie in folders Tests/Room/Area, so these would never run: ${outside}")
	endif()

	file(GLOB_RECURSE support CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/Tests/Support/*.cpp)
	if(support)
		add_library(TestSupport SHARED ${support})
		target_include_directories(TestSupport PUBLIC Tests/Support)
		target_link_libraries(TestSupport PUBLIC Tessellaris SampleContent DedicatedServer GTest::gtest GTest::gmock)
		reflect_module(TestSupport FOLDERS Tests/Support LINK Tessellaris SampleContent DedicatedServer)
	endif()

	# All areas that use the fixtures share one precompiled header.
	add_library(TestHeaders OBJECT ${CMAKE_SOURCE_DIR}/cmake/Empty.cpp)
	target_link_libraries(TestHeaders PRIVATE Engine GTest::gtest GTest::gmock)
	target_compile_options(TestHeaders PRIVATE ${TEST_COMPILE_OPTIONS})
	precompile_headers(TestHeaders PRIVATE ${TEST_PRECOMPILED_HEADERS})

	# A change to one of these files configures the build again.
	file(GLOB settings CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/Tests/*/*/links ${CMAKE_SOURCE_DIR}/Tests/*/*/needs ${CMAKE_SOURCE_DIR}/Tests/*/*/shards)
	set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${settings})

	foreach(folder ${folders})
		file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
		if(sources)
			add_test_area(${folder} "${sources}")
		endif()
	endforeach()
endfunction()

function(add_test_area folder sources)
	get_filename_component(area ${folder} NAME)
	set(links TestSupport)
	set(needs "")
	set(shards 1)
	foreach(setting links needs shards)
		if(EXISTS ${CMAKE_SOURCE_DIR}/${folder}/${setting})
			file(STRINGS ${CMAKE_SOURCE_DIR}/${folder}/${setting} ${setting})
		endif()
	endforeach()

	# Sources in the area's folder Plugin are a library of their own, for the tests to load.
	set(plugin ${sources})
	list(FILTER plugin INCLUDE REGEX "/${folder}/Plugin/")
	list(FILTER sources EXCLUDE REGEX "/${folder}/Plugin/")
	if(plugin)
		add_library(${area}Plugin SHARED ${plugin})
		target_include_directories(${area}Plugin PRIVATE ${folder}/Plugin)
		target_link_libraries(${area}Plugin PRIVATE ${links})
		file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/Plugin/*.h)
		if(headers)
			reflect_module(${area}Plugin FOLDERS ${folder}/Plugin LINK ${links})
		endif()
	endif()

	add_executable(Test${area} ${sources})
	if(plugin)
		list(APPEND needs ${area}Plugin)
	endif()
	if(needs)
		add_dependencies(Test${area} ${needs})
	endif()
	target_include_directories(Test${area} PRIVATE ${folder})
	target_link_libraries(Test${area} PRIVATE ${links} GTest::gtest GTest::gmock)
	target_compile_options(Test${area} PRIVATE ${TEST_COMPILE_OPTIONS})
	if("TestSupport" IN_LIST links)
		precompile_headers(Test${area} REUSE_FROM TestHeaders)
	else()
		target_link_libraries(Test${area} PRIVATE GTest::gtest_main)
		target_include_directories(Test${area} PRIVATE Tests/Support) # for headers that need no library
	endif()
	file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.h)
	list(FILTER headers EXCLUDE REGEX "/${folder}/Plugin/")
	if(headers)
		reflect_module(Test${area} FOLDERS ${folder} WITHOUT /${folder}/Plugin/ LINK ${links})
	endif()

	# Only a test that hangs takes so long, even on a busy machine or under a sanitizer, where the tests run about ten times as long.
	set(timeout 1800)

	math(EXPR last "${shards} - 1")
	foreach(shard RANGE ${last})
		add_test(NAME ${area}.${shard} COMMAND Test${area} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
		set_tests_properties(${area}.${shard} PROPERTIES LABELS ${area} TIMEOUT ${timeout}
			ENVIRONMENT "GTEST_TOTAL_SHARDS=${shards};GTEST_SHARD_INDEX=${shard};GTEST_BRIEF=1")
	endforeach()
endfunction()

# Described types that benchmarks work with stand in Benchmarks/Types, a small library for all of them; those that need the game in
# Benchmarks/GameTypes. The target Benchmarks builds all programs.
function(add_benchmarks)
	add_custom_target(Benchmarks)
	file(GLOB types CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/Benchmarks/Types/*.cpp)
	add_library(BenchmarkTypes SHARED EXCLUDE_FROM_ALL ${types})
	target_include_directories(BenchmarkTypes PUBLIC Benchmarks/Types)
	target_link_libraries(BenchmarkTypes PUBLIC Engine)
	reflect_module(BenchmarkTypes FOLDERS Benchmarks/Types LINK Engine)

	file(GLOB types CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/Benchmarks/GameTypes/*.cpp)
	add_library(BenchmarkGameTypes SHARED EXCLUDE_FROM_ALL ${types})
	target_include_directories(BenchmarkGameTypes PUBLIC Benchmarks/GameTypes)
	target_link_libraries(BenchmarkGameTypes PUBLIC Tessellaris)
	reflect_module(BenchmarkGameTypes FOLDERS Benchmarks/GameTypes LINK Tessellaris)

	file(GLOB benchmarks CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/Benchmarks/*.cpp)
	foreach(source ${benchmarks})
		get_filename_component(name ${source} NAME_WE)
		add_executable(Benchmark${name} EXCLUDE_FROM_ALL ${source})
		add_dependencies(Benchmarks Benchmark${name})
		# One that has a test plays with the fixtures of the tests, and shares their main function.
		file(STRINGS ${source} test REGEX "^TEST_F\\(")
		if(test)
			target_include_directories(Benchmark${name} PRIVATE Tests)
			target_link_libraries(Benchmark${name} PRIVATE TestSupport)
			continue()
		endif()
		target_link_libraries(Benchmark${name} PRIVATE Engine BenchmarkTypes benchmark::benchmark benchmark::benchmark_main)
		# One that includes headers of the game measures the game.
		file(STRINGS ${source} game REGEX "^#include \"([A-Za-z]+/)?KR")
		if(game)
			target_link_libraries(Benchmark${name} PRIVATE Tessellaris SampleContent BenchmarkGameTypes)
			add_dependencies(Benchmark${name} DedicatedServer)
		endif()
	endforeach()
endfunction()
