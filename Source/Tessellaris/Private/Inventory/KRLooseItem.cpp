#include "Inventory/KRLooseItem.h"

#include "Components/SceneComponent.h"
#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/Pawn.h"
#include "TimerManager.h"

namespace
{
	/** Returns the place on the ground where a player can stand who is nearest to an item in a building, or the item's own place. */
	FVector FindPlaceBesideBuilding( const AActor& item )
	{
		const AGameModeBase* const GameMode = item.GetWorld()->GetAuthGameMode();
		const APawn* const Player = GameMode && GameMode->DefaultPawnClass ? GetDefault<APawn>( GameMode->DefaultPawnClass ) : nullptr;
		const FVector FeetToCenter( 0.0, 0.0, Player ? Player->GetDefaultHalfHeight() : 0.0 );
		FVector Place = item.GetActorLocation() + FeetToCenter;
		return Player && item.GetWorld()->FindTeleportSpot( Player, Place, FRotator::ZeroRotator ) ? Place - FeetToCenter : item.GetActorLocation();
	}

	void MoveItem( AActor& item, const FVector& location )
	{
		// What lies still is not movable, and sends no movement.
		item.GetRootComponent()->SetMobility( EComponentMobility::Movable );
		item.SetReplicateMovement( true );
		item.SetActorLocation( location );
		item.FlushNetDormancy();
	}

	void CheckItem( AActor& item )
	{
		constexpr double Lift = 20.0;
		constexpr double MaxGap = 50.0;
		constexpr double SearchDepth = 100000.0;
		constexpr float ProbeRadius = 1.f;
		if( !item.GetRootComponent() || item.GetRootComponent()->GetAttachParent() )
		{
			return; // Creatures carry items around. A damaged save may name a native class, to which only the content gives a body.
		}
		// Only buildings and the ground count, and no player who stands at the item.
		FCollisionResponseParams Solid( ECR_Ignore );
		Solid.CollisionResponse.SetResponse( ECC_WorldStatic, ECR_Block );
		const FCollisionQueryParams Params( SCENE_QUERY_STAT( KRLooseItem ), false, &item );
		const FVector Location = item.GetActorLocation(), Probe = Location + FVector( 0.0, 0.0, Lift );
		FHitResult Ground;
		if( item.GetWorld()->OverlapBlockingTestByChannel( Probe, FQuat::Identity, ECC_Pawn, FCollisionShape::MakeSphere( ProbeRadius ), Params, Solid ) )
		{
			MoveItem( item, FindPlaceBesideBuilding( item ) );
		}
		else if( item.GetWorld()->LineTraceSingleByChannel( Ground, Probe, Probe - FVector( 0.0, 0.0, SearchDepth ), ECC_Pawn, Params, Solid )
			&& Ground.ImpactPoint.Z < Location.Z - MaxGap )
		{
			MoveItem( item, Ground.ImpactPoint );
		}
	}
}

void KRLooseItem::KeepWithinReach( AActor& item )
{
	constexpr float Interval = 2.f;
	if( item.HasAuthority() )
	{
		// The first checks are spread, because a load brings all items at once. The place decides, so that the same game takes the same course again.
		const float FirstDelay = Interval * float( 1 + GetTypeHash( item.GetActorLocation() ) % 32 ) / 32.f;
		FTimerHandle Handle;
		item.GetWorldTimerManager().SetTimer( Handle, FTimerDelegate::CreateWeakLambda( &item, [ &item ] { CheckItem( item ); } ), Interval, true, FirstDelay );
	}
}
