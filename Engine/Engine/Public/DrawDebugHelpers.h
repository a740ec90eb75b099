#pragma once

#include "CoreMinimal.h"

class UCanvas;
class UWorld;

// Debug drawing is a shell: nothing is rendered, and each call is reported to FDebugDrawing::OnDrawn.

ENGINE_API void DrawDebugString(const UWorld* InWorld, const FVector& TextLocation, const FString& Text);
ENGINE_API void DrawDebugSphere(const UWorld* InWorld, const FVector& Center, float Radius, int32 Segments, const FColor& Color);
ENGINE_API void DrawDebugCanvas2DLine(UCanvas* Canvas, const FVector2D& StartPosition, const FVector2D& EndPosition, const FLinearColor& LineColor);

/** One thing that was drawn. For tests; the real engine has no such type. */
struct FDebugDrawing
{
	FVector Location;
	FColor Color;
	/** Empty for a shape. */
	FString Text;

	static ENGINE_API TMulticastDelegate<void(const FDebugDrawing&)> OnDrawn;
};
