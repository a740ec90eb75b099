#include "Framework/Application/SlateApplication.h"

namespace
{
	/** The area of a widget in pixels of the window. */
	struct FNavigationArea
	{
		explicit FNavigationArea(const SWidget& Widget)
			: Min(Widget.GetTickSpaceGeometry().GetAccumulatedRenderTransform().TransformPoint(FVector2f::ZeroVector))
			, Max(Widget.GetTickSpaceGeometry().GetAccumulatedRenderTransform().TransformPoint(Widget.GetTickSpaceGeometry().GetLocalSize()))
		{}

		/** Returns the distance from this area to the other one in the direction. It is negative if the other one does not lie there. */
		float GetGap(const FNavigationArea& To, EUINavigation Direction) const
		{
			switch (Direction)
			{
			case EUINavigation::Left: return Min.X - To.Max.X;
			case EUINavigation::Right: return To.Min.X - Max.X;
			case EUINavigation::Up: return Min.Y - To.Max.Y;
			default: return To.Min.Y - Max.Y;
			}
		}
		float DistanceSquared(const FNavigationArea& To) const { return ((To.Min + To.Max - Min - Max) * 0.5f).SizeSquared(); }
		bool IsEmpty() const { return Min.X >= Max.X || Min.Y >= Max.Y; }

		FVector2f Min;
		FVector2f Max;
	};
}

/** Appends the widget and those inside it that can have the focus, in the order of the tab key. */
static void GatherNavigableWidgets(const TSharedRef<SWidget>& Widget, TArray<TSharedRef<SWidget>>& OutWidgets)
{
	if (!Widget->GetVisibility().IsVisible() || !Widget->IsEnabled())
	{
		return;
	}
	if (Widget->SupportsKeyboardFocus())
	{
		OutWidgets.Add(Widget);
	}
	for (const TSharedRef<SWidget>& Child : Widget->GetChildWidgets())
	{
		GatherNavigableWidgets(Child, OutWidgets);
	}
}

/** Returns where the focus goes inside the boundary; null if there is nothing in this direction. */
static TSharedPtr<SWidget> FindNavigationTarget(const FWidgetPath& Path, const TSharedRef<SWidget>& Boundary, EUINavigation Direction, bool bWrap)
{
	const TSharedRef<SWidget> Focused = Path.GetLastWidget();
	TArray<TSharedRef<SWidget>> Candidates;
	GatherNavigableWidgets(Boundary, Candidates);
	if (Direction == EUINavigation::Next || Direction == EUINavigation::Previous)
	{
		const int32 Start = Candidates.Find(Focused);
		for (int32 Index = Start; Start != INDEX_NONE;)
		{
			Index += Direction == EUINavigation::Next ? 1 : -1;
			if (!Candidates.IsValidIndex(Index) && !bWrap)
			{
				return nullptr;
			}
			Index = (Index + Candidates.Num()) % Candidates.Num();
			if (!Path.ContainsWidget(&Candidates[Index].Get()) || Index == Start)
			{
				return Candidates[Index];
			}
		}
		return nullptr;
	}

	const FNavigationArea From(*Focused);
	TSharedPtr<SWidget> Best, Opposite;
	float BestDistance = TNumericLimits<float>::Max();
	float OppositeGap = TNumericLimits<float>::Max();
	for (const TSharedRef<SWidget>& Candidate : Candidates)
	{
		const FNavigationArea To(*Candidate);
		if (Path.ContainsWidget(&Candidate.Get()) || To.IsEmpty())
		{
			continue;
		}
		const float Gap = From.GetGap(To, Direction);
		if (Gap >= 0.f && From.DistanceSquared(To) < BestDistance)
		{
			Best = Candidate;
			BestDistance = From.DistanceSquared(To);
		}
		if (Gap < OppositeGap)
		{
			Opposite = Candidate;
			OppositeGap = Gap;
		}
	}
	return !Best && bWrap ? Opposite : Best;
}

void FSlateApplication::AttemptNavigation(FSlateUser& User, const FWidgetPath& Path, EUINavigation Direction)
{
	const FNavigationEvent Event(Direction, uint32(User.GetUserIndex()));
	const uint32 Version = User.FocusVersion;
	for (int32 Index = Path.Widgets.Num() - 1; Index >= 0; --Index)
	{
		const TSharedRef<SWidget>& Boundary = Path.Widgets[Index].Widget;
		const FNavigationReply Reply = Boundary->OnNavigation(Path.Widgets[Index].Geometry, Event);
		const EUINavigationRule Rule = Reply.GetBoundaryRule();
		if (Rule == EUINavigationRule::Escape && Index > 0)
		{
			continue;
		}
		TSharedPtr<SWidget> Target = Reply.GetFocusRecipient();
		if (Rule != EUINavigationRule::Explicit && Rule != EUINavigationRule::Custom)
		{
			Target = FindNavigationTarget(Path, Boundary, Direction, Rule == EUINavigationRule::Wrap);
		}
		if (!Target && Reply.GetFocusDelegate().IsBound())
		{
			Target = Reply.GetFocusDelegate().Execute(Direction);
		}
		// A navigation delegate may have moved the focus itself.
		if (Target && User.FocusVersion == Version)
		{
			SetUserFocus(uint32(User.GetUserIndex()), Target, EFocusCause::Navigation);
		}
		return;
	}
}
