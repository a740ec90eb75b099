#pragma once

#include "Containers/Array.h"

class UUserWidget;

/** Returns the user widgets around the focus of the keyboard, from the innermost to the outermost. Empty without a user interface. */
TArray<UUserWidget*> FindFocusedUserWidgets();
