#pragma once

#include "Engine/SceneCapture2D.h"
#include "KRMinimapCaptureActor.generated.h"

class UKRMapAreaTexture;

/** Marks the square of the world that the map shows. */
UCLASS()
class TESSELLARIS_API AKRMinimapCaptureActor : public ASceneCapture2D
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Map" )
	UKRMapAreaTexture* GetMapAreaTexture() const { return mMapAreaTexture; }

private:
	UPROPERTY( EditAnywhere, Instanced, Category = "Map" )
	TObjectPtr<UKRMapAreaTexture> mMapAreaTexture;
};
