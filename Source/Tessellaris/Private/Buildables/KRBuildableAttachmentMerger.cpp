/*
 * Merges items from several inputs into one buffer slot. On the server, BeginPlay collects the
 * ports, makes sure that the slot exists and binds an output to it; the factory tick then refills
 * the slot whenever it finds it empty.
 */
#include "Buildables/KRBuildableAttachmentMerger.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableAttachmentMerger )

AKRBuildableAttachmentMerger::AKRBuildableAttachmentMerger() { mFactoryTickFunction.bCanEverTick = true; }

void AKRBuildableAttachmentMerger::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	SortBufferOfOldSave( saveVersion );
}

void AKRBuildableAttachmentMerger::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	CollectPorts();
	UE_CLOG( mInputs.Num() == 1, LogFactory, Warning, TEXT( "%s::BeginPlay has only 1 input, not much merging can be done here." ), *GetName() );
	UE_CLOG( mOutputs.Num() > 1, LogFactory, Warning, TEXT( "%s::BeginPlay has more than 1 output, only the first will be used." ), *GetName() );
	EnsureBufferSlots( BUFFER_SLOT_INDEX + 1 );

	if( !mOutputs.IsEmpty() )
	{
		BindOutputToSlot( BUFFER_SLOT_INDEX );
	}
	// The tick indexes the inputs with this value unchecked, so it has to fit the ports just
	// collected.
	mCurrentInputIndex = WrapIndex( mCurrentInputIndex, mInputs.Num() );
}

void AKRBuildableAttachmentMerger::Factory_Tick( float deltaTime )
{
	Super::Factory_Tick( deltaTime );
	if( !HasAuthority() || !mBufferInventory->IsIndexEmpty( BUFFER_SLOT_INDEX ) )
	{
		return;
	}
	for( int32 Attempt = 0; Attempt < mInputs.Num(); ++Attempt )
	{
		UKRFactoryConnectionComponent& Input = *mInputs[ mCurrentInputIndex ];
		// The turn moves on even if the input gives nothing. With three inputs and the turn at 2,
		// they are asked in the order 2, 0, 1.
		mCurrentInputIndex = ( mCurrentInputIndex + 1 ) % mInputs.Num();
		if( Factory_GrabIntoSlot( Input, BUFFER_SLOT_INDEX ) )
		{
			return;
		}
	}
}
