#pragma once

#include "Widgets/SWidget.h"

/** The widget that shows nothing. Slots hold it instead of null. It is in no widget tree. */
class SLATE_API SNullWidget
{
public:
	static const TSharedRef<SWidget> NullWidget;
};
