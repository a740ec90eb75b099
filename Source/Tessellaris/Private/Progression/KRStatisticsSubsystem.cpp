#include "Progression/KRStatisticsSubsystem.h"

#include "KRGameState.h"
#include "Player/KRPlayerState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRStatisticsSubsystem)

AKRStatisticsSubsystem* AKRStatisticsSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mStatisticsSubsystem ); }

AKRStatisticsSubsystem* AKRStatisticsSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mStatisticsSubsystem );
}

void AKRStatisticsSubsystem::Stat_ItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState, int32 numCrafted )
{
	if( playerState )
	{
		mItemsManuallyCraftedCount.FindOrAdd( playerState ).ItemAmounts.FindOrAdd( item ) += numCrafted;
	}
}

int32 AKRStatisticsSubsystem::Stat_GetNumItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState ) const
{
	const FMappedItemAmount* const Counts = mItemsManuallyCraftedCount.Find( playerState );
	return Counts ? Counts->ItemAmounts.FindRef( item ) : 0;
}

void AKRStatisticsSubsystem::Stat_ItemsPickedUp( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState, int32 numPickedUp )
{
	if( playerState )
	{
		mItemsPickedUp.FindOrAdd( playerState ).ItemAmounts.FindOrAdd( item ) += numPickedUp;
	}
}

int32 AKRStatisticsSubsystem::Stat_GetNumItemsPickedUp( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState ) const
{
	const FMappedItemAmount* const Counts = mItemsPickedUp.Find( playerState );
	return Counts ? Counts->ItemAmounts.FindRef( item ) : 0;
}
