/*
 * Tests what a game instance does beyond running a map: starting, queueing errors, answering
 * encryption requests, telemetry, joining, input devices, mods, and the sessions and saves of a
 * dedicated server. A test opens a UTestGameInstance in an empty map, calls it directly or through
 * engine broadcasts, and reads the result from its state, a listener or the log. The server plugin
 * is steered by two static flags, to be set before the game is opened. Flags, command line and
 * exit request are shared by the whole process, so the fixture's destructor resets them.
 */
#include "ModuleTypes.h"
#include "WorldFixture.h"

#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "DedicatedServerSettings.h"
#include "Engine/GameViewportClient.h"
#include "Engine/PendingNetGame.h"
#include "Framework/Application/SlateApplication.h"
#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "Interfaces/IPluginManager.h"
#include "KRGameMode.h"
#include "Logging/LogSuppressionInterface.h"
#include "Misc/CommandLine.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "MoviePlayer.h"
#include "Player/KRLocalPlayer.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Serialization/MemoryWriter.h"
#include "Settings/KRGameUserSettings.h"
#include "Widgets/SViewport.h"
#include "ZUZedivodav.h"

// In a standalone game this decides whether GetDedicatedServerInterface returns anything and
// whether an encryption token is accepted.
bool UTestServerPlugin::bIsThere = false;
// Set together with bIsThere, it makes StartGameInstance keep the world that is already open
// instead of opening the map of the command line.
bool UTestServerPlugin::bOpensSession = false;

UKRDedicatedServerGameModeComponentInterface* UTestServerPlugin::GetGameModeComponent(AKRGameMode* GameMode)
{
	return NewObject<UKRDedicatedServerGameModeComponentInterface>(GameMode);
}

FEncryptionKeyResponse UTestServerPlugin::ProcessEncryptionToken(const FString& EncryptionToken)
{
	FEncryptionKeyResponse Response(EEncryptionResponse::Success, FString());
	// The token comes back as the identifier, so a test can tell that the answer came from here.
	// No key is set.
	Response.EncryptionData.Identifier = EncryptionToken;
	return Response;
}

class FGameInstance : public FWorldFixture
{
public:
	virtual ~FGameInstance() override
	{
		UTestServerPlugin::bIsThere = false;
		UTestServerPlugin::bOpensSession = false;
		FCommandLine::Set(*CommandLine);
		// A test below requests the exit, and a game does not start while such a request stands,
		// so it must not outlast the test.
		ResetEngineExitRequest();
	}

	/** A game of a player at this machine, without the module that opens a server's session. */
	UTestGameInstance& OpenGame(ENetMode NetMode = NM_Standalone)
	{
		// The cast holds because the same class is passed to OpenWorld. With another instance
		// class it would yield null, which is dereferenced here.
		return *Cast<UTestGameInstance>(OpenWorld(TEXT("/Tests/Maps/Empty"), { NetMode, UTestGameInstance::StaticClass() }).GetGameInstance());
	}

private:
	// A copy, since FCommandLine::Get returns a pointer to the buffer that Set overwrites. It is
	// taken when the test object is made, before the test's body changes anything.
	const FString CommandLine = FCommandLine::Get();
};

TEST_F(FGameInstance, MakesWhatLivesForTheWholeProcess)
{
	// Even a dedicated server, at which nobody plays, has a music manager and user settings.
	const UTestGameInstance& Game = OpenGame(NM_DedicatedServer);
	EXPECT_TRUE(Game.GetSaveSystem());
	EXPECT_TRUE(Game.GetMusicManager());
	EXPECT_TRUE(Game.GetLocalPersistenceStore());
	EXPECT_TRUE(Game.GetOnlineSession());
	EXPECT_TRUE(UKRGameUserSettings::GetKRGameUserSettings());
}

TEST_F(FGameInstance, LetsTheServerPluginOpenTheSession)
{
	FCommandLine::Set(TEXT("/Tests/Maps/Empty"));
	const struct
	{
		// A plugin that is there but opens no session leaves the map to the game. With both flags
		// set, the plugin takes over and no map is opened.
		bool bIsThere, bOpensSession, bIsMapOpened;
	} Cases[] = { { false, false, true }, { true, false, true }, { true, true, false } };
	for (const auto& Case : Cases)
	{
		UTestServerPlugin::bIsThere = Case.bIsThere;
		UTestServerPlugin::bOpensSession = Case.bOpensSession;
		UTestGameInstance& Game = OpenGame();
		// Opening a map destroys the world before it, so this weak pointer going stale is the sign
		// that a map was opened.
		const TWeakObjectPtr<UWorld> Before = Game.GetWorld();
		const FLogLines Lines;
		Game.StartGameInstance();
		EXPECT_EQ(!Before.IsValid(), Case.bIsMapOpened);
		EXPECT_EQ(Game.NumStarts, 1) << "listeners hear of the start in any case";
		EXPECT_EQ(Lines.Count(TEXT("Telemetry, disabled")), 1);
		EXPECT_EQ(Game.GetDedicatedServerInterface() != nullptr, Case.bIsThere);
	}

	UTestGameInstance& Game = OpenGame();
	RequestEngineExit(TEXT("Test"));
	Game.StartGameInstance();
	EXPECT_EQ(Game.NumStarts, 0) << "nothing starts when the process is about to end";
}

TEST_F(FGameInstance, KeepsEachErrorOnceAndAnswersEveryPush)
{
	UTestGameInstance& Game = OpenGame();
	UTestListener* Listener = NewObject<UTestListener>(&Game);
	Game.mOnNewError.AddDynamic(Listener, &UTestListener::OnEvent);

	EXPECT_FALSE(Game.GetNextError());
	// A, B and A again leave two errors to fetch, B and then A. The repeated push still reaches
	// the listener, hence three events for two errors.
	UKRGameInstance::PushError(Game.GetWorld(), UTestErrorA::StaticClass());
	Game.PushError(UTestErrorB::StaticClass());
	Game.PushError(UTestErrorA::StaticClass());
	EXPECT_EQ(Listener->NumEvents, 3);
	// Peeking takes nothing out, so the next call returns the same error. What comes back is the
	// default object of the error's class, not a new instance.
	EXPECT_EQ(Game.PeekNextError(), GetDefault<UTestErrorB>());
	EXPECT_EQ(Game.GetNextError(), GetDefault<UTestErrorB>());
	EXPECT_EQ(Game.GetNextError(), GetDefault<UTestErrorA>());
	EXPECT_FALSE(Game.GetNextError());

	const FLogLines Lines(TEXT("LogGame"));
	Game.PushError(nullptr);
	// UTestListener is no error class, so TSubclassOf yields null for it and this push ends like
	// the one above: a log line, no event and nothing queued.
	Game.PushError(TSubclassOf<UKRErrorMessage>(UTestListener::StaticClass()));
	EXPECT_EQ(Lines.Count(TEXT("PushError: Got a null error, ignoring")), 2);
	EXPECT_EQ(Listener->NumEvents, 3);
	EXPECT_FALSE(Game.PeekNextError());

	Game.PushError(UTestErrorQuit::StaticClass());
	EXPECT_EQ(Game.PeekNextError(), GetDefault<UTestErrorQuit>());
	EXPECT_EQ(Listener->NumEvents, 3) << "it leads to the main menu instead";
	EXPECT_FALSE(IsEngineExitRequested());
}

TEST_F(FGameInstance, QueuesNetworkErrorsAndForgetsTheOldest)
{
	UTestGameInstance& Game = OpenGame();
	const FLogLines Lines(TEXT("LogGame"));
	FKRGameNetworkErrorMsg Message;
	EXPECT_FALSE(Game.GetLatestNetworkError(Message));
	// The game hears of failures through the engine's broadcast. World and driver are null here,
	// so its handler has to manage without them.
	GEngine->BroadcastNetworkFailure(nullptr, nullptr, ENetworkFailure::ConnectionLost, TEXT("first"));
	// A value without a text of its own is logged as unknown, but it is queued with its type
	// unchanged.
	GEngine->BroadcastNetworkFailure(nullptr, nullptr, ENetworkFailure::Type(11), TEXT("second"));
	EXPECT_TRUE(Lines.Contains(TEXT("Type: ConnectionLost, MSG: first")));
	EXPECT_TRUE(Lines.Contains(TEXT("Unknown ENetworkFailure error occurred.")));

	EXPECT_TRUE(Game.GetLatestNetworkError(Message));
	EXPECT_EQ(Message.errorMsg, TEXT("first"));
	// The result tells whether another error is waiting, not whether one was removed: with two
	// queued it is true at first, then false, and false again once the queue is empty.
	EXPECT_TRUE(Game.PopLatestNetworkError());
	EXPECT_TRUE(Game.GetLatestNetworkError(Message));
	EXPECT_EQ(Message.errorType, ENetworkFailure::Type(11));
	EXPECT_FALSE(Game.PopLatestNetworkError());
	EXPECT_FALSE(Game.PopLatestNetworkError());

	// Sends five more than the queue holds. The messages 0 to 4 are dropped from the front, so the
	// first one left is 5.
	for (int32 Index = 0; Index < UKRGameInstance::MaxNetworkErrors + 5; ++Index)
	{
		GEngine->BroadcastNetworkFailure(nullptr, nullptr, ENetworkFailure::ConnectionLost, LexToString(Index));
	}
	EXPECT_TRUE(Game.GetLatestNetworkError(Message));
	EXPECT_EQ(Message.errorMsg, TEXT("5"));
}

TEST_F(FGameInstance, AsksTheServerPluginForKeys)
{
	// Without the plugin a token is refused, but a failed encryption still lets the connection
	// through. With the plugin it is the other way round: the token is accepted and a failure
	// rejects the connection.
	for (const bool bIsThere : { false, true })
	{
		UTestServerPlugin::bIsThere = bIsThere;
		UTestGameInstance& Game = OpenGame();
		FEncryptionKeyResponse Answer;
		// The lambda writes to a local variable that is read right afterwards, so the game has to
		// answer within the call.
		Game.ReceivedNetworkEncryptionToken(
			TEXT("token"), FOnEncryptionKeyResponse::CreateLambda([&Answer](const FEncryptionKeyResponse& Response) { Answer = Response; }));
		EXPECT_EQ(Answer.Response, bIsThere ? EEncryptionResponse::Success : EEncryptionResponse::Failure);
		EXPECT_EQ(Answer.EncryptionData.Identifier, bIsThere ? TEXT("token") : TEXT(""));
		EXPECT_EQ(
			Game.ReceivedNetworkEncryptionFailure(nullptr), bIsThere ? EEncryptionFailureAction::RejectConnection : EEncryptionFailureAction::AllowConnection);
		// Executing an unbound delegate is an error in Unreal, so the game has to check it before
		// it answers.
		Game.ReceivedNetworkEncryptionToken(TEXT("token"), FOnEncryptionKeyResponse());
	}
}

TEST_F(FGameInstance, HandsOutTheKeyThatBelongsToTheToken)
{
	UTestGameInstance& Game = OpenGame();
	const struct
	{
		const TCHAR* URL;
		const TCHAR* Token;
		// In order: a token that differs from the URL's in case alone and is accepted, a different
		// token, the right token without a key, and a URL without a token. A match is not enough;
		// there must be a key to hand out.
		bool bHasKey, bSucceeds;
	} Cases[] = { { TEXT("/Game/Map?EncryptionToken=Abc"), TEXT("aBC"), true, true }, { TEXT("/Game/Map?EncryptionToken=Abc"), TEXT("other"), true, false },
		{ TEXT("/Game/Map?EncryptionToken=Abc"), TEXT("Abc"), false, false }, { TEXT("/Game/Map"), TEXT(""), false, false } };
	for (const auto& Case : Cases)
	{
		Game.SetPendingConnectionEncryptionData({ Case.Token, { Case.bHasKey ? TArray<uint8>{ 1, 2, 3 } : TArray<uint8>(), {}, TEXT("id") } });
		UPendingNetGame* Pending = NewObject<UPendingNetGame>();
		Pending->URL = FURL(Case.URL);
		FEncryptionKeyResponse Answer;
		// The call passes nothing but the delegate. Binding it to the pending game gives the game
		// instance a way to reach that object and the token in its URL; a plain lambda would carry
		// no object.
		Game.ReceivedNetworkEncryptionAck(
			FOnEncryptionKeyResponse::CreateWeakLambda(Pending, [&Answer](const FEncryptionKeyResponse& Response) { Answer = Response; }));
		EXPECT_EQ(Answer.Response, Case.bSucceeds ? EEncryptionResponse::Success : EEncryptionResponse::Failure)
			<< TCHAR_TO_UTF8(Case.URL) << TCHAR_TO_UTF8(Case.Token);
		// A refusal must not carry the stored key: in the second case three bytes are stored, yet
		// none may come back.
		EXPECT_EQ(Answer.EncryptionData.Key.Num(), Case.bSucceeds ? 3 : 0);
	}
}

TEST_F(FGameInstance, RunsTelemetryWithBothPlatformAndPlayerOrNeither)
{
	FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Empty"), { NM_DedicatedServer, UTestGameInstance::StaticClass() });
	UTestGameInstance& Game = *Cast<UTestGameInstance>(World.GetGameInstance());
	const struct
	{
		const TCHAR* Platform;
		const TCHAR* Player;
		bool bRuns;
	} Cases[] = { { TEXT("steam"), TEXT(""), false }, { TEXT(""), TEXT("7"), false }, { TEXT("st\u00e9am"), TEXT("7"), true }, { TEXT(""), TEXT(""), true } };
	for (const auto& Case : Cases)
	{
		// The failing cases come first, while no telemetry from an earlier success could be found
		// by mistake. The last case leaves an instance running, without a platform, for the
		// submissions below.
		EXPECT_EQ(Game.InitTelemetry(TEXT("Game"), TEXT("1"), Case.Platform, Case.Player), Case.bRuns);
		const UZUZedivodav* Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld(World);
		ASSERT_EQ(Telemetry != nullptr, Case.bRuns);
		// The accented letter is outside ASCII and is replaced, so the third platform arrives as
		// "st?am".
		EXPECT_TRUE(!Telemetry || Telemetry->GetOnlinePlatformIdentifier() == (*Case.Platform ? TEXT("st?am") : TEXT("")));
	}

	// Null gives no state to report, so mp_state has to stay missing altogether.
	Game.SubmitNetModeTelemetry(nullptr);
	Game.SubmitModTelemetry();
	Game.SubmitGameStartTelemetry();
	const UZUZedivodav* Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld(World);
	EXPECT_FALSE(Telemetry->GetStates().Contains(TEXT("mp_state")));
	EXPECT_EQ(Telemetry->GetStates().FindRef(TEXT("using_mods")), TEXT("false"));
	// Of the three submissions just one becomes an event, that of the game's start. The mods are
	// recorded as a state.
	ASSERT_EQ(Telemetry->GetEvents().Num(), 1);
	TArray<FString> Fields;
	Telemetry->GetEvents()[0].Fields.GetKeys(Fields);
	// Arrays compare element by element, so the order of the fields counts as well as their names.
	EXPECT_EQ(Fields, (TArray<FString>{ TEXT("os_language"), TEXT("game_language"), TEXT("cpu"), TEXT("gpu"), TEXT("screen_res") }));

	Game.ShutdownGameAnalytics();
	EXPECT_FALSE(UKRGameInstance::GetTelemetryInstanceFromWorld(World));
	EXPECT_FALSE(UKRGameInstance::GetTelemetryInstanceFromWorld(nullptr));
}

TEST_F(FGameInstance, ReportsTheMultiplayerStateAfterEveryMap)
{
	FCommandLine::Set(TEXT("/Tests/Maps/Empty"));
	UTestGameInstance& Game = OpenGame();
	Game.StartGameInstance();
	// The start has already opened its map, and starting telemetry sets no mp_state itself, so the
	// state read below comes from the map that Browse opens.
	ASSERT_TRUE(Game.InitTelemetry(TEXT("Game"), TEXT("1"), FString(), FString()));
	FString Error;
	GEngine->Browse(*Game.GetWorldContext(), FURL(TEXT("/Tests/Maps/Empty")), Error);
	EXPECT_EQ(UKRGameInstance::GetTelemetryInstanceFromWorld(Game.GetWorld())->GetStates().FindRef(TEXT("mp_state")), TEXT("dedicated server"));
}

TEST_F(FGameInstance, JoinsOnlyWithPlayerSessionAndId)
{
	class FSessionInfo final : public FOnlineSessionInfo
	{
	public:
		virtual bool IsValid() const override { return true; }
		virtual FString ToString() const override { return TEXT("1"); }
		virtual FString ToDebugString() const override { return TEXT("1"); }
	};
	UTestGameInstance& Game = OpenGame();
	UKRLocalPlayer* Player = NewObject<UKRLocalPlayer>(GEngine);
	FOnlineSessionSearchResult Session;
	const FLogLines Lines(TEXT("LogGame"));
	// The session has no info yet. From here on, one missing thing is supplied at a time: missing
	// info or a missing player is refused silently, a player without a net id with a log line.
	EXPECT_FALSE(Game.JoinSession(Player, Session));
	Session.Session.SessionInfo = MakeShared<FSessionInfo>();
	EXPECT_FALSE(Game.JoinSession(nullptr, Session));
	EXPECT_EQ(Lines.Get().Num(), 0);
	EXPECT_FALSE(Game.JoinSession(Player, Session));
	EXPECT_TRUE(Lines.Contains(TEXT("no valid net id")));
	Player->SetCachedUniqueNetId(FUniqueNetIdRepl(TEXT("7"), TEXT("Test")));
	EXPECT_TRUE(Game.JoinSession(Player, Session));
	EXPECT_EQ(Game.GetCurrentJoinSessionState(), EJoinSessionState::JSS_NotJoiningSession);
}

TEST_F(FGameInstance, TakesTheInputDevicesThatThePlayerWants)
{
	TAutoConsoleVariable<bool> ForceControllerUI(TEXT("QVT.ForceControllerUI"), false, TEXT(""));
	// This part runs before Slate is created, so a server has to store the mode without touching
	// the Slate application.
	UTestGameInstance& Server = OpenGame(NM_DedicatedServer);
	Server.SetInputDeviceMode(EInputDeviceMode::InputDeviceMode_Gamepad);
	EXPECT_EQ(Server.GetInputDeviceMode(), EInputDeviceMode::InputDeviceMode_Gamepad);
	EXPECT_TRUE(UKRGameInstance::GetConsoleVariableBool("kr.ForceMouseAndKeyboardDeviceType")) << "a server changes no variable";

	FSlateApplication::Create();
	UTestGameInstance& Game = OpenGame();
	UTestListener* Listener = NewObject<UTestListener>(&Game);
	FKRInputDeviceTypeChangedDelegate OnChanged;
	// Still unbound, so there is nothing to call; the listener's list starts with the two calls
	// after the binding.
	Game.AddAndCallDeviceTypeChangedCallback(OnChanged);
	OnChanged.BindDynamic(Listener, &UTestListener::OnDeviceType);
	Game.AddAndCallDeviceTypeChangedCallback(OnChanged);
	// Adding it again calls the listener at once but does not register it twice. The list holds
	// two entries now, and the later change of device makes it three, not four.
	Game.AddAndCallDeviceTypeChangedCallback(OnChanged);
	Game.OnLastInputDeviceTypeChanged(EInputDeviceType::Gamepad);
	EXPECT_EQ(Listener->DeviceTypes, (TArray<EInputDeviceType>{ EInputDeviceType::MouseAndKeyboard, EInputDeviceType::MouseAndKeyboard }))
		<< "the device is forced";

	// The mode read back differs from the one set, as the gamepad is added to it. The device is no
	// longer forced either, so the switch to the gamepad below reaches the listener.
	Game.SetInputDeviceMode(EInputDeviceMode::InputDeviceMode_MouseAndKeyboard);
	EXPECT_EQ(Game.GetInputDeviceMode(), EInputDeviceMode::InputDeviceMode_MouseAndKeyboardAndGamepad);
	EXPECT_TRUE(ForceControllerUI.GetValueOnGameThread());
	FSlateApplication::Get().SetLastInputDeviceType(EInputDeviceType::Gamepad);
	EXPECT_EQ(Listener->DeviceTypes.Num(), 3) << "added once";
	EXPECT_FALSE(FSlateApplication::Get().GetCursorUser()->IsCursorVisible());
	EXPECT_FALSE(FSlateApplication::Get().AreMouseHoverEventsEnabled());

	Game.SetInputDeviceMode(EInputDeviceMode::InputDeviceMode_Gamepad);
	EXPECT_EQ(Game.GetActiveInputDeviceType(), EInputDeviceType::Gamepad);
	// The console variable outranks the mode: the mode is still that of the gamepad, yet mouse and
	// keyboard count as active.
	UKRGameInstance::SetConsoleVariable("kr.ForceMouseAndKeyboardDeviceType", true);
	EXPECT_EQ(Game.GetActiveInputDeviceType(), EInputDeviceType::MouseAndKeyboard);
	// Setting an unknown variable does not create it, so it still reads as false.
	UKRGameInstance::SetConsoleVariable("no.such.variable", true);
	EXPECT_FALSE(UKRGameInstance::GetConsoleVariableBool("no.such.variable"));

	Game.mOnFocusChangedDelegate.AddDynamic(Listener, &UTestListener::OnEvent);
	// Two changes of focus within one frame reach nobody at first; the listener is called in the
	// next tick.
	FSlateApplication::Get().SetKeyboardFocus(Game.GetGameViewportClient()->GetGameViewportWidget());
	FSlateApplication::Get().ClearKeyboardFocus();
	EXPECT_EQ(Listener->NumEvents, 0);
	Tick();
	EXPECT_GT(Listener->NumEvents, 0) << "the focus has settled";
	// The Slate application is global and was created by this test, so it is shut down here; the
	// destructor of FGameInstance does not do it.
	FSlateApplication::Shutdown();
}

TEST_F(FGameInstance, ShowsALoadingScreenToPlayersOnly)
{
	// There is one movie player for the process. Emptying its screen first ensures that the server
	// is not blamed for one that an earlier game set up.
	GetMoviePlayer()->SetupLoadingScreen(FLoadingScreenAttributes());
	OpenGame(NM_DedicatedServer);
	EXPECT_FALSE(GetMoviePlayer()->GetLoadingScreenAttributes().IsValid());
	OpenGame(NM_Standalone);
	EXPECT_TRUE(GetMoviePlayer()->GetLoadingScreenAttributes().WidgetLoadingScreen.IsValid());
	EXPECT_EQ(GetMoviePlayer()->GetLoadingScreenAttributes().MinimumLoadingScreenDisplayTime, 3.f);
}

TEST_F(FGameInstance, ListsModsOnce)
{
	const FString Project = FPaths::ProjectSavedDir() + TEXT("ModProject/");
	FFileHelper::SaveStringToFile(
		TEXT("{\"VersionName\":\"1.2\",\"CreatedBy\":\"Ada\",\"Description\":\"More belts\"}"), *(Project + TEXT("Plugins/MoreBelts/MoreBelts.uplugin")));
	// Plugins are looked for below the project directory, so it is changed just for the length of
	// the refresh that has to find MoreBelts.
	FPaths::SetProjectDir(Project);
	IPluginManager::Get().RefreshPluginsList();
	FPaths::SetProjectDir(FString());

	UTestGameInstance& Game = OpenGame();
	const TArray<FKRModPackage>& Packages = Game.GetModPackages();
	EXPECT_TRUE(Game.FindModPackages());
	// The count is compared with itself, not with a fixed number, since other packages may be
	// listed besides MoreBelts.
	const int32 Num = Packages.Num();
	EXPECT_TRUE(Game.FindModPackages());
	EXPECT_EQ(Packages.Num(), Num);
	const FKRModPackage* Mod = Packages.FindByPredicate([](const FKRModPackage& Package) { return Package.ModPath == TEXT("/MoreBelts/"); });
	ASSERT_TRUE(Mod);
	EXPECT_EQ(Mod->Author + Mod->Version + Mod->Description, TEXT("Ada1.2More belts"));

	// GetKRUGC writes a line for each package, which the log would drop at a stricter level. The
	// level applies to the whole process, so it is lowered again afterwards.
	FLogSuppressionInterface::Get().ProcessCmdString(TEXT("LogTemp Log"));
	const FLogLines Lines(TEXT("LogTemp"));
	Game.GetKRUGC(nullptr, nullptr, nullptr, nullptr);
	EXPECT_EQ(Lines.Count(TEXT("GetKRUGC ")), Num);
	FLogSuppressionInterface::Get().ProcessCmdString(TEXT("LogTemp Warning"));
	IPluginManager::Get().RefreshPluginsList();
}

TEST_F(FGameInstance, AServerOpensOneNewSessionAtATime)
{
	UTestGameInstance& Game = OpenGame(NM_DedicatedServer);
	IKRDedicatedServerInterface* Server = Game.GetDedicatedServerInterface();
	ASSERT_TRUE(Server);
	FCommonSessionCreationSettings Settings;
	Settings.MapAssetPath = FTopLevelAssetPath(TEXT("/Game/Maps/Start.Start"));
	// The name contains an option. Pasted into the URL as it is, "sessionName=Mine?loadgame=Yours"
	// would be read as two options and ask for a save to be loaded.
	Settings.URLOptions.Add(TEXT("sessionName"), TEXT("Mine?loadgame=Yours"));

	USessionMigrationSequence* Sequence = Server->CreateOnlineSession(Settings);
	Sequence->Start();
	// The first sequence is still under way, so a second request gets null.
	EXPECT_FALSE(Server->CreateOnlineSession(Settings));
	OpenGame(); // another game's map is not ours
	EXPECT_FALSE(Sequence->IsFinished());
	EXPECT_TRUE(AdvanceUntil([Sequence] { return Sequence->IsFinished(); }));
	EXPECT_TRUE(Sequence->HasSucceeded());
	EXPECT_EQ(Game.GetWorld()->URL.Map, TEXT("/Game/Maps/Start"));
	EXPECT_FALSE(Game.GetWorld()->URL.HasOption(TEXT("loadgame"))) << "a name brings no options";

	// With the first sequence finished, a new one is accepted. A map that cannot be opened must
	// still end its sequence, without success, or the server would wait for ever.
	Settings.MapAssetPath = FTopLevelAssetPath(TEXT("/Tests/Maps/Nowhere.Nowhere"));
	Sequence = Server->CreateOnlineSession(Settings);
	Sequence->Start();
	EXPECT_TRUE(AdvanceUntil([Sequence] { return Sequence->IsFinished(); }));
	EXPECT_FALSE(Sequence->HasSucceeded());
}

TEST_F(FGameInstance, AServerGoesOnWithTheNewestSaveOfItsSession)
{
	const FString Folder = UKRSaveSystem::GetSaveDirectoryPath() + FKRSavePlatform::REL_COMMON_SERVER;
	const struct
	{
		const TCHAR* Name;
		const TCHAR* Session;
		// New is the latest save of the session Mine, but Other, of the session Yours, is the
		// latest of all. The cases below depend on this difference.
		int32 Day;
	} Saves[] = { { TEXT("Old"), TEXT("Mine"), 1 }, { TEXT("New"), TEXT("Mine"), 3 }, { TEXT("Other"), TEXT("Yours"), 5 } };
	for (const auto& Save : Saves)
	{
		FSaveHeader Header;
		Header.SaveVersion = FSaveHeader::OldestSupportedSaveVersion;
		Header.BuildVersion = 1;
		Header.SaveName = Save.Name;
		Header.MapName = TEXT("Start");
		Header.MapOptions = TEXT("?DayLength=20");
		Header.SessionName = Save.Session;
		Header.SaveDateTime = FDateTime(2025, 6, Save.Day);
		TArray64<uint8> Bytes;
		FMemoryWriter64 Writer(Bytes);
		// The header has to be written first, as the file begins with it. The writer lets Bytes
		// grow, so the body can be appended behind it.
		UKRSaveSession::SerializeHeader(Writer, Header);
		Bytes.AddZeroed(3 * sizeof(int32)); // The body has no objects, no data and no destroyed actors.
		ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes, FKRSavePlatform::SaveNameToFileName(Folder, Save.Name), false, false));
	}

	// It names no map, so the server has to find its own in a save or in its settings.
	FCommandLine::Set(TEXT("-port=0")); // any that is free
	UDedicatedServerSettings* Settings = ChangeDefaults<UDedicatedServerSettings>();
	const struct
	{
		const TCHAR* Session;
		bool bContinue;
		// Mine goes on with New, and an empty name with Other. Their options are those of the
		// save's header followed by loadgame. Third has no save and Fourth must not continue, so
		// both begin anew with the options for a new game.
		const TCHAR* Options;
	} Cases[] = { { TEXT("Mine"), true, TEXT("?DayLength=20?loadgame=New") }, { TEXT(""), true, TEXT("?DayLength=20?loadgame=Other") },
		{ TEXT("Third"), true, TEXT("?SampleFactory?skiponboarding?startloc=Meadow") },
		{ TEXT("Fourth"), false, TEXT("?SampleFactory?skiponboarding?startloc=Meadow") } };
	for (const auto& Case : Cases)
	{
		Settings->mSessionName = Case.Session;
		Settings->mContinueSession = Case.bContinue;
		UTestGameInstance& Game = OpenGame(NM_DedicatedServer);
		Game.StartGameInstance();
		EXPECT_EQ(Game.GetWorld()->URL.Map, TEXT("/Game/Maps/Start"));
		EXPECT_EQ(Game.GetWorld()->URL.GetOptionsText(), Case.Options);
		// An empty setting takes over the name from the save that was loaded, which is Yours.
		EXPECT_EQ(Game.GetWorld()->GetAuthGameMode<AKRGameMode>()->GetSaveSessionName(), *Case.Session ? Case.Session : TEXT("Yours"));
	}
	// Servers look for saves in this common folder, so a server started later could go on with one
	// of these.
	IFileManager::Get().DeleteDirectory(*Folder, false, true);
}
