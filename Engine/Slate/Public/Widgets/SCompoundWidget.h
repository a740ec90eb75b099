#pragma once

#include "SlotBase.h"
#include "Widgets/DeclarativeSyntaxSupport.h"

/** A widget that consists of others, which lie in its single slot. */
class SLATE_API SCompoundWidget : public SWidget
{
public:
	class FCompoundWidgetOneChildSlot : public FSlotBase, public TSlotLayoutSetters<FCompoundWidgetOneChildSlot>
	{
	public:
		using FSlotBase::FSlotBase;
	};

protected:
	FCompoundWidgetOneChildSlot ChildSlot{ this };
};
