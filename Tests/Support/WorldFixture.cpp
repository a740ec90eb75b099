/*
 * Runs whole games inside the test's process, on a clock that moves only with the fixture's
 * frames. An FTestWorld owns one game instance and opens its map or connection; FWorldFixture owns
 * the worlds and drives them together through the engine loop. Much of what a test changes belongs
 * to the whole process, so old values are recorded before the change: console variables in the
 * constructor, default objects and configuration when they are first touched. The destructor
 * closes the worlds, waits for background work and only then puts the values back.
 */
#include "WorldFixture.h"

#include "Async/TaskGraphInterfaces.h"
#include "Debug/KRCheatManager.h"
#include "Engine/GameInstance.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/PlayerController.h"
#include "GameMapsSettings.h"
#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "KRGameInstance.h"
#include "Kismet/GameplayStatics.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/Paths.h"
#include "Misc/StringOutputDevice.h"
#include "Online/KRClientIdentity.h"
#include "Pipes/KRFluidBox.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerSettings.h"
#include "SeedOf.h"
#include "TestClock.h"
#include "TestPlayer.h"
#include "UObject/ChangedDefaults.h"
#include "UObject/Package.h"
#include "UObject/UnrealType.h"

/** Adds a client identity made from the player's name, unless the options have one or name nobody. */
static FString WithIdentityOfName(const FString& LoginOptions)
{
	FClientIdentityInfo Identity;
	// Only the first 20 characters count, so longer names that begin alike get the same identity.
	// Without a name the identity stays empty, and the options are returned as they came.
	Identity.OfflineId = UGameplayStatics::ParseOption(LoginOptions, TEXT("Name")).Left(20);
	if (Identity.IsEmpty() || UGameplayStatics::HasOption(LoginOptions, FClientIdentityInfo::LoginOption))
	{
		return LoginOptions;
	}
	return FString::Printf(TEXT("%s?%s=%s"), *LoginOptions, FClientIdentityInfo::LoginOption, *Identity.ToHexString());
}

FTestWorld::FTestWorld(const FString& URL, const FOptions& Options)
{
	UClass* Class = Options.GameInstanceClass;
	if (!Class)
	{
		const FSoftClassPath Configured = GetDefault<UGameMapsSettings>()->GameInstanceClass;
		Class = Configured.IsValid() ? StaticLoadClass(UGameInstance::StaticClass(), nullptr, *Configured.ToString()) : UGameInstance::StaticClass();
	}
	GameInstance = NewObject<UGameInstance>(GEngine, Class);
	// FTestWorld is no UObject, so its pointer does not keep the instance from the garbage
	// collector. The destructor takes the root away again.
	GameInstance->AddToRoot();
	// Must come before the first use of GetContext, which dereferences the world context that a
	// new instance does not have yet.
	GameInstance->InitializeAs(Options.NetMode == NM_DedicatedServer);
	FURL Place(nullptr, *URL, TRAVEL_Absolute);
	if (Options.NetMode == NM_Client)
	{
		// No controller is spawned here, because a client gets its controller from the server.
		GameInstance->CreateLocalPlayer(0, Error, false);
		if (UKRGameInstance* Game = Cast<UKRGameInstance>(GameInstance))
		{
			// As on a machine of its own. The options name the player, so that he finds his files again when he comes back.
			const FString Name = UGameplayStatics::ParseOption(Place.GetOptionsText(), TEXT("Name"));
			Game->SetBlueprintDirectory(FPaths::ProjectSavedDir() / TEXT("Settings/Clients") / Name);
		}
	}
	else
	{
		// With UDP, port 0 lets the system pick a free port, so several servers can run at once.
		// OpenClient reads the port from the server's URL.
		Place.Port = 0;
		if (!Options.bOverUdp)
		{
			Place.Protocol = TEXT("local");
		}
	}
	// For a client this only starts the connection. Its world arrives during later frames, which
	// is why OpenClient has to run some.
	GEngine->Browse(GetContext(), Place, Error);
}

FTestWorld::~FTestWorld()
{
	// The context is reached through the game instance, so the world must end before the instance
	// shuts down.
	GEngine->EndWorld(GetContext());
	GameInstance->Shutdown();
	GameInstance->RemoveFromRoot();
	GameInstance->MarkAsGarbage();
}

FWorldContext& FTestWorld::GetContext() const { return *GameInstance->GetWorldContext(); }

UWorld* FTestWorld::Get() const { return GetContext().World(); }

APlayerController* FTestWorld::GetPlayer() const { return Get() ? GameInstance->GetFirstLocalPlayerController(Get()) : nullptr; }

APlayerController* FTestWorld::Join(const FString& LoginOptions, const FString& AccountId)
{
	const FUniqueNetIdRepl UniqueId = AccountId.IsEmpty() ? FUniqueNetIdRepl() : FUniqueNetIdRepl(AccountId, TEXT("Test"));
	// For a player with a connection, the engine asks PreLogin before it spawns him. This player
	// has none, so it is asked here, and a refusal returns before anything is created.
	Get()->GetAuthGameMode()->PreLogin(LoginOptions, TEXT("127.0.0.1"), UniqueId, Error);
	if (!Error.IsEmpty())
	{
		return nullptr;
	}
	UTestPlayer* Player = NewObject<UTestPlayer>(GameInstance);
	APlayerController* Controller = Get()->SpawnPlayActor(
		Player, ROLE_AutonomousProxy, FURL(nullptr, *WithIdentityOfName(LoginOptions), TRAVEL_Absolute), UniqueId, Error);
	if (AKRPlayerController* GameController = Cast<AKRPlayerController>(Controller))
	{
		GameController->Server_FinishRespawn(); // This player has no client that must load the world first.
	}
	return Controller;
}

// The engine makes the same call when a connection closes. Here there is no connection to pass.
void FTestWorld::Leave(APlayerController* Controller) { Controller->OnNetCleanup(nullptr); }

FString FTestWorld::Exec(const TCHAR* Command)
{
	FStringOutputDevice Output;
	if (!GEngine->Exec(Get(), Command, Output))
	{
		// An unknown command does not fail the test by itself; the caller finds this text in the
		// answer.
		Output.Logf(TEXT("Unknown command: %s"), Command);
	}
	return Output;
}

// ---------------------------------------------------------------------------------------------------------------------

FWorldFixture::FWorldFixture()
{
	FTestClock::Get().SetDate(FDateTime(2025, 6, 2, 12));
	SetSeed(1);
	// ChangeDefaults records all properties of the settings object, so the next line can change
	// the same object without a second record.
	ChangeDefaults<UKRPlayerSettings>()->mRecipesToGivePlayersPerTier.Empty();
	GetMutableDefault<UKRPlayerSettings>()->mStartingItems.Empty();
	// No prefix is given, so this visits every console object. Commands are no variables and are
	// skipped.
	IConsoleManager::Get().ForEachConsoleObjectThatStartsWith(
		[this](const TCHAR* Name, IConsoleObject* Object)
		{
			if (const IConsoleVariable* Variable = Object->AsVariable())
			{
				ConsoleVariables.Add(Name, Variable->GetString());
			}
		});
}

// The values before any test.
static const float DefaultPressureLoss = FFluidBox::PRESSURE_LOSS;
static const float DefaultOverfillForPressure = FFluidBox::OVERFILL_USED_FOR_PRESSURE_PCT;

/** Puts back what cheats change for the whole process. */
static void EndCheats()
{
	FFluidBox::PRESSURE_LOSS = DefaultPressureLoss;
	FFluidBox::OVERFILL_USED_FOR_PRESSURE_PCT = DefaultOverfillForPressure;
	GCheatNoMessages = GCheatTurboBuildMode = GCheatTurboProductionMode = false;
	GCheatPlayerAllFly = GCheatBuildableTickDisabled = GCheatFactoryDetailReplication = false;
}

FWorldFixture::~FWorldFixture()
{
	// Closes the newest world first, so that clients go before the server they joined.
	while (!Worlds.empty())
	{
		Worlds.pop_back();
	}
	// Workers may still use objects or queue tasks for this thread, so they finish first and the
	// queue is emptied after them. Both must happen before the values below change.
	FTaskGraphInterface::Get().WaitUntilWorkersAreIdle();
	FTaskGraphInterface::Get().ProcessThreadUntilIdle();
	EndCheats();

	// Goes backwards because a key may be set more than once. If it was a, then b, then c, the
	// records hold a and b, and undoing b before a ends with a.
	for (auto It = RememberedConfig.rbegin(); It != RememberedConfig.rend(); ++It)
	{
		if (It->bExisted)
		{
			GConfig->SetString(*It->Section, *It->Key, *It->Value, It->Filename);
		}
		else
		{
			// A key that did not exist is removed, since an empty value would still count as
			// present.
			GConfig->RemoveKey(*It->Section, *It->Key, It->Filename);
		}
	}
	for (auto It = RememberedValues.rbegin(); It != RememberedValues.rend(); ++It)
	{
		for (const auto& [Property, Value] : It->Values)
		{
			Property->CopyCompleteValue(Property->ContainerPtrToValuePtr<void>(It->Object), Value);
			// Releases what the copy itself owns, such as the memory of strings and arrays, before
			// the block around it is freed.
			Property->DestroyValue(Value);
			FMemory::Free(Value);
		}
		FollowChangedDefaults(*It->Object->GetClass());
	}
	IConsoleManager::Get().ForEachConsoleObjectThatStartsWith(
		[this](const TCHAR* Name, IConsoleObject* Object)
		{
			IConsoleVariable* Variable = Object->AsVariable();
			const FString* Before = Variable ? ConsoleVariables.Find(Name) : nullptr;
			// Writes only what differs. Variables that were registered during the test have no
			// record and stay as they are.
			if (Before && !Variable->GetString().Equals(*Before, ESearchCase::CaseSensitive))
			{
				Variable->SetWithCurrentPriority(**Before);
			}
		});
	// The next test finds no saves, and as much time as this one until the engine collects by itself.
	IFileManager::Get().DeleteDirectory(*(FPaths::ProjectSavedDir() + TEXT("Settings")), false, true);
	GEngine->ForceGarbageCollection();
	GEngine->ConditionalCollectGarbage(0.f);
}

FTestWorld& FWorldFixture::OpenWorld(const FString& URL, const FTestWorld::FOptions& Options)
{
	// Without a class of its own, a game counts as one that hosts. Clients and other game
	// instances get the URL unchanged.
	const bool bHostsTheGame = Options.NetMode != NM_Client && (!Options.GameInstanceClass || Options.GameInstanceClass->IsChildOf<UKRGameInstance>());
	Worlds.push_back(std::make_unique<FTestWorld>(bSkipOnboarding && bHostsTheGame ? URL + TEXT("?skiponboarding") : URL, Options));
	// The vector holds pointers, so this reference stays valid when more worlds are opened, until
	// the world is closed.
	return *Worlds.back();
}

FTestWorld& FWorldFixture::OpenClient(FTestWorld& Server, const FString& LoginOptions, const FTestWorld::FOptions& Options, double MaxSeconds)
{
	FTestWorld::FOptions ClientOptions = Options;
	ClientOptions.NetMode = NM_Client;
	const FString Address = FString::Printf(
		TEXT("%s127.0.0.1:%d/%s"), Options.bOverUdp ? TEXT("") : TEXT("local://"), Server->URL.Port, *WithIdentityOfName(LoginOptions));
	FTestWorld& Client = OpenWorld(Address, ClientOptions);
	// A controller of another class has no respawn to wait for, so it counts as in as soon as it
	// exists.
	const auto IsIn = [&]
	{
		const AKRPlayerController* GameController = Cast<AKRPlayerController>(Client.GetPlayer());
		return Client.GetPlayer() && !(Options.bWaitForBody && GameController && GameController->IsRespawning());
	};
	// A refusal ends the wait early. The result is not passed on, so a test that needs the player
	// checks GetPlayer or GetError.
	AdvanceUntil([&] { return IsIn() || !Client.GetError().IsEmpty(); }, MaxSeconds);
	return Client;
}

void FWorldFixture::CloseWorld(FTestWorld& World)
{
	// Erasing the pointer runs the destructor of FTestWorld, so the caller's reference is dead
	// afterwards.
	std::erase_if(Worlds, [&World](const std::unique_ptr<FTestWorld>& Each) { return Each.get() == &World; });
}

void FWorldFixture::Tick(float DeltaSeconds)
{
	// The clock moves first, so that the frame already sees its new time.
	FTestClock::Get().Advance(DeltaSeconds);
	GEngineLoop.Tick(DeltaSeconds);
}

void FWorldFixture::Advance(double Seconds, float Step)
{
	constexpr double ShortestFrame = 0.0005; // No program has shorter ones, and bodies that touch would fly apart in them.
	// The last frame takes the rest: 0.05 s in steps of 1/30 s gives one full frame and one of
	// about 0.0167 s. A rest below 1e-6 is rounding error and gets no frame, and a rest of 0.0002
	// s is stretched to ShortestFrame.
	for (double Left = Seconds; Left > 1e-6; Left -= Step)
	{
		Tick(static_cast<float>(FMath::Min<double>(FMath::Max(Left, ShortestFrame), Step)));
	}
}

bool FWorldFixture::AdvanceUntil(TFunctionRef<bool()> Condition, double MaxSeconds, float Step)
{
	// The condition is checked before the first frame and again after the last. With 1 s and steps
	// of 0.5 s, it is checked three times around two frames.
	for (double Passed = 0.0; !Condition(); Passed += Step)
	{
		if (Passed >= MaxSeconds)
		{
			return false;
		}
		Tick(Step);
		// Makes the next check independent of how fast the background threads are.
		FTaskGraphInterface::Get().WaitUntilWorkersAreIdle();
	}
	return true;
}

void FWorldFixture::SetDate(const FDateTime& UtcNow) { FTestClock::Get().SetDate(UtcNow); }

void FWorldFixture::SetSeed(int32 Seed)
{
	// The engine has two global generators, and both need a seed for a test to repeat.
	FMath::RandInit(SeedOf(Seed));
	FMath::SRandInit(SeedOf(Seed));
}

// Reads the configured values again over the lists that the constructor emptied. The constructor's
// record still restores the object after the test.
void FWorldFixture::EnableStartItems() { GetMutableDefault<UKRPlayerSettings>()->LoadConfig(); }

/** Roots the classes and assets that a value names. The collector does not see a remembered copy, which would dangle once the test has replaced it. */
static void KeepReferencedObjects(const FProperty* Property, const void* Value)
{
	if (const FObjectProperty* const Reference = CastField<FObjectProperty>(Property))
	{
		if (UObject* const Object = Reference->GetObjectPropertyValue(Value))
		{
			// Nothing takes this root away again, so the object stays loaded until the process
			// ends.
			Object->AddToRoot();
		}
	}
	else if (const FArrayProperty* const Array = CastField<FArrayProperty>(Property))
	{
		FScriptArrayHelper Elements(Array, Value);
		for (int32 Index = 0; Index < Elements.Num(); ++Index)
		{
			KeepReferencedObjects(Array->Inner, Elements.GetRawPtr(Index));
		}
	}
	else if (const FStructProperty* const Struct = CastField<FStructProperty>(Property))
	{
		for (TFieldIterator<FProperty> It(Struct->Struct); It; ++It)
		{
			KeepReferencedObjects(*It, It->ContainerPtrToValuePtr<void>(Value));
		}
	}
}

void FWorldFixture::RememberValues(UObject* Object)
{
	FRememberedValues& Remembered = RememberedValues.emplace_back();
	Remembered.Object = Object;
	FollowChangedDefaults(*Object->GetClass());
	for (TFieldIterator<FProperty> It(Object->GetClass()); It; ++It)
	{
		KeepReferencedObjects(*It, It->ContainerPtrToValuePtr<void>(Object));
		// CopyCompleteValue assigns to a value that must already be constructed, so the memory is
		// zeroed and initialized first. The fixture's destructor destroys and frees the copy.
		void* Value = FMemory::MallocZeroed(It->GetSize(), It->GetMinAlignment());
		It->InitializeValue(Value);
		It->CopyCompleteValue(Value, It->ContainerPtrToValuePtr<void>(Object));
		Remembered.Values.emplace_back(*It, Value);
	}
}

void FWorldFixture::SetConsoleVariable(const TCHAR* Name, const TCHAR* Value)
{
	IConsoleVariable* Variable = IConsoleManager::Get().FindConsoleVariable(Name);
	// A failed assertion leaves only this function; the test that called it runs on and is
	// reported as failed.
	ASSERT_TRUE(Variable) << "there is no console variable of this name";
	Variable->Set(Value, ECVF_SetByConsole);
}

void FWorldFixture::SetConfig(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value, const FString& Filename)
{
	FRememberedConfig Remembered{ Section, Key, Filename, FString(), false };
	// Must read before SetString below, or the record would hold the test's own value.
	Remembered.bExisted = GConfig->GetString(Section, Key, Remembered.Value, Filename);
	RememberedConfig.push_back(Remembered);
	GConfig->SetString(Section, Key, Value, Filename);
}
