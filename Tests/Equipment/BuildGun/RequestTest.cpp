/*
 * Follows a construct request from the click to its end. The client sends a message and keeps a
 * pending copy of the hologram, the server builds and charges or refuses, and the copy must vanish
 * either way. The tests therefore compare machines on the server, items left to the builder, and
 * holograms in the client's world, under conditions such as rival builders, lost packets, altered
 * messages and deaths. Several use a console variable that holds the request back for a number of
 * seconds, so that something can happen in between.
 */
#include "BuildGunFixture.h"
#include "Blueprints.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Character/KRHealthComponent.h"
#include "Components/StaticMeshComponent.h"
#include "GameplayEventsSubsystem.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Inventory/KRCrate.h"
#include "KRGameplayEventTags.h"
#include "Lightweights.h"
#include "LocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Ports.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "SeedOf.h"

namespace
{
	class Requests : public FBuildGunFixture
	{
	public:
		// The offset is the builder's place relative to the site. Tests with two builders at once
		// give the second one another offset, so that they don't stand in each other.
		FTestBuilder AimSmelter(const FVector& Target = Site, const FVector& Offset = FVector(-1500, 0, 0))
		{
			const FTestBuilder Builder = AddBuilder(Offset);
			Builder.Choose(SmelterRecipe);
			Builder.LookAt(Target);
			return Builder;
		}

		/** Sends the builder's request after a change, with a pending copy as for an honest one. */
		void SendForged(const FTestBuilder& Builder, TFunctionRef<void(FConstructHologramMessage&)> Forge)
		{
			FConstructHologramMessage Message = Builder.BuildState().MakeConstructMessage();
			// The copy is registered under the genuine ID before Forge touches the message, so the
			// answer to that ID has a copy to remove.
			AKRBuildableSubsystem::Get(Builder.World.Get())->SpawnPendingConstructionHologram(Message.ConstructionID, Builder.Hologram(), &Builder.Gun());
			Forge(Message);
			// The call goes straight to the server function, so none of the client's own checks on
			// a click can stop the altered message.
			Builder.BuildState().Server_ConstructHologram(Message.ConstructionID, Message);
			Advance(0.3);
		}
	};
}

TEST_F(Requests, OfTwoBuildersOnOneSpotOnlyOneBuildsAndPays)
{
	const FTestBuilder First = AimSmelter();
	const FTestBuilder Second = AimSmelter(Site, FVector(1500, 0, 0));
	const FLogLines Log;
	// Both buttons go down before time advances, so neither client can have heard of the other's
	// smelter when it sends its request.
	First.Keys.Press(EKeys::LeftMouseButton);
	Second.Keys.Press(EKeys::LeftMouseButton);
	Advance(1);

	EXPECT_EQ(Machines(TEXT("Smelter")).Num(), 1);
	// Both start with 100 clay, and just one pays 20: 200 - 20 = 180.
	EXPECT_EQ(First.Count(Clay) + Second.Count(Clay), 180);
	EXPECT_EQ(Log.Count(TEXT("failed to construct hologram from construction call")), 1);
	for (const FTestBuilder* Builder : { &First, &Second })
	{
		EXPECT_EQ(CountActors<AKRHologram>(Builder->World), 2) << "His own and the other's, but no pending copy.";
	}
}

TEST_F(Requests, AfterARefusalTheOthersSeeThePlacementThatTheBuilderBegins)
{
	const FTestBuilder Builder = AddBuilder();
	Builder.Choose(TEXT("Power/Recipe_GantryLight"));
	Builder.LookAt(Site);
	Builder.Click(); // The light stands, and the next click sets its angle.
	// With this delay, the client does not yet know that its inventory was emptied when it clicks.
	// It sends the request, and the refusal comes from the server.
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	Builder.ServerCharacter->GetInventory()->Empty();
	const FLogLines Log;
	Builder.Click();
	Advance(1);
	ASSERT_EQ(Log.Count(TEXT("failed to construct hologram from construction call")), 1);

	const FVector Next = Site + FVector(0, 1000, 0);
	Builder.LookAt(Next);
	Advance(1);
	// The refused light was at its second step, where only the angle changes. If the server's
	// hologram stayed in that step, it would not move the 1000 to the new aim.
	EXPECT_LT(FVector::Dist(Builder.ServerHologram()->GetActorLocation(), Next), 100);
}

TEST_F(Requests, WhatTheLastClickBuildsStandsAlsoIfTheGunIsPutAwayAtOnceOnABadLine)
{
	const FTestBuilder Builder = AddBuilder();
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.3, .Seed = SeedOf(1) });
	// A single run could pass by luck at 30 percent loss. Thirty rounds give the request and the
	// unequipping many chances to arrive late or in the wrong order.
	for (int32 Round = 0; Round < 30; ++Round)
	{
		Builder.Give(Clay, 100);
		Builder.Choose(SmelterRecipe);
		Builder.LookAt(Site);
		Builder.Click();
		// No time passes between the click and this call, so the request is still on its way when
		// the gun leaves the build state.
		Builder.Character->UnequipBuildGun();
		ASSERT_TRUE(AdvanceUntil([&] { return !Builder.Character->IsBuildGunEquipped(); }, 10));
		Advance(3);
		ASSERT_EQ(Machines(TEXT("Smelter")).Num(), 1) << "in round " << Round;
		// Frees the site for the next round. The second that follows lets the client see the
		// smelter go, so that its next hologram is not blocked by it.
		Machines(TEXT("Smelter"))[0]->Destroy();
		Advance(1);
	}
}

TEST_F(Requests, AReplacedBuildingIsHiddenOnlyFromTheBuilderAndIsRefunded)
{
	// The smelter's hologram now replaces the building it is aimed at. The aim is 100 above the
	// ground so that it hits the roller itself.
	UseSmelterHologram(AReplacingHologram::StaticClass());
	const AKRBuildable* const Roller = PutMachine(TEXT("Roller"), Site);
	const FTestBuilder Builder = AimSmelter(Site + FVector(0, 0, 100));
	Advance(0.5);
	EXPECT_EQ(Builder.ServerGun().GetBuildState()->GetUpgradedActor(), Roller);
	EXPECT_FALSE(Roller->IsHidden());
	EXPECT_TRUE(FindBuildingAt(Builder.World, Site)->IsHidden());
	Builder.LookAt(Site + FVector(0, 2000, 0));
	EXPECT_FALSE(FindBuildingAt(Builder.World, Site)->IsHidden());

	Builder.LookAt(Site + FVector(0, 0, 100));
	Builder.Click();
	Advance(1);
	EXPECT_EQ(Machines(TEXT("Roller")).Num(), 0);
	EXPECT_EQ(Machines(TEXT("Smelter")).Num(), 1);
	// The roller returns its price of 8 clay and 4 tin plates, while the smelter costs 20 clay.
	// That makes 88 clay and 24 plates.
	EXPECT_EQ(Builder.Count(Clay), 100 - 20 + 8);
	EXPECT_EQ(Builder.Count(TinPlate), 20 + 4);
}

// On a listen server, the host's view and the replicated actor are the same object. Hiding the
// roller for the host must therefore not travel to the guests as part of its state.
TEST_F(Requests, WhatAHostWouldReplaceStaysInSightOfHisGuests)
{
	UseSmelterHologram(AReplacingHologram::StaticClass());
	FTestWorld& Hosted = Open(TEXT("?listen"), { NM_ListenServer });
	AddLocalPlayer(Hosted);
	const FTestBuilder Host(*this, Hosted, Hosted, Site - FVector(1500, 0, 0));
	FTestWorld& Guest = OpenClient(Hosted, TEXT("?Name=Guest"));
	AKRBuildable* const Roller = SpawnBuilding(Hosted, TEXT("Machines/Build_Roller"), Site);
	// A building can vanish in two ways, by its hidden flag or by losing the instance of its mesh,
	// so both are checked.
	const auto IsVisible = [](AActor* Building)
	{ return !Building->IsHidden() && FindComponent<UKRColoredInstanceMeshProxy>(Building, TEXT("MainMesh"))->IsInstanced(); };
	Advance(1);
	ASSERT_TRUE(IsVisible(Roller));

	Host.Choose(SmelterRecipe);
	Host.LookAt(Site + FVector(0, 0, 100));
	Roller->FlushNetDormancy(); // As when somebody paints it.
	// A client that joins now receives the roller's state afresh while the host is hiding it. The
	// earlier guest gets it through the flush above.
	FTestWorld& Newcomer = OpenClient(Hosted, TEXT("?Name=Newcomer"));
	Advance(1);
	ASSERT_EQ(Host.BuildState().GetUpgradedActor(), Roller);
	EXPECT_FALSE(IsVisible(Roller));
	for (UWorld* const World : { Guest.Get(), Newcomer.Get() })
	{
		EXPECT_TRUE(IsVisible(FindBuildingAt(World, Site)));
	}
	Host.LookAt(Site + FVector(0, 2000, 0));
	EXPECT_TRUE(IsVisible(Roller));
}

TEST_F(Requests, ABuildingThatIsDestroyedBeforeTheRequestIsSentIsNotReplaced)
{
	// Holds the request back for a second after the click, which leaves time to destroy the roller
	// first.
	SetConsoleVariable(TEXT("KRBuildGunBuild.DebugPendingConstruction"), TEXT("1"));
	UseSmelterHologram(AReplacingHologram::StaticClass());
	AKRBuildable* const Roller = PutMachine(TEXT("Roller"), Site);
	const FTestBuilder Builder = AimSmelter(Site + FVector(0, 0, 100));
	Advance(0.5);
	Builder.Click();
	Roller->Destroy();
	Advance(0.5);
	ASSERT_FALSE(FindBuildingAt(Builder.World, Site));
	// The request is still waiting. Collecting now frees the client's destroyed roller, so the
	// request must cope with a target that no longer exists.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	Advance(1);
	EXPECT_EQ(Machines(TEXT("Smelter")).Num(), 1);
	// The smelter is paid in full, and there is no refund for the roller, which was gone before
	// the server could replace it.
	EXPECT_EQ(Builder.Count(Clay), 100 - 20);
}

TEST_F(Requests, AReplacedLightweightTravelsByItsIndexAndARefundWithoutRoomIsDropped)
{
	UseSmelterHologram(AReplacingHologram::StaticClass());
	UClass* const Slab = ArchitectureClass(TEXT("Slab"));
	SetValue(ChangeDefaults<UKRRecipe>(ArchitectureRecipe(TEXT("Slab"))), TEXT("mIngredients"),
		TArray{ FItemAmount(LoadContentClass(TEXT("Items/Desc_TinOre")), 7) });
	// The slab aside is built first and gets index 0, and the one under the aim gets index 1. With
	// a single slab, a lost index that fell back to 0 would go unnoticed.
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 3000, 50));
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 0, 50));
	const FTestBuilder Builder = AimSmelter(Site + FVector(0, 0, 100));
	// So many plates leave no room in the inventory, so the 7 tin ore refunded for the slab have
	// to turn up in a crate.
	Builder.Give(TinPlate, 100000);
	Advance(0.5);

	Builder.Click();
	Advance(1);
	EXPECT_EQ(Machines(TEXT("Smelter")).Num(), 1);
	EXPECT_TRUE(LightweightsOf(Server).FindValidLightweight(Slab, 0));
	EXPECT_FALSE(LightweightsOf(Server).FindValidLightweight(Slab, 1) || LightweightsOf(Builder.World).FindValidLightweight(Slab, 1));
	const AKRCrate* const Crate = FindActor<AKRCrate>(Server);
	ASSERT_TRUE(Crate);
	EXPECT_EQ(Crate->GetInventory()->GetNumItems(LoadContentClass(TEXT("Items/Desc_TinOre"))), 7);
}

TEST_F(Requests, AForgedEnvelopeIsRefusedAndCostsNothing)
{
	UseSmelterHologram(AReplacingHologram::StaticClass());
	const FVector Aside = Site + FVector(0, 3000, 0);
	const AKRBuildable* const Permanent = SpawnBuilding<APermanentBuilding>(Server, APermanentBuilding::StaticClass(), FTransform(Aside));
	const FTestBuilder Builder = AimSmelter();
	// The last forgery names this building. If the client had no copy of it, the message would
	// carry a null pointer and the case would test nothing.
	ASSERT_TRUE(FindBuildingAt(Builder.World, Aside));

	// The first three swap the recipe for none, for an item's recipe and for a customization. The
	// last two name something that must not be replaced: the builder's own character, and a
	// building that cannot be dismantled.
	const TFunction<void(FConstructHologramMessage&)> Forgeries[] = {
		[](FConstructHologramMessage& Message) { Message.Recipe = nullptr; },
		[](FConstructHologramMessage& Message) { Message.Recipe = LoadContentClass(TEXT("Machines/Recipe_TinCan")); },
		[](FConstructHologramMessage& Message) { Message.Recipe = LoadContentClass(TEXT("Customization/Recipe_Swatch_Slot1")); },
		[&](FConstructHologramMessage& Message) { Message.UpgradeActor = Builder.Character; },
		[&](FConstructHologramMessage& Message) { Message.UpgradeActor = FindBuildingAt(Builder.World, Aside); },
	};
	for (const auto& Forge : Forgeries)
	{
		SendForged(Builder, Forge);
		EXPECT_EQ(CountActors<AKRHologram>(Builder.World), 1) << "The refusal removes the pending copy. " << &Forge - Forgeries;
	}
	EXPECT_EQ(Machines(TEXT("Smelter")).Num(), 0);
	EXPECT_EQ(Builder.Count(Clay), 100);
	EXPECT_FALSE(Permanent->GetIsDismantled());

	// An honest click must still work after five refusals, which also shows that the builder was
	// not disconnected and that his state is in order.
	Builder.Click();
	Advance(0.5);
	EXPECT_EQ(Machines(TEXT("Smelter")).Num(), 1);
}

TEST_F(Requests, ACutPayloadDisconnectsItsSenderWhileAnotherBuildsOn)
{
	const FTestBuilder Honest = AimSmelter(Site + FVector(0, 3000, 0), FVector(-1500, 3000, 0));
	const FTestBuilder Forger = AimSmelter();
	const FLogLines Log;
	// Half of the payload is announced, so the server runs out of bits while reading. Unlike a
	// refused recipe, this ends the connection.
	SendForged(Forger, [](FConstructHologramMessage& Message) { Message.NumBits /= 2; });
	Honest.Click();
	Advance(1);

	EXPECT_EQ(Log.Count(TEXT("failed to deserialize construction message")), 1);
	// The honest builder's controller is the one that remains, and so is his hologram. The
	// forger's hologram must leave the server with him.
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
	EXPECT_EQ(CountActors<AKRHologram>(Server), 1);
	ASSERT_EQ(Machines(TEXT("Smelter")).Num(), 1);
	EXPECT_EQ(Honest.Count(Clay), 80);
	EXPECT_EQ(Forger.Count(Clay), 100);
}

// A flipped bit may be harmless, may be refused or may cost the connection. The test accepts each
// of these and only demands that clay and smelters agree.
TEST_F(Requests, NoFlippedBitBuildsWithoutPaying)
{
	FRandomStream Random(SeedOf(7));
	for (int32 Round = 0; Round < 4; ++Round)
	{
		// Each round has a lane of its own, 3000 from the last, so smelters from earlier rounds
		// are not in the way.
		const FVector Lane(0, Round * 3000.0, 0);
		const int32 NumBefore = Machines(TEXT("Smelter")).Num();
		const FTestBuilder Forger = AimSmelter(Site + Lane, Lane + FVector(-1500, 0, 0));
		// Stops early if the server has dropped the forger, since nothing more can be sent for him
		// then.
		for (int32 Try = 0; Try < 10 && Forger.ServerCharacter->GetController(); ++Try)
		{
			SendForged(Forger,
				[&](FConstructHologramMessage& Message)
				{
					const int32 Bit = Random.RandHelper(int32(Message.NumBits));
					// Bit 13, for example, lies in byte 1 at position 5, and the mask is 32. The
					// remainder is taken before the shift.
					Message.SerializedHologramData[Bit / 8] ^= 1 << Bit % 8;
				});
		}
		// Smelters of earlier rounds are subtracted. If two of the ten forgeries were built, 60
		// clay must be left.
		EXPECT_EQ(Forger.Count(Clay), 100 - 20 * (Machines(TEXT("Smelter")).Num() - NumBefore));
		CloseWorld(Forger.World);
	}
}

TEST_F(Requests, ARequestThatOutlivesItsStateLeavesNothingBehind)
{
	struct FCase
	{
		TFunction<void(const FTestBuilder&)> Meanwhile;
		bool bIsBuilt;
	};
	// Putting the gun away or dying cancels the request that is still held back, while going to
	// the menu lets it through. The case that builds must be last, because its smelter stays on
	// the site and the others expect none.
	const FCase Cases[] = {
		{ [](const FTestBuilder& Builder) { Builder.Character->UnequipBuildGun(); }, false },
		{ [](const FTestBuilder& Builder) { Builder.ServerCharacter->GetHealthComponent()->Kill(); }, false },
		{ [](const FTestBuilder& Builder) { Builder.Gun().GotoMenuState(); }, true },
	};
	SetConsoleVariable(TEXT("KRBuildGunBuild.DebugPendingConstruction"), TEXT("1"));
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FTestBuilder Builder = AimSmelter(Site, FVector(-1500, (&Case - Cases) * 500.0, 0));
		// The builder's current hologram, if he has one, is not a pending copy and is subtracted.
		const auto CountPendingCopies = [&] { return CountActors<AKRHologram>(Builder.World) - (Builder.Hologram() ? 1 : 0); };
		Builder.Click();
		Case.Meanwhile(Builder);
		Advance(0.5);
		// After half a second the request has not been sent yet, and the copy has to stay even
		// though the builder's state has changed. Two seconds later the matter must be settled.
		EXPECT_EQ(CountPendingCopies(), 1);
		Advance(2);
		EXPECT_EQ(Machines(TEXT("Smelter")).Num(), int32(Case.bIsBuilt));
		EXPECT_EQ(CountPendingCopies(), 0);
		EXPECT_EQ(Builder.ServerHologram() != nullptr, Builder.Hologram() != nullptr);

		CloseWorld(Builder.World);
		Advance(1);
		EXPECT_EQ(CountActors<AKRHologram>(Server), 0);
	}
}

TEST_F(Requests, NoPreviewStaysBehindWhenItsBuilderGetsANewBodyBeforeTheAnswer)
{
	// 20 seconds are far longer than the test runs. No answer can remove the copy, so it has to go
	// with the old body.
	SetConsoleVariable(TEXT("KRBuildGunBuild.DebugPendingConstruction"), TEXT("20"));
	const FTestBuilder Builder = AimSmelter();
	Builder.Click();
	ASSERT_EQ(CountActors<AKRHologram>(Builder.World), 2);
	Builder.ServerCharacter->GetHealthComponent()->Kill();
	Advance(1);
	ASSERT_TRUE(Builder.Respawn());
	EXPECT_EQ(CountActors<AKRHologram>(Builder.World), 0);
}

TEST_F(Requests, ThePreviewOfABuilderOutlastsTheBuildingsOfOthers)
{
	const FTestBuilder Ada = AimSmelter();
	const FTestBuilder Ben = AimSmelter(Site + FVector(0, 3000, 0), FVector(-1500, 3000, 0));
	// The delay is read for each click. Ben's request waits 3 seconds, and with the variable back
	// at 0 Ada's goes out at once, so her smelter is built while his copy is still pending.
	SetConsoleVariable(TEXT("KRBuildGunBuild.DebugPendingConstruction"), TEXT("3"));
	Ben.Click();
	SetConsoleVariable(TEXT("KRBuildGunBuild.DebugPendingConstruction"), TEXT("0"));
	Ada.Click();
	Advance(1);
	// Ada's smelter must have reached Ben's world first. Only then does the surviving copy show
	// that it is not mistaken for the answer to his own request.
	ASSERT_TRUE(FindBuildableAt(Ben.World, Machines(TEXT("Smelter"))[0]->GetActorLocation()));
	EXPECT_EQ(CountActors<AKRHologram>(Ben.World), 3) << "His own, the other's and the pending copy, whose serial the other's smelter has too.";
	Advance(3);
	EXPECT_EQ(Machines(TEXT("Smelter")).Num(), 2);
	EXPECT_EQ(CountActors<AKRHologram>(Ben.World), 2);
}

TEST_F(Requests, ThePreviewGoesAlsoWhenTheBuildingIsDismantledBeforeItReachesItsBuilder)
{
	const FTestBuilder Ada = AimSmelter();
	int32 NumDismantled = 0;
	const auto DismantleAll = [&](UWorld* World, ELevelTick, float)
	{
		// The delegate fires for each world that ticks. The empty array makes the call do nothing
		// in the clients' worlds, so only the server dismantles.
		for (AKRBuildable* const Smelter : World == Server.Get() ? Machines(TEXT("Smelter")) : TArray<AKRBuildable*>())
		{
			IKRDismantleInterface::Execute_Dismantle(Smelter);
			++NumDismantled;
		}
	};
	// This delegate runs after the actors have ticked and before the network is flushed in the
	// same frame. The smelter is thus gone before it could be sent to Ada, and her copy cannot
	// wait for it to appear.
	const FDelegateHandle Handle = FWorldDelegates::OnWorldPostActorTick.AddLambda(DismantleAll);
	Ada.Click();
	Advance(1);
	// The lambda refers to locals of this test, so it has to be removed from the global delegate
	// before they go out of scope.
	FWorldDelegates::OnWorldPostActorTick.Remove(Handle);
	EXPECT_EQ(NumDismantled, 1);
	EXPECT_EQ(CountActors<AKRHologram>(Ada.World), 1);
}

TEST_F(Requests, ABeltIsLaidInTwoClicksAndCountedInMetres)
{
	const TCHAR* const BeltRecipe = TEXT("Conveyors/Recipe_BeltCanvas");
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(BeltRecipe));
	const FVector Next = Site + FVector(1660, 0, 0);
	const UKRFactoryConnectionComponent* const Output = GetOutput(PutMachine(TEXT("Smelter"), Site));
	const UKRFactoryConnectionComponent* const Input = GetInput(PutMachine(TEXT("Roller"), Next));
	// Halfway between the two machines, 1660 / 2 = 830, and 400 to the side, so that both
	// connections can be aimed at from one place.
	const FTestBuilder Builder = AddBuilder(FVector(830, -400, 0));
	Builder.Choose(BeltRecipe);
	Builder.LookAt(Output->GetComponentLocation());
	Builder.Click();

	// Only the input of the next machine is of use to a belt that starts at an output.
	Builder.LookAt(Next + FVector(-700, -300, 0));
	const FActorClearanceData* const Aids = Builder.BuildState().GetClearanceDataForActor(FindBuildingAt(Builder.World, Next));
	ASSERT_TRUE(Aids && Aids->mConnectionComponents.Num() == 2);
	for (const FConnectionRepresentation& Marker : Aids->mConnectionComponents)
	{
		EXPECT_EQ(Marker.mConnectionRepresentation->IsVisible(), Marker.mConnectionComponent == GetInput(Aids->Actor.Get()));
	}

	Builder.LookAt(Input->GetComponentLocation());
	Builder.Click();
	Advance(0.5);
	ASSERT_TRUE(Output->IsConnected() && Input->IsConnected());
	EXPECT_EQ(Builder.Count(TinPlate), 20 - 6);
	// The statistics count the belt as one building, whereas the event below carries its length.
	EXPECT_EQ(AKRStatisticsSubsystem::Get(Server.Get())->Stat_GetNumActorsBuilt_Total(Output->GetConnectedBuildable()->GetClass()), 1);

	const FGameplayEvent& Event = Server.GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents().Last();
	EXPECT_EQ(Event.Tag, KRGameplayEventTags::ConveyorBeltPlaced.GetTag());
	// The belt runs from connection to connection, so its 13 metres are less than the 16.6 between
	// the centres of the machines.
	EXPECT_EQ(Event.Value, 13);
}

TEST_F(Requests, ARowOfFloorsFromTheHotbarIsPaidAndCountedAsOneEvent)
{
	UClass* const Recipe = ArchitectureRecipe(TEXT("Slab"));
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Recipe);
	const FTestBuilder Builder = AddBuilder();
	// The index counts from 0, so slot 6 belongs to the key Seven.
	CastChecked<AKRPlayerController>(Builder.World.GetPlayer())->SetRecipeShortcutOnIndex(Recipe, 6);
	Advance(1);
	Builder.Keys.Tap(EKeys::Seven);
	Advance(0.5);
	ASSERT_TRUE(Builder.Hologram());
	Builder.Gun().SetCurrentBuildGunMode(LoadContentClass(TEXT("Hologram/BuildMode_Zoop")));
	// In this mode, the first click fixes the start of the row and the second, 1900 further on,
	// its end. A single request then builds three slabs.
	for (const double Y : { 0.0, 1900.0 })
	{
		Builder.LookAt(Site + FVector(0, Y, 0));
		Builder.Click();
	}
	Advance(0.5);

	EXPECT_EQ(FindLightweights(Server, ArchitectureClass(TEXT("Slab"))).Num(), 3);
	EXPECT_EQ(CountActors<AKRHologram>(Builder.World), 1);
	// The price is read from the recipe, so the test holds for other amounts. It does need clay as
	// the first ingredient, since the count below is in clay.
	const FItemAmount Cost = UKRRecipe::GetIngredients(Recipe)[0];
	ASSERT_EQ(Cost.ItemClass.Get(), LoadContentClass(Clay));
	EXPECT_EQ(Builder.Count(Clay), 100 - 3 * Cost.Amount);
	const FGameplayEvent& Event = Server.GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents().Last();
	EXPECT_EQ(Event.Tag, KRGameplayEventTags::FoundationPlaced.GetTag());
	EXPECT_EQ(Event.Value, 3);
}

TEST_F(Requests, NoPreviewOfAFloorStaysBehindOnABadLine)
{
	UClass* const Recipe = ArchitectureRecipe(TEXT("Slab"));
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Recipe);
	const FTestBuilder Builder = AddBuilder();
	Builder.Give(Clay, 400);
	Advance(1);
	Builder.Choose(TEXT("Architecture/Recipe_Slab"));
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.03, .Loss = 0.3, .Seed = SeedOf(1) });
	FRandomStream Random(SeedOf(2));
	for (int32 Index = 0; Index < 40; ++Index)
	{
		// A grid of five columns and eight rows with 800 between them. Index 13 lies at X = 3 *
		// 800 = 2400 and Y = (2 - 4) * 800 = -1600.
		Builder.LookAt(Site + FVector(800 * (Index % 5), 800 * (Index / 5 - 4), 0));
		Builder.Click();
		// Pauses of up to 0.2 seconds let several requests overlap, so that answers arrive while
		// other copies are still pending.
		Advance(Random.FRandRange(0.f, 0.2f));
	}
	NetSockets::SetLocalConditions({});
	Advance(5);
	// Not each of the 40 clicks has to build on such a line. More than ten show that enough
	// requests went through for the count of copies to mean something.
	EXPECT_GT(FindLightweights(Server, ArchitectureClass(TEXT("Slab"))).Num(), 10);
	EXPECT_EQ(CountActors<AKRHologram>(Builder.World), 1);
}

TEST_F(Requests, ABuildingWithATagRaisesItsEvent)
{
	// The building is still made from the smelter recipe, so the railroad event can only come from
	// the tag that this hologram gives it.
	UseSmelterHologram(ATaggingHologram::StaticClass());
	const FTestBuilder Builder = AimSmelter();
	Builder.Click();
	Advance(0.5);

	const auto& Events = Server.GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents();
	ASSERT_FALSE(Events.IsEmpty());
	EXPECT_EQ(Events.Last().Tag, KRGameplayEventTags::RailroadPlaced.GetTag());
	EXPECT_EQ(Events.Last().Value, 1);
}

TEST_F(Requests, EachPlayerBuildsHisOwnBlueprint)
{
	UseSmelterHologram(AKRBlueprintHologram::StaticClass());
	// The smelter recipe stands in as the recipe for blueprints, and its hologram has just been
	// replaced by the blueprint hologram. Both changes must precede the builders.
	ChangeDefaults<UKRBlueprintSettings>()->mBlueprintRecipeClass = LoadContentClass(SmelterRecipe);
	const FTestBuilder First = AddBuilder();
	const FTestBuilder Second = AddBuilder(FVector(1500, 0, 0));
	// The blueprints are added to each of the three worlds, because a client sends a name and the
	// server looks up its own descriptor.
	for (UWorld* World : { Server.Get(), First.World.Get(), Second.World.Get() })
	{
		for (const FString Name : { TEXT("Forge"), TEXT("Mill"), TEXT("Locked") })
		{
			AddBlueprint(World, *Name, {}, Name != TEXT("Locked"));
		}
	}
	const auto NameOnServer = [](const FTestBuilder& Builder)
	{
		const UKRBlueprintDescriptor* const Blueprint = CastChecked<AKRBlueprintHologram>(Builder.ServerHologram())->GetBlueprintDescriptor();
		return Blueprint ? Blueprint->GetItemNameFromInstanceAsString() : FString();
	};

	First.Character->HotKeyBlueprint(TEXT("Forge"));
	Second.Character->HotKeyBlueprint(TEXT("Mill"));
	Advance(0.5);
	First.LookAt(Site);
	First.Click();
	Advance(0.5);
	// Read after the first builder has clicked: his next hologram must hold the same blueprint,
	// and neither builder may have taken over the other's choice.
	EXPECT_EQ(NameOnServer(First), TEXT("Forge"));
	EXPECT_EQ(NameOnServer(Second), TEXT("Mill"));

	// The recipe is the same for the next blueprint, and still gives a new hologram.
	First.Character->HotKeyBlueprint(TEXT("Mill"));
	Advance(0.5);
	EXPECT_EQ(NameOnServer(First), TEXT("Mill"));

	First.Gun().SetDesiredBlueprint(TEXT("Locked"));
	// A locked blueprint must not become active. The right click after it shows that the menu
	// still opens at the section for blueprints.
	EXPECT_FALSE(First.BuildState().GetActiveBlueprintDescriptor());
	First.Keys.Tap(EKeys::RightMouseButton);
	EXPECT_EQ(First.Gun().GetMenuStateSection(), EMenuStateSection::MSS_BLUEPRINT);
}

TEST_F(Requests, EveryRecipeOutlivesEveryInputInEveryMode)
{
	TArray<TSubclassOf<UKRRecipe>> Recipes = AKRRecipeManager::Get(Server.Get())->GetAllRecipes();
	for (UClass* Recipe : Recipes)
	{
		AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Recipe);
	}
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 0, 50));
	const FTestBuilder Builder = AimSmelter(Site + FVector(0, 0, 100));
	AKRBuildGun& Gun = Builder.Gun();
	UKRBuildGunStateBuild& State = Builder.BuildState();

	// Only the server gets these inputs, in an order that no honest client would send. The builder pays nothing, so that every step can be taken.
	Builder.ServerCharacter->GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
	FRandomStream Random(SeedOf(3));
	// The first two entries stay for the whole test: no mode at all, and a mode that the recipes'
	// holograms do not offer.
	TArray<TSubclassOf<UKRBuildGunModeDescriptor>> Modes = { nullptr, UFirstTestMode::StaticClass() };
	// Primary fire is listed twice, so it is drawn in 2 of 7 cases and holograms get further
	// through their steps. The lambdas refer to Modes and Random, so they see the modes of the
	// current recipe.
	const TFunction<void()> Inputs[] = {
		[&] { Gun.Server_PrimaryFire(); },
		[&] { Gun.Server_PrimaryFire(); },
		[&] { Gun.Server_Scroll(Random.RandHelper(2) == 0 ? MAX_int32 : MIN_int32); },
		[&] { Gun.Server_SetCurrentBuildGunMode(Modes[Random.RandHelper(Modes.Num())]); },
		[&] { State.Server_ToggleHologramPositionLock(); },
		[&] { State.Server_UpdateNudgeOffset(FVector(1e300, -1e300, 1e300)); },
		[&] { State.Server_ChangeGuideLinesSnapMode(Random.RandHelper(2) == 0); },
	};
	int32 NumHolograms = 0;
	for (UClass* Recipe : Recipes)
	{
		Gun.Server_GotoBuildState(Recipe);
		// The request to change the recipe has to arrive before inputs are sent, or they would go
		// to the previous hologram.
		ASSERT_TRUE(AdvanceUntil([&] { return Builder.ServerGun().GetBuildState()->GetActiveRecipe() == Recipe; }, 2)) << TCHAR_TO_UTF8(*Recipe->GetName());
		if (Builder.ServerHologram())
		{
			++NumHolograms;
			// Drops the modes of the previous recipe and keeps the two fixed entries, before those
			// of this hologram are added.
			Modes.SetNum(2);
			Builder.ServerHologram()->GetSupportedBuildModes(Modes);
			for (int32 Step = 0; Step < 12; ++Step)
			{
				Inputs[Random.RandHelper(UE_ARRAY_COUNT(Inputs))]();
				Advance(0.2, 0.1f);
			}
		}
	}
	// Recipes without a hologram are skipped above, so this makes sure that the loop has really
	// tried a good number of them.
	EXPECT_GT(NumHolograms, 50);
	// Building takes a construct request, and none was sent. The temporary actors of the slab
	// under the aim are the only buildings allowed here.
	for (TActorIterator<AKRBuildable> It(Server); It; ++It)
	{
		EXPECT_TRUE(It->GetIsLightweightTemporary()) << "The server never builds from a build step.";
	}
}
