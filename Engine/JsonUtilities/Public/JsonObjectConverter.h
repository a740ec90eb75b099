#pragma once

#include "Containers/UnrealString.h"

class UScriptStruct;

/** Turns JSON texts into described structures. Members that the text lacks keep their values; what the structure lacks is skipped. */
class ENGINE_API FJsonObjectConverter
{
public:
	/** Returns a property name as JSON spells it: with a small first letter, and "Id" for each "ID". */
	static FString StandardizeCase(const FString& StringIn);

	/** @return false, and the reason in the log, when the text is no JSON object or does not fit. */
	template<typename StructType> static bool JsonObjectStringToUStruct(const FString& JsonString, StructType* OutStruct)
	{
		return JsonObjectStringToUStruct(JsonString, StructType::StaticStruct(), OutStruct);
	}
	static bool JsonObjectStringToUStruct(const FString& JsonString, const UScriptStruct* Struct, void* OutStruct);
};
