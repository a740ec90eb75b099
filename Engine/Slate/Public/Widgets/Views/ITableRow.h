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
	/** Returns the row's index among the items of the view. */
	virtual int32 GetIndexInList() = 0;
	virtual bool IsItemExpanded() const = 0;
	virtual void ToggleExpansion() = 0;
};
