/*
 * Exercises the resource sink, its coupons and the coupon shop in game worlds that the fixture
 * opens. Items put into a sink turn into points after the world has been advanced, points turn
 * into coupons, and coupons move between the points subsystem, a sink, a player's inventory and
 * the shop. The tests look at the totals at the far end of that path, so a lost or doubled amount
 * shows up as a wrong number. World references must be renewed after a restart, and time has to be
 * advanced before queued or replicated results can be read.
 */
#include "Buildables/KRBuildableResourceSink.h"
#include "Buildables/KRBuildableResourceSinkShop.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Progression/KRResourceSinkSettings.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "ProgressionFixture.h"
#include "Views.h"

class FSinkTest : public FProgressionFixture
{
public:
	// Fetches the subsystem of the given world on each call, so a test that has restarted its
	// world cannot go on with the old one. The result is dereferenced unchecked, so the world must
	// have one.
	static AKRResourceSinkSubsystem& PointsOf(UWorld* World) { return *AKRResourceSinkSubsystem::Get(World); }
	// The index spaces sinks 3000 units apart along Y, so that many of them can stand in one
	// world.
	static AKRBuildableResourceSink* SpawnSink(UWorld* World, int32 Index = 0)
	{
		return SpawnBuilding<AKRBuildableResourceSink>(World, TEXT("Progression/Build_Grinder"), FVector(0, 3000 * Index, 0));
	}

	UClass* const Coupon = Keep(TEXT("Progression/Desc_Coupon"));
};

TEST_F(FSinkTest, ManySinksLoseNoPointAcrossASave)
{
	FTestWorld* World = &OpenGame();
	for (int32 Index = 0; Index < 20; ++Index)
	{
		Feed(SpawnSink(*World, Index), 0, TinPlate, 40);
	}
	Advance(0.5); // The points are still queued.
	World = &Restart(*World);
	Advance(4.0);
	// Twenty sinks with 40 plates at 6 points make 4800. That is enough for three coupons, and the
	// fourth is due at a total of 6000, so 1200 points remain.
	EXPECT_EQ(PointsOf(*World).GetNumTotalPoints(EResourceSinkTrack::RST_Default), 20 * 40 * 6);
	EXPECT_EQ(PointsOf(*World).GetNumCoupons(), 3);
	EXPECT_EQ(PointsOf(*World).GetNumPointsToNextCoupon(EResourceSinkTrack::RST_Default), 6000 - 4800);
}

TEST_F(FSinkTest, RefusedItemStopsLaterInputsAndIsReportedOnce)
{
	FTestWorld* World = &OpenGame();
	AKRBuildableResourceSink* const Sink = SpawnSink(*World);
	Feed(Sink, 0, Keep(TEXT("Items/Desc_Keepsake")), 1);
	Feed(Sink, 1, TinPlate, 5);
	int32 NumReports = 0;
	// The delegate belongs to the subsystem of one world, so it is bound again in the second
	// session. The counter lives outside the loop and adds up both sessions: a second report after
	// the load would make it 2.
	for (int32 Session = 0; Session < 2; ++Session)
	{
		PointsOf(*World).mOnItemFailedToSinkDelegate.AddLambda([&](TSubclassOf<UKRItemDescriptor>) { ++NumReports; });
		Advance(2.5);
		World = &Restart(*World);
	}
	EXPECT_EQ(NumReports, 1);
	// The five plates on the later input would have brought 30 points, so a total of 0 proves that
	// they were held back.
	EXPECT_EQ(PointsOf(*World).GetNumTotalPoints(EResourceSinkTrack::RST_Default), 0);
}

TEST_F(FSinkTest, CouponsAreNeitherMadeNorLost)
{
	FTestWorld& World = OpenGame();
	UKRInventoryComponent* const Wallet = CharacterOf(World.Join())->GetInventory();
	AKRBuildableResourceSink* const Sink = SpawnSink(World);
	auto* const Shop = SpawnBuilding<AKRBuildableResourceSinkShop>(World, TEXT("Progression/Build_Kiosk"), FVector(3000, 0, 0));
	PointsOf(World).AddResourceSinkCoupons(10, false, ECouponSource::CS_None);
	// A negative claim must print nothing; otherwise it could raise the number of coupons in the
	// subsystem.
	EXPECT_EQ(Sink->ClaimCoupons(-5), 0);
	EXPECT_EQ(Sink->ClaimCoupons(4), 4);
	EXPECT_EQ(PointsOf(World).GetNumCoupons(), 6);
	Sink->Destroy();
	// The four claimed coupons were still inside the sink, so destroying it brings the total from
	// 6 back to 10.
	EXPECT_EQ(PointsOf(World).GetNumCoupons(), 10);

	Wallet->AddStack(FInventoryStack(5, Coupon));
	const FSchematicClass Tape = Schematic(TEXT("Shop_MarshTape"));
	// Every list holds something that must sink the whole order, such as a repeated tape, a null
	// entry, or three bundles at 2 coupons each when the wallet holds 5. An order that is partly
	// carried out would change the wallet or leave the tape purchased.
	const TArray<FSchematicClass> RefusedLists[] = { { Tape, Tape }, { Tape, Schematic(TEXT("Shop_WinterLanterns")) },
		{ Tape, Schematic(TEXT("Shop_DeepPockets")) }, { PlateBundle, PlateBundle, PlateBundle }, { Tape, nullptr } };
	for (const TArray<FSchematicClass>& List : RefusedLists)
	{
		EXPECT_FALSE(Shop->PurchaseResourceSinkSchematics(Wallet, List));
		EXPECT_EQ(Wallet->GetNumItems(Coupon), 5);
		EXPECT_FALSE(SchematicsOf(World).IsSchematicPurchased(Tape));
	}
	// Unlike the tape, a bundle may be repeated. Two bundles cost 4 coupons and the tape costs the
	// fifth, and the bundles deliver 50 plates each.
	EXPECT_TRUE(Shop->PurchaseResourceSinkSchematics(Wallet, { PlateBundle, Tape, PlateBundle }));
	EXPECT_EQ(Wallet->GetNumItems(Coupon), 0);
	EXPECT_EQ(Shop->GetShopInventory()->GetNumItems(TinPlate), 100);
}

TEST_F(FSinkTest, TheShopGivesNothingAwayWhenTheContentHasNoCoupons)
{
	// Changes the settings' default object, which outlives the test, so the guard has to put the
	// old value back.
	const TGuardValue NoCoupons(ValueOf<TSoftClassPtr<UKRItemDescriptor>>(GetMutableDefault<UKRResourceSinkSettings>(), TEXT("mCouponClass")), {});
	FTestWorld& World = OpenGame();
	EXPECT_FALSE(PointsOf(World).PurchaseResourceSinkSchematics(CharacterOf(World.Join())->GetInventory(), { PlateBundle }));
}

TEST_F(FSinkTest, EachPieceOfAnOrderIsJudgedByWhatTheBuyerHasByThen)
{
	// The mount point must exist before the two /ShopTests/ classes below are looked up.
	FPackageName::RegisterMountPoint(TEXT("/ShopTests/"), FPaths::ProjectDir() + TEXT("Tests/Progression/Progression/Content/"));
	FTestWorld& World = OpenGame();
	UKRInventoryComponent* const Wallet = CharacterOf(World.Join())->GetInventory();
	Wallet->AddStack(FInventoryStack(5, Coupon));
	const FSchematicClass Tape = Schematic(TEXT("Shop_MarshTape")), Pack = Keep(TEXT("/ShopTests/Shop_Pack")), Sequel = Keep(TEXT("/ShopTests/Shop_Sequel"));
	const struct
	{
		TArray<FSchematicClass> Order;
		bool bIsSold;
	} Cases[] = { { { Pack, Tape }, false }, { { Sequel, Tape }, false }, { { Pack, Sequel }, true } };
	// The cases share one wallet, so their order matters: the two refused orders must leave 5
	// coupons for the third, which costs 2. That order does not name the tape, yet the tape counts
	// as purchased afterwards, which is why the first case may not sell it again.
	for (const auto& Case : Cases)
	{
		EXPECT_EQ(PointsOf(World).PurchaseResourceSinkSchematics(Wallet, Case.Order), Case.bIsSold);
		EXPECT_EQ(Wallet->GetNumItems(Coupon), Case.bIsSold ? 3 : 5);
		EXPECT_EQ(SchematicsOf(World).IsSchematicPurchased(Tape), Case.bIsSold);
		EXPECT_EQ(SchematicsOf(World).IsSchematicPurchased(Sequel), Case.bIsSold);
	}
}

TEST_F(FSinkTest, LevelsEndWithATableWhoseLastStepIsNotPositive)
{
	// The strong pointer keeps the table loaded, because the reference to its row and the guard on
	// it point into the table's memory.
	const TStrongObjectPtr<UDataTable> Table(UKRResourceSinkSettings::GetRewardLevelsDataTablePtr().LoadSynchronous());
	int64& LastStep = Table->FindRow<FResourceSinkRewardLevelsData>(TEXT("Later"), TEXT("Test"))->RequiredPoints;
	const TGuardValue<int64> NoStep(LastStep, 0);

	FTestWorld& World = OpenGame();
	// A thousand plates bring 6000 points, the total at which the unchanged table grants a fourth
	// coupon. With a last step of 0 the count must stay at 3, and the calculation must come to an
	// end.
	for (int32 Index = 0; Index < 1000; ++Index)
	{
		PointsOf(World).AddPoints_ThreadSafe(TinPlate);
	}
	Advance(1.5);
	EXPECT_EQ(PointsOf(World).GetNumCoupons(), 3);
}

TEST_F(FSinkTest, DismantlingReturnsPrintedCouponsExactlyOnce)
{
	FTestWorld& World = OpenGame();
	AKRBuildableResourceSink* const Sink = SpawnSink(World);
	PointsOf(World).AddResourceSinkCoupons(12, false, ECouponSource::CS_None);
	Sink->ClaimCoupons(12);

	TArray<FInventoryStack> Refund;
	// The refund has to be read while the sink still exists. If it listed the coupons as well, the
	// 12 returned to the subsystem would be there twice.
	IKRDismantleInterface::Execute_GetDismantleRefund(Sink, Refund, false);
	IKRDismantleInterface::Execute_Dismantle(Sink);
	Advance(5.0);
	EXPECT_FALSE(Refund.ContainsByPredicate([&](const FInventoryStack& Stack) { return Stack.Item.IsOf(Coupon); }));
	EXPECT_EQ(PointsOf(World).GetNumCoupons(), 12);
}

TEST_F(FSinkTest, RemoteCallsPrintCouponsAndBuyOnlyWhatTheShopOffers)
{
	FTestWorld& World = OpenGame();
	AKRPlayerController* const Player = CastChecked<AKRPlayerController>(World.Join());
	UProgressionCalls* const Calls = Player->GetRemoteCallObjectOfClass<UProgressionCalls>();
	UKRInventoryComponent* const Wallet = CharacterOf(Player)->GetInventory();
	AKRBuildableResourceSink* const Sink = SpawnSink(World);
	auto* const Shop = SpawnBuilding<AKRBuildableResourceSinkShop>(World, TEXT("Progression/Build_Kiosk"), FVector(3000, 0, 0));
	PointsOf(World).AddResourceSinkCoupons(3, false, ECouponSource::CS_None);

	Calls->Server_PrintCoupons(nullptr, 1);
	// Asks for far more than the subsystem holds, so the sink may print no more than the 3
	// available.
	Calls->Server_PrintCoupons(Sink, MAX_int32);
	EXPECT_EQ(Sink->GetCouponInventory()->GetNumItems(Coupon), 3);

	// A milestone costs no coupons, so the shop would give it away.
	Wallet->AddStack(FInventoryStack(3, Coupon));
	Calls->Server_Buy(Shop, { Haulage });
	Calls->Server_Buy(nullptr, { PlateBundle });
	Calls->Server_Buy(Shop, { PlateBundle });
	EXPECT_FALSE(SchematicsOf(World).IsSchematicPurchased(Haulage));
	// One bundle at 2 coupons leaves 1 of 3. The milestone and the call without a shop must not
	// have cost anything.
	EXPECT_EQ(Wallet->GetNumItems(Coupon), 1);
	EXPECT_EQ(Shop->GetShopInventory()->GetNumItems(TinPlate), 50);
}

TEST_F(FSinkTest, AClientKnowsWhatTheShopAsksAndWhetherHeCanPayIt)
{
	FTestWorld& World = OpenGame();
	FTestWorld& Client = OpenClient(World);
	AKRCharacterPlayer* const Buyer = CastChecked<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn());
	const AKRResourceSinkSubsystem& Points = PointsOf(Client);
	EXPECT_EQ(Points.GetCostOfSchematics({ PlateBundle }), 2);
	EXPECT_FALSE(Points.CanAffordResourceSinkSchematics(Buyer->GetInventory(), { PlateBundle }));

	// The coupons are given to the body on the server, and the client can judge the price after
	// they have been replicated to its own copy.
	CastChecked<AKRCharacterPlayer>(FindOnServer(Client, Buyer))->GetInventory()->AddStack(FInventoryStack(2, Coupon));
	Advance(0.5);
	EXPECT_TRUE(Points.CanAffordResourceSinkSchematics(Buyer->GetInventory(), { PlateBundle }));
}

TEST_F(FSinkTest, HistoryKeepsThePointsOfEachMinuteWithTheNewestLast)
{
	FTestWorld& World = OpenGame();
	PointsOf(World).AddPoints_ThreadSafe(TinPlate);
	Advance(61.0, 0.2f);
	PointsOf(World).AddPoints_ThreadSafe(TinPlate);
	PointsOf(World).AddPoints_ThreadSafe(TinPlate);
	Advance(61.0, 0.2f);
	// One plate in the first minute gives 6 and two in the second give 12; minutes that have not
	// been played stand as zeros in front.
	EXPECT_TRUE(PointsOf(World).GetGlobalPointHistory(EResourceSinkTrack::RST_Default) == TArray<int32>({ 0, 0, 0, 0, 0, 0, 0, 0, 6, 12 }));
}
