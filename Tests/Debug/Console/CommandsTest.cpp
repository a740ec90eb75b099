/*
 * Hands command lines to a controller's ProcessConsoleExec and compares the text that comes back
 * with what the world holds. Each test opens a world, places what the command is to find, gets a
 * controller and types the line through one helper, which joins direct output and logged messages.
 * Several tests open a client too, or restart the server, to see which side may act and what
 * outlasts the session. Some write to class defaults first, and these writes must come before the
 * step that reads them.
 */
#include "AkGameplayStatics.h"
#include "Belts.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "CountActors.h"
#include "Debug/KRConsoleCommandManager.h"
#include "Debug/KRFactoryStats.h"
#include "EngineUtils.h"
#include "Factory/KRFactoryTickSettings.h"
#include "FindActor.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/Pawn.h"
#include "HAL/PlatformApplicationMisc.h"
#include "Inventory/KRCrate.h"
#include "KRGameMode.h"
#include "Lifts.h"
#include "Machines.h"
#include "Misc/StringOutputDevice.h"
#include "Pipes.h"
#include "PowerGrid.h"
#include "Resources/KRResourceSettings.h"
#include "ServerConsoleController.h"
#include "Trains.h"
#include "TruckPaths.h"

namespace
{
	// The helpers are static because they need no more than the world or controller they are
	// given.
	class Console : public FBuildingFixture
	{
	public:
		/** Types a line for a controller, and returns all that was logged meanwhile, with a line break after each message. */
		static FString Type(APlayerController* Controller, const TCHAR* Command)
		{
			// Must exist before the command runs, since it gathers only what is logged during its
			// life.
			const FLogLines Log;
			FStringOutputDevice Output;
			// A line that no handler takes fails the test here. Tests that expect a refusal
			// therefore call ProcessConsoleExec themselves.
			EXPECT_TRUE(Controller->ProcessConsoleExec(Command, Output, nullptr)) << TCHAR_TO_UTF8(Command);
			// Direct output comes first and the log lines after it, whatever order they were
			// written in.
			FString Answer = Output;
			for (const FLogLines::FLine& Line : Log.Get())
			{
				Answer += Line.Text + TEXT("\n");
			}
			return Answer;
		}

		static APlayerController* SpawnConsole(UWorld* World) { return World->SpawnActor<AServerConsoleController>(); }

		// The recipe is set in the callback of SpawnBuilding; a null Recipe gives a depot without
		// one.
		static AKRBuildable* SpawnDepot(UWorld* World, double X, UClass* Recipe)
		{
			return SpawnBuilding(
				World, TEXT("Buildables/Build_Depot"), FVector(X, 0.0, 0.0), [Recipe](AKRBuildable& Depot) { Depot.SetBuiltWithRecipe(Recipe); });
		}
	};
}

// Compares with case and prints the whole answer on failure. Part must be a string literal,
// because TEXT() is pasted onto it.
#define EXPECT_HAS_TEXT(Answer, Part) EXPECT_TRUE((Answer).Contains(TEXT(Part), ESearchCase::CaseSensitive)) << TCHAR_TO_UTF8(*(Answer))

TEST_F(Console, StatisticsOfAnEmptyWorldHaveEveryHeading)
{
	// Separators are 67 characters wide, hyphens between the sections and equals signs at the end.
	const FString Rule = FString::ChrN(67, TEXT('-')) + TEXT("\n");
	// The whole text is compared, so a new section or a changed heading in the command has to be
	// repeated here. An empty list still prints a lone hyphen.
	EXPECT_EQ(Type(SpawnConsole(Open()), TEXT("DumpFactoryStatsToLog")),
		TEXT("========================== Factory Stats ==========================\nBuildables Built: 0\n  -\n") + Rule + TEXT("Vehicles Built: 0\n  -\n") + Rule
			+ TEXT(
				"Conveyors Built: 0 m\nConveyors Lifts Built: 0 m\nPipelines Built: 0 m\nRailroads Built: 0 m\nWires Connected: 0 m\nHyperTubes Built: 0 m\n")
			+ Rule + TEXT("Spent On Building:\n  -\n") + Rule + TEXT("Stock Inventory:\n  -\n") + Rule + TEXT("Picked up plants and trees: 0\n")
			+ FString::ChrN(67, TEXT('=')) + TEXT("\n\n"));
}

TEST_F(Console, StatisticsSumLengthsCostAndStockWithTheLargestFirst)
{
	FTestWorld& World = Open();
	UClass* const DepotRecipe = LoadContentClass(TEXT("Buildables/Recipe_Depot"));
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	// Without a display name the statistics fall back to the name of the class's default object,
	// which is what the line with Default__ below checks.
	ChangeDefaults<AKRBuildable>(LoadContentClass(SlowLift))->mDisplayName = FText();
	// The lift goes down by 600 units and must still add 6 m, so the length is counted without its
	// sign.
	SpawnLift(World, SlowLift, FVector(0.0, 2000.0, 1000.0), { .Height = -600.f });
	SpawnDepot(World, 0.0, DepotRecipe);
	SpawnDepot(World, 1000.0, DepotRecipe);
	// A destroyed depot must vanish from both the count and the cost. The two that remain cost 20
	// Clay and 12 Tin Plate, thus 10 and 6 each.
	SpawnDepot(World, 2000.0, DepotRecipe)->Destroy();
	// Three belts of 500, 700 and 300 units make 1500 units, reported as 15 m.
	SpawnBeltRun(World, SlowBelt, FVector(0.0, 4000.0, 0.0), { 500.f, 700.f, 300.f });
	SpawnPipe(World, FVector(0.0, 6000.0, 0.0), FVector(900.0, 6000.0, 0.0));
	// The poles stand 2100 units apart, hence 21 m of wire.
	Wire(SpawnPole(World, FVector(0.0, 8000.0, 0.0)), SpawnPole(World, FVector(2100.0, 8000.0, 0.0)));
	// The two storages hold 7 and 5 Clay, which must be summed to one line of 12 in the stock and
	// kept apart from the Clay spent on building.
	SpawnStorage(World, FVector(0.0, 10000.0, 0.0), Clay, 7);
	SpawnStorage(World, FVector(3000.0, 10000.0, 0.0), Clay, 5);
	for (AKRBuildable* const Building : FFactoryStatHelpers::GetBuildings(World))
	{
		if (Building->GetBuiltWithRecipe() != DepotRecipe)
		{
			Building->SetBuiltWithRecipe(nullptr); // Only the depots have cost something.
		}
	}
	Tick();

	// Typed in lower case on purpose: the name of a command is found without regard to case.
	const FString Answer = Type(SpawnConsole(World), TEXT("dumpfactorystatstolog"));
	// One lift, two depots, three belts, one pipe, two poles, one wire and two storages make 12.
	// Several types occur twice, so the check leaves open which of them follows the belts.
	EXPECT_HAS_TEXT(Answer, "Buildables Built: 12\n  3 Canvas Belt\n  2 ");
	EXPECT_HAS_TEXT(Answer, "  2 Depot\n");
	EXPECT_HAS_TEXT(Answer, "  1 <Default__Build_LiftCanvas_C>\n");
	EXPECT_HAS_TEXT(Answer, "Conveyors Built: 15 m\nConveyors Lifts Built: 6 m\nPipelines Built: 9 m\nRailroads Built: 0 m\nWires Connected: 21 m\n");
	// The hyphens after the last item prove that the section lists nothing else.
	EXPECT_HAS_TEXT(Answer, "Spent On Building:\n  20 Clay\n  12 Tin Plate\n---");
	EXPECT_HAS_TEXT(Answer, "Stock Inventory:\n  12 Clay\n---");
}

TEST_F(Console, StatisticsCountVehiclesTracksAndTubes)
{
	FTestWorld& World = Open();
	// The 9 Clay lie in the truck's own storage and must show up in the stock, as the contents of
	// buildings do.
	SpawnTruck(World, FVector(0.0, 2000.0, 0.0))->GetStorageInventory()->AddStack(FInventoryStack(9, LoadContentClass(TEXT("Items/Desc_Clay"))));
	// The track is 3000 units long and so gives 30 m. The engine counts as the second vehicle.
	PlaceTrain(LayTrack(World, FVector::ZeroVector, FVector(3000.0, 0.0, 0.0)), 2000.f, TEXT("D"));
	SpawnBuilding<AKRBuildablePipeHyper>(World, TEXT("Pipes/Build_Tube"), FVector(0.0, 4000.0, 0.0),
		[](AKRBuildablePipeHyper& Tube) { *Tube.GetMutableSplinePointData() = MakeStraightSpline(FVector(1700.0, 0.0, 0.0)); });
	Tick();

	const FString Answer = Type(SpawnConsole(World), TEXT("DumpFactoryStatsToLog"));
	// Both vehicles occur once, so their order is left open and each is looked for by itself.
	EXPECT_HAS_TEXT(Answer, "Vehicles Built: 2\n  1 ");
	EXPECT_HAS_TEXT(Answer, "  1 Dray Truck\n");
	EXPECT_HAS_TEXT(Answer, "  1 Drover Engine\n");
	EXPECT_HAS_TEXT(Answer, "Railroads Built: 30 m\nWires Connected: 0 m\nHyperTubes Built: 17 m\n");
	EXPECT_HAS_TEXT(Answer, "  9 Clay\n");
}

TEST_F(Console, AHostDismantlesTheVehiclesThatHaveFallenThroughTheWorldNearHim)
{
	FTestWorld& Server = Open(TEXT("?listen"), { NM_ListenServer });
	APlayerController* const Host = Server.Join();
	// The trucks are placed relative to the host's pawn, so it has to exist before its location is
	// read.
	ASSERT_TRUE(AdvanceUntil([&] { return Host->GetPawn() != nullptr; }, 10.0));
	FTestWorld& Client = OpenClient(Server);
	ASSERT_TRUE(AdvanceUntil([&] { return Client.GetPlayer()->GetPawn() != nullptr; }, 10.0));
	const FVector Here = Host->GetPawn()->GetActorLocation();
	UClass* const Recipe = LoadContentClass(TEXT("WheeledVehicles/Recipe_Dray"));
	// Spawning is deferred so that the truck has its recipe before it begins play.
	const auto Drop = [&](const FVector& Offset)
	{
		AKRWheeledVehicle* const Truck = Server->SpawnActorDeferred<AKRWheeledVehicle>(
			LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(Here + Offset), nullptr, nullptr);
		Truck->SetBuiltWithRecipe(Recipe);
		Truck->FinishSpawning(FTransform(Here + Offset));
		return Truck;
	};
	// Only this truck is both deep and near enough. The next one lies at 4000 instead of 5100
	// below the pawn, and the last is as deep but 11000 units away, so each of them fails one
	// condition alone.
	const AKRVehicle* const Fallen = Drop(FVector(3000.0, 0.0, -5100.0));
	const AKRVehicle* const Shallow = Drop(FVector(0.0, 3000.0, -4000.0));
	const AKRVehicle* const Far = Drop(FVector(11000.0, 0.0, -5100.0));

	// The client tries first, while the truck is still there. After the host's turn a wrongly
	// obeyed client could not be told apart.
	EXPECT_HAS_TEXT(Type(Client.GetPlayer(), TEXT("DismantleVehiclesUnderWorld")), "Failed, this must be run on the host.");
	EXPECT_FALSE(Fallen->GetIsDismantled());
	EXPECT_HAS_TEXT(Type(Host, TEXT("DismantleVehiclesUnderWorld")), "Dismantling 'Vehicle_Dray");
	EXPECT_TRUE(Fallen->GetIsDismantled());
	EXPECT_FALSE(Shallow->GetIsDismantled() || Far->GetIsDismantled());
	// The parts of the dismantled truck are expected in a crate in the world.
	const AKRCrate* const Crate = FindActor<AKRCrate>(Server);
	ASSERT_TRUE(Crate);
	EXPECT_EQ(Crate->GetInventory()->GetNumItems(LoadContentClass(TEXT("Items/Desc_TinPlate"))), 40);
}

TEST_F(Console, AClientRunsCommandsOnItsOwnWorldAndCannotTouchTheSession)
{
	FTestWorld& Server = Open(TEXT("?sessionName=Quarry"));
	SpawnDepot(Server, 0.0, nullptr);
	FTestWorld& Client = OpenClient(Server);
	// Gives the depot time to reach the client, whose statistics count the buildings in its own
	// world.
	Advance(1.0);

	const FString Answer = Type(Client.GetPlayer(), TEXT("DumpFactoryStatsToLog"));
	EXPECT_HAS_TEXT(Answer, "Buildables Built: 1\n  1 Depot\n");
	// The command is taken, as Type checks, but it answers nothing and must leave the server's
	// name alone.
	EXPECT_EQ(Type(Client.GetPlayer(), TEXT("SetSessionName Mine")), TEXT(""));
	EXPECT_EQ(Type(Client.GetPlayer(), TEXT("SaveWithNewSessionName Stolen Mine")), TEXT(""));
	// Without this wait the name could be read before a request from the client had reached the
	// server, and the check would pass too early.
	Advance(1.0);
	EXPECT_EQ(Server->GetAuthGameMode<AKRGameMode>()->GetSaveSessionName(), TEXT("Quarry"));

	FStringOutputDevice Output;
	// Type would fail here, as it expects the line to be taken.
	EXPECT_FALSE(Client.GetPlayer()->ProcessConsoleExec(TEXT("NoSuchCommand"), Output, nullptr)) << "the line must go on to the next handler";
}

TEST_F(Console, FixupGivesBuildingsTheRecipeThatBuildsThem)
{
	FTestWorld& Server = Open();
	UClass* const Right = LoadContentClass(TEXT("Buildables/Recipe_Depot"));
	UClass* const Wrong = LoadContentClass(TEXT("Buildables/Recipe_Door"));
	// A building that has a hologram looks its recipe up when it begins play.
	ChangeDefaults<AKRBuildable>(LoadContentClass(TEXT("Buildables/Build_Depot")))->mHologramClass = nullptr;
	// The four buildings cover the cases: no recipe, a wrong one, the right one, and a building
	// for which none can be found.
	const AKRBuildable* const Without = SpawnDepot(Server, 0.0, nullptr);
	const AKRBuildable* const WithWrong = SpawnDepot(Server, 1000.0, Wrong);
	SpawnDepot(Server, 2000.0, Right);
	SpawnBuilding(Server, TEXT("/Tests/Conveyors/Build_Pit"), FVector(3000.0, 0.0, 0.0)); // No recipe builds it.
	APlayerController* const Controller = SpawnConsole(Server);

	// With false only missing recipes are filled in. The wrong one stays, and the pit is the one
	// failure; the depot that was right appears in none of the three numbers.
	FString Answer = Type(Controller, TEXT("FixupBuiltByRecipeInOldSave false"));
	EXPECT_HAS_TEXT(Answer, "': Found 'Recipe_Depot_C'");
	EXPECT_HAS_TEXT(Answer, "': Current 'None'");
	EXPECT_HAS_TEXT(Answer, "= 1 fixed, 0 updated, 1 failed =");
	EXPECT_EQ(Without->GetBuiltWithRecipe().Get(), Right);
	EXPECT_EQ(WithWrong->GetBuiltWithRecipe().Get(), Wrong);

	// Builds on the first run: the depot without a recipe now has one, so nothing is left to fix,
	// and the wrong recipe is the one update.
	Answer = Type(Controller, TEXT("FixupBuiltByRecipeInOldSave true"));
	EXPECT_HAS_TEXT(Answer, "': Updated 'Recipe_Door_C' -> 'Recipe_Depot_C'");
	EXPECT_HAS_TEXT(Answer, "= 0 fixed, 1 updated, 1 failed =");
	// The building is looked up by position in the world that Restart returns, to show that the
	// new recipe has lasted.
	EXPECT_EQ(FindBuildableAt(Restart(Server), FVector(1000.0, 0.0, 0.0))->GetBuiltWithRecipe().Get(), Right);
}

TEST_F(Console, CommandsAnswerAlsoWhenTheirArgumentsAreWrong)
{
	FTestWorld& World = Open(TEXT("?sessionName=Quarry"));
	UnlockMachineRecipe(World, TEXT("Recipe_TinCan"));
	UnlockMachineRecipe(World, TEXT("Recipe_RolledTinPlate"));
	// One component sits at the origin and one 5 units beside it. The statistics count the first
	// as having no position, so they report 1, while TrackAkComponents lists both.
	UAkGameplayStatics::SpawnAkComponentAtLocation(World.Get(), nullptr, FVector::ZeroVector, FRotator::ZeroRotator, false);
	UAkGameplayStatics::SpawnAkComponentAtLocation(World.Get(), nullptr, FVector(5.0, 0.0, 0.0), FRotator::ZeroRotator, false);
	APlayerController* const Controller = SpawnConsole(World);

	// Each answer is a part of the expected text. In the first row the names are split at commas,
	// blanks are trimmed, empty entries dropped and repeats kept, so "Tin Can,, ,  tin can" names
	// the recipe twice.
	const struct
	{
		const TCHAR* Command;
		const TCHAR* Answer;
	} Cases[] = {
		{ TEXT("MaterialFlowAnalysis Tin Can,, ,  tin can"), TEXT("=\nRECIPES:   'Tin Can'   'Tin Can'\n") },
		{ TEXT("MaterialFlowAnalysis Moonshine"), TEXT("No recipe named 'Moonshine' could be found.") },
		{ TEXT("MaterialLookup Tin Can"), TEXT("=\nTin Can\n") },
		{ TEXT("MaterialLookup Moonshine"), TEXT("No item named 'Moonshine' could be found") },
		{ TEXT("SetSessionName"), TEXT("keeps the name 'Quarry'") },
		{ TEXT("SaveWithNewSessionName ../Escape Quarry"), TEXT("The world was not saved as '../Escape'") },
		{ TEXT("FixupBuiltByRecipeInOldSave"), TEXT("needs a value for reapplyRecipeIfBetterMatchFound") },
		{ TEXT("TrackAkComponents true"), TEXT("  2 KRWorldSettings (0 playing)") },
		{ TEXT("TrackAllAkStats"), TEXT("without a position or an owner: 1\n") },
		{ TEXT("DumpCrashContext"), TEXT("\nTestConsole\nLinuxServer\n") },
		{ TEXT("DumpDynamicOptionsSettings"), TEXT("\nSettings from base Game User Setting:\n") },
		{ TEXT("DumpDynamicOptionsSettings"), TEXT("\nUpscaling method 0=EUM_None (cvar:0=EUM_None)\n") },
	};
	for (const auto& Case : Cases)
	{
		const FString Answer = Type(Controller, Case.Command);
		// Contains ignores case here, unlike EXPECT_HAS_TEXT.
		EXPECT_TRUE(Answer.Contains(Case.Answer)) << TCHAR_TO_UTF8(Case.Command) << " answered\n" << TCHAR_TO_UTF8(*Answer);
	}
}

TEST_F(Console, CoordinatesAreThePawnsLocationAndTheViewsRotation)
{
	FTestWorld& World = Open();
	APlayerController* const Player = World.Join();
	APawn* const Body = World->SpawnActor<APawn>();
	// A plain APawn has no root component, and without one it could not take the location set
	// next.
	Body->SetRootComponent(NewObject<USceneComponent>(Body));
	Body->SetActorLocation(FVector(1.0, 2.0, 3.0));
	Player->Possess(Body);
	Player->SetControlRotation(FRotator(10.0, 20.0, 0.0));
	// The location comes first, then pitch, yaw and roll, each with six decimals.
	const FString Teleport = TEXT("BugItGo 1.000000 2.000000 3.000000 10.000000 20.000000 0.000000");
	FString Clipboard;
	// A known text shows whether a command has touched the clipboard.
	FPlatformApplicationMisc::ClipboardCopy(TEXT("Before"));

	// The second argument, false, keeps the line off the clipboard.
	EXPECT_EQ(Type(Player, TEXT("DumpPlayerCoordinates Here false")), TEXT("==BUGIT: [Here] ==\n") + Teleport + TEXT("\n"));
	FPlatformApplicationMisc::ClipboardPaste(Clipboard);
	EXPECT_EQ(Clipboard, TEXT("Before"));

	// Without a name the brackets stay empty. Only the BugItGo line is copied, not the heading, so
	// that it can be pasted straight into a console.
	EXPECT_EQ(Type(Player, TEXT("CopyPlayerCoordinates")), TEXT("==BUGIT: [] ==\n") + Teleport + TEXT("\n"));
	FPlatformApplicationMisc::ClipboardPaste(Clipboard);
	EXPECT_EQ(Clipboard, Teleport);
}

TEST_F(Console, TheCheatBoardFindsTheCommandsByFlagAndCategory)
{
	const UObject* const Manager = GetDefault<UKRConsoleCommandManager>();
	const IKRCheatBoardFunctionCategoryProvider* const Provider = Cast<IKRCheatBoardFunctionCategoryProvider>(Manager);
	ASSERT_TRUE(Provider);
	EXPECT_EQ(Provider->GetFunctionCategories().FindRef(TEXT("MaterialLookup")), TEXT("Utilities"));
	// HasAllFunctionFlags demands the whole set, so losing one of these flags fails the test.
	EXPECT_TRUE(Manager->FindFunction(TEXT("MaterialLookup"))->HasAllFunctionFlags(FUNC_CheatBoard | FUNC_Exec | FUNC_Native | FUNC_Final | FUNC_Public));
	EXPECT_FALSE(GetDefault<AKRGameMode>()->FindFunction(TEXT("TriggerWorldSave"))->HasAnyFunctionFlags(FUNC_CheatBoard));
	// The default object lives in no world, and asking it for one must give null.
	EXPECT_EQ(Manager->GetWorld(), nullptr);
}

TEST_F(Console, TheServersOwnControllerIsNoPlayer)
{
	FTestWorld& Server = Open();
	// Counted before the spawn, so that a helper actor spawned along with the controller would
	// show.
	const int32 NumActors = CountActors<AActor>(Server);
	APlayerController* const Controller = SpawnConsole(Server);
	EXPECT_EQ(CountActors<AActor>(Server), NumActors + 1) << "it brings no player state, camera or replication proxy";
	EXPECT_EQ(Server->GetFirstPlayerController(), nullptr);
	FStringOutputDevice Output;
	// SetName is a console function of APlayerController, but this controller must turn it down.
	EXPECT_FALSE(Controller->ProcessConsoleExec(TEXT("SetName Nobody"), Output, nullptr));

	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	EXPECT_NE(Server->GetFirstPlayerController(), Controller);
	EXPECT_EQ(Server->GetGameState()->PlayerArray.Num(), 1);
	// The iterator is false when it finds no actor: the controller is not replicated to the
	// client, nor is it there after the restart below.
	EXPECT_FALSE(TActorIterator<AServerConsoleController>(Client.Get()));
	CloseWorld(Client);
	EXPECT_FALSE(TActorIterator<AServerConsoleController>(Restart(Server).Get()));
}

TEST_F(Console, TheLogNamesEachConfiguredZeroThatStopsTheFactory)
{
	const FLogLines Log;
	CloseWorld(Open());
	// The log runs through both openings, so this zero shows that the three messages counted later
	// come from the changed defaults.
	EXPECT_EQ(Log.Count(TEXT("of the configuration")), 0);

	// The values are changed between two openings because the messages appear when a world is
	// opened.
	ChangeDefaults<UKRFactoryTickSettings>()->mMaxSubsteps = 0;
	UKRResourceSettings* const Resources = ChangeDefaults<UKRResourceSettings>();
	Resources->mPurityMultiplier[1] = 0.f;
	Resources->mStackSizes[EStackSize::SS_BIG] = 0;
	Open();
	// One message for each zero. The checks after it make sure that the setting and the array
	// entry are named.
	EXPECT_EQ(Log.Count(TEXT("of the configuration")), 3);
	EXPECT_TRUE(Log.Contains(TEXT("mMaxSubsteps is 0 in [/Script/Tessellaris.KRFactoryTickSettings]")));
	EXPECT_TRUE(Log.Contains(TEXT("mPurityMultiplier[1] is 0")));
	EXPECT_TRUE(Log.Contains(TEXT("mStackSizes[SS_BIG] is 0")));
}
