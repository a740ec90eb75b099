/*
 * Declares the actor through which a sequence is placed in a level, with the asset and the
 * settings as editable properties and the playback left to the player.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "LevelSequencePlayer.h"
#include "LevelSequenceActor.generated.h"

class ULevelSequence;

/** Owns the player of a level sequence, and advances it in each tick. */
UCLASS(hideCategories=(Rendering, Physics, HLOD, Activation, Input))
class LEVELSEQUENCE_API ALevelSequenceActor : public AActor
{
	GENERATED_BODY()

public:
	ALevelSequenceActor(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/* The player copies these when it is initialized, so a later change has no effect before the
	   next initialization. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Playback)
	FMovieSceneSequencePlaybackSettings PlaybackSettings;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=General)
	TObjectPtr<ULevelSequence> LevelSequenceAsset;

	ULevelSequencePlayer* GetSequencePlayer() const { return SequencePlayer; }
	/* Ignored while the player is playing. */
	void SetSequence(ULevelSequence* InSequence);

	virtual void PostInitializeComponents() override;
	virtual void Tick(float DeltaSeconds) override;

private:
	UPROPERTY(Instanced, Transient, BlueprintReadOnly, Category=Playback, meta=(AllowPrivateAccess="true"))
	TObjectPtr<ULevelSequencePlayer> SequencePlayer;
};
