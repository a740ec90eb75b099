// The spline through the points of a path, its timetable and its fuel.

#include "Buildables/KRBuildableDockingStation.h"
#include "Components/SplineComponent.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Resources/KRItemDescriptor.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

// Both pointers are cleared, because GetMapData() takes a set mPath as the sign that a path
// exists.
void AKRDrivingTargetList::DestroyLocalActors()
{
	if( IsValid( mPath ) )
	{
		mPath->DestroyComponent();
	}
	if( IsValid( mPathActor ) )
	{
		mPathActor->Destroy();
	}
	mPath = nullptr;
	mPathActor = nullptr;
}

// A count of zero makes the next CreatePath() on the server count again, which is needed after
// InsertItem().
void AKRDrivingTargetList::DestroyPath_Server()
{
	mTargetCount = 0;
	DestroyLocalActors();
}

// Builds the path anew and leaves none behind if the chain is not complete yet. mPathRevision
// rises only when a new path is finished.
void AKRDrivingTargetList::CreatePath()
{
	DestroyLocalActors();
	if( !IsComplete() )
	{
		return;
	}
	// Clients do not count but use the replicated number.
	if( HasAuthority() && mTargetCount == 0 )
	{
		CalculateTargetCount();
	}
	mPathActor = HasData() ? GetWorld()->SpawnActor<AActor>() : nullptr;
	if( !mPathActor )
	{
		return;
	}
	mPath = NewObject<USplineComponent>( mPathActor );
	mPath->SetMobility( EComponentMobility::Static );
	mPathActor->SetRootComponent( mPath );
	mPath->RegisterComponent();
	AddSplinePoints();
	UpdateTimetable();
	++mPathRevision;
}

// Needs at least one point, which IsComplete() has ensured in CreatePath().
void AKRDrivingTargetList::AddSplinePoints()
{
	TArray<const AKRTargetPoint*> Targets;
	for( const AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		Targets.Add( Target );
	}
	const int32 Num = Targets.Num();

	mPath->ClearSplinePoints( false );
	const auto AddPoint = [ this ]( const AKRTargetPoint& target, int32 key )
	{
		const FVector Direction = target.GetActorForwardVector();
		mPath->AddPoint( FSplinePoint( float( key ), target.GetActorLocation() + FVector( 0.0, 0.0, PathHeight ), Direction, Direction,
							 target.GetActorRotation(), FVector::OneVector, ESplinePointType::Curve ),
			false );
	};

	// Two points before the first one and one after the last close the loop smoothly.
	for( int32 Key = Num >= 2 ? -2 : -1; Key <= Num; ++Key )
	{
		// Adding twice the number keeps the remainder from going negative. With five points, key
		// -2 gives index 3, -1 gives 4 and 5 gives 0.
		AddPoint( *Targets[ ( Key + 2 * Num ) % Num ], Key );
	}
	// The points were added without an update, so the spline is worked out once, in this call.
	mPath->SetClosedLoop( false );
}

// Writes the figures of each stretch to the point at its end. The first point therefore comes
// last, with the stretch that closes the loop.
void AKRDrivingTargetList::UpdateTimetable()
{
	constexpr float SpeedBetweenStops = 500.f;
	constexpr float MinSpeedToDock = 300.f;
	constexpr float MaxSpeedToDock = 500.f;
	constexpr double MinLengthRatio = 0.99;

	mPathLength = 0.f;
	mPathTime = 0.f;
	// Must match the points that AddSplinePoints() puts before the first target; with two of them,
	// target 0 is spline point 2.
	const int32 NumLeadingPoints = mTargetCount >= 2 ? 2 : 1;
	int32 Index = 0;
	for( AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext(), ++Index )
	{
		AKRTargetPoint& Next = *GetNextTarget( Target );
		const int32 SplinePoint = Index + NumLeadingPoints;
		float Distance = mPath->GetDistanceAlongSplineAtSplinePoint( SplinePoint + 1 ) - mPath->GetDistanceAlongSplineAtSplinePoint( SplinePoint );
		const double StraightDistance = FVector::Dist( Target->GetActorLocation(), Next.GetActorLocation() );
		// A curve cannot be shorter than the straight line, apart from a tolerance of one percent.
		// For a straight distance of 1000, a spline length of 995 is accepted, while 980 is
		// replaced by 1000.
		if( StraightDistance * MinLengthRatio > Distance )
		{
			UE_LOG( LogGame, Error, TEXT( "%s: Straight distance is longer than spline distance, using straight distance %.2f %.2f" ),
				*GetNameSafe( GetOwner() ), StraightDistance, Distance );
			Distance = float( StraightDistance );
		}

		float Speed = SpeedBetweenStops;
		if( !Target->IsTargetSpeedStill() || !Next.IsTargetSpeedStill() )
		{
			// Speeds of 800 and 400 give 600, but on the way to a docking target this is limited
			// to 500.
			Speed = ( Target->GetForwardVelocity() + Next.GetForwardVelocity() ) / 2.f;
			Speed = Next.IsDockingTarget() ? FMath::Clamp( Speed, MinSpeedToDock, MaxSpeedToDock ) : Speed;
		}
		Next.mCachedPreviousKey = float( Index );
		Next.mCachedTargetDistance = Distance;
		// The time is taken before this stretch is added, so it is the driving time from the first
		// point to Target.
		Next.mCachedTimeToPrevious = mPathTime;
		Next.mCachedTargetTime = Distance / Speed;
		mPathLength += Distance;
		mPathTime += Next.mCachedTargetTime;
	}

	// A consumption that is already known is kept; only a zero is replaced by an estimate.
	if( mPathFuelConsumption == 0.f && mVehicleType )
	{
		mPathFuelConsumption = mVehicleType.GetDefaultObject()->GetFuelConsumption() * mPathTime;
	}
	// Even an unchanged consumption needs this call, because the rate depends on the new path
	// time.
	SetPathFuelConsumption( mPathFuelConsumption );
}

// --- Fuel ---

void AKRDrivingTargetList::SetPathFuelConsumption( float energy )
{
	mPathFuelConsumption = energy;
	mPathFuelConsumptionRate = mPathTime > 0.f ? energy / mPathTime : 0.f;
}

// Converts the energy of one lap into items: 600 at 150 per item are 4. A fuel without energy
// gives 0.
float AKRDrivingTargetList::CalculatePathFuelConsumption( TSubclassOf<UKRItemDescriptor> fuelClass ) const
{
	const float Energy = UKRItemDescriptor::GetEnergyValue( fuelClass );
	return Energy > 0.f ? mPathFuelConsumption / Energy : 0.f;
}

// Items per second over a whole lap, with the waiting included.
float AKRDrivingTargetList::CalculateFuelConsumptionRate( TSubclassOf<UKRItemDescriptor> fuelClass ) const
{
	float Duration = mPathTime;
	for( const AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		// A vehicle docks when it sets out for the docking point, so its drive there counts as a part of its stay.
		const float WaitTime = Target->GetWaitTime();
		const AKRBuildableDockingStation* const Station = WaitTime > 0.f && Target->IsDockingTarget() ? Target->FindDockingStation() : nullptr;
		// With a wait of 5, a minimum docking time of 20 and a drive of 8, the stop adds 12,
		// because the drive covers the other 8.
		Duration += Station ? FMath::Max( WaitTime, Station->GetMinimumDockingTime() - Target->GetCachedTargetTime() ) : WaitTime;
	}
	return Duration > 0.f ? CalculatePathFuelConsumption( fuelClass ) / Duration : 0.f;
}
