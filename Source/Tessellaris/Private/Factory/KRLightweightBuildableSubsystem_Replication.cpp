#include "Factory/KRLightweightBuildableSubsystem.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "KRGameState.h"
#include "Progression/KRRecipe.h"

/** A client grows its arrays to the indices and sizes that it is sent, so it refuses those that no real world reaches. */
static constexpr int32 MaxReplicatedRecordsPerClass = 1 << 23;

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
	if( mCachedLocalRepProxy == proxy )
	{
		mCachedLocalRepProxy = nullptr;
	}
}

void AKRLightweightBuildableSubsystem::AddFromReplicatedData( TSubclassOf<AKRBuildable> buildableClass, TSubclassOf<UKRRecipe> recipe,
	const FLightweightBuildableReplicationItem& item, int32 maxSize, AActor* instigator, int32 blueprintBuildEffectIndex )
{
	if( item.Index < 0 || FMath::Max( item.Index, maxSize ) >= MaxReplicatedRecordsPerClass || !recipe || !FindInstanceData( buildableClass ) )
	{
		return;
	}
	FRuntimeBuildableInstanceData Record;
	Record.Transform = item.Transform;
	Record.CustomizationData = item.CustomizationData;
	Record.BuiltWithRecipe = recipe;

	if( !mCachedGameState )
	{
		KeepClassesAlive( Record );
		mPendingGamestateAdds.FindOrAdd( buildableClass ).Add( { MoveTemp( Record ), item.Index } );
		return;
	}
	if( FRuntimeBuildableInstanceData* const Stored = PlaceReplicatedRecord(
			buildableClass, MoveTemp( Record ), item.Index, maxSize, StartsHidden( instigator, blueprintBuildEffectIndex ) ) )
	{
		StartBuildEffect( buildableClass, *Stored, item.Index, instigator, blueprintBuildEffectIndex );
	}
}

FRuntimeBuildableInstanceData* AKRLightweightBuildableSubsystem::PlaceReplicatedRecord(
	TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData&& record, int32 index, int32 maxSize, bool hidden )
{
	ResolveCustomization( record.CustomizationData );
	if( FindValidRecord( buildableClass, index ) || !CreateInstances( buildableClass, record, index, hidden ) )
	{
		return nullptr;
	}

	TArray<FRuntimeBuildableInstanceData>& Records = mRuntimeInstanceData.FindOrAdd( buildableClass );
	Records.AddDefaulted( FMath::Max( FMath::Max( index, maxSize ) + 1 - Records.Num(), 0 ) );

	// The record's blueprint may have claimed the empty slot already.
	FRuntimeBuildableInstanceData& Slot = Records[ index ];
	record.BlueprintProxy = Slot.BlueprintProxy;
	Slot = MoveTemp( record );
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
			PlaceReplicatedRecord( Entry.Key, MoveTemp( Pending.Record ), Pending.Index, 0, false );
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
		if( !Blueprint || Slot )
		{
			It.RemoveCurrent();
		}
	}
}
