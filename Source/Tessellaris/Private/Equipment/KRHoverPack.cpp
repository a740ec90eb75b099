/*
 * Lets the wearer hover near a powered connection or railroad track, and fall slowly on stored
 * power away from one. The server looks for the nearest source, links its own power connection to
 * it and replicates the result. The server and the wearer's machine both run the hover mode, which
 * drives the character's movement mode and in turn follows changes made there. The range warning
 * and the active noise are decided on the server. Tick() updates the connection before the
 * hovering, because the mode depends on mHasConnection.
 */
#include "Equipment/KRHoverPack.h"

#include "AI/KRNoise.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SplineComponent.h"
#include "DrawDebugHelpers.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "HAL/IConsoleManager.h"
#include "Hologram/KRHologram.h"
#include "Input/KREnhancedInputComponent.h"
#include "KRGameState.h"
#include "KRGameplayTags.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHoverPack )

static TAutoConsoleVariable<int32> CVarHoverPackDebug(
	TEXT( "HoverPack.Debug" ), 0, TEXT( "Enable / Disable HoverPack debug information\n" ), ECVF_Scalability );

AKRHoverPack::AKRHoverPack()
{
	mEquipmentSlot = EEquipmentSlot::ES_BACK;
	mBackAnimation = EBackEquipment::BE_Jetpack;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	mPowerInfo = CreateDefaultSubobject<UKRPowerInfoComponent>( TEXT( "Power Info" ) );
	mPowerConnection = CreateDefaultSubobject<UKRPowerConnectionComponent>( TEXT( "Power Connection" ) );
	mPowerConnection->SetupAttachment( RootComponent );
}

void AKRHoverPack::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	// mCurrentPowerConnection is not registered here, so code that runs on clients has to rely on
	// mHasConnection, the location and the track.
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRHoverPack, mCurrentConnectionLocation );
	DOREPLIFETIME( AKRHoverPack, mCurrentHoverMode );
	DOREPLIFETIME( AKRHoverPack, mHasConnection );
	DOREPLIFETIME( AKRHoverPack, mCurrentRailroadTrack );
	DOREPLIFETIME( AKRHoverPack, mCurrentPowerLevel );
	DOREPLIFETIME( AKRHoverPack, mDisplayRangeWarning );
}

void AKRHoverPack::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		// A loaded pack does not know of the connection that was saved with its circuit, and would never release it.
		mPowerConnection->ClearHiddenConnections();
		mPowerInfo->SetTargetConsumption( mPowerConsumption );
		mPowerConnection->SetPowerInfo( mPowerInfo );
	}
}

// Null while nobody wears the pack. UpdateHovering() and UpdateRangeWarning() use the result
// without a test, so they may only run after the check in Tick().
UKRCharacterMovementComponent* AKRHoverPack::GetWearerMovement() const { return IsEquipped() ? mPlayerCharacter->GetKRMovementComponent() : nullptr; }

void AKRHoverPack::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !GetWearerMovement() )
	{
		return;
	}
	if( HasAuthority() )
	{
		UpdatePowerConnection( deltaSeconds );
		UpdateRangeWarning();
	}
	mCrouchHoverCancelTimer = FMath::Max( mCrouchHoverCancelTimer - deltaSeconds, 0.f );
	if( HasAuthority() || IsLocalInstigator() ) // The other clients do not know the wearer's input.
	{
		UpdateHovering( deltaSeconds );
	}

	// At 1 the text is drawn for the local player's own pack, from 2 on for every worn pack.
	const int32 Debug = CVarHoverPackDebug.GetValueOnGameThread();
	if( mHasConnection && ( Debug >= 2 || ( Debug == 1 && IsLocalInstigator() ) ) )
	{
		DrawDebugString(
			GetWorld(), GetCurrentConnectionLocation(), FString::Printf( TEXT( "Normalized distance: %.1f" ), GetNormalizedDistanceFromConnection() ) );
	}
}

void AKRHoverPack::UnEquip()
{
	// Comes before Super::UnEquip(), because GetWearerMovement() needs the pack to be equipped to
	// put the character back into falling.
	SetHoverMode( EHoverPackMode::HPM_Inactive, true );
	Super::UnEquip();
	if( HasAuthority() )
	{
		DisconnectFromCurrentPowerConnection();
	}
	SetHasConnection( false );
	SetDisplayRangeWarning( false );
}

float AKRHoverPack::GetCharacterUseDistanceOverride() const { return mCurrentHoverMode == EHoverPackMode::HPM_Hover ? mCharacterUseDistanceWhenActive : 0.f; }

// ---------------------------------------------------------------------------------------------------------------------
// The hover mode

bool AKRHoverPack::IsJumpHeldLongEnough( const UKRCharacterMovementComponent& movement ) const
{
	// With an activation time of 0.3, a jump at second 10.0 counts from 10.3 on, as long as the
	// key is still down.
	return movement.mIsPressingJump && GetWorld()->GetTimeSeconds() - movement.GetLastJumpTimeStamp() >= mJumpKeyHoldActivationTime;
}

void AKRHoverPack::UpdateHovering( float deltaSeconds )
{
	const UKRCharacterMovementComponent& Movement = *GetWearerMovement();
	// Works only in the air, so holding the key on the ground does nothing.
	if( !IsHoverActive() && Movement.IsFalling() && IsJumpHeldLongEnough( Movement ) )
	{
		// Only ever switches the wish on. It outlives a lost connection, so that the pack can
		// hover again when it finds a new one.
		mShouldAutomaticallyHoverWhenConnected |= mHasConnection;
		SetHoverMode( mHasConnection ? EHoverPackMode::HPM_Hover : EHoverPackMode::HPM_HoverSlowFall, true );
	}
	// Slow fall lasts only while jump is held; Hover goes on after the key is released.
	if( Movement.IsInCustomMode( ECustomMovementMode::CMM_HoverSlowFall ) && !Movement.mIsPressingJump )
	{
		SetHoverMode( EHoverPackMode::HPM_Inactive, true );
	}
	if( mCurrentHoverMode == EHoverPackMode::HPM_HoverSlowFall )
	{
		// With a full level of 1 and a drain rate of 0.25, slow fall lasts four seconds. Hovering
		// does not drain the level.
		mCurrentPowerLevel = FMath::Max( mCurrentPowerLevel - deltaSeconds * mPowerDrainRate, 0.f );
		if( mCurrentPowerLevel <= 0.f )
		{
			SetHoverMode( EHoverPackMode::HPM_Inactive, true );
		}
	}
}

void AKRHoverPack::SetHoverMode( EHoverPackMode mode, bool applyMovement )
{
	// Hover needs a connection and slow fall needs stored power. HPM_Inactive is never refused, so
	// a mode can always be left.
	const bool IsRefused = ( mode == EHoverPackMode::HPM_Hover && !mHasConnection )
		|| ( mode == EHoverPackMode::HPM_HoverSlowFall && mCurrentPowerLevel <= 0.f );
	if( mode == mCurrentHoverMode || IsRefused )
	{
		return;
	}
	const EHoverPackMode PreviousMode = mCurrentHoverMode;
	mCurrentHoverMode = mode;
	// Called by hand because a change made on this machine brings no replication notify.
	OnRep_CurrentHoverMode( PreviousMode );

	// The mode is already stored at this point. If the new movement mode leads back into
	// OnCharacterMovementModeChanged(), the nested call finds nothing left to change.
	if( UKRCharacterMovementComponent* const Movement = applyMovement ? GetWearerMovement() : nullptr )
	{
		const bool IsHovering = mode == EHoverPackMode::HPM_Hover;
		const ECustomMovementMode CustomMode = IsHovering ? ECustomMovementMode::CMM_Hover : ECustomMovementMode::CMM_HoverSlowFall;
		Movement->SetMovementMode( IsHoverActive() ? MOVE_Custom : MOVE_Falling, IsHoverActive() ? uint8( CustomMode ) : 0 );
	}
	// Hovering fills the store at once, so a wearer who loses the connection starts slow fall with
	// the full capacity.
	if( mode == EHoverPackMode::HPM_Hover )
	{
		mCurrentPowerLevel = mPowerCapacity;
	}
	UpdateActiveNoise();
}

void AKRHoverPack::OnRep_CurrentHoverMode( EHoverPackMode previousHoverMode )
{
	HoverModeChangedDelegate.Broadcast( mCurrentHoverMode );
	K2_OnHoverModeChanged( mCurrentHoverMode, previousHoverMode );
}

void AKRHoverPack::OnCharacterMovementModeChanged( EMovementMode previousMode, uint8 previousCustomMode, EMovementMode newMode, uint8 newCustomMode )
{
	const ECustomMovementMode CustomMode = ECustomMovementMode( newCustomMode );
	// These two modes belong to the pack, so entering them must not end the hovering.
	if( newMode == MOVE_Custom && ( CustomMode == ECustomMovementMode::CMM_Hover || CustomMode == ECustomMovementMode::CMM_HoverSlowFall ) )
	{
		return;
	}
	// Landing empties the store. Slow fall is then refused until the pack has hovered again.
	if( newMode == MOVE_Walking )
	{
		mCurrentPowerLevel = 0.f;
	}
	// The character has already entered another mode. Applying movement here would overwrite it
	// with falling.
	SetHoverMode( EHoverPackMode::HPM_Inactive, false );
	// Falling keeps the wish to hover, as when a connection is lost in the air. Any other new
	// mode, such as walking, drops it unless the previous mode was MOVE_None.
	if( previousMode != MOVE_None && newMode != MOVE_Falling )
	{
		mShouldAutomaticallyHoverWhenConnected = false;
	}
}

void AKRHoverPack::StopHovering()
{
	SetHoverMode( EHoverPackMode::HPM_Inactive, true );
	mShouldAutomaticallyHoverWhenConnected = false;
}

void AKRHoverPack::PlayerStopHover()
{
	if( !HasAuthority() )
	{
		PlayerStopHover_Server();
	}
	// Runs on the client as well, so the wearer drops without waiting for the server.
	StopHovering();
}

bool AKRHoverPack::PlayerStopHover_Server_Validate() { return true; }

void AKRHoverPack::PlayerStopHover_Server_Implementation() { StopHovering(); }

void AKRHoverPack::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		Component->BindActionByTag( FKRGameplayTags::Input.PlayerMovement_Crouch, ETriggerEvent::Started, this, &AKRHoverPack::Input_Crouch );
	}
}

void AKRHoverPack::Input_Crouch( const FInputActionValue& actionValue )
{
	if( !actionValue.IsNonZero() || !IsHoverActive() )
	{
		return;
	}
	const bool IsSecondPress = mCrouchHoverCancelTimer > 0.f;
	// Two presses within the cancel time stop the hovering. With a time of 0.3, a second press
	// after 0.2 finds 0.1 left and stops; one after 0.5 finds 0 and counts as a first press again.
	mCrouchHoverCancelTimer = IsSecondPress ? 0.f : mCrouchHoverCancelTime;
	if( IsSecondPress )
	{
		PlayerStopHover();
	}
}

void AKRHoverPack::UpdateActiveNoise()
{
	if( !HasAuthority() || !mActiveNoise )
	{
		return;
	}
	// A change between Hover and slow fall leaves the running timer alone, so the noise keeps its
	// rhythm. The first noise is made at once, since the timer would wait one interval.
	if( !IsHoverActive() )
	{
		GetWorldTimerManager().ClearTimer( mActiveNoiseTimerHandle );
	}
	else if( !GetWorldTimerManager().IsTimerActive( mActiveNoiseTimerHandle ) )
	{
		MakeActiveNoise();
		GetWorldTimerManager().SetTimer( mActiveNoiseTimerHandle, this, &AKRHoverPack::MakeActiveNoise, mActiveNoiseFrequency, true );
	}
}

void AKRHoverPack::MakeActiveNoise() { UKRNoise::MakeNoiseOfType( mActiveNoise, mPlayerCharacter, GetActorLocation() ); }

// ---------------------------------------------------------------------------------------------------------------------
// The power connection

bool AKRHoverPack::IsPowered( const UKRPowerConnectionComponent* connection ) const
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	// A hologram's connection is never accepted. The no-power cheat replaces the need for power,
	// but not the need for a connection.
	return IsValid( connection ) && !Cast<AKRHologram>( connection->GetOwner() ) && ( connection->HasPower() || ( GameState && GameState->GetCheatNoPower() ) );
}

bool AKRHoverPack::IsInRange( const FVector& location ) const
{
	const FVector Offset = location - GetActorLocation();
	// The range is an upright cylinder and not a sphere. With a radius of 1000, an offset of (600,
	// 800, 900) is in range: 1000 across and 900 up, although the straight distance is about 1345.
	return Offset.SizeSquared2D() <= FMath::Square( double( mPowerConnectionSearchRadius ) ) && FMath::Abs( Offset.Z ) <= mPowerConnectionSearchRadius;
}

FVector AKRHoverPack::GetClosestPointOfTrack( const AKRBuildableRailroadTrack& track ) const
{
	return track.GetSplineComponent()->FindLocationClosestToWorldLocation( GetActorLocation(), ESplineCoordinateSpace::World );
}

void AKRHoverPack::ReleaseLostConnection( float deltaSeconds )
{
	// A track is let go as soon as one condition fails. The grace time below is only for other
	// connections.
	if( mCurrentRailroadTrack )
	{
		// The third rail is replaced when tracks are joined or cut.
		const bool IsKept = IsValid( mCurrentRailroadTrack ) && mCurrentRailroadTrack->GetThirdRail() == mCurrentPowerConnection
			&& IsPowered( mCurrentPowerConnection ) && IsInRange( GetClosestPointOfTrack( *mCurrentRailroadTrack ) );
		if( !IsKept )
		{
			DisconnectFromCurrentPowerConnection();
		}
		return;
	}
	// Lost power ends the connection at once. This branch is also taken when there is no
	// connection, where it only resets the fields.
	if( !IsPowered( mCurrentPowerConnection ) )
	{
		DisconnectFromCurrentPowerConnection();
		return;
	}
	const bool IsOutOfRange = !IsInRange( mCurrentPowerConnection->GetComponentLocation() );
	// Counts the time spent out of range without a break. One step back into range starts it again
	// from 0.
	mPowerConnectionDisconnectionTimer = IsOutOfRange ? mPowerConnectionDisconnectionTimer + deltaSeconds : 0.f;
	if( mPowerConnectionDisconnectionTimer >= mPowerConnectionDisconnectionTime )
	{
		DisconnectFromCurrentPowerConnection();
	}
}

void AKRHoverPack::UpdatePowerConnection( float deltaSeconds )
{
	const UKRPowerConnectionComponent* const PreviousConnection = mCurrentPowerConnection;
	// Releasing comes before the search, so a lost source can be replaced within the same tick.
	ReleaseLostConnection( deltaSeconds );
	mPowerConnectionSearchTimer -= deltaSeconds;
	if( mPowerConnectionSearchTimer <= 0.f )
	{
		ConnectToNearestPowerConnection();
		mPowerConnectionSearchTimer = mPowerConnectionSearchTickRate;
	}

	// Tracks are left out because ConnectToRailroadTrack() has already stored and announced their
	// location.
	if( mCurrentPowerConnection && mCurrentPowerConnection != PreviousConnection && !mCurrentRailroadTrack )
	{
		mCurrentConnectionLocation = mCurrentPowerConnection->GetComponentLocation();
		OnRep_CurrentConnectionLocation();
	}
	// Set once at the end, so going from one source straight to another raises no event for a lost
	// connection.
	SetHasConnection( IsValid( mCurrentPowerConnection ) );
}

void AKRHoverPack::ConnectToNearestPowerConnection()
{
	UKRCharacterMovementComponent* const Movement = GetWearerMovement();
	const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() );
	if( !Movement || !Buildables )
	{
		return;
	}

	const FVector Here = GetActorLocation();
	TArray<AKRBuildable*> Nearby;
	// This is only a first selection by buildable. IsInRange() still decides for each connection
	// or point on a track.
	Buildables->GetNearestBuildables( Nearby, Here, mPowerConnectionSearchRadius );
	AKRBuildableRailroadTrack* BestTrack = nullptr;
	UKRPowerConnectionComponent* BestConnection = nullptr;
	double BestTrackDistance = MAX_dbl;
	double BestConnectionDistance = MAX_dbl;
	for( AKRBuildable* const Buildable : Nearby )
	{
		// Buildables inside a blueprint designer are no source of power for the pack.
		if( !IsValid( Buildable ) || Buildable->GetBlueprintDesigner() )
		{
			continue;
		}
		if( AKRBuildableRailroadTrack* const Track = Cast<AKRBuildableRailroadTrack>( Buildable ) )
		{
			const FVector Point = GetClosestPointOfTrack( *Track );
			// Squared distances are enough for comparing and save the root. Both kinds of source
			// are measured this way, so their best values can be compared below.
			const double Distance = FVector::DistSquared( Here, Point );
			if( Distance <= BestTrackDistance && IsInRange( Point ) && IsPowered( Track->GetThirdRail() ) )
			{
				BestTrack = Track;
				BestTrackDistance = Distance;
			}
		}
		else if( Buildable->GetNumPowerConnectionsCached() > 0 )
		{
			for( UKRPowerConnectionComponent* const Connection : TInlineComponentArray<UKRPowerConnectionComponent*>( Buildable ) )
			{
				const double Distance = FVector::DistSquared( Here, Connection->GetComponentLocation() );
				if( Distance <= BestConnectionDistance && IsPowered( Connection ) && IsInRange( Connection->GetComponentLocation() ) )
				{
					BestConnection = Connection;
					BestConnectionDistance = Distance;
				}
			}
		}
	}
	// A track has to be strictly nearer: at 300 against 400 it wins with 90000 against 160000, but
	// a tie goes to the connection. If nothing was found, a present connection stays and
	// ReleaseLostConnection() decides about it.
	if( BestTrack && BestTrackDistance < BestConnectionDistance )
	{
		ConnectToRailroadTrack( BestTrack );
	}
	else if( BestConnection )
	{
		ConnectToPowerConnection( BestConnection );
	}

	// A wearer who neither hovers nor wants to hover gets the connection only, with no change of
	// movement.
	if( !IsHoverActive() && !mShouldAutomaticallyHoverWhenConnected )
	{
		return;
	}
	if( IsValid( mCurrentPowerConnection ) )
	{
		SetHoverMode( EHoverPackMode::HPM_Hover, true );
		return;
	}
	// Without a source, a held jump key turns hovering into slow fall. SetHoverMode() refuses this
	// when the store is empty, and the next test then ends the hovering.
	if( IsJumpHeldLongEnough( *Movement ) )
	{
		SetHoverMode( EHoverPackMode::HPM_HoverSlowFall, true );
	}
	if( mCurrentHoverMode != EHoverPackMode::HPM_HoverSlowFall )
	{
		SetHoverMode( EHoverPackMode::HPM_Inactive, true );
	}
}

void AKRHoverPack::ConnectToPowerConnection( UKRPowerConnectionComponent* connection )
{
	// Connecting to the same source again would release and add the hidden connection for nothing.
	if( connection == mCurrentPowerConnection || !HasAuthority() )
	{
		return;
	}
	// The old link is removed first, so the pack never feeds from two sources. A null connection
	// therefore just disconnects.
	DisconnectFromCurrentPowerConnection();
	if( IsValid( connection ) )
	{
		connection->AddHiddenConnection( mPowerConnection );
		mCurrentPowerConnection = connection;
	}
}

void AKRHoverPack::ConnectToRailroadTrack( AKRBuildableRailroadTrack* track )
{
	if( track == mCurrentRailroadTrack || !IsValid( track ) || !HasAuthority() )
	{
		return;
	}
	DisconnectFromCurrentPowerConnection();
	ConnectToPowerConnection( track->GetThirdRail() );
	// Must follow ConnectToPowerConnection(), which clears the track through
	// DisconnectFromCurrentPowerConnection().
	mCurrentRailroadTrack = track;
	mCurrentConnectionLocation = GetClosestPointOfTrack( *track );
	OnRep_CurrentConnectionLocation();
}

void AKRHoverPack::DisconnectFromCurrentPowerConnection()
{
	if( HasAuthority() && IsValid( mCurrentPowerConnection ) )
	{
		// The counterpart of AddHiddenConnection(). Clearing the pointer without it would leave
		// the pack in the source's circuit.
		mCurrentPowerConnection->RemoveHiddenConnection( mPowerConnection );
	}
	// mHasConnection is not touched here. Callers have to update it with SetHasConnection(), as
	// UpdatePowerConnection() and UnEquip() do.
	mCurrentPowerConnection = nullptr;
	mCurrentRailroadTrack = nullptr;
	mPowerConnectionDisconnectionTimer = 0.f;
}

void AKRHoverPack::SetHasConnection( bool hasConnection )
{
	if( mHasConnection != hasConnection )
	{
		mHasConnection = hasConnection;
		OnRep_HasConnection();
	}
}

void AKRHoverPack::OnRep_HasConnection()
{
	ConnectionStatusUpdatedDelegate.Broadcast( mHasConnection );
	K2_OnPowerConnectionUpdated();
}

void AKRHoverPack::OnRep_CurrentConnectionLocation()
{
	ConnectionLocationUpdatedDelegate.Broadcast( GetCurrentConnectionLocation() );
	K2_OnPowerConnectionUpdated();
}

// ---------------------------------------------------------------------------------------------------------------------
// The distance from the connection

FVector AKRHoverPack::GetCurrentConnectionLocation() const
{
	// On a track the point moves along with the wearer, so it is worked out at each call. For
	// other sources it is the place stored when connecting.
	return IsValid( mCurrentRailroadTrack ) ? GetClosestPointOfTrack( *mCurrentRailroadTrack ) : mCurrentConnectionLocation;
}

float AKRHoverPack::GetHeightAboveCurrentConnection() const { return mHasConnection ? float( GetActorLocation().Z - GetCurrentConnectionLocation().Z ) : 0.f; }

float AKRHoverPack::GetDistanceFromCurrentConnection() const
{
	// Without a connection the distance counts as the whole search radius.
	return mHasConnection ? float( FVector::Dist( GetActorLocation(), GetCurrentConnectionLocation() ) ) : mPowerConnectionSearchRadius;
}

float AKRHoverPack::GetNormalizedDistanceFromConnection() const
{
	if( !mHasConnection )
	{
		return 1.f;
	}
	const FVector Offset = GetActorLocation() - GetCurrentConnectionLocation();
	// Takes the larger of the horizontal and vertical parts, so the result reaches 1 at the same
	// border as IsInRange(). It is a ratio of squares: with a radius of 1000, a distance of 500
	// gives 0.25 and not 0.5. Thresholds have to be chosen with that in mind.
	const double Largest = FMath::Max( Offset.SizeSquared2D(), FMath::Square( Offset.Z ) );
	return FMath::Min( float( Largest / FMath::Square( double( mPowerConnectionSearchRadius ) ) ), 1.f );
}

void AKRHoverPack::UpdateRangeWarning()
{
	const UKRCharacterMovementComponent& Movement = *GetWearerMovement();
	const FVector Away = GetActorLocation() - GetCurrentConnectionLocation();
	// The dot product is positive only while the wearer moves away, so the warning goes out as
	// soon as he turns back, even if he is still near the border.
	SetDisplayRangeWarning( mHasConnection && Movement.IsInCustomMode( ECustomMovementMode::CMM_Hover )
		&& GetNormalizedDistanceFromConnection() >= mRangeWarningNormalizedDistanceThreshold && ( Movement.Velocity | Away ) > 0.0 );
}

void AKRHoverPack::SetDisplayRangeWarning( bool display )
{
	if( mDisplayRangeWarning != display )
	{
		mDisplayRangeWarning = display;
		OnRep_DisplayRangeWarning();
	}
}

void AKRHoverPack::OnRep_DisplayRangeWarning()
{
	RangeWarningToggleDelegate.Broadcast( mDisplayRangeWarning );
	K2_OnRangeWarningToggle();
}
