#include "Creature/KRFlyingBabyCrab.h"
#include "Engine/World.h"
#include "GameFramework/ProjectileMovementComponent.h"

/** Nearer to its home than this, a crab feels only the smallest pull towards it. */
static constexpr double MinHomeDistance = 50.0;

/** The floor is what stops a pawn. */
static const FName FloorProfile( TEXT( "Pawn" ) );

/** Room for the neighbours of a crab in a normal swarm. */
static constexpr int32 NumExpectedNearbyCrabs = 200;

void AKRFlyingBabyCrab::PostNetReceiveLocationAndRotation()
{
	if( IsValid( mProjectileMovementComponent ) && mProjectileMovementComponent->GetInterpolatedComponent() )
	{
		const FRepMovement& Movement = GetReplicatedMovement();
		mProjectileMovementComponent->MoveInterpolationTarget( Movement.Location, Movement.Rotation );
	}
	else
	{
		Super::PostNetReceiveLocationAndRotation();
	}
}

void AKRFlyingBabyCrab::FindNeighbours( const FKRCrabSwarm& swarm, int32 index )
{
	mNearbyBabyCrabs.Reserve( NumExpectedNearbyCrabs );
	mNeighbourSums = swarm.FindNeighbours( index, mSwarmViewDistance, mActiveAvoidanceRadius, mNearbyBabyCrabs );
}

void AKRFlyingBabyCrab::TickMovement( float deltaTime )
{
	if( !IsValid( mProjectileMovementComponent ) )
	{
		return;
	}
	FVector Steering = FVector::ZeroVector;
	if( IsValid( mCurrentTarget ) )
	{
		SteerTowardsTarget( Steering );
	}
	else
	{
		SteerTowardsHome( Steering );
	}
	SteerSwarmMovement( Steering );
	SteerAvoidFloor( Steering );
	SteerErraticMovement( Steering );
	mProjectileMovementComponent->Velocity += deltaTime * Steering;
}

void AKRFlyingBabyCrab::SteerTowardsDirection( const FVector& direction, float weight, FVector& steering ) const
{
	steering += weight * ( direction * mProjectileMovementComponent->GetMaxSpeed() - mProjectileMovementComponent->Velocity );
}

void AKRFlyingBabyCrab::SteerTowardsTarget( FVector& steering ) const
{
	const FVector Way = mCurrentTarget->GetActorLocation() - GetActorLocation();
	const double Share = FMath::IsNearlyZero( mCombatTurnDistance ) ? 1.0 : 1.0 - Way.Size() / mCombatTurnDistance;
	const float Weight = mCombatSteeringWeight.Interpolate( static_cast<float>( FMath::Clamp( Share, 0.0, 1.0 ) ) );
	SteerTowardsDirection( Way.GetSafeNormal(), Weight, steering );
}

void AKRFlyingBabyCrab::SteerTowardsHome( FVector& steering ) const
{
	const FVector Way = mHomeLocation - GetActorLocation();
	const double Share = FMath::GetRangePct( MinHomeDistance, static_cast<double>( mHomeRadius ), Way.Size() );
	const float Weight = mHomeSteeringWeight.Interpolate( static_cast<float>( FMath::Clamp( Share, 0.0, 1.0 ) ) );
	SteerTowardsDirection( Way.GetSafeNormal(), Weight, steering );
	SteerTowardsDirection( GetActorForwardVector(), mIdleMovementWeight, steering );
}

void AKRFlyingBabyCrab::SteerSwarmMovement( FVector& steering ) const
{
	if( mNearbyBabyCrabs.IsEmpty() )
	{
		return;
	}
	const FVector FullAvoidance = mNeighbourSums.Avoidance * mProjectileMovementComponent->GetMaxSpeed();
	steering += mAvoidanceWeight * ( FullAvoidance - mNeighbourSums.AvoidanceWeights * mProjectileMovementComponent->Velocity );

	const float CohesionWeight = IsValid( mCurrentTarget ) ? mCohesionWeightCombat : mCohesionWeight;
	SteerTowardsDirection( ( mNeighbourSums.Offsets / mNearbyBabyCrabs.Num() ).GetSafeNormal(), CohesionWeight, steering );
	SteerTowardsDirection( mNeighbourSums.Directions.GetSafeNormal(), mCohesionDirectionWeight, steering );
}

void AKRFlyingBabyCrab::SteerAvoidFloor( FVector& steering ) const
{
	const FVector Location = GetActorLocation();
	FHitResult Floor;
	const FCollisionQueryParams Params( NAME_None, false, this );
	if( GetWorld()->LineTraceSingleByProfile( Floor, Location, Location - FVector( 0.0, 0.0, mFloorAvoidanceHeight ), FloorProfile, Params ) )
	{
		const float Weight = ( 1.f - Floor.Distance / mFloorAvoidanceHeight ) * mFloorAvoidanceWeight;
		SteerTowardsDirection( FVector::UpVector, Weight, steering );
	}
}

void AKRFlyingBabyCrab::SteerErraticMovement( FVector& steering ) const
{
	const float Time = mErraticMovementOffset + static_cast<float>( GetWorld()->GetTimeSeconds() );
	const float DirectionTime = mErraticMovementDirectionFrequency * Time;
	const FVector LocalDirection( 0.5, FMath::PerlinNoise1D( DirectionTime ), FMath::PerlinNoise1D( DirectionTime + 0.5f ) );
	const float Share = ( FMath::PerlinNoise1D( mErraticMovementWeightFrequency * Time ) + 1.f ) * 0.5f;
	const float Weight = mErraticMovementWeight.Interpolate( FMath::Clamp( Share, 0.f, 1.f ) );
	SteerTowardsDirection( GetActorRotation().RotateVector( LocalDirection.GetSafeNormal() ), Weight, steering );
}
