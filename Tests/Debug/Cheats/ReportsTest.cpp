/*
 * Checks cheats whose result is a text in the log, and cheats that act on the trains of a world
 * together. The fixture's constructor opens a server and lets one player join, so a test starts
 * with both worlds and the server's manager at hand. Calls on that manager are checked directly,
 * while the client's manager and typed lines show what differs on the other machine.
 */
#include "CheatFixture.h"

#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "LogLines.h"
#include "Resources/KRItemDescriptor.h"
#include "Stations.h"
#include "TruckPaths.h"

// Cheats that report, and those that handle all trains at once.

namespace
{
	class CheatsForAll : public FCheatFixture
	{
	public:
		// The manager can be fetched only after JoinWithCheats, which has it created.
		CheatsForAll()
		{
			Server = &Open();
			Client = &JoinWithCheats(*Server, TEXT("Ada"));
			Manager = ControllerOf(*Server, TEXT("Ada"))->GetReplicatedCheatManager();
		}

		FTestWorld* Server;
		FTestWorld* Client;
		UKRCheatManager* Manager;
	};
}

TEST_F(CheatsForAll, ReportsListWhatThereIsOnTheServerAndOnAClient)
{
	const AKRWheeledVehicle* const Truck = SpawnTruck(*Server, FVector(3000, 0, 150));
	AKRItemPickup_Spawnable::CreateItemDrop(
		nullptr, *Server, FInventoryStack(12, LoadContentClass(TEXT("Items/Desc_Clay"))), FVector(500, 500, 0), FRotator::ZeroRotator);
	Advance(1.0);
	const int32 NumComponents = Truck->GetComponents().Num();
	const FString TruckRow = FString::Printf(TEXT("%s, 1, %i, %i, %i"), *Truck->GetClass()->GetName(), NumComponents, NumComponents, NumComponents);

	FLogLines Log;
	Manager->DumpComponentCounts();
	// The line break keeps a count such as 12 from passing as 1.
	EXPECT_TRUE(Log.Contains(TEXT("Vehicles Built: 1\n")) && Log.Contains(*TruckRow));
	Manager->DumpItemPickups();
	EXPECT_TRUE(Log.Contains(TEXT("    12x Desc_Clay_C ")));
	Manager->DumpPlayerStates();
	EXPECT_TRUE(Log.Contains(TEXT("Ada [")) && Log.Contains(TEXT("* INACTIVE *")));

	// Drops the server's report, whose inactive players would break the negative check below.
	Log.Clear();
	GetCheats(*Client)->DumpPlayerStates();
	EXPECT_TRUE(Log.Contains(TEXT("Ada [")));
	EXPECT_FALSE(Log.Contains(TEXT("* INACTIVE *"))) << "a client has no game mode";
	GetCheats(*Client)->DumpUnlockedRecipesAndSchematics();
	EXPECT_TRUE(Log.Contains(TEXT("Schematics (")));
}

TEST_F(CheatsForAll, TrainsAreLoadedAndDriveThemselvesByName)
{
	AKRBuildableRailroadTrack* const Track = LayTrack(*Server, FVector(-8000, 9000, 0), FVector(8000, 9000, 0));
	AKRTrain* const Train = PlaceTrain(Track, 5000.f, TEXT("DH"));
	Train->SetTrainName(FText::FromString(TEXT("Heron Express")));
	Advance(1.0);

	const UKRInventoryComponent& Freight = *CastChecked<AKRFreightWagon>(GetVehicle(Train, 1))->GetFreightInventory();
	Manager->Trains_FillAllFreightCars(0.5f);
	// Must hold before the next line takes the item class from slot 0.
	ASSERT_FALSE(Freight.IsEmpty());
	const int32 StackSize = UKRItemDescriptor::GetStackSize(Freight.GetStackFromIndex(0).Item.ItemClass);
	// Rounding is done per stack: 10 slots with stacks of 200 hold 10 * 100 = 1000 items.
	EXPECT_EQ(Freight.GetNumItems(nullptr), Freight.GetSizeLinear() * FMath::RoundToInt32(StackSize * 0.5f));
	Advance(0.1); // A wagon notes its cargo in the next frame.
	Manager->Trains_EmptyAllFreightCars();
	EXPECT_TRUE(Freight.IsEmpty());

	Manager->Trains_EnableSelfDriving(true);
	EXPECT_FALSE(Train->IsSelfDrivingEnabled()) << "it has no time table";
	// The same call switches self-driving on and then off again. Part of the name is enough, and
	// case does not matter: "express" finds "Heron Express".
	for (const bool bExpected : { true, false })
	{
		Manager->Trains_EnableSelfDrivingForTestCase(TEXT("express"));
		EXPECT_EQ(Train->IsSelfDrivingEnabled(), bExpected);
	}
	// A name that fits no train must change nothing.
	Manager->Trains_EnableSelfDrivingForTestCase(TEXT("Osprey"));
	EXPECT_FALSE(Train->IsSelfDrivingEnabled());
	Type(*Client, TEXT("Trains_EnableSelfDriving false"));
	EXPECT_FALSE(FindActor<AKRTrain>(*Client)->IsSelfDrivingEnabled()) << "a client must not believe what the server does not know";
}
