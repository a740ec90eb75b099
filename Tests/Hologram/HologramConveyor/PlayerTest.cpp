/*
 * Plays through conveyor building as a second client, Bo, who picks recipes, looks at points,
 * clicks and taps keys. Most results are read on the server and from the plates Bo has left, while
 * the previews are read from his own hologram and build state. The tests replicate or advance
 * between clicks, because what one click builds has to reach his client before the next can aim at
 * it.
 */
#include "Belts.h"
#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Buildables/KRBuildablePole.h"
#include "Builders.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "ConveyorBuilders.h"
#include "Equipment/KRActorClearanceData.h"
#include "Lifts.h"
#include "Lightweights.h"
#include "Pipes.h"
#include "ValueOf.h"

namespace
{
	constexpr const TCHAR* Plate = TEXT("Items/Desc_TinPlate");

	/** A second player at a client, who has only his view and his keys. */
	class BeltLayer : public FConveyorBuilders
	{
	public:
		// NumSpent counts down from this same 100, so both numbers must change together.
		BeltLayer() { Bo.Give(Plate, 100); }

		void ClickAt(const FVector& Target)
		{
			Bo.LookAt(Target);
			Bo.Click();
		}

		int32 NumSpent() const { return 100 - Bo.Count(Plate); }

		// Built after the base class, which supplies the server, and before the constructor's
		// body, which already hands him plates.
		const FTestBuilder Bo{ *this, Server, OpenClient(Server, TEXT("?Name=Bo")), Site + FVector(1200, -1200, 0) };
	};
}

TEST_F(BeltLayer, RunsTwoBeltsOverAPoleAndUpgradesTheLoadedOne)
{
	UKRFactoryConnectionComponent* const Output = GetOutput(PutSource(Site));
	UKRFactoryConnectionComponent* const Input = GetInput(PutDepot(Site + FVector(2400, 0, 0)));
	const FVector Foot = Site + FVector(1200, -100, 0);
	Replicate();

	// The second click sets the pole down, and the third keeps it low.
	Bo.Choose(SlowBeltRecipe);
	ClickAt(Output->GetComponentLocation());
	ClickAt(Foot);
	ClickAt(Foot);
	Replicate();
	ASSERT_TRUE(Output->IsConnected());
	EXPECT_EQ(FindStanding<AKRBuildablePole>(Server).Num(), 1);
	// The belt costs 5 plates and the pole 1.
	EXPECT_EQ(NumSpent(), 5 + 1);

	// From the input, the end of the first belt wins over the pole beneath it.
	ClickAt(Input->GetComponentLocation());
	ClickAt(Foot + FVector(0, 0, 90));
	Replicate();
	const AKRBuildableConveyorBelt* const Old = CastChecked<AKRBuildableConveyorBelt>(Output->GetConnectedBuildable());
	ASSERT_TRUE(Input->IsConnected());
	// Both belts meet directly: the end of the first is connected to the very belt that feeds the
	// input.
	EXPECT_EQ(Old->GetConnection1()->GetConnectedBuildable(), Input->GetConnectedBuildable());
	EXPECT_EQ(NumSpent(), 10 + 1);

	Advance(3, 0.1f);
	Bo.Choose(FastBeltRecipe);
	// This point is about the middle of the first belt, between the source and the pole.
	Bo.LookAt(Site + FVector(700, -100, 100));
	const int32 Load = Old->GetItems().Num();
	ASSERT_GT(Load, 2);
	Bo.Click();
	ASSERT_TRUE(AdvanceUntil([&] { return Output->GetConnectedBuildable() != Old; }, 2));
	// The source goes on feeding, so the new belt may hold more than the old one did, but never
	// less.
	EXPECT_GE(CastChecked<AKRBuildableConveyorBelt>(Output->GetConnectedBuildable())->GetItems().Num(), Load);
	// The fast belt costs 5 * 4 and the 5 plates of the old one come back; the second belt and the
	// pole stay paid for.
	EXPECT_EQ(NumSpent(), 5 * 4 + 5 + 1);
	// The load moves to the new belt and not into the player's pockets.
	EXPECT_EQ(Bo.Count(TEXT("Items/Desc_Clay")), 0);
	EXPECT_TRUE(AdvanceUntil([&] { return CountClay(Input->GetOwner()) >= Load; }, 30, 0.1f));
}

TEST_F(BeltLayer, RaisesAReversedLiftFromAHoleAndUpgradesIt)
{
	const FVector Floor = Site + FVector(1200, -600, 50);
	BuildLightweight(Server, TEXT("Slab"), Floor);
	Replicate();

	Bo.Choose(LiftHoleRecipe);
	ClickAt(Floor + FVector(0, -200, 50));
	Advance(3);
	const AKRBuildablePassthrough* const Hole = FindActor<AKRBuildablePassthrough>(Server);
	ASSERT_TRUE(Hole);
	const FVector Bottom = Hole->GetActorLocation();
	EXPECT_TRUE(IsNear(Bottom, Floor + FVector(0, -200, 0)));
	// The price of the hole is taken off in the later checks, which count only the lift.
	const int32 HolePrice = NumSpent();

	Bo.Choose(SlowLiftRecipe);
	Bo.Gun().CycleBuildMode(1);
	// The slab is 100 thick, so this is 10 above its upper side and picks the upper face of the
	// hole.
	ClickAt(Bottom + FVector(0, 0, 60));
	ClickAt(Bottom + FVector(0, 0, 700));
	Advance(3);
	// The lift is looked up anew at each call, because the upgrade puts another one into the hole.
	const auto LiftInHole = [Hole] { return CastChecked<AKRBuildableConveyorLift>(Hole->GetTopSnappedConnection()->GetOwner()); };
	ASSERT_TRUE(Hole->GetTopSnappedConnection());
	EXPECT_TRUE(LiftInHole()->GetIsReversed());
	// The lift is 750 high, which rounds to 4 steps of 200 at 2 plates each.
	EXPECT_EQ(NumSpent() - HolePrice, 4 * 2);

	// The mode of the gun does not turn an upgraded lift round.
	Bo.Choose(FastLiftRecipe);
	Bo.Gun().CycleBuildMode(1);
	ClickAt(Bottom + FVector(0, 0, 400));
	Replicate();
	EXPECT_EQ(NumSpent() - HolePrice, 4 * 4);
	// Exactly one lift may stand, so the old one must be gone and the new one must have taken its
	// place in the hole.
	EXPECT_EQ(FindStanding<AKRBuildableConveyorLift>(Server), TArray<AKRBuildableConveyorLift*>{ LiftInHole() });
	// Connection 0 is still at the top, so neither the height nor the direction has changed.
	EXPECT_TRUE(IsNear(LiftInHole()->GetConnection0()->GetComponentLocation(), Bottom + FVector(0, 0, 750)));
}

TEST_F(BeltLayer, CannotNudgeAnUpgradeAwayFromItsLift)
{
	const FVector Bottom = Site + FVector(1200, 0, 100);
	SpawnLift(Server, SlowLift, Bottom, { .Height = 800 });
	Replicate();
	Bo.Choose(FastLiftRecipe);
	Bo.LookAt(Bottom + FVector(0, 0, 400));
	ASSERT_TRUE(Bo.Hologram()->GetUpgradedActor());

	// The first key locks the hologram and the second tries to nudge it. The lock must hold while
	// the place stays that of the old lift.
	Bo.Keys.Tap(EKeys::H);
	Bo.Keys.Tap(EKeys::Left);
	EXPECT_TRUE(Bo.Hologram()->IsHologramLocked());
	EXPECT_TRUE(IsNear(Bo.Hologram()->GetActorLocation(), Bottom));
}

TEST_F(BeltLayer, ShowsTheWholeStackToAPlayerWhoJoinsWhileHeRaisesIt)
{
	Unlock({ TEXT("Pipes/Recipe_PipeRack") });
	const auto CountCopies = [](AKRHologram* Hologram)
	{ return Hologram ? FindComponent<UInstancedStaticMeshComponent>(Hologram, TEXT("Instanced Mesh Component"))->GetInstanceCount() : 0; };
	for (const TCHAR* const Recipe : { StackableRecipe, TEXT("Pipes/Recipe_PipeRack") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Recipe));
		Bo.Choose(Recipe);
		Bo.Gun().CycleBuildMode(1);
		ClickAt(Site + FVector(1200, -600, 0));
		Bo.LookAt(Site + FVector(1200, -600, 700));
		Advance(1);
		// Without at least one copy the comparison below could pass with zero on both sides.
		ASSERT_GT(CountCopies(Bo.ServerHologram()), 0);

		FTestWorld& Watcher = OpenClient(Server, TEXT("?Name=Cy"));
		ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AKRHologram>(Watcher) != nullptr; }, 10));
		Advance(2);
		EXPECT_EQ(CountCopies(FindActor<AKRHologram>(Watcher)), CountCopies(Bo.ServerHologram()));
		// Closing the client lets the next recipe be watched by a player who again joins in the
		// middle of the placement.
		CloseWorld(Watcher);
	}
}

TEST_F(BeltLayer, BuildsNothingIntoTheGroundOrAFloorWhenHeClicksAgain)
{
	const FVector Slab = Site + FVector(1200, 0, 80);
	BuildLightweight(Server, TEXT("Slab"), Slab);
	Unlock({ TEXT("Conveyors/Recipe_Splitter") });
	Replicate();
	Bo.Choose(TEXT("Conveyors/Recipe_Splitter"));
	for (const FVector& Place : { Site, Slab + FVector(0, 0, 50) })
	{
		ClickAt(Place);
		Replicate();
		// The second click has the same aim as the first, which now meets the splitter just built.
		// One splitter for each of the two places is expected in the end.
		Bo.Click();
		Replicate();
	}
	EXPECT_EQ(FindStanding<AKRBuildableConveyorAttachment>(Server).Num(), 2);
}

TEST_F(BeltLayer, SeesMarkersOnlyAtConnectionsThatAreStillFree)
{
	constexpr const TCHAR* MachineRecipe = TEXT("Machines/Recipe_Washery");
	Unlock({ MachineRecipe });
	AKRBuildable* const Machine = Put(TEXT("Machines/Build_Washery"), Site);
	Replicate();
	Bo.Choose(MachineRecipe);
	Bo.LookAt(Site + FVector(1200, -600, 0));

	// Both lines reach the machine while he holds the hologram.
	const FVector PipeEnd = FindComponent<UKRPipeConnectionComponent>(Machine, TEXT("PipeOutput0"))->GetComponentLocation();
	// The belt and the pipe take up both outputs only after the hologram is in hand, so markers
	// that were set once and never refreshed would still show them as free.
	SpawnBeltRun(Server, SlowBelt, GetOutput(Machine)->GetComponentLocation(), { 500 }, GetOutput(Machine));
	SpawnPipe(Server, PipeEnd, PipeEnd + FVector(500, 0, 0), FindComponent<UKRPipeConnectionComponent>(Machine, TEXT("PipeOutput0")));
	Replicate();
	int32 NumFree = 0;
	for (const FActorClearanceData& Data : ValueOf<TArray<FActorClearanceData>>(&Bo.BuildState(), TEXT("mProximateClearances")))
	{
		// Bo's client has its own copy of the machine, so it is recognised by its place and not by
		// its pointer.
		if (Data.Actor->GetActorLocation().Equals(Site))
		{
			EXPECT_EQ(Data.mConnectionComponents.Num(), 4);
			for (const FConnectionRepresentation& Marker : Data.mConnectionComponents)
			{
				NumFree += Marker.mConnectionRepresentation->IsVisible();
				EXPECT_NE(Marker.mConnectionRepresentation->IsVisible(), Marker.mConnectionComponent->GetName().Contains(TEXT("Output")));
			}
		}
	}
	// Of the four connections the two inputs are left. The count also fails if the machine was not
	// found in the list at all.
	EXPECT_EQ(NumFree, 2);
}
