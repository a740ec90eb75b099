/*
 * Plays a client who lays conveyor belts and checks what the server builds from it. Most tests
 * follow one path: spawn buildings on the server, replicate them, hold a recipe, aim and click
 * until the hologram is complete, then send or build and inspect the server's world. Client and
 * server can be made to disagree by letting no time pass, delaying the network or overwriting the
 * hologram's spline, which shows what the server works out for itself. Other tests stay with the
 * hologram and check its poles, directions and reused components.
 */
#include "Belts.h"
#include "Buildables/KRBuildablePole.h"
#include "Components/SplineMeshComponent.h"
#include "ConveyorBuilders.h"
#include "Hologram/KRConveyorBeltHologram.h"
#include "Hologram/KRConveyorDisqualifiers.h"
#include "Math/RandomStream.h"
#include "SeedOf.h"

namespace
{
	class Belts : public FConveyorBuilders
	{
	public:
		using FConveyorBuilders::FConveyorBuilders;

		/** Holds a belt and fixes its start at the output of a new source on the site, which lies at (200, -100, 100) from it. */
		AKRBuildable* StartAtSource()
		{
			AKRBuildable* const Source = PutSource(Site);
			Replicate();
			Ada.Gun->Hold(SlowBeltRecipe);
			Ada.AimAtPort(GetOutput(Source));
			EXPECT_FALSE(Ada.Click());
			return Source;
		}

		/** Returns the names of the enabled children. */
		static FString EnabledPolesOf(const AKRHologram* Belt)
		{
			TArray<FString> Names;
			for (const AKRHologram* Child : Belt->GetHologramChildren())
			{
				if (!Child->IsDisabled())
				{
					Names.Add(Child->GetNameWithinParent().ToString());
				}
			}
			return FString::Join(Names, TEXT(" "));
		}

		/** Replaces the spline of the client's hologram. */
		void ForgeSpline(const TArray<FSplinePointData>& Points) { SetValue(Ada.GetHologram(), TEXT("mSplineData"), Points); }

		// Looks the port up again at each call, since holding another recipe can put a new
		// hologram in place of the old one.
		UKRFactoryConnectionComponent* FarEnd() const
		{
			return CastChecked<AKRBuildableHologram>(Ada.GetHologram())->GetCachedFactoryConnectionComponents()[1];
		}
	};

	class BeltsWithoutPoles : public Belts
	{
	public:
		BeltsWithoutPoles()
			: Belts(false)
		{}
	};

	// Two ports that meet share a place and face each other, so the dot product of their
	// directions is close to -1.
	void ExpectToMeet(const UKRFactoryConnectionComponent* BeltPort, const UKRFactoryConnectionComponent* Port)
	{
		EXPECT_EQ(BeltPort->GetConnection(), Port);
		EXPECT_TRUE(IsNear(BeltPort->GetComponentLocation(), Port->GetComponentLocation()));
		EXPECT_LT(BeltPort->GetForwardVector() | Port->GetForwardVector(), -0.99);
	}
}

TEST_F(Belts, JoinRandomPortsFromEitherEndAndDeliverAlsoAfterALoad)
{
	FRandomStream Random(SeedOf(13));
	TArray<FVector> Served;
	for (int32 Index = 0; Index < 12; ++Index)
	{
		SCOPED_TRACE(Index);
		// The pairs stand in a grid of three columns and four rows. Index 5, for example, has
		// column 2 and row 1, which puts its origin at (0, -1300, 0) from the site.
		const FVector Origin = Site + FVector(-9000 + Index % 3 * 4500, -3500 + Index / 3 * 2200, 0);
		const FVector Offset(Random.FRandRange(1500.0, 3000.0), Random.FRandRange(-600.0, 600.0), Random.FRandRange(0.0, 300.0));
		UKRFactoryConnectionComponent* const Output = GetOutput(PutSource(Origin, Random.FRandRange(-100.0, 100.0)));
		UKRFactoryConnectionComponent* const Input = GetInput(PutDepot(Origin + Offset, Random.FRandRange(-100.0, 100.0)));
		Ada.Restock();
		Replicate();

		// Four successive indices cover each pairing of start and mode: 0 and 1 use the default
		// mode from the output and from the input, 2 and 3 do the same in the right-angle mode.
		const bool bStartsAtInput = Index % 2 != 0;
		Ada.SetMode(Index % 4 < 2 ? nullptr : TEXT("Conveyors/BuildMode_RightAngle"));
		Ada.Gun->Hold(FastBeltRecipe);
		Ada.AimAtPort(bStartsAtInput ? Input : Output);
		ASSERT_FALSE(Ada.Click());
		Ada.AimAtPort(bStartsAtInput ? Output : Input);
		// Random ports can demand a bend that no belt may have. Such a pair is skipped, provided
		// that a conveyor rule is among the reasons.
		if (!Ada.Click())
		{
			EXPECT_TRUE(ReasonsOf(Ada.GetHologram()).Contains(TEXT("Conveyor"))) << "Only its shape may refuse the belt.";
			continue;
		}

		Ada.Gun->RequestBuild();
		ASSERT_TRUE(AdvanceUntil([&] { return Output->IsConnected(); }, 2));
		const AKRBuildableConveyorBelt* const Belt = CastChecked<AKRBuildableConveyorBelt>(Output->GetConnectedBuildable());
		// Connection 0 has to be at the output even when the player began at the input, so a belt
		// drawn backwards must be turned round.
		ExpectToMeet(Belt->GetConnection0(), Output);
		ExpectToMeet(Belt->GetConnection1(), Input);
		// The fast belt costs 4 plates per 200 of length, rounded to whole pieces: a length of
		// 2440 gives 12.2, thus 12 pieces and 48 plates.
		EXPECT_EQ(100 - Ada.Count(), 4 * FMath::RoundToInt32(Belt->GetLength() / 200));
		// Locations are kept instead of pointers, because the buildings are looked up again in
		// another world after the restart.
		Served.Add(Origin + Offset);
	}
	// Without a minimum the test could pass with every pair skipped.
	EXPECT_GE(Served.Num(), 3);
	EXPECT_TRUE(FindStanding<AKRBuildablePole>(Server).IsEmpty());

	Advance(12, 0.1f);
	TArray<int32> Delivered;
	for (const FVector& Location : Served)
	{
		Delivered.Add(CountClay(FindBuildingAt(Server, Location)));
		EXPECT_GT(Delivered.Last(), 0);
	}

	FTestWorld& Loaded = Restart(Server);
	Advance(2, 0.1f);
	for (int32 Index = 0; Index < Served.Num(); ++Index)
	{
		EXPECT_GT(CountClay(FindBuildingAt(Loaded, Served[Index])), Delivered[Index]);
	}
}

TEST_F(Belts, InTheOpenBringTheirPolesAtTheHeightsOfTheirMeshes)
{
	const FVector Far = Site + FVector(-2000, 0, 0);
	AKRHologram* const Hologram = Ada.Gun->Hold(SlowBeltRecipe);
	Ada.Gun->AimAt(Site);
	EXPECT_EQ(EnabledPolesOf(Hologram), TEXT("Pole0"));
	EXPECT_FALSE(Ada.Click());
	// A pole takes one of the heights that its meshes offer. The aim at 340 here gives a port at
	// 300, and the aim at 900 further down gives 500.
	Ada.AimAtHeight(Site, 340);
	EXPECT_FALSE(Ada.Click());

	Ada.Gun->AimAt(Far);
	EXPECT_FALSE(Hologram->DoMultiStepPlacement(true)) << "A release does not finish a free end.";
	// The aim moves sideways to show that the refused release left the end free. It follows at the
	// low height of 100.
	Ada.Gun->AimAt(Far + FVector(0, 500, 0));
	EXPECT_TRUE(IsNear(FarEnd()->GetComponentLocation(), Far + FVector(0, 500, 100)));
	Ada.Gun->AimAt(Far);
	EXPECT_FALSE(Ada.Click());
	Ada.AimAtHeight(Far, 900);
	ASSERT_TRUE(Ada.Click());

	const AKRBuildableConveyorBelt* const Belt = Ada.Build<AKRBuildableConveyorBelt>();
	// The belt is 2000 long and rises by 200, so it measures about 2010, which rounds to 10 pieces
	// of one plate. The two poles cost one plate each.
	EXPECT_EQ(100 - Ada.Count(), 10 + 2);
	EXPECT_TRUE(IsNear(Belt->GetConnection0()->GetComponentLocation(), Site + FVector(0, 0, 300)));
	EXPECT_TRUE(IsNear(Belt->GetConnection1()->GetComponentLocation(), Far + FVector(0, 0, 500)));
	const TArray<AKRBuildablePole*> Poles = FindStanding<AKRBuildablePole>(Server);
	ASSERT_EQ(Poles.Num(), 2);
	EXPECT_TRUE(IsNear(Poles[0]->mSnapOnly0->GetComponentLocation(), Site + FVector(0, 0, 300)));
	EXPECT_TRUE(IsNear(Poles[1]->mSnapOnly0->GetComponentLocation(), Far + FVector(0, 0, 500)));
}

TEST_F(Belts, AFailedAdjustmentLowersTheEndPoleAndLetsItMoveAgain)
{
	StartAtSource();
	const FVector Foot = Site + FVector(700, -100, 0);
	Ada.Gun->AimAt(Foot);
	EXPECT_FALSE(Ada.Click());
	// The belt starts at (200, -100, 100), so this end is 500 away and 400 higher. That is a slope
	// of about 39 degrees, and the limit lies near 35.
	Ada.AimAtHeight(Foot, 500);
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("ConveyorTooSteep"));

	EXPECT_FALSE(Ada.GetHologram()->DoMultiStepPlacement(false));
	Ada.AimAtHeight(Foot, 500);
	EXPECT_TRUE(IsNear(FarEnd()->GetComponentLocation(), Foot + FVector(0, 0, 500))) << "A press changes nothing.";

	// The release is what gives up the adjustment: the pole drops back to 100 and follows the aim
	// again.
	EXPECT_FALSE(Ada.GetHologram()->DoMultiStepPlacement(true));
	Ada.Gun->AimAt(Foot + FVector(500, 0, 0));
	EXPECT_TRUE(IsNear(FarEnd()->GetComponentLocation(), Foot + FVector(500, 0, 100)));
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT(""));
}

TEST_F(Belts, EachSurfaceGetsItsOwnPoleAndArrivalDirection)
{
	Put(TEXT("Architecture/Build_Wall"), Site + FVector(2000, 1000, 0), FRotator(0, 90, 0));
	Put(TEXT("Architecture/Build_SolidSlab"), Site + FVector(2000, -1500, 550));
	StartAtSource();
	AKRHologram* const Hologram = Ada.GetHologram();
	const FVector Start = Site + FVector(200, -100, 100);
	const auto AimAtGround = [&] { Ada.Gun->AimAt(Site + FVector(3000, 400, 0)); };
	// The second argument is where the look comes from. It puts the eye in front of the wall, and
	// for the ceiling below the slab, so that the intended face is hit.
	const auto AimAtWall = [&] { Ada.Gun->AimAt(Site + FVector(2000, 975, 200), Site + FVector(2000, 0, 200)); };
	const auto AimAtCeiling = [&] { Ada.Gun->AimAt(Site + FVector(2000, -1500, 500), Site + FVector(2000, -1500, 100)); };

	AimAtWall();
	EXPECT_EQ(EnabledPolesOf(Hologram), TEXT("WallPole1"));
	// The wall's face is at Y 975 and the port stands 100 in front of it. The ceiling's face is at
	// 500 and its port hangs 200 below.
	EXPECT_TRUE(IsNear(FarEnd()->GetComponentLocation(), Site + FVector(2000, 875, 200)));
	EXPECT_GT(FarEnd()->GetForwardVector().X, 0.99) << "The belt runs along the wall.";

	AimAtCeiling();
	EXPECT_EQ(EnabledPolesOf(Hologram), TEXT("CeilingPole1"));
	EXPECT_TRUE(IsNear(FarEnd()->GetComponentLocation(), Site + FVector(2000, -1500, 300)));
	const AKRHologram* const Hanger = Hologram->GetNudgeHologramTarget();
	EXPECT_GT(Hanger->FindComponentByClass<UKRFactoryConnectionComponent>()->GetForwardVector() | FarEnd()->GetForwardVector(), 0.999);
	EXPECT_TRUE(IsNear(Hanger->GetActorLocation(), Site + FVector(2000, -1500, 500)));
	EXPECT_EQ(Ada.Send(), TEXT(""));

	AimAtGround();
	EXPECT_EQ(EnabledPolesOf(Hologram), TEXT("Pole1"));
	const double LineYaw = (FarEnd()->GetComponentLocation() - Start).Rotation().Yaw;
	EXPECT_NEAR(FarEnd()->GetComponentRotation().Yaw, LineYaw, 0.1);

	// Once it is scrolled, the pole keeps its direction wherever it goes, and the belt meets a wall pole from behind.
	Hologram->Scroll(3);
	Ada.Gun->AimAt(Site + FVector(3000, -600, 0));
	// A scroll step is 10 degrees and starts from the snapped direction of the line. That line
	// runs 2800 along X and 500 along Y, about 10.1 degrees, so three steps give 10 + 30 = 40.
	EXPECT_NEAR(FarEnd()->GetComponentRotation().Yaw, FMath::GridSnap(LineYaw, 10.0) + 30, 0.1);
	AimAtWall();
	EXPECT_LT(FarEnd()->GetForwardVector().X, -0.99);

	Ada.SetMode(TEXT("Conveyors/BuildMode_RightAngle"));
	Hologram->Scroll(1);
	Ada.SetMode(nullptr);
	AimAtWall();
	EXPECT_LT(FarEnd()->GetForwardVector().X, -0.99) << "Scrolling does nothing in the right-angle mode.";
}

TEST_F(Belts, AnotherRecipeGoesOnFromAWallPole)
{
	Put(TEXT("Architecture/Build_Wall"), Site, FRotator(0, 90, 0));
	const AKRBuildable* const Depot = PutDepot(Site + FVector(-2000, -225, 100), 180);
	Replicate();
	Ada.Gun->Hold(SlowBeltRecipe);
	Ada.Gun->AimAt(Site + FVector(0, -25, 200), Site + FVector(0, -1000, 200));
	EXPECT_FALSE(Ada.Click());

	// The start was fixed with the slow recipe. The hologram for the fast one must take over the
	// wall pole, including its place 100 in front of the wall's face at Y -25.
	Ada.Gun->GetBuildState()->SetActiveRecipe(LoadContentClass(FastBeltRecipe));
	Ada.AimAtPort(GetInput(Depot));
	const AKRHologram* const New = Ada.GetHologram();
	EXPECT_EQ(EnabledPolesOf(New), TEXT("WallPole0"));
	EXPECT_EQ(ReasonsOf(New), TEXT(""));
	EXPECT_TRUE(IsNear(New->GetActorLocation(), Site + FVector(0, -125, 200)));
	EXPECT_TRUE(Ada.GetHologram()->DoMultiStepPlacement(true));
	EXPECT_EQ(Ada.Build<AKRBuildableConveyorBelt>()->GetConnection1()->GetConnection(), GetInput(Depot));
	// Nine pieces of the fast belt at 4 plates each, and one plate for the wall pole.
	EXPECT_EQ(100 - Ada.Count(), 4 * 9 + 1);
}

TEST_F(Belts, AnEndThatMovesToAPortJustBeforeTheClickGetsNoPole)
{
	// The depot is put up before StartAtSource, whose call of Replicate then brings both buildings
	// to the client.
	UKRFactoryConnectionComponent* const Input = GetInput(PutDepot(Site + FVector(2400, 0, 0)));
	const AKRBuildable* const Source = StartAtSource();
	NetSockets::SetLocalConditions({ .Delay = 0.3 });

	// The server's hologram still has the end on open ground when the request arrives.
	Ada.Gun->AimAt(Site + FVector(1500, 500, 0));
	ASSERT_EQ(Ada.Send(), TEXT(""));
	ASSERT_EQ(EnabledPolesOf(Ada.OnServer->GetHologram()), TEXT("Pole1"));

	Ada.AimAtPort(Input);
	ASSERT_TRUE(Ada.Click());
	Ada.Gun->RequestBuild();
	ASSERT_TRUE(AdvanceUntil([&] { return Input->IsConnected(); }, 5));
	EXPECT_TRUE(GetOutput(Source)->IsConnected());
	// The price is that of 10 belt pieces alone. A pole left over from the server's earlier state
	// would add a plate and stand in the world.
	EXPECT_EQ(100 - Ada.Count(), 10);
	EXPECT_TRUE(FindStanding<AKRBuildablePole>(Server).IsEmpty());
}

TEST_F(Belts, JoinAnotherThatHasNotYetReachedTheClientAtEitherEndOfIt)
{
	const FVector Left = Site + FVector(-1500, 0, 0);
	const FVector Right = Site + FVector(1500, 0, 0);
	const FVector Feet[] = { Left, Site, Right, Right + FVector(1500, 0, 0) };
	for (const FVector& Foot : Feet)
	{
		Put(TEXT("Conveyors/Build_Trestle"), Foot);
	}
	Replicate();

	// The client does not receive the first belt, because no time passes.
	const auto Place = [&](int32 From, int32 To)
	{
		Ada.Gun->Hold(SlowBeltRecipe);
		// The offsets of 50 choose the side of the trestle that faces the other end of the belt.
		Ada.Gun->AimAt(Feet[From] + FVector(50, 0, 0));
		EXPECT_FALSE(Ada.Click());
		Ada.Gun->AimAt(Feet[To] + FVector(-50, 0, 0));
		EXPECT_TRUE(Ada.Click());
	};
	const auto Lay = [&](int32 From, int32 To)
	{
		Place(From, To);
		return Ada.Build<AKRBuildableConveyorBelt>();
	};
	// The middle belt comes first, so that each neighbour meets a different end of it. The client
	// knows neither joint, and the server must find both when it builds.
	const AKRBuildableConveyorBelt* const Middle = Lay(1, 2);
	const AKRBuildableConveyorBelt* const Next = Lay(2, 3);
	const AKRBuildableConveyorBelt* const Previous = Lay(0, 1);
	EXPECT_EQ(Middle->GetConnection1()->GetConnection(), Next->GetConnection0());
	EXPECT_EQ(Middle->GetConnection0()->GetConnection(), Previous->GetConnection1());
	Place(0, 1);
	EXPECT_EQ(Ada.Send(), TEXT("EncroachingSoftClearance IdenticalOverlappingBuildable InvalidPlacement")) << "The same belt stands there already.";

	Ada.Gun->Hold(SlowLiftRecipe);
	Ada.Gun->AimAt(Feet[3] + FVector(50, 0, 0));
	EXPECT_FALSE(Ada.Click());
	Ada.AimAtHeight(Feet[3], 600);
	EXPECT_TRUE(Ada.Click());
	// A lift has to join an unseen belt in the same way, here at the last trestle. It is not a
	// belt, so the common base class is asked for.
	EXPECT_EQ(Ada.Build<AKRBuildableConveyorBase>()->GetConnection0()->GetConnection(), Next->GetConnection1());
}

TEST_F(Belts, LaidInBothDirectionsFromASupportBecomeOneLine)
{
	const FVector Feet[] = { Site + FVector(-1500, 0, 0), Site, Site + FVector(1500, 0, 0) };
	for (const FVector& Foot : Feet)
	{
		Put(TEXT("Conveyors/Build_Trestle"), Foot);
	}
	Replicate();

	// The client does not receive the first belt, because no time passes.
	const auto Lay = [&](const FVector& End)
	{
		const FVector Outwards = (End - Site).GetSafeNormal() * 50;
		Ada.Gun->Hold(SlowBeltRecipe);
		Ada.Gun->AimAt(Site + Outwards);
		EXPECT_FALSE(Ada.Click());
		Ada.Gun->AimAt(End - Outwards);
		EXPECT_TRUE(Ada.Click());
		return Ada.Build<AKRBuildableConveyorBelt>();
	};
	const AKRBuildableConveyorBelt* const First = Lay(Feet[0]);
	const AKRBuildableConveyorBelt* const Second = Lay(Feet[2]);
	// Both belts were drawn away from the support, yet items must pass through it. The second is
	// therefore built the other way round, with its connection 1 at the support.
	EXPECT_EQ(First->GetConnection0()->GetConnection(), Second->GetConnection1());
}

TEST_F(Belts, JoinTheBeltThatHasReplacedTheirTarget)
{
	for (const bool bDissolves : { true, false })
	{
		SCOPED_TRACE(bDissolves);
		const AKRBuildable* const Source = PutSource(Site + FVector(0, bDissolves ? 0 : 2000, 0));
		const FVector Start = GetOutput(Source)->GetComponentLocation() + FVector(1000, 0, 0);
		AKRBuildableConveyorBelt* const Old = SpawnBeltRun(Server, SlowBelt, Start, { 800.f })[0];
		Replicate();
		Ada.Gun->Hold(SlowBeltRecipe);
		Ada.AimAtPort(GetOutput(Source));
		Ada.Click();
		Ada.Gun->AimAt(Start, Start + FVector(-100, 0, 500));
		ASSERT_TRUE(Ada.Click());

		// A dismantled belt and a destroyed one leave the server in different states, and the
		// client's hologram still aims at the old belt in both. The cast gives the two branches of
		// the conditional the same type.
		bDissolves ? IKRDismantleInterface::Execute_Dismantle(Old) : static_cast<void>(Old->Destroy());
		const AKRBuildableConveyorBelt* const New = SpawnBeltRun(Server, FastBelt, Start, { 800.f })[0];
		const AKRBuildableConveyorBelt* const Belt = Ada.Build<AKRBuildableConveyorBelt>();
		EXPECT_EQ(Belt->GetConnection1()->GetConnection(), New->GetConnection0());
	}
}

TEST_F(Belts, OfTwoPlayersWhoTakeOnePortOnlyTheFirstBuilds)
{
	const FRemoteBuilder Bo = AddBuilder(TEXT("?Name=Bo"));
	const AKRBuildable* const Source = PutSource(Site);
	const AKRBuildable* const Depot = PutDepot(Site + FVector(2400, 0, 0));
	Replicate();
	for (const int32 Index : { 0, 1 })
	{
		// Each player starts at an output of their own, and both want the depot's single input.
		// Both requests go out before time passes.
		const FRemoteBuilder& Builder = Index == 0 ? Ada : Bo;
		Builder.Gun->Hold(SlowBeltRecipe);
		Builder.AimAtPort(GetOutput(Source, Index));
		Builder.Click();
		Builder.AimAtPort(GetInput(Depot));
		ASSERT_TRUE(Builder.Click());
		Builder.Gun->RequestBuild();
	}
	Advance(1);
	EXPECT_EQ(FindStanding<AKRBuildableConveyorBelt>(Server).Num(), 1);
	// Exactly one output may be connected, and the two checks that follow tie each player's
	// payment to that player's own output.
	EXPECT_NE(GetOutput(Source, 0)->IsConnected(), GetOutput(Source, 1)->IsConnected());
	EXPECT_EQ(Ada.Count() < 100, GetOutput(Source, 0)->IsConnected());
	EXPECT_EQ(Bo.Count() < 100, GetOutput(Source, 1)->IsConnected());
}

TEST_F(Belts, TheServerMeasuresLengthAlongTheCurveAndSlopeAlongTheChords)
{
	Ada.Gun->Hold(SlowBeltRecipe);
	Ada.Gun->AimAt(Site + FVector(0, 3000, 0));
	Ada.Click();
	Ada.Click(); // The pole stays low.
	Ada.Gun->AimAt(Site + FVector(1000, 3000, 0));
	// The hologram is raised so that the spline that falls by about 575 still ends well above the
	// ground.
	Ada.GetHologram()->AddActorWorldOffset(FVector(0, 0, 2000));
	const auto Slope = [](double Degrees) { return MakeStraightSpline(FRotator(Degrees, 0, 0).Vector() * 1000); };
	// The curve leaves along Bulge and returns against it, which puts its middle a quarter of
	// Bulge off the chord. The arch over 5500 swings out by 1000 and so exceeds 5600, although its
	// ends are near enough.
	const auto Arch = [](double Length, const FVector& Bulge) { return TArray<FSplinePointData>{ { FVector(0), Bulge }, { FVector(Length, 0, 0), -Bulge } }; };
	const struct
	{
		TArray<FSplinePointData> Points;
		const TCHAR* Reasons;
	} Cases[] = {
		{ MakeStraightSpline(FVector(5600, 0, 0)), TEXT("") },
		{ MakeStraightSpline(FVector(5600.3, 0, 0)), TEXT("ConveyorTooLong") },
		{ Arch(5500, FVector(0, 4000, 0)), TEXT("ConveyorTooLong") },
		{ MakeStraightSpline(FVector(1e20, 0, 0)), TEXT("ConveyorTooLong") },
		{ MakeStraightSpline(FVector(100.03, 0, 0)), TEXT("") },
		{ Arch(100, FVector(0, 1000, 0)), TEXT("ConveyorTooShort") },
		{ Slope(34.9), TEXT("") },
		{ Slope(35.1), TEXT("ConveyorTooSteep") },
		{ Slope(-35.1), TEXT("ConveyorTooSteep") },
		{ Arch(1000, FVector(0, 0, 2000)), TEXT("") },
	};
	for (const auto& Case : Cases)
	{
		ForgeSpline(Case.Points);
		// The difference of the two addresses is the index of the case, which tells a failing row
		// apart.
		EXPECT_EQ(Ada.Send(), Case.Reasons) << &Case - Cases;
	}
}

TEST_F(Belts, AnUpgradeKeepsShapeLinksAndLoadWhateverTheMessageSays)
{
	for (const bool bIsForged : { false, true })
	{
		SCOPED_TRACE(bIsForged);
		const FVector Origin = Site + FVector(0, bIsForged ? 2000 : 0, 0);
		UKRFactoryConnectionComponent* const Output = GetOutput(PutSource(Origin));
		UKRFactoryConnectionComponent* const Input = GetInput(PutDepot(Origin + FVector(1600, 0, 0)));
		AKRBuildableConveyorBelt* const Old = SpawnBeltRun(Server, SlowBelt, Output->GetComponentLocation(), { 1200.f }, Output, Input)[0];
		Advance(6, 0.1f);
		const int32 Load = Old->GetItems().Num();
		ASSERT_GT(Load, 3);

		Ada.Gun->Hold(SlowBeltRecipe);
		Ada.Gun->AimAt(Origin + FVector(800, -100, 100));
		EXPECT_EQ(Ada.GetHologram()->GetUpgradedActor(), nullptr) << "A belt is not upgraded to its own class.";
		EXPECT_TRUE(Ada.Send(Old).Contains(TEXT("InvalidPlacement")));

		Ada.Gun->Hold(FastBeltRecipe);
		// In the forged round the client aims at open ground, so its hologram holds an ordinary
		// unfinished belt. Its spline and port direction are then overwritten, and Build still
		// names the old belt as the one to upgrade.
		Ada.Gun->AimAt(Origin + (bIsForged ? FVector(800, 900, 0) : FVector(800, -100, 100)));
		EXPECT_EQ(Ada.Click(), !bIsForged);
		if (bIsForged)
		{
			ForgeSpline(MakeStraightSpline(FVector(0, 9000, 9000)));
			FarEnd()->SetDirection(EFactoryConnectionDirection::FCD_INPUT);
		}

		const int32 PlatesBefore = Ada.Count();
		const AKRBuildableConveyorBelt* const New = Ada.Build<AKRBuildableConveyorBelt>(Old);
		// A belt of 1200 has 6 pieces. Each costs 4 plates as a fast belt and gives back 1 from
		// the slow one, so 18 plates are paid.
		EXPECT_EQ(PlatesBefore - Ada.Count(), 6 * (4 - 1));
		EXPECT_EQ(Ada.Count(TEXT("Items/Desc_Clay")), 100) << "The load is not refunded as well.";
		EXPECT_TRUE(Old->GetIsDismantled());
		EXPECT_NEAR(New->GetLength(), 1200, 0.1);
		// The items move over to the new belt. Together with the unchanged clay in the bag, this
		// shows that they are neither lost nor paid out twice.
		EXPECT_EQ(New->GetItems().Num(), Load);
		ExpectToMeet(New->GetConnection0(), Output);
		ExpectToMeet(New->GetConnection1(), Input);
		EXPECT_TRUE(FindStanding<AKRBuildablePole>(Server).IsEmpty());
		Advance(4, 0.1f);
		EXPECT_GT(CountClay(Input->GetOwner()), Load);
	}
}

TEST_F(Belts, MeshesAndTheArrowAreReused)
{
	StartAtSource();
	const auto AimAtLength = [&](double Length)
	{
		Ada.Gun->AimAt(Site + FVector(200 + Length, -100, 0));
		return TInlineComponentArray<USplineMeshComponent*>(Ada.GetHologram());
	};
	const auto Meshes = AimAtLength(1100.5);
	// A mesh covers about 200, and the number is rounded: 1100.5 gives 5.5 and so 6 meshes, and
	// 1250 gives 6.25 and still 6. The meshes are stretched to end exactly at the belt's length.
	ASSERT_EQ(Meshes.Num(), 6);
	EXPECT_TRUE(IsNear(Meshes.Last()->GetEndPosition(), FVector(1100.5, 0, 0)));
	const int32 NumComponents = Ada.GetHologram()->GetComponents().Num();
	EXPECT_TRUE(AimAtLength(1250) == Meshes);
	EXPECT_EQ(Ada.GetHologram()->GetComponents().Num(), NumComponents);
	// The longest belt is 5600, which makes 5600 / 200 = 28 meshes however far away the aim is.
	EXPECT_EQ(AimAtLength(9000).Num(), 28) << "What lies beyond the longest belt gets no meshes.";
	EXPECT_EQ(AimAtLength(800)[3], Meshes[3]);

	CastChecked<AKRSplineHologram>(Ada.GetHologram())->ResetBuildSteps();
	Ada.Gun->AimAt(Site + FVector(1500, 0, 0));
	Ada.Click();
	// The belt has been started a second time with the same hologram. A second arrow at the far
	// end would show up as another attached child.
	EXPECT_EQ(FarEnd()->GetAttachChildren().Num(), 1);
}

TEST_F(Belts, AnUnchangedAimKeepsTheMarkersAroundTheEndPole)
{
	const FVector DepotLocation = Site + FVector(5000, 600, 0);
	PutDepot(DepotLocation);
	StartAtSource();
	// The markers hang on the client's copy of the port, so the depot is looked up in the client's
	// world.
	const USceneComponent* const Port = GetInput(FindBuildingAt(Ada.GetWorld(), DepotLocation));
	const auto AimBesideDepot = [&]
	{
		Ada.Gun->AimAt(DepotLocation + FVector(-500, -500, 0));
		// The list is copied. A reference would follow later changes, and the comparison below
		// would then compare the list with itself.
		return TArray<TObjectPtr<USceneComponent>>(Port->GetAttachChildren());
	};

	const TArray<TObjectPtr<USceneComponent>> Markers = AimBesideDepot();
	ASSERT_EQ(EnabledPolesOf(Ada.GetHologram()), TEXT("Pole1"));
	ASSERT_EQ(Markers.Num(), 1);
	EXPECT_TRUE(AimBesideDepot() == Markers);
}

TEST_F(Belts, APoleOfOneHeightDoesNotFinishABeltThatHasNoShape)
{
	// The default is changed before StartAtSource, because a hologram takes its defaults from the
	// class when it is spawned.
	SetValue<UClass*>(
		ChangeDefaults<UObject>(LoadContentClass(TEXT("Conveyors/Holo_Belt"))), TEXT("mDefaultConveyorPoleRecipe"), LoadContentClass(StackableRecipe));
	StartAtSource();
	Ada.Gun->AimAt(Site + FVector(1500, -100, 0));
	// A scroll by 0 turns nothing but fixes the direction of the pole, so the belt must bend twice
	// to reach a point at the side.
	Ada.GetHologram()->Scroll(0);

	// The pole keeps facing ahead, and the two bends of the S have no room.
	Ada.Gun->AimAt(Site + FVector(500, -500, 0));
	ASSERT_TRUE(ReasonsOf(Ada.GetHologram()).Contains(TEXT("ConveyorInvalidShape")));
	EXPECT_FALSE(Ada.Click());
	Ada.Gun->AimAt(Site + FVector(1500, -500, 0));
	// At 1300 ahead of the start there is room for both bends. One click is enough, since this
	// pole has no height to choose.
	EXPECT_TRUE(Ada.Click());
}

TEST_F(BeltsWithoutPoles, StartAndEndOnlyAtPorts)
{
	Ada.Gun->Hold(SlowBeltRecipe);
	Ada.Gun->AimAt(Site + FVector(0, 2000, 0));
	// The scroll comes while neither a port nor a pole holds the start, and it must not change the
	// reason for the refusal.
	Ada.GetHologram()->Scroll(1);
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("BeltMustSnap"));
	EXPECT_EQ(UKRConstructDisqualifier::GetDisqualifyingText(UKRCDBeltMustSnap::StaticClass()).ToString(), TEXT("A belt must start at a port or on a pole."));
	EXPECT_EQ(Ada.Send(), TEXT("InvalidPlacement"));

	AKRBuildable* const Depot = PutDepot(Site + FVector(2400, 0, 0));
	StartAtSource();
	Ada.Gun->AimAt(Site + FVector(1500, 500, 0));
	EXPECT_FALSE(Ada.Click());
	Ada.AimAtPort(GetInput(Depot));
	EXPECT_TRUE(Ada.Click());
	EXPECT_EQ(Ada.Send(), TEXT(""));
	// The depot vanishes on the server without being replicated. The client's hologram still ends
	// at its port, so the refusal has to come from the server.
	Depot->Destroy();
	EXPECT_EQ(Ada.Send(), TEXT("InvalidPlacement"));
}
