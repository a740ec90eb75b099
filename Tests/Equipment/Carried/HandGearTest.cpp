#include "Equipment/KRGolfCartDispenser.h"
#include "Equipment/KRHookshot.h"
#include "Gear.h"
#include "WheeledVehicles/KRVehicle.h"

#include <limits>

class HandGear : public FGearFixture
{
public:
	const FVector Field = FVector(-6000, -6000, 0);

	TArray<AKRVehicle*> FindCarts() const
	{
		TArray<AKRVehicle*> Carts;
		for (TActorIterator<AKRVehicle> It(*Server); It; ++It)
		{
			Carts.Add(*It);
		}
		return Carts;
	}
};

TEST_F(HandGear, AHookPullsItsHolderUntilHeReleasesIt)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	SpawnBuilding(*Server, TEXT("Architecture/Build_SolidSlab"), Field + FVector(2500, 0, 2500));
	Advance(1.0);
	Wear<AKRHookshot>(Ada, TEXT("GaffLine"));
	LookAt(Ada, Field + FVector(2500, 0, 2500));
	Tap(Ada, EKeys::LeftMouseButton);
	Advance(1.0);
	const FVector Hook = Ada.OnServer->GetKRMovementComponent()->GetHookLocation();
	EXPECT_LT(FVector::Dist(Hook, Field + FVector(2500, 0, 2500)), 600);
	EXPECT_GT(Ada.OnServer->GetActorLocation().Z, 500);
	EXPECT_GT(Ada.OnServer->GetVelocity() | (Hook - Ada.OnServer->GetActorLocation()), 0);

	Tap(Ada, EKeys::RightMouseButton);
	EXPECT_TRUE(Ada.OnServer->GetKRMovementComponent()->GetHookLocation().IsZero());
	Advance(4.0);
	EXPECT_TRUE(Ada.OnServer->GetCharacterMovement()->IsMovingOnGround());
	EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()), 5);
}

TEST_F(HandGear, EachFoldedGigBecomesOneCartThatFoldsUpAgain)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	Wear<AKRGolfCartDispenser>(Ada, TEXT("FoldedGig"), 2);
	LookAt(Ada, Field + FVector(400, 0, 0));
	Tap(Ada, EKeys::LeftMouseButton);
	ASSERT_EQ(FindCarts().Num(), 1);
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Gear(TEXT("FoldedGig"))), 1);

	Tap(Ada, EKeys::LeftMouseButton);
	EXPECT_EQ(FindCarts().Num(), 1) << "The first cart is in the way.";
	LookAt(Ada, Field + FVector(0, 400, 0));
	Tap(Ada, EKeys::LeftMouseButton);
	EXPECT_EQ(FindCarts().Num(), 2);
	EXPECT_FALSE(HeldBy(Ada.OnServer));

	TArray<FInventoryStack> Refund;
	IKRDismantleInterface::Execute_GetDismantleRefund(FindCarts()[0], Refund, false);
	ASSERT_EQ(Refund.Num(), 1);
	EXPECT_EQ(Refund[0].Item.ItemClass, Gear(TEXT("FoldedGig")));
}

TEST_F(HandGear, ACartNeedsAFinitePlaceAndADispenserInTheHand)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	AKRGolfCartDispenser* const Gig = Wear<AKRGolfCartDispenser>(Ada, TEXT("FoldedGig"), 3);
	const auto Ask = [&](const FVector& Location)
	{
		struct
		{
			FVector Location;
			FRotator Rotation;
		} Arguments = { Location, FRotator::ZeroRotator };
		Gig->ProcessEvent(Gig->FindFunctionChecked(TEXT("Server_SpawnGolfCart")), &Arguments);
		return FindCarts().Num();
	};
	EXPECT_EQ(Ask(FVector(std::numeric_limits<double>::quiet_NaN(), 0, 0)), 0);
	EXPECT_EQ(Ask(FVector(std::numeric_limits<double>::infinity(), 0, 0)), 0);
	Slot(Ada.OnServer, TEXT("Mallet"));
	HandsOf(Ada.OnServer).SetActiveIndex(1);
	Advance(0.5);
	EXPECT_EQ(Ask(Field + FVector(500, 0, 0)), 0);
	HandsOf(Ada.OnServer).SetActiveIndex(0);
	Advance(0.5);
	EXPECT_EQ(Ask(Field + FVector(500, 0, 0)), 1);
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Gear(TEXT("FoldedGig"))), 2);
}
