/*
 * These tests hold a building piece as a hologram, aim it at a target, and compare where it lands,
 * how it is turned and why it is refused with expected values. Hold makes the hologram, HitOn
 * turns a point and a normal into a hit, Aim hands that over, and ReasonsOf reads the verdict as
 * text. Settings such as scroll, guidelines and mode must be made before the aim they are to
 * affect. In the tests that zoop, a first click holds the piece in place, and AimThrough then
 * decides how far the row reaches. Most expectations come from tables, with positions given
 * relative to a target or to the hologram, so that the turn of the target doesn't matter.
 */
#include "ArchitectureFixture.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableLadder.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Hologram/KRFoundationHologram.h"
#include "Hologram/KRLadderHologram.h"
#include "Hologram/KRPillarHologram.h"
#include "Hologram/KRRoadHologram.h"
#include "Hologram/KRWallHologram.h"
#include "Tracks.h"

namespace
{
	class Placing : public FArchitectureFixture
	{
	public:
		// Gun is read only after Equip has run for the joined player, so the two statements must
		// keep their order.
		Placing()
		{
			Equip(Server.Join(TEXT("?Name=Ada")));
			Hand = Gun;
		}

		// CastChecked stops the program if nothing is held or if the hologram is of another kind,
		// so call this only while a factory building piece is in hand.
		FIntVector Zoop() const { return CastChecked<AKRFactoryBuildingHologram>(Gun->GetHologram())->GetDesiredZoop(); }
	};

	// Unit axes, used both for normals relative to a target and for directions in the world. Scale
	// them to get distances, as in Up * 2000.
	const FVector Front(1, 0, 0), Right(0, 1, 0), Up(0, 0, 1);

	/** All places and angles are relative to the target. */
	struct FSnapCase
	{
		const TCHAR* Piece;
		const TCHAR* Target;
		// Small differences here choose between results. On the top of a slab, 190 from the centre
		// stacks the new slab on it, whereas 210 puts it beside the front edge.
		FVector Aim;
		FVector Normal;
		// This is the piece's origin, which lies in the centre of a slab but at the foot of a
		// wall. On a slab whose top is at 50, another slab therefore lies at 100 and a wall at 50.
		FVector Location;
		// The expected turn of the piece in degrees, after the scroll has been rounded and the
		// snap has added its own turn.
		double Yaw = 0;
		// The raw scroll, which is rounded to the steps the piece allows: a slab beside a slab
		// takes 40 as 0 and 50 as 90, while a wall still takes 80 as 0. A free step is finer, as
		// when a fence takes 20 as 15.
		int32 Scroll = 0;
		// Guidelines can change the result of the same aim. At 30 above the centre of a slab's
		// front face, the new slab goes on top without them and beside the slab with them.
		bool bGuidelines = false;
	};

	// clang-format off
	const FSnapCase SnapCases[] = {
		{ TEXT("Slab"), TEXT("Slab"), { 190, 30, 50 }, Up, { 0, 0, 100 } },
		{ TEXT("Slab"), TEXT("Slab"), { 210, 30, 50 }, Up, { 800, 0, 0 }, 0, 40 },
		{ TEXT("Slab"), TEXT("Slab"), { -30, -300, 50 }, Up, { 0, -800, 0 }, 90, 50 },
		{ TEXT("Slab"), TEXT("Slab"), { -300, -30, 50 }, Up, { -800, 0, 0 } },
		{ TEXT("Slab"), TEXT("Slab"), { 310, 30, 50 }, Up, { 300, 0, 100 }, 15, 17, true },
		{ TEXT("Slab"), TEXT("Slab"), { 400, 20, 30 }, Front, { 0, 0, 100 } },
		{ TEXT("Slab"), TEXT("Slab"), { 400, 20, 20 }, Front, { 800, 0, 0 } },
		{ TEXT("Slab"), TEXT("Slab"), { 400, 20, 30 }, Front, { 800, 0, 0 }, 0, 17, true },
		{ TEXT("Slab"), TEXT("Slab"), { 0, 60, -50 }, -Up, { 0, 0, -100 } },
		{ TEXT("Slab"), TEXT("SolidBlock"), { 400, 20, 50 }, Front, { 800, 0, 150 } },
		{ TEXT("Slab"), TEXT("SolidBlock"), { 400, 20, -50 }, Front, { 800, 0, -150 } },
		{ TEXT("HalfSlab"), TEXT("Slab"), { 400, 130, 10 }, Front, { 800, 200, 0 } },
		{ TEXT("HalfSlab"), TEXT("Slab"), { 400, 90, 10 }, Front, { 600, 0, 0 }, 90, 90 },
		{ TEXT("HalfSlab"), TEXT("Slab"), { 20, 400, 30 }, Right, { 0, 200, 100 } },
		{ TEXT("Slab"), TEXT("Ramp"), { 400, 20, -20 }, Front, { 800, 0, -150 } },
		{ TEXT("Ramp"), TEXT("Slab"), { 300, 20, 50 }, Up, { 800, 0, -50 } },
		{ TEXT("Ramp"), TEXT("Slab"), { 300, 20, 50 }, Up, { 800, 0, 150 }, 180, 180 },
		{ TEXT("Slab"), TEXT("Wall"), { 25, 100, 290 }, Front, { 400, 0, 350 } },
		{ TEXT("HalfSlab"), TEXT("Wall"), { -25, 350, 270 }, -Front, { -400, 200, -50 } },
		{ TEXT("Slab"), TEXT("LeaningWall"), { 380, 0, 380 }, -Front, { 800, 0, 350 } },
		{ TEXT("Slab"), TEXT("Walkway"), { 150, 120, 10 }, Up, { 600, 200, -50 } },
		{ TEXT("Slab"), TEXT("RisingWalkway"), { 150, 10, 90 }, Up, { 600, 0, 50 } },
		{ TEXT("Slab"), TEXT("Stair"), { 400, 20, 0 }, Front, { 800, 0, 150 } },
		{ TEXT("Slab"), TEXT("Stair"), { 20, 400, 0 }, Right, { 0, 800, 100 } },
		{ TEXT("Slab"), TEXT("CornerWall"), { 100, -60, 200 }, Front, { 600, 200, 350 } },
		{ TEXT("Slab"), TEXT("SupportPillar"), { 10, 10, 200 }, Up, { 0, 0, 250 }, 180 },

		{ TEXT("Wall"), TEXT("Slab"), { 300, 20, 50 }, Up, { 400, 0, 50 }, 0, 80 },
		{ TEXT("Wall"), TEXT("Slab"), { 20, -400, -20 }, -Right, { 0, -400, -350 }, 90, 100 },
		{ TEXT("LeaningWall"), TEXT("Slab"), { 400, 20, -20 }, Front, { 0, 0, -350 } },
		{ TEXT("Wall"), TEXT("GreatSlab"), { 100, 500, 50 }, Up, { 0, 400, 50 }, 180 },
		{ TEXT("Wall"), TEXT("GreatSlab"), { -500, 800, 20 }, Right, { -400, 800, 50 }, 90 },
		{ TEXT("Wall"), TEXT("Wall"), { 25, 230, 300 }, Front, { 0, 0, 400 } },
		{ TEXT("Wall"), TEXT("Wall"), { 25, 0, 100 }, Front, { 0, 0, -400 } },
		{ TEXT("Wall"), TEXT("Wall"), { 25, -250, 100 }, Front, { 0, -800, 0 }, 180, 180 },
		{ TEXT("Fence"), TEXT("Wall"), { 25, 230, 300 }, Front, { 0, 200, 400 }, 15, 20 },
		{ TEXT("RampWall"), TEXT("RampWall"), { 25, 100, 100 }, Front, { 0, 800, 200 } },
		{ TEXT("Wall"), TEXT("Ramp"), { -400, 20, 0 }, -Front, { -400, 0, 100 } },
		{ TEXT("Wall"), TEXT("Ramp"), { 20, -400, 0 }, -Right, { 0, -400, -100 }, 90 },
		{ TEXT("LeaningWall"), TEXT("Ramp"), { 20, 400, 0 }, Right, { 400, 800, -100 }, 180 },
		{ TEXT("Wall"), TEXT("SupportPillar"), { 100, 10, -180 }, Front, { 100, 0, -600 }, 0, 180 },
		{ TEXT("Wall"), TEXT("CornerWall"), { 100, -50, 200 }, Front, { 600, -200, 0 }, 90 },
		{ TEXT("LeaningWall"), TEXT("CornerWall"), { 50, 100, 200 }, Right, { -200, 600, 0 } },

		{ TEXT("CornerWall"), TEXT("Slab"), { 300, 200, 50 }, Up, { 0, 0, 50 }, 90, 90 },
		{ TEXT("CornerWall"), TEXT("HalfSlab"), { 30, -200, 0 }, -Right, { 0, -400, -50 } },
		{ TEXT("CornerWall"), TEXT("Slab"), { 30, 20, -50 }, -Up, { 0, 0, -450 } },
		{ TEXT("CornerWall"), TEXT("Ramp"), { -400, 20, 50 }, -Front, { -600, 0, 100 } },
		{ TEXT("CornerWall"), TEXT("Ramp"), { -400, 20, -50 }, -Front, { -600, 0, -100 } },
		{ TEXT("CornerWall"), TEXT("Wall"), { 25, 0, 300 }, Front, { 200, 0, 400 }, 180 },
		{ TEXT("CornerWall"), TEXT("LeaningWall"), { 100, 300, 100 }, Front, { 200, 600, 0 } },
		{ TEXT("CornerWall"), TEXT("LeaningWall"), { 100, -300, 100 }, Front, { 200, -600, 0 }, -90 },
		{ TEXT("CornerWall"), TEXT("LeaningWall"), { 350, 300, 350 }, Front, { 600, 0, 400 } },
		{ TEXT("CornerWall"), TEXT("CornerWall"), { 100, 0, 100 }, Front, { 400, 0, 0 }, 90 },

		{ TEXT("Walkway"), TEXT("SolidBlock"), { 310, 350, 200 }, Up, { 400, 600, 200 } },
		{ TEXT("Walkway"), TEXT("SolidBlock"), { 400, 30, -10 }, Front, { 600, 0, -200 } },
		{ TEXT("Walkway"), TEXT("Ramp"), { 100, 400, 10 }, Right, { 600, 400, 100 } },
		{ TEXT("Walkway"), TEXT("Wall"), { -25, 130, 300 }, -Front, { -200, 200, 400 } },
		{ TEXT("Walkway"), TEXT("LeaningWall"), { 300, 0, 300 }, -Front, { 600, 0, 400 } },
		{ TEXT("Walkway"), TEXT("Walkway"), { 180, 20, 10 }, Up, { 400, 0, 0 } },
		{ TEXT("RisingWalkway"), TEXT("Slab"), { 300, 20, 50 }, Up, { 600, 0, 50 } },
		{ TEXT("RisingWalkway"), TEXT("Slab"), { 300, 20, 50 }, Up, { 600, 0, -50 }, 90, 90 },

		{ TEXT("Stair"), TEXT("Slab"), { 300, 200, 50 }, Up, { 0, 0, 250 }, 90, 90 },
		{ TEXT("Ladder"), TEXT("Wall"), { 25, 130, 260 }, Front, { 50, 100, 300 } },
		{ TEXT("Ladder"), TEXT("Slab"), { 130, 400, 10 }, Right, { 100, 410, -50 }, 90 },
		{ TEXT("Ladder"), TEXT("Slab"), { 130, 20, -50 }, -Up, { 100, 0, -150 }, -90, -90 },
		{ TEXT("Ladder"), TEXT("Ladder"), { 5, 0, 35 }, Front, { 0, 0, -100 } },
		{ TEXT("Ladder"), TEXT("Ladder"), { 5, 0, 45 }, Front, { 0, 0, 100 } },
		{ TEXT("Pillar"), TEXT("Slab"), { 130, 20, 50 }, Up, { 100, 0, 250 }, 90, 90 },
		{ TEXT("SupportPillar"), TEXT("Slab"), { 130, 20, -50 }, -Up, { 100, 0, -250 } },
		{ TEXT("Pillar"), TEXT("SupportPillar"), { 100, 0, 110 }, Front, { 0, 0, 400 }, 180 },
	};
	// clang-format on
}

TEST_F(Placing, EachPieceSnapsToEachKindOfTargetHoweverThatIsTurned)
{
	// Declared outside both loops, so the height goes on rising through all three turns and no
	// target is erected where an earlier one was.
	FVector Place = Aloft;
	for (const double Yaw : { 0.0, 30.0, -170.0 })
	{
		for (const FSnapCase& Case : SnapCases)
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(*FString::Printf(TEXT("%s at %s of %s, turned by %f"), Case.Piece, *Case.Aim.ToString(), Case.Target, Yaw)));
			// The addition happens inside the argument, so the first target already stands 1500
			// above Aloft. The distance keeps a piece from meeting the targets of other cases.
			AKRBuildable* const Target = Erect(Case.Target, Place += FVector(0, 0, 1500), Yaw);
			AKRBuildableHologram* const Hologram = Hold(Case.Piece);
			// Scroll and guidelines are set even when they are 0 and false, so that a case depends
			// on its own row alone, and before the aim, which computes the snap from them.
			Hologram->SetScrollRotateValue(Case.Scroll);
			Hologram->SetSnapToGuideLines(Case.bGuidelines);
			Aim(HitOn(Target, Case.Aim, Case.Normal));

			// Expressed in the target's space, one row of the table holds for all three turns.
			const FTransform Relative = Hologram->GetActorTransform().GetRelativeTransform(Target->GetActorTransform());
			EXPECT_EQ(Hologram->GetSnappedBuilding(), Target);
			EXPECT_TRUE(IsNear(Relative.GetLocation(), Case.Location));
			// Comparing directions instead of angles makes -180 and 180 equal. The factor of 100
			// makes errors visible to a comparison meant for distances: one degree moves the tip
			// of the vector by about 1.7.
			EXPECT_TRUE(IsNear(Relative.GetUnitAxis(EAxis::X) * 100, FRotator(0, Case.Yaw, 0).Vector() * 100));
			EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));
		}
	}
}

TEST_F(Placing, APieceWithoutAFittingTargetIsRefusedIfItMustSnap)
{
	// The deck is erected while the table is being filled, so it stands before the first case
	// runs. An empty text means that the piece may stand free.
	const std::tuple<const TCHAR*, AKRBuildable*, FVector, const TCHAR*> Cases[] = {
		{ TEXT("Wall"), nullptr, Site, TEXT("MustSnap") },
		{ TEXT("Walkway"), nullptr, Site, TEXT("MustSnap") },
		{ TEXT("Stair"), nullptr, Site, TEXT("MustSnap") },
		{ TEXT("Fence"), nullptr, Site, TEXT("") },
		{ TEXT("Slab"), nullptr, Site, TEXT("") },
		{ TEXT("Pillar"), Erect(TEXT("PileDeck"), Aloft), FVector(0, 0, -200), TEXT("InvalidPlacement") },
	};
	for (const auto& [Piece, Target, Point, Reasons] : Cases)
	{
		const AKRHologram* const Hologram = Hold(Piece);
		// Without a target the point is a place in the world and the surface faces up. With one,
		// the point is relative to it and the piece is aimed at its underside.
		Aim(HitOn(Target, Point, Target ? -Up : Up));
		EXPECT_EQ(ReasonsOf(Hologram), Reasons) << TCHAR_TO_UTF8(Piece);
	}
}

TEST_F(Placing, AFoundationFindsALightweightNeighbourWithoutAnActorOrElseTheWorldGrid)
{
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 0, 50));
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 800, 50));
	AKRBuildableHologram* const Hologram = Hold(TEXT("SolidBlock"));
	// The point lies 100 beyond the front edge of the second slab, whose centre is at 800 to the
	// right and which begins at 400.
	Gun->AimAt(Site + FVector(500, 450, 0));
	// The slab's top is at 50 + 50 = 100. The block is 400 high, so its centre must be at 100 -
	// 200 = -100.
	EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Site + FVector(800, 800, -100))) << "The top faces are level, although the aim is low.";

	Hold(TEXT("Slab"))->SetSnapToGuideLines(true);
	Aim(HitOn(nullptr, FVector(8390, 7590, 37), Up));
	// With no neighbour, the place is rounded to multiples of 800: 8390 / 800 is 10.49 and gives
	// 8000, 7590 / 800 is 9.49 and gives 7200. The centre at 50 puts the bottom of the slab at 0.
	EXPECT_TRUE(IsNear(Gun->GetHologram()->GetActorLocation(), FVector(8000, 7200, 50)));
}

TEST_F(Placing, AFoundationPassesOverExcludedSides)
{
	// Each letter is an excluded side. The hit lies a little to the left of the front.
	const std::pair<FString, FVector> Cases[] = { { TEXT(""), Front }, { TEXT("F"), -Right }, { TEXT("FL"), -Front }, { TEXT("FLB"), Right },
		{ TEXT("FLBR"), FVector::ZeroVector } };
	// The order isn't simply by distance. With front and left excluded the back is expected,
	// although the right edge is only 500 from the hit and the back edge 800. With all four
	// excluded the result is a zero vector, which callers must be ready for.
	for (const auto& [Sides, Expected] : Cases)
	{
		FFoundationSideSelectionFlags Excluded;
		Excluded.Front = Sides.Contains(TEXT("F"));
		Excluded.Left = Sides.Contains(TEXT("L"));
		Excluded.Back = Sides.Contains(TEXT("B"));
		Excluded.Right = Sides.Contains(TEXT("R"));
		for (const FRotator Turn : { FRotator(0, 0, 0), FRotator(0, -175, 0) })
		{
			const FVector Edge = AKRFactoryBuildingHologram::GetFloorEdgeDirection(Site, Turn, Site + Turn.RotateVector(FVector(400, -100, 0)), Excluded);
			// The function answers in world space, so the turn is taken out again before the
			// comparison.
			EXPECT_TRUE(IsNear(Turn.UnrotateVector(Edge), Expected)) << TCHAR_TO_UTF8(*Sides);
		}
	}

	auto* const Closed = CastChecked<AKRBuildableFoundation>(Erect(TEXT("SolidSlab"), Aloft));
	// This changes the one building, not its class. The flags cover the top as well, which is why
	// the first attempt on the top face must fail.
	Closed->mDisableSnapOn = FFoundationSideSelectionFlags::AllEdges;
	AKRHologram* const Hologram = Hold(TEXT("Slab"));
	EXPECT_FALSE(Hologram->TrySnapToActor(HitOn(Closed, FVector(50, 0, 50), Up)));
	// Opening the top leaves the sides closed, as the last attempt on the front face shows.
	Closed->mDisableSnapOn.Top = false;
	EXPECT_TRUE(Hologram->TrySnapToActor(HitOn(Closed, FVector(50, 0, 50), Up)));
	EXPECT_FALSE(Hologram->TrySnapToActor(HitOn(Closed, FVector(400, 0, 0), Front)));
}

TEST_F(Placing, PiecesStayOnTheGridOfADesigner)
{
	// The designer is turned by 30 degrees, so a piece that followed the world grid would miss the
	// expected places.
	AKRBuildable* const Designer = Put(TEXT("/Tests/Hologram/Build_DraftingFloor"), Aloft, FRotator(0, 30, 0));
	const std::tuple<const TCHAR*, bool, FVector, FVector> Cases[] = {
		{ TEXT("Slab"), true, { 350, 350, 0 }, { 400, 0, 50 } },
		{ TEXT("Slab"), true, { -900, -900, 0 }, { -1200, -800, 50 } },
		{ TEXT("HalfSlab"), false, { 1590, 1990, 0 }, { 1200, 1800, 50 } },
		{ TEXT("CornerWall"), true, { 10, 130, 0 }, { 200, 0, 0 } },
		{ TEXT("Walkway"), false, { 140, -1990, 0 }, { 100, -1800, 0 } },
		{ TEXT("Wall"), false, { 700, 100, 0 }, { 800, 0, 0 } },
	};
	// The grid depends on the size of the piece and holds with guidelines on or off. A half slab,
	// 800 by 400, has its centres at 400 plus multiples of 800 along X: 1590 is 390 away from 1200
	// but 410 from 2000, so it goes to 1200.
	for (const auto& [Piece, bGuidelines, Point, Expected] : Cases)
	{
		AKRHologram* const Hologram = Hold(Piece);
		Hologram->SetSnapToGuideLines(bGuidelines);
		Aim(HitOn(Designer, Point, Up));
		EXPECT_TRUE(IsNear(Designer->GetActorTransform().InverseTransformPosition(Hologram->GetActorLocation()), Expected)) << TCHAR_TO_UTF8(Piece);
	}
}

TEST_F(Placing, TheSamePieceIsNotBuiltTwiceEvenIfItHasNoActor)
{
	// A piece counts as the same if the turn maps its shape onto itself: a square slab at 90
	// degrees, a half slab only at 180, a ramp at neither, since it would rise the other way. A
	// plain and a glazed wall count as the same, a ramp wall doesn't.
	const std::tuple<const TCHAR*, const TCHAR*, double, bool> Cases[] = {
		{ TEXT("Slab"), TEXT("Slab"), 90, true },
		{ TEXT("Slab"), TEXT("Slab"), 45, false },
		{ TEXT("HalfSlab"), TEXT("HalfSlab"), 180, true },
		{ TEXT("HalfSlab"), TEXT("HalfSlab"), 90, false },
		{ TEXT("PileDeck"), TEXT("Slab"), 0, false },
		{ TEXT("Ramp"), TEXT("Ramp"), 0, true },
		{ TEXT("Ramp"), TEXT("Ramp"), 180, false },
		{ TEXT("Wall"), TEXT("GlazedWall"), 180, true },
		{ TEXT("GlazedWall"), TEXT("GlazedWall"), 180, true },
		{ TEXT("GlazedWall"), TEXT("GlazedWall"), 90, false },
		{ TEXT("Wall"), TEXT("RampWall"), 0, false },
		{ TEXT("Stair"), TEXT("Stair"), 0, true },
		{ TEXT("Stair"), TEXT("Stair"), 180, false },
		{ TEXT("SupportPillar"), TEXT("SupportPillar"), 180, true },
		{ TEXT("SupportPillar"), TEXT("SupportPillar"), 90, false },
	};
	FVector Place = Aloft;
	for (const auto& [Piece, Standing, Yaw, bIsIdentical] : Cases)
	{
		BuildLightweight(Server, Standing, Place += FVector(0, 0, 3000));
		AKRHologram* const Hologram = Hold(Piece);
		// Nothing is aimed at here. The hologram is shown and moved directly, so the overlap is
		// exact and no snap can shift it.
		Hologram->SetActorHiddenInGame(false);
		Hologram->SetActorLocationAndRotation(Place, FRotator(0, Yaw, 0));
		Hologram->ValidatePlacementAndCost(Gun->GetBuilderInventory());
		// Only this reason is looked for, because a wall or stair without a target can be refused
		// for other reasons too, such as MustSnap.
		EXPECT_EQ(ReasonsOf(Hologram).Contains(TEXT("Identical")), bIsIdentical) << TCHAR_TO_UTF8(Piece) << " turned by " << Yaw;
	}
}

TEST_F(Placing, TheAimSetsTheZoopWithinItsLimits)
{
	AKRBuildable* const Floor = Erect(TEXT("Slab"), Aloft, 30);
	// Eye positions: from above for rows along the floor, from the front for rows that go sideways
	// or up.
	const FVector Above(0, 0, 2000), Before(3000, 0, 100);

	// Each piece is snapped to the front of the floor. The aim and the eye are in the hologram's space.
	const std::tuple<const TCHAR*, const TCHAR*, FVector, FVector, FIntVector> Cases[] = {
		{ TEXT("Slab"), TEXT("Zoop"), { 1920, 880, 0 }, Above, { 2, 0, 0 } },
		{ TEXT("Slab"), TEXT("Zoop"), { 20000, 0, 0 }, Above, { 9, 0, 0 } },
		{ TEXT("Slab"), TEXT("Zoop"), { -4000, -900, 0 }, Above, { 0, -1, 0 } },
		{ TEXT("Slab"), TEXT("Zoop"), { 2400, 400, 10 }, { 0, 3000, 20 }, { 3, 0, 0 } },
		{ TEXT("Slab"), TEXT("VerticalZoop"), { 0, 0, 290 }, Before, { 0, 0, 3 } },
		{ TEXT("Slab"), TEXT("VerticalZoop"), { 0, 0, -160 }, Before, { 0, 0, -2 } },
		{ TEXT("Ramp"), TEXT("Zoop"), { 2400, -1600, -600 }, Above, { 3, -2, 0 } },
		{ TEXT("Wall"), TEXT("Zoop"), { 0, -1300, 410 }, Before, { 0, -2, 1 } },
		{ TEXT("Wall"), TEXT("Zoop"), { 0, 390, -10 }, Before, { 0, 0, -1 } },
		{ TEXT("RampWall"), TEXT("Zoop"), { 0, 1600, 900 }, Before, { 0, 2, 0 } },
		{ TEXT("Fence"), TEXT("Zoop"), { 0, 810, 900 }, Before, { 0, 2, 0 } },
		{ TEXT("Walkway"), TEXT("Zoop"), { 900, 700, 0 }, Above, { 0, 2, 0 } },
		{ TEXT("RisingWalkway"), TEXT("Zoop"), { 1200, 400, 300 }, Above, { 3, 0, 0 } },
		{ TEXT("Walkway"), TEXT("Zoop"), { 3000, 0, 100 }, { 0, 0, 100 }, { 9, 0, 0 } },
	};
	// A row is counted in sizes of the piece, up to 9. A slab aimed at (1920, 880) gets 1920 / 800
	// = 2.4, so 2, along the longer way only, while ramps and walls take two axes at once. Aiming
	// back over the floor it is snapped to yields nothing on that axis.
	for (const auto& [Piece, Mode, Point, Eye, Expected] : Cases)
	{
		const AKRHologram* const Hologram = Hold(Piece, Mode);
		Aim(HitOn(Floor, FVector(300, 20, 50), Up));
		// Taken before the click, because the aims below are given in this frame and the hologram
		// must still be in it after the zoop.
		const FTransform Fixed = Hologram->GetActorTransform();
		// The first click only holds the piece in place and returns false. If it returned true,
		// the rest of the case would make no sense, so the test ends there.
		ASSERT_FALSE(Click());
		AimThrough(Fixed.TransformPosition(Point), Fixed.TransformPosition(Eye));
		// A wall's origin is at its foot, so heights are rounded down: 410 gives 1 and -10 gives
		// -1. In the last case the sight runs level 100 above the walkway and never meets its
		// plane, so the row takes the full 9 rather than 3000 / 400.
		EXPECT_EQ(Zoop().ToString(), Expected.ToString()) << TCHAR_TO_UTF8(Piece);
		EXPECT_TRUE(Hologram->GetActorTransform().Equals(Fixed));
		EXPECT_TRUE(Click());

		// Leaving the zoop mode must clear the row already chosen, otherwise the next click would
		// build it.
		SetMode(TEXT("Default"));
		EXPECT_TRUE(Zoop().IsZero());
		EXPECT_TRUE(Click()) << "A click in the default mode never zoops.";
	}
}

TEST_F(Placing, ARowIsRefusedIfItsFarEndStandsAlready)
{
	BuildLightweight(Server, TEXT("Slab"), Aloft + FVector(6400, 0, 0));
	const AKRHologram* const Hologram = Hold(TEXT("Slab"), TEXT("Zoop"));
	Aim(HitOn(nullptr, Aloft, Up));
	Click();
	// 5600 is seven slabs further, so the last one ends up next to the standing slab and only
	// touches it.
	AimThrough(Aloft + FVector(5600, 0, 0), Aloft + Up * 2000);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));
	// 6400 is eight slabs further, still within the limit of 9, and puts the last one exactly
	// where a slab stands.
	AimThrough(Aloft + FVector(6400, 0, 0), Aloft + Up * 2000);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT("IdenticalOverlappingBuildable"));
}

TEST_F(Placing, AZoopKeepsItsLightweightTargetWhenTheTemporaryIsCulled)
{
	BuildLightweight(Server, TEXT("GreatSlab"), Aloft + FVector(6400, 0, 0));
	const AKRBuildableHologram* const Hologram = Hold(TEXT("GreatSlab"), TEXT("Zoop"));
	// Snapped to the front of a slab 1600 wide, the hologram starts at 1600 from Aloft.
	Aim(HitOn(Erect(TEXT("GreatSlab"), Aloft), FVector(800, 0, 0), Front));
	Click();

	// The far slab was built first, so index 1 is the one at Aloft, to which the hologram is
	// snapped. Its temporary is removed after the click, while the snap is still needed.
	LightweightsOf(Server).RemoveTemporaryBuildableForInstanceIndex(ArchitectureClass(TEXT("GreatSlab")), 1);
	AimThrough(Aloft + FVector(6400, 0, 0), Aloft + FVector(1600, 0, 2000));
	// The place is compared and not the pointer, since the actor that stood for the slab at the
	// time of the snap has been removed.
	EXPECT_TRUE(IsNear(Hologram->GetSnappedBuilding()->GetActorLocation(), Aloft));
	EXPECT_EQ(ReasonsOf(Hologram), TEXT("IdenticalOverlappingBuildable"));
}

TEST_F(Placing, ALadderGrowsUpwardsAndMovesWhenItIsDraggedDown)
{
	AKRBuildable* const Floor = Erect(TEXT("Slab"), Aloft);
	// A segment is 100 high. An aim at 250 needs 3 segments. At -250 the foot goes down to -300
	// and 4 segments reach back up to 100, so the first one stays covered. The limit of 20 gives a
	// move of -1900 for the same reason. On the top or underside of the floor the ladder can't
	// grow into it and keeps one segment.
	const std::tuple<FVector, double, int32, double> Cases[] = { { Front, 250, 3, 0 }, { Front, -250, 4, -300 }, { Front, -9000, 20, -1900 },
		{ Up, -250, 1, 0 }, { -Up, 250, 1, 0 } };
	for (const auto& [Face, Height, Segments, Move] : Cases)
	{
		const AKRLadderHologram* const Hologram = Hold<AKRLadderHologram>(TEXT("Ladder"));
		// The product is taken per component, so Front gives (400, 0, 0) and -Up gives (0, 0,
		// -50), each the middle of that face.
		Aim(HitOn(Floor, Face * FVector(400, 400, 50), Face));
		// Copied before the click, because dragging down moves the hologram itself.
		const FVector Foot = Hologram->GetActorLocation();
		ASSERT_FALSE(Click());
		AimThrough(Foot + Up * Height, Foot + Front * 1000);
		EXPECT_EQ(Hologram->GetBaseCostMultiplier(), Segments);
		// The cost and the visible meshes are counted separately and must agree.
		EXPECT_EQ(Hologram->FindComponentByClass<UInstancedStaticMeshComponent>()->GetInstanceCount(), Segments);
		EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Foot + Up * Move));
	}
}

TEST_F(Placing, APillarZoopsOnlyAwayFromWhatHoldsIt)
{
	AKRBuildable* const Floor = Erect(TEXT("Slab"), Aloft);
	AKRBuildable* const Wall = Erect(TEXT("Wall"), Aloft + Right * 5000);
	AActor* const Track = LayTrack(Server, Aloft - Right * 5000, Aloft - Right * 5000 + Front * 1000);

	// The last number is the sign of the direction, along the pillar's own axis, in which it may grow.
	const std::tuple<AActor*, FVector, FVector, FVector, int32> Cases[] = { { Floor, { 400, 110, 0 }, Front, { 600, 100, 0 }, 1 },
		{ Wall, { 25, 110, 210 }, Front, { 200, 100, 200 }, 1 }, { Track, { 500, 60, 20 }, Up, { 500, 0, -200 }, -1 } };
	for (const auto& [Target, Point, Normal, Centre, Sign] : Cases)
	{
		const AKRHologram* const Hologram = Hold(TEXT("Pillar"), TEXT("Zoop"));
		Aim(HitOn(Target, Point, Normal));
		const FVector Start = Hologram->GetActorLocation();
		// The targets aren't turned, so the offset can be added in world axes.
		EXPECT_TRUE(Start.Equals(Target->GetActorLocation() + Centre, 2.0));
		ASSERT_FALSE(Click());
		// Start is the centre of the first pillar, which is 400 long. 1250 / 400 gives 3 more, so
		// 4 in all, 9000 is cut to 6, and a negative distance points into what holds the pillar
		// and leaves one.
		for (const auto& [Distance, Pieces] : { std::pair(-1200, 1), { 1250, 4 }, { 9000, 6 } })
		{
			// The sign turns the distance into the permitted direction: a pillar under a track
			// grows against its own up axis.
			AimThrough(Start + Hologram->GetActorUpVector() * Distance * Sign, Start + Right * 1000);
			EXPECT_EQ(Hologram->GetBaseCostMultiplier(), Pieces);
		}
		SetMode(TEXT("Default"));
		EXPECT_EQ(Hologram->GetBaseCostMultiplier(), 1);
	}

	Hold(TEXT("Pillar"))->SetSnapToGuideLines(true);
	Aim(HitOn(Erect(TEXT("Pillar"), Aloft + Up * 5000), FVector(100, 0, 160), Front));
	// The side face is at 100 and half a pillar's length is 200, hence 300. The height of 160 is
	// rounded to 150.
	EXPECT_TRUE(IsNear(Gun->GetHologram()->GetActorLocation(), Aloft + FVector(300, 0, 5150))) << "It slides along the side of another pillar.";
}

TEST_F(Placing, ABuildClassOfTheWrongKindOrWithoutASizeIsRefused)
{
	AKRBuildable* const Floor = Erect(TEXT("SolidSlab"), Aloft);
	// Aims and clicks as a player would. If the first click doesn't finish the piece, a second aim
	// into the open makes the hologram compute its row as well.
	const auto ExpectRefusal = [&](const TCHAR* Piece)
	{
		const AKRHologram* const Hologram = Hold(Piece, TEXT("Zoop"));
		Aim(HitOn(Floor, FVector(300, 20, 50), Up));
		if (!Click())
		{
			Aim(HitOn(nullptr, Aloft + FVector(3000, 2000, 500), Front));
		}
		EXPECT_TRUE(ReasonsOf(Hologram).Contains(TEXT("InvalidPlacement"))) << TCHAR_TO_UTF8(*Hologram->GetName());
		// A division by a size of zero would show up here, as a transform that is not a number.
		EXPECT_FALSE(Hologram->GetActorTransform().ContainsNaN());
	};

	AKRBuildable* const Urn = ChangeDefaults<AKRBuildable>(ArchitectureClass(TEXT("Urn")));
	for (const TCHAR* Piece : { TEXT("Slab"), TEXT("Ramp"), TEXT("Wall"), TEXT("Fence"), TEXT("CornerWall"), TEXT("Walkway"), TEXT("Stair"), TEXT("Ladder"),
			 TEXT("Pillar"), TEXT("Road") })
	{
		// The urn borrows the hologram class of each piece in turn, so that hologram meets a build
		// class of another kind. It must be set before Hold, which creates the hologram.
		Urn->mHologramClass = GetDefault<AKRBuildable>(LoadPiece(TEXT("Build_"), Piece))->mHologramClass;
		ExpectRefusal(TEXT("Urn"));
	}
	// These sizes are zeroed only after the loop above, so its refusals come from the wrong kind
	// and not from a missing size.
	for (const auto& [Piece, Size] : { std::pair(TEXT("Slab"), TEXT("mDepth")), { TEXT("Wall"), TEXT("mWidth") }, { TEXT("Walkway"), TEXT("mSize") },
			 { TEXT("Ladder"), TEXT("mMeshHeight") } })
	{
		SetValue(ChangeDefaults<AKRBuildable>(LoadPiece(TEXT("Build_"), Piece)), Size, 0.f);
		ExpectRefusal(Piece);
	}
}

TEST_F(Placing, ALadderStandsInTheRowOfABlockAtWhichItIsAimedHoweverHighThatLies)
{
	for (int32 Index = 0; Index < 10; ++Index)
	{
		// Between the block's centre and its top, the numbers begin to be rounded more coarsely.
		const FVector Place(Aloft.X, Aloft.Y + Index * 1000.0, 32768.0 - 150.1 + Index * 1.6180339887498949);
		// The blocks are 1000 apart and 800 wide, so they don't touch, and the uneven step in
		// height gives each a different fraction to round.
		AKRBuildable* const Block = Erect(TEXT("SolidBlock"), Place, 0.0);
		const AKRHologram* const Ladder = Hold(TEXT("Ladder"));
		Aim(HitOn(Block, FVector(130, 400, 90), FVector::RightVector));
		// A ladder's origin is at its foot, so the row from 0 to 100 above the centre holds the
		// aim at 90. A slip into a neighbouring row would be off by 100, far more than the
		// tolerance of 1.
		EXPECT_NEAR(Ladder->GetActorLocation().Z, Place.Z, 1.0);
	}
}
