#pragma once

#include "Equipment/KRBoomBoxTypes.h"
#include "Resources/KRTapeData.h"
#include "UObject/Interface.h"
#include "KRBoomboxListenerInterface.generated.h"

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRBoomboxListenerInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by objects that show what a music player does, such as its menu. They register with AKRBoomBoxPlayer::RegisterStateListener. */
class TESSELLARIS_API IKRBoomboxListenerInterface
{
	GENERATED_BODY()

public:
	/** The volume is from 0 to 1. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "BoomBox" )
	void AudioVolumeChanged( float volume );
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "BoomBox" )
	void BoomBoxModeChanged( EBoomBoxMode newMode );
	/** Without a song, the song is empty. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "BoomBox" )
	void CurrentSongChanged( const FSongData& currentSong, int32 index );
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "BoomBox" )
	void CurrentTapeChanged( TSubclassOf<UKRTapeData> currentTape );
	/** Both are in seconds, and 0 without a song. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "BoomBox" )
	void PlaybackPositionUpdate( float currentPosition, float totalDuration );
	/** The state is a combination of EBoomBoxPlaybackStateBitfield. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "BoomBox" )
	void PlaybackStateChanged( int32 newState );
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "BoomBox" )
	void RepeatModeChanged( EBoomBoxRepeatMode newMode );
};
