/*
 * Answers common questions of game code about the world, its players and its time, passes on
 * damage, and takes apart URL options. The functions that need a world get it from a context
 * object through FindWorld and return null or zero, or do nothing, when there is none. The option
 * functions build on each other: GrabOption cuts one pair off the front of the text, GetKeyValue
 * splits it, and the lookups repeat both until a key matches or the text is used up.
 */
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
	// Once the engine exists, it looks up the world and logs a context that leads to none. Before
	// that, the context is asked directly, and a null context gives null.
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

AGameStateBase* UGameplayStatics::GetGameState(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetGameState() : nullptr;
}

// The index is the position in the world's list of controllers, so it can change when a controller
// before it goes. An index that is negative or too large matches nothing and gives null.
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

// Falls back to the spectator pawn, whereas GetPlayerCharacter looks only at the possessed pawn.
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

// This index counts the entries of PlayerArray and not the controllers, so the same number may
// mean another player than in GetPlayerController. On a client, the array also holds players whose
// controllers exist only on the server.
APlayerState* UGameplayStatics::GetPlayerState(const UObject* WorldContextObject, int32 PlayerStateIndex)
{
	const AGameStateBase* GameState = GetGameState(WorldContextObject);
	return GameState && GameState->PlayerArray.IsValidIndex(PlayerStateIndex) ? GameState->PlayerArray[PlayerStateIndex].Get() : nullptr;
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

double UGameplayStatics::GetRealTimeSeconds(const UObject* WorldContextObject)
{
	const UWorld* World = FindWorld(WorldContextObject);
	return World ? World->GetRealTimeSeconds() : 0.0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Actors

// ---------------------------------------------------------------------------------------------------------------------
// Damage

float UGameplayStatics::ApplyDamage(
	AActor* DamagedActor, float BaseDamage, AController* EventInstigator, AActor* DamageCauser, TSubclassOf<UDamageType> DamageTypeClass)
{
	// Only exactly zero ends here. A negative amount still reaches TakeDamage.
	if (!DamagedActor || BaseDamage == 0.f)
	{
		return 0.f;
	}
	// The event always names a damage type, because a null class is replaced by the base class.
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
	// The search starts at 1 to pass over the leading question mark. From "?Name=Bob?Team=2", End
	// is 9, so the result is "Name=Bob" and "?Team=2" stays in Options. The last option leaves
	// Options empty, which makes the next call return false.
	const int32 End = Options.Find(TEXT("?"), ESearchCase::CaseSensitive, ESearchDir::FromStart, 1);
	ResultString = End == INDEX_NONE ? Options.Mid(1) : Options.Mid(1, End - 1);
	Options = End == INDEX_NONE ? FString() : Options.Mid(End);
	return true;
}

void UGameplayStatics::GetKeyValue(const FString& Pair, FString& Key, FString& Value)
{
	// The first equals sign splits the pair, so "A=B=C" gives the key "A" and the value "B=C".
	// Without one, the whole text is the key.
	const int32 Equals = Pair.Find(TEXT("="), ESearchCase::CaseSensitive);
	// The copy lets a caller pass the same string as Pair and as Key or Value. Otherwise, writing
	// Key could change the text before Value is cut from it.
	const FString Whole = Pair;
	Key = Equals == INDEX_NONE ? Whole : Whole.Left(Equals);
	Value = Equals == INDEX_NONE ? FString() : Whole.Mid(Equals + 1);
}

// Options is taken by value because GrabOption uses it up. The first matching key wins, regardless
// of case. Text that does not start with a question mark yields nothing, so a map name must be cut
// off first.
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

// Also finds an option without a value, such as "?Listen", for which ParseOption returns the same
// empty string as for a missing key.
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

// The default stands in for a missing key and for an empty value. Text that is not a number does
// not lead to the default: Atoi turns "?Bots=many" into 0.
int32 UGameplayStatics::GetIntOption(const FString& Options, const FString& Key, int32 DefaultValue)
{
	const FString Value = ParseOption(Options, Key);
	return Value.IsEmpty() ? DefaultValue : FCString::Atoi(*Value);
}

FString UGameplayStatics::GetPlatformName() { return TEXT("Linux"); }

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameplayStatics)
