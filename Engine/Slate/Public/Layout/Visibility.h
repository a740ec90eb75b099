#pragma once

#include "CoreMinimal.h"

/** Whether a Slate widget is drawn, takes up space and receives the pointer. */
struct SLATE_API EVisibility
{
	static const EVisibility Visible;
	static const EVisibility Collapsed;
	static const EVisibility Hidden;
	static const EVisibility HitTestInvisible;
	static const EVisibility SelfHitTestInvisible;
	/** As a filter, lets every widget pass. */
	static const EVisibility All;

	EVisibility()
		: EVisibility(Visible)
	{}

	bool operator==(const EVisibility& Other) const { return Bits == Other.Bits; }
	bool IsVisible() const { return (Bits & VisibleBit) != 0; }

	static bool DoesVisibilityPassFilter(const EVisibility& InVisibility, const EVisibility& InVisibilityFilter)
	{
		return (InVisibility.Bits & InVisibilityFilter.Bits) != 0;
	}

private:
	enum : uint8
	{
		VisibleBit = 1,
		CollapsedBit = 2,
		HiddenBit = 4,
		SelfHitTestBit = 8,
		ChildrenHitTestBit = 16,
	};

	constexpr explicit EVisibility(uint8 InBits)
		: Bits(InBits)
	{}

	uint8 Bits;
};
