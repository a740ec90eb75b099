# Merged groups and precompiled headers keep the build fast. Both hide missing includes, so the preset "plain" builds without them.
# The preset "debug" keeps only the precompiled headers, because an editor must know how each single file is compiled.

option(TESSELLARIS_FAST_BUILD "Compile in merged groups and with precompiled headers" ON)
option(TESSELLARIS_MERGED_GROUPS "Compile in merged groups, if the build is a fast one" ON)

set(FILES_PER_GROUP 12)

# These files join no group and use no precompiled header. The kernels are compiled for other instruction sets and must share no code with
# the rest. The memory operators must not be inlined into their callers.
set(STANDALONE_SOURCES "/Private/(Kernels/|KRMemoryOperators)")

# The headers are named without their paths, so that all checkouts get the same precompiled header from the compiler cache.
set(ENGINE_PRECOMPILED_HEADERS
	<CoreMinimal.h> <UObject/Class.h> <UObject/GeneratedCpp.h> <UObject/Interface.h> <UObject/SoftObjectPtr.h> <Templates/SubclassOf.h>)
set(GAME_PRECOMPILED_HEADERS ${ENGINE_PRECOMPILED_HEADERS}
	<Async/Async.h> <Components/StaticMeshComponent.h> <Engine/Engine.h> <Engine/World.h> <GameFramework/Actor.h> <GameFramework/PlayerController.h>
	<HAL/IConsoleManager.h> <Net/UnrealNetwork.h> <TimerManager.h>)
set(TEST_PRECOMPILED_HEADERS ${GAME_PRECOMPILED_HEADERS} <gmock/gmock.h> <gtest/gtest.h>)

# precompile_headers(Target HEADER ...) or precompile_headers(Target REUSE_FROM Other)
function(precompile_headers target)
	if(TESSELLARIS_FAST_BUILD)
		target_precompile_headers(${target} ${ARGN})
		target_compile_options(${target} PRIVATE -fpch-preprocess)
	endif()
endfunction()

# Compiles the target's sources in groups of at most about FILES_PER_GROUP files of one folder. A file's group follows from the hash of its
# class name, so a new file leaves the other groups in the compiler cache, and the files of one class are compiled together.
function(merge_sources target)
	if(NOT TESSELLARIS_FAST_BUILD)
		return()
	endif()

	get_target_property(sources ${target} SOURCES)
	set(standalone ${sources})
	list(FILTER standalone INCLUDE REGEX ${STANDALONE_SOURCES})
	set_source_files_properties(${standalone} PROPERTIES SKIP_PRECOMPILE_HEADERS ON)
	if(NOT TESSELLARIS_MERGED_GROUPS)
		return()
	endif()

	list(FILTER sources INCLUDE REGEX "/Private/")
	list(FILTER sources EXCLUDE REGEX ${STANDALONE_SOURCES})
	set_source_files_properties(${sources} PROPERTIES HEADER_FILE_ONLY ON)

	set(folders "")
	foreach(source ${sources})
		file(RELATIVE_PATH source ${CMAKE_SOURCE_DIR} ${source})
		string(REGEX REPLACE "^.*/(Private.*)/[^/]*$" "\\1" folder ${source})
		string(REPLACE "/" "." folder ${folder})
		list(APPEND folders ${folder})
		list(APPEND in_${folder} ${source})
	endforeach()
	list(REMOVE_DUPLICATES folders)

	foreach(folder ${folders})
		merge_folder(${target} ${folder} ${in_${folder}})
	endforeach()
	target_include_directories(${target} PRIVATE ${CMAKE_SOURCE_DIR})
endfunction()

function(merge_folder target folder)
	# The number of groups is a power of two, so it changes only when the folder doubles.
	list(LENGTH ARGN num_files)
	set(num_groups 1)
	set(capacity ${FILES_PER_GROUP})
	while(num_files GREATER capacity)
		math(EXPR num_groups "${num_groups} * 2")
		math(EXPR capacity "${capacity} * 2")
	endwhile()

	set(groups "")
	foreach(source ${ARGN})
		string(REGEX REPLACE "^.*/([^/_.]*)[^/]*$" "\\1" class ${source})
		string(MD5 hash ${class})
		string(SUBSTRING ${hash} 0 6 hash)
		math(EXPR group "0x${hash} % ${num_groups}")
		list(APPEND groups ${group})
		string(APPEND includes_${group} "#include \"${source}\"\n")
	endforeach()
	list(REMOVE_DUPLICATES groups)

	foreach(group ${groups})
		set(file ${CMAKE_BINARY_DIR}/Groups/${target}/${folder}.${group}.cpp)
		file(CONFIGURE OUTPUT ${file} CONTENT "${includes_${group}}" @ONLY)
		target_sources(${target} PRIVATE ${file})
	endforeach()
endfunction()
