/*
 * Creates canvas render targets of a given size, and lets listeners draw on them by broadcasting a
 * new canvas with each update.
 */
#include "Engine/CanvasRenderTarget2D.h"

#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "UObject/Package.h"

UCanvasRenderTarget2D* UCanvasRenderTarget2D::CreateCanvasRenderTarget2D(
	UObject* WorldContextObject, TSubclassOf<UCanvasRenderTarget2D> CanvasRenderTarget2DClass, int32 Width, int32 Height)
{
	if (Width <= 0 || Height <= 0 || !CanvasRenderTarget2DClass)
	{
		return nullptr;
	}
	UCanvasRenderTarget2D* const Target = NewObject<UCanvasRenderTarget2D>(GetTransientPackage(), CanvasRenderTarget2DClass);
	// Without a context object the target has no world, and UpdateResource broadcasts nothing
	// while that is so.
	Target->World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	Target->SizeX = Width;
	Target->SizeY = Height;
	return Target;
}

void UCanvasRenderTarget2D::UpdateResource()
{
	// A dedicated server draws nothing, so its listeners are not called.
	if (const UWorld* const CurrentWorld = World.Get(); CurrentWorld && CurrentWorld->GetNetMode() != NM_DedicatedServer)
	{
		OnCanvasRenderTargetUpdate.Broadcast(NewObject<UCanvas>(this), SizeX, SizeY);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(CanvasRenderTarget2D)
