#pragma once

#include "NativeGameplayTags.h"

/** The gameplay tags of the user's online services. */
struct ONLINEINTEGRATION_API FCommonUserTags
{
	/** Every online error is a gameplay event with a tag below this one. */
	static const FNativeGameplayTag OnlineError;
};
