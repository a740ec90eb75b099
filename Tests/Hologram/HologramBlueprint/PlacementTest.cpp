/*
 * Places one small production line twice, the second time turned, and checks that both copies are
 * complete, linked only within themselves and able to work. The line is drafted in a yard, saved
 * from the client and placed by its gun. Afterwards the test pipes water to each copy and lets it
 * run, then replaces one belt with a better one. The helpers look for buildings in the space of
 * their placement, so one set of coordinates serves both copies.
 */
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableWire.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "DraftingFixture.h"
#include "Pipes.h"
#include "Power/KRCircuitConnectionComponent.h"

namespace
{
	class Placement : public FDraftingFixture
	{
	public:
		/** Returns the placed blueprints, the oldest first. */
		TArray<AKRBlueprintProxy*> GetPlaced(UWorld* World) const
		{
			TArray<AKRBlueprintProxy*> Placed;
			for (TActorIterator<AKRBlueprintProxy> It(World); It; ++It)
			{
				Placed.Add(*It);
			}
			return Placed;
		}

		/** Returns the member of a placement that stands at a place of the yard, relative to the blueprint's origin. */
		template<class T> static T* FindMember(const AKRBlueprintProxy& Placed, UClass* Class, const FVector& Near)
		{
			T* Best = nullptr;
			for (AKRBuildable* const Building : Placed.GetBuildables())
			{
				// The location is taken back into the placement's own space, so the turn and
				// position of a copy do not matter.
				const auto Distance = [&](const AKRBuildable* Each)
				{ return FVector::Dist(Placed.GetActorTransform().InverseTransformPosition(Each->GetActorLocation()), Near); };
				// The class has to match exactly, a subclass does not count. Among several matches
				// the nearest wins; without a match the result is null.
				if (Building->GetClass() == Class && (!Best || Distance(Building) < Distance(Best)))
				{
					Best = Cast<T>(Building);
				}
			}
			return Best;
		}

		/** Returns how many links lead from the buildings to others of them; -1 if one leads anywhere else. */
		static int32 CountInnerLinks(const AKRBlueprintProxy& Placed)
		{
			int32 Num = 0;
			// An open end adds nothing. A partner outside the placement sets the sum to -1000, far
			// enough down that the few inner links counted later cannot lift it above zero, and
			// the return value turns it into -1.
			const auto Count = [&](const UActorComponent* Partner)
			{ Num = Partner && CastChecked<AKRBuildable>(Partner->GetOwner())->GetBlueprintProxy() != &Placed ? -1000 : Num + (Partner ? 1 : 0); };
			for (const AKRBuildable* const Building : Placed.GetBuildables())
			{
				for (const auto* Port : TInlineComponentArray<UKRFactoryConnectionComponent*>(Building))
				{
					Count(Port->GetConnection());
				}
				for (const auto* Port : TInlineComponentArray<UKRPipeConnectionComponentBase*>(Building))
				{
					Count(Port->GetConnection());
				}
				// A wire is asked for its two ends, so a wire inside the placement adds 2.
				if (const auto* Wire = Cast<AKRBuildableWire>(Building))
				{
					Count(Wire->GetConnection(0));
					Count(Wire->GetConnection(1));
				}
			}
			return FMath::Max(Num, -1);
		}
	};
}

TEST_F(Placement, ALineIsPlacedTwiceAtDifferentTurnsAndBothCopiesRun)
{
	UClass* const Ore = LoadContentClass(TEXT("Items/Desc_TinOre"));
	UClass* const Granary = LoadContentClass(TEXT("Machines/Build_Granary"));
	// The turned yard makes sure that the blueprint is saved relative to the yard and not to the
	// world.
	AKRBuildableBlueprintDesigner* const Yard = PutYard(Site, 90);
	const FTestBuilder& Ada = Hire();
	Draft(Yard, TEXT("WashLine"));
	// The ore lies in the store when the yard is saved and so becomes a part of the blueprint:
	// each copy has to be supplied with 60 ore by its builder.
	CastChecked<AKRBuildableStorage>(Yard->GetBuildablesInBlueprintDesigner()[0])->GetStorageInventory()->AddStack(FInventoryStack(60, Ore));
	ASSERT_TRUE(Save(Ada, Yard, TEXT("Wash line")));
	Ada.Give(TEXT("Items/Desc_TinOre"), 500);
	Ada.Give(TEXT("Generators/Desc_Lignite"), 100);

	Choose(Ada, TEXT("Wash line"));
	const FVector Spots[] = { Site + FVector(-7500, 0, 0), Site + FVector(-3500, -5000, 0) };
	for (const FVector& Spot : Spots)
	{
		Ada.LookAt(Spot);
		Ada.Click();
		Advance(1);
		// Scrolling here bypasses the keys, so the client's and the server's hologram have to be
		// turned separately. Nine steps make the quarter turn that is checked below, and they come
		// after the click, so the first copy remains unturned.
		Ada.Hologram()->Scroll(9);
		Ada.ServerHologram()->Scroll(9);
	}
	const TArray<AKRBlueprintProxy*> Placed = GetPlaced(Server);
	ASSERT_EQ(Placed.Num(), 2) << TCHAR_TO_UTF8(*ReasonsOf(Ada.ServerHologram()));
	// Two copies take 120 ore and 20 lignite, which leaves 380 and 80.
	EXPECT_EQ(Ada.Count(TEXT("Items/Desc_TinOre")), 500 - 2 * 60);
	EXPECT_EQ(Ada.Count(TEXT("Generators/Desc_Lignite")), 100 - 2 * 10);
	EXPECT_NEAR(FMath::Abs(Placed[1]->GetActorRotation().Yaw - Placed[0]->GetActorRotation().Yaw), 90, 1);

	for (const AKRBlueprintProxy* const Copy : Placed)
	{
		EXPECT_EQ(Copy->GetBuildables().Num(), 13);
		// The links are counted before the water is connected, because the pipe to the outside
		// would turn the result into -1.
		EXPECT_EQ(CountInnerLinks(*Copy), 20);
		auto* const Well = FindMember<AKRBuildable>(*Copy, LoadContentClass(TEXT("Pipes/Build_Cistern")), FVector(-1200, 400, 0));
		// The source is no part of the blueprint. It is set 500 in front of the inlet, in the
		// direction the inlet faces, so it fits either turn of the copy.
		auto* const Inlet = FindComponent<UKRPipeConnectionComponent>(Well, TEXT("Connection0"));
		LinkByPipe(
			SpawnFluidSource(Server, Inlet->GetComponentLocation() + Inlet->GetForwardVector() * 500, LoadContentClass(TEXT("Items/Desc_Water"))), Inlet);
	}
	Advance(90);
	for (const AKRBlueprintProxy* const Copy : Placed)
	{
		// The position says which granary is meant, the one at the end of the line, should there
		// be others of its class.
		const auto* Store = FindMember<AKRBuildableStorage>(*Copy, Granary, FVector(1200, -700, 0));
		EXPECT_GE(Store->GetStorageInventory()->GetNumItems(LoadContentClass(TEXT("Machines/Desc_WashedTin"))), 8);
	}

	// A better belt takes the place of the old one in the blueprint, too.
	UClass* const SteelBelt = LoadContentClass(TEXT("Conveyors/Build_BeltSteel"));
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(TEXT("Conveyors/Recipe_BeltSteel")));
	const auto* const Belt = FindMember<AKRBuildableConveyorBelt>(*Placed[0], LoadContentClass(TEXT("Conveyors/Build_BeltCanvas")), FVector::ZeroVector);
	FVector Middle, Direction;
	Belt->GetLocationAndDirectionAtOffset(Belt->GetLength() / 2, Middle, Direction);
	// Swapping the horizontal parts and negating one gives a direction across the belt: for a belt
	// along (1, 0) it is (0, -1). She stands 300 beside the middle and can aim at it.
	FWalkerFixture::Place(Ada.ServerCharacter, Middle + FVector(Direction.Y, -Direction.X, 0) * 300);
	Ada.Choose(TEXT("Conveyors/Recipe_BeltSteel"));
	Ada.LookAt(Middle);
	Ada.Click();
	Advance(3);
	// The new belt has to take over the membership of the old one. If it stayed outside there
	// would be 12 members; if the old one were kept as well, 14.
	EXPECT_EQ(Placed[0]->GetBuildables().Num(), 13);
	EXPECT_TRUE(FindMember<AKRBuildable>(*Placed[0], SteelBelt, FVector::ZeroVector)) << TCHAR_TO_UTF8(*ReasonsOf(Ada.ServerHologram()));
}
