/*
 * Tools for creature attacks: they find hostile characters around the creature, build a hit, deal
 * damage, and push or throw characters. FindVictims and the two rotation rate methods check the
 * weak pointers themselves. MakeHit and GetDirectionFrom read mCreature unchecked, so they may
 * only be called while the creature is valid.
 */
#include "Character/KRCharacterBase.h"
#include "Creature/KRCreatureAction.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "KRLogCategories.h"

/** How high a throw rises, as a share of its length. */
static constexpr double ThrowHeightShare = 0.1;

TArray<UKRCreatureAction::FVictim> UKRCreatureAction::FindVictims( float radius ) const
{
	TArray<FVictim> Victims;
	if( !mCreature.IsValid() || !mCreatureController.IsValid() )
	{
		return Victims;
	}
	TArray<FOverlapResult> Overlaps;
	mCreature->GetWorld()->OverlapMultiByChannel( Overlaps, mCreature->GetActorLocation(), FQuat::Identity, ECC_Pawn, FCollisionShape::MakeSphere( radius ) );
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AKRCharacterBase* const Character = Cast<AKRCharacterBase>( Overlap.GetActor() );
		// The creature lies inside its own sphere, so it is left out. A character with several
		// overlapping components turns up once for each; only the first is kept, so that nobody
		// becomes a victim twice.
		if( IsValid( Character ) && Character != mCreature && mCreatureController->CanBeHostileTowards( Character )
			&& !Victims.ContainsByPredicate( [ Character ]( const FVictim& victim ) { return victim.Character == Character; } ) )
		{
			Victims.Add( { Character, Overlap.GetComponent() } );
		}
	}
	return Victims;
}

FHitResult UKRCreatureAction::MakeHit( AKRCharacterBase* character, const FVector& impactNormal ) const
{
	FHitResult Hit( 1.f );
	Hit.HitObjectHandle = character;
	// The impact point is the attacker's place, not a spot on the victim.
	Hit.ImpactPoint = mCreature->GetActorLocation();
	Hit.ImpactNormal = impactNormal;
	return Hit;
}

// Points from the character towards the creature, and is zero if both are at the same place.
FVector UKRCreatureAction::GetDirectionFrom( const AActor& character ) const
{
	return ( mCreature->GetActorLocation() - character.GetActorLocation() ).GetSafeNormal();
}

void UKRCreatureAction::DealDamage( const TArray<TObjectPtr<UKRDamageType>>& damageTypes, const FHitResult& hit ) const
{
	for( UKRDamageType* const DamageType : damageTypes )
	{
		if( IsValid( DamageType ) )
		{
			DamageType->ProcessDamage( hit, mCreatureController.Get(), mCreature.Get(), DamageType->mDamageAmount, {} );
		}
		else
		{
			LogEmptyDamageType();
		}
	}
}

void UKRCreatureAction::LogEmptyDamageType() const
{
	UE_LOG( LogAction, Error, TEXT( "%s - %s: Attempted to apply null damage type to target." ), *GetNameSafe( mCreature.Get() ), *GetClass()->GetName() );
}

// The old yaw rate is not stored here: the caller must keep it and hand it to ReleaseRotationRate.
void UKRCreatureAction::HoldRotationRate( float rotationRate )
{
	if( mCreature.IsValid() && mCharacterMovement.IsValid() )
	{
		mCreature->SetIsRotationRateHeld( true );
		mCharacterMovement->RotationRate.Yaw = rotationRate;
	}
}

void UKRCreatureAction::ReleaseRotationRate( float originalRotationRate )
{
	if( mCreature.IsValid() && mCharacterMovement.IsValid() )
	{
		mCreature->SetIsRotationRateHeld( false );
		mCharacterMovement->RotationRate.Yaw = originalRotationRate;
	}
}

void UKRCreatureAction::SetCharacterVelocity( const ACharacter& character, const FVector& velocity )
{
	UCharacterMovementComponent* const Movement = character.GetCharacterMovement();
	Movement->ClearAccumulatedForces(); // Two attacks in the same frame would otherwise add up.
	// With true, the impulse is a change of velocity that ignores mass. At a speed of 300 with 100
	// wanted, it is -200.
	Movement->AddImpulse( velocity - Movement->Velocity, true );
}

bool UKRCreatureAction::FindThrowVelocity( const FVector& start, const FVector& end, float gravityZ, FVector& out_velocity )
{
	if( gravityZ >= -SMALL_NUMBER )
	{
		return false;
	}
	const FVector Way = end - start;
	// The throw peaks at a tenth of its length, or at the end point if that is higher. For 1000
	// ahead on level ground and a gravity of -980, the apex is 100, rise and fall take about 0.45
	// seconds each, and the velocity is about 1107 ahead and 443 up.
	const double Apex = FMath::Max( ThrowHeightShare * Way.Size2D(), Way.Z );
	const double FlightTime = FMath::Sqrt( -2.0 * Apex / gravityZ ) + FMath::Sqrt( 2.0 * ( Way.Z - Apex ) / gravityZ );
	if( FlightTime <= SMALL_NUMBER )
	{
		return false;
	}
	out_velocity = FVector( Way.X / FlightTime, Way.Y / FlightTime, FMath::Sqrt( -2.0 * gravityZ * Apex ) );
	return true;
}
