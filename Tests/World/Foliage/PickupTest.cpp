/*
 * Follows the picking of bushes from a player's key through the pickup proxy of his character to
 * the server, which removes the plant and hands out its items. The client removes the bush at once
 * and the other machines follow. Tests drive this by keyboard, by gamepad or by calling the
 * proxy's server function directly, which goes around the client's own checks. Bush counts,
 * inventories and removal statistics then tell whether a request was carried out, refused or
 * carried out twice.
 */
#include "Engine/StaticMesh.h"
#include "GardenFixture.h"
#include "KRGameInstance.h"
#include "UObject/UnrealType.h"
#include "ValueOf.h"

class FoliagePickup : public FGardenFixture
{
public:
	static constexpr const TCHAR* Bush = TEXT("BogberryBush");
	static FVector BushAt(int32 Index) { return FVector(300, 400 * Index, 0); }
	static AKRFoliagePickup* ProxyOf(const FPlayer& Player) { return Player.Own->GetFoliagePickupProxy(); }
	// Aims 50 units above the root, at the plant and not at the ground below it.
	void LookAtBush(const FPlayer& Player, int32 Index) { LookAt(Player, BushAt(Index) + FVector(0, 0, 50)); }
	int32 NumBushes(UWorld* World) { return Near(World, Bush)->GetInstanceCount(); }
};

TEST_F(FoliagePickup, HoldingTheKeyPicksEachBushThatThePlayerTurnsTo)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(-2000, 0, 0));
	int32 Expected = 0;
	for (int32 Index = 0; Index < 2; ++Index)
	{
		// Worked out before picking, since the id can be found only while the bush stands.
		Expected += YieldOf(IdAt(*Server, Bush, BushAt(Index)), TEXT("BogberryBush"), Berries());
	}
	LookAtBush(Ada, 0);
	EXPECT_EQ(Ada.Own->GetBestUsableActor(), ProxyOf(Ada));
	EXPECT_EQ(Ada.Own->GetCachedLookAtDescription().ToString(), TEXT("Press E to pick Bogberries"));
	for (TActorIterator<AKRFoliagePickup> It(*Ben.Client); It; ++It)
	{
		EXPECT_EQ(*It, ProxyOf(Ben)) << "a client knows only its own proxy";
	}

	KeysOf(Ada).Press(EKeys::E);
	Tick();
	Tick();
	// Two ticks after the press the client already shows 3 of 4 bushes. The server is counted
	// later, after a full second.
	EXPECT_EQ(NumBushes(*Ada.Client), 3) << "the client does not wait for the server";
	// The key stays down during the move, so the second bush is picked without another press.
	MoveTo(Ada, FVector(0, 400, 0));
	LookAtBush(Ada, 1);
	Advance(1.0);
	KeysOf(Ada).Release(EKeys::E);
	EXPECT_EQ(NumBushes(*Server), 2);
	EXPECT_EQ(NumBushes(*Ben.Client), 2);
	EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Berries()), Expected);
}

TEST_F(FoliagePickup, WithoutRoomThePlantStays)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	FillInventory(Ada.OnServer);
	// Fills the slot that FillInventory leaves free, so no stack of berries can be added.
	Ada.OnServer->GetInventory()->AddStackToIndex(0, FInventoryStack(1, Item(TEXT("Mallet"))));
	LookAtBush(Ada, 0);
	EXPECT_EQ(Ada.Own->GetCachedLookAtDescription().ToString(), TEXT("No room for Bogberries"));
	Tap(Ada, EKeys::E);
	EXPECT_EQ(NumBushes(*Ada.Client), 4);

	const FLogLines Log;
	// The client has refused the key press by itself, so the server is asked directly to show that
	// it checks for room too. The log above is already listening by then.
	ProxyOf(Ada)->Server_PickUpFoliage(Ada.Own, IdAt(*Ada.Client, Bush, BushAt(0)), BushAt(0));
	Advance(0.5);
	EXPECT_TRUE(Log.Contains(TEXT("Server_PickUpFoliage: No room in inventory.")));
	EXPECT_EQ(NumBushes(*Server), 4);
}

TEST_F(FoliagePickup, TwoPlayersWhoPickTheSameBushGetItsBerriesOnce)
{
	const FPlayer Players[] = { Enter(TEXT("Ada")), Enter(TEXT("Ben"), FVector(0, 100, 0)) };
	const int32 Yield = YieldOf(IdAt(*Server, Bush, BushAt(0)), TEXT("BogberryBush"), Berries());
	for (const FPlayer& Player : Players)
	{
		LookAtBush(Player, 0);
	}
	// Both players look first and press afterwards, so neither bush nor aim is lost before the
	// second one starts.
	for (const FPlayer& Player : Players)
	{
		KeysOf(Player).Press(EKeys::E);
	}
	Advance(0.4);
	EXPECT_EQ(NumBushes(*Server), 3);
	// Either player may be the first, so only the sum is fixed: the yield of one bush.
	EXPECT_EQ(Players[0].OnServer->GetInventory()->GetNumItems(Berries()) + Players[1].OnServer->GetInventory()->GetNumItems(Berries()), Yield);
}

TEST_F(FoliagePickup, ARequestForWhatCannotBePickedChangesNothing)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, 300, 0));
	const FPlants Planted = Standing(*Server);
	const FFoliageInstanceStableId Good = IdAt(*Ada.Client, Bush, BushAt(0));
	// Copies of a valid id, each spoiled in one field below, so that a refusal can be traced to
	// that field.
	FFoliageInstanceStableId WithoutHash = Good, WithoutType = Good, Elsewhere = Good, Unknown = Good;
	WithoutHash.InstanceHash = 0;
	WithoutType.FoliageType = nullptr;
	// No plants are in this cell, and the smallest integer also tries the limit of the cell's
	// range.
	Elsewhere.FoliageCell = FIntVector(40, 0, MIN_int32);
	++Unknown.InstanceHash;
	AKRCharacterPlayer* const BenAtAdas = FindBody(*Ada.Client, TEXT("Ben"));
	ASSERT_TRUE(BenAtAdas);
	// The first two pair a good id with no character and with another player's. The last two name
	// an alder and a stone that do exist but cannot be picked by hand.
	const TPair<AKRCharacterPlayer*, FFoliageInstanceStableId> Requests[] = { { nullptr, Good }, { BenAtAdas, Good }, { Ada.Own, WithoutHash },
		{ Ada.Own, WithoutType }, { Ada.Own, Elsewhere }, { Ada.Own, Unknown }, { Ada.Own, IdAt(*Ada.Client, TEXT("Alder"), FVector(6000, 0, 0)) },
		{ Ada.Own, IdAt(*Ada.Client, TEXT("MossStone"), FVector(300, -1500, 0)) } };
	for (const auto& [Character, Id] : Requests)
	{
		ProxyOf(Ada)->Server_PickUpFoliage(Character, Id, BushAt(0));
	}
	ProxyOf(Ada)->Server_PickUpFoliage(Ada.Own, Good, FVector(NAN, 0, 0)); // All players would be sent this location.
	Advance(1.0);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted));
	// Refused requests must not leave a removal waiting either, which the count of standing plants
	// would not show.
	EXPECT_EQ(RemovalsOf(*Server).GetNumPendingRemovalHashes(), 0);
	EXPECT_EQ(RemovalsOf(*Server).Stat_NumRemovedInstances(), 0);
	for (const FPlayer& Player : { Ada, Ben })
	{
		EXPECT_TRUE(Player.OnServer->GetInventory()->IsEmpty());
	}

	// The same id and place work for the right character, so the refusals above were due to what
	// had been changed, and the connection still accepts requests.
	ProxyOf(Ada)->Server_PickUpFoliage(Ada.Own, Good, BushAt(0));
	Advance(0.5);
	EXPECT_EQ(NumBushes(*Server), 3);
}

TEST_F(FoliagePickup, AGamepadPlayerTapsToPickAndHoldsToPickAllThatHeSees)
{
	SetConsoleVariable(TEXT("kr.ForceMouseAndKeyboardDeviceType"), TEXT("0"));
	SetConsoleVariable(TEXT("kr.ForceGamepadDeviceType"), TEXT("1"));
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRFoliagePickup& Proxy = *ProxyOf(Ada);
	const FTestKeys Keys = KeysOf(Ada);
	const FKey Button = EKeys::Gamepad_FaceButton_Left;
	using EState = EAutoPickupToggleUIState;
	// The commas run these steps in order. Callers use 0.1 seconds for a tap and 0.8 for a hold,
	// and the last 0.1 lets the release take effect.
	const auto TapButton = [&](double Seconds) { Keys.Press(Button), Advance(Seconds), Keys.Release(Button), Advance(0.1); };

	LookAtBush(Ada, 0);
	Advance(0.7);
	EXPECT_EQ(Proxy.GetAutoPickupToggleUIState(), EState::TogglingOnPossible);
	TapButton(0.1);
	EXPECT_EQ(NumBushes(*Ada.Client), 3);
	// A short tap picks the one bush in view and leaves automatic picking off.
	EXPECT_FALSE(Proxy.IsAutoPickUpEnabled());

	MoveTo(Ada, FVector(0, 400, 0));
	LookAtBush(Ada, 1);
	Advance(0.7);
	TapButton(0.8);
	EXPECT_TRUE(Proxy.IsAutoPickUpEnabled());
	EXPECT_EQ(Proxy.GetAutoPickupToggleUIState(), EState::Idle);
	Advance(0.6);
	MoveTo(Ada, FVector(0, 800, 0));
	LookAtBush(Ada, 2);
	Advance(0.6);
	// Of four bushes the tap took one, the hold one, and the third went without any button because
	// automatic picking was on.
	EXPECT_EQ(NumBushes(*Server), 1);

	// Looks away from the bushes, so that the button now concerns the toggle alone. A tap leaves
	// it on and a hold turns it off.
	LookAt(Ada, FVector(-1000, 800, 100));
	TapButton(0.1);
	EXPECT_TRUE(Proxy.IsAutoPickUpEnabled());
	EXPECT_EQ(Proxy.GetAutoPickupToggleUIState(), EState::TogglingOffPossible);
	TapButton(0.8);
	EXPECT_FALSE(Proxy.IsAutoPickUpEnabled());
}

TEST_F(FoliagePickup, TheKeysOfAHostPickNothingForHisGuests)
{
	CloseWorld(*Server);
	// Replaces the fixture's server with one that has a local player of its own, which puts the
	// host's input and the guest's character in the same world.
	Server = &OpenWorld(GardenMap + FString(TEXT("?listen")), { NM_ListenServer });
	FString Error;
	Server->GetGameInstance()->CreateLocalPlayer(0, Error, true);
	Control(*Server);
	Place(Walker, FVector(-2000, 0, 0));
	const FPlayer Ada = Enter(TEXT("Ada"));
	LookAtBush(Ada, 0);
	// Without these two conditions the test would prove nothing: the bush must be within the
	// guest's reach on both machines when the host presses his key.
	ASSERT_EQ(Ada.Own->GetBestUsableActor(), ProxyOf(Ada));
	ASSERT_EQ(Ada.OnServer->GetBestUsableActor(), Ada.OnServer->GetFoliagePickupProxy());
	// A reference, so the comparison at the end reads the current value, while Before keeps a copy
	// of the old one.
	const int8& NumPickups = ValueOf<int8>(Ada.OnServer, TEXT("mPickupCounter"));
	const int8 Before = NumPickups;
	FTestKeys(*this, Server->GetPlayer()).Press(EKeys::E);
	Advance(1.0);
	EXPECT_EQ(NumPickups, Before);
	EXPECT_EQ(NumBushes(*Server), 4);
}

TEST_F(FoliagePickup, PlantsCollideOnlyNearAPlayerAndNotAfterTheyAreGone)
{
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(-20000, 0, 0));
	const FVector Alder(6000, 0, 0);
	// Traces 200 units along X to the plant's root, 50 above the ground, in both worlds. It also
	// fails the test when server and client disagree.
	const auto IsHit = [&](const FVector& Root)
	{
		const auto IsHitIn = [&](const UWorld* World)
		{
			FHitResult Hit;
			return World->LineTraceSingleByChannel(Hit, Root + FVector(-200, 0, 50), Root + FVector(0, 0, 50), ECC_Visibility);
		};
		EXPECT_EQ(IsHitIn(*Server), IsHitIn(*Ada.Client)) << "the player's machine must stop him where the server does";
		return IsHitIn(*Server);
	};
	EXPECT_FALSE(IsHit(Alder));
	// Moves from 26000 to 1000 units from the alder, and its collision is there. The player's
	// distance is what changed.
	MoveTo(Ada, FVector(5000, 0, 0));
	EXPECT_TRUE(IsHit(Alder));
	EXPECT_TRUE(RemovalsOf(*Server).RemoveFoliageInstance(nullptr, IdAt(*Server, TEXT("Alder"), Alder)));
	Advance(0.5);
	EXPECT_FALSE(IsHit(Alder));
	// The neighbour 250 units further on must still block, so the removal took the collision of
	// the right instance.
	EXPECT_TRUE(IsHit(Alder + FVector(250, 0, 0)));
	MoveTo(Ada, FVector(-20000, 0, 0));
	EXPECT_FALSE(IsHit(Alder + FVector(250, 0, 0)));
}
