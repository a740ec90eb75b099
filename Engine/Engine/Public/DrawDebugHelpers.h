#pragma once

#include "CoreMinimal.h"

class UCanvas;
class UWorld;

// Debug drawing is a shell: nothing is rendered, and each call is reported to FDebugDrawing::OnDrawn.

ENGINE_API void DrawDebugString(const UWorld* InWorld, const FVector& TextLocation, const FString& Text);
ENGINE_API void DrawDebugSphere(const UWorld* InWorld, const FVector& Center, float Radius, int32 Segments, const FColor& Color);
ENGINE_API void DrawDebugLine(const UWorld* InWorld, const FVector& LineStart, const FVector& LineEnd, const FColor& Color, bool bPersistentLines = false,
	float LifeTime = -1.f, uint8 DepthPriority = 0, float Thickness = 0.f);
ENGINE_API void DrawDebugDirectionalArrow(const UWorld* InWorld, const FVector& LineStart, const FVector& LineEnd, float ArrowSize, const FColor& Color,
	bool bPersistentLines = false, float LifeTime = -1.f, uint8 DepthPriority = 0, float Thickness = 0.f);
ENGINE_API void DrawDebugCanvas2DLine(UCanvas* Canvas, const FVector2D& StartPosition, const FVector2D& EndPosition, const FLinearColor& LineColor);

/** One thing that was drawn. For tests; the real engine has no such type. */
struct FDebugDrawing
{
	/** The start of a line. */
	FVector Location;
	FColor Color;
	/** Empty for a shape. */
	FString Text;
	/** Set for a line in the world. */
	FVector LineEnd = FVector::ZeroVector;

	static ENGINE_API TMulticastDelegate<void(const FDebugDrawing&)> OnDrawn;
};
