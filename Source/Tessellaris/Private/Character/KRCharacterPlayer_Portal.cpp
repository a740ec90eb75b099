/*
 * Takes a player through a portal as a timed journey whose state lives in mPortalData. The server
 * checks and computes the whole journey in StartPortal and sends it to all machines, where
 * OnPortalStateChanged freezes the character. Half a second later the character is moved to the
 * exit, which lets the world around it stream in. TickPortal on the server ends the journey once
 * the time and the streaming allow it, and sends the same data again with Valid cleared, which
 * restores movement, collision and equipment.
 */
#include "Buildables/KRBuildablePortalBase.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Components/CapsuleComponent.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "Player/KRPlayerController.h"
#include "Tessellaris.h"
#include "TimerManager.h"
#include "WorldPartition/WorldPartition.h"
#include "WorldPartition/WorldPartitionStreamingSource.h"

static TAutoConsoleVariable<int32> CVarPortalDebug(
	TEXT( "KRBuildablePortal.Debug" ), 0, TEXT( "Show Portal related debug information on teleport. 0 to disable, 1 to enable \n" ), ECVF_Scalability );

bool AKRCharacterPlayer::IsInPortal() const { return mPortalData.Valid && IsAliveAndWell(); }

// ---------------------------------------------------------------------------------------------------------------------
// The start

void AKRCharacterPlayer::StartPortal( AKRBuildablePortalBase* sourcePortal, AKRBuildablePortalBase* destPortal )
{
	constexpr double PauseBetweenJourneys = 1.0;
	constexpr double DefaultTravelTime = 5.0;
	const double Now = GetWorld()->GetTimeSeconds();
	// The pause is measured from the last arrival, so a player who comes out in front of a portal
	// is not sent straight back.
	if( !IsOnServer() || !IsValid( sourcePortal ) || !IsValid( destPortal ) || mPortalData.Valid || Now - mPortalData.PortalExitWorldTime < PauseBetweenJourneys
		|| mDrivenVehicle || IsRagdolled() || !IsAliveAndWell() )
	{
		return;
	}

	// Whoever walks into the front of one portal comes out of the front of the other.
	FTransform Source, Destination;
	sourcePortal->GetPortalSurfaceTransform( Source );
	destPortal->GetPortalSurfaceTransform( Destination );
	// The half turn about the surface's own up axis swaps going in for coming out. With an
	// unrotated source at the origin, a player at (50, 20, 0) moving at (-400, 0, 0) gets the
	// local position (-50, -20, 0) and velocity (400, 0, 0). An unrotated destination at (1000, 0,
	// 0) then gives the exit (950, -20, 0), with the movement leading out of its front.
	Source.SetRotation( Source.GetRotation() * FQuat( FVector::UpVector, UE_PI ) );
	const auto CarryAcross = [ & ]( const FVector& vector ) { return Destination.TransformVector( Source.InverseTransformVector( vector ) ); };

	FKRPlayerPortalData Journey;
	Journey.Valid = true;
	Journey.SourcePortal = sourcePortal;
	Journey.DestinationPortal = destPortal;
	Journey.PortalExitTransform = GetActorTransform().GetRelativeTransform( Source ) * Destination;
	// Velocity has to be read before the multicast below, which stops the movement. It is given
	// back on arrival.
	Journey.PortalExitVelocity = CarryAcross( GetCharacterMovement()->Velocity );
	Journey.PortalExitDirection = CarryAcross( GetControlRotation().Vector() ).GetSafeNormal();
	Journey.PortalEnterWorldTime = Now;
	// Unreal units are centimetres, so this is in kilometres: 250000 units become 2.5, the value
	// at which the curve is read.
	Journey.TotalPortalDistance = FVector::Dist( Source.GetLocation(), Destination.GetLocation() ) / 100.0 / 1000.0;
	const FRichCurve* const TravelTime = sourcePortal->mPortalTravelTimeOverDistance.GetRichCurveConst();
	Journey.MinPortalTime = TravelTime->IsEmpty() ? DefaultTravelTime : TravelTime->Eval( float( Journey.TotalPortalDistance ) );
	Journey.MaxPortalTime = sourcePortal->mMaxPortalTravelTime;
	Journey.PortalExitWorldTime = mPortalData.PortalExitWorldTime;

	Multicast_UpdatePortalState( Journey );
	sourcePortal->OnPlayerTeleportBegin( this, destPortal, float( Journey.TotalPortalDistance ) );
	ForceNetUpdate();
}

void AKRCharacterPlayer::Multicast_UpdatePortalState_Implementation( FKRPlayerPortalData portalData )
{
	// A client keeps the portal pointers it already holds and takes only the other values from the
	// call.
	if( !IsOnServer() )
	{
		portalData.SourcePortal = mPortalData.SourcePortal;
		portalData.DestinationPortal = mPortalData.DestinationPortal;
	}
	mPortalData = portalData;
	if( HasActorBegunPlay() )
	{
		OnPortalStateChanged( mPortalData );
	}
	// Each change of state clears both flags, so every journey has to confirm its streaming anew.
	mPortalData.LevelStreamingComplete = mPortalData.ClientLevelStreamingComplete = false;
}

void AKRCharacterPlayer::OnPortalStateChanged_Implementation( FKRPlayerPortalData newValue )
{
	constexpr float TimeBeforeMove = 0.5f;
	if( UKRCharacterMovementComponent* const Movement = GetKRMovementComponent() )
	{
		Movement->SetMovementMode( newValue.Valid ? MOVE_None : MOVE_Falling );
		if( Movement->IsFalling() )
		{
			Movement->Velocity = newValue.PortalExitVelocity;
		}
	}
	GetCapsuleComponent()->SetCollisionEnabled( newValue.Valid ? ECollisionEnabled::NoCollision : ECollisionEnabled::QueryAndPhysics );
	if( newValue.Valid )
	{
		UnEquipAllEquipment();
	}
	else
	{
		ReEquipExistingEquipment();
	}
	UpdatePlayerControl();
	UpdatePlayerVisibility();
	if( AKRPlayerController* const PlayerController = GetKRPlayerController() )
	{
		PlayerController->OnControlledCharacterPortalStateChanged( this, newValue.Valid );
	}

	// An arrival cancels a move that is still pending, and a new start never leaves two timers
	// running.
	GetWorldTimerManager().ClearTimer( mPortalSnapTimerHandle );
	if( newValue.Valid && ( HasAuthority() || IsLocallyControlled() ) )
	{
		GetWorldTimerManager().SetTimer( mPortalSnapTimerHandle, this, &AKRCharacterPlayer::SnapPlayerToPortalExitLocation, TimeBeforeMove, false );
	}
	mOnPlayerPortalStateChanged.Broadcast( newValue );

	if( CVarPortalDebug.GetValueOnGameThread() != 0 && GEngine )
	{
		int32 EditorInstance = INDEX_NONE;
		UWorld::RemovePIEPrefix( GetWorld()->GetMapName(), &EditorInstance );
		const FString Text = FString::Printf( TEXT( "%s %d: [%d] %s: Portal State Changed to %d" ), NetModeToString( GetNetMode() ), EditorInstance,
			int32( FMath::RoundToDouble( GetWorld()->GetTimeSeconds() ) ), *mCachedPlayerName, int32( newValue.Valid ) );
		GEngine->AddOnScreenDebugMessage( INDEX_NONE, 10.f, FColor::Cyan, Text );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The way and the end

void AKRCharacterPlayer::PlaceAtPortalExit()
{
	// The exit may lie inside of a hill, or of a building that is newer than the portal.
	FTransform Exit = mPortalData.PortalExitTransform;
	FVector Place = Exit.GetLocation();
	// The class default is tested in place of this character, whose own capsule has its collision
	// switched off during the journey.
	GetWorld()->FindTeleportSpot( GetDefault<AKRCharacterPlayer>( GetClass() ), Place, Exit.Rotator() );
	Exit.SetLocation( Place );
	SetActorTransform( Exit );
	if( AKRPlayerController* const PlayerController = GetKRPlayerController() )
	{
		PlayerController->SetControlRotation( mPortalData.PortalExitDirection.Rotation() );
	}
}

void AKRCharacterPlayer::SnapPlayerToPortalExitLocation()
{
	if( mPortalData.Valid )
	{
		PlaceAtPortalExit();
	}
}

bool AKRCharacterPlayer::HasPortalExitStreamedIn() const
{
	if( GetWorldTimerManager().TimerExists( mPortalSnapTimerHandle ) )
	{
		return false; // The character still stands at the entrance, so nothing has asked for the world around the exit.
	}
	const UWorldPartition* const Partition = GetWorld()->GetWorldPartition();
	const TArray<FWorldPartitionStreamingSource> Sources = { FWorldPartitionStreamingSource(
		TEXT( "PortalExit" ), mPortalData.PortalExitTransform.GetLocation(), FRotator::ZeroRotator, EStreamingSourceTargetState::Activated ) };
	return !Partition || Partition->IsStreamingCompleted( &Sources );
}

void AKRCharacterPlayer::TickPortal()
{
	if( !mPortalData.Valid )
	{
		return;
	}
	// The server and the owning client each check their own world. A player who is local to the
	// server sets both flags in this one pass.
	if( ( HasAuthority() || IsLocallyControlled() ) && !mPortalData.LevelStreamingComplete && HasPortalExitStreamedIn() )
	{
		mPortalData.LevelStreamingComplete = true;
		if( IsLocallyControlled() )
		{
			mPortalData.ClientLevelStreamingComplete = true;
			Server_NotifyPortalLevelStreamingComplete();
		}
	}
	if( !HasAuthority() )
	{
		return;
	}

	const double Elapsed = GetWorld()->GetTimeSeconds() - mPortalData.PortalEnterWorldTime;
	const bool HasStreamed = mPortalData.LevelStreamingComplete && mPortalData.ClientLevelStreamingComplete;
	// The maximum overrules both other conditions. With 5 and 30 seconds, a player whose world is
	// ready at 3 leaves at 5, one who is ready at 12 leaves at 12, and one whose client never
	// reports leaves just after 30.
	if( ( Elapsed < mPortalData.MinPortalTime || !HasStreamed ) && Elapsed <= mPortalData.MaxPortalTime )
	{
		return;
	}
	// The exit is searched a second time because the ground and buildings there may have loaded
	// since the first move. It comes before the multicast, which switches collision on again.
	PlaceAtPortalExit();
	FKRPlayerPortalData Arrival = mPortalData;
	Arrival.Valid = false;
	Arrival.PortalExitWorldTime = float( GetWorld()->GetTimeSeconds() );
	Multicast_UpdatePortalState( Arrival );
	if( IsValid( Arrival.DestinationPortal ) )
	{
		Arrival.DestinationPortal->OnPlayerTeleportComplete( this, Arrival.SourcePortal, float( Arrival.TotalPortalDistance ) );
	}
}

// A report that comes in after the journey has ended leaves the flag false.
void AKRCharacterPlayer::Server_NotifyPortalLevelStreamingComplete_Implementation() { mPortalData.ClientLevelStreamingComplete |= mPortalData.Valid; }

void AKRCharacterPlayer::RebasePortalTimes()
{
	// The elapsed time counts from zero again on the current world clock, and the hugely negative
	// exit time lets the pause check in StartPortal pass at once.
	mPortalData.PortalEnterWorldTime = GetWorld()->GetTimeSeconds();
	mPortalData.PortalExitWorldTime = -UE_BIG_NUMBER;
}
