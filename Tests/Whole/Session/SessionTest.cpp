/*
 * Follows a session from its address to its restart: what the options decide, which subsystems are
 * spawned and in what order, what players and clients receive, and what a save keeps. Most tests
 * open a world through FSession, act on its game mode or game state, let time pass until something
 * has happened, and compare. Clients are worlds of their own in the same process, so both ends of
 * a connection can be read directly. Listeners count the events that delegates send; they belong
 * to no world and are held until the fixture ends. Defaults and console variables are read while a
 * world opens, so tests change them before that.
 */
#include "Buildings.h"
#include "SessionTypes.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "Async/Async.h"
#include "Async/TaskGraphInterfaces.h"
#include "Containers/StringConv.h"
#include "Engine/LevelStreaming.h"
#include "EngineUtils.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/PlayerController.h"
#include "GameplayEventsSubsystem.h"
#include "HAL/FileManager.h"
#include "HAL/PlatformProcess.h"
#include "Inventory/KRInventoryComponent.h"
#include "Kismet/GameplayStatics.h"
#include "KRGameInstance.h"
#include "KRGameState.h"
#include "KRGameStateRemoteCallObject.h"
#include "KRGlobalSettings.h"
#include "KRSubsystemClasses.h"
#include "KRWorldSettings.h"
#include "Map/KRMapManager.h"
#include "Materials/MaterialParameterCollection.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Misc/CommandLine.h"
#include "Misc/FileHelper.h"
#include "Net/NetSocket.h"
#include "OnlineIntegrationSubsystem.h"
#include "Player/KRChatManager.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Power/KRCircuitSubsystem.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "SetValue.h"
#include "UObject/UnrealType.h"
#include "World/KREnvironmentSettings.h"
#include "World/KRTimeSubsystem.h"
#include "World/KRWorldEventSubsystem.h"
#include "SeedOf.h"

#include <atomic>

class FSession : public FWorldFixture
{
public:
	virtual ~FSession() override
	{
		// Both are static and would carry over into the next test.
		USessionTestServer::bIsThere = false;
		UTestServerComponent::Calls.Reset();
		for (USessionListener* Listener : Listeners)
		{
			Listener->RemoveFromRoot();
		}
	}

	USessionListener* MakeListener()
	{
		USessionListener* Listener = NewObject<USessionListener>();
		// The fixture's array is unknown to the garbage collector, so without the root a listener
		// could vanish when a world closes. The destructor takes it off the root again.
		Listener->AddToRoot();
		Listeners.Add(Listener);
		return Listener;
	}

	// Tests expect ShouldSkipOnboarding to be false unless an option or the server component asks
	// for it, so onboarding has to be on before a world opens.
	FSession() { EnableOnboarding(); }

	// Returns the world as soon as it is open, without advancing time. The options need their
	// leading question mark.
	FTestWorld& Open(const FString& Options = FString()) { return OpenWorld(TEXT("/Game/Maps/Start") + Options); }

	// For servers: a client has no game mode, and the checked cast would stop there.
	static AKRGameMode& ModeOf(const FTestWorld& World) { return *CastChecked<AKRGameMode>(World->GetAuthGameMode()); }
	static AKRGameState& StateOf(const FTestWorld& World) { return *World->GetGameState<AKRGameState>(); }

private:
	TArray<USessionListener*> Listeners;
};

TEST_F(FSession, OptionsDecideHowANewSessionBegins)
{
	struct FCase
	{
		const TCHAR* Options;
		const TCHAR* SessionName; // null for one that was made up
		// "None" is how an unset name reads as text.
		const TCHAR* StartTag;
		// What is left when the session's own options are taken out. DayLength is read and still
		// stays in.
		const TCHAR* MapOptions;
		bool bCreativeMode;
		// -1 when the address gives none, also for a key without a value.
		float DayLength;
	};
	// Keys are found in any spelling, such as SESSIONNAME. In the third case listen and LoadGame
	// are taken out and "?DayLength=30?Foo=bar?Baz" remains. An empty value loses its equals sign,
	// so "?DayLength=" is left as "?DayLength". The saves named here don't exist, so a new session
	// begins with the name and the start that the address gives.
	const FCase Cases[] = {
		{ TEXT(""), nullptr, TEXT("None"), TEXT(""), false, -1.f },
		{ TEXT("?sessionName=B?startloc=Meadow"), TEXT("B"), TEXT("Meadow"), TEXT(""), false, -1.f },
		{ TEXT("?listen?LoadGame=x?DayLength=30?Foo=bar?Baz"), nullptr, TEXT("None"), TEXT("?DayLength=30?Foo=bar?Baz"), false, 30.f },
		{ TEXT("?loadgame=../Config/DefaultGame?SESSIONNAME=B?StartLoc=C"), TEXT("B"), TEXT("C"), TEXT(""), false, -1.f },
		{ TEXT("?advancedGameSettings=a=b,c=d,?sKipOnboarding?DayLength="), nullptr, TEXT("None"), TEXT("?sKipOnboarding?DayLength"), true, -1.f },
		{ TEXT("?enableAdvancedGameSettings?DayLength=12.5"), nullptr, TEXT("None"), TEXT("?DayLength=12.5"), false, 12.5f },
		{ TEXT("?allowPossessAny?Key=a=b?sessionName="), nullptr, TEXT("None"), TEXT("?Key=a=b"), false, -1.f },
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Options));
		FLogLines Log(TEXT("LogGame"));
		FTestWorld& World = Open(Case.Options);
		const AKRGameMode& Mode = ModeOf(World);
		if (Case.SessionName)
		{
			EXPECT_EQ(Mode.GetSaveSessionName(), Case.SessionName);
		}
		else
		{
			EXPECT_TRUE(Mode.GetSaveSessionName().StartsWith(TEXT("SERVER-SESSION")));
		}
		EXPECT_EQ(StateOf(World).GetSessionName(), Mode.GetSaveSessionName());
		EXPECT_EQ(Mode.GetStartingPointTagName().ToString(), Case.StartTag);
		// Comparing strings with == ignores case; the rest of the address has to keep its
		// spelling, as in "?sKipOnboarding".
		EXPECT_TRUE(Mode.GetMapOptions().Equals(Case.MapOptions, ESearchCase::CaseSensitive)) << TCHAR_TO_UTF8(*Mode.GetMapOptions());
		EXPECT_EQ(StateOf(World).IsCreativeModeEnabled(), Case.bCreativeMode);
		EXPECT_EQ(Mode.GetDayLength(), Case.DayLength);
		EXPECT_EQ(Mode.GetNightLength(), -1.f);
		// Contains ignores case unless told otherwise, so the oddly spelled options in the table
		// are found here and in the lines below.
		EXPECT_EQ(Mode.GetAllowPossessAny(), FString(Case.Options).Contains(TEXT("allowPossessAny")));
		EXPECT_EQ(Mode.ShouldSkipOnboarding(), FString(Case.Options).Contains(TEXT("skiponboarding")));
		EXPECT_FALSE(Mode.ShouldLoadSave());
		EXPECT_EQ(Log.Contains(TEXT("There is no save")), FString(Case.Options).Contains(TEXT("loadgame"))) << "who names a save wants to know";
		CloseWorld(World);
	}
}

TEST_F(FSession, ALoadedSaveKnowsItsSession)
{
	FTestWorld& First = Open(TEXT("?sessionName=A?startloc=Meadow"));
	ModeOf(First).TriggerWorldSave(TEXT("Kept"));
	// The save isn't finished when the call returns, so the world stays open until the file can be
	// found, for at most 5 seconds.
	ASSERT_TRUE(AdvanceUntil([&] { return UKRSaveSystem::Get(First.Get())->SaveGameExistsSync(TEXT("Kept")); }, 5.0));
	CloseWorld(First);

	// With a save, it is the other way round from a new session: advancedGameSettings leaves
	// creative mode off, and enableAdvancedGameSettings turns it on.
	const TPair<const TCHAR*, bool> Cases[] = {
		{ TEXT("?sessionName=B?startloc=Shore?Foo=bar"), false },
		{ TEXT("?advancedGameSettings=a=b,?Foo=bar"), false },
		{ TEXT("?enableAdvancedGameSettings?Foo=bar"), true },
	};
	for (const auto& [Options, bIsCreative] : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Options));
		FTestWorld& World = Open(FString(TEXT("?loadgame=Kept")) + Options);
		EXPECT_TRUE(ModeOf(World).ShouldLoadSave());
		// Name and starting point come from the save, even where the address asks for B and Shore.
		// Options that the session doesn't know still come from the address.
		EXPECT_EQ(StateOf(World).GetSessionName(), TEXT("A"));
		EXPECT_EQ(ModeOf(World).GetStartingPointTagName(), TEXT("Meadow"));
		EXPECT_EQ(ModeOf(World).GetMapOptions(), TEXT("?Foo=bar"));
		EXPECT_EQ(StateOf(World).IsCreativeModeEnabled(), bIsCreative);
		CloseWorld(World);
	}
}

TEST_F(FSession, ADamagedSaveBeginsANewSessionAndKeepsItsFiles)
{
	const FString File = UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/Broken.sav");
	// The file exists, so the search for the save succeeds and the failure comes later, when it is
	// read.
	ASSERT_TRUE(FFileHelper::SaveStringToFile(TEXT("no save at all"), *File));
	FLogLines Log(TEXT("LogGame"));
	FTestWorld& World = Open(TEXT("?loadgame=Broken?sessionName=Mine?startloc=Shore?advancedGameSettings=a=b,"));
	EXPECT_TRUE(Log.Contains(TEXT("The save 'Broken' cannot be loaded")));
	EXPECT_FALSE(ModeOf(World).ShouldLoadSave());
	// The address names a session, yet a made-up name is used. That differs from a save that
	// doesn't exist, where the given name holds. The starting point is taken from the address in
	// both cases.
	EXPECT_TRUE(ModeOf(World).GetSaveSessionName().StartsWith(TEXT("SERVER-SESSION")));
	EXPECT_EQ(StateOf(World).GetSessionName(), ModeOf(World).GetSaveSessionName());
	EXPECT_EQ(ModeOf(World).GetStartingPointTagName(), TEXT("Shore"));
	IFileManager::Get().Delete(*File);
}

TEST_F(FSession, SubsystemsComeInTheirOrderUnderTheirNames)
{
	// The empty line parts two groups: above it are the ones that the world settings own and spawn
	// early, below it those of the game state. The order is the order of spawning, and a new
	// subsystem has to be entered at its place.
	const TArray<FString> Expected = {
		TEXT("FoliageRemovalSubsystem"),
		TEXT("AudioVolumeSubsystem"),
		TEXT("VoiceChatAudioMeterSubsystem"),
		TEXT("BuildableSubsystem"),
		TEXT("LightweightBuildableSubsystem"),
		TEXT("PhotoModeManager"),
		TEXT("TimeSubsystem"),

		TEXT("CircuitSubsystem"),
		TEXT("RailroadSubsystem"),
		TEXT("RecipeManager"),
		TEXT("EventSubsystem"),
		TEXT("SchematicManager"),
		TEXT("GamePhaseManager"),
		TEXT("ResearchManager"),
		TEXT("ActorRepresentationManager"),
		TEXT("StorySubsystem"),
		TEXT("RadioactivitySubsystem"),
		TEXT("TutorialIntroManager"),
		TEXT("ChatManager"),
		TEXT("CentralStorageSubsystem"),
		TEXT("MapManager"),
		TEXT("UnlockSubsystem"),
		TEXT("PipeSubsystem"),
		TEXT("ResourceSinkSubsystem"),
		TEXT("ItemRegrowSubsystem"),
		TEXT("VehicleSubsystem"),
		TEXT("WorldGridSubsystem"),
		TEXT("DroneSubsystem"),
		TEXT("StatisticsSubsystem"),
		TEXT("SignSubsystem"),
		TEXT("CreatureSubsystem"),
		TEXT("ScannableSubsystem"),
		TEXT("BlueprintSubsystem"),
		TEXT("GameRulesSubsystem"),
		TEXT("IconDatabaseSubsystem"),
		TEXT("WorldEventSubsystem"),
		TEXT("ConveyorChainSubsystem"),
	};
	FLogLines Log(TEXT("LogGame"));
	FTestWorld& World = Open();
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 0);

	TArray<FString> Names;
	for (const AActor* Actor : World->PersistentLevel->Actors)
	{
		// The early ones are told by their owner, since the class alone might miss one that isn't
		// an AKRSubsystem. Entries of the level's actor list may be null.
		const bool bIsEarly = Actor && Actor->GetOwner() == World->GetWorldSettings();
		if (bIsEarly || (Actor && Actor->IsA<AKRSubsystem>()))
		{
			EXPECT_TRUE(bIsEarly || Actor->GetOwner() == World->GetGameState()) << TCHAR_TO_UTF8(*Actor->GetName());
			EXPECT_TRUE(Actor->HasActorBegunPlay());
			Names.Add(Actor->GetName());
		}
	}
	EXPECT_EQ(Names, Expected);

	// Any object that knows its world will do for finding a subsystem.
	AActor* const Anything = World->GetGameState();
	EXPECT_EQ(AKRMapManager::Get(Anything)->GetName(), TEXT("MapManager"));
	EXPECT_EQ(AKRBuildableSubsystem::Get(World.Get())->GetClass()->GetPathName(), TEXT("/Game/Subsystems/BuildableSubsystem.BuildableSubsystem_C"))
		<< "content's class stands for the native one";
	// The cast settles that a null world is meant, for which the answer is null.
	EXPECT_FALSE(AKRMapManager::Get(static_cast<UWorld*>(nullptr)));

	EXPECT_FALSE(StateOf(World).mTestManager);
	EXPECT_TRUE(StateOf(Open(TEXT("?KREnableTestManager"))).mTestManager);
}

TEST_F(FSession, ASubsystemThatIsThereStays)
{
	FLogLines Log(TEXT("LogGame"));
	FTestWorld& World = Open(TEXT("?game=/Tests/LoadedGameMode.LoadedGameMode_C"));
	// The spawn is refused because a map manager is already in the world; it stays in use under
	// its own name.
	EXPECT_TRUE(Log.Contains(TEXT("AKRGameState::SpawnSubsystem failed for 'MapManager', already spawned or loaded.")));
	EXPECT_EQ(AKRMapManager::Get(World.Get())->GetName(), TEXT("FromASave"));
}

TEST_F(FSession, AMissingClassLeavesTheSubsystemOut)
{
	UKRSubsystemClasses* Classes = ChangeDefaults<UKRSubsystemClasses>();
	// One class from each group: the game state spawns the circuits, the world settings spawn the
	// clock. Each reports the gap under its own name, and the subsystems that come after it are
	// still spawned.
	Classes->mCircuitSubsystemClass = nullptr;
	Classes->mTimeSubsystemClass = nullptr;
	FLogLines Log(TEXT("LogGame"));
	FTestWorld& World = Open();
	EXPECT_TRUE(Log.Contains(TEXT("AKRGameState::SpawnSubsystem failed for 'CircuitSubsystem', no class given.")));
	EXPECT_TRUE(Log.Contains(TEXT("AKRWorldSettings::SpawnSubsystem failed for 'TimeSubsystem', no class given.")));
	EXPECT_FALSE(AKRCircuitSubsystem::Get(World.Get()));
	EXPECT_FALSE(AKRTimeOfDaySubsystem::Get(World.Get()));
	EXPECT_TRUE(AKRMapManager::Get(World.Get()));
}

#if DO_CHECK
TEST_F(FSession, AWrongClassEndsTheServer)
{
	// The slot takes a path, so the wrong type isn't noticed here but when the world opens. The
	// check that stops the server exists just in builds with DO_CHECK.
	ChangeDefaults<UKRSubsystemClasses>()->mCircuitSubsystemClass = FSoftObjectPath(AKRMapManager::StaticClass());
	// In this style the child process runs the test binary afresh instead of going on from a fork,
	// which would be risky with the engine's threads running.
	GTEST_FLAG_SET(death_test_style, "threadsafe");
	EXPECT_DEATH(Open(), "");
}
#endif

TEST_F(FSession, ALevelMayBringItsOwnClock)
{
	// The class is taken from the settings in use, so the change reaches the very defaults that
	// the game reads, even if content has replaced the native class.
	UKREnvironmentSettings* Environment = ChangeDefaults<UKREnvironmentSettings>(UKRGlobalSettings::GetEnvironmentSettingsCDO()->GetClass());
	UMaterialParameterCollection* Parameters = NewObject<UMaterialParameterCollection>();
	SetValue(Environment, TEXT("mWorldBoundsParameters"), Parameters);

	FLogLines Log(TEXT("LogGame"));
	FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Session"));
	// The level has a clock of its own, which is used in place of a spawned "TimeSubsystem".
	EXPECT_EQ(AKRTimeOfDaySubsystem::Get(World.Get())->GetName(), TEXT("Clock"));

	FLinearColor Corner, Size;
	EXPECT_TRUE(World->GetParameterCollectionInstance(Parameters)->GetVectorParameterValue(TEXT("Min2D"), Corner))
		<< "the game tells the materials after each load";
	World->GetParameterCollectionInstance(Parameters)->GetVectorParameterValue(TEXT("Bounds2D"), Size);
	// The corner lies at (-1000, -2000) and the size is 6000 by 6000, so the bounds reach to
	// (5000, 4000).
	EXPECT_TRUE(Corner.Equals(FLinearColor(-1000.f, -2000.f, 0.f, 1.f)) && Size.Equals(FLinearColor(6000.f, 6000.f, 0.f, 1.f)));

	ULevelStreaming* Later = World->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/SessionLater"));
	// A streamed level has to be loaded and also made visible before it takes part in the world.
	Later->SetShouldBeLoaded(true);
	Later->SetShouldBeVisible(true);
	ASSERT_TRUE(AdvanceUntil([Later] { return Later->IsLevelVisible(); }));
	// The later level brings its own world settings, which must not spawn a second set of
	// subsystems.
	EXPECT_FALSE(CastChecked<AKRWorldSettings>(Later->GetLoadedLevel()->GetWorldSettings())->mBuildableSubsystem) << "one of each is enough";
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 0);
}

TEST_F(FSession, RemoteCallObjectsAreFoundAlsoInContent)
{
	// The classes in content have to be known to the asset registry before the game mode looks for
	// them.
	IAssetRegistry::GetChecked().ScanPathsSynchronous({ TEXT("/Tests/RemoteCalls") }, true);
	FTestWorld& World = Open();
	AKRGameMode& Mode = ModeOf(World);
	TArray<FString> Paths;
	for (const TSubclassOf<UKRRemoteCallObject>& Class : Mode.GetRemoteCallObjectClasses())
	{
		Paths.Add(Class->GetPathName());
	}
	EXPECT_TRUE(Paths.Contains(TEXT("/Tests/RemoteCalls/Asking.Asking_C")));
	EXPECT_TRUE(Paths.Contains(TEXT("/Script/Tessellaris.KRGameStateRemoteCallObject")));
	// Left out are the editor's skeleton classes, abstract classes, and the late class, which is
	// registered by hand further down.
	EXPECT_FALSE(Paths.ContainsByPredicate(
		[](const FString& Path) { return Path.Contains(TEXT("SKEL_")) || Path.Contains(TEXT("Abstract")) || Path.Contains(TEXT("Late")); }));
	// A sorted list doesn't depend on the order in which classes happen to be found.
	TArray<FString> Sorted = Paths;
	Sorted.Sort();
	EXPECT_EQ(Paths, Sorted);

	AKRPlayerController* Ada = Cast<AKRPlayerController>(World.Join());
	// Every class in the list must have become an object of this player, tied to her controller
	// and to the session's game state.
	for (const TSubclassOf<UKRRemoteCallObject>& Class : Mode.GetRemoteCallObjectClasses())
	{
		const UKRRemoteCallObject* Object = Ada->GetRemoteCallObjectOfClass(Class);
		ASSERT_TRUE(Object);
		EXPECT_EQ(Object->GetOwnerPlayerController(), Ada);
		EXPECT_EQ(Object->GetGameState(), &StateOf(World));
	}

	// Later ones reach those who are here and those who come.
	EXPECT_FALSE(Mode.RegisterRemoteCallObjectClass(UAbstractRemoteCallObject::StaticClass()));
	EXPECT_FALSE(Mode.RegisterRemoteCallObjectClass(nullptr));
	// True means that the class is new. The same class is turned down a second time, as are null
	// and an abstract one.
	EXPECT_TRUE(Mode.RegisterRemoteCallObjectClass(ULateRemoteCallObject::StaticClass()));
	// Ada joined before the class was registered and has her object without doing anything.
	const UKRRemoteCallObject* const Late = Ada->GetRemoteCallObjectOfClass<ULateRemoteCallObject>();
	ASSERT_TRUE(Late);
	EXPECT_FALSE(Mode.RegisterRemoteCallObjectClass(ULateRemoteCallObject::StaticClass()));
	// Asking the controller again returns the object that is there and makes no second one.
	EXPECT_EQ(Ada->RegisterRemoteCallObjectClass(ULateRemoteCallObject::StaticClass()), Late);
	EXPECT_TRUE(Cast<AKRPlayerController>(World.Join())->GetRemoteCallObjectOfClass<ULateRemoteCallObject>());

	// A class's default object has no player behind it, so both questions must be answered with
	// null.
	EXPECT_FALSE(GetDefault<UAskingRemoteCallObject>()->GetOwnerPlayerController() || GetDefault<UAskingRemoteCallObject>()->GetWorld());
	EXPECT_EQ(GetDefault<ULateRemoteCallObject>()->GetPrimaryAssetId().ToString(), TEXT("KRRemoteCallObject:TestSession"));
}

TEST_F(FSession, APlayerWhoJoinsHasABodyAColourAndIsWelcomed)
{
	FTestWorld& World = Open();
	AKRPlayerController* Ada = Cast<AKRPlayerController>(World.Join(TEXT("?Name=Ada")));
	AKRPlayerController* Bob = Cast<AKRPlayerController>(World.Join(TEXT("?Name=Bob")));
	ASSERT_TRUE(Ada && Bob);
	EXPECT_TRUE(Ada->GetControlledCharacter());
	EXPECT_FALSE(Ada->IsRespawning());
	const TArray<FPlayerColorData>& Colours = GetDefault<UKRPlayerSettings>()->mPlayerColors;
	// Colours are handed out in the order of joining, so two players don't look alike.
	EXPECT_TRUE(Ada->GetPlayerState<AKRPlayerState>()->GetPlayerColorData() == Colours[0]);
	EXPECT_TRUE(Bob->GetPlayerState<AKRPlayerState>()->GetPlayerColorData() == Colours[1]);

	TArray<FChatMessageStruct> Messages;
	AKRChatManager::Get(World.Get())->GetReceivedChatMessages(Messages);
	// One message for each player who joined, oldest first.
	ASSERT_EQ(Messages.Num(), 2);
	EXPECT_EQ(Messages[1].CachedPlayerName, TEXT("Bob"));
	EXPECT_EQ(Messages[1].MessageString, TEXT("joined the session."));
}

TEST_F(FSession, AClientIsToldOnceThatItsSubsystemsAreThere)
{
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.05, .Loss = 0.1, .Seed = SeedOf(4) });
	FTestWorld& Server = Open();
	USessionListener* AtServer = MakeListener();
	StateOf(Server).mOnClientSubsystemsValid.AddDynamic(AtServer, &USessionListener::OnEvent);
	AKRWorldEventSubsystem* const Missing = StateOf(Server).mWorldEventSubsystem;
	// Without this one the set can't be complete at the client, which holds the moment back until
	// the test restores the pointer.
	StateOf(Server).mWorldEventSubsystem = nullptr;

	// The test has to attach its listener before the set is complete, so it doesn't wait for the
	// player's body.
	FTestWorld& Client = OpenClient(Server, FString(), { .bWaitForBody = false });
	ASSERT_TRUE(AdvanceUntil([&] { return Client->GetGameState() && StateOf(Client).HasActorBegunPlay(); }));
	USessionListener* AtClient = MakeListener();
	StateOf(Client).mOnClientSubsystemsValid.AddDynamic(AtClient, &USessionListener::OnEvent);
	Advance(2.0);
	// Others have arrived by now, so it is the one missing subsystem that keeps the event back.
	EXPECT_TRUE(StateOf(Client).mMapManager);
	EXPECT_FALSE(StateOf(Client).AreClientSubsystemsValid());
	EXPECT_EQ(AtClient->NumEvents, 0);

	StateOf(Server).mWorldEventSubsystem = Missing;
	EXPECT_TRUE(AdvanceUntil([&] { return AtClient->NumEvents > 0; }, 5.0));
	EXPECT_TRUE(StateOf(Client).AreClientSubsystemsValid());
	// More time on a lossy line, in which a second event would show itself. The server's own
	// delegate stays silent throughout.
	Advance(1.0);
	EXPECT_EQ(AtClient->NumEvents, 1);
	EXPECT_EQ(AtServer->NumEvents, 0);
	EXPECT_FALSE(StateOf(Client).mStatisticsSubsystem) << "that one is the server's";
	EXPECT_EQ(StateOf(Client).GetSessionName(), StateOf(Server).GetSessionName());

	// Both ends made the early ones, under one name: the server speaks to the one that is there.
	int32 NumClocks = 0;
	// A second clock would mean that the server's copy had been spawned beside the client's own
	// instead of being matched to it by name. Lacking authority shows that the remaining one
	// follows the server.
	for (TActorIterator<AKRTimeOfDaySubsystem> It(Client.Get()); It; ++It)
	{
		++NumClocks;
		EXPECT_EQ(*It, AKRTimeOfDaySubsystem::Get(Client.Get()));
		EXPECT_FALSE(It->HasAuthority());
	}
	EXPECT_EQ(NumClocks, 1);

	StateOf(Client).Init(); // is not for clients
	// Had Init done its work here, it would have spawned this one.
	EXPECT_FALSE(StateOf(Client).mStatisticsSubsystem);
}

TEST_F(FSession, ACallRunsAtTheServerOnThePlayersOwnObject)
{
	FTestWorld& Server = Open();
	FTestWorld& Ada = OpenClient(Server);
	FTestWorld& Bob = OpenClient(Server);
	TArray<UAskingRemoteCallObject*> Heard;
	// The server lists its players in the order of joining, so Heard[0] belongs to Ada and
	// Heard[1] to Bob.
	for (FConstPlayerControllerIterator It = Server->GetPlayerControllerIterator(); It; ++It)
	{
		Heard.Add(Cast<AKRPlayerController>(It->Get())->GetRemoteCallObjectOfClass<UAskingRemoteCallObject>());
	}
	ASSERT_EQ(Heard.Num(), 2);
	UAskingRemoteCallObject* Mouth = nullptr;
	// At the client the object comes from the server and may take a while to arrive.
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			Mouth = Cast<AKRPlayerController>(Bob.GetPlayer())->GetRemoteCallObjectOfClass<UAskingRemoteCallObject>();
			return Mouth != nullptr;
		}));
	Mouth->Server_Ask(42);
	EXPECT_TRUE(AdvanceUntil([&] { return Heard[1]->Heard == 42; }, 2.0));
	// Ada's object at the server and Bob's own copy must stay untouched: the call runs on one
	// object at one end.
	EXPECT_EQ(Heard[0]->Heard, 0);
	EXPECT_EQ(Mouth->Heard, 0);

	// Through the same road: a client asks for creative mode, the server warns everybody of a restart.
	ASSERT_TRUE(AdvanceUntil([&] { return UKRGameStateRemoteCallObject::Get(Ada.Get()) && Ada->GetGameState() && Bob->GetGameState(); }));
	StateOf(Ada).SetCreativeModeEnabled();
	EXPECT_TRUE(AdvanceUntil([&] { return StateOf(Server).IsCreativeModeEnabled() && StateOf(Bob).IsCreativeModeEnabled(); }, 2.0));

	// One listener for each machine, so that a notification heard twice at one end can't make up
	// for silence at another.
	USessionListener* Each[] = { MakeListener(), MakeListener(), MakeListener() };
	StateOf(Server).mOnRestartTimeNotification.AddDynamic(Each[0], &USessionListener::OnTime);
	StateOf(Ada).mOnRestartTimeNotification.AddDynamic(Each[1], &USessionListener::OnTime);
	StateOf(Bob).mOnRestartTimeNotification.AddDynamic(Each[2], &USessionListener::OnTime);
	StateOf(Server).BroadcastServerRestartTimeNotification(60.f);
	// The result isn't looked at, as the comparison below fails anyway if a client has heard
	// nothing. The half second after it leaves room for an unwanted second notification.
	AdvanceUntil([&] { return !Each[1]->Times.IsEmpty() && !Each[2]->Times.IsEmpty(); }, 2.0); // The lines are still busy with the joining.
	Advance(0.5);
	for (const USessionListener* Listener : Each)
	{
		EXPECT_EQ(Listener->Times, TArray<float>({ 60.f }));
	}
}

TEST_F(FSession, TheMainMenuIsNoSession)
{
	// The address carries options that would turn on creative mode and skip onboarding in a
	// session; in the menu they must have no effect.
	FTestWorld& World = Open(TEXT("?game=/Tests/MenuGameMode.MenuGameMode_C?advancedGameSettings=a=b,?skiponboarding"));
	EXPECT_FALSE(ModeOf(World).GetSaveSession());
	EXPECT_EQ(ModeOf(World).GetRemoteCallObjectClasses().Num(), 0);
	EXPECT_FALSE(StateOf(World).IsCreativeModeEnabled());
	EXPECT_FALSE(ModeOf(World).ShouldSkipOnboarding());
	FLogLines Log(TEXT("LogGame"));
	ModeOf(World).TriggerWorldSave(TEXT("Menu"));
	EXPECT_TRUE(Log.Contains(TEXT("Couldn't save world as no SaveSession")));
}

TEST_F(FSession, ADedicatedServerTakesPart)
{
	// Has to be set before the world opens, since the component is already called while the game
	// is being initialised.
	USessionTestServer::bIsThere = true;
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start?Foo"), { NM_Standalone });
	EXPECT_EQ(UTestServerComponent::Calls, TArray<FString>({ TEXT("OnInitGame ?Foo"), TEXT("OnInitGame ?Foo"), TEXT("OnBeginPlay") }));
	EXPECT_TRUE(ModeOf(World).GameSession->IsA<ATestGameSession>());
	// Neither the address nor the fixture asks for this, so the answer comes from the server
	// component.
	EXPECT_TRUE(ModeOf(World).ShouldSkipOnboarding()) << "the component has the last word";
	CloseWorld(World);
	// The calls are kept in a static list and can still be read after the world is gone.
	EXPECT_EQ(UTestServerComponent::Calls.Last(), TEXT("OnEndPlay"));
}

TEST_F(FSession, ConsoleCommandsReachTheGameMode)
{
	FTestWorld& World = Open();
	World.Exec(TEXT("BuildFoundationsBro 12"));
	const TArray<FGameplayEvent>& Events = World.GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents();
	// One event that carries the number 12, not twelve events.
	ASSERT_EQ(Events.Num(), 1);
	EXPECT_EQ(Events[0].Tag.ToString(), TEXT("Stats.Gameplay.FoundationPlaced"));
	EXPECT_EQ(Events[0].Value, 12);

	ULocalUserInfo* Ada = World.GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState()->AddUser();
	// The command prints the id of the online user, so a user with a known id has to be there
	// first.
	Ada->SetSessionId(TEXT("4711"));
	FLogLines Log(TEXT("LogGame"));
	World.Exec(TEXT("PrintSessionId"));
	World.Exec(TEXT("ShowInviteUI"));
	EXPECT_TRUE(Log.Contains(TEXT("Session ID: 4711")));
	EXPECT_EQ(Ada->GetNumShownFriendsUIs(), 1);
}

TEST_F(FSession, TheCommandLineMaySetTheServersDate)
{
	// The command line belongs to the whole process. It is changed while the world opens and put
	// back at once, before a failing check could leave it changed.
	const FString CommandLine = FCommandLine::Get();
	FCommandLine::Append(TEXT(" -Christmas=40"));
	FLogLines Log(TEXT("LogSeasonalEvents"));
	FTestWorld& World = Open();
	FCommandLine::Set(*CommandLine);
	// The value is read through its property name and holds ticks, which FDateTime takes as they
	// are.
	const int64 Ticks = ValueOf<int64>(&StateOf(World), TEXT("mServerLocalDateTimeTicksAtInit"));
	// December has no day 40, so its last day, the 31st, is expected. Noon is the hour that the
	// clock had before.
	EXPECT_EQ(FDateTime(Ticks), FDateTime(2020, 12, 31, 12)) << "the day is new, the hour stays";
	EXPECT_EQ(Log.Count(TEXT("Server local date time was overridden by command line argument: ")), 1);
}

TEST_F(FSession, VisitsBestResultsAndTheServersTimeReachAClient)
{
	FTestWorld& Server = Open();
	// The server gets a head start, so that a client that counted time from its own beginning
	// would be found out below.
	Advance(5.0);
	FTestWorld& Client = OpenClient(Server);
	// Until then, his player has also found the area in which he begins.
	Advance(5.0);
	USessionListener* const Visits = MakeListener();
	USessionListener* const Records = MakeListener();
	// One listener hears both machines, so its count is the sum of the two.
	StateOf(Server).MapAreaVisistedDelegate.AddDynamic(Visits, &USessionListener::OnArea);
	StateOf(Client).MapAreaVisistedDelegate.AddDynamic(Visits, &USessionListener::OnArea);
	StateOf(Server).mOnTetrominoLeaderBoardUpdated.AddDynamic(Records, &USessionListener::OnEvent);

	// The client reports the area first, then the server twice. The repeats must not send another
	// event on either machine.
	for (FTestWorld* World : { &Client, &Server, &Server })
	{
		StateOf(*World).AddUniqueVisistedMapArea(UTestMapArea::StaticClass());
	}
	// Ada's 100 opens the board for "Quarry". Ben's 90 is less and his 100 only equal, so she
	// stays. "quarry" in small letters counts as another place: Ben opens it with 5 and Cleo beats
	// him with 6. That makes three updates and two entries.
	const FMiniGameResult Results[] = { { TEXT("Quarry"), TEXT("Ada"), 100 }, { TEXT("Quarry"), TEXT("Ben"), 90 }, { TEXT("Quarry"), TEXT("Ben"), 100 },
		{ TEXT("quarry"), TEXT("Ben"), 5 }, { TEXT("quarry"), TEXT("Cleo"), 6 } };
	for (const FMiniGameResult& Result : Results)
	{
		StateOf(Server).AddTetrominoResult(Result);
	}
	Advance(1.0);

	EXPECT_EQ(Visits->NumEvents, 2) << "once on each machine";
	EXPECT_TRUE(StateOf(Client).IsMapAreaVisisted(UTestMapArea::StaticClass()));
	EXPECT_EQ(Records->NumEvents, 3);
	const TArray<FMiniGameResult>& Board = StateOf(Client).GetTetrominoLeaderBoard();
	ASSERT_EQ(Board.Num(), 2);
	EXPECT_EQ(Board[0].PlayerName, TEXT("Ada"));
	EXPECT_EQ(Board[1].PlayerName, TEXT("Cleo"));
	// The allowed difference runs from -0.5 to 1.5 seconds, far less than the server's head start
	// of 5.
	EXPECT_NEAR((StateOf(Server).GetServerLocalDateTime() - StateOf(Client).GetServerLocalDateTime()).GetTotalSeconds(), 0.5, 1.0);
}

TEST_F(FSession, PlayTimeCountsThroughSaves)
{
	FTestWorld& World = Open();
	AKRGameState& State = StateOf(World);
	// A reference to the property itself, so the checks below see what the save functions write
	// into it.
	int32& PlayDuration = ValueOf<int32>(&State, TEXT("mPlayDurationWhenLoaded"));
	PlayDuration = 100;
	// Brings the world's clock to 10.7 seconds. Whole seconds count, so the total is 100 + 10 =
	// 110.
	Advance(10.7 - World->GetTimeSeconds());
	IKRSaveInterface::Execute_PreSaveGame(&State, 46, 0);
	EXPECT_EQ(PlayDuration, 110);
	// After the save the old value has to come back. If 110 stayed, the ten seconds that this
	// world has run would be counted twice.
	IKRSaveInterface::Execute_PostSaveGame(&State, 46, 0);
	EXPECT_EQ(PlayDuration, 100);
	EXPECT_EQ(State.GetTotalPlayDuration(), 110);
}

TEST_F(FSession, PlayersWhoLeftAreHeldOnce)
{
	FTestWorld& World = Open();
	APlayerState* Ada = World.Join()->PlayerState;
	APlayerState* Bob = World.Join()->PlayerState;
	AKRGameMode& Mode = ModeOf(World);
	// A null and a double entry, which must not survive the way through the save.
	Mode.InactivePlayerArray = { Ada, nullptr, Ada };

	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes, true);
	FObjectAndNameAsStringProxyArchive Saving(Writer, false);
	// Makes the archive a save game, which takes in just the properties marked for saving. Objects
	// are written as their path names, so Ada can be found again by hers.
	Saving.ArIsSaveGame = true;
	Mode.Serialize(Saving);
	// Another player is put in, so that loading has to replace the list and can't merely leave it
	// as it was.
	Mode.InactivePlayerArray = { Bob };
	FMemoryReader Reader(Bytes, true);
	FObjectAndNameAsStringProxyArchive Loading(Reader, false);
	Loading.ArIsSaveGame = true;
	Mode.Serialize(Loading);
	EXPECT_EQ(Mode.InactivePlayerArray, TArray<TObjectPtr<APlayerState>>({ Ada }));

	// Whoever the save brought back waits among them, and there only once.
	ASSERT_EQ(World->GetGameState()->PlayerArray.Num(), 2);
	// A null in front checks that the loop over the players passes over empty entries and still
	// reaches the ones behind.
	World->GetGameState()->PlayerArray.Insert(nullptr, 0);
	IKRSaveInterface::Execute_PostLoadGame(World->GetGameState(), 46, 0);
	EXPECT_EQ(World->GetGameState()->PlayerArray.Num(), 0);
	// Both players have moved over from the list of those present. Ada was already waiting and
	// isn't added again.
	EXPECT_EQ(Mode.InactivePlayerArray, TArray<TObjectPtr<APlayerState>>({ Ada, Bob }));
}

TEST_F(FSession, RestartsAtTheNextSlotAfterTheMinimumUptime)
{
	// The slot is midnight here.
	SetDate(FDateTime(2025, 3, 1, 23, 50));
	SetConsoleVariable(TEXT("KRGameMode.MinimumDedicatedServerUptimeBeforeRestart"), TEXT("30"));
	FTestWorld& Late = Open();
	// 23:50 plus 30 minutes is 00:20, past the first midnight, so the restart moves on to the next
	// one. At 23:30 the sum is midnight itself, which still doesn't count; at 23:29 it is 23:59,
	// and the coming midnight is taken.
	EXPECT_EQ(ModeOf(Late).GetNextSessionRestartTime(), FDateTime(2025, 3, 3)) << "midnight is too soon";
	SetDate(FDateTime(2025, 3, 1, 23, 30));
	EXPECT_EQ(ModeOf(Open()).GetNextSessionRestartTime(), FDateTime(2025, 3, 3)) << "so is exactly midnight";
	SetDate(FDateTime(2025, 3, 1, 23, 29));
	EXPECT_EQ(ModeOf(Open()).GetNextSessionRestartTime(), FDateTime(2025, 3, 2));
}

TEST_F(FSession, ARestartLosesNothingThatIsPlayedWhileItsSaveIsWritten)
{
	FTestWorld& Server = Open();
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	const FVector Place(1000, 0, 0);
	// Belongs to the old world. The lambda below uses it while that world ticks, and the restored
	// building is looked up afresh.
	const AKRBuildable* const Store = SpawnBuilding(Server, TEXT("Machines/Build_Granary"), Place);
	const TWeakObjectPtr<const UWorld> OldWorld = Server.Get(); // The new world may lie at the old one's address.
	std::atomic<int32> NumFrames = 0;
	const FDelegateHandle Handle = FWorldDelegates::OnWorldPreActorTick.AddLambda(
		[&](UWorld* World, ELevelTick, float)
		{
			if (World == OldWorld.Get())
			{
				// One item goes into the store for each frame that the old world plays, so the two
				// numbers can be compared after the restart.
				++NumFrames;
				Store->FindComponentByClass<UKRInventoryComponent>()->AddStack(FInventoryStack(1, Clay));
			}
		});
	// The workers have no time for the file before a few frames have passed, or the game waits for them.
	for (int32 Worker = 0; Worker < FTaskGraphInterface::Get().GetNumWorkerThreads(); ++Worker)
	{
		// One task for each worker, held until five frames have passed. The limit of 100 tries of
		// a millisecond keeps the test from hanging if the game waits for the workers meanwhile.
		AsyncTask(ENamedThreads::AnyThread,
			[&NumFrames]
			{
				for (int32 Try = 0; Try < 100 && NumFrames < 5; ++Try)
				{
					FPlatformProcess::Sleep(0.001f);
				}
			});
	}
	ModeOf(Server).RebootSession();
	// The restart takes several frames and ends when the handle shows another world. The limit
	// stops the loop if that doesn't happen.
	for (int32 Frame = 0; Frame < 100000 && Server.Get() == OldWorld.Get(); ++Frame)
	{
		Tick();
	}
	// The lambda refers to local variables, so it must be gone before the test returns.
	FWorldDelegates::OnWorldPreActorTick.Remove(Handle);
	const AKRBuildable* const Restored = FindBuildingAt<AKRBuildable>(Server, Place);
	// The old world has to be gone as well, which shows that the building comes from the save.
	ASSERT_TRUE(Restored && !OldWorld.IsValid());
	// If the save held just the state at the call of RebootSession, the items added while it was
	// written would be missing. The item's class is loaded again, as the earlier pointer didn't
	// keep it alive through the change of worlds.
	EXPECT_EQ(Restored->FindComponentByClass<UKRInventoryComponent>()->GetNumItems(LoadContentClass(TEXT("Items/Desc_Clay"))), NumFrames);
}

TEST(UseState, KeepsItsDetailsWhileItStaysTheSame)
{
	FUseState State;
	// Setting null on a fresh state must be harmless.
	State.SetUseState(nullptr);
	State.SetUseState(UTestUseState_Detailed::StaticClass());
	UKRUseState* const Details = State.AdditionalData;
	ASSERT_TRUE(Details && Details->IsA<UTestUseState_Detailed>());
	State.SetUseState(UTestUseState_Detailed::StaticClass());
	// The same object, not an equal one: setting the same class again must not throw away details
	// that were already filled in.
	EXPECT_EQ(State.AdditionalData, Details);
	State.SetUseState(UTestUseState_Plain::StaticClass());
	// The plain state has no details, so those of the state before must not linger.
	EXPECT_EQ(State.AdditionalData, nullptr);
	EXPECT_EQ(State.State, UTestUseState_Plain::StaticClass());
	State.SetUseState(nullptr);
	EXPECT_FALSE(State.State);

	// The answer depends on the class alone, without an object of it. With no state given, the
	// answer is no.
	EXPECT_TRUE(UKRUseState::CanUseInState(UTestUseState_Detailed::StaticClass()));
	EXPECT_FALSE(UKRUseState::CanUseInState(UTestUseState_Plain::StaticClass()));
	EXPECT_FALSE(UKRUseState::CanUseInState(nullptr));
}
