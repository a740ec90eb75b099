#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "SlateEnums.generated.h"

/** What a key does to the widget that has the focus. */
enum class EUINavigationAction : uint8
{
	Accept,
	Back,
	Num,
	Invalid
};

/** Where a key moves the focus. */
UENUM(BlueprintType)
enum class EUINavigation : uint8
{
	Left,
	Right,
	Up,
	Down,
	/** The next and the previous widget in the order of the tab key. */
	Next,
	Previous,
	Num UMETA(Hidden),
	Invalid
};

UENUM(BlueprintType)
enum EHorizontalAlignment : int
{
	HAlign_Fill,
	HAlign_Left,
	HAlign_Center,
	HAlign_Right,
};

UENUM(BlueprintType)
enum EVerticalAlignment : int
{
	VAlign_Fill,
	VAlign_Top,
	VAlign_Center,
	VAlign_Bottom,
};

/** What has moved the focus. */
UENUM()
enum class EFocusCause : uint8
{
	Mouse,
	Navigation,
	SetDirectly,
	Cleared,
	OtherWidgetLostFocus,
	WindowActivate,
};
