/*
 * Checks that foliage removals outlive saving, a change of format, a change of grid size and the
 * streaming of cells. Tests remove plants or write old removal actors, note the same plants in
 * Removed, restart the wood and stream the eastern cell in again. What then stands must equal
 * Planted without Removed, compared by type and location hash because instance indices do not
 * last.
 */
#include "FoliageFixture.h"
#include "FoliageType_InstancedStaticMesh.h"
#include "FoliageTypes.h"
#include "SetValue.h"

class FoliageMigration : public FFoliageFixture
{
public:
	// Changes the class defaults and not the running subsystem, so call it before RestartWood,
	// which opens a world with a new one.
	void SetGridSize(uint32 Size)
	{
		UClass* const Class = LoadContentClass(TEXT("Subsystems/FoliageRemovalSubsystem"));
		SetValue<uint32>(ChangeDefaults<AKRFoliageRemovalSubsystem>(Class), TEXT("mFoliageGridSize"), Size);
	}

	/** Adds removals in the older format to the server's world, and the alders that they name to Removed. */
	void AddOldRemovals(TConstArrayView<int32> Instances, bool bAsTransforms)
	{
		AOldFoliageRemoval* const Removals = Server->Get()->SpawnActor<AOldFoliageRemoval>();
		SetValue<FName>(Removals, TEXT("mFoliageTypeName"), TEXT("Foliage_Alder"));
		// Neither location belongs to a plant: one is not a number, the other lies far outside the
		// map. They go into every old actor, so migration has to cope with them beside valid
		// entries.
		TSet<FVector> Locations = { FVector(NAN, 0, 0), FVector(1e30, 0, -1e30) };
		FRemovedInstanceArray Transforms;
		for (const UHierarchicalInstancedStaticMeshComponent* Component : ComponentsOf(*Server))
		{
			if (Component->GetFName() == TEXT("Foliage_Alder"))
			{
				// The indices apply to the alders of each loaded cell, so with both cells loaded
				// one index names two plants.
				for (const int32 Instance : Instances)
				{
					Removed.Add({ Component->GetFName(), HashOf(Component, Instance) });
					// The casts to void give both branches the same type, as the conditional
					// operator needs. A removal is stored in one of the two forms, not in both.
					bAsTransforms ? (void)Transforms.Items.Add({ TransformOf(Component, Instance) }) : (void)Locations.Add(LocationOf(Component, Instance));
				}
			}
		}
		SetValue(Removals, TEXT("mRemovalLocations"), Locations);
		SetValue(Removals, TEXT("mRemovedInstances"), Transforms);
	}

	// Initialised after the base constructor has opened the wood and shown the eastern cell, so it
	// includes the plants of both cells.
	FPlants Planted = Standing(*Server);
	FPlants Removed;
};

TEST_F(FoliageMigration, RemovalsOfTheOlderFormatWaitForTheirCellsAcrossSaves)
{
	AddOldRemovals({ 0, 1, 2 }, true);
	// Index 2 is in both actors but must count once: 0 to 3 make four alders in a cell, hence 4
	// removals with one cell loaded and 8 with two.
	AddOldRemovals({ 2, 3 }, false);
	RestartWood();
	EXPECT_FALSE(TActorIterator<AOldFoliageRemoval>(*Server));
	EXPECT_EQ(RemovalsOf(*Server).Stat_NumRemovedInstances(), 4); // of the cell that is loaded
	// Saves a second time before the eastern cell has been loaded, so its unresolved removals must
	// pass through the new save as well.
	RestartWood();
	ShowBeyond(*Server, true);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted.Difference(Removed)));
	EXPECT_EQ(RemovalsOf(*Server).Stat_NumRemovedInstances(), 8);
	EXPECT_FALSE(RemovalsOf(*Server).GetUnresolvedSaveDataForCellForFoliageType(FIntVector(1, 0, 0), TEXT("Foliage_Alder")));
}

TEST_F(FoliageMigration, AnotherGridSizeDividesTheRemovalsAnew)
{
	for (UHierarchicalInstancedStaticMeshComponent* const Component : ComponentsOf(*Server))
	{
		for (int32 Round = 0; Round < 5; ++Round)
		{
			// The hash is read before the removal, because afterwards index 7 belongs to another
			// plant. Five rounds thus take five different plants.
			Removed.Add({ Component->GetFName(), HashOf(Component, 7) });
			RemovalsOf(*Server).RemoveFoliageInstance(Component, 7);
		}
	}
	AddOldRemovals({ 10, 11 }, false);

	// A plant at X = 28000 lies in cell 1 when cells are 25600 wide, but in cell 2 at 12800, as
	// 28000 / 12800 is 2.19.
	SetGridSize(12800);
	RestartWood();
	ShowBeyond(*Server, true);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted.Difference(Removed)));
	const FFoliageRemovalSaveDataForFoliageType* const Bushes = RemovalsOf(*Server).GetSaveDataForCellForFoliageType(
		FIntVector(2, 0, 0), Type(TEXT("BogberryBush")));
	ASSERT_TRUE(Bushes);
	EXPECT_EQ(Bushes->RemovalBuckets.Num(), 1);
	EXPECT_EQ(Bushes->RemovedLocations.Num(), 5);
}

TEST_F(FoliageMigration, WithoutAGridTheRemovalsAreKeptForLater)
{
	for (UHierarchicalInstancedStaticMeshComponent* const Component : ComponentsOf(*Server))
	{
		Removed.Add({ Component->GetFName(), HashOf(Component, 0) });
		RemovalsOf(*Server).RemoveFoliageInstance(Component, 0);
	}
	SetGridSize(0);
	// Listens before the restart, since the error is expected while the world opens.
	FLogLines Log(TEXT("LogFactory"));
	RestartWood();
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 1);
	ShowBeyond(*Server, true);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted));

	SetGridSize(25600);
	RestartWood();
	ShowBeyond(*Server, true);
	// The plants are gone again, so the save made while the grid size was 0 still contained their
	// removals.
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted.Difference(Removed)));
}

TEST_F(FoliageMigration, ATypeThatTheCellHasNoMoreIsDropped)
{
	UFoliageType* const Gone = NewObject<UFoliageType_InstancedStaticMesh>();
	AKRFoliageRemovalSubsystem& Removals = RemovalsOf(*Server);
	Removals.GetOrCreateSaveDataForCellForFoliageType(FIntVector(1, 0, 0), Gone).AddRemovedLocation(FVector(28000, 5000, 0));
	Removals.GetOrCreateSaveDataForCellForFoliageType(FIntVector(1, 0, 0), nullptr).AddRemovedLocation(FVector(28000, 5000, 0));
	ShowBeyond(*Server, false);
	// Streaming the cell out leaves the entry alone. It is dropped when the cell returns without
	// that type, while the entry with a null type stays.
	EXPECT_TRUE(Removals.GetSaveDataForCellForFoliageType(FIntVector(1, 0, 0), Gone));
	ShowBeyond(*Server, true);
	EXPECT_FALSE(Removals.GetSaveDataForCellForFoliageType(FIntVector(1, 0, 0), Gone));
	EXPECT_TRUE(Removals.GetSaveDataForCellForFoliageType(FIntVector(1, 0, 0), nullptr));
}
