/*
 * Manages the ports, saving, replication and item ownership of a conveyor. Items lie either in the
 * conveyor's own list, mItems, or in the ring of a chain actor that runs a whole row of conveyors.
 * GetItems shows both as one list without changing anything, whereas TakeItems and AddItems first
 * revert the chain and then work on the own list. Lists are ordered front first, by falling
 * offset, and offsets count from the start of the conveyor.
 */
#include "Buildables/KRBuildableConveyorBase.h"

#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableConveyorBase )

static const TCHAR* const ConveyorInputName = TEXT( "ConveyorAny0" );
static const TCHAR* const ConveyorOutputName = TEXT( "ConveyorAny1" );

static float GetDistanceToPartnerPort( const UKRFactoryConnectionComponent& port )
{
	const UKRFactoryConnectionComponent* const Partner = port.GetConnection();
	// A port without a partner gives 0, the same as two ports that touch.
	return Partner ? static_cast<float>( FVector::Dist( port.GetComponentLocation(), Partner->GetComponentLocation() ) ) : 0.f;
}

/** Appends items to a list that is ordered front first, and restores that order if the list had items before. */
static void MergeConveyorItems( TArray<FConveyorBeltItem>& list, TArray<FConveyorBeltItem> items )
{
	if( list.IsEmpty() )
	{
		list = MoveTemp( items );
		return;
	}
	list.Append( MoveTemp( items ) );
	// Offsets 300 and 100 joined by 200 become 300, 200, 100. Code that takes entry 0 for the item
	// nearest the output depends on this order.
	list.StableSort( []( const FConveyorBeltItem& a, const FConveyorBeltItem& b ) { return a.Offset > b.Offset; } );
}

AKRBuildableConveyorBase::AKRBuildableConveyorBase()
{
	const auto CreatePort = [ this ]( FName name )
	{
		UKRFactoryConnectionComponent* const Port = CreateDefaultSubobject<UKRFactoryConnectionComponent>( name );
		// The direction is left open here, although the rest of the class treats mConnection0 as
		// input and mConnection1 as output.
		Port->SetDirection( EFactoryConnectionDirection::FCD_ANY );
		Port->SetForwardPeekAndGrabToBuildable( true );
		Port->SetConnectorClearance( 0.f );
		Port->SetupAttachment( RootComponent );
		return Port;
	};
	mConnection0 = CreatePort( ConveyorInputName );
	mConnection1 = CreatePort( ConveyorOutputName );
	mConnection1->SetRelativeLocation( FVector( 100.0, 0.0, 0.0 ) );

	mRemoveBuildableFromSubsystemOnDismantle = true;
	mFactoryTickFunction.bCanEverTick = true;
}

void AKRBuildableConveyorBase::PostInitProperties()
{
	Super::PostInitProperties();
	// Looked up again by name, so that both pointers name the subobjects of this very instance,
	// whatever property initialisation left in them.
	mConnection0 = GetDefaultSubobjectByName<UKRFactoryConnectionComponent>( ConveyorInputName );
	mConnection1 = GetDefaultSubobjectByName<UKRFactoryConnectionComponent>( ConveyorOutputName );
}

void AKRBuildableConveyorBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableConveyorBase, mConveyorChainActor );
	DOREPLIFETIME( AKRBuildableConveyorBase, mChainSegmentIndex );
}

void AKRBuildableConveyorBase::PreReplication( IRepChangedPropertyTracker& changedPropertyTracker )
{
	Super::PreReplication( changedPropertyTracker );
	// Covers an actor that replicates while the length is still unset; BeginPlay sets the same
	// value.
	if( mItems.ConveyorLength <= 0.f )
	{
		mItems.ConveyorLength = mLength;
	}
}

void AKRBuildableConveyorBase::BeginPlay()
{
	mItems.Owner = this;
	mItems.ConveyorLength = mLength;
	// Other threads can ask for this value before the first Factory_Tick renews it.
	mCachedAvailableSpace = GetAvailableSpace();

	// A damaged save may name a chain that has no segment for this conveyor. The run then gets a new chain.
	const bool IsBuilt = mConveyorChainActor && !mConveyorChainActor->GetChainSegments().IsEmpty();
	// A chain without segments is not built yet and proves nothing, so it is kept. The pointer is
	// cleared ahead of Super::BeginPlay, so that everything from there on sees a conveyor without
	// a chain.
	if( HasAuthority() && IsBuilt && !mConveyorChainActor->GetSegmentForConveyorBase( this ) )
	{
		mConveyorChainActor = nullptr;
	}

	Super::BeginPlay();

	const AKRBuildable* const Source = mConnection0->GetConnectedBuildable();
	// Conveyors wake the one after them through WakeDownstreamConveyor. A source of another kind
	// makes no such call, so a conveyor behind it must go on ticking even when stalled.
	if( IsValid( Source ) && !Source->IsA<AKRBuildableConveyorBase>() )
	{
		mCanSkipWhenStalled = false;
	}
}

void AKRBuildableConveyorBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		UKRBlueprintFunctionLibrary::RemoveConveyorBeltFromSignificanceManager( GetWorld(), this );
	}
	if( !HasAuthority() && mConveyorChainActor )
	{
		// Takes back on the client what OnRep_ChainInformation registered, so the chain keeps no
		// pointer to a conveyor that is gone.
		mConveyorChainActor->RemoveClientAvailableConveyor( this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildableConveyorBase::OnRep_ChainInformation()
{
	// The pointer can arrive as null, either because there is no chain or because the chain actor
	// has not reached this client yet.
	if( mConveyorChainActor )
	{
		mConveyorChainActor->AddClientAvailableConveyor( this );
	}
}

void AKRBuildableConveyorBase::SetConveyorChainActor( AKRConveyorChainActor* chainActor )
{
	mConveyorChainActor = chainActor;
	mConnection1->Factory_CallLinkedInput(); // The chain that would have done it may be gone.
	ForceNetUpdate();
}

float AKRBuildableConveyorBase::GetDistanceBetweenFirstConnection() const { return GetDistanceToPartnerPort( *mConnection0 ); }

float AKRBuildableConveyorBase::GetDistanceBetweenLastConnection() const { return GetDistanceToPartnerPort( *mConnection1 ); }

void AKRBuildableConveyorBase::GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const
{
	Super::GetClearanceData_Implementation( out_data );
	// Generated on first request and reused from then on, so a change of shape must empty the
	// cache.
	if( mCachedClearanceData.IsEmpty() )
	{
		GenerateCachedClearanceData( mCachedClearanceData );
	}
	out_data.Append( mCachedClearanceData );
}

// ---------------------------------------------------------------------------------------------------------------------
// Saves

void AKRBuildableConveyorBase::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	if( !ar.IsSaveGame() )
	{
		return;
	}
	if( ar.IsLoading() )
	{
		// Items read before the damage are kept, and loading goes on.
		if( !FConveyorBeltItem::LoadList( ar, mItems.Items ) )
		{
			UE_LOG( LogSave, Warning, TEXT( "The saved items of %s are damaged. %i of them could be read." ), *GetName(), mItems.Items.Num() );
		}
		return;
	}

	// Writes the count and then that many items. These are the items of the own list; those in the
	// chain's ring are not part of it.
	int32 NumItems = mItems.Items.Num();
	ar << NumItems;
	for( FConveyorBeltItem& Item : mItems.Items )
	{
		Item.SerializeForSave( ar );
	}
}

void AKRBuildableConveyorBase::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	FConveyorBeltItem::ConvertLegacyStates( mItems.Items );
	// Runs after the conversion of old states, so that an item is judged by its final content. An
	// entry without a valid item would take up room on the conveyor.
	const int32 NumDropped = mItems.Items.RemoveAll( []( const FConveyorBeltItem& item ) { return !item.Item.IsValid(); } );
	UE_CLOG( NumDropped > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mItems during load" ), NumDropped );
}

// ---------------------------------------------------------------------------------------------------------------------
// Items, wherever they are held

TArray<FConveyorBeltItem> AKRBuildableConveyorBase::GetItems() const
{
	TArray<FConveyorBeltItem> Items = mItems.Items;
	if( const FConveyorChainSplineSegment* const Segment = mConveyorChainActor ? mConveyorChainActor->GetSegmentForConveyorBase( this ) : nullptr )
	{
		TArray<const FConveyorBeltItem*> InRing;
		mConveyorChainActor->GetItemsForSegmentIndex( mChainSegmentIndex, InRing );
		TArray<FConveyorBeltItem> Copies;
		Copies.Reserve( InRing.Num() );
		for( const FConveyorBeltItem* const Item : InRing )
		{
			// Offsets in the ring count from the start of the chain: 1250 in a segment that starts
			// at 1200 becomes 50 on this conveyor.
			Copies.Emplace( Item->Item, Item->Offset - Segment->GetConveyorStart() );
		}
		MergeConveyorItems( Items, MoveTemp( Copies ) );
	}
	return Items;
}

TArray<FConveyorBeltItem> AKRBuildableConveyorBase::TakeItems()
{
	// Reverting comes first, so that the items are in the own list when it is handed over. The
	// move leaves that list empty, and the caller owns the items.
	RevertChain();
	return MoveTemp( mItems.Items );
}

void AKRBuildableConveyorBase::AddItems( TArray<FConveyorBeltItem> items )
{
	// The items join the own list, so the chain must let go of the conveyor before they are added.
	RevertChain();
	AddToOwnList( MoveTemp( items ) );
}

void AKRBuildableConveyorBase::AddToOwnList( TArray<FConveyorBeltItem> items )
{
	MergeConveyorItems( mItems.Items, MoveTemp( items ) );
	// New items may have room to move, so the conveyor must not be skipped as stalled.
	mIsStalled = false;
}

void AKRBuildableConveyorBase::RevertChain()
{
	// Does nothing on clients, where the chain is merely a replicated reference.
	if( !mConveyorChainActor || !HasAuthority() )
	{
		return;
	}
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() );
	if( FConveyorTickGroup* const Group = Subsystem ? Subsystem->FindConveyorGroup( this ) : nullptr )
	{
		// A conveyor in a tick group gives up its chain through the subsystem, which also queues
		// the group for migration. Without a group, the chain is reverted directly.
		Subsystem->RemoveChainActorFromConveyorGroup( Group );
		Subsystem->QueueChainMigration( *Group );
	}
	else
	{
		mConveyorChainActor->RevertChainActor();
	}
}

void AKRBuildableConveyorBase::GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const
{
	Super::GetDismantleInventoryReturns( out_returns );
	// Works on a copy from GetItems, so asking for the refund neither takes items nor breaks up
	// the chain.
	for( const FConveyorBeltItem& Item : GetItems() )
	{
		if( Item.Item.IsValid() )
		{
			UKRInventoryLibrary::MergeInventoryItem( out_returns, FInventoryStack( Item.Item ) );
		}
	}
}

void AKRBuildableConveyorBase::Dismantle_Implementation()
{
	// The items have been refunded. The actor lives on for a moment, and nobody must get them a second time.
	TakeItems();
	Super::Dismantle_Implementation();
}

// ---------------------------------------------------------------------------------------------------------------------
// Significance

void AKRBuildableConveyorBase::GainedSignificance_Implementation()
{
	mIsSignificant = true;
	if( mConveyorChainActor )
	{
		mConveyorChainActor->NotifyConveyorGainedSignificance();
	}
}

void AKRBuildableConveyorBase::GainedSignificance_Native()
{
	// The test passes on real changes alone, so repeated calls do not notify the chain again.
	// Going through Execute lets an override in a Blueprint run too.
	if( !mIsSignificant )
	{
		IKRSignificanceInterface::Execute_GainedSignificance( this );
	}
}

void AKRBuildableConveyorBase::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		IKRSignificanceInterface::Execute_LostSignificance( this );
	}
}

void AKRBuildableConveyorBase::SetupForSignificance() { mCachedBounds = CalculateBounds(); }
