/*
 * Turns each argument into text on construction. The constructors are implicit, so numbers and
 * texts can be mixed in one argument list.
 */
#pragma once

#include "Containers/Map.h"
#include "Containers/UnrealString.h"

/** A number or a text for FString::Format. */
struct FStringFormatArg
{
	/* Also takes single characters and bool, which are arithmetic types and go to LexToString. */
	template<typename T>
		requires std::is_arithmetic_v<T>
	FStringFormatArg(T Number)
	{
		if constexpr (std::is_floating_point_v<T>)
		{
			Text = FString::SanitizeFloat(Number);
		}
		else
		{
			Text = LexToString(Number);
		}
	}
	FStringFormatArg(FString InText)
		: Text(MoveTemp(InText))
	{}
	FStringFormatArg(FStringView InText)
		: Text(InText)
	{}
	FStringFormatArg(const TCHAR* InText)
		: Text(InText)
	{}
	FStringFormatArg(const ANSICHAR* InText)
		: Text(InText)
	{}

	FString Text;
};

using FStringFormatNamedArguments = TMap<FString, FStringFormatArg>;
using FStringFormatOrderedArguments = TArray<FStringFormatArg>;
