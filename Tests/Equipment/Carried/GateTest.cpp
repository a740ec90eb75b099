/*
 * Tests journeys through gates and tubes, from the entry to the moment when the traveller can walk
 * again. PutGates and PutTube build the passages and keep their ends in Near, Far and West. A
 * journey begins by walking in or by a direct call on the server, and TimeJourney runs the worlds
 * until a gate's traveller is released. The checks compare the server's character with the
 * client's own. The kept pointers are good only for the world in which the passages were built, so
 * a test that loads a game must not use them afterwards.
 */
#include "Belts.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildablePortalSatellite.h"
#include "Buildables/KRPipeHyperStart.h"
#include "Components/CapsuleComponent.h"
#include "FindActor.h"
#include "Gear.h"
#include "Inventory/KRItemPickup.h"
#include "Landscape.h"
#include "LandscapeHeightfieldCollisionComponent.h"
#include "Math/RandomStream.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Ports.h"
#include "SeedOf.h"

class Gates : public FGearFixture
{
public:
	const FVector Site = FVector(-6000, -6000, 0), FarSite = FVector(-6000, -2000, 0);

	void PutGates(const FVector& Location, const FVector& FarLocation)
	{
		// A further call makes Near and Far point to the new pair and does not remove the earlier
		// one.
		Near = SpawnBuilding<AKRBuildablePortal>(*Server, TEXT("Travel/Build_MistGate"), Location);
		Far = SpawnBuilding<AKRBuildablePortalSatellite>(*Server, TEXT("Travel/Build_FarGate"), FarLocation);
	}

	/** Builds a tube with a mouth at each end. */
	void PutTube(const FVector& Location, const FVector& Way)
	{
		const FVector Height(0, 0, 200);
		West = SpawnBuilding<AKRPipeHyperStart>(*Server, TEXT("Pipes/Build_TubeMouth"), Location);
		// Turned by 180 degrees, so that with a Way along X the two mouths look away from each
		// other.
		AKRPipeHyperStart* const East = SpawnBuilding<AKRPipeHyperStart>(
			*Server, LoadContentClass(TEXT("Pipes/Build_TubeMouth")), FTransform(FRotator(0, 180, 0), Location + Way));
		const AKRBuildablePipeHyper* const Tube = SpawnBuilding<AKRBuildablePipeHyper>(*Server, TEXT("Pipes/Build_Tube"), Location + Height,
			[&](AKRBuildablePipeHyper& Built) { *Built.GetMutableSplinePointData() = MakeStraightSpline(Way); });
		// Connection 0 is at the start of the tube and connection 1 at its end, so Way leads from
		// West to East.
		West->mConnection0->SetConnection(Tube->GetConnection0());
		East->mConnection0->SetConnection(Tube->GetConnection1());
	}

	/** Returns how long a player's journey takes. */
	double TimeJourney(const AKRCharacterPlayer* Player, double MaxSeconds)
	{
		const double Start = (*Server)->GetTimeSeconds();
		// A journey that takes longer than MaxSeconds fails the test but does not stop it, and the
		// time until then is returned.
		EXPECT_TRUE(AdvanceUntil([&] { return !Player->IsInPortal(); }, MaxSeconds));
		return (*Server)->GetTimeSeconds() - Start;
	}

	AKRBuildablePortal* Near = nullptr;
	AKRBuildablePortalSatellite* Far = nullptr;
	AKRPipeHyperStart* West = nullptr;
};

TEST_F(Gates, WhoeverWalksIntoOneComesWalkingOutOfTheOtherEmptyHandedOnTheWay)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Site + FVector(1000, 50, 0));
	PutGates(Site, FarSite);
	for (AActor* const Gate : std::initializer_list<AActor*>{ Near, Far })
	{
		GivePower(Gate);
	}
	Advance(0.2);
	// The gate gets power, a link and fuel before it is asked whether it can be passed, and then
	// has up to 30 seconds to get ready.
	Near->MakeLinkToPortal(Far);
	Near->GetFuelInventory()->AddStack(FInventoryStack(50, LoadContentClass(TEXT("Generators/Desc_Peat"))));
	ASSERT_TRUE(AdvanceUntil([&] { return Near->IsPortalTraversable(); }, 30, 0.1f));
	Slot(Ada.OnServer, TEXT("Mallet"));

	LookAt(Ada, Site + FVector(0, 50, 100));
	KeysOf(Ada).Press(EKeys::W);
	ASSERT_TRUE(AdvanceUntil([&] { return Ada.OnServer->IsInPortal(); }, 5));
	KeysOf(Ada).Release(EKeys::W);
	Advance(0.2);
	EXPECT_TRUE(Ada.Own->IsInPortal());
	EXPECT_FALSE(HeldBy(Ada.OnServer)->IsEquipped() || Ada.OnServer->GetCapsuleComponent()->IsCollisionEnabled());
	// The journey has already lasted 0.2 seconds when the measurement starts, which the tolerance
	// allows for.
	EXPECT_NEAR(TimeJourney(Ada.OnServer, 10), 2, 0.4);
	Tick();
	EXPECT_NEAR(Ada.OnServer->GetVelocity().X, 500, 50) << "He comes out of the front as fast as he went in.";
	Advance(0.5);
	EXPECT_FALSE(Ada.Own->IsInPortal());
	EXPECT_TRUE(HeldBy(Ada.OnServer)->IsEquipped() && HeldBy(Ada.Own)->IsEquipped());
	// The player goes in towards -X and comes out towards +X. This half turn also changes his
	// side: 50 beside the middle of the first gate becomes -50 at the second.
	EXPECT_LT(FVector::Dist2D(Ada.OnServer->GetActorLocation(), FarSite + FVector(450, -50, 0)), 150);
	EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()), 5);
	EXPECT_NEAR(FRotator::NormalizeAxis(Ada.Own->GetControlRotation().Yaw), 0, 5);
}

TEST_F(Gates, WhoeverTravelsWithHisBuildGunHoldsItAgainUnlessHeComesOutUnderWater)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Site);
	const FVector Pool(1000, 8000, -500);
	for (const FVector& Exit : { Pool, FarSite })
	{
		MoveTo(Ada, Site);
		PutGates(Site, Exit);
		Tap(Ada, EKeys::B);
		ASSERT_TRUE(Ada.OnServer->IsBuildGunEquipped());
		// Called directly, so these gates need no power, link or fuel.
		Ada.OnServer->StartPortal(Near, Far);
		Advance(0.2);
		EXPECT_FALSE(Ada.OnServer->IsBuildGunEquipped() || Ada.Own->IsBuildGunEquipped());
		TimeJourney(Ada.OnServer, 20);
		Advance(1.0);
		for (const AKRCharacterPlayer* const Body : { Ada.Own, Ada.OnServer })
		{
			EXPECT_EQ(Body->IsBuildGunEquipped(), Exit != Pool);
			EXPECT_EQ(HeldBy(Body) != nullptr, Exit != Pool);
		}
	}
}

TEST_F(Gates, ATravellerIsReleasedOnlyWhereTheWorldHasStreamedIn)
{
	Server = &OpenWorld(TEXT("/Game/Maps/Reedmarsh"));
	// The client joins this map by hand, so the player is put together here from the client, its
	// own pawn and the server's body of the same name.
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	Advance(3.0);
	const FPlayer Ada = { &Client, CastChecked<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn()), FindBody(*Server, TEXT("Ada")) };
	const FVector FarOre(30000, 0, 0);
	PutGates(FVector(0, 0, 3000), FarOre + FVector(-300, 0, 3000));
	// A single key of 0 makes the travel time zero at every distance. The half second that is
	// measured below must then come from waiting for the world around the exit.
	Near->mPortalTravelTimeOverDistance.GetRichCurve()->Reset();
	Near->mPortalTravelTimeOverDistance.GetRichCurve()->AddKey(0.f, 0.f);
	const auto HasFarOre = [&](UWorld* World)
	{
		for (TActorIterator<AKRItemPickup> It(World); It; ++It)
		{
			if (FVector::Dist2D(It->GetActorLocation(), FarOre) < 100)
			{
				return true;
			}
		}
		return false;
	};
	// The ore has to be missing on both sides at first, or finding it after the journey would
	// prove nothing.
	ASSERT_FALSE(HasFarOre(*Server) || HasFarOre(Client));

	Ada.OnServer->StartPortal(Near, Far);
	EXPECT_TRUE(Ada.OnServer->IsInPortal());
	EXPECT_GT(TimeJourney(Ada.OnServer, 20), 0.5);
	EXPECT_TRUE(HasFarOre(*Server) && HasFarOre(Client));
}

TEST_F(Gates, AClientThatNeverReportsIsReleasedAfterTheLongestTime)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Site);
	PutGates(Site, FarSite);
	// With every packet lost, no report of the client can reach the server, which then waits out
	// its limit of 30 seconds.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Ada.OnServer->StartPortal(Near, Far);
	// A second start during a journey must change nothing: the player is still expected at
	// FarSite.
	Ada.OnServer->StartPortal(Far, Near);
	EXPECT_NEAR(TimeJourney(Ada.OnServer, 40), 30, 0.5);
	EXPECT_LT(FVector::Dist2D(Ada.OnServer->GetActorLocation(), FarSite), 600);
	Ada.OnServer->StartPortal(Far, Near);
	EXPECT_FALSE(Ada.OnServer->IsInPortal()) << "The next journey needs a pause.";
}

TEST_F(Gates, WhoeverArrivesInABuildingThatWasPutOverTheExitWalksAway)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Site + FVector(300, 0, 0));
	PutGates(Site, FarSite);
	for (const TCHAR* const Building : { TEXT("Machines/Build_Smelter"), TEXT("Architecture/Build_SolidBlock") })
	{
		Ada.OnServer->StartPortal(Near, Far);
		ASSERT_TRUE(Ada.OnServer->IsInPortal());
		// The building goes up after the departure, so a check of the exit at the start of the
		// journey would not notice it.
		AKRBuildable* const InTheWay = SpawnBuilding(*Server, Building, FarSite + FVector(-300, 0, 100));
		TimeJourney(Ada.OnServer, 40);
		Advance(1.0);
		const FVector Arrival = Ada.OnServer->GetActorLocation();
		EXPECT_GT(Arrival.Z, 80);
		EXPECT_LT(FVector::Dist2D(Arrival, FarSite), 1500);
		EXPECT_LT(FVector::Dist(Arrival, Ada.Own->GetActorLocation()), 5);

		// The point lies on the line from the building through the player, so that he walks away
		// from it and not against it.
		LookAt(Ada, Arrival + (Arrival - InTheWay->GetActorLocation()).GetSafeNormal2D() * 5000);
		KeysOf(Ada).Press(EKeys::W);
		Advance(3.0);
		KeysOf(Ada).Release(EKeys::W);
		// Walking at about 500 a second, he could cover 1500 in 3 seconds. More than 1000 shows
		// that nothing held him for long.
		EXPECT_GT(FVector::Dist2D(Ada.OnServer->GetActorLocation(), Arrival), 1000);
		InTheWay->Destroy();
		Ada.OnServer->TeleportTo(Site + FVector(300, 0, 100), FRotator::ZeroRotator);
		// Besides letting him land, this gives the pause that is needed before the next journey.
		Advance(1.5);
	}
}

TEST_F(Gates, WhoeverArrivesAtAGateThatFacesAHillsideComesOutOnTheHill)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Site + FVector(300, 0, 0));
	PutGates(Site, FarSite);
	// A grid of 3 by 3 heights, 1000 apart. The fifth value is the middle one, and with the origin
	// at -1000 this peak of 600 stands at the landscape's own location, 300 from the far gate.
	FKHeightFieldElem Hill;
	Hill.Origin = FVector(-1000, -1000, 0);
	Hill.CellSize = 1000;
	Hill.NumX = 3;
	Hill.Heights = { 0, 0, 0, 0, 600, 0, 0, 0, 0 };
	for (UWorld* const World : { Server->Get(), Ada.Own->GetWorld() }) // A landscape is part of the map, and does not replicate.
	{
		ALandscape* const Landscape = World->SpawnActor<ALandscape>(ALandscape::StaticClass(), FTransform(FarSite - FVector(300, 0, 0)));
		Landscape->FindComponentByClass<ULandscapeHeightfieldCollisionComponent>()->SetHeightField(Hill);
	}
	Ada.OnServer->StartPortal(Near, Far);
	TimeJourney(Ada.OnServer, 40);
	Advance(2.0);
	EXPECT_GT(Ada.OnServer->GetActorLocation().Z, 150) << "Below the hill, the ground is at 0.";
	EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()), 5);
}

TEST_F(Gates, AJourneyThatWasSavedEndsAfterTheLoad)
{
	FPlayer Ada = Enter(TEXT("Ada"), Site);
	PutGates(Site, FarSite);
	Slot(Ada.OnServer, TEXT("Mallet"));
	Advance(100.0, 0.1f);
	Ada.OnServer->StartPortal(Near, Far);
	Advance(0.3);
	CloseWorld(*Ada.Client);
	RestartServer();
	// The old bodies went with their worlds, so the player has to be fetched again before anything
	// is checked.
	Ada = Enter(TEXT("Ada"), Site);
	ASSERT_TRUE(Ada.OnServer->IsInPortal());
	EXPECT_FALSE(HeldBy(Ada.OnServer)->IsEquipped());
	// The limit is a little above the 30 seconds after which a traveller is released in the worst
	// case.
	EXPECT_TRUE(AdvanceUntil([&] { return !Ada.OnServer->IsInPortal(); }, 35));
	Advance(0.5);
	EXPECT_TRUE(HeldBy(Ada.OnServer)->IsEquipped() && HeldBy(Ada.Own)->IsEquipped());
	EXPECT_FALSE(Ada.OnServer->IsHidden());
	EXPECT_LT(FVector::Dist2D(Ada.OnServer->GetActorLocation(), FarSite), 600);
}

TEST_F(Gates, ATravellerIsFreeAgainWhateverTheMomentOfTheSave)
{
	UClass* const Peat = LoadContentClass(TEXT("Generators/Desc_Peat"));
	FPlayer Ada = Enter(TEXT("Ada"), Site);
	Ada.OnServer->GetInventory()->AddStack(FInventoryStack(7, Peat));
	PutGates(Site, FarSite);
	PutTube(Site + FVector(-2000, 0, 0), FVector(0, 6000, 0));
	FRandomStream Random(SeedOf(1));
	for (int32 Round = 0; Round < 10; ++Round)
	{
		// Even rounds use the tube and odd ones the gate, and in the first two of every four the
		// client leaves before the save. Round 5, for example, is a gate journey whose player has
		// left. Four rounds cover all combinations.
		const bool bIsInTube = Round % 2 == 0, bLeavesBefore = Round % 4 < 2;
		const float Moment = Random.FRandRange(0.02f, 3.f);
		SCOPED_TRACE(testing::Message() << (bIsInTube ? "In a tube for " : "In a gate for ") << Moment << (bLeavesBefore ? ", left before the save" : ""));
		if (bIsInTube)
		{
			// The passages are looked up in each round, since the world was loaded anew and the
			// kept pointers belong to the closed one.
			ASSERT_TRUE(Ada.OnServer->GetKRMovementComponent()->EnterPipeHyper(FindActor<AKRPipeHyperStart>(*Server)));
		}
		else
		{
			Ada.OnServer->StartPortal(FindActor<AKRBuildablePortal>(*Server), FindActor<AKRBuildablePortalSatellite>(*Server));
			ASSERT_TRUE(Ada.OnServer->IsInPortal());
		}
		Advance(Moment);
		if (bLeavesBefore)
		{
			CloseWorld(*Ada.Client);
			Advance(0.2);
		}
		Save(*Server);
		if (!bLeavesBefore)
		{
			CloseWorld(*Ada.Client);
		}
		CloseWorld(*Server);
		Server = &OpenWorld(CourseMap + FString(TEXT("?loadgame=Restart")));
		Ada = Return(TEXT("Ada"));
		const auto IsFree = [&]
		{
			// Being out of the passage is not enough: collision can be off for the actor or for
			// its capsule alone, so both are checked.
			return !Ada.OnServer->IsInPortal() && !Ada.OnServer->IsInHyperTube() && Ada.OnServer->GetCharacterMovement()->IsMovingOnGround()
				&& Ada.OnServer->GetActorEnableCollision() && Ada.OnServer->GetCapsuleComponent()->IsCollisionEnabled();
		};
		EXPECT_TRUE(AdvanceUntil(IsFree, 35));
		EXPECT_TRUE(Ada.OnServer->IsAliveAndWell());
		// A save in the middle of a journey may neither lose nor double what he carries.
		EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Peat), 7);
		Advance(3.0); // The next journey needs a pause.
		EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()), 5);
	}
}

TEST_F(Gates, WhoeverWalksAgainstATubesMouthIsCarriedToTheOtherMouth)
{
	const FPlayer Ada = Enter(TEXT("Ada"), Site - FVector(500, 0, 0));
	const FVector Way(4000, 0, 0);
	PutTube(Site, Way);
	Advance(1.0);

	LookAt(Ada, Site + FVector(0, 0, 150));
	KeysOf(Ada).Press(EKeys::W);
	ASSERT_TRUE(AdvanceUntil([&] { return Ada.OnServer->IsInHyperTube(); }, 5));
	KeysOf(Ada).Release(EKeys::W);
	EXPECT_TRUE(AdvanceUntil([&] { return !Ada.OnServer->IsInHyperTube(); }, 20));
	Advance(2.0);
	// The tube ends at Way, so a place 150 beyond it shows that he was carried out of the far
	// mouth and not left inside.
	EXPECT_GT(Ada.OnServer->GetActorLocation().X, Site.X + Way.X + 150);
	EXPECT_TRUE(Ada.OnServer->GetCharacterMovement()->IsMovingOnGround());
	EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()), 5);
}
