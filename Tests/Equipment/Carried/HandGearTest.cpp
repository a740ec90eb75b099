/*
 * Tests tools that are held in the hand, and the rules for taking them out and putting them away.
 * Most tests slot an item on the server, aim and press keys on the client, and then check the
 * server's state, in some cases the client's too. One test looks at no player at all but compares
 * the key mappings of the loaded equipment classes with those of the character.
 */
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRChainsaw.h"
#include "Equipment/KREquipmentZipline.h"
#include "Equipment/KRGolfCartDispenser.h"
#include "Equipment/KRHookshot.h"
#include "Gear.h"
#include "InputMappingContext.h"
#include "UObject/ContentFiles.h"
#include "UObject/UObjectIterator.h"
#include "ValueOf.h"
#include "WheeledVehicles/KRVehicle.h"

#include <limits>

class HandGear : public FGearFixture
{
public:
	const FVector Field = FVector(-6000, -6000, 0);

	// Returns every vehicle on the server, whatever its kind, so the counts are right only as long
	// as a test spawns no others.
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
	// The dot product is positive only if the velocity has a part towards the hook, which tells a
	// pull from a fall.
	EXPECT_GT(Ada.OnServer->GetVelocity() | (Hook - Ada.OnServer->GetActorLocation()), 0);

	Tap(Ada, EKeys::RightMouseButton);
	// A location of zero means that there is no hook, and the next test relies on this too.
	EXPECT_TRUE(Ada.OnServer->GetKRMovementComponent()->GetHookLocation().IsZero());
	Advance(4.0);
	EXPECT_TRUE(Ada.OnServer->GetCharacterMovement()->IsMovingOnGround());
	EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()), 5);
}

TEST_F(HandGear, AToolRestsWhenItsHolderFallsOverAndDoesNotGoOnWhenHeGetsUp)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	SpawnBuilding(*Server, TEXT("Architecture/Build_SolidSlab"), Field + FVector(2500, 0, 2500));
	Ada.OnServer->GetInventory()->AddStack(FInventoryStack(50, LoadContentClass(TEXT("Generators/Desc_Peat"))));
	Advance(1.0);
	const auto IsHooked = [](const AKRCharacterPlayer* Body) { return !Body->GetKRMovementComponent()->GetHookLocation().IsZero(); };
	// Pairs each tool with its own way to tell that it is at work. The first two cast what is in
	// the hand, so they may be called only while that tool is held.
	const struct
	{
		UClass* Item;
		TFunction<bool(const AKRCharacterPlayer*)> IsBusy;
	} Tools[] = {
		{ Item(TEXT("SteamSaw")), [](const AKRCharacterPlayer* Body) { return CastChecked<AKRChainsaw>(HeldBy(Body))->IsSawEngaged(); } },
		{ Gear(TEXT("WireTrolley")), [](const AKRCharacterPlayer* Body) { return CastChecked<AKREquipmentZipline>(HeldBy(Body))->GetWantToGrab(); } },
		{ Gear(TEXT("GaffLine")), IsHooked },
	};
	for (const bool bDies : { false, true })
	{
		for (const auto& Tool : Tools)
		{
			SCOPED_TRACE(testing::Message() << testing::PrintToString(GetNameSafe(Tool.Item)) << " " << bDies);
			Slot(Ada.OnServer, FInventoryStack(1, Tool.Item));
			MoveTo(Ada, Field);
			Advance(2.0);
			LookAt(Ada, Field + FVector(2500, 0, 2500));
			KeysOf(Ada).Press(EKeys::LeftMouseButton);
			Advance(0.3);
			EXPECT_TRUE(Tool.IsBusy(Ada.OnServer));
			// The key stays down here, so the tool has to stop because of the fall and not because
			// of a release. The death is asked for by the client, while the ragdoll starts on the
			// server.
			bDies ? CastChecked<AKRPlayerController>(Ada.Client->GetPlayer())->Suicide() : Ada.OnServer->RagdollCharacter(true);
			Advance(0.5);
			EXPECT_FALSE(Tool.IsBusy(Ada.OnServer) || Tool.IsBusy(Ada.Own));
			// Released while he lies on the ground, so a tool that is busy after he gets up would
			// be going on from the old press.
			KeysOf(Ada).Release(EKeys::LeftMouseButton);
			Advance(0.3);
			if (bDies)
			{
				Ada.OnServer->RevivePlayerWithFullHealth();
			}
			ASSERT_TRUE(AdvanceUntil([&] { return !Ada.OnServer->IsRagdolled() && !Ada.Own->IsRagdolled(); }, 30));
			Advance(1.0);
			EXPECT_FALSE(Tool.IsBusy(Ada.OnServer) || Tool.IsBusy(Ada.Own));
			HandsOf(Ada.OnServer).Empty();
			Advance(0.3);
		}
	}
}

TEST_F(HandGear, NoToolTakesAKeyWithWhichThePlayerTakesOutOrPutsAwayAnother)
{
	// The iterator below finds only classes that are in memory, so a tool that was not loaded
	// would be skipped without notice.
	EXPECT_EQ(FContentFiles::Get().LoadAll(TEXT("/Game/")), 0);
	TArray<FKey> Needed;
	for (const TCHAR* const Name : { TEXT("Context_Actions"), TEXT("Context_EquipmentHandling") })
	{
		for (const FEnhancedActionKeyMapping& Mapping :
			LoadObject<UInputMappingContext>(nullptr, *(TEXT("/Game/Input/CharacterContexts.") + FString(Name)))->GetMappings())
		{
			Needed.Add(Mapping.Key);
		}
	}
	Needed.Remove(EKeys::RightMouseButton); // The secondary action of a tool.
	// If the contexts gave no keys, no tool could conflict with them and the test would pass for
	// nothing.
	ASSERT_TRUE(Needed.Contains(EKeys::B));

	int32 NumTools = 0;
	for (TObjectIterator<UClass> It; It; ++It)
	{
		// The build gun has the player's keys for itself until it is put away.
		if (!It->IsChildOf<AKREquipment>() || It->IsChildOf<AKRBuildGun>() || It->HasAnyClassFlags(CLASS_Abstract))
		{
			continue;
		}
		// Read by its name from the class's default object, so no tool has to be spawned. A tool
		// without a context counts as one without keys.
		const UInputMappingContext* const Context = ValueOf<UInputMappingContext*>(It->GetDefaultObject(), TEXT("mMappingContext"));
		for (const FEnhancedActionKeyMapping& Mapping : Context ? Context->GetMappings() : TArray<FEnhancedActionKeyMapping>())
		{
			// Counts mappings, so a tool with two keys adds 2. The check after the loop makes sure
			// that some were compared.
			++NumTools;
			EXPECT_FALSE(Needed.Contains(Mapping.Key)) << testing::PrintToString(It->GetName() + TEXT(" takes ") + Mapping.Key.ToString());
		}
	}
	EXPECT_GT(NumTools, 3);
}

TEST_F(HandGear, AHolsteredToolIsFoundAfterTheHandsWereSorted)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	UKRInventoryComponentEquipment& Hands = HandsOf(Ada.OnServer);
	// With the tool in the last of four places and the others empty, sorting is bound to move it.
	Hands.Resize(4);
	Hands.AddStackToIndex(3, FInventoryStack(1, Item(TEXT("Mallet"))));
	Hands.SetActiveIndex(3);
	Advance(0.5);
	AKREquipment* const Mallet = HeldBy(Ada.OnServer);
	ASSERT_TRUE(Mallet);
	Tap(Ada, EKeys::H);
	ASSERT_FALSE(HeldBy(Ada.OnServer));
	// Sorting happens while the tool is holstered, so the index that was active is empty
	// afterwards. The next tap has to find the tool at its new place, and as the same actor.
	Hands.SortInventory();
	ASSERT_TRUE(Hands.IsIndexEmpty(3));
	Tap(Ada, EKeys::H);
	EXPECT_EQ(HeldBy(Ada.OnServer), Mallet);
}

TEST_F(HandGear, EachFoldedGigBecomesOneCartThatFoldsUpAgain)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Field);
	Wear<AKRGolfCartDispenser>(Ada, TEXT("FoldedGig"), 2);
	LookAt(Ada, Field + FVector(400, 0, 0));
	Tap(Ada, EKeys::LeftMouseButton);
	ASSERT_EQ(FindCarts().Num(), 1);
	EXPECT_FALSE(FindCarts()[0]->IsOwnedBy(Ada.OnServer)) << "It owns him while he drives, and his client may hear of that before it hears who owns the cart.";
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Gear(TEXT("FoldedGig"))), 1);

	Tap(Ada, EKeys::LeftMouseButton);
	EXPECT_EQ(FindCarts().Num(), 1) << "The first cart is in the way.";
	// Another direction gives the second cart free ground. It uses up the last of the two items,
	// which leaves the hand empty.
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
		// ProcessEvent takes untyped memory, so the members must have the types and the order of
		// the function's parameters.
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
	// This very place is accepted a moment later with the dispenser in the hand, so the refusal
	// can only be due to the hand.
	EXPECT_EQ(Ask(Field + FVector(500, 0, 0)), 0);
	HandsOf(Ada.OnServer).SetActiveIndex(0);
	Advance(0.5);
	EXPECT_EQ(Ask(Field + FVector(500, 0, 0)), 1);
	// Of three items one is spent, so the refused requests cost nothing.
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Gear(TEXT("FoldedGig"))), 2);
}
