/*
 * Checks that a server and its clients agree on map markers, their stamps and the players'
 * highlights, through bad lines, late joins and restarts. The tests on Markers change the map
 * through the manager of one world, advance time until the messages have arrived, and compare the
 * worlds with each other or with a list of names kept by the test. The tests on Stamps play alone
 * in a standalone world and read the outcome from components of the map manager: instance data of
 * the stamps, a fade value and the mesh of a highlight. A restart or a travel replaces the
 * manager, so later checks have to fetch it again.
 */
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/GameInstance.h"
#include "Engine/StaticMesh.h"
#include "LocalPlayer.h"
#include "Map/KRMapCompassSettings.h"
#include "MapFixture.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Math/RandomStream.h"
#include "OneCore.h"
#include "Representation/KRMapMarkerRepresentation.h"
#include "SeedOf.h"

namespace
{
	// Random and NumChanges belong to the fixture, so the changes of one test draw from one stream
	// in whichever world they are made, and no two of them use the same name.
	class Markers : public FMapFixture
	{
	public:
		/** Describes all that the players of this world see of markers and highlights, in a form that is the same on all machines. */
		static FString Describe(UWorld* World)
		{
			const AKRMapManager& Map = MapOf(World);
			FString Text;
			int32 NumRepresentations = 0, NumStamps = 0;
			for (const FMapMarker& Marker : Map.GetMapMarkerSlots())
			{
				// Free slots stay in the array as invalid markers, so they are skipped here
				// instead of being described.
				if (Marker.IsValid())
				{
					const UKRMapMarkerRepresentation* Representation = Map.FindMapMarkerRepresentation(Marker);
					Text += FString::Printf(TEXT("%d %s at %s, representation %s\n"), Marker.MarkerID, *Marker.Name, *Marker.Location.ToString(),
						Representation ? *Representation->GetRepresentationText().ToString() : TEXT("missing"));
					NumStamps += Marker.MapMarkerType == ERepresentationType::RT_Stamp;
				}
			}
			// This counts from the side of the representations, not of the slots. One that
			// outlived its marker has no line above, but it still makes this number differ from
			// that of a world without it.
			for (const UKRActorRepresentation* Representation : AKRActorRepresentationManager::Get(World)->GetAllRepresentations())
			{
				NumRepresentations += Representation->IsA<UKRMapMarkerRepresentation>();
			}
			// The number of stamps by data stands beside the number of instances in the world, so
			// a stamp that one machine failed to draw or to remove shows up when two texts are
			// compared.
			Text += FString::Printf(TEXT("%d representations, %d stamps, %d in the world\n"), NumRepresentations, NumStamps, CountStamps(World));

			TArray<FString> Highlights;
			for (APlayerState* Player : World->GetGameState()->PlayerArray)
			{
				const UKRHighlightedMarker* Highlight = Map.GetHighlightedActorRepresentation(Cast<AKRPlayerState>(Player));
				const UKRActorRepresentation* Representation = Highlight ? Highlight->mActorRepresentation.Get() : nullptr;
				Highlights.Add(FString::Printf(
					TEXT("%s: %s\n"), *Player->GetPlayerName(), Representation ? *Representation->GetActorLocation().ToString() : TEXT("nothing")));
			}
			// Players can stand in a different order in the PlayerArray of each machine, so the
			// lines are sorted to make the texts comparable.
			Highlights.Sort();
			return Text + FString::Join(Highlights, TEXT(""));
		}

		static int32 CountStamps(UWorld* World)
		{
			int32 Num = 0;
			// Stamps can be spread over several components of the manager, so their instances are
			// added up.
			for (const auto* Stamps : TInlineComponentArray<UHierarchicalInstancedStaticMeshComponent*>(&MapOf(World)))
			{
				Num += Stamps->GetInstanceCount();
			}
			return Num;
		}

		/** Makes one random change of the map, as the player of this world or, on the server, as the game itself. */
		void ChangeSomething(FTestWorld& World, const TArray<FVector>& Spires)
		{
			AKRMapManager& Map = MapOf(World);
			// The slots include free ones, so the marker picked below may be invalid even when the
			// array is not empty. The cases that update or remove check for that.
			const TArray<FMapMarker> Slots = Map.GetMapMarkerSlots();
			const FMapMarker Marker = Slots.IsEmpty() ? FMapMarker() : Slots[Random.RandHelper(Slots.Num())];
			// Places lie on a grid with steps of 1000 from -9000 to 9000, 19 by 19 in all, so
			// several markers can land on the same spot.
			const FVector Place(Random.RandRange(-9, 9) * 1000, Random.RandRange(-9, 9) * 1000, 0);
			FMapMarker Changed = MakeMarker(FString::FromInt(++NumChanges), Place, Random.RandHelper(2) ? RT_Stamp : RT_MapMarker);
			switch (Random.RandHelper(6))
			{
			case 0:
			// Two of the six draws add, against one that removes, so the map tends to fill up. The
			// marker also serves as the output, which is not read afterwards.
			case 1: Map.AddNewMapMarker(Changed, Changed); return;
			// The fresh marker takes over the ID of the picked one, so the update replaces name,
			// place and type at once.
			case 2: Changed.MarkerID = Marker.MarkerID; return Marker.IsValid() ? Map.UpdateMapMarker(Changed, false) : void();
			case 3: return Marker.IsValid() ? Map.RemoveMapMarker(Marker) : void();
			// Highlights belong to a player, so a world without one skips this. Three draws of
			// four switch the highlight on, and one switches it off.
			case 4: return World.GetPlayer() ? Map.SetMarkerHighlighted(Marker, Random.RandHelper(4) > 0) : void();
			default:
				if (World.GetPlayer())
				{
					UKRActorRepresentation* Spire = AKRActorRepresentationManager::Get(World)->FindActorRepresentation(
						FindBuildableAt(World, Spires[Random.RandHelper(Spires.Num())]));
					// A client that has just joined may not have the representation of the spire
					// yet. The change is then dropped.
					return Spire ? Spire->SetHighlighted(true) : void();
				}
			}
		}

		using enum ERepresentationType;
		FRandomStream Random{ SeedOf(11) };
		int32 NumChanges = 0;
	};

	// World is declared before Map and both are initialized before the constructor's body runs, so
	// Map can be taken from World and the body can add the player.
	class Stamps : public FMapFixture
	{
	public:
		/** Opens a game with a player at its own machine. */
		Stamps()
		{
			AddLocalPlayer(World);
			Advance(1);
		}

		// Takes the first such component, which stands for all stamps as long as they share one
		// icon.
		UHierarchicalInstancedStaticMeshComponent* GetStamps() const { return Map.FindComponentByClass<UHierarchicalInstancedStaticMeshComponent>(); }
		FMapMarker AddStamp(const FVector& Location)
		{
			FMapMarker Added;
			Map.AddNewMapMarker(MakeMarker(TEXT("Stamp"), Location, ERepresentationType::RT_Stamp), Added);
			return Added;
		}
		/** Returns the custom data of the stamp that a trace down at a place hits. */
		TArray<float> GetDataAt(const FVector& Location, FHitResult* OutHit = nullptr) const
		{
			FHitResult Hit;
			// The trace runs from 1000 units above the place down to it, so it finds a stamp by
			// where it is and not by its number.
			World->LineTraceSingleByChannel(Hit, Location + FVector(0, 0, 1000), Location, ECC_GameTraceChannel6);
			const auto* Component = Cast<UHierarchicalInstancedStaticMeshComponent>(Hit.GetComponent());
			if (OutHit)
			{
				*OutHit = Hit;
			}
			// Custom data is one flat array with five floats for each instance: instance 1 owns
			// the elements 5 to 9. If the trace hits no stamp, the result is empty, so callers
			// that index it rely on a hit.
			return Component ? TArray<float>(&Component->PerInstanceSMCustomData[Hit.Item * 5], 5) : TArray<float>();
		}

		/** Returns the mesh that shows a highlight, or null. */
		UStaticMeshComponent* FindBeam() const
		{
			for (UStaticMeshComponent* Mesh : TInlineComponentArray<UStaticMeshComponent*>(&MapOf(World)))
			{
				// The highlight has no component class of its own, so it is recognized by the mesh
				// that the settings name.
				if (Mesh->GetStaticMesh() == GetDefault<UKRMapCompassSettings>()->GetHighlightedMarkerMesh())
				{
					return Mesh;
				}
			}
			return nullptr;
		}

		FTestWorld& World = Open(FString(), { NM_Standalone });
		// Refers to the manager that exists when the fixture is built. After a travel it must not
		// be used any more; MapOf(World) then finds the new one.
		AKRMapManager& Map = MapOf(World);
	};
}

TEST_F(Markers, PlayersWhoComeAndGoOverABadLineShareOneMapAndASaveKeepsIt)
{
	FTestWorld* Server = &Open();
	// The spires stand at X 20000, beyond the markers, which reach 9000 at most. They are
	// highlight targets that are not markers.
	const TArray<FVector> Spires = { FVector(20000, -8000, 0), FVector(20000, -6000, 0), FVector(20000, -4000, 0) };
	for (const FVector& Spire : Spires)
	{
		SpawnBuilding(*Server, TEXT("Map/Build_WatchSpire"), Spire);
	}
	const TCHAR* const Names[] = { TEXT("Ada"), TEXT("Bo"), TEXT("Cy") };
	// No program starts sooner after its end. Whoever came back at once could overtake his own goodbye, and would play twice until his old connection times out.
	constexpr double FastestStart = 0.5;
	for (int32 Round = 0; Round < 3; ++Round)
	{
		// Each round gets its own seed, so losses and jitter fall on different messages.
		NetSockets::SetLocalConditions({ .Delay = 0.08, .Jitter = 0.05, .Loss = 0.05, .Seed = SeedOf(Round + 1) });
		FTestWorld* Clients[std::size(Names)] = {};
		for (int32 Step = 0; Step < 200; ++Step)
		{
			const int32 Player = Random.RandHelper(std::size(Names));
			if (!Clients[Player])
			{
				// A player who is away joins, and makes a change in the same step.
				Clients[Player] = &Connect(*Server, Names[Player]);
			}
			else if (Random.RandHelper(40) == 0)
			{
				CloseWorld(*Clients[Player]);
				Clients[Player] = nullptr;
				Advance(FastestStart);
				continue;
			}
			ChangeSomething(*Clients[Player], Spires);
			if (Random.RandHelper(5) == 0)
			{
				ChangeSomething(*Server, Spires);
			}
			// The pause is 0.1 seconds on average and often shorter than the delay of the line, so
			// changes of different players cross on their way.
			Advance(Random.FRandRange(0.f, 0.2f));
		}
		// The bad line ends before the comparison, and whoever is away joins again, so that the
		// worlds can settle during the pause below.
		NetSockets::SetLocalConditions(FNetLineConditions());
		for (int32 Player = 0; Player < int32(std::size(Names)); ++Player)
		{
			Clients[Player] = Clients[Player] ? Clients[Player] : &Connect(*Server, Names[Player]);
		}
		Advance(15);

		const FString Expected = Describe(*Server);
		// Without this, worlds that lost everything would also count as equal.
		ASSERT_GT(MapOf(*Server).GetNumMapMarkers(), 5);
		for (FTestWorld* Client : Clients)
		{
			ASSERT_EQ(Describe(*Client), Expected) << "Round " << Round;
			CloseWorld(*Client);
		}
		Advance(1);
		// The old world ends here, so Server has to point to the new one. The spires are not
		// spawned again: they have to come back with the save.
		Server = &Restart(*Server);
		TArray<FTestWorld*> Returned;
		for (const TCHAR* Name : Names)
		{
			// The names have to be the same as before, because the description lists the highlight
			// of each player by name. For that reason the server too is compared only after the
			// three have returned.
			Returned.Add(&Connect(*Server, Name));
		}
		Advance(15);
		ASSERT_EQ(Describe(*Server), Expected) << "After restart " << Round;
		for (FTestWorld* Client : Returned)
		{
			ASSERT_EQ(Describe(*Client), Expected) << "After restart " << Round;
			// The next round starts with no clients, so a connection left open here would let a
			// name play twice.
			CloseWorld(*Client);
		}
	}
}

TEST_F(Markers, TheFirstMarkerOfAJoinerReplacesNobodysAndHeCanStillChangeAndRemoveIt)
{
	FTestWorld& Server = Open();
	for (int32 Index = 0; Index < 200; ++Index)
	{
		AddMarker(Server, FString::Printf(TEXT("Old %d"), Index));
	}
	const TArray<FString> OldNames = GetMarkerNames(Server);
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	// Not waiting for the body lets the test act while the old markers are still on their way to
	// the client.
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"), { .bWaitForBody = false });
	ASSERT_TRUE(AdvanceUntil([&] { return AKRMapManager::Get(Client.Get()) != nullptr; }, 10));
	// Guards the premise: if the client knew the 200 markers by now, it could pick a free slot
	// without a conflict.
	ASSERT_LT(MapOf(Client).GetNumMapMarkers(), 100);

	FMapMarker Mine = AddMarker(Client, TEXT("Mine"));
	Mine.Name = TEXT("Still mine");
	// Update and highlight follow at once with the ID that the client knows, before the server can
	// have answered. They must still reach this marker and not an old one with that ID.
	MapOf(Client).UpdateMapMarker(Mine, false);
	MapOf(Client).SetMarkerHighlighted(Mine, true);
	Advance(0.5);
	TArray<FString> Expected = OldNames;
	// The names are compared in order, so the new marker has to come after the 200 old ones.
	Expected.Add(TEXT("Still mine"));
	EXPECT_EQ(GetMarkerNames(Server), Expected);
	const UKRHighlightedMarker* Highlight = MapOf(Server).GetHighlightedActorRepresentation(StateOf(Server, TEXT("Ada")));
	ASSERT_TRUE(Highlight && Highlight->mActorRepresentation);
	EXPECT_EQ(Highlight->mActorRepresentation->GetRepresentationText().ToString(), TEXT("Still mine"));

	// His marker may have moved to its final slot by now.
	const FMapMarker* const Shown = MapOf(Client).GetMapMarkerSlots().FindByPredicate([&](const FMapMarker& Each) { return Each.Name == Mine.Name; });
	ASSERT_TRUE(Shown);
	// Shown points into the slots that the removal changes, so a copy is passed.
	MapOf(Client).RemoveMapMarker(FMapMarker(*Shown));
	Advance(10);
	EXPECT_EQ(GetMarkerNames(Server), OldNames);
	EXPECT_EQ(GetMarkerNames(Client), OldNames);
}

TEST_F(Markers, NewMarkersReplaceNoneThatTheirPlayerHasNotReceivedYet)
{
	FTestWorld& Server = Open();
	TArray<FString> Expected;
	for (int32 Index = 0; Index < 180; ++Index)
	{
		Expected.Add(AddMarker(Server, FString::Printf(TEXT("Old %d"), Index)).Name);
	}
	FTestWorld& Ada = Connect(Server, TEXT("Ada"));
	Advance(8);
	NetSockets::SetLocalConditions({ .Delay = 0.15 });
	FTestWorld& Bo = OpenClient(Server, TEXT("?Name=Bo"), { .bWaitForBody = false });
	ASSERT_TRUE(AdvanceUntil([&] { return AKRMapManager::Get(Bo.Get()) != nullptr; }, 10));

	// This marker keeps the ID of its first moment through the whole transfer and is updated with
	// it only at the end. It joins the expected names there, under its new name.
	FMapMarker InDialog = AddMarker(Bo, TEXT("Stamp"));
	// At any moment of the transfer, some markers are on their way to him. In the end, both players fill the same free slots.
	for (int32 Index = 0; Index < 30; ++Index)
	{
		Expected.Add(AddMarker(Bo, FString::Printf(TEXT("Bo's %d"), Index)).Name);
		if (Index >= 20)
		{
			Expected.Add(AddMarker(Ada, FString::Printf(TEXT("Ada's %d"), Index)).Name);
		}
		// The first 20 pauses make 3.4 seconds of quick additions during the transfer. The last 10
		// are longer, and in those steps both players add at the same moment, so they can choose
		// the same slot.
		Advance(Index < 20 ? 0.17 : 0.6);
	}
	Advance(5);
	InDialog.Name = TEXT("Named at last");
	Expected.Add(InDialog.Name);
	MapOf(Bo).UpdateMapMarker(InDialog, false);
	FMapMarker Known = MapOf(Bo).GetMapMarkerSlots()[7];
	// Entry 7 of the list is still the name of the marker in slot 7, since the old markers were
	// added first and in order. This has to come before the list is sorted.
	Known.Name = Expected[7] = TEXT("Renamed");
	MapOf(Bo).UpdateMapMarker(Known, false);
	Advance(1);
	Expected.Sort();
	for (FTestWorld* const World : { &Server, &Ada, &Bo })
	{
		TArray<FString> Names = GetMarkerNames(*World);
		// Which player gets which slot is left open, so the names are compared without their
		// order.
		Names.Sort();
		EXPECT_EQ(Names, Expected);
	}
}

TEST_F(Markers, AHighlightEndsForWhoeverRemovesTheMarkerThatItMovesTo)
{
	FTestWorld& Server = Open();
	const FMapMarker First = AddMarker(Server, TEXT("First")), Second = AddMarker(Server, TEXT("Second"));
	FTestWorld& Ada = Connect(Server, TEXT("Ada"));
	FTestWorld& Bo = Connect(Server, TEXT("Bo"));
	MapOf(Bo).SetMarkerHighlighted(First, true);
	Advance(1);
	ASSERT_TRUE(MapOf(Ada).GetHighlightedActorRepresentation(StateOf(Ada, TEXT("Bo"))));

	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	MapOf(Bo).SetMarkerHighlighted(Second, true);
	Advance(0.05);
	// Bo's highlight is sent at 0 and this removal at 0.05 seconds. With 0.1 seconds on the way,
	// the server gets the highlight first, and Ada hears of it when the marker is already gone
	// from her map.
	MapOf(Ada).RemoveMapMarker(Second); // before she hears of the highlight
	Advance(1);
	for (FTestWorld* const World : { &Server, &Bo, &Ada })
	{
		// The highlight must not fall back to the first marker either, although that one still
		// exists.
		EXPECT_EQ(MapOf(*World).GetHighlightedActorRepresentation(StateOf(*World, TEXT("Bo"))), nullptr);
	}
}

TEST_F(Stamps, HighlightHoverAndFadeShowOnTheStampThatIsMeant)
{
	const FVector Near(20000, 500, 0), Far(20000, 900, 0);
	const FMapMarker First = AddStamp(Near), Second = AddStamp(Far);
	ASSERT_TRUE(GetStamps());
	EXPECT_EQ(GetStamps()->GetInstanceCount(), 2) << "Stamps with one icon share a component.";
	FHitResult Hit;
	ASSERT_EQ(GetDataAt(Far, &Hit).Num(), 5);
	FMapMarker Found;
	ASSERT_TRUE(Map.FindMapMarkerFromHitResult(Hit, Found));
	EXPECT_EQ(Found, Second);

	Map.SetMarkerHighlighted(Second, true);
	Map.UpdateHoveredMapMarker(Hit);
	const FLinearColor Color = PlayerOf(World).GetPlayerState<AKRPlayerState>()->GetPlayerColorData().PingColor;
	// The five floats are the hover flag, the highlight flag and the player's color. The other
	// stamp in the same component must stay at zero.
	EXPECT_EQ(GetDataAt(Far), TArray<float>({ 1, 1, Color.R, Color.G, Color.B }));
	EXPECT_EQ(GetDataAt(Near), TArray<float>({ 0, 0, 0, 0, 0 }));

	// The removal of the first stamp gives the second one its number.
	Map.RemoveMapMarker(First);
	// The highlight follows the marker from instance 1 to instance 0, while the hover flag is gone
	// without a call that clears it.
	EXPECT_EQ(GetDataAt(Far), TArray<float>({ 0, 1, Color.R, Color.G, Color.B }));
	Map.ClearHoveredMapMarker();
	Map.SetMarkerHighlighted(Second, false);
	EXPECT_EQ(GetDataAt(Far), TArray<float>({ 0, 0, 0, 0, 0 }));

	ChangeDefaults<UKRMapCompassSettings>()->mMapMarkerFadeOutDuration = 2.f;
	const auto GetVisibility = [&] { return GetStamps()->GetCustomPrimitiveDataFloat(0); };
	Map.SetMapMarkerComponentsVisible(true);
	Advance(0.2);
	EXPECT_EQ(GetVisibility(), 1.f);
	Map.SetMapMarkerComponentsVisible(false);
	Advance(1);
	// After 1 of 2 seconds the fade is at one half. The next pause brings it to 2.2 seconds, past
	// the end, so the value must then be exactly zero.
	EXPECT_NEAR(GetVisibility(), 0.5f, 0.05f);
	Advance(1.2);
	EXPECT_EQ(GetVisibility(), 0.f);
}

TEST_F(Stamps, AHighlightStandsInTheWorldUntilItsRepresentationGoes)
{
	AKRBuildable* Spire = SpawnBuilding(World, TEXT("Map/Build_WatchSpire"), FVector(20000, -8000, 0));
	AKRActorRepresentationManager::Get(World)->FindActorRepresentation(Spire)->SetHighlighted(true);
	ASSERT_TRUE(FindBeam());
	// The highlight of a spire stands 2400 units above the place of the building, while that of a
	// marker stands at the marker's own location.
	EXPECT_TRUE(FindBeam()->GetComponentLocation().Equals(FVector(20000, -8000, 2400)));
	const auto* Look = Cast<UMaterialInstanceDynamic>(FindBeam()->GetMaterial(0));
	ASSERT_TRUE(Look);
	EXPECT_EQ(Look->K2_GetVectorParameterValue(TEXT("PlayerColor")), PlayerOf(World).GetPlayerState<AKRPlayerState>()->GetPlayerColorData().PingColor);

	Spire->Destroy();
	// One tick has to be enough for the highlight to go with its building.
	Tick();
	EXPECT_FALSE(FindBeam());
	EXPECT_FALSE(Map.GetHighlightedActorRepresentation(PlayerOf(World).GetPlayerState<AKRPlayerState>()));
}

TEST_F(Stamps, AHighlightMovesWithItsMarkerAndReturnsToThePlayerWhoPlaysAlone)
{
	const FVector Place(20000, 500, 0), NewPlace(20000, 3000, 0);
	const FMapMarker Twin = AddStamp(Place);
	FMapMarker Marker = AddStamp(Place);
	Map.SetMarkerHighlighted(Marker, true);
	// Both stamps stand on one spot, so the place does not tell them apart. Removing the first one
	// moves the highlighted one to its number, and the flag must move along.
	Map.RemoveMapMarker(Twin);
	EXPECT_EQ(GetDataAt(Place)[1], 1.f) << "The stamp that is left is the highlighted one.";

	Marker.Location = NewPlace;
	Map.UpdateMapMarker(Marker, false);
	ASSERT_TRUE(FindBeam());
	EXPECT_TRUE(FindBeam()->GetComponentLocation().Equals(NewPlace));

	Save(World);
	// The travel destroys the manager, so a weak pointer is used to notice when it has gone.
	const TWeakObjectPtr<AKRMapManager> OldMap(&Map);
	World.Exec(TEXT("servertravel /Game/Maps/Start?loadgame=Restart"));
	// Waiting for the old manager to go keeps the checks from passing on the world before the
	// travel. The player must be there too, since the highlight is his.
	ASSERT_TRUE(AdvanceUntil([&] { return !OldMap.IsValid() && AKRMapManager::Get(World.Get()) && World.GetPlayer(); }, 20));
	Advance(2);
	ASSERT_EQ(MapOf(World).GetNumMapMarkers(), 1);
	ASSERT_TRUE(FindBeam()) << "The highlight is lost.";
	EXPECT_TRUE(FindBeam()->GetComponentLocation().Equals(NewPlace));
	EXPECT_TRUE(MapOf(World).GetHighlightedActorRepresentation(PlayerOf(World).GetPlayerState<AKRPlayerState>()));
}

TEST_F(Markers, ASavedMarkerWithALongNameReachesEverybodyAndKeepsItsSlot)
{
	FTestWorld& Server = Open();
	AddMarker(Server, TEXT("Short"));
	TArray<FMapMarker> Saved = MapOf(Server).GetMapMarkerSlots();
	Saved[0].Name = FString::ChrN(AKRMapManager::MaxMarkerNameLength + 1, TEXT('x'));
	// Writes the slots directly, because adding a marker with a name one character too long is
	// refused, as the end of this test shows.
	SetValue(&MapOf(Server), TEXT("mMapMarkers"), Saved);
	FTestWorld& Client = Connect(Restart(Server), TEXT("Ada"));
	Advance(3);
	EXPECT_EQ(GetMarkerNames(Client), TArray<FString>{ Saved[0].Name });
	// The long marker still holds slot 0, so the next one gets ID 1.
	EXPECT_EQ(AddMarker(Client, TEXT("New")).MarkerID, 1);

	FMapMarker Added;
	EXPECT_FALSE(MapOf(Client).AddNewMapMarker(MakeMarker(Saved[0].Name, FVector::ZeroVector), Added));
}

TEST_F(Markers, TheMapTakesAsManyMarkersAsItHasSlotsAndReusesThem)
{
	FTestWorld& World = Open();
	AKRMapManager& Map = MapOf(World);
	for (int32 Index = 0; Index < Map.GetMaxNumMapMarkers(); ++Index)
	{
		AddMarker(World, TEXT("Full"));
	}
	FMapMarker Added;
	// Both calls have to refuse: the second one runs only if the first returned false.
	EXPECT_FALSE(Map.CanAddNewMapMarker() || Map.AddNewMapMarker(FMapMarker(), Added));
	Map.RemoveMapMarker(Map.GetMapMarkerSlots()[7]);
	// The ID is the index of the slot, and 7 is the one slot that is free in a full map.
	EXPECT_EQ(AddMarker(World, TEXT("New")).MarkerID, 7);
	EXPECT_FALSE(Map.AddNewMapMarker(Map.GetMapMarkerSlots()[7], Added)) << "It has an ID already.";
}
