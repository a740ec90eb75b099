#pragma once

#include "CoreTypes.h"

/** Names known to the process from its first moment. */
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
