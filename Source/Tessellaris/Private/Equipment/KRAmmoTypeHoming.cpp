/*
 * Fires an instant shot that swings to the best target near the line of fire. The search gathers
 * candidates from a straight aim trace and from a box along the same line, ranks them by priority
 * and then by distance, and returns the hit on the winner or else the plain aim hit. The shot runs
 * it under authority and passes that one hit to damage first and effects second.
 */
#include "Equipment/KRAmmoTypeHoming.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Creature/KRCreature.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Engine/HitResult.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Equipment/KRProjectile.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmmoTypeHoming )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmmoTypeHomingBase )

// ---------------------------------------------------------------------------------------------------------------------
// The search for a target

bool UKRAmmoTypeHomingBase::GetNewHomingTarget( FHitResult& out_hit ) const
{
	const UWorld* const World = GetWorld();
	if( !World )
	{
		return false;
	}
	const FVector Start = mFiringTransform.GetLocation();
	const FVector End = Start + mFiringDirection * mMaxAmmoEffectiveRange;
	FHitResult AimHit;
	TraceShot( *World, AimHit, Start, End );

	TArray<AActor*> Candidates;
	if( CanHomingHitTarget( AimHit.GetActor() ) )
	{
		Candidates.Add( AimHit.GetActor() );
	}
	TArray<FOverlapResult> Overlaps;
	// The box is centred halfway along the shot. A range of 10000 with mHomingOverlapSize 300
	// gives half sizes of 5000, 300 and 300, which reach from the start to the end of the range.
	FindActorsInBox(
		Overlaps, ( Start + End ) * 0.5, mFiringTransform.GetRotation(), FVector( FVector::Dist( Start, End ) * 0.5, mHomingOverlapSize, mHomingOverlapSize ) );
	for( const FOverlapResult& Overlap : Overlaps )
	{
		if( !Candidates.Contains( Overlap.GetActor() ) && CanHomingHitTarget( Overlap.GetActor() ) )
		{
			Candidates.Add( Overlap.GetActor() );
		}
	}

	// Best has no actor yet and so ranks as HP_None, which lets the first candidate with a real
	// priority in at whatever distance. Distance decides only between equal priorities.
	FHitResult Best;
	for( AActor* const Candidate : Candidates )
	{
		const EHomingPriority Priority = GetPriorityLevelForActor( Candidate );
		const EHomingPriority BestPriority = GetPriorityLevelForActor( Best.GetActor() );
		const float DistanceSquared = float( FVector::DistSquared( Candidate->GetActorLocation(), Start ) );
		const bool IsNearer = FMath::Square( Best.Distance ) > DistanceSquared;
		if( Priority == EHomingPriority::HP_None || Priority < BestPriority || ( Priority == BestPriority && !IsNearer ) )
		{
			continue;
		}
		if( Candidate == AimHit.GetActor() )
		{
			Best = AimHit;
		}
		else
		{
			TraceShot( *World, Best, Start, Candidate->GetActorLocation() );
		}
	}
	// The trace towards a candidate can stop at something in between, so the actor really hit has
	// to pass the test again.
	const bool IsFound = CanHomingHitTarget( Best.GetActor() );
	out_hit = IsFound ? Best : AimHit;
	return IsFound;
}

// The first kind that fits decides: an actor whose health component reports death is refused even
// if an override names its class.
bool UKRAmmoTypeHomingBase::CanHomingHitTarget_Implementation( AActor* target ) const
{
	if( !IsValid( target ) || target == mInstigator )
	{
		return false;
	}
	bool IsAccepted = false;
	if( const AKRProjectile* const Projectile = Cast<AKRProjectile>( target ) )
	{
		IsAccepted = Projectile->CanBeHitByHomingAmmo();
	}
	else if( const UKRHealthComponent* const Health = target->FindComponentByClass<UKRHealthComponent>() )
	{
		IsAccepted = !Health->IsDead();
	}
	else
	{
		IsAccepted = FindOverrideFor( *target ) != nullptr;
	}
	return IsAccepted && IsWithinHomingAngle( *target );
}

bool UKRAmmoTypeHomingBase::IsWithinHomingAngle( const AActor& target ) const
{
	if( mHomingAngleLimit <= 0.f )
	{
		return true;
	}
	const FVector Direction = ( target.GetActorLocation() - mFiringTransform.GetLocation() ).GetSafeNormal();
	// The clamp keeps rounding errors out of Acos. A target 1000 ahead and 1000 to the side gives
	// about 0.707, which is 45 degrees, so a limit of 30 refuses it.
	const double Cosine = FMath::Clamp( Direction | mFiringDirection, -1.0, 1.0 );
	return float( FMath::RadiansToDegrees( FMath::Acos( Cosine ) ) ) <= mHomingAngleLimit;
}

// The first match wins and IsA accepts subclasses, so an entry for a derived class must stand
// before one for its parent.
const FKRHomingTarget* UKRAmmoTypeHomingBase::FindOverrideFor( const AActor& actor ) const
{
	return mHomingOverrideTargets.FindByPredicate(
		[ &actor ]( const FKRHomingTarget& target ) { return target.ActorClass && actor.IsA( target.ActorClass ); } );
}

EHomingPriority UKRAmmoTypeHomingBase::GetPriorityLevelForActor_Implementation( AActor* actor ) const
{
	if( !IsValid( actor ) )
	{
		return EHomingPriority::HP_None;
	}
	// An override beats the rules below, and one with HP_None keeps its class out of the search.
	if( const FKRHomingTarget* const Override = FindOverrideFor( *actor ) )
	{
		return Override->HomingPriority;
	}
	bool IsSpared = actor->IsA<AKRCharacterPlayer>();
	if( actor->IsA<AKRCreature>() )
	{
		const AKRCreatureSubsystem* const Creatures = AKRCreatureSubsystem::Get( GetWorld() );
		IsSpared = Creatures && Creatures->IsProtectedCreature( actor->GetClass() );
	}
	else if( actor->IsA<AKRProjectile>() )
	{
		IsSpared = Cast<AKRCharacterPlayer>( actor->GetInstigator() ) != nullptr;
	}
	return IsSpared ? EHomingPriority::HP_Low : EHomingPriority::HP_Medium;
}

// ---------------------------------------------------------------------------------------------------------------------
// The shot

void UKRAmmoTypeHoming::FireAmmunition_Implementation()
{
	Super::FireAmmunition_Implementation();
	PlayWeaponFireEffect();
	if( HasAuthority() )
	{
		FHitResult Hit;
		// The return value is not needed, because Hit holds the aim trace when no target
		// qualifies.
		GetNewHomingTarget( Hit );
		ProcessHit( Hit );
		NetMulticast_PlayEffects( Hit );
	}
}

void UKRAmmoTypeHoming::ProcessHit_Implementation( const FHitResult& hit ) { DealHitDamage( hit ); }

void UKRAmmoTypeHoming::NetMulticast_PlayEffects_Implementation( const FHitResult& hit ) { PlayEffects( hit ); }

void UKRAmmoTypeHoming::PlayEffects_Implementation( const FHitResult& hit ) { SpawnHitEffects( hit ); }
