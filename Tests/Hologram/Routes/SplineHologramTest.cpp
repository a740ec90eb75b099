/*
 * Checks that a spline hologram looks the same on a watching client, that its construct message
 * refuses unusable splines, and that the pathing grid finds paths which become splines.
 * SplineHologram spawns the hologram on a server; PathingGrid adds walls and a search between two
 * points. A search leaves its grid and path in the fixture, where the tests read them. The pole
 * height test needs only a trace and no world.
 */
#include "Components/BoxComponent.h"
#include "Engine/NetConnection.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRConstructHologramMessage.h"
#include "Hologram/KRHologramPathingGrid.h"
#include "Hologram/KRSplineBuilder.h"
#include "Hologram/KRSplineUtils.h"
#include "RouteTypes.h"
#include "WorldFixture.h"

namespace
{
	// The count is also the Z of each point, so splines of different counts share no location.
	// Three points lie at (0, 0, 3), (300.25, 200, 3) and (600.5, 0, 3).
	TArray<FSplinePointData> MakeZigzag(int32 NumPoints)
	{
		TArray<FSplinePointData> Points;
		for (int32 Index = 0; Index < NumPoints; ++Index)
		{
			Points.Emplace(FVector(Index * 300.25, Index % 2 * 200, NumPoints), FVector(100 + Index, 0, 5), FVector(200 + Index, 10, 0));
		}
		return Points;
	}

	// The counts are compared first and the loop ends at the first difference, so no index runs
	// past a shorter spline. Positions have a small tolerance, tangents have none.
	bool Shows(const ATestSplineHologram& Hologram, const TArray<FSplinePointData>& Points)
	{
		bool bSame = Hologram.mSplineComponent->GetNumberOfSplinePoints() == Points.Num();
		for (int32 Index = 0; bSame && Index < Points.Num(); ++Index)
		{
			const FSplinePoint Shown = Hologram.mSplineComponent->GetSplinePointAt(Index, ESplineCoordinateSpace::Local);
			bSame = Shown.Position.Equals(Points[Index].Location) && Shown.ArriveTangent == Points[Index].ArriveTangent
				&& Shown.LeaveTangent == Points[Index].LeaveTangent;
		}
		return bSame;
	}
}

class SplineHologram : public FWorldFixture
{
protected:
	FTestWorld& Server = OpenWorld(TEXT("/Game/Maps/Start"));
	ATestSplineHologram* Hologram = ATestSplineHologram::Spawn(Server);
};

TEST_F(SplineHologram, AWatchingClientSeesTheSameSplineAsItGrowsAndShrinks)
{
	EXPECT_EQ(Hologram->mSplineComponent->GetNumberOfSplinePoints(), 2);
	EXPECT_EQ(Hologram->ClearanceLengths.Num(), 1);

	Hologram->mBuildStep = ESplineHologramBuildStep::SHBS_AdjustPole;
	FTestWorld& Client = OpenClient(Server);
	ASSERT_TRUE(AdvanceUntil([&] { return FindActor<ATestSplineHologram>(Client) != nullptr; }, 5.0));
	const ATestSplineHologram* Watched = FindActor<ATestSplineHologram>(Client);

	for (const int32 NumPoints : { 5, 2, 9, 0, 3 })
	{
		const TArray<FSplinePointData> Points = MakeZigzag(NumPoints);
		Hologram->Show(Points);
		EXPECT_TRUE(Shows(*Hologram, Points)) << NumPoints;
		EXPECT_TRUE(AdvanceUntil([&] { return Shows(*Watched, Points); }, 5.0)) << NumPoints;
		EXPECT_EQ(Watched->ClearanceLengths.Last(), Hologram->mSplineComponent->GetSplineLength()) << NumPoints;
	}
	EXPECT_EQ(Watched->mBuildStep, ESplineHologramBuildStep::SHBS_AdjustPole);
}

TEST_F(SplineHologram, AMessageWithAnUnusableSplineFailsBeforeAnythingIsLaidOut)
{
	FTestWorld& Client = OpenClient(Server);
	ATestSplineHologram* Local = ATestSplineHologram::Spawn(Client);
	const FSplinePointData Origin(FVector::ZeroVector, FVector::ZeroVector);
	const FSplinePointData Remote(FVector(1e300, 0, 0), FVector::ZeroVector);
	// A spline needs two points, though they may coincide. 1e39 fits a double but is past the
	// largest float, about 3.4e38. Such values fail in a location or in either tangent, even when
	// both points share them.
	const std::pair<TArray<FSplinePointData>, bool> Cases[] = {
		{ MakeZigzag(4), true },
		{ { Origin, Origin }, true },
		{ {}, false },
		{ { Origin }, false },
		{ { Origin, FSplinePointData(FVector(1e39, 0, 0), FVector::ZeroVector) }, false },
		{ { Origin, FSplinePointData(FVector::ZeroVector, FVector(0, 1e300, 0)) }, false },
		{ { Origin, FSplinePointData(FVector::ZeroVector, FVector::ZeroVector, FVector(0, 1e300, 0)) }, false },
		{ { Remote, Remote }, false },
	};
	for (const auto& [Points, bValid] : Cases)
	{
		FConstructHologramMessage Message;
		// Set directly and not through Show, which would also update the local spline component
		// with unusable points.
		Local->mSplineData = Points;
		Local->WriteConstructMessage(Message, Client.GetPlayer()->GetNetConnection()->PackageMap);

		Hologram->ClearanceLengths.Reset();
		EXPECT_EQ(Hologram->ReadConstructMessage(Message, Server->GetFirstPlayerController()->GetNetConnection()->PackageMap), bValid);
		EXPECT_EQ(Hologram->ClearanceLengths.Num(), bValid ? 1 : 0);
		EXPECT_TRUE(bValid ? Shows(*Hologram, Points) : Hologram->mSplineData.Num() == 2 && Hologram->mSplineData[1].Location.IsZero());
	}
}

/** Searches high above the ground, from Start to End along X. */
class PathingGrid : public SplineHologram
{
protected:
	void AddWall(const FVector& Centre, const FVector& Extent)
	{
		UBoxComponent* Wall = NewObject<UBoxComponent>(Server->SpawnActor<AActor>());
		Wall->SetBoxExtent(Extent);
		Wall->SetCollisionProfileName(TEXT("BlockAll"));
		Wall->SetRelativeLocation(Centre);
		// Registered last, so that the collision is created with the size, profile and place set
		// above.
		Wall->RegisterComponent();
	}

	EGraphAStarResult Search()
	{
		// Each search starts from a new grid. The points must exist before their collision is
		// worked out, and the path search depends on both.
		Grid = FHologramPathingGrid(-FVector::ForwardVector, FVector::RightVector, Start, End, Hologram);
		Grid.InitializeGridPoints();
		Grid.CalculateGridNodeCollision();
		return Grid.GetHologramPath(Start, End, -FVector::ForwardVector, Path);
	}

	const FVector Start = FVector(0, 0, 20000);
	FVector End = Start + FVector(800, 0, 0);
	FHologramPathingGrid Grid;
	TArray<FHologramAStarNode> Path;
};

TEST_F(PathingGrid, APathGoesRoundAWallAndFailsWhenTheGoalIsWalledIn)
{
	// The wall covers Y from -2220 to 220, so the cells at 0, 100 and 200 are blocked and 300 is
	// free. It reaches 2000 up and down, while 13 cells, 100 apart, span just 1200.
	AddWall(Start + FVector(400, -1000, 0), FVector(20, 1220, 2000));
	ASSERT_EQ(Search(), SearchSuccess);
	EXPECT_EQ(Grid.mGridSize, FVector(13, 13, 13));
	ASSERT_EQ(Path.Num(), 15) << "eight steps along X, three aside and three back";
	EXPECT_TRUE(Path[0].mPathingPoint->mWorldLocation.Equals(Start));
	EXPECT_TRUE(Path.Last().mPathingPoint->mWorldLocation.Equals(End));
	// Four steps along X and three aside lead here, in whatever order they are taken.
	EXPECT_TRUE(Path[7].mPathingPoint->mWorldLocation.Equals(Start + FVector(400, 300, 0)));

	AddWall(End, FVector(220));
	EXPECT_EQ(Search(), GoalUnreachable);
	EXPECT_TRUE(Path.IsEmpty());
}

TEST_F(PathingGrid, IndicesGrowTowardsALowerEndAndALocationOutsideGivesTheFirstCell)
{
	End.Z -= 1000;
	ASSERT_EQ(Search(), SearchSuccess);
	EXPECT_EQ(Grid.mGridSize.Z, 21);
	// The grid faces along -X, so 800 towards +X is -8 cells, while 1000 downwards is +10 cells in
	// Z.
	EXPECT_EQ(Grid.mEndGridIndex - Grid.mStartGridIndex, FVector(-8, 0, 10));

	const FLogLines Log;
	EXPECT_EQ(Grid.GetPathPointForWorldLocation(FVector::ZeroVector), &Grid.mGridPoints[0][0][0]);
	EXPECT_TRUE(Log.Contains(TEXT("Invalid Grid Index")));
}

TEST_F(PathingGrid, ASplineAlongAPathStopsShortOfEachCorner)
{
	Hologram->SetActorLocation(Start);
	TArray<FHologramPathingPoint> Cells;
	for (const FVector& Offset : { FVector(0), FVector(100, 0, 0), FVector(200, 0, 0), FVector(200, 100, 0), FVector(200, 200, 0), FVector(200, 300, 0) })
	{
		Cells.Emplace(Start + Offset, FVector::ZeroVector, nullptr);
	}

	TArray<FSplinePointData> Points;
	FSplineBuilder Builder(Points);
	for (FHologramPathingPoint& Cell : Cells)
	{
		Path.Emplace(&Cell);
		// Start drops the points of the previous, shorter path. One cell fails, two succeed
		// without adding a point, and three or more add some.
		Builder.Start(FVector::ZeroVector, FVector::ForwardVector);
		EXPECT_EQ(FSplineUtils::BuildPathDataDefinedSpline(Builder, Path, 30.f, FVector::ForwardVector, FVector::ZeroVector, Hologram), Path.Num() >= 2);
		EXPECT_EQ(Points.Num() > 1, Path.Num() > 2);
	}

	// Relative to the hologram, the corner at (200, 0, 0) gets a point 30 before it and one 30
	// after it. The last point is 30 short of the second to last cell.
	const TArray<FVector> Expected = { FVector(0), FVector(30, 0, 0), FVector(170, 0, 0), FVector(200, 30, 0), FVector(200, 170, 0) };
	ASSERT_EQ(Points.Num(), Expected.Num());
	for (int32 Index = 0; Index < Expected.Num(); ++Index)
	{
		EXPECT_TRUE(Points[Index].Location.Equals(Expected[Index])) << Index;
	}
}

TEST(PoleHeight, FollowsThePitchOfTheAimAndTheOffsetItsYaw)
{
	const FVector Rising(1000, 0, 200);
	// The height is the aim's rise at the foot's horizontal distance, less the foot's own: a slope
	// of 0.2 over 500 gives 100. The offset grows with the yaw from aim to foot: at distance 500,
	// 20 degrees give 49.09 and 90 give 220.89. A vertical aim or a foot almost below the start
	// gives zero for both.
	const struct
	{
		FVector Aim, Foot;
		float Height, Offset;
	} Cases[] = {
		{ { 1000, 0, 0 }, { 500, 0, -170 }, 170.f, 0.f },
		{ Rising, { 500, 0, 0 }, 100.f, 0.f },
		{ Rising.RotateAngleAxis(-20, FVector::UpVector), { 500, 0, 0 }, 100.f, 49.09f },
		{ Rising, { -500, 0, 0 }, 100.f, -441.79f },
		{ Rising, { 0, 500, -170 }, 0.f, 220.89f },
		{ { 0, 0, 1000 }, { 500, 0, -170 }, 0.f, 0.f },
		{ Rising, { 0.5, 0, -170 }, 0.f, 0.f },
	};
	for (const auto& Case : Cases)
	{
		FHitResult Hit;
		Hit.TraceStart = FVector(40, 50, 60);
		Hit.TraceEnd = Hit.TraceStart + Case.Aim;
		// Starts at 1, so a case that expects zero fails unless the function writes the offset.
		float Offset = 1.f;
		EXPECT_NEAR(FHologramHelpers::CalcPoleHeightAndHorisontalOffset(Offset, Hit, Hit.TraceStart + Case.Foot), Case.Height, 0.01) << &Case - Cases;
		EXPECT_NEAR(Offset, Case.Offset, 0.1) << &Case - Cases;
	}
}
