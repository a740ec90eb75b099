/*
 * Adds to the engine's client prediction the state this movement needs besides position and
 * velocity: thrust, sprint, slide, hook, parachute, belt velocity and tube rides. A saved move
 * takes a snapshot in SetMoveFor, and PrepMoveFor writes it back before that move is replayed.
 * UpdateFromCompressedFlags turns the packed bits back into states, in a replay as well as in
 * MoveAutonomous. After a correction, ClientUpdatePositionAfterServerUpdate rewinds to the oldest
 * saved move, replays, and then restores the present input. The remaining functions smooth the
 * visible meshes, step other modes of travel and send the player's view to the server.
 */
#include "Character/KRCharacterMovementComponent.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRJetPack.h"
#include "Equipment/KRParachuteSettings.h"
#include "GameFramework/PlayerController.h"
#include "KRFiniteNumbers.h"

// ---------------------------------------------------------------------------------------------------------------------
// Saved moves

void FSavedMove_KRMovement::Clear()
{
	FSavedMove_Character::Clear();
	// The engine reuses its move objects. Without this reset, a reused move would keep its old
	// pipe snapshot alive, and the old flags would survive when SetMoveFor returns early.
	SavedFlags = 0;
	SavedHookLocation = FVector::ZeroVector;
	SavedPipeData = nullptr;
}

void FSavedMove_KRMovement::SetMoveFor( ACharacter* character, float deltaTime, const FVector& newAccel, FNetworkPredictionData_Client_Character& clientData )
{
	FSavedMove_Character::SetMoveFor( character, deltaTime, newAccel, clientData );
	const UKRCharacterMovementComponent* const Movement = Cast<UKRCharacterMovementComponent>( character->GetCharacterMovement() );
	if( !Movement )
	{
		return;
	}
	const bool IsThrusting = Movement->mCachedJetPack && Movement->mCachedJetPack->IsThrusting();
	// Packs five independent states into one byte, so several bits may be set at once.
	// UpdateFromCompressedFlags has to read the same bits, so a new state needs a line in both
	// places.
	SavedFlags = uint8( ( IsThrusting ? FLAG_Thrusting : 0 ) | ( Movement->mIsSprinting ? FLAG_Sprinting : 0 ) | ( Movement->mIsSliding ? FLAG_Sliding : 0 )
		| ( Movement->mIsPressingJump ? FLAG_JumpHeld : 0 ) | ( Movement->mWantsToSprintOnZipline ? FLAG_SprintOnZipline : 0 ) );
	SavedHookLocation = Movement->mHookLocation;
	SavedParachuteSettings = Movement->mParachuteSettings.Get();
	SavedSlideTime = Movement->mSlideTime;
	// Kept as an age and not as a point in time, because a replay happens later. If the last slide
	// was at 100.0 and the move is made at 100.4, this saves 0.4; a replay at 100.6 then sets the
	// last slide to 100.2, and the move sees the same 0.4 again.
	SavedTimeSinceSlide = character->GetWorld()->GetTimeSeconds() - Movement->mLastSlideTime;
	SavedVelocityFromBase = Movement->mVelocityFromBase;
	// The data is copied, since the ride goes on changing the original. A null pointer means that
	// the move did not begin in a pipe, which the rewind after a correction relies on.
	SavedPipeData = Movement->IsInHyperPipe() ? MakeShared<FPlayerPipeHyperData>( Movement->mPipeData ).ToSharedPtr() : nullptr;
}

bool FSavedMove_KRMovement::CanCombineWith( const FSavedMovePtr& newMove, ACharacter* character, float maxDelta ) const
{
	// The speed of a slide changes between two moves, which the server could not follow within one.
	// Combining goes back to the velocity before this move, so the belt's share of it must be the present one.
	// A ride through a tube or along a wire has a state of its own, which combining does not put back.
	const FSavedMove_KRMovement& NewMove = static_cast<const FSavedMove_KRMovement&>( *newMove );
	const UKRCharacterMovementComponent* const Movement = Cast<UKRCharacterMovementComponent>( character->GetCharacterMovement() );
	// Both moves must have equal flags, so testing the slide bit of this one covers the other as
	// well.
	return !( Movement && ( Movement->IsInHyperPipe() || Movement->IsOnZipline() ) ) && SavedFlags == NewMove.SavedFlags && !( SavedFlags & FLAG_Sliding )
		&& SavedHookLocation == NewMove.SavedHookLocation && SavedVelocityFromBase.Equals( NewMove.SavedVelocityFromBase )
		&& FSavedMove_Character::CanCombineWith( newMove, character, maxDelta );
}

void FSavedMove_KRMovement::PrepMoveFor( ACharacter* character )
{
	FSavedMove_Character::PrepMoveFor( character );
	UKRCharacterMovementComponent* const Movement = Cast<UKRCharacterMovementComponent>( character->GetCharacterMovement() );
	if( !Movement )
	{
		return;
	}
	// The replay sets the states through the same function that unpacks a client's flags, so a bit
	// has the same effect on both sides.
	Movement->UpdateFromCompressedFlags( GetCompressedFlags() );
	Movement->mHookLocation = SavedHookLocation;
	// These two are results of the previous move, which the replay may have changed.
	SavedVelocityFromBase = Movement->mVelocityFromBase;
	// The snapshot is renewed with the result of this replay. If a later correction starts from
	// this move, the rewind then begins at the corrected journey and not at the one first
	// predicted.
	SavedPipeData = Movement->IsInHyperPipe() ? MakeShared<FPlayerPipeHyperData>( Movement->mPipeData ).ToSharedPtr() : nullptr;
	Movement->mSlideTime = SavedSlideTime;
	Movement->mLastSlideTime = character->GetWorld()->GetTimeSeconds() - SavedTimeSinceSlide;
	// The server may have opened the parachute before the client made this move. It must not lose its settings then.
	if( SavedParachuteSettings.Get() || !Movement->IsParachuting() )
	{
		Movement->mParachuteSettings = SavedParachuteSettings.Get();
	}
}

FNetworkPredictionData_Client_KRMovement::FNetworkPredictionData_Client_KRMovement( const UCharacterMovementComponent& clientMovement )
	: FNetworkPredictionData_Client_Character( clientMovement )
{
	// A correction up to the first distance is smoothed in full, and one beyond the second snaps
	// into place. In between, the mesh glides over the first distance only: an error of 50 is
	// smoothed whole, one of 120 over 92, and one of 150 not at all.
	MaxSmoothNetUpdateDist = 92.f;
	NoSmoothNetUpdateDist = 140.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// The component

FNetworkPredictionData_Client* UKRCharacterMovementComponent::GetPredictionData_Client() const
{
	check( CharacterOwner );
	// Created on first use. The engine asks for it through a const getter, hence the cast, and the
	// base component deletes it. The static casts to FSavedMove_KRMovement in this code rely on
	// the moves coming from this type of prediction data.
	if( !ClientPredictionData )
	{
		const_cast<UKRCharacterMovementComponent*>( this )->ClientPredictionData = new FNetworkPredictionData_Client_KRMovement( *this );
	}
	return ClientPredictionData;
}

void UKRCharacterMovementComponent::UpdateFromCompressedFlags( uint8 flags )
{
	Super::UpdateFromCompressedFlags( flags );
	if( AKRJetPack* const JetPack = GetCachedJetPack() )
	{
		// The states are assigned from their bits and not merely switched on, so a missing bit
		// ends the thrust, sprint or slide.
		JetPack->SetIsThrusting( ( flags & FSavedMove_KRMovement::FLAG_Thrusting ) != 0 );
	}
	mIsSprinting = ( flags & FSavedMove_KRMovement::FLAG_Sprinting ) != 0;
	mIsSliding = ( flags & FSavedMove_KRMovement::FLAG_Sliding ) != 0;
	mIsPressingJump = ( flags & FSavedMove_KRMovement::FLAG_JumpHeld ) != 0;
	mWantsToSprintOnZipline = ( flags & FSavedMove_KRMovement::FLAG_SprintOnZipline ) != 0;
}

void UKRCharacterMovementComponent::MoveAutonomous( float clientTimeStamp, float deltaTime, uint8 compressedFlags, const FVector& newAccel )
{
	if( IsMovedByClient() )
	{
		// The client ticked its slide between its previous move and this one. Doing the same gives both sides the same speed.
		UpdateFromCompressedFlags( compressedFlags );
		// Uses the length of the previous move, because the slide is ticked between two moves.
		// With moves of 0.016 and 0.033 seconds, the second call ticks the slide by 0.016 and
		// remembers 0.033 for the next. The flags have to be unpacked first, so that the tick sees
		// whether this move slides; the base call sets them again to the same values.
		TickSlide( mLastClientMoveTime );
		if( mIsSliding )
		{
			mLastSlideTime -= deltaTime;
		}
		mLastClientMoveTime = deltaTime;
	}
	Super::MoveAutonomous( clientTimeStamp, deltaTime, compressedFlags, newAccel );
}

bool UKRCharacterMovementComponent::ClientUpdatePositionAfterServerUpdate()
{
	// The preparation is needed only if a correction waits and there are moves to replay. The
	// first saved move is the oldest, so its snapshot belongs to the moment from which the replay
	// starts.
	if( ClientPredictionData && ClientPredictionData->bUpdatePosition && !ClientPredictionData->SavedMoves.IsEmpty() )
	{
		const FSavedMove_KRMovement& FirstMove = static_cast<const FSavedMove_KRMovement&>( *ClientPredictionData->SavedMoves[ 0 ] );
		// The corrected velocity contains the share that the belt had at that time.
		mVelocityFromBase = FirstMove.SavedVelocityFromBase;
		if( FirstMove.SavedPipeData && IsInHyperPipe() )
		{
			// The saved location is at the feet, while the journey is rewound to the centre of the
			// capsule. Feet at a height of 100 with a half height of 90 give 190.
			const FVector HalfHeight( 0.0, 0.0, CharacterOwner->GetSimpleCollisionHalfHeight() );
			RewindPipeJourney( *FirstMove.SavedPipeData, FirstMove.StartState.FeetLocation + HalfHeight );
		}
	}

	// The replay overwrites these with what the old moves saved, and would undo a key that was pressed or released since.
	const TGuardValue<bool> KeptJump( mIsPressingJump, mIsPressingJump );
	const TGuardValue<bool> KeptZiplineSprint( mWantsToSprintOnZipline, mWantsToSprintOnZipline );
	// Each guard assigns the present value to itself, which changes nothing yet. Its destructor
	// puts that value back when the function returns.
	const TGuardValue<float> KeptSlideTime( mSlideTime, mSlideTime );
	const TGuardValue<double> KeptLastSlideTime( mLastSlideTime, mLastSlideTime );
	AKRJetPack* const JetPack = GetCachedJetPack();
	const bool WasThrusting = JetPack && JetPack->IsThrusting();

	const bool HasReplayed = Super::ClientUpdatePositionAfterServerUpdate();
	if( HasReplayed && JetPack )
	{
		// The thrust lies behind a setter, so no guard can hold it and it is restored by hand.
		JetPack->SetIsThrusting( WasThrusting );
	}
	return HasReplayed;
}

void UKRCharacterMovementComponent::SmoothClientPosition( float deltaTime )
{
	Super::SmoothClientPosition( deltaTime );
	const USkeletalMeshComponent* const SmoothedMesh = CharacterOwner->GetMesh();
	// The base class smooths only the engine's own mesh. The third person mesh copies the result,
	// or it would jump with the capsule. A ragdoll is left alone, because this would pull its mesh
	// away from where it lies.
	if( SmoothedMesh && mKRCharacterOwner && mKRCharacterOwner->GetMesh3P() && !mKRCharacterOwner->IsRagdolled() )
	{
		mKRCharacterOwner->GetMesh3P()->SetRelativeLocationAndRotation( SmoothedMesh->GetRelativeLocation(), SmoothedMesh->GetRelativeRotation() );
	}
}

void UKRCharacterMovementComponent::EndSmoothing()
{
	// Drops what is left of the smoothing. The pass of zero duration applies the cleared offsets
	// now, without waiting for the next frame.
	FNetworkPredictionData_Client_Character& Data = *GetPredictionData_Client_Character();
	Data.MeshTranslationOffset = FVector::ZeroVector;
	Data.MeshRotationOffset = FQuat::Identity;
	SmoothClientPosition( 0.f );
}

void UKRCharacterMovementComponent::SmoothCorrection(
	const FVector& oldLocation, const FQuat& oldRotation, const FVector& newLocation, const FQuat& newRotation )
{
	const bool IsOnJourney = IsInHyperPipe() && GetOwnerRole() == ROLE_SimulatedProxy && mKRCharacterOwner;
	Super::SmoothCorrection( oldLocation, oldRotation, IsOnJourney ? CorrectPipeJourneyOfProxy( newLocation ) : newLocation, newRotation );
	// Clears the teleport mark for a proxy in a pipe, whose journey has taken in the correction.
	// For other characters the mark stays as it was.
	bJustTeleported &= !IsOnJourney;
}

void UKRCharacterMovementComponent::MoveSmooth( const FVector& inVelocity, const float deltaSeconds, FStepDownResult* out_stepDownResult )
{
	// On a ride, the direction comes from the data of the pipe or wire, so the given velocity and
	// the step down result are not used.
	if( IsInHyperPipe() )
	{
		PhysPipe( deltaSeconds );
	}
	else if( IsOnZipline() )
	{
		PhysZipline( deltaSeconds );
	}
	else
	{
		Super::MoveSmooth( inVelocity, deltaSeconds, out_stepDownResult );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The view

void UKRCharacterMovementComponent::SendViewToServer()
{
	if( const APlayerController* const Player = mKRCharacterOwner ? mKRCharacterOwner->GetController<APlayerController>() : nullptr )
	{
		FVector Location;
		FRotator Rotation;
		Player->GetPlayerViewPoint( Location, Rotation );
		Server_SetView( Location, Rotation );
	}
}

// The engine disconnects a client whose call fails validation, so a NaN or an infinite number
// never gets as far as the camera.
bool UKRCharacterMovementComponent::Server_SetView_Validate( FVector location, FRotator rotation ) { return AreNumbersFinite( location, rotation ); }

void UKRCharacterMovementComponent::Server_SetView_Implementation( FVector location, FRotator rotation )
{
	if( APlayerController* const Player = mKRCharacterOwner ? mKRCharacterOwner->GetController<APlayerController>() : nullptr )
	{
		// Each angle is squeezed into 16 bits, with the yaw in the upper half. A yaw of 90 degrees
		// becomes 0x4000 and a pitch of -45 becomes 0xE000, packed as 0x4000E000. The roll is not
		// sent on.
		const uint32 Pitch = FRotator::CompressAxisToShort( rotation.Pitch ), Yaw = FRotator::CompressAxisToShort( rotation.Yaw );
		Player->ServerUpdateCamera( location, int32( Yaw << 16 | Pitch ) );
	}
}
