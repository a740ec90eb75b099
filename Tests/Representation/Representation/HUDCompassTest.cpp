/*
 * Tests the compass entries that a player's HUD keeps for the representations in his world. In a
 * standalone world, Place puts a representation around the camera, Look changes its entry and has
 * the HUD work it out again, and the test reads the results from that same entry. The last test
 * uses a connection instead: a pin changes on the server, and the entries of the client's HUD have
 * to follow.
 */
#include "Camera/PlayerCameraManager.h"
#include "LocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "Representation/KRPingActorRepresentation.h"
#include "RepresentationFixture.h"
#include "UI/KRHUD.h"

namespace
{
	AKRHUD& HUDOf(FTestWorld& World) { return *World.GetPlayer()->GetHUD<AKRHUD>(); }

	// Returns null if there is no entry. The pointer leads into the HUD's own array, so it should
	// not be kept while representations come or go.
	const FCompassEntry* FindEntry(FTestWorld& World, const UKRActorRepresentation* Representation)
	{
		return HUDOf(World).GetCompassEntries().FindByPredicate(
			[Representation](const FCompassEntry& Entry) { return Entry.RepresentingActor == Representation; });
	}
}

/** The compass of a player who stands alone and looks north, with representations that a test places around him. */
class CompassOfALocalPlayer : public FRepresentationFixture
{
protected:
	// Place and Look use the player's camera manager and HUD without a check, so he has to join
	// before a test's body runs.
	CompassOfALocalPlayer()
	{
		AddLocalPlayer(World);
		Advance(1.0);
	}

	/** Places a representation at a bearing and a distance from the camera. A positive bearing lies to the right. */
	UKRActorRepresentation* Place(double Bearing, double Distance, ERepresentationType Type = ERepresentationType::RT_Default)
	{
		const APlayerCameraManager& Camera = *World.GetPlayer()->PlayerCameraManager;
		// Only the yaw is used, so the place is level with the camera and Distance is also the
		// horizontal distance.
		const FVector Direction = FRotator(0, Camera.GetCameraRotation().Yaw + Bearing, 0).Vector();
		return ManagerOf(World)->CreateAndAddNewRepresentationNoActor(
			Camera.GetCameraLocation() + Direction * Distance, nullptr, FLinearColor::White, 0.f, true, true, Type);
	}
	/** Returns the entry of a representation, after changing it and working out the compass. */
	const FCompassEntry& Look(const UKRActorRepresentation* Representation, TFunctionRef<void(FCompassEntry&)> Change = [](FCompassEntry&) {})
	{
		// The HUD hands out its entries as const, but a test has to alter the real one. The entry
		// must exist, as the result of the search is not checked.
		FCompassEntry& Entry = const_cast<FCompassEntry&>(*FindEntry(World, Representation));
		Change(Entry);
		// Has to follow the change, because alpha and offset are worked out here.
		HUDOf(World).UpdateCompassData(0.f);
		return Entry;
	}

	FTestWorld& World = Open(FString(), { NM_Standalone });
};

TEST_F(CompassOfALocalPlayer, EntriesStandAtTheirBearingsAndFadeTowardsTheEnds)
{
	struct FCase
	{
		double Bearing;
		bool bImportant;
		float Offset, Alpha;
	};
	// The compass spans 100 degrees, so the offset is 0.5 + bearing / 100: 25 gives 0.75 and 45
	// gives 0.95. At 51 an ordinary entry is past the end and gets zeros. An important one does
	// not fade and is held between 0.01 and 0.99, so 120, which would give 1.7, stands at 0.99.
	for (const auto& [Bearing, bImportant, Offset, Alpha] : std::initializer_list<FCase>{
			 { 0, false, 0.5f, 1.f },
			 { 25, false, 0.75f, 1.f },
			 { -25, false, 0.25f, 1.f },
			 { 45, false, 0.95f, 0.588f },
			 { -45, false, 0.05f, 0.588f },
			 { 51, false, 0.f, 0.f },
			 { 180, false, 0.f, 0.f }, // what lies straight behind
			 { 45, true, 0.95f, 1.f },
			 { 120, true, 0.99f, 1.f },
			 { -120, true, 0.01f, 1.f },
			 { 180, true, 0.99f, 1.f },
		 })
	{
		const FCompassEntry& Entry = Look(Place(Bearing, 4000), [bImportant](FCompassEntry& Each) { Each.bImportant = bImportant; });
		EXPECT_NEAR(Entry.Alpha, Alpha, 0.01f) << Bearing;
		EXPECT_NEAR(Entry.Offset, Offset, 0.005f) << Bearing;
		// The distance is kept up to date even for entries that are hidden.
		EXPECT_NEAR(Entry.Distance, 4000.f, 1.f);
	}
}

TEST_F(CompassOfALocalPlayer, EntriesHideBeyondTheirViewDistanceAndWithTheirType)
{
	const UKRActorRepresentation* const Representation = Place(5, 5001, ERepresentationType::RT_Beacon);
	// At a distance of 5001, a limit of 5000 hides the entry and 5010 shows it. A negative limit
	// means none.
	EXPECT_EQ(Look(Representation, [](FCompassEntry& Entry) { Entry.ViewDistance = 5000.f; }).Alpha, 0.f);
	EXPECT_EQ(Look(Representation, [](FCompassEntry& Entry) { Entry.ViewDistance = 5010.f; }).Alpha, 1.f);
	EXPECT_EQ(Look(Representation, [](FCompassEntry& Entry) { Entry.ViewDistance = -1.f; }).Alpha, 1.f);

	APawn* const Pawn = World.GetPlayer()->GetPawn();
	// Ends with the type shown, so that the hiding checked after the loop can only come from the
	// entry's own visibility.
	for (const bool bIsShown : { false, true })
	{
		ManagerOf(World)->SetCompassRepresentationTypeFilter(Pawn, ERepresentationType::RT_Beacon, bIsShown);
		EXPECT_EQ(Look(Representation).Alpha, bIsShown ? 1.f : 0.f);
	}
	HUDOf(World).SetCompassEntryVisibility(const_cast<UKRActorRepresentation*>(Representation), false);
	EXPECT_EQ(Look(Representation).Alpha, 0.f);

	// What appears while he has no body is filtered once he has one.
	ManagerOf(World)->SetCompassRepresentationTypeFilter(Pawn, ERepresentationType::RT_Beacon, false);
	World.GetPlayer()->UnPossess();
	Advance(0.1);
	const UKRActorRepresentation* const Late = Place(5, 4000, ERepresentationType::RT_Beacon);
	World.GetPlayer()->Possess(Pawn);
	EXPECT_EQ(Look(Late).Alpha, 0.f);
}

TEST_F(CompassOfALocalPlayer, OnlyTheFirstOfTheEntriesNearestToTheCentreShowsItsName)
{
	Place(-15, 3000);
	// Shares its bearing with the next one, and both are nearer to the centre than the one at -15.
	// The tie goes to the one placed first.
	const UKRActorRepresentation* const First = Place(4, 3000);
	Place(4, 6000);
	const auto GetNamed = [&]
	{
		HUDOf(World).UpdateCompassData(0.f);
		// An entry may keep its name flag while it is invisible, so only those with some alpha
		// count. The filter returns copies, which later updates do not touch.
		return HUDOf(World).GetCompassEntries().FilterByPredicate([](const FCompassEntry& Entry) { return Entry.bShouldShowName && Entry.Alpha > 0.f; });
	};
	const TArray<FCompassEntry> Named = GetNamed();
	ASSERT_EQ(Named.Num(), 1);
	EXPECT_EQ(Named[0].RepresentingActor, First);

	World.GetPlayer()->UnPossess();
	EXPECT_TRUE(GetNamed().IsEmpty()) << "a player without a body reads no names";
}

TEST_F(FRepresentationFixture, TheCompassOfAClientFollowsTheServersRepresentationsAndThePlayersSavedFilters)
{
	FTestWorld& Server = Open();
	AMapPin* const Pin = SpawnPin(Server);
	Pin->Label = TEXT("Old mill");
	FTestWorld& Client = Connect(Server);

	// Searches anew on each call, and tells a missing entry from one that exists but is hidden.
	const auto GetText = [&]() -> FString
	{
		const TArray<UKRActorRepresentation*> Representations = RepresentationsOf(Client);
		const FCompassEntry* const Entry = Representations.IsEmpty() ? nullptr : FindEntry(Client, Representations[0]);
		return !Entry ? TEXT("nothing") : Entry->bVisible ? Entry->Text.ToString() : TEXT("hidden");
	};
	// After each change the server's manager is told to refresh the pin, and then a second passes
	// in which the client can receive it.
	ManagerOf(Server)->UpdateRepresentationOfActor(Pin);
	Advance(1.0);
	EXPECT_EQ(GetText(), TEXT("Old mill"));

	Pin->Label = TEXT("New mill");
	ManagerOf(Server)->UpdateRepresentationOfActor(Pin);
	Advance(1.0);
	EXPECT_EQ(GetText(), TEXT("New mill"));

	Pin->bInCompass = false;
	ManagerOf(Server)->UpdateRepresentationOfActor(Pin);
	Advance(1.0);
	EXPECT_EQ(GetText(), TEXT("hidden"));

	// Back in the compass, so that the filter is the only thing left that can hide the entry.
	Pin->bInCompass = true;
	ManagerOf(Server)->UpdateRepresentationOfActor(Pin);
	ManagerOf(Client)->SetCompassRepresentationTypeFilter(Client.GetPlayer()->GetPawn(), ERepresentationType::RT_Default, false);
	Advance(1.0);
	CloseWorld(Client);
	Advance(1.0);
	// Connect uses the same default name again, so the server meets the same player and can give
	// him his saved filter.
	FTestWorld& Again = Connect(Server);
	ASSERT_FALSE(RepresentationsOf(Again).IsEmpty());
	ASSERT_TRUE(FindEntry(Again, RepresentationsOf(Again)[0]));
	EXPECT_TRUE(FindEntry(Again, RepresentationsOf(Again)[0])->bFilteredOut);

	Pin->Destroy();
	Advance(1.0);
	// Searches by type, as players' bodies may have entries too. An entry may have no
	// representation, hence the check for null first.
	EXPECT_FALSE(HUDOf(Again).GetCompassEntries().ContainsByPredicate([](const FCompassEntry& Entry)
		{ return Entry.RepresentingActor && Entry.RepresentingActor->GetRepresentationType() == ERepresentationType::RT_Default; }));
}
