/*
 * Checks when a seasonal event runs, what it brings into a world and which unlock dependencies it
 * meets. The tests steer it through the date, the command line, a player option and developer
 * settings, then ask the event subsystem. The fixture's date is 10 December 2025, so a world
 * opened without further setup has Christmas running. The option belongs to no test world, so a
 * test that sets it clears it again.
 */
#include "FindActor.h"
#include "Progression/KRDependencyTypes.h"
#include "SeasonFixture.h"
#include "Settings/KRGameUserSettings.h"
#include "World/KREventDeveloperSettings.h"
#include "World/KRGiftRainSpawner.h"

class SeasonalEvents : public FSeasonFixture
{
public:
	/** Sets the option that switches the events off. */
	static void SwitchOff(bool bIsOff)
	{
		UKRGameUserSettings::GetKRGameUserSettings()->ForceSetOptionValue(TEXT("KR.DisableSeasonalEvents"), FVariant(bIsOff), nullptr);
	}
};

TEST_F(SeasonalEvents, RunByTheDateUnlessSwitchedOff)
{
	FTestWorld& World = Open();
	// The event starts just after midnight: at 1 December 00:00 it is still off, and FTimespan(1),
	// one tick of 100 nanoseconds, later it is on with one day to open.
	const FDateTime Summer(2025, 6, 2), FirstOfDecember(2025, 12, 1);
	// -Christmas= forces the event even in summer: 10 opens ten slots, 45 is held at 25, and an
	// empty value or abc counts as 1. -DisableSeasonalEvents wins over it.
	const struct
	{
		FDateTime Date;
		const TCHAR* CommandLine = TEXT("");
		bool bIsMidwinter;
		int32 NumDays = 0; // that may be opened
		const TCHAR* SwitchedOffBy = TEXT("");
	} Cases[] = {
		{ Summer, TEXT(""), false },
		{ FirstOfDecember, TEXT(""), false },
		{ FirstOfDecember + FTimespan(1), TEXT(""), true, 1 },
		{ FDateTime(2025, 12, 24), TEXT(""), true, 24 },
		{ FDateTime(2025, 12, 31), TEXT(""), true, 25 },
		{ FDateTime(2026, 1, 3), TEXT(""), true, 25 },
		{ FDateTime(2026, 1, 7), TEXT(""), false },
		{ FDateTime(2025, 12, 24), TEXT("-DisableSeasonalEvents"), false },
		{ FDateTime(2025, 12, 24), TEXT(""), false, 0, TEXT("option") },
		{ FDateTime(2025, 12, 24), TEXT(""), false, 0, TEXT("developer settings") },
		{ Summer, TEXT("-Christmas=10"), true, 10 },
		{ Summer, TEXT("-Christmas="), true, 1 },
		{ Summer, TEXT("-Christmas=abc"), true, 1 },
		{ Summer, TEXT("-Christmas=45"), true, 25 },
		{ Summer, TEXT("-Christmas=10 -DisableSeasonalEvents"), false },
	};
	UKREventDeveloperSettings& DeveloperSettings = *ChangeDefaults<UKREventDeveloperSettings>();
	for (const auto& Case : Cases)
	{
		SetDate(Case.Date);
		// Replaces the text of the previous row, since the fixture appends to the command line it
		// saved at the start.
		AddToCommandLine(Case.CommandLine);
		SwitchOff(FString(Case.SwitchedOffBy) == TEXT("option"));
		DeveloperSettings.mDisableEvents = FString(Case.SwitchedOffBy) == TEXT("developer settings");

		// Spawned after the date, command line and switches are in place, so that each row gets an
		// actor that starts under its own conditions.
		AKREventSubsystem& Events = *World->SpawnActor<AKREventSubsystem>(LoadContentClass(TEXT("Subsystems/EventSubsystem")));
		int32 NumDays = 0;
		for (int32 Day = 1; Day <= 25; ++Day)
		{
			NumDays += Events.CanOpenCalendarSlot(EEvents::EV_Christmas, Day);
		}
		// With no event running, the list is not empty but holds EV_None.
		EXPECT_EQ(Events.GetCurrentEvents(), TArray<EEvents>{ Case.bIsMidwinter ? EEvents::EV_Christmas : EEvents::EV_None })
			<< testing::PrintToString(Case.Date.ToString()) << testing::PrintToString(FString(Case.CommandLine));
		EXPECT_EQ(NumDays, Case.NumDays) << testing::PrintToString(Case.Date.ToString()) << testing::PrintToString(FString(Case.CommandLine));
		EXPECT_FALSE(Events.CanOpenCalendarSlot(EEvents::EV_Birthday, 1));
		Events.Destroy();
	}
	SwitchOff(false);
}

TEST_F(SeasonalEvents, BearWindowsWithDaysAndMonthsThatDoNotExist)
{
	const AKREventSubsystem& Events = EventsOf(Open());
	const auto MakeDate = [](int32 Month, int32 Day, int32 YearOffset = 0)
	{
		FSimpleDate Date;
		Date.mMonth = Month;
		Date.mDay = Day;
		Date.mYearOffset = YearOffset;
		return Date;
	};
	// A day past the end of its month becomes the last one, and a window ends when its last day
	// begins: 31 February 2025 turns into the 28th at 00:00, so noon on the 27th is inside and
	// noon on the 28th is not. Month 13 is not moved to December, or the window would contain 10
	// December.
	const struct
	{
		FSimpleDate Start, End;
		FDateTime Date;
		bool bRuns;
	} Cases[] = {
		{ MakeDate(2, 1), MakeDate(2, 31), FDateTime(2025, 2, 27, 12), true },
		{ MakeDate(2, 1), MakeDate(2, 31), FDateTime(2025, 2, 28, 12), false },
		{ MakeDate(2, 29), MakeDate(3, 2), FDateTime(2025, 2, 28, 12), true },
		{ MakeDate(6, 0), MakeDate(6, 3), FDateTime(2025, 6, 1, 12), true },
		{ MakeDate(13, 1), MakeDate(13, 20), FDateTime(2025, 12, 10), false },
		{ MakeDate(0, 0), MakeDate(12, 31, MAX_int32), FDateTime(2025, 12, 10), false },
	};
	FLogLines Log(TEXT("LogSeasonalEvents"));
	for (const auto& Case : Cases)
	{
		EXPECT_EQ(Events.ShouldRunEvent(Case.Start, Case.End, Case.Date), Case.bRuns) << testing::PrintToString(Case.Date.ToString());
	}
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 1);
}

TEST_F(SeasonalEvents, ReachAClientAndBringTheirPartsToTheHub)
{
	FTestWorld* Server = &Open();
	AKRBuildableTradingPost* Hub = BuildHub(*Server);
	ASSERT_TRUE(Hub->mCalendar && Hub->mMiniGame);
	EXPECT_TRUE(EventsOf(*Server).GetGiftRainSpawnerForEvent(EEvents::EV_Christmas));
	EXPECT_TRUE(EventsOf(*Server).GetRandomActiveGiftRainSpawner());

	FTestWorld& Client = OpenClient(*Server);
	EXPECT_TRUE(EventsOf(Client).IsEventActive(EEvents::EV_Christmas));
	EXPECT_FALSE(FindActor<AKRGiftRainSpawner>(Client));
	CloseWorld(Client);

	// Every loaded HUB has one of each, and in summer it has none.
	const auto CountParts = [&]
	{
		int32 NumParts = 0;
		for (TActorIterator<AKRBuildable> It(*Server); It; ++It)
		{
			NumParts += It->IsA<AKRBuildableCalendar>() || It->IsA(LoadContentClass(TEXT("Seasons/Build_Skittles")));
		}
		return NumParts;
	};
	// Restart hands back the world to go on with, so the pointer is replaced. CountParts holds
	// Server by reference and therefore counts in the new world.
	Server = &Restart(*Server);
	EXPECT_EQ(CountParts(), 2);
	SetDate(FDateTime(2026, 6, 2));
	Server = &Restart(*Server);
	EXPECT_EQ(CountParts(), 0);
	EXPECT_FALSE(EventsOf(*Server).GetRandomActiveGiftRainSpawner());
}

TEST_F(SeasonalEvents, MeetTheDependenciesOnTheCalendar)
{
	FTestWorld& World = Open();
	AKRBuildableCalendar* const Calendar = BuildHub(World)->mCalendar;
	const auto MakeDependency = [&](int32 Slot, EUnlockDependencyType Type, const TCHAR* Item, EItemUnlockRequirement Requirement)
	{
		auto* const Dependency = NewObject<UKRCalendarSlotUnlockedDependency>(World.Get());
		Dependency->mSlot = Slot;
		Dependency->mUnlockType = Type;
		Dependency->mUnlockedItemClassesRequirement = Requirement;
		if (Item)
		{
			Dependency->mUnlockedItemClasses.Add(LoadContentClass(Item));
		}
		return Dependency;
	};
	constexpr EUnlockDependencyType Any = EUnlockDependencyType::Any, Random = EUnlockDependencyType::Random;
	constexpr EItemUnlockRequirement One = EItemUnlockRequirement::Any, All = EItemUnlockRequirement::All;
	// mSlot counts from 0 but OpenSlot counts days from 1, so slot 4 is met by day 5 in the second
	// step, before day 4 is opened. A slot of -1 accepts any day.
	const struct
	{
		UKRCalendarSlotUnlockedDependency* Dependency;
		bool bIsMet[3]; // after day 1 with logs, day 5 with a random reward, and day 4 with reeds
	} Cases[] = {
		{ MakeDependency(-1, Any, nullptr, One), { true, true, true } },
		{ MakeDependency(4, Any, nullptr, One), { false, true, true } },
		{ MakeDependency(-1, Random, nullptr, One), { false, true, true } },
		{ MakeDependency(-1, Any, TEXT("World/Desc_AlderLogs"), One), { true, true, true } },
		{ MakeDependency(-1, Any, TEXT("World/Desc_AlderLogs"), All), { false, false, false } },
		{ MakeDependency(-1, Any, TEXT("Items/Desc_Clay"), One), { false, false, false } },
	};
	const UKRCalendarOpenedDependency* const Opened = NewObject<UKRCalendarOpenedDependency>(World.Get());
	EXPECT_FALSE(Opened->AreDependenciesMet(World.Get()));
	for (int32 Step = 0; Step < 3; ++Step)
	{
		// Opened slots stay open, so the steps add up: what day 5 has met must still be met after
		// day 4.
		Calendar->OpenSlot(Step == 0 ? 1 : Step == 1 ? 5 : 4);
		for (const auto& Case : Cases)
		{
			// The difference of the addresses is the row's index, which needs Case to be a
			// reference and not a copy.
			EXPECT_EQ(Case.Dependency->AreDependenciesMet(World.Get()), Case.bIsMet[Step]) << Step << " case " << &Case - Cases;
		}
	}

	UKREventDisabledDependency* const Disabled = NewObject<UKREventDisabledDependency>(World.Get());
	// Only Christmas is running, and one running event is enough to keep the dependency unmet. The
	// option then takes effect without a restart.
	Disabled->mEvents = { EEvents::EV_Birthday, EEvents::EV_Christmas };
	EXPECT_FALSE(Disabled->AreDependenciesMet(World.Get()));
	SwitchOff(true);
	EXPECT_TRUE(Disabled->AreDependenciesMet(World.Get()));
	SwitchOff(false);
}
