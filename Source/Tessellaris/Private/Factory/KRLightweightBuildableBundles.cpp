/*
 * Carries lightweight buildables, their removals and their customizations from the server to a
 * client, in bundles of one class each. The server fills a bundle through AddItem or SetItem.
 * Construction items are handed out in chunks by TakeNextChunk, nearest to the player first, while
 * the change bundles replicate theirs as fast arrays. On the client, changes are deferred through
 * the proxy, applied together and acknowledged once the number received reaches the full size. A
 * bundle must have its proxy as outer, since GetProxy relies on that.
 */
#include "Factory/KRLightweightBuildableBundles.h"

#include "Buildables/KRBuildable.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLightweightBuildableBundles )

/** Returns the customization without its floats, which the client builds for itself. */
static FFactoryCustomizationData WithoutCustomFloats( FFactoryCustomizationData customization )
{
	customization.Data.Empty();
	return customization;
}

void UKRLightweightBundle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The class goes out with the first replication alone, so it must be set before that and not
	// change later.
	DOREPLIFETIME_CONDITION( UKRLightweightBundle, mBuildableClass, COND_InitialOnly );
}

AKRLightweightBuildableRepProxy& UKRLightweightBundle::GetProxy() const { return *CastChecked<AKRLightweightBuildableRepProxy>( GetOuter() ); }

// --- Construction ---

void UKRLightweightBuildableConstructionBundle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRLightweightBuildableConstructionBundle, mBuiltWithRecipe, COND_InitialOnly );
	// Items added after the first replication raise mMaxSize on the server alone; the client keeps
	// the size it got.
	DOREPLIFETIME_CONDITION( UKRLightweightBuildableConstructionBundle, mMaxSize, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( UKRLightweightBuildableConstructionBundle, mBlueprintBuildEffectIndex, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( UKRLightweightBuildableConstructionBundle, mConstructionInstigator, COND_InitialOnly );
	DOREPLIFETIME( UKRLightweightBuildableConstructionBundle, mIncomingNetConstructIds );
}

void UKRLightweightBuildableConstructionBundle::AddItem( int32 index, bool isEmptySlot )
{
	// This comes before all items whose distance is known.
	mUnsentItems.HeapPush( { .Index = index, .IsEmptySlot = isEmptySlot } );
	++mMaxSize;
}

// Pops up to maxNum items from the heap, so repeated calls empty it. The last chunk may be
// shorter.
TArray<FLightweightBuildableReplicationItem> UKRLightweightBuildableConstructionBundle::TakeNextChunk( int32 maxNum, const FVector& playerLocation )
{
	AKRLightweightBuildableSubsystem& Subsystem = *AKRLightweightBuildableSubsystem::Get( GetProxy().GetWorld() );
	constexpr double MaxDistanceFromCenter = 50000.0;
	// Distances are measured from a remembered place, so that the heap is not rebuilt for each
	// chunk: a player 40000 units from the center keeps the order, one at 60000 causes a new
	// measurement.
	if( !mCenter || FVector::Dist( *mCenter, playerLocation ) > MaxDistanceFromCenter )
	{
		mCenter = playerLocation;
		MeasureDistances( Subsystem );
	}
	TArray<FLightweightBuildableReplicationItem> Chunk;
	Chunk.Reserve( FMath::Min( maxNum, mUnsentItems.Num() ) );
	while( Chunk.Num() < maxNum && HasUnsentItems() )
	{
		FUnsentItem Next;
		mUnsentItems.HeapPop( Next, false );
		FLightweightBuildableReplicationItem& Item = Chunk.AddDefaulted_GetRef();
		Item.Index = Next.Index;
		if( !Next.IsEmptySlot )
		{
			// One that was removed meanwhile is sent too, because the client keeps its removal until it has the lightweight.
			const FRuntimeBuildableInstanceData& Lightweight = *Subsystem.GetRuntimeDataForBuildableClassAndIndex( mBuildableClass, Next.Index );
			Item.Transform = Lightweight.Transform;
			Item.CustomizationData = WithoutCustomFloats( Lightweight.CustomizationData );
			Item.IsValid = 1;
		}
	}
	return Chunk;
}

// Needs mCenter to be set. Changing distances in place would break the order of the heap, so the
// items are pushed into a new one.
void UKRLightweightBuildableConstructionBundle::MeasureDistances( AKRLightweightBuildableSubsystem& subsystem )
{
	const TArray<FRuntimeBuildableInstanceData>& Lightweights = subsystem.GetAllRuntimeInstanceData().FindChecked( mBuildableClass );
	TArray<FUnsentItem> Measured;
	Measured.Reserve( mUnsentItems.Num() );
	for( FUnsentItem& Item : mUnsentItems )
	{
		// An empty slot has no place, and the client does not wait for it.
		Item.DistanceSquared = Item.IsEmptySlot ? TNumericLimits<double>::Max()
												: FVector::DistSquared( Lightweights[ Item.Index ].Transform.GetLocation(), *mCenter );
		Measured.HeapPush( Item );
	}
	mUnsentItems = MoveTemp( Measured );
}

// The class arrives with the initial replication and so shows that the bundle has reached the
// client.
void UKRLightweightBuildableConstructionBundle::OnRep_BuildableClass() { GetProxy().QueueAcknowledgement( this ); }

void UKRLightweightBuildableConstructionBundle::Acknowledge() { GetProxy().NotifyConstructBundleInitialRepReceived( this ); }

void UKRLightweightBuildableConstructionBundle::OnRep_IncomingConstructIds()
{
	if( AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetProxy().GetWorld() ) )
	{
		// The whole array is gone through whenever it changes, so an ID can be passed on again.
		for( const uint16 ID : mIncomingNetConstructIds )
		{
			Subsystem->RemovePendingConstructionHologramForLightweight( ID );
		}
	}
}

// --- Changes ---

void UKRLightweightChangeBundle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRLightweightChangeBundle, mFullSize );
}

void UKRLightweightChangeBundle::OnItemsAdded( TConstArrayView<int32> positions )
{
	// Only additions raise this count. If changes did too, an item that changed twice could make
	// the bundle seem complete too early.
	mNumReceived += positions.Num();
	OnItemsChanged( positions );
}

void UKRLightweightChangeBundle::OnItemsChanged( TConstArrayView<int32> positions )
{
	mPendingIndices.Append( positions.GetData(), positions.Num() );
	DeliverPendingItems();
}

void UKRLightweightChangeBundle::DeliverPendingItems()
{
	// Items can arrive before the class does. Their positions then stay in mPendingIndices until a
	// call that finds the class.
	if( !mBuildableClass || mPendingIndices.IsEmpty() )
	{
		return;
	}
	for( const int32 Position : mPendingIndices )
	{
		DeliverItem( Position );
	}
	mPendingIndices.Reset();
	// Called once after the whole batch, so that the proxy gets the deferred items together.
	GetProxy().ApplyDeferredChanges();

	// With 3 of 5 items received, nothing is acknowledged yet. Once the bundle is complete, a
	// later change to one of its items queues an acknowledgement again.
	if( mNumReceived >= mFullSize )
	{
		GetProxy().QueueAcknowledgement( this );
	}
}

// --- Removal ---

bool FLightweightBuildableRemovalArray::NetDeltaSerialize( FNetDeltaSerializeInfo& deltaParms )
{
	return FastArrayDeltaSerialize<FLightweightBuildableRemovalItem, FLightweightBuildableRemovalArray>( Items, deltaParms, *this );
}

void UKRLightweightBuildableRemovalBundle::PostInitProperties()
{
	Super::PostInitProperties();
	mLightweightBuildableRemovalArray.Bundle = this;
}

void UKRLightweightBuildableRemovalBundle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRLightweightBuildableRemovalBundle, mLightweightBuildableRemovalArray );
}

void UKRLightweightBuildableRemovalBundle::AddItem( int32 index )
{
	FLightweightBuildableRemovalItem& Item = mLightweightBuildableRemovalArray.Items.AddDefaulted_GetRef();
	Item.Index = index;
	// Without this call the fast array would not see the new item as something to send.
	mLightweightBuildableRemovalArray.MarkItemDirty( Item );
	mFullSize = mLightweightBuildableRemovalArray.Items.Num();
}

void UKRLightweightBuildableRemovalBundle::DeliverItem( int32 position )
{
	GetProxy().DeferRemoval( mBuildableClass, mLightweightBuildableRemovalArray.Items[ position ].Index );
}

void UKRLightweightBuildableRemovalBundle::Acknowledge() { GetProxy().Server_NotifyRemovalBundleReplicated( mNumReceived, this ); }

// --- Customization ---

bool FLightweightBuildableCustomizationArray::NetDeltaSerialize( FNetDeltaSerializeInfo& deltaParms )
{
	return FastArrayDeltaSerialize<FLightweightBuildableCustomizationItem, FLightweightBuildableCustomizationArray>( Items, deltaParms, *this );
}

void UKRLightweightCustomizationBundle::PostInitProperties()
{
	Super::PostInitProperties();
	mLightweightCustomizationArray.Bundle = this;
}

void UKRLightweightCustomizationBundle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRLightweightCustomizationBundle, mLightweightCustomizationArray );
}

void UKRLightweightCustomizationBundle::SetItem( int32 index, const FFactoryCustomizationData& customization )
{
	TArray<FLightweightBuildableCustomizationItem>& Items = mLightweightCustomizationArray.Items;
	// FindOrAdd serves both cases: an unknown index is stored with the position that the next item
	// will take. Starting empty, index 7 gets position 0, which equals Items.Num(), so it is new;
	// the second time it still gets 0, but Items.Num() is 1, so item 0 is overwritten.
	const int32 Position = mPositionsByIndex.FindOrAdd( index, Items.Num() );
	const bool IsNew = Position == Items.Num();

	FLightweightBuildableCustomizationItem& Item = IsNew ? Items.AddDefaulted_GetRef() : Items[ Position ];
	Item.Index = index;
	Item.CustomizationData = WithoutCustomFloats( customization );
	Item.WasOverwritten = !IsNew;
	mLightweightCustomizationArray.MarkItemDirty( Item );
	// Setting the same index again does not raise the full size, so the client does not wait for
	// another item.
	mFullSize = Items.Num();
}

void UKRLightweightCustomizationBundle::DeliverItem( int32 position )
{
	const FLightweightBuildableCustomizationItem& Item = GetItems()[ position ];
	GetProxy().DeferCustomization( mBuildableClass, Item.Index, Item.CustomizationData );
}

void UKRLightweightCustomizationBundle::Acknowledge() { GetProxy().Server_NotifyCustomizationBundleReplicated( mNumReceived, this ); }
