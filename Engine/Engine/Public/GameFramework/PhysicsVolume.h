#pragma once

#include "GameFramework/Volume.h"
#include "PhysicsVolume.generated.h"

/** A volume that changes how things move in it. */
UCLASS(BlueprintType)
class ENGINE_API APhysicsVolume : public AVolume
{
	GENERATED_BODY()

public:
	APhysicsVolume(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CharacterMovement)
	float TerminalVelocity = 4000.f;

	/** Where volumes overlap, the one with the higher priority applies. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CharacterMovement)
	int32 Priority = 0;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CharacterMovement)
	float FluidFriction = 0.3f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CharacterMovement)
	uint8 bWaterVolume : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Volume)
	uint8 bPhysicsOnContact : 1;

	virtual float GetGravityZ() const;
	/** Returns whether an overlapping component counts as inside: always with bPhysicsOnContact, otherwise only if its location is in the volume. */
	virtual bool IsOverlapInVolume(const USceneComponent& TestComponent) const;
	virtual void ActorEnteredVolume(AActor* Other) {}
	virtual void ActorLeavingVolume(AActor* Other) {}
	virtual void PostInitializeComponents() override;

protected:
	virtual void EndPlay(const EEndPlayReason::Type EndPlayReason) override;
};
