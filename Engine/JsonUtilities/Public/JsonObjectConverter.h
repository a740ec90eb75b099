#pragma once

#include "Containers/UnrealString.h"

class UScriptStruct;

/** Reads JSON objects into reflected structs. Members that the JSON text lacks keep their values, and JSON fields that the struct lacks are ignored. */
class ENGINE_API FJsonObjectConverter
{
public:
	/** Returns the name of a property in the form that JSON uses: with a small first letter, and "Id" instead of "ID". */
	static FString StandardizeCase(const FString& StringIn);

	/** @return false if the text is not a JSON object or does not fit the struct; the log then gives the reason */
	template<typename StructType> static bool JsonObjectStringToUStruct(const FString& JsonString, StructType* OutStruct)
	{
		return JsonObjectStringToUStruct(JsonString, StructType::StaticStruct(), OutStruct);
	}
	static bool JsonObjectStringToUStruct(const FString& JsonString, const UScriptStruct* Struct, void* OutStruct);
};
