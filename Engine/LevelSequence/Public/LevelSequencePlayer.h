#pragma once

#include "MovieSceneSequencePlayer.h"
#include "LevelSequencePlayer.generated.h"

class ALevelSequenceActor;
class ULevelSequence;

/** Plays a level sequence in its world. */
UCLASS(BlueprintType)
class LEVELSEQUENCE_API ULevelSequencePlayer : public UMovieSceneSequencePlayer
{
	GENERATED_BODY()

public:
	/** Spawns an actor that owns the new player. Returns null, and sets OutActor to null, if there is no world or no sequence. */
	static ULevelSequencePlayer* CreateLevelSequencePlayer(
		UObject* WorldContextObject, ULevelSequence* LevelSequence, FMovieSceneSequencePlaybackSettings Settings, ALevelSequenceActor*& OutActor);

	void Initialize(ULevelSequence* InLevelSequence, const FMovieSceneSequencePlaybackSettings& InSettings);

private:
	UPROPERTY(Transient)
	TObjectPtr<ULevelSequence> Sequence;
};
