/*
 * Checks how a freight wagon derives its type, slots, weight and visible container from its load,
 * and that these and the place of a wreck survive saving and loading. The first test takes one
 * wagon through a series of loads and restarts the world after each. The second derails a train,
 * reloads the map and puts the train back on the rails. A restart replaces the world and its
 * actors, so pointers have to be fetched again after it.
 */
#include "Components/StaticMeshComponent.h"
#include "Containers/StringConv.h"
#include "Engine/StaticMesh.h"
#include "EngineUtils.h"
#include "FreightFixture.h"

namespace
{
	using FreightWagon = FFreightFixture;
}

TEST_F(FreightWagon, ItsLoadDecidesItsWeightItsSlotsAndItsContainer)
{
	using enum EFreightCargoType;
	// The order of the rows matters, since the wagon carries its state from one to the next. The
	// empty row after water still has one slot: emptying clears the type but not the layout, and
	// only the ore that follows brings back 24.
	const struct
	{
		UClass* Item;
		int32 Num;
		EFreightCargoType Type;
		int32 NumSlots;
		// A load weighs 8000 plus its share of 32000 by how full the wagon is. One ore of 2400
		// gives 8013.3, 1200 give 24000, and 24 full stacks of plate give 40000.
		float Payload;
		const TCHAR* Container;
	} Loads[] = {
		{ nullptr, 0, FCT_NONE, 24, 0.f, nullptr },
		{ Ore(), 1, FCT_Standard, 24, 8000.f + 32000.f / 2400.f, TEXT("SM_Skip") },
		{ Plate(), 24 * 200, FCT_Standard, 24, 40000.f, TEXT("SM_Skip") },
		{ Water(), 150000, FCT_Liquid, 1, 24000.f, TEXT("SM_Drum") },
		{ nullptr, 0, FCT_NONE, 1, 0.f, nullptr },
		{ Ore(), 1200, FCT_Standard, 24, 24000.f, TEXT("SM_Skip") },
	};
	const AKRTrain* Train = PlaceTrain(LayTrack(*World, FVector(0, 0, 0), FVector(5000, 0, 0)), 4000.f, TEXT("DH"));
	AKRFreightWagon* Wagon = GetWagon(Train);
	Tick();
	for (const auto& Load : Loads)
	{
		SCOPED_TRACE(&Load - Loads);
		// The wagon must have noticed that it is empty before it gets another type, because it
		// refuses a change while it holds something.
		Wagon->GetFreightInventory()->Empty();
		Tick();
		if (Load.Item)
		{
			Wagon->UpdateFreightCargoType(Load.Type); // A platform does this before it loads.
			EXPECT_EQ(Wagon->GetFreightInventory()->AddStack(FInventoryStack(Load.Num, Load.Item)), Load.Num);
		}
		Tick();
		EXPECT_EQ(Wagon->GetFreightCargoType(), Load.Type);
		EXPECT_EQ(Wagon->GetFreightInventory()->GetSizeLinear(), Load.NumSlots);
		EXPECT_NEAR(Train->GetConsist().Mass, 100000.f + Load.Payload, 1.f);
		const UStaticMeshComponent* const Container = FindComponent<UStaticMeshComponent>(Wagon, TEXT("CargoMesh"));
		ASSERT_TRUE(Container);
		EXPECT_EQ(Container->IsRegistered(), Load.Container != nullptr);
		if (Load.Container)
		{
			EXPECT_EQ(Container->GetStaticMesh()->GetName(), Load.Container);
		}

		// The old train and wagon go with the old world, so both are looked up again before
		// anything is read.
		World = &Restart(*World);
		Tick();
		Train = *TActorIterator<AKRTrain>(World->Get());
		Wagon = GetWagon(Train);
		EXPECT_EQ(Wagon->GetFreightCargoType(), Load.Type);
		EXPECT_EQ(Wagon->GetFreightInventory()->GetSizeLinear(), Load.NumSlots);
		// Null stands for no particular item, so whatever is stored gets counted.
		EXPECT_EQ(Wagon->GetFreightInventory()->GetNumItems(nullptr), Load.Num);
	}
	// A wagon that holds something keeps its type.
	Wagon->UpdateFreightCargoType(FCT_Liquid);
	// Relies on the last row of the table, which leaves 1200 ore on the wagon.
	EXPECT_EQ(Wagon->GetFreightCargoType(), FCT_Standard);
	EXPECT_FALSE(Wagon->CanDockWithPlatformOfType(FCT_Liquid));
	EXPECT_EQ(Wagon->GetFreightInventory()->GetNumItems(Ore()), 1200);
}

TEST_F(FreightWagon, TheContainerOfAWreckLiesWhereItWasAfterARestart)
{
	const TCHAR* const Course = TEXT("/Tests/Maps/Course");
	World = &OpenWorld(Course);
	const FVector Place(0, -10000, 0);
	AKRTrain* Train = PlaceTrain(LayTrack(*World, Place, Place + FVector(8000, 0, 0)), 7000.f, TEXT("DH"));
	GetCargo(Train)->AddStack(FInventoryStack(100, Ore()));
	Advance(0.5);
	Train->NetMulticast_OnDerail(2000.f);
	// Gives the wreck time to come to rest, so that the places noted below are final.
	Advance(8.0);
	// Captures Train by reference and so follows it to the reloaded train further down.
	const auto FindContainer = [&] { return FindComponent<UStaticMeshComponent>(GetWagon(Train), TEXT("CargoMesh"))->GetComponentLocation(); };
	const FVector Container = FindContainer();
	const FVector Wagon = GetWagon(Train)->GetActorLocation();

	Save(*World);
	CloseWorld(*World);
	World = &OpenWorld(FString(Course) + TEXT("?loadgame=Restart"));
	Advance(0.5);
	TArray<AKRTrain*> Trains;
	AKRRailroadSubsystem::Get(*World)->GetAllTrains(Trains);
	ASSERT_EQ(Trains.Num(), 1);
	Train = Trains[0];
	EXPECT_LT(FVector::Dist(FindContainer(), Container), 50.0);
	EXPECT_LT(FVector::Dist(GetWagon(Train)->GetActorLocation(), Wagon), 50.0);
	Train->Rerail();
	Advance(0.5);
	// Back on the rails, the container must travel with its wagon again and not stay at the wreck.
	EXPECT_LT(FVector::Dist(FindContainer(), GetWagon(Train)->GetActorLocation()), 150.0);
}
