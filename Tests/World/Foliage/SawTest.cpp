/*
 * Drives the chainsaw with the keys of a client and checks what comes of it on the server and on
 * other clients: felled trees, logs, fuel and the state of the saw. A test begins with a player
 * who faces a tree or a trunk with the saw in hand, then presses keys and lets time pass. The last
 * test skips the keys and sends requests straight to the server, which must refuse those that do
 * not fit its own view of the world.
 */
#include "Equipment/KRChainsaw.h"
#include "GardenFixture.h"
#include "KRGameState.h"
#include "Rendering/KROutlineComponent.h"

class FoliageSaw : public FGardenFixture
{
public:
	static constexpr const TCHAR* Alder = TEXT("Alder");
	// Both places must agree with the garden map, where an alder stands at First and the actor
	// named Trunk at the other.
	static inline const FVector First = FVector(6000, 0, 0);
	static inline const FVector Trunk = FVector(6000, -3000, 0);

	/** Lets a player in who stands in front of a place with a saw and peat. */
	FPlayer EnterWithSaw(const FVector& Place, int32 NumPeat)
	{
		const FPlayer Player = Enter(TEXT("Ada"), Place - FVector(250, 0, 0));
		Slot(Player.OnServer, TEXT("SteamSaw"));
		Player.OnServer->GetInventory()->AddStack(FInventoryStack(NumPeat, Peat()));
		// The saw and the peat were handed out on the server and need time to reach the client
		// before it takes aim.
		Advance(0.5);
		LookAt(Player, Place + FVector(0, 0, 60));
		return Player;
	}
	// Fails hard if the character holds anything but a chainsaw, so it must not be called with
	// empty hands.
	static AKRChainsaw* SawOf(const AKRCharacterPlayer* Character) { return CastChecked<AKRChainsaw>(HeldBy(Character)); }
	int32 NumAlders(UWorld* World) { return Near(World, Alder)->GetInstanceCount(); }
};

TEST_F(FoliageSaw, FellsWhileTheKeyIsHeldAndBurnsItsFuel)
{
	const FPlayer Ada = EnterWithSaw(First, 1);
	// Asked while the tree still stands, because its id is found by its place.
	const int32 Yield = YieldOf(IdAt(*Server, Alder, First), TEXT("Alder"), Logs());
	EXPECT_EQ(SawOf(Ada.Own)->GetChainsawState(), EKRChainsawState::Idle);
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	// Felling takes between 1.8 and 2.4 seconds: all five alders stand at this point, and one is
	// gone 0.6 seconds later.
	Advance(1.8);
	EXPECT_EQ(SawOf(Ada.OnServer)->GetChainsawState(), EKRChainsawState::Sawing);
	EXPECT_EQ(NumAlders(*Server), 5);
	Advance(0.6);
	EXPECT_EQ(NumAlders(*Server), 4);
	EXPECT_EQ(NumAlders(*Ada.Client), 4);
	EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Logs()), Yield);

	// Peat holds 30 MJ, and a second takes 3 MJ.
	const float Energy = SawOf(Ada.OnServer)->GetEnergyStored();
	// After 2.4 seconds, 30 - 7.2 = 22.8 MJ should be left. The tolerance of 0.6 MJ is worth 0.2
	// seconds of running.
	EXPECT_NEAR(Energy, 30.f - 3.f * 2.4f, 0.6f);
	EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Peat()), 0);
	// Looking away keeps the saw running without another tree to fell. The remaining 22.8 MJ last
	// 7.6 seconds, and half a second is added to be sure.
	LookAt(Ada, First + FVector(-1000, 0, 60));
	Advance(Energy / 3.f + 0.5f);
	EXPECT_EQ(SawOf(Ada.Own)->GetChainsawState(), EKRChainsawState::Idle) << "it has run dry";
	EXPECT_FALSE(SawOf(Ada.Own)->HasAnyFuel());
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	// The held key is released first, so that this counts as a new press, which must not start an
	// empty saw.
	Tap(Ada, EKeys::LeftMouseButton);
	EXPECT_FALSE(SawOf(Ada.OnServer)->IsSawEngaged());
}

TEST_F(FoliageSaw, RunsAsItDoesForWhoeverComesLater)
{
	const FPlayer Ada = EnterWithSaw(First, 1);
	// Each newcomer has a client of its own, and the state is read right after entering. It must
	// therefore come with the first replication, not from an event the newcomer has missed.
	const auto StateForNewcomer = [&](const TCHAR* Name)
	{ return SawOf(FindBody(*Enter(Name, First + FVector(0, 500, 0)).Client, TEXT("Ada")))->GetChainsawState(); };
	EXPECT_EQ(StateForNewcomer(TEXT("Bob")), EKRChainsawState::Idle);
	// Facing away, the saw runs but cuts nothing, which tells Engaged from Sawing.
	LookAt(Ada, First + FVector(-1000, 0, 60));
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	EXPECT_EQ(StateForNewcomer(TEXT("Cid")), EKRChainsawState::Engaged);
}

TEST_F(FoliageSaw, RunsOnForWhoeverSeesItsPlayerAgain)
{
	EnterWithSaw(First, 1);
	const FPlayer Bob = Enter(TEXT("Bob"), First + FVector(0, 500, 0));
	AKRCharacterPlayer* const Shown = FindBody(*Bob.Client, TEXT("Ada"));
	AKRChainsaw* const Saw = SawOf(Shown);
	ASSERT_EQ(Saw->GetChainsawState(), EKRChainsawState::Idle);
	// The body puts its tools away when it leaves his sight, and takes them again when it comes back.
	Saw->UnEquip();
	// Nobody has pressed a key, so taking the saw up again must leave it idle.
	Saw->Equip(Shown);
	EXPECT_EQ(Saw->GetChainsawState(), EKRChainsawState::Idle);
}

TEST_F(FoliageSaw, TheAreaModeTakesWhatFitsAndNothingElse)
{
	// Without room, just the tree aimed at may fall; with room, its three neighbours fall as well.
	for (const bool bHasRoom : { false, true })
	{
		const FPlayer Ada = EnterWithSaw(First, 1);
		const FPlants Planted = Standing(*Server);
		int32 Yield = 0;
		for (const FVector& Each : { First, First + FVector(250, 0, 0), First + FVector(200, 200, 0), First + FVector(200, -200, 0) })
		{
			Yield += YieldOf(IdAt(*Server, Alder, Each), TEXT("Alder"), Logs());
			if (!bHasRoom)
			{
				break;
			}
		}
		Tap(Ada, EKeys::R);
		EXPECT_TRUE(SawOf(Ada.Own)->IsAreaModeOn());
		if (!bHasRoom)
		{
			// One stack of 100 has room for the felled tree, but not for the others.
			FillInventory(Ada.OnServer);
			// Frees one slot of the full inventory for the logs. As the peat is gone with it, the
			// saw gets its 30 MJ directly.
			Ada.OnServer->GetInventory()->Remove(Peat(), 1);
			SawOf(Ada.OnServer)->LoadFromItemState(FKRDynamicStruct(FKRChainsawItemState{ 30.f }));
			const int32 StackSize = UKRItemDescriptor::GetStackSize(Logs());
			// Leaves room for exactly one yield: if the tree gives 6 logs and a stack holds 100,
			// 94 go in and the felling fills it to 100.
			Ada.OnServer->GetInventory()->AddStackToIndex(0, FInventoryStack(StackSize - Yield, Logs()));
			Yield = StackSize;
			Advance(0.2);
		}
		KeysOf(Ada).Press(EKeys::LeftMouseButton);
		Advance(2.5);
		KeysOf(Ada).Release(EKeys::LeftMouseButton);
		// Counts plants of every kind, so a bush cut by mistake would show too.
		EXPECT_EQ(Planted.Num() - Standing(*Server).Num(), bHasRoom ? 4 : 1);
		EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Logs()), Yield);

		// The next run needs its trees back, so both worlds are closed and the map is opened
		// afresh.
		CloseWorld(*Ada.Client);
		CloseWorld(*Server);
		Server = &OpenWorld(GardenMap);
	}
}

TEST_F(FoliageSaw, CutsAnActorIntoItsItems)
{
	const FPlayer Ada = EnterWithSaw(Trunk, 1);
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	Advance(2.5);
	EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Logs()), 20);
	EXPECT_FALSE(FindActor<AActor>(*Server, TEXT("Trunk")));
}

TEST_F(FoliageSaw, OutlinesOnlyWhatItCouldCutNow)
{
	const FPlayer Ada = EnterWithSaw(First, 1);
	const AKRFoliagePickup* const Proxy = Ada.Own->GetFoliagePickupProxy();
	EXPECT_EQ(Ada.Own->GetOutline()->GetOutlineStateColorForActor(Proxy), EOutlineColor::OC_USABLE);
	// Emptied on the server, so the outline must follow once the change has reached the client.
	HandsOf(Ada.OnServer).SetActiveIndexWithDefaultItem(INDEX_NONE);
	Advance(0.5);
	EXPECT_EQ(Ada.Own->GetOutline()->GetOutlineStateColorForActor(Proxy), EOutlineColor::OC_NONE);
}

TEST_F(FoliageSaw, ARequestForWhatItCannotCutChangesNothing)
{
	const FPlayer Ada = EnterWithSaw(First, 1);
	const FPlants Planted = Standing(*Server);
	AKRChainsaw* const Saw = SawOf(Ada.Own);
	const FFoliageInstanceStableId Tree = IdAt(*Ada.Client, Alder, First);
	FFoliageInstanceStableId Elsewhere = Tree;
	Elsewhere.FoliageCell = FIntVector(7, 7, 7);
	// An empty id, a real hash in the wrong cell, and a bush, which this saw does not cut.
	for (const FFoliageInstanceStableId& Id : { FFoliageInstanceStableId(), Elsewhere, IdAt(*Ada.Client, TEXT("BogberryBush"), FVector(300, 0, 0)) })
	{
		Saw->Server_RemoveFoliageInstance(Id, First, FTransform(First));
	}
	Saw->Server_RemoveFoliageInstance(Tree, FVector(NAN, 0, 0), FTransform(First)); // All players would be sent this location.
	// Nothing, the player's own body, an actor that is not for sawing, and a class instead of an
	// actor.
	for (UObject* const Object : { (UObject*)nullptr, (UObject*)Ada.Own, (UObject*)FindActor<AActor>(*Ada.Client, TEXT("TinNode")), (UObject*)Saw->GetClass() })
	{
		Saw->Server_RemoveChainsawableObject(Object);
	}
	Advance(0.5);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted));
	// The subsystem accepts ids of plants that are streamed out, so a refused id must not linger
	// as a pending removal either.
	EXPECT_EQ(RemovalsOf(*Server).GetNumPendingRemovalHashes(), 0);
	EXPECT_TRUE(IsValid(Ada.OnServer) && FindActor<AActor>(*Server, TEXT("TinNode")));

	// The saw must be in the hands, and the area around the felled tree is the server's.
	Tap(Ada, EKeys::R);
	HandsOf(Ada.OnServer).SetActiveIndexWithDefaultItem(INDEX_NONE);
	Saw->Server_RemoveFoliageInstance(Tree, First, FTransform(First));
	Saw->Server_RemoveChainsawableObject(FindActor<AActor>(*Ada.Client, TEXT("Trunk")));
	Advance(0.5);
	EXPECT_TRUE(AreEqual(Standing(*Server), Planted) && FindActor<AActor>(*Server, TEXT("Trunk")));
	HandsOf(Ada.OnServer).SetActiveIndexWithDefaultItem(0);
	Advance(0.5);
	// The id names the alder at (6000, 3000), while the location sent along is First. Four of five
	// alders remain, so the named tree fell and none of those around First.
	SawOf(Ada.Own)->Server_RemoveFoliageInstance(IdAt(*Ada.Client, Alder, FVector(6000, 3000, 0)), First, FTransform(First));
	Advance(0.5);
	EXPECT_EQ(NumAlders(*Server), 4);
}
