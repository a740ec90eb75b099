/*
 * Deals radial damage around a hit, then knocks characters back and removes foliage where the
 * settings ask for it, and ends with the parent's handling. The three effects share one origin and
 * one radius. A valid causer or instigator is required, since the world is reached through it;
 * without one, nothing happens but an error in the log.
 */
#include "DamageTypes/KRRadialDamageType.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/World.h"
#include "GameFramework/Character.h"
#include "GameFramework/PlayerController.h"
#include "KRLogCategories.h"
#include "Kismet/GameplayStatics.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRFoliageResourceUserData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRadialDamageType )

/** A blast starts this far off the surface that was hit, so that the surface does not shelter everything from it. */
static constexpr double BlastOriginOffset = 10.0;

// One of the four identifiers on the mesh is enough.
static bool CanBeBlownAway( const UStaticMesh* foliageMesh )
{
	return UKRFoliageResourceUserData::MeshHasIdentifier( foliageMesh, UKRFoliageIdentifier_VehicleDestroyable::StaticClass() )
		|| UKRFoliageResourceUserData::MeshHasIdentifier( foliageMesh, UKRFoliageIdentifier_ExplosiveDestroyable::StaticClass() )
		|| UKRFoliageResourceUserData::MeshHasIdentifier( foliageMesh, UKRFoliageIdentifier_Pickupable::StaticClass() )
		|| UKRFoliageResourceUserData::MeshHasIdentifier( foliageMesh, UKRFoliageIdentifier_Chainsawable::StaticClass() );
}

void UKRRadialDamageType::ProcessDamage(
	const FHitResult& hitResult, AController* instigator, AActor* damageCauser, float damageAmount, TArray<AActor*> ignoredActors )
{
	const AActor* const WorldContext = IsValid( damageCauser ) ? damageCauser : instigator;
	if( !IsValid( WorldContext ) )
	{
		UE_LOG( LogDamage, Error,
			TEXT( "%s: Tried to apply damage with no damage causer or instigator, thus not getting a world context. Aborting gracefully." ),
			*GetClass()->GetName() );
		return;
	}

	// An impact at height 100 on flat ground, with the normal pointing up, puts the origin at
	// height 110.
	const FVector Origin = hitResult.ImpactPoint + hitResult.ImpactNormal * BlastOriginOffset;
	// Minimum damage and inner radius are both 0, so the damage falls off from the origin on and
	// reaches 0 at the radius. What blocks the visibility channel shelters what is behind it.
	UGameplayStatics::ApplyRadialDamageWithFalloff(
		WorldContext, damageAmount, 0.f, Origin, 0.f, mDamageRadius, DamageFalloff, GetClass(), ignoredActors, damageCauser, instigator, ECC_Visibility );
	// The radius must be above 0 because the knockback divides by it.
	if( DamageImpulse > 0.f && mDamageRadius > 0.f )
	{
		KnockBackCharacters( *WorldContext, Origin );
	}
	if( mShouldRemoveFoliage )
	{
		RemoveFoliage( *WorldContext, Origin, instigator );
	}
	// The list of ignored actors is moved away here, so this call has to stay behind the radial
	// damage.
	Super::ProcessDamage( hitResult, instigator, damageCauser, damageAmount, MoveTemp( ignoredActors ) );
}

void UKRRadialDamageType::KnockBackCharacters( const AActor& worldContext, const FVector& origin ) const
{
	// The sphere only overlaps, or the first thing that blocks it, usually the ground, would hide all characters.
	TArray<FHitResult> Hits;
	worldContext.GetWorld()->SweepMultiByChannel( Hits, origin, origin, FQuat::Identity, ECC_Pawn, FCollisionShape::MakeSphere( mDamageRadius ),
		FCollisionQueryParams( SCENE_QUERY_STAT( RadialKnockback ), false ), FCollisionResponseParams( ECR_Overlap ) );
	for( const FHitResult& Hit : Hits )
	{
		ACharacter* const Character = Cast<ACharacter>( Hit.GetActor() );
		if( !IsValid( Character ) )
		{
			continue;
		}
		const float Distance = static_cast<float>( FVector::Dist( Character->GetActorLocation(), origin ) );
		// The sphere may touch a character whose centre is outside: with a radius of 500, one at a
		// distance of 530 can be found by the sweep but is not launched.
		if( Distance <= mDamageRadius )
		{
			const float Scale = FMath::Pow( Distance / mDamageRadius, mDamageImpulseFalloff );
			// One flag serves for the horizontal and the vertical part: if set, the launch
			// replaces the character's velocity, otherwise it adds to it.
			Character->LaunchCharacter( -Hit.Normal.GetSafeNormal() * DamageImpulse * Scale, bRadialDamageVelChange, bRadialDamageVelChange );
		}
	}
}

void UKRRadialDamageType::RemoveFoliage( const AActor& worldContext, const FVector& origin, AController* instigator ) const
{
	AKRFoliageRemovalSubsystem* const Foliage = AKRFoliageRemovalSubsystem::Get( worldContext.GetWorld() );
	if( !Foliage )
	{
		return;
	}
	TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>> InstancesInRange;
	Foliage->GetFoliageWithinRadius( origin, mDamageRadius, InstancesInRange );
	for( const auto& [ Component, Instances ] : InstancesInRange )
	{
		if( IsValid( Component ) && CanBeBlownAway( Component->GetStaticMesh() ) )
		{
			// The cast gives null if the instigator is no player controller, and the removal is
			// still requested.
			Foliage->RemoveFoliageInstances( Cast<APlayerController>( instigator ), Component, Instances, nullptr );
		}
	}
}
