/*
 * Tests jetpacks and parachutes, which are worn in the back slot, over a connection between a
 * client and the server. Wear returns the server's actor and Own the client's counterpart of it.
 * Most input goes through the client's keys, and the checks read fuel, speed and deployment on the
 * server, on the client or on both.
 */
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Equipment/KRJetPack.h"
#include "Equipment/KRParachute.h"
#include "Gear.h"
#include "Inventory/KRInventoryComponent.h"
#include "Math/RandomStream.h"
#include "SeedOf.h"

class Flights : public FGearFixture
{
public:
	const FVector Field = FVector(-6000, -6000, 0);
	UClass* const Peat = LoadContentClass(TEXT("Generators/Desc_Peat"));
	UClass* const GlowRod = LoadContentClass(TEXT("Generators/Desc_GlowRod"));

	static void Give(const FPlayer& Player, UClass* ItemClass, int32 Num) { Player.OnServer->GetInventory()->AddStack(FInventoryStack(Num, ItemClass), true); }
	static int32 Count(const FPlayer& Player, UClass* ItemClass) { return Player.OnServer->GetInventory()->GetNumItems(ItemClass); }
};

TEST_F(Flights, RandomFlightsAndChangesOfFuelNeverBurnMoreThanWasPaidFor)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	Give(Ada, Peat, 60);
	Give(Ada, GlowRod, 60);
	const AKRJetPack* const Pack = Wear<AKRJetPack>(Ada, TEXT("KettlePack"));
	AKRJetPack* const OwnPack = Own<AKRJetPack>(Ada, EEquipmentSlot::ES_BACK);
	// The line gets bad only now, because Own needs the pack to have reached the client already.
	// The fixture's destructor restores the line.
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.05, .Seed = SeedOf(1) });

	FRandomStream Random(SeedOf(1234));
	double Burned = 0, Highest = 0;
	float LastFuel = Pack->GetCurrentFuel();
	for (int32 Round = 0; Round < 60; ++Round)
	{
		if (Random.FRand() < 0.5f)
		{
			KeysOf(Ada).Press(EKeys::SpaceBar);
		}
		else
		{
			KeysOf(Ada).Release(EKeys::SpaceBar);
		}
		// The range goes beyond the fuels that the pack may end up with: -1, 2 and 3 are asked for
		// too, but the last check accepts only 0 and 1.
		OwnPack->SetSelectedFuelType(Random.RandRange(-1, 3));
		for (int32 Frame = Random.RandRange(1, 120); Frame > 0; --Frame)
		{
			Tick();
			// Only a falling level counts as burned. When the level rises, the difference is
			// negative and Max turns it into 0.
			Burned += FMath::Max(LastFuel - Pack->GetCurrentFuel(), 0.f);
			LastFuel = Pack->GetCurrentFuel();
			// A Peat pays for half a charge and a GlowRod for a whole one. With 4 Peat and 1
			// GlowRod gone, 3 are paid for, and what was burned and what is left in the tank may
			// not exceed that together.
			const double Paid = 0.5 * (60 - Count(Ada, Peat)) + (60 - Count(Ada, GlowRod));
			ASSERT_LE(Burned + LastFuel, Paid + 0.011) << "round " << Round; // The last hundredth is taken from the next charge.
			Highest = FMath::Max(Highest, Ada.OnServer->GetActorLocation().Z);
		}
	}
	// A pack that never flew would pass the check in the loop as well, so the height and the items
	// used show that fuel was really burned.
	EXPECT_GT(Highest, 500);
	EXPECT_LT(Count(Ada, Peat) + Count(Ada, GlowRod), 120);
	EXPECT_TRUE(Pack->GetSelectedFuelType() == 0 || Pack->GetSelectedFuelType() == 1);
}

TEST_F(Flights, AJetpackBurnsTheChosenFuelAndThenWhatIsLeftAndKeepsItsLevelInItsItem)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	Give(Ada, GlowRod, 1);
	const AKRJetPack* Pack = Wear<AKRJetPack>(Ada, TEXT("KettlePack"));
	Advance(3.0);
	// Nothing here selects a fuel. Without Peat, the pack has to turn to the GlowRod by itself,
	// and one of them fills it.
	EXPECT_EQ(Pack->GetCurrentFuelType(), 1);
	EXPECT_EQ(Pack->GetCurrentFuel(), 1.f);
	EXPECT_EQ(Count(Ada, GlowRod), 0);

	KeysOf(Ada).Press(EKeys::SpaceBar);
	Advance(4.0);
	// Read while the key is still down, so the tolerance of the last check has to cover what burns
	// until the release arrives.
	const float Fuel = Pack->GetCurrentFuel();
	EXPECT_TRUE(Pack->IsThrusting());
	EXPECT_LT(Fuel, 0.9f);
	KeysOf(Ada).Release(EKeys::SpaceBar);
	Advance(0.5);
	EXPECT_FALSE(Pack->IsThrusting());

	UKRInventoryComponentEquipment& Back = *Ada.OnServer->GetEquipmentSlot(EEquipmentSlot::ES_BACK);
	// The stack is copied before the slot is emptied, since it carries the item's state to the
	// next slotting. Pack is then set to the actor that comes of it.
	const FInventoryStack Stack = Back.GetStackFromIndex(0);
	Back.RemoveAllFromIndex(0);
	Advance(0.5);
	Pack = CastChecked<AKRJetPack>(Slot(Ada.OnServer, Stack));
	EXPECT_NEAR(Pack->GetCurrentFuel(), Fuel, 0.05);
}

TEST_F(Flights, AClientDoesNotMoveByAJetpackThatIsGone)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	Wear<AKRJetPack>(Ada, TEXT("KettlePack"));
	UKRCharacterMovementComponent& Movement = *Ada.Own->GetKRMovementComponent();
	EXPECT_TRUE(Movement.GetCachedJetPack());
	Own<AKRJetPack>(Ada, EEquipmentSlot::ES_BACK)->Destroy(true); // The slot hears of it later.
	// No tick lies between the destruction and this check, so the movement component may not rely
	// on a later update of the slot.
	EXPECT_FALSE(Movement.GetCachedJetPack());
}

TEST_F(Flights, AParachuteOpensOnlyInAFastFallAndStaysOpenOnARagdoll)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	const AKRParachute* const Sail = Wear<AKRParachute>(Ada, TEXT("ThistleSail"));
	// The first tap follows the move at once, before the fall is fast, and must do nothing. A
	// second later, the same key opens the sail.
	MoveTo(Ada, Field + FVector(0, 0, 9000));
	Tap(Ada, EKeys::SpaceBar);
	EXPECT_FALSE(Sail->IsDeployed());
	Advance(1.0);
	Tap(Ada, EKeys::SpaceBar);
	EXPECT_TRUE(Sail->IsDeployed());
	Advance(2.0);
	EXPECT_NEAR(Ada.OnServer->GetVelocity().Z, -800, 5);
	EXPECT_NEAR(Ada.Own->GetVelocity().Z, -800, 5);

	Ada.OnServer->RagdollCharacter(true);
	Advance(0.5);
	EXPECT_TRUE(Sail->IsDeployed());
	EXPECT_TRUE(AdvanceUntil([&] { return !Sail->IsDeployed(); }, 40));
	EXPECT_TRUE(AdvanceUntil([&] { return Ada.Own->GetCharacterMovement()->IsMovingOnGround(); }, 20));
	EXPECT_FALSE(Own<AKRParachute>(Ada, EEquipmentSlot::ES_BACK)->IsDeployed());
}

TEST_F(Flights, AParachuteWithoutSettingsUsesThoseOfItsWearerEachTime)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	AKRParachute* const Sail = Wear<AKRParachute>(Ada, TEXT("ThistleSail"));
	// The settings move from the sail to the movement component on both sides, as the server and
	// the client each compute the fall. They are handed over before the sail's pointer is cleared.
	for (AKRCharacterPlayer* const Body : { Ada.OnServer, Ada.Own })
	{
		AKRParachute* const Worn = CastChecked<AKRParachute>(Body->GetEquipmentInSlot(EEquipmentSlot::ES_BACK));
		Body->GetKRMovementComponent()->mParachuteSettings = Worn->mParachuteSettings;
		Worn->mParachuteSettings = nullptr;
	}
	// The second round shows that the wearer's settings are still used after the sail was folded
	// once.
	for (int32 Round = 0; Round < 2; ++Round)
	{
		MoveTo(Ada, Field + FVector(0, 0, 9000));
		Advance(2.0);
		Tap(Ada, EKeys::SpaceBar);
		ASSERT_TRUE(Sail->IsDeployed());
		Advance(2.0);
		EXPECT_NEAR(Ada.OnServer->GetVelocity().Z, -800, 5);
		EXPECT_NEAR(Ada.Own->GetVelocity().Z, -800, 5);
		// At 800 a second, a fall from 9000 takes about 11 seconds, so 20 are enough.
		EXPECT_TRUE(AdvanceUntil([&] { return !Sail->IsDeployed(); }, 20));
		Advance(1.5);
	}
}

TEST_F(Flights, ARefusalByTheServerFoldsTheParachuteOnTheClient)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	const AKRParachute* const Sail = Wear<AKRParachute>(Ada, TEXT("ThistleSail"));
	AKRParachute* const OwnSail = Own<AKRParachute>(Ada, EEquipmentSlot::ES_BACK);
	Advance(1.0);
	// Only the client believes that the player falls. The server still has him on the ground and
	// refuses, after the client has already opened its sail.
	Ada.Own->GetCharacterMovement()->SetMovementMode(MOVE_Falling);
	OwnSail->Deploy();
	EXPECT_TRUE(OwnSail->IsDeployed());
	Advance(0.5);
	EXPECT_FALSE(OwnSail->IsDeployed() || Sail->IsDeployed());
	EXPECT_TRUE(Ada.Own->GetCharacterMovement()->IsMovingOnGround());
}
