/*
 * Deals point damage to the actor that was hit and then runs the parent's handling, or does
 * neither if that actor is invalid or ignored.
 */
#include "DamageTypes/KRPointDamageType.h"

#include "GameFramework/Actor.h"
#include "Kismet/GameplayStatics.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPointDamageType )

void UKRPointDamageType::ProcessDamage(
	const FHitResult& hitResult, AController* instigator, AActor* damageCauser, float damageAmount, TArray<AActor*> ignoredActors )
{
	AActor* const HitActor = hitResult.GetActor();
	if( IsValid( HitActor ) && !ignoredActors.Contains( HitActor ) )
	{
		// The normal points away from the surface, so its opposite serves as the shot direction.
		UGameplayStatics::ApplyPointDamage( HitActor, damageAmount, -hitResult.Normal, hitResult, instigator, damageCauser, GetClass() );
		Super::ProcessDamage( hitResult, instigator, damageCauser, damageAmount, MoveTemp( ignoredActors ) );
	}
}
