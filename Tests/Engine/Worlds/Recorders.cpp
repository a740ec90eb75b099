/*
 * Writes the steps in the life of actors, components and the game mode into one list, so that
 * tests can check the order in which the engine calls them. The overrides call Super and add a
 * line, and where the line stands relative to Super decides whether it comes before or after the
 * steps that Super causes. Hooks set by a test run at the end of their step. The world settings
 * and the game mode also spawn actors while the world starts, which gives the tests actors from
 * several stages of the start.
 */
#include "Recorders.h"

#include "Engine/World.h"
#include "GameFramework/PlayerState.h"
#include "Kismet/GameplayStatics.h"

#include <gtest/gtest.h>

// Shared by all worlds and tests of the process. A test that relies on the content has to reset it
// first.
TArray<FString> FRecord::Events;

int32 FRecord::Find(const TCHAR* Event)
{
	const int32 Index = Events.Find(Event);
	if (Index != INDEX_NONE)
	{
		// The first and the last occurrence differ if the event is there more than once. The
		// failure does not stop the test, and the first place is still returned.
		EXPECT_EQ(Events.FindLast(Event), Index) << "happened twice";
	}
	return Index;
}

URecorderComponent::URecorderComponent()
{
	// Without this flag the engine skips InitializeComponent and its line would be missing.
	bWantsInitializeComponent = true;
	PrimaryComponentTick.bCanEverTick = true;
	// Ticks are recorded once a test switches them on, so they do not flood the list otherwise.
	PrimaryComponentTick.bStartWithTickEnabled = false;
}

void URecorderComponent::OnRegister()
{
	Super::OnRegister();
	if (InRegister)
	{
		// Comes after Super, when the registration is done, and may go as far as destroying the
		// owner.
		InRegister();
	}
}

void URecorderComponent::InitializeComponent()
{
	Super::InitializeComponent();
	FRecord::Add(GetOwner(), TEXT("component initialised"));
}

void URecorderComponent::BeginPlay()
{
	Super::BeginPlay();
	FRecord::Add(GetOwner(), TEXT("component begins play"));
}

void URecorderComponent::EndPlay(const EEndPlayReason::Type EndPlayReason)
{
	FRecord::Add(GetOwner(), TEXT("component ends play"));
	Super::EndPlay(EndPlayReason);
}

void URecorderComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	FRecord::Add(GetOwner(), TEXT("component ticks"));
}

ARecorder::ARecorder()
{
	PrimaryActorTick.bCanEverTick = true;
	Part = CreateDefaultSubobject<URecorderComponent>(TEXT("Part"));
	RootComponent = Part;
}

void ARecorder::PostLoad()
{
	Super::PostLoad();
	FRecord::Add(this, TEXT("loaded"));
}

void ARecorder::PostActorCreated()
{
	Super::PostActorCreated();
	FRecord::Add(this, TEXT("created"));
}

void ARecorder::OnConstruction(const FTransform& Transform)
{
	Super::OnConstruction(Transform);
	FRecord::Add(this, TEXT("constructed"));
}

void ARecorder::PreInitializeComponents()
{
	Super::PreInitializeComponents();
	FRecord::Add(this, TEXT("pre-initialised"));
	if (InPreInitialize)
	{
		InPreInitialize();
	}
}

void ARecorder::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	FRecord::Add(this, TEXT("initialised"));
}

void ARecorder::BeginPlay()
{
	// The components begin play within Super, so their lines come before the actor's own.
	Super::BeginPlay();
	// Copied before the hook runs, so the copy shows what the actor was given from outside.
	ValueAtBeginPlay = Value;
	FRecord::Add(this, TEXT("begins play"));
	if (InBeginPlay)
	{
		InBeginPlay();
	}
}

void ARecorder::EndPlay(const EEndPlayReason::Type EndPlayReason)
{
	// Written before Super, and thus before the lines of the components. The number is the value
	// of EEndPlayReason.
	FRecord::Events.Add(FString::Printf(TEXT("%s ends play: %d"), *GetName(), int32(EndPlayReason)));
	Super::EndPlay(EndPlayReason);
}

void ARecorder::Tick(float DeltaSeconds)
{
	Super::Tick(DeltaSeconds);
	// Counted before the hook, so a tick in which the actor destroys itself counts too.
	++NumTicks;
	LastDelta = DeltaSeconds;
	if (bRecordTicks)
	{
		FRecord::Add(this, TEXT("ticks"));
	}
	if (InTick)
	{
		InTick();
	}
}

void ARecorderWorldSettings::PreInitializeComponents()
{
	Super::PreInitializeComponents();
	// Levels that are streamed in have world settings as well. Without this check each of them
	// would try to spawn another EarlySubsystem.
	if (GetLevel()->IsPersistentLevel())
	{
		FRecord::Add(this, TEXT("pre-initialised"));
		FActorSpawnParameters Params;
		Params.Name = TEXT("EarlySubsystem");
		Params.Owner = this;
		GetWorld()->SpawnActor<ARecorder>(Params);
	}
}

ARecorderGameMode::ARecorderGameMode() { PlayerStateClass = APlayerState::StaticClass(); }

void ARecorderGameMode::InitGame(const FString& MapName, const FString& Options, FString& ErrorMessage)
{
	Super::InitGame(MapName, Options, ErrorMessage);
	// Read by ReadyToStartMatch_Implementation, so it has to be set before the match is first
	// asked to start.
	bStartsByItself = !UGameplayStatics::HasOption(Options, TEXT("Wait"));
	FRecord::Events.Add(TEXT("InitGame"));
}

void ARecorderGameMode::InitGameState()
{
	Super::InitGameState();
	FRecord::Events.Add(TEXT("InitGameState"));
	FActorSpawnParameters Params;
	Params.Name = TEXT("LateSubsystem");
	GetWorld()->SpawnActor<ARecorder>(Params);

	// A save brings one actor back and gives it and a placed one their values.
	Params.Name = TEXT("Restored");
	// The actor is initialised within SpawnActor and gets its value afterwards. That is still in
	// time for BeginPlay, as the world has not begun to play.
	GetWorld()->SpawnActor<ARecorder>(Params)->Value = 7;
	for (AActor* Actor : GetLevel()->Actors)
	{
		// The list may contain null, for which Cast returns null. It covers the level of the game
		// mode alone, not the levels beside it.
		if (ARecorder* Recorder = Cast<ARecorder>(Actor); Recorder && Recorder->GetName() == TEXT("Placed"))
		{
			Recorder->Value = 8;
		}
	}
	FRecord::Events.Add(TEXT("save restored"));
}
