/*
 * Represents one vehicle of a train with its place on the track, its couplings and its derailed
 * state. The server registers it with the railroad subsystem, and tracks are told when it enters
 * or leaves them. While the vehicle is simulated, Tick places the actor from the track position.
 * After a derailment the actor moves apart from the track, and Tick watches how far it strays.
 * Collision and mesh animation are switched off while they are not needed.
 */
#include "Railroad/KRRailroadVehicle.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Components/SkeletalMeshComponent.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "Hologram/KRRailroadVehicleHologram.h"
#include "KRConstants.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"
#include "Railroad/KRTrain.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadVehicle )

AKRRailroadVehicle::AKRRailroadVehicle()
{
	mHologramClass = AKRRailroadVehicleHologram::StaticClass();
	mMesh->BodyInstance.bSimulatePhysics = false;
	mMesh->SetCollisionProfileName( KRCollisionProfile::RailroadVehicle );
	// The train's simulation places the vehicle on every machine, until it derails.
	SetReplicateMovement( false );
}

void AKRRailroadVehicle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Afterwards, the client moves the vehicle itself. Every further value would throw it back by the delay of the line.
	DOREPLIFETIME_CONDITION( AKRRailroadVehicle, mTrackPosition, COND_InitialOnly );
	DOREPLIFETIME( AKRRailroadVehicle, mTrain );
	DOREPLIFETIME( AKRRailroadVehicle, mCoupledVehicleFront );
	DOREPLIFETIME( AKRRailroadVehicle, mCoupledVehicleBack );
	DOREPLIFETIME( AKRRailroadVehicle, mIsOrientationReversed );
	DOREPLIFETIME( AKRRailroadVehicle, mIsDerailed );
}

void AKRRailroadVehicle::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	if( ar.IsSaveGame() )
	{
		// Front comes before back in the saved data. Swapping the two lines would exchange the
		// couplings of existing saves.
		SerializeReference( ar, mCoupledVehicleFront );
		SerializeReference( ar, mCoupledVehicleBack );
	}
}

void AKRRailroadVehicle::SerializeReference( FArchive& ar, TObjectPtr<AKRRailroadVehicle>& vehicle )
{
	UObject* Object = vehicle;
	ar << Object;
	if( ar.IsLoading() )
	{
		// A loaded object of another class leaves the coupling open.
		vehicle = Cast<AKRRailroadVehicle>( Object );
	}
}

void AKRRailroadVehicle::BeginPlay()
{
	Super::BeginPlay();
	mMesh->SetComponentTickEnabled( GetIsSignificant() ); // Nobody sees the animation before a player is near.
	if( HasAuthority() )
	{
		if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
		{
			Railroad->AddRailroadVehicle( this );
		}
		// SetTrackPosition tells the track nothing before play has begun, so a position that was
		// loaded or set earlier is reported here.
		if( mTrackPosition.IsValid() )
		{
			mTrackPosition.GetTrack()->OnVehicleEntered( this );
		}
	}
	// The train must be assigned before play begins for this to take effect. The vehicle of a
	// wrecked train then starts as a wreck.
	if( HasAuthority() && mTrain && mTrain->IsDerailed() )
	{
		mIsDerailed = true;
		SetForceRealMode( true );
		EnableDerailPhysics( FVector::ZeroVector );
	}
}

void AKRRailroadVehicle::Destroyed()
{
	// When the whole world is torn down, the tracks and the subsystem go as well, so there is
	// nothing to sign off from.
	if( HasAuthority() && !GetWorld()->bIsTearingDown )
	{
		if( mTrackPosition.IsValid() )
		{
			mTrackPosition.GetTrack()->OnVehicleExited( this );
		}
		if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
		{
			Railroad->RemoveRailroadVehicle( this );
		}
	}
	Super::Destroyed();
}

void AKRRailroadVehicle::Tick( float deltaTime )
{
	constexpr double MaxDerailDistance = 200000.0;

	Super::Tick( deltaTime );
	// This stands before the early return so that a client goes on with it after the wreck has
	// been frozen.
	if( mIsDerailed && !HasAuthority() )
	{
		KeepWreckInPlace();
	}
	// A derailed vehicle is followed until it has strayed too far, any other one only while it is
	// simulated.
	if( !mTrackPosition.IsValid() || !( mIsDerailed ? !mIsMaxDerailDistanceReached : mIsSimulated ) )
	{
		return;
	}
	FVector Location, Direction;
	mTrackPosition.GetWorldLocationAndDirection( Location, Direction );
	if( !mIsDerailed )
	{
		// The rotation comes from the track's direction alone and thus has no roll.
		SetActorTransform( FTransform( Direction.Rotation(), Location ) );
	}
	else if( FVector::Dist( Location, GetActorLocation() ) > MaxDerailDistance )
	{
		// The distance runs from the track position to the actor, and the limit of 200000 units is
		// two kilometres. Once set, the flag ends the measuring, so the physics are frozen a
		// single time.
		mIsMaxDerailDistanceReached = true;
		SetForceRealMode( false );
		FreezeDerailPhysics();
	}
}

void AKRRailroadVehicle::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	if( debugDisplay.IsDisplayOn( KRDebugDisplay::TrainCouplers ) )
	{
		FDisplayDebugManager& Display = canvas->DisplayDebugManager;
		Display.DrawString( TEXT( "Front\n" ) );
		Display.DrawString( FString::Printf( TEXT( "Coupled to %s\n" ), *GetFullNameSafe( mCoupledVehicleFront ) ) );
		Display.DrawString( TEXT( "Back\n" ) );
		Display.DrawString( FString::Printf( TEXT( "Coupled to %s\n" ), *GetFullNameSafe( mCoupledVehicleBack ) ) );
	}
}

int32 AKRRailroadVehicle::GetTrackGraphID() const { return mTrackPosition.IsValid() ? mTrackPosition.GetTrack()->GetTrackGraphID() : INDEX_NONE; }

bool AKRRailroadVehicle::IsDocked() const { return mTrain && mTrain->IsDocked(); }

bool AKRRailroadVehicle::IsMoving() const
{
	const UKRRailroadVehicleMovementComponent* const Movement = GetRailroadVehicleMovementComponent();
	return Movement && Movement->IsMoving();
}

void AKRRailroadVehicle::SetTrackPosition( const FRailroadTrackPosition& position )
{
	// The new track is entered before the old one is left, so that the vehicle is not missing from
	// both in between. A move along the same track reports nothing. Before play begins the
	// position is just stored, and BeginPlay makes up for the report.
	if( HasActorBegunPlay() && position.Track != mTrackPosition.Track )
	{
		if( position.IsValid() )
		{
			position.GetTrack()->OnVehicleEntered( this );
		}
		if( mTrackPosition.IsValid() )
		{
			mTrackPosition.GetTrack()->OnVehicleExited( this );
		}
	}
	mTrackPosition = position;
}

void AKRRailroadVehicle::CoupleVehicleAt( AKRRailroadVehicle* vehicle, ERailroadVehicleCoupler coupler )
{
	// This sets one side only. The other vehicle needs a call of its own to point back.
	check( vehicle );
	( coupler == ERailroadVehicleCoupler::RVC_FRONT ? mCoupledVehicleFront : mCoupledVehicleBack ) = vehicle;
}

void AKRRailroadVehicle::DecoupleVehicleAt( ERailroadVehicleCoupler coupler )
{
	( coupler == ERailroadVehicleCoupler::RVC_FRONT ? mCoupledVehicleFront : mCoupledVehicleBack ) = nullptr;
}

AKRRailroadVehicle& AKRRailroadVehicle::FindFirstCoupledVehicle()
{
	AKRRailroadVehicle* Vehicle = this;
	// A vehicle with nothing coupled before it returns itself. Couplings that formed a closed ring
	// would keep this loop, and the one in FindLastCoupledVehicle, from ending.
	while( AKRRailroadVehicle* const Previous = Vehicle->GetPreviousVehicle() )
	{
		Vehicle = Previous;
	}
	return *Vehicle;
}

AKRRailroadVehicle& AKRRailroadVehicle::FindLastCoupledVehicle()
{
	AKRRailroadVehicle* Vehicle = this;
	while( AKRRailroadVehicle* const Next = Vehicle->GetNextVehicle() )
	{
		Vehicle = Next;
	}
	return *Vehicle;
}

void AKRRailroadVehicle::OnRep_IsOrientationReversed()
{
	if( UKRRailroadVehicleMovementComponent* const Movement = GetRailroadVehicleMovementComponent() )
	{
		Movement->UpdateOrientation();
	}
}

void AKRRailroadVehicle::OnCollided_Implementation( AKRRailroadVehicle* withVehicle, float impactVelocity, bool isPrimaryEvent, bool isDerailed )
{
	// A vehicle without significance drops the event. It is not made up for later.
	if( GetIsSignificant() )
	{
		ReceiveOnCollided( withVehicle, impactVelocity, isPrimaryEvent, isDerailed );
	}
}

void AKRRailroadVehicle::GainedSignificance_Implementation()
{
	Super::GainedSignificance_Implementation();
	mMesh->SetComponentTickEnabled( true );
}

void AKRRailroadVehicle::LostSignificance_Implementation()
{
	Super::LostSignificance_Implementation();
	mMesh->SetComponentTickEnabled( false );
}

void AKRRailroadVehicle::OnIsSimulatedChanged()
{
	Super::OnIsSimulatedChanged();
	// These are the same terms as in SetIsBeyondKnownTracks and must stay so, or one method would
	// undo the other. A vehicle that returns to known tracks while still simulated stays without
	// collision.
	SetActorEnableCollision( !mIsSimulated && !mIsBeyondKnownTracks );
}

void AKRRailroadVehicle::SetIsBeyondKnownTracks( bool isBeyond )
{
	if( isBeyond != mIsBeyondKnownTracks )
	{
		mIsBeyondKnownTracks = isBeyond;
		SetActorHiddenInGame( isBeyond );
		SetActorEnableCollision( !mIsSimulated && !isBeyond );
	}
}
