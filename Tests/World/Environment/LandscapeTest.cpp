// The world grid, the rain shapes, content bundles, rivers, the manta and the gas pillar.

#include "AssetRegistry/IAssetRegistry.h"
#include "Components/BoxComponent.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Components/SplineComponent.h"
#include "Components/SplineMeshComponent.h"
#include "FindActor.h"
#include "GeometryCollection/GeometryCollectionComponent.h"
#include "HAL/PlatformProcess.h"
#include "SetValue.h"
#include "Tracks.h"
#include "Walkers.h"
#include "World/KRGasPillarDesctructionActor.h"
#include "World/KRManta.h"
#include "World/KRRainOcclusionActor.h"
#include "World/KRRiver.h"
#include "World/KRWorldGridGeneratorActor.h"
#include "World/KRWorldGridSettings.h"
#include "World/KRWorldPartitionContentBundleSystem.h"
#include "World/KRWorldPartitionRuntimeSpatialHash.h"
#include "WorldPartition/WorldPartition.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"
#include "SeedOf.h"

namespace
{
	class Landscape : public FWalkerFixture
	{
	public:
		FTestWorld& OpenMarsh()
		{
			FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Reedmarsh"), { NM_Standalone });
			FString Error;
			World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
			Control(World);
			return World;
		}

		static AKRBuildable* SpawnSlab(UWorld* World, const FVector& Location) { return SpawnBuilding(World, TEXT("Architecture/Build_SolidSlab"), Location); }

		static const UInstancedStaticMeshComponent* RainBoxesOf(UWorld* World)
		{
			return FindComponent<UInstancedStaticMeshComponent>(FindActor<AKRRainOcclusionActor>(World), TEXT("Box Shapes"));
		}

		// Passes when there are as many boxes as slabs and each box lies on some slab; the order
		// of the instances is left open, hence the search. The shape is 100 units across, so a
		// scale of 8 by 8 by 1 covers 800 by 800 by 100.
		static void ExpectRainBoxesAt(UWorld* World, const TArray<AKRBuildable*>& Slabs)
		{
			const UInstancedStaticMeshComponent* const Boxes = RainBoxesOf(World);
			ASSERT_EQ(Boxes->GetInstanceCount(), Slabs.Num());
			for (int32 Index = 0; Index < Slabs.Num(); ++Index)
			{
				FTransform Box;
				Boxes->GetInstanceTransform(Index, Box);
				EXPECT_TRUE(Slabs.ContainsByPredicate([&Box](const AKRBuildable* Slab) { return Slab->GetActorLocation().Equals(Box.GetLocation(), 0.1); }));
				EXPECT_TRUE(Box.GetScale3D().Equals(FVector(8, 8, 1), 0.01));
			}
		}
	};
}

TEST_F(Landscape, GridAndRainShapesFollowTheBuildings)
{
	FTestWorld& World = Open();
	const AKRWorldGridSubsystem& Grid = *AKRWorldGridSubsystem::Get(World.Get());
	EXPECT_EQ(Grid.GetCellElevationFromWorldLocation(FVector(100, 100, 0)), 500.f);
	FRandomStream Random(SeedOf(5));
	TArray<AKRBuildable*> Slabs;
	for (int32 Round = 0; Round < 6; ++Round)
	{
		for (int32 Count = 0; Count < 8; ++Count)
		{
			Slabs.Add(SpawnSlab(World, FVector(Random.FRandRange(0.f, 20000.f), Random.FRandRange(0.f, 20000.f), Random.FRandRange(0.f, 9000.f))));
		}
		// A round adds eight slabs and removes five, so 18 stand at the end. An index is drawn
		// from at least four slabs, never from an empty list.
		for (int32 Count = 0; Count < 5; ++Count)
		{
			const int32 Index = Random.RandHelper(Slabs.Num());
			IKRDismantleInterface::Execute_Dismantle(Slabs[Index]);
			Slabs.RemoveAt(Index);
		}
		Advance(1.0);

		TArray<FKRWorldGridCellData> Fresh;
		FVector2D Min, Max;
		// The grid in use was changed piece by piece as buildings came and went. One computed from
		// nothing must agree with it, which shows up cells that were not raised as well as cells
		// that were not lowered again.
		FindActor<AKRWorldGridGeneratorActor>(World)->GenerateWorldGrid(Fresh, Min, Max);
		for (int32 Index = 0; Index < Fresh.Num(); ++Index)
		{
			// Cells lie row by row, 16 to a row: index 35 is column 35 % 16 = 3 in row 35 / 16 =
			// 2.
			ASSERT_EQ(Grid.GetCellElevationFromGridCoordinates(FIntPoint(Index % 16, Index / 16)), Fresh[Index].Elevation) << Index;
		}
		for (const AKRBuildable* const Slab : Slabs)
		{
			EXPECT_GT(Grid.GetCellElevationFromWorldLocation(Slab->GetActorLocation()), Slab->GetActorLocation().Z);
		}
		ExpectRainBoxesAt(World, Slabs);
	}
}

TEST_F(Landscape, LoadedBuildingsReachAnAuthoredGridAndEveryMachinesRainShapes)
{
	const FVector Place(2000, 2000, 3000);
	FTestWorld& First = OpenWorld(TEXT("/Game/Maps/Reedmarsh"));
	SpawnSlab(First, Place);
	Save(First);
	CloseWorld(First);
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	FTestWorld& Server = OpenWorld(TEXT("/Game/Maps/Reedmarsh?loadgame=Restart"));
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	AKRBuildable* const Slab = FindBuildingAt(Server, Place);
	ASSERT_TRUE(Slab);
	// The slab is 100 thick, so its top is at 3050, and the grid answers the next multiple of 500.
	EXPECT_EQ(AKRWorldGridSubsystem::Get(Server.Get())->GetCellElevationFromWorldLocation(Place), 3500.f);
	ExpectRainBoxesAt(Server, { Slab });
	ExpectRainBoxesAt(Client, { Slab });

	IKRDismantleInterface::Execute_Dismantle(Slab);
	Advance(1.5);
	EXPECT_EQ(AKRWorldGridSubsystem::Get(Server.Get())->GetCellElevationFromWorldLocation(Place), 500.f);
	ExpectRainBoxesAt(Server, {});
	ExpectRainBoxesAt(Client, {});
}

TEST_F(Landscape, TheGridRisesAboveAHighRailway)
{
	FTestWorld& World = Open();
	const FVector Start(2000, 2000, 3000);
	LayTrack(World, Start, Start + FVector(4000, 0, 0));
	Advance(1.0);
	EXPECT_GT(AKRWorldGridSubsystem::Get(World.Get())->GetCellElevationFromWorldLocation(Start), Start.Z);
}

TEST_F(Landscape, GridLookUpsAndRefusals)
{
	// With a step, the 1284 expected below would be rounded, as 3050 becomes 3500 in the test of
	// the loaded buildings.
	ChangeDefaults<UKRWorldGridSettings>()->mElevationStepSize = 0.f;
	FTestWorld& World = OpenCourse();
	AKRWorldGridSubsystem& Grid = *AKRWorldGridSubsystem::Get(World.Get());
	TArray<FKRWorldGridCellData> Cells;
	Cells.SetNum(15);
	const FLogLines Log(TEXT("LogWorldGrid"));
	// A width of 4 needs 16 cells. With 15 the call logs an error and leaves no grid, so even the
	// closest cell is null.
	Grid.CreateRuntimeWorldGrid(Cells, FVector2D(0, 0), FVector2D(400, 400), 4);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 1);
	EXPECT_FALSE(Grid.GetClosestCellToWorldLocation(FVector::ZeroVector));

	Cells.SetNum(16);
	Grid.CreateRuntimeWorldGrid(Cells, FVector2D(0, 0), FVector2D(400, 400), 4);
	// Each cell is 400 / 4 = 100 wide, so (150, 310) is column 1 in row 3, and 3 * 4 + 1 = 13.
	// That is the last row, which is why only three neighbours follow.
	EXPECT_EQ(Grid.GetCellContainingWorldLocation(FVector(150, 310, 0))->Index, 13);
	EXPECT_EQ(Grid.GetCellNeighbourIndicesFromIndex(13), TArray<int32>({ 12, 14, 9 }));
	// Just outside the grid: -0.5 / 100 cut to an integer would give column 0, so the location
	// itself has to be checked against the bounds.
	EXPECT_FALSE(Grid.GetCellContainingWorldLocation(FVector(-0.5, 10, 0)));
	// The far location is clamped to column 3 in row 0. Clamping has to come before the conversion
	// to an integer, which 1e30 would overflow.
	EXPECT_EQ(Grid.GetClosestCellToWorldLocation(FVector(1e30, -1e30, 0))->Index, 3);

	SpawnSlab(World, FVector(0, 0, 1234));
	Grid.UpdateCellContainingLocation(FVector(150, 150, 0));
	Advance(0.2);
	EXPECT_NEAR(Grid.GetCellElevationFromWorldLocation(FVector(150, 150, 0)), 1284.f, 1.f) << "without a step, the height of the hit";
	SetConsoleVariable(TEXT("KRWorldGrid.OverrideHeight"), TEXT("700"));
	EXPECT_EQ(Grid.GetCellElevationFromWorldLocation(FVector(150, 150, 0)), 700.f);
	// The override replaces the height only where there is a cell; x 450 is beyond the edge at 400
	// and still gives 0.
	EXPECT_EQ(Grid.GetCellElevationFromWorldLocation(FVector(450, 150, 0)), 0.f);
}

TEST_F(Landscape, OverlapResultsReplaceAllRainShapes)
{
	FTestWorld& World = Open();
	AKRRainOcclusionActor* const Rain = FindActor<AKRRainOcclusionActor>(World);
	SetValue<int32>(Rain, TEXT("mNumEntriesToHandlePerFrame"), 16);
	TArray<AKRBuildable*> Slabs;
	FOverlapDatum All;
	for (int32 Index = 0; Index < 40; ++Index)
	{
		All.OutOverlaps.AddDefaulted_GetRef().OverlapObjectHandle = Slabs.Add_GetRef(SpawnSlab(World, FVector(Index * 1000, 5000, 500)));
	}
	FOverlapDatum Fewer = All;
	Fewer.OutOverlaps.SetNum(20);
	// An entry without an actor, which must be passed over: 21 entries are to give 20 boxes.
	Fewer.OutOverlaps.AddDefaulted();
	FOverlapDatum Again = Fewer;

	// The second result arrives while the first is half resolved.
	Rain->mOverlapDelegate.Execute(FTraceHandle(), All);
	Tick();
	Rain->mOverlapDelegate.Execute(FTraceHandle(), Fewer);
	// The gathering task runs on the thread pool, which frames do not wait for.
	for (int32 Frame = 0; Frame < 10000 && RainBoxesOf(World)->GetInstanceCount() == 40; ++Frame)
	{
		// Ends as soon as the count is no longer 40. The limit of 10000 frames turns a result that
		// does not arrive into a failed check instead of an endless wait.
		Tick();
		FPlatformProcess::Sleep(0.001f);
	}
	Slabs.SetNum(20);
	ExpectRainBoxesAt(World, Slabs);

	Rain->mOverlapDelegate.Execute(FTraceHandle(), Again);
	Rain->Tick(0.f);
	Rain->Tick(0.f);
	// Two ticks of 16 have taken in all 21 entries. Switching off must drop the boxes and the
	// result under way, and switching on must not bring that result back.
	Rain->SetUpdateRainOccluders(false);
	Rain->SetUpdateRainOccluders(true);
	Advance(0.3);
	ExpectRainBoxesAt(World, {});
}

TEST_F(Landscape, RainShapesCoverTheirShareOfAPart)
{
	using enum EKRRainOcclusionShape;
	using enum EKRRainOcclusionShapeScaling;
	// The part spans 0 to 400 in Z. Top with a factor of 0.5 keeps 200 to 400, centred on 300, and
	// Bot keeps 0 to 200, centred on 100. With an UpZ of 0, Top gives the lower half instead. A
	// corner ramp gets a flat 20 units, at the bottom when upright (10) and at the top when upside
	// down (390).
	const struct
	{
		EKRRainOcclusionShape Shape;
		EKRRainOcclusionShapeScaling Scaling;
		float Factor, UpZ;
		double Z, Height;
	} Cases[] = { { ROCS_Box, ROCSS_Top, 1, 1, 200, 400 }, { ROCS_Box, ROCSS_Top, 0.5f, 1, 300, 200 }, { ROCS_Ramp, ROCSS_Bot, 0.5f, 1, 100, 200 },
		{ ROCS_Box, ROCSS_Top, 0.5f, 0, 100, 200 }, { ROCS_Box_Special, ROCSS_Top, 0.5f, 1, 0, 200 }, { ROCS_CornerRamp, ROCSS_Center, 1, 1, 10, 20 },
		{ ROCS_CornerRamp, ROCSS_Center, 1, -1, 390, 20 } };
	for (const auto& Case : Cases)
	{
		const FSimpleComponentInfo Part{
			.Bounds = FBox(FVector(0), FVector(400)), .UpZ = Case.UpZ, .CustomScaleType = Case.Scaling, .ScaleCustomOffset = Case.Factor
		};
		const FTransform Instance = AKRRainOcclusionActor::GenerateLocation(Part, Case.Shape);
		EXPECT_NEAR(Instance.GetLocation().Z, Case.Z, 0.01) << &Case - Cases;
		EXPECT_NEAR(Instance.GetScale3D().Z * 100.0, Case.Height, 0.01) << &Case - Cases;
	}
}

TEST_F(Landscape, ABundlesCellsAreThereOnlyWhileItIsIn)
{
	const FLogLines Log;
	FTestWorld& World = OpenMarsh();
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
	const auto& Hash = *CastChecked<UKRWorldPartitionRuntimeSpatialHash>(World->GetWorldPartition()->RuntimeHash);
	EXPECT_TRUE(Hash.IsCellContainingWorldLocationLoaded(TEXT("MainGrid"), FVector(-1500, 500, 0)));
	EXPECT_FALSE(Hash.IsCellContainingWorldLocationLoaded(TEXT("OtherGrid"), FVector(-1500, 500, 0)));
	EXPECT_FALSE(Hash.IsCellContainingWorldLocationLoaded(TEXT("MainGrid"), FVector(30000, 0, 0)));

	auto& Bundles = *GEngine->GetEngineSubsystem<UKRWorldPartitionContentBundleSubsystem>();
	auto* const Market = LoadObject<UKRWorldPartitionContentBundle>(nullptr, TEXT("/Game/World/Bundle_Market.Bundle_Market"));
	// Asks the subsystem, the cell's name, the loaded state at a place and an actor of the bundle,
	// which all have to agree. Cells stream over several frames, so the wait comes first.
	const auto ExpectMarket = [&](bool bIsIn)
	{
		Advance(0.3);
		EXPECT_EQ(Bundles.IsContentBundleEnabled(Market), bIsIn);
		EXPECT_EQ(Hash.FindCellByName(TEXT("Reedmarsh_MainGrid_L0_X9_Y9_Bundle_Market")) != nullptr, bIsIn);
		EXPECT_EQ(Hash.IsCellContainingWorldLocationLoaded(TEXT("MainGrid"), FVector(5000, 5500, 0)), bIsIn);
		EXPECT_EQ(FindActor<AActor>(World, TEXT("MarketClay")) != nullptr, bIsIn);
	};
	ExpectMarket(false);
	// The repeated false shows that switching off twice does no harm. Ending on true leaves the
	// bundle in for the removal that follows.
	for (const bool bIsOn : { true, false, false, true })
	{
		Bundles.SetContentBundleEnabled(Market, bIsOn);
		ExpectMarket(bIsOn);
	}

	// This broadcasts the registry's news while the asset itself stays loaded. From then on
	// enabling has no effect, until the asset is announced as added.
	IAssetRegistry::GetChecked().OnAssetRemoved().Broadcast(FAssetData(Market));
	Bundles.SetContentBundleEnabled(Market, true);
	ExpectMarket(false);
	IAssetRegistry::GetChecked().OnAssetAdded().Broadcast(FAssetData(Market));
	Bundles.SetContentBundleEnabled(Market, true);
	ExpectMarket(true);
	// The subsystem belongs to the engine and outlives this world, so an enabled bundle would
	// carry over into later tests.
	Bundles.SetContentBundleEnabled(Market, false);
}

TEST_F(Landscape, ARiverCarriesASwimmerAndSleepsWithoutOne)
{
	FTestWorld& World = OpenMarsh();
	AKRRiver* const River = FindActor<AKRRiver>(World);
	const TInlineComponentArray<USplineMeshComponent*> Meshes(River);
	ASSERT_EQ(Meshes.Num(), 2);
	EXPECT_EQ(Meshes[1]->CustomPrimitiveData, TArray<float>({ 0.f, 100.f, 1.f, 3.f, 1.f, 2.f }));
	EXPECT_EQ(TInlineComponentArray<UBoxComponent*>(River).Num(), 8);
	EXPECT_FALSE(River->IsActorTickEnabled());

	Place(Walker, FVector(-2000, -6200, 150));
	Advance(3.0);
	ASSERT_TRUE(Movement->IsSwimming());
	EXPECT_GT(Feet().X, -1900.0);
	EXPECT_GT(Feet().Y, -6200.0);

	Place(Walker, FVector::ZeroVector);
	Advance(0.2);
	EXPECT_FALSE(River->IsActorTickEnabled());

	SetValue(River, TEXT("mVolumePrecision"), 0.f);
	// Construction runs again on the same actor and must replace the two meshes, not add two more.
	// A precision of 0 yields no volume boxes at all.
	River->OnConstruction(River->GetActorTransform());
	EXPECT_EQ(TInlineComponentArray<USplineMeshComponent*>(River).Num(), 2);
	EXPECT_EQ(TInlineComponentArray<UBoxComponent*>(River).Num(), 0);
}

TEST_F(Landscape, TheMantaFliesItsLoopInStepWithTheServer)
{
	FTestWorld& Server = OpenWorld(TEXT("/Game/Maps/Reedmarsh"));
	FTestWorld& Client = OpenClient(Server);
	const AKRManta* const Manta = FindActor<AKRManta>(Server);
	const FVector Start = Manta->GetActorLocation();
	Advance(5.0);
	EXPECT_TRUE(Manta->GetSpline()->IsClosedLoop());
	// A loop takes 120 seconds, so 5 seconds cover 1/24 of its length. The straight distance is a
	// little shorter than the way along the curve, which the tolerance of 100 allows for.
	EXPECT_NEAR(FVector::Dist(Manta->GetActorLocation(), Start), Manta->GetSpline()->GetSplineLength() * 5.0 / 120.0, 100.0);
	EXPECT_TRUE(FindActor<AKRManta>(Client)->GetActorLocation().Equals(Manta->GetActorLocation(), 50.0));
}

TEST_F(Landscape, AGasPillarsBlastReachesTwiceAsFarAsItsOriginIsAway)
{
	AKRGasPillarDesctructionActor* const Pillar = Open()->SpawnActor<AKRGasPillarDesctructionActor>();
	Pillar->SetDestructionInfo(3.f, FVector::ZeroVector);
	Pillar->SetDestructionInfo(3.f, FVector(0, 1000, 0));
	const auto& Impulses = Pillar->FindComponentByClass<UGeometryCollectionComponent>()->RecordedRadialImpulses;
	ASSERT_EQ(Impulses.Num(), 2);
	// The first origin is the pillar's own place, where twice the distance would be 0, so a floor
	// of 500 applies. At a distance of 1000 the radius is 2 * 1000.
	EXPECT_EQ(Impulses[0].Radius, 500.f);
	EXPECT_EQ(Impulses[1].Radius, 2000.f);
	EXPECT_EQ(Impulses[1].Strength, 6.f);
}
