/*
 * Offers one item of a fixed type at its outputs whenever HasItemReady() allows it. Factory_Tick
 * counts up the time since the last item, a peek leaves that time alone, and a grab sets it back
 * to 0.
 */
#include "Buildables/KRBuildableFactorySimpleProducer.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "World/KREventSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableFactorySimpleProducer )

void AKRBuildableFactorySimpleProducer::BeginPlay()
{
	Super::BeginPlay();

	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT )
		{
			Connection->SetForwardPeekAndGrabToBuildable( true );
		}
	}
	if( HasAuthority() && mEventType != EEvents::EV_None )
	{
		const AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
		// Looked up once, on the server; this function does not follow an event that begins or
		// ends later. Without an event subsystem the event counts as inactive.
		mIsEventActive = Events && Events->GetCurrentEvents().Contains( mEventType );
	}
}

void AKRBuildableFactorySimpleProducer::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	mTimeSinceLastItem += dt;
}

bool AKRBuildableFactorySimpleProducer::Factory_PeekOutput_Implementation(
	const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
{
	if( !HasItemReady() )
	{
		return false;
	}
	out_items.Emplace( mItemType );
	return true;
}

bool AKRBuildableFactorySimpleProducer::Factory_GrabOutput_Implementation(
	UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type )
{
	if( !HasItemReady() )
	{
		return false;
	}
	out_item = FInventoryItem( mItemType );
	// Time spent waiting for a taker is dropped, not credited to the next item.
	mTimeSinceLastItem = 0.f;
	return true;
}
