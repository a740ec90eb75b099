/*
 * Plays through milestones, shop purchases, the ship and the space elevator in test worlds, and
 * checks what each of them unlocks, refuses and saves. A test opens a game, reaches its managers
 * through the fixture's helpers, and acts either on the server directly or through the remote
 * calls of a player. Results of remote calls from a client are read only after time has advanced.
 * A restart returns a new world, so managers and buildings have to be looked up again in it. Where
 * play would take too long to reach a state, a test writes the property by name.
 */
#include "Algo/Count.h"
#include "Belts.h"
#include "Buildables/KRBuildableSpaceElevator.h"
#include "KRGameState.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Narrative/KRMessage.h"
#include "Progression/KRDependencyTypes.h"
#include "Progression/KRProjectAssembly.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "ProgressionFixture.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "SetValue.h"
#include "UObject/Package.h"
#include "UObject/UnrealType.h"

using FMilestoneTest = FProgressionFixture;

// The client only sends requests, while the items lie in the character's inventory on the server.
// The test therefore checks payment on the server and the unlocks on the client, which shows that
// they replicate.
TEST_F(FMilestoneTest, ClientPaysInPartsAndLaunches)
{
	FTestWorld& Server = OpenGame();
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	UKRInventoryComponent* const Inventory = CharacterOf(Server->GetFirstPlayerController())->GetInventory();
	Inventory->AddStacks({ FInventoryStack(50, TinPlate), FInventoryStack(10, Clay) });
	UProgressionCalls* const Calls = UKRRemoteCallObject::GetOfFirstPlayer<UProgressionCalls>(Client);

	Calls->Server_ChooseMilestone(Haulage);
	Calls->Server_ChooseMilestone(Schematic(TEXT("Milestone_Salvage"))); // Its tier is locked.
	// Of these three payments the negative one must change nothing and the last must take only
	// what is still owed. The plates fall from 50 to 30, so the price is 20: 5 from the first
	// payment and 15 from the third.
	Calls->Server_PayMilestone(FItemAmount(TinPlate, 5));
	Calls->Server_PayMilestone(FItemAmount(TinPlate, -5));
	Calls->Server_PayMilestone(FItemAmount(TinPlate, 1000));
	// The clay is still owed, so this launch must do nothing.
	Calls->Server_LaunchMilestone();
	Advance(1.0);
	EXPECT_EQ(Inventory->GetNumItems(TinPlate), 30);
	EXPECT_FALSE(SchematicsOf(Server).IsSchematicPurchased(Haulage));

	// The clay completes the price, and the same launch now succeeds. Haulage is still the active
	// milestone because the locked choice was refused.
	Calls->Server_PayMilestone(FItemAmount(Clay, 10));
	Calls->Server_LaunchMilestone();
	Advance(2.0);
	EXPECT_TRUE(SchematicsOf(Client).IsSchematicPurchased(Haulage));
	// A successful launch sends the ship away, and the client has to see that as well.
	EXPECT_FALSE(SchematicsOf(Client).IsShipAtTradingPost());
	EXPECT_TRUE(RecipesOf(Client).IsBuildingAvailable(Keep(TEXT("Progression/Build_SkyHoist"))));
	EXPECT_EQ(UnlocksOf(Client).GetNumTotalInventorySlots(), 23);
	EXPECT_TRUE(UnlocksOf(Client).GetIsMapUnlocked());
}

TEST_F(FMilestoneTest, ShipStaysWhenItsMilestoneCannotBeGranted)
{
	AKRSchematicManager& Manager = SchematicsOf(OpenGame());
	Manager.SetActiveSchematic(Haulage);
	Manager.PayOffOnSchematic(Haulage, UKRSchematic::GetCost(Haulage));
	// The limit drops only after the milestone has been chosen and paid, so the grant at launch is
	// the one step left to fail.
	ValueOf<int32>(&Manager, TEXT("mMaxAllowedTechTier")) = 0;

	Manager.LaunchShip(nullptr);
	// The ship and the payment must both remain, or the player would lose the items without
	// getting the milestone.
	EXPECT_TRUE(Manager.IsShipAtTradingPost());
	EXPECT_TRUE(Manager.IsSchematicPaidOff(Haulage));
}

// Loading applies the effects of purchased schematics to a new world. An effect that was both
// saved and applied again would grow with each load, so the test loads twice and expects the same
// figures.
TEST_F(FMilestoneTest, LoadingTwiceRestoresEveryEffectAndDoublesNone)
{
	FTestWorld* World = &OpenGame();
	Schematic(TEXT("Tutorial_FirstTools")); // This keeps its recipes in memory between the worlds.
	SchematicsOf(*World).GiveAccessToSchematic(Schematic(TEXT("Milestone_Salvage")), nullptr);
	SchematicsOf(*World).SetActiveSchematic(Haulage);
	SchematicsOf(*World).PayOffOnSchematic(Haulage, UKRSchematic::GetCost(Haulage));
	SchematicsOf(*World).LaunchShip(nullptr);
	Advance(20.0, 0.2f);
	// The list is taken before the first restart and serves as the measure for both loads.
	const auto Recipes = AvailableRecipes(*World);

	for (int32 Load = 0; Load < 2; ++Load)
	{
		// The second round saves a world that was itself loaded, which shows errors that build up
		// from one save to the next.
		World = &Restart(*World);
		EXPECT_TRUE(AvailableRecipes(*World) == Recipes);
		EXPECT_EQ(UnlocksOf(*World).GetNumTotalInventorySlots(), 23);
		EXPECT_EQ(UnlocksOf(*World).GetCentralStorageItemStackLimit(), 3);
		EXPECT_FLOAT_EQ(UnlocksOf(*World).GetCentralStorageTimeToUpload(), 1.5f);
		// The ship left 20 seconds before the save and has 40 to go, so the whole trip takes 60. A
		// load must continue the countdown and not begin it again.
		EXPECT_NEAR(SchematicsOf(*World).GetTimeUntilShipReturn(), 40.f, 0.5f);
	}
	// One second more than the 40 that remain.
	Advance(41.0, 0.2f);
	EXPECT_TRUE(SchematicsOf(*World).IsShipAtTradingPost());
}

// Pays a phase by belt, then saves while the shipment is under way and expects the loaded game to
// complete it.
TEST_F(FMilestoneTest, BeltsPayAPhaseAndALoadedShipmentArrives)
{
	FTestWorld* World = &OpenGame();
	World->Join(TEXT("?Name=Ada")); // The first player completes the skipped tutorial, which opens the tiers.
	const FVector Place(5000, 0, 0);
	auto* Elevator = SpawnBuilding<AKRBuildableSpaceElevator>(*World, TEXT("Progression/Build_SkyHoist"), Place);
	AKRBuildable* const Depot = SpawnBuilding(*World, TEXT("Buildables/Build_Depot"));
	FindComponent<UKRInventoryComponent>(Depot, TEXT("Inventory"))->AddStack(FInventoryStack(25, TinPlate));
	SpawnBeltRun(*World, FastBelt, FVector(200, 0, 100), { 600.f }, GetOutput(Depot), GetInput(Elevator, 1));
	// The elevator does not need clay in this phase, so input 0 must leave all five pieces where
	// they are while input 1 takes the plates.
	const UKRInventoryComponent* const Unwanted = Feed(Elevator, 0, Clay, 5);
	ASSERT_TRUE(AdvanceUntil([&] { return Elevator->IsReadyToUpgrade(); }));
	EXPECT_EQ(Unwanted->GetNumItems(Clay), 5);
	// Being fully paid does not open the tier yet. Only the arrival of the shipment does.
	EXPECT_EQ(SchematicsOf(*World).GetTechTierState(2), ETechTierState::ETTS_Locked);

	Elevator->SetSpaceElevatorState(ESpaceElevatorState::ESES_Send, nullptr);
	// The restart follows the send without any time in between, so the save holds an elevator that
	// is still sending.
	World = &Restart(*World);
	Advance(0.2);
	// Back in the loading state, the elevator has finished the shipment that was saved, and the
	// next tier is open.
	EXPECT_EQ(FindBuildingAt<AKRBuildableSpaceElevator>(*World, Place)->GetSpaceElevatorState(), ESpaceElevatorState::ESES_Load);
	EXPECT_EQ(SchematicsOf(*World).GetTechTierState(2), ETechTierState::ETTS_Available);
	// The project assembly hangs above the elevator, so it takes its X and Y from Place.
	EXPECT_EQ(AKRGameState::Get(World->Get())->mProjectAssembly->GetActorLocation(), FVector(5000, 0, 2350000));

	PhasesOf(*World).UnlockAllGamePhases();
	// The completed game must survive a save as well, so this is read only after another restart.
	World = &Restart(*World);
	EXPECT_TRUE(PhasesOf(*World).IsLastGamePhaseReached());
	EXPECT_TRUE(PhasesOf(*World).GetGameIsCompleted());
}

TEST_F(FMilestoneTest, ElevatorIgnoresBadRequests)
{
	FTestWorld& World = OpenGame();
	auto* const Elevator = SpawnBuilding<AKRBuildableSpaceElevator>(World, TEXT("Progression/Build_SkyHoist"));
	AKRPlayerController* const Ada = CastChecked<AKRPlayerController>(World.Join(TEXT("?Name=Ada")));
	AKRPlayerController* const Bo = CastChecked<AKRPlayerController>(World.Join(TEXT("?Name=Bo")));
	auto* const Calls = Ada->GetRemoteCallObjectOfClass<UKRBuildableSpaceElevatorRemoteCallObject>();

	// Three requests that must leave the state alone: no elevator, a raw number cast to the state,
	// and Bo named as the player in a call that belongs to Ada.
	Calls->Server_SetSpaceElevatorState(nullptr, ESpaceElevatorState::ESES_Seal, Ada);
	Calls->Server_SetSpaceElevatorState(Elevator, ESpaceElevatorState(7), Ada);
	Calls->Server_SetSpaceElevatorState(Elevator, ESpaceElevatorState::ESES_Seal, Bo);
	EXPECT_EQ(Elevator->GetSpaceElevatorState(), ESpaceElevatorState::ESES_Load);

	// A shipment that is not fully paid comes back without a new phase.
	Calls->Server_SetSpaceElevatorState(Elevator, ESpaceElevatorState::ESES_Send, Ada);
	// The timer runs for 2 seconds, so the elevator still sends after 1.5 and is back after 2.5.
	Calls->Server_StartSpaceElevatorUpgradeTimer(Elevator, 2.f);
	Advance(1.5);
	EXPECT_EQ(Elevator->GetSpaceElevatorState(), ESpaceElevatorState::ESES_Send);
	Advance(1.0);
	EXPECT_EQ(Elevator->GetSpaceElevatorState(), ESpaceElevatorState::ESES_Load);
	EXPECT_EQ(PhasesOf(World).GetGamePhase(), EGamePhase::EGP_EarlyGame);
}

// With this rule on, a purchase makes the manager grant the shop schematics too, but only on a
// later tick.
TEST_F(FMilestoneTest, RuleSweepFollowsAPurchaseATickLater)
{
	FTestWorld& World = OpenGame();
	World->GetSubsystem<UKRAdvancedGameSettings>()->ForceSetOptionValue(TEXT("KR.GameRules.UnlockAllResourceSinkSchematics"), FVariant(true), nullptr);
	const FLogLines Log;

	// Both schematics go in with one call. A single log line at the end means that they led to one
	// sweep together and not to one each.
	SchematicsOf(World).GiveAccessToSchematics({ Haulage, Schematic(TEXT("Milestone_Homestead")) }, nullptr);
	// No time has passed since the purchase, so the sweep must not have run yet.
	EXPECT_FALSE(SchematicsOf(World).IsSchematicPurchased(Schematic(TEXT("Shop_DeepPockets"))));
	Advance(0.5);
	EXPECT_TRUE(SchematicsOf(World).IsSchematicPurchased(Schematic(TEXT("Shop_DeepPockets"))));
	// Each sweep stumbles once over the player-specific entry.
	EXPECT_EQ(Log.Count(TEXT("requires an instigator")), 1);
}

TEST_F(FMilestoneTest, MenusListOnlyWhatIsUnlockedOrVisible)
{
	FTestWorld& World = OpenGame();
	TArray<TSubclassOf<UKRRecipe>> Parts;
	UKRBlueprintFunctionLibrary::GetAvailableRecipesInCategory(World.Get(), Keep(TEXT("Items/Category_Parts")), Parts);
	EXPECT_TRUE(Parts.Contains(Keep(TEXT("Inventory/Recipe_HammeredPlate"))));
	EXPECT_FALSE(RecipesOf(World).IsRecipeAvailable(Keep(TEXT("Progression/Recipe_Kiosk"))));

	UClass* const Recast = Keep(TEXT("/Tests/Recipes/Recipe_RecastPlate"));
	// The recipe becomes available first, because the query below returns only available recipes.
	RecipesOf(World).AddAvailableRecipe(Recast);
	TArray<TSubclassOf<UKRRecipe>> OfSmelter;
	RecipesOf(World).GetAvailableRecipesForProducer(Keep(TEXT("Machines/Build_Smelter")), OfSmelter);
	EXPECT_EQ(Algo::Count(OfSmelter, Recast), 1) << "a recipe that names a machine and its base class";

	TArray<FSchematicCategoryData> Menu;
	SchematicsOf(World).GetVisibleSchematicCategoryData(ESchematicType::EST_ResourceSink, Menu);
	const FSchematicClass Tape = Schematic(TEXT("Shop_MarshTape"));
	ASSERT_EQ(Menu.Num(), 1);
	// Comparing whole arrays checks the order too. Shop_DeepPockets is absent because it depends
	// on Haulage, which nobody has bought yet.
	EXPECT_TRUE(Menu[0].SchematicSubCategoryData[0].Schematics == TArray<FSchematicClass>({ Tape, PlateBundle }));

	SchematicsOf(World).GiveAccessToSchematic(Haulage, nullptr);
	// Menu still holds the first answer. The call has to replace it, or entry 0 would show the old
	// list.
	SchematicsOf(World).GetVisibleSchematicCategoryData(ESchematicType::EST_ResourceSink, Menu);
	EXPECT_TRUE(Menu[0].SchematicSubCategoryData[0].Schematics == TArray<FSchematicClass>({ Schematic(TEXT("Shop_DeepPockets")), Tape, PlateBundle }));
}

// The cases run in order in one world and build on each other. Shop_DeepPockets is refused in the
// first case and granted in the fourth, because the second has granted Haulage.
TEST_F(FMilestoneTest, GrantsAreRefusedOrRecordedByKind)
{
	FTestWorld& World = OpenGame();
	APlayerController* const Player = World.Join(TEXT("?Name=Ada"));
	AKRSchematicManager& Manager = SchematicsOf(World);
	// The limit is set for the whole table. Milestone_FullSteam stays refused even with the
	// bypass, so the bypass does not lift every condition.
	ValueOf<int32>(&Manager, TEXT("mMaxAllowedTechTier")) = 3;

	const struct
	{
		const TCHAR* Name;
		// The last two columns hold the state after the attempt. What the world owns counts for
		// the player too. Shop_Badge belongs to the player alone and needs an instigator, and
		// Shop_PlateBundle can be granted but is recorded for neither.
		bool bWithPlayer, bBypass, bIsGranted, bWorldOwns, bPlayerOwns;
	} Cases[] = {
		{ TEXT("Shop_DeepPockets"), true, false, false, false, false },
		{ TEXT("Milestone_Haulage"), false, false, true, true, true },
		{ TEXT("Milestone_Haulage"), false, true, false, true, true },
		{ TEXT("Shop_DeepPockets"), true, false, true, true, true },
		{ TEXT("Shop_PlateBundle"), true, false, true, false, false },
		{ TEXT("Shop_Badge"), false, true, false, false, false },
		{ TEXT("Shop_Badge"), true, false, true, false, true },
		{ TEXT("Shop_Badge"), true, false, false, false, true },
		{ TEXT("Milestone_FullSteam"), true, true, false, false, false },
		{ TEXT("Shop_WinterLanterns"), true, false, false, false, false },
		{ TEXT("Shop_WinterLanterns"), true, true, true, true, true },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FSchematicClass Class = Schematic(Case.Name);
		AKRCharacterPlayer* const Instigator = Case.bWithPlayer ? CharacterOf(Player) : nullptr;
		// The question comes before the grant, since granting changes the answer: a second try at
		// Haulage or at the badge is refused.
		EXPECT_EQ(Manager.WouldGrantSchematic(Class, Instigator, Case.bBypass), Case.bIsGranted);
		// A refused grant runs as well, so the checks below also show that it records nothing.
		Manager.GiveAccessToSchematic(Class, Instigator, false, Case.bBypass);
		EXPECT_EQ(Manager.IsSchematicPurchased(Class), Case.bWorldOwns);
		EXPECT_EQ(Manager.IsSchematicPurchased(Class, Player), Case.bPlayerOwns);
	}
}

// Makes each kind of dependency from its class name, sets its properties from text, and asks it
// once with a world and once without.
TEST_F(FMilestoneTest, DependenciesAnswerWithAndWithoutTheirSubsystem)
{
	FTestWorld& World = OpenGame();
	AKRPlayerState* const Player = World.Join()->GetPlayerState<AKRPlayerState>();
	SchematicsOf(World).GiveAccessToSchematic(Haulage, nullptr);
	// Three built and two dismantled let the same required count of 3 pass for built actors and
	// fail for dismantled ones.
	AKRStatisticsSubsystem::Get(World.Get())->Stat_ActorBuilt(AActor::StaticClass(), Player, 3);
	AKRStatisticsSubsystem::Get(World.Get())->Stat_ActorDismantled(AActor::StaticClass(), Player, 2);

	const FString Owned = TEXT("mSchematics=(") + Haulage->GetPathName() + TEXT(")");
	// This schematic is never bought here, yet the table expects it to count as purchased and as
	// not purchased, unlike Haulage.
	const FString Repeatable = TEXT("mSchematics=(") + PlateBundle->GetPathName() + TEXT(")");
	const struct
	{
		const TCHAR* Class;
		// Each entry is one "property=text" assignment, and an empty list leaves the defaults.
		// With nothing listed, asking for any recipe or tree fails, while asking for all of them
		// passes.
		TArray<FString> Values;
		bool bInWorld, bWithoutWorld;
	} Cases[] = {
		{ TEXT("ActorsBuilt"), { TEXT("mActorsBuiltCount=((/Script/Engine.Actor,3))") }, true, true },
		{ TEXT("ActorsBuilt"), { TEXT("mActorsBuiltCount=((/Script/Engine.Actor,3))"), TEXT("mType=ABT_DismantledTotal") }, false, true },
		{ TEXT("CreaturesKilled"), { TEXT("mCreaturesKilledCount=((/Script/Tessellaris.KRCreature,1))") }, false, true },
		{ TEXT("ConsumablesConsumed"), { TEXT("mConsumablesConsumedCount=((/Script/Tessellaris.KRConsumableDescriptor,1))") }, false, true },
		{ TEXT("ItemsManuallyCrafted"), { TEXT("mItemsManuallyCraftedCount=((") + Clay->GetPathName() + TEXT(",1))") }, false, true },
		{ TEXT("ItemPickedUp"), { TEXT("mItems=((") + Clay->GetPathName() + TEXT(",1))"), TEXT("mRequireAllItemsToBePickedUp=True") }, false, true },
		{ TEXT("GamePhaseReached"), {}, true, false },
		{ TEXT("GamePhaseReached"), { TEXT("mGamePhase=EGP_MidGame") }, false, false },
		{ TEXT("RecipeUnlocked"), {}, false, false },
		{ TEXT("RecipeUnlocked"), { TEXT("mRequireAllRecipesToBeUnlocked=True") }, true, true },
		{ TEXT("SchematicPurchased"), { Owned }, true, false },
		{ TEXT("SchematicPurchased"), { Repeatable }, true, false },
		{ TEXT("SchematicNotPurchased"), { Owned }, false, false },
		{ TEXT("SchematicNotPurchased"), { Repeatable, TEXT("mRequireAllSchematicsToBePurchased=True") }, true, false },
		{ TEXT("RandomChance"), { TEXT("mRandomChance=1") }, true, true },
		{ TEXT("MessagePlayed"), {}, true, true },
		{ TEXT("GameCompleted"), {}, true, true },
		{ TEXT("ResearchTreeProgression"), {}, false, false },
		{ TEXT("ResearchTreeProgression"), { TEXT("mRequireAllTreesToBeMatched=True") }, true, true },
		{ TEXT("CurrentOnboardingStep"), {}, false, false },
		{ TEXT("CalendarOpened"), {}, false, false },
		{ TEXT("EventDisabled"), {}, false, false },
		{ TEXT("CalendarSlotUnlocked"), {}, true, true },
		{ TEXT("SameDirNotPlayed"), {}, true, true },
		{ TEXT("MessageNotPlayed"), {}, true, true },
		{ TEXT("ItemFailedToSink"), {}, true, true },
		{ TEXT("ItemSink"), {}, true, true },
		{ TEXT("LockSpaceElevatorShipment"), {}, true, true },
		{ TEXT("MessageInterrupted"), {}, true, true },
		{ TEXT("ProximityToItem"), {}, true, true },
		{ TEXT("SchematicSpammed"), {}, true, true },
		{ TEXT("SchematicType"), {}, true, true },
		{ TEXT("SpaceElevatorFullyBuilt"), {}, true, true },
		{ TEXT("ToiletFlush"), {}, true, true },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		// "ActorsBuilt" becomes the class name "KRActorsBuiltDependency".
		UClass* const Class = LoadClass<UObject>(nullptr, *FString::Printf(TEXT("/Script/Tessellaris.KR%sDependency"), Case.Class));
		// The transient package belongs to no world, so the dependency knows only the world that
		// it is given as an argument.
		auto* const Dependency = NewObject<UKRAvailabilityDependency>(GetTransientPackage(), Class);
		for (const FString& Assignment : Case.Values)
		{
			FString Name, Value;
			// The split is at the first equals sign, so "mType=ABT_DismantledTotal" gives the
			// property and its value.
			Assignment.Split(TEXT("="), &Name, &Value);
			// The import returns null if the text does not fit the property. The test stops there,
			// since the default value could give the expected answer by chance.
			ASSERT_TRUE(PropertyOf(Class, *Name).ImportText_InContainer(*Value, Dependency, Dependency, 0));
		}
		EXPECT_EQ(Dependency->AreDependenciesMet(World.Get()), Case.bInWorld);
		// Without a world the answer depends on the kind: counts of built actors, kills or crafted
		// items pass, while purchases and game phases fail.
		EXPECT_EQ(Dependency->AreDependenciesMet(nullptr), Case.bWithoutWorld);
	}
}

TEST_F(FMilestoneTest, MessageDependenciesAskWhatThePlayerHasHeard)
{
	AKRPlayerState* const Player = OpenGame().Join()->GetPlayerState<AKRPlayerState>();
	UKRMessage* const Heard = NewObject<UKRMessage>();
	UKRMessage* const Unheard = NewObject<UKRMessage>();
	// Writing the list directly marks the message as heard without having to play it.
	ValueOf<TArray<TObjectPtr<UKRMessage>>>(Player, TEXT("mPlayedMessages")).Add(Heard);

	const struct
	{
		TArray<TObjectPtr<UKRMessage>> Messages;
		// The two answers are not opposites. With one message heard and one not, "any" makes both
		// true and "all" makes both false. With no messages, "any" makes both false and "all" both
		// true.
		bool bRequireAll, bPlayed, bNotPlayed;
	} Cases[] = { { {}, false, false, false }, { {}, true, true, true }, { { Heard }, true, true, false }, { { Unheard }, true, false, true },
		{ { Heard, Unheard }, false, true, true }, { { Heard, Unheard }, true, false, false } };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		// The class for messages not played derives from the one for played messages, so one
		// helper can set the same two properties on both.
		const auto IsMet = [&](UKRMessagePlayedDependency* Dependency)
		{
			SetValue(Dependency, TEXT("mMessages"), Case.Messages);
			SetValue(Dependency, TEXT("mRequireAllMessagesToBePlayed"), Case.bRequireAll);
			return Dependency->ArePlayerSpecificDependenciesMet(Player);
		};
		EXPECT_EQ(IsMet(NewObject<UKRMessagePlayedDependency>()), Case.bPlayed);
		EXPECT_EQ(IsMet(NewObject<UKRMessageNotPlayedDependency>()), Case.bNotPlayed);
	}
}
