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

	/** Adds its slot when the statement ends that has asked for it. */
	struct FScopedWidgetSlotArguments : public FSlotArguments
	{
		FScopedWidgetSlotArguments(TSlotPanel& InPanel, int32 InIndex)
			: Panel(InPanel)
			, Index(InIndex)
		{}
		FScopedWidgetSlotArguments(const FScopedWidgetSlotArguments&) = delete;
		~FScopedWidgetSlotArguments() { Panel.InsertSlotFromArguments(*this, Index); }

	private:
		TSlotPanel& Panel;
		int32 Index;
	};

	static FSlotArguments Slot() { return FSlotArguments(); }
	FScopedWidgetSlotArguments AddSlot() { return FScopedWidgetSlotArguments(*this, INDEX_NONE); }
	FScopedWidgetSlotArguments InsertSlot(int32 Index) { return FScopedWidgetSlotArguments(*this, Index); }

	int32 NumSlots() const { return Slots.Num(); }
	FSlot& GetSlot(int32 SlotIndex) { return *Slots[SlotIndex]; }
	const FSlot& GetSlot(int32 SlotIndex) const { return *Slots[SlotIndex]; }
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
	void ClearChildren()
	{
		while (!Slots.IsEmpty())
		{
			const TUniquePtr<FSlot> Removed = Slots.Pop();
			Removed->DetachWidget();
		}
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
	void InsertSlotFromArguments(const FSlotArguments& Arguments, int32 Index = INDEX_NONE)
	{
		TUniquePtr<FSlot> NewSlot = MakeUnique<FSlot>(this);
		FSlot& Added = *NewSlot;
		static_cast<LayoutType&>(Added) = Arguments;
		Slots.Insert(MoveTemp(NewSlot), Slots.IsValidIndex(Index) ? Index : Slots.Num());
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
			InsertSlotFromArguments(Arguments);
		}
	}

private:
	TArray<TUniquePtr<FSlot>> Slots;
};
