#pragma once

#include "CoreMinimal.h"

/** Which keys move the focus. */
class SLATE_API FNavigationConfig : public TSharedFromThis<FNavigationConfig>
{
public:
	virtual ~FNavigationConfig() = default;

	bool bTabNavigation = true;
	bool bKeyNavigation = true;
	bool bAnalogNavigation = true;
	float AnalogNavigationHorizontalThreshold = 0.5f;
	float AnalogNavigationVerticalThreshold = 0.5f;
};
