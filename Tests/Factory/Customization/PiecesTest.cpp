/*
 * Runs buildings and their parts through live test worlds and checks the refunds, door states,
 * transforms and saved data that come out. A typical test opens a world, spawns a building, drives
 * it through interface calls or overlap handlers, advances time and then reads the result. Some
 * tests add a client to check what replicates, or restart the world to check what a save keeps.
 * After a restart the building is looked up again by its place, because the earlier pointer
 * belongs to the world that was left. The helpers at the top turn item stacks, door floats and
 * ground boxes into forms that are easy to compare.
 */
#include "CustomizationFixture.h"

#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableDoor.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Buildables/KRRestroom.h"
#include "Character/KRCharacterPlayer.h"
#include "DamageTypes/KRCombatFunctionLibrary.h"
#include "Factory/KRFactorySettings.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponent.h"
#include "PowerGrid.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KROutlineComponent.h"

#include "Components/BoxComponent.h"
#include "EngineUtils.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Net/NetSocket.h"

#include <map>

namespace
{
	using Pieces = FBuildingFixture;
	using FItemCounts = std::map<std::string, int32>;

	// The short name completes an asset path, so "Clay" loads Items/Desc_Clay. The loaded class is
	// then named Desc_Clay_C, which is the key the expected counts use.
	UClass* Item(const TCHAR* Name) { return LoadContentClass(FString(TEXT("Items/Desc_")) + Name); }

	// Merges stacks of the same item, so a test does not depend on stack order or on how an amount
	// was split. Each stack must have an item class, since its name is read without a check.
	FItemCounts CountItems(const TArray<FInventoryStack>& Stacks)
	{
		FItemCounts Counts;
		for (const FInventoryStack& Stack : Stacks)
		{
			// Indexing creates a missing entry at zero before adding. A stack of zero items would
			// therefore still leave a key and make the map differ from one without it.
			Counts[TCHAR_TO_UTF8(*Stack.Item.ItemClass->GetName())] += Stack.NumItems;
		}
		return Counts;
	}

	// A door's mesh may be drawn as an instance or as a component of its own, and its custom
	// floats live in a different place for each. Reading through here keeps the tests independent
	// of which one is in use.
	float DoorFloat(const AKRBuildableDoor* Door, int32 Index)
	{
		const UKRColoredInstanceMeshProxy* const Mesh = Door->GetDoorComponent();
		return Mesh->IsInstanced() ? Mesh->GetInstanceCustomData()[Index] : Mesh->GetCustomPrimitiveDataFloat(Index);
	}

	// Places a blocking slab whose upper face passes through the origin of Top.
	void SpawnGround(UWorld* World, const FTransform& Top)
	{
		AActor* const Actor = World->SpawnActor<AActor>();
		UBoxComponent* const Box = NewObject<UBoxComponent>(Actor);
		Box->SetBoxExtent(FVector(120, 120, 10));
		Box->SetCollisionProfileName(TEXT("BlockAll"));
		// The left transform applies first, so the slab is lowered by its half height in its own
		// space and then rotated and moved. With Top at height 4700 the centre lies at 4690 and
		// the upper face at 4700, and a tilted slab still has its face through the given point.
		Box->SetWorldTransform(FTransform(FVector(0, 0, -10)) * Top);
		Actor->SetRootComponent(Box);
		Box->RegisterComponent();
	}
}

TEST_F(Pieces, TheCrateOfADismantledBuildingHoldsExactlyWhatWentIn)
{
	for (const bool bNoBuildCost : { false, true })
	{
		FTestWorld& Server = Open();
		FTestWorld& Client = OpenClient(Server);
		UnlockLooks(Server, { TEXT("Pattern_Chevrons"), TEXT("Skin_Festive") });
		const FVector Place(3000, 0, 0), PartPlace(3000, 1000, 0);
		AKRBuildable* const Depot = SpawnBuilding(Server, TEXT("Buildables/Build_Depot"), Place);
		Depot->SetBuiltWithRecipe(LoadContentClass(TEXT("Buildables/Recipe_Depot")));
		Paint(Depot, Looks({ TEXT("Pattern_Chevrons"), TEXT("Skin_Festive") }));
		UKRInventoryComponent* const Inventory = Depot->FindComponentByClass<UKRInventoryComponent>();
		Inventory->AddStack(FInventoryStack(130, Item(TEXT("TinOre"))));
		// Water appears in neither expected count below, so this stack must be left out of the
		// refund.
		Inventory->AddStack(FInventoryStack(500, Item(TEXT("Water"))));

		AKRRestroom* const Part = SpawnBuilding<AKRRestroom>(Server, TEXT("Buildables/Build_Outhouse"), PartPlace);
		Part->SetBuiltWithRecipe(LoadContentClass(TEXT("Buildables/Recipe_Outhouse")));
		Part->SetParentBuildableActor(Depot);
		// Partial adding is allowed here, and only one of the five clay fits. That single item is
		// the 1 that both expected counts start from.
		EXPECT_EQ(Part->GetStorageInventory()->AddStack(FInventoryStack(5, Item(TEXT("Clay"))), true), 1);
		// Both buildings must have reached the client first. Otherwise the later wait for them to
		// disappear could succeed at once without proving anything.
		ASSERT_TRUE(AdvanceUntil([&] { return FindBuildingAt(Client, Place) && FindBuildingAt(Client, PartPlace); }));
		// A part cannot be dismantled while its parent stands. The loop below therefore takes the
		// depot first, after which the same question must be answered with true.
		EXPECT_FALSE(IKRDismantleInterface::Execute_CanDismantle(Part));

		TArray<FInventoryStack> Refund;
		for (AKRBuildable* Building : { Depot, static_cast<AKRBuildable*>(Part) })
		{
			EXPECT_TRUE(IKRDismantleInterface::Execute_CanDismantle(Building));
			// The refund is read before the building is dismantled, and both buildings add to the
			// same array, so one drop covers them together.
			IKRDismantleInterface::Execute_GetDismantleRefund(Building, Refund, bNoBuildCost);
			IKRDismantleInterface::Execute_Dismantle(Building);
		}
		FDismantleHelpers::DropRefundOnGroundNoActor(Server, Place, nullptr, Refund);
		EXPECT_TRUE(AdvanceUntil([&] { return !FindBuildingAt(Client, Place) && !FindBuildingAt(Client, PartPlace); }, 15));

		TArray<FInventoryStack> InCrate;
		int32 NumCrates = 0;
		for (TActorIterator<AKRCrate> It(Server); It; ++It, ++NumCrates)
		{
			EXPECT_EQ(It->GetCrateType(), EKRCrateType::CT_DismantleCrate);
			It->GetInventory()->GetInventoryStacks(InCrate);
		}
		// The refunds of both buildings must share a single crate.
		EXPECT_EQ(NumCrates, 1);
		const FItemCounts Contents = { { "Desc_TinOre_C", 130 }, { "Desc_Clay_C", 1 } };
		// The sums keep stored items apart from costs: one stored clay plus 19 from costs makes
		// 20, and the tin plates, 9 in total, come from costs alone. With bNoBuildCost set, the
		// paint's cost disappears along with the building's.
		const FItemCounts WithCosts = { { "Desc_TinOre_C", 130 }, { "Desc_Clay_C", 1 + 10 + 1 + 8 }, { "Desc_TinPlate_C", 6 + 3 } };
		EXPECT_EQ(CountItems(InCrate), bNoBuildCost ? Contents : WithCosts);
		CloseWorld(Client);
		CloseWorld(Server);
	}
}

TEST_F(Pieces, AWireIsRefundedOnceWithWhicheverEndGoesFirst)
{
	FTestWorld& World = Open();
	AKRBuildable *const Near = SpawnPole(World, FVector::ZeroVector), *const Far = SpawnPole(World, FVector(2500, 0, 0));
	AKRBuildableWire* const Line = Wire(Near, Far);
	Line->SetBuiltWithRecipe(LoadContentClass(TEXT("Power/Recipe_TinWire")));
	const auto RefundOf = [](AKRBuildable* Building, bool bNoBuildCost)
	{
		TArray<FInventoryStack> Refund;
		IKRDismantleInterface::Execute_GetDismantleRefund(Building, Refund, bNoBuildCost);
		return CountItems(Refund);
	};

	const FItemCounts WireCost = { { "Desc_TinPlate_C", 3 } };
	// Without their own cost, the poles refund only the wire.
	Near->SetBuiltWithRecipe(nullptr);
	Far->SetBuiltWithRecipe(nullptr);
	// Asking for a refund uses nothing up, so both poles can offer the full wire cost as long as
	// the wire exists.
	EXPECT_EQ(RefundOf(Near, false), WireCost);
	EXPECT_EQ(RefundOf(Far, false), WireCost);
	EXPECT_EQ(RefundOf(Near, true), FItemCounts());

	IKRDismantleInterface::Execute_Dismantle(Near);
	// Dismantling one pole takes the wire with it, so the remaining pole has no wire left to
	// refund.
	EXPECT_TRUE(Line->GetIsDismantled());
	EXPECT_EQ(RefundOf(Far, false), FItemCounts());
}

TEST_F(Pieces, ARefundDropsAtItsBuildingWhichIsOutlinedUntilItGoes)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	AKRBuildable* const House = SpawnHouse(World, FVector(5000, 0, 0));
	float Radius = 0.f;
	// The zero vector passed in does not decide the answer: the drop point is the building's own
	// location. Radius is filled in by the call.
	EXPECT_EQ(IKRDismantleInterface::Execute_GetRefundSpawnLocationAndArea(House, FVector::ZeroVector, Radius), FVector(5000, 0, 0));
	EXPECT_FLOAT_EQ(Radius, 200.f);
	FDismantleHelpers::DropRefundOnGround(House, FVector::ZeroVector, { FInventoryStack(3, Item(TEXT("Clay"))) });
	ASSERT_TRUE(TActorIterator<AKRCrate>(World));
	EXPECT_LT(FVector::Dist(TActorIterator<AKRCrate>(World)->GetActorLocation(), House->GetActorLocation()), 500);

	AKRCharacterPlayer* const Character = World->SpawnActor<AKRCharacterPlayer>();
	World->SpawnActor<APlayerController>()->Possess(Character);
	const UKROutlineComponent* const Outline = Character->GetOutline();
	IKRDismantleInterface::Execute_StartIsLookedAtForDismantle(House, Character);
	EXPECT_EQ(Outline->GetOutlineStateColorForActor(House), EOutlineColor::OC_DISMANTLE);
	IKRDismantleInterface::Execute_Dismantle(House);
	// The house pointer is used again straight after dismantling, with no time advanced. Neither
	// looking at it nor aiming at it for colour may bring the outline back.
	IKRDismantleInterface::Execute_StartIsLookedAtForDismantle(House, Character);
	IKRColorInterface::Execute_StartIsAimedAtForColor(House, Character, true);
	EXPECT_EQ(Outline->GetOutlineStateColorForActor(House), EOutlineColor::OC_NONE);
}

TEST_F(Pieces, DamageLeadsBackToTheCharacterBehindIt)
{
	FTestWorld& World = Open();
	AKRCharacterPlayer* const Character = World->SpawnActor<AKRCharacterPlayer>();
	APlayerController* const Controller = World.Join();
	Controller->Possess(Character);
	AActor* const Projectile = World->SpawnActor<AActor>();
	Projectile->SetInstigator(Character);
	// The character is reached in three ways: directly, through the pawn a controller possesses,
	// and through a projectile's instigator. The list type is spelled out because the three
	// pointers have different types.
	for (AActor* Causer : std::initializer_list<AActor*>{ Character, Controller, Projectile })
	{
		EXPECT_EQ(UKRCombatFunctionLibrary::TryGetCharacterFromDamageCauser(Causer), Character);
	}

	Projectile->Destroy();
	Controller->Possess(World->SpawnActor<APawn>());
	// A destroyed projectile gives no character, although its instigator still exists. The
	// controller gives none either, since it now possesses a plain pawn.
	EXPECT_EQ(UKRCombatFunctionLibrary::TryGetCharacterFromDamageCauser(Projectile), nullptr);
	EXPECT_EQ(UKRCombatFunctionLibrary::TryGetCharacterFromDamageCauser(Controller), nullptr);
}

TEST_F(Pieces, RepaintingCostsOnlyWhatIsNew)
{
	FTestWorld& World = Open();
	UnlockLooks(World, { TEXT("Pattern_Chevrons"), TEXT("Skin_Festive") });
	const FFactoryCustomizationData Previous = Looks({ TEXT("Skin_Festive") });
	const FFactoryCustomizationData Next = Looks({ TEXT("Pattern_Chevrons"), TEXT("Skin_Festive") });
	// The skin is in both looks and costs nothing again, so only the added pattern is charged, at
	// one clay.
	EXPECT_EQ(CountItems(FFactoryCustomizationData::GetCustomizationRefunds(World, Next, &Previous)), FItemCounts({ { "Desc_Clay_C", 1 } }));
}

TEST_F(Pieces, DoorsFollowUsesAndPawns)
{
	using enum EDoorState;
	// Each case is a short script for a fresh door. "AA.a." closes because a pawn that enters
	// twice counts once, while "AB.a." stays open for the second pawn. On a plain door the first
	// use holds it open and the second releases it, but the leaf closes only when a pawn leaves,
	// hence "u.u." against "u.uAa.". A lockable door has a locked step before those two.
	const struct
	{
		bool bLockable;
		const char* Steps; // u: use; A, B: a pawn comes; a, b: it goes; a dot: the leaf comes to rest.
		EDoorState State;
		// Cases that leave this out get false from aggregate initialization.
		bool bLocked;
	} Cases[] = { { false, "A", DS_Opening }, { false, "A.", DS_Open }, { false, "AB.a.", DS_Open }, { false, "AB.ab", DS_Closing },
		{ false, "AA.a.", DS_Closed }, { false, "A.aB.", DS_Open }, { false, "u.Aa.", DS_Open }, { false, "u.u.", DS_Open }, { false, "u.uAa.", DS_Closed },
		{ true, "uA.", DS_Closed, true }, { true, "A.u.", DS_Closed, true }, { true, "uu.", DS_Open }, { true, "uuu.Aa.", DS_Closed } };

	FTestWorld& World = Open();
	APawn* const Pawns[] = { World->SpawnActor<APawn>(), World->SpawnActor<APawn>() };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.Steps);
		AKRBuildableDoor* const Door = SpawnBuilding<AKRBuildableDoor>(
			World, Case.bLockable ? TEXT("Buildables/Build_LockableDoor") : TEXT("Buildables/Build_Door"));
		for (const char Step : std::string_view(Case.Steps))
		{
			// The order of these checks matters. The use step is a lowercase letter too, and if it
			// reached the last branch it would index the two pawns at 20. Capitals sort before
			// lowercase, so 'B' becomes pawn 1 arriving and 'b' the same pawn leaving.
			if (Step == 'u')
			{
				IKRUseableInterface::Execute_OnUse(Door, nullptr, FUseState());
			}
			else if (Step == '.')
			{
				// Long enough for a full swing, which takes about one second.
				Advance(1.2);
			}
			else if (Step < 'a')
			{
				Door->OnOverlapBegin(nullptr, Pawns[Step - 'A'], nullptr, 0, false, FHitResult());
			}
			else
			{
				Door->OnEndOverlap(nullptr, Pawns[Step - 'a'], nullptr, 0);
			}
		}

		Paint(Door, Looks({ TEXT("Swatch_Slot2") })); // A repaint leaves the door's own floats alone.
		EXPECT_EQ(Door->GetDoorState(), Case.State);
		// Float 12 is the leaf's position, from 0 shut to 100 open. The Opening and Closing cases
		// end without a dot, so no time has passed and the leaf is still where its swing began.
		EXPECT_EQ(DoorFloat(Door, 12), Case.State == DS_Open || Case.State == DS_Closing ? 100.f : 0.f);
		EXPECT_EQ(DoorFloat(Door, 13), Case.bLocked ? 0.f : 1.f);
		// The leaf blocks fully only once it is shut; while it moves or stands open it must not
		// have both query and physics collision.
		EXPECT_EQ(Door->GetDoorComponent()->GetCollisionEnabled() == ECollisionEnabled::QueryAndPhysics, Case.State == DS_Closed);
		// Every case spawns its door at the same default place, so the old one has to go first.
		Door->Destroy();
	}
}

TEST_F(Pieces, ADoorKeepsItsColourAndItsLeafWhenAPainterTurnsAwayWithoutPaintingIt)
{
	FTestWorld& World = Open();
	AKRBuildableDoor* const Door = SpawnBuilding<AKRBuildableDoor>(World, TEXT("Buildables/Build_Door"));
	AKRBuildableSubsystem& Buildables = *AKRBuildableSubsystem::Get(World.Get());
	const float Red = DoorFloat(Door, KRCustomDataIndex::PrimaryColor);
	FFactoryCustomizationData Paint = Looks({ TEXT("Swatch_Slot2") });
	Paint.Initialize(AKRGameState::Get(World.Get()));
	Buildables.ApplyCustomizationPreview(Door, Paint);
	// The preview must visibly change the colour, or finding the old colour after clearing would
	// prove nothing.
	ASSERT_NE(DoorFloat(Door, KRCustomDataIndex::PrimaryColor), Red);
	IKRUseableInterface::Execute_OnUse(Door, nullptr, FUseState());
	Advance(1.2);
	// The door was opened during the preview. Clearing must restore the colour but not the leaf's
	// position from before the preview.
	Buildables.ClearAllCustomizationPreviews();
	EXPECT_EQ(DoorFloat(Door, KRCustomDataIndex::PrimaryColor), Red);
	EXPECT_EQ(DoorFloat(Door, 12), 100.f);

	// Now he paints it, and changes its setting while it stands open.
	Buildables.ApplyCustomizationPreview(Door, Paint);
	Door->SetCustomizationData_Native(Paint, false);
	// This second use releases the hold, yet the leaf stays open because no pawn has left.
	// Clearing the preview must not move it either.
	IKRUseableInterface::Execute_OnUse(Door, nullptr, FUseState());
	Buildables.ClearAllCustomizationPreviews();
	EXPECT_EQ(Door->GetDoorState(), EDoorState::DS_Open);
	EXPECT_EQ(DoorFloat(Door, 12), 100.f);
}

TEST_F(Pieces, ADoorMovesOnAClientAndShutsAfterALoadInMidSwing)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	const FVector Place(1000, 0, 0);
	AKRBuildableDoor* const Door = SpawnBuilding<AKRBuildableDoor>(Server, TEXT("Buildables/Build_LockableDoor"), Place);
	Advance(1);
	Door->OnOverlapBegin(nullptr, Server->SpawnActor<APawn>(), nullptr, 0, false, FHitResult());
	Advance(2);
	EXPECT_EQ(DoorFloat(FindBuildingAt<AKRBuildableDoor>(Client, Place), 12), 100.f);
	CloseWorld(Client);

	// Using the open lockable door locks it and starts the leaf closing. The restart follows with
	// no time advanced, so the save catches the door between states.
	IKRUseableInterface::Execute_OnUse(Door, nullptr, FUseState());
	FTestWorld& Loaded = Restart(Server);
	Advance(1.2);
	EXPECT_EQ(FindBuildingAt<AKRBuildableDoor>(Loaded, Place)->GetCurrentDoorConfiguration(), EDoorConfiguration::DC_Closed);
	EXPECT_EQ(FindBuildingAt<AKRBuildableDoor>(Loaded, Place)->GetDoorState(), EDoorState::DS_Closed);
}

TEST_F(Pieces, ADoorThatIsHeldOpenLooksOpenToThoseWhoHaveNotSeenItOpen)
{
	FTestWorld& Server = Open();
	const FVector Place(1000, 0, 0);
	AKRBuildableDoor* const Door = SpawnBuilding<AKRBuildableDoor>(Server, TEXT("Buildables/Build_Door"), Place);
	FTestWorld& Client = OpenClient(Server);
	Advance(1);
	// With every packet lost, the client misses the opening as it happens and has to learn of it
	// afterwards from the door's state.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	IKRUseableInterface::Execute_OnUse(Door, nullptr, FUseState());
	Advance(2);
	NetSockets::SetLocalConditions({});
	ASSERT_EQ(DoorFloat(Door, 12), 100.f);

	FTestWorld& LateClient = OpenClient(Server);
	Advance(2);
	for (FTestWorld* const Each : { &Client, &LateClient })
	{
		EXPECT_EQ(DoorFloat(FindBuildingAt<AKRBuildableDoor>(*Each, Place), 12), 100.f);
		CloseWorld(*Each);
	}

	FTestWorld& Loaded = Restart(Server);
	AKRBuildableDoor* const LoadedDoor = FindBuildingAt<AKRBuildableDoor>(Loaded, Place);
	// Checked before any time passes: a loaded door that is held open starts with its leaf open
	// instead of swinging there.
	EXPECT_EQ(DoorFloat(LoadedDoor, 12), 100.f);

	// Its leaf closes from there.
	IKRUseableInterface::Execute_OnUse(LoadedDoor, nullptr, FUseState());
	// Releasing the hold does not shut the door by itself. A pawn leaving makes it decide again,
	// even one that was not recorded as entering.
	LoadedDoor->OnEndOverlap(nullptr, Loaded->SpawnActor<APawn>(), nullptr, 0);
	Advance(0.5);
	EXPECT_NEAR(DoorFloat(LoadedDoor, 12), 50.f, 10.f);
	Advance(1);
	EXPECT_EQ(LoadedDoor->GetDoorState(), EDoorState::DS_Closed);
}

TEST_F(Pieces, ABeamStretchesAndRefundsEachBegunLength)
{
	FTestWorld& World = Open();
	AKRBuildableBeam* Beam = SpawnBuilding<AKRBuildableBeam>(World, TEXT("Buildables/Build_Beam"));
	// The results fit one refund share per begun 405 units: 810 is exactly two, and 811 begins a
	// third. At that rate 9000 would give 23, so the 10 shows that long beams are capped. Keep 811
	// last, because the checks after the restart expect that length.
	for (const auto& [Length, Multiplier] : { std::pair(5.f, 1), { 100.f, 1 }, { 810.f, 2 }, { 9000.f, 10 }, { 811.f, 3 } })
	{
		Beam->SetLength(Length);
		EXPECT_EQ(Beam->GetDismantleRefundReturnsMultiplier(), Multiplier) << Length;
	}

	Beam = FindBuildingAt<AKRBuildableBeam>(Restart(World), FVector::ZeroVector);
	EXPECT_NEAR(Beam->GetComponentsBoundingBox().Max.X, 811, 0.01);
	TArray<const FKRAttachmentPoint*> Points;
	Beam->GetAttachmentPoints(Points);
	ASSERT_EQ(Points.Num(), 1);
	// The single attachment point lies at the beam's far end, in the beam's own space, so it has
	// to follow the restored length.
	EXPECT_EQ(Points[0]->RelativeTransform.GetLocation(), FVector(811, 0, 0));
	EXPECT_EQ(Points[0]->Owner.Get(), Beam);
}

TEST_F(Pieces, FeetFindFlatGroundASlopeAndAHole)
{
	FTestWorld& World = Open();
	const FVector Place(0, 0, 5000);
	// The three slabs lie under feet 1, 2 and 3, at 300 below, 200 below and 100 above the
	// building's origin. Nothing is placed for foot 4, which is the hole.
	SpawnGround(World, FTransform(Place + FVector(-350, -150, -300)));
	SpawnGround(World, FTransform(FRotator(50, 0, 0), Place + FVector(-350, 150, -200)));
	SpawnGround(World, FTransform(Place + FVector(350, -150, 100)));

	TArray<FFeetOffset> Feet;
	AKRBuildable* const House = SpawnBuilding(World, TEXT("Buildables/Build_Stilthouse"), Place,
		[&](AKRBuildable& Building)
		{
			AKRBuildable* const Preview = SpawnHouse(World, FVector(9000, 0, 0));
			// The preview stands far away but traces as if it were at Place, and the new building
			// is passed along with the trace. Feet is captured by reference, so it is filled by
			// the time the spawned house receives it.
			Feet = Preview->FindComponentByClass<UKRFactoryLegsComponent>()->TraceFeetOffsets(FTransform(Place), &Building);
			Preview->Destroy();
		});
	House->FindComponentByClass<UKRFactoryLegsComponent>()->SetFeetOffsets(Feet);

	// On the slope, the trace's sphere stops 1.1 higher, and the foot sinks by nine tenths of its height.
	const FFeetOffset Expected[] = { { 1, -300.f, true }, { 2, -200.f + 1.1f - 18.f, true }, { 3, 100.f, true }, { 4, 0.f, false } };
	ASSERT_EQ(Feet.Num(), 4);
	for (int32 Index = 0; Index < 4; ++Index)
	{
		EXPECT_EQ(Feet[Index].FeetIndex, Expected[Index].FeetIndex);
		// For the slope the expected value is -200 + 1.1 - 18 = -216.9. The tolerance absorbs
		// small errors of the sphere trace.
		EXPECT_NEAR(Feet[Index].OffsetZ, Expected[Index].OffsetZ, 0.3f);
		EXPECT_EQ(Feet[Index].IsValidOffset, Expected[Index].IsValidOffset);
	}

	const TArray<FInstanceHandle*> Handles = FindBuildingAt(Restart(World), Place)->GetLightweightInstanceHandles();
	ASSERT_EQ(Handles.Num(), 8);
	// Foot 1 is 300 below the building, and its leg is stretched to a scale of 3, so one unit of
	// scale covers 100. The next handle is the foot itself, resting on the ground.
	EXPECT_NEAR(Handles[0]->GetInstanceTransform().GetScale3D().Z, 3, 0.01);
	EXPECT_TRUE(Handles[1]->GetInstanceTransform().GetLocation().Equals(Place + FVector(-350, -150, -300), 0.3));
	EXPECT_EQ(Handles[1]->GetCustomData()[0], 0.8f) << "Legs are painted with the building.";
}

TEST_F(Pieces, DamagedFeetAreReset)
{
	const struct
	{
		// Valid numbers saved with version 19 are still discarded, and without a warning. With
		// version 46 the numbers themselves decide.
		int32 Version;
		std::vector<uint8> Numbers;
		// Null means that nothing at warning level or above may be logged.
		const TCHAR* Warning;
		// Zero and duplicate numbers cause a reset, but one leg more than there are sockets only
		// causes a warning.
		bool bKeepsLegs;
	} Cases[] = { { 19, { 1, 2, 3, 4 }, nullptr, false }, { 46, { 1, 0, 3, 4 }, TEXT("uninitialized legs"), false },
		{ 46, { 1, 1, 2, 3 }, TEXT("duplicate legs"), false }, { 46, { 1, 2, 3, 4, 5 }, TEXT("legs (5) and sockets (4)"), true } };

	UKRFactoryLegsComponent* const Legs = SpawnHouse(Open())->FindComponentByClass<UKRFactoryLegsComponent>();
	for (const auto& Case : Cases)
	{
		TArray<FFeetOffset> Feet;
		for (const uint8 Number : Case.Numbers)
		{
			Feet.Emplace(Number, -100.f, true);
		}
		Legs->SetFeetOffsets(Feet);
		FLogLines Log;
		IKRSaveInterface::Execute_PostLoadGame(Legs, Case.Version, 0);
		EXPECT_TRUE(Case.Warning ? Log.Contains(Case.Warning) : Log.CountAtLeast(ELogVerbosity::Warning) == 0);
		EXPECT_EQ(Legs->HasValidLegs(), Case.bKeepsLegs);
	}
	for (const auto& [Name, Number] :
		{ std::pair<const TCHAR*, int32>(TEXT("FOOT_07"), 7), { TEXT("foot_12"), 12 }, { TEXT("foot_1"), 0 }, { TEXT("foot_123"), 0 }, { TEXT("toe_01"), 0 },
			{ TEXT("foot_08"), 8 }, { TEXT("foot_00"), 0 }, { TEXT("foot_1a"), 0 }, { TEXT("12"), 12 }, { TEXT("None"), 0 } })
	{
		// A name needs exactly two digits, either alone or after "foot_" in any letter case. One
		// digit, three digits, a stray letter or another prefix gives 0.
		EXPECT_EQ(FFeetOffset::GetFeetIndexFromSocketName(Name), Number);
		// Zero doubles as the mark for no foot, so "foot_00" is invalid as well.
		EXPECT_EQ(FFeetOffset(FName(Name)).IsValidOffset, Number != 0);
	}
}

TEST_F(Pieces, PuddlesAreInterpolatedAndNoSoundsGiveNone)
{
	UKRFactorySettings* const Settings = NewObject<UKRFactorySettings>();
	EXPECT_EQ(Settings->GetRandomConstructionSound(), nullptr);
	// Without any pairs the requirement is zero, whatever the viscosity.
	EXPECT_EQ(Settings->GetPuddleRequirementForViscosity(3.f), 0.f);
	Settings->mViscosityToPuddlePairs = { { 2.f, 10.f }, { 4.f, 20.f } };
	for (const auto& [Viscosity, Puddle] : { std::pair(0.5f, 0.f), { 1.5f, 5.f }, { 3.f, 15.f }, { 5.f, 20.f } })
	{
		// Below the first pair the line starts from 0 at viscosity 1, so 1.5 lies halfway to 10
		// and gives 5. Between the pairs, 3 gives 15. Values outside are clamped: 0.5 gives 0 and
		// 5 gives 20.
		EXPECT_FLOAT_EQ(Settings->GetPuddleRequirementForViscosity(Viscosity), Puddle);
	}
}
