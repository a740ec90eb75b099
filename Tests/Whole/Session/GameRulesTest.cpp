/*
 * Checks the rules that players may switch in a session: how they are chosen before the start,
 * what they give, how they come back from a save and how they spread between a server and its
 * clients. A test opens one or more worlds through the fixture, changes rules through a world's
 * options or its rules subsystem, lets time pass, and reads back owned schematics, the game phase
 * or a one-line description of the rules. Rules for a new session travel as text in the address of
 * the map, taken from a first world that is closed again. Network conditions and save files
 * outlive a world, so the fixture's destructor clears both.
 */
#include "WorldFixture.h"

#include "CommonUserSubsystem.h"
#include "Containers/StringConv.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Engine/GameInstance.h"
#include "HAL/FileManager.h"
#include "KRConstants.h"
#include "KRGameMode.h"
#include "KRGameRulesSubsystem.h"
#include "KRGameState.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "SetValue.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "TimerManager.h"
#include "UObject/StrongObjectPtr.h"
#include "SeedOf.h"

class FGameRules : public FWorldFixture
{
public:
	virtual ~FGameRules() override
	{
		// The conditions belong to no world, so a delay that one test has set would slow down the
		// tests after it.
		NetSockets::SetLocalConditions({});
		// The first flag allows for a test that has saved nothing and has no directory; the second
		// removes the directory with all that is in it.
		IFileManager::Get().DeleteDirectory(*UKRSaveSystem::GetSaveDirectoryPath(), false, true);
	}

	FTestWorld& Open(const FString& Options = FString())
	{
		// The options are appended as they are, so they have to begin with a question mark.
		FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start") + Options);
		Advance(0.1);
		return World;
	}

	/** Starts a session with the rules that a player would have chosen in the menu. */
	FTestWorld& OpenWithRules(const TMap<FString, FString>& Rules)
	{
		// An ordinary session stands in for the menu, because its options object can turn the
		// chosen rules into the text that an address carries.
		FTestWorld& Menu = Open();
		OptionsOf(Menu).ApplySettingsFromMap(Rules);
		// The text has to be taken before the world closes, since the options object goes with its
		// world.
		const FString Text = OptionsOf(Menu).SerializeSettingsToString();
		CloseWorld(Menu);
		return Open(TEXT("?advancedGameSettings=") + Text);
	}

	// Each world has its own options object, so two worlds in one process can be asked separately.
	// There is no check for null: the world must be open.
	static UKRAdvancedGameSettings& OptionsOf(FTestWorld& World) { return *World->GetSubsystem<UKRAdvancedGameSettings>(); }
	static AKRGameRulesSubsystem& RulesOf(FTestWorld& World) { return *AKRGameRulesSubsystem::Get(World.Get()); }

	static void Switch(FTestWorld& World, const TCHAR* Key, bool bIsOn)
	{
		// A change is set first and then applied, one key at a time. Two calls in a row are
		// therefore two changes, not one that cancels itself out.
		OptionsOf(World).SetBoolOptionValue(Key, bIsOn);
		OptionsOf(World).ApplyChanges();
	}

	static bool Owns(FTestWorld& World, const TCHAR* Schematic)
	{
		// "Milestone_Haulage" becomes "/Game/Progression/Milestone_Haulage.Milestone_Haulage_C";
		// the ending _C names the class that belongs to a blueprint asset.
		const FString Path = FString::Printf(TEXT("/Game/Progression/%s.%s_C"), Schematic, Schematic);
		return AKRSchematicManager::Get(World.Get())->IsSchematicPurchased(LoadClass<UKRSchematic>(nullptr, *Path));
	}

	static int32 PhaseOf(FTestWorld& World)
	{
		// The index is compared instead of the phase itself, so a test can write a plain number
		// and use it for servers and clients alike.
		const AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get(World.Get());
		return Phases->GetGamePhaseIndexFromGamePhase(Phases->GetCurrentGamePhase());
	}

	/** Returns the rules as the subsystem holds them, followed by the options that show them. */
	static FString Describe(FTestWorld& World)
	{
		TArray<FString> Lines;
		RulesOf(World).GetDebugOverlayData(Lines);
		for (const TCHAR* Key : SwitchableRules)
		{
			// These words come last and in the order of SwitchableRules, so a test can look at the
			// end of the text alone: "on on off on" means that just UnlockInstantAltRecipes is
			// off.
			Lines.Add(OptionsOf(World).GetBoolOptionValue(Key) ? TEXT("on") : TEXT("off"));
		}
		return FString::Join(Lines, TEXT(" "));
	}

	// The order matters: tests spell it out in the endings they expect from Describe, and the
	// random test draws its keys by index. A new key makes those endings longer.
	static constexpr const TCHAR* SwitchableRules[] = { KRGameRules::NoPower, KRGameRules::NoUnlockCost, KRGameRules::UnlockInstantAltRecipes,
		KRGameRules::DisableArachnidCreatures };
};

TEST_F(FGameRules, WhoeverTypesRulesWithASaveIsToldThatTheyAreIgnored)
{
	FTestWorld& World = OpenWithRules({ { TEXT("KR.PlayerRules.NoBuildCost"), TEXT("true") } });
	AKRGameMode* const Mode = World->GetAuthGameMode<AKRGameMode>();
	ASSERT_TRUE(Mode->GetSaveSession()->SaveAndWait(TEXT("Harbor")));
	FLogLines Log(TEXT("LogGame"));
	Mode->RebootSession();
	// The session moves on to another world behind the same handle, so the game mode is fetched
	// anew on each try. Mode still points to the one before the restart and must not be used from
	// here on.
	ASSERT_TRUE(AdvanceUntil([&] { return World->GetAuthGameMode<AKRGameMode>()->ShouldLoadSave(); }));
	World.Exec(TEXT("servertravel Start?loadgame=Harbor"));
	Advance(1.0);
	EXPECT_FALSE(Log.Contains(TEXT("is ignored"))) << "Nobody has typed the rules that both addresses have inherited.";
	// Now the address itself names rules next to a save. The message is expected as soon as the
	// command returns, without any time passing.
	World.Exec(TEXT("servertravel Start?loadgame=Harbor?advancedGameSettings=KR.PlayerRules.GodMode=AgAAAAQAAAABAAAA"));
	EXPECT_TRUE(Log.Contains(TEXT("'advancedGameSettings' is ignored, because a loaded game keeps its own rules")));
}

TEST_F(FGameRules, AStartingTierGivesTheMilestonesBelowIt)
{
	// A tier gives what lies below it, not its own milestones: "3" brings Salvage from tier 2, but
	// Waterworks from tier 3 needs at least "4". Haulage is owned in all five cases.
	const struct
	{
		const TCHAR* Tier;
		bool bOwnsTier2, bOwnsTier3, bGivesAll;
	} Cases[] = { { TEXT("2"), false, false, false }, { TEXT("3"), true, false, false }, { TEXT("4"), true, true, false }, { TEXT("5"), true, true, false },
		{ TEXT("6"), true, true, true } };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Tier));
		FTestWorld& World = OpenWithRules({ { KRGameRules::StartingTier, Case.Tier } });
		EXPECT_TRUE(Owns(World, TEXT("Milestone_Haulage")));
		EXPECT_EQ(Owns(World, TEXT("Milestone_Salvage")), Case.bOwnsTier2);
		EXPECT_EQ(Owns(World, TEXT("Milestone_Waterworks")), Case.bOwnsTier3);
		// At "5" both named milestones are owned and the option is still off; it turns on with
		// "6".
		EXPECT_EQ(OptionsOf(World).GetBoolOptionValue(KRGameRules::GiveAllTiers), Case.bGivesAll);
		CloseWorld(World);
	}
}

TEST_F(FGameRules, AMilestoneIsFreeOnlyOnTheServerWithThatRule)
{
	// Both servers live in one process and share the milestone's class, so a price of zero kept
	// with the class would show on the wrong server too.
	FTestWorld* const Servers[] = { &Open(), &Open() };
	// Each server is the free one once. The second round also proves that the first server charges
	// again after its rule is switched off.
	for (FTestWorld* FreeServer : Servers)
	{
		bool bIsPaidOff[] = { false, false };
		for (int32 Index = 0; Index < 2; ++Index)
		{
			Switch(*Servers[Index], KRGameRules::NoUnlockCost, Servers[Index] == FreeServer);
			// The question is put from within each world's own tick. Index is captured by value,
			// since the loop is over when the timers fire; the flags are captured by reference and
			// outlive the Advance below.
			Servers[Index]->Get()->GetTimerManager().SetTimerForNextTick(
				[&, Index]
				{
					UClass* const Haulage = LoadClass<UKRSchematic>(nullptr, TEXT("/Game/Progression/Milestone_Haulage.Milestone_Haulage_C"));
					bIsPaidOff[Index] = AKRSchematicManager::Get(Servers[Index]->Get())->IsSchematicPaidOff(Haulage);
				});
		}
		Advance(0.1);
		EXPECT_EQ(bIsPaidOff[0], FreeServer == Servers[0]);
		EXPECT_EQ(bIsPaidOff[1], FreeServer == Servers[1]);
	}
}

TEST_F(FGameRules, TheOptionsCountAtTheFirstStartAndTheSavedRulesFromThenOn)
{
	// A pointer, because the same variable later stands for the loaded session.
	FTestWorld* World = &OpenWithRules(
		{ { KRGameRules::NoPower, TEXT("True") }, { KRGameRules::NoUnlockCost, TEXT("True") }, { KRGameRules::DisableArachnidCreatures, TEXT("True") },
			{ KRGameRules::UnlockAllResourceSinkSchematics, TEXT("True") }, { KRGameRules::SetGamePhase, TEXT("2") } });
	EXPECT_TRUE(Owns(*World, TEXT("Shop_MarshTape")));
	// Giving all tiers is done once and not undone by switching off, so the milestones stay owned
	// although the option is off again.
	Switch(*World, KRGameRules::GiveAllTiers, true);
	Switch(*World, KRGameRules::GiveAllTiers, false);
	EXPECT_TRUE(AKRTutorialIntroManager::Get(World->Get())->GetIsTutorialCompleted());
	const FString Before = Describe(*World);
	EXPECT_TRUE(Before.EndsWith(TEXT("on on off on"))) << TCHAR_TO_UTF8(*Before);

	// To the next session, these milestones look like content that has been added since the save.
	AKRSchematicManager::Get(World->Get())->ResetSchematicsOfType(ESchematicType::EST_Milestone);
	ASSERT_TRUE(UKRSaveSession::Get(World->Get())->SaveAndWait(TEXT("Rules")));
	CloseWorld(*World);
	World = &Open(TEXT("?loadgame=Rules"));

	// The address names just the save, so equal text means that the rules came out of it.
	EXPECT_EQ(Describe(*World), Before);
	EXPECT_FALSE(World->GetGameInstance()->GetSubsystem<UCommonUserSubsystem>()->AreAchievementsEnabled());
	// The milestones were reset and the switch was off when the game was saved. They are owned
	// again and the option reads on, so the save remembers that all tiers were once given.
	EXPECT_TRUE(Owns(*World, TEXT("Milestone_FullSteam")));
	EXPECT_TRUE(OptionsOf(*World).GetBoolOptionValue(KRGameRules::GiveAllTiers));
	EXPECT_TRUE(AKRCreatureSubsystem::Get(World->Get())->GetArachnidCreaturesDisabled());
	EXPECT_EQ(PhaseOf(*World), 2);
	EXPECT_EQ(OptionsOf(*World).GetIntOptionValue(KRGameRules::SetGamePhase), 2);
}

TEST_F(FGameRules, ResearchAndAlternateRecipesAreGivenByTheirOwnRulesAndNeverTakenBack)
{
	// A schematic of the shop plays each kind in turn.
	const TStrongObjectPtr<UClass> Class(LoadClass<UKRSchematic>(nullptr, TEXT("/Game/Progression/Shop_MarshTape.Shop_MarshTape_C")));
	// The strong pointer keeps the class alive while worlds close. Were it collected and loaded
	// again, the type set below would be lost.
	UKRSchematic* const Schematic = ChangeDefaults<UKRSchematic>(Class.Get());
	const struct
	{
		ESchematicType Type;
		const TCHAR *Rule, *OtherRule;
	} Cases[] = {
		{ ESchematicType::EST_Research, KRGameRules::UnlockAllResearchSchematics, KRGameRules::UnlockInstantAltRecipes },
		{ ESchematicType::EST_Alternate, KRGameRules::UnlockInstantAltRecipes, KRGameRules::UnlockAllResearchSchematics },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Rule));
		SetValue(Schematic, TEXT("mType"), Case.Type);
		FTestWorld& World = Open();
		// The other kind's rule goes first and must give nothing, or the check after it could not
		// tell the two rules apart.
		Switch(World, Case.OtherRule, true);
		EXPECT_FALSE(Owns(World, TEXT("Shop_MarshTape")));
		Switch(World, Case.Rule, true);
		Switch(World, Case.Rule, false);
		EXPECT_TRUE(Owns(World, TEXT("Shop_MarshTape")));
		CloseWorld(World);
	}
}

TEST_F(FGameRules, AClientsChangesAreCarriedOutAndReachALaterClient)
{
	FTestWorld& Server = Open();
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	Advance(1.0);
	Switch(Ada, KRGameRules::GiveAllTiers, true);
	Switch(Ada, KRGameRules::NoPower, true);
	// Of these requests 2 alone leaves its mark: 99 and -7 name no phase that could be reached,
	// and 1 would lead back from 2.
	for (const int32 Phase : { 99, 2, 1, -7 })
	{
		RulesOf(Ada).SetGamePhase(Phase);
	}
	EXPECT_TRUE(AKRGameState::Get(Ada.Get())->GetCheatNoPower()) << "the client's own copy changes at once";
	Advance(1.0);
	// Ben comes after all the changes, so he can't have seen them happen and has to learn them
	// from the state that the server holds.
	FTestWorld& Ben = OpenClient(Server, TEXT("?Name=Ben"));
	Advance(1.0);

	for (FTestWorld* World : { &Server, &Ada, &Ben })
	{
		EXPECT_TRUE(AKRGameState::Get(World->Get())->IsCreativeModeEnabled());
		EXPECT_TRUE(Owns(*World, TEXT("Milestone_FullSteam")));
		EXPECT_TRUE(OptionsOf(*World).GetBoolOptionValue(KRGameRules::GiveAllTiers));
		EXPECT_TRUE(OptionsOf(*World).GetBoolOptionValue(KRGameRules::NoPower));
		EXPECT_EQ(PhaseOf(*World), 2);
	}

	// This goes past the rules and straight to the game state, as a cheat would.
	AKRGameState::Get(Server.Get())->SetCheatNoPower(false);
	Advance(1.0);
	EXPECT_FALSE(OptionsOf(Ben).GetBoolOptionValue(KRGameRules::NoPower)) << "a cheat shows in the options";
}

TEST_F(FGameRules, RulesThatTwoClientsSwitchQuicklyOnASlowLineSettle)
{
	FTestWorld& Server = Open();
	FTestWorld* const Clients[] = { &OpenClient(Server, TEXT("?Name=Ada")), &OpenClient(Server, TEXT("?Name=Ben")) };
	Advance(1.0);
	NetSockets::SetLocalConditions({ .Delay = 0.3 });

	// One player's last word holds, although the server's earlier answers reach him after it.
	for (const bool bIsOn : { true, false, true, false })
	{
		Switch(*Clients[0], KRGameRules::NoPower, bIsOn);
		Switch(*Clients[0], KRGameRules::NoUnlockCost, bIsOn);
		Advance(0.25);
	}
	Advance(2.0);
	EXPECT_TRUE(Describe(Server).EndsWith(TEXT("off off off off")));

	// Both requests arrive in one frame, so the server's value never looks changed.
	RulesOf(*Clients[0]).SetNoUnlockCost(true);
	// The rule was off before. If on arrives first and off right after it, the server ends where
	// it began, yet the first client has already switched its own copy on and needs an answer to
	// come back.
	RulesOf(*Clients[1]).SetNoUnlockCost(false);
	RulesOf(*Clients[0]).SetNoPower(false);
	RulesOf(*Clients[1]).SetNoPower(true);

	FRandomStream Random(SeedOf(3));
	for (int32 Round = 0; Round < 6; ++Round)
	{
		SCOPED_TRACE(Round);
		// Four quiet seconds let all requests and answers arrive. Round 0 thus looks at the two
		// pairs above, and later rounds at the changes of the round before.
		Advance(4.0);
		const FString Settled = Describe(Server);
		// Thirty frames are compared, not one, so that a late answer that still flips a value is
		// noticed. The first failure ends the loop.
		for (int32 Frame = 0; Frame < 30 && !HasFailure(); ++Frame)
		{
			Tick();
			for (FTestWorld* World : { &Server, Clients[0], Clients[1] })
			{
				EXPECT_EQ(Describe(*World), Settled);
			}
		}
		NetSockets::SetLocalConditions({ .Delay = 0.3, .Jitter = 0.1, .Loss = 0.05, .Seed = SeedOf(Round + 1) });
		for (int32 Change = 0; Change < 20; ++Change)
		{
			FTestWorld& Client = *Clients[Random.RandHelper(2)];
			const TCHAR* const Key = SwitchableRules[Random.RandHelper(UE_ARRAY_COUNT(SwitchableRules))];
			// The client turns around what it sees itself, which may be behind the server's value.
			Switch(Client, Key, !OptionsOf(Client).GetBoolOptionValue(Key));
			// A wait of 0, 1 or 2 steps lets some changes fall into the same frame.
			Advance(Random.RandHelper(3) * DefaultStep);
		}
	}
}
