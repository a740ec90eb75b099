/*
 * Sorts items from the inputs to the outputs by rules that pair an item class with an output
 * index. On each server tick, items are pulled into the buffer, those grabbed since the last plan
 * are removed, and mDistributionTable is filled with a new plan of which slot goes to which
 * output. Conveyors then collect through Factory_GrabOutput, which marks the plan entry and leaves
 * the buffer alone until SettleGrabbedItems runs. Two kinds of turn spread the items: one per
 * class that has several rules, in mItemToLastOutputMap, and a shared one for the rest.
 */
#include "Buildables/KRBuildableSplitterSmart.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRAnyUndefinedDescriptor.h"
#include "Resources/KROverflowDescriptor.h"
#include "Resources/KRWildCardDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSplitterSmart )

// Null for an output that leads nowhere or to something other than a conveyor; the plan gives such
// outputs no items.
static AKRBuildableConveyorBase* GetConveyorBehindOutput( const UKRFactoryConnectionComponent& output )
{
	AKRBuildableConveyorBase* const Conveyor = Cast<AKRBuildableConveyorBase>( output.GetConnectedBuildable() );
	return IsValid( Conveyor ) ? Conveyor : nullptr;
}

AKRBuildableSplitterSmart::AKRBuildableSplitterSmart()
{
	// The actor starts dormant, so changed rules reach clients because NotifySortRulesChanged
	// flushes the dormancy.
	NetDormancy = DORM_Initial;
	mToggleDormancyOnInteraction = true;
	mFactoryTickFunction.bCanEverTick = true;
}

void AKRBuildableSplitterSmart::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableSplitterSmart, mSortRules );
}

void AKRBuildableSplitterSmart::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	CollectPorts();
	WarnAboutSplitterPorts();
	for( UKRFactoryConnectionComponent* const Output : mOutputs )
	{
		Output->SetForwardPeekAndGrabToBuildable( true );
		// SettleGrabbedItems looks these entries up with FindChecked, so an output must have one
		// before its first item is settled.
		mConveyorSpaceData.Add( Output, FConveyorSpaceData() );
	}
	RecordConveyorSpace();

	// Brings the indices into range for the present ports and slots, since the turns are computed
	// from them with modulo sums.
	mCurrentOutputIndex = WrapIndex( mCurrentOutputIndex, mOutputs.Num() );
	mLastOutputIndex = WrapIndex( mLastOutputIndex, mOutputs.Num() );
	mCurrentInventoryIndex = WrapIndex( mCurrentInventoryIndex, FMath::Max( mBufferSlotCount, 1 ) );
}

void AKRBuildableSplitterSmart::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PreSaveGame_Implementation( saveVersion, gameVersion );

	// A grabbed item is already on its conveyor, and would be saved twice.
	SettleGrabbedItems();
}

void AKRBuildableSplitterSmart::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	for( const FSplitterSortRule& Rule : mSortRules )
	{
		// A class takes turns between outputs from its second rule on. FindOrAdd keeps a turn that
		// is already there.
		if( CountRulesFor( Rule.ItemClass ) >= 2 )
		{
			mItemToLastOutputMap.FindOrAdd( Rule.ItemClass );
		}
	}
}

void AKRBuildableSplitterSmart::GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const
{
	if( !noBuildCostEnabled )
	{
		GetDismantleRefundReturns( out_refund );
		GetDismantleBlueprintReturns( out_refund );
	}
	// Buffered items are handed back even when building costs nothing.
	GetDismantleInventoryReturns( out_refund );
}

void AKRBuildableSplitterSmart::GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const
{
	for( int32 Slot = 0; Slot < mBufferInventory->GetSizeLinear(); ++Slot )
	{
		const FInventoryStack& Stack = mBufferInventory->GetStackFromIndex( Slot );
		// A grabbed item stays in its slot until SettleGrabbedItems runs, although it is already
		// on its conveyor. Refunding that slot would hand the item out twice.
		const bool HasLeft = mDistributionTable.ContainsByPredicate(
			[ Slot ]( const FConnectionItemStruct& entry ) { return entry.SlotIndex == Slot && entry.bGrabbed; } );
		if( Stack.HasItems() && !HasLeft )
		{
			UKRInventoryLibrary::MergeInventoryItem( out_returns, Stack );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Rules

FSplitterSortRule AKRBuildableSplitterSmart::GetSortRuleAt( int32 index ) const
{
	// A bad index yields a rule with no class and no output, which FindAllowedOutputs would match
	// to nothing.
	if( !IsValidSortRuleAt( index ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::GetSortRuleAt, invalid index passed." ), *GetName() );
		return FSplitterSortRule( nullptr, INDEX_NONE );
	}
	return mSortRules[ index ];
}

void AKRBuildableSplitterSmart::AddSortRule( FSplitterSortRule rule )
{
	if( mSortRules.Num() >= mMaxNumSortRules )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::AddSortRule, too many sort rules added." ), *GetName() );
		return;
	}
	// Must come before the rule is added: with one rule for the class in place the count is 1, the
	// new rule makes it the second, and the class gets a turn of its own.
	AddTurnIfNamed( rule.ItemClass );
	mSortRules.Add( rule );
	NotifySortRulesChanged();
}

void AKRBuildableSplitterSmart::SetSortRuleAt( int32 index, FSplitterSortRule rule )
{
	if( !IsValidSortRuleAt( index ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::SetSortRuleAt, invalid index passed." ), *GetName() );
		return;
	}
	AddTurnIfNamed( rule.ItemClass );
	mSortRules[ index ] = rule;
	NotifySortRulesChanged();
}

void AKRBuildableSplitterSmart::RemoveSortRuleAt( int32 index )
{
	if( !IsValidSortRuleAt( index ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::RemoveSortRuleAt, invalid index passed." ), *GetName() );
		return;
	}
	// Copied first, because the rule is gone by the time the class is counted. Removing one of two
	// rules leaves 1, so the turn is dropped.
	const TSubclassOf<UKRItemDescriptor> ItemClass = mSortRules[ index ].ItemClass;
	mSortRules.RemoveAt( index );
	if( CountRulesFor( ItemClass ) < 2 )
	{
		mItemToLastOutputMap.Remove( ItemClass );
	}
	NotifySortRulesChanged();
}

void AKRBuildableSplitterSmart::SetSortRules( TArray<FSplitterSortRule> newSortRules )
{
	// Silences the notifications of the single changes, so listeners hear once, when the new list
	// is complete. Going through RemoveSortRuleAt and AddSortRule keeps the turns in step and
	// refuses rules beyond mMaxNumSortRules.
	mSuppressSortRulesChanged = true;
	while( !mSortRules.IsEmpty() )
	{
		RemoveSortRuleAt( 0 );
	}
	for( const FSplitterSortRule& Rule : newSortRules )
	{
		AddSortRule( Rule );
	}
	mSuppressSortRulesChanged = false;
	NotifySortRulesChanged();
}

void AKRBuildableSplitterSmart::OnRep_SortRules() { NotifySortRulesChanged(); }

void AKRBuildableSplitterSmart::NotifySortRulesChanged()
{
	if( mSuppressSortRulesChanged )
	{
		return;
	}
	if( HasAuthority() )
	{
		FlushNetDormancy();
	}
	OnSortRulesChangedDelegate.Broadcast();
}

int32 AKRBuildableSplitterSmart::CountRulesFor( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	int32 Num = 0;
	for( const FSplitterSortRule& Rule : mSortRules )
	{
		Num += Rule.ItemClass.Get() == itemClass.Get() ? 1 : 0;
	}
	return Num;
}

void AKRBuildableSplitterSmart::AddTurnIfNamed( TSubclassOf<UKRItemDescriptor> itemClass )
{
	if( CountRulesFor( itemClass ) > 0 )
	{
		mItemToLastOutputMap.FindOrAdd( itemClass );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The factory tick

void AKRBuildableSplitterSmart::Factory_Tick( float deltaTime )
{
	Super::Factory_Tick( deltaTime );
	if( !HasAuthority() )
	{
		return;
	}
	// The order of these steps matters. Filling precedes settling, so a slot freed below is
	// refilled on the next tick at the earliest. Settling must precede the Reset, which forgets
	// what was grabbed. Items that were planned but not grabbed are still in the buffer and are
	// planned afresh.
	FillBuffer();
	for( const UKRFactoryConnectionComponent* const Output : mOutputs )
	{
		if( AKRBuildableConveyorBase* const Conveyor = GetConveyorBehindOutput( *Output ) )
		{
			Conveyor->ClearStalled_Threadsafe();
		}
	}
	SettleGrabbedItems();
	mDistributionTable.Reset();
	FillDistributionTable( deltaTime );
	// A conveyor may answer by calling Factory_GrabOutput, which marks entries but adds or removes
	// none, so the table can be walked meanwhile.
	for( const FConnectionItemStruct& Entry : mDistributionTable )
	{
		Entry.Connection->Factory_CallLinkedInput();
	}
	// Taken last, as the reference for the next tick's test for blocked conveyors.
	RecordConveyorSpace();
}

bool AKRBuildableSplitterSmart::Factory_GrabOutput_Implementation(
	UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type )
{
	// Hands over the item planned for this output. The mark stops a second grab of the same item
	// and tells SettleGrabbedItems which slot to empty.
	for( FConnectionItemStruct& Entry : mDistributionTable )
	{
		if( Entry.Connection == connection && !Entry.bGrabbed )
		{
			out_item = Entry.Item;
			out_OffsetBeyond = Entry.OffsetBeyond;
			Entry.bGrabbed = true;
			return true;
		}
	}
	return false;
}

bool AKRBuildableSplitterSmart::Factory_RequestCall( const UKRFactoryConnectionComponent& output )
{
	// True when the output has no planned item still waiting to be grabbed.
	return !mDistributionTable.ContainsByPredicate(
		[ &output ]( const FConnectionItemStruct& entry ) { return entry.Connection == &output && !entry.bGrabbed; } );
}

void AKRBuildableSplitterSmart::FillBuffer()
{
	for( UKRFactoryConnectionComponent* const Input : mInputs )
	{
		if( !Input->IsConnected() )
		{
			continue;
		}
		Input->Factory_PeekOutput( mOfferedItems );
		// With three items offered and two empty slots, two grabs are made and the third item is
		// left for a later tick.
		for( int32 NumLeft = mOfferedItems.Num(); NumLeft > 0; --NumLeft )
		{
			const int32 Slot = mBufferInventory->FindEmptyIndex();
			if( Slot == INDEX_NONE )
			{
				break;
			}
			Factory_GrabIntoSlot( *Input, Slot );
		}
		mOfferedItems.Reset();
	}
}

void AKRBuildableSplitterSmart::SettleGrabbedItems()
{
	for( const FConnectionItemStruct& Entry : mDistributionTable )
	{
		// Dismantling empties the buffer, whatever the plan says.
		if( Entry.bGrabbed && mBufferInventory->IsSomethingOnIndex( Entry.SlotIndex ) )
		{
			// Empties the whole slot for one planned item, which relies on a slot holding a single
			// item.
			mBufferInventory->RemoveAllFromIndex( Entry.SlotIndex );
			mConveyorSpaceData.FindChecked( Entry.Connection ).bItemTaken = true;
		}
	}
	mDistributionTable.RemoveAll( []( const FConnectionItemStruct& entry ) { return entry.bGrabbed; } );
}

void AKRBuildableSplitterSmart::RecordConveyorSpace()
{
	for( auto& Entry : mConveyorSpaceData )
	{
		const AKRBuildableConveyorBase* const Conveyor = GetConveyorBehindOutput( *Entry.Key );
		Entry.Value = { Conveyor ? Conveyor->GetCachedAvailableSpace_Threadsafe() : 0.f, false };
	}
}

void AKRBuildableSplitterSmart::FillDistributionTable( float deltaTime )
{
	TArray<int32, TInlineAllocator<16>> WaitingSlots;
	// Lists the filled slots from mCurrentInventoryIndex onwards: with 4 slots and index 2 the
	// order is 2, 3, 0, 1.
	for( int32 Step = 0; Step < mBufferSlotCount; ++Step )
	{
		const int32 Slot = ( mCurrentInventoryIndex + Step ) % mBufferSlotCount;
		if( mBufferInventory->IsValidIndex( Slot ) && mBufferInventory->GetStackFromIndex( Slot ).HasItems() )
		{
			WaitingSlots.Add( Slot );
		}
	}
	if( WaitingSlots.IsEmpty() || mOutputs.IsEmpty() )
	{
		return;
	}

	// An output leaves this list as soon as it is given an item, so a plan holds at most one item
	// per output.
	FOutputList OutputsWithRoom;
	for( int32 Index = 0; Index < mOutputs.Num(); ++Index )
	{
		if( EstimatedMaxNumGrabFromConveyor( mOutputs[ Index ], deltaTime ) )
		{
			OutputsWithRoom.Add( Index );
		}
	}

	// Only the first waiting item is ever tried, so an item that cannot be placed holds up those behind it.
	bool AdvancesTurn = true;
	// A pass makes up to one attempt per output, and another follows if it placed something, so an
	// item whose turn came late in a pass still gets a full round. A placement uses up a waiting
	// slot, so the loop ends.
	for( bool MadeProgress = true; MadeProgress && !WaitingSlots.IsEmpty(); )
	{
		MadeProgress = false;
		for( int32 Attempt = 0; Attempt < mOutputs.Num() && !WaitingSlots.IsEmpty(); ++Attempt )
		{
			const FInventoryItem& Item = mBufferInventory->GetStackFromIndex( WaitingSlots[ 0 ] ).Item;
			const int32 Output = ChooseOutput( Item, Attempt, OutputsWithRoom, deltaTime );
			if( Output == INDEX_NONE )
			{
				// A miss before anything was placed in this pass holds the shared turn where it
				// is. The turn thus moves on only if the first attempt of each pass succeeded and
				// no item is left waiting.
				AdvancesTurn &= MadeProgress;
				continue;
			}
			mDistributionTable.Add( { mOutputs[ Output ].Get(), Item, WaitingSlots[ 0 ] } );
			if( uint8* const LastOutputOfClass = mItemToLastOutputMap.Find( Item.ItemClass ) )
			{
				*LastOutputOfClass = static_cast<uint8>( Output );
			}
			mLastOutputIndex = Output;
			WaitingSlots.RemoveAt( 0 );
			OutputsWithRoom.Remove( Output );
			MadeProgress = true;
		}
	}
	if( AdvancesTurn )
	{
		mCurrentOutputIndex = ( mCurrentOutputIndex + 1 ) % mOutputs.Num();
	}
}

int32 AKRBuildableSplitterSmart::ChooseOutput( const FInventoryItem& item, int32 attempt, const FOutputList& outputsWithRoom, float deltaTime ) const
{
	if( outputsWithRoom.IsEmpty() )
	{
		return INDEX_NONE;
	}
	const int32 NumOutputs = mOutputs.Num();
	const FOutputList Allowed = FindAllowedOutputs( item, deltaTime );
	const auto CanTake = [ & ]( int32 output ) { return outputsWithRoom.Contains( output ) && Allowed.Contains( output ); };

	// A class with a turn of its own starts one past its last output: with 3 outputs and last
	// output 1, it tries 2, then 0, then 1 again. The attempt number plays no part here.
	if( const uint8* const LastOutputOfClass = mItemToLastOutputMap.Find( item.ItemClass ) )
	{
		for( int32 Step = 1; Step <= NumOutputs; ++Step )
		{
			const int32 Output = ( *LastOutputOfClass + Step ) % NumOutputs;
			if( CanTake( Output ) )
			{
				return Output;
			}
		}
		return INDEX_NONE;
	}
	// The other items share one turn. With 3 outputs, turn 2, attempt 1 and last output 1, the
	// candidates are (2 + 1) % 3 = 0 and then (1 + 1) % 3 = 2.
	for( const int32 Output : { ( mCurrentOutputIndex + attempt ) % NumOutputs, ( mLastOutputIndex + 1 ) % NumOutputs } )
	{
		if( CanTake( Output ) )
		{
			return Output;
		}
	}
	return INDEX_NONE;
}

// Rules for the item's exact class come first. If they give no connected output, the any-undefined
// rules apply, so an item whose named output is unconnected is treated as undefined. Wildcard
// outputs are added in either case, and overflow outputs under the condition at the end. The
// result says where the item may go, not whether there is room.
AKRBuildableSplitterSmart::FOutputList AKRBuildableSplitterSmart::FindAllowedOutputs( const FInventoryItem& item, float deltaTime ) const
{
	FOutputList Allowed;
	const auto AddOutputsOf = [ & ]( const UClass* ruleClass, bool includeSubclasses )
	{
		for( const FSplitterSortRule& Rule : mSortRules )
		{
			const UClass* const Class = Rule.ItemClass.Get();
			const bool Matches = Class && ( includeSubclasses ? Class->IsChildOf( ruleClass ) : Class == ruleClass );
			if( Matches && mOutputs.IsValidIndex( Rule.OutputIndex ) && mOutputs[ Rule.OutputIndex ]->IsConnected() )
			{
				Allowed.AddUnique( Rule.OutputIndex );
			}
		}
	};

	AddOutputsOf( item.ItemClass.Get(), false );
	if( Allowed.IsEmpty() )
	{
		AddOutputsOf( UKRAnyUndefinedDescriptor::StaticClass(), true );
	}
	AddOutputsOf( UKRWildCardDescriptor::StaticClass(), true );

	const auto HasRoom = [ & ]( int32 output ) { return EstimatedMaxNumGrabFromConveyor( mOutputs[ output ], deltaTime ); };
	// Overflow opens once the buffer's item count reaches half the slots (5 slots give 2 in
	// integer division) and no allowed output has room, which includes having no allowed output.
	// An output that already got an item in this plan can still count as having room, so the next
	// item waits for it.
	if( mBufferInventory->GetNumItems( nullptr ) >= mBufferSlotCount / 2 && !Allowed.ContainsByPredicate( HasRoom ) )
	{
		AddOutputsOf( UKROverflowDescriptor::StaticClass(), true );
	}
	return Allowed;
}

TArray<UKRFactoryConnectionComponent*> AKRBuildableSplitterSmart::GetAllOutputConnectionsForItem( const FInventoryItem& item, float deltaTime ) const
{
	TArray<UKRFactoryConnectionComponent*> Outputs;
	for( const int32 Index : FindAllowedOutputs( item, deltaTime ) )
	{
		Outputs.Add( mOutputs[ Index ] );
	}
	return Outputs;
}

// Answers yes or no: whether the conveyor behind the output can take at least one item within the
// time of two ticks.
bool AKRBuildableSplitterSmart::EstimatedMaxNumGrabFromConveyor( UKRFactoryConnectionComponent* output, float deltaTime ) const
{
	const AKRBuildableConveyorBase* const Conveyor = output ? GetConveyorBehindOutput( *output ) : nullptr;
	if( !Conveyor )
	{
		return false;
	}
	if( !Conveyor->GetConveyorChainActor() )
	{
		// A full conveyor on which nothing has moved since the last tick is blocked, whatever its speed promises.
		const float Space = Conveyor->GetCachedAvailableSpace_Threadsafe();
		// Equal space alone does not prove a standstill, because an item handed over by this
		// splitter can use up the space that movement gained. The bItemTaken flag tells the two
		// cases apart.
		const FConveyorSpaceData* const Recorded = mConveyorSpaceData.Find( output );
		if( Recorded && Space < FConveyorBeltItem::Spacing && Space == Recorded->Space && !Recorded->bItemTaken )
		{
			return false;
		}
	}
	return Conveyor->EstimatedMaxNumGrab_Threadsafe( 2.f * deltaTime ) > 0;
}
