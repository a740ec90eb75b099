/*
 * Names the string classes without defining them, and holds the enums for case and search
 * direction, so that headers which only mention these types need not include the full definitions.
 */
#pragma once

#include "CoreTypes.h"

class FString;
template<typename CharType> class TStringView;
template<typename CharType> class TStringBuilderBase;
template<typename CharType, int32 BufferSize> class TStringBuilderWithBuffer;

using FStringView = TStringView<TCHAR>;
using FAnsiStringView = TStringView<ANSICHAR>;

using FStringBuilderBase = TStringBuilderBase<TCHAR>;
template<int32 BufferSize> using TStringBuilder = TStringBuilderWithBuffer<TCHAR, BufferSize>;

namespace ESearchCase
{
	enum Type
	{
		CaseSensitive,
		IgnoreCase
	};
}

namespace ESearchDir
{
	enum Type
	{
		FromStart,
		FromEnd
	};
}
