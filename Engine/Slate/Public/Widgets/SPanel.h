#pragma once

#include "SlotBase.h"
#include "Widgets/DeclarativeSyntaxSupport.h"

/**
 * A widget with several slots, which are made from their arguments: SNew(SOverlay) + SOverlay::Slot().Padding(2.f)[Widget]
 * TSetters gives the slots and their arguments the functions that set the layout, which is a LayoutType.
 */
template<template<typename> typename TSetters, typename LayoutType = FSlotLayout> class TSlotPanel : public SWidget
{
public:
	class FSlot;

	struct FSlotArguments : public TSetters<FSlotArguments>
	{
		FSlotArguments& operator[](const TSharedRef<SWidget>& InChildWidget)
		{
			Widget = InChildWidget;
			return *this;
		}
		/** Stores a pointer to the slot when it is made. It is valid as long as the panel has the slot. */
		FSlotArguments& Expose(FSlot*& OutSlot)
		{
			ExposedSlot = &OutSlot;
			return *this;
		}

		TSharedRef<SWidget> Widget = SNullWidget::NullWidget;
		FSlot** ExposedSlot = nullptr;
	};

	class FSlot : public FSlotBase, public TSetters<FSlot>
	{
	public:
		using FSlotBase::FSlotBase;
	};

	/** Adds the slot to the panel at the end of the statement that requests it. */
	struct FScopedWidgetSlotArguments : public FSlotArguments
	{
		explicit FScopedWidgetSlotArguments(TSlotPanel& InPanel)
			: Panel(InPanel)
		{}
		FScopedWidgetSlotArguments(const FScopedWidgetSlotArguments&) = delete;
		~FScopedWidgetSlotArguments() { Panel.AddSlotFromArguments(*this); }

	private:
		TSlotPanel& Panel;
	};

	static FSlotArguments Slot() { return FSlotArguments(); }
	FScopedWidgetSlotArguments AddSlot() { return FScopedWidgetSlotArguments(*this); }

	/** Returns the index of the slot, or -1 if the widget is in none. */
	int32 RemoveSlot(const TSharedRef<SWidget>& SlotWidget)
	{
		const int32 Index = Slots.IndexOfByPredicate([&SlotWidget](const TUniquePtr<FSlot>& Each) { return Each->GetWidget() == SlotWidget; });
		if (Index != INDEX_NONE)
		{
			const TUniquePtr<FSlot> Removed = MoveTemp(Slots[Index]);
			Slots.RemoveAt(Index);
			Removed->DetachWidget();
		}
		return Index;
	}

	virtual int32 GetChildIndexOfSlot(const FSlotBase& InSlot) const override
	{
		int32 NumBefore = 0;
		for (const TUniquePtr<FSlot>& Each : Slots)
		{
			if (Each.Get() == &InSlot)
			{
				break;
			}
			NumBefore += Each->GetWidget() != SNullWidget::NullWidget;
		}
		return NumBefore;
	}

protected:
	void AddSlotFromArguments(const FSlotArguments& Arguments)
	{
		TUniquePtr<FSlot> NewSlot = MakeUnique<FSlot>(this);
		FSlot& Added = *NewSlot;
		static_cast<LayoutType&>(Added) = Arguments;
		Slots.Add(MoveTemp(NewSlot));
		if (Arguments.ExposedSlot)
		{
			*Arguments.ExposedSlot = &Added;
		}
		Added.AttachWidget(Arguments.Widget);
	}
	void AddSlots(const TArray<FSlotArguments>& InSlots)
	{
		for (const FSlotArguments& Arguments : InSlots)
		{
			AddSlotFromArguments(Arguments);
		}
	}

private:
	TArray<TUniquePtr<FSlot>> Slots;
};
