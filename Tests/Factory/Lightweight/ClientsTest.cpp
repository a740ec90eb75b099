/*
 * Joins client worlds to a server world and checks that the server's lightweights, paint and
 * removals reach them, in a useful order and within limits. The typical test changes the server,
 * advances time until the proxy of each controller reports that it is up to date, and compares the
 * sorted descriptions of both worlds. Some tests instead drive a proxy or a subsystem directly, in
 * a single world. The last two follow trigger components that the server creates and drops on
 * behalf of clients. Line conditions belong to the sockets and not to a world, so a test that
 * changes them also resets them.
 */
#include "Buildables/KRBuildableDoor.h"
#include "Buildables/KRDecorationTemplate.h"
#include "Buildables/KRSignificantNetworkRCO.h"
#include "Buildables/KRTriggerBoxTemplate.h"
#include "Factory/KRLightweightBuildableBundles.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "GameFramework/Pawn.h"
#include "LightweightFixture.h"
#include "Misc/ScopeExit.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerController.h"
#include "SeedOf.h"

namespace
{
	/** Returns the server's controllers in the order in which their players joined. */
	TArray<AKRPlayerController*> ControllersOf(UWorld* Server)
	{
		TArray<AKRPlayerController*> Controllers;
		for (TActorIterator<AKRPlayerController> It(Server); It; ++It)
		{
			Controllers.Add(*It);
		}
		return Controllers;
	}

	// True if no controller's proxy still lags. A server without controllers counts as up to date
	// too, so a client must have joined before a test waits for this. Each controller must have
	// its proxy by then, since the lambda dereferences it.
	bool AreClientsUpToDate(UWorld* Server)
	{
		return !ControllersOf(Server).ContainsByPredicate(
			[](const AKRPlayerController* Each) { return !Each->GetLightweightBuildableRepProxy()->IsUpToDate(); });
	}
}

TEST_F(Lightweight, ClientsThatJoinOverABadLineEndWithTheServersLightweights)
{
	// Registered before the line turns bad, so that the reset also happens when an ASSERT returns
	// early. Otherwise the next test would inherit the losses.
	ON_SCOPE_EXIT { NetSockets::SetLocalConditions({}); };
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.05, .Loss = 0.1, .Seed = SeedOf(1) });
	SetConsoleVariable(TEXT("KR.Lightweight.MaxNumConstructDataPerSend"), TEXT("16"));

	FTestWorld& Server = Open();
	const TCHAR* const Names[] = { TEXT("Slab"), TEXT("PileDeck"), TEXT("Wall"), TEXT("Ramp"), TEXT("Walkway") };
	FRandomStream Random(SeedOf(3));
	TArray<FLightweightBuildableInstanceRef> Pieces;
	// The grid has 46 by 46 places, from 4000 to 40000 on each axis, so two pieces may share a
	// place. The index in their descriptions still tells them apart.
	const auto Build = [&]
	{ Pieces.Add(BuildLightweight(Server, Names[Random.RandHelper(5)], FVector(800 * Random.RandRange(5, 50), 800 * Random.RandRange(5, 50), 400))); };
	for (int32 Count = 0; Count < 300; ++Count)
	{
		Build();
	}

	TArray<FTestWorld*> Clients;
	for (int32 Frame = 0; Frame < 300; ++Frame)
	{
		// Clients join at frames 0, 100 and 200, each in the middle of building, painting and
		// removing, so that their first bundles overlap with later changes.
		if (Frame % 100 == 0)
		{
			Clients.Add(&OpenClient(Server));
		}
		Build();
		PaintLightweight(Pieces[Random.RandHelper(Pieces.Num())], PaintOfSlot(Random.RandHelper(18)));
		// The index runs from 0 to 14, and each of these pieces is painted in 20 successive
		// frames. They stay in place because the removal below spares the first 20 entries.
		PaintLightweight(Pieces[Frame / 20], PaintOfSlot(Random.RandHelper(18))); // This one is painted again and again while its bundle is pending.
		// RandRange includes both ends. With 301 pieces after the build this picks from 20 to 300,
		// and the removal brings the number back to 300 in each frame.
		const int32 Doomed = Random.RandRange(20, Pieces.Num() - 1);
		if (Frame % 2)
		{
			// Odd frames remove the lightweight itself, even frames dismantle a temporary made
			// from it, so that both ways of removal have to reach the clients.
			Pieces[Doomed].Remove();
		}
		else
		{
			IKRDismantleInterface::Execute_Dismantle(Pieces[Doomed].SpawnTemporaryBuildable());
		}
		Pieces.RemoveAt(Doomed);

		Tick();
		for (const AKRPlayerController* Controller : ControllersOf(Server))
		{
			// Checked after each tick and for each player, because a limit that is exceeded only
			// for a moment would not show at the end.
			ASSERT_LE(Controller->GetLightweightBuildableRepProxy()->GetNumChunksInFlight(), 3);
		}
	}

	ASSERT_TRUE(AdvanceUntil([&] { return AreClientsUpToDate(Server); }));
	for (FTestWorld* Client : Clients)
	{
		// The descriptions contain the index, so equality also demands that each piece has the
		// same slot on the client as on the server.
		EXPECT_EQ(DescribeLightweights(*Client), DescribeLightweights(Server));
		// Three players have joined, yet a client may see a single proxy: those of the other
		// players must not replicate to it.
		EXPECT_EQ(CountActors<AActor>(*Client, AKRLightweightBuildableRepProxy::StaticClass()), 1);
		EXPECT_EQ(CountActors<AActor>(*Client, Slab), 0) << "Temporaries do not replicate.";
		EXPECT_EQ(TActorIterator<AKRLightweightBuildableRepProxy>(*Client)->GetNumDeferredChanges(), 0);
	}
}

TEST_F(Lightweight, ALateJoinerGetsChunksRecipesAndBlueprintsAtTheServersIndices)
{
	FTestWorld& Server = Open();
	AKRBlueprintProxy* const Blueprint = Server->SpawnActor<AKRBlueprintProxy>();
	// Leaves slot 0 empty in front of 999 slabs of the blueprint. The client has to reproduce the
	// gap, or the indices after it would be off by one.
	BuildRow(Server, 1000, TEXT("Slab"), Blueprint)[0].Remove();
	BuildLightweight(
		Server, TEXT("Slab"), FVector(0, 0, 3000), [](AKRBuildable& Building) { Building.SetBuiltWithRecipe(ArchitectureRecipe(TEXT("SolidSlab"))); });
	BuildRow(Server, 1, TEXT("Wall"))[0].Remove();

	FTestWorld& Client = OpenClient(Server);
	ControllersOf(Server)[0]->GetPawn()->SetActorLocation(FVector(0, 0, 100)); // Within the cull distance of the blueprint.
	BuildRow(Server, 1, TEXT("Wall")); // The pending bundle of this class has only an empty slot, and so no recipe.
	size_t NumBefore = DescribeLightweights(Client).size();
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			const size_t Num = DescribeLightweights(Client).size();
			// The exchange stores the new number and yields the one from the previous poll, so
			// this limits the growth between two polls to 258. The numbers are unsigned: if
			// lightweights vanished, the difference would wrap to a huge value and fail as well.
			EXPECT_LE(Num - std::exchange(NumBefore, Num), 256u + 2);
			return AreClientsUpToDate(Server);
		}));

	EXPECT_EQ(DescribeLightweights(Client), DescribeLightweights(Server));
	ASSERT_EQ(FindLightweights(Client, Slab).Num(), 1002);
	// Index 999 is the last slab of the row, so the blueprint must have been resolved for pieces
	// far into the array too.
	EXPECT_TRUE(FindLightweights(Client, Slab)[999].BlueprintProxy.IsValid());

	CloseWorld(Client);
	// Once the client has gone, the server has to drop its proxy as well. The wait has a limit of
	// its own, since the server must first notice the departure.
	EXPECT_TRUE(AdvanceUntil([&] { return CountActors<AActor>(Server, AKRLightweightBuildableRepProxy::StaticClass()) == 0; }, 120));
}

TEST_F(Lightweight, ALateJoinerFirstGetsWhatStandsAroundHimAndThenWhatIsBuiltMeanwhile)
{
	constexpr int32 ChunkSize = 16;
	SetConsoleVariable(TEXT("KR.Lightweight.MaxNumConstructDataPerSend"), *FString::FromInt(ChunkSize));
	FTestWorld& Server = Open();
	constexpr int32 NumBefore = 400;
	for (int32 Index = 0; Index < NumBefore; ++Index)
	{
		// Built from far to near: index 0 stands at X = 320000 and index 399 at X = 800. Sending
		// in the order of the indices would therefore bring the nearest slab last.
		BuildLightweight(Server, TEXT("Slab"), FVector(800 * (NumBefore - Index), 0, 1000));
	}

	FTestWorld& Client = OpenClient(Server);
	const auto Has = [&](int32 Index) { return LightweightsOf(Client).FindValidLightweight(Slab, Index) != nullptr; };
	ASSERT_TRUE(AdvanceUntil([&] { return Has(NumBefore - 1); }));
	// The transfer must still be under way here, or the checks of its order would prove nothing.
	ASSERT_FALSE(Has(0));
	const int32 NumReceived = int32(DescribeLightweights(Client).size());
	// If 48 slabs have come, they should be those with the indices 352 to 399. The farthest of
	// them, 400 - 48 = 352, is the one that is looked up.
	EXPECT_TRUE(Has(NumBefore - NumReceived)) << "The nearest have come first.";

	// Farther away than any slab of the row, this one would come last by distance alone. It gets
	// index 400 and has to arrive before more than two further chunks, 32 lightweights, have come.
	BuildLightweight(Server, TEXT("Slab"), FVector(0, 900000, 1000));
	ASSERT_TRUE(AdvanceUntil([&] { return Has(NumBefore); }));
	EXPECT_LE(int32(DescribeLightweights(Client).size()), NumReceived + 2 * ChunkSize);
}

TEST_F(Lightweight, ALateJoinerSoonHasWhatStandsAroundHimOfEachClassAndAgainWhereHeRespawns)
{
	SetConsoleVariable(TEXT("KR.Lightweight.MaxNumConstructDataPerSend"), TEXT("16"));
	FTestWorld& Server = Open();
	constexpr int32 NumPlaces = 400;
	constexpr double Spacing = 800.0;
	// Removal leaves the slots in place, so the array of slabs begins with 400 empty ones. The
	// slabs built below come after them and must not be delayed by that.
	for (FLightweightBuildableInstanceRef& Dismantled : BuildRow(Server, NumPlaces))
	{
		Dismantled.Remove();
	}
	TArray<FVector> Ends;
	for (const TCHAR* const Name : { TEXT("PileDeck"), TEXT("Wall"), TEXT("Ramp"), TEXT("Walkway"), TEXT("Slab") })
	{
		for (int32 Place = 1; Place <= NumPlaces; ++Place)
		{
			BuildLightweight(Server, Name, FVector(Spacing * Place, Spacing * Ends.Num(), 1000));
		}
		// Ends grows only after a row is complete, so its size serves as the row number: the rows
		// lie at Y = 0, 800, 1600, 2400 and 3200, one for each class.
		Ends.Add(FVector(Spacing, Spacing * Ends.Num(), 1000));
	}

	FTestWorld& Client = OpenClient(Server);
	// Counts classes, not pieces: a class adds one if any valid piece of it stands at an end
	// shifted by the offset. A result of 5 means that each class is represented.
	const auto CountShown = [&](const FVector& Offset)
	{
		int32 NumShown = 0;
		for (const auto& OfClass : LightweightsOf(Client).GetAllRuntimeInstanceData())
		{
			NumShown += OfClass.Value.ContainsByPredicate(
				[&](const FRuntimeBuildableInstanceData& Each)
				{
					return Each.IsValid()
						&& Ends.ContainsByPredicate([&](const FVector& End) { return Each.Transform.GetLocation().Equals(End + Offset, 1.0); });
				});
		}
		return NumShown;
	};
	constexpr double Soon = 0.5;
	// The first place is at X = 800, and 800 + 800 * 399 = 320000 is the last, so this offset
	// leads from one end of a row to the other.
	const FVector FarEnd(Spacing * (NumPlaces - 1), 0, 0);
	// Time is measured from the first lightweight that arrives, so that the duration of the join
	// does not count.
	ASSERT_TRUE(AdvanceUntil([&] { return !DescribeLightweights(Client).empty(); }));
	Advance(Soon);
	EXPECT_EQ(CountShown(FVector::ZeroVector), Ends.Num());
	ASSERT_EQ(CountShown(FarEnd), 0);

	// The body is moved on the server and on the client, so that the two agree about where the
	// player is.
	for (APawn* const Body : { ControllersOf(Server)[0]->GetPawn(), Client.GetPlayer()->GetPawn() })
	{
		Body->SetActorLocation(FarEnd);
	}
	Advance(Soon);
	EXPECT_EQ(CountShown(FarEnd), Ends.Num());
	// Most of the rows must still be outstanding. Otherwise the far end could have come simply
	// because everything had.
	ASSERT_FALSE(AreClientsUpToDate(Server));
}

TEST_F(Lightweight, AfterASilenceAClientSoonHasTheManyFloorsThatAnotherPlayerHasBuiltOneByOne)
{
	ON_SCOPE_EXIT { NetSockets::SetLocalConditions({}); };
	FTestWorld& Server = Open();
	AActor* const Builder = Server->SpawnActor<APawn>();
	FTestWorld& Client = OpenClient(Server);
	FRuntimeBuildableInstanceData Floor;
	Floor.BuiltWithRecipe = ArchitectureRecipe(TEXT("Slab"));

	// Begins only after the client has joined, since nothing gets through from here on.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	for (uint16 ConstructID = 1; ConstructID <= 300; ++ConstructID)
	{
		Floor.Transform.SetLocation(FVector(800 * ConstructID, 0, 1000));
		// Added directly to the subsystem, because this call takes the construct ID and the
		// builder. The builder is a pawn other than the client's, so the client has not placed
		// these floors itself.
		LightweightsOf(Server).AddFromBuildableInstanceData(Slab, Floor, false, INDEX_NONE, ConstructID, Builder);
		Advance(0.05);
	}
	// The silence has lasted 300 * 0.05 = 15 by now. The new conditions name no loss, and the
	// client gets 4 to catch up on 300 floors.
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	Advance(4);
	EXPECT_EQ(FindLightweights(Client, Slab).Num(), 300);
	EXPECT_TRUE(AreClientsUpToDate(Server));
}

TEST_F(Lightweight, LightweightsThatArriveBeforeTheGameStateWaitForIt)
{
	FTestWorld& World = Open();
	// Spawning is deliberately left unfinished, so that the subsystem has not begun play when the
	// items arrive.
	AKRLightweightBuildableSubsystem* const Early = World->SpawnActorDeferred<AKRLightweightBuildableSubsystem>(
		AKRLightweightBuildableSubsystem::StaticClass(), FTransform::Identity);
	for (const int32 Index : { 5, 900, 3, -1, MAX_int32 })
	{
		FLightweightBuildableReplicationItem Item;
		Item.Index = Index;
		Early->AddFromReplicatedData(Slab, ArchitectureRecipe(TEXT("Slab")), Item, 1, nullptr, INDEX_NONE);
	}
	EXPECT_TRUE(Early->GetAllRuntimeInstanceData().IsEmpty());

	Early->NotifyGamestateReceived();
	// The highest usable index, 900, makes 901 slots, with empty ones between the three
	// lightweights. The indices -1 and MAX_int32 must be dropped without enlarging the array.
	EXPECT_EQ(Early->GetAllRuntimeInstanceData().FindChecked(Slab).Num(), 901);
	EXPECT_TRUE(Early->FindValidLightweight(Slab, 3) && Early->FindValidLightweight(Slab, 5) && Early->FindValidLightweight(Slab, 900));
}

TEST_F(Lightweight, ARepaintKeepsItsSwatchWhileItWaitsAndIsDroppedAfterARemoval)
{
	FTestWorld& World = Open();
	AKRLightweightBuildableRepProxy* const Proxy = CastChecked<AKRPlayerController>(World.Join())->GetLightweightBuildableRepProxy();
	FFactoryCustomizationData Paint = PaintOfSlot(11);
	const TWeakObjectPtr<UClass> Swatch = Paint.SwatchDesc.Get();
	// Neither the local paint nor the weak pointer keeps the class from being collected. Without
	// the root, that is up to the change that waits in the proxy.
	Swatch->RemoveFromRoot();
	Proxy->DeferCustomization(Slab, 0, Paint);
	CollectGarbage(RF_NoFlags);
	ASSERT_TRUE(Swatch.IsValid());

	// Only now does index 0 exist, so the paint deferred above finds its lightweight.
	BuildRow(World, 1);
	Proxy->ApplyDeferredChanges();
	EXPECT_EQ(FindLightweights(World, Slab)[0].CustomizationData.SwatchDesc.Get(), Swatch.Get());

	Proxy->DeferRemoval(Slab, 0);
	Proxy->ApplyDeferredChanges();
	// The paint comes after the removal of the same index has been applied. It must not be queued,
	// as it would wait for a lightweight that does not come back.
	Proxy->DeferCustomization(Slab, 0, Paint);
	EXPECT_EQ(Proxy->GetNumDeferredChanges(), 0);
}

TEST_F(Lightweight, FalseAcknowledgementsAreIgnored)
{
	FTestWorld& Server = Open();
	TArray<FLightweightBuildableInstanceRef> Row = BuildRow(Server, 2);
	// Both players join the server's world itself and no client world is opened, so no genuine
	// acknowledgement can interfere with the pending bundles.
	AKRLightweightBuildableRepProxy* const Own = CastChecked<AKRPlayerController>(Server.Join(TEXT("?Name=Ada")))->GetLightweightBuildableRepProxy();
	AKRLightweightBuildableRepProxy* const Other = CastChecked<AKRPlayerController>(Server.Join(TEXT("?Name=Ben")))->GetLightweightBuildableRepProxy();
	Row[0].Remove();
	PaintLightweight(Row[1], PaintOfSlot(1));

	Own->Server_NotifyBundleInitialRepReceived(nullptr);
	Own->Server_NotifyBundleBunchReceived(nullptr);
	Own->Server_NotifyRemovalBundleReplicated(1, nullptr);
	Own->Server_NotifyCustomizationBundleReplicated(1, nullptr);
	// Ben's proxy reports bundles that belong to Ada's. A proxy may accept only what is pending in
	// its own lists.
	Other->Server_NotifyBundleInitialRepReceived(Own->GetPendingConstructionBundles()[0]);
	Other->Server_NotifyRemovalBundleReplicated(1, Own->GetPendingRemovalBundles()[0]);
	Other->Server_NotifyCustomizationBundleReplicated(1, Own->GetPendingCustomizationBundles()[0]);
	// Now the bundles are Ada's own, but the report of a bunch precedes that of the initial data,
	// and the other two calls carry 2 and 0 in place of 1.
	Own->Server_NotifyBundleBunchReceived(Own->GetPendingConstructionBundles()[0]);
	Own->Server_NotifyRemovalBundleReplicated(2, Own->GetPendingRemovalBundles()[0]);
	Own->Server_NotifyCustomizationBundleReplicated(0, Own->GetPendingCustomizationBundles()[0]);

	ASSERT_EQ(Own->GetPendingConstructionBundles().Num() + Own->GetPendingRemovalBundles().Num() + Own->GetPendingCustomizationBundles().Num(), 3);
	EXPECT_FALSE(Own->GetPendingConstructionBundles()[0]->mClientHasReceivedInitial);
	EXPECT_TRUE(IsValid(Own->GetPendingRemovalBundles()[0]) && IsValid(Own->GetPendingCustomizationBundles()[0]));
}

TEST_F(Lightweight, ADoorOpensForANearClientAndAnotherCannotTakeItsTriggerAway)
{
	FTestWorld& Server = Open();
	const FVector Place(15000, 0, 0);
	AKRBuildableDoor* const Door = SpawnBuilding<AKRBuildableDoor>(Server, TEXT("Buildables/Build_Door"), Place);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	FTestWorld& Stranger = OpenClient(Server, TEXT("?Name=Ben"));
	AKRPlayerController* const Ada = ControllersOf(Server)[0];
	APawn* const Body = Ada->GetPawn();
	ASSERT_NE(Body, nullptr);

	// The player is put down on both machines, so that the test does not depend on movement.
	const auto MoveTo = [&](double X)
	{
		Body->SetActorLocation(FVector(X, 0, 100));
		Client.GetPlayer()->GetPawn()->SetActorLocation(FVector(X, 0, 100));
		Advance(2);
	};
	Advance(2);
	EXPECT_EQ(Door->FindComponentByClass<UKRTriggerBoxTemplate>(), nullptr);
	// The distances to the door at X = 15000 matter here: 2000 is enough for the trigger to exist,
	// 200 opens the door, 1000 closes it, and 25000 lets the trigger go.
	MoveTo(13000);
	ASSERT_NE(Door->FindComponentByClass<UKRTriggerBoxTemplate>(), nullptr);

	// No client can name another player's controller, so the forged call is made where it would arrive.
	CastChecked<AKRPlayerController>(Stranger.GetPlayer())
		->GetRemoteCallObjectOfClass<UKRSignificantNetworkRCO>()
		->Server_RemoveDecoratorSignificantComponents(FindBuildableAt(Stranger, Place), nullptr);
	ControllersOf(Server)[1]->GetRemoteCallObjectOfClass<UKRSignificantNetworkRCO>()->Server_RemoveDecoratorSignificantComponents(Door, Ada);
	// The door can open only if the trigger has outlasted both of Ben's calls.
	MoveTo(14800);
	EXPECT_EQ(Door->GetDoorState(), EDoorState::DS_Open);
	MoveTo(16000);
	EXPECT_EQ(Door->GetDoorState(), EDoorState::DS_Closed);

	// A player who asked for the trigger and then left the game does not keep it.
	ControllersOf(Server)[1]->GetRemoteCallObjectOfClass<UKRSignificantNetworkRCO>()->Server_RequestDecoratorSignificantComponents(Door, nullptr);
	CloseWorld(Stranger);
	ASSERT_TRUE(AdvanceUntil([&] { return ControllersOf(Server).Num() == 1; }, 120));
	// Ada walks away only after the server has dropped Ben's controller, so a trigger that
	// remained could only be his.
	MoveTo(40000);
	EXPECT_EQ(Door->FindComponentByClass<UKRTriggerBoxTemplate>(), nullptr);
}

TEST_F(Lightweight, AMachineHasItsDecoratorOnTheServerWhileItIsSignificantToAClient)
{
	FTestWorld& Server = Open();
	const FVector Place(60000, 0, 0);
	AKRBuildable* const Machine = SpawnBuilding(Server, TEXT("Machines/Build_ArcKiln"), Place);
	FTestWorld& Client = OpenClient(Server);
	Advance(2);
	AKRBuildable* const Seen = FindBuildableAt(Client, Place);
	ASSERT_NE(Seen, nullptr);
	// The server and the client each have their own object for the machine, so the class has to be
	// set on both.
	Machine->mDecoratorClass = Seen->mDecoratorClass = LoadContentClass(TEXT("Buildables/Deco_Door"));

	// Significance is granted by hand on the client's copy alone. The component on the server's
	// machine shows that the request has crossed the connection.
	IKRSignificanceInterface::Execute_GainedSignificance(Seen);
	EXPECT_TRUE(AdvanceUntil([&] { return Machine->FindComponentByClass<UKRTriggerBoxTemplate>() != nullptr; }));
	IKRSignificanceInterface::Execute_LostSignificance(Seen);
	EXPECT_TRUE(AdvanceUntil([&] { return Machine->FindComponentByClass<UKRTriggerBoxTemplate>() == nullptr; }));
}
