/*
 * Checks that the map and compass representations of a server reach its clients and follow the
 * actors behind them. A typical test opens a server world, connects clients, changes actors or
 * manager settings, lets time advance and then compares what the managers on both sides hold. Many
 * actors stand far away, so that a client has the representation without the actor and can only
 * show what was replicated. Some tests also restart the server or let players rejoin, to see what
 * outlasts a session.
 */
#include "Engine/NetConnection.h"
#include "FindActor.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Map/KRBeacon.h"
#include "Map/KRMapCompassSettings.h"
#include "Map/KRMapManager.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRAttentionPingActor.h"
#include "RepresentationFixture.h"
#include "SetValue.h"
#include "SeedOf.h"

namespace
{
	using FClientTest = FRepresentationFixture;
	using enum ERepresentationType;

	/** Returns a sorted line for each pin's representation, with all that must be the same on every machine. */
	TArray<FString> DescribeRepresentations(UWorld* World)
	{
		TArray<FString> Lines;
		for (const UKRActorRepresentation* Representation : RepresentationsOf(World))
		{
			Lines.Add(FString::Printf(TEXT("%s %s %s %d"), *Representation->GetName(), *Representation->GetRepresentationText().ToString(),
				*Representation->GetActorLocation().ToString(), int32(Representation->GetShouldShowOnMap())));
		}
		// Machines may hold their representations in different orders, so the lines are sorted
		// before two worlds are compared.
		Lines.Sort();
		return Lines;
	}

	/** Adds, refreshes, moves or removes one pin. */
	void ChangeAtRandom(UWorld* Server, TArray<AMapPin*>& Pins, FRandomStream& Random)
	{
		const FVector Place = FRepresentationFixture::FarAway + FVector(Random.RandRange(0, 9999), Random.RandRange(0, 9999), 0);
		// Kinds 0 to 2 add a pin, 3 and 4 remove one, 5 to 7 refresh one, and 8 and 9 move one, or
		// refresh it if it is static. With no pins left the kind is forced to 0, so that the index
		// below is never drawn for an empty array.
		const int32 Kind = Pins.IsEmpty() ? 0 : Random.RandRange(0, 9);
		if (Kind < 3)
		{
			Pins.Add(FRepresentationFixture::SpawnPin(Server, Place, Kind == 0));
			return;
		}
		AMapPin* Pin = Pins[Random.RandRange(0, Pins.Num() - 1)];
		if (Kind < 5)
		{
			// The array holds plain pointers that garbage collection does not know of. A destroyed
			// pin left in it could be picked by a later call.
			Pins.Remove(Pin);
			Pin->Destroy();
		}
		else if (Kind < 8 || Pin->bIsStatic)
		{
			Pin->Label = FString::FromInt(Random.RandRange(0, 999));
			Pin->bOnMap = !Pin->bOnMap;
			Pin->UpdateRepresentation();
		}
		else
		{
			Pin->SetActorLocation(Place);
		}
	}
}

TEST_F(FClientTest, AllClientsEndUpWithTheServersRepresentationsOnABadLine)
{
	// These limits are far below the bursts of 40 changes made below, so the updates have to be
	// spread over many frames.
	SetConsoleVariable(TEXT("net.RepresentationManager.MaxUpdatesPerUpdate"), TEXT("4"));
	SetConsoleVariable(TEXT("net.RepresentationManager.MaxRemovalsPerUpdate"), TEXT("2"));
	SetConsoleVariable(TEXT("net.RepresentationManager.MaxPositionUpdatesPerUpdate"), TEXT("8"));
	FTestWorld& Server = Open();
	TArray<FTestWorld*> Clients = { &Connect(Server, TEXT("Ada")), &Connect(Server, TEXT("Bo")) };
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.08, .Loss = 0.15, .Duplicates = 0.05, .Seed = SeedOf(1) });

	FDeltaLine Watcher(Server);
	FRandomStream Random(SeedOf(7));
	TArray<AMapPin*> Pins;
	for (int32 Frame = 0; Frame < 400; ++Frame)
	{
		// Every fortieth frame, starting with frame 0, makes 40 changes at once, and the others
		// make at most two, so that a backlog can build up and drain again.
		for (int32 Count = Frame % 40 == 0 ? 40 : Random.RandRange(0, 2); Count > 0; --Count)
		{
			ChangeAtRandom(Server, Pins, Random);
		}
		if (const TOptional<FDelta> Delta = Watcher.Write())
		{
			EXPECT_TRUE(Delta->NumRemovals <= 2 && Delta->NumRepresentations <= 4 && Delta->NumPositions <= 8) << Frame;
		}
		Tick();
		// The third client joins late and over the bad line, so it has to receive pins that it
		// never saw being added.
		if (Frame == 250)
		{
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
			Clients.Add(&OpenClient(Server, TEXT("?Name=Cy")));
		}
	}
	// Nothing changes during this time, which lets lost data be sent again and waiting updates go
	// out before the worlds are compared.
	Advance(10.0);

	ASSERT_FALSE(Pins.IsEmpty());
	ASSERT_EQ(RepresentationsOf(Server).Num(), Pins.Num());
	for (FTestWorld* Client : Clients)
	{
		EXPECT_EQ(DescribeRepresentations(*Client), DescribeRepresentations(Server));
	}
}

TEST_F(FClientTest, RepresentationFollowsItsActorIntoAndOutOfReach)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server);
	const FVector Near = Server->GetFirstPlayerController()->GetPawn()->GetActorLocation().GridSnap(1.0) + FVector(500, 0, 0);
	AMapPin* Pin = SpawnPin(Server, FarAway, false);
	Advance(0.5);
	ASSERT_EQ(RepresentationsOf(Client).Num(), 1);
	UKRActorRepresentation* Representation = RepresentationsOf(Client)[0];
	EXPECT_EQ(Representation->GetActorLocation(), FarAway) << "a new representation does not glide in from the origin";

	// Both rounds bring the actor into reach and out again, and the same representation object
	// must last throughout. Only the second round forces a garbage collection after the client's
	// actor has gone, so the real actor must read as null with and without that collection.
	for (const bool bCollect : { false, true })
	{
		Pin->SetActorLocation(Near);
		ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AMapPin>(Client) != nullptr; }));
		EXPECT_EQ(ManagerOf(Client)->FindActorRepresentation(FindActor<AMapPin>(Client)), Representation);
		EXPECT_EQ(Representation->GetRealActor(), FindActor<AMapPin>(Client));
		EXPECT_EQ(Representation->GetActorLocation(), Near);
		Pin->UpdateRepresentation();
		Advance(0.5);

		Pin->SetActorLocation(FarAway);
		ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AMapPin>(Client) == nullptr; }));
		Advance(2.5);
		if (bCollect)
		{
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		}
		EXPECT_EQ(Representation->GetRealActor(), nullptr);
		EXPECT_EQ(Representation->GetActorLocation(), FarAway);
	}

	// Coming back once more after the collection shows that the old representation can still be
	// tied to a new copy of the actor.
	Pin->SetActorLocation(Near);
	ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AMapPin>(Client) != nullptr; }));
	EXPECT_EQ(Representation->GetRealActor(), FindActor<AMapPin>(Client));
}

TEST_F(FClientTest, MovingRepresentationGlidesForOneIntervalOrJumpsIfThatIsZero)
{
	for (const bool bHasInterval : { true, false })
	{
		SetConsoleVariable(TEXT("net.RepresentationManager.MovingUpdateInterval"), bHasInterval ? TEXT("1") : TEXT("0"));
		FTestWorld& Server = Open();
		AMapPin* Pin = SpawnPin(Server, FarAway, false);
		FTestWorld& Client = Connect(Server);
		const UKRActorRepresentation* Representation = RepresentationsOf(Client)[0];

		Pin->SetActorLocation(FarAway + FVector(0, 3000, 0));
		// The wait ends at the first movement seen, so the half second below counts from about the
		// start of the glide. The far place must have a Y of 0 for this to work.
		ASSERT_TRUE(AdvanceUntil([&] { return Representation->GetActorLocation().Y > 1.0; }));
		Advance(0.5);
		// A glide covers 3000 units in one second, so half a second gives 1500. The accepted range
		// of 1499 to 1701 leaves about 0.07 seconds for movement before the wait noticed it.
		// Without an interval the full 3000 is reached by now.
		EXPECT_NEAR(Representation->GetActorLocation().Y, bHasInterval ? 1600.0 : 3000.0, 101.0);
		Advance(2.0);
		EXPECT_EQ(Representation->GetActorLocation().Y, 3000.0);
	}
}

TEST_F(FClientTest, EventsAreTheSameOnServerAndClient)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server);
	const TStrongObjectPtr<URepresentationListener> OnServer = ListenTo(Server), OnClient = ListenTo(Client);
	// Waits for replication, then takes the events gathered on each side since the last call. If
	// only one text is given, the client must report the same events as the server.
	const auto Expect = [&](const TCHAR* ServerEvents, const TCHAR* ClientEvents = nullptr)
	{
		Advance(0.5);
		EXPECT_EQ(OnServer->Take(), ServerEvents);
		EXPECT_EQ(OnClient->Take(), ClientEvents ? ClientEvents : ServerEvents);
	};

	AMapPin* Pin = SpawnPin(Server);
	// Spawning has already added the pin, so a second attempt is refused and raises no further
	// event.
	EXPECT_FALSE(Pin->AddAsRepresentation());
	Expect(TEXT("added"), TEXT("added +compass +map updated"));
	Pin->bOnMap = false;
	Pin->UpdateRepresentation();
	Expect(TEXT("-map updated"));
	Pin->bOnMap = true;
	Pin->bInCompass = false;
	Pin->UpdateRepresentation();
	Expect(TEXT("-compass +map updated"));
	EXPECT_TRUE(Pin->RemoveAsRepresentation());
	// The update is evaluated only if the second removal returns false, so the line passes only
	// when both calls fail.
	EXPECT_FALSE(Pin->RemoveAsRepresentation() || Pin->UpdateRepresentation());
	Expect(TEXT("removed"));

	// A local representation stays on its machine. The second one meets its uncollected predecessor.
	const UKRActorRepresentation* First = ManagerOf(Server)->CreateAndAddNewRepresentation(Pin, true);
	EXPECT_EQ(First->GetName(), Pin->GetName() + TEXT("_Representation"));
	Pin->UpdateRepresentation();
	Pin->RemoveAsRepresentation();
	EXPECT_NE(ManagerOf(Server)->CreateAndAddNewRepresentation(Pin, true)->GetName(), First->GetName());
	Expect(TEXT("added updated removed added"), TEXT(""));
}

TEST_F(FClientTest, RepresentationsThatComeAndGoAddNoTextToTheTableOfNames)
{
	FTestWorld& Server = Open();
	TSet<FString> Texts, Names;
	for (int32 Index = 0; Index < 3; ++Index)
	{
		AMapPin* const Pin = SpawnPin(Server);
		// An FName keeps its trailing number apart from its text, and the engine's table never
		// frees a text. Three pins in a row must therefore yield three names but a single text, or
		// the table would grow with every pin.
		Texts.Add(RepresentationsOf(Server)[0]->GetFName().GetPlainNameString());
		Names.Add(RepresentationsOf(Server)[0]->GetName());
		Pin->Destroy();
	}
	EXPECT_EQ(Texts.Num(), 1);
	EXPECT_EQ(Names.Num(), 3);
}

TEST_F(FClientTest, ServerAndClientResolveEachOthersReferencesToARepresentation)
{
	FTestWorld& Server = Open();
	SpawnPin(Server);
	FTestWorld& Client = Connect(Server);
	UPackageMap* ServerMap = Server->GetNetDriver()->ClientConnections[0]->PackageMap;
	UPackageMap* ClientMap = Client->GetNetDriver()->ServerConnection->PackageMap;

	// Each side looks up its own identifier for its own copy. After the exchange the identifiers
	// are resolved crosswise: the client's must lead the server to the server's object, and the
	// server's must lead the client to the client's.
	const FNetworkGUID FromClient = ClientMap->GetNetGUIDFromObject(RepresentationsOf(Client)[0]);
	const FNetworkGUID FromServer = ServerMap->GetNetGUIDFromObject(RepresentationsOf(Server)[0]);
	CastChecked<UPackageMapClient>(ClientMap)->TakeRequiredPaths();
	CastChecked<UPackageMapClient>(ServerMap)->TakeRequiredPaths();
	Advance(0.5);
	EXPECT_EQ(ServerMap->GetObjectFromNetGUID(FromClient, false), RepresentationsOf(Server)[0]);
	EXPECT_EQ(ClientMap->GetObjectFromNetGUID(FromServer, false), RepresentationsOf(Client)[0]);
}

TEST_F(FClientTest, ViewDistanceChangesForAllOnTheServerAndLocallyOnAClient)
{
	using enum ECompassViewDistance;
	FTestWorld& Server = Open();
	SpawnPin(Server);
	FTestWorld& Client = Connect(Server);

	ManagerOf(Server)->SetCompassViewDistanceForActorRepresentation(RepresentationsOf(Server)[0], CVD_Far);
	Advance(0.5);
	EXPECT_EQ(RepresentationsOf(Client)[0]->GetCompassViewDistance(), CVD_Far);
	// The client's choice must neither reach the server nor be overwritten by the server's value
	// while time advances.
	ManagerOf(Client)->SetCompassViewDistanceForActorRepresentation(RepresentationsOf(Client)[0], CVD_Off);
	Advance(0.5);
	EXPECT_EQ(RepresentationsOf(Client)[0]->GetCompassViewDistance(), CVD_Off);
	EXPECT_EQ(RepresentationsOf(Server)[0]->GetCompassViewDistance(), CVD_Far);

	UKRMapCompassSettings* Settings = ChangeDefaults<UKRMapCompassSettings>();
	EXPECT_EQ(Settings->mCompassViewDistances.Num(), 5);
	// With its entry removed, this distance must yield 0 instead of failing. It is asked for twice
	// but may be logged only once, so that repeated queries do not flood the log.
	Settings->mCompassViewDistances.Remove(CVD_Mid);
	const FLogLines Log;
	EXPECT_EQ(ManagerOf(Client)->GetDistanceValueFromCompassViewDistance(CVD_Near), 10000.f);
	EXPECT_EQ(ManagerOf(Client)->GetDistanceValueFromCompassViewDistance(CVD_Mid), 0.f);
	EXPECT_EQ(ManagerOf(Client)->GetDistanceValueFromCompassViewDistance(CVD_Mid), 0.f);
	EXPECT_EQ(Log.Count(TEXT("CVD_Mid")), 1);
}

TEST_F(FClientTest, FarCratesUplinksAndHoistsAreOnTheMapUntilTheyGo)
{
	FTestWorld& World = Open();
	AKRCrate* Crate = nullptr;
	const FInventoryStack Ore(3, LoadContentClass(TEXT("Items/Desc_TinOre")));
	AKRItemPickup_Spawnable::SpawnInventoryCrate(World, { Ore }, FarAway, {}, Crate, EKRCrateType::CT_DeathCrate);
	SpawnBuilding(World, TEXT("Inventory/Build_Uplink"), FarAway + FVector(0, 5000, 0));
	SpawnBuilding(World, TEXT("Progression/Build_SkyHoist"), FarAway + FVector(0, 10000, 0));

	FTestWorld& Server = Restart(World);
	FTestWorld& Client = Connect(Server);
	// The client has no crate actor, so what it knows of the crate below can only come from the
	// representation.
	ASSERT_EQ(FindActor<AKRCrate>(Client), nullptr);
	for (const auto& [Type, Text] :
		{ std::pair(RT_DeathCrate, TEXT("Lost Belongings")), std::pair(RT_Default, TEXT("")), std::pair(RT_SpaceElevator, TEXT("Sky Hoist")) })
	{
		ASSERT_EQ(RepresentationsOf(Client, Type).Num(), 1);
		const UKRActorRepresentation* Representation = RepresentationsOf(Client, Type)[0];
		// The actor is taken from the server, the one side that is sure to have it. Destroying it
		// there must also clear the client's representation.
		AActor* Actor = RepresentationsOf(Server, Type)[0]->GetRealActor();
		EXPECT_EQ(Representation->GetRepresentationText().ToString(), Text);
		EXPECT_EQ(Representation->GetActorLocation(), Actor->GetActorLocation());
		EXPECT_EQ(Representation->GetRepresentationColor().A, 1.f);
		EXPECT_EQ(Representation->GetRepresentationTexture() != nullptr, Type != RT_Default);
		EXPECT_NE(Representation->GetRepresentationCompassMaterial(), nullptr);

		Actor->Destroy();
		Advance(0.5);
		EXPECT_EQ(RepresentationsOf(Client, Type).Num(), 0);
	}
}

TEST_F(FClientTest, MarkedDropHasOneRepresentationAtItsPlaceOnEveryMachine)
{
	FTestWorld* Server = &Open();
	FTestWorld* Client = &Connect(*Server);
	// The drop is within the client's reach, so that the client's copy spawns a marker of its own.
	const FVector Near = (*Server)->GetFirstPlayerController()->GetPawn()->GetActorLocation() + FVector(500, 300, 0);
	const FInventoryStack Stone(1, LoadContentClass(TEXT("Items/Desc_SurveyStone")));
	// The place is read from the spawned drop and not from the requested spot, so the test does
	// not depend on the drop landing exactly there.
	const FVector Place = AKRItemPickup_Spawnable::CreateItemDrop(nullptr, *Server, Stone, Near, FRotator::ZeroRotator)->GetActorLocation();
	Advance(1.0);

	for (const bool bRestart : { false, true })
	{
		if (bRestart)
		{
			CloseWorld(*Client);
			Server = &Restart(*Server);
			Client = &Connect(*Server);
		}
		ASSERT_NE(FindActor<AKRItemPickup_Spawnable>(*Client), nullptr) << bRestart;
		for (FTestWorld* World : { Server, Client })
		{
			// The client could hold both the replicated representation and one from its own copy
			// of the drop. Exactly one may remain, before and after the restart.
			ASSERT_EQ(RepresentationsOf(*World, RT_Crate).Num(), 1) << bRestart;
			EXPECT_TRUE(RepresentationsOf(*World, RT_Crate)[0]->GetActorLocation().Equals(Place, 1.0)) << bRestart;
		}
	}

	FindActor<AKRItemPickup_Spawnable>(*Server)->Destroy();
	Advance(0.5);
	EXPECT_EQ(RepresentationsOf(*Server, RT_Crate).Num() + RepresentationsOf(*Client, RT_Crate).Num(), 0);
}

TEST_F(FClientTest, EachPlayerFindsHisFiltersAgainAfterARejoinAndARestart)
{
	// Lists the filters that are switched off, such as "map:trains", and skips those that are on.
	// The pawn is fetched on each call, because a player who rejoins gets a new one.
	const auto Hidden = [](FTestWorld& Client)
	{
		APawn* Pawn = Client.GetPlayer()->GetPawn();
		FString Result;
		for (const auto& [Type, Name] : { std::pair(RT_Train, TEXT("trains")), std::pair(RT_Crate, TEXT("crates")) })
		{
			Result += ManagerOf(Client)->GetMapRepresentationTypeFilter(Pawn, Type) ? FString() : FString(TEXT("map:")) + Name;
			Result += ManagerOf(Client)->GetCompassRepresentationTypeFilter(Pawn, Type) ? FString() : FString(TEXT("compass:")) + Name;
		}
		return Result;
	};
	FTestWorld* Server = &Open();
	FTestWorld* Ada = &Connect(*Server, TEXT("Ada"));
	FTestWorld* Bo = &Connect(*Server, TEXT("Bo"));
	const TStrongObjectPtr<URepresentationListener> Listener = ListenTo(*Ada);
	// Without a pawn the call must change nothing. It must not raise an event either, which is why
	// the listener below reports only three.
	ManagerOf(*Ada)->SetMapRepresentationTypeFilter(nullptr, RT_Crate, false);
	EXPECT_TRUE(ManagerOf(*Ada)->GetMapRepresentationTypeFilter(nullptr, RT_Crate));
	ManagerOf(*Ada)->SetMapRepresentationTypeFilter(Ada->GetPlayer()->GetPawn(), RT_Train, false);
	ManagerOf(*Ada)->SetCompassRepresentationTypeFilter(Ada->GetPlayer()->GetPawn(), RT_Train, false);
	ManagerOf(*Ada)->SetCompassRepresentationTypeFilter(Ada->GetPlayer()->GetPawn(), RT_Train, true);
	ManagerOf(*Bo)->SetCompassRepresentationTypeFilter(Bo->GetPlayer()->GetPawn(), RT_Crate, false);
	EXPECT_EQ(Listener->Take(), TEXT("-mapfilter -compassfilter +compassfilter"));

	// The first pass rejoins the running server and the second a restarted one. The pauses let the
	// filters reach the server before the clients close, and let it notice that they have left.
	for (const bool bRestart : { false, true })
	{
		Advance(1.0);
		CloseWorld(*Ada);
		CloseWorld(*Bo);
		Advance(1.0);
		Server = bRestart ? &Restart(*Server) : Server;
		// Bo now joins before Ada, the reverse of the first time, so filters handed out by order
		// of arrival would end up with the wrong player.
		Bo = &Connect(*Server, TEXT("Bo"));
		Ada = &Connect(*Server, TEXT("Ada"));
		EXPECT_EQ(Hidden(*Ada), TEXT("map:trains")) << bRestart;
		EXPECT_EQ(Hidden(*Bo), TEXT("compass:crates")) << bRestart;
	}
}

TEST_F(FClientTest, PingShowsOnEveryMachineForItsTimeInItsOwnersColour)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server);
	AKRPlayerState* const Player = Server->GetFirstPlayerController()->GetPlayerState<AKRPlayerState>();
	// White is what a ping without an owner must show, so a white player colour would make the two
	// cases below look alike.
	ASSERT_NE(Player->GetPlayerColorData().PingColor, FLinearColor::White);

	for (AKRPlayerState* Owner : { Player, static_cast<AKRPlayerState*>(nullptr) })
	{
		// Spawning is deferred so that the owner is already set when the ping begins play.
		auto* Ping = Server->SpawnActorDeferred<AKRAttentionPingActor>(LoadContentClass(TEXT("Representation/Ping")), FTransform(FarAway));
		Ping->SetOwningPlayerState(Owner);
		Ping->FinishSpawning(FTransform(FarAway));
		Advance(4.8);
		for (FTestWorld* World : { &Server, &Client })
		{
			ASSERT_EQ(RepresentationsOf(*World, RT_Ping).Num(), 1);
			EXPECT_EQ(RepresentationsOf(*World, RT_Ping)[0]->GetActorLocation(), FarAway);
			EXPECT_EQ(RepresentationsOf(*World, RT_Ping)[0]->GetRepresentationColor(), Owner ? Owner->GetPlayerColorData().PingColor : FLinearColor::White);
		}
		// The representation is still there after 4.8 seconds and must be gone by 5.5, while the
		// ping actor outlives it. After five more seconds the client's actor must be gone as well.
		Advance(0.7);
		EXPECT_EQ(RepresentationsOf(Server, RT_Ping).Num() + RepresentationsOf(Client, RT_Ping).Num(), 0);
		EXPECT_NE(FindActor<AKRAttentionPingActor>(Client), nullptr);
		Advance(5.0);
		EXPECT_EQ(FindActor<AKRAttentionPingActor>(Client), nullptr);
	}
}

TEST_F(FClientTest, BeaconBecomesAMarkerAndStaysWhenItsMarkerIsRefused)
{
	FTestWorld& Server = Open();
	AKRMapManager* const Map = AKRMapManager::Get(Server.Get());
	// With room for one marker, the first beacon turns into it and does not survive as an actor.
	// The second finds the map full and has to stay and represent itself.
	SetValue(Map, TEXT("mMaxNumMapMarkers"), 1);
	const auto SpawnBeacon = [&] { return Server->SpawnActor<AKRBeacon>(LoadContentClass(TEXT("/Tests/Representation/Waypost")), FTransform(FarAway)); };
	EXPECT_FALSE(IsValid(SpawnBeacon()));
	ASSERT_EQ(Map->GetMapMarkerSlots().Num(), 1);
	const FMapMarker& Marker = Map->GetMapMarkerSlots()[0];
	EXPECT_EQ(Marker.Name, TEXT("Waypost"));
	EXPECT_EQ(Marker.Color, FLinearColor::Yellow);
	EXPECT_TRUE(Marker.Location.Equals(FarAway));

	AKRBeacon* Beacon = SpawnBeacon();
	ASSERT_TRUE(IsValid(Beacon));
	EXPECT_EQ(Beacon->GetRepresentationText().ToString(), TEXT("Waypost"));
	EXPECT_EQ(Beacon->GetRepresentationColor(), FLinearColor::Yellow);
	EXPECT_EQ(Beacon->GetCompassViewDistance(), ECompassViewDistance::CVD_Far);

	// The map of the next session has room.
	FTestWorld& Next = Restart(Server);
	EXPECT_FALSE(FindActor<AKRBeacon>(Next));
	// The limit was set only on the first world's manager. After the restart the remaining beacon
	// can become a marker too, which makes two, and empty slots are left out of the count.
	EXPECT_EQ(AKRMapManager::Get(Next.Get())->GetMapMarkerSlots().FilterByPredicate([](const FMapMarker& Each) { return Each.IsValid(); }).Num(), 2);
}
