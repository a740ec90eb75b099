// Where the paths of all vehicles come too close to each other, and where loaded vehicles start.

#include "Buildables/KRBuildableDockingStation.h"
#include "Components/SplineComponent.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

namespace
{
	/** How far from the middle of a point's segment other points are searched for. */
	constexpr double ConflictRadius = 3000.0;

	/** The segment that ends at a point, while conflicts are searched for. */
	struct FPathSegment
	{
		const AKRDrivingTargetList* TargetList = nullptr;
		AKRTargetPoint* Target = nullptr;
		FVector TargetLocation;
		FBox Bounds;
	};

	/** Finds segments by the locations of their points. */
	class FPathSegmentGrid
	{
	public:
		void Add( const FPathSegment& segment ) { mCells.FindOrAdd( GetCell( segment.TargetLocation ) ).Add( segment ); }

		template<class TFunction> void ForEachNear( const FVector& location, TFunction function ) const
		{
			const FIntPoint Center = GetCell( location );
			for( int32 X = Center.X - 1; X <= Center.X + 1; ++X )
			{
				for( int32 Y = Center.Y - 1; Y <= Center.Y + 1; ++Y )
				{
					const TArray<FPathSegment>* const Segments = mCells.Find( FIntPoint( X, Y ) );
					for( const FPathSegment& Segment : Segments ? MakeArrayView( *Segments ) : TArrayView<const FPathSegment>() )
					{
						if( FVector::DistSquared( Segment.TargetLocation, location ) <= FMath::Square( ConflictRadius ) )
						{
							function( Segment );
						}
					}
				}
			}
		}

	private:
		static FIntPoint GetCell( const FVector& location )
		{
			// A damaged save can put a point anywhere. Its cell must still have neighbours.
			constexpr double MaxCell = 1e9;
			const auto GetIndex = []( double coordinate ) { return FMath::FloorToInt32( FMath::Clamp( coordinate / ConflictRadius, -MaxCell, MaxCell ) ); };
			return FIntPoint( GetIndex( location.X ), GetIndex( location.Y ) );
		}

		TMap<FIntPoint, TArray<FPathSegment>> mCells;
	};

	/** Samples the segment that ends at the point with this index. The beginning, where the vehicle still stands at the previous point, is left out. */
	void SampleSegment( const USplineComponent& path, int32 index, double length, double halfWidth, TArray<FVector>& out_samples, FVector& out_middle )
	{
		const auto GetLocation = [ & ]( double key ) { return path.GetLocationAtSplineInputKey( float( key ), ESplineCoordinateSpace::World ); };
		out_samples.Reset();
		if( length <= 0.0 )
		{
			out_middle = GetLocation( index );
			out_samples.Add( out_middle );
			return;
		}
		const double Margin = FMath::Min( 0.5 * length, 2.5 * halfWidth );
		constexpr int32 MaxSteps = 5000; // Enough for kilometres. In a damaged save, a point can lie much farther away.
		const int32 NumSteps = FMath::Clamp( FMath::CeilToInt32( ( length - Margin ) / halfWidth ), 2, MaxSteps );
		const double Step = ( 1.0 - Margin / length ) / NumSteps;
		for( int32 Sample = 0; Sample <= NumSteps; ++Sample )
		{
			out_samples.Add( GetLocation( index - 1 + Margin / length + Sample * Step ) );
		}
		out_middle = GetLocation( index - 0.5 + Step );
	}
}

void AKRVehicleSubsystem::UpdateTargetList( AKRDrivingTargetList* targetList )
{
	if( !targetList->IsComplete() )
	{
		return;
	}
	bool IsSaved = false;
	int32 NumUsers = 0;
	CalculateWheeledVehiclePathStatus( targetList, IsSaved, NumUsers );
	targetList->SetIsTemporary( !targetList->IsBeingRecorded() && !IsSaved && NumUsers == 0 );
	if( !targetList->IsTemporary() )
	{
		targetList->AdoptPoints();
	}
	if( !targetList->IsBeingRecorded() )
	{
		targetList->CleanUpDockingTargets( nullptr );
		targetList->CreatePath();
	}

	const auto IsOfType = [ Type = targetList->GetVehicleType() ]( const AKRWheeledVehicleInfo* info ) { return Type && info->GetVehicle()->IsA( Type ); };
	const TObjectPtr<AKRWheeledVehicleInfo>* const Vehicle = mWheeledVehicles.FindByPredicate( IsOfType );
	targetList->mVehicleHalfWidth = Vehicle ? float( ( *Vehicle )->GetLocalBounds().GetExtent().Y ) : 0.f;
}

void AKRVehicleSubsystem::UpdateTargetPoints()
{
	TArray<FPathSegment> Segments;
	FPathSegmentGrid Grid;
	for( const AKRDrivingTargetList* const TargetList : mTargetLists )
	{
		const double HalfWidth = TargetList->GetVehicleHalfWidth();
		int32 Index = 0;
		for( AKRTargetPoint* Target = TargetList->GetPath() && HalfWidth > 0.0 ? TargetList->GetFirst() : nullptr; Target; Target = Target->GetNext() )
		{
			Target->ForceUnclaim();
			Target->mConflictingTargets.Reset();
			Target->mConflictingTargetsAtPoint.Reset();
			SampleSegment( *TargetList->GetPath(), Index++, Target->GetCachedTargetDistance(), HalfWidth, Target->mPathSamples, Target->mPathLocation );
			Segments.Add( { TargetList, Target, Target->GetActorLocation(), FBox( Target->mPathSamples ) } );
			Grid.Add( Segments.Last() );
		}
	}

	for( const FPathSegment& Segment : Segments )
	{
		AKRTargetPoint& Target = *Segment.Target;
		const auto AddIfConflicting = [ & ]( const FPathSegment& other )
		{
			const double MinDistance = Segment.TargetList->GetVehicleHalfWidth() + other.TargetList->GetVehicleHalfWidth();
			if( other.Target == &Target || !Segment.Bounds.ExpandBy( MinDistance ).Intersect( other.Bounds ) )
			{
				return;
			}
			const auto IsNearOther = [ & ]( const FVector& sample )
			{
				return other.Target->GetPathSamples().ContainsByPredicate(
					[ & ]( const FVector& otherSample ) { return FVector::DistSquared( sample, otherSample ) < FMath::Square( MinDistance ); } );
			};
			if( Target.mPathSamples.ContainsByPredicate( IsNearOther ) )
			{
				Target.mConflictingTargets.Add( other.Target );
				if( IsNearOther( Target.mPathSamples.Last() ) )
				{
					Target.mConflictingTargetsAtPoint.Add( other.Target );
				}
			}
		};
		Grid.ForEachNear( Target.mPathLocation, AddIfConflicting );

		// The points that follow on the same path begin here, so they always come near.
		for( AKRTargetPoint* Next = Segment.TargetList->GetNextTarget( &Target ); Target.mConflictingTargetsAtPoint.Remove( Next ) > 0;
			Next = Segment.TargetList->GetNextTarget( Next ) )
		{
			Target.mConflictingTargets.Remove( Next );
		}
	}
	RestoreClaims( nullptr );
}

void AKRVehicleSubsystem::RestoreClaims( const AKRWheeledVehicleInfo* last )
{
	const auto ForEachMovement = [ & ]( auto function )
	{
		for( const AKRWheeledVehicleInfo* const Info : mWheeledVehicles )
		{
			if( UKRSplinePathMovementComponent* const Movement = Info != last ? Info->GetSimulationMovement() : nullptr )
			{
				function( *Movement );
			}
		}
	};

	// The chosen vehicle keeps the road that it has taken.
	if( mTheChosenWheeledVehicle )
	{
		mTheChosenWheeledVehicle->GetSimulationMovement()->OnBecameTheChosenWheeledVehicle();
	}

	// What the vehicles need to stand where they are comes next. Those that were on their way go on before those that were waiting for them.
	ForEachMovement( []( UKRSplinePathMovementComponent& movement ) { movement.RestoreEssentialClaims(); } );
	ForEachMovement( []( UKRSplinePathMovementComponent& movement ) { movement.ReclaimTarget(); } );
	if( last )
	{
		last->GetSimulationMovement()->RestoreEssentialClaims();
	}
}

void AKRVehicleSubsystem::InvalidateTargetList( AKRDrivingTargetList* targetList )
{
	TArray<AKRWheeledVehicleInfo*> Users;
	FindVehiclesUsingPath( targetList, Users );
	for( const AKRWheeledVehicleInfo* const User : Users )
	{
		User->GetSimulationMovement()->DestroyPath_Server();
	}
	for( AKRWheeledVehicleInfo* const User : Users )
	{
		if( User->GetVehicle()->IsSimulated() )
		{
			User->GetVehicle()->SyncWithSimulation();
		}
		User->TryStartSplinePathMovement();
	}
}

float AKRVehicleSubsystem::CalculateStraightDistanceFromPrevious( AKRTargetPoint* target ) const
{
	const AKRDrivingTargetList* const TargetList = IsValid( target ) ? target->GetOwningList() : nullptr;
	const AKRTargetPoint* const Previous = TargetList ? TargetList->FindPreviousTarget( target ) : nullptr;
	return Previous ? float( FVector::Dist( Previous->GetActorLocation(), target->GetActorLocation() ) ) : 0.f;
}

// --- The start-up after loading ---

void AKRVehicleSubsystem::AssignVehicleTargets()
{
	// A target point that ended during the load could not reach the vehicles that head for it, because they had not registered yet.
	for( const AKRWheeledVehicleInfo* const Info : mWheeledVehicles )
	{
		if( Info->GetTarget() && !IsValid( Info->GetTarget() ) )
		{
			RemoveTargetPoint( Info->GetTarget(), false );
		}
	}
	for( AKRBuildableDockingStation* const Station : mDockingStations )
	{
		AssignDockedVehicle( *Station );
	}
	for( AKRWheeledVehicleInfo* const Info : mWheeledVehicles )
	{
		AssignVehicleOnItsWay( *Info );
	}
}

/** Returns the path of a vehicle that drives by itself and was loaded on its way along it, or null. */
static AKRDrivingTargetList* FindAutopilotPath( const AKRWheeledVehicleInfo& info )
{
	AKRDrivingTargetList* const TargetList = info.GetVehicle()->IsAutopilotEnabled() ? info.GetTargetList() : nullptr;
	return TargetList && info.GetTarget() && info.GetTarget()->GetOwningList() == TargetList ? TargetList : nullptr;
}

/** Heads for another target than the one that the vehicle was saved with. Its fuel account must not notice that this may lie in the lap before. */
static void ChangeLoadedTarget( AKRWheeledVehicleInfo& info, AKRTargetPoint* target )
{
	if( target->GetCachedTimeToPrevious() > info.GetTarget()->GetCachedTimeToPrevious() )
	{
		info.GetVehicle()->ShiftAutomatedFuelConsumption( info.GetTargetList()->GetPathTime() );
	}
	info.SetTarget( target );
}

static void MoveToTarget( AKRWheeledVehicleInfo& info, const AKRTargetPoint& target )
{
	info.GetVehicle()->SetActorLocationAndRotation( target.GetActorLocation(), target.GetActorRotation() );
	info.SetActorLocationAndRotation( target.GetActorLocation(), target.GetActorRotation() );
}

void AKRVehicleSubsystem::AssignDockedVehicle( AKRBuildableDockingStation& station )
{
	AKRWheeledVehicle* const Vehicle = Cast<AKRWheeledVehicle>( station.GetDockedActor() );
	if( !IsValid( Vehicle ) )
	{
		return;
	}
	AKRWheeledVehicleInfo& Info = *Vehicle->GetInfo();
	Info.LeaveCurrentStation();
	const AKRDrivingTargetList* const TargetList = FindAutopilotPath( Info );

	// A path may visit the station more than once.
	AKRTargetPoint* DockingTarget = nullptr;
	for( AKRTargetPoint* Target = TargetList ? TargetList->GetFirst() : nullptr; Target; Target = Target->GetNext() )
	{
		if( Target->IsDockingTarget() && Target->FindDockingStation() == &station )
		{
			const bool IsCurrentVisit = Target == Info.GetTarget() || TargetList->GetNextTarget( Target ) == Info.GetTarget();
			DockingTarget = IsCurrentVisit || !DockingTarget ? Target : DockingTarget;
			if( IsCurrentVisit )
			{
				break;
			}
		}
	}
	UKRSplinePathMovementComponent* const Movement = Info.GetSimulationMovement();
	if( !DockingTarget || !Movement->TryClaim( DockingTarget, ETargetClaim::Narrow ) )
	{
		station.Undock( true );
		return;
	}
	Movement->SetIsDocked( Vehicle->GetTargetWaitTime() <= 0.f );
	Movement->mTarget = nullptr;
	ChangeLoadedTarget( Info, DockingTarget );
	Info.SetCurrentStation( &station );
	MoveToTarget( Info, *DockingTarget );
}

void AKRVehicleSubsystem::AssignVehicleOnItsWay( AKRWheeledVehicleInfo& info )
{
	const AKRDrivingTargetList* const TargetList = info.GetCurrentStation() ? nullptr : FindAutopilotPath( info );
	if( !TargetList )
	{
		return;
	}
	TArray<AKRTargetPoint*> Targets;
	for( AKRTargetPoint* Target = TargetList->GetFirst(); Target; Target = Target->GetNext() )
	{
		Targets.Add( Target );
	}

	// A vehicle that waits at its target stands there, and any other one behind it. If that place is taken, the vehicle goes back along the path.
	AKRWheeledVehicle& Vehicle = *info.GetVehicle();
	UKRSplinePathMovementComponent& Movement = *info.GetSimulationMovement();
	const bool IsWaiting = Vehicle.GetTargetWaitTime() > 0.f;
	const int32 Num = Targets.Num();
	const int32 SavedIndex = Targets.Find( info.GetTarget() );
	for( int32 Back = IsWaiting ? 0 : 1; SavedIndex != INDEX_NONE && Back <= Num; ++Back )
	{
		const int32 Index = ( SavedIndex - Back + Num ) % Num;
		AKRTargetPoint* const Place = Targets[ Index ];
		if( Movement.TryClaim( Place, ETargetClaim::Narrow ) )
		{
			Movement.mTarget = Place;
			if( Back == 0 )
			{
				Movement.mPreviousTarget = Targets[ ( Index - 1 + Num ) % Num ];
			}
			else
			{
				Vehicle.SetTargetWaitTime( 0.f );
				ChangeLoadedTarget( info, TargetList->GetNextTarget( Place ) );
			}
			MoveToTarget( info, *Place );
			return;
		}
	}
	info.SetTarget( nullptr );
	Vehicle.SetIsAutopilotEnabled( false );
}
