/*
 * Sends players through portals and into hyper tubes when they touch a building's trigger, and
 * works out where a portal's surface lies. Both entries pass the touching actor through
 * GetWalkingPlayer first, so they act on the server alone.
 */
#include "TravelEvents.h"

#include "Buildables/KRBuildablePortalBase.h"
#include "Buildables/KRPipeHyperStart.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( TravelEvents )

/** Returns the player who has touched a building's trigger, if this is the server and he stands on his own feet. */
static AKRCharacterPlayer* GetWalkingPlayer( const AActor& building, AActor* otherActor )
{
	AKRCharacterPlayer* const Player = building.HasAuthority() ? Cast<AKRCharacterPlayer>( otherActor ) : nullptr;
	return Player && Player->IsAliveAndWell() && !Player->IsRagdolled() ? Player : nullptr;
}

void UTravelEvents::EnterGate( AKRBuildablePortalBase* gate, AActor* otherActor )
{
	AKRCharacterPlayer* const Player = GetWalkingPlayer( *gate, otherActor );
	if( Player && gate->IsPortalTraversable() )
	{
		Player->StartPortal( gate, gate->GetLinkedPortal() );
	}
}

void UTravelEvents::GetGateSurface( const AKRBuildablePortalBase* gate, FTransform& out_transform )
{
	constexpr double DistanceFromMiddle = 280.0;
	// Transforms apply from left to right, so the offset runs along the gate's own X axis. A gate
	// at (1000, 0, 0) with a yaw of 90 degrees and no scaling gives (1000, 280, 0).
	out_transform = FTransform( FVector( DistanceFromMiddle, 0.0, 0.0 ) ) * gate->GetActorTransform();
}

void UTravelEvents::EnterTube( AKRPipeHyperStart* mouth, AActor* otherActor )
{
	const AKRCharacterPlayer* const Player = GetWalkingPlayer( *mouth, otherActor );
	// Without the second test, a touch by a player who is already in a tube would make him enter
	// again.
	if( Player && !Player->IsInHyperTube() )
	{
		Player->GetKRMovementComponent()->EnterPipeHyper( mouth );
	}
}
