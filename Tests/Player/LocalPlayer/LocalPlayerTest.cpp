/*
 * Covers what the local player object does for the person at this machine: it finds the public
 * address, tells a host the online accounts, remembers a login, picks the axis of the field of
 * view, shows the loading screen and publishes what the player is doing. The fixture opens a
 * standalone world with one player, and its helpers make stand-alone backends and accounts so that
 * logins can be played through without a real service. The address cases talk to a small web site
 * on this machine. The case of the dedicated server uses the plain world fixture, because it must
 * not have a local player.
 */
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "CommonSessionSubsystem.h"
#include "CommonUserSubsystem.h"
#include "ContentClass.h"
#include "Engine/GameViewportClient.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/PawnMovementComponent.h"
#include "KRConstants.h"
#include "LocalPlayer.h"
#include "LocalUserInfo.h"
#include "LoopbackSite.h"
#include "Map/KRMapArea.h"
#include "Misc/CommandLine.h"
#include "Online/KRClientIdentity.h"
#include "Online/KROnlineAccounts.h"
#include "OnlineIntegrationBackend.h"
#include "OnlineIntegrationSubsystem.h"
#include "Player/KRLocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerPresenceState.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRGamePhaseManager.h"
#include "SKRMinimalLoadingScreen.h"
#include "SetValue.h"
#include "Settings/KRGameUserSettings.h"
#include "UObject/StrongObjectPtr.h"
#include "WheeledVehicles/KRPassengerSeat.h"
#include "Widgets/SViewport.h"
#include "World/KRTimeSubsystem.h"

#include <gmock/gmock.h>

using UE::Online::EOnlineServices;
using UE::Online::FAccountId;

/** A player alone in the sample game. */
class LocalPlayer : public FWorldFixture
{
protected:
	// The default initialisers below run before this body, so the world and its player exist when
	// time starts to pass.
	LocalPlayer() { Advance(1.0); }

	/** Makes the user of this machine known to the online services. */
	ULocalUserInfo* AddUser() const { return GetOnlineState().AddUser(); }
	UOnlineIntegrationState& GetOnlineState() const
	{
		return *World.GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState();
	}
	UOnlineIntegrationBackend* MakeBackend(const TCHAR* Name, EOnlineServices Services)
	{
		// The array holds strong references, without which the garbage collector could take a
		// backend while a test still uses it.
		UOnlineIntegrationBackend* const Backend = Backends.Emplace_GetRef(NewObject<UOnlineIntegrationBackend>()).Get();
		Backend->BackendName = Name;
		Backend->OnlineServicesType = Services;
		return Backend;
	}
	static FAccountId MakeAccount(EOnlineServices Services, const char* Text)
	{
		// The account id is the bytes of the text without the closing zero.
		return FAccountId(Services, TArray<uint8>(reinterpret_cast<const uint8*>(Text), int32(std::strlen(Text))));
	}

	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start?sessionName=Alone"), { NM_Standalone });
	// These three depend on each other in this order: the controller needs the world, and the
	// local player is read from the controller.
	AKRPlayerController& Controller = *CastChecked<AKRPlayerController>(AddLocalPlayer(World));
	UKRLocalPlayer& Player = *CastChecked<UKRLocalPlayer>(Controller.GetLocalPlayer());
	TArray<TStrongObjectPtr<UOnlineIntegrationBackend>> Backends;
};

TEST_F(LocalPlayer, TheAddressComesFromTheWebServiceOfTheSettingsAlone)
{
	// Only an object with a text under "ip" gives an address. A list in its place, another key, a
	// list at the top and an answer that is no JSON all have to leave it empty.
	const std::tuple<std::string, const TCHAR*> Cases[] = {
		{ R"({"ip":"203.0.113.7"})", TEXT("203.0.113.7") },
		{ R"({"ip":[1]})", TEXT("") },
		{ R"({"host":"x"})", TEXT("") },
		{ R"(["203.0.113.7"])", TEXT("") },
		{ "<html>", TEXT("") },
	};
	const FLoopbackSite Site;
	GetMutableDefault<UKRLocalPlayer>()->RequestPublicPlayerAddress(); // Nobody is named, so nobody is asked.
	// The host is written into the class defaults, from which the objects made below take their
	// values, so it has to be set before them.
	SetValue<FString>(ChangeDefaults<UKRLocalPlayer>(), TEXT("mPublicAddressHost"), Site.Host);
	for (const auto& [Body, Address] : Cases)
	{
		// Nothing here asks for the address by a call. Making the object has to send the request
		// that the site then answers.
		const TStrongObjectPtr<UKRLocalPlayer> Asking(NewObject<UKRLocalPlayer>(GEngine));
		EXPECT_THAT(Site.Answer("\r\n\r\n", "HTTP/1.0 200 OK\r\n\r\n" + Body), testing::StartsWith("GET /?format=json "));
		// An address is awaited for as long as it takes, up to 600 seconds. Where none is expected
		// there is nothing to wait for, so half a second has to show that it stays empty.
		AdvanceUntil([&] { return !Asking->GetPublicPlayerAddress().IsEmpty(); }, *Address ? 600.0 : 0.5);
		EXPECT_EQ(Asking->GetPublicPlayerAddress(), Address) << Body;

		TArray<FString> Watermark;
		Asking->GetUserWatermarkInformation(Watermark);
		ASSERT_EQ(Watermark.Num(), 6);
		EXPECT_FALSE(Watermark[2].IsEmpty()) << "without an answer, it is the address in the local network";
		EXPECT_EQ(Watermark[5], TEXT("2025-06-02"));
	}
}

TEST_F(FWorldFixture, ADedicatedServerAsksNobodyForItsAddress)
{
	const FLoopbackSite Site;
	SetValue<FString>(ChangeDefaults<UKRLocalPlayer>(), TEXT("mPublicAddressHost"), Site.Host);
	// Making the default object of a derived class runs the constructor too, and that must not
	// send a request on a server either.
	EXPECT_TRUE(MakeContentClass(TEXT("ServersLocalPlayer_C"), UKRLocalPlayer::StaticClass(), {})->GetDefaultObject());
	FTestWorld& Server = OpenWorld(TEXT("/Game/Maps/Start"));
	// A player who joins is the other occasion on which a server could be led to ask.
	Server.Join(TEXT("?Name=Ada"));
	Advance(2.0);
	EXPECT_FALSE(Site.HasRequest());
}

TEST_F(LocalPlayer, ATravelTellsTheHostEveryAccountThatIsLoggedIn)
{
	UOnlineIntegrationBackend* const Marsh = MakeBackend(TEXT("Marsh"), EOnlineServices::Epic);
	UOnlineIntegrationBackend* const Hill = MakeBackend(TEXT("Hill"), EOnlineServices::Steam);
	UOnlineIntegrationBackend* const Moor = MakeBackend(TEXT("Moor"), EOnlineServices::Xbox);
	GetOnlineState().SetPlatformBackend(Marsh);
	ULocalUserInfo* const User = AddUser();
	// The bar within the id checks that the identity carries the bytes of an account unchanged
	// through the address and back.
	User->SetLoginStatus(Marsh, MakeAccount(EOnlineServices::Epic, "0123|45"), UE::Online::ELoginStatus::LoggedIn);
	User->SetLoginStatus(Hill, MakeAccount(EOnlineServices::Steam, "76"), UE::Online::ELoginStatus::LoggedIn);
	// A local profile is not a login, so of the three accounts only two may be sent.
	User->SetLoginStatus(Moor, MakeAccount(EOnlineServices::Xbox, "9"), UE::Online::ELoginStatus::UsingLocalProfile);

	// The address already has an identity and a portal. The portal must stay at the end, and the
	// new identity must be the one that is read, not the old "00".
	const FString URL = UCommonSessionSubsystem::AddTravelOptions(User, TEXT("10.0.0.1?ClientIdentity=00#Gate"));
	EXPECT_TRUE(URL.EndsWith(TEXT("#Gate")));
	const FURL Parsed(nullptr, *URL, TRAVEL_Absolute);
	const TOptional<FClientIdentityInfo> Identity = FClientIdentityInfo::FromHexString(Parsed.GetOption(TEXT("ClientIdentity="), TEXT("")));
	ASSERT_TRUE(Identity);
	EXPECT_EQ(Identity->OfflineId, FPlatformMisc::GetLoginId());
	EXPECT_EQ(Identity->AccountIds.Num(), 2);
	EXPECT_TRUE(Identity->AccountIds.Contains(EOnlineServices::Epic) && Identity->AccountIds.Contains(EOnlineServices::Steam));

	// Nobody speaks for a user of another game in the process.
	EXPECT_EQ(UCommonSessionSubsystem::AddTravelOptions(nullptr, TEXT("10.0.0.1")), TEXT("10.0.0.1"));
}

TEST_F(LocalPlayer, ALoginIsRememberedForTheNextStart)
{
	// A copy is needed because Set overwrites the text that Get points to. The test uses EXPECT
	// throughout, since an ASSERT that failed would return before the command line is put back.
	const FString CommandLine = FCommandLine::Get();
	FCommandLine::Set(TEXT("-CustomConfig=EGS"));
	UOnlineIntegrationBackend* const Marsh = MakeBackend(TEXT("MarshLogin"), EOnlineServices::Epic);
	GetOnlineState().SetPlatformBackend(Marsh);
	ULocalUserInfo* const User = AddUser();
	const FAccountId Account = MakeAccount(EOnlineServices::Epic, "abcd|77");
	// A login with reduced functionality is not enough to be remembered. The full login with the
	// same account, two lines below, is.
	User->SetLoginStatus(Marsh, Account, UE::Online::ELoginStatus::LoggedInReducedFunctionality);
	EXPECT_FALSE(Player.GetCachedUniqueNetId().IsValid());
	User->SetLoginStatus(Marsh, Account, UE::Online::ELoginStatus::LoggedIn);
	EXPECT_TRUE(Player.GetCachedUniqueNetId().GetV2() == Account && KRReadLastUsedAccountId(&Player) == Account);
	// This login comes later and with another service, and it must not replace the stored account.
	User->SetLoginStatus(MakeBackend(TEXT("Hill"), EOnlineServices::Steam), MakeAccount(EOnlineServices::Steam, "76"), UE::Online::ELoginStatus::LoggedIn);
	EXPECT_TRUE(KRReadLastUsedAccountId(&Player) == Account) << "the stored id belongs to the platform's own service";
	FString Folder;
	// From "abcd|77" the part before the bar becomes the folder.
	EXPECT_TRUE(KRGetLastLoginAccountId(Folder));
	EXPECT_EQ(Folder, TEXT("abcd")) << "the second part names the account in this game only";
	FCommandLine::Set(*CommandLine);
}

TEST_F(LocalPlayer, TheViewKeepsTheFieldOfViewThatTheSettingNames)
{
	UKRGameUserSettings& Settings = *UKRGameUserSettings::GetKRGameUserSettings();
	EXPECT_EQ(Player.AspectRatioAxisConstraint, AspectRatio_MaintainXFOV);
	// Both values are tried, as the player starts with the horizontal axis and the second round
	// has to bring it back.
	for (const bool bKeepsVertical : { true, false })
	{
		Settings.SetBoolOptionValue(TEXT("KR.MaintainYAxisFOV"), bKeepsVertical);
		Settings.ApplyChanges();
		EXPECT_EQ(Player.AspectRatioAxisConstraint, bKeepsVertical ? AspectRatio_MaintainYFOV : AspectRatio_MaintainXFOV);
	}
}

TEST_F(LocalPlayer, TheLoadingScreenCoversTheGameUntilThePlayerHasHisController)
{
	// Takes the first widget of the viewport that outlives the world as the loading screen and
	// returns whether it can be seen. A missing screen counts as a failure, so that "not covered"
	// cannot pass by accident.
	const auto IsCovered = [this]
	{
		for (const TSharedRef<SWidget>& Widget : Player.ViewportClient->GetGameViewportWidget()->GetChildWidgets())
		{
			if (Widget->OutlivesWorld())
			{
				return Widget->GetVisibility().IsVisible();
			}
		}
		ADD_FAILURE() << "there is no loading screen";
		return false;
	};
	EXPECT_FALSE(IsCovered());
	World->ServerTravel(TEXT("/Game/Maps/Start?sessionName=Alone"), true);
	// The travel runs over several frames, so the screen is awaited here. Once it has been seen,
	// it must be gone a tenth of a second later.
	ASSERT_TRUE(AdvanceUntil(IsCovered, 5.0));
	Advance(0.1);
	EXPECT_FALSE(IsCovered());

	// With a controller class still pending, a loaded map alone must not lift the screen, not even
	// after half a second.
	Player.PendingLevelPlayerControllerClass = Player.PlayerController->GetClass();
	FCoreUObjectDelegates::PostLoadMapWithWorld.Broadcast(World);
	Advance(0.5);
	EXPECT_TRUE(IsCovered());
	// The pending class is cleared first, and then the arrival of the controller is reported.
	// Together they let the screen go.
	Player.PendingLevelPlayerControllerClass = nullptr;
	Player.ReceivedPlayerController(Player.PlayerController);
	Advance(0.1);
	EXPECT_FALSE(IsCovered());
}

// ---------------------------------------------------------------------------------------------------------------------

TEST_F(LocalPlayer, FriendsReadWhereWhenAndHowThePlayerPlays)
{
	struct FCase
	{
		int32 Tier;
		float Hour;
		double Height;
		float SecondsOfRest;
		bool bDrives, bIsAtBase;
		const TCHAR* Token;
		const TCHAR* Text;
		const TCHAR* DayTime;
	};
	// The rows use this height and 500, which lie on either side of what counts as high altitude.
	constexpr double High = 31000.0;
	UKRGamePhase* const Phase = NewObject<UKRGamePhase>(GetTransientPackage());
	SetValue<TObjectPtr<UKRGamePhase>>(AKRGamePhaseManager::Get(World.Get()), TEXT("mCurrentGamePhase"), Phase);
	APawn* const Body = Controller.GetPawn();
	AKRPassengerSeat* const Seat = World->SpawnActor<AKRPassengerSeat>();
	// The rows sit close to the limits. Night ends between 6.0 and 6.05 hours, and a rest begins
	// between 119 and 121 seconds. Stunt driving ends between 4 and 6 seconds without movement. At
	// tier 0 a base counts as onboarding even from a vehicle, but a long rest comes before that. A
	// null DayTime means that the property is left out.
	for (const auto& [Tier, Hour, Height, Rest, bDrives, bIsAtBase, Token, Text, DayTime] : std::initializer_list<FCase>{
			 { 3, 6.f, 500.0, 0.f, false, false, TEXT("#BasicExploration"), TEXT("Tier 3: Nighttime exploration in somewhere."), TEXT("Nighttime") },
			 { 3, 6.05f, 500.0, 0.f, false, false, TEXT("#BasicExploration"), TEXT("Tier 3: Morning time exploration in somewhere."), TEXT("Morningtime") },
			 { 0, 8.9f, 500.0, 119.f, false, false, TEXT("#BasicExploration"), TEXT("Tier 0: Daytime exploration in somewhere."), TEXT("Daytime") },
			 { 5, 19.2f, High, 0.f, false, false, TEXT("#HighExploration"), TEXT("Tier 5: High altitude evening time exploration in somewhere."),
				 TEXT("Eveningtime") },
			 { 5, 20.f, 500.0, 121.f, false, false, TEXT("#RestWild"), TEXT("Tier 5: Taking a rest in somewhere"), nullptr },
			 { 7, 16.f, 500.0, 0.f, true, false, TEXT("#BasicDrivingExplore"), TEXT("Tier 7: Evening drive in somewhere"), TEXT("Eveningtime") },
			 { 7, 12.f, High, 4.f, true, false, TEXT("#HighAltitudeDriving"), TEXT("Tier 7: Daytime high alititude stunt driving!"), TEXT("Daytime") },
			 { 7, 12.f, High, 6.f, true, false, TEXT("#BasicDrivingExplore"), TEXT("Tier 7: Daytime drive in somewhere"), TEXT("Daytime") },
			 { 0, 9.f, 500.0, 0.f, true, true, TEXT("#TutorialPlace"), TEXT("Tier 0: Daytime onboarding in somewhere."), TEXT("Daytime") },
			 { 2, 9.f, 500.0, 0.f, false, true, TEXT("#BasicBaseBuild"), TEXT("Tier 2: Daytime base building in somewhere."), TEXT("Daytime") },
			 { 2, 7.f, High, 0.f, false, true, TEXT("#HighBaseBuild"), TEXT("Tier 2: High altitude morning time base building in somewhere."),
				 TEXT("Morningtime") },
			 { 2, 7.f, 500.0, 0.f, true, true, TEXT("#BasicDrivingBase"), TEXT("Tier 2: Morning drive in somewhere base"), TEXT("Morningtime") },
			 { 0, 7.f, 500.0, 121.f, false, true, TEXT("#RestBase"), TEXT("Tier 0: Resting in somewhere base"), nullptr },
		 })
	{
		Phase->mLastTierOfPhase = Tier;
		// With 0 factories needed any place counts as a base, and with 5 none does here, so the
		// body need not be near a real one.
		SetValue<int32>(AKRBuildableSubsystem::Get(World.Get()), TEXT("mNumFactoriesNeededForCloseCheck"), bIsAtBase ? 0 : 5);
		AKRTimeOfDaySubsystem::Get(World.Get())->SetDaySeconds(Hour * 3600.f);

		// He walks a step, and then rests.
		Controller.SetPawn(Body);
		Body->GetMovementComponent()->Velocity = FVector(100, 0, 0);
		// This tick sees movement and so ends the rest of the previous row. The time given to the
		// later tick is then the whole rest.
		Controller.PlayerTick(0.f);
		Body->GetMovementComponent()->Velocity = FVector::ZeroVector;
		APawn* const Pawn = bDrives ? static_cast<APawn*>(Seat) : Body;
		Controller.SetPawn(Pawn);
		Controller.SetViewTarget(Pawn);
		Pawn->SetActorLocation(FVector(900000, 0, Height));
		Controller.PlayerTick(Rest);

		FPlayerPresenceState State;
		Player.GetPresenceState(State);
		EXPECT_EQ(State.DisplayToken, Token);
		EXPECT_EQ(State.PresenceString, Text);
		FString Properties;
		for (const TPair<FString, FString>& Property : State.PresenceProperties)
		{
			Properties += Property.Key + TEXT("=") + Property.Value + TEXT(" ");
		}
		// The properties are compared in their order, with the day time last and only where the
		// row has one.
		const FString Expected = FString::Printf(TEXT("Location=somewhere Tier=%d "), Tier)
			+ (DayTime ? FString::Printf(TEXT("DayTime=%s "), DayTime) : FString());
		EXPECT_EQ(Properties, Expected);
	}
}

TEST_F(LocalPlayer, ThePresenceIsPublishedEveryThirtySeconds)
{
	const ULocalUserInfo* const User = AddUser();
	EXPECT_TRUE(User->GetPresenceString().IsEmpty());
	// Small steps let the timer run as in a game. The fixture has already used one second, so one
	// publication falls into these thirty.
	Advance(30.0, 0.1f);
	EXPECT_TRUE(User->GetPresenceString().StartsWith(TEXT("Tier ")));
	EXPECT_EQ(User->GetPresenceValues().FindRef(TEXT("steam_display")), TEXT("#BasicExploration"));
	// The new hour shows only with the next publication, so another thirty seconds have to pass.
	AKRTimeOfDaySubsystem::Get(World.Get())->SetDaySeconds(12.f * 3600.f);
	Advance(30.0, 0.1f);
	EXPECT_EQ(User->GetPresenceValues().FindRef(TEXT("DayTime")), TEXT("Daytime"));
}
