/*
 * Extracts from the bound resource in timed cycles into a single inventory slot, which feeds both
 * conveyors and pipes. The cycle time and the stack of one cycle are cached when a resource is
 * set, and the time again when the potential changes. CanProduce tests these cached values, and
 * the producing tick divides by the cached time without a test of its own. A tick first runs down
 * the start-up; after that it adds progress, completes the cycles that are due and, for fluids,
 * smooths the flow rate.
 */
#include "Buildables/KRBuildableResourceExtractor.h"

#include "Buildables/KRExtractCycle.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRFactorySettings.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Resources/KRFluidForm.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableResourceExtractor )

// These texts must match the member names exactly, because conditional replication is given the
// properties by name, both when they are listed and when they are marked dirty.
static const FName ExtractProgressName( TEXT( "mCurrentExtractProgress" ) );
static const FName ExtractFlowRateName( TEXT( "mReplicatedFlowRate" ) );

AKRBuildableResourceExtractor::AKRBuildableResourceExtractor()
{
	mCanEverMonitorProductivity = true;
	mTryFindMissingResource = true;
	mOutputInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "OutputInventory" ) );
	mOutputInventory->SetDefaultSize( 1 );
}

void AKRBuildableResourceExtractor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	FDoRepLifetimeParams Pushed;
	// With the push model a change is sent only once the property is marked dirty, as
	// Factory_TickProducing does after it lowers the timer.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableResourceExtractor, mExtractStartupTimer, Pushed );
}

void AKRBuildableResourceExtractor::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), ExtractProgressName );
	outProps.Emplace( StaticClass(), ExtractFlowRateName );
}

void AKRBuildableResourceExtractor::BeginPlay()
{
	Super::BeginPlay();
	mOutputInventory->SetReplicationRelevancyOwner( this );
	// Clients stop here: the start-up timer, the connections and the slot rules are set up only
	// with authority.
	if( !HasAuthority() )
	{
		return;
	}
	if( !IsStartupComplete() )
	{
		// An extractor that is still in its start-up begins it again in full.
		mExtractStartupTimer = mExtractStartupTime;
	}
	ConnectOutputs();

	if( const IKRExtractableResourceInterface* const Resource = GetExtractableResource() )
	{
		mOutputIsFluid = IsFluidItem( Resource->GetResourceClass() );
		if( mOutputIsFluid )
		{
			// The slot needs its fluid capacity before extraction starts, because
			// Factory_CompleteCycles works out the free room from the slot size.
			mOutputInventory->AddArbitrarySlotSize( 0, GetScaledFluidStackSize() );
		}
		mOutputInventory->SetAllowedItemOnIndex( 0, Resource->GetResourceClass() );
	}
}

// Points conveyor outputs and producing pipes at the same inventory. Pipes are also tied to slot 0
// and remembered for Factory_PushPipeOutput, so a second call would list each pipe twice.
void AKRBuildableResourceExtractor::ConnectOutputs()
{
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT )
		{
			Connection->SetInventory( mOutputInventory );
		}
	}
	for( UKRPipeConnectionComponent* const Connection : TInlineComponentArray<UKRPipeConnectionComponent*>( this ) )
	{
		if( Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_PRODUCER )
		{
			Connection->SetInventory( mOutputInventory );
			Connection->SetInventoryAccessIndex( 0 );
			mPipeOutputConnections.Add( Connection );
		}
	}
}

// The parent's BeginPlay calls this when a resource is bound, so the caches are filled before the
// rest of this class's BeginPlay runs. The cached stack holds the yield of one full cycle and also
// supplies the item class in Factory_CompleteCycles.
void AKRBuildableResourceExtractor::OnExtractableResourceSet()
{
	Super::OnExtractableResourceSet();
	UpdateCycleTime();
	if( const IKRExtractableResourceInterface* const Resource = GetExtractableResource() )
	{
		mCachedExtractStack = FInventoryStack( mItemsPerCycle, Resource->GetResourceClass() );
	}
}

void AKRBuildableResourceExtractor::OnRep_CurrentPotential()
{
	// The cycle time is updated first so that the parent's handler already runs with the new
	// value.
	UpdateCycleTime();
	Super::OnRep_CurrentPotential();
}

float AKRBuildableResourceExtractor::CalcExactCycleTime( float potential ) const
{
	const IKRExtractableResourceInterface* const Resource = GetExtractableResource();
	// The multiplier scales the time, so a larger one means a longer cycle. With multiplier 0.5, a
	// base cycle of 1 s and potential 2.5, the result is 0.2 s. Without a resource, or with a
	// potential of zero or less, it is 0 and nothing is divided.
	return Resource && potential > 0.f ? Resource->GetExtractionSpeedMultiplier() * mExtractCycleTime / potential : 0.f;
}

void AKRBuildableResourceExtractor::UpdateCycleTime()
{
	mCachedExtractCycleTime = CalcExactCycleTime( mCurrentPotential );
	// Without a resource a time of 0 is expected, so only an extractor that has one is reported.
	// The flag is handed over to keep the message from repeating.
	if( GetExtractableResource() && !KRExtractCycle::IsUsable( mCachedExtractCycleTime ) )
	{
		KRExtractCycle::LogUnusableOnce( *this, mCachedExtractCycleTime, mHasLoggedBadCycleTime );
	}
}

float AKRBuildableResourceExtractor::GetConvertedYieldOn( const IKRExtractableResourceInterface& resource ) const
{
	return UKRInventoryLibrary::GetAmountConvertedByForm( mItemsPerCycle, UKRItemDescriptor::GetForm( resource.GetResourceClass() ) );
}

float AKRBuildableResourceExtractor::GetNumExtractedItemsPerCycleConverted() const
{
	const IKRExtractableResourceInterface* const Resource = GetExtractableResource();
	return Resource ? GetConvertedYieldOn( *Resource ) : 0.f;
}

static float CalcYieldPerMinute( float yieldPerCycle, float cycleTime )
{
	// A yield of 1 every 0.5 s gives 120 per minute. An unusable time gives 0 rather than a
	// division by it.
	return KRExtractCycle::IsUsable( cycleTime ) ? yieldPerCycle * 60.f / cycleTime : 0.f;
}

float AKRBuildableResourceExtractor::GetExtractionPerMinute() const
{
	return CalcYieldPerMinute( GetNumExtractedItemsPerCycleConverted(), mCachedExtractCycleTime );
}

float AKRBuildableResourceExtractor::CalcExtractionPerMinuteOn( const IKRExtractableResourceInterface& resource ) const
{
	// Leaves the current potential out, so this is the rate at potential 1, and the resource need
	// not be the one bound to this extractor.
	return CalcYieldPerMinute( GetConvertedYieldOn( resource ), resource.GetExtractionSpeedMultiplier() * mExtractCycleTime );
}

float AKRBuildableResourceExtractor::GetMaxFlowRate() const
{
	const UKRFactorySettings* const Settings = UKRFactorySettings::Get();
	return Settings ? Settings->mInventoryStackToFluidRate / 1000.f : 0.f;
}

bool AKRBuildableResourceExtractor::CanProduce_Implementation() const
{
	const IKRExtractableResourceInterface* const Resource = GetExtractableResource();
	// The resource is tested before it is used. There must be room for a whole cycle: with 2 items
	// per cycle and room for 1, production stops. The test of the cycle time protects the division
	// in Factory_AdvanceProgress.
	return Super::CanProduce_Implementation() && Resource && Resource->HasAnyResources() && KRExtractCycle::IsUsable( mCachedExtractCycleTime )
		&& mOutputInventory->HasEnoughSpaceForStack( mCachedExtractStack );
}

void AKRBuildableResourceExtractor::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	if( !IsStartupComplete() )
	{
		// With 0.1 s left and a tick of 0.25 s, the timer falls to -0.15, and 0.15 s goes into the
		// first cycle.
		mExtractStartupTimer -= dt;
		MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableResourceExtractor, mExtractStartupTimer, this );
		if( IsStartupComplete() )
		{
			// Only the time past the end of the start-up counts towards the first cycle.
			Factory_AdvanceProgress( -mExtractStartupTimer );
			// Needs no further dirty mark, since the one made above in this tick still stands.
			mExtractStartupTimer = 0.f;
		}
		// Progress gained from the leftover time is kept, but a cycle it completes is settled only
		// in the next producing tick.
		return;
	}
	Factory_AdvanceProgress( dt );
	Factory_CompleteCycles();
	if( mOutputIsFluid && dt > 0.f )
	{
		Factory_SmoothFlowRate( dt );
	}
}

void AKRBuildableResourceExtractor::Factory_AdvanceProgress( float seconds )
{
	// Progress is counted in cycles, not seconds: 0.1 s of a 0.5 s cycle adds 0.2. Values of 1 or
	// more stay until Factory_CompleteCycles takes them off.
	mCurrentExtractProgress += seconds / mCachedExtractCycleTime;
	mPropertyReplicator.MarkPropertyDirty( ExtractProgressName );
}

void AKRBuildableResourceExtractor::Factory_CompleteCycles()
{
	const TSubclassOf<UKRItemDescriptor> ItemClass = mCachedExtractStack.Item.ItemClass;
	// A long tick or a short cycle can complete several cycles at once: a progress of 2.3 runs the
	// loop twice and leaves 0.3.
	while( mCurrentExtractProgress >= 1.f )
	{
		// Room is measured again for each cycle, because the earlier ones in this loop have used
		// some of it. With a slot size of 100, 99 items inside and 2 per cycle, only 1 is asked
		// for, so the resource loses nothing that cannot be stored. The lower bound of 0 covers a
		// slot holding more than its size.
		const int32 Room = mOutputInventory->GetSlotSize( 0, ItemClass ) - mOutputInventory->GetStackFromIndex( 0 ).NumItems;
		const int32 Taken = GetExtractableResource()->ExtractResource( FMath::Max( FMath::Min( Room, mItemsPerCycle ), 0 ) );
		if( Taken > 0 )
		{
			mOutputInventory->AddStack( FInventoryStack( Taken, ItemClass ) );
		}
		// Receives the progress beyond this cycle, so it must be called before the progress is
		// lowered. A cycle that yielded nothing is reported as well.
		Factory_ProductionCycleCompleted( mCurrentExtractProgress - 1.f );
		// After a cycle that gave nothing, the remaining cycles of this tick would give nothing either.
		mCurrentExtractProgress = Taken > 0 ? mCurrentExtractProgress - 1.f : FMath::Frac( mCurrentExtractProgress );
	}
}

void AKRBuildableResourceExtractor::Factory_SmoothFlowRate( float dt )
{
	// A moving average whose weight grows with the tick length. At 0.1 s the weight is 0.05; an
	// amount of 500 then counts as a rate of 5 and lifts an average of 0 to 0.25.
	const float Weight = 0.5f * dt;
	mFlowRateAverage = mLastPushedFluidAmount / dt / 1000.f * Weight + ( 1.f - Weight ) * mFlowRateAverage;
	// Cleared after use, so that a tick without a push counts as zero flow and the average falls.
	mLastPushedFluidAmount = 0;

	mFlowRateReplicationTimer += dt;
	// The average changes every tick, but clients are sent a copy only once per interval, which
	// limits network traffic.
	if( mFlowRateReplicationTimer >= mFlowRateReplicationInterval )
	{
		mFlowRateReplicationTimer = 0.f;
		mReplicatedFlowRate = mFlowRateAverage;
		mPropertyReplicator.MarkPropertyDirty( ExtractFlowRateName );
	}
}

void AKRBuildableResourceExtractor::Factory_PushPipeOutput_Implementation( float dt )
{
	for( UKRPipeConnectionComponent* const Output : mPipeOutputConnections )
	{
		// The stack is read again for each pipe, after the previous pipe's share has been removed,
		// so the same fluid is not offered twice.
		if( const int32 Pushed = Output->Factory_PushPipeOutput( dt, mOutputInventory->GetStackFromIndex( 0 ) ); Pushed > 0 )
		{
			mLastPushedFluidAmount = Pushed;
			mOutputInventory->RemoveFromIndex( 0, Pushed );
		}
	}
}
