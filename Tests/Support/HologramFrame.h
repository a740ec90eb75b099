#pragma once

#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologram.h"

// TODO(Equipment): the build gun's own trace and frame replace these two.

/** Traces as the build gun does, through a target and a little beyond it. A lightweight building that is hit gets its temporary. */
inline FHitResult TraceAim(UWorld* World, const FVector& Eye, const FVector& Target)
{
	const FVector End = Target + (Target - Eye).GetSafeNormal() * 100.0;
	FHitResult Hit(Eye, End);
	World->LineTraceSingleByChannel(Hit, Eye, End, KRCollisionChannel::BuildGun);

	FInstanceHandle Instance;
	FLightweightBuildableInstanceRef Record;
	const bool bIsRecord = AAbstractInstanceManager::ResolveHit(Hit, Instance)
		&& AKRLightweightBuildableSubsystem::ResolveLightweightInstance(Instance, Record);
	Hit.HitObjectHandle = bIsRecord ? Record.SpawnTemporaryBuildable() : FHologramHelpers::GetHitActor(Hit);
	return Hit;
}

/** Places and validates a hologram, as the build gun does in each frame. */
inline void RunHologramFrame(AKRHologram& Hologram, const FHitResult& Hit, UKRInventoryComponent* Inventory)
{
	Hologram.ResetConstructDisqualifiers();
	const bool bIsLocked = Hologram.IsHologramLocked();
	if (!bIsLocked)
	{
		Hologram.SetActorHiddenInGame(!Hologram.IsValidHitResult(Hit));
	}

	if (!bIsLocked && Hologram.IsHidden())
	{
		Hologram.OnInvalidHitResult();
	}
	else
	{
		Hologram.PreHologramPlacement(Hit);
		if (bIsLocked)
		{
			Hologram.SetHologramNudgeLocation();
		}
		else if (!Hologram.TryUpgrade(Hit) && !Hologram.TrySnapToActor(Hit))
		{
			Hologram.SetHologramLocationAndRotation(Hit);
		}
		Hologram.PostHologramPlacement(Hit);
	}
	Hologram.ValidatePlacementAndCost(Inventory);
}
