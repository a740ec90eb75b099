#pragma once

#include "Widgets/Input/SComboButton.h"
#include "Widgets/Views/STableRow.h"

/** A row in the menu of a combo box. A click on the selected row counts as a selection too, because it has to close the menu. */
template<typename ItemType> class SComboRow : public STableRow<ItemType>
{
protected:
	virtual bool AlwaysSignalsSelection() const override { return true; }
};
