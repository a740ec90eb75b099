#pragma once

#include "CoreMinimal.h"
#include "Types/SlateEnums.h"

struct FKeyEvent;

/** Which keys move the focus, and which act on the widget that has it. */
class SLATE_API FNavigationConfig : public TSharedFromThis<FNavigationConfig>
{
public:
	virtual ~FNavigationConfig() = default;

	/** Returns Invalid if the key is neither accept nor back. */
	virtual EUINavigationAction GetNavigationActionFromKey(const FKeyEvent& InKeyEvent) const;

	/** Returns Invalid if the key does not move the focus. */
	virtual EUINavigation GetNavigationDirectionFromKey(const FKeyEvent& InKeyEvent) const;

	bool bTabNavigation = true;
	bool bKeyNavigation = true;
};
