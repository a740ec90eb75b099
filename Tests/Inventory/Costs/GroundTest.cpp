/*
 * Tests items outside the normal inventory: pickups that are placed, planted or dropped, crates,
 * map markers, tape textures and equipment held in the arms. A typical test opens a world, puts
 * items on the ground or in a slot, lets game time pass, and then compares counts, places and
 * actors. Where a test restarts its world, it goes on with the returned one and looks its actors
 * up again. The regrowth tests set the day by hand, because regrowth depends on the day count and
 * needs ticks to act on it.
 */
#include "CostsFixture.h"

#include "AkComponent.h"
#include "Components/BoxComponent.h"
#include "Engine/Texture2D.h"
#include "Inventory/KRInventoryComponentTrash.h"
#include "Inventory/KRItemPickupMarker.h"
#include "Inventory/KRItemRegrowSubsystem.h"
#include "Lantern.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Resources/KRTapeData.h"
#include "SetValue.h"
#include "World/KRTimeSubsystem.h"

namespace
{
	class FGroundTest : public FCostsFixture
	{
	public:
		/** Makes it that day, and gives the regrowth time to notice. */
		void GoToDay(UWorld* World, int32 Day)
		{
			// Writes the day count straight into the subsystem, so no hours have to be played.
			// Regrowth works from its own tick, so a pickup should not be looked at before the
			// wait is over.
			SetValue<int32>(AKRTimeOfDaySubsystem::Get(World), TEXT("mNumberOfPassedDays"), Day);
			Advance(2.2);
		}

		// Y and Z are fixed, so the difference in X is the whole distance between two drops. The
		// result is the drop that holds the stack afterwards, which can be one that already lay
		// there.
		static ADrop* Drop(UKRInventoryComponent* Inventory, const FInventoryStack& Stack, double X)
		{
			return ADrop::AddItemToWorldStackAtLocation(Inventory, Stack, FVector(X, 600, 0), FRotator::ZeroRotator);
		}
	};
}

// Follows 60 reeds into arms that hold 45 of 50 and an inventory with a single slot. The arms take
// 5, the slot takes 50, and the last 5 must stay on the ground.
TEST_F(FGroundTest, PickupFillsTheArmsThenTheInventoryAndKeepsTheRest)
{
	FTestWorld& World = Open();
	ASavedCharacter* Character = SpawnCharacter(World);
	Character->GetInventory()->Resize(1);
	ArmsOf(Character)->AddStack(FInventoryStack(45, TorchReed));
	ADrop* Reeds = Drop(Character->GetInventory(), FInventoryStack(60, TorchReed), 0);

	IKRUseableInterface::Execute_OnUse(Reeds, Character, FUseState());
	Advance(1.0);
	EXPECT_EQ(ArmsOf(Character)->GetNumItems(TorchReed), 50);
	EXPECT_EQ(Character->GetInventory()->GetNumItems(TorchReed), 50);
	FUseState State;
	IKRUseableInterface::Execute_UpdateUseState(Reeds, Character, FVector::ZeroVector, nullptr, State);
	EXPECT_EQ(IKRUseableInterface::Execute_GetLookAtDecription(Reeds, Character, State).ToString(), TEXT("No room for 5 Torch Reed"));

	// With the slot free again the remaining 5 fit, and a drop with nothing left must leave the
	// world.
	Character->GetInventory()->Empty();
	Character->PickUpItem(Reeds);
	Advance(0.5);
	EXPECT_EQ(CountActors<ADrop>(World), 0);
}

// One second of use brings the progress to a half, so this pickup takes two seconds. After letting
// go it must not finish by itself, even when two more seconds pass.
TEST_F(FGroundTest, TimedPickupNeedsUseHeldToTheEndAndHumsWhileAPlayerIsNear)
{
	FTestWorld& World = Open();
	AKRCharacterPlayer* Character = CastChecked<AKRCharacterPlayer>(World.Join()->GetPawn());
	AKRItemPickup* Keepsake = World->SpawnActor<AKRItemPickup>(
		Keep(TEXT("Inventory/Pickup_Keepsake")), FTransform(Character->GetActorLocation() + FVector(300, 0, 0)));

	IKRUseableInterface::Execute_OnUse(Keepsake, Character, FUseState());
	Advance(1.0);
	EXPECT_NEAR(Keepsake->GetNormalizedCollectionProgress(), 0.5f, 0.05f);
	IKRUseableInterface::Execute_OnUseStop(Keepsake, Character, FUseState());
	Advance(2.0);
	EXPECT_FALSE(Keepsake->IsPickedUp());
	const UAkComponent* Sound = Keepsake->FindComponentByClass<UAkComponent>();
	EXPECT_TRUE(Sound && Sound->HasActiveEvents());

	IKRUseableInterface::Execute_OnUse(Keepsake, Character, FUseState());
	Advance(2.15);
	// A null class counts items whatever their class, so the keepsake must be the one thing
	// carried.
	EXPECT_EQ(Character->GetInventory()->GetNumItems(nullptr), 1);
}

// Clay taken on day 4 is still missing on day 5 and back with 8 items on day 6, with a save and
// load in between. The ore lump does not come back, so the loaded world must not contain it.
TEST_F(FGroundTest, PlacedPickupStaysEmptyOverARestartAndReturnsOnTheRightDay)
{
	for (const double SecondsUntilSave : { 0.0, 0.5 }) // An emptied pickup stays in the world for a moment.
	{
		SCOPED_TRACE(SecondsUntilSave);
		FTestWorld& World = Open();
		GoToDay(World, 4);
		SpawnCharacter(World)->PickUpItem(FindActor<AKRItemPickup>(World, TEXT("ClayBank")));
		FindActor<ASavedCharacter>(World)->PickUpItem(FindActor<AKRItemPickup>(World, TEXT("OreLump")));
		Advance(SecondsUntilSave);

		FTestWorld& Loaded = Restart(World);
		EXPECT_EQ(FindActor<AKRItemPickup>(Loaded, TEXT("OreLump")), nullptr);
		AKRItemPickup* Bank = FindActor<AKRItemPickup>(Loaded, TEXT("ClayBank"));
		// Regrowth is measured in days, so the day count has to survive the restart along with the
		// pickup.
		EXPECT_EQ(AKRTimeOfDaySubsystem::Get(Loaded.Get())->GetPassedDays(), 4);
		GoToDay(Loaded, 5);
		EXPECT_TRUE(Bank->IsPickedUp());
		FindActor<ASavedCharacter>(Loaded)->PickUpItem(Bank); // Asking for an empty pickup must not delay it.
		GoToDay(Loaded, 6);
		EXPECT_EQ(Bank->GetNumItems(), 8);
		CloseWorld(Loaded);
	}
}

// Writes one character a day: s for a seed, otherwise the number of items. The expected text reads
// as a seed on days 1 and 2, empty on day 3, 2 items on days 4 and 5, and empty on days 6 and 7.
TEST_F(FGroundTest, PlantedPickupGrowsThenRespawnsALimitedNumberOfTimes)
{
	FTestWorld& World = Open();
	AKRItemPickup* Reed = FindActor<AKRItemPickup>(World, TEXT("TorchReed"));
	Reed->SetNumItems(2);
	Reed->PlantPickup();

	FString Harvests;
	for (int32 Day = 1; Day <= 7; ++Day)
	{
		GoToDay(World, Day);
		Harvests += Reed->GetItemState() == EItemState::ES_SEED ? FString(TEXT("s")) : FString::FromInt(Reed->GetNumItems());
		// Without this harvest, the 2 items of day 4 could simply still be there on day 5 and
		// prove no regrowth.
		if (!Reed->IsPickedUp())
		{
			Reed->ClearPickup();
		}
	}
	EXPECT_EQ(Harvests, TEXT("ss02200"));
}

// With 450 empty banks and at most 200 refilled in a tick, three ticks are enough: 200, 200 and
// 50. The final zero shows that the visits move on to banks not yet reached.
TEST_F(FGroundTest, RegrowthVisitsALimitedNumberEachTickAndReachesAll)
{
	FTestWorld& World = Open();
	TArray<AKRItemPickup*> Banks;
	for (int32 Index = 0; Index < 450; ++Index)
	{
		Banks.Add(World->SpawnActor<AKRItemPickup>(LoadContentClass(TEXT("Inventory/Pickup_ClayBank")), FTransform(FVector(100.0 * Index, 5000, 0))));
		Banks.Last()->ClearPickup();
	}
	// GoToDay would not do here: it also advances the world, and banks could refill before the
	// loop starts to count.
	SetValue<int32>(AKRTimeOfDaySubsystem::Get(World.Get()), TEXT("mNumberOfPassedDays"), 2);

	int32 NumEmpty = Banks.Num();
	for (int32 NumTicks = 0; NumTicks < 3; ++NumTicks)
	{
		AKRItemRegrowSubsystem::Get(World.Get())->Tick(1.f);
		const int32 NumStillEmpty = Banks.FilterByPredicate([](const AKRItemPickup* Bank) { return Bank->IsPickedUp(); }).Num();
		EXPECT_LE(NumEmpty - NumStillEmpty, 200);
		NumEmpty = NumStillEmpty;
	}
	EXPECT_EQ(NumEmpty, 0);
}

// The character stands at X -3000 and faces +X. The wall is centred on -2940 with a half depth of
// 10, so its near face is at -2950. A free throw with the same arguments ends near -2817, beyond
// the wall, so here the place must be pulled back and moved sideways.
TEST_F(FGroundTest, StackThrownAtANearWallLandsBeforeIt)
{
	FTestWorld& World = Open();
	UBoxComponent* Wall = NewObject<UBoxComponent>(World->SpawnActor<AActor>());
	Wall->SetBoxExtent(FVector(10, 1000, 1000));
	Wall->SetCollisionProfileName(TEXT("BlockAll"));
	Wall->SetRelativeLocation(FVector(-2940, 0, 0));
	// Registered last, so that the collision starts out with the size, profile and place set
	// above.
	Wall->RegisterComponent();

	FVector Location;
	FRotator Rotation = FRotator::ZeroRotator;
	ADrop::FindGroundLocationInfrontOfActor(SpawnCharacter(World), 200.f, FInventoryStack(1, TinOre), Location, Rotation);
	EXPECT_LT(Location.X, -2950.0);
	EXPECT_GT(FMath::Abs(Location.Y), 50.0) << "it goes to the side";
	EXPECT_NEAR(Location.Z, 0.0, 1.0);
}

// Tin ore stacks to 100. A drop of 60 takes in 30 more from 30 units away and becomes 90. Five ore
// at 70 units start a drop of their own, and so do 11 at 30 units, since 90 + 11 is over 100.
TEST_F(FGroundTest, DropsMergeOnlyWhenNearWithRoomAndWithoutState)
{
	FTestWorld& World = Open();
	UKRInventoryComponent* Inventory = SpawnCharacter(World)->GetInventory();
	ADrop* First = Drop(Inventory, FInventoryStack(60, TinOre), 0);
	EXPECT_EQ(Drop(Inventory, FInventoryStack(30, TinOre), 30), First);
	EXPECT_NE(Drop(Inventory, FInventoryStack(5, TinOre), -70), First);
	EXPECT_NE(Drop(Inventory, FInventoryStack(11, TinOre), 30), First);
	EXPECT_EQ(First->GetNumItems(), 90);

	FInventoryStack Marked(1, Clay);
	Marked.Item.ItemState = FLanternState{ 0.5f };
	ADrop* WithState = Drop(Inventory, Marked, 500);
	ADrop* Plain = Drop(Inventory, FInventoryStack(1, Clay), 530);
	EXPECT_NE(Plain, WithState);
	// The plain clay lies 30 units away and has room, so a count of 1 shows that the state alone
	// kept the two apart.
	EXPECT_EQ(Drop(Inventory, Marked, 560)->GetNumItems(), 1);
}

// The stack without a class yields no drop, so three stacks give two. They are scattered at a
// height of 500 and must come to lie at ground level.
TEST_F(FGroundTest, ScatteredAndThrownStacksLandOnTheGround)
{
	FTestWorld& World = Open();
	TArray<ADrop*> Drops;
	ADrop::CreateItemDropsInCylinder(World, { { 5, TinOre }, { 5, nullptr }, { 5, Clay } }, FVector(0, 900, 500), 200.f, {}, Drops);
	ASSERT_EQ(Drops.Num(), 2);
	for (const ADrop* Each : Drops)
	{
		EXPECT_NEAR(Each->GetActorLocation().Z, 0.0, 5.0);
	}

	FVector Location;
	FRotator Rotation = FRotator::ZeroRotator;
	ADrop::FindGroundLocationInfrontOfActor(SpawnCharacter(World), 200.f, FInventoryStack(1, TinOre), Location, Rotation);
	EXPECT_TRUE(Location.Equals(FVector(-2817, 0, 0), 5.0)) << Location.X << " " << Location.Z;

	// The first pair is written out to give the list its type, and the others convert to it. A
	// capsule of radius 5 gets no sphere, one of 15 gets a single sphere, and the number then
	// grows with the radius.
	for (const auto& [Radius, NumSpheres] : { std::pair(5.f, 0), { 15.f, 1 }, { 25.f, 4 }, { 35.f, 7 }, { 45.f, 10 }, { 55.f, 19 } })
	{
		TArray<FVector> Centers;
		ADrop::GenerateSpheresInCapsule(FVector::ZeroVector, Radius, 10.f, Centers);
		EXPECT_EQ(Centers.Num(), NumSpheres) << Radius;
	}
}

TEST_F(FGroundTest, MarkerKeepsItsItemOverARestartAndNeverOutlivesItsDrop)
{
	FTestWorld& World = Open();
	Drop(SpawnCharacter(World)->GetInventory(), FInventoryStack(1, Keep(TEXT("Items/Desc_SurveyStone"))), 0);

	FTestWorld& Loaded = Restart(World);
	// A second marker would mean that the loaded drop made a new one beside the saved one.
	ASSERT_EQ(CountActors<AKRItemPickupMarker>(Loaded), 1);
	const UKRActorRepresentation* OnMap = AKRActorRepresentationManager::Get(Loaded.Get())->FindActorRepresentation(FindActor<AKRItemPickupMarker>(Loaded));
	EXPECT_EQ(OnMap->GetRepresentationText().ToString(), TEXT("Survey Stone"));
	EXPECT_NE(OnMap->GetRepresentationTexture(), nullptr);
	EXPECT_NE(OnMap->GetRepresentationCompassMaterial(), nullptr) << "The compass draws nothing without it.";

	FindActor<ASavedCharacter>(Loaded)->PickUpItem(FindActor<ADrop>(Loaded));
	// The restart follows the pickup with no Advance in between, so the marker must not depend on
	// later ticks to be kept out of the save.
	EXPECT_EQ(CountActors<AKRItemPickupMarker>(Restart(Loaded)), 0);
}

// Character is the server's actor and Local is the client's copy of the same player. The client
// asks for the clay itself; the other changes are made on the server and must reach it by
// replication.
TEST_F(FGroundTest, ClientSeesCratesDropsAndEquipmentAndPicksUp)
{
	FTestWorld& World = Open();
	FTestWorld& Client = OpenClient(World);
	ASSERT_TRUE(AdvanceUntil([&] { return Client.GetPlayer()->GetPawn() != nullptr; }));
	AKRCharacterPlayer* Local = CastChecked<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn());
	AKRCharacterPlayer* Character = FindActor<AKRCharacterPlayer>(World);
	const FVector Near = Character->GetActorLocation() + FVector(300, 0, 0);

	AKRCrate* Crate = nullptr;
	ADrop::SpawnInventoryCrate(World, { { 70, TinOre }, { 900, nullptr }, { 70, TinOre }, LanternWith(0.5f) }, Near, {}, Crate, EKRCrateType::CT_DeathCrate);
	ADrop::CreateItemDrop(nullptr, World, FInventoryStack(7, Clay), Near + FVector(0, 300, 0), FRotator::ZeroRotator);
	ArmsOf(Character)->AddStackToIndex(1, LanternWith(0.5f));
	// The ore adds up to 140 and needs two slots of 100, the lantern needs a third, and the 900
	// without a class need none. The second ore slot still has room, yet AddStack returns 0: a
	// crate can be emptied but not filled.
	EXPECT_EQ(Crate->GetInventory()->GetSizeLinear(), 3);
	EXPECT_EQ(Crate->GetInventory()->AddStack(FInventoryStack(1, TinOre)), 0);
	Advance(2.0);

	const AKRCrate* Seen = FindActor<AKRCrate>(Client);
	ASSERT_TRUE(Seen && Seen->GetInventory());
	EXPECT_EQ(Seen->GetCrateType(), EKRCrateType::CT_DeathCrate);
	EXPECT_EQ(Seen->GetInventory()->GetNumItems(TinOre), 140);
	EXPECT_EQ(ArmsOf(Local)->GetActiveIndex(), 1);
	EXPECT_TRUE(Cast<ALantern>(ArmsOf(Local)->GetEquipmentInInventory()));

	Local->PickUpItem(FindActor<ADrop>(Client));
	// The player is registered during the transfer so that the crate can send its new contents.
	// After he leaves it must go dormant, which stops its replication.
	IKRUseableInterface::Execute_RegisterInteractingPlayer(Crate, Character);
	UKRInventoryLibrary::GrabAllItemsFromInventory(Crate->GetInventory(), Character->GetInventory(), TinOre);
	Advance(2.0);
	EXPECT_EQ(Local->GetInventory()->GetNumItems(Clay), 7);
	EXPECT_EQ(Seen->GetInventory()->GetNumItems(nullptr), 1);
	IKRUseableInterface::Execute_UnregisterInteractingPlayer(Crate, Character);
	EXPECT_TRUE(Crate->NetDormancy == DORM_DormantAll);

	// Nobody is registered now and the crate is dormant, but once it is empty it must still vanish
	// on the client.
	UKRInventoryLibrary::GrabAllItemsFromInventory(Crate->GetInventory(), Character->GetInventory());
	EXPECT_TRUE(AdvanceUntil([&] { return CountActors<AKRCrate>(Client) + CountActors<ADrop>(Client) == 0; }, 5.0));
}

// The steps build on each other: reeds end up in slot 0, nothing in slot 1 and a lantern in slot
// 2. AddStack returns the number of items taken, so 0 means that the bedroll was refused.
TEST_F(FGroundTest, EquipmentFollowsItsSlotThroughCyclingOverridesAndSorting)
{
	ASavedCharacter* Character = SpawnCharacter(Open());
	UKRInventoryComponentEquipment* Arms = ArmsOf(Character);
	EXPECT_EQ(Arms->AddStack(FInventoryStack(1, Keep(TEXT("Items/Desc_Bedroll")))), 0);
	Arms->AddStackToIndex(0, FInventoryStack(0, TorchReed));
	EXPECT_EQ(Arms->GetStackEquipmentActorAtIdx(0), nullptr);
	Arms->AddStackToIndex(0, FInventoryStack(2, TorchReed));
	Arms->AddStackToIndex(2, LanternWith(0.5f));
	AKREquipment* Reed = Arms->GetStackEquipmentActorAtIdx(0);
	AKREquipment* Lamp = Arms->GetStackEquipmentActorAtIdx(2);
	EXPECT_TRUE(Reed->IsEquipped() && !Lamp->IsEquipped());

	AKREquipment* Override = Character->SpawnEquipment(ALantern::StaticClass(), Character);
	Arms->SetActiveEquipment(Override);
	// Cycling by one skips the empty slot 1 and goes from 0 to 2. The active index moves while the
	// override stays equipped, and the lantern is put on when the override is cleared.
	Arms->CycleEquipment(1);
	EXPECT_EQ(Arms->GetActiveIndex(), 2);
	EXPECT_TRUE(Override->IsEquipped() && !Reed->IsEquipped() && !Lamp->IsEquipped());
	Arms->SetOverrideEquipment(nullptr);
	EXPECT_TRUE(Lamp->IsEquipped() && !Override->IsEquipped());

	Arms->SortInventory();
	// Sorting may move the lantern, so its slot is looked up again. The actor and the active index
	// must both have followed it.
	const int32 Slot = Arms->FindFirstIndexWithItemType(Lantern);
	EXPECT_EQ(Arms->FindSlotForSlottedInEquipment(Lamp), Slot);
	EXPECT_EQ(Arms->GetActiveIndex(), Slot);

	// The trash destroys what it is given, so the move succeeds and yet leaves the trash slot
	// empty. The reeds are still in the arms, but their slot does not become active by itself.
	EXPECT_TRUE(UKRInventoryLibrary::MoveInventoryItem(Arms, Slot, Character->GetTrashSlot(), 0));
	EXPECT_TRUE(Character->GetTrashSlot()->IsEmpty());
	EXPECT_FALSE(IsValid(Lamp));
	EXPECT_EQ(Arms->GetActiveIndex(), INDEX_NONE);
	EXPECT_EQ(Character->GetTrashSlot()->AddStack(FInventoryStack(1, Keep(TEXT("Items/Desc_Keepsake")))), 0);
}

TEST_F(FGroundTest, EquipmentComesBackWithItsStateWhetherItsActorWasSavedOrNot)
{
	for (const bool bSaveActor : { true, false })
	{
		FTestWorld& World = Open();
		UKRInventoryComponentEquipment* Arms = ArmsOf(SpawnCharacter(World));
		Arms->AddStack(LanternWith(0.25f));
		if (!bSaveActor)
		{
			// In this round the actor is to stay out of the save, so the charge has to come back
			// from the item state in the slot.
			Arms->GetEquipmentInInventory()->SetOwner(nullptr);
		}

		FTestWorld& Loaded = Restart(World);
		Loaded.Join()->Possess(FindActor<ASavedCharacter>(Loaded));
		const ALantern* Lamp = Cast<ALantern>(ArmsOf(FindActor<ASavedCharacter>(Loaded))->GetEquipmentInInventory());
		ASSERT_TRUE(Lamp && Lamp->IsEquipped()) << bSaveActor;
		EXPECT_EQ(Lamp->mCharge, 0.25f);
		// Two would mean that the slot made a new lantern beside the saved one.
		EXPECT_EQ(CountActors<ALantern>(Loaded), 1);
		CloseWorld(Loaded);
	}
}

TEST_F(FGroundTest, TapeTexturesAnswerExactlyOnce)
{
	Open();
	const TSubclassOf<UKRTapeData> Tape = Keep(TEXT("Inventory/Tape_MarshEvenings"));
	FOnTapeTextureLoaded OnLoaded;
	OnLoaded.BindDynamic(Listener.Get(), &UCostsListener::OnTexture);
	EXPECT_EQ(UKRTapeData::GetSongs(Tape).Num(), 3);

	UKRTapeData::LoadBigIcon(Tape, OnLoaded);
	UKRTapeData::LoadTapeTexture(Tape, OnLoaded);
	// This load yields no texture, but it must still answer with null, or a caller would wait
	// forever.
	UKRTapeData::LoadTapeTexture2DAsync(TSoftObjectPtr<UTexture2D>(FSoftObjectPath(TEXT("/Game/Inventory/TapeSongs.Song_LowTide"))), OnLoaded);
	EXPECT_EQ(Listener->Textures.Num(), 1) << "only the unset icon answers at once";
	Advance(0.2);
	UKRTapeData::LoadTapeTexture(Tape, OnLoaded);

	UTexture2D* Cover = Tape.GetDefaultObject()->mTapeTexture.Get();
	ASSERT_NE(Cover, nullptr);
	// The answers in order: null for the unset icon, the cover and another null after the wait,
	// and the cover again without a further wait because it is loaded by then.
	EXPECT_EQ(Listener->Textures, (TArray<UTexture2D*>{ nullptr, Cover, nullptr, Cover }));
}

// Counts the frames until a drop at height 500 is no longer above 100, in four separate games. The
// set keeps equal counts once, so a single entry means the same fall in all four.
TEST_F(FGroundTest, DropInTheAirFallsAfterTheSameTimeInEachGame)
{
	TSet<int32> Frames;
	for (int32 Game = 0; Game < 4; ++Game)
	{
		FTestWorld& World = Open();
		const TStrongObjectPtr<UObject> Other(NewObject<ASavedCharacter>()); // So the drop is never the same object again.
		const ADrop* const Reeds = ADrop::CreateItemDrop(nullptr, World, FInventoryStack(1, TorchReed), FVector(0, 600, 500), FRotator::ZeroRotator);
		int32 Frame = 0;
		// The limit of 100 frames ends the loop if the drop hangs in the air, and the check below
		// then fails.
		while (Reeds->GetActorLocation().Z > 100 && Frame < 100)
		{
			Tick();
			++Frame;
		}
		EXPECT_LT(Frame, 100);
		Frames.Add(Frame);
		CloseWorld(World);
	}
	EXPECT_EQ(Frames.Num(), 1);
}
