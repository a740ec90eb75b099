/*
 * Carries lightweights from the server to the one client that owns the proxy. The server gathers
 * changes in bundles for one buildable class each, which replicate as subobjects. Construction
 * bundles are emptied by reliable calls, a chunk at a time, once the client has reported that it
 * knows the bundle; removal and customization bundles are released when the client reports the
 * same item count as the server. The client hands what arrives to the subsystem, and keeps
 * removals and customizations waiting until their lightweight exists. Tick drives the chunks on
 * the server and repeats unsent acknowledgements on the client.
 */
#include "Factory/KRLightweightBuildableRepProxy.h"

#include "Buildables/KRBuildable.h"
#include "Components/SceneComponent.h"
#include "Factory/KRLightweightBuildableBundles.h"
#include "Factory/KRLightweightBuildableOptions.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLightweightBuildableRepProxy )

AKRLightweightBuildableRepProxy::AKRLightweightBuildableRepProxy()
{
	// The base class is dormant, but the bundles and the calls that refer to them need an open channel.
	NetDormancy = DORM_Never;
	bOnlyRelevantToOwner = true;
	// With the registered list, a bundle replicates only between AddReplicatedSubObject and
	// RemoveReplicatedSubObject, which AddBundle and ReleaseBundle call.
	bReplicateUsingRegisteredSubObjectList = true;

	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}

void AKRLightweightBuildableRepProxy::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRLightweightBuildableRepProxy, mPendingConstructionBundles );
	DOREPLIFETIME( AKRLightweightBuildableRepProxy, mPendingRemovalBundles );
	DOREPLIFETIME( AKRLightweightBuildableRepProxy, mPendingCustomizationBundle );
}

void AKRLightweightBuildableRepProxy::BeginPlay()
{
	Super::BeginPlay();

	AKRLightweightBuildableSubsystem* const Subsystem = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	if( !Subsystem )
	{
		return;
	}
	// From here on the subsystem reports new changes to this proxy. What was built earlier is
	// copied below, within the same call, so nothing can fall between the two or be sent twice.
	Subsystem->RegisterReplicationProxy( this );
	if( HasAuthority() )
	{
		for( const auto& Entry : Subsystem->GetAllRuntimeInstanceData() )
		{
			AddInitialBundle( Entry.Key, Subsystem->GetBuiltWithRecipeForBuildableClass( Entry.Key ), Entry.Value );
		}
	}
}

void AKRLightweightBuildableRepProxy::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( AKRLightweightBuildableSubsystem* const Subsystem = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		Subsystem->UnregisterReplicationProxy( this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRLightweightBuildableRepProxy::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( HasAuthority() )
	{
		SendConstructionChunks();
	}
	else
	{
		SendAcknowledgements();
	}
}

// --- Server ---

template<class TBundle> TBundle& AKRLightweightBuildableRepProxy::AddBundle( TArray<TObjectPtr<TBundle>>& bundles, TSubclassOf<AKRBuildable> buildableClass )
{
	TBundle* const Bundle = NewObject<TBundle>( this );
	Bundle->mBuildableClass = buildableClass;
	AddReplicatedSubObject( Bundle );
	bundles.Add( Bundle );
	return *Bundle;
}

template<class TBundle>
TBundle& AKRLightweightBuildableRepProxy::FindOrAddBundle( TArray<TObjectPtr<TBundle>>& bundles, TSubclassOf<AKRBuildable> buildableClass )
{
	const TObjectPtr<TBundle>* const Found = bundles.FindByPredicate(
		[ buildableClass ]( const TBundle* bundle ) { return bundle->mBuildableClass.Get() == buildableClass.Get(); } );
	// Both AddBundle and this return a reference to the bundle object and not to its slot in the
	// array, so it stays usable when the array grows.
	return Found ? **Found : AddBundle( bundles, buildableClass );
}

template<class TBundle> void AKRLightweightBuildableRepProxy::ReleaseBundle( TArray<TObjectPtr<TBundle>>& bundles, TBundle* bundle )
{
	bundles.Remove( bundle );
	RemoveReplicatedSubObject( bundle );
	bundle->MarkAsGarbage(); // This frees the client's copy too.
}

void AKRLightweightBuildableRepProxy::AddInitialBundle(
	TSubclassOf<AKRBuildable> buildableClass, TSubclassOf<UKRRecipe> recipe, const TArray<FRuntimeBuildableInstanceData>& lightweights )
{
	if( lightweights.IsEmpty() )
	{
		return;
	}
	UKRLightweightBuildableConstructionBundle& Bundle = AddBundle( mPendingConstructionBundles, buildableClass );
	Bundle.mBuiltWithRecipe = recipe;

	for( int32 Index = 0; Index < lightweights.Num(); ++Index )
	{
		// A bundle has one recipe, so a lightweight that was built with another one travels in a bundle of that recipe.
		const FRuntimeBuildableInstanceData& Lightweight = lightweights[ Index ];
		// The recipe is that of the first lightweight of the class that has one. Take recipes R, S
		// and an invalid third entry: all three indices are added here, 1 and 2 with the flag set,
		// and index 1 also goes into a bundle for S.
		const bool HasOtherRecipe = Lightweight.IsValid() && Lightweight.BuiltWithRecipe.Get() != recipe.Get();
		Bundle.AddItem( Index, !Lightweight.IsValid() || HasOtherRecipe );
		if( HasOtherRecipe )
		{
			AddConstructedRuntimeDataForIndex( buildableClass, Lightweight, Index, AKRLightweightBuildableSubsystem::NoConstructID, nullptr, INDEX_NONE );
		}
	}
}

void AKRLightweightBuildableRepProxy::AddConstructedRuntimeDataForIndex( TSubclassOf<AKRBuildable> buildableClass,
	const FRuntimeBuildableInstanceData& lightweight, int32 index, uint16 constructID, AActor* instigator, int32 blueprintBuildEffectIndex )
{
	// Until the ID arrives, the client of the builder shows a preview. Only the IDs with which a bundle begins are certain to arrive before the bundle is
	// released. The other clients have no preview, and each bundle costs them time: after a silence, they would get hundreds of floors one by one.
	const bool IsAwaited = constructID != 0 && constructID != AKRLightweightBuildableSubsystem::NoConstructID
		&& ( !instigator || instigator->GetNetConnection() == GetNetConnection() );
	// A bundle is reused only if class, recipe and blueprint effect agree and, for an awaited ID,
	// if it already carries that ID. For a row of five floors with ID 7, the first floor opens a
	// bundle with 7 and the other four join it. An ID that is not awaited does not restrict the
	// choice.
	const auto* const Found = mPendingConstructionBundles.FindByPredicate(
		[ & ]( const UKRLightweightBuildableConstructionBundle* bundle )
		{
			return bundle->mBuildableClass.Get() == buildableClass.Get() && bundle->mBuiltWithRecipe.Get() == lightweight.BuiltWithRecipe.Get()
				&& bundle->mBlueprintBuildEffectIndex == blueprintBuildEffectIndex
				&& ( !IsAwaited || bundle->mIncomingNetConstructIds.Contains( constructID ) );
		} );

	UKRLightweightBuildableConstructionBundle& Bundle = Found ? **Found : AddBundle( mPendingConstructionBundles, buildableClass );
	if( !Found )
	{
		Bundle.mBuiltWithRecipe = lightweight.BuiltWithRecipe;
		Bundle.mConstructionInstigator = instigator;
		Bundle.mBlueprintBuildEffectIndex = blueprintBuildEffectIndex;
	}
	Bundle.AddItem( index );

	// All lightweights of one blueprint or one row of foundations have the same ID.
	if( IsAwaited )
	{
		Bundle.mIncomingNetConstructIds.AddUnique( constructID );
	}
	ForceNetUpdate();
}

void AKRLightweightBuildableRepProxy::AddRemovedRuntimeDataForIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	// Removals of one class share a bundle until the client's acknowledgement releases it. The
	// next removal then starts a new one.
	FindOrAddBundle( mPendingRemovalBundles, buildableClass ).AddItem( index );
	ForceNetUpdate();
}

void AKRLightweightBuildableRepProxy::AddCustomizationDataForIndex(
	TSubclassOf<AKRBuildable> buildableClass, const FFactoryCustomizationData& customization, int32 index )
{
	FindOrAddBundle( mPendingCustomizationBundle, buildableClass ).SetItem( index, customization );
	ForceNetUpdate();
}

void AKRLightweightBuildableRepProxy::SendConstructionChunks()
{
	const FLightweightBuildableOptions Options = FLightweightBuildableOptions::Read();
	// Takes the bundles in turn, starting after the last one visited, so that a large bundle
	// cannot hold up the others. NumLeft ends the loop after one round. The modulo also brings the
	// position back into range when bundles have been released: after position 5 with two bundles
	// left, 6 % 2 gives 0.
	for( int32 NumLeft = mPendingConstructionBundles.Num(); NumLeft > 0 && mSendingBundles.Num() < Options.MaxChunksInFlight; --NumLeft )
	{
		mLastSentPosition = ( mLastSentPosition + 1 ) % mPendingConstructionBundles.Num();
		UKRLightweightBuildableConstructionBundle* const Bundle = mPendingConstructionBundles[ mLastSentPosition ];
		// The client must know the bundle first, because a reference to an object it has not
		// received would arrive as null. A bundle has at most one unanswered chunk, so an
		// acknowledgement needs to name just the bundle.
		if( Bundle->mClientHasReceivedInitial && Bundle->HasUnsentItems() && !mSendingBundles.Contains( Bundle ) )
		{
			mSendingBundles.Add( Bundle );
			Client_SendConstructionBundle( Bundle, Bundle->TakeNextChunk( Options.MaxLightweightsPerChunk, GetActorLocation() ) );
		}
	}
}

void AKRLightweightBuildableRepProxy::Server_NotifyBundleInitialRepReceived_Implementation( UKRLightweightBuildableConstructionBundle* bundle )
{
	// The report may concern a bundle that was released in the meantime, which is ignored.
	if( bundle && mPendingConstructionBundles.Contains( bundle ) )
	{
		bundle->mClientHasReceivedInitial = true;
	}
}

void AKRLightweightBuildableRepProxy::Server_NotifyBundleBunchReceived_Implementation( UKRLightweightBuildableConstructionBundle* bundle )
{
	// Removing the bundle from the sending list frees its place for another chunk, even if it has
	// items left. Items may also have been added while the chunk was under way; the bundle then
	// stays and is sent again.
	if( bundle && mSendingBundles.Remove( bundle ) > 0 && !bundle->HasUnsentItems() )
	{
		ReleaseBundle( mPendingConstructionBundles, bundle );
	}
}

void AKRLightweightBuildableRepProxy::Server_NotifyRemovalBundleReplicated_Implementation(
	int32 clientCount, UKRLightweightBuildableRemovalBundle* removalBundle )
{
	// The bundle may have grown since the client counted. If the client reports 5 items and the
	// server now holds 6, the bundle is kept until a report of 6 arrives.
	if( removalBundle && mPendingRemovalBundles.Contains( removalBundle ) && removalBundle->GetFullSize() == clientCount )
	{
		ReleaseBundle( mPendingRemovalBundles, removalBundle );
	}
}

void AKRLightweightBuildableRepProxy::Server_NotifyCustomizationBundleReplicated_Implementation(
	int32 clientCount, UKRLightweightCustomizationBundle* customizationBundle )
{
	if( !customizationBundle || !mPendingCustomizationBundle.Contains( customizationBundle ) || customizationBundle->GetFullSize() != clientCount )
	{
		return;
	}
	// Released before the loop, or AddCustomizationDataForIndex would find this same bundle and
	// put the items back into it. Marking it as garbage does not free it at once, so its items can
	// still be read below.
	ReleaseBundle( mPendingCustomizationBundle, customizationBundle );

	// Overwriting an item does not change the count, so the acknowledgement may be older than the item's latest customization.
	AKRLightweightBuildableSubsystem* const Subsystem = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	for( const FLightweightBuildableCustomizationItem& Item : customizationBundle->GetItems() )
	{
		// If index 4 was painted red and then blue, the count is 1 both times and the client may
		// have counted the red one. The blue one is therefore queued again, unless the lightweight
		// is gone.
		if( Item.WasOverwritten && Subsystem && Subsystem->FindValidLightweight( customizationBundle->mBuildableClass, Item.Index ) )
		{
			AddCustomizationDataForIndex( customizationBundle->mBuildableClass, Item.CustomizationData, Item.Index );
		}
	}
}

// --- Client ---

void AKRLightweightBuildableRepProxy::Client_SendConstructionBundle_Implementation(
	UKRLightweightBuildableConstructionBundle* bundle, const TArray<FLightweightBuildableReplicationItem>& Items )
{
	if( !bundle )
	{
		return;
	}
	if( AKRLightweightBuildableSubsystem* const Subsystem = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		for( const FLightweightBuildableReplicationItem& Item : Items )
		{
			if( Item.IsValid )
			{
				Subsystem->AddFromReplicatedData( bundle->mBuildableClass, bundle->mBuiltWithRecipe, Item, bundle->mMaxSize, bundle->mConstructionInstigator,
					bundle->mBlueprintBuildEffectIndex );
			}
		}
	}
	// Customizations and removals that came before this chunk may have been waiting for the
	// lightweights just added.
	ApplyDeferredChanges();
	// Sent even if there was no subsystem or no valid item, because the server keeps the bundle's
	// place occupied until the answer comes.
	Server_NotifyBundleBunchReceived( bundle );
}

void AKRLightweightBuildableRepProxy::DeferRemoval( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	if( index >= 0 )
	{
		mDeferredRemovals.Add( { buildableClass, index } );
	}
}

void AKRLightweightBuildableRepProxy::DeferCustomization(
	TSubclassOf<AKRBuildable> buildableClass, int32 index, const FFactoryCustomizationData& customization )
{
	AKRLightweightBuildableSubsystem* const Subsystem = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	// A customization that arrives after the removal is dropped. It would otherwise wait for a
	// lightweight that does not come back.
	if( Subsystem && index >= 0 && !mRemovedLightweights.Contains( { buildableClass, index } ) )
	{
		Subsystem->KeepClassesAlive( customization );
		// Add replaces an earlier entry with the same key, so only the latest waiting
		// customization is applied.
		mDeferredCustomizations.Add( { buildableClass, index }, customization );
	}
}

void AKRLightweightBuildableRepProxy::ApplyDeferredChanges()
{
	AKRLightweightBuildableSubsystem* const Subsystem = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	if( !Subsystem )
	{
		return;
	}
	// Customizations go before removals. If both wait for the same lightweight, the reverse order
	// would remove it first and leave the customization in the map.
	for( auto It = mDeferredCustomizations.CreateIterator(); It; ++It )
	{
		if( Subsystem->FindValidLightweight( It.Key().BuildableClass, It.Key().RuntimeIndex ) )
		{
			Subsystem->SetCustomizationDataOnInstance( It.Key().BuildableClass, MoveTemp( It.Value() ), It.Key().RuntimeIndex );
			It.RemoveCurrent();
		}
	}
	for( auto It = mDeferredRemovals.CreateIterator(); It; ++It )
	{
		if( Subsystem->FindValidLightweight( It->BuildableClass, It->RuntimeIndex ) )
		{
			Subsystem->RemoveByInstanceIndex( It->BuildableClass, It->RuntimeIndex );
			// Remembered so that DeferCustomization can refuse latecomers. The key must be copied
			// before RemoveCurrent takes the entry away.
			mRemovedLightweights.Add( *It );
			It.RemoveCurrent();
		}
	}
}

void AKRLightweightBuildableRepProxy::QueueAcknowledgement( UKRLightweightBundle* bundle )
{
	mBundlesToAcknowledge.AddUnique( bundle );
	// Tries at once. Without a connection the bundle stays queued, and Tick tries again.
	SendAcknowledgements();
}

void AKRLightweightBuildableRepProxy::SendAcknowledgements()
{
	// A call to the server needs an owning connection and would be dropped without one, so the
	// queue is kept.
	if( !GetNetConnection() )
	{
		return;
	}
	for( const TWeakObjectPtr<UKRLightweightBundle>& Bundle : mBundlesToAcknowledge )
	{
		// The server may have released the bundle while its acknowledgement was queued, and there
		// is nothing left to report then.
		if( Bundle.IsValid() )
		{
			Bundle->Acknowledge();
		}
	}
	mBundlesToAcknowledge.Reset();
}
