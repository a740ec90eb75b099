/*
 * Builds a floor of lightweight slabs, finds a path across it, and then checks that the path stays
 * valid while instances are replaced by temporaries.
 */
#include "Lightweights.h"
#include "NavigationFixture.h"

class FactoryFloors : public FNavigationFixture
{};

TEST_F(FactoryFloors, LightweightBuildingsAreGroundAndStaySoAsTemporaries)
{
	FTestWorld& World = Open(TEXT("/Game/Maps/Start"));
	const FVector Corner(0, 0, 1000);
	for (int32 Index = 0; Index < 9; ++Index)
	{
		// Lays three rows of three, 800 apart: Index 5 lands at (1600, 800).
		BuildLightweight(World, TEXT("Slab"), Site + Corner + FVector(800 * (Index % 3), 800 * (Index / 3), 0));
	}
	Invoke(World, FVector(800, 800, 0), 1500.f);
	FNavLocation Ground;
	ASSERT_TRUE(Mesh(World).ProjectPoint(Site + Corner + FVector(800, 800, 0), Ground, FVector(50, 50, 300)));
	const FVector Start = Ground.Location - Site;
	const FNavPathSharedPtr Path = FindPath(World, Start, Start + FVector(700, 700, 0)).Path;
	ASSERT_TRUE(Path);
	EXPECT_FALSE(Path->IsPartial());

	AActor* const Player = LightweightsOf(World).AddInstanceConverterInstigator(3000.f, nullptr, FTransform(Site + Corner));
	Advance(1.0);
	// Without at least one temporary, the check of the path below would prove nothing.
	EXPECT_GT(LightweightsOf(World).GetNumTemporaries(), 0);
	FinishBuilding(World);
	EXPECT_TRUE(Path->IsUpToDate()) << "Nothing has changed for those who walk there.";
	Player->Destroy();
}
