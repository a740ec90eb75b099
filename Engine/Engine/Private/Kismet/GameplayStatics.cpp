#include "Kismet/GameplayStatics.h"

#include "Engine/DamageEvents.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/Character.h"
#include "GameFramework/DamageType.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/WorldSettings.h"

namespace
{
	UWorld* FindWorld(const UObject* Context)
	{
		return GEngine ? GEngine->GetWorldFromContextObject(Context, EGetWorldErrorMode::LogAndReturnNull) : Context ? Context->GetWorld() : nullptr;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Game and players

UGameInstance* UGameplayStatics::GetGameInstance(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetGameInstance() : nullptr;
}

AGameModeBase* UGameplayStatics::GetGameMode(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetAuthGameMode() : nullptr;
}

AGameStateBase* UGameplayStatics::GetGameState(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetGameState() : nullptr;
}

APlayerController* UGameplayStatics::GetPlayerController(const UObject* WorldContextObject, int32 PlayerIndex)
{
	if (const UWorld* World = FindWorld(WorldContextObject))
	{
		int32 Index = 0;
		for (FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It)
		{
			if (Index++ == PlayerIndex)
			{
				return It->Get();
			}
		}
	}
	return nullptr;
}

APawn* UGameplayStatics::GetPlayerPawn(const UObject* WorldContextObject, int32 PlayerIndex)
{
	const APlayerController* Controller = GetPlayerController(WorldContextObject, PlayerIndex);
	return Controller ? Controller->GetPawnOrSpectator() : nullptr;
}

ACharacter* UGameplayStatics::GetPlayerCharacter(const UObject* WorldContextObject, int32 PlayerIndex)
{
	const APlayerController* Controller = GetPlayerController(WorldContextObject, PlayerIndex);
	return Controller ? Cast<ACharacter>(Controller->GetPawn()) : nullptr;
}

APlayerState* UGameplayStatics::GetPlayerState(const UObject* WorldContextObject, int32 PlayerStateIndex)
{
	const AGameStateBase* GameState = GetGameState(WorldContextObject);
	return GameState && GameState->PlayerArray.IsValidIndex(PlayerStateIndex) ? GameState->PlayerArray[PlayerStateIndex].Get() : nullptr;
}

int32 UGameplayStatics::GetNumPlayerStates(const UObject* WorldContextObject)
{
	const AGameStateBase* GameState = GetGameState(WorldContextObject);
	return GameState ? GameState->PlayerArray.Num() : 0;
}

int32 UGameplayStatics::GetNumPlayerControllers(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetNumPlayerControllers() : 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Time

double UGameplayStatics::GetTimeSeconds(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetTimeSeconds() : 0.0;
}

double UGameplayStatics::GetUnpausedTimeSeconds(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetUnpausedTimeSeconds() : 0.0;
}

double UGameplayStatics::GetRealTimeSeconds(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetRealTimeSeconds() : 0.0;
}

double UGameplayStatics::GetWorldDeltaSeconds(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetDeltaSeconds() : 0.0;
}

float UGameplayStatics::GetGlobalTimeDilation(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetWorldSettings()->TimeDilation : 1.f;
}

void UGameplayStatics::SetGlobalTimeDilation(const UObject* WorldContextObject, float TimeDilation)
{
	if (const UWorld* World = FindWorld(WorldContextObject))
	{
		World->GetWorldSettings()->SetTimeDilation(TimeDilation);
	}
}

bool UGameplayStatics::SetGamePaused(const UObject* WorldContextObject, bool bPaused)
{
	APlayerController* Controller = GetPlayerController(WorldContextObject, 0);
	return Controller && Controller->SetPause(bPaused);
}

bool UGameplayStatics::IsGamePaused(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World && World->IsPaused();
}

// ---------------------------------------------------------------------------------------------------------------------
// Actors

AActor* UGameplayStatics::GetActorOfClass(const UObject* WorldContextObject, TSubclassOf<AActor> ActorClass)
{
	const UWorld* World = ActorClass ? FindWorld(WorldContextObject) : nullptr;
	const TActorIterator<AActor> It(World, ActorClass);
	return *It;
}

void UGameplayStatics::GetAllActorsOfClass(const UObject* WorldContextObject, TSubclassOf<AActor> ActorClass, TArray<AActor*>& OutActors)
{
	OutActors.Reset();
	for (TActorIterator<AActor> It(ActorClass ? FindWorld(WorldContextObject) : nullptr, ActorClass); It; ++It)
	{
		OutActors.Add(*It);
	}
}

void UGameplayStatics::GetAllActorsWithTag(const UObject* WorldContextObject, FName Tag, TArray<AActor*>& OutActors)
{
	GetAllActorsOfClassWithTag(WorldContextObject, AActor::StaticClass(), Tag, OutActors);
}

void UGameplayStatics::GetAllActorsOfClassWithTag(const UObject* WorldContextObject, TSubclassOf<AActor> ActorClass, FName Tag, TArray<AActor*>& OutActors)
{
	GetAllActorsOfClass(WorldContextObject, ActorClass, OutActors);
	OutActors.RemoveAll([Tag](const AActor* Actor) { return !Actor->ActorHasTag(Tag); });
}

void UGameplayStatics::GetAllActorsWithInterface(const UObject* WorldContextObject, TSubclassOf<UInterface> Interface, TArray<AActor*>& OutActors)
{
	GetAllActorsOfClass(WorldContextObject, AActor::StaticClass(), OutActors);
	OutActors.RemoveAll([&Interface](const AActor* Actor) { return !Interface || !Actor->GetClass()->ImplementsInterface(Interface); });
}

AActor* UGameplayStatics::BeginDeferredActorSpawnFromClass(const UObject* WorldContextObject, TSubclassOf<AActor> ActorClass, const FTransform& SpawnTransform,
	ESpawnActorCollisionHandlingMethod CollisionHandlingOverride, AActor* Owner, ESpawnActorScaleMethod TransformScaleMethod)
{
	UWorld* World = FindWorld(WorldContextObject);
	return World && ActorClass ? World->SpawnActorDeferred<AActor>(ActorClass, SpawnTransform, Owner, nullptr, CollisionHandlingOverride, TransformScaleMethod)
							   : nullptr;
}

AActor* UGameplayStatics::FinishSpawningActor(AActor* Actor, const FTransform& SpawnTransform, ESpawnActorScaleMethod TransformScaleMethod)
{
	if (Actor)
	{
		Actor->FinishSpawning(SpawnTransform);
	}
	return Actor;
}

UObject* UGameplayStatics::SpawnObject(TSubclassOf<UObject> ObjectClass, UObject* Outer)
{
	return ObjectClass && Outer && !ObjectClass->HasAnyClassFlags(CLASS_Abstract) && !ObjectClass->IsChildOf(AActor::StaticClass())
		? NewObject<UObject>(Outer, ObjectClass)
		: nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Damage

float UGameplayStatics::ApplyDamage(
	AActor* DamagedActor, float BaseDamage, AController* EventInstigator, AActor* DamageCauser, TSubclassOf<UDamageType> DamageTypeClass)
{
	if (!DamagedActor || BaseDamage == 0.f)
	{
		return 0.f;
	}
	const FDamageEvent Event(DamageTypeClass ? DamageTypeClass : TSubclassOf<UDamageType>(UDamageType::StaticClass()));
	return DamagedActor->TakeDamage(BaseDamage, Event, EventInstigator, DamageCauser);
}

float UGameplayStatics::ApplyPointDamage(AActor* DamagedActor, float BaseDamage, const FVector& HitFromDirection, const FHitResult& HitInfo,
	AController* EventInstigator, AActor* DamageCauser, TSubclassOf<UDamageType> DamageTypeClass)
{
	if (!DamagedActor || BaseDamage == 0.f)
	{
		return 0.f;
	}
	const FPointDamageEvent Event(
		BaseDamage, HitInfo, HitFromDirection, DamageTypeClass ? DamageTypeClass : TSubclassOf<UDamageType>(UDamageType::StaticClass()));
	return DamagedActor->TakeDamage(BaseDamage, Event, EventInstigator, DamageCauser);
}

// ---------------------------------------------------------------------------------------------------------------------
// Levels and travel

void UGameplayStatics::OpenLevel(const UObject* WorldContextObject, FName LevelName, bool bAbsolute, FString Options)
{
	if (UWorld* World = FindWorld(WorldContextObject))
	{
		FString URL = LevelName.ToString();
		if (!Options.IsEmpty())
		{
			URL += (Options.StartsWith(TEXT("?")) ? TEXT("") : TEXT("?")) + Options;
		}
		GEngine->SetClientTravel(World, *URL, bAbsolute ? TRAVEL_Absolute : TRAVEL_Relative);
	}
}

FString UGameplayStatics::GetCurrentLevelName(const UObject* WorldContextObject, bool bRemovePrefixString)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return !World ? FString() : bRemovePrefixString ? UWorld::RemovePIEPrefix(World->GetMapName()) : World->GetMapName();
}

ULevelStreaming* UGameplayStatics::GetStreamingLevel(const UObject* WorldContextObject, FName PackageName)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetLevelStreamingForPackageName(PackageName) : nullptr;
}

void UGameplayStatics::LoadStreamLevel(const UObject* WorldContextObject, FName LevelName, bool bMakeVisibleAfterLoad, bool bShouldBlockOnLoad)
{
	if (ULevelStreaming* Level = GetStreamingLevel(WorldContextObject, LevelName))
	{
		Level->SetShouldBeLoaded(true);
		Level->SetShouldBeVisible(Level->GetShouldBeVisibleFlag() || bMakeVisibleAfterLoad);
		Level->bShouldBlockOnLoad = bShouldBlockOnLoad;
	}
}

void UGameplayStatics::UnloadStreamLevel(const UObject* WorldContextObject, FName LevelName, bool bShouldBlockOnUnload)
{
	if (ULevelStreaming* Level = GetStreamingLevel(WorldContextObject, LevelName))
	{
		Level->SetShouldBeLoaded(false);
		Level->SetShouldBeVisible(false);
		Level->bShouldBlockOnUnload = bShouldBlockOnUnload;
	}
}

void UGameplayStatics::FlushLevelStreaming(const UObject* WorldContextObject)
{
	if (UWorld* World = FindWorld(WorldContextObject))
	{
		World->FlushLevelStreaming();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// URL options

bool UGameplayStatics::GrabOption(FString& Options, FString& ResultString)
{
	if (!Options.StartsWith(TEXT("?")))
	{
		return false;
	}
	const int32 End = Options.Find(TEXT("?"), ESearchCase::CaseSensitive, ESearchDir::FromStart, 1);
	ResultString = End == INDEX_NONE ? Options.Mid(1) : Options.Mid(1, End - 1);
	Options = End == INDEX_NONE ? FString() : Options.Mid(End);
	return true;
}

void UGameplayStatics::GetKeyValue(const FString& Pair, FString& Key, FString& Value)
{
	const int32 Equals = Pair.Find(TEXT("="), ESearchCase::CaseSensitive);
	const FString Whole = Pair;
	Key = Equals == INDEX_NONE ? Whole : Whole.Left(Equals);
	Value = Equals == INDEX_NONE ? FString() : Whole.Mid(Equals + 1);
}

FString UGameplayStatics::ParseOption(FString Options, const FString& Key)
{
	FString Pair, PairKey, PairValue;
	while (GrabOption(Options, Pair))
	{
		GetKeyValue(Pair, PairKey, PairValue);
		if (PairKey.Equals(Key, ESearchCase::IgnoreCase))
		{
			return PairValue;
		}
	}
	return FString();
}

bool UGameplayStatics::HasOption(FString Options, const FString& InKey)
{
	FString Pair, PairKey, PairValue;
	while (GrabOption(Options, Pair))
	{
		GetKeyValue(Pair, PairKey, PairValue);
		if (PairKey.Equals(InKey, ESearchCase::IgnoreCase))
		{
			return true;
		}
	}
	return false;
}

int32 UGameplayStatics::GetIntOption(const FString& Options, const FString& Key, int32 DefaultValue)
{
	const FString Value = ParseOption(Options, Key);
	return Value.IsEmpty() ? DefaultValue : FCString::Atoi(*Value);
}

FString UGameplayStatics::GetPlatformName() { return TEXT("Linux"); }

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameplayStatics)
