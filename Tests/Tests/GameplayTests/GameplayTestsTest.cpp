/*
 * Runs gameplay tests through the test manager of a world and checks their result, their log lines
 * and what they leave behind. Further tests cover the spawn strategies that supply machines and
 * generators, the laying of splines and grids, and a console command that captures the sizes of
 * render resources. Tests that need the manager use the fixture's own world, whose URL option
 * creates it, and the log collector that listens beside it. The world moves on through Tick,
 * Advance and AdvanceUntil, so effects that need a frame are checked after one of these.
 */
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableGeneratorNuclear.h"
#include "Buildables/KRBuildablePipeline.h"
#include "CoreGlobals.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "EngineUtils.h"
#include "FindActor.h"
#include "HAL/FileManager.h"
#include "KRGameMode.h"
#include "Lightweights.h"
#include "Machines.h"
#include "Misc/AutomationTest.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "PowerGrid.h"
#include "SetValue.h"
#include "Tests/KRBuildableSpawnStrategy_GeneratorFuel.h"
#include "Tests/KRBuildableSpawnStrategy_Manufacturer.h"
#include "Tests/KRBuildableSpawnStrategy_Spline.h"
#include "Tests/KRGameplayTest_OnlineStats.h"
#include "Tests/KRProfileSpline.h"
#include "Tests/KRTestBlueprintFunctionLibrary.h"
#include "Tests/KRTestManager.h"
#include "Tracks.h"

#include <gmock/gmock.h>

using ETestState = EKRGameplayTestState;
using ETestResult = EKRGameplayTestResult;
using FTestLibrary = UKRTestBlueprintFunctionLibrary;

/** A world with a test manager. */
class GameplayTests : public FBuildingFixture
{
public:
	// Members are initialised in the order of their declaration, so the world is already open when
	// Log starts to listen.
	FTestWorld& World = Open(TEXT("?KREnableTestManager"));
	FLogLines Log{ TEXT("LogKRTestManager") };

	// Get returns null for a world opened without a test option, so this may be used only while
	// World is the one opened above.
	AKRTestManager& GetManager() { return *AKRTestManager::Get(World.Get()); }
	UKRGameplayTest* Run(const TCHAR* Name) { return GetManager().RunGameplayTest(AKRTestManager::FindGameplayTestByName(Name)); }

	/** Lists the buildings of the world, with its lightweights. */
	TArray<FString> ListBuildings()
	{
		// Actors are listed by path and lightweights, which are no actors, by class name and
		// transform. A building that changes its place or is replaced under another name therefore
		// shows as a difference.
		TArray<FString> Result;
		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			Result.Add(It->GetPathName());
		}
		for (const auto& [Class, Lightweights] : LightweightsOf(World).GetAllRuntimeInstanceData())
		{
			for (const FRuntimeBuildableInstanceData& Lightweight : Lightweights)
			{
				if (Lightweight.IsValid())
				{
					Result.Add(Class->GetName() + Lightweight.Transform.ToString());
				}
			}
		}
		// Neither iteration promises an order, so two lists can be compared only when sorted.
		Result.Sort();
		return Result;
	}
};

TEST_F(GameplayTests, ReportTheirResultAndLeaveTheWorldAsItWas)
{
	struct FCase
	{
		const TCHAR* Name;
		ETestResult Result;
		TArray<const TCHAR*> Lines;
	};
	// The cases also cover three ways to name a test: the class name without its suffix, the full
	// path, and a name in the wrong case.
	const FCase Cases[] = {
		{ TEXT("Test_Factory"), ETestResult::Passed, { TEXT("GameplayTest 'A factory works' (Test_Factory_C) SUCCEEDED"), TEXT("Test Result: Passed") } },
		{ TEXT("/Game/Tests/Test_Broken.Test_Broken_C"), ETestResult::Failed,
			{ TEXT("(Test_Broken_C) FAILED in 0.00"), TEXT("There is no factory here [Script: /Game/Tests/Test_Broken.Test_Broken_C:K2_OnTestStarted]") } },
		{ TEXT("test_endless"), ETestResult::TimedOut, { TEXT("Test timed out after 5.00 seconds [Native: "), TEXT("\"ActorsSpawned\":\"0\"") } },
	};
	// Taken before the first case and compared after each one, so leftovers of an earlier case
	// would also fail the later ones.
	const TArray<FString> Before = ListBuildings();
	for (const auto& [Name, Result, Lines] : Cases)
	{
		// The summary is counted below, and without this the second case would find two.
		Log.Clear();
		UKRGameplayTest* const Test = Run(Name);
		ASSERT_TRUE(Test);
		EXPECT_TRUE(AdvanceUntil([&] { return Test->GetGameplayTestState() == ETestState::Finished; }, 130));
		EXPECT_EQ(Test->GetGameplayTestResult().TestResult, Result);
		EXPECT_EQ(Log.Count(TEXT("GAMEPLAY TEST SUMMARY")), 1);
		for (const TCHAR* const Line : Lines)
		{
			EXPECT_TRUE(Log.Contains(Line)) << testing::PrintToString(FString(Line));
		}
		// Holds in both directions: a passed test logs no error, and a failed or timed out one
		// logs at least one.
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error) > 0, Result != ETestResult::Passed);

		UCanvas* const Canvas = NewObject<UCanvas>();
		float YL = 0.f, YPos = 0.f;
		GetManager().DisplayDebug(Canvas, FDebugDisplayInfo({}, {}), YL, YPos);
		EXPECT_TRUE(Canvas->DisplayDebugManager.GetDrawnStrings().Contains(TEXT("State: Finished")));

		// It stays for three seconds, so that people can look at it.
		Advance(2.5);
		TArray<UKRGameplayTest*> Running;
		GetManager().GetRunningGameplayTests(Running);
		EXPECT_EQ(Running, TArray<UKRGameplayTest*>{ Test });
		// 2.5 and 1.0 seconds make 3.5, which is past the three seconds for which a finished test
		// stays.
		Advance(1.0);
		Running.Empty();
		GetManager().GetRunningGameplayTests(Running);
		EXPECT_TRUE(Running.IsEmpty());
		EXPECT_EQ(ListBuildings(), Before);
		// The test's entry among the blueprints must go as well, which the list of buildings would
		// not show.
		EXPECT_FALSE(AKRBlueprintSubsystem::Get(World)->FindBlueprintDescriptor(TEXT("Gameplay Test")));
	}
}

TEST_F(GameplayTests, StartWithTheWorldWhoseUrlNamesThem)
{
	// The startup option alone is enough to get a manager. It is taken out of the options while
	// the other one stays.
	FTestWorld& Other = Open(TEXT("?KRStartupTest=Test_Factory?skiponboarding"));
	EXPECT_EQ(Other->GetAuthGameMode<AKRGameMode>()->GetMapOptions(), TEXT("?skiponboarding")); // A save of this session does not repeat the test.
	EXPECT_TRUE(Log.Contains(TEXT("Starting Startup Gameplay Test")));
	EXPECT_TRUE(AdvanceUntil([&] { return Log.Contains(TEXT("(Test_Factory_C) SUCCEEDED")); }, 130));
	CloseWorld(Other);

	// A name that does not exist starts nothing.
	FTestWorld& Unknown = Open(TEXT("?KRStartupTest=Nothing"));
	TArray<UKRGameplayTest*> Running;
	AKRTestManager::Get(Unknown.Get())->GetRunningGameplayTests(Running);
	EXPECT_TRUE(Running.IsEmpty());
	// Log still holds the lines of the first world, but only this start can have written the name
	// 'Nothing'.
	EXPECT_TRUE(Log.Contains(TEXT("There is no gameplay test 'Nothing' to start")));
	CloseWorld(Unknown);

	EXPECT_FALSE(AKRTestManager::Get(Open().Get()));
}

TEST_F(GameplayTests, AreFoundByTheirFlags)
{
	const auto Scan = [](EKRGameplayTestFlags Flags)
	{
		TArray<TSubclassOf<UKRGameplayTest>> Found;
		AKRTestManager::ScanForGameplayTests(Flags, Found);
		// The container matchers of gmock need a container in the manner of the standard library,
		// which TArray is not.
		std::vector<FString> Names;
		for (const TSubclassOf<UKRGameplayTest>& Test : Found)
		{
			Names.push_back(Test->GetName());
		}
		return Names;
	};
	// None does not filter, so both native and blueprint tests are found. The abstract idea of a
	// test, its base class, must not be among them.
	EXPECT_THAT(Scan(EKRGameplayTestFlags::None), testing::IsSupersetOf({ FString(TEXT("KRGameplayTest_OnlineStats")), FString(TEXT("Test_Broken_C")) }));
	EXPECT_THAT(Scan(EKRGameplayTestFlags::None), testing::Not(testing::Contains(FString(TEXT("KRGameplayTest")))));
	// ElementsAre allows no further element, so a second test with this flag in the content has to
	// be added here.
	EXPECT_THAT(Scan(EKRGameplayTestFlags::AutomationTest), testing::ElementsAre(FString(TEXT("Test_Factory_C"))));
}

TEST_F(GameplayTests, OfOnlineStatisticsFailWithoutALocalPlayer)
{
	UKRGameplayTest* const Test = GetManager().RunGameplayTest(UKRGameplayTest_OnlineStats::StaticClass());
	// The result is read without a tick in between, so the test has to fail while it is being
	// started.
	EXPECT_EQ(Test->GetGameplayTestResult().TestResult, ETestResult::Failed);
	EXPECT_TRUE(Log.Contains(TEXT("Could not query stats.")));
	EXPECT_EQ(Log.Count(TEXT("GAMEPLAY TEST SUMMARY")), 1);

	// Nobody looks at it on a build machine.
	const TGuardValue<bool> BuildMachine(GIsBuildMachine, true);
	// With the guard in place one frame is enough for the cleanup, instead of three seconds. The
	// guard restores the global at the end of the scope, also for the tests that follow.
	Tick();
	EXPECT_TRUE(Log.Contains(TEXT("Cleaning up finished GameplayTest")));
}

TEST_F(GameplayTests, LeaveNoManagerInASessionThatDidNotAskForIt)
{
	// The test is left running on purpose, so that the restart meets its machines and their hidden
	// connections to the manager's power source.
	ASSERT_TRUE(Run(TEXT("Test_Factory")));
	Tick();
	// The first restart asks for the manager again and must bring the hidden connections back.
	// Only then does the second one, without the option, show that they are removed.
	FTestWorld& Again = Restart(World, TEXT("?KREnableTestManager"));
	EXPECT_GT(AKRTestManager::Get(Again.Get())->GetCheatPowerSourceConnection()->GetNumHiddenConnections(), 0);
	FTestWorld& Later = Restart(Again);
	Tick();
	EXPECT_FALSE(FindActor<AKRTestManager>(Later));
	for (TActorIterator<AKRBuildableManufacturer> It(Later); It; ++It)
	{
		EXPECT_EQ(GetSocket(*It)->GetNumHiddenConnections(), 0);
	}
}

TEST_F(GameplayTests, OverclockAndSupplyTheirMachines)
{
	// Both machines share this one strategy object, so its shard class has to be set before each
	// call of Spawn.
	UKRBuildableSpawnStrategy_Manufacturer* const Strategy = NewObject<UKRBuildableSpawnStrategy_Manufacturer>();
	Strategy->mRecipe = LoadMachineClass(TEXT("Recipe_CastTinPlate"));
	Strategy->mPotentialOverride = 2.5f;
	const auto Spawn = [&](double X)
	{
		return CastChecked<AKRBuildableManufacturer>(
			FTestLibrary::SpawnBuildableFromClass(LoadMachineClass(TEXT("Build_Smelter")), FTransform(FVector(X, 30000, 0)), World.Get(), Strategy));
	};
	const auto CountShards = [](const AKRBuildableManufacturer* Machine)
	{
		int32 NumShards = 0;
		// The shards may be spread over several slots, so all of them are added up.
		for (int32 Slot = 0; Slot < Machine->GetPotentialInventory()->GetSizeLinear(); ++Slot)
		{
			NumShards += Machine->GetPotentialInventory()->GetStackFromIndex(Slot).NumItems;
		}
		return NumShards;
	};

	// This item does not serve as a shard: the machine gets none and stays at a potential of 1,
	// although the override asks for 2.5.
	Strategy->mPotentialPowerShardClass = LoadMachineClass(TEXT("Desc_EchoStone"));
	AKRBuildableManufacturer* const Plain = Spawn(0);
	EXPECT_TRUE(CountShards(Plain) == 0 && Plain->GetPendingPotential() == 1.f);
	Strategy->mPotentialPowerShardClass = LoadMachineClass(TEXT("Desc_QuickSpring"));
	AKRBuildableManufacturer* const Fast = Spawn(1000);
	EXPECT_TRUE(CountShards(Fast) == 3 && Fast->GetPendingPotential() == 2.5f);

	// The test itself gives the machines neither ingredients nor power, so they can only produce
	// if the strategy supplies both.
	EXPECT_TRUE(AdvanceUntil([&] { return Plain->IsProducing() && Fast->IsProducing(); }, 5));
	EXPECT_TRUE(AdvanceUntil([&] { return !Plain->GetOutputInventory()->IsEmpty(); }, 10));

	// The second registration replaces the settings of the first.
	FKRTestBuildableDescriptor_Manufacturer Descriptor;
	// Only the consumption of outputs is switched on here. One tick then clears the output, and
	// the input, once emptied, is no longer refilled.
	Descriptor.Buildable = Plain;
	Descriptor.AutoConsumeOutputs = true;
	GetManager().RegisterTestManufacturer(Descriptor);
	Tick();
	EXPECT_TRUE(Plain->GetOutputInventory()->IsEmpty());
	Plain->GetInputInventory()->Empty();
	Advance(1.0);
	EXPECT_TRUE(Plain->GetInputInventory()->IsEmpty());
}

TEST_F(GameplayTests, KeepGeneratorsSupplied)
{
	const auto Spawn = [&](const TCHAR* Name, const TCHAR* Fuel, double X)
	{
		// Each generator gets a strategy of its own, because they differ in fuel. Without a fuel
		// class nothing is put into the fuel slot.
		UKRBuildableSpawnStrategy_GeneratorFuel* const Strategy = NewObject<UKRBuildableSpawnStrategy_GeneratorFuel>();
		Strategy->mAutoSaturatedFuel = Fuel ? LoadContentClass(Fuel) : nullptr;
		return CastChecked<AKRBuildableGeneratorFuel>(
			FTestLibrary::SpawnBuildableFromClass(LoadContentClass(Name), FTransform(FVector(X, 30000, 0)), World.Get(), Strategy));
	};
	// This one gets its fuel from elsewhere, so the water must leave the fuel's slot free.
	AKRBuildableGeneratorFuel* const Boiler = Spawn(TEXT("Generators/Build_OilBoiler"), nullptr, 0);
	AKRBuildableGeneratorFuel* const Furnace = Spawn(TEXT("Generators/Build_LigniteFurnace"), TEXT("Generators/Desc_Lignite"), 1000);
	AKRBuildableGeneratorNuclear* const Pile = CastChecked<AKRBuildableGeneratorNuclear>(
		Spawn(TEXT("Generators/Build_GlowPile"), TEXT("Generators/Desc_GlowRod"), 2000));
	Advance(20.0);

	const UKRInventoryComponent& Fuel = *Boiler->GetFuelInventory();
	EXPECT_FALSE(Fuel.GetStackFromIndex(Boiler->GetFuelInventoryIndex()).HasItems());
	// The supplemental slot is full to its limit while the fuel slot is still empty, so the water
	// went to its own slot only.
	EXPECT_EQ(Fuel.GetStackFromIndex(Boiler->GetSupplementalInventoryIndex()).NumItems, Fuel.GetSlotSize(Boiler->GetSupplementalInventoryIndex()));
	// The sink takes all power, and the waste is removed as it comes.
	EXPECT_GT(GetPowerInfo(Furnace)->GetRegulatedDynamicProduction(), 0.f);
	EXPECT_FALSE(GetPowerInfo(Furnace)->IsFuseTriggered());
	EXPECT_TRUE(Pile->IsProducing());
	EXPECT_LE(Pile->GetWasteInventory()->GetStackFromIndex(0).NumItems, 1);
}

TEST_F(GameplayTests, LeaveOtherGeneratorsRunningWhenTheyEnd)
{
	UKRBuildableSpawnStrategy_GeneratorFuel* const Strategy = NewObject<UKRBuildableSpawnStrategy_GeneratorFuel>();
	Strategy->mAutoSaturatedFuel = LoadContentClass(TEXT("Generators/Desc_Lignite"));
	const auto Spawn = [&](double X)
	{
		return FTestLibrary::SpawnBuildableFromClass(
			LoadContentClass(TEXT("Generators/Build_LigniteFurnace")), FTransform(FVector(X, 30000, 0)), World.Get(), Strategy);
	};
	AKRBuildable* const Other = Spawn(0);
	// This wire brings 50 of power from outside into the grid of a generator that feeds the sink.
	// Its removal below is the second sudden loss.
	AKRBuildableWire* const Supply = Wire(Other, SpawnPowerSource(World, FVector(0, 31000, 0), 50.f));
	UKRGameplayTest* const Test = Run(TEXT("Test_Endless"));
	{
		// While a test is set as the active one, what is spawned counts as its own and goes when
		// it ends. The generator in this block therefore vanishes, while the one spawned before it
		// stays.
		const TGuardValue<UKRGameplayTest*> Active(UKRGameplayTest::ActiveGameplayTest, Test);
		Spawn(3000);
	}
	// Both the end of the test and the cut take power from the sink at once, and must not blow the fuse.
	Advance(10.0);
	// The test times out after 5 seconds and stays for 3 more, so it is gone after 8 of the 10
	// seconds.
	EXPECT_EQ(Test->GetGameplayTestState(), ETestState::Ended);
	EXPECT_GT(GetPowerInfo(Other)->GetRegulatedDynamicProduction(), 0.f);
	Supply->Destroy();
	Advance(1.0);
	EXPECT_GT(GetPowerInfo(Other)->GetRegulatedDynamicProduction(), 0.f);
	EXPECT_FALSE(GetPowerInfo(Other)->IsFuseTriggered());
}

TEST_F(GameplayTests, LayTracksBetweenConnections)
{
	// The first track ends at (2000, 40000) and the last begins at (5000, 42000), so the new one
	// has to bridge 3000 along X and 2000 along Y.
	AKRBuildableRailroadTrack* const First = LayTrack(World, FVector(0, 40000, 0), FVector(2000, 40000, 0));
	AKRBuildableRailroadTrack* const Last = LayTrack(World, FVector(5000, 42000, 0), FVector(7000, 42000, 0));
	UKRConnectionComponent* const End = First->GetSplineConnection1();
	UClass* const TrackClass = LoadContentClass(TEXT("Railroad/Build_Track"));
	// A class that is not built along a spline yields null and must leave both connections free
	// for the next call.
	EXPECT_FALSE(FTestLibrary::SpawnSplineBuildable(LoadMachineClass(TEXT("Build_Smelter")), End, Last->GetSplineConnection0(), nullptr));
	ASSERT_TRUE(FTestLibrary::SpawnSplineBuildable(TrackClass, End, Last->GetSplineConnection0(), nullptr));
	Tick();
	// Both outer tracks can share a graph only if the new one is connected at both of its ends.
	EXPECT_EQ(First->GetTrackGraphID(), Last->GetTrackGraphID());
}

TEST_F(GameplayTests, LogSlowFramesOfAProfiledView)
{
	World->SpawnActor<AKRProfileSpline>();
	const FLogLines Temp(TEXT("LogTemp"));
	// The two frames enclose the limit: 0.04 seconds is not yet a hitch, 0.05 seconds is one and
	// is logged once.
	Tick(0.04f);
	EXPECT_FALSE(Temp.Contains(TEXT("@@Hitch")));
	Tick(0.05f);
	EXPECT_EQ(Temp.Count(TEXT("@@Hitch 0.05")), 1);
}

TEST_F(GameplayTests, BuildGridsAroundTheirTransform)
{
	UClass* const Class = LoadMachineClass(TEXT("Build_Granary"));
	// One cell size serves both axes, taken from the largest component of the bounds.
	const double Cell = 2 * FTestLibrary::EstimateBuildableBounds(FTransform::Identity, Class).GetMax();
	const FTransform Place(FRotator(0, 90, 0), FVector(0, 30000, 0));
	TArray<AKRBuildable*> Buildings;
	// A count of zero on one axis is refused, and Buildings stays empty for the count of 3 * 2 = 6
	// below.
	EXPECT_FALSE(FTestLibrary::SpawnUniformGridOfBuildables(Class, Place, 0, 2, World.Get(), Buildings, nullptr));
	EXPECT_TRUE(FTestLibrary::SpawnUniformGridOfBuildables(Class, Place, 3, 2, World.Get(), Buildings, nullptr, 100, 100));
	ASSERT_EQ(Buildings.Num(), 6);
	// The grid is centred, so it starts at minus half its size: three cells and two gaps of 100
	// along X, two cells and one gap along Y. With a cell of 1000 this is (-1600, -1050), which
	// the turn by 90 degrees and the shift bring to (1050, 28400) in the world.
	const FVector First(-(3 * Cell + 200) / 2, -(2 * Cell + 100) / 2, 0);
	EXPECT_TRUE(Buildings[0]->GetActorLocation().Equals(Place.TransformPosition(First), 0.1));
	// Y runs fastest: index 1 is one step along Y, and index 5 = 2 * 2 + 1 is two steps along X
	// and one along Y.
	EXPECT_TRUE(Buildings[1]->GetActorLocation().Equals(Place.TransformPosition(First + FVector(0, Cell + 100, 0)), 0.1));
	EXPECT_TRUE(Buildings[5]->GetActorLocation().Equals(Place.TransformPosition(First + FVector(2 * Cell + 200, Cell + 100, 0)), 0.1));
}

TEST_F(GameplayTests, RouteEachBuildingInItsOwnWay)
{
	using EStrategy = EKRSplineBuildableRouteStrategy;
	// Returns the number of points of the route, or 0 if there is none. The route starts at the
	// origin and heads along X.
	const auto Route = [](EStrategy Strategy, const FVector& End, const FVector& EndNormal)
	{
		TArray<FSplinePointData> Points;
		return UKRBuildableSpawnStrategy_Spline::RouteSpline(Points, FVector::ZeroVector, FVector::ForwardVector, End, EndNormal, Strategy, 300) ? Points.Num()
																																				 : 0;
	};
	EXPECT_EQ(UKRBuildableSpawnStrategy_Spline::GetDefaultRouteStrategyForBuildable(AKRBuildableConveyorBelt::StaticClass()), EStrategy::StraightBend2D);
	EXPECT_EQ(UKRBuildableSpawnStrategy_Spline::GetDefaultRouteStrategyForBuildable(AKRBuildablePipeline::StaticClass()), EStrategy::TangentBasedSpline3D);
	for (const EStrategy Strategy : { EStrategy::StraightBend2D, EStrategy::StraightBend3D, EStrategy::TangentBasedSpline3D })
	{
		EXPECT_EQ(Route(Strategy, FVector(1000, 0, 0), -FVector::ForwardVector), 2);
		// The end is reached along Y, so the route has to turn by 90 degrees. The bend strategies
		// add two points for the bend between start and end, while the tangent based one curves
		// with its two end points alone.
		EXPECT_EQ(Route(Strategy, FVector(2000, 2000, 0), -FVector::RightVector), Strategy == EStrategy::TangentBasedSpline3D ? 2 : 4);
	}
	// Auto is no route of its own and fails even for the straight line that the others manage.
	EXPECT_EQ(Route(EStrategy::Auto, FVector(1000, 0, 0), -FVector::ForwardVector), 0);
}

TEST_F(GameplayTests, CaptureTheSizesOfRenderResources)
{
	const auto ListFiles = []
	{
		TArray<FString> Files;
		// FindFiles returns bare file names, so every use below has to put the directory in front
		// again.
		IFileManager::Get().FindFiles(Files, *(FPaths::ProfilingDir() / TEXT("QVT_rhiDumpResourceMemory-*.csv")), true, false);
		return Files;
	};
	const auto DeleteFiles = [&]
	{
		for (const FString& File : ListFiles())
		{
			IFileManager::Get().Delete(*(FPaths::ProfilingDir() / File));
		}
	};
	// The capture reads what is logged under this category, so logging by hand stands in for the
	// engine's own dump.
	const auto Dump = [](const TCHAR* Lines) { GLog->CategorizedLogf(TEXT("RHIResources"), ELogVerbosity::Log, TEXT("%s"), Lines); };
	// Files of an earlier run would spoil both the check for none and the check for exactly one.
	DeleteFiles();

	// A stop without a start must not write a file.
	World.Exec(TEXT("QVT.rhi.DumpResourceMemory.Stop"));
	EXPECT_TRUE(ListFiles().IsEmpty());
	// A second start ends the first capture, and only one goes on.
	World.Exec(TEXT("QVT.rhi.DumpResourceMemory.Start"));
	Tick();
	World.Exec(TEXT("QVT.rhi.DumpResourceMemory.Start"));
	{
		const FLogLines Depths(TEXT("LogTemp"));
		Tick();
		// A running capture logs its depth once in a frame, so two lines would mean that the first
		// one still goes on.
		EXPECT_EQ(Depths.Count(TEXT("Depth: ")), 1);
	}
	// Removes what the first capture may have written when the second start ended it, so that only
	// the file of the second is left.
	DeleteFiles();
	// The heading, the second moss, which differs only in case, and the line with too few columns
	// must all leave no trace in the file.
	Dump(TEXT("Name,Type,Size\nMoss,Texture,1.5\nmoss,Texture,9\nShort,1"));
	Tick();
	// A size that is no number counts as 0, and a letter outside ASCII is written as a question
	// mark.
	Dump(TEXT("R\u00fcbe,Buffer,x"));
	Dump(TEXT("Moss,Texture,2.0625"));
	World.Exec(TEXT("QVT.rhi.DumpResourceMemory.Stop"));
	// Comes after the stop, so the 3 must not appear.
	Dump(TEXT("Moss,Texture,3"));

	const TArray<FString> Files = ListFiles();
	ASSERT_EQ(Files.Num(), 1);
	FString Text;
	ASSERT_TRUE(FFileHelper::LoadFileToString(Text, *(FPaths::ProfilingDir() / Files[0])));
	// Each resource has one row with its sizes in the order of the dumps: 1.5 and then 2.0625 for
	// Moss. A row is not padded, so the resource seen only in the second dump has a single value.
	EXPECT_EQ(Text, TEXT("Moss,1.500,2.0625\nR?be,0.000\n"));
}
