#pragma once

#include "GameFramework/Actor.h"
#include "PixelFormat.h"
#include "KRRenderTargetStage.generated.h"

class USceneCaptureComponent2D;
class UTextureRenderTarget2D;

/** Where the camera of a preview stands. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FItemView
{
	GENERATED_BODY()

	/** From the focal point to the camera. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Item View" )
	float Distance = 200.f;

	/** The point that the camera looks at, relative to the stage. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Item View" )
	FVector FocalOffset = FVector::ZeroVector;

	/** In degrees. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Item View" )
	float CameraPitch = -35.f;
};

/** Takes pictures of what is attached to it, for previews in the user interface. It takes none by itself. */
UCLASS()
class TESSELLARIS_API AKRRenderTargetStage : public AActor
{
	GENERATED_BODY()

public:
	AKRRenderTargetStage();
	void BeginPlay() override;

	/** These two begin and end taking a picture in every frame. */
	UFUNCTION( BlueprintCallable, Category = "Stage" )
	void BeginCapture();
	UFUNCTION( BlueprintCallable, Category = "Stage" )
	void EndCapture();
	UFUNCTION( BlueprintCallable, Category = "Stage" )
	void CaptureOnce();
	/** Leaves everything but the components of this actor out of the picture. Call it again when components have been added. */
	UFUNCTION( BlueprintCallable, Category = "Stage" )
	void UpdateRenderedComponents();

	/** Returns null if there is none. */
	UFUNCTION( BlueprintPure, Category = "Stage" )
	UTextureRenderTarget2D* GetRenderTarget() const;
	/** Returns the component to attach the content of the preview to. */
	UFUNCTION( BlueprintPure, Category = "Stage" )
	USceneComponent* GetStage() const { return mStage; }

	/** Moves the camera along the line from the stage to the place where the class has it. */
	UFUNCTION( BlueprintCallable, Category = "Stage" )
	void SetPreviewDistance( float distance );
	UFUNCTION( BlueprintCallable, Category = "Stage" )
	void SetView( FItemView view );

	/** Changes the render target unless it has this size and format already. Before BeginPlay, says what it will have. */
	void SetRenderTargetSizeAndFormat( uint32 width, uint32 height, EPixelFormat format );

protected:
	UPROPERTY( EditAnywhere, Category = "Stage" )
	TObjectPtr<USceneCaptureComponent2D> mSceneCaptureComponent;

	UPROPERTY( VisibleAnywhere, Category = "Stage" )
	TObjectPtr<USceneComponent> mStage;

	/** Whether BeginPlay creates the render target. Otherwise the capture component has the one that content gave it. */
	UPROPERTY( EditAnywhere, Category = "Stage" )
	bool mDynamicRenderTarget = false;

	/** These three are for a render target that BeginPlay creates. */
	UPROPERTY( EditAnywhere, Category = "Stage" )
	int32 mDynamicRenderTargetSizeX = 512;

	UPROPERTY( EditAnywhere, Category = "Stage" )
	int32 mDynamicRenderTargetSizeY = 512;

	UPROPERTY( EditAnywhere, Category = "Stage" )
	TEnumAsByte<EPixelFormat> mDynamicPixelFormat = PF_B8G8R8A8;

private:
	/** Returns the capture component as the class has it. */
	const USceneCaptureComponent2D& GetDefaultCaptureComponent() const;
};
