/*
 * Deals items from the connected inputs to the outputs in turn, with one buffer slot for each
 * output under the same index. BeginPlay sets up ports and slots on the server; each factory tick
 * then fills empty slots, starting with the output whose turn it is.
 */
#include "Buildables/KRBuildableAttachmentSplitter.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableAttachmentSplitter )

AKRBuildableAttachmentSplitter::AKRBuildableAttachmentSplitter() { mFactoryTickFunction.bCanEverTick = true; }

void AKRBuildableAttachmentSplitter::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	SortBufferOfOldSave( saveVersion );
}

void AKRBuildableAttachmentSplitter::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	CollectPorts();
	WarnAboutSplitterPorts();
	EnsureBufferSlots( mOutputs.Num() );

	for( int32 Index = 0; Index < mOutputs.Num(); ++Index )
	{
		BindOutputToSlot( Index );
	}
	mCurrentOutputIndex = WrapIndex( mCurrentOutputIndex, mOutputs.Num() );
}

void AKRBuildableAttachmentSplitter::Factory_Tick( float deltaTime )
{
	Super::Factory_Tick( deltaTime );
	for( UKRFactoryConnectionComponent* const Input : mInputs )
	{
		if( Input->IsConnected() )
		{
			Factory_DealFrom( *Input );
		}
	}
}

void AKRBuildableAttachmentSplitter::Factory_DealFrom( UKRFactoryConnectionComponent& input )
{
	for( int32 Step = 0; Step < mOutputs.Num(); ++Step )
	{
		// An output that is unconnected or whose slot is still full is passed over. With the turn
		// at 1 and slot 1 full, the next item goes to output 2 if that one is connected and empty.
		const bool WantsItem = mOutputs[ mCurrentOutputIndex ]->IsConnected() && mBufferInventory->IsIndexEmpty( mCurrentOutputIndex );
		if( WantsItem && !Factory_GrabIntoSlot( input, mCurrentOutputIndex ) )
		{
			return; // This output keeps its turn.
		}
		mCurrentOutputIndex = ( mCurrentOutputIndex + 1 ) % mOutputs.Num();
	}
}
