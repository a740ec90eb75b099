/*
 * Shapes previews of beams, lamps, a snow cannon and a decoration through aim, mode and scroll,
 * then compares the preview, the server's verdict and the finished building with fixed numbers.
 * Most cases hold a recipe on Ada's client, aim at the client's copies of server buildings, and
 * let Judge or Build send the result to the server. Hold comes first, because it replicates what
 * was just put down and replaces the earlier hologram. Some cases write a hologram's fields
 * directly, to send values that aiming would not produce or to show how a value reaches another
 * player.
 */
#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableDecor.h"
#include "Buildables/KRBuildableFloodlight.h"
#include "Buildables/KRBuildableSnowCannon.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "FindActor.h"
#include "Hologram/KRBeamHologram.h"
#include "Hologram/KRFloodlightHologram.h"
#include "Lightweights.h"
#include "FactoryBuilder.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Resources/KRDecorDescriptor.h"

namespace
{
	constexpr const TCHAR* BeamRecipe = TEXT("Buildables/Recipe_Beam");
	constexpr const TCHAR* Block = TEXT("Architecture/Build_SolidBlock");

	class BeamsAndLights : public FFactoryBuilder
	{
	public:
		/** Fixes the start of a beam that faces along X. */
		AKRBeamHologram* StartBeam(const FVector& Start, const TCHAR* Mode = TEXT("Default"), double Yaw = 0)
		{
			// The order matters: the mode applies to the hologram that is now held, and the
			// location is written directly, so no aim can snap or round Start. The press returns
			// false because a beam still needs its second step, the length.
			AKRBeamHologram* const Beam = Hold<AKRBeamHologram>(BeamRecipe);
			Ada.SetMode(*(FString(TEXT("Hologram/BuildMode_")) + Mode));
			Beam->SetActorLocationAndRotation(Start, FRotator(0, Yaw, 0));
			EXPECT_FALSE(Press());
			return Beam;
		}

		// Derives the end from location, direction and length together, so a comparison with it
		// fails if one of the three is wrong.
		FVector EndOf(const AKRBeamHologram* Beam) const { return Beam->GetActorLocation() + Beam->GetActorForwardVector() * Beam->GetCurrentLength(); }

		const FVector Aloft = Site + FVector(0, 0, 2000);
	};
}

TEST_F(BeamsAndLights, EachModeRoundsTheEndOfABeamInItsOwnWay)
{
	// The eye is the aim plus this offset, so the view runs square to the plane in which the beam
	// is drawn. A beam along Y would run along the view from the side, hence its row looks along
	// X.
	const FVector FromTheSide(0, -1500, 0);
	const FVector FromBehind(-1500, 0, 0);
	const struct
	{
		const TCHAR* Mode;
		FVector Aim;
		FVector Eye;
		// The end relative to the start. In Default the longest axis of the aim wins and its
		// length goes up to the next 100: 130 gives 200, 250 gives 300, and even 20 gives 100,
		// while 9000 stops at 4000. The Diagonal row keeps two axes and takes the nearest 100 on
		// both, so 130 and 260 become 100 and 300.
		FVector End;
	} Cases[] = {
		{ TEXT("Default"), { 130, 0, 40 }, FromTheSide, { 200, 0, 0 } },
		{ TEXT("Default"), { -130, 0, 40 }, FromTheSide, { -200, 0, 0 } },
		{ TEXT("Default"), { 30, 0, 250 }, FromTheSide, { 0, 0, 300 } },
		{ TEXT("Default"), { 5, 0, -20 }, FromTheSide, { 0, 0, -100 } },
		{ TEXT("Default"), { 9000, 0, 0 }, FromTheSide, { 4000, 0, 0 } },
		{ TEXT("Default"), { 0, 520, 0 }, FromBehind, { 0, 600, 0 } },
		{ TEXT("Diagonal"), { 130, 0, 260 }, FromTheSide, { 100, 0, 300 } },
	};
	for (const auto& Case : Cases)
	{
		const AKRBeamHologram* const Beam = StartBeam(Aloft, Case.Mode);
		Ada.Gun->AimAt(Aloft + Case.Aim, Aloft + Case.Aim + Case.Eye);
		EXPECT_TRUE(IsNear(EndOf(Beam) - Aloft, Case.End));
		// The preview is one mesh stretched along Z, with 400 as its unscaled length: a beam of
		// 200 needs a scale of 0.5, and the diagonal one, about 316 long, needs 0.79.
		EXPECT_NEAR(FindComponent<UStaticMeshComponent>(Held(), TEXT("BuildingMeshProxy"))->GetRelativeScale3D().Z, Case.End.Size() / 400, 0.001);
	}

	AKRBuildable* const Target = Put(Block, Aloft + FVector(0, 2000, 0));
	const AKRBeamHologram* const Beam = StartBeam(Aloft, TEXT("FreeForm"));
	// The hit is made up, so its point need not lie on the block. The expected end brings 520 back
	// to 400 and rounds -30 and 49 to 0.
	AimAtPointOf(Target, Target->GetActorLocation() + FVector(520, -30, 49));
	EXPECT_TRUE(IsNear(EndOf(Beam), Target->GetActorLocation() + FVector(400, 0, 0)));
}

TEST_F(BeamsAndLights, TheStartOfABeamSnapsToWhatItIsAimedAt)
{
	const FVector Up = FVector::UpVector, Right = FVector::RightVector, Forward = FVector::ForwardVector;
	const struct
	{
		const TCHAR* Building;
		// All are relative to the building. On a block or pillar the start takes the nearest 100
		// within the face, as 130 and 60 become 100 and 100, and the beam leaves along the normal.
		// On another beam it drops from the surface at 50 to the axis and keeps that beam's
		// direction.
		FVector Aim, Normal, Start, Direction;
	} Cases[] = {
		{ Block, { 130, 60, 200 }, Up, { 100, 100, 200 }, Up },
		{ Block, { 130, 400, 60 }, Right, { 100, 400, 100 }, Right },
		{ TEXT("Buildables/Build_Pillar"), { 30, 100, 170 }, Right, { 0, 100, 200 }, Right },
		{ TEXT("Buildables/Build_Beam"), { 149, 0, 50 }, Up, { 100, 0, 0 }, Forward },
		{ TEXT("Buildables/Build_Beam"), { 460, 0, 50 }, Up, { 400, 0, 0 }, Forward },
		{ TEXT("/Tests/Buildables/Build_Trestle"), { 0, 0, 390 }, Up, { 0, 0, 400 }, Forward },
	};
	FVector Place = Aloft;
	for (const auto& Case : Cases)
	{
		Place.X -= 1500;
		AKRBuildable* const Building = Put(Case.Building, Place);
		if (AKRBuildableBeam* const Other = Cast<AKRBuildableBeam>(Building))
		{
			// Fixes the length so that 460 lies past the end and has to come back to 400. It is
			// set before Hold, whose replication carries it to the client.
			Other->SetLength(400);
		}
		Hold(BeamRecipe);
		AimAtPointOf(Building, Place + Case.Aim, Case.Normal);
		EXPECT_TRUE(IsNear(Held()->GetActorLocation() - Place, Case.Start)) << TCHAR_TO_UTF8(Case.Building);
		EXPECT_TRUE(IsNear(Held()->GetActorForwardVector(), Case.Direction)) << TCHAR_TO_UTF8(Case.Building);
	}

	BuildLightweight(Server, TEXT("Wall"), Site);
	Gun->Hold(BeamRecipe);
	// The wall is seen from negative X, so the beam must point back towards the eye. Its start is
	// rounded in the wall's plane: 130 and 260 become 100 and 300.
	Gun->AimAt(Site + FVector(0, 130, 260), Site + FVector(-1000, 130, 260));
	EXPECT_TRUE(IsNear(Gun->GetHologram()->GetActorLocation(), Site + FVector(0, 100, 300)));
	EXPECT_TRUE(IsNear(Gun->GetHologram()->GetActorForwardVector(), -Forward));
}

TEST_F(BeamsAndLights, TheSentLengthIsLimitedBeforeItSetsThePrice)
{
	const struct
	{
		// The rows fit one unit of cost per 400 begun, with 10 to spare: 410 still costs 1, 410.5
		// costs 2, and 4000 costs 10. If the price came from the raw value, 1e30 would not give
		// 10.
		float Sent, Built;
		int32 Multiplier;
	} Cases[] = { { 410.f, 410.f, 1 }, { 410.5f, 410.5f, 2 }, { -5000.f, 100.f, 1 }, { 1e30f, 4000.f, 10 } };
	FVector Start = Aloft;
	for (const auto& Case : Cases)
	{
		Start.Y += 500;
		// Writes the length into the client's hologram past its own limits. The server must accept
		// the message and correct the value, so Judge gives no reason and -5000 is built as 100.
		SetValue(StartBeam(Start), TEXT("mCurrentLength"), Case.Sent);
		EXPECT_EQ(Judge(), TEXT(""));
		EXPECT_EQ(Gun->GetHologram()->GetBaseCostMultiplier(), Case.Multiplier);
		EXPECT_EQ(Build<AKRBuildableBeam>()->GetLength(), Case.Built);
	}
}

TEST_F(BeamsAndLights, TheSameBeamIsRefusedFromEitherEnd)
{
	StartBeam(Aloft);
	Build();
	const auto IsDuplicate = [this](const FVector& Start, double Yaw)
	{
		StartBeam(Start, TEXT("Default"), Yaw);
		return Judge().Contains(TEXT("IdenticalOverlappingBuildable"));
	};
	EXPECT_TRUE(IsDuplicate(Aloft, 0));
	// The first beam covers 0 to 400. One that starts at 405 and faces back covers 405 to 5, the
	// same beam but for a tolerance of 5. Starting at 400 with yaw 0 merely continues it, and yaw
	// 90 shares no more than the start.
	EXPECT_TRUE(IsDuplicate(Aloft + FVector(405, 0, 0), 180));
	EXPECT_FALSE(IsDuplicate(Aloft + FVector(400, 0, 0), 0));
	EXPECT_FALSE(IsDuplicate(Aloft, 90));

	// A player who starts at the end of a beam snaps to that beam.
	Hold(BeamRecipe);
	Ada.Gun->AimAt(Aloft + FVector(390, 0, 50));
	ASSERT_TRUE(IsNear(Held()->GetActorLocation(), Aloft + FVector(400, 0, 0)));
	Press();
	// From the start at 400, an aim at 50 is 350 back, which rounds up to 400 and covers the old
	// beam. An aim at 750 is 350 forward and ends at 800, clear of it.
	for (const auto& [End, bIsDuplicate] : { TPair<double, bool>(50, true), { 750, false } })
	{
		Ada.Gun->AimAt(Aloft + FVector(End, 0, 0), Aloft + FVector(End, -1500, 0));
		EXPECT_EQ(Judge().Contains(TEXT("IdenticalOverlappingBuildable")), bIsDuplicate) << End;
	}
}

TEST_F(BeamsAndLights, AFloodlightStaysInPlaceWhileScrollingTiltsIt)
{
	Hold(TEXT("Power/Recipe_GantryLight"));
	Ada.Gun->AimAt(Site);
	EXPECT_FALSE(Press());
	const USceneComponent* const Fixture = FindComponent<USceneComponent>(Held(), TEXT("LightFixture"));
	// The rows build on one another, with 5 degrees a notch and limits of 0 and 60: 20 less 45
	// stops at 0, 0 plus 100 stops at 60, and 60 less 15 gives 45. The aim after each scroll runs
	// a frame, and its point 1000 away must not move the fixed light.
	for (const auto& [Delta, Angle] : { TPair<int32, int32>(0, 20), { -9, 0 }, { 20, 60 }, { -3, 45 } })
	{
		Held()->Scroll(Delta);
		Ada.Gun->AimAt(Site + FVector(1000, 0, 0));
		EXPECT_NEAR(Fixture->GetRelativeRotation().Pitch, Angle, 0.01);
	}
	EXPECT_TRUE(Press());
	const AKRBuildableFloodlight* const Light = Build<AKRBuildableFloodlight>();
	EXPECT_EQ(Light->GetFixtureAngle(), 45);
	EXPECT_TRUE(IsNear(Light->GetActorLocation(), Site));
}

TEST_F(BeamsAndLights, ANewcomerSeesTheTiltOfALightThatIsBeingPlaced)
{
	Ada.OnServer->Hold(TEXT("Power/Recipe_GantryLight"));
	Ada.OnServer->AimAt(Site);
	// The angle is set before Ben's client opens, so he can learn it only from the state that
	// comes with the hologram, not from a change he witnesses.
	SetValue(Ada.OnServer->GetHologram(), TEXT("mFixtureAngle"), 45);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ben"));
	AActor* Seen = nullptr;
	ASSERT_TRUE(AdvanceUntil([&] { return (Seen = FindActor<AKRFloodlightHologram>(Client)) != nullptr; }, 10));
	Advance(1);
	EXPECT_NEAR(FindComponent<USceneComponent>(Seen, TEXT("LightFixture"))->GetRelativeRotation().Pitch, 45, 0.01);
}

TEST_F(BeamsAndLights, ASnowCannonTakesItsAngleToTheServerAndToEveryClient)
{
	UClass* const CannonClass = LoadContentClass(TEXT("Seasons/Build_SnowCannon"));
	// An offset other than 0 keeps the stored angle and the pitch of the head apart: the final
	// pitch of 70 must be stored as 60. It is set before Hold, so that the hologram is made with
	// it.
	SetValue(ChangeDefaults<AKRBuildableSnowCannon>(CannonClass), TEXT("mAngleOffset"), 10);
	Hold(TEXT("Seasons/Recipe_SnowCannon"));
	Ada.Gun->AimAt(Site);
	// Before the first press a scroll turns the cannon about its vertical axis; after it, a scroll
	// tilts the head. The yaw must differ from 0, or losing it on the way to the server would go
	// unnoticed.
	Held()->Scroll(2);
	Ada.Gun->AimAt(Site);
	const double Yaw = Held()->GetActorRotation().Yaw;
	EXPECT_GT(FMath::Abs(Yaw), 1.0);
	EXPECT_FALSE(Press());
	const USceneComponent* const Head = FindComponent<USceneComponent>(Held(), TEXT("Cannon Head Mesh Component"));
	for (const auto& [Delta, Pitch] : { TPair<int32, int32>(9, 45), { 20, 85 }, { -3, 70 } })
	{
		Held()->Scroll(Delta);
		Ada.Gun->AimAt(Site + FVector(1000, 0, 0));
		EXPECT_NEAR(Head->GetRelativeRotation().Pitch, Pitch, 0.01);
	}
	EXPECT_TRUE(Press());
	AKRBuildableSnowCannon* const Cannon = Build<AKRBuildableSnowCannon>();
	EXPECT_TRUE(IsNear(Cannon->GetActorLocation(), Site));
	Replicate();
	// OnClient finds the copy by location, so it needs the replication above, and the assertion
	// stops the loop before a missing copy is used.
	for (const AKRBuildableSnowCannon* const Each : { Cannon, OnClient(Cannon) })
	{
		ASSERT_TRUE(Each);
		EXPECT_EQ(Each->GetCannonAngle(), 60);
		EXPECT_NEAR(Each->GetActorRotation().Yaw, Yaw, 0.01);
		EXPECT_NEAR(Each->GetHeadMeshComponent()->GetRelativeRotation().Pitch, 70, 0.01);
	}
}

TEST_F(BeamsAndLights, WallAndCeilingLightsHoldOnlyOnTheirFaces)
{
	AKRBuildable* const Ceiling = Put(Block, Aloft);
	const struct
	{
		const TCHAR* Recipe;
		FVector Aim, Normal;
		const TCHAR* Reasons;
		// A light that holds is rounded within its face, while the refused lamp stays at the raw
		// point of the aim. The eaves light must remain the last row, because the check after the
		// loop goes on with its hologram and its last place.
		FVector Place;
	} Cases[] = {
		{ TEXT("Power/Recipe_PendantLamp"), { 130, 60, -200 }, -FVector::UpVector, TEXT(""), { 100, 100, -200 } },
		{ TEXT("Power/Recipe_PendantLamp"), { 130, 400, 60 }, FVector::RightVector, TEXT("MustSnapToCeiling"), { 130, 400, 60 } },
		{ TEXT("Power/Recipe_EavesLight"), { 130, 400, 60 }, FVector::RightVector, TEXT(""), { 100, 400, 100 } },
	};
	for (const auto& Case : Cases)
	{
		Hold(Case.Recipe);
		AimAtPointOf(Ceiling, Aloft + Case.Aim, Case.Normal);
		EXPECT_EQ(Judge(), Case.Reasons);
		EXPECT_TRUE(IsNear(Held()->GetActorLocation() - Aloft, Case.Place));
	}

	// On the top, the wall light stays where it was.
	AimAtPointOf(Ceiling, Aloft + FVector(0, 0, 200));
	EXPECT_TRUE(ReasonsOf(Held()).Contains(TEXT("MustSnapWall")));
	EXPECT_TRUE(IsNear(Held()->GetActorLocation() - Aloft, FVector(100, 400, 100)));
}

TEST_F(BeamsAndLights, ADecorationShowsTheMeshOfItsDescriptorAndMayStandInTheAir)
{
	UStaticMesh* const Mesh = LoadObject<UStaticMesh>(nullptr, TEXT("/Game/Power/SM_Mast.SM_Mast"));
	SetValue(ChangeDefaults<UKRDecorDescriptor>(LoadContentClass(TEXT("Architecture/Desc_Urn"))), TEXT("mDecorMesh"), Mesh);
	// The location is written without an aim, so nothing supports the urn, and Build still has to
	// succeed. The descriptor's mesh is changed beforehand because the hologram takes it over when
	// it is made.
	Hold(TEXT("Architecture/Recipe_Urn"))->SetActorLocation(Aloft);
	EXPECT_EQ(FindComponent<UStaticMeshComponent>(Held(), TEXT("MainMesh"))->GetStaticMesh(), Mesh);
	EXPECT_EQ(Build<AKRBuildableDecor>()->GetDecorMesh(), Mesh);
}
