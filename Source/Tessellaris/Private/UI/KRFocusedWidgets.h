#pragma once

#include "Containers/Array.h"
#include "Templates/SharedPointer.h"

class SWidget;
class UUserWidget;

/** Returns the user widget that a Slate widget belongs to; null for a Slate widget of another kind. */
UUserWidget* GetUserWidgetOf( const TSharedRef<SWidget>& widget );

/** Returns the user widgets around the focus of the keyboard, from the innermost to the outermost. Empty without a user interface. */
TArray<UUserWidget*> FindFocusedUserWidgets();
