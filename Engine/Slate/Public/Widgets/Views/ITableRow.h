#pragma once

#include "Widgets/SWidget.h"

/** A row of a list or tree view. */
class ITableRow
{
public:
	virtual ~ITableRow() = default;

	virtual TSharedRef<SWidget> AsWidget() = 0;
	/** Returns null if there is none. */
	virtual TSharedPtr<SWidget> GetContent() = 0;
};
