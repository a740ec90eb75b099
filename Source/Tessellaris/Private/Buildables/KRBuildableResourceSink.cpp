/*
 * Turns delivered items into points in the resource sink subsystem and holds printed coupons until
 * they are collected. Factory_CollectInput offers the items from the input connections to the
 * subsystem and restarts the producing timer. ClaimCoupons moves coupons from the subsystem into
 * slot 0, and ReturnUnclaimedCoupons moves them back before the sink is dismantled or destroyed.
 * Without a game mode the subsystem stays unset, and these methods then refuse items or do
 * nothing.
 */
#include "Buildables/KRBuildableResourceSink.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Progression/KRResourceSinkSettings.h"
#include "Progression/KRResourceSinkSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableResourceSink )

AKRBuildableResourceSink::AKRBuildableResourceSink() { mCouponInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "CouponInventory" ) ); }

void AKRBuildableResourceSink::BeginPlay()
{
	Super::BeginPlay();

	mCouponInventory->SetReplicationRelevancyOwner( this );
	// A client has no game mode, but its content may spawn a sink that has authority there, even before the subsystem has arrived.
	if( GetWorld()->GetAuthGameMode() )
	{
		mResourceSinkSubsystem = AKRResourceSinkSubsystem::Get( GetWorld() );
		check( mResourceSinkSubsystem );

		// The settings name the same class, for a loaded sink that begins play before the subsystem.
		mCouponClass = mResourceSinkSubsystem->HasActorBegunPlay() ? mResourceSinkSubsystem->GetCouponClass() : UKRResourceSinkSettings::GetCouponClass();
		if( mCouponClass )
		{
			mCouponInventory->SetAllowedItemOnIndex( 0, mCouponClass );
		}
		else
		{
			UE_LOG( LogResourceSink, Warning, TEXT( "Couldn't get coupon class from resource sink subsystem" ) );
		}
	}
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			mFactoryInputConnections.Add( Connection );
		}
	}
}

void AKRBuildableResourceSink::Destroyed()
{
	// After a dismantle the coupons have already gone back and the inventory is empty, so this
	// second call adds nothing.
	ReturnUnclaimedCoupons();
	Super::Destroyed();
}

void AKRBuildableResourceSink::Dismantle_Implementation()
{
	// Dismantling empties the inventories, so Destroyed would come too late.
	ReturnUnclaimedCoupons();
	Super::Dismantle_Implementation();
}

void AKRBuildableResourceSink::GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const
{
	// Filtering a local list leaves alone any coupons that the caller had already put in
	// out_returns.
	TArray<FInventoryStack> Returns;
	Super::GetDismantleInventoryReturns( Returns );
	// Coupons go back to the subsystem, so refunding them here as well would double them.
	Returns.RemoveAll( []( const FInventoryStack& stack ) { return stack.Item.ItemClass == UKRResourceSinkSettings::GetCouponClass(); } );
	out_returns.Append( Returns );
}

void AKRBuildableResourceSink::Factory_Tick( float dt )
{
	// The actor tick cannot run this timer: it is switched off while no player is near.
	mProducingTimer = FMath::Max( mProducingTimer - dt, 0.f );
	Super::Factory_Tick( dt );
}

void AKRBuildableResourceSink::Factory_CollectInput_Implementation()
{
	bool WasRefused = false;
	const auto Sink = [ & ]( const FInventoryItem& item )
	{
		// A missing subsystem counts as a refusal. The result is also kept outside the lambda,
		// because the loop below needs it.
		WasRefused = !mResourceSinkSubsystem || !mResourceSinkSubsystem->AddPoints_ThreadSafe( item.ItemClass );
		return !WasRefused;
	};
	for( UKRFactoryConnectionComponent* const Input : mFactoryInputConnections )
	{
		// Each grab sets the timer back to the full processing time rather than adding to it.
		Factory_GrabOfferedItems( *Input, nullptr, Sink, [ this ]( const FInventoryStack& ) { mProducingTimer = mProcessingTime; } );
		// A refusal ends the collection for all inputs, not only for the one that offered the
		// item.
		if( WasRefused )
		{
			return;
		}
	}
}

int32 AKRBuildableResourceSink::ClaimCoupons( int32 numCoupons )
{
	if( !mResourceSinkSubsystem || !mCouponClass || !IsValid( mCouponInventory ) || mCouponInventory->IsLocked() )
	{
		return 0;
	}
	// Room is what is left of one coupon stack. With a stack size of 500 and 480 already printed,
	// a request for 50 takes only 20.
	int32 Room = UKRItemDescriptor::GetStackSize( mCouponClass );
	if( const FInventoryStack& Printed = mCouponInventory->GetStackFromIndex( 0 ); Printed.HasItems() )
	{
		// Slot 0 can hold only one class, so nothing is taken from the subsystem when other items
		// are in the way.
		if( Printed.Item.ItemClass != mCouponClass )
		{
			UE_LOG( LogResourceSink, Warning, TEXT( "Can't print coupons because inventory has items of different class" ) );
			return 0;
		}
		Room -= Printed.NumItems;
	}
	// Only the number the subsystem reports as removed is printed, so no coupons arise or vanish
	// when it gives fewer than asked.
	const int32 NumTaken = mResourceSinkSubsystem->RemoveResourceSinkCoupons( FMath::Min( Room, numCoupons ) );
	if( NumTaken > 0 )
	{
		mCouponInventory->AddStackToIndex( 0, FInventoryStack( NumTaken, mCouponClass ) );
	}
	return NumTaken;
}

void AKRBuildableResourceSink::ReturnUnclaimedCoupons()
{
	// Counts as zero when the subsystem, the class or the inventory is missing, which leaves the
	// inventory untouched.
	const int32 NumPrinted = mResourceSinkSubsystem && mCouponClass && mCouponInventory ? mCouponInventory->GetNumItems( mCouponClass ) : 0;
	if( NumPrinted > 0 )
	{
		mResourceSinkSubsystem->AddResourceSinkCoupons( NumPrinted, false, ECouponSource::CS_None );
		// Emptying after the credit is what keeps a repeated call from returning the same coupons
		// twice.
		mCouponInventory->Empty();
	}
}
