/*
 * Tests foundation sides, ramps, roads, hiding and sampling of architecture pieces. The side tests
 * need no world and run tables of cases through the flag rotation and the choice of the closest
 * side. The others spawn pieces in a test world, where loading is tried either by calling
 * PostLoadGame with a chosen save version or by a real restart.
 */
#include "Buildables/KRBuildableRamp.h"
#include "Buildables/KRBuildableRoad.h"
#include "Buildables/KRRoadConnectionComponent.h"
#include "Lightweights.h"
#include "Progression/KRRecipeManager.h"
#include "Rendering/KRSplineComponent.h"

using Architecture = FBuildingFixture;

TEST(FoundationSides, EdgesTurnAndLoseTopAndBottom)
{
	using enum EFoundationSide;
	FFoundationSideSelectionFlags Flags;
	Flags.Front = Flags.Top = Flags.Bottom = true;
	// Rotation counts quarter turns, so steps that differ by 4 agree: -7 is 1 - 8 and gives the
	// left side, just like 1. Top and bottom are set at the start but expected nowhere in the
	// result.
	for (const auto& [Steps, Expected] : { std::pair(0, FoundationFront), { 1, FoundationLeft }, { -1, FoundationRight }, { 2, FoundationBack },
			 { -7, FoundationLeft }, { 4, FoundationFront } })
	{
		// Includes Invalid, for which the flags must answer false.
		for (uint8 Side = 0; Side <= uint8(Invalid); ++Side)
		{
			EXPECT_EQ(Flags.RotateEdges(Steps).GetValueForSide(EFoundationSide(Side)), EFoundationSide(Side) == Expected) << Steps;
		}
	}
}

TEST(FoundationSides, TheClosestAllowedSideWinsAndATieGoesToTheEarlier)
{
	using enum EFoundationSide;
	// A set flag disables a side. OnlyBack starts with every flag set and then frees the back.
	FFoundationSideSelectionFlags NoFront, OnlyBack(true);
	NoFront.Front = true;
	OnlyBack.Back = false;
	// The direction (1, 1, 0) lies equally close to front and right, so front wins until it is
	// disabled. A side that faces away is not a substitute: with just the back free, (1, 0, 0)
	// gives Invalid.
	const std::tuple<FVector, FFoundationSideSelectionFlags, EFoundationSide> Cases[] = { { FVector(1, 1, 0), FFoundationSideSelectionFlags::NoEdges,
																							  FoundationFront },
		{ FVector(1, 1, 0), NoFront, FoundationRight }, { FVector(1, 1, 0), FFoundationSideSelectionFlags::AllEdges, Invalid },
		{ FVector(-1, 0, 0), OnlyBack, FoundationBack }, { FVector(1, 0, 0), OnlyBack, Invalid } };
	for (const auto& [Direction, Disabled, Expected] : Cases)
	{
		EXPECT_EQ(GetClosestFoundationSideForDirection(Direction, Disabled).Side, Expected);
	}
}

TEST_F(Architecture, OnlyADoubleRampOfAnOldSaveIsLifted)
{
	FTestWorld& World = Open();
	SetConsoleVariable(TEXT("KR.AllowLightweightManagement"), TEXT("0"));
	// Version 26 is the last one that lifts the double ramp, by 400. A second lift in version 27
	// would raise a ramp that already stands right.
	for (const auto& [Name, Version, Z] : { std::tuple(TEXT("DoubleRamp"), 26, 400.), { TEXT("DoubleRamp"), 27, 0. }, { TEXT("Ramp"), 26, 0. } })
	{
		AKRBuildableRamp* const Ramp = SpawnBuilding<AKRBuildableRamp>(World, ArchitectureClass(Name));
		IKRSaveInterface::Execute_PostLoadGame(Ramp, Version, 0);
		EXPECT_EQ(Ramp->GetActorLocation().Z, Z);
	}
	EXPECT_NEAR(GetDefault<AKRBuildableRamp>(ArchitectureClass(TEXT("DoubleRamp")))->CalculateRampAngle(), 30.f, 0.001f);
}

TEST_F(Architecture, ARoadPlacesItsEndsAfterALoadAndSurvivesWithoutPoints)
{
	FTestWorld& World = Open();
	const FVector Place(1000, 0, 0);
	// A curve that starts along X and ends along Y, so that the two ends must face different ways.
	SpawnBuilding<AKRBuildableRoad>(World, TEXT("Architecture/Build_Road"), Place,
		[](AKRBuildableRoad& Road) { Road.mSplineData = { { FVector::ZeroVector, FVector(500, 0, 0) }, { FVector(500, 500, 0), FVector(0, 500, 0) } }; });

	FTestWorld& Loaded = Restart(World);
	const AKRBuildableRoad* const Road = FindBuildingAt<AKRBuildableRoad>(Loaded, Place);
	// The straight distance between the points is 500 times the root of 2, about 707.1, and the
	// spline cannot be shorter.
	EXPECT_GT(Road->mSplineComponent->GetSplineLength(), 707.f);
	// Connections face out of the road: the first against the start tangent, the second along the
	// end tangent.
	EXPECT_TRUE(Road->mConnection0->GetForwardVector().Equals(FVector(-1, 0, 0), 0.001));
	EXPECT_TRUE(Road->mConnection1->GetForwardVector().Equals(FVector(0, 1, 0), 0.001));
	EXPECT_TRUE(Road->mConnection1->GetComponentLocation().Equals(FVector(1500, 500, 0)));

	const FLogLines Log;
	// Without points the end falls back to the actor's own location, with a single warning.
	EXPECT_EQ(SpawnBuilding<AKRBuildableRoad>(Loaded, TEXT("Architecture/Build_Road"), -Place)->mConnection1->GetComponentLocation(), -Place);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 1);
}

TEST_F(Architecture, AHiddenBuildingHidesItsInstancesAndComesBack)
{
	FTestWorld& World = Open();
	SetConsoleVariable(TEXT("KR.AllowLightweightManagement"), TEXT("0"));
	AKRBuildable* const Slab = SpawnBuilding(World, ArchitectureClass(TEXT("Slab")));
	// Each state is set twice, so that a repeated call must neither toggle it nor lose what is
	// needed to come back.
	for (const bool bHide : { true, true, false, false })
	{
		Slab->SetBuildableHiddenInGame(bHide);
		EXPECT_EQ(Slab->GetLightweightInstanceHandles()[0]->IsHidden(), bHide);
		EXPECT_EQ(Slab->GetActorEnableCollision(), !bHide);
	}
	// The slab is drawn through its instances and has no mesh component to report, unlike the urn.
	EXPECT_TRUE(Slab->GetMainMeshes().IsEmpty());
	EXPECT_EQ(SpawnBuilding(World, ArchitectureClass(TEXT("Urn")))->GetMainMeshes().Num(), 1);
}

TEST_F(Architecture, APieceCanBeSampledOnceItsRecipeIsAvailable)
{
	FTestWorld& World = Open();
	// The temporary actor is made before the recipe is available, so the second answer shows that
	// the check is made at the time of the call.
	AKRBuildable* const Slab = BuildLightweight(World, TEXT("Slab"), FVector::ZeroVector).SpawnTemporaryBuildable();
	EXPECT_FALSE(Slab->CanBeSampled());
	AKRRecipeManager::Get(World.Get())->AddAvailableRecipe(ArchitectureRecipe(TEXT("Slab")));
	EXPECT_TRUE(Slab->CanBeSampled());
}
