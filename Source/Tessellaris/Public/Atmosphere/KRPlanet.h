#pragma once

#include "GameFramework/Actor.h"
#include "KRPlanet.generated.h"

/** A celestial body of the scenery. Content moves it, and answers these events of the cheats. */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRPlanet : public AActor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintImplementableEvent, Category = "Planet" )
	void EnableMovement( bool enabled );

	UFUNCTION( BlueprintImplementableEvent, Category = "Planet" )
	void SetMovementMultiplier( float multiplier );

	/** Puts the planet at a fraction of its orbit. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Planet" )
	void SetPosition( float pct );

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Planet" )
	void UpdatePreview();
};
