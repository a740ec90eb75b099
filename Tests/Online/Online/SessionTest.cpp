/*
 * Runs a server and its clients as worlds in one process and checks administration, saves and the
 * published session attributes. In the Administrators tests a call on a client's admin interface
 * travels to the server, and the answer comes back through a bound delegate to Recorder, which
 * keeps it as a line of text. A test therefore sends requests, waits for the number of answers or
 * for a server state, and then looks at the server directly. The Sessions tests watch a server's
 * or a bare session through its attributes and view models.
 */
#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "Factory/KRNetConstructionID.h"
#include "FindActor.h"
#include "HAL/FileManager.h"
#include "KRGameState.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "Net/NetSocket.h"
#include "Online/KRSessionSettingsModel.h"
#include "OnlineFixture.h"
#include "OnlineTestTypes.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRSchematic.h"
#include "Progression/KRSchematicManager.h"
#include "Replication/KRNetConstructionFunctionLibrary.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "SeedOf.h"
#include "Server/KRAdminInterface.h"
#include "Server/KRGameSession.h"
#include "StateOf.h"
#include "UI/KRSessionInformationModel.h"

/** A server with the administrator Ada and the ordinary player Ben. */
class Administrators : public FOnlineFixture
{
public:
	// The server has to be open before the clients join, and Ada must be known there before she
	// can be made an administrator.
	void SetUp() override
	{
		Server = &OpenServer(TEXT("Tinworks"));
		Ada = &OpenClient(*Server, TEXT("?Name=Ada"));
		Ben = &OpenClient(*Server, TEXT("?Name=Ben"));
		ModeOf(*Server).GameSession->AddAdmin(StateOf(*Server, TEXT("Ada"))->GetOwningController());
		// Both arrive by replication: Ada's interface, and Ben's state in her world. The tests use
		// them at once without checking.
		ASSERT_TRUE(AdvanceUntil([&] { return AdminOf(*Ada) && StateOf(*Ada, TEXT("Ben")); }));
		OnListed.BindDynamic(Recorder, &UAnswerRecorder::OnListed);
		OnDeleted.BindDynamic(Recorder, &UAnswerRecorder::OnDeleted);
		OnSaved.BindDynamic(Recorder, &UAnswerRecorder::OnSaved);
	}
	// The line conditions are not tied to a world, so a slow line set by one test would last into
	// the next.
	void TearDown() override { NetSockets::SetLocalConditions({}); }

	// Null while the player has no interface, which lets the tests use it as a condition to wait
	// for. The world must already have a player.
	static AKRAdminInterface* AdminOf(const FTestWorld& World) { return CastChecked<AKRPlayerController>(World.GetPlayer())->GetAdminInterface(); }
	bool HasSave(const TCHAR* Name) const { return UKRSaveSystem::Get(Server->Get())->SaveGameExistsSync(Name); }
	bool WaitForAnswers(int32 Num)
	{
		// Counts the answers since the last reset, not since the call, so a test has to add up its
		// earlier requests.
		return AdvanceUntil([&] { return Recorder->Answers.Num() >= Num; });
	}

	FTestWorld *Server = nullptr, *Ada = nullptr, *Ben = nullptr;
	UAnswerRecorder* const Recorder = Keep<UAnswerRecorder>();
	FOnAdminEnumerateSaveGamesComplete OnListed;
	FOnAdminDeleteSaveGameComplete OnDeleted;
	FOnAdminSaveGameComplete OnSaved;
};

TEST_F(Administrators, ManageSavesOverASlowLineWithSeveralRequestsInFlight)
{
	// Set after SetUp, so the clients have already joined over an undisturbed line.
	NetSockets::SetLocalConditions({ .Delay = 0.3, .Jitter = 0.05, .Loss = 0.05, .Seed = SeedOf(1) });
	AKRAdminInterface& Admin = *AdminOf(*Ada);
	Admin.SaveGame(false, TEXT("Morning"), OnSaved);
	ASSERT_TRUE(WaitForAnswers(1));
	Admin.SaveGame(false, TEXT("Noon"), OnSaved);
	Admin.EnumerateSaveGames(false, OnListed);
	Admin.EnumerateSaveGames(false, OnListed);
	// A session without content is deleted with success, as the two "deleted true" below show.
	Admin.DeleteSaveSession(false, FSessionSaveStruct(), OnDeleted);
	// One answer from before and four from the requests in flight.
	ASSERT_TRUE(WaitForAnswers(5));
	// Sent after the answers above, so "Noon" has been saved by the time it is to be deleted.
	Admin.DeleteSaveFile(false, TEXT("Noon"), OnDeleted);
	ASSERT_TRUE(WaitForAnswers(6));
	// Requests that overlap may be answered in another order, so the lines are sorted before they
	// are compared.
	Recorder->Answers.Sort();
	EXPECT_EQ(FString::Join(Recorder->Answers, TEXT(",")), TEXT("deleted true,deleted true,listed true,listed true,saved true,saved true"));
	EXPECT_FALSE(HasSave(TEXT("Noon")));

	// Of the header that the client sends, only the name counts.
	const FSaveHeader* const Listed = Recorder->Saves.FindByPredicate([](const FSaveHeader& Save) { return Save.SaveName == TEXT("Morning"); });
	ASSERT_TRUE(Listed);
	FSaveHeader Forged = *Listed;
	Forged.MapOptions = TEXT("?Forged=1");
	Forged.SessionName = TEXT("Forged");
	Admin.LoadGame(false, Forged);
	ASSERT_TRUE(AdvanceUntil([&] { return ModeOf(*Server).ShouldLoadSave(); }));
	EXPECT_FALSE((*Server)->URL.ToString().Contains(TEXT("Forged")));
}

TEST_F(Administrators, PromoteAndKickOrdinaryPlayersOnly)
{
	FTestWorld& Cleo = OpenClient(*Server, TEXT("?Name=Cleo"));
	ASSERT_TRUE(AdvanceUntil([&] { return StateOf(*Ada, TEXT("Cleo")) != nullptr; }));
	// The interface is missing from Ben's world altogether, not merely unused.
	EXPECT_FALSE(FindActor<AKRAdminInterface>(*Ben));
	const FLogLines Log;
	// Weak, so that it shows whether the body outlives the player who is kicked.
	const TWeakObjectPtr<APawn> Body = StateOf(*Server, TEXT("Ben"))->GetPawn();
	AdminOf(*Ada)->MakeAdmin(StateOf(*Ada, TEXT("Cleo")));
	// Follows the promotion without a pause. The server must have carried out the first call when
	// it handles this one, so the kick is refused.
	AdminOf(*Ada)->KickPlayer(StateOf(*Ada, TEXT("Cleo")));
	// A missing player must pass without effect; the single kick and the two remaining members
	// below confirm it.
	AdminOf(*Ada)->KickPlayer(nullptr);
	AdminOf(*Ada)->KickPlayer(StateOf(*Ada, TEXT("Ben")));
	Advance(2.0);
	EXPECT_TRUE(AdminOf(Cleo));
	EXPECT_EQ(Log.Count(TEXT("who is also an admin")), 2);
	EXPECT_EQ(Log.Count(TEXT("Kicked: You were removed")), 1);
	EXPECT_EQ(Published(*Server, TEXT("NumSessionMembers")).GetInt64(), 2);
	EXPECT_TRUE(Body.IsValid());
}

TEST_F(Administrators, EveryCallIsRefusedWithoutTheRight)
{
	// Gives the load and delete calls a real target, so their lack of effect comes from the
	// refusal and not from a missing file.
	ASSERT_TRUE(ModeOf(*Server).GetSaveSession()->SaveAndWait(TEXT("Precious")));
	FSaveHeader Header;
	Header.SaveName = TEXT("Precious");
	const auto TryAll = [&](AKRAdminInterface& Admin, AKRPlayerState* Target)
	{
		Admin.KickPlayer(Target);
		Admin.MakeAdmin(Target);
		Admin.EnumerateSaveGames(false, OnListed);
		Admin.SaveGame(false, TEXT("Stolen"), OnSaved);
		Admin.LoadGame(false, Header);
		Admin.DeleteSaveFile(false, Header.SaveName, OnDeleted);
	};
	// Ada's calls are on their way when she loses the right. Ben has an interface, but the session does not list him.
	TryAll(*AdminOf(*Ada), StateOf(*Ada, TEXT("Ben")));
	// No frame has passed since Ada's calls were sent, so the server checks them after this
	// change.
	ModeOf(*Server).GameSession->RemoveAdmin(StateOf(*Server, TEXT("Ada"))->GetOwningController());
	// Calls the controller directly and leaves the session's list alone, which is how Ben gets an
	// interface without the right.
	StateOf(*Server, TEXT("Ben"))->GetOwningController()->OnAdminRightsGranted();
	ASSERT_TRUE(AdvanceUntil([&] { return AdminOf(*Ben) && !AdminOf(*Ada); }));
	// Starts after Ada's attempt, so the line counted below comes from Ben's calls.
	const FLogLines Log;
	TryAll(*AdminOf(*Ben), StateOf(*Ben, TEXT("Ada")));
	Advance(2.0);

	EXPECT_EQ(Log.Count(TEXT("Ben that's not admin, tried to kick player Ada")), 1);
	// A refused request gets no answer at all, not a negative one.
	EXPECT_TRUE(Recorder->Answers.IsEmpty());
	EXPECT_TRUE(HasSave(TEXT("Precious")) && !HasSave(TEXT("Stolen")) && !ModeOf(*Server).ShouldLoadSave());
	EXPECT_FALSE(StateOf(*Server, TEXT("Ada"))->IsServerAdmin());
	// Neither attempt has kicked anybody.
	EXPECT_EQ(ModeOf(*Server).GetNumPlayers(), 2);
}

TEST_F(Administrators, ASaveNameReachesNoOtherFile)
{
	ASSERT_TRUE(ModeOf(*Server).GetSaveSession()->SaveAndWait(TEXT("Precious")));
	const FString Precious = UKRSaveSystem::CreateAbsolutePath(*Server, TEXT("Precious"), false);
	const FString Folder = FPaths::GetPath(Precious);
	// Lies one folder above the saves and has their extension, so a name with a step upwards would
	// hit it.
	const FString Outside = FPaths::GetPath(Folder) / TEXT("Outside.sav");
	// Lies among the saves but has no extension, which makes it the target of the cut name.
	const FString Notes = Folder / TEXT("Notes");
	for (const FString& Path : { Outside, Notes })
	{
		ASSERT_TRUE(FFileHelper::SaveStringToFile(TEXT("Keep"), *Path));
	}
	// A zero inside the name would cut the extension off the path.
	FString CutName = TEXT("Notes-");
	// Index 5 is the dash after the five letters of "Notes". The string keeps its length of six
	// and carries the zero inside.
	CutName[5] = 0;

	// Tries a step upwards with both kinds of slash, then the absolute path without its extension,
	// then the cut name.
	for (const FString& Name : { FString(TEXT("../Outside")), FString(TEXT("..\\Outside")), FPaths::GetBaseFilename(Outside, false), CutName })
	{
		// Without the reset, the answers for the previous name would satisfy the wait at once.
		Recorder->Answers.Reset();
		AdminOf(*Ada)->DeleteSaveFile(false, Name, OnDeleted);
		AdminOf(*Ada)->SaveGame(false, Name, OnSaved);
		// Waits for an answer to the deletion and to the save. Whether they report success is left
		// open; the files decide.
		ASSERT_TRUE(WaitForAnswers(2));
	}
	for (const FString& Path : { Outside, Notes })
	{
		// "Keep" is four bytes long. A deleted file would give -1, and an overwritten one would
		// almost surely have another size.
		EXPECT_EQ(IFileManager::Get().FileSize(*Path), 4) << TCHAR_TO_UTF8(*Path);
	}
}

TEST_F(Administrators, ASaveWhoseHeaderIsDamagedIsNotLoaded)
{
	// The file exists under the right name, but its four bytes are no save header.
	ASSERT_TRUE(FFileHelper::SaveStringToFile(TEXT("Torn"), *UKRSaveSystem::CreateAbsolutePath(*Server, TEXT("Torn"), false)));
	const USessionInformation* const Session = SessionOf(*Server);
	const FLogLines Log;
	FSaveHeader Header;
	Header.SaveName = TEXT("Torn");
	AdminOf(*Ada)->LoadGame(false, Header);
	// Loading by header and loading by name are two ways in, and both have to stop at the damaged
	// file.
	AdminOf(*Ada)->LoadGameByName(Header.SaveName);
	Advance(1.0);
	// The same session object is still in use, so no load has replaced it.
	EXPECT_EQ(SessionOf(*Server), Session);
	EXPECT_EQ(Log.Count(TEXT("Couldn't find a save with the Save Name: Torn")), 1);
}

TEST_F(Administrators, OneWhoReturnsIsAnOrdinaryPlayer)
{
	CloseWorld(*Ada);
	ASSERT_TRUE(AdvanceUntil([&] { return ModeOf(*Server).GetNumPlayers() == 1; }));
	// The interface goes away with the player it belonged to.
	EXPECT_FALSE(FindActor<AKRAdminInterface>(*Server));
	Ada = &OpenClient(*Server, TEXT("?Name=Ada"));
	const AKRPlayerState* const State = StateOf(*Server, TEXT("Ada"));
	// The returning player has the same name, but the right is not restored by it.
	EXPECT_FALSE(State->IsServerAdmin() || AdminOf(*Ada));
	// The published count went down with the leaving and is back at two: Ben and the new Ada.
	EXPECT_EQ(Published(*Server, TEXT("NumSessionMembers")).GetInt64(), 2);
}

TEST_F(Administrators, TheGUIDOfAnObjectResolvesOnlyForAPlayerWhoIsThere)
{
	using Library = UKRNetConstructionFunctionLibrary;
	// Read in Ben's world, where the GUID refers to his copy of the game state. The server has to
	// turn it into its own object.
	const FNetworkGUID Guid = Library::GetNetworkGUID((*Ben)->GetNetDriver(), (*Ben)->GetGameState());
	const UNetDriver* const Driver = (*Server)->GetNetDriver();
	FNetConstructionID Request;
	Request.NetPlayerID = Library::GetNetPlayerID(StateOf(*Server, TEXT("Ben")));
	EXPECT_EQ(Library::GetObjectFromNetGUID(Driver, Request, Guid), (*Server)->GetGameState());
	// Asking the server's driver directly gives no GUID, which is why the test takes it from a
	// client.
	EXPECT_FALSE(Library::GetNetworkGUID(Driver, (*Server)->GetGameState()).IsValid());

	CloseWorld(*Ben);
	ASSERT_TRUE(AdvanceUntil([&] { return ModeOf(*Server).GetNumPlayers() == 1; }));
	// The same request and GUID that worked before resolve to nothing once Ben has left.
	EXPECT_FALSE(Library::GetObjectFromNetGUID(Driver, Request, Guid));
}

class Sessions : public FOnlineFixture
{};

TEST_F(Sessions, TheHostIsAnAdministratorForGood)
{
	FTestWorld& Host = OpenHost();
	AKRGameSession& Session = *CastChecked<AKRGameSession>(ModeOf(Host).GameSession);
	// Taking the right from the host has no effect, and kicking the host reports failure.
	Session.RemoveAdmin(Host.GetPlayer());
	EXPECT_TRUE(Session.IsPlayerAdmin(Host.GetPlayer()));
	EXPECT_FALSE(Session.KickPlayer(Host.GetPlayer(), FText()));
}

TEST_F(Sessions, TheServerPublishesItsSessionFromTheStartThroughALoad)
{
	FTestWorld& Server = OpenServer(TEXT("Claypit"));
	Advance(0.1);
	// The name comes from the sessionName option in the address that OpenServer builds.
	EXPECT_EQ(Published(Server, TEXT("SaveSessionName")).GetString(), TEXT("Claypit"));
	// Bound before the players join, so the later values have to reach it through the session's
	// changes.
	UKRSessionInformationModel* const Outside = Keep<UKRSessionInformationModel>();
	Outside->SetOnlineSessionInfo(SessionOf(Server));

	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	FTestWorld& Ben = OpenClient(Server, TEXT("?Name=Ben"));
	EXPECT_EQ(Published(Server, TEXT("CurrentGamePhase")).GetString(), AKRGamePhaseManager::Get(Server.Get())->GetCurrentGamePhase()->GetPathName());
	ModeOf(Server).SetSaveSessionName(TEXT("Deep Claypit"));
	AKRSchematicManager& Schematics = *AKRSchematicManager::Get(Server.Get());
	UClass* const Milestone = LoadClass<UKRSchematic>(nullptr, TEXT("/Game/Progression/Milestone_Haulage.Milestone_Haulage_C"));
	ASSERT_TRUE(Milestone && Schematics.SetActiveSchematic(Milestone));
	EXPECT_EQ(Outside->GetNumSessionMembers(), 2);
	EXPECT_EQ(Outside->GetSessionName(), TEXT("Deep Claypit"));
	EXPECT_EQ(Outside->GetActiveSchematic().Get(), Milestone);
	CloseWorld(Ada);
	Advance(20.0, 0.25f);
	EXPECT_EQ(Outside->GetNumSessionMembers(), 1);

	// Ben leaves before the save, so after the load the one member counted is the client who joins
	// then.
	CloseWorld(Ben);
	UKRSaveSystem& Saves = *UKRSaveSystem::Get(Server.Get());
	FSaveHeader Header;
	ASSERT_TRUE(ModeOf(Server).GetSaveSession()->SaveAndWait(TEXT("Claypit1")) && Saves.LoadSaveGameHeaderSync(TEXT("Claypit1"), Header));
	ASSERT_TRUE(Saves.LoadSaveFile(Header, {}, nullptr));
	// Published within the call that starts the load; no frame has passed yet.
	EXPECT_EQ(Published(Server, TEXT("SessionState")).GetInt64(), int64(EFactorySessionState::Loading));
	// The attribute counts ticks of 100 nanoseconds, ten million to the second: 25 seconds become
	// 250000000.
	EXPECT_EQ(Published(Server, TEXT("PlayDuration")).GetInt64(), Header.PlayDurationSeconds * 10'000'000ll);
	ASSERT_TRUE(AdvanceUntil([&] { return ModeOf(Server).ShouldLoadSave(); }));
	OpenClient(Server, TEXT("?Name=Ada"));
	EXPECT_EQ(Published(Server, TEXT("SessionState")).GetInt64(), int64(EFactorySessionState::Running));
	EXPECT_EQ(Published(Server, TEXT("NumSessionMembers")).GetInt64(), 1);
	// The schematic was chosen before the save, so after the load it must have come out of the
	// file.
	EXPECT_EQ(Published(Server, TEXT("ActiveSchematic")).GetString(), Milestone->GetPathName());
	// The test let 20 seconds pass before it saved, so at least 200000000 ticks must have been
	// kept.
	EXPECT_GE(Published(Server, TEXT("PlayDuration")).GetInt64(), 20 * 10'000'000ll);
	EXPECT_NEAR(Published(Server, TEXT("LastDurationUpdateTimestamp")).GetInt64(), FDateTime::UtcNow().ToUnixTimestamp(), 10);
}

TEST_F(Sessions, ForeignAttributesOfTheWrongKindCountAsMissing)
{
	USessionInformation* const Session = Keep<USessionInformation>();
	UKRSessionInformationModel* const Model = Keep<UKRSessionInformationModel>();
	Model->SetOnlineSessionInfo(Session);
	// A session without attributes still gives one row; the valid name below adds the second.
	EXPECT_EQ(Model->GetListEntries().Num(), 1);
	Session->UpdateCustomSettings(nullptr, { { KeyOf(TEXT("SaveSessionName")), TEXT("Marsh") }, { KeyOf(TEXT("LastDurationUpdateTimestamp")), int64(60) } });
	EXPECT_EQ(Model->GetListEntries().Num(), 2);
	// The name and the player count have the wrong type, and the two times are at the ends of the
	// 64-bit range. The two paths are valid texts, but they name things that are no game phase and
	// no schematic.
	Session->UpdateCustomSettings(nullptr,
		{ { KeyOf(TEXT("SaveSessionName")), true }, { KeyOf(TEXT("LastDurationUpdateTimestamp")), int64(MIN_int64) },
			{ KeyOf(TEXT("NumSessionMembers")), TEXT("3") }, { KeyOf(TEXT("PlayDuration")), int64(MAX_int64) },
			{ KeyOf(TEXT("CurrentGamePhase")), TEXT("/Game/Online/Sessions.OpenWorks") }, { KeyOf(TEXT("ActiveSchematic")), TEXT("/Script/Engine.Actor") } });
	// The unusable values do not erase the earlier ones: the name and the time of 60 seconds stay
	// as they were.
	EXPECT_EQ(Model->GetSessionName(), TEXT("Marsh"));
	EXPECT_EQ(Model->GetLastUpdateUTCTimestamp().ToUnixTimestamp(), 60);
	EXPECT_EQ(Model->GetLastUpdateDuration().GetTicks(), 0);
	// The rows of the name, the players and the play time are left out. The phase and the milestone are texts, so theirs are shown.
	EXPECT_EQ(Model->GetListEntries().Num(), 3);
	// The texts get their rows, yet the values behind them resolve to nothing.
	EXPECT_FALSE(Model->GetNumSessionMembers() || Model->GetCurrentGamePhase() || Model->GetActiveSchematic());
}

TEST_F(Sessions, AnotherKindOfSessionBeginsOnlyAfterASuccessfulSave)
{
	ChangeDefaults<UKRSessionSettings>();
	FTestWorld& Server = OpenServer(TEXT("Bogside"));
	Advance(0.1);
	UKRSessionSettings& Settings = SubsystemOf<UKRSessionSettings>(Server);
	const TStrongObjectPtr<UKRSessionSettingsModel> Model(Settings.MakeSessionSettingsModel(&ModeOf(Server)));
	// Held strongly so that its address cannot be reused. Otherwise a new session might compare
	// equal to the old one further down.
	const TStrongObjectPtr<USessionInformation> OldSession(SessionOf(Server));

	// This profile belongs to another definition than the current one, so it is not taken up as a
	// pending choice.
	Model->SetSessionProfile({ TEXT("HomeWorks/Guests") });
	EXPECT_FALSE(Model->HasPendingSessionProfile());
	Model->SetSessionProfile({ TEXT("OpenWorks/Closed") });
	Settings.ApplySettingsModel(Model.Get());
	// A profile of the same definition takes effect on the running session at once, without a
	// restart.
	EXPECT_FALSE(OldSession->GetAllowNewMembers());

	// A folder in the place of the save's file makes the save fail.
	FString SaveName;
	ModeOf(Server).GetRestartSessionSaveName(SaveName);
	const FString Obstacle = UKRSaveSystem::CreateAbsolutePath(Server, SaveName, false);
	// The inner folder keeps the obstacle from being empty, and the flag creates the missing
	// parents.
	IFileManager::Get().MakeDirectory(*(Obstacle / TEXT("Inside")), true);
	USessionDefinition* const Home = OnlineOf(Server).GetSessionDefinitionByName(TEXT("HomeWorks"));
	Model->SetSessionDefinition(Home);
	Settings.ApplySettingsModel(Model.Get());
	// Waits the full three seconds, because here the passing outcome is that nothing happens.
	EXPECT_FALSE(AdvanceUntil([&] { return SessionOf(Server) != OldSession.Get(); }, 3.0));
	// After the failed save the choice stays pending in the model, so applying the same model
	// again is enough once the obstacle is gone.
	EXPECT_TRUE(Model->RequiresSessionRestart());

	IFileManager::Get().DeleteDirectory(*Obstacle, false, true);
	Settings.ApplySettingsModel(Model.Get());
	ASSERT_TRUE(AdvanceUntil([&] { return Settings.GetActiveSessionDefinition() == Home; }));
	EXPECT_TRUE(ModeOf(Server).ShouldLoadSave() && !Model->RequiresSessionRestart());
	// The old definition's "Closed" is not carried over; the new session has a profile of its own.
	EXPECT_EQ(SessionOf(Server)->GetProfileName(), FName(TEXT("Alone")));

	// The choice is stored, so the other tests need the first one back.
	const TStrongObjectPtr<UKRSessionSettingsModel> Menu(Settings.MakeSessionSettingsModel(nullptr));
	// The definition goes first, since a profile is refused while another definition is chosen, as
	// the start of this test shows.
	Menu->SetSessionDefinition(OnlineOf(Server).GetDefaultSessionDefinition());
	Menu->SetSessionProfile({ TEXT("OpenWorks/Public") });
	Settings.ApplySettingsModel(Menu.Get());
}
