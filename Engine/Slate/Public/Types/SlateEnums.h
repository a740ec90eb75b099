#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "SlateEnums.generated.h"

/** What a key does to the widget that has the focus. */
enum class EUINavigationAction : uint8
{
	Accept,
	Back,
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
};

/** What has changed a selection. */
UENUM(BlueprintType)
namespace ESelectInfo
{
	enum Type : int
	{
		/** A key that selects, such as Enter. */
		OnKeyPress,
		/** A key that moves the selection, such as an arrow key. */
		OnNavigation,
		OnMouseClick,
		/** Code changed the selection. */
		Direct,
	};
}

/** What has ended the editing of a text. */
UENUM(BlueprintType)
namespace ETextCommit
{
	enum Type : int
	{
		Default,
		OnEnter,
		OnUserMovedFocus,
		/** The focus was cleared. */
		OnCleared,
	};
}

/** How many rows of a list can be selected. */
UENUM(BlueprintType)
namespace ESelectionMode
{
	enum Type : int
	{
		None,
		Single,
		/** Like Single, but a click on the selected row clears the selection. */
		SingleToggle,
		Multi,
	};
}

/** What happens when a key would move the focus out of a widget. */
UENUM(BlueprintType)
enum class EUINavigationRule : uint8
{
	/** The focus may leave. */
	Escape,
	/** The focus always goes to a given widget, even if there is another one inside. */
	Explicit,
	/** The focus goes on at the opposite end. */
	Wrap,
	/** The focus stays inside. */
	Stop,
	/** Like Explicit, but a function returns the widget. */
	Custom,
	/** A function returns the widget, but it is only called if the focus would leave. */
	CustomBoundary,
};

enum EMenuPlacement : int
{
	MenuPlacement_BelowAnchor,
	MenuPlacement_ComboBox,
	MenuPlacement_AboveAnchor,
};

/** Whether a menu gets a window of its own. */
enum class EPopupMethod : uint8
{
	CreateNewWindow,
	UseCurrentWindow,
};
