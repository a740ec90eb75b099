/*
 * Brings replicated lightweights into the local arrays under the indices they were sent with, and
 * links them to their blueprints. AddFromReplicatedData checks an item and either places it or
 * queues it until NotifyGamestateReceived has the game state. Blueprint links can arrive before or
 * after the lightweight: they go into the slot if it exists, and otherwise wait until
 * ApplyPendingBlueprintProxyRegistrations finds one.
 */
#include "Factory/KRLightweightBuildableSubsystem.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "KRGameState.h"
#include "Progression/KRRecipe.h"

/** A client grows its arrays to the indices and sizes that it is sent, so it refuses those that no real world reaches. */
static constexpr int32 MaxReplicatedLightweightsPerClass = 1 << 23;

void AKRLightweightBuildableSubsystem::RegisterReplicationProxy( AKRLightweightBuildableRepProxy* proxy )
{
	if( GetNetMode() == NM_Client )
	{
		mCachedLocalRepProxy = proxy;
	}
	else
	{
		mAllLightweightReplicationProxies.AddUnique( proxy );
	}
}

void AKRLightweightBuildableSubsystem::UnregisterReplicationProxy( AKRLightweightBuildableRepProxy* proxy )
{
	mAllLightweightReplicationProxies.Remove( proxy );
	// Compared first, so that an old proxy leaving late does not clear a newer one.
	if( mCachedLocalRepProxy == proxy )
	{
		mCachedLocalRepProxy = nullptr;
	}
}

void AKRLightweightBuildableSubsystem::AddFromReplicatedData( TSubclassOf<AKRBuildable> buildableClass, TSubclassOf<UKRRecipe> recipe,
	const FLightweightBuildableReplicationItem& item, int32 maxSize, AActor* instigator, int32 blueprintBuildEffectIndex )
{
	// The highest index or size let through is 8388607, which makes PlaceReplicatedLightweight
	// grow the array to 8388608 slots at most.
	if( item.Index < 0 || FMath::Max( item.Index, maxSize ) >= MaxReplicatedLightweightsPerClass || !recipe || !FindInstanceData( buildableClass ) )
	{
		return;
	}
	FRuntimeBuildableInstanceData Lightweight;
	Lightweight.Transform = item.Transform;
	Lightweight.CustomizationData = item.CustomizationData;
	Lightweight.BuiltWithRecipe = recipe;

	if( !mCachedGameState )
	{
		KeepClassesAlive( Lightweight );
		// maxSize and the effect arguments are not queued: these lightweights are placed later,
		// visible from the start and without a build effect.
		mPendingGamestateAdds.FindOrAdd( buildableClass ).Add( { MoveTemp( Lightweight ), item.Index } );
		return;
	}
	if( FRuntimeBuildableInstanceData* const Stored = PlaceReplicatedLightweight(
			buildableClass, MoveTemp( Lightweight ), item.Index, maxSize, StartsHidden( instigator, blueprintBuildEffectIndex ) ) )
	{
		StartBuildEffect( buildableClass, *Stored, item.Index, instigator, blueprintBuildEffectIndex );
	}
}

FRuntimeBuildableInstanceData* AKRLightweightBuildableSubsystem::PlaceReplicatedLightweight(
	TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData&& lightweight, int32 index, int32 maxSize, bool hidden )
{
	ResolveCustomization( lightweight.CustomizationData );
	// The occupied slot is tested first, so an item that arrives twice makes no second set of
	// instances. Instances are created before the array grows, so a failure leaves the array as it
	// was.
	if( FindValidLightweight( buildableClass, index ) || !CreateInstances( buildableClass, lightweight, index, hidden ) )
	{
		return nullptr;
	}

	TArray<FRuntimeBuildableInstanceData>& Lightweights = mRuntimeInstanceData.FindOrAdd( buildableClass );
	// With 3 slots, index 5 and maxSize 0 this adds 3, making 5 the last valid index. An array
	// that is longer than needed gives a negative count, which the outer Max turns into 0.
	Lightweights.AddDefaulted( FMath::Max( FMath::Max( index, maxSize ) + 1 - Lightweights.Num(), 0 ) );

	// The lightweight's blueprint may have claimed the empty slot already.
	FRuntimeBuildableInstanceData& Slot = Lightweights[ index ];
	lightweight.BlueprintProxy = Slot.BlueprintProxy;
	Slot = MoveTemp( lightweight );
	// Reads the slot, because lightweight has been moved from.
	AddToGrid( buildableClass, Slot, index );
	return &Slot;
}

void AKRLightweightBuildableSubsystem::NotifyGamestateReceived()
{
	mCachedGameState = AKRGameState::Get( GetWorld() );
	for( auto& Entry : mPendingGamestateAdds )
	{
		for( FPendingGamestateRuntimeDataAdd& Pending : Entry.Value )
		{
			PlaceReplicatedLightweight( Entry.Key, MoveTemp( Pending.Lightweight ), Pending.Index, 0, false );
		}
	}
	mPendingGamestateAdds.Empty();
}

void AKRLightweightBuildableSubsystem::NotifyInstancesOfBlueprintProxy(
	const TArray<FBuildableClassLightweightIndices>& classAndIndices, AKRBlueprintProxy* proxy )
{
	for( const FBuildableClassLightweightIndices& Entry : classAndIndices )
	{
		for( const int32 Index : Entry.Indices )
		{
			if( FRuntimeBuildableInstanceData* const Slot = GetRuntimeDataForBuildableClassAndIndex( Entry.BuildableClass, Index ) )
			{
				Slot->BlueprintProxy = proxy;
			}
			else if( Entry.BuildableClass && Index >= 0 )
			{
				mPendingBlueprintProxyRegistrations.Add( { Entry.BuildableClass, Index }, proxy );
			}
		}
	}
}

void AKRLightweightBuildableSubsystem::ApplyPendingBlueprintProxyRegistrations()
{
	for( auto It = mPendingBlueprintProxyRegistrations.CreateIterator(); It; ++It )
	{
		const FLightweightBuildableKey Key = It.Key();
		AKRBlueprintProxy* const Blueprint = It.Value().Get();
		FRuntimeBuildableInstanceData* const Slot = GetRuntimeDataForBuildableClassAndIndex( Key.BuildableClass, Key.RuntimeIndex );
		if( Blueprint && Slot )
		{
			Slot->BlueprintProxy = Blueprint;
			Blueprint->RegisterLightweightInstance( Key.BuildableClass, Key.RuntimeIndex );
		}
		// A link is dropped when its blueprint is gone or when it has just been applied; a live
		// blueprint without a slot stays for the next call.
		if( !Blueprint || Slot )
		{
			It.RemoveCurrent();
		}
	}
}
