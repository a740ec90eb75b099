// The shape of belts, replacing them, and picking items off them.

#include "AbstractInstanceManager.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/SplineMeshComponent.h"
#include "ConveyorFixture.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Conveyors/KRConveyorUse.h"
#include "InstancedSplineMeshComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Lifts.h"
#include "Math/RandomStream.h"
#include "NetworkAudit.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KRSplineMeshGenerationLibrary.h"
#include "Rounds.h"
#include "SetValue.h"
#include "UObject/UnrealType.h"
#include "SeedOf.h"
#include "ValueOf.h"
#include "Ways.h"

#include <algorithm>
#include <limits>

using ConveyorBelt = FConveyorFixture;

// A quarter turn from the origin to (1000, 1000), leaving along X and arriving along Y. Tangents
// of 1650 are close to the 1657 with which a cubic curve follows a circle of radius 1000. The belt
// stands at Y 5000, clear of what a test builds at the origin, so world positions on it differ
// from its spline points by that much.
static AKRBuildableConveyorBelt* SpawnBend(UWorld* World)
{
	return SpawnBelt(World, LoadContentClass(SlowBelt), FVector(0.0, 5000.0, 0.0),
		{ FSplinePointData(FVector::ZeroVector, FVector(1650.0, 0.0, 0.0)), FSplinePointData(FVector(1000.0, 1000.0, 0.0), FVector(0.0, 1650.0, 0.0)) });
}

static int32 CountBoxes(const AActor* Actor) { return TInlineComponentArray<UBoxComponent*>(Actor).Num(); }

// ---------------------------------------------------------------------------------------------------------------------
// Shape

TEST_F(ConveyorBelt, AStraightBeltIsOneBoxAndABendIsCoveredByMany)
{
	FTestWorld& World = Open();
	// The lengths run from less than one 200 long piece to very many of them. The number of boxes
	// must not depend on the length as long as the belt is straight.
	for (const AKRBuildableConveyorBelt* const Belt : SpawnBeltRun(World, SlowBelt, FVector::ZeroVector, { 30.f, 400.f, 50000.f }))
	{
		ASSERT_EQ(CountBoxes(Belt), 1);
		const UBoxComponent* const Box = Belt->FindComponentByClass<UBoxComponent>();
		EXPECT_EQ(Box->GetName(), TEXT("SplineCollision_0"));
		// The box ends 0.05 short of the belt on both sides: a belt of 400 has a half extent of
		// 199.95.
		EXPECT_TRUE(Box->GetUnscaledBoxExtent().Equals(FVector(Belt->GetLength() / 2.0 - 0.05, 80.0, 15.0), 0.02));
		EXPECT_TRUE(Box->GetComponentLocation().Equals(Belt->GetActorLocation() + FVector(Belt->GetLength() / 2.0, 0.0, 0.0), 0.02));
		EXPECT_TRUE(Belt->GetCachedBounds().IsInside(Box->GetComponentLocation()));
		// One piece more than the rounded number of 200 long steps: 30 gives 0 + 1 = 1, 400 gives
		// 2 + 1 = 3, and 50000 gives 250 + 1 = 251.
		EXPECT_EQ(Belt->GetLightweightInstanceHandles().Num(), FMath::RoundToInt(Belt->GetLength() / 200.f) + 1);
	}

	const AKRBuildableConveyorBelt* const Bend = SpawnBend(World);
	EXPECT_GT(CountBoxes(Bend), 3);
	TArray<FKRClearanceData> Clearance;
	IKRClearanceInterface::Execute_GetClearanceData(Bend, Clearance);
	// Walks along the bend in steps of 5 and asks at each step for a box that touches a sphere of
	// radius 1 there, so a gap between neighbouring boxes shows up with its offset.
	for (float Offset = 5.f; Offset < Bend->GetLength(); Offset += 5.f)
	{
		FVector Location, Direction;
		Bend->GetLocationAndDirectionAtOffset(Offset, Location, Direction);
		EXPECT_TRUE(TInlineComponentArray<UBoxComponent*>(Bend).ContainsByPredicate(
			[&](const UBoxComponent* Box) { return Box->OverlapComponent(Location, FQuat::Identity, FCollisionShape::MakeSphere(1.f)); }))
			<< Offset;
		// Clearance boxes are relative to the belt, while the location is in the world.
		// Subtracting the actor's location is enough because the belt is not rotated.
		EXPECT_TRUE(Clearance.ContainsByPredicate(
			[&](const FKRClearanceData& Data) { return Data.GetTransformedClearanceBox().IsInside(Location - Bend->GetActorLocation()); }))
			<< Offset;
	}
}

TEST_F(ConveyorBelt, TheOtherSplineBuildersCoverTheWholeSpline)
{
	using FLibrary = UKRSplineMeshGenerationLibrary;
	FTestWorld& World = Open();
	AActor* const Actor = World->SpawnActor<AActor>();
	USplineComponent* const Spline = NewObject<USplineComponent>(Actor);
	Spline->SetSplineLocalPoints({ FVector::ZeroVector, FVector(1000.0, 0.0, 0.0) });
	Spline->RegisterComponent();

	FLibrary::BuildSplineCollisionCapsules(Spline, 40.f, 100.f, FVector::ZeroVector, TEXT("BlockAll"));
	const UCapsuleComponent* const Capsule = Actor->FindComponentByClass<UCapsuleComponent>();
	// The half height of a capsule includes its round caps, which is why it is more than half of
	// the 1000 long spline.
	EXPECT_NEAR(Capsule->GetUnscaledCapsuleHalfHeight(), 530.f, 0.01f);
	// A capsule is long along its own Z axis, so that axis has to be turned onto the spline, which
	// runs along X.
	EXPECT_TRUE(Capsule->GetUpVector().Equals(FVector::ForwardVector, 0.001));

	const UInstancedStaticMeshComponent* const Proxies = FLibrary::BuildSplineMeshCollisionWithDistanceFieldProxies(
		Spline, FVector(0.0, 80.0, 15.0), 160.f, FVector::ZeroVector, TEXT("BlockAll"), nullptr);
	FTransform Proxy;
	ASSERT_EQ(Proxies->GetInstanceCount(), 1);
	Proxies->GetInstanceTransform(0, Proxy, true);
	// One proxy covers the whole straight spline from its middle. The scale is the size in
	// hundreds of units: 999.9 long, and twice the half extents of 80 and 15 across, which gives
	// 1.6 and 0.3.
	EXPECT_TRUE(Proxy.Equals(FTransform(FQuat::Identity, FVector(500.0, 0.0, 0.0), FVector(9.999, 1.6, 0.3)), 0.01));

	TArray<USplineMeshComponent*> Meshes;
	FLibrary::BuildNaniteSplineMeshes(Spline, nullptr, 300.f, Meshes);
	// 1000 / 300 rounds to 3, and one more piece makes 4. The last one still has to end exactly
	// where the spline does.
	ASSERT_EQ(Meshes.Num(), 4);
	EXPECT_TRUE(Meshes.Last()->GetEndPosition().Equals(FVector(1000.0, 0.0, 0.0), 0.1));

	UInstancedSplineMeshComponent* const Instances = NewObject<UInstancedSplineMeshComponent>(Actor);
	// The first builder follows the same count as the belts do: 1000 / 500 + 1 = 3, and 1000 /
	// 2500 rounds to 0, which leaves 1. A mesh length of 0 must not be divided by and gives one
	// piece too.
	for (const auto& [MeshLength, NumPieces] : { std::pair(500.f, 3), std::pair(2500.f, 1), std::pair(0.f, 1) })
	{
		FLibrary::BuildSplineMeshesInstanced(Spline, MeshLength, Instances);
		EXPECT_EQ(Instances->GetInstanceCount(), NumPieces) << MeshLength;
		// A straight segment is one instance whatever the mesh length is. The same component is
		// filled again and again, so the counts hold only if a builder drops the instances of the
		// call before.
		FLibrary::BuildSplineMeshesPerSegmentInstanced(Spline, nullptr, MeshLength, Instances);
		EXPECT_EQ(Instances->GetInstanceCount(), 1) << MeshLength;
	}

	FLibrary::BuildSplineMeshesPerSegmentInstanced(SpawnBend(World)->GetSplineComponent(), nullptr, 200.f, Instances);
	EXPECT_GT(Instances->GetInstanceCount(), 10);
	// Instance positions are relative to the belt's spline, so the end is the last spline point
	// without the 5000 by which the belt is moved.
	EXPECT_TRUE(Instances->PerInstanceSplineData.Last().EndPos.Equals(FVector(1000.0, 1000.0, 0.0), 0.1));
}

TEST_F(ConveyorBelt, FixedStepsDivideTheSplineEvenly)
{
	AActor* const Actor = Open()->SpawnActor<AActor>();
	USplineComponent* const Spline = NewObject<USplineComponent>(Actor);
	Spline->SetSplineLocalPoints({ FVector::ZeroVector, FVector(1000.0, 0.0, 0.0) });
	Spline->RegisterComponent();
	UKRSplineMeshGenerationLibrary::BuildSplineCollisionBoxesWithFixedSteps_DEPRECATED(Spline, FVector(50.0), 240.f, FVector(0.0, 0.0, 7.0), TEXT("BlockAll"));
	// 1000 / 240 is 4.17, so there are four equal steps of 250 rather than a short rest at the
	// end. Their middles lie at 125, 375, 625 and 875, and the offset lifts them by 7.
	ASSERT_EQ(CountBoxes(Actor), 4);
	EXPECT_TRUE(TInlineComponentArray<UBoxComponent*>(Actor).ContainsByPredicate(
		[](const UBoxComponent* Box) { return Box->GetComponentLocation().Equals(FVector(875.0, 0.0, 7.0), 1.0); }));
}

TEST_F(ConveyorBelt, APointThatIsNotFiniteGivesTheDefaultShape)
{
	FTestWorld& World = Open();
	int32 Row = 0;
	// The two need separate cases: a comparison with NaN is false whichever way it is written,
	// while infinity compares like a very large number.
	for (const double Bad : { std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity() })
	{
		const FLine Line = FLine::Spawn(World, FastBelt, { 400.f }, Row++);
		TArray<FSplinePointData> Points = Line.GetBelts()[0]->GetSplinePointData();
		Points.Last().Location.X = Bad;
		EXPECT_NEAR(AKRBuildableConveyorBelt::Respline(Line.GetBelts()[0], Points)->GetLength(), 100.f, 0.01f);
		// The chain has its own idea of the length, so after half a second of factory time it has
		// to agree with the belt on the default of 100.
		RunFactory(World, 0.5f);
		EXPECT_NEAR(Line.GetChain()->GetTotalLength(), 100.f, 0.01f);
	}
}

TEST_F(ConveyorBelt, PaintAndSkinsLeaveTheShapeOfThePiecesAlone)
{
	AKRBuildableConveyorBelt* const Belt = SpawnBend(Open());
	SetValue(Belt, TEXT("mFactorySkinClass"), LoadContentClass(TEXT("Buildables/Skins_Stilthouse")));
	// Both lambdas read the handles anew at each call, so they also see pieces that were made
	// again by the painting. The shape is taken from the 13 floats at 20 to 32 of each piece.
	const auto GetShapes = [Belt]
	{
		std::vector<float> Floats;
		for (const FInstanceHandle* const Handle : Belt->GetLightweightInstanceHandles())
		{
			for (int32 Index = 20; Index < 33; ++Index)
			{
				Floats.push_back(Handle->GetCustomData()[Index]);
			}
		}
		return Floats;
	};
	const auto GetMaterial = [Belt] { return Belt->GetLightweightInstanceHandles()[0]->GetInstanceComponent()->GetMaterial(0); };
	const std::vector<float> Shapes = GetShapes();
	const UMaterialInterface* const Plain = GetMaterial();
	// Makes sure that the floats are filled in. If they were all zero, comparing them later would
	// prove nothing.
	ASSERT_EQ(Shapes.back(), 1.f);

	// Skin off, on and off again: the last turn checks that the plain material comes back after
	// the skin is removed.
	for (const bool bHasSkin : { false, true, false })
	{
		FFactoryCustomizationData Paint;
		Paint.SwatchDesc = LoadContentClass(TEXT("Customization/Swatch_Slot3"));
		Paint.SkinDesc = bHasSkin ? LoadContentClass(TEXT("Customization/Skin_Festive")) : nullptr;
		Belt->SetCustomizationData_Native(Paint, true);
		EXPECT_EQ(GetShapes(), Shapes);
		EXPECT_EQ(GetMaterial() != Plain, bHasSkin);
	}
}

TEST_F(ConveyorBelt, CarriesWhoStandsOnItsMiddle)
{
	FTestWorld& World = Open();
	const AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(World, MediumBelt, FVector::ZeroVector, { 1000.f })[0];
	// The edge of the moving part lies between 69 and 71 from the middle line. The rider hangs at
	// a height of 500, so only its place beside the belt decides, not its height.
	for (const auto& [Aside, Speed] : { std::pair(69.0, 240.0), std::pair(71.0, 0.0) })
	{
		const AActor* const Rider = SpawnBuilding<ABeltTerminal>(World, ABeltTerminal::StaticClass(), FTransform(FVector(300.0, Aside, 500.0)));
		EXPECT_TRUE(Belt->GetVelocityForBase(Rider, nullptr).Equals(FVector(Speed, 0.0, 0.0), 0.01));
	}
}

TEST_F(ConveyorBelt, ABlueprintsRotationGoesIntoThePoints)
{
	FTestWorld& World = Open();
	AKRBuildableConveyorBelt* const Belt = SpawnBuilding<AKRBuildableConveyorBelt>(World, LoadContentClass(SlowBelt), FTransform(FRotator(0.0, 90.0, 0.0)),
		[](AKRBuildableConveyorBelt& Unfinished)
		{
			*Unfinished.GetMutableSplinePointData() = MakeStraightSpline(FVector(400.0, 0.0, 0.0));
			// Holds back the start of play, so that the points and the rotation can be processed
			// first, as for a belt that is placed by a blueprint.
			Unfinished.bDeferBeginPlay = true;
		});
	// Must come before the deferred start. It turns the points by the actor's rotation and resets
	// that rotation: with a yaw of 90 degrees the end at (400, 0, 0) becomes (0, 400, 0), so the
	// belt stays where it was in the world.
	Belt->PostSerializedFromBlueprint(false);
	Belt->DeferredBeginPlay();
	EXPECT_TRUE(Belt->GetActorRotation().IsNearlyZero());
	EXPECT_TRUE(Belt->GetConnection1()->GetComponentLocation().Equals(FVector(0.0, 400.0, 0.0), 0.01));
}

// ---------------------------------------------------------------------------------------------------------------------
// Replacing

TEST_F(ConveyorBelt, SplitAndMergeKeepEveryItemInPlaceRightAfterALoad)
{
	FTestWorld& World = Open();
	FLine::Spawn(World, MediumBelt, { 400.f, 1000.f, 400.f });
	RunFactory(World, 9.f);
	FTestWorld& Loaded = Restart(World);
	const FLine Line = FLine::Find(Loaded);
	// Taken once after the load. The factory does not run from here on, so splitting and merging
	// alone could change an item or its offset.
	const TArray<FConveyorBeltItem> Before = Line.GetItems();
	const auto ExpectSameItems = [&]
	{
		const TArray<FConveyorBeltItem> After = Line.GetItems();
		// Guards the indexing below. Inside a lambda a failed ASSERT leaves just the lambda, and
		// the test itself goes on.
		ASSERT_EQ(After.Num(), Before.Num());
		for (int32 Index = 0; Index < After.Num(); ++Index)
		{
			EXPECT_EQ(ABeltTerminal::GetNumber(After[Index].Item), ABeltTerminal::GetNumber(Before[Index].Item));
			EXPECT_NEAR(After[Index].Offset, Before[Index].Offset, 0.1f);
		}
	};

	const TArray<AKRBuildableConveyorBelt*> Halves = AKRBuildableConveyorBelt::Split(Line.GetBelts()[1], 430.f, true);
	ASSERT_EQ(Halves.Num(), 2);
	EXPECT_NEAR(Halves[0]->GetLength(), 430.f, 0.1f);
	EXPECT_EQ(Line.GetBelts().Num(), 4);
	ExpectSameItems();

	const AKRBuildableConveyorBelt* const Merged = AKRBuildableConveyorBelt::Merge(Line.GetBelts());
	ASSERT_NE(Merged, nullptr);
	// The four belts lie on one straight line, so the merged belt of 1800 needs no points besides
	// its two ends.
	EXPECT_EQ(Merged->GetSplinePointData().Num(), 2);
	ExpectSameItems();
}

TEST_F(ConveyorBelt, ACurvedBeltKeepsItsShapeWhenItIsSplitNearAPointOfItsSpline)
{
	FTestWorld& World = Open();
	const TArray<FSplinePointData> Arch = { FSplinePointData(FVector::ZeroVector, FVector(0.0, 800.0, 0.0)),
		FSplinePointData(FVector(500.0, 500.0, 0.0), FVector(800.0, 0.0, 0.0)), FSplinePointData(FVector(1000.0, 0.0, 0.0), FVector(0.0, -800.0, 0.0)) };
	// The arch is symmetric, so its middle point lies at half the length. The other two cuts miss
	// it by a two-hundredth of the length, roughly 8 units, and leave a very short segment on one
	// side.
	for (const float Share : { 0.495f, 0.5f, 0.505f })
	{
		SCOPED_TRACE(Share);
		AKRBuildableConveyorBelt* const Belt = SpawnBelt(World, LoadContentClass(SlowBelt), FVector::ZeroVector, Arch);
		const float Length = Belt->GetLength();
		const float Cut = Share * Length;
		// World positions on the whole belt, noted before the split replaces it.
		TArray<FVector> Places;
		FVector Direction;
		for (int32 Index = 0; Index <= 20; ++Index)
		{
			Belt->GetLocationAndDirectionAtOffset(Length * Index / 20.f, Places.AddDefaulted_GetRef(), Direction);
		}

		const TArray<AKRBuildableConveyorBelt*> Halves = AKRBuildableConveyorBelt::Split(Belt, Cut, true);
		ASSERT_EQ(Halves.Num(), 2);
		EXPECT_NEAR(Halves[0]->GetLength(), Cut, 5.f);
		EXPECT_NEAR(Halves[1]->GetLength(), Length - Cut, 5.f);
		// Connections face outwards. At the top of the arch the belt runs along X, so the end of
		// the first half looks forward and the start of the second half looks back.
		EXPECT_GT(Halves[0]->GetConnection1()->GetForwardVector().X, 0.99);
		EXPECT_LT(Halves[1]->GetConnection0()->GetForwardVector().X, -0.99);
		for (int32 Index = 0; Index <= 20; ++Index)
		{
			// The comparison picks the half: 0 up to and including the cut, 1 beyond it. The place
			// is then looked up by distance, since offsets in the halves need not match those of
			// the whole belt exactly.
			const AKRBuildableConveyorBelt* const Half = Halves[Length * Index / 20.f > Cut];
			FVector Place;
			Half->GetLocationAndDirectionAtOffset(Half->FindOffsetClosestToLocation(Places[Index]), Place, Direction);
			EXPECT_LT(FVector::Dist(Place, Places[Index]), 5.0) << Index;
		}
	}
}

// With tangents of 600 over 4800 units the curve is much faster inside than at its ends: the
// tangent is about 6900 long in the middle. A short piece that kept such a tangent at its cut
// would run back on itself and be too long, which the sum of the lengths reveals.
TEST_F(ConveyorBelt, ALongStraightBeltRunsOnlyForwardHoweverOftenItIsSplit)
{
	constexpr float Length = 4800.f;
	constexpr int32 NumPieces = 8;
	FTestWorld& World = Open();
	const FVector Tangent(600.0, 0.0, 0.0); // as a player's belt has them
	for (const bool bFromItsEnd : { false, true })
	{
		AKRBuildableConveyorBelt* Rest = SpawnBelt(
			World, LoadContentClass(SlowBelt), FVector::ZeroVector, { { FVector::ZeroVector, Tangent }, { FVector(Length, 0.0, 0.0), Tangent } });
		for (int32 NumLeft = NumPieces; NumLeft > 1; --NumLeft)
		{
			// Cutting off one part in NumLeft gives equal pieces: 4800 / 8 = 600, then 4200 / 7 =
			// 600, and so on.
			const float Before = Rest->GetLength();
			const TArray<AKRBuildableConveyorBelt*> Halves = AKRBuildableConveyorBelt::Split(
				Rest, bFromItsEnd ? Before - Before / NumLeft : Before / NumLeft, true);
			ASSERT_EQ(Halves.Num(), 2);
			EXPECT_NEAR(Halves[0]->GetLength() + Halves[1]->GetLength(), Before, 1.f) << NumLeft;
			// The rest to be cut further is the second half when pieces come off the start, and
			// the first half when they come off the end.
			Rest = Halves[!bFromItsEnd];
		}
	}
}

TEST_F(ConveyorBelt, ABeltOrLiftWhoseSavedEndLiesBeyondAnyWorldIsShort)
{
	using FLimits = std::numeric_limits<double>;
	// Besides NaN and infinity there are two finite numbers, so testing for finite values alone is
	// not enough.
	for (const double Damaged : { FLimits::quiet_NaN(), FLimits::infinity(), 1e9, -1e12 })
	{
		SCOPED_TRACE(Damaged);
		FTestWorld& World = Open();
		// The belt is built with a good length, and its last point is overwritten afterwards
		// without a respline. The bad value thus takes effect when the save is loaded.
		SpawnBelt(World, LoadContentClass(FastBelt), FVector::ZeroVector, MakeStraightSpline(FVector(700.0, 0.0, 0.0)))
			->GetMutableSplinePointData()
			->Last()
			.Location.X = Damaged;
		SpawnLift(World, FastLift, FVector(0.0, 1000.0, 0.0), {})->SetTopTransform(FTransform(FVector(0.0, 0.0, Damaged)));
		FTestWorld& Loaded = Restart(World);
		const auto* const Belt = FindBuildingAt<AKRBuildableConveyorBelt>(Loaded, FVector::ZeroVector);
		const auto* const Lift = FindBuildingAt<AKRBuildableConveyorLift>(Loaded, FVector(0.0, 1000.0, 0.0));
		ASSERT_TRUE(Belt && Lift);
		// Belt and lift fall back to their own default lengths, 100 and 400, rather than being
		// dropped from the world.
		EXPECT_FLOAT_EQ(Belt->GetLength(), 100.f);
		EXPECT_FLOAT_EQ(Lift->GetLength(), 400.f);
		CloseWorld(Loaded);
	}
}

TEST_F(ConveyorBelt, ALineThatIsCutAndJoinedAtRandomKeepsItsWayAndItsItemsInPlace)
{
	constexpr float Tolerance = 15.f; // Nearly straight segments become straight ones when they are joined.
	const FRounds Rounds(10);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		SCOPED_TRACE(testing::Message() << "round " << Round);
		// The seed depends on the round alone, so a failing round can be repeated without running
		// the ones before it.
		FRandomStream Random(SeedOf(Round + 1));
		FTestWorld* World = &Open();
		FLine Line = FLine::Spawn(*World, FastBelt, {});
		UKRFactoryConnectionComponent* Source = Line.Source->Output;
		// Each route sets out in the direction in which the belt before it ends, so the joints
		// have no kink.
		for (int32 Left = Random.RandRange(1, 3); Left > 0; --Left)
		{
			const TArray<FSplinePointData> Points = MakeRandomRoute(Random, Source->GetForwardVector(), false);
			Source = SpawnBelt(*World, LoadContentClass(FastBelt), Source->GetComponentLocation(), Points, Source)->GetConnection1();
		}
		Source->SetConnection(Line.Sink->Input);
		// Recorded once before the first change. All steps are compared with this first way, not
		// with the step before, so small errors cannot add up unnoticed.
		const FWay Way(Line.GetBelts());

		for (int32 Step = 0; Step < 60 && !HasFailure(); ++Step)
		{
			SCOPED_TRACE(testing::Message() << "step " << Step);
			if (Random.RandHelper(30) == 0)
			{
				// Loading gives a new world, so the pointers into the old one are useless and the
				// line has to be found again.
				World = &Restart(*World);
				Line = FLine::Find(*World);
			}
			// In about one step of three the sink refuses items. They then back up, so crowded
			// belts are cut and joined as well.
			Line.Sink->bTakes = Random.RandHelper(3) > 0;
			RunFactory(*World, Random.FRandRange(0.f, 3.f));

			const TArray<FConveyorBeltItem> Before = Line.GetItems();
			const TArray<AKRBuildableConveyorBelt*> Belts = Line.GetBelts();
			const int32 Index = Random.RandHelper(Belts.Num());
			const float Cut = Random.FRand() * Belts[Index]->GetLength();
			// The coin is tossed first. When it asks for a split but the cut is not clean, the
			// step falls through to the merge below.
			if (Random.RandHelper(2) == 0 && IsCleanCut(Belts[Index]->GetSplineComponent(), Cut))
			{
				AKRBuildableConveyorBelt::Split(Belts[Index], Cut, true);
			}
			else if (Index + 1 < Belts.Num())
			{
				// Takes two or three neighbours but not more than are left: with 5 belts and Index
				// 3, a draw of 3 becomes 2. The condition above guarantees at least two.
				AKRBuildableConveyorBelt::Merge({ Belts.GetData() + Index, FMath::Min(Random.RandRange(2, 3), Belts.Num() - Index) });
			}

			EXPECT_TRUE(Way.IsFollowedBy(Line.GetBelts(), Tolerance));
			const TArray<FConveyorBeltItem> After = Line.GetItems();
			ASSERT_EQ(After.Num(), Before.Num());
			for (int32 Item = 0; Item < After.Num(); ++Item)
			{
				ASSERT_EQ(ABeltTerminal::GetNumber(After[Item].Item), ABeltTerminal::GetNumber(Before[Item].Item));
				ASSERT_NEAR(After[Item].Offset, Before[Item].Offset, Tolerance);
			}
		}
		EXPECT_EQ(Line.GetTaken(), FirstNumbers(Line.Sink->Taken.Num()));
		CloseWorld(*World);
	}
}

/** Cuts a belt as versions of older saves did: the outer tangents stay those of the whole curve, and the one at the cut is shared out by length. */
static void CutAsInOldSaves(TArray<AKRBuildableConveyorBelt*>& Belts, int32 Index, float Distance)
{
	const USplineComponent* const Spline = Belts[Index]->GetSplineComponent();
	const int32 Point = Spline->GetSplinePointAtDistanceAlongSpline(Distance);
	const float Start = Spline->GetDistanceAlongSplineAtSplinePoint(Point);
	// The share of the segment that lies before the cut. For a segment from 200 to 600 cut at 300
	// it is 0.25, so the first part gets a quarter of the tangent and the second part three
	// quarters. The cut must lie before the last point, because Point + 1 has to exist.
	const float Ratio = (Distance - Start) / (Spline->GetDistanceAlongSplineAtSplinePoint(Point + 1) - Start);
	const FSplinePointData Cut(Spline->GetLocationAtDistanceAlongSpline(Distance, ESplineCoordinateSpace::Local),
		Spline->GetTangentAtDistanceAlongSpline(Distance, ESplineCoordinateSpace::Local));

	TArray<FSplinePointData> First = Belts[Index]->GetSplinePointData();
	// Copies the points behind the cut. This has to happen before First is shortened, which throws
	// them away.
	TArray<FSplinePointData> Second(First.GetData() + Point + 1, First.Num() - Point - 1);
	First.SetNum(Point + 1);
	First.Add_GetRef(Cut).ArriveTangent *= Ratio;
	Second.Insert(Cut, 0);
	Second[0].LeaveTangent *= 1.f - Ratio;
	for (FSplinePointData& Each : Second)
	{
		// Spline points are relative to where their belt starts, so the cut becomes the origin of
		// the second belt.
		Each.Location -= Cut.Location;
	}

	Belts[Index] = AKRBuildableConveyorBelt::Respline(Belts[Index], First);
	UKRFactoryConnectionComponent* const End = Belts[Index]->GetConnection1();
	// Must be read before the connection is cleared. It is null behind the last belt of the row,
	// and otherwise lets the new belt be put between its neighbours.
	UKRFactoryConnectionComponent* const Target = End->GetConnection();
	End->ClearConnection();
	// Inserted right behind the first part, so that the array stays in the order in which the
	// belts are connected, as the merge and the comparison of the way expect.
	Belts.Insert(SpawnBelt(End->GetWorld(), Belts[Index]->GetClass(), End->GetComponentLocation(), Second, End, Target), Index + 1);
}

TEST_F(ConveyorBelt, ABeltThatWasCutInAnOldSaveBecomesWholeAgain)
{
	FTestWorld& World = Open();
	FRandomStream Random(SeedOf(1));
	for (int32 Row = 0; Row < 30; ++Row)
	{
		SCOPED_TRACE(Row);
		const TArray<FSplinePointData> Points = MakeRandomRoute(Random, FVector::ForwardVector, false);
		TArray<AKRBuildableConveyorBelt*> Belts = { SpawnBelt(World, LoadContentClass(SlowBelt), FVector(0.0, 0.0, Row * 2000.0), Points) };
		const FWay Way(Belts);
		for (int32 Left = Random.RandRange(1, 4); Left > 0; --Left)
		{
			const int32 Index = Random.RandHelper(Belts.Num());
			const float Distance = Random.FRand() * Belts[Index]->GetLength();
			if (IsCleanCut(Belts[Index]->GetSplineComponent(), Distance))
			{
				CutAsInOldSaves(Belts, Index, Distance);
			}
		}
		// Cuts that are not clean are skipped, so a row may still be one whole belt with nothing
		// to merge.
		if (Belts.Num() > 1)
		{
			Belts = { AKRBuildableConveyorBelt::Merge(Belts) };
		}
		EXPECT_TRUE(Way.IsFollowedBy(Belts, 15.f));
	}
}

TEST_F(ConveyorBelt, RefusesWhatCannotBeSplitOrMerged)
{
	FTestWorld& World = Open();
	const TArray<AKRBuildableConveyorBelt*> Belts = SpawnBeltRun(World, SlowBelt, FVector::ZeroVector, { 400.f, 400.f, 400.f });
	AKRBuildableConveyorBelt* const Fast = SpawnBeltRun(World, FastBelt, FVector(1200.0, 0.0, 0.0), { 400.f }, Belts[2]->GetConnection1())[0];
	const FLogLines Log;
	// Just before the start, just beyond the end of 400, and a number that fails every range
	// comparison.
	for (const float Offset : { -1.f, 401.f, std::numeric_limits<float>::quiet_NaN() })
	{
		EXPECT_TRUE(AKRBuildableConveyorBelt::Split(Belts[1], Offset, true).IsEmpty());
	}
	// Three refusals: a belt with itself, two belts with a gap between them, and a connected run
	// whose last belt is of another class.
	EXPECT_EQ(AKRBuildableConveyorBelt::Merge({ Belts[0], Belts[0] }), nullptr);
	EXPECT_EQ(AKRBuildableConveyorBelt::Merge({ Belts[0], Belts[2] }), nullptr);
	EXPECT_EQ(AKRBuildableConveyorBelt::Merge({ Belts[1], Belts[2], Fast }), nullptr);
	EXPECT_EQ(Log.Count(TEXT("are not connected")), 1);
	EXPECT_EQ(Log.Count(TEXT("are not of the same class")), 1);
	// A refused call must leave the belts as they were, connections included.
	EXPECT_EQ(Belts[1]->GetConnection0()->GetConnectedBuildable(), Belts[0]);

	// The very ends are on the belt. One half then has no extent.
	EXPECT_EQ(CountBoxes(AKRBuildableConveyorBelt::Split(Fast, Fast->GetLength(), false)[1]), 0);
	// A cut at 0 leaves nothing for the first half, which gets the default length of 100, like a
	// belt with an unusable point.
	EXPECT_NEAR(AKRBuildableConveyorBelt::Split(Belts[0], 0.f, false)[0]->GetLength(), 100.f, 0.01f);
	EXPECT_TRUE(Log.Contains(TEXT("not enough spline points '1'")));
}

/** Dismantles a belt, builds one of the class in its place, and notes the refunded items. An upgrade hands the items over first. */
static void Rebuild(AKRBuildableConveyorBelt* Old, UClass* Class, bool bIsUpgrade, std::vector<int32>& Refunded)
{
	// Both neighbours are noted before the connections are cleared, which also frees them for the
	// new belt while the old one still stands.
	UKRFactoryConnectionComponent* const Source = Old->GetConnection0()->GetConnection();
	UKRFactoryConnectionComponent* const Target = Old->GetConnection1()->GetConnection();
	Old->GetConnection0()->ClearConnection();
	Old->GetConnection1()->ClearConnection();
	AKRBuildableConveyorBelt* const New = SpawnBelt(Old->GetWorld(), Class, Old->GetActorLocation(), Old->GetSplinePointData(), Source, Target);
	if (bIsUpgrade)
	{
		IKRDismantleInterface::Execute_Upgrade(Old, New);
	}
	TArray<FInventoryStack> Refund;
	IKRDismantleInterface::Execute_GetDismantleRefund(Old, Refund, true);
	// After an upgrade the items are on the new belt. If the old one still refunded them, they
	// would exist twice.
	EXPECT_TRUE(!bIsUpgrade || Refund.IsEmpty());
	for (const FInventoryStack& Stack : Refund)
	{
		// Adds the number once per item, so a stack of 3 counts as three and a doubled item cannot
		// hide in it.
		Refunded.insert(Refunded.end(), Stack.NumItems, ABeltTerminal::GetNumber(Stack.Item));
	}
	IKRDismantleInterface::Execute_Dismantle(Old);
}

TEST_F(ConveyorBelt, NoItemIsLostOrDoubledByRandomRebuilding)
{
	FTestWorld* World = &Open();
	FLine Line = FLine::Spawn(*World, FastBelt, { 900.f, 700.f, 1100.f });
	FRandomStream Random(SeedOf(7));
	std::vector<int32> Refunded;
	for (int32 Round = 1; Round <= 600; ++Round)
	{
		if (Round % 100 == 0)
		{
			World = &Restart(*World);
			Line = FLine::Find(*World);
		}
		else
		{
			Line.Sink->bTakes = Random.FRand() < 0.5f;
			// The first factor is 0 in a third of the draws. No time then passes, and two changes
			// follow each other directly.
			RunFactory(*World, Random.RandRange(0, 2) * Random.FRand());
		}

		if (Round % 5 == 0)
		{
			Tick();
			ASSERT_TRUE(NetworksMatchConnections(*World)) << "round " << Round;
		}

		const TArray<AKRBuildableConveyorBelt*> Belts = Line.GetBelts();
		const int32 Index = Random.RandHelper(Belts.Num());
		AKRBuildableConveyorBelt* const Belt = Belts[Index];
		// Of six equally likely actions one splits, one changes the length, one upgrades, one
		// rebuilds without handing over, and two merge. Merges can be refused where rebuilding has
		// left belts of different classes side by side.
		switch (const int32 Action = Random.RandHelper(6))
		{
		case 0: AKRBuildableConveyorBelt::Split(Belt, Random.FRand() * Belt->GetLength(), true); break;
		case 1: AKRBuildableConveyorBelt::Respline(Belt, MakeStraightSpline(FVector(Random.FRandRange(10.f, 1500.f), 0.0, 0.0))); break;
		case 2:
		case 3: Rebuild(Belt, LoadContentClass(Random.FRand() < 0.8f ? FastBelt : MediumBelt), Action == 2, Refunded); break;
		default:
			if (Index + 1 < Belts.Num())
			{
				AKRBuildableConveyorBelt::Merge({ Belts.GetData() + Index, FMath::Min(Random.RandRange(2, 3), Belts.Num() - Index) });
			}
		}

		// Whatever the source has given is on the line, refunded or taken by the sink. Sorted
		// together, these must be the first NumGiven numbers: a lost item leaves a gap and a
		// doubled one appears twice.
		std::vector<int32> All = Line.GetNumbers();
		All.insert(All.end(), Refunded.begin(), Refunded.end());
		All.insert(All.end(), Line.Sink->Taken.GetData(), Line.Sink->Taken.GetData() + Line.Sink->Taken.Num());
		std::sort(All.begin(), All.end());
		ASSERT_EQ(All, FirstNumbers(Line.Source->NumGiven)) << "round " << Round;
	}
	// Guards against a run that passes because hardly anything moved or was refunded.
	EXPECT_GT(Line.Sink->Taken.Num(), 20);
	EXPECT_GT(Refunded.size(), 50u);
}

TEST_F(ConveyorBelt, AllItemsOfACrowdedBeltMoveOnAlsoAfterALoad)
{
	for (const bool bIsLoaded : { false, true })
	{
		FTestWorld* World = &Open();
		FLine Line = FLine::Spawn(*World, FastBelt, { 3000.f });
		// The blocked sink lets the belt fill up for ten seconds. The source is then stopped at
		// what it has given, so the number of items stays fixed.
		Line.Sink->bTakes = false;
		RunFactory(*World, 10.f);
		Line.Source->MaxGiven = Line.Source->NumGiven;
		// Shortens the full belt by a third, so the items of 3000 units have to find room on 2000.
		// None may be dropped, as the count below shows.
		AKRBuildableConveyorBelt::Respline(Line.GetBelts()[0], MakeStraightSpline(FVector(2000.0, 0.0, 0.0)));
		RunFactory(*World, 0.5f);
		EXPECT_EQ(Line.GetChain()->GetNumActualItems(), Line.Source->NumGiven);
		if (bIsLoaded)
		{
			// Starts listening before the load, since crowded items must not be mistaken for a
			// damaged save.
			const FLogLines Log;
			World = &Restart(*World);
			Line = FLine::Find(*World);
			EXPECT_FALSE(Log.Contains(TEXT("is damaged")));
		}

		Line.Sink->bTakes = true;
		RunFactory(*World, 10.f);
		EXPECT_EQ(Line.GetTaken(), FirstNumbers(Line.Source->NumGiven));
		CloseWorld(*World);
	}
}

TEST_F(ConveyorBelt, ItemsThatAnOlderVersionLeftBesideTheRingMoveAgainAfterALoad)
{
	FTestWorld& World = Open();
	const FLine Line = FLine::Spawn(World, FastBelt, { 1000.f });
	Line.Source->MaxGiven = 0;
	RunFactory(World, 0.5f);
	// Puts item 0 directly into the belt's own list, behind the back of the running chain. The
	// source gives nothing, so what the sink takes later can only be this item.
	ValueOf<FConveyorBeltItems>(Line.GetBelts()[0], TEXT("mItems")).Items.Emplace(Line.Source->MakeItem(0), 500.f);

	FTestWorld& Loaded = Restart(World);
	RunFactory(Loaded, 5.f);
	EXPECT_EQ(FLine::Find(Loaded).GetTaken(), FirstNumbers(1));
}

// ---------------------------------------------------------------------------------------------------------------------
// Picking up

static AKRCharacterPlayer* GetOrSpawnCharacter(APlayerController* Controller)
{
	// Keeps a fitting pawn, so repeated calls for one controller give the same character.
	if (!Cast<AKRCharacterPlayer>(Controller->GetPawn()))
	{
		Controller->Possess(Controller->GetWorld()->SpawnActor<AKRCharacterPlayer>());
	}
	return CastChecked<AKRCharacterPlayer>(Controller->GetPawn());
}

TEST_F(ConveyorBelt, AClientPicksAnItemOffAndBadRequestsChangeNothing)
{
	FTestWorld& Server = Open();
	const FLine Line = FLine::Spawn(Server, FastBelt, { 1000.f });
	// Item 0 is an ore and item 1 a plate. With the sink closed, both come to rest near the end of
	// the belt, the ore in front.
	Line.Source->MaxGiven = 2;
	Line.Sink->bTakes = false;
	FTestWorld& Client = OpenClient(Server);
	AKRCharacterPlayer* const Character = GetOrSpawnCharacter(Server->GetFirstPlayerController());
	AKRCharacterPlayer* const Stranger = GetOrSpawnCharacter(Server.Join());
	Advance(4.0);

	const AKRPlayerController* const Controller = CastChecked<AKRPlayerController>(Client.GetPlayer());
	UKRConveyorRemoteCallObject* const Calls = Controller->GetRemoteCallObjectOfClass<UKRConveyorRemoteCallObject>();
	AKRCharacterPlayer* const Own = Cast<AKRCharacterPlayer>(Controller->GetPawn());
	AKRBuildableConveyorBelt* const Seen = FindBuildingAt<AKRBuildableConveyorBelt>(Client, FVector::ZeroVector);
	ASSERT_TRUE(Calls && Own && Seen);
	EXPECT_NEAR(Seen->GetLength(), 1000.f, 0.01f);
	const TSubclassOf<UKRItemDescriptor> Plate = Line.Source->MakeItem(1).ItemClass;
	const uint16 PlateIndex = static_cast<uint16>(AKRConveyorChainSubsystem::Get(Client.Get())->GetItemDescriptorIndex(Plate));

	// Requests that must be ignored, in this order: no belt, no character, an unknown item index,
	// an offset far from the plate, an offset that is not a number, and, on the server, a
	// character that belongs to another player.
	Calls->Server_OnUse(nullptr, Own, 900.f, PlateIndex);
	Calls->Server_OnUse(Seen, nullptr, 900.f, PlateIndex);
	Calls->Server_OnUse(Seen, Own, 900.f, 60000);
	Calls->Server_OnUse(Seen, Own, 100.f, PlateIndex);
	Calls->Server_OnUse(Seen, Own, std::numeric_limits<float>::quiet_NaN(), PlateIndex);
	Character->GetKRPlayerController()->GetRemoteCallObjectOfClass<UKRConveyorRemoteCallObject>()->Server_OnUse(
		Line.GetBelts()[0], Stranger, 900.f, PlateIndex);
	// Calls need time to reach the server, so without this wait the unchanged items would prove
	// nothing.
	Advance(0.5);
	EXPECT_EQ(Line.GetNumbers(), FirstNumbers(2));

	// The ore is nearer to this offset, but the client has asked for the plate.
	Calls->Server_OnUse(Seen, Own, 1000.f, PlateIndex);
	Advance(0.5);
	// The ore, number 0, is left. The plate is looked for in the inventory of the server's own
	// copy of the character.
	EXPECT_EQ(Line.GetNumbers(), FirstNumbers(1));
	EXPECT_EQ(Character->GetInventory()->GetNumItems(Plate), 1);
}

TEST_F(ConveyorBelt, AHostPicksUpWhatIsLookedAtWhileThereIsRoom)
{
	FTestWorld& World = Open(FString(), { .NetMode = NM_Standalone });
	const FLine Line = FLine::Spawn(World, FastBelt, { 1000.f });
	Line.Source->MaxGiven = 2;
	Line.Sink->bTakes = false;
	RunFactory(World, 4.f);
	AKRBuildableConveyorBelt* const Belt = Line.GetBelts()[0];
	AKRCharacterPlayer* const Player = GetOrSpawnCharacter(World->SpawnActor<AKRPlayerController>());

	FUseState State;
	const auto UseAt = [&](double X)
	{
		// The order matters: the state found here is what the use acts on and what the text
		// describes. The text therefore still names the item after it has been picked up.
		IKRUseableInterface::Execute_UpdateUseState(Belt, Player, FVector(X, 0.0, 0.0), nullptr, State);
		IKRUseableInterface::Execute_OnUse(Belt, Player, State);
		return IKRUseableInterface::Execute_GetLookAtDecription(Belt, Player, State).ToString();
	};
	EXPECT_TRUE(UseAt(300.0).IsEmpty());
	EXPECT_TRUE(UseAt(880.0).Contains(TEXT("pick up Tin Plate from Steel Belt")));
	EXPECT_EQ(ABeltTerminal::GetNumber(Player->GetInventory()->GetStackFromIndex(0).Item), 1);

	// Adds single items until none fits, so the next use finds a full inventory.
	while (Player->GetInventory()->AddStack(FInventoryStack(Line.Source->MakeItem(5))) > 0)
	{
	}
	EXPECT_EQ(UseAt(1000.0), TEXT("No room for Tin Ore from Steel Belt"));
	// The refused ore stays on the belt.
	EXPECT_EQ(Line.GetNumbers(), FirstNumbers(1));
}
