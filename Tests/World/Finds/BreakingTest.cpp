/*
 * Breaks rocks and chimneys on the moor and checks which damage counts, what remains afterwards
 * and what survives a save, a level that streams out or a change of significance. The tests find
 * actors by name, hit them through TakeDamage, let time pass with Advance, then read the state,
 * the component with the pieces and whether a pawn would be blocked there. Where clients take
 * part, their worlds are read apart from the server's. The last test uses another fixture and asks
 * whether a rock bars a hologram.
 */
#include "DamageTypes/KRDamageType.h"
#include "FindsFixture.h"
#include "GeometryCollection/GeometryCollectionComponent.h"
#include "HologramFixture.h"
#include "LocalPlayer.h"
#include "PhysicsEngine/RadialForceComponent.h"
#include "World/KRDestructiveProjectile.h"
#include "World/KRGasPillar.h"
#include "World/KRGasPillarCloud.h"

using EState = EDestructibleActorState;

class Breaking : public FFindsFixture
{
public:
	static AKRDestructibleActor* Find(UWorld* World, const TCHAR* Name = TEXT("Rock")) { return FindActor<AKRDestructibleActor>(World, Name); }

	static float Hit(AKRDestructibleActor* Actor, UClass* DamageType, AActor* Causer = nullptr)
	{
		return Actor->TakeDamage(10.f, FDamageEvent(DamageType), nullptr, Causer);
	}
	static UClass* Blast() { return LoadContentClass(TEXT("DamageTypes/DamageType_Blast")); }

	/** Returns whether something stands where the actor was placed. */
	static bool IsInTheWay(const AKRDestructibleActor* Actor)
	{
		// The sphere of radius 30 hangs 50 above the origin and so spans heights from 20 to 80,
		// which leaves out level ground at the actor's foot. It asks for anything that blocks
		// pawns, not for this actor alone.
		const FVector Foot = Actor->GetActorLocation() + FVector(0, 0, 50);
		return Actor->GetWorld()->OverlapBlockingTestByChannel(Foot, FQuat::Identity, ECC_Pawn, FCollisionShape::MakeSphere(30.f));
	}
	static const UGeometryCollectionComponent* PiecesOf(const AKRDestructibleActor* Actor)
	{
		return Actor->FindComponentByClass<UGeometryCollectionComponent>();
	}

	/** Returns the health that the character loses in three seconds. */
	float LoseHealth(const AKRCharacterPlayer* Character)
	{
		const float Before = Character->GetHealthComponent()->GetCurrentHealth();
		Advance(3.0);
		return Before - Character->GetHealthComponent()->GetCurrentHealth();
	}
};

TEST_F(Breaking, OnlyDamageToDestructiblesStartsItAndLaterHitsPushTheSamePieces)
{
	UClass* const Blow = LoadContentClass(TEXT("DamageTypes/DamageType_Hit"));
	AKRDestructibleActor* const Rock = Find(*Server);
	for (UClass* const Harmless : { static_cast<UClass*>(nullptr), UDamageType::StaticClass(), Blow })
	{
		EXPECT_EQ(Hit(Rock, Harmless), 0.f);
	}
	EXPECT_TRUE(IsInTheWay(Rock));

	EXPECT_EQ(Hit(Rock, Blast()), 10.f);
	EXPECT_EQ(Rock->GetDestructibleActorState(), EState::DSS_Fracturing);
	EXPECT_EQ(Rock->GetForceLocation(), Rock->GetActorLocation()) << "Nobody has caused it.";
	EXPECT_FALSE(IsInTheWay(Rock));
	ASSERT_TRUE(PiecesOf(Rock));
	EXPECT_EQ(PiecesOf(Rock)->RecordedRadialImpulses[0].Radius, 500.f);
	EXPECT_EQ(PiecesOf(Rock)->RecordedRadialImpulses[0].Strength, 1000.f);

	AActor* const Bystander = Server->Get()->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(FVector(-3400, 0, 500)));
	// The same blow that the whole rock refused counts once it is fracturing, and the force now
	// comes from the causer's place.
	EXPECT_EQ(Hit(Rock, Blow, Bystander), 10.f);
	EXPECT_EQ(Rock->GetForceLocation(), Bystander->GetActorLocation());
	// These 10.5 seconds outlast the fracture: the pieces are gone and even a blast is refused.
	Advance(10.5);
	EXPECT_EQ(Hit(Rock, Blast()), 0.f);
	EXPECT_FALSE(PiecesOf(Rock));
}

TEST_F(Breaking, AnExplosiveBreaksWithItsOwnForce)
{
	AKRDestructibleActor* const Rock = Find(*Server);
	AKRDestructiveProjectile* const Charge = Server->Get()->SpawnActor<AKRDestructiveProjectile>(
		AKRDestructiveProjectile::StaticClass(), FTransform(Rock->GetActorLocation() + FVector(0, 400, 0)));
	// The charge lies 400 units from the rock, so the radius expected below is 2 * 400 = 800. The
	// expected strength equals the Radius set here.
	URadialForceComponent* const Force = NewObject<URadialForceComponent>(Charge);
	Force->Radius = 800.f;
	Force->RegisterComponent();
	Hit(Rock, Blast(), Charge);
	EXPECT_NEAR(PiecesOf(Rock)->RecordedRadialImpulses[0].Radius, 800.f, 1.f) << "twice the distance";
	EXPECT_EQ(PiecesOf(Rock)->RecordedRadialImpulses[0].Strength, 800.f);
}

TEST_F(Breaking, ASaveInTheMiddleLeavesNothingThatCollidesOrHurts)
{
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(300, -8000, 0));
	OutliveRespawnProtection(Ada.OnServer);
	// A loss greater than 0 first shows that Ada stands in the gas and is no longer protected.
	// Without it the zeros further down would prove nothing.
	EXPECT_GT(LoseHealth(Ada.OnServer), 0.f);
	const TCHAR* const Names[] = { TEXT("Rock"), TEXT("NearChimney") };
	for (const TCHAR* const Name : Names)
	{
		Hit(Find(*Server, Name), Blast());
	}
	Advance(3.0);
	Save(*Server);
	const auto ExpectGone = [&](UWorld* World, EState State)
	{
		for (const TCHAR* const Name : Names)
		{
			const AKRDestructibleActor* const Actor = Find(World, Name);
			SCOPED_TRACE(testing::PrintToString(World->GetMapName() + Name));
			EXPECT_EQ(Actor->GetDestructibleActorState(), State);
			EXPECT_EQ(PiecesOf(Actor) != nullptr, State == EState::DSS_Fracturing);
			EXPECT_FALSE(IsInTheWay(Actor));
		}
	};
	ExpectGone(*Server, EState::DSS_Fracturing);
	ExpectGone(*Ada.Client, EState::DSS_Fracturing);
	EXPECT_EQ(LoseHealth(Ada.OnServer), 0.f);
	// The seconds add up: 3 before the save, 3 inside LoseHealth and 5 here make 11, enough for
	// the fracture to end.
	Advance(5.0);
	ExpectGone(*Server, EState::DSS_Destroyed);
	ExpectGone(*Ada.Client, EState::DSS_Destroyed);

	CloseWorld(*Ada.Client);
	// The save was made during the fracture, so the reloaded actors have to turn that into
	// destroyed, without pieces.
	ReopenMoor();
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(-300, -8000, 0));
	OutliveRespawnProtection(Ben.OnServer);
	ExpectGone(*Server, EState::DSS_Destroyed);
	ExpectGone(*Ben.Client, EState::DSS_Destroyed);
	EXPECT_EQ(LoseHealth(Ben.OnServer), 0.f);
	EXPECT_TRUE(IsInTheWay(Find(*Server, TEXT("FarChimney"))));
}

TEST_F(Breaking, ARockWhoseLevelLeavesInTheMiddleComesBackBroken)
{
	ShowBeyond(true);
	Hit(Find(*Server, TEXT("FarRock")), Blast());
	Advance(1.0);
	// The level first leaves one second into the fracture, then once more when the rock is already
	// destroyed. The rock is looked up anew in each round, since unloading ends the old actor.
	for (int32 Round = 0; Round < 2; ++Round)
	{
		ShowBeyond(false);
		ShowBeyond(true);
		EXPECT_EQ(Find(*Server, TEXT("FarRock"))->GetDestructibleActorState(), EState::DSS_Destroyed);
		EXPECT_FALSE(IsInTheWay(Find(*Server, TEXT("FarRock"))));
	}
}

TEST_F(Breaking, TheGasLeavesThePictureWithABodyThatIsNobodysAnyMore)
{
	FTestWorld& Alone = OpenWorld(MoorMap, { NM_Standalone });
	AddLocalPlayer(Alone);
	Control(Alone);
	Place(Walker, FVector(300, -8000, 0));
	Advance(0.5);
	AKRGasPillar* const Chimney = FindActor<AKRGasPillar>(Alone, TEXT("NearChimney"));
	const auto IsInPicture = [&] { return Alone->PostProcessVolumes.Contains(Chimney); };
	ASSERT_TRUE(IsInPicture());
	// The body loses its controller first, so the chimney cannot tell from the controller that a
	// player's body is leaving. No time passes before the check, so the volume has to go at once.
	Walker->GetController()->UnPossess();
	Walker->Destroy();
	EXPECT_FALSE(IsInPicture());
}

TEST_F(Breaking, ABrokenChimneyIsHarmlessForGoodAndLeavesTheCloud)
{
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(300, -8000, 0));
	OutliveRespawnProtection(Ada.OnServer);
	const auto NumInCloud = [](UWorld* World) { return FindActor<AKRGasPillarCloud>(World)->GetRemainingLocations().Num(); };
	EXPECT_EQ(NumInCloud(*Ada.Client), 2);
	AKRGasPillar* const Seen = FindActor<AKRGasPillar>(*Ada.Client, TEXT("NearChimney"));
	EXPECT_TRUE(Ada.Client->Get()->PostProcessVolumes.Contains(Seen)) << "Ada stands in the gas.";
	EXPECT_FALSE(Server->Get()->PostProcessVolumes.Contains(FindActor<AKRGasPillar>(*Server, TEXT("NearChimney"))));

	AKRDestructibleActor* const Chimney = Find(*Server, TEXT("NearChimney"));
	Hit(Chimney, Blast());
	Advance(0.5);
	EXPECT_EQ(NumInCloud(*Server), 1);
	EXPECT_EQ(NumInCloud(*Ada.Client), 1);
	EXPECT_FALSE(Ada.Client->Get()->PostProcessVolumes.Contains(Seen));
	// A change of significance must not switch the gas of a broken chimney on again, neither on
	// the server nor on the client.
	for (UWorld* const World : { Server->Get(), Ada.Client->Get() })
	{
		AKRDestructibleActor* const Broken = Find(World, TEXT("NearChimney"));
		IKRSignificanceInterface::Execute_LostSignificance(Broken);
		IKRSignificanceInterface::Execute_GainedSignificance(Broken);
	}
	// Going out and back in gives the gas a fresh chance to notice Ada, instead of relying on an
	// overlap that began before the break.
	MoveTo(Ada, FVector(2500, -8000, 0));
	MoveTo(Ada, FVector(300, -8000, 0));
	EXPECT_EQ(LoseHealth(Ada.OnServer), 0.f);
	EXPECT_FALSE(Ada.Client->Get()->PostProcessVolumes.Contains(Seen));

	Advance(11.0);
	Hit(Find(*Server, TEXT("FarChimney")), Blast());
	Advance(0.5);
	EXPECT_EQ(NumInCloud(*Server), 0);
	EXPECT_EQ(NumInCloud(*Ada.Client), 0);
}

/** Builds on the start map. */
class Clearing : public FHologramFixture
{};

TEST_F(Clearing, ABoulderIsInTheWayOfBuildingsUntilItIsBroken)
{
	Equip(Server.Join());
	AKRDestructibleActor* const Rock = Server->SpawnActor<AKRDestructibleActor>(LoadContentClass(TEXT("World/Rock_Erratic")), FTransform(Site));
	const AKRHologram* const Hologram = Gun->Hold(TEXT("Machines/Recipe_Roller"));
	const auto ReasonsBesideRock = [&]
	{
		Gun->AimAt(Site + FVector(250, 0, 0));
		return ReasonsOf(Hologram);
	};
	EXPECT_EQ(ReasonsBesideRock(), TEXT("InvalidPlacement"));
	// The state is set directly, without a fracture. The lambda aims afresh on each call, so the
	// hologram is judged again with the rock gone.
	Rock->SetDestructibleActorState(EState::DSS_Destroyed);
	EXPECT_EQ(ReasonsBesideRock(), TEXT(""));
}
