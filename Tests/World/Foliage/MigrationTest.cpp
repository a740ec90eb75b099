#include "FoliageFixture.h"
#include "FoliageType_InstancedStaticMesh.h"
#include "FoliageTypes.h"
#include "SetValue.h"

class FoliageMigration : public FFoliageFixture
{
public:
	void SetGridSize(uint32 Size)
	{
		UClass* const Class = LoadContentClass(TEXT("Subsystems/FoliageRemovalSubsystem"));
		SetValue<uint32>(ChangeDefaults<AKRFoliageRemovalSubsystem>(Class), TEXT("mFoliageGridSize"), Size);
	}

	/** Adds a record of the older format to the server's world, and the alders that it names to Removed. */
	void AddOldRecord(TConstArrayView<int32> Instances, bool bAsTransforms)
	{
		AOldFoliageRecord* const Record = Server->Get()->SpawnActor<AOldFoliageRecord>();
		SetValue<FName>(Record, TEXT("mFoliageTypeName"), TEXT("Foliage_Alder"));
		TSet<FVector> Locations = { FVector(NAN, 0, 0), FVector(1e30, 0, -1e30) };
		FRemovedInstanceArray Transforms;
		for (const UHierarchicalInstancedStaticMeshComponent* Component : ComponentsOf(*Server))
		{
			if (Component->GetFName() == TEXT("Foliage_Alder"))
			{
				for (const int32 Instance : Instances)
				{
					Removed.Add({ Component->GetFName(), HashOf(Component, Instance) });
					bAsTransforms ? (void)Transforms.Items.Add({ TransformOf(Component, Instance) }) : (void)Locations.Add(LocationOf(Component, Instance));
				}
			}
		}
		SetValue(Record, TEXT("mRemovalLocations"), Locations);
		SetValue(Record, TEXT("mRemovedInstances"), Transforms);
	}

	FPlants Planted = Standing(*Server);
	FPlants Removed;
};

TEST_F(FoliageMigration, RecordsOfTheOlderFormatWaitForTheirCellsAcrossSaves)
{
	AddOldRecord({ 0, 1, 2 }, true);
	AddOldRecord({ 2, 3 }, false);
	RestartWood();
	EXPECT_FALSE(TActorIterator<AOldFoliageRecord>(*Server));
	EXPECT_EQ(RecordOf(*Server).Stat_NumRemovedInstances(), 4); // of the cell that is loaded
	RestartWood();
	ShowBeyond(*Server, true);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted.Difference(Removed)));
	EXPECT_EQ(RecordOf(*Server).Stat_NumRemovedInstances(), 8);
	EXPECT_FALSE(RecordOf(*Server).GetUnresolvedSaveDataForCellForFoliageType(FIntVector(1, 0, 0), TEXT("Foliage_Alder")));
}

TEST_F(FoliageMigration, AnotherGridSizeRebuildsTheRecord)
{
	for (UHierarchicalInstancedStaticMeshComponent* const Component : ComponentsOf(*Server))
	{
		for (int32 Round = 0; Round < 5; ++Round)
		{
			Removed.Add({ Component->GetFName(), HashOf(Component, 7) });
			RecordOf(*Server).RemoveFoliageInstance(Component, 7);
		}
	}
	AddOldRecord({ 10, 11 }, false);

	SetGridSize(12800);
	RestartWood();
	ShowBeyond(*Server, true);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted.Difference(Removed)));
	const FFoliageRemovalSaveDataForFoliageType* const Bushes = RecordOf(*Server).GetSaveDataForCellForFoliageType(
		FIntVector(2, 0, 0), Type(TEXT("BogberryBush")));
	ASSERT_TRUE(Bushes);
	EXPECT_EQ(Bushes->RemovalBuckets.Num(), 1);
	EXPECT_EQ(Bushes->RemovedLocations.Num(), 5);
}

TEST_F(FoliageMigration, WithoutAGridTheRecordIsKeptForLater)
{
	for (UHierarchicalInstancedStaticMeshComponent* const Component : ComponentsOf(*Server))
	{
		Removed.Add({ Component->GetFName(), HashOf(Component, 0) });
		RecordOf(*Server).RemoveFoliageInstance(Component, 0);
	}
	SetGridSize(0);
	FLogLines Log(TEXT("LogFactory"));
	RestartWood();
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 1);
	ShowBeyond(*Server, true);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted));

	SetGridSize(25600);
	RestartWood();
	ShowBeyond(*Server, true);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted.Difference(Removed)));
}

TEST_F(FoliageMigration, ATypeThatTheCellHasNoMoreIsDropped)
{
	UFoliageType* const Gone = NewObject<UFoliageType_InstancedStaticMesh>();
	AKRFoliageRemovalSubsystem& Record = RecordOf(*Server);
	Record.GetOrCreateSaveDataForCellForFoliageType(FIntVector(1, 0, 0), Gone).AddRemovedLocation(FVector(28000, 5000, 0));
	Record.GetOrCreateSaveDataForCellForFoliageType(FIntVector(1, 0, 0), nullptr).AddRemovedLocation(FVector(28000, 5000, 0));
	ShowBeyond(*Server, false);
	EXPECT_TRUE(Record.GetSaveDataForCellForFoliageType(FIntVector(1, 0, 0), Gone));
	ShowBeyond(*Server, true);
	EXPECT_FALSE(Record.GetSaveDataForCellForFoliageType(FIntVector(1, 0, 0), Gone));
	EXPECT_TRUE(Record.GetSaveDataForCellForFoliageType(FIntVector(1, 0, 0), nullptr));
}
