#pragma once

#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"

/** Runs the build gun's trace through a target and a little beyond it. A lightweight building that is hit gets its temporary at once. */
inline FHitResult TraceAim(UWorld* World, const FVector& Eye, const FVector& Target, const FBuildGunTraceSwitches& Switches = { .WireMeshes = true })
{
	FHitResult Hit = AKRBuildGun::TraceLine(*World, Eye, Target + (Target - Eye).GetSafeNormal() * 100.0, Switches);
	if (FLightweightBuildableInstanceRef Lightweight; AKRBuildGun::ResolveLightweightHit(Hit, Lightweight))
	{
		Hit.HitObjectHandle = Lightweight.SpawnTemporaryBuildable();
	}
	return Hit;
}

/** Returns the hit of a look straight at a point of a face. The point and the face's normal are in the actor's space. */
inline FHitResult HitOn(AActor* Actor, const FVector& Point, const FVector& Normal)
{
	const FTransform Frame = Actor ? Actor->GetActorTransform() : FTransform::Identity;
	FHitResult Hit(Frame.TransformPosition(Point + Normal * 500), Frame.TransformPosition(Point - Normal * 500));
	Hit.bBlockingHit = true;
	Hit.Distance = 500;
	Hit.Location = Hit.ImpactPoint = Frame.TransformPosition(Point);
	Hit.Normal = Hit.ImpactNormal = Frame.TransformVector(Normal);
	Hit.HitObjectHandle = Actor;
	return Hit;
}

/** Places and validates a hologram for a hit that the test has made. */
inline void RunHologramFrame(AKRHologram& Hologram, const FHitResult& Hit, UKRInventoryComponent* Inventory)
{
	UKRBuildGunStateBuild::PlaceHologram(Hologram, Hit, false);
	Hologram.ValidatePlacementAndCost(Inventory);
}
