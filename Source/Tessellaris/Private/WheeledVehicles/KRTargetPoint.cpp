/*
 * Represents one point of a driving path, linked to the next, with the speed, wait and docking
 * data that clients need. Vehicles claim points to keep out of each other's way: a claim covers
 * the point and those in conflict with it, and a point remembers one holder. CanClaim asks and
 * Claim takes without asking, so the first belongs before the second. ClaimPlace secures only
 * where a vehicle stands, and Unclaim frees the whole set. An actor docked at the station locks a
 * docking target as well, even without a claim.
 */
#include "WheeledVehicles/KRTargetPoint.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Components/SceneComponent.h"
#include "DrawDebugHelpers.h"
#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTargetPoint )

AKRTargetPoint::AKRTargetPoint()
{
	// A client needs every point of a path to show the vehicles on it.
	bReplicates = true;
	bAlwaysRelevant = true;
	bReplicateMovement = true;
	// While the point is dormant, changed properties are not sent, so the setters of replicated
	// values call FlushNetDormancy.
	NetDormancy = DORM_Initial;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
}

void AKRTargetPoint::PostInitProperties()
{
	Super::PostInitProperties();
	if( !HasAnyFlags( RF_ClassDefaultObject ) )
	{
		mWaitTime = mDefaultWaitTime; // The content class may have changed it.
	}
}

void AKRTargetPoint::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTargetPoint, mNext );
	DOREPLIFETIME( AKRTargetPoint, mWaitTime );
	DOREPLIFETIME( AKRTargetPoint, mTargetSpeed );
	DOREPLIFETIME( AKRTargetPoint, mIsLoopTarget );
	DOREPLIFETIME( AKRTargetPoint, mIsDockingTarget );
	DOREPLIFETIME( AKRTargetPoint, mHostStation );
}

// --- Life cycle ---

void AKRTargetPoint::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
		{
			Vehicles->AddTargetPoint( this );
		}
		SetVisibility( mOwningList && mOwningList->IsPathVisible() );
		FindHostStation();
	}
}

void AKRTargetPoint::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// When the world is only unloaded, the other actors go as well, so links and claims need no
	// repair.
	if( endPlayReason != EEndPlayReason::Destroyed )
	{
		return;
	}
	mOwningList = nullptr;
	mNext = nullptr;
	// The holder is told while its claim and the conflicts still stand, but list and link are
	// already gone.
	if( AKRWheeledVehicleInfo* const Holder = mClaimedBy.Get() )
	{
		Holder->OnTargetDestroyed( this );
	}
	mClaimedBy.Reset();
	for( const TWeakObjectPtr<AKRTargetPoint>& Conflicting : mConflictingTargets )
	{
		// Conflicts are entered on both sides, so the other points must forget this one too.
		if( AKRTargetPoint* const Other = Conflicting.Get() )
		{
			Other->mConflictingTargets.Remove( this );
			Other->mConflictingTargetsAtPoint.Remove( this );
		}
	}
	mConflictingTargets.Empty();
	mConflictingTargetsAtPoint.Empty();
	if( AKRVehicleSubsystem* const Vehicles = HasAuthority() ? AKRVehicleSubsystem::Get( GetWorld() ) : nullptr )
	{
		Vehicles->RemoveTargetPoint( this, false );
	}
}

void AKRTargetPoint::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
	{
		Vehicles->AddLoadedTargetPoint( this );
	}
}

void AKRTargetPoint::PostNetReceive()
{
	Super::PostNetReceive();

	// The client's path may have changed with the point. It is built anew when a vehicle needs it.
	if( mOwningList )
	{
		mOwningList->DestroyLocalActors();
	}
}

void AKRTargetPoint::OnRep_Owner()
{
	Super::OnRep_Owner();
	mOwningList = Cast<AKRDrivingTargetList>( GetOwner() );
	if( mOwningList )
	{
		SetVisibility( mOwningList->IsPathVisible() );
	}
}

// --- The chain ---

void AKRTargetPoint::SetOwningList( AKRDrivingTargetList* list )
{
	// The owner is what reaches a client, which derives its list from it in OnRep_Owner, so both
	// are compared.
	if( list != mOwningList || list != GetOwner() )
	{
		mOwningList = list;
		SetOwner( list );
		FlushNetDormancy();
	}
}

void AKRTargetPoint::SetNext( AKRTargetPoint* next )
{
	if( next != mNext )
	{
		mNext = next;
		FlushNetDormancy();
	}
}

bool AKRTargetPoint::IsTemporary() const { return !mOwningList || mOwningList->IsTemporary(); }

void AKRTargetPoint::SetVisibility( bool isVisible )
{
	SetActorHiddenInGame( !isVisible );
	SetActorEnableCollision( isVisible );
}

// --- Speed and stops ---

void AKRTargetPoint::SetTargetSpeed( int32 speed )
{
	if( speed != mTargetSpeed )
	{
		mTargetSpeed = speed;
		TargetSpeedChanged();
		FlushNetDormancy();
	}
}

void AKRTargetPoint::SetWaitTime( float seconds )
{
	if( seconds != mWaitTime )
	{
		mWaitTime = seconds;
		FlushNetDormancy();
	}
}

// A negative amount stands for the default: with a wait of 10 s and a default of 5 s, -1 gives 15
// s.
void AKRTargetPoint::IncreaseWaitTime( float amount ) { SetWaitTime( mWaitTime + ( amount < 0.f ? mDefaultWaitTime : amount ) ); }

void AKRTargetPoint::SetIsLoopTarget( bool isLoopTarget )
{
	if( isLoopTarget != mIsLoopTarget )
	{
		mIsLoopTarget = isLoopTarget;
		IsLoopTargetChanged();
		FlushNetDormancy();
	}
}

// --- The truck station ---

AKRBuildableDockingStation* AKRTargetPoint::FindStationAt( const AActor& actor )
{
	TArray<FOverlapResult> Overlaps;
	// The capsule reaches 500 units up and down, so stations on other floors may overlap too.
	// IsOnSameFloor sorts those out, and the first match wins.
	actor.GetWorld()->OverlapMultiByObjectType( Overlaps, actor.GetActorLocation(), actor.GetActorQuat(), FCollisionObjectQueryParams::DefaultObjectQueryParam,
		FCollisionShape::MakeCapsule( 10.f, 500.f ) );
	for( const FOverlapResult& Overlap : Overlaps )
	{
		if( AKRBuildableDockingStation* const Station = Cast<AKRBuildableDockingStation>( Overlap.GetActor() );
			Station && Station->IsOnSameFloor( actor.GetActorLocation() ) )
		{
			return Station;
		}
	}
	return nullptr;
}

void AKRTargetPoint::FindHostStation()
{
	AKRBuildableDockingStation* const Station = FindStationAt( *this );
	if( Station )
	{
		Station->RaiseHighestDockingTargetHeight( float( GetActorLocation().Z ) );
	}
	SetHostStation( Station ? Station->GetInfo() : nullptr );
}

void AKRTargetPoint::SetHostStation( AKRDockingStationInfo* station )
{
	if( mHostStation != station )
	{
		mHostStation = station;
		HostStationChanged();
		FlushNetDormancy();
	}
	// Tested outside the change above, so even setting null again ends docking: a point without a
	// valid station is no docking target.
	if( !IsValid( station ) )
	{
		SetIsDockingTarget( false );
	}
}

void AKRTargetPoint::SetIsDockingTarget( bool isDockingTarget )
{
	if( isDockingTarget != mIsDockingTarget )
	{
		mIsDockingTarget = isDockingTarget;
		IsDockingTargetChanged();
		FlushNetDormancy();
	}
}

AKRBuildableDockingStation* AKRTargetPoint::FindDockingStation() const
{
	const AKRDockingStationInfo* const Info = mHostStation.Get();
	return Info ? Info->GetStation() : nullptr;
}

AActor* AKRTargetPoint::FindOtherDockedActor( const AKRWheeledVehicleInfo* info ) const
{
	// A point that is no docking target ignores what is docked at its station, and the asking
	// vehicle does not lock itself out.
	const AKRBuildableDockingStation* const Station = mIsDockingTarget ? FindDockingStation() : nullptr;
	AActor* const DockedActor = Station ? Station->GetDockedActor() : nullptr;
	return IsValid( DockedActor ) && DockedActor != info->GetVehicle() ? DockedActor : nullptr;
}

// --- Claims ---

bool AKRTargetPoint::IsLockedByDocking( const AKRWheeledVehicleInfo* info ) const { return FindOtherDockedActor( info ) != nullptr; }

bool AKRTargetPoint::IsLocked( const AKRWheeledVehicleInfo* info, FVehicleSet& out_lockers ) const
{
	// The asker's own claim is no lock, nor is that of a vehicle that no longer exists, since the
	// weak pointer is then invalid.
	if( mClaimedBy.IsValid() && mClaimedBy != info )
	{
		out_lockers.Add( mClaimedBy );
		return true;
	}
	const AActor* const DockedActor = FindOtherDockedActor( info );
	const AKRWheeledVehicle* const DockedVehicle = Cast<AKRWheeledVehicle>( DockedActor );
	if( DockedVehicle && DockedVehicle->GetInfo() )
	{
		out_lockers.Add( DockedVehicle->GetInfo() );
	}
	// A docked actor that is no wheeled vehicle, or has no info, locks the point without an entry
	// in out_lockers, so a refusal may name nobody.
	return DockedActor != nullptr;
}

bool AKRTargetPoint::CanClaim( const AKRWheeledVehicleInfo* info, FVehicleSet& out_lockers, ETargetClaim width ) const
{
	if( IsLocked( info, out_lockers ) )
	{
		return false;
	}
	for( const TWeakObjectPtr<AKRTargetPoint>& Conflicting : GetConflictingTargets( width ) )
	{
		// Stops at the first lock, so the set gains one vehicle at most per call.
		if( const AKRTargetPoint* const Other = Conflicting.Get(); Other && Other->IsLocked( info, out_lockers ) )
		{
			return false;
		}
	}
	return true;
}

bool AKRTargetPoint::TryClaim( AKRWheeledVehicleInfo* info, FVehicleSet& out_lockers, ETargetClaim width )
{
	if( !CanClaim( info, out_lockers, width ) )
	{
		return false;
	}
	Claim( info, width );
	return true;
}

// Call CanClaim first or accept taking points from others: nothing is checked here, and a point
// that TakeClaim refuses is passed over without a word.
void AKRTargetPoint::Claim( AKRWheeledVehicleInfo* info, ETargetClaim width )
{
	TakeClaim( info );
	for( const TWeakObjectPtr<AKRTargetPoint>& Conflicting : GetConflictingTargets( width ) )
	{
		if( AKRTargetPoint* const Other = Conflicting.Get() )
		{
			Other->TakeClaim( info );
		}
	}
}

void AKRTargetPoint::ClaimPlace( AKRWheeledVehicleInfo* info )
{
	TakeClaim( info );
	for( const TWeakObjectPtr<AKRTargetPoint>& Conflicting : mConflictingTargetsAtPoint )
	{
		// Unlike in Claim, the conflicting points are taken only if they are free, so no other
		// vehicle loses one of them to a vehicle that just stands here.
		if( AKRTargetPoint* const Other = Conflicting.Get(); Other && !Other->IsClaimed() )
		{
			Other->mClaimedBy = info;
		}
	}
}

void AKRTargetPoint::TakeClaim( AKRWheeledVehicleInfo* info )
{
	if( mClaimedBy.IsValid() && mClaimedBy != info )
	{
		const AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
		// A new claim normally replaces the old one. The old holder keeps the point if another
		// actor is docked here or if the holder is the chosen vehicle, whose way must stay free.
		if( IsLockedByDocking( info ) || ( Vehicles && mClaimedBy == Vehicles->GetTheChosenWheeledVehicle() ) )
		{
			return;
		}
	}
	mClaimedBy = info;
}

void AKRTargetPoint::Unclaim( const AKRWheeledVehicleInfo* info )
{
	const auto Release = [ info ]( AKRTargetPoint& target )
	{
		// Null frees the points whoever holds them. Otherwise the claims of others survive: if one
		// vehicle holds this point and another a conflicting one, unclaiming for the first leaves
		// the second's.
		if( !info || target.mClaimedBy == info )
		{
			target.mClaimedBy.Reset();
		}
	};
	Release( *this );

	// The wide set includes the narrow one.
	for( const TWeakObjectPtr<AKRTargetPoint>& Conflicting : mConflictingTargets )
	{
		if( AKRTargetPoint* const Other = Conflicting.Get() )
		{
			Release( *Other );
		}
	}
}

void AKRTargetPoint::DrawTargetDebug() const
{
	const auto Mark = []( const AKRTargetPoint& target, float radius )
	{
		const FVector Location = target.GetActorTransform().TransformPosition( FVector( 0.0, 0.0, 200.0 ) );
		DrawDebugSphere( target.GetWorld(), Location, radius, 8, target.IsClaimed() ? FColor::Red : FColor::Green );
	};
	// The large sphere is this point and the small ones are its conflicts; red means claimed.
	Mark( *this, 50.f );
	for( const TWeakObjectPtr<AKRTargetPoint>& Conflicting : mConflictingTargets )
	{
		if( const AKRTargetPoint* const Other = Conflicting.Get() )
		{
			Mark( *Other, 25.f );
		}
	}
}
