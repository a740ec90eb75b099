/*
 * Narrows a panel to one child by clearing the flag that CanAddMoreChildren reads, so the content
 * is at index 0 or absent.
 */
#pragma once

#include "Components/PanelWidget.h"
#include "ContentWidget.generated.h"

/** A panel for a single widget. */
UCLASS(Abstract)
class UMG_API UContentWidget : public UPanelWidget
{
	GENERATED_BODY()

public:
	UContentWidget() { bCanHaveMultipleChildren = false; }

	UFUNCTION(BlueprintPure, Category="Widget|Panel")
	UWidget* GetContent() const { return GetChildAt(0); }
	/** Replaces the content. */
	UFUNCTION(BlueprintCallable, Category="Widget|Panel")
	UPanelSlot* SetContent(UWidget* Content)
	{
		/* Must come first: while a slot is left the panel counts as full, and AddChild would
		   return null. Passing null just empties the widget. */
		ClearChildren();
		return AddChild(Content);
	}
};
