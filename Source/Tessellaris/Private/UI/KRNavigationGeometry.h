#pragma once

#include "Components/Widget.h"

/** The area of a widget, in pixels of the window. */
struct FScreenArea
{
	explicit FScreenArea( const FGeometry& geometry )
		: Min( geometry.GetAccumulatedRenderTransform().TransformPoint( FVector2f::ZeroVector ) )
		, Max( geometry.GetAccumulatedRenderTransform().TransformPoint( geometry.GetLocalSize() ) )
		, Center( geometry.GetAccumulatedRenderTransform().TransformPoint( geometry.GetLocalSize() / 2.f ) )
	{}

	FVector2D Min;
	FVector2D Max;
	FVector2D Center;
};

/** Makes each widget call the helper's function when an arrow key moves the focus out of it. Skips null. */
void AskForNavigation( const TArray<UWidget*>& widgets, UObject& helper, FName functionName );
