#pragma once

#include "GameFramework/Actor.h"
#include "LandscapeProxy.generated.h"

class ULandscapeHeightfieldCollisionComponent;

/** The landscape of a part of the world. */
UCLASS(Abstract, MinimalAPI, NotBlueprintable, hidecategories=(Display, Attachment, Physics, Debug, Lighting, LOD))
class LANDSCAPE_API ALandscapeProxy : public AActor
{
	GENERATED_BODY()

public:
	ALandscapeProxy(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Returns the component with the heights. By default, it is a flat square of one kilometre around the actor. */
	ULandscapeHeightfieldCollisionComponent* GetGround() const { return Ground; }

private:
	UPROPERTY(VisibleAnywhere, Category=Landscape)
	TObjectPtr<ULandscapeHeightfieldCollisionComponent> Ground;
};
