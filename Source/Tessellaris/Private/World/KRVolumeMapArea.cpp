/*
 * Reports a map area when a pawn enters the volume. The overlap is reduced to an entering pawn,
 * then the game state records the area and the pawn's controller broadcasts it. Without a map area
 * nothing happens.
 */
#include "World/KRVolumeMapArea.h"

#include "Components/BrushComponent.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "Map/KRMapArea.h"
#include "Player/KRPlayerController.h"
#include "World/KREnteringPawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVolumeMapArea )

void AKRVolumeMapArea::BeginPlay()
{
	Super::BeginPlay();
	GetBrushComponent()->OnComponentBeginOverlap.AddUniqueDynamic( this, &AKRVolumeMapArea::OnPrimitiveComponentEntered );
	// On a client the pointer stays empty, so the record of visited areas is made by the server
	// alone, while the broadcast needs just a controller.
	if( GetNetMode() != NM_Client )
	{
		mCachedGameState = GetWorld()->GetGameState<AKRGameState>();
	}
}

void AKRVolumeMapArea::OnPrimitiveComponentEntered(
	UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex, bool fromSweep, const FHitResult& sweepResult )
{
	if( APawn* const Pawn = GetEnteringPawn( other, otherComp, fromSweep ) )
	{
		OnPawnEntered( Pawn, sweepResult );
	}
}

void AKRVolumeMapArea::OnPawnEntered( APawn* pawn, const FHitResult& hit )
{
	if( !mMapArea )
	{
		return;
	}
	if( AKRGameState* const GameState = mCachedGameState.Get() )
	{
		GameState->AddUniqueVisistedMapArea( mMapArea );
	}
	if( AKRPlayerController* const Controller = pawn->GetController<AKRPlayerController>() )
	{
		Controller->MapAreaEntered.Broadcast( Controller, mMapArea );
	}
}
