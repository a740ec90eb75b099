/*
 * Keeps each physics volume registered with its world while it is in play, and tells which gravity
 * applies in it and whether a component counts as inside.
 */
#include "GameFramework/PhysicsVolume.h"

#include "Components/BrushComponent.h"
#include "Engine/World.h"
#include "GameFramework/DefaultPhysicsVolume.h"

/** This volume applies wherever there is no other, so it has no location of its own. */
ADefaultPhysicsVolume::ADefaultPhysicsVolume(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	GetBrushComponent()->SetCollisionEnabled(ECollisionEnabled::NoCollision);
}

APhysicsVolume::APhysicsVolume(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bWaterVolume(false)
	, bPhysicsOnContact(false)
{
	SetCanBeDamaged(false);
}

void APhysicsVolume::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	GetWorld()->AddPhysicsVolume(this);
}

void APhysicsVolume::EndPlay(const EEndPlayReason::Type EndPlayReason)
{
	// Undoes AddPhysicsVolume before the base class ends play.
	GetWorld()->RemovePhysicsVolume(this);
	Super::EndPlay(EndPlayReason);
}

float APhysicsVolume::GetGravityZ() const { return GetWorld()->GetGravityZ(); }

bool APhysicsVolume::IsOverlapInVolume(const USceneComponent& TestComponent) const
{
	// With bPhysicsOnContact a mere touch is enough. Otherwise the component's location must lie
	// inside, so a large component that only reaches in does not count.
	return bPhysicsOnContact || EncompassesPoint(TestComponent.GetComponentLocation());
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(PhysicsVolume)
