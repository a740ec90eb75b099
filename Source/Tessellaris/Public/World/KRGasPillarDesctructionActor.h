#pragma once

#include "GameFramework/Actor.h"
#include "KRGasPillarDesctructionActor.generated.h"

class UGeometryCollectionComponent;

/** The breakable geometry of a destroyed gas pillar. */
UCLASS()
class TESSELLARIS_API AKRGasPillarDesctructionActor : public AActor
{
	GENERATED_BODY()

public:
	AKRGasPillarDesctructionActor();

	/** Blasts the geometry apart, away from a location. */
	void SetDestructionInfo( float damageScale, const FVector& location );

protected:
	/** Called after the blast. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Destruction" )
	void OnDestructionInfoSet();

	UPROPERTY( EditAnywhere, Category = "Destruction" )
	TObjectPtr<UGeometryCollectionComponent> mGeometryCollectionComponent;

	/** The change of velocity for a damage scale of 1. */
	UPROPERTY( EditAnywhere, Category = "Destruction" )
	float mDestructionImpulseScale = 2.f;

	// The arguments of the last blast.

	UPROPERTY( BlueprintReadOnly, Category = "Destruction" )
	float mAppliedDamageScale = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Destruction" )
	FVector mForceLocation = FVector::ZeroVector;
};
