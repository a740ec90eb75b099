/*
 * Drives the front end's models and library calls against a live host game with one local user,
 * and checks what a player would see. A test gets its model from Keep, points it at User or at the
 * host's player, changes the online state behind it and then reads rows, events or results back.
 * Work that ends on another thread or over a socket is awaited with AdvanceUntil, while the
 * statistics and login tests finish the pending operations by hand. Host and User are members with
 * initialisers, so both exist before a test body starts.
 */
#include "Blueprint/WidgetTree.h"
#include "CommonUserSubsystem.h"
#include "Containers/StringConv.h"
#include "Engine/LocalPlayer.h"
#include "GameplayEventsSubsystem.h"
#include "GenericPlatform/GenericPlatformMisc.h"
#include "Layout/WidgetPath.h"
#include "LoopbackSite.h"
#include "Misc/CommandLine.h"
#include "Online/KRFrontendStateComponent.h"
#include "Online/KRNetworkLibrary.h"
#include "Online/KRNewsFeedActor.h"
#include "Online/KROnlineAccounts.h"
#include "OnlineAsyncOperation.h"
#include "OnlineFixture.h"
#include "OnlineFriend.h"
#include "OnlineIntegrationBackend.h"
#include "OnlineTestTypes.h"
#include "OnlineUserInfo.h"
#include "Tests/KRGameplayTest_OnlineStats.h"
#include "UI/KRJoinableGamesViewModel.h"
#include "UI/KRSessionCreationSummaryModel.h"
#include "UI/KRSessionInformationModel.h"
#include "UI/KRUserProfileListModel.h"
#include "SeedOf.h"

#include <gmock/gmock.h>

namespace
{
	/** Leaves each query open until the test answers it. */
	struct FPendingStats : UE::Online::IStats
	{
		using FResult = UE::Online::TOnlineResult<UE::Online::FQueryStats>;
		// The promise is stored under the first name of the query, and its future backs the
		// returned handle. A query must therefore carry at least one name, and a second query for
		// the same name would replace the open promise.
		UE::Online::TOnlineAsyncOpHandle<UE::Online::FQueryStats> QueryStats(UE::Online::FQueryStats::Params&& Params) override
		{
			return UE::Online::TOnlineAsyncOpHandle<UE::Online::FQueryStats>(Queries.Add(Params.StatNames[0]).GetFuture());
		}
		// The key is the statistic's name. A test ends a query by setting the value of its
		// promise, which may happen once per promise.
		TMap<FString, TPromise<FResult>> Queries;
	};
}

/** A game with a local player who is logged in. */
class FrontEnd : public FOnlineFixture
{
public:
	// Must stay above User, because members are initialised in the order of their declaration and
	// User is taken from this world.
	FTestWorld& Host = OpenHost();
	ULocalUserInfo* const User = OnlineOf(Host).AddUser();

	// Gives the host a platform backend and links Account to it, so that per-backend look-ups have
	// a user account to work with. The returned backend has no statistics interface from here; the
	// test that needs one sets it.
	UOnlineIntegrationBackend* AddBackend()
	{
		UOnlineIntegrationBackend* const Backend = NewObject<UOnlineIntegrationBackend>(User);
		Backend->BackendName = TEXT("Marsh");
		OnlineOf(Host).SetPlatformBackend(Backend);
		User->GetOnlineUserInfo()->AddBackendLink(Account, Backend);
		return Backend;
	}
	const UE::Online::FAccountId Account{ UE::Online::EOnlineServices::Null, { 0xab, 0x01 } };
};

// Compares the model with a simple list, Expected, that is kept up by hand over 500 random steps.
TEST_F(FrontEnd, TheRowsAreTheSessionsOfFriendsWhoMoveAtRandom)
{
	// The null at index 0 stands for a friend who is in no session, so a random move can also take
	// a friend out of a game.
	const TArray<USessionInformation*> Places = { nullptr, Keep<USessionInformation>(), Keep<USessionInformation>(), Keep<USessionInformation>() };
	// Grows but does not shrink: a removed friend stays in it and can be picked again.
	TArray<UOnlineFriend*> Everybody = { User->AddFriend() };
	Everybody[0]->SetGameSession(Places[1]);
	UKRJoinableGamesViewModel* const Model = Keep<UKRJoinableGamesViewModel>();
	Model->SetLocalUser(User);
	TArray<USessionInformation*> Expected = { Places[1] };

	FRandomStream Random(SeedOf(5));
	for (int32 Step = 0; Step < 500; ++Step)
	{
		// Former friends go on moving too.
		UOnlineFriend* const Somebody = Everybody[Random.RandHelper(Everybody.Num())];
		// Holds the number of friends at two or three. A removal needs three friends, and the step
		// after it adds one again.
		if (User->GetFriends().Num() < 3)
		{
			Everybody.Add(User->AddFriend());
		}
		else if (Random.RandHelper(12) == 0)
		{
			User->RemoveFriend(Somebody);
		}
		else
		{
			Somebody->SetGameSession(Places[Random.RandHelper(Places.Num())]);
		}

		TArray<USessionInformation*> Occupied, Rows;
		for (const UOnlineFriend* Friend : User->GetFriends())
		{
			Occupied.Add(Friend->GetGameSession());
			// Sessions already known keep their places and new ones go to the end. With rows {1,
			// 2}, when the friend in 2 moves to 3, this gives {1, 2, 3} and the removal below
			// leaves {1, 3}. A null added here is removed there as well.
			Expected.AddUnique(Friend->GetGameSession());
		}
		Expected.RemoveAll([&](USessionInformation* Session) { return !Session || !Occupied.Contains(Session); });
		for (const UKRGenericListItemDescriptor* Row : Model->GetListEntries())
		{
			Rows.Add(CastChecked<UKRSessionInformationModel>(Row->mObject)->GetOnlineSessionInfo());
		}
		// Array equality includes the order, so a row that jumps to another place fails too. The
		// step number tells where the run went wrong.
		ASSERT_TRUE(Rows == Expected) << Step;
	}
}

TEST_F(FrontEnd, AGameIsJoinedByIdOrByAddress)
{
	UKRJoinableGamesViewModel* const Model = Keep<UKRJoinableGamesViewModel>();
	Model->SetLocalUser(User);
	const TArray<FGameplayEvent>& Events = SubsystemOf<UGameplayEventsSubsystem>(Host).GetEvents();
	// The first text has the shape of a session id but matches no session; the second is a map
	// path, which fails as an address.
	const TPair<FString, const TCHAR*> Failures[] = { { FString::ChrN(32, u'a'), TEXT("Could not resolve online session.") },
		{ TEXT("/Game/Maps/Start"), TEXT("Cannot resolve address info.") } };
	for (const auto& [Text, Error] : Failures)
	{
		Model->JoinCustomGame(Host.GetPlayer(), Text);
		// The look-up runs on a thread of its own, so it needs real time, and not only frames.
		const auto IsReported = [&]
		{
			usleep(10'000);
			// The two expected errors differ, so the event left by the first attempt cannot end
			// the wait for the second.
			return !Events.IsEmpty() && Events.Last().StringValue == Error;
		};
		EXPECT_TRUE(AdvanceUntil(IsReported));
	}

	FTestWorld& First = OpenServer(TEXT("First"));
	FTestWorld& Second = OpenServer(TEXT("Second"));
	Model->JoinCustomGame(Host.GetPlayer(), SessionOf(First)->GetSessionIdString());
	// All three conditions are needed: the server has counted the player, the host's world has
	// become a client, and it has a player again, whom the second join uses.
	ASSERT_TRUE(AdvanceUntil([&] { return ModeOf(First).GetNumPlayers() == 1 && Host->GetNetMode() == NM_Client && Host.GetPlayer(); }, 10.0));
	EXPECT_EQ(User->GetGameSession(), SessionOf(First));
	// This join starts from a game that is already a client of the first server.
	Model->JoinCustomGame(Host.GetPlayer(), SessionOf(Second)->GetConnectString());
	EXPECT_TRUE(AdvanceUntil([&] { return ModeOf(Second).GetNumPlayers() == 1; }, 10.0));
}

TEST_F(FrontEnd, TheProfileAndTheSummaryShowTheirTables)
{
	UDataTable* const Table = Keep<UDataTable>();
	// The row type is borrowed from the game's own table, so that the rows added below have the
	// layout that the model reads.
	Table->RowStruct = LoadObject<UDataTable>(nullptr, TEXT("/Game/Online/Tables.UserProfile"))->RowStruct;
	FUserProfileRowDesc Row;
	Table->AddRow(TEXT("Always"), Row);
	// AddRow has copied the first row, so the same variable can be changed for the second. User
	// lacks the required tag, which leaves one visible entry.
	Row.RequiredUserTags.AddTag(FGameplayTag::RequestGameplayTag(KeyOf(TEXT("BuildVersion"))));
	Table->AddRow(TEXT("Tagged"), Row);
	UKRUserProfileListModel* const Profile = Keep<UKRUserProfileListModel>();
	Profile->SetRowDescriptorTable(Table);
	Profile->SetLocalUserInfo(User);
	EXPECT_EQ(Profile->GetListEntries().Num(), 1);

	UKRSessionCreationSummaryModel* const Summary = Keep<UKRSessionCreationSummaryModel>();
	ASSERT_EQ(Summary->GetListEntries().Num(), 2);
	// The first entry is a bare widget class without data, and the second carries an object.
	EXPECT_TRUE(Summary->GetListEntries()[0]->mWidgetClass && !Summary->GetListEntries()[0]->mObject && Summary->GetListEntries()[1]->mObject);
	int32 NumChanges = 0;
	Summary->AddFieldValueChangedDelegate(UE::FieldNotification::FFieldId(TEXT("mSessionCreationSettings")),
		UMVVMViewModelBase::FFieldValueChangedDelegate::CreateLambda([&](UObject*, UE::FieldNotification::FFieldId) { ++NumChanges; }));
	FCommonSessionCreationSettings Settings;
	Settings.URLOptions.Add(TEXT("a"), TEXT("b"));
	Summary->SetSessionCreationSettings(Settings);
	// The second settings differ from the first only by a custom setting, and the two calls
	// together must give one notification.
	Settings.InitialCustomSessionSettings.AddDefaulted();
	Summary->SetSessionCreationSettings(Settings);
	EXPECT_EQ(NumChanges, 1);
}

TEST_F(FrontEnd, FeedbackIsPostedAndNewsAreFetched)
{
	// The quotes in the body show whether the text is escaped when it becomes JSON.
	const FUserFeedbackFrontEndData Feedback = { true, TEXT("Idea"), TEXT("More \"tin\"") };
	// No address has been set by the test yet, and submitting must fail at once.
	EXPECT_FALSE(UKRNetworkLibrary::SubmitFeedback(Feedback, Host.GetPlayer()));
	const FLoopbackSite Site;
	ChangeDefaults<UKRNetworkLibrary>()->mFeedbackURL = Site.URL;
	ASSERT_TRUE(UKRNetworkLibrary::SubmitFeedback(Feedback, Host.GetPlayer()));
	// The JSON body ends with a quote and a brace, whereas the GET requests below have no body and
	// end with the blank line after their headers.
	const std::string Report = Site.Answer("\"}", "HTTP/1.0 200 OK\r\n\r\n");
	EXPECT_THAT(Report, testing::ContainsRegex("^POST /page .*Content-Type: application/json.*\\{\"gameversion\":\"CL#.*\"worldlocationdata\":\"BugItGo "));
	EXPECT_THAT(Report, testing::EndsWith("\"is_brassmeadows\":true,\"type_of_feedback\":\"Idea\",\"body\":\"More \\\"tin\\\"\"}"));

	ChangeDefaults<AKRNewsFeedActor>()->mNewsFeedURLs = { { UKRVersionFunctionLibrary::GetGameVersion(), Site.URL } };
	// A good answer yields its body, an error status yields its code, and an empty answer yields
	// the general failure text.
	const TPair<const char*, const TCHAR*> Cases[] = { { "HTTP/1.0 200 OK\r\n\r\nTin is up", TEXT("Tin is up") },
		{ "HTTP/1.0 404 Gone\r\n\r\n", TEXT("Request failed with status code: 404") }, { "", TEXT("Unable to fetch News Feed.") } };
	for (const auto& [Response, Text] : Cases)
	{
		UAnswerRecorder* const Recorder = Keep<UAnswerRecorder>();
		// The recorder is bound before the site answers, so the news cannot come too early. A
		// fresh actor and recorder per case keep the answers apart.
		Host->SpawnActor<AKRNewsFeedActor>()->mOnNewsReceived.AddDynamic(Recorder, &UAnswerRecorder::OnNews);
		EXPECT_THAT(Site.Answer("\r\n\r\n", Response), testing::StartsWith("GET /page "));
		ASSERT_TRUE(AdvanceUntil([&] { return !Recorder->Answers.IsEmpty(); }));
		EXPECT_EQ(Recorder->Answers[0], Text);
	}
}

TEST_F(FrontEnd, EachStoreKeepsItsOwnLastLogin)
{
	// A copy is needed because Set overwrites the buffer that Get points to. The checks before the
	// restoring call are EXPECTs, since an ASSERT would leave the test with the changed command
	// line.
	const FString CommandLine = FCommandLine::Get();
	const FString HexId = FString::ChrN(32, u'a'), DecimalId = FString::ChrN(17, u'1');
	FString Id;
	// Migrated before a store is named, this id is not found now, nor under Steam, but it is found
	// under EGS further down. The decimal id is the one that Steam reads.
	KRMigrateLastLoginKey(HexId);
	EXPECT_FALSE(KRGetLastLoginAccountId(Id));
	FCommandLine::Set(TEXT("-CustomConfig=steam"));
	EXPECT_FALSE(KRGetLastLoginAccountId(Id));
	KRMigrateLastLoginKey(DecimalId);
	EXPECT_TRUE(KRGetLastLoginAccountId(Id) && Id == DecimalId);
	FCommandLine::Set(TEXT("-CustomConfig=EGS"));
	EXPECT_TRUE(KRGetLastLoginAccountId(Id) && Id == HexId);
	FCommandLine::Set(*CommandLine);

	const ULocalPlayer* const Player = Host.GetPlayer()->GetLocalPlayer();
	AddBackend();
	EXPECT_FALSE(KRReadLastUsedAccountId(Player).IsValid());
	KRStoreLastUsedAccountId(Account, Player);
	EXPECT_TRUE(KRReadLastUsedAccountId(Player) == Account);
}

TEST_F(FrontEnd, AFailedSwitchToCrossPlayFallsBackToThePlatform)
{
	UKRFrontendStateComponent* const State = Keep<UKRFrontendStateComponent>(Host.GetPlayer());
	State->OnOnlineIntegrationModeChanged(EOnlineIntegrationMode::CrossPlay);
	UOnlineAsyncOperation* const Sequence = SubsystemOf<UCommonUserSubsystem>(Host).GetEnqueuedSequence();
	ASSERT_TRUE(Sequence && Sequence->SequenceName == FName(TEXT("CrossPlay")));
	// Reports the failure by hand. No frame passes before the checks, so the fallback has to
	// happen within this call.
	Sequence->FinishOperation(false);
	EXPECT_EQ(State->GetPreferredOnlineIntegrationMode(), EOnlineIntegrationMode::PlatformOnly);
	EXPECT_FALSE(State->mAuthenticationSequence || State->mCrossPlayRequested);
}

TEST_F(FrontEnd, MissingStatisticsAreReportedInTheOrderOfTheirAnswers)
{
	const TSharedRef<FPendingStats> Stats = MakeShared<FPendingStats>();
	AddBackend()->StatsInterface = Stats;
	// Leads to one open query per name; the look-ups below would assert if one were missing.
	SubsystemOf<UCommonUserSubsystem>(Host).StatNames = { TEXT("a"), TEXT("b"), TEXT("c") };
	UKRGameplayTest* const Check = Keep<UKRGameplayTest_OnlineStats>(Host.GetPlayer());
	Check->Internal_TransitionToState(EKRGameplayTestState::Running);
	Stats->Queries[TEXT("c")].SetValue(FPendingStats::FResult(UE::Online::FOnlineError()));
	// A successful answer without values adds no message, so the two messages at the end belong to
	// "c" and "a".
	Stats->Queries[TEXT("b")].SetValue(FPendingStats::FResult(UE::Online::FQueryStats::Result()));
	// Two of three answers are in, one of them an error, and the result still has to wait for the
	// last.
	EXPECT_EQ(Check->GetGameplayTestResult().TestResult, EKRGameplayTestResult::Undetermined);
	Stats->Queries[TEXT("a")].SetValue(FPendingStats::FResult(UE::Online::FOnlineError()));
	EXPECT_EQ(Check->GetGameplayTestResult().TestResult, EKRGameplayTestResult::Failed);
	ASSERT_EQ(Check->GetGameplayTestResult().Messages.Num(), 2);
	// "c" comes first because it was answered first, although it is the last of the names.
	EXPECT_EQ(Check->GetGameplayTestResult().Messages[0].Message.ToString(), TEXT("Stat Query Failed for backend \"Marsh\" - Missing Stat: \"c\""));
}

TEST_F(FrontEnd, WidgetsGetTheirLongPressesAndTheirFocus)
{
	UCountingWidget* const Widget = Keep<UCountingWidget>(Host.GetPlayer());
	FKRKeybinding Binding;
	Binding.Key = EKeys::E;
	Binding.Callback = TEXT("OnHeld");
	Widget->BeginLongPress(Binding);
	Advance(0.6);
	// The second press comes 0.6 seconds after the first. Nothing may fire by 1.2 seconds, and by
	// 3.2 seconds exactly one hold is counted, so two presses of one key do not give two holds.
	Widget->BeginLongPress(Binding);
	Advance(0.6);
	EXPECT_EQ(Widget->NumHolds, 0);
	Advance(2.0);
	EXPECT_TRUE(Widget->NumHolds == 1 && !UKRUserWidget::IsLongPressPending(EKeys::E));

	// An object made with NewObject alone has no widget tree, so it is given one here.
	// ConstructWidget initialises the child, which brings its own tree.
	Widget->WidgetTree = NewObject<UWidgetTree>(Widget);
	UCountingWidget* const Child = Widget->WidgetTree->ConstructWidget<UCountingWidget>();
	Widget->WidgetTree->RootWidget = Child;
	UCountingWidget* const Grandchild = Child->WidgetTree->ConstructWidget<UCountingWidget>();
	Child->WidgetTree->RootWidget = Grandchild;
	// The change must pass through the child's own tree to the grandchild and reach each of them
	// once. The arguments can be empty because the counting handler ignores them.
	Widget->ForwardFocusChange({}, {}, {});
	EXPECT_TRUE(Child->NumFocusChanges == 1 && Grandchild->NumFocusChanges == 1);
}
