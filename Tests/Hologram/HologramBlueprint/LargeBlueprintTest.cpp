/*
 * Places a blueprint that is too large for one frame and disturbs the server between the payment
 * and the last building. The constructor builds a grid of wired smelters far from the site and
 * writes it directly into the blueprint subsystem, without a yard. Aim then waits for the client's
 * copy, supplies the player and holds the blueprint over Spot. After each disturbance IsWhole
 * compares the placement with the constants of the grid, and DismantlePlaced clears the ground for
 * the next round. Two aliases of the fixture give further tests suites of their own, with
 * different parameters or none.
 */
#include "Buildables/KRBuildableFactory.h"
#include "DraftingFixture.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Math/RandomStream.h"
#include "OneCore.h"
#include "Player/KRPlayerController.h"
#include "PowerGrid.h"
#include "SeedOf.h"

namespace
{
	/** Places a blueprint whose buildings do not fit into one frame, and lets things happen before the last of them exists. */
	class LargeBlueprint : public FDraftingFixture, public testing::WithParamInterface<int32>
	{
	protected:
		static constexpr int32 NumSmelters = 80;
		// 80 smelters in a chain need 79 wires, which makes 159 buildings.
		static constexpr int32 NumBuildings = 2 * NumSmelters - 1;
		static constexpr const TCHAR* Name = TEXT("Grid");

		LargeBlueprint()
		{
			TArray<AKRBuildable*> Buildings;
			AKRBuildable* Last = nullptr;
			// The originals remain standing 30000 away on the positive side, so they neither block
			// Spot nor count among the buildings left of the site.
			const FVector Origin = Site + FVector(30000, 0, 0);
			UClass* const Recipe = LoadContentClass(TEXT("Machines/Recipe_Smelter"));
			for (int32 Index = 0; Index < NumSmelters; ++Index)
			{
				// Ten smelters form a row: index 37 stands in column 7 of row 3, at (3150, 1350).
				AKRBuildable* const Smelter = SpawnBuilding(Server, LoadContentClass(TEXT("Machines/Build_Smelter")),
					FTransform(Origin + FVector(Index % 10, Index / 10, 0) * 450.0), [Recipe](AKRBuildable& New) { New.SetBuiltWithRecipe(Recipe); });
				Buildings.Add(Smelter);
				if (Last)
				{
					// The chain follows the index, so it also joins the end of a row to the start
					// of the next. It has no second path: a single lost wire splits the grid into
					// two circuits, which IsWhole notices.
					Buildings.Add(Wire(Last, Smelter));
				}
				Last = Smelter;
			}
			for (const AKRBuildable* const Building : Buildings)
			{
				AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Building->GetBuiltWithRecipe());
			}
			FBlueprintRecord Record;
			Record.BlueprintName = Name;
			FBlueprintHeader Header;
			// Writing fills in the header that the descriptor is created from, so it has to come
			// first.
			EXPECT_TRUE(AKRBlueprintSubsystem::Get(Server.Get())->WriteBlueprintToArchive(Record, FTransform(Origin), Buildings, FIntVector(8), Header));
			Blueprint = AKRBlueprintSubsystem::Get(Server.Get())->CreateBlueprintDescriptor(Record, Header, true);
			Advance(0.1);
		}

		/** Lets a player take the blueprint up and aim at a free place. */
		void Aim(const FTestBuilder& Builder)
		{
			// The blueprint exists at first on the server alone. The hotbar finds it by name in
			// the client's subsystem, so it must have arrived there before it is chosen.
			EXPECT_TRUE(AdvanceUntil([&] { return AKRBlueprintSubsystem::Get(Builder.World.Get())->FindBlueprintDescriptor(Name) != nullptr; }, 20));
			Supply(Builder);
			Choose(Builder, Name);
			Builder.LookAt(Spot);
		}

		/** Gives a player what three placements cost. */
		void Supply(const FTestBuilder& Builder) const
		{
			for (const FItemAmount& Item : GetCost())
			{
				Builder.ServerCharacter->GetInventory()->AddStack(FInventoryStack(3 * Item.Amount, Item.ItemClass), true);
			}
		}

		TArray<FItemAmount> GetCost() const
		{
			TArray<FItemAmount> Cost;
			Blueprint->GetBlueprintCost(Cost);
			return Cost;
		}

		void DismantlePlaced(const FTestBuilder& Builder) const
		{
			// The placements themselves are handed over, not their buildings, so one call takes
			// down whole blueprints.
			TArray<AActor*> Placed;
			for (TActorIterator<AKRBlueprintProxy> It(Server); It; ++It)
			{
				Placed.Add(*It);
			}
			CastChecked<UKRBuildGunStateDismantle>(Builder.ServerGun().GetBuildGunStateFor(EBuildGunState::BGS_DISMANTLE))->Server_DismantleActors(Placed, {});
		}

		/** Returns whether the placed blueprint stands once, whole and with power from end to end. */
		static testing::AssertionResult IsWhole(UWorld* World)
		{
			int32 NumProxies = 0, NumPlaced = 0;
			// A set keeps a place once, so two smelters on the same spot do not make up for a gap
			// elsewhere. A building listed too often shows up in NumPlaced instead.
			TSet<FVector> Places;
			TSet<int32> Circuits;
			for (TActorIterator<AKRBlueprintProxy> It(World); It; ++It)
			{
				++NumProxies;
				NumPlaced += It->GetBuildables().Num();
			}
			for (TActorIterator<AKRBuildable> It(World); It; ++It)
			{
				// The originals have no placement and drop out here. Wires are left out because
				// the circuit is read from a smelter's socket; they are covered by NumPlaced and
				// by the demand for a single circuit.
				if (It->GetBlueprintProxy() && !It->GetIsDismantled() && It->HasActorBegunPlay() && !It->IsA<AKRBuildableWire>())
				{
					Places.Add(It->GetActorLocation());
					Circuits.Add(GetSocket(*It)->GetCircuitID());
				}
			}
			return NumProxies == 1 && NumPlaced == NumBuildings && Places.Num() == NumSmelters && Circuits.Num() == 1 ? testing::AssertionSuccess()
																													  : testing::AssertionFailure()
					<< NumProxies << " placements list " << NumPlaced << " buildings, with " << Places.Num() << " smelters in " << Circuits.Num()
					<< " circuits";
		}

		const FVector Spot = Site + FVector(-8000, 0, 0);
		UKRBlueprintDescriptor* Blueprint = nullptr;
	};
}

TEST_P(LargeBlueprint, IsBuiltAndPaidOnceWhateverHappensMeanwhile)
{
	// The seed comes from the parameter, so a failing run can be repeated with the same delays.
	FRandomStream Random(SeedOf(GetParam()));
	const FTestBuilder& Ada = Hire();
	const FTestBuilder& Bob = Hire(FVector(-3500, 1000, 0));
	// Bob aims at the same spot with another building, so his click in event 2 competes for ground
	// that is being built on.
	Bob.Choose(TEXT("Machines/Recipe_Granary"));
	Bob.LookAt(Spot);
	Aim(Ada);
	const TArray<FItemAmount> Cost = GetCost();
	const FItemAmount* const Plates = Cost.FindByPredicate([](const FItemAmount& Item) { return Item.ItemClass == LoadContentClass(TinPlate); });
	ASSERT_TRUE(Plates);
	const int32 Price = Plates->Amount;
	const auto CountMachines = [this]
	{
		// The originals are counted too, which is why the checks compare with the number from
		// before the first round.
		int32 Num = 0;
		for (TActorIterator<AKRBuildableFactory> It(Server); It; ++It)
		{
			Num += !It->GetIsDismantled() && It->HasActorBegunPlay();
		}
		return Num;
	};
	const int32 NumSmeltersBefore = CountMachines();

	for (int32 Round = 0; Round < 12; ++Round)
	{
		const int32 NumPlates = Ada.Count(TinPlate);
		Ada.Keys.Press(EKeys::LeftMouseButton);
		Ada.Keys.Release(EKeys::LeftMouseButton);
		// The falling number of plates is the sign that the server has accepted the order. From
		// here on the building is under way.
		ASSERT_TRUE(AdvanceUntil([&] { return Ada.Count(TinPlate) < NumPlates; }, 2));
		// If the grid already stood, the events below would come too late and would test nothing.
		EXPECT_FALSE(IsWhole(Server)) << "All are built in one frame.";
		// Zero to four further frames let the event strike at different stages of the building.
		for (int32 Frame = Random.RandRange(0, 4); Frame > 0; --Frame)
		{
			Tick();
		}

		int32 NumPaid = Price;
		// Twelve rounds go through the six events twice for each seed.
		const int32 Event = Round % 6;
		SCOPED_TRACE(Event);
		switch (Event)
		{
		// The qualifier is needed because the drafting fixture's own Save, which saves a yard,
		// hides the one that saves the world.
		case 0: FBuildingFixture::Save(Server); break;
		case 1: CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS); break;
		case 2: Bob.Click(); break;
		case 3: Ada.Click(); break;
		case 4:
			// Emptying the inventory takes the rest of the plates as well, so the count falls from
			// NumPlates to zero and the whole stock is the expected difference.
			NumPaid = NumPlates;
			Ada.ServerCharacter->GetInventory()->Empty();
			break;
		default:
		{
			// Another player takes up another blueprint.
			TArray<AKRBuildable*> Unused;
			AKRBlueprintSubsystem::Get(Server.Get())->LoadStoredBlueprint(Blueprint, FTransform::Identity, Unused, true);
		}
		}
		Advance(3);
		EXPECT_TRUE(IsWhole(Server));
		EXPECT_TRUE(IsWhole(Bob.World));
		EXPECT_EQ(CountMachines(), NumSmeltersBefore + NumSmelters);
		// A second payment for the same placement would show here as twice the price.
		EXPECT_EQ(NumPlates - Ada.Count(TinPlate), NumPaid);

		DismantlePlaced(Ada);
		Advance(3);
		// The next round reuses the same spot, so it makes sense only after the ground is clear
		// again.
		ASSERT_EQ(CountMachines(), NumSmeltersBefore);
		if (Event == 4)
		{
			// Event 4 took her whole stock; the later rounds need material again.
			Supply(Ada);
		}
	}
}

INSTANTIATE_TEST_SUITE_P(Seeds, LargeBlueprint, testing::Values(1, 2, 3));

using DismantledLargeBlueprint = LargeBlueprint;

// The fixture has a parameter, but a plain TEST_F gives it none, so GetParam must not be called in
// this test.
TEST_F(DismantledLargeBlueprint, LeavesNothingToClientsThatHaveReceivedAPartOfIt)
{
	const FTestBuilder& Ada = Hire();
	Aim(Ada);
	const auto CountBuildings = [](UWorld* World)
	{
		int32 Num = 0;
		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			// Spot lies 8000 on the negative side of the site and the originals on the positive
			// side, so this counts just the placed copy, wires included.
			Num += It->GetActorLocation().X < Site.X;
		}
		return Num;
	};
	const int32 NumPlates = Ada.Count(TinPlate);
	// The dismantling comes 0, 1, 2 and 3 frames after the server has finished, while the client
	// is still receiving buildings.
	for (int32 NumFrames = 0; NumFrames < 4; ++NumFrames)
	{
		Ada.Keys.Press(EKeys::LeftMouseButton);
		Ada.Keys.Release(EKeys::LeftMouseButton);
		ASSERT_TRUE(AdvanceUntil([&] { return IsWhole(Server); }, 2));
		for (int32 Frame = 0; Frame < NumFrames; ++Frame)
		{
			Tick();
		}
		// This secures the condition of the test: the client must not have the whole copy yet when
		// it is dismantled.
		EXPECT_LT(CountBuildings(Ada.World), NumBuildings);
		DismantlePlaced(Ada);
		Advance(12, 0.1f);
		EXPECT_EQ(Ada.Count(TinPlate), NumPlates);
		EXPECT_EQ(CountBuildings(Server), 0);
		// A building that reaches the client after its dismantling would remain here as a ghost.
		EXPECT_EQ(CountBuildings(Ada.World), 0);
	}
}

using LargeBlueprintAtTheEnd = LargeBlueprint;

TEST_P(LargeBlueprintAtTheEnd, StandsWholeWhenItsBuilderItsFileAndTheWorldAreGone)
{
	const FTestBuilder& Ada = Hire();
	Aim(Ada);
	const int32 NumPlates = Ada.Count(TinPlate);
	Ada.Click();
	ASSERT_TRUE(AdvanceUntil([&] { return Ada.Count(TinPlate) < NumPlates; }, 2));
	EXPECT_FALSE(IsWhole(Server)) << "All are built in one frame.";
	// The builder dies, the builder's client closes, or the blueprint is deleted, each while
	// buildings are still outstanding. Case 0 leaves the disturbance to the restart below.
	switch (GetParam())
	{
	case 0: break;
	case 1: CastChecked<AKRPlayerController>(Ada.ServerCharacter->GetController())->Suicide(); break;
	case 2: CloseWorld(Ada.World); break;
	default: EXPECT_TRUE(AKRBlueprintSubsystem::Get(Server.Get())->DeleteBlueprintDescriptor(Blueprint));
	}
	// Case 0 goes on without waiting, so the world is restarted with the grid half built and has
	// to finish it after loading. The others must first become whole in the running world.
	if (GetParam() > 0)
	{
		Advance(3);
		EXPECT_TRUE(IsWhole(Server));
	}
	FTestWorld& Loaded = Restart(Server);
	Advance(1);
	EXPECT_TRUE(IsWhole(Loaded));
}

// Range leaves its end out: the parameters are 0 to 3, and 3 reaches the default branch.
INSTANTIATE_TEST_SUITE_P(Ends, LargeBlueprintAtTheEnd, testing::Range(0, 4));
