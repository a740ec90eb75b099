/*
 * Checks how lifts, poles and lift holes are previewed, priced and built when a client aims and
 * the server constructs. A typical test puts buildings on the server, replicates them so that the
 * client can aim at them, holds a recipe, aims and clicks through the steps, and then compares the
 * hologram with what the server built and charged. Several tests overwrite hologram properties on
 * the client before sending, to show which values the server works out again or refuses. Cases in
 * one test stand at different places, spaced by their index, so that they do not disturb each
 * other.
 */
#include "Buildables/KRBuildablePole.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "ConveyorBuilders.h"
#include "Engine/StaticMesh.h"
#include "Hologram/KRConveyorLiftHologram.h"
#include "Hologram/KRPoleHologram.h"
#include "Lifts.h"
#include "Lightweights.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "ValueOf.h"

namespace
{
	class Lifts : public FConveyorBuilders
	{
	public:
		AKRBuildablePassthrough* PutHole(const FVector& Location, float Thickness = 100.f, const TCHAR* Package = TEXT("Conveyors/Build_LiftHole"))
		{
			// The thickness is set in the callback handed to the spawn helper. Lengths of lifts
			// are reckoned from the middle of a hole, so half of this value is hidden inside the
			// floor.
			return SpawnBuilding<AKRBuildablePassthrough>(
				Server, Package, Location, [Thickness](AKRBuildablePassthrough& Hole) { Hole.SetSnappedBuildingThickness(Thickness); });
		}

		/** Aims at the side of a hole, just above or just below its middle. */
		static void AimAtHole(const FRemoteBuilder& Builder, const AActor* Hole, bool bAbove = true)
		{
			const FVector Target = Hole->GetActorLocation() + FVector(0, 0, bAbove ? 10 : -10);
			Builder.Gun->AimAt(Target, Target + FVector(0, -500, 0));
		}

		// The cast fails unless Ada holds a lift recipe at this moment.
		AKRConveyorLiftHologram* Hologram() const { return CastChecked<AKRConveyorLiftHologram>(Ada.GetHologram()); }
		// The height is relative to the start of the lift and signed: a lift that runs downwards
		// has a negative one.
		double Height() const { return Hologram()->GetTopTransform().GetTranslation().Z; }

		/** Returns the meshes of the preview with their heights, such as "Foot0 Shaft150". */
		FString Segments() const
		{
			TArray<FString> Names;
			for (const UStaticMeshComponent* Mesh : TInlineComponentArray<UStaticMeshComponent*>(Hologram()))
			{
				// Only meshes without collision are listed, and only those whose name starts with
				// the seven letters that RightChop cuts off below.
				if (Mesh->GetStaticMesh() && Mesh->GetStaticMesh()->GetName().StartsWith(TEXT("SM_Lift"))
					&& Mesh->GetCollisionEnabled() == ECollisionEnabled::NoCollision)
				{
					Names.Add(
						FString::Printf(TEXT("%s%d"), *Mesh->GetStaticMesh()->GetName().RightChop(7), FMath::RoundToInt32(Mesh->GetRelativeLocation().Z)));
				}
			}
			return FString::Join(Names, TEXT(" "));
		}
	};

	using Poles = FConveyorBuilders;
	using Holes = FConveyorBuilders;
}

TEST_F(Lifts, HeightsAndSegmentsFollowTheAimAndTheHole)
{
	const struct
	{
		float HoleThickness;
		bool bLeavesUpwards;
		// Both are measured from the start of the lift, which is the middle of the hole if there
		// is one.
		double Aimed, Height;
		const TCHAR* Segments = nullptr;
	} Cases[] = {
		{ 0, true, 437, 400, TEXT("Foot0 Shaft150 Head400") },
		{ 0, true, 451, 500 },
		{ 0, true, 0, 400 },
		{ 0, true, 600, 600, TEXT("Foot0 Shaft150 Shaft350 Head600") },
		{ 0, true, -600, -600, TEXT("Head0 Shaft-250 Shaft-450 Foot-600") },
		{ 0, true, 6000, 4800 },
		{ 400, true, -900, 300, TEXT("Shaft200 Head300") },
		{ 400, false, 900, -400, TEXT("Foot-400") },
		{ 400, false, -800, -800, TEXT("Shaft-400 Shaft-600 HalfShaft-700 Foot-800") },
		{ 100, true, 0, 150 },
		{ 100, false, 0, -250 },
		{ 100, true, 6000, 4850 },
		{ 100, false, -6000, -4850 },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FVector Place = Site + FVector((&Case - Cases) * -600.0, 0, 0);
		Ada.Gun->Hold(SlowLiftRecipe);
		if (Case.HoleThickness > 0)
		{
			const AActor* const Hole = PutHole(Place + FVector(0, 0, 1000), Case.HoleThickness);
			Replicate();
			AimAtHole(Ada, Hole, Case.bLeavesUpwards);
		}
		else
		{
			Ada.Gun->AimAt(Place);
		}
		// The first click only fixes the start, so it must not finish the placement.
		EXPECT_FALSE(Ada.Click());
		Ada.AimAtHeight(Hologram()->GetActorLocation(), Case.Aimed);
		EXPECT_NEAR(Height(), Case.Height, 0.01);
		// Rows without a list compare two empty strings, so their meshes are not checked.
		EXPECT_EQ(Case.Segments ? Segments() : FString(), Case.Segments ? Case.Segments : TEXT(""));

		EXPECT_NEAR(Ada.Build<AKRBuildableConveyorLift>()->GetTopTransform().GetTranslation().Z, Case.Height, 0.01);
		// Two plates are paid for each 200 of length, rounded to the nearest whole step: 500 / 200
		// = 2.5 becomes 3 and costs 6, while 4850 / 200 = 24.25 becomes 24 and costs 48. The sum
		// assumes that Ada starts from 100 plates, hence the restocking after each case.
		EXPECT_EQ(100 - Ada.Count(), 2 * FMath::RoundToInt32(FMath::Abs(Case.Height) / 200));
		Ada.Restock();
	}
}

TEST_F(Lifts, ThePortAtTheBottomDecidesTheDirectionBeforeTheModeDoes)
{
	const AKRBuildable* const Depot = PutDepot(Site);
	Replicate();
	const struct
	{
		UKRFactoryConnectionComponent* Port;
		bool bReversedMode, bIsReversed;
	} Cases[] = { { nullptr, false, false }, { nullptr, true, true }, { GetOutput(Depot), true, false }, { GetInput(Depot), false, true } };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		// The mode is set before the recipe is held, and also set back with null, because the rows
		// share one gun.
		Ada.SetMode(Case.bReversedMode ? TEXT("Conveyors/BuildMode_ReversedLift") : nullptr);
		Ada.Gun->Hold(SlowLiftRecipe);
		Case.Port ? Ada.AimAtPort(Case.Port) : Ada.Gun->AimAt(Site + FVector((&Case - Cases) * 500.0, -2000, 0));
		Ada.Click();
		Ada.AimAtHeight(Hologram()->GetActorLocation(), 800);

		const AKRBuildableConveyorLift* const Lift = Ada.Build<AKRBuildableConveyorLift>();
		EXPECT_EQ(Lift->GetIsReversed(), Case.bIsReversed);
		// End 0 is the bottom whichever way the items run. In the rows without a port this expects
		// that nothing is connected.
		EXPECT_EQ(Lift->GetConnectionAtEnd(0)->GetConnection(), Case.Port);
		EXPECT_TRUE(!Case.Port || IsNear(Lift->GetActorLocation(), Case.Port->GetConnectorLocation(true)));
	}
}

TEST_F(Lifts, TheTopSnapsOnlyToAPortStraightAheadAndNearTheGrid)
{
	const struct
	{
		double Ahead, Aside, Above;
		bool bSnaps;
	} Cases[] = { { 100, 0.5, 1010, true }, { 100, 1.5, 1000, false }, { 100, 0, 1050, false }, { 124, 0, 995, true }, { 126, 0, 1000, false },
		{ 100, 0, 300, true } };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FVector Place = Site + FVector((&Case - Cases) * -1000.0, 0, 0);
		// The added 200 and 100 make up for the place of the port on the depot, so that the rows
		// describe the port and not the middle of the building.
		PutDepot(Place + FVector(Case.Ahead + 200, Case.Aside + 100, Case.Above));
		Replicate();
		Ada.Gun->Hold(SlowLiftRecipe);
		Ada.Gun->AimAt(Place, Place + FVector(-100, 0, 100));
		Hologram()->DoMultiStepPlacement(false);
		Ada.AimAtHeight(Hologram()->GetActorLocation(), Case.Above);
		// A snapped hologram refuses to be nudged, which serves here as the sign of a snap.
		EXPECT_EQ(!Hologram()->CanNudgeHologram(), Case.bSnaps);
		EXPECT_TRUE(!Case.bSnaps || FMath::IsNearlyEqual(Height(), Case.Above, 0.01)) << Height();
	}
}

TEST_F(Lifts, TheTopSnapsToALiftHoleByAngleAtAnyHeight)
{
	const struct
	{
		FVector Offset;
		bool bSnaps;
		const TCHAR* Package = TEXT("Conveyors/Build_LiftHole");
	} Cases[] = { { FVector(1, 0, 400), true }, { FVector(10, 0, 400), false }, { FVector(10, 0, 6000), true },
		{ FVector(0, 0, 400), false, TEXT("Conveyors/Build_PipeHole") } };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FVector Place = Site + FVector((&Case - Cases) * -1000.0, 0, 0);
		Ada.Gun->Hold(SlowLiftRecipe)->SetScrollRotateValue(90);
		Ada.Gun->AimAt(Place);
		Ada.Click();
		// The hole appears only after the first click, when the bottom of the lift is already
		// fixed.
		const AKRBuildablePassthrough* const Hole = PutHole(Place + FVector(0, 0, 100) + Case.Offset, 100.f, Case.Package);
		Replicate();
		AimAtHole(Ada, Hole);
		ASSERT_TRUE(Ada.Click());

		const AKRBuildableConveyorLift* const Lift = Ada.Build<AKRBuildableConveyorLift>();
		// The lift comes from beneath, so its upper end, connection 1, must be noted on the lower
		// face of the hole. Without a snap that face stays empty.
		EXPECT_EQ(Hole->GetBottomSnappedConnection(), Case.bSnaps ? Lift->GetConnection1() : nullptr);
		EXPECT_TRUE(!Case.bSnaps || IsNear(Lift->GetConnection1()->GetComponentLocation(), Hole->GetActorLocation()));
	}
}

TEST_F(Lifts, HandTheirItemsOnThroughAFloor)
{
	const AKRBuildable* const Source = PutSource(Site);
	const FVector Bottom = GetOutput(Source)->GetConnectorLocation(true);
	Put(TEXT("Architecture/Build_SolidSlab"), Bottom + FVector(0, 0, 750));
	// The port of this depot is level with the top of the second lift: the slab's middle is at
	// 750, and 750 + 450 = 1200, which is 100 above the depot's origin.
	const AKRBuildable* const Depot = PutDepot(Bottom + FVector(300, 100, 1100));
	Replicate();

	Ada.Gun->Hold(LiftHoleRecipe);
	Ada.Gun->AimAt(Bottom + FVector(-20, 0, 800));
	Ada.Gun->RequestBuild();
	Advance(3);
	const AKRBuildablePassthrough* const Hole = FindActor<AKRBuildablePassthrough>(Server);
	ASSERT_TRUE(Hole);

	Ada.Gun->Hold(FastLiftRecipe);
	Ada.AimAtPort(GetOutput(Source));
	Ada.Click();
	Ada.Gun->AimAt(Hole->GetActorLocation(), Hole->GetActorLocation() + FVector(0, -50, -300));
	ASSERT_TRUE(Ada.Click());
	Ada.Gun->RequestBuild();
	Advance(3);

	// The free side of the hole counts, and not the side from which the player aims.
	Ada.Gun->Hold(FastLiftRecipe);
	Ada.Gun->AimAt(Hole->GetActorLocation(), Hole->GetActorLocation() + FVector(-50, 0, 300));
	Ada.Click();
	Ada.AimAtHeight(Hole->GetActorLocation(), 400);
	// The aimed 400 is counted from the face of the slab, which lies 50 above the middle of the
	// hole.
	EXPECT_NEAR(Height(), 450, 0.01);
	ASSERT_TRUE(Ada.Click());
	Ada.Gun->RequestBuild();

	// Clay can reach the depot only if the source, both lifts and the depot are joined, so this
	// one check covers the whole chain.
	EXPECT_TRUE(AdvanceUntil([&] { return CountClay(Depot) > 0; }, 10, 0.1f));
}

TEST_F(Lifts, OfTwoPlayersWhoTakeOneFaceOnlyTheFirstBuildsButTwoFacesAreJoined)
{
	const FRemoteBuilder Bo = AddBuilder(TEXT("?Name=Bo"));
	for (const bool bSameFace : { true, false })
	{
		const AKRBuildablePassthrough* const Hole = PutHole(Site + FVector(bSameFace ? 0 : -1000, 0, 1000));
		Replicate();
		const int32 NumBefore = FindStanding<AKRBuildableConveyorLift>(Server).Num();
		const int32 PlatesBefore = Ada.Count() + Bo.Count();
		// In the second round Bo builds downwards in the reversed mode. His lift then gives out
		// its items at the hole, where Ada's lift takes them in.
		Bo.SetMode(bSameFace ? nullptr : TEXT("Conveyors/BuildMode_ReversedLift"));
		for (const FRemoteBuilder* Builder : std::initializer_list<const FRemoteBuilder*>{ &Ada, &Bo })
		{
			const bool bUpwards = bSameFace || Builder == &Ada;
			Builder->Gun->Hold(SlowLiftRecipe);
			AimAtHole(*Builder, Hole, bUpwards);
			Builder->Click();
			Builder->AimAtHeight(Hole->GetActorLocation(), bUpwards ? 600 : -600);
			// Both players must get past their own preview. The one who loses the face is
			// therefore refused only after the request to build.
			ASSERT_TRUE(Builder->Click());
			Builder->Gun->RequestBuild();
		}
		Advance(1);
		EXPECT_EQ(FindStanding<AKRBuildableConveyorLift>(Server).Num() - NumBefore, bSameFace ? 1 : 2);
		// A lift of 600 costs 2 * 3 = 6 plates, so the refused player must have paid nothing.
		EXPECT_EQ(PlatesBefore - Ada.Count() - Bo.Count(), bSameFace ? 6 : 12);
		// With one lift the lower face is empty and its counterpart must be unconnected, so both
		// sides are null. With two lifts it shows that they are joined through the floor.
		EXPECT_EQ(CastChecked<UKRFactoryConnectionComponent>(Hole->GetTopSnappedConnection())->GetConnection(), Hole->GetBottomSnappedConnection());
	}
}

TEST_F(Lifts, AForgedTopIsLimitedOrRefused)
{
	using FHoles = TArray<TObjectPtr<AKRBuildablePassthrough>>;
	const FVector Bottom = Site + FVector(0, 0, 1000);
	// All holes are 400 thick, so two of them use up 200 + 200 of the distance between their
	// middles. At 401 only 1 is left and the lift is too short; at 402, downwards, 2 are left and
	// it is accepted. The last hole is too far aside.
	const FVector Locations[] = { Bottom, Bottom + FVector(0, 0, 401), Bottom + FVector(0, 0, -402), Bottom + FVector(500, 0, 2000) };
	for (const FVector& Location : Locations)
	{
		PutHole(Location, 400);
	}
	Replicate();
	// The client's own copies are looked up, because they are written into a hologram in the
	// client's world. This is why the holes have to be replicated first.
	const auto Hole = [&](int32 Index) { return FindBuildingAt<AKRBuildablePassthrough>(Ada.GetWorld(), Locations[Index]); };
	const auto ReceivedTop = [&] { return CastChecked<AKRConveyorLiftHologram>(Ada.OnServer->GetHologram())->GetTopTransform(); };

	Ada.Gun->Hold(SlowLiftRecipe);
	Ada.Gun->AimAt(Site + FVector(-2000, 0, 0));
	SetValue(Hologram(), TEXT("mTopTransform"), FTransform(FRotator(40, 90, 10), FVector(700, 800, -1e30), FVector(9)));
	Ada.Send();
	// Of the forged transform only the yaw of 90 survives. Pitch, roll, scale and the shift aside
	// are dropped, and the depth of -1e30 is cut to -4900.
	EXPECT_TRUE(ReceivedTop().Equals(FTransform(FRotator(0, 90, 0), FVector(0, 0, -4900))));

	const struct
	{
		FHoles Holes;
		const TCHAR* Reasons;
	} Cases[] = {
		{ { Hole(0), Hole(2) }, TEXT("") },
		{ { Hole(0), Hole(1) }, TEXT("ConveyorTooShort") },
		{ { Hole(0), Hole(3) }, TEXT("InvalidPlacement") },
		{ { Hole(0), Hole(0) }, TEXT("InvalidPlacement") },
		{ { Hole(0) }, TEXT("malformed") },
		{ { Hole(0), nullptr, nullptr }, TEXT("malformed") },
	};
	AimAtHole(Ada, Hole(0));
	for (const auto& Case : Cases)
	{
		SetValue(Hologram(), TEXT("mSnappedPassthroughs"), Case.Holes);
		EXPECT_EQ(Ada.Send(), Case.Reasons) << &Case - Cases;
	}

	// A tilted lift is no shorter, and so no cheaper.
	SetValue(Hologram(), TEXT("mSnappedPassthroughs"), FHoles{ Hole(0), Hole(2) });
	Hologram()->SetActorRotation(FRotator(80, 30, 0));
	Ada.Send();
	// The length received is still the full distance between the two holes, whatever the rotation
	// says.
	EXPECT_TRUE(IsNear(ReceivedTop().GetTranslation(), FVector(0, 0, -402)));
}

TEST_F(Lifts, AnUpgradeKeepsAReversedLiftInItsHoleWhateverTheMessageSays)
{
	for (const bool bIsForged : { false, true })
	{
		SCOPED_TRACE(bIsForged);
		const FVector Bottom = Site + FVector(bIsForged ? -3000 : 0, 0, 1000);
		AKRBuildablePassthrough* const Hole = PutHole(Bottom);
		UKRFactoryConnectionComponent* const Output = GetOutput(PutSource(Bottom + FVector(-300, 100, 750)));
		AKRBuildableConveyorLift* const Below = SpawnLift(Server, SlowLift, Bottom, { .Height = -450, .BottomHole = Hole });
		// Clay runs from the source into the top of this reversed lift, down through the hole and
		// into the lift below. Its connection 0 is therefore at the top and its connection 1 in
		// the hole.
		AKRBuildableConveyorLift* const Old = SpawnLift(
			Server, SlowLift, Bottom, { .Height = 850, .bIsReversed = true, .BottomHole = Hole }, Output, Below->GetConnection0());
		// The hole keeps its own record of the lift on each face, which is filled in by hand here.
		// The upgrade must replace the upper entry and leave the lower one alone.
		Hole->SetBottomSnappedConnection(Below->GetConnection0());
		Hole->SetTopSnappedConnection(Old->GetConnection1());
		// The lift needs items on it, or the later comparison of the loads would prove nothing.
		Advance(5, 0.1f);
		const int32 Load = Old->GetItems().Num();
		ASSERT_GT(Load, 2);

		Ada.Gun->Hold(FastLiftRecipe);
		Ada.Gun->AimAt(Bottom + FVector(0, 0, 400), Bottom + FVector(0, -600, 400));
		ASSERT_NE(Hologram()->GetUpgradedActor(), nullptr);
		if (bIsForged)
		{
			// Aiming away makes the hologram lose the old lift, yet the message below still names
			// that lift as the one to upgrade. The new lift must get its place, direction and hole
			// from it all the same.
			Ada.Gun->AimAt(Site + FVector(0, -2000, 0));
			EXPECT_EQ(ReasonsOf(Hologram()), TEXT("")) << "The hologram has let go of the lift's hole.";
		}
		EXPECT_EQ(Ada.Click(), !bIsForged);

		const int32 PlatesBefore = Ada.Count();
		const AKRBuildableConveyorLift* const New = Ada.Build<AKRBuildableConveyorLift>(Old);
		// A height of 850 counts as 4 steps (850 / 200 = 4.25). The fast lift costs 4 plates a
		// step and the slow one gives back 2, so 8 are paid.
		EXPECT_EQ(PlatesBefore - Ada.Count(), 4 * (4 - 2));
		EXPECT_TRUE(Old->GetIsDismantled());
		// Connection 0 at the top shows that the new lift is reversed too.
		EXPECT_TRUE(IsNear(New->GetConnection0()->GetComponentLocation(), Bottom + FVector(0, 0, 850)));
		EXPECT_EQ(New->GetItems().Num(), Load);
		EXPECT_EQ(New->GetConnection0()->GetConnection(), Output);
		EXPECT_EQ(New->GetConnection1()->GetConnection(), Below->GetConnection0());
		EXPECT_EQ(Hole->GetTopSnappedConnection(), New->GetConnection1());
		EXPECT_EQ(Hole->GetBottomSnappedConnection(), Below->GetConnection0());
	}
}

TEST_F(Lifts, APlayerWhoJoinsDuringThePlacementSeesTheSameLift)
{
	// The server's gun is driven directly, so the placement is under way before the second client
	// exists.
	ATestBuildGun* const Builder = Ada.OnServer;
	Ada.SetMode(TEXT("Conveyors/BuildMode_ReversedLift"));
	Builder->Hold(SlowLiftRecipe);
	Builder->AimAt(Site);
	Builder->GetHologram()->DoMultiStepPlacement(false);
	// The line of sight is level at 1100 and passes over the site, so the top must end up at that
	// height.
	Builder->AimAt(Site + FVector(0, 2000, 1100), Site + FVector(0, 3000, 1100));

	FTestWorld& Watcher = OpenClient(Server, TEXT("?Name=Bo"));
	ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AKRConveyorLiftHologram>(Watcher) != nullptr; }, 5));
	Advance(1);
	const UKRFactoryConnectionComponent* const Top = FindActor<AKRConveyorLiftHologram>(Watcher)->GetCachedFactoryConnectionComponents()[1];
	EXPECT_TRUE(IsNear(Top->GetComponentLocation(), Site + FVector(0, 0, 1100)));
	ASSERT_EQ(Top->GetAttachChildren().Num(), 1);
	// The single marker at the top must be that of an input, since a reversed lift takes its items
	// in there.
	EXPECT_TRUE(Top->GetAttachChildren()[0]->ComponentHasTag(AKRBuildableHologram::mInputConnectionMeshTag));
}

TEST_F(Poles, AreBuiltWithTheHeightOfTheNearestMesh)
{
	// The meshes are 100, 300 and 500 high. Halfway between two of them, at 200, the lower one
	// wins, and heights outside the range take the nearest end.
	const TPair<double, float> Cases[] = { { -300, 100.f }, { 200, 100.f }, { 201, 300.f }, { 5000, 500.f } };
	for (const auto& Case : Cases)
	{
		const FVector Foot = Site + FVector((&Case - Cases) * -500.0, 0, 0);
		Ada.Gun->Hold(TrestleRecipe);
		Ada.Gun->AimAt(Foot);
		EXPECT_FALSE(Ada.Click());
		CastChecked<AKRPoleHologram>(Ada.GetHologram())->SetPoleHeight(Case.Key);
		EXPECT_TRUE(Ada.Click());
		EXPECT_EQ(Ada.Build<AKRBuildablePole>()->mHeight, Case.Value);
	}
}

TEST_F(Poles, OneCountServesPreviewPriceAndConstruction)
{
	const struct
	{
		bool bStacks;
		float Height;
		int32 Num;
	} Cases[] = { { true, 650, 3 }, { true, -150, 1 }, { true, 3e38f, 10 }, { false, 650, 1 } };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FVector Foot = Site + FVector((&Case - Cases) * -500.0, 0, 0);
		Ada.SetMode(Case.bStacks ? TEXT("Conveyors/BuildMode_Stack") : nullptr);
		AKRPoleHologram* const Hologram = CastChecked<AKRPoleHologram>(Ada.Gun->Hold(StackableRecipe));
		Ada.Gun->AimAt(Foot);
		// Only the stacking mode has a second step for the height; otherwise the first click
		// completes the placement.
		EXPECT_EQ(Ada.Click(), !Case.bStacks);
		Hologram->SetPoleHeight(Case.Height);
		// The instances are the copies above the first pole, hence one fewer than the poles built.
		EXPECT_EQ(FindComponent<UInstancedStaticMeshComponent>(Hologram, TEXT("Instanced Mesh Component"))->GetInstanceCount(), Case.Num - 1);

		Ada.Restock();
		const int32 NumBefore = FindStanding<AKRBuildablePole>(Server).Num();
		Ada.Build<AKRBuildablePole>();
		EXPECT_EQ(100 - Ada.Count(), Case.Num);
		EXPECT_EQ(FindStanding<AKRBuildablePole>(Server).Num() - NumBefore, Case.Num);
		EXPECT_TRUE(FindBuildingAt(Server, Foot + FVector(0, 0, (Case.Num - 1) * 300)));
	}
}

TEST_F(Poles, StandOnlyOnPolesThatStackAndEveryCopyNeedsItsPlace)
{
	Put(TEXT("Conveyors/Build_TrestleStackable"), Site, FRotator(0, 30, 0));
	Put(TEXT("Conveyors/Build_TrestleStackable"), Site + FVector(0, 0, 900));
	Replicate();
	const auto AimAtPole = [&] { Ada.Gun->AimAt(Site + FVector(0, 0, 100), Site + FVector(0, -500, 100)); };

	Ada.Gun->Hold(TrestleRecipe);
	AimAtPole();
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("InvalidAimLocation"));

	Ada.SetMode(TEXT("Conveyors/BuildMode_Stack"));
	AKRHologram* const Hologram = Ada.Gun->Hold(StackableRecipe);
	AimAtPole();
	// The new pole stands 300 above the lower one and takes over its yaw of 30.
	EXPECT_TRUE(Hologram->GetActorTransform().Equals(FTransform(FRotator(0, 30, 0), Site + FVector(0, 0, 300)), 0.01));
	Ada.Click();
	// The stack starts at 300. A height of 350 puts copies at 300 and 600, but 650 adds a third at
	// 900, exactly where a pole already stands.
	Ada.AimAtHeight(Hologram->GetActorLocation(), 350);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));
	Ada.AimAtHeight(Hologram->GetActorLocation(), 650);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT("IdenticalOverlappingBuildable"));
}

TEST_F(Holes, TheServerMeasuresTheStackAndPutsTheHoleInItsMiddle)
{
	// The floors are given by the heights of their middles, and the player aims at the top of the last.
	using FFloors = TArray<TPair<const TCHAR*, double>>;
	const struct
	{
		FFloors Floors;
		double Middle, Thickness;
	} Cases[] = {
		{ { { TEXT("SolidSlab"), 1050 } }, 1050, 100 },
		{ { { TEXT("Slab"), 850 }, { TEXT("SolidSlab"), 950 }, { TEXT("Slab"), 1050 } }, 950, 300 },
		{ { { TEXT("SolidSlab"), 550 }, { TEXT("SolidBlock"), 800 }, { TEXT("SolidSlab"), 950 }, { TEXT("SolidSlab"), 1050 } }, 800, 600 },
		{ { { TEXT("SolidSlab"), 850 }, { TEXT("SolidSlab"), 1050 } }, 1050, 100 },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FVector Place = Site + FVector((&Case - Cases) * -1500.0, 0, 0);
		for (const auto& Floor : Case.Floors)
		{
			BuildLightweight(Server, Floor.Key, Place + FVector(0, 0, Floor.Value));
		}
		Replicate();
		Ada.Gun->Hold(LiftHoleRecipe);
		Ada.Gun->AimAt(Place + FVector(120, 0, 1100));
		EXPECT_TRUE(IsNear(Ada.GetHologram()->GetActorLocation(), Place + FVector(100, 0, Case.Middle)));

		// Neither the forged thickness nor the shift of 700 may reach the building: the hole must
		// come out as it was measured before.
		SetValue(Ada.GetHologram(), TEXT("mSnappedBuildingThickness"), 1e30f);
		Ada.GetHologram()->AddActorWorldOffset(FVector(0, 0, 700));
		const AKRBuildablePassthrough* const Hole = Ada.Build<AKRBuildablePassthrough>();
		EXPECT_TRUE(IsNear(Hole->GetActorLocation(), Place + FVector(100, 0, Case.Middle)));
		EXPECT_EQ(Hole->GetSnappedBuildingThickness(), Case.Thickness);
	}
}

TEST_F(Holes, OneThatIsNudgedOffAStackShowsTheThicknessAtItsNewPlace)
{
	for (const FVector& Floor : { FVector(0, 0, 950), FVector(0, 0, 1050), FVector(800, 0, 1050) })
	{
		BuildLightweight(Server, TEXT("Slab"), Site + Floor);
	}
	Replicate();
	Ada.Gun->Hold(LiftHoleRecipe);
	Ada.Gun->AimAt(Site + FVector(300, 0, 1100));
	Ada.GetHologram()->LockHologramPosition(true);
	for (int32 Nudge = 0; Nudge < 3; ++Nudge)
	{
		Ada.GetHologram()->NudgeTowardsWorldDirection(FVector(1, 0, 0));
	}
	// The gun aims at the old place again, but the locked hologram must stay where it was nudged:
	// 300 + 3 * 100 = 600. Only one slab lies there, so the thickness falls from 200 to 100 and
	// the middle rises from 1000 to 1050.
	Ada.Gun->AimAt(Site + FVector(300, 0, 1100));
	EXPECT_TRUE(IsNear(Ada.GetHologram()->GetActorLocation(), Site + FVector(600, 0, 1050)));
	EXPECT_EQ(ValueOf<float>(Ada.GetHologram(), TEXT("mSnappedBuildingThickness")), 100.f);
}

TEST_F(Holes, NeedAFoundationThatIsNotTooThick)
{
	PutDepot(Site + FVector(-2000, 0, 0));
	for (int32 Level = 0; Level < 14; ++Level)
	{
		// Fourteen blocks of 400 make one stack of 5600 without gaps.
		Put(TEXT("Architecture/Build_SolidBlock"), Site + FVector(0, 0, 200 + Level * 400));
	}
	Replicate();

	Ada.Gun->Hold(LiftHoleRecipe);
	Ada.Gun->AimAt(Site + FVector(0, 0, 5600));
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("PipeTooLong"));
	SetValue(Ada.GetHologram(), TEXT("mSnappedBuildingThickness"), 100.f);
	EXPECT_EQ(Ada.Send(), TEXT("PipeTooLong"));

	Ada.Gun->AimAt(Site + FVector(0, 2000, 0));
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("MustSnap"));
	// A depot is a building but not a foundation, so naming it must not satisfy the server.
	SetValue<AKRBuildable*>(Ada.GetHologram(), TEXT("mSnappedBuilding"), FindBuildingAt(Ada.GetWorld(), Site + FVector(-2000, 0, 0)));
	EXPECT_EQ(Ada.Send(), TEXT("MustSnap"));

	Ada.Gun->Hold(TEXT("Conveyors/Recipe_PipeHole"));
	Ada.Gun->AimAt(Site + FVector(0, 0, 5600));
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("")) << "A hole for a pipe may be longer.";
}

TEST_F(Holes, OneForPipesJoinsOnlyTheConnectorsAtItsEnds)
{
	// The swap comes before the recipe is held, so that the hole is built from a test class with a
	// pipe connector.
	SetValue<UClass*>(ChangeDefaults<UObject>(LoadContentClass(TEXT("Conveyors/Desc_PipeHole"))), TEXT("mBuildableClass"),
		LoadContentClass(TEXT("/Tests/Hologram/Build_CoupledHole")));
	Put(TEXT("Architecture/Build_SolidBlock"), Site + FVector(0, 0, 800));
	Replicate();
	Ada.Gun->Hold(TEXT("Conveyors/Recipe_PipeHole"));
	Ada.Gun->AimAt(Site + FVector(0, 0, 1000));

	// The block reaches from 600 to 1000. This mouth is 20 above its upper side and is joined,
	// while the next is 80 below its lower side and must stay free.
	AActor* const AtTop = Put(TEXT("/Tests/Hologram/Build_TubeMouth"), Site + FVector(0, 0, 1020));
	AActor* const FarBelow = Put(TEXT("/Tests/Hologram/Build_TubeMouth"), Site + FVector(0, 0, 520));
	AActor* const Hole = Ada.Build<AActor>();

	const auto Connector = [](AActor* Actor) { return FindComponent<UKRPipeConnectionComponentBase>(Actor, TEXT("Connection0")); };
	EXPECT_EQ(Connector(AtTop)->GetConnection(), Connector(Hole));
	EXPECT_FALSE(Connector(FarBelow)->IsConnected());
}
