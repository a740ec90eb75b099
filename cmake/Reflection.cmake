# Runs the header tool over a module's headers.
#
# For every header X.h the tool writes X.generated.h, and X.gen.cpp with the tables that describe its types. A .cpp that says
# UE_INLINE_GENERATED_CPP_BY_NAME(X) includes the tables itself; the tables of all others are gathered in a few shared units.

# Runs the header tool over all modules. An editor can then read the code, though nothing else is built.
add_custom_target(Describe)

# Lists the described modules among the given targets, with those below them, lowest last.
function(described_modules result)
	set(described "")
	foreach(target ${ARGN})
		if(NOT TARGET ${target})
			continue()
		endif()
		get_target_property(is_described ${target} DESCRIBED)
		if(is_described)
			get_target_property(below ${target} DESCRIBED_BELOW)
			list(APPEND described ${target} ${below})
		endif()
	endforeach()
	list(REMOVE_DUPLICATES described)
	set(${result} ${described} PARENT_SCOPE)
endfunction()

# reflect_module(Name FOLDERS ... LINK ... [WITHOUT part-of-path]): LINK names the targets whose types the headers may use.
function(reflect_module module)
	cmake_parse_arguments(arg "" "WITHOUT" "FOLDERS;LINK" ${ARGN})
	set(out ${CMAKE_BINARY_DIR}/Generated/${module})

	set(headers "")
	set(sources "")
	set(roots "")
	foreach(folder ${arg_FOLDERS})
		list(APPEND roots --root ${CMAKE_SOURCE_DIR}/${folder})
		file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.h)
		list(APPEND headers ${found})
		file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
		list(APPEND sources ${found})
	endforeach()

	if(arg_WITHOUT)
		list(FILTER headers EXCLUDE REGEX ${arg_WITHOUT})
		list(FILTER sources EXCLUDE REGEX ${arg_WITHOUT})
	endif()

	set(generated "")
	foreach(header ${headers})
		get_filename_component(name ${header} NAME_WLE)
		list(APPEND generated ${out}/${name}.generated.h ${out}/${name}.gen.cpp)
	endforeach()
	list(REMOVE_DUPLICATES generated)
	# Each unit costs a compiler start, so only a module with many headers gets several.
	list(LENGTH headers num_headers)
	set(num_units 1)
	if(num_headers GREATER 50)
		set(num_units 4)
	endif()
	set(units "")
	math(EXPR last "${num_units} - 1")
	foreach(index RANGE ${last})
		list(APPEND units ${out}/${module}.${index}.gen.cpp)
	endforeach()

	described_modules(below ${arg_LINK})
	set_target_properties(${module} PROPERTIES DESCRIBED TRUE DESCRIBED_BELOW "${below}")
	set(known "")
	set(types "")
	foreach(dependency ${below})
		list(APPEND types ${CMAKE_BINARY_DIR}/Generated/${dependency}/${dependency}.types)
		list(APPEND known --types ${CMAKE_BINARY_DIR}/Generated/${dependency}/${dependency}.types)
	endforeach()

	# The file lists travel in a response file: a thousand headers do not fit on a command line.
	list(JOIN headers "\n" header_lines)
	list(JOIN sources "\n" source_lines)
	file(CONFIGURE OUTPUT ${out}/${module}.headers CONTENT "${header_lines}\n" @ONLY)
	file(CONFIGURE OUTPUT ${out}/${module}.sources CONTENT "${source_lines}\n" @ONLY)

	# Two steps, because Ninja lists all outputs of a failed one: a mistake in a header shows as one line. The second step
	# says which files the first has made; those that it left alone rebuild nothing.
	add_custom_command(
		OUTPUT ${out}/${module}.stamp
		COMMAND HeaderTool --module ${module} --out ${out} --headers ${out}/${module}.headers --sources ${out}/${module}.sources
			--units ${num_units} ${roots} ${known}
		COMMAND ${CMAKE_COMMAND} -E touch ${out}/${module}.stamp
		DEPENDS HeaderTool ${types} ${headers} ${sources} ${out}/${module}.headers ${out}/${module}.sources
		WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
		COMMENT "Describing ${module}"
		VERBATIM)
	add_custom_command(
		OUTPUT ${out}/${module}.written
		BYPRODUCTS ${generated} ${units} ${out}/${module}.types
		COMMAND ${CMAKE_COMMAND} -E touch ${out}/${module}.written
		DEPENDS ${out}/${module}.stamp
		COMMENT "Described ${module}"
		VERBATIM)
	add_custom_target(Describe${module} DEPENDS ${out}/${module}.written)
	add_dependencies(Describe Describe${module})
	foreach(dependency ${below})
		add_dependencies(Describe${module} Describe${dependency})
	endforeach()

	add_dependencies(${module} Describe${module})
	target_sources(${module} PRIVATE ${units})
	target_include_directories(${module} PUBLIC ${out})
endfunction()
