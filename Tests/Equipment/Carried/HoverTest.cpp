/*
 * Flies a networked player with a pack on his back that draws power from a mast or a railroad
 * track, and checks the outcome on the server and mostly on his own machine too. The fixture
 * builds the sources and reads circuits through their sockets. The tests press keys, let game time
 * pass and compare afterwards, so the waits belong to the checks.
 */
#include "Equipment/KRHoverPack.h"
#include "Gear.h"
#include "PowerGrid.h"
#include "Tracks.h"

class Hovering : public FGearFixture
{
public:
	static constexpr double Range = 3000;
	// The masts stand 5500 apart, less than twice the range, so at their height the two areas
	// overlap by 500 and the flight between them has no gap.
	const FVector West = FVector(-9000, -6000, 0), East = West + FVector(5500, 0, 0);

	/** Builds a powered mast, and a second one behind it, since a mast without a wire is on no circuit. */
	AKRBuildablePowerPole* PutSource(const FVector& Location)
	{
		AKRBuildablePowerPole* const Source = SpawnPowerSource(*Server, Location, 100.f);
		Wire(Source, SpawnPole(*Server, Location + FVector(0, -1500, 0)));
		return Source;
	}

	static bool IsHovering(const AKRCharacterPlayer* Character) { return Character->GetKRMovementComponent()->IsInCustomMode(ECustomMovementMode::CMM_Hover); }

	/** Returns the megawatts that are drawn from a circuit. */
	static float GetLoad(const AActor* Source)
	{
		TArray<float> Consumed;
		UKRPowerCircuit::GetConsumedPoints(GetSocket(Source)->GetPowerCircuit()->GetStats(), Consumed);
		return Consumed.Last();
	}

	static bool AreJoined(const AActor* First, const AActor* Second) { return GetSocket(First)->GetCircuitID() == GetSocket(Second)->GetCircuitID(); }

	/** Expects that the pack draws its power from one of the sources, and that the sources are apart. */
	void ExpectFedBy(AKRHoverPack* Pack, const AActor* Source, const AActor* Other)
	{
		// The wait lets the pack settle on a source and the new load reach the statistics that
		// GetLoad reads.
		Advance(2.0);
		EXPECT_EQ(Pack->GetConnectedToComponent(), GetSocket(Source));
		EXPECT_TRUE(AreJoined(Pack, Source));
		EXPECT_FALSE(AreJoined(Source, Other));
		EXPECT_EQ(GetLoad(Source), 5.f);
		EXPECT_EQ(GetLoad(Other), 0.f);
	}
};

TEST_F(Hovering, AFlightFromOneCircuitToAnotherNeverJoinsThemNotEvenAfterALoadInMidAir)
{
	FPlayer Ada = Enter(TEXT("Ada"), West + FVector(300, 0, 0));
	AActor* First = PutSource(West);
	AActor* Second = PutSource(East);
	AKRHoverPack* Pack = Wear<AKRHoverPack>(Ada, TEXT("LodeHarness"));
	Advance(1.0);
	EXPECT_FALSE(IsHovering(Ada.OnServer));

	KeysOf(Ada).Press(EKeys::SpaceBar);
	Advance(1.5);
	KeysOf(Ada).Release(EKeys::SpaceBar);
	EXPECT_TRUE(IsHovering(Ada.OnServer) && IsHovering(Ada.Own));
	ExpectFedBy(Pack, First, Second);

	KeysOf(Ada).Press(EKeys::W);
	// Within 1000 of East he is at least 4500 away from West, which is beyond the range of 3000,
	// so by then the pack must have changed its source.
	EXPECT_TRUE(AdvanceUntil([&] { return FVector::Dist2D(Ada.OnServer->GetActorLocation(), East) < 1000; }, 20));
	KeysOf(Ada).Release(EKeys::W);
	EXPECT_TRUE(IsHovering(Ada.OnServer) && IsHovering(Ada.Own));
	EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()), 300);
	ExpectFedBy(Pack, Second, First);

	// The save is made while he hovers near East. Closing the worlds makes the old bodies, pack
	// and masts stale, so Ada, Pack, First and Second are all assigned anew below.
	Save(*Server);
	CloseWorld(*Ada.Client);
	CloseWorld(*Server);
	Server = &OpenWorld(CourseMap + FString(TEXT("?loadgame=Restart")));
	Ada = Enter(TEXT("Ada"), West + FVector(300, 1500, 0));
	Pack = CastChecked<AKRHoverPack>(Ada.OnServer->GetEquipmentInSlot(EEquipmentSlot::ES_BACK));
	// The loop goes over the addresses of both variables, so that it can replace what they point
	// to.
	for (AActor** const Source : { &First, &Second })
	{
		// The masts are saved, but not that they are sources.
		AActor* const Mast = FindBuildableAt(*Server, Source == &First ? West : East);
		*Source = SpawnPowerSource(*Server, Mast->GetActorLocation() + FVector(0, 1500, 0), 100.f);
		Wire(*Source, Mast);
	}
	KeysOf(Ada).Press(EKeys::SpaceBar);
	Advance(1.5);
	KeysOf(Ada).Release(EKeys::SpaceBar);
	EXPECT_TRUE(IsHovering(Ada.OnServer) && IsHovering(Ada.Own));
	ExpectFedBy(Pack, First, Second);
}

TEST_F(Hovering, TheClimbEndsAtTheRangeOfTheConnectionAndWithoutPowerTheFallIsSlowForAWhile)
{
	const FPlayer Ada = Enter(TEXT("Ada"), West + FVector(300, 0, 0));
	AKRBuildablePowerPole* const Source = PutSource(West);
	const AKRHoverPack* const Pack = Wear<AKRHoverPack>(Ada, TEXT("LodeHarness"));
	KeysOf(Ada).Press(EKeys::SpaceBar);
	// Space stays down for the rest of the test, so the loss of power has to end the climb against
	// a held key.
	Advance(12.0);
	EXPECT_TRUE(IsHovering(Ada.OnServer) && IsHovering(Ada.Own));
	// Allows 2950 to 3000, so he may stop just short of the range but not beyond it.
	EXPECT_NEAR(Pack->GetHeightAboveCurrentConnection(), Range - 25, 25);

	GetPowerInfo(Source)->SetBaseProduction(0.f);
	Advance(3.0);
	EXPECT_EQ(Pack->GetCurrentHoverMode(), EHoverPackMode::HPM_HoverSlowFall);
	EXPECT_NEAR(Ada.OnServer->GetVelocity().Z, -300, 1);
	EXPECT_NEAR(Ada.Own->GetVelocity().Z, -300, 1);
	Advance(4.0);
	// Seven seconds after the loss the slow fall must be over, and he falls faster than its 300.
	EXPECT_EQ(Pack->GetCurrentHoverMode(), EHoverPackMode::HPM_Inactive);
	EXPECT_LT(Ada.OnServer->GetVelocity().Z, -500);
}

TEST_F(Hovering, TwoPressesOfCrouchEndTheFlight)
{
	const FPlayer Ada = Enter(TEXT("Ada"), West + FVector(300, 0, 0));
	PutSource(West);
	Wear<AKRHoverPack>(Ada, TEXT("LodeHarness"));
	KeysOf(Ada).Press(EKeys::SpaceBar);
	Advance(2.0);
	KeysOf(Ada).Release(EKeys::SpaceBar);
	KeysOf(Ada).Tap(EKeys::C);
	EXPECT_TRUE(IsHovering(Ada.Own));
	KeysOf(Ada).Tap(EKeys::C);
	Advance(3.0);
	EXPECT_TRUE(Ada.Own->GetCharacterMovement()->IsMovingOnGround());
	EXPECT_TRUE(Ada.OnServer->GetCharacterMovement()->IsMovingOnGround());
}

TEST_F(Hovering, APoweredTrackCarriesHimAlongUntilItLosesItsPower)
{
	const FPlayer Ada = Enter(TEXT("Ada"), West + FVector(300, 200, 0));
	TArray<AKRBuildableRailroadTrack*> Line = LayLine(*Server, { West, West + FVector(6000, 0, 0), West + FVector(12000, 0, 0) });
	// The mast stands too far away to be a better source than the track.
	AKRBuildablePowerPole* const Source = SpawnPowerSource(*Server, West + FVector(0, 9000, 0), 100.f);
	Advance(1.0);
	// The mast feeds the first track alone, so he can hover above the second one only if the power
	// passes from track to track.
	GetSocket(Source)->AddHiddenConnection(Line[0]->GetThirdRail());
	const AKRHoverPack* const Pack = Wear<AKRHoverPack>(Ada, TEXT("LodeHarness"));
	KeysOf(Ada).Press(EKeys::SpaceBar);
	Advance(1.5);
	KeysOf(Ada).Release(EKeys::SpaceBar);
	KeysOf(Ada).Press(EKeys::W);
	Advance(9.0);
	KeysOf(Ada).Release(EKeys::W);
	EXPECT_TRUE(IsHovering(Ada.OnServer) && IsHovering(Ada.Own));
	EXPECT_EQ(Pack->GetCurrentRailroadTrack(), Line[1]);
	// The points of the line are 6000 apart, so 6500 lies 500 beyond the start of the second
	// track.
	EXPECT_GT(Ada.OnServer->GetActorLocation().X, West.X + 6500);

	GetPowerInfo(Source)->SetBaseProduction(0.f);
	Advance(4.0);
	EXPECT_FALSE(Pack->HasConnection());
	EXPECT_TRUE(Ada.OnServer->GetCharacterMovement()->IsMovingOnGround());
}
