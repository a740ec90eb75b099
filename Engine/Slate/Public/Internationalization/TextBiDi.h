#pragma once

#include "CoreMinimal.h"

namespace TextBiDi
{
	enum class ETextDirection : uint8
	{
		LeftToRight,
		RightToLeft,
		Mixed,
	};

	/** Returns the direction of the text's first letter that has one, and LeftToRight if none has. */
	SLATE_API ETextDirection ComputeBaseDirection(const FString& InString);
}
