/*
 * Builds its slots from the construction arguments, in their order, through TSlotPanel.
 */
#pragma once

#include "Widgets/SPanel.h"

/* Overlay slots add no setters to the common ones. */
template<typename DerivedType> struct TOverlaySlotSetters : public TSlotLayoutSetters<DerivedType>
{};

/** Widgets over each other. */
class SLATE_API SOverlay : public TSlotPanel<TOverlaySlotSetters>
{
	SLATE_BEGIN_ARGS(SOverlay) {}
	SLATE_SLOT_ARGUMENT(SOverlay, Slots)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { AddSlots(InArgs._Slots); }
};
