/*
 * Plays with worn and hand-held equipment in a running server world, in some tests with clients
 * joined, and checks the outcome in numbers. A test typically puts an item into a slot on the
 * server, acts through keys or direct calls, lets game time pass, and then reads the server's
 * character or a client's copy. The waits are part of the checks, since clients and ticking
 * equipment catch up only after the call that caused a change.
 */
#include "AkComponent.h"
#include "Animation/AnimInstance.h"
#include "Animation/AnimMontage.h"
#include "Components/SkeletalMeshComponent.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KRDowsingStick.h"
#include "Equipment/KREquipmentBoomBox.h"
#include "Equipment/KRGasMask.h"
#include "Equipment/KRJumpingStilts.h"
#include "FindActor.h"
#include "HandsFixture.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "LanternState.h"
#include "Materials/MaterialInterface.h"
#include "Player/KREmote.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "World/KRDecorationActor.h"
#include "World/KRWaterVolume.h"

using Gear = FHandsFixture;

// The numbers follow from a filter that starts at 240. Gas is taken from its countdown: 240 - 50 =
// 190, then 190 - 90 = 100 after the drop and 100 - 60 = 40 after the restart. The hit that finds
// no filter loaded puts one in without wearing it, hence 240 and two spare filters after the hit
// of 5.
TEST_F(Gear, AGasMaskIsUsedUpThroughSeveralFiltersWithADropAndASaveInBetween)
{
	FPlayer Ada = Enter(TEXT("Ada"));
	// Looks the mask up anew for each check. The drop and the restart make earlier pointers stale,
	// and the captured reference to Ada follows her when she is assigned again.
	const auto Mask = [&] { return CastChecked<AKRGasMask>(Ada.OnServer->GetEquipmentInSlot(EEquipmentSlot::ES_HEAD)); };
	const auto ExpectHit = [&](float Amount, float HealthLost, float FilterLeft, int32 NumFilters)
	{
		EXPECT_EQ(Hurt(Ada.OnServer, TEXT("Gas"), Amount), HealthLost);
		Advance(0.2);
		EXPECT_EQ(Mask()->GetFilterCountdown(), FilterLeft);
		EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Item(TEXT("MossFilter"))), NumFilters);
	};
	Slot(Ada.OnServer, TEXT("ReedMask"));
	OutliveRespawnProtection(Ada.OnServer);
	Advance(0.2);
	ExpectHit(5, 5, 0, 0);
	Ada.OnServer->GetInventory()->AddStack(FInventoryStack(3, Item(TEXT("MossFilter"))));
	Advance(0.2);
	ExpectHit(5, 0, 240, 2);
	ExpectHit(50, 0, 190, 2);
	EXPECT_EQ(Hurt(Ada.OnServer, TEXT("Hit"), 5), 5);
	Advance(5.5);
	// The last gas came about 5.7 seconds ago here and 6.2 seconds ago at the next check, so the
	// effect has to end between the two.
	EXPECT_TRUE(CastChecked<AKRGasMask>(Ada.Own->GetEquipmentInSlot(EEquipmentSlot::ES_HEAD))->IsPostProcessEnabled());
	Advance(0.5);
	EXPECT_FALSE(Mask()->IsPostProcessEnabled());
	EXPECT_EQ(Mask()->GetFilterCountdown(), 190) << "time does not wear the filter";

	UKRInventoryComponent* const Head = Ada.OnServer->GetEquipmentSlot(EEquipmentSlot::ES_HEAD);
	// The drop has to be made before the slot is emptied, because it takes its stack, and with it
	// the state of the worn filter, from that slot.
	AKRItemPickup* const Drop = AKRItemPickup_Spawnable::CreateItemDrop(Head, Head->GetStackFromIndex(0), FVector(200, -5000, 0), FRotator::ZeroRotator);
	Head->Empty();
	Ada.OnServer->PickUpItem(Drop);
	const int32 Index = Ada.OnServer->GetInventory()->GetRelevantStackIndexes({ Item(TEXT("ReedMask")) }, 1, true)[0];
	Slot(Ada.OnServer, Ada.OnServer->GetInventory()->GetStackFromIndex(Index));
	// Without this the mask would stay in the inventory as well as on the head.
	Ada.OnServer->GetInventory()->RemoveAllFromIndex(Index);
	Advance(0.2);
	ExpectHit(90, 0, 100, 2);

	CloseWorld(*Ada.Client);
	RestartServer();
	// The old pointers belonged to worlds that are closed now. Entering under the same name brings
	// back the saved character with the mask on.
	Ada = Enter(TEXT("Ada"));
	OutliveRespawnProtection(Ada.OnServer);
	ExpectHit(60, 0, 40, 2);
	// A hit larger than the rest of a filter is still stopped whole: 500 against 40 costs no
	// health, and the next filter starts at 240 instead of paying the difference. A hit of exactly
	// 240 uses a filter up too. After the 300 no filter follows, so the countdown is 0 and the
	// next gas hurts again.
	ExpectHit(500, 0, 240, 1);
	ExpectHit(240, 0, 240, 0);
	ExpectHit(300, 0, 0, 0);
	EXPECT_FALSE(Mask()->IsPostProcessEnabled() || Ada.OnServer->GetActiveEquipmentItem(EEquipmentSlot::ES_HEAD).HasState());
	ExpectHit(5, 5, 0, 0);

	Mask()->LoadFromItemState(FLanternState());
	EXPECT_EQ(Mask()->GetFilterCountdown(), 0) << "a state of another structure is ignored";
}

TEST_F(Gear, EachPressEatsOneItemWhichEverybodyHears)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	OutliveRespawnProtection(Ada.OnServer);
	Hurt(Ada.OnServer, TEXT("Hit"), 50);
	Slot(Ada.OnServer, TEXT("Bogberries"), 2);
	Advance(0.5);

	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	Advance(0.5);
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	Advance(0.3);
	// The button was down for half a second and still only one of the two berries is gone, so
	// holding it does not repeat the bite.
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Item(TEXT("Bogberries"))), 1);
	EXPECT_TRUE(HeldBy(FindBody(*Ben.Client, TEXT("Ada")))->FindComponentByClass<UAkComponent>());
	// Two taps for the one berry left: at least one press finds nothing to eat, and the statistic
	// must still say 2.
	Tap(Ada, EKeys::LeftMouseButton);
	Tap(Ada, EKeys::LeftMouseButton);
	EXPECT_FALSE(HeldBy(Ada.Own));
	EXPECT_EQ(Ada.OnServer->GetHealthComponent()->GetCurrentHealth(), 70);
	EXPECT_EQ(AKRStatisticsSubsystem::Get(Server->Get())->Stat_GetNumConsumableConsumed(Item(TEXT("Bogberries"))), 2);
}

TEST_F(Gear, OnePressLaysDownOneDecoration)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	Slot(Ada.OnServer, TEXT("Garland"), 3);
	LookAt(Ada, FVector(400, -5000, 0));
	Tap(Ada, EKeys::LeftMouseButton);
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Item(TEXT("Garland"))), 2);
	EXPECT_TRUE(FindActor<AKRDecorationActor>(*Server));
}

TEST_F(Gear, ASuitAndStiltsChangeTheirWearerUntilTheyAreTakenOff)
{
	OpenCourse();
	OutliveRespawnProtection(Walker);
	// Kept from before the suit goes on, to be compared once it is off.
	const UMaterialInterface* const Clothes = Walker->GetMesh3P()->GetMaterial(0);
	const auto SpeedOfAJump = [&]
	{
		// The wait lets the walker land from an earlier jump. The speed is then read straight
		// after DoJump, before a tick lets gravity reduce it.
		Advance(2.0);
		Movement->DoJump(false);
		return Movement->Velocity.Z;
	};
	Slot(Walker, TEXT("Oilskin"));
	const AKRJumpingStilts* const Stilts = CastChecked<AKRJumpingStilts>(Slot(Walker, TEXT("MarshStilts")));

	EXPECT_EQ(GetNameSafe(Walker->GetMesh3P()->GetMaterial(0)), TEXT("Mat_Oilskin"));
	EXPECT_EQ(Hurt(Walker, TEXT("Hit"), 10), 5);
	EXPECT_NEAR(SpeedOfAJump(), 700.0, 0.1);
	EXPECT_EQ(Walker->CalculateFallDamage(1900), 0);
	Movement->Velocity.Z = -1050;
	EXPECT_EQ(Stilts->GetNormalizedFallSpeedUntilDamaged(), 0.5f);

	Walker->GetEquipmentSlot(EEquipmentSlot::ES_BODY)->Empty();
	Walker->GetEquipmentSlot(EEquipmentSlot::ES_LEGS)->Empty();
	// The check for null matters, as two missing materials would compare equal.
	EXPECT_TRUE(Clothes && Walker->GetMesh3P()->GetMaterial(0) == Clothes);
	EXPECT_EQ(Hurt(Walker, TEXT("Hit"), 10), 10);
	EXPECT_NEAR(SpeedOfAJump(), 500.0, 0.1);
	EXPECT_GT(Walker->CalculateFallDamage(1900), 0);
}

TEST_F(Gear, ADowsingStickPassesOverAllWaterAndSkipsWhatHasGone)
{
	FTestWorld& World = OpenCourse();
	FindActor<AKRWaterVolume>(World)->Destroy();
	const AKRDowsingStick* const Fork = CastChecked<AKRDowsingStick>(Slot(Walker, TEXT("HazelFork")));
	Tick();
	TArray<AActor*> Ponds;
	for (int32 Index = 0; Index < 45; ++Index)
	{
		// The offset of 30.25 gives each pond a distance of its own: number 30 lies at x = 3250,
		// number 31 at 3750 and number 29 at 4250. With a whole number, 29 and 31 would tie for
		// second place.
		Ponds.Add(World->SpawnActor<AKRWaterVolume>(FVector(3000 + FMath::Abs(Index - 30.25) * 1000, -3000, 0), FRotator::ZeroRotator));
	}
	Tick();
	Tick();
	EXPECT_EQ(Fork->GetWaterLocation(), FVector::ZeroVector) << "twenty volumes in each tick";
	// At twenty volumes a tick, 45 ponds take three ticks (20, 20 and 5), and the nearest is
	// published only when the pass is complete.
	Tick();
	EXPECT_EQ(Fork->GetWaterLocation(), Ponds[30]->GetActorLocation());

	Ponds[30]->Destroy();
	// Frees the destroyed pond, so the stick meets an entry whose actor is really gone. The local
	// array does not keep actors alive, and Ponds[30] must not be read from here on.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	Advance(0.2);
	EXPECT_EQ(Fork->GetWaterLocation(), Ponds[31]->GetActorLocation());
}

TEST_F(Gear, TheUploadMovesOneItemATickKeepsTheRestOfTheTimeAndIdlesAtTheLimit)
{
	FTestWorld& World = OpenWorld(CourseMap);
	AKRCharacterPlayer* const Ada = CastChecked<AKRCharacterPlayer>(World.Join(TEXT("?Name=Ada"))->GetPawn());
	UClass* const Mallet = Item(TEXT("Mallet"));
	const auto NumUploaded = [&] { return AKRCentralStorageSubsystem::Get(World.Get())->GetNumItemsFromCentralStorage(Mallet); };
	EXPECT_FALSE(Ada->IsUploadingToCentralStorage());
	EXPECT_EQ(Ada->GetCentralStorageUploadProgress(), 0.f);

	// An item takes two seconds, and central storage holds two mallets.
	Ada->GetUploadInventory()->Resize(3);
	for (int32 Index = 0; Index < 3; ++Index)
	{
		Ada->GetUploadInventory()->AddStackToIndex(Index, FInventoryStack(1, Mallet));
	}
	// Called directly to get one long tick. Five seconds would pay for two mallets, but a tick
	// moves one and keeps the other three seconds. The empty tick then spends two of them on the
	// second mallet, and the last second is half of the third: 0.5.
	Ada->Tick(5.f);
	EXPECT_EQ(NumUploaded(), 1);
	Ada->Tick(0.f);
	EXPECT_EQ(NumUploaded(), 2);
	EXPECT_EQ(Ada->GetCentralStorageUploadProgress(), 0.5f);
	Advance(3.0);
	EXPECT_EQ(NumUploaded(), 2);
	// The third mallet stays where it is, which tells idling at the limit apart from having
	// nothing left to upload.
	EXPECT_FALSE(Ada->IsUploadingToCentralStorage() || Ada->IsUploadInventoryEmpty());
}

TEST_F(Gear, AMusicPlayerIsPickedUpOnceIntoAFreeHandOrElseIntoTheInventory)
{
	UClass* const BoomBoxItem = Item(TEXT("RattleBox"));
	FTestWorld& World = OpenCourse();
	const auto PutDown = [&]
	{
		AKRBoomBoxPlayer* const Box = World->SpawnActor<AKRBoomBoxPlayer>(LoadContentClass(TEXT("Equipment/RattleBox")));
		Box->SetMode(EBoomBoxMode::Static);
		return Box;
	};

	Slot(Walker, TEXT("Mallet"));
	AKRBoomBoxPlayer* const First = PutDown();
	Walker->PickUpBoomBox(First);
	Walker->PickUpBoomBox(First);
	EXPECT_EQ(HandsOf(Walker).GetNumItems(BoomBoxItem), 1);
	// A box taken into the hands lives on as the actor that the equipment refers to, unlike the
	// second box, which is destroyed when it becomes an inventory item.
	EXPECT_TRUE(IsValid(First) && CastChecked<AKREquipmentBoomBox>(HeldBy(Walker))->GetBoomBoxPlayer() == First);

	Slot(Walker, TEXT("Mallet"));
	AKRBoomBoxPlayer* const Second = PutDown();
	Walker->PickUpBoomBox(Second);
	// This call may get an actor that the call before has destroyed. No tick lies between them, so
	// the pointer can still be read by IsValid.
	Walker->PickUpBoomBox(Second);
	EXPECT_TRUE(!IsValid(Second) && Walker->GetInventory()->GetNumItems(BoomBoxItem) == 1);
}

TEST_F(Gear, EveryMachinePlaysTheSameVariantOfAnEmoteAndIgnoresAClassThatCannotBePlayed)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	Ada.Own->PlayEmote(LoadContentClass(TEXT("Player/Emote_Bow")));
	const UKREmote* const Started = Ada.Own->GetCurrentEmote();
	const UAnimMontage* const Variant = Ada.Own->GetMesh1P()->GetAnimInstance()->GetCurrentActiveMontage();
	ASSERT_TRUE(Started && Variant);
	// Neither null nor the bare base class may displace the bow that is already playing, on the
	// server or at Ben's client.
	Ada.Own->Server_PlayEmote(nullptr, 1);
	Ada.Own->Server_PlayEmote(UKREmote::StaticClass(), 1);
	Advance(0.3);

	EXPECT_EQ(Ada.Own->GetCurrentEmote(), Started) << "the multicast skips the owner";
	for (const AKRCharacterPlayer* Copy : { Ada.OnServer, FindBody(*Ben.Client, TEXT("Ada")) })
	{
		EXPECT_EQ(Copy->GetCurrentEmote()->GetRandomIntegerForEmote(), Started->GetRandomIntegerForEmote());
		// The owner's montage comes from the first person mesh and the copies' from the third
		// person mesh. Both are the same asset, so the pointers can be compared.
		EXPECT_EQ(Copy->GetMesh3P()->GetAnimInstance()->GetCurrentActiveMontage(), Variant);
	}
}

TEST_F(Gear, APlayerGetsHisStartingItemsOnceInAWorld)
{
	EnableStartItems();
	FPlayer Ada = Enter(TEXT("Ada"));
	CloseWorld(*Ada.Client);
	RestartServer();
	Ada = Enter(TEXT("Ada"));
	// Items given again at the second entry would make 2 mallets and 10 berries, and a lost
	// inventory would show none.
	EXPECT_EQ(Ada.Own->GetInventory()->GetNumItems(Item(TEXT("Mallet"))), 1);
	EXPECT_EQ(Ada.Own->GetInventory()->GetNumItems(Item(TEXT("Bogberries"))), 5);
}
