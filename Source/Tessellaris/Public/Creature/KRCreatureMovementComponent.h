#pragma once

#include "GameFramework/CharacterMovementComponent.h"
#include "KRCreatureMovementComponent.generated.h"

class AKRCreature;
class AKRCreatureController;

/** Moves a creature, and tells its controller when the creature is stuck or when its movement mode changes. */
UCLASS()
class TESSELLARIS_API UKRCreatureMovementComponent : public UCharacterMovementComponent
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

protected:
	void OnCharacterStuckInGeometry( const FHitResult* hit ) override;
	/** Returns false for a creature that tilts with the floor. */
	bool ShouldRemainVertical() const override;
	void OnMovementModeChanged( EMovementMode previousMovementMode, uint8 previousCustomMode ) override;
	bool ResolvePenetrationImpl( const FVector& adjustment, const FHitResult& hit, const FQuat& newRotation ) override;

private:
	/** Returns the creature's controller; null before BeginPlay, and on clients. */
	AKRCreatureController* FindCreatureController() const;

	UPROPERTY( Transient )
	TObjectPtr<AKRCreature> mCreature;
};
