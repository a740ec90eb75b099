#pragma once

#include "CoreMinimal.h"
#include "Misc/FrameTime.h"
#include "UObject/ObjectMacros.h"
#include "UObject/WeakObjectPtrTemplates.h"
#include "KRSequence.generated.h"

class APawn;
class APlayerController;

/** The base of the keys of a sequence. */
USTRUCT( BlueprintType )
struct FKRSequenceKeyFrame
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Sequence" )
	FFrameTime KeyFrameTime;

	bool bIsSet = false;
};

/** The value of one channel at the time of its section. */
USTRUCT( BlueprintType )
struct FKRSequenceFloatKeyFrame : public FKRSequenceKeyFrame
{
	GENERATED_BODY()

	float Value = 0.f;
};

/** The keys that all channels of a track have at one time. */
USTRUCT( BlueprintType )
struct FKRSequenceSection
{
	GENERATED_BODY()

	FFrameTime SectionTime;
};

USTRUCT( BlueprintType )
struct FKRSequenceFloatSection : public FKRSequenceSection
{
	GENERATED_BODY()

	FKRSequenceFloatKeyFrame Key;
};

USTRUCT( BlueprintType )
struct FKRSequenceVectorSection : public FKRSequenceSection
{
	GENERATED_BODY()

	FKRSequenceFloatKeyFrame X;
	FKRSequenceFloatKeyFrame Y;
	FKRSequenceFloatKeyFrame Z;
};

USTRUCT( BlueprintType )
struct FKRSequenceTrack
{
	GENERATED_BODY()
};

USTRUCT( BlueprintType )
struct FKRSequenceFloatTrack : public FKRSequenceTrack
{
	GENERATED_BODY()

	/** In the order of their times, of which no two are equal. */
	TArray<FKRSequenceFloatSection> Sections;
};

USTRUCT( BlueprintType )
struct FKRSequenceVectorTrack : public FKRSequenceTrack
{
	GENERATED_BODY()

	/** In the order of their times, of which no two are equal. */
	TArray<FKRSequenceVectorSection> Sections;
};

/**
 * A short camera flight: keys of a player's location, view rotation and field of view, and their playback on his pawn.
 *
 * A sequence runs at 30 frames per second. Between two keys, the values are interpolated; before the first of several keys, a track has no value.
 */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRSequence
{
	GENERATED_BODY()

	static float ToSeconds( FFrameTime frameTime );

	// --- Keys. One that is added replaces the key with exactly the same time ---

	void AddLocationKey( FFrameTime frameTime, const FVector& location );
	void AddRotationKey( FFrameTime frameTime, const FRotator& rotation );
	void AddFOVKey( FFrameTime frameTime, float fov );
	void RemoveLocationKey( FFrameTime frameTime );
	void RemoveRotationKey( FFrameTime frameTime );
	void RemoveFOVKey( FFrameTime frameTime );

	// --- Values, by the time in seconds. These return false, and leave the output alone, if the track has none at that time ---

	bool EvaluateLocation( float time, FVector& out_location ) const;
	/** Turns by the shortest way from one key to the next. */
	bool EvaluateRotation( float time, FRotator& out_rotation ) const;
	bool EvaluateFOV( float time, float& out_fov ) const;

	// --- Playback. It needs a pawn with a player controller ---

	/** Plays from the beginning. Does nothing without any key, or if the sequence ends at frame 0. */
	void Play( APawn* pawn );
	/** Applies the frame that follows after this time, and returns its time in seconds. The last frame ends the playback. */
	float Advance( float deltaSeconds );
	/** Ends a playback where it is, and gives the player his input back. */
	void Stop();

	/** Applies the frame to the pawn and its player, and outputs where that leaves them. Returns false without a player controller. */
	bool EvaluateFrame( APawn* pawn, FFrameTime frameTime, FVector& out_location, FRotator& out_rotation, float& out_fov );
	/** Outputs what EvaluateFrame would, and applies nothing. */
	bool EvaluateFrameDry( APawn* pawn, FFrameTime frameTime, FVector& out_location, FRotator& out_rotation, float& out_fov );

	/** Appends a line each for the first and the last frame. */
	void GetDebugStrings( TArray<FString>& out_lines ) const;

	FKRSequenceVectorTrack LocationTrack;
	/** X is the roll, Y the pitch and Z the yaw, in degrees. */
	FKRSequenceVectorTrack RotationTrack;
	/** In degrees. */
	FKRSequenceFloatTrack FOVTrack;

	/** Bounds the cursor of the sequencer. A playback starts at frame 0 in any case. */
	FFrameTime SequenceStart = 0;
	FFrameTime SequenceEnd = 150;

	/** Whom the last playback or evaluation has moved. */
	TWeakObjectPtr<APawn> Pawn;
	TWeakObjectPtr<APlayerController> PlayerController;

	bool bIsPlaying = false;
	/** Both in seconds. */
	float CurrentTime = 0.f;
	float EndTime = 0.f;

private:
	/** Returns whether the pawn has a player controller. */
	bool SetPawn( APawn* pawn );
	void ApplyFrameToPlayer( float time );
	void SetCinematicMode( bool isCinematic );
};
