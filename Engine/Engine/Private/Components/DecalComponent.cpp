/*
 * Places decals in the world and lets them expire. A spawned decal belongs to the world settings
 * instead of an actor, gets its material, size and place before it is registered, and then starts
 * its timer.
 */
#include "Components/DecalComponent.h"

#include "Engine/World.h"
#include "GameFramework/WorldSettings.h"
#include "Kismet/GameplayStatics.h"
#include "Materials/MaterialInterface.h"
#include "TimerManager.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(DecalComponent)

void UDecalComponent::SetLifeSpan(float LifeSpan)
{
	if (UWorld* World = GetWorld())
	{
		// A LifeSpan of zero or less starts no timer and clears a running one, so the decal stays.
		World->GetTimerManager().SetTimer(LifeSpanTimer, this, &UDecalComponent::LifeSpanCallback, LifeSpan, false);
	}
}

UDecalComponent* UGameplayStatics::SpawnDecalAtLocation(
	const UObject* WorldContextObject, UMaterialInterface* DecalMaterial, FVector DecalSize, FVector Location, FRotator Rotation, float LifeSpan)
{
	UWorld* World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	if (!World || !DecalMaterial)
	{
		return nullptr;
	}

	UDecalComponent* Decal = NewObject<UDecalComponent>(World->GetWorldSettings(), NAME_None, RF_Transient);
	Decal->SetDecalMaterial(DecalMaterial);
	Decal->DecalSize = DecalSize;
	Decal->SetWorldLocationAndRotation(Location, Rotation);
	Decal->RegisterComponent();
	Decal->SetLifeSpan(LifeSpan);
	return Decal;
}
