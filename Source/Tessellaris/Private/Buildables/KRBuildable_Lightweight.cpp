/*
 * Moves a building between an actor and an entry in the lightweight subsystem.
 * HandleLightweightAddition turns an actor into an entry and destroys it, while a temporary actor
 * can stand in for an entry and be released again. mIsLightweightTemporary marks such actors and
 * keeps them from being added a second time.
 */
#include "Buildables/KRBuildable.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Progression/KRRecipe.h"

// After true the caller must not go on with the actor, which may be destroyed. After false it
// remains an ordinary building.
bool AKRBuildable::HandleLightweightAddition()
{
	if( mIsLightweightTemporary )
	{
		CreateAttachmentPointsFromComponents( mAttachmentPoints, this );
		if( !mIsBlueprintBuildEffect )
		{
			SetReplicates( false );
		}
		if( IsValid( mBlueprintProxy ) )
		{
			mBlueprintProxy->RegisterBuildable( this );
		}
		return true;
	}

	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	if( !Lightweights || IsValid( mBlueprintDesigner ) )
	{
		return false;
	}
	// Filled in before the subsystem receives the building, so that the entry is made from one
	// with a swatch.
	if( !mCustomizationData.HasSwatch() )
	{
		mCustomizationData.SwatchDesc = GetDefaultSwatchCustomizationOverride( this );
	}
	const int32 Index = Lightweights->AddFromBuildable( this, mBuildEffectInstignator, mBlueprintProxy );
	if( Index == INDEX_NONE )
	{
		return false;
	}

	if( IsValid( mBlueprintProxy ) )
	{
		// In this order, because a proxy without members destroys itself.
		mBlueprintProxy->RegisterLightweightInstance( GetClass(), Index );
		mBlueprintProxy->UnregisterBuildable( this );
	}

	// An actor that hands itself over after a build effect has registered and may have instances; EndPlay leaves both alone for a temporary.
	if( HasActorBegunPlay() && mCachedBounds.IsValid )
	{
		UnregisterAfterDestruction();
	}
	// Both flags are set before Destroy, because EndPlay runs inside that call, but after
	// UnregisterAfterDestruction has undone the registration.
	mIsLightweightTemporary = true;
	mHandedToLightweightSubsystem = true;
	Destroy();
	return true;
}

// The spawn is deferred, so the caller can still set the actor up and has to finish spawning it.
// Returns null if the spawn fails.
AKRBuildable* AKRBuildable::BeginSpawnLightweightTemporary( UWorld& world, TSubclassOf<AKRBuildable> buildableClass, const FTransform& transform )
{
	AKRBuildable* const Buildable = world.SpawnActorDeferred<AKRBuildable>(
		buildableClass, transform, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	if( Buildable )
	{
		Buildable->SetIsLightweightTemporary( {}, INDEX_NONE );
		Buildable->TearOff();
	}
	return Buildable;
}

void AKRBuildable::SetIsLightweightTemporary( const TArray<FInstanceHandle*>& handles, int32 index )
{
	mIsLightweightTemporary = true;
	// Copies the pointers, not the handles. None of them may be null, since each is told its new
	// owner below.
	mInstanceHandles = handles;
	mLightweightRuntimeIndex = index;
	SetReplicates( false );
	for( FInstanceHandle* const Handle : mInstanceHandles )
	{
		Handle->SetOwner( this );
	}
}

void AKRBuildable::StandInForLightweight( const FRuntimeBuildableInstanceData& lightweight, int32 index )
{
	SetCustomizationDataLightweightNoApply( lightweight.CustomizationData, true );
	SetIsLightweightTemporary( lightweight.InstanceHandles, index );
	mBuiltWithRecipe = lightweight.BuiltWithRecipe;
	mBlueprintProxy = lightweight.BlueprintProxy.Get();
}

void AKRBuildable::StopStandingInForLightweight()
{
	SetCustomizationDataLightweightNoApply( FFactoryCustomizationData(), true );
	// With an empty array the old handles are let go but not told of it, so they keep this actor
	// as owner until another is set.
	SetIsLightweightTemporary( {}, INDEX_NONE );
	mIsDismantleRequested = false;
	mIsQueuedForDismantle = false;
	mIsPaintedByBuildGun = false;

	// The proxy is left before the pointer to it is cleared.
	if( IsValid( mBlueprintProxy ) )
	{
		mBlueprintProxy->UnregisterBuildable( this );
	}
	mBlueprintProxy = nullptr;
}
