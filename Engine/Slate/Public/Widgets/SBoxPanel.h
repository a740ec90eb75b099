#pragma once

#include "Widgets/SPanel.h"

/** The layout of a widget in a row or a column. */
struct FBoxSlotLayout : public FSlotLayout
{
	/** The share of the free space that the slot gets. It is not set for a slot that has the size of its widget. */
	TOptional<float> FillShare;
	/** The largest size of the slot; 0 for no limit. */
	float MaxSize = 0.f;
};

template<typename DerivedType> struct TColumnSlotSetters : public TSlotLayoutSetters<DerivedType, FBoxSlotLayout>
{
	DerivedType& AutoHeight() { return this->Set(this->FillShare, TOptional<float>()); }
	DerivedType& FillHeight(float Share) { return this->Set(this->FillShare, TOptional<float>(Share)); }
	DerivedType& MaxHeight(float InMaxHeight) { return this->Set(this->MaxSize, InMaxHeight); }
};

template<typename DerivedType> struct TRowSlotSetters : public TSlotLayoutSetters<DerivedType, FBoxSlotLayout>
{
	DerivedType& AutoWidth() { return this->Set(this->FillShare, TOptional<float>()); }
	DerivedType& FillWidth(float Share) { return this->Set(this->FillShare, TOptional<float>(Share)); }
};

/** Widgets below each other. */
class SLATE_API SVerticalBox : public TSlotPanel<TColumnSlotSetters, FBoxSlotLayout>
{
	SLATE_BEGIN_ARGS(SVerticalBox) {}
	SLATE_SLOT_ARGUMENT(SVerticalBox, Slots)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { AddSlots(InArgs._Slots); }
};

/** Widgets side by side. */
class SLATE_API SHorizontalBox : public TSlotPanel<TRowSlotSetters, FBoxSlotLayout>
{
	SLATE_BEGIN_ARGS(SHorizontalBox) {}
	SLATE_SLOT_ARGUMENT(SHorizontalBox, Slots)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { AddSlots(InArgs._Slots); }
};
