// The clock and the weather.

#include "Atmosphere/KRSkySphere.h"
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Components/LightComponent.h"
#include "Engine/DirectionalLight.h"
#include "EnvironmentTypes.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRItemPickup.h"
#include "KRWorldSettings.h"
#include "Net/NetSocket.h"
#include "SampleWeather.h"
#include "SetValue.h"
#include "UObject/StrongObjectPtr.h"
#include "World/KRTimeSubsystem.h"
#include "SeedOf.h"

namespace
{
	class Sky : public FBuildingFixture
	{
	public:
		// The line conditions are static and would otherwise stay in force for the tests that
		// follow.
		virtual ~Sky() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

		static AKRTimeOfDaySubsystem& ClockOf(UWorld* World) { return *AKRTimeOfDaySubsystem::Get(World); }
		static AKRSkySphere& SkyOf(UWorld* World) { return *AKRWorldSettings::Get(World)->GetSkySphere(); }

		static void Listen(UWorld* World, UClockListener& Listener)
		{
			ClockOf(World).mOnNewDayDelegate.AddDynamic(&Listener, &UClockListener::OnNewDay);
			ClockOf(World).mOnDayStateDelegate.AddDynamic(&Listener, &UClockListener::OnDayState);
		}

		static ASampleWeather* FindWeather(UWorld* World, const FString& Name)
		{
			for (TActorIterator<ASampleWeather> It(World); It; ++It)
			{
				if (It->GetClass() == LoadContentClass(TEXT("Atmosphere/Weather_") + Name))
				{
					return *It;
				}
			}
			return nullptr;
		}
	};
}

TEST_F(Sky, DaysPassOnServerAndClientAndSurviveARestart)
{
	// The day lasts 12 seconds and the night 6.
	const FString Options = TEXT("?DayLength=0.2?NightLength=0.1");
	// Dynamic delegates hold their targets weakly, so without the strong pointers a garbage
	// collection could take the listeners away in the middle of the test.
	const TStrongObjectPtr<UClockListener> OnServer(NewObject<UClockListener>()), OnClient(NewObject<UClockListener>());
	FTestWorld& Server = Open(Options);
	EXPECT_EQ(ClockOf(Server).GetHours(), 12);
	Listen(Server, *OnServer);
	ASSERT_TRUE(AdvanceUntil([&] { return ClockOf(Server).IsNight(); }));
	// The clock starts at noon, halfway through the 12 seconds of day, so night falls after 6.
	EXPECT_NEAR(Server->GetTimeSeconds(), 6.0, 0.1);

	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.15, .Seed = SeedOf(1) });
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(AdvanceUntil([&] { return ClockOf(Server).GetHours() == 8; }));
	// The client begins to listen at 8 o'clock on day 1, after that midnight, so its list of days
	// starts at 2.
	Listen(Client, *OnClient);
	FRandomStream Random(SeedOf(7));
	while (ClockOf(Server).GetPassedDays() < 5 || ClockOf(Server).GetHours() < 8)
	{
		Tick(Random.FRandRange(0.01f, 0.1f));
		// Counts hours over all days, so a client still at 23.9 while the server is at 0.1 is 0.2
		// behind, not 23.8 ahead.
		const auto TotalHours = [](UWorld* World) { return ClockOf(World).GetPassedDays() * 24.f + ClockOf(World).GetTimeOfDayHours(); };
		ASSERT_NEAR(TotalHours(Client), TotalHours(Server), 1.5f);
	}
	EXPECT_EQ(OnServer->Days, TArray<int32>({ 1, 2, 3, 4, 5 }));
	EXPECT_EQ(OnClient->Days, TArray<int32>({ 2, 3, 4, 5 }));
	// One event reports the day already running when the listener was added, then each of the five
	// midnights brings a night and a day: 1 + 5 * 2 = 11.
	ASSERT_EQ(OnServer->States.Num(), 11);
	for (int32 Index = 0; Index < OnServer->States.Num(); ++Index)
	{
		EXPECT_EQ(OnServer->States[Index], Index % 2 == 0);
	}
	EXPECT_EQ(ClockOf(Client).GetNumberOfDaysSinceLastDeath(), 5);

	CloseWorld(Client);
	const float Hours = ClockOf(Server).GetTimeOfDayHours();
	FTestWorld& Loaded = Restart(Server, Options);
	EXPECT_NEAR(ClockOf(Loaded).GetTimeOfDayHours(), Hours, 0.2f);
	EXPECT_EQ(ClockOf(Loaded).GetPassedDays(), 5);
	EXPECT_EQ(ClockOf(Loaded).GetNumberOfDaysSinceLastDeath(), 5);
}

TEST_F(Sky, AClientBeginsADayOnceAlthoughAnOlderTimeArrivesAfterMidnight)
{
	const TStrongObjectPtr<UClockListener> OnClient(NewObject<UClockListener>());
	FTestWorld& Server = Open(TEXT("?DayLength=0.2?NightLength=0.1"));
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	Listen(Client, *OnClient);
	AKRTimeOfDaySubsystem& Clock = ClockOf(Client);
	ASSERT_TRUE(AdvanceUntil([&] { return Clock.GetPassedDays() == 1; }));

	// 86300 seconds are 23.97 hours, so the time is put back to just before the midnight that has
	// already been counted.
	SetValue(&Clock, TEXT("mReplicatedDaySeconds"), 86300.f);
	Clock.ProcessEvent(Clock.FindFunctionChecked(TEXT("OnRep_ReplicatedDaySeconds")), nullptr);
	EXPECT_NEAR(Clock.GetTimeOfDayHours(), 23.97f, 0.02f);
	Advance(1.0);
	EXPECT_EQ(OnClient->Days, TArray<int32>({ 1 }));
	// Shows that the clock did pass midnight a second time, so the single entry in Days is not due
	// to a clock that stood still.
	EXPECT_LT(Clock.GetHours(), 8);
}

TEST_F(Sky, AClientWhoJoinedByDayBeginsTheNextDayAtMidnight)
{
	const TStrongObjectPtr<UClockListener> OnClient(NewObject<UClockListener>());
	FTestWorld& Server = Open(TEXT("?DayLength=0.2?NightLength=0.1"));
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	Listen(Client, *OnClient);
	AKRTimeOfDaySubsystem& Clock = ClockOf(Client);

	// The server's news of the day is late.
	SetValue(&Clock, TEXT("mReplicatedDaySeconds"), 85000.f);
	Clock.ProcessEvent(Clock.FindFunctionChecked(TEXT("OnRep_ReplicatedDaySeconds")), nullptr);
	// From 85000 seconds 1400 are left of the day, which the fast night covers within 0.3 seconds.
	// The client has to count the new day by itself, as the server is still on day 0.
	Advance(0.3);
	EXPECT_EQ(Clock.GetHours(), 0);
	EXPECT_EQ(Clock.GetPassedDays(), 1);
	EXPECT_EQ(OnClient->Days, TArray<int32>({ 1 }));
	EXPECT_EQ(ClockOf(Server).GetPassedDays(), 0);
}

TEST_F(Sky, RegrowthAndTheDaysSinceADeathFollowTheClock)
{
	FTestWorld& World = Open(TEXT("?DayLength=0.1?NightLength=0.1"));
	const AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(World.Join(TEXT("?Name=Ada"))->GetPawn());
	AKRItemPickup* const Bank = FindActor<AKRItemPickup>(World, TEXT("ClayBank"));
	Bank->ClearPickup();

	// From noon to noon takes 12 seconds, and the clay is back after two midnights.
	Advance(12.0, 0.25f);
	EXPECT_TRUE(Bank->IsPickedUp());
	Advance(12.0, 0.25f);
	EXPECT_FALSE(Bank->IsPickedUp());

	EXPECT_EQ(ClockOf(World).GetNumberOfDaysSinceLastDeath(), 2);
	// A death sets the count back at once, without a frame in between.
	Player->GetHealthComponent()->Kill();
	EXPECT_EQ(ClockOf(World).GetNumberOfDaysSinceLastDeath(), 0);
}

TEST_F(Sky, PhasesFollowTheirStartHours)
{
	// A phase's value is the sine of pi times the part of it that has passed. Hour 3 is 9 of the
	// 12 hours from 18 to 6, so sin(0.75 * pi) = 0.7071. Both boundary hours belong to the night
	// with 6 and 18, but to the day with 20 and 4, where the day wraps round midnight. Equal start
	// hours make all 24 hours day, so 18 is halfway from 6 and gives 1.
	const struct
	{
		float DayStart, NightStart, Hour;
		bool bIsDay;
		float Pct;
	} Cases[] = { { 6, 18, 6, false, 0 }, { 6, 18, 18, false, 0 }, { 6, 18, 12, true, 1 }, { 6, 18, 3, false, 0.7071f }, { 20, 4, 20, true, 0 },
		{ 20, 4, 4, true, 0 }, { 20, 4, 0, true, 1 }, { 20, 4, 12, false, 1 }, { 6, 6, 18, true, 1 } };
	AKRTimeOfDaySubsystem& Clock = ClockOf(Open());
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::Message() << Case.DayStart << " to " << Case.NightStart << " at " << Case.Hour);
		SetValue(&Clock, TEXT("mDayStartTime"), Case.DayStart);
		SetValue(&Clock, TEXT("mNightStartTime"), Case.NightStart);
		Clock.SetDaySeconds(Case.Hour * 3600.f);
		EXPECT_EQ(Clock.IsDay(), Case.bIsDay);
		EXPECT_NEAR(Clock.GetDayPct(), Case.bIsDay ? Case.Pct : 0.f, 1e-3f);
		EXPECT_NEAR(Clock.GetNightPct(), Case.bIsDay ? 0.f : Case.Pct, 1e-3f);
	}
}

TEST_F(Sky, ADayWithoutLengthGetsTheNativeOne)
{
	SetValue(ChangeDefaults<AKRTimeOfDaySubsystem>(LoadContentClass(TEXT("Subsystems/TimeSubsystem"))), TEXT("mDayLengthMinutes"), 0.f);
	const FLogLines Log(TEXT("LogGame"));
	// Neither the option of -5 nor the class default of 0 is a usable length, so the native value
	// counts. A speed of 240 means that an hour on the clock takes 3600 / 240 = 15 seconds.
	EXPECT_EQ(ClockOf(Open(TEXT("?DayLength=-5"))).GetDaytimeSpeed(), 240.f);
	EXPECT_TRUE(Log.Contains(TEXT("cannot last")));
}

TEST_F(Sky, WeatherFollowsItsWeightsAndDelay)
{
	SetSeed(11);
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	AKRSkySphere& Sphere = SkyOf(Server);
	ASSERT_EQ(SkyOf(Client).GetWorld(), Client.Get());
	for (int32 Change = 0; Change < 200; ++Change)
	{
		// No day has passed yet, which keeps Squall out of all 200 draws; the two passed days set
		// below admit it.
		ASSERT_NE(Sphere.GetNewWeatherState().EntryName, FName(TEXT("Squall")));
	}

	SetValue<int32>(&ClockOf(Server), TEXT("mNumberOfPassedDays"), 2);
	constexpr int32 NumChanges = 6000;
	int32 Counts[3] = {};
	int32 NumRepeated = 0;
	for (int32 Change = 0; Change < NumChanges; ++Change)
	{
		const int32 Old = Sphere.GetCurrentWeatherStateID();
		Sphere.GetNewWeatherState();
		NumRepeated += Sphere.GetCurrentWeatherStateID() == Old;
		++Counts[Sphere.GetCurrentWeatherStateID()];
		if (Change % 600 == 0)
		{
			ASSERT_TRUE(AdvanceUntil([&] { return SkyOf(Client).GetCurrentWeatherStateID() == Sphere.GetCurrentWeatherStateID(); }, 2.0));
			EXPECT_TRUE(FindWeather(Client, Sphere.GetCurrentWeatherState().EntryName.ToString()));
		}
	}
	EXPECT_LE(NumRepeated, 1) << "Only after 25 lost draws in a row does the default weather come, even if it is there already.";
	// A state of weight p that never follows itself has a share in proportion to p * (1 - p).
	const double Shares[] = { 0.24 / 0.54, 0.21 / 0.54, 0.09 / 0.54 };
	// With weights of 0.6, 0.3 and 0.1 the products are 0.24, 0.21 and 0.09, which add up to 0.54.
	// The states should take about 44, 39 and 17 percent of the changes.
	for (int32 State = 0; State < 3; ++State)
	{
		EXPECT_NEAR(double(Counts[State]) / NumChanges, Shares[State], 0.02);
	}
}

TEST_F(Sky, WeatherFadesReachesLateClientsAndIsSaved)
{
	FTestWorld& Server = Open();
	AKRSkySphere& Sphere = SkyOf(Server);
	// Locked, so that only the calls below change the weather during the timed fades.
	Sphere.SetWeatherLocked(true);
	Sphere.SetWeatherState(1);
	Advance(10.0, 0.25f);
	EXPECT_NEAR(FindWeather(Server, TEXT("Drizzle"))->mStrength, 0.5f, 0.02f);
	Sphere.SetWeatherState(0);
	// There is no state 3, so this call must change nothing and the fade to state 0 goes on.
	Sphere.SetWeatherState(3);
	Advance(15.0, 0.25f);
	// Fading out starts from the 0.5 reached, not from 1: halfway through 30 seconds 0.25 is left,
	// and after 31 the actor is gone.
	EXPECT_NEAR(FindWeather(Server, TEXT("Drizzle"))->mStrength, 0.25f, 0.03f);
	Advance(16.0, 0.25f);
	EXPECT_FALSE(FindWeather(Server, TEXT("Drizzle")));
	EXPECT_EQ(FindWeather(Server, TEXT("Fair"))->mStrength, 1.f);

	FTestWorld& Client = OpenClient(Server);
	EXPECT_TRUE(FindWeather(Client, TEXT("Fair"))) << "the map's own state is never replicated";
	CloseWorld(Client);

	// Without a transition the old weather goes within the call itself, so no time passes before
	// the check.
	SetValue(FindWeather(Server, TEXT("Fair")), TEXT("TransitionTime"), 0.f);
	Sphere.SetWeatherState(2);
	EXPECT_FALSE(FindWeather(Server, TEXT("Fair")));
	FTestWorld& Loaded = Restart(Server);
	EXPECT_EQ(SkyOf(Loaded).GetCurrentWeatherStateID(), 2);

	// An index outside the list goes into the save, and loading must fall back to state 0.
	SetValue<int32>(&SkyOf(Loaded), TEXT("mCurrentSelectedWeather"), 99);
	FTestWorld& Repaired = Restart(Loaded);
	EXPECT_EQ(SkyOf(Repaired).GetCurrentWeatherStateID(), 0);
	SetValue(&SkyOf(Repaired), TEXT("mWeatherStateList"), TArray<FWeatherChanceEntry>());
	Advance(0.5);
	EXPECT_TRUE(SkyOf(Repaired).GetNewWeatherState().EntryName.IsNone());
}

TEST_F(Sky, TheBrighterLightCastsTheShadows)
{
	FTestWorld& World = Open();
	const ADirectionalLight* const Sun = FindActor<ADirectionalLight>(World, TEXT("Sun"));
	const ADirectionalLight* const Moon = FindActor<ADirectionalLight>(World, TEXT("Moon"));
	// Noon comes twice, so that the lights also have to change back after midnight.
	for (const float Hour : { 12.f, 0.f, 12.f })
	{
		const bool bIsNoon = Hour > 0.f;
		FSkySphereSettings Settings;
		ClockOf(World).SetDaySeconds(Hour * 3600.f);
		SkyOf(World).GetSkySphereSettings(Hour, Settings);
		SkyOf(World).ApplySkySphereSettings(Settings);
		Advance(0.3);
		EXPECT_EQ(Sun->GetLightComponent()->CastShadows, bIsNoon);
		EXPECT_EQ(Moon->GetLightComponent()->CastShadows, !bIsNoon);
		EXPECT_EQ(SkyOf(World).GetActorTickInterval(), bIsNoon ? 0.1f : 0.05f);
		EXPECT_EQ(Sun->GetActorForwardVector().Z < 0.0, bIsNoon) << "the sun shines from above at noon";
		EXPECT_EQ(Moon->GetActorForwardVector().Z < 0.0, !bIsNoon);
	}
}
