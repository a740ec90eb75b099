/*
 * Turns calls for debug drawing into FDebugDrawing records and broadcasts them on one static
 * delegate. Nothing is drawn here: without a listener a call has no effect. World, lifetime,
 * thickness and depth priority are not passed on.
 */
#include "DrawDebugHelpers.h"

TMulticastDelegate<void(const FDebugDrawing&)> FDebugDrawing::OnDrawn;

void DrawDebugString(const UWorld* InWorld, const FVector& TextLocation, const FString& Text)
{
	FDebugDrawing::OnDrawn.Broadcast({ TextLocation, FColor::White, Text });
}

void DrawDebugSphere(const UWorld* InWorld, const FVector& Center, float Radius, int32 Segments, const FColor& Color)
{
	FDebugDrawing::OnDrawn.Broadcast({ Center, Color, FString() });
}

void DrawDebugLine(const UWorld* InWorld, const FVector& LineStart, const FVector& LineEnd, const FColor& Color, bool bPersistentLines, float LifeTime,
	uint8 DepthPriority, float Thickness)
{
	FDebugDrawing::OnDrawn.Broadcast({ LineStart, Color, FString(), LineEnd });
}

void DrawDebugDirectionalArrow(const UWorld* InWorld, const FVector& LineStart, const FVector& LineEnd, float ArrowSize, const FColor& Color,
	bool bPersistentLines, float LifeTime, uint8 DepthPriority, float Thickness)
{
	// Listeners get an arrow as a plain line, without its size.
	DrawDebugLine(InWorld, LineStart, LineEnd, Color, bPersistentLines, LifeTime, DepthPriority, Thickness);
}

void DrawDebugCanvas2DLine(UCanvas* Canvas, const FVector2D& StartPosition, const FVector2D& EndPosition, const FLinearColor& LineColor)
{
	// The canvas position travels as a vector with Z 0, and the linear colour is converted to
	// sRGB.
	FDebugDrawing::OnDrawn.Broadcast({ FVector(EndPosition.X, EndPosition.Y, 0.0), LineColor.ToFColor(true), FString() });
}
