/*
 * Lets registered pickups grow in turn. Once a second, and only with authority, Tick calls Grow on
 * up to mMaxPerTick of them, while mCurrentIndex remembers where the next tick goes on.
 */
#include "Inventory/KRItemRegrowSubsystem.h"

#include "Inventory/KRItemPickup.h"
#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRItemRegrowSubsystem )

AKRItemRegrowSubsystem::AKRItemRegrowSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickInterval = 1.f;
}

AKRItemRegrowSubsystem* AKRItemRegrowSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mItemRegrowSubsystem ); }

AKRItemRegrowSubsystem* AKRItemRegrowSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mItemRegrowSubsystem );
}

void AKRItemRegrowSubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !HasAuthority() )
	{
		return;
	}

	// Content may destroy a pickup while it grows, so the list's length is read anew for each visit.
	const int32 NumToVisit = FMath::Min( mPickups.Num(), mMaxPerTick );
	for( int32 NumVisited = 0; NumVisited < NumToVisit && !mPickups.IsEmpty(); ++NumVisited )
	{
		// Removals may have left the index behind the end, in which case the round starts over.
		const int32 Index = mCurrentIndex < mPickups.Num() ? mCurrentIndex : 0;
		// Moved on before Grow, which may change the list. With five pickups and two per tick, the
		// visits go 0, 1, then 2, 3, then 4, 0.
		mCurrentIndex = Index + 1 < mPickups.Num() ? Index + 1 : 0;
		if( AKRItemPickup* const Pickup = mPickups[ Index ]; IsValid( Pickup ) )
		{
			Pickup->Grow();
		}
	}
}

void AKRItemRegrowSubsystem::AddPickup( AKRItemPickup* pickup )
{
	if( pickup )
	{
		mPickups.Add( pickup );
	}
}

void AKRItemRegrowSubsystem::RemovePickup( AKRItemPickup* pickup ) { mPickups.Remove( pickup ); }
