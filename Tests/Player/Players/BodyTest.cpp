/*
 * Follows a player's body through its life: joining, dying, respawning, being revived, being left
 * behind, falling out of the world and returning after a restart, with the question of where the
 * items are at each point. It then covers what the body suffers and who perceives it, and ends
 * with the store of entries that expire. The usual path is to give known belongings, cause a loss,
 * respawn, and count the same items in bodies, crates and the player state. Several cases run over
 * a simulated bad line or with random actions, because the order in which messages arrive decides
 * whether items or control get lost. Names find the players again after a restart, when the old
 * pointers are no longer valid.
 */
#include "PlayersFixture.h"
#include "PlayersTypes.h"

#include "Builders.h"
#include "Buildables/KRBuildableTradingPost.h"
#include "Buildings.h"
#include "Character/KRDeathMarker.h"
#include "Character/KRHealthComponent.h"
#include "Character/KRUseState_Revive.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/WidgetComponent.h"
#include "Creature/KRCreatureController.h"
#include "Engine/DamageEvents.h"
#include "Engine/Texture2D.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Equipment/KRResourceScanner.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Keys.h"
#include "KRGameInstance.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Player/KRLocalPersistenceStore.h"
#include "Player/KRPlayerStartTradingPost.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "UI/KRHUD.h"
#include "UI/KRPlayerNameTagWidget.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "World/KRWaterVolume.h"
#include "SeedOf.h"
#include "SetValue.h"

// A player's body: getting it, losing it, and what becomes of its items.

namespace
{
	using EKeep = EPlayerKeepInventoryMode;

	class Body : public FPlayersFixture
	{
	public:
		// The conditions of the line are global, and a test that stops at an ASSERT leaves them
		// set. Resetting them here keeps them out of the next test.
		virtual ~Body() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

		UClass* const Ore = LoadContentClass(TEXT("Items/Desc_TinOre"));
		UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
		UClass* const Pitchblende = LoadContentClass(TEXT("Items/Desc_Pitchblende"));
		UClass* const Lantern = LoadContentClass(TEXT("Items/Desc_Lantern"));
		UClass* const Apron = LoadContentClass(TEXT("Character/Desc_LeadApron"));
		UClass* const Filter = LoadContentClass(TEXT("Character/Desc_ClayFilter"));

		static AKRPlayerController* PlayerOf(FTestWorld& Client) { return CastChecked<AKRPlayerController>(Client.GetPlayer()); }
		// Null if the controller has no body or possesses something else, such as a vehicle.
		static AKRCharacterPlayer* BodyOf(const AController* Controller) { return Controller->GetPawn<AKRCharacterPlayer>(); }
		static AKRPlayerController* ServerPlayer(FTestWorld& Server, const TCHAR* Name) { return StateOf(Server, Name)->GetOwningController(); }
		static float HealthOf(const AKRCharacterPlayer* Character) { return Character->GetHealthComponent()->GetCurrentHealth(); }
		static void Hurt(AKRCharacterPlayer* Character, float Damage) { Character->TakeDamage(Damage, FDamageEvent(), nullptr, nullptr); }

		static AKRPlayerController* Join(FTestWorld& World, const TCHAR* Name)
		{
			return CastChecked<AKRPlayerController>(World.Join(FString(TEXT("?Name=")) + Name));
		}

		void Respawn(AKRPlayerController* Player)
		{
			// The two calls are made together so that no key or timer is needed, and the wait then
			// covers the rest. A failed ASSERT leaves only this helper, so the calling test goes
			// on.
			Player->StartRespawn();
			Player->Server_Respawn();
			ASSERT_TRUE(AdvanceUntil([Player] { return !Player->IsRespawning(); }, 1.0));
		}

		/** Counts the items of a class in all inventories of the actors of a class. */
		template<class T> static int32 CountIn(UWorld* World, UClass* Item)
		{
			int32 Num = 0;
			for (TActorIterator<T> It(World); It; ++It)
			{
				for (const UKRInventoryComponent* Inventory : TInlineComponentArray<UKRInventoryComponent*>(*It))
				{
					Num += Inventory->GetNumItems(Item);
				}
			}
			return Num;
		}

		/** Counts the items of a class in bodies and crates, and among those that players are yet to get back. */
		static int32 CountEverywhere(UWorld* World, UClass* Item)
		{
			int32 Num = CountIn<AKRCharacterPlayer>(World, Item) + CountIn<AKRCrate>(World, Item);
			// Items from the upload inventory may have moved on to the central storage, so they
			// have to be counted there as well.
			Num += AKRCentralStorageSubsystem::Get(World)->GetNumItemsFromCentralStorage(Item);
			for (TActorIterator<AKRPlayerState> It(World); It; ++It)
			{
				const FInventoryToRespawnWith& Kept = It->GetInventoryToRespawnWith();
				// This is a copy, because the pending and the equipment stacks are appended and
				// the player's own data must not change.
				TArray<FInventoryStack> Stacks = Kept.mInventoryStacks;
				Stacks.Append(Kept.mCentralStoragePendingInventoryStacks);
				for (const auto& Pair : Kept.mEquipmentPairs)
				{
					Stacks.Append(Pair.Value.Stacks);
				}
				for (const FInventoryStack& Stack : Stacks)
				{
					Num += Stack.Item.ItemClass == Item ? Stack.NumItems : 0;
				}
			}
			return Num;
		}

		void GiveBelongings(AKRCharacterPlayer* Character) const
		{
			// The slots and amounts are fixed, as the tests look for slots 17, 0 and 2 again and
			// rely on 7 ore, 3 clay and 1 lantern. The slots must be free and must exist.
			Character->GetInventory()->AddStackToIndex(17, FInventoryStack(7, Ore));
			Character->GetUploadInventory()->AddStackToIndex(0, FInventoryStack(3, Clay));
			Character->GetEquipmentSlot(EEquipmentSlot::ES_ARMS)->AddStackToIndex(2, FInventoryStack(1, Lantern));
		}

		static AKRCharacterPlayer* FindBody(UWorld* World, const TCHAR* Name)
		{
			// The name comes from the body itself and not from a controller, so a body whose
			// player has left is found too.
			for (TActorIterator<AKRCharacterPlayer> It(World); It; ++It)
			{
				if (It->GetActorRepresentationText().ToString() == Name)
				{
					return *It;
				}
			}
			return nullptr;
		}
	};
}

TEST_F(Body, TheRuleOfThePlayerDecidesWhatHeKeeps)
{
	// Pitchblende is kept only if everything is kept and both the apron and the filter were there
	// at death. The third and fourth cases lack one of the two.
	const struct
	{
		EKeep Mode;
		bool bHasApron, bHasFilter;
		bool bKeepsLantern, bKeepsItems, bKeepsPitchblende;
	} Cases[] = {
		{ EKeep::Keep_Nothing, true, true, false, false, false },
		{ EKeep::Keep_Equipment, true, true, true, false, false },
		{ EKeep::Keep_Everything, false, true, true, true, false },
		{ EKeep::Keep_Everything, true, false, true, true, false },
		{ EKeep::Keep_Everything, true, true, true, true, true },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		FTestWorld& World = Open();
		AKRPlayerController* Ada = Join(World, TEXT("Ada"));
		StateOf(Ada)->SetKeepInventory(Case.Mode);
		GiveBelongings(BodyOf(Ada));
		BodyOf(Ada)->GetInventory()->AddStackToIndex(3, FInventoryStack(2, Pitchblende));
		if (Case.bHasApron)
		{
			BodyOf(Ada)->GetEquipmentSlot(EEquipmentSlot::ES_BODY)->AddStack(FInventoryStack(1, Apron));
		}
		if (Case.bHasFilter)
		{
			BodyOf(Ada)->GetInventory()->AddStackToIndex(9, FInventoryStack(1, Filter));
		}

		Ada->Suicide();
		// The crate appears with the respawn and not with the death, since a revived player would
		// still need the items.
		EXPECT_EQ(CountActors<AKRCrate>(World), 0) << "somebody may still revive her";
		Respawn(Ada);

		AKRCharacterPlayer* New = BodyOf(Ada);
		EXPECT_EQ(New->GetEquipmentSlot(EEquipmentSlot::ES_ARMS)->IsSomethingOnIndex(2), Case.bKeepsLantern);
		EXPECT_EQ(New->GetInventory()->IsSomethingOnIndex(17), Case.bKeepsItems);
		EXPECT_EQ(New->GetUploadInventory()->IsSomethingOnIndex(0), Case.bKeepsItems);
		EXPECT_EQ(New->GetInventory()->IsSomethingOnIndex(3), Case.bKeepsPitchblende);
		EXPECT_EQ(CountIn<AKRCrate>(World, Lantern), Case.bKeepsLantern ? 0 : 1);
		// The 7 ore and 3 clay share one fate, so the crate holds either all 10 or none.
		EXPECT_EQ(CountIn<AKRCrate>(World, Ore) + CountIn<AKRCrate>(World, Clay), Case.bKeepsItems ? 0 : 10);
		EXPECT_EQ(CountIn<AKRCrate>(World, Pitchblende), Case.bKeepsPitchblende ? 0 : 2);
		// One crate takes whatever is lost. If only the pitchblende is lost, it still needs one,
		// and if nothing is lost there must be none.
		EXPECT_EQ(CountActors<AKRCrate>(World), Case.bKeepsPitchblende ? 0 : 1);
		// What was set aside for the new body has to be cleared when it is handed over, or it
		// could be given out again.
		EXPECT_FALSE(StateOf(Ada)->GetInventoryToRespawnWith().HasItems());
		EXPECT_EQ(CountActors<AKRCharacterPlayer>(World), 1);
		EXPECT_EQ(CountActors<AKRBuildGun>(World), 1);
		// The proxy has to move from the old body to the new one.
		EXPECT_EQ(Ada->GetLightweightBuildableRepProxy()->GetAttachParentActor(), New);
		CloseWorld(World);
	}
}

TEST_F(Body, WhoeverDiesWakesUpOnTheDeckOfTheHub)
{
	FTestWorld* World = &Open();
	const FVector Place(20000, -30000, 5000); // Whoever misses the deck falls to his death.
	// Looks up the player and the world anew on each call. World is captured by reference and
	// points to another world after a restart.
	const auto FindDistance = [&]
	{
		AKRPlayerController* const Ada = ServerPlayer(*World, TEXT("Ada"));
		Respawn(Ada);
		return FVector::Dist(BodyOf(Ada)->GetActorLocation(), Place);
	};
	Join(*World, TEXT("Ada"));
	EXPECT_GT(FindDistance(), 10000.0);
	SpawnBuilding(*World, TEXT("Tutorial/Build_Hub"), Place);
	EXPECT_LT(FindDistance(), 700.0);
	// The second load starts from a save that was itself made after a load. The start on the deck
	// must be neither lost nor doubled on the way.
	for (int32 Load = 0; Load < 2; ++Load)
	{
		World = &Restart(*World);
		EXPECT_EQ(CountActors<AKRPlayerStartTradingPost>(*World), 1);
		Join(*World, TEXT("Ada"));
		EXPECT_LT(FindDistance(), 700.0);
	}
	IKRDismantleInterface::Execute_Dismantle(FindActor<AKRBuildableTradingPost>(*World));
	EXPECT_GT(FindDistance(), 10000.0) << "The deck carries nobody while it dissolves.";
}

TEST_F(Body, AKeptStackWithoutItsSlotGoesIntoTheInventoryAndThenIntoACrate)
{
	FTestWorld& World = Open();
	AKRPlayerController* Ada = Join(World, TEXT("Ada"));
	StateOf(Ada)->SetKeepInventory(EKeep::Keep_Everything);
	UKRInventoryComponent* Old = BodyOf(Ada)->GetInventory();
	const int32 NumSlots = Old->GetSizeLinear();
	Old->Resize(NumSlots + 3);
	// There are three slots more than a new body has, and each gets a lantern.
	Old->AddStack(FInventoryStack(NumSlots + 3, Lantern));
	Old->RemoveAllFromIndex(4);

	Respawn(Ada);
	// Slot 4 was emptied, so NumSlots + 2 lanterns remain. Those in normal slots return to their
	// places, one of the three from the extra slots fills slot 4, and the other two go into the
	// crate.
	EXPECT_EQ(BodyOf(Ada)->GetInventory()->GetNumItems(Lantern), NumSlots);
	EXPECT_EQ(CountIn<AKRCrate>(World, Lantern), 2);
}

TEST_F(Body, TheCrateLandsOnTheLastDryGround)
{
	FTestWorld& World = Open();
	AKRPlayerController* Ada = Join(World, TEXT("Ada"));
	GiveBelongings(BodyOf(Ada));
	const FVector Bank(-20000, -40000, 100), Pond(-10000, -40000, 100);
	World->SpawnActor<AKRWaterVolume>(AKRWaterVolume::StaticClass(), FTransform(FQuat::Identity, Pond, FVector(5, 5, 2)));
	// The pond comes after the bank, so that the latest place on the ground is a wet one and must
	// be passed over. The pause in each place gives the body time to note where it stands.
	for (const FVector& Place : { Bank, Pond })
	{
		BodyOf(Ada)->SetActorLocation(Place);
		Advance(1.2);
	}
	// Here the crate cannot simply land below the body, so the noted place has to be used.
	BodyOf(Ada)->SetActorLocation(FVector(900000, 0, 100)); // There is no ground here.
	Respawn(Ada);

	const AKRCrate* Crate = FindActor<AKRCrate>(World);
	ASSERT_TRUE(Crate);
	EXPECT_EQ(Crate->GetCrateType(), EKRCrateType::CT_DeathCrate);
	EXPECT_LT(FVector::Dist2D(Crate->GetActorLocation(), Bank), 200.0);
}

TEST_F(Body, ANewBodyIsFrozenUntilTheClientReportsAndThenProtectedForFiveSeconds)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	AKRPlayerController* Ada = ServerPlayer(Server, TEXT("Ada"));
	PlayerOf(Client)->Suicide();
	ASSERT_TRUE(AdvanceUntil([&] { return PlayerOf(Client)->NeedRespawn(); }, 2.0));
	EXPECT_TRUE(PlayerOf(Client)->IsMoveInputIgnored());

	// Holds the respawn back long enough for the new body to be seen while it is still frozen.
	SetConsoleVariable(TEXT("KRPlayerController.DebugStallPlayerRespawn"), TEXT("1"));
	PlayerOf(Client)->StartRespawn();
	Advance(0.8);
	ASSERT_TRUE(Ada->IsRespawning() && BodyOf(Ada) && BodyOf(PlayerOf(Client)));
	// The body must be frozen on both machines, as either of them could otherwise let it fall
	// before the world around it is ready.
	EXPECT_EQ(BodyOf(Ada)->GetCharacterMovement()->MovementMode, MOVE_None);
	EXPECT_EQ(BodyOf(PlayerOf(Client))->GetCharacterMovement()->MovementMode, MOVE_None);

	Advance(2);
	EXPECT_FALSE(Ada->IsRespawning() || PlayerOf(Client)->IsRespawning() || PlayerOf(Client)->IsMoveInputIgnored());
	EXPECT_TRUE(BodyOf(PlayerOf(Client))->GetCharacterMovement()->IsMovingOnGround());
	Hurt(BodyOf(Ada), 10.f);
	// A new body starts with 30. This hit comes 2.8 seconds after the start of the respawn and is
	// swallowed, while the one below comes after 5.3 seconds and counts.
	EXPECT_FLOAT_EQ(HealthOf(BodyOf(Ada)), 30.f);
	Advance(2.5);
	Hurt(BodyOf(Ada), 10.f);
	EXPECT_FLOAT_EQ(HealthOf(BodyOf(Ada)), 20.f);

	Advance(2.8);
	// Health must not grow 2.8 seconds after the hit. One second later it has to.
	EXPECT_FLOAT_EQ(HealthOf(BodyOf(Ada)), 20.f);
	Advance(1);
	EXPECT_GT(HealthOf(BodyOf(Ada)), 20.5f) << "health grows back three seconds after a hit";
}

TEST_F(Body, ANewBodyObeysItsPlayerAlsoIfItReachesHimBeforeTheOldOneHasGone)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	AKRPlayerController* const Ada = ServerPlayer(Server, TEXT("Ada"));
	const FTestKeys Keys(*this, Client.GetPlayer());
	// Eighty rounds, each with another length of message and another seed.
	for (int32 Length = 5; Length <= 400; Length += 5)
	{
		SCOPED_TRACE(Length);
		// The message decides what of the two bodies shares a packet with the restart, and the line which of the packets are late.
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.04, .Loss = 0.3, .Seed = SeedOf(Length) });
		Ada->ClientMessage(FString::ChrN(Length, TEXT('x')));
		// The server starts the respawn itself, so the client learns of it from what the line lets
		// through.
		Ada->StartRespawn();
		Ada->Server_Respawn();
		ASSERT_TRUE(AdvanceUntil([Ada] { return !Ada->IsRespawning(); }, 10.0));
		// The line is made good again before the walk, so that a body that stands still is due to
		// lost control and not to lost packets.
		NetSockets::SetLocalConditions({});
		Advance(0.5);

		const FVector Start = BodyOf(Ada)->GetActorLocation();
		Keys.Press(EKeys::W);
		Advance(0.5);
		Keys.Release(EKeys::W);
		// Measured on the server: the client must steer the new body, and the server must accept
		// its moves.
		EXPECT_GT(FVector::Dist2D(BodyOf(Ada)->GetActorLocation(), Start), 100.0);
		const UKRActorRepresentation* const OwnMarker =
			AKRActorRepresentationManager::Get(Client.Get())->FindActorRepresentation(Client.GetPlayer()->GetPawn());
		EXPECT_TRUE(OwnMarker && !OwnMarker->GetShouldShowInCompass()) << "He has himself in his compass.";
	}
}

TEST_F(Body, ThreeClientsThatJoinAtOnceEachWaitForTheWorldAroundThem)
{
	FTestWorld& Server = OpenWorld(TEXT("/PlayerTests/FarStart"));
	Server->bIsLevelStreamingFrozen = true;
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.03, .Loss = 0.1, .Seed = SeedOf(1) });
	TArray<FTestWorld*> Clients;
	for (const TCHAR* Name : { TEXT("?Name=Ada"), TEXT("?Name=Bo"), TEXT("?Name=Cy") })
	{
		// With a wait of 0.0 the call does not stay until the client is in, so all three join at
		// the same time.
		Clients.Add(&OpenClient(Server, Name, {}, 0.0));
	}

	// A client's own streaming is held from the frame in which its world appears until its turn comes.
	TArray<FTestWorld*> Held = Clients;
	const auto CountPlayersWhoAreIn = [&]
	{
		int32 NumIn = 0;
		for (FTestWorld* Client : Clients)
		{
			if (UWorld* const World = Client->Get())
			{
				// Set again on each poll, because the world of a client may not exist yet or may
				// have been replaced since the last one.
				World->bIsLevelStreamingFrozen = Held.Contains(Client);
			}
			if (Client->GetPlayer() && !PlayerOf(*Client)->IsRespawning())
			{
				// Whoever is let in must have a body and the rock from the streamed level, on his
				// own machine.
				EXPECT_TRUE(BodyOf(PlayerOf(*Client)) && FindActor<AActor>(*Client, TEXT("Rock")));
				++NumIn;
			}
		}
		return NumIn;
	};
	EXPECT_FALSE(AdvanceUntil([&] { return CountPlayersWhoAreIn() > 0; }, 5.0)) << "the server has not streamed the start in";
	Server->bIsLevelStreamingFrozen = false;
	for (int32 NumIn = 0; NumIn < Clients.Num(); ++NumIn)
	{
		// Two seconds without a newcomer show that the server's streaming is not enough for the
		// clients that are still held.
		EXPECT_FALSE(AdvanceUntil([&] { return CountPlayersWhoAreIn() > NumIn; }, 2.0)) << "a client came in before its own world";
		// Releases the last client in the list, so the order is Cy, Bo, Ada. With each release
		// exactly one more player may come in.
		Held.Pop();
		EXPECT_TRUE(AdvanceUntil([&] { return CountPlayersWhoAreIn() == NumIn + 1; }, 10.0));
	}
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(Server), 3);
}

TEST_F(Body, AReviveTakesFiveUnbrokenSeconds)
{
	FTestWorld& Server = Open();
	FTestWorld& AdaClient = Connect(Server, TEXT("Ada"));
	FTestWorld& BoClient = Connect(Server, TEXT("Bo"));
	AKRCharacterPlayer* Ada = BodyOf(ServerPlayer(Server, TEXT("Ada")));
	BodyOf(ServerPlayer(Server, TEXT("Bo")))
		->TeleportTo(Ada->GetActorLocation() + FVector(0, 5000, 0), FRotator::ZeroRotator); // His own gaze shall not end a use.
	Hurt(Ada, 1000.f);
	Advance(0.5);

	// A use runs on the user's machine and on the server.
	FUseState Use;
	Use.SetUseState(UKRUseState_ReviveValid::StaticClass());
	// Makes the same call in both worlds with the bodies of that world, which are found by name
	// since each machine has its own objects.
	const auto OnBothMachines = [&](void (*Call)(UObject*, AKRCharacterPlayer*, const FUseState&))
	{
		for (FTestWorld* World : { &BoClient, &Server })
		{
			Call(FindBody(*World, TEXT("Ada")), FindBody(*World, TEXT("Bo")), Use);
		}
	};
	OnBothMachines(&IKRUseableInterface::Execute_OnUse);
	Advance(4.8);
	// 4.8 of 5 seconds are 0.96 of the whole.
	EXPECT_GT(BodyOf(PlayerOf(AdaClient))->GetReviveProgress(), 0.9f);
	// Stopping just before the end must lose all of the progress. Ada stays down, and the second
	// use has to take the full time again.
	OnBothMachines(&IKRUseableInterface::Execute_OnUseStop);
	Advance(1);
	EXPECT_FALSE(Ada->IsAliveAndWell());
	EXPECT_EQ(BodyOf(PlayerOf(AdaClient))->GetReviveProgress(), 0.f);

	OnBothMachines(&IKRUseableInterface::Execute_OnUse);
	Advance(5.5);
	// A revived body gets the same 30 as a new one.
	EXPECT_FLOAT_EQ(HealthOf(Ada), 30.f);
	EXPECT_FALSE(Ada->IsRagdolled() || PlayerOf(AdaClient)->NeedRespawn() || PlayerOf(AdaClient)->IsMoveInputIgnored());
}

TEST_F(Body, ABodyThatIsLeftBehindShowsAsOfflineAndDropsEverythingWhenItDies)
{
	FTestWorld& Server = Open();
	// Ada joins without a client of her own, and Bo's client is there to show how others see her.
	AKRPlayerController* Player = Join(Server, TEXT("Ada"));
	AKRCharacterPlayer* Ada = BodyOf(Player);
	GiveBelongings(Ada);
	FTestWorld& Client = Connect(Server, TEXT("Bo"));
	const auto* NameTag = CastChecked<UKRPlayerNameTagWidget>(FindBody(Client, TEXT("Ada"))->GetPlayerNameWidgetComponent()->GetWidget());
	const UKRActorRepresentation* Representation = AKRActorRepresentationManager::Get(Server.Get())->FindActorRepresentation(Ada);
	EXPECT_TRUE(NameTag->mIsPlayerOnline && IKRRadiationInterface::Execute_CanReceiveRadiation(Ada));
	EXPECT_FALSE(BodyOf(PlayerOf(Client))->GetPlayerNameWidgetComponent()->IsVisible());
	EXPECT_EQ(Representation->GetRepresentationTexture()->GetName(), TEXT("Icon_Player"));

	// Her god mode must not protect the body that she leaves behind, as the hit further down still
	// has to kill it.
	StateOf(Player)->SetGodMode(true);
	Server.Leave(Player);
	Advance(1);
	EXPECT_FALSE(NameTag->mIsPlayerOnline || IKRRadiationInterface::Execute_CanReceiveRadiation(Ada));
	EXPECT_EQ(NameTag->mPlayerName, TEXT("Ada"));
	EXPECT_EQ(Representation->GetRepresentationTexture()->GetName(), TEXT("Icon_PlayerAway"));
	// Without a player there is no live source for her looks, so the body needs its own copy.
	EXPECT_TRUE(Ada->GetCachedPlayerCustomizationData().HelmetCustomizationDesc);

	Hurt(Ada, 1000.f);
	EXPECT_EQ(Representation->GetRepresentationTexture()->GetName(), TEXT("Icon_PlayerDead"));
	// The crate comes with the death itself, since nobody is there to respawn: 1 lantern and 7 ore
	// make 8.
	EXPECT_EQ(CountIn<AKRCrate>(Server, Lantern) + CountIn<AKRCrate>(Server, Ore), 8);

	BodyOf(ServerPlayer(Server, TEXT("Bo")))->Server_RevivePlayer(Ada);
	// The wait is long enough for a removal that was planned at her death to take place, if the
	// revival did not cancel it. The coarse steps keep the test short.
	Advance(70, 0.25f);
	EXPECT_EQ(FindBody(Server, TEXT("Ada")), Ada) << "a revived body is not removed";
}

TEST_F(Body, WhoeverHasLeftTheGameHidesNothingFromOthersUntilHeDies)
{
	FTestWorld& Server = Open();
	const AKRBuildable* const Smelter = SpawnBuilding(Server, TEXT("Machines/Build_Smelter"), FVector(1500, 1500, 0));
	const FBox Bounds = Smelter->GetComponentsBoundingBox();
	// The middle of the smelter's side that faces negative X, at floor height.
	const FVector Front(Bounds.Min.X, Bounds.GetCenter().Y, 0);
	AKRPlayerController* const Player = Join(Server, TEXT("Ada"));
	AKRCharacterPlayer* const Ada = BodyOf(Player);
	// Ada stands between Bo and the smelter, so his gaze to it has to pass through her.
	FWalkerFixture::Place(Ada, Front - FVector(60, 0, 0));
	Server.Leave(Player);

	const FTestBuilder Bo(*this, Server, Connect(Server, TEXT("Bo")), Front - FVector(400, 0, 0));
	Bo.Character->UnequipBuildGun();
	for (const double Distance : { 80.0, 100.0, 150.0, 200.0 })
	{
		// Place is given a point on the floor, and the actor's location is 98 above it. Both
		// copies of Bo are moved so that the server and his client agree.
		FWalkerFixture::Place(Bo.ServerCharacter, Ada->GetActorLocation() - FVector(Distance, 0, 98));
		FWalkerFixture::Place(Bo.Character, Ada->GetActorLocation() - FVector(Distance, 0, 98));
		// The two heights send the gaze through different parts of her body.
		for (const double Height : { 50.0, 110.0 })
		{
			SCOPED_TRACE(testing::Message() << "from " << Distance << " at " << Height);
			Bo.LookAt(Front + FVector(0, 0, Height));
			EXPECT_EQ(Bo.ServerCharacter->GetBestUsableActor(), Smelter);
		}
	}
	Bo.Keys.Tap(EKeys::X);
	ASSERT_TRUE(AdvanceUntil([&] { return Bo.Gun().IsInState(EBuildGunState::BGS_DISMANTLE); }, 5.0));
	Advance(0.5);
	const AActor* const Seen = FindBuildableAt(Bo.World, Smelter->GetActorLocation());
	// The dismantling of the build gun must ignore her as well. It works on the client's world, so
	// the client's copy of the smelter is looked up first.
	EXPECT_EQ(CastChecked<UKRBuildGunStateDismantle>(Bo.Gun().GetCurrentState())->GetSelectedActor(), Seen);
	Bo.Keys.Tap(EKeys::X);

	Hurt(Ada, 1000.f);
	Advance(3.0);
	Bo.LookAt(Ada->GetMesh3P()->GetBoneLocation(TEXT("Pelvis")));
	// Once dead she has to be found again, or nobody could use her body.
	EXPECT_EQ(Bo.ServerCharacter->GetBestUsableActor(), Ada);
}

TEST_F(Body, AfterARestartTheLivingHaveTheirBodiesAndTheDeadTheirCrates)
{
	FTestWorld& World = Open();
	AKRPlayerController* Ada = Join(World, TEXT("Ada"));
	AKRPlayerController* Bo = Join(World, TEXT("Bo"));
	GiveBelongings(BodyOf(Ada));
	GiveBelongings(BodyOf(Bo));
	Hurt(BodyOf(Ada), 35.f);
	BodyOf(Ada)->SetActorLocationAndRotation(FVector(3000, 500, 98), FRotator(20, 70, 5));
	// Bo is dead and has not respawned when the world is saved, so his items exist only in his
	// body and his state at that point.
	Bo->Suicide();

	FTestWorld& Loaded = Restart(World);
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(Loaded), 1);
	EXPECT_EQ(CountActors<AKRBuildGun>(Loaded), 1);
	// These 7 are Bo's. Ada's ore is still in her body.
	EXPECT_EQ(CountIn<AKRCrate>(Loaded, Ore), 7);

	AKRCharacterPlayer* Returned = BodyOf(Loaded.Join(TEXT("?Name=Ada")));
	EXPECT_LT(FVector::Dist2D(Returned->GetActorLocation(), FVector(3000, 500, 0)), 1.0);
	// Only the yaw is kept: a pitch of 20 and a roll of 5 would leave her standing askew.
	EXPECT_TRUE(Returned->GetActorRotation().Equals(FRotator(0, 70, 0), 0.1));
	// 35 of 100 were lost before the restart, and the load must not heal her.
	EXPECT_FLOAT_EQ(HealthOf(Returned), 65.f);
	EXPECT_EQ(Returned->GetInventory()->GetStackFromIndex(17).NumItems, 7);
	EXPECT_TRUE(Returned->GetEquipmentInSlot(EEquipmentSlot::ES_ARMS)->IsEquipped() && Returned->GetResourceScanner()->IsEquipped());
	// Bo has set no rule of his own, and his lantern is back in its slot although his ore went
	// into the crate.
	EXPECT_TRUE(BodyOf(Loaded.Join(TEXT("?Name=Bo")))->GetEquipmentSlot(EEquipmentSlot::ES_ARMS)->IsSomethingOnIndex(2));
}

TEST_F(Body, ALoadedBodyKeepsItsSlotsAndGetsThoseThatAreUnlockedLater)
{
	const auto UnlockSlots = [](UWorld* World, int32 Num)
	{
		AKRUnlockSubsystem* Unlocks = AKRUnlockSubsystem::Get(World);
		Unlocks->UnlockInventorySlots(Num);
		Unlocks->UnlockArmEquipmentSlots(Num);
		Unlocks->UnlockCentralStorageUploadSlots(Num);
	};
	const auto SlotsOf = [](const AKRCharacterPlayer* Character)
	{
		// The three sizes are compared as one value, so a single inventory that stayed behind is
		// enough to fail.
		return std::vector{ Character->GetInventory()->GetSizeLinear(), Character->GetEquipmentSlot(EEquipmentSlot::ES_ARMS)->GetSizeLinear(),
			Character->GetUploadInventory()->GetSizeLinear() };
	};
	FTestWorld& World = Open();
	const AKRCharacterPlayer* Ada = BodyOf(Join(World, TEXT("Ada")));
	UnlockSlots(World.Get(), 1);
	const std::vector<int32> Saved = SlotsOf(Ada);

	FTestWorld& Loaded = Restart(World);
	Ada = FindActor<AKRCharacterPlayer>(Loaded.Get()); // Its player is still away.
	EXPECT_EQ(SlotsOf(Ada), Saved);
	UnlockSlots(Loaded.Get(), 4);
	// Bo's body is new and shows the sizes that a body gets after the unlocking. Ada's loaded body
	// must have grown to the same.
	const std::vector<int32> Grown = SlotsOf(BodyOf(Join(Loaded, TEXT("Bo"))));
	// Without this the test would also pass if the unlocking did nothing.
	EXPECT_NE(Grown, Saved);
	EXPECT_EQ(SlotsOf(Ada), Grown);

	EXPECT_EQ(SlotsOf(BodyOf(Join(Restart(Loaded), TEXT("Ada")))), Grown);
}

TEST_F(Body, RequestsAtTheWrongMomentChangeNothing)
{
	FTestWorld& Server = Open();
	AKRPlayerController* Client = PlayerOf(Connect(Server, TEXT("Ada")));
	AKRPlayerController* Ada = ServerPlayer(Server, TEXT("Ada"));
	AKRCharacterPlayer* First = BodyOf(Ada);
	GiveBelongings(First);

	// She is alive and not respawning, so none of these steps of a respawn may begin or end one.
	Client->Server_Respawn();
	Client->Server_FinishRespawn();
	Client->Server_ClientDoneRespawning();
	// Gifts are refused outside creative mode, so only the 7 ore from before are in the inventory.
	// A null class counts the items of all classes.
	Client->Server_GiveItemStacks(Ore, MAX_int32);
	Client->Server_GiveItemSingle(Ore, 5);
	BodyOf(Client)->Server_RevivePlayer(nullptr);
	Advance(0.5);
	EXPECT_FALSE(Ada->IsRespawning());
	EXPECT_EQ(First->GetInventory()->GetNumItems(nullptr), 7);

	Client->Server_Suicide();
	// A dead player may not revive herself.
	BodyOf(Client)->Server_RevivePlayer(BodyOf(Client));
	Advance(0.5);
	EXPECT_FALSE(First->IsAliveAndWell());

	Client->Server_StartRespawn();
	// The respawn has only been started, so it can be neither finished nor broken off by another
	// death. Her belongings must still be waiting in the player state.
	Client->Server_FinishRespawn();
	Client->Server_Suicide();
	Advance(0.5);
	EXPECT_TRUE(Ada->IsRespawning() && StateOf(Ada)->GetInventoryToRespawnWith().HasItems());

	Client->Server_Respawn();
	Client->Server_StartRespawn();
	// The repeated requests must not make a second body or hand out the lantern twice.
	Client->Server_Respawn();
	Advance(1);
	EXPECT_FALSE(Ada->IsRespawning());
	EXPECT_EQ(CountIn<AKRCharacterPlayer>(Server, Lantern), 1);
	EXPECT_EQ(CountActors<AKRCharacterPlayer>(Server), 1);

	AKRGameState::Get(Server.Get())->SetCreativeModeEnabled();
	// Creative mode allows gifts, but a negative amount and a missing class still have to be
	// dropped.
	Client->Server_GiveItemSingle(Clay, -5);
	Client->Server_GiveItemStacks(nullptr, 1);
	Client->Server_GiveItemStacks(Lantern, MAX_int32);
	Advance(0.5);
	// The greatest int32 must neither overflow nor hang. It fills the inventory, with one lantern
	// in each slot.
	EXPECT_EQ(BodyOf(Ada)->GetInventory()->GetNumItems(nullptr), BodyOf(Ada)->GetInventory()->GetSizeLinear());
}

TEST_F(Body, WhoFallsOutOfTheWorldRespawnsAndFindsHisBelongingsWhereHeLastStood)
{
	FTestWorld& Server = Open();
	AKRPlayerController* const Client = PlayerOf(Connect(Server, TEXT("Ada")));
	AKRPlayerController* const Absent = Join(Server, TEXT("Bo"));
	const FVector Edge(20000, 30000, 100);
	for (AKRPlayerController* const Player : { ServerPlayer(Server, TEXT("Ada")), Absent })
	{
		GiveBelongings(BodyOf(Player));
		BodyOf(Player)->TeleportTo(Edge, FRotator::ZeroRotator);
	}
	// Gives both bodies the time to note the edge as the place where they last stood.
	Advance(2.5);
	// The bodies are remembered now, because Bo's can no longer be reached through his controller
	// once he has left.
	AKRCharacterPlayer* const Bodies[] = { BodyOf(ServerPlayer(Server, TEXT("Ada"))), BodyOf(Absent) };
	Server.Leave(Absent);
	for (AKRCharacterPlayer* const Fallen : Bodies)
	{
		Fallen->SetActorLocation(Edge - FVector(0, 0, 8000));
	}
	ASSERT_TRUE(AdvanceUntil([&] { return !Bodies[0]->IsAliveAndWell() && !Bodies[1]->IsAliveAndWell(); }, 10));
	Advance(2);
	// The respawn is asked for on Ada's client. Bo's body has no player and only drops its items.
	Respawn(Client);
	Advance(1);
	const AKRPlayerController* const Ada = ServerPlayer(Server, TEXT("Ada"));
	EXPECT_TRUE(BodyOf(Ada) != Bodies[0] && BodyOf(Ada)->IsAliveAndWell() && BodyOf(Ada)->GetActorLocation().Z > 0);
	// Both bodies had 7 ore, so the abandoned one must have lost nothing on its way down.
	EXPECT_EQ(CountIn<AKRCrate>(Server, Ore), 14);
	for (TActorIterator<AKRCrate> It(Server); It; ++It)
	{
		// The crates belong at the edge and not 8000 units lower, where nobody could fetch them.
		EXPECT_LT(FVector::Dist(It->GetActorLocation(), Edge), 400);
	}
}

TEST_F(Body, WhoeverFallsOutOfTheWorldFromAVehicleFindsHisBelongingsOnTheGroundBelowIt)
{
	const FVector Start(-20000, 0, 0), Place(-20000, 9000, 0);
	// The first round stands on the roof of the truck and the second sits at its wheel. In neither
	// does he touch the ground there himself.
	for (const bool bDrives : { false, true })
	{
		SCOPED_TRACE(bDrives);
		FTestWorld& World = Open();
		AKRPlayerController* const Ada = Join(World, TEXT("Ada"));
		AKRCharacterPlayer* const Old = BodyOf(Ada);
		GiveBelongings(Old);
		FWalkerFixture::Place(Old, Start);
		const FTransform Parked(Place + FVector(0, 0, 50));
		auto* const Truck = World->SpawnActor<AKRWheeledVehicle>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), Parked);
		Advance(2.0);

		// He is moved up to the roof from Start, so the last ground under his own feet is far from
		// Place.
		FWalkerFixture::Place(Old, FVector(Place.X, Place.Y, Truck->GetComponentsBoundingBox().Max.Z));
		ASSERT_TRUE(!bDrives || Truck->DriverEnter(Old));
		Advance(2.0);
		ASSERT_TRUE(!bDrives || Truck->DriverLeave());
		Old->SetActorLocation(FVector(900000, 0, 100)); // There is no ground here.
		Respawn(Ada);
		const AKRCrate* const Crate = FindActor<AKRCrate>(World);
		ASSERT_TRUE(Crate);
		// The crate must lie near the truck. At Start it would be 9000 units away.
		EXPECT_LT(FVector::Dist(Crate->GetActorLocation(), Place), 600.0);
		CloseWorld(World);
	}
}

TEST_F(Body, ACrateFallsWithItsFloorAndIsNeverInsideABuilding)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	const FVector Place(1500, 1500, 0);
	// Puts her at a known place away from the block, where the crate and its floor can still be
	// seen by her client.
	BodyOf(ServerPlayer(Server, TEXT("Ada")))->TeleportTo(FVector(0, 0, 100), FRotator::ZeroRotator);
	AKRBuildable* const Floor = SpawnBuilding(Server, TEXT("Architecture/Build_SolidBlock"), Place + FVector(0, 0, 1000));
	AKRCrate* Crate = nullptr;
	AKRItemPickup_Spawnable::SpawnInventoryCrate(Server, { FInventoryStack(5, Ore) }, Place + FVector(0, 0, 1300), {}, Crate);
	Advance(3);
	// The crate was dropped at 1300 and rests on the block, well above the ground.
	ASSERT_GT(Crate->GetActorLocation().Z, 900);

	// Compares the client's copy with the server's. A crate that moves only on the server would
	// lie in the wrong place for everybody else.
	const auto ExpectAtClient = [&]
	{
		const AKRCrate* const Seen = FindActor<AKRCrate>(Client);
		ASSERT_TRUE(Seen);
		EXPECT_LT(FVector::Dist(Seen->GetActorLocation(), Crate->GetActorLocation()), 2);
	};
	ExpectAtClient();
	IKRDismantleInterface::Execute_Dismantle(Floor);
	Advance(4);
	// Without the block it has to fall on to the ground and not hang in the air.
	EXPECT_NEAR(Crate->GetActorLocation().Z, 0, 2);
	ExpectAtClient();

	SpawnBuilding(Server, TEXT("Machines/Build_Smelter"), Place);
	Advance(4);
	// The smelter was put on top of the crate, so it must have moved more than 200 units along at
	// least one axis. It also has to stay within 600, where it is still found.
	EXPECT_GT((Crate->GetActorLocation() - Place).GetAbsMax(), 200);
	EXPECT_LT(FVector::Dist(Crate->GetActorLocation(), Place), 600);
	ExpectAtClient();
}

TEST_F(Body, EveryItemExistsOnceWhateverHappensToThePlayers)
{
	const TCHAR* const Names[] = { TEXT("Ada"), TEXT("Bo") };
	for (int32 Seed = 1; Seed <= 3; ++Seed)
	{
		// The seed and the step are printed with a failure, and the same seed gives the same
		// actions again.
		FRandomStream Random(SeedOf(Seed));
		FTestWorld* Server = &Open();
		FTestWorld* Clients[2] = {};
		int32 NumGiven = 0;
		NetSockets::SetLocalConditions({ .Delay = 0.04, .Jitter = 0.04, .Loss = 0.1, .Duplicates = 0.05, .Seed = SeedOf(Seed) });
		const auto Disconnect = [&](FTestWorld*& Client)
		{
			if (Client)
			{
				// The pointer is cleared before the world closes, so a second call for the same
				// client does nothing.
				CloseWorld(*std::exchange(Client, nullptr));
			}
		};

		for (int32 Step = 0; Step < 50; ++Step)
		{
			SCOPED_TRACE(testing::Message() << "seed " << Seed << ", step " << Step);
			const int32 Who = Random.RandHelper(2);
			if (!Clients[Who])
			{
				// Half of the clients are not awaited, so that some actions meet a player who is
				// still on his way in.
				Clients[Who] = &OpenClient(*Server, FString(TEXT("?Name=")) + Names[Who], { .bWaitForBody = Random.RandHelper(2) == 0 });
			}
			AKRPlayerController* Player = ServerPlayer(*Server, Names[Who]);
			AKRCharacterPlayer* Character = BodyOf(Player);
			// Belongings are given only if all their places are free. Then none can be refused,
			// and each gift adds exactly 3 clay and 1 lantern to the sums below.
			if (Character && Character->GetInventory()->IsIndexEmpty(17) && Character->GetEquipmentSlot(EEquipmentSlot::ES_ARMS)->IsIndexEmpty(2)
				&& Character->GetUploadInventory()->IsEmpty())
			{
				GiveBelongings(Character);
				++NumGiven;
			}
			StateOf(Player)->SetKeepInventory(EKeep(Random.RandHelper(3)));

			// 0 to 2 are a suicide, 3 to 6 a respawn, 7 a revival, 8 to 10 a departure and 11 a
			// restart. A 7 without a body falls through to the departure. After a 10 the abandoned
			// body is killed as well.
			const int32 Action = Random.RandHelper(12);
			if (Action < 3)
			{
				PlayerOf(*Clients[Who])->Suicide();
			}
			else if (Action < 7)
			{
				PlayerOf(*Clients[Who])->StartRespawn();
			}
			else if (Action < 8 && Character)
			{
				// The other player's body may be missing here, so null is among the requests that
				// are tried.
				Character->Server_RevivePlayer(FindBody(*Server, Names[1 - Who]));
			}
			else if (Action < 11)
			{
				Server->Leave(Player);
				Disconnect(Clients[Who]);
				if (Action == 10 && Character)
				{
					Character->GetHealthComponent()->Kill();
				}
			}
			else
			{
				Server = &Restart(*Server);
				// The old clients belonged to the world before the restart. Whoever is drawn next
				// connects again at the top of the loop.
				Disconnect(Clients[0]);
				Disconnect(Clients[1]);
			}
			// The pause is random and may be almost nothing, so the next action can fall into the
			// middle of the last one.
			Advance(Random.FRandRange(0.f, 0.4f));
			// Counted after each step and not at the end, as a doubled and a lost item could
			// cancel each other out. After 4 gifts there must be 12 clay and 4 lanterns.
			ASSERT_EQ(CountEverywhere(*Server, Clay), 3 * NumGiven);
			ASSERT_EQ(CountEverywhere(*Server, Lantern), NumGiven);
		}
		Disconnect(Clients[0]);
		Disconnect(Clients[1]);
		CloseWorld(*Server);
	}
}

TEST_F(Body, RadiationHurtsInWholeIntervalsAndEndsHalfASecondAfterTheLastDose)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	AKRCharacterPlayer* Ada = BodyOf(ServerPlayer(Server, TEXT("Ada")));
	const struct
	{
		// The times add up over the doses. The first second costs nothing yet, 2.5 seconds in all
		// cost 4 and 3.25 seconds cost 6, so an unfinished interval is carried over to the next
		// dose.
		float Intensity, Seconds, Health;
	} Doses[] = { { 0.f, 1.f, 100.f }, { 0.f, 1.5f, 96.f }, { 0.f, 0.75f, 94.f }, { 1.f, 10.f, 84.f } };
	for (const auto& Dose : Doses)
	{
		IKRRadiationInterface::Execute_ReceiveRadiation(Ada, Dose.Intensity, Dose.Seconds, FVector(0, 5, 0), UKRDamageType::StaticClass());
		EXPECT_FLOAT_EQ(HealthOf(Ada), Dose.Health);
	}
	Advance(0.3);
	EXPECT_TRUE(BodyOf(PlayerOf(Client))->IsInRadioActiveZone());
	// The radiation points along positive Y, which is a yaw of 90, and the angle is measured from
	// where the body faces.
	EXPECT_NEAR(BodyOf(PlayerOf(Client))->GetRadiationDamageAngle(), 90.0 - Ada->GetActorRotation().Yaw, 0.1);
	Advance(0.6);
	// 0.9 seconds have passed since the last dose. After 0.3 she was still in the zone.
	EXPECT_FALSE(BodyOf(PlayerOf(Client))->IsInRadioActiveZone());
}

TEST_F(Body, NobodyIsWarnedOfTheRadiationThatHasKilledHim)
{
	FTestWorld& Server = Open();
	AKRPlayerController* const Client = PlayerOf(Connect(Server, TEXT("Ada")));
	auto* const GameUI = CreateWidget<UWarningGameUI>(Client, LoadClass<UUserWidget>(nullptr, TEXT("/PlayerTests/WarningUI.WarningUI_C")));
	// The HUD gets a widget that records whether it was told to warn.
	SetValue<TObjectPtr<UKRGameUI>>(Client->GetHUD<AKRHUD>(), TEXT("mGameUI"), GameUI);
	AKRCharacterPlayer* const Ada = BodyOf(ServerPlayer(Server, TEXT("Ada")));
	IKRRadiationInterface::Execute_ReceiveRadiation(Ada, 1.f, 1.f, FVector(0, 5, 0), UKRDamageType::StaticClass());
	Advance(0.2);
	EXPECT_TRUE(GameUI->bWarns);
	// She dies 0.2 seconds after the dose, while the warning is still shown. Her old body can then
	// no longer end it, so the change to the new one must.
	Ada->GetHealthComponent()->Kill();
	Respawn(Client);
	Advance(1.0);
	EXPECT_FALSE(GameUI->bWarns);
}

TEST_F(Body, AnActorPerceivesThePlayerUntilItIsGone)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	AKRCharacterPlayer* Ada = BodyOf(ServerPlayer(Server, TEXT("Ada")));
	AKRDeathMarker* Watcher = Server->SpawnActor<AKRDeathMarker>(LoadContentClass(TEXT("/Tests/Character/DeathMarker")));
	FLogLines Log;
	// The second registration of the watcher must not give a second entry. Ada may not perceive
	// herself, and that attempt is the one that is logged.
	for (AActor* Actor : std::initializer_list<AActor*>{ Watcher, Watcher, Ada })
	{
		Ada->RegisterPerceivingActor(Actor);
	}
	EXPECT_EQ(Log.Count(TEXT("trying to register itself")), 1);
	Advance(0.5);
	EXPECT_EQ(BodyOf(PlayerOf(Client))->GetActorPerceptionInfoArray().Num(), 1);
	// It is destroyed without being taken off the list first, and the client's list has to follow
	// all the same.
	Watcher->Destroy();
	Advance(0.5);
	EXPECT_TRUE(BodyOf(PlayerOf(Client))->GetActorPerceptionInfoArray().IsEmpty());
}

TEST_F(Body, ACreatureStaysAnnouncedWhenALostChangeOfItsAggroHasBeenUndone)
{
	FTestWorld& Server = Open();
	const AKRCharacterPlayer* const Own = BodyOf(PlayerOf(Connect(Server, TEXT("Ada"))));
	AKRCharacterPlayer* const Ada = BodyOf(ServerPlayer(Server, TEXT("Ada")));
	AMarshHen* const Hen = Server->SpawnActor<AMarshHen>(Ada->GetActorLocation() + FVector(500, 0, 0), FRotator::ZeroRotator);
	AKRCreatureController* const Mind = Hen->GetCreatureController();
	Mind->SetAggroForTarget(Ada, 50.f, true);
	// The creature's mind stands still from here on, so the aggro changes only where the test
	// changes it.
	Mind->SetActorTickEnabled(false);
	Ada->RegisterPerceivingActor(Hen);
	Advance(1.0);
	ASSERT_EQ(Own->GetActorPerceptionInfoArray().Num(), 1);
	EXPECT_TRUE(Own->GetActorPerceptionInfoArray()[0].WasAnnounced);

	// The change by 1 is sent into a dead line and taken back before the line works again. The
	// client must end up with the same entry, and not with one that looks new and unannounced.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Mind->mAggroTargets[0].Aggro += 1.f;
	Advance(0.2);
	NetSockets::SetLocalConditions({});
	Mind->mAggroTargets[0].Aggro -= 1.f;
	Advance(1.0);
	ASSERT_EQ(Own->GetActorPerceptionInfoArray().Num(), 1);
	EXPECT_TRUE(Own->GetActorPerceptionInfoArray()[0].WasAnnounced);
}

TEST_F(Body, ACreaturePerceivesThePlayerForAsLongAsHeIsItsTarget)
{
	FTestWorld& Server = Open();
	AKRCharacterPlayer* Own = BodyOf(PlayerOf(Connect(Server, TEXT("Ada"))));
	AKRCharacterPlayer* Ada = BodyOf(ServerPlayer(Server, TEXT("Ada")));
	AMarshHen* const Hen = Server->SpawnActor<AMarshHen>(Ada->GetActorLocation() + FVector(500, 0, 0), FRotator::ZeroRotator);
	AKRCreatureController* const Mind = Hen->GetCreatureController();
	// One listener is on the server's copy of the body and one on the client's, because both have
	// to report the same events.
	UPerceptionListener* const Listeners[] = { UPerceptionListener::ListenTo(*Ada), UPerceptionListener::ListenTo(*Own) };

	Mind->SetAggroForTarget(Ada, 50.f, true);
	Ada->RegisterPerceivingActor(Hen);
	Advance(1);
	ASSERT_EQ(Own->GetActorPerceptionInfoArray().Num(), 1);
	EXPECT_NEAR(Own->GetActorPerceptionInfoArray()[0].AggroLevel, Mind->GetAggroForTarget(Ada), 1.f);

	Mind->SetAggroForTarget(Ada, 90.f, true);
	Advance(1);
	// The creature forgets its targets without telling the player's body, which has to notice by
	// itself.
	Mind->mAggroTargets.Empty();
	Advance(1);
	for (const UPerceptionListener* Listener : Listeners)
	{
		// The whole list is compared, so a repeated or an extra event fails as well as a missing
		// one.
		EXPECT_EQ(Listener->Events, (TArray<FString>{ TEXT("added"), TEXT("state 4"), TEXT("removed") }));
	}
}

TEST_F(Body, ACreatureThatThePlayerDoesNotHaveYetChangesItsStateInSilence)
{
	FTestWorld& Server = Open();
	Connect(Server, TEXT("Ada"));
	AKRCharacterPlayer* const Ada = BodyOf(ServerPlayer(Server, TEXT("Ada")));
	const FLogLines Log;
	// So far away that the client is not sent the creature, while the server's copy of the body
	// knows it.
	const FVector FarAway(200000, 0, 0);
	AMarshHen* const Hen = Server->SpawnActor<AMarshHen>(Ada->GetActorLocation() + FarAway, FRotator::ZeroRotator);
	AKRCreatureController* const Mind = Hen->GetCreatureController();
	UPerceptionListener* const Listener = UPerceptionListener::ListenTo(*Ada);
	Mind->SetAggroForTarget(Ada, 50.f, true);
	Ada->RegisterPerceivingActor(Hen);
	Advance(0.2);
	Mind->SetAggroForTarget(Ada, 90.f, true);
	Advance(0.2);
	EXPECT_EQ(Listener->Events, (TArray<FString>{ TEXT("added"), TEXT("state 4") }));
	// A change of state that concerns a creature unknown to the client must not fill the log with
	// warnings.
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(Body, ADeathMarkerIsOnTheMapForAsLongAsItExists)
{
	FTestWorld& World = Open();
	AKRDeathMarker* Marker = World->SpawnActor<AKRDeathMarker>(LoadContentClass(TEXT("/Tests/Character/DeathMarker")));
	// The name is set before the marker goes on the map, where it has to appear.
	Marker->SetActorRepresentationText(FText::AsCultureInvariant(TEXT("Ada")));
	ASSERT_TRUE(Marker->AddAsRepresentation());
	const AKRActorRepresentationManager* Manager = AKRActorRepresentationManager::Get(World.Get());
	EXPECT_EQ(Manager->FindActorRepresentation(Marker)->GetRepresentationText().ToString(), TEXT("Ada"));
	EXPECT_GT(Manager->FindActorRepresentation(Marker)->GetRepresentationColor().R, 0.5f);
	Marker->Destroy();
	// No time passes between the two lines, so the entry must go with the actor itself and not at
	// some later update.
	EXPECT_FALSE(Manager->FindActorRepresentation(Marker));
}

using PersistenceStore = FPlayersFixture;

TEST_F(PersistenceStore, AnEntryStaysUntilItsTimeIsOverOrItIsReplaced)
{
	UKRLocalPersistenceStore* Store = CastChecked<UKRGameInstance>(Open().GetGameInstance())->GetLocalPersistenceStore();
	FKRLocalPersistenceStoreEntry Lasting, Brief, Read;
	Brief.ValidTime = 2.f;
	EXPECT_TRUE(Store->StoreData(TEXT("Lasting"), Lasting, false) && Store->StoreData(TEXT("Brief"), Brief, false));
	// Names do not depend on upper and lower case, and without the permission to replace, the
	// existing entry wins.
	EXPECT_FALSE(Store->StoreData(TEXT("LASTING"), Brief, false));

	Advance(1.5);
	// Replacing the entry starts its 2 seconds again. It is still there 1.5 seconds later, 3
	// seconds after it was first stored, and is gone after 2.2.
	EXPECT_TRUE(Store->StoreData(TEXT("brief"), Brief, true));
	Advance(1.5);
	EXPECT_TRUE(Store->GetStoredData(TEXT("Brief"), Read));
	Advance(0.7);
	EXPECT_FALSE(Store->GetStoredData(TEXT("Brief"), Read));
	// The lasting entry was stored without a time of its own and has outlived the brief one. Only
	// the first removal finds it.
	EXPECT_TRUE(Store->RemoveStoredData(TEXT("Lasting")));
	EXPECT_FALSE(Store->RemoveStoredData(TEXT("Lasting")));
}
