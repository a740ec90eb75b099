#pragma once

#include "CoreMinimal.h"
#include "GameplayTagContainer.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRBuildableSparseDataObject.generated.h"

class AKRBuildEffectActor;
class UAkAudioEvent;
class UAkSwitchValue;
class UNiagaraSystem;

/** Data that is the same for all buildings of a class, and is therefore kept once and not in every actor. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRBuildableSparseDataObject : public UObject
{
	GENERATED_BODY()

public:
	/** The gameplay event that is dispatched for each of these buildings that a player builds; none if it is not set. */
	UPROPERTY( EditDefaultsOnly, Category = "Buildable" )
	FGameplayTag mBuildableTag;

	/** The class of the actor that materialises these buildings; null for the default of the buildable subsystem. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	TSubclassOf<AKRBuildEffectActor> mSparseBuildEffectActorTemplate;

	/** The particle systems of a production boost. A mesh socket named "AOP_" and a number shows the system with that index. */
	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	TArray<TObjectPtr<UNiagaraSystem>> AlienOverClockingParticles;

	/** Selects the variant of the loop. */
	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	TObjectPtr<UAkSwitchValue> AlienOverclockingSweetenerValue;

	/** The sounds that start and stop the loop that plays while production is boosted. */
	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	TObjectPtr<UAkAudioEvent> AlienOverClockingLayeredLoopingEvent;
	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	TObjectPtr<UAkAudioEvent> AlienOverClockingLayeredLoopingStopEvent;

	/** How far above the building's location the loop plays. */
	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	float AlienOverClockingZOffset = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	float AlienOverClockingAttenuationScalingFactor = 1.f;

	/** The values of the loop's audio parameters. */
	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	float AlienOverClockingVolumeDB_RTPC = 0.f;
	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	float AlienOverClockingHighpass_RTPC = 0.f;
	UPROPERTY( EditDefaultsOnly, Category = "Production Boost" )
	float AlienOverClockingPitch_RTPC = 0.f;
};
