#pragma once

#include "Widgets/SWidget.h"

/** A combo box whose list can be searched. */
// TODO(UI): the list, its search field and its selection.
class TESSELLARIS_API KRSSearchableComboBox : public SWidget
{
public:
	/** Takes the keyboard focus back from the list when the menu has closed. */
	void OnMenuOpenChanged( bool isOpen );
	bool SupportsKeyboardFocus() const override { return true; }
};
