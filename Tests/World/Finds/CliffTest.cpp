/*
 * Grows grass on cliffs and checks where it stands, which way it points, when it appears and that
 * it comes out the same each time. The fixture builds a flat square mesh and a foliage type in
 * memory, SpawnCliff hands both to a cliff, and GrassOn lets time pass until instances exist and
 * returns them in the cliff's own space. Growth depends on work in the thread pool, so the tests
 * wait for it rather than expect it at once.
 */
#include "Engine/StaticMesh.h"
#include "EngineUtils.h"
#include "FindsFixture.h"
#include "FoliageType_InstancedStaticMesh.h"
#include "GrassInstancedStaticMeshComponent.h"
#include "HAL/PlatformProcess.h"
#include "InstancedStaticMesh.h"
#include "SetValue.h"
#include "UObject/StrongObjectPtr.h"
#include "World/KRCliffActor.h"

/** Plays alone, since a dedicated server grows no grass. */
class Cliffs : public FWalkerFixture
{
public:
	static constexpr int32 NumCells = 6;
	static constexpr double CellSize = 1000.0;

	Cliffs()
	{
		OpenCourse();
		TArray<FVector> Vertices;
		TArray<int32> Indices;
		for (int32 Y = 0; Y <= NumCells; ++Y)
		{
			for (int32 X = 0; X <= NumCells; ++X)
			{
				// Vertices are stored row by row, so the corner at X, Y has the index Y * 7 + X.
				// Corner 0 gives the triangles 0, 7, 1 and 1, 7, 8. The last row and column start
				// no cell of their own.
				const int32 Corner = Vertices.Add(FVector(X, Y, 0) * CellSize);
				if (X < NumCells && Y < NumCells)
				{
					const int32 Above = Corner + NumCells + 1;
					Indices.Append({ Corner, Above, Corner + 1, Corner + 1, Above, Above + 1 });
				}
			}
		}
		Mesh->LocalBox = FBox(Vertices);
		Mesh->bAllowCPUAccess = true;
		SetValue(Mesh.Get(), TEXT("Vertices"), Vertices);
		SetValue(Mesh.Get(), TEXT("Indices"), Indices);
		Type->Density = 5.f;
		Type->GroundSlopeAngle = FFloatInterval(-1.f, 90.f);
		Type->ScaleX = FFloatInterval(0.5f, 1.5f);
	}

	AKRCliffActor* SpawnCliff(const FTransform& Place)
	{
		AKRCliffActor* const Cliff = GetWorld()->SpawnActorDeferred<AKRCliffActor>(AKRCliffActor::StaticClass(), Place);
		// The mesh and the types have to be in place before FinishSpawning, which lets the actor
		// begin play. The null entry checks that an empty slot in the list does no harm.
		SetValue(Cliff, TEXT("mStaticMesh"), TObjectPtr<UStaticMesh>(Mesh.Get()));
		SetValue(Cliff, TEXT("mFoliageTypes"), TArray<TObjectPtr<UFoliageType>>{ nullptr, Type.Get() });
		Cliff->FinishSpawning(Place);
		return Cliff;
	}

	/** Returns the places of the grass in the space of the cliff, once it has grown. */
	TArray<FTransform> GrassOn(const AKRCliffActor* Cliff)
	{
		const UGrassInstancedStaticMeshComponent* Grass = nullptr;
		TArray<FTransform> Places;
		const auto HasGrown = [&]
		{
			FPlatformProcess::Sleep(0.001f); // The thread pool may still be at work.
			return (Grass = Cliff->FindComponentByClass<UGrassInstancedStaticMeshComponent>()) && Grass->GetInstanceCount() > 0;
		};
		if (!AdvanceUntil(HasGrown, 1000.0, 0.5f))
		{
			// An empty array tells the caller that nothing has grown in time.
			return Places;
		}
		Places.SetNum(Grass->GetInstanceCount());
		for (int32 Index = 0; Index < Places.Num(); ++Index)
		{
			// The last argument asks for world space. The next line takes the result back into the
			// space of the cliff, so that tilted and mirrored cliffs can share the same
			// expectations.
			Grass->GetInstanceTransform(Index, Places[Index], true);
			Places[Index] = Places[Index].GetRelativeTransform(Cliff->GetActorTransform());
		}
		EXPECT_EQ(Grass->PerInstanceRenderData->InstanceBuffer.GetNumInstances(), Places.Num());
		return Places;
	}

	UWorld* GetWorld() const { return Walker->GetWorld(); }

	// These objects have no asset behind them, so strong pointers keep them from garbage
	// collection, even while one world is replaced by another.
	const TStrongObjectPtr<UStaticMesh> Mesh{ NewObject<UStaticMesh>() };
	const TStrongObjectPtr<UFoliageType_InstancedStaticMesh> Type{ NewObject<UFoliageType_InstancedStaticMesh>() };
};

TEST_F(Cliffs, GrowGrassOnTheirSurfaceAndAwayFromItsBorder)
{
	// The cliffs lie level, rolled by 40 degrees, and turned, rolled and mirrored in X. Mirroring
	// reverses the winding of the triangles, yet the grass must still stand on the upper side.
	const FTransform Places[] = { FTransform(FVector(-9000, -9000, 100)), FTransform(FRotator(0, 0, 40), FVector(-9000, -9000, 100)),
		FTransform(FRotator(0, 30, 40), FVector(-9000, -9000, 100), FVector(-1, 1, 1)) };
	for (const FTransform& Place : Places)
	{
		SCOPED_TRACE(testing::PrintToString(Place.ToString()));
		AKRCliffActor* const Cliff = SpawnCliff(Place);
		const TArray<FTransform> Grass = GrassOn(Cliff);
		ASSERT_FALSE(Grass.IsEmpty());
		TMap<FIntPoint, int32> NumInCell;
		for (const FTransform& Plant : Grass)
		{
			const FVector Foot = Plant.GetLocation();
			EXPECT_NEAR(Foot.Z, 0.0, 0.1);
			EXPECT_GE(FMath::Min(Foot.X, Foot.Y), 140.0);
			EXPECT_LE(FMath::Max(Foot.X, Foot.Y), NumCells * CellSize - 140.0);
			++NumInCell.FindOrAdd(FIntPoint(FMath::FloorToInt(Foot.X / CellSize), FMath::FloorToInt(Foot.Y / CellSize)));
		}
		// Five plants on each square of ten metres are two and a half, and so three, on each of its two triangles.
		for (int32 Cell = 1; Cell < NumCells - 1; ++Cell)
		{
			// Cells 1 to 4 of row 3 are counted, because the bare border of 140 units may take
			// plants from the outer cells.
			EXPECT_EQ(NumInCell.FindRef(FIntPoint(Cell, NumCells / 2)), 6);
		}
		const UGrassInstancedStaticMeshComponent* const Component = Cliff->FindComponentByClass<UGrassInstancedStaticMeshComponent>();
		FTransform Plant;
		ASSERT_TRUE(Component->GetInstanceTransform(0, Plant, true));
		const FVector Normal = Place.GetRotation().RotateVector(FVector::UpVector);
		EXPECT_TRUE(Plant.GetRotation().GetUpVector().Equals(Normal, 0.001));
		Cliff->Destroy();
	}
}

TEST_F(Cliffs, GrowTheSameGrassAgainAndOnlyWhileAPlayerIsNear)
{
	// The variable holds back all growth, even after two seconds. It has to return to 0 before the
	// rounds below can grow anything.
	SetConsoleVariable(TEXT("qvt.BlockProcCliffActorFoliage"), TEXT("1"));
	AKRCliffActor* const Cliff = SpawnCliff(FTransform(FVector(-9000, -9000, 100)));
	Advance(2.0);
	EXPECT_FALSE(Cliff->HasGeneratedFoliage());
	SetConsoleVariable(TEXT("qvt.BlockProcCliffActorFoliage"), TEXT("0"));

	TArray<FTransform> First;
	for (int32 Round = 0; Round < 3; ++Round)
	{
		IKRSignificanceInterface::Execute_GainedSignificance(Cliff);
		// The first task is still running, or waits to be collected.
		IKRSignificanceInterface::Execute_LostSignificance(Cliff);
		EXPECT_FALSE(Cliff->FindComponentByClass<UGrassInstancedStaticMeshComponent>());
		IKRSignificanceInterface::Execute_GainedSignificance(Cliff);
		const TArray<FTransform> Grass = GrassOn(Cliff);
		First = Round == 0 ? Grass : First;
		ASSERT_EQ(Grass.Num(), First.Num());
		for (int32 Index = 0; Index < Grass.Num(); ++Index)
		{
			EXPECT_TRUE(Grass[Index].Equals(First[Index]));
		}
		IKRSignificanceInterface::Execute_LostSignificance(Cliff);
	}

	// The world ends while the task reads its copies. Another world keeps its own grass.
	IKRSignificanceInterface::Execute_GainedSignificance(Cliff);
	OpenCourse();
	EXPECT_FALSE(GrassOn(SpawnCliff(FTransform(FVector(-9000, -9000, 100)))).IsEmpty());
}
