/*
 * Releases baby crabs from a hatcher on each hit and gives flying crabs their smoothed mesh and
 * burst sound. The hatcher's own health is the only state that decides whether a hit still counts.
 */
#include "CrabEvents.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Components/SceneComponent.h"
#include "Creature/KRCrabHatcher.h"
#include "Creature/KRFlyingBabyCrab.h"
#include "GameFramework/ProjectileMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( CrabEvents )

static constexpr int32 NumCrabsForEachHit = 4;

void UCrabEvents::LetCrabsOut( AKRCrabHatcher* hatcher, float damage, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	// The hit that brings the health to zero still releases its crabs, but later ones do nothing.
	if( damage <= 0.f || hatcher->mCurrentHealth <= 0.f )
	{
		return;
	}
	hatcher->mCurrentHealth = FMath::Max( hatcher->mCurrentHealth - damage, 0.f );
	// A dormant actor does not replicate, so without this clients could miss the new health.
	hatcher->FlushNetDormancy();
	for( int32 Index = 0; Index < NumCrabsForEachHit; ++Index )
	{
		hatcher->SpawnBabyCrab();
	}
}

void UCrabEvents::SmoothMesh( AKRFlyingBabyCrab* crab )
{
	crab->GetProjectileMovementComp()->SetInterpolatedComponent( FindObject<USceneComponent>( crab, TEXT( "Mesh" ) ) );
}

void UCrabEvents::Burst( AKRFlyingBabyCrab* crab )
{
	UAkGameplayStatics::PostEventAtLocation(
		LoadObject<UAkAudioEvent>( nullptr, TEXT( "/Game/Creature/Looks.Sound_Burst" ) ), crab->GetActorLocation(), FRotator::ZeroRotator, crab );
}
