#pragma once

#include "CoreTypes.h"

/** Names that exist from the start of the process. */
enum class EName : uint32
{
#define REGISTER_NAME(Name) Name,
#include "UObject/UnrealNames.inl"
#undef REGISTER_NAME
	Num
};

#define REGISTER_NAME(Name) constexpr EName NAME_##Name = EName::Name;
#include "UObject/UnrealNames.inl"
#undef REGISTER_NAME
