/*
 * Connects an actor in the world to the player of its sequence. The actor keeps the asset and the
 * settings, hands both to the player once its components are initialized, and then passes on the
 * time of each tick. The player takes the length and the frame rate from the asset and leaves the
 * playback to its base class.
 */
#include "LevelSequenceActor.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "LevelSequence.h"

ALevelSequenceActor::ALevelSequenceActor(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	PrimaryActorTick.bCanEverTick = true;
	SequencePlayer = CreateDefaultSubobject<ULevelSequencePlayer>(TEXT("AnimationPlayer"));
}

void ALevelSequenceActor::SetSequence(ULevelSequence* InSequence)
{
	// While a sequence plays, the call changes nothing, and the old asset stays.
	if (!SequencePlayer->IsPlaying())
	{
		LevelSequenceAsset = InSequence;
		SequencePlayer->Initialize(InSequence, PlaybackSettings);
	}
}

void ALevelSequenceActor::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	if (LevelSequenceAsset)
	{
		SequencePlayer->Initialize(LevelSequenceAsset, PlaybackSettings);
	}
}

void ALevelSequenceActor::Tick(float DeltaSeconds)
{
	Super::Tick(DeltaSeconds);
	SequencePlayer->Update(DeltaSeconds);
}

void ULevelSequencePlayer::Initialize(ULevelSequence* InLevelSequence, const FMovieSceneSequencePlaybackSettings& InSettings)
{
	Sequence = InLevelSequence;
	if (Sequence)
	{
		// A frame rate of 0 or less becomes 1, so that the rate stays valid.
		InitializePlayer(Sequence->Duration, FFrameRate(FMath::Max(1, Sequence->FramesPerSecond), 1), InSettings);
	}
}

ULevelSequencePlayer* ULevelSequencePlayer::CreateLevelSequencePlayer(
	UObject* WorldContextObject, ULevelSequence* LevelSequence, FMovieSceneSequencePlaybackSettings Settings, ALevelSequenceActor*& OutActor)
{
	OutActor = nullptr;
	UWorld* World = GEngine->GetWorldFromContextObject(WorldContextObject, EGetWorldErrorMode::LogAndReturnNull);
	if (!World || !LevelSequence)
	{
		return nullptr;
	}
	// Spawning is deferred because PostInitializeComponents reads the asset and the settings. Both
	// must be set before FinishSpawning, or the player would not be initialized with them.
	OutActor = World->SpawnActorDeferred<ALevelSequenceActor>(ALevelSequenceActor::StaticClass(), FTransform::Identity);
	if (!OutActor)
	{
		return nullptr;
	}
	OutActor->PlaybackSettings = Settings;
	OutActor->LevelSequenceAsset = LevelSequence;
	OutActor->FinishSpawning(FTransform::Identity);
	return OutActor->GetSequencePlayer();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(LevelSequenceActor)
#include UE_INLINE_GENERATED_CPP_BY_NAME(LevelSequencePlayer)
