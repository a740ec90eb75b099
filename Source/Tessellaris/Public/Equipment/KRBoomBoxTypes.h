#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/ObjectMacros.h"
#include "KRBoomBoxTypes.generated.h"

class UKRTapeData;

/** Where a music player is. */
UENUM( BlueprintType )
enum class EBoomBoxMode : uint8
{
	Undefined,
	/** In the hands of its owner. */
	EquippedVisible,
	/** In an equipment slot, but not in the hands. */
	EquippedHidden,
	/** Put down. */
	Static,
};

/** What a music player does at the end of a song. */
UENUM( BlueprintType )
enum class EBoomBoxRepeatMode : uint8
{
	/** Plays the next song, and stops after the last one. */
	NoRepeat,
	/** Plays the next song, and the first one after the last. */
	RepeatTape,
	RepeatSong,
};

/** The bits of FBoomBoxPlayerState::mPlaybackState. A song sounds only while all three are set. */
UENUM( BlueprintType )
enum class EBoomBoxPlaybackStateBitfield : uint8
{
	NotPlaying = 0,
	/** A player has pressed play. */
	PlaybackEnabled = 1,
	/** The music player lies in an equipment slot or has been put down. */
	PlaybackAllowedByEquipmentStatus = 2,
	/** The owner is controlled, or has put the music player down. */
	PlaybackAllowedByPawnPossessedStatus = 4,
	MayActuallyPlay = 7,
};

/** What a player can do with a music player that he looks at. */
UENUM( BlueprintType )
enum class EBoomBoxPickupButtonState : uint8
{
	EHideButton,
	EEquipBoomBox,
	EPickUpBoomBox,
	ENoRoomForBoomBox,
};

/** What a music player plays. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FBoomBoxPlayerState
{
	GENERATED_BODY()

	bool HasFlag( EBoomBoxPlaybackStateBitfield flag ) const { return ( mPlaybackState & int32( flag ) ) == int32( flag ); }
	void SetFlag( EBoomBoxPlaybackStateBitfield flag, bool set ) { mPlaybackState = set ? mPlaybackState | int32( flag ) : mPlaybackState & ~int32( flag ); }

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	TSubclassOf<UKRTapeData> mCurrentTape;

	/** An index in the tape's playlist. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	int32 mCurrentSongIx = INDEX_NONE;

	/** The position in the song, in milliseconds. While the song plays, it is the position at the last refresh. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	int32 mSongOffsetMS = 0;

	/** From 0 to 1. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	float mVolume = 1.f;

	/** A combination of EBoomBoxPlaybackStateBitfield. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	int32 mPlaybackState = 0;
};

/** What the item of a music player keeps. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRBoomBoxItemState
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	TSubclassOf<UKRTapeData> CurrentTape;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	int32 CurrentSongIndex = INDEX_NONE;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	int32 SongOffsetMS = 0;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	float Volume = 1.f;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "BoomBox" )
	EBoomBoxRepeatMode RepeatMode = EBoomBoxRepeatMode::RepeatTape;
};
