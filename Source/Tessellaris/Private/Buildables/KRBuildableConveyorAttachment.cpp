/*
 * Common ground for buildings that sit between conveyors and pass items from inputs to outputs
 * through a small buffer inventory. CollectPorts sorts the ports by direction,
 * Factory_GrabIntoSlot moves an item from an input into a slot, and BindOutputToSlot ties an
 * output to the slot with its own index. On dismantling, JoinNeighbours links the conveyors on
 * both sides to each other and merges two belts where it can.
 */
#include "Buildables/KRBuildableConveyorAttachment.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Hologram/KRConveyorAttachmentHologram.h"
#include "Hologram/KRPipelineAttachmentHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableConveyorAttachment )

AKRBuildableConveyorAttachment::AKRBuildableConveyorAttachment()
{
	mHologramClass = AKRConveyorAttachmentHologram::StaticClass();
	// Neither ticks nor replicates by default; a subclass that needs the factory tick must turn it
	// on again.
	mFactoryTickFunction.bCanEverTick = false;
	NetDormancy = DORM_DormantAll;

	mBufferInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "StorageInventory" ) );
	// Clients get no contents of the buffer through replication.
	mBufferInventory->SetIsReplicated( false );
}

void AKRBuildableConveyorAttachment::BeginPlay()
{
	Super::BeginPlay();
	mBufferInventory->SetDefaultSize( mInventorySize );
	mBufferSlotCount = mBufferInventory->GetSizeLinear();
}

bool AKRBuildableConveyorAttachment::ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const
{
	return Cast<AKRPipelineAttachmentHologram>( hologram ) || Super::ShouldShowCenterGuidelinesForHologram( hologram );
}

void AKRBuildableConveyorAttachment::CollectPorts()
{
	TInlineComponentArray<UKRFactoryConnectionComponent*> Ports( this );
	// The sorted order decides the index of each port, and through BindOutputToSlot also the slot
	// that an output reads from.
	UKRFactoryConnectionComponent::SortComponentList( Ports );
	for( UKRFactoryConnectionComponent* const Port : Ports )
	{
		if( Port->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			mInputs.Add( Port );
		}
		else if( Port->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT )
		{
			mOutputs.Add( Port );
		}
	}
	if( mInputs.IsEmpty() || mOutputs.IsEmpty() )
	{
		UE_LOG( LogFactory, Error, TEXT( "%s needs an input and an output, and its class gives it %d and %d: it passes nothing on" ), *GetName(), mInputs.Num(),
			mOutputs.Num() );
		// Both lists are emptied even if just one side is missing, so later code finds either a
		// usable pair of lists or none at all.
		mInputs.Empty();
		mOutputs.Empty();
	}
}

// Grows the buffer if the class asks for too few slots: with 1 slot and 3 needed, it is resized to
// 3. A buffer that is large enough is left alone.
void AKRBuildableConveyorAttachment::EnsureBufferSlots( int32 numNeeded )
{
	if( mBufferSlotCount < numNeeded )
	{
		UE_LOG( LogFactory, Error, TEXT( "%s gets %d slots for its items, because the mInventorySize of its class is only %d" ), *GetName(), numNeeded,
			mInventorySize );
		mBufferInventory->SetDefaultSize( numNeeded );
		mBufferSlotCount = mBufferInventory->GetSizeLinear();
	}
}

void AKRBuildableConveyorAttachment::WarnAboutSplitterPorts() const
{
	UE_CLOG( mInputs.Num() > 1, LogFactory, Warning, TEXT( "%s::Initialize has more than 1 input, only the first will be used." ), *GetName() );
	UE_CLOG( mOutputs.Num() == 1, LogFactory, Warning, TEXT( "%s::Initialize has only 1 output, not much splitting can be done here." ), *GetName() );
}

void AKRBuildableConveyorAttachment::BindOutputToSlot( int32 index )
{
	mOutputs[ index ]->SetInventory( mBufferInventory );
	mOutputs[ index ]->SetInventoryAccessIndex( index );
}

bool AKRBuildableConveyorAttachment::Factory_GrabIntoSlot( UKRFactoryConnectionComponent& input, int32 slot )
{
	FInventoryItem Item;
	float OffsetBeyond = 0.f;
	if( !input.Factory_GrabOutput( Item, OffsetBeyond ) )
	{
		return false;
	}
	// The result says that the input handed something over. An invalid item still gives true, but
	// it is dropped and the slot stays as it was.
	if( Item.IsValid() )
	{
		mBufferInventory->AddStackToIndex_Unsafe( slot, FInventoryStack( Item ) );
	}
	return true;
}

void AKRBuildableConveyorAttachment::SortBufferOfOldSave( int32 saveVersion )
{
	// The bound is inclusive: a save of version 33 is sorted, one of version 34 keeps its slots as
	// they are.
	constexpr int32 LastVersionWithScatteredSlots = 33;
	if( saveVersion <= LastVersionWithScatteredSlots && mBufferInventory && mBufferInventory->GetSizeLinear() > 0 )
	{
		mBufferInventory->SortInventory();
	}
}

void AKRBuildableConveyorAttachment::Dismantle_Implementation()
{
	// Has to run first, because the neighbours are found through the links of this building's own
	// ports.
	JoinNeighbours();
	Super::Dismantle_Implementation();
}

void AKRBuildableConveyorAttachment::JoinNeighbours()
{
	const auto FindPartner = [ this ]( FName portName )
	{
		const UKRFactoryConnectionComponent* const Port = FindObjectFast<UKRFactoryConnectionComponent>( this, portName );
		return Port ? Port->GetConnection() : nullptr;
	};
	UKRFactoryConnectionComponent* const Source = FindPartner( AKRConveyorAttachmentHologram::mInputConnection1 );
	UKRFactoryConnectionComponent* const Target = FindPartner( AKRConveyorAttachmentHologram::mOutputConnection1 );
	if( !Source || !Target )
	{
		return;
	}

	// In older saves, attachments stand up to half a metre apart without a belt between them.
	const bool IsBesideAttachment = Source->GetOwner()->IsA<AKRBuildableConveyorAttachment>() || Target->GetOwner()->IsA<AKRBuildableConveyorAttachment>();
	// In centimetres. A gap of 60 is joined if an attachment stands on either side, but leaves two
	// conveyors apart.
	const double MaxGap = IsBesideAttachment ? 101.0 : 1.0;
	if( FVector::Dist( Source->GetComponentLocation(), Target->GetComponentLocation() ) >= MaxGap )
	{
		return;
	}
	// Both ports are still linked to this attachment, so these links are cleared before the two
	// are linked to each other.
	Source->ClearConnection();
	Target->ClearConnection();
	Target->SetConnection( Source );

	AKRBuildableConveyorBase* const Upstream = Cast<AKRBuildableConveyorBase>( Source->GetOuterBuildable() );
	AKRBuildableConveyorBase* const Downstream = Cast<AKRBuildableConveyorBase>( Target->GetOuterBuildable() );
	// The new link stays even if one neighbour is not a conveyor; just the regrouping and the
	// merge are left out.
	if( !Upstream || !Downstream )
	{
		return;
	}

	// Linked conveyors must be one run, or one chain would grab from another that ticks on a different worker.
	if( AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Subsystem->SplitConveyorGroupFromAttachment( Downstream );
	}

	AKRBuildableConveyorBelt* const UpstreamBelt = Cast<AKRBuildableConveyorBelt>( Upstream );
	AKRBuildableConveyorBelt* const DownstreamBelt = Cast<AKRBuildableConveyorBelt>( Downstream );
	if( UpstreamBelt && DownstreamBelt )
	{
		TryMergeBelts( *UpstreamBelt, *DownstreamBelt );
	}
}

// A merge needs two belts that can be dismantled and that share class and skin. If one of these
// fails, the belts remain two buildings, linked as JoinNeighbours left them.
void AKRBuildableConveyorAttachment::TryMergeBelts( AKRBuildableConveyorBelt& upstream, AKRBuildableConveyorBelt& downstream ) const
{
	if( !IKRDismantleInterface::Execute_CanDismantle( &upstream ) || !IKRDismantleInterface::Execute_CanDismantle( &downstream ) )
	{
		UE_LOG( LogHologram, Warning, TEXT( "%s::Dismantle, failed to merge conveyors, '%s' to '%s', CanDismantle returned false." ), *GetName(),
			*upstream.GetName(), *downstream.GetName() );
	}
	else if( upstream.GetClass() == downstream.GetClass() && upstream.GetActiveSkin_Native() == downstream.GetActiveSkin_Native() )
	{
		AKRBuildableConveyorBelt::Merge( { &upstream, &downstream } );
	}
}
