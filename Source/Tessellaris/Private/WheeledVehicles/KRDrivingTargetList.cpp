/*
 * Keeps a driving path as a singly linked chain of target points that is read as a closed loop,
 * with the first point following the last. mFirst and mLast mark its ends, and whoever adds,
 * removes or cuts points has to keep them in step with the links. A loaded chain is first cut to a
 * limited length and then adopted, which tells its points their list and visibility.
 * CleanUpDockingTargets() reduces a visit to a docking station to one stop, using the wrapping
 * search and RemoveItem().
 */
#include "WheeledVehicles/KRDrivingTargetList.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Components/SplineComponent.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Map/KRMinimapCaptureActor.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRActorRepresentation.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDrivingTargetList )

AKRDrivingTargetList::AKRDrivingTargetList()
{
	bReplicates = true;
	// A path can stretch far across the map, so its list is sent to clients wherever their players
	// are.
	bAlwaysRelevant = true;
}

void AKRDrivingTargetList::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDrivingTargetList, mFirst );
	DOREPLIFETIME( AKRDrivingTargetList, mLast );
	DOREPLIFETIME( AKRDrivingTargetList, mVehicleType );
	DOREPLIFETIME( AKRDrivingTargetList, mIsPathVisible );
	DOREPLIFETIME( AKRDrivingTargetList, mIsTemporary );
	DOREPLIFETIME( AKRDrivingTargetList, mTargetCount );
	DOREPLIFETIME( AKRDrivingTargetList, mPathFuelConsumption );
}

// --- Life cycle ---

void AKRDrivingTargetList::BeginPlay()
{
	Super::BeginPlay();
	// Only the server registers lists, and temporary ones stay out of the subsystem.
	if( AKRVehicleSubsystem* const Vehicles = HasAuthority() && !mIsTemporary ? AKRVehicleSubsystem::Get( GetWorld() ) : nullptr )
	{
		Vehicles->AddTargetList( this );
	}
	AdoptPoints();
}

void AKRDrivingTargetList::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// When the level merely ends, the points end with it. They are destroyed here only if the list
	// itself was.
	if( endPlayReason != EEndPlayReason::Destroyed )
	{
		return;
	}
	DestroyLocalActors();
	if( !HasAuthority() )
	{
		return;
	}
	if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
	{
		Vehicles->RemoveTargetList( this );
	}

	// Vehicles that head for one of the points look for another one, and must not find it here.
	AKRTargetPoint* Target = mFirst;
	mFirst = mLast = nullptr;
	while( IsValid( Target ) )
	{
		AKRTargetPoint* const Next = Target->GetNext();
		Target->Destroy();
		Target = Next;
	}
}

void AKRDrivingTargetList::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	CutLoadedChain();
	AdoptPoints();
}

void AKRDrivingTargetList::SetLoadedChain( AKRTargetPoint* first, AKRTargetPoint* last )
{
	mFirst = first;
	mLast = last;
	CutLoadedChain();
	AdoptPoints();
}

// Ends the chain at mLast, at the first repeated or invalid point, or at the length limit,
// whichever comes first, and destroys the points behind. A chain that simply runs out keeps its
// mLast, and IsComplete() then tells whether the two agree.
void AKRDrivingTargetList::CutLoadedChain()
{
	TSet<const AKRTargetPoint*> Kept;
	AKRTargetPoint* End = nullptr;
	AKRTargetPoint* Next = mFirst;
	// The limit is tested before a point is added, so mMaxLength + 1 points can stay: with a value
	// of 3 the loop still accepts a point when three are kept, which makes four.
	while( IsValid( Next ) && !Kept.Contains( Next ) && ( !End || End != mLast.Get() ) && Kept.Num() <= FMath::Max( mMaxLength, 0 ) )
	{
		End = Next;
		Kept.Add( End );
		Next = End->GetNext();
	}
	if( !End || !Next )
	{
		return;
	}
	mLast = End;
	End->SetNext( nullptr );
	// The rest may lead back into the kept part, which must survive. If it leads back to itself,
	// the walk ends at a point that is already destroyed.
	while( IsValid( Next ) && !Kept.Contains( Next ) )
	{
		AKRTargetPoint* const Rest = Next->GetNext();
		Next->Destroy();
		Next = Rest;
	}
}

void AKRDrivingTargetList::AdoptPoints()
{
	for( AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		Target->SetOwningList( this );
		Target->SetVisibility( mIsPathVisible );
	}
}

// --- The chain ---

AKRTargetPoint* AKRDrivingTargetList::GetNextTarget( const AKRTargetPoint* target ) const
{
	AKRTargetPoint* const Next = target ? target->GetNext() : nullptr;
	// The last point, an unknown next point and a null target all lead to the first point. The
	// result is null only if there is no first point.
	return IsValid( Next ) ? Next : mFirst.Get();
}

// The links lead forwards only, so this walks the chain from the start. The first point is
// preceded by mLast, and a point that is not in the chain gives null.
AKRTargetPoint* AKRDrivingTargetList::FindPreviousTarget( const AKRTargetPoint* target ) const
{
	if( target == mFirst )
	{
		return mLast;
	}
	AKRTargetPoint* Previous = mFirst;
	while( Previous && Previous->GetNext() != target )
	{
		Previous = Previous->GetNext();
	}
	return target ? Previous : nullptr;
}

AKRTargetPoint* AKRDrivingTargetList::FindTargetByIndex( int32 index ) const
{
	AKRTargetPoint* Target = index >= 0 ? mFirst.Get() : nullptr;
	for( ; Target && index > 0; --index )
	{
		Target = Target->GetNext();
	}
	return Target;
}

int32 AKRDrivingTargetList::FindTargetIndex( const AKRTargetPoint* target ) const
{
	int32 Index = 0;
	for( const AKRTargetPoint* Each = mFirst; Each; Each = Each->GetNext(), ++Index )
	{
		if( Each == target )
		{
			return Index;
		}
	}
	return INDEX_NONE;
}

int32 AKRDrivingTargetList::CountTargets() const
{
	int32 Count = 0;
	for( const AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		++Count;
	}
	return Count;
}

// Stores the count in the replicated mTargetCount, so clients need not count for themselves.
int32 AKRDrivingTargetList::CalculateTargetCount() { return mTargetCount = CountTargets(); }

// A client can know the ends of the chain before it knows all the points between. Only a walk that
// arrives at mLast shows that nothing is missing; an empty chain is not complete.
bool AKRDrivingTargetList::IsComplete() const
{
	const AKRTargetPoint* End = nullptr;
	for( const AKRTargetPoint* Target = mFirst; IsValid( Target ); Target = Target->GetNext() )
	{
		End = Target;
	}
	return End && End == mLast;
}

// Looks at as many points as steps says, beginning with the target itself: 2 means the target and
// the one after it. The target must not be null if steps is positive.
bool AKRDrivingTargetList::IsNearingStation( const AKRTargetPoint* target, const AKRBuildableDockingStation* station, int32 steps ) const
{
	for( ; steps > 0; --steps, target = GetNextTarget( target ) )
	{
		if( const AKRBuildableDockingStation* const Host = target->FindDockingStation(); Host && Host == station )
		{
			return true;
		}
	}
	return false;
}

// Finds the nearest point within maxDistance that lies within maxAngle degrees to either side of
// the actor's heading. A negative limit switches that test off.
AKRTargetPoint* AKRDrivingTargetList::FindBestTarget( const AActor* actor, float maxAngle, float maxDistance ) const
{
	const FVector Location = actor->GetActorLocation();
	const double ActorYaw = actor->GetActorRotation().Yaw;
	const auto IsAhead = [ & ]( const AKRTargetPoint& target )
	{
		const FVector Direction = ( target.GetActorLocation() - Location ).GetSafeNormal();
		// Normalising keeps the difference right across the seam: a direction of -170 and an actor
		// yaw of 170 give -340, which becomes 20.
		const double Angle = FRotator::NormalizeAxis( Direction.Rotation().Yaw - ActorYaw );
		// The point must also face away from the actor, so that he joins the path in its driving
		// direction.
		return FMath::Abs( Angle ) < maxAngle && ( target.GetActorForwardVector() | Direction ) > 0.0;
	};

	AKRTargetPoint* Best = nullptr;
	double BestDistance = maxDistance >= 0.f ? maxDistance : TNumericLimits<double>::Max();
	for( AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		const double Distance = FVector::Dist( Target->GetActorLocation(), Location );
		// The first match may lie exactly at the limit. After that only a nearer point wins, so of
		// two equally distant points the earlier one stays.
		if( ( Distance < BestDistance || ( !Best && Distance <= BestDistance ) ) && ( maxAngle < 0.f || IsAhead( *Target ) ) )
		{
			Best = Target;
			BestDistance = Distance;
		}
	}
	return Best;
}

// Without a point to follow, the target goes to the end of the chain. mTargetCount is left alone.
// A target for an empty chain must not have a next point, or mLast would not be set.
void AKRDrivingTargetList::InsertItem( AKRTargetPoint* target, AKRTargetPoint* after )
{
	if( AKRTargetPoint* const Previous = after ? after : mLast.Get() )
	{
		target->SetNext( Previous->GetNext() );
		Previous->SetNext( target );
	}
	else
	{
		mFirst = target;
	}
	if( !target->GetNext() )
	{
		mLast = target;
	}
	target->SetOwningList( this );
	target->SetVisibility( mIsPathVisible );
}

// Destroys the point as well, so a caller who walks the chain must fetch the next point
// beforehand. Removing the only point leaves both ends null.
void AKRDrivingTargetList::RemoveItem( AKRTargetPoint* target )
{
	AKRTargetPoint* const Previous = target == mFirst ? nullptr : FindPreviousTarget( target );
	if( !target || ( target != mFirst && !Previous ) )
	{
		UE_LOG( LogGame, Log, TEXT( "could not delete node %s" ), *GetFullNameSafe( target ) );
		return;
	}
	AKRTargetPoint* const Next = target->GetNext();
	if( Previous )
	{
		Previous->SetNext( Next );
	}
	else
	{
		mFirst = Next;
	}
	if( !Next )
	{
		mLast = Previous;
	}
	mTargetCount = FMath::Max( mTargetCount - 1, 0 );
	target->Destroy();
}

// --- Its use ---

void AKRDrivingTargetList::SetPathVisible( bool isVisible )
{
	mIsPathVisible = isVisible;
	// The callback does not run on the server by itself.
	OnRep_IsPathVisible();
}

void AKRDrivingTargetList::OnRep_IsPathVisible()
{
	for( AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		Target->SetVisibility( mIsPathVisible );
	}
	OnPathVisibilityChanged.Broadcast( mIsPathVisible );
}

// A station that several points lead to gets the call once for each of them.
void AKRDrivingTargetList::AddToTouchedStations( AKRWheeledVehicle* vehicle ) const
{
	for( const AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		if( AKRBuildableDockingStation* const Station = Target->FindDockingStation() )
		{
			Station->AddDockingVehicle( vehicle );
		}
	}
}

void AKRDrivingTargetList::RemoveFromTouchedStations( AKRWheeledVehicle* vehicle ) const
{
	for( const AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		if( AKRBuildableDockingStation* const Station = Target->FindDockingStation() )
		{
			Station->RemoveDockingVehicle( vehicle );
		}
	}
}

// --- Docking points ---

bool AKRDrivingTargetList::CleanUpDockingTargets( const AKRBuildableDockingStation* station )
{
	constexpr float MinWaitTime = 1.f;

	bool HasChanged = false;
	for( AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext() )
	{
		const AKRBuildableDockingStation* const Host = Target->FindDockingStation();
		// A null station stands for all stations. Points that are docking targets already were
		// dealt with before and are left as they are.
		if( !Host || ( station && Host != station ) || Target->IsDockingTarget() )
		{
			continue;
		}
		Target->SetIsDockingTarget( true );
		// Merging wraps past the end and can remove points that this loop has already passed, but
		// not Target itself, so the walk can go on from it.
		const float MergedWaitTime = MergeFollowingDockingTargets( Target, Host );
		if( const float WaitTime = Target->GetWaitTime(); Target->GetTargetSpeed() != 0 || WaitTime < MinWaitTime || MergedWaitTime > 0.f )
		{
			// A wait of 0.5 with 2 merged seconds gives 2.5, and no wait at all gives 1. A point
			// that already stands still for 3 seconds, with nothing merged, keeps its 3.
			Target->SetWaitTime( FMath::Max( WaitTime + MergedWaitTime, MinWaitTime ) );
			Target->SetTargetSpeed( 0 );
		}
		PlaceAtDock( Target, Host );
		HasChanged = true;
	}

	if( AKRVehicleSubsystem* const Vehicles = HasChanged ? AKRVehicleSubsystem::Get( GetWorld() ) : nullptr )
	{
		Vehicles->InvalidateTargetList( this );
	}
	CalculateTargetCount();
	return HasChanged;
}

// Removes the points after the docking target that belong to the same visit and returns the sum of
// their wait times. Up to three points in a row outside the dock area are removed too if the path
// then comes back; a fourth ends the visit. The search stops at the docking target, so a short
// loop cannot swallow it.
float AKRDrivingTargetList::MergeFollowingDockingTargets( AKRTargetPoint* dockingTarget, const AKRBuildableDockingStation* station )
{
	constexpr int32 LookAhead = 4;

	// A vehicle may leave the dock area for a moment within one visit.
	const auto ComesBack = [ & ]( const AKRTargetPoint* target )
	{
		for( int32 Step = 0; Step < LookAhead && target != dockingTarget; ++Step, target = GetNextTarget( target ) )
		{
			if( target->FindDockingStation() == station )
			{
				return true;
			}
		}
		return false;
	};

	float WaitTime = 0.f;
	AKRTargetPoint* Next = GetNextTarget( dockingTarget );
	while( ComesBack( Next ) )
	{
		AKRTargetPoint* const Merged = Next;
		Next = GetNextTarget( Merged );
		WaitTime += Merged->GetWaitTime();
		RemoveItem( Merged );
	}
	return WaitTime;
}

void AKRDrivingTargetList::PlaceAtDock( AKRTargetPoint* dockingTarget, const AKRBuildableDockingStation* station )
{
	FVector Location = station->GetWorldDockPosition();
	Location.Z = station->GetHighestDockingTargetHeight();
	FRotator Rotation = station->GetActorRotation();
	const AKRTargetPoint* const Previous = FindPreviousTarget( dockingTarget );
	// The direction of arrival needs the old location, so it is tested before the move. If the
	// path comes in against the station's forward axis, the point is turned by 180 degrees.
	if( Previous && ( ( dockingTarget->GetActorLocation() - Previous->GetActorLocation() ) | station->GetActorForwardVector() ) < 0.0 )
	{
		Rotation.Yaw += 180.0;
	}
	dockingTarget->SetActorLocationAndRotation( Location, Rotation );
	// A dormant actor would not send its new place to the clients.
	dockingTarget->FlushNetDormancy();
}
