/*
 * Moves a player's pawn, view and camera along tracks of timed keys. Adding a key keeps its track
 * sorted with one section for each time, and evaluation relies on that order to blend between
 * neighbours. Play takes hold of a pawn and its controller and turns cinematic mode on, and the
 * caller then passes the elapsed time to Advance until the end is reached. Playback ends through
 * Stop, which gives the player his input back. Single frames can be asked for without playing:
 * EvaluateFrame moves the player there, and EvaluateFrameDry leaves him where he is.
 */
#include "Player/KRSequence.h"

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterPlayer.h"
#include "GameFramework/PawnMovementComponent.h"
#include "GameFramework/PlayerController.h"
#include "Misc/FrameRate.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSequence )

// Keys are kept in frames at a fixed 30 per second, so frame 45 is 1.5 seconds. Another rate would
// change the speed of every existing sequence.
float FKRSequence::ToSeconds( FFrameTime frameTime )
{
	constexpr FFrameRate Rate( 30, 1 );
	return float( Rate.AsSeconds( frameTime ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Keys

static FKRSequenceFloatKeyFrame MakeSequenceKey( FFrameTime frameTime, double value )
{
	FKRSequenceFloatKeyFrame Key;
	Key.KeyFrameTime = frameTime;
	Key.bIsSet = true;
	Key.Value = float( value );
	return Key;
}

template<class TSection> static void AddSequenceSection( TArray<TSection>& sections, TSection section )
{
	// Finds the first section at or after the new time. With sections at 0, 30 and 60, a new one
	// at 45 goes in at index 2, and a new one at 30 replaces index 1. Without such a section the
	// new one goes to the end.
	const int32 Index = sections.IndexOfByPredicate( [ & ]( const TSection& other ) { return other.SectionTime >= section.SectionTime; } );
	if( Index != INDEX_NONE && sections[ Index ].SectionTime == section.SectionTime )
	{
		sections[ Index ] = MoveTemp( section );
	}
	else
	{
		sections.Insert( MoveTemp( section ), Index == INDEX_NONE ? sections.Num() : Index );
	}
}

static void AddSequenceVector( FKRSequenceVectorTrack& track, FFrameTime frameTime, const FVector& value )
{
	FKRSequenceVectorSection Section;
	Section.SectionTime = frameTime;
	Section.X = MakeSequenceKey( frameTime, value.X );
	Section.Y = MakeSequenceKey( frameTime, value.Y );
	Section.Z = MakeSequenceKey( frameTime, value.Z );
	AddSequenceSection( track.Sections, Section );
}

template<class TTrack> static void RemoveSequenceSections( TTrack& track, FFrameTime frameTime )
{
	// The time must match exactly, with its fraction of a frame: 30.5 does not remove a key at 30.
	// The predicate takes the base section, so it serves vector and float tracks alike.
	track.Sections.RemoveAll( [ frameTime ]( const FKRSequenceSection& section ) { return section.SectionTime == frameTime; } );
}

void FKRSequence::AddLocationKey( FFrameTime frameTime, const FVector& location ) { AddSequenceVector( LocationTrack, frameTime, location ); }

void FKRSequence::AddRotationKey( FFrameTime frameTime, const FRotator& rotation )
{
	// X, Y and Z hold roll, pitch and yaw. EvaluateRotation must unpack them in the same order.
	AddSequenceVector( RotationTrack, frameTime, FVector( rotation.Roll, rotation.Pitch, rotation.Yaw ) );
}

void FKRSequence::AddFOVKey( FFrameTime frameTime, float fov )
{
	FKRSequenceFloatSection Section;
	Section.SectionTime = frameTime;
	Section.Key = MakeSequenceKey( frameTime, fov );
	AddSequenceSection( FOVTrack.Sections, Section );
}

void FKRSequence::RemoveLocationKey( FFrameTime frameTime ) { RemoveSequenceSections( LocationTrack, frameTime ); }

void FKRSequence::RemoveRotationKey( FFrameTime frameTime ) { RemoveSequenceSections( RotationTrack, frameTime ); }

void FKRSequence::RemoveFOVKey( FFrameTime frameTime ) { RemoveSequenceSections( FOVTrack, frameTime ); }

// ---------------------------------------------------------------------------------------------------------------------
// Values

/** Finds the sections around a time, and how far the time is from the first to the second. Returns false if the track has no value then. */
template<class TSection>
static bool FindSequenceSections( const TArray<TSection>& sections, float time, const TSection*& out_from, const TSection*& out_to, float& out_alpha )
{
	// This is the first section strictly later than the time, or INDEX_NONE from the last key
	// onwards.
	const int32 Next = sections.IndexOfByPredicate( [ time ]( const TSection& section ) { return FKRSequence::ToSeconds( section.SectionTime ) > time; } );
	// Before its first key a track has no value, but a track with a single key holds that value at
	// all times.
	if( sections.IsEmpty() || ( Next == 0 && sections.Num() > 1 ) )
	{
		return false;
	}
	// Both pointers start at one section, which covers a single key and the time after the last
	// key. They point into the array, so they must not be kept once it changes.
	out_from = out_to = &sections[ Next == INDEX_NONE ? sections.Num() - 1 : FMath::Max( Next - 1, 0 ) ];
	out_alpha = 0.f;
	// With keys at 1 and 3 seconds, a time of 1.5 makes Next 1 and the alpha 0.5 / 2 = 0.25.
	if( Next > 0 )
	{
		out_to = &sections[ Next ];
		const float FromTime = FKRSequence::ToSeconds( out_from->SectionTime );
		const float Length = FKRSequence::ToSeconds( out_to->SectionTime ) - FromTime;
		out_alpha = Length > UE_SMALL_NUMBER ? ( time - FromTime ) / Length : 0.f;
	}
	return true;
}

static float GetShortestSequenceTurn( float from, float to )
{
	// Fmod keeps the sign, so the next two lines bring the turn into the range above -180 up to
	// 180. From 350 to 10 it goes -340, then 20; from 10 to 350 it goes 340, then -20.
	const float Turn = FMath::Fmod( to - from, 360.f );
	const float Positive = Turn < 0.f ? Turn + 360.f : Turn;
	return Positive > 180.f ? Positive - 360.f : Positive;
}

bool FKRSequence::EvaluateLocation( float time, FVector& out_location ) const
{
	const FKRSequenceVectorSection* From;
	const FKRSequenceVectorSection* To;
	float Alpha;
	// On false the output stays untouched, which EvaluateFrameDry relies on. The other two tracks
	// behave alike.
	if( !FindSequenceSections( LocationTrack.Sections, time, From, To, Alpha ) )
	{
		return false;
	}
	out_location = FVector(
		FMath::Lerp( From->X.Value, To->X.Value, Alpha ), FMath::Lerp( From->Y.Value, To->Y.Value, Alpha ), FMath::Lerp( From->Z.Value, To->Z.Value, Alpha ) );
	return true;
}

bool FKRSequence::EvaluateRotation( float time, FRotator& out_rotation ) const
{
	const FKRSequenceVectorSection* From;
	const FKRSequenceVectorSection* To;
	float Alpha;
	if( !FindSequenceSections( RotationTrack.Sections, time, From, To, Alpha ) )
	{
		return false;
	}
	// A plain blend from 350 to 10 would swing through 180. This one passes 360 instead, and three
	// quarters of the way it gives 365, which is the same direction as 5.
	const auto Turn = [ Alpha ]( const FKRSequenceFloatKeyFrame& from, const FKRSequenceFloatKeyFrame& to )
	{ return from.Value + GetShortestSequenceTurn( from.Value, to.Value ) * Alpha; };
	out_rotation = FRotator( Turn( From->Y, To->Y ), Turn( From->Z, To->Z ), Turn( From->X, To->X ) );
	return true;
}

bool FKRSequence::EvaluateFOV( float time, float& out_fov ) const
{
	const FKRSequenceFloatSection* From;
	const FKRSequenceFloatSection* To;
	float Alpha;
	if( !FindSequenceSections( FOVTrack.Sections, time, From, To, Alpha ) )
	{
		return false;
	}
	out_fov = FMath::Lerp( From->Key.Value, To->Key.Value, Alpha );
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Playback

bool FKRSequence::SetPawn( APawn* pawn )
{
	// A pawn that is null or not led by a player controller is still stored, but the result is
	// false and callers must go no further.
	APlayerController* const NewController = pawn ? Cast<APlayerController>( pawn->GetController() ) : nullptr;
	if( NewController != PlayerController )
	{
		Stop(); // The other player needs his input again.
	}
	// Both members change only after Stop, which needs the old controller and the old pawn to
	// release them.
	Pawn = pawn;
	PlayerController = NewController;
	return NewController != nullptr;
}

void FKRSequence::SetCinematicMode( bool isCinematic )
{
	if( APlayerController* const Controller = PlayerController.Get() )
	{
		// The flags hide the player, leave the HUD alone, and block moving and turning. Switching
		// off must pass the same flags to undo what switching on did.
		Controller->SetCinematicMode( isCinematic, true, false, true, true );
	}
}

void FKRSequence::Play( APawn* pawn )
{
	Stop();
	// The times are reset before the tests, so after a refused start Advance returns 0 and not the
	// time of an earlier playback.
	CurrentTime = EndTime = 0.f;
	const bool HasKeys = !LocationTrack.Sections.IsEmpty() || !RotationTrack.Sections.IsEmpty() || !FOVTrack.Sections.IsEmpty();
	if( !SetPawn( pawn ) || !HasKeys || ToSeconds( SequenceEnd ) <= UE_SMALL_NUMBER )
	{
		return;
	}
	EndTime = ToSeconds( SequenceEnd );
	bIsPlaying = true;
	SetCinematicMode( true );
	// Shows the first frame at once instead of at the next tick. It needs bIsPlaying and EndTime
	// to be set, or Advance would return early or stop at time zero.
	Advance( 0.f );
}

void FKRSequence::Stop()
{
	// Cinematic mode is switched off only if this sequence has switched it on, so a second call
	// does nothing.
	if( bIsPlaying )
	{
		bIsPlaying = false;
		SetCinematicMode( false );
		if( AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( Pawn.Get() ) )
		{
			Character->UpdatePlayerVisibility(); // The controller shows its current pawn again. This one may be another.
		}
	}
}

float FKRSequence::Advance( float deltaSeconds )
{
	if( !bIsPlaying )
	{
		return CurrentTime;
	}
	if( !Pawn.IsValid() || !PlayerController.IsValid() || PlayerController->GetPawn() != Pawn.Get() )
	{
		Stop(); // The player has died, left his body or taken a seat, and needs his input again.
		return CurrentTime;
	}
	// The time never passes the end: 1.9 plus 0.25 with an end of 2 gives 2, so the last frame is
	// met exactly.
	CurrentTime = FMath::Min( CurrentTime + deltaSeconds, EndTime );
	if( CurrentTime >= EndTime )
	{
		Stop();
	}
	// The last frame is applied even after Stop, which leaves Pawn and PlayerController in place.
	ApplyFrameToPlayer( CurrentTime );
	return CurrentTime;
}

// Callers must have made sure that the pawn and the controller exist. A track without a value at
// this time leaves its part of the player as it is.
void FKRSequence::ApplyFrameToPlayer( float time )
{
	if( FVector Location; EvaluateLocation( time, Location ) )
	{
		Pawn->SetActorLocation( Location );
		if( UPawnMovementComponent* const Movement = Pawn->GetMovementComponent() )
		{
			Movement->StopMovementImmediately(); // The pawn would fall ever faster, sink below the track, and land deadly hard.
		}
	}
	if( FRotator Rotation; EvaluateRotation( time, Rotation ) )
	{
		PlayerController->SetControlRotation( Rotation );
	}
	if( float FOV; PlayerController->PlayerCameraManager && EvaluateFOV( time, FOV ) )
	{
		PlayerController->PlayerCameraManager->SetFOV( FOV );
	}
}

bool FKRSequence::EvaluateFrame( APawn* pawn, FFrameTime frameTime, FVector& out_location, FRotator& out_rotation, float& out_fov )
{
	if( !SetPawn( pawn ) )
	{
		return false;
	}
	ApplyFrameToPlayer( ToSeconds( frameTime ) );
	// The results are read back from the player, so they are also filled for tracks that have no
	// value.
	out_location = pawn->GetActorLocation();
	out_rotation = PlayerController->GetControlRotation();
	out_fov = PlayerController->PlayerCameraManager ? PlayerController->PlayerCameraManager->GetFOVAngle() : 0.f;
	return true;
}

bool FKRSequence::EvaluateFrameDry( APawn* pawn, FFrameTime frameTime, FVector& out_location, FRotator& out_rotation, float& out_fov )
{
	if( !SetPawn( pawn ) )
	{
		return false;
	}
	// The current state of the player is the fallback. The calls below overwrite only what their
	// tracks have a value for, so their results can be ignored.
	out_location = pawn->GetActorLocation();
	out_rotation = PlayerController->GetControlRotation();
	out_fov = PlayerController->PlayerCameraManager ? PlayerController->PlayerCameraManager->GetFOVAngle() : 0.f;
	const float Time = ToSeconds( frameTime );
	EvaluateLocation( Time, out_location );
	EvaluateRotation( Time, out_rotation );
	EvaluateFOV( Time, out_fov );
	return true;
}

void FKRSequence::GetDebugStrings( TArray<FString>& out_lines ) const
{
	// Only the whole frame is printed, so 90.5 appears as 90. The lines are added to those already
	// in the array.
	out_lines.Add( FString::Printf( TEXT( "SequenceStart: %d\n" ), SequenceStart.FrameNumber.Value ) );
	out_lines.Add( FString::Printf( TEXT( "SequenceEnd: %d\n" ), SequenceEnd.FrameNumber.Value ) );
}
