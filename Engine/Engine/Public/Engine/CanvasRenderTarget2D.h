#pragma once

#include "Engine/TextureRenderTarget2D.h"
#include "Templates/SubclassOf.h"
#include "UObject/WeakObjectPtr.h"
#include "CanvasRenderTarget2D.generated.h"

class UCanvas;
class UWorld;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(FOnCanvasRenderTargetUpdate, UCanvas*, Canvas, int32, Width, int32, Height);

/** A texture that its listeners paint with a canvas. */
UCLASS(BlueprintType, Blueprintable)
class ENGINE_API UCanvasRenderTarget2D : public UTextureRenderTarget2D
{
	GENERATED_BODY()

public:
	/** Creates a render target, which has to be painted with UpdateResource. Returns null for a size that is not positive. */
	static UCanvasRenderTarget2D* CreateCanvasRenderTarget2D(
		UObject* WorldContextObject, TSubclassOf<UCanvasRenderTarget2D> CanvasRenderTarget2DClass, int32 Width = 1024, int32 Height = 1024);

	/** Makes the listeners paint the texture again. Does nothing on a dedicated server, which cannot render. */
	virtual void UpdateResource() override;

	virtual UWorld* GetWorld() const override { return World.Get(); }

	/** Paints the texture. */
	UPROPERTY(BlueprintAssignable, Category="Canvas Render Target 2D")
	FOnCanvasRenderTargetUpdate OnCanvasRenderTargetUpdate;

private:
	TWeakObjectPtr<UWorld> World;
};
