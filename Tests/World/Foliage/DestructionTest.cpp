/*
 * Checks that foliage destroyed on the server, by blast damage or by a moving truck, also
 * disappears from the client's world, while plants that should survive keep their number. Both
 * tests act on the server, let time pass for replication and then compare instance counts in the
 * two worlds.
 */
#include "DamageTypes/KRDamageType.h"
#include "Debug/KRFactoryStats.h"
#include "GardenFixture.h"
#include "Inventory/KRInventoryComponent.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

using FoliageDestruction = FGardenFixture;

TEST_F(FoliageDestruction, ABlastTakesWhatItCanDestroyForEverybody)
{
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(0, -3000, 0));
	const FVector Stone(300, -1500, 0);
	UKRDamageType* const Blast = NewObject<UKRDamageType>(Server->Get(), LoadContentClass(TEXT("DamageTypes/DamageType_Blast")));
	const FHitResult Hit(Ada.OnServer, nullptr, Stone + FVector(0, 0, 80), FVector::UpVector);
	Blast->ProcessDamage(Hit, Ada.OnServer->GetController(), Ada.OnServer, 60.f, {});
	Advance(0.5);
	for (UWorld* const World : { Server->Get(), Ada.Client->Get() })
	{
		EXPECT_EQ(Near(World, TEXT("MossStone"))->GetInstanceCount(), 0);
		EXPECT_EQ(Near(World, TEXT("BogberryBush"))->GetInstanceCount(), 4);
	}
	FFactoryStats Stats;
	FFactoryStatHelpers::GetFactoryStats(*Server, Stats);
	// One removal accounts for the stone alone, so the blast left no removals recorded for the
	// bushes within the same world.
	EXPECT_EQ(Stats.NumRemovedFoliage, 1);
}

TEST_F(FoliageDestruction, AVehicleRunsOverBushes)
{
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(0, -600, 0));
	// A yaw of 90 degrees points the truck along +Y, so it drives along X = 300, the line on which
	// the bushes stand.
	const FTransform Start(FRotator(0, 90, 0), FVector(300, -600, 20));
	AKRWheeledVehicle* const Truck = Server->Get()->SpawnActor<AKRWheeledVehicle>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), Start);
	Truck->GetFuelInventory()->AddStack(FInventoryStack(20, Peat()));
	Advance(1.5);
	// Four bushes before the drive show that spawning the truck crushed none, so the later zero
	// comes from driving.
	EXPECT_EQ(Near(*Server, TEXT("BogberryBush"))->GetInstanceCount(), 4);
	ASSERT_TRUE(Truck->DriverEnter(Ada.OnServer));
	Advance(0.5);
	KeysOf(Ada).Press(EKeys::W);
	EXPECT_TRUE(AdvanceUntil([&] { return Truck->GetActorLocation().Y > 1800; }, 15.0));
	Advance(0.5);
	for (UWorld* const World : { Server->Get(), Ada.Client->Get() })
	{
		EXPECT_EQ(Near(World, TEXT("BogberryBush"))->GetInstanceCount(), 0);
		EXPECT_EQ(Near(World, TEXT("Alder"))->GetInstanceCount(), 5);
	}
	EXPECT_EQ(RemovalsOf(*Server).Stat_NumRemovedInstances(), 4);
}
