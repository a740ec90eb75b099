/*
 * Refers to a lightweight buildable by class and index, and remembers its transform as a check.
 * Resolving looks up the slot again on each call, so no pointer into the subsystem's data is kept.
 * Changing, removing and spawning go through the subsystem and must happen on the game thread.
 */
#include "Factory/KRLightweightBuildableInstanceRef.h"

#include "Buildables/KRBuildable.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLightweightBuildableInstanceRef )

void FLightweightBuildableInstanceRef::Initialize( AKRLightweightBuildableSubsystem* subsystem, TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	OwnerSubsystem = subsystem;
	BuildableClass = buildableClass;
	// The ID stays at INDEX_NONE if the subsystem or the lightweight is missing; Transform and
	// BuiltWithRecipe then keep their earlier values.
	LightweightBuildableID = INDEX_NONE;
	if( const FRuntimeBuildableInstanceData* const Lightweight = subsystem ? subsystem->GetRuntimeDataForBuildableClassAndIndex( buildableClass, index )
																		   : nullptr )
	{
		LightweightBuildableID = index;
		Transform = Lightweight->Transform;
		BuiltWithRecipe = Lightweight->BuiltWithRecipe;
	}
}

AKRLightweightBuildableSubsystem* FLightweightBuildableInstanceRef::GetOwnerSubsystem() const { return OwnerSubsystem.Get(); }

FRuntimeBuildableInstanceData* FLightweightBuildableInstanceRef::ResolveBuildableInstanceData() const
{
	AKRLightweightBuildableSubsystem* const Subsystem = GetOwnerSubsystem();
	FRuntimeBuildableInstanceData* const Lightweight = Subsystem ? Subsystem->GetRuntimeDataForBuildableClassAndIndex( BuildableClass, LightweightBuildableID )
																 : nullptr;
	// The index alone does not prove that the slot still holds the same lightweight. If the
	// transform found there no longer matches the remembered one, the reference resolves to null.
	return Lightweight && Lightweight->Transform.Equals( Transform, UE_KINDA_SMALL_NUMBER ) ? Lightweight : nullptr;
}

bool FLightweightBuildableInstanceRef::SetCustomizationData( const FFactoryCustomizationData& customization ) const
{
	check( IsInGameThread() );
	if( !IsValid() )
	{
		return false;
	}
	OwnerSubsystem->SetCustomizationDataOnInstance( BuildableClass, customization, LightweightBuildableID );
	return true;
}

bool FLightweightBuildableInstanceRef::Remove()
{
	check( IsInGameThread() );
	if( !IsValid() )
	{
		return false;
	}
	OwnerSubsystem->RemoveByInstanceIndex( BuildableClass, LightweightBuildableID );
	// This resets one reference; copies of it keep the index and depend on the transform check
	// when resolved.
	LightweightBuildableID = INDEX_NONE;
	return true;
}

AKRBuildable* FLightweightBuildableInstanceRef::SpawnTemporaryBuildable() const
{
	check( IsInGameThread() );
	FRuntimeBuildableInstanceData* const Lightweight = ResolveBuildableInstanceData();
	bool Spawned = false;
	// A resolved lightweight implies a live subsystem, so OwnerSubsystem is not tested again.
	// Callers are not told whether the buildable was spawned now or was already there.
	const FInstanceToTemporaryBuildable* const Temporary = Lightweight
		? OwnerSubsystem->FindOrSpawnBuildableForRuntimeData( Lightweight, LightweightBuildableID, Spawned )
		: nullptr;
	return Temporary ? Temporary->Buildable.Get() : nullptr;
}

bool UKRLightweightBuildableBlueprintLibrary::ResolveLightweightCustomizationData(
	const FLightweightBuildableInstanceRef& instance, FFactoryCustomizationData& out_customization )
{
	const FRuntimeBuildableInstanceData* const Lightweight = instance.ResolveBuildableInstanceData();
	if( Lightweight )
	{
		// Without a lightweight, the caller's customization is left as it was.
		out_customization = Lightweight->CustomizationData;
	}
	return Lightweight != nullptr;
}
