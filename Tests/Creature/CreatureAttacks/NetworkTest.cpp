/*
 * Runs a server and a client world side by side and checks that attacks look and end the same on
 * both. The fixture keeps two pawns of the same player, the one the client owns and the one on the
 * server, and finds the client's copy of a creature. Attacks are started on the server, after
 * which damage, positions and attachments are compared. Line conditions can be worsened, and
 * clients may join or leave in the middle of things.
 */
#include "Animation/AnimInstance.h"
#include "AttackFixture.h"
#include "Components/SkeletalMeshComponent.h"
#include "Net/NetSocket.h"
#include "SeedOf.h"

class AttackedClients : public FAttackFixture
{
public:
	// The conditions are not part of any one world, so they are put back here, also when a test
	// ends early.
	~AttackedClients() override { NetSockets::SetLocalConditions({}); }

	// Has to come first in a test that uses Own or OnServer. The server's first player controller
	// is taken for that of the client, which holds because nobody has entered before.
	void EnterFromClient(const FVector& Feet)
	{
		World = &OpenWorld(PlainMap);
		Client = &OpenClient(*World, TEXT("?Name=Ada"));
		Own = CastChecked<AKRCharacterPlayer>(Client->GetPlayer()->GetPawn());
		OnServer = CastChecked<AKRCharacterPlayer>((*World)->GetPlayerControllerIterator()->Get()->GetPawn());
		OnServer->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Default);
		Toughen(OnServer);
		MoveTo(Feet);
	}
	// Both pawns are moved, so that neither machine has to correct the other, and a second passes
	// for them to settle.
	void MoveTo(const FVector& Feet)
	{
		Stand(OnServer, Feet);
		Stand(Own, Feet);
		Advance(1.0);
	}
	// A spawned actor may have another name on the client, so a creature within 50 units also
	// counts as the copy. Call it while both machines agree on the place, and keep creatures
	// farther apart than that. The result is null if the client has no copy yet.
	AKRCreature* FindCopy(const AKRCreature* Creature) const
	{
		for (TActorIterator<AKRCreature> It(*Client); It; ++It)
		{
			if (It->GetName() == Creature->GetName() || FVector::Dist(It->GetActorLocation(), Creature->GetActorLocation()) < 50.0)
			{
				return *It;
			}
		}
		return nullptr;
	}

	FTestWorld* World = nullptr;
	FTestWorld* Client = nullptr;
	AKRCharacterPlayer* Own = nullptr;
	AKRCharacterPlayer* OnServer = nullptr;
};

// The player stands between two bulls, 250 units from each, and their attacks start 0.2 seconds
// apart so that the montages overlap. The loss of 30 is the sum for both bulls; a notify that was
// handled twice would raise it.
TEST_F(AttackedClients, AreHitOnceByEachNotifyAlthoughAllMachinesShareTheMontage)
{
	EnterFromClient(Here + FVector(250, 0, 0));
	const float Health = HealthOf(OnServer);
	AKRCreature* const Left = SpawnBull(*World, Here);
	AKRCreature* const Right = SpawnBull(*World, Here + FVector(500, 0, 0));
	Face(Right, FRotator(0, 180, 0));
	Advance(0.5);
	for (AKRCreature* const Creature : { Left, Right })
	{
		SetValue(Find(Creature, TEXT("Horns")), TEXT("mKnockbackAmount"), 0.f);
		SetValue(Find(Creature, TEXT("Horns")), TEXT("mVerticalKnockbackAmount"), 0.f);
	}
	SetValue(Find(Left, TEXT("Horns")), TEXT("mProcessHitsOnClient"), true); // The client hears of this hit, and deals no damage.
	const UKRCreatureAction* const First = Attack(Left, TEXT("Horns"), OnServer);
	Advance(0.2);
	const UKRCreatureAction* const Second = Attack(Right, TEXT("Horns"), OnServer);
	Advance(0.1);
	for (const AKRCreature* const Creature : { Left, Right })
	{
		const AKRCreature* const Copy = FindCopy(Creature);
		ASSERT_TRUE(Copy);
		EXPECT_TRUE(Copy->GetMesh()->GetAnimInstance()->IsAnyMontagePlaying());
	}
	WaitFor(First);
	WaitFor(Second);
	EXPECT_EQ(Health - HealthOf(OnServer), 30.f);
}

// Being in the same place at the end proves little if the victim never moved, so each case also
// names a distance that the client's pawn must exceed on the way. Fetch, for instance, starts at
// 1200 and has to move it by more than 700.
TEST_F(AttackedClients, EndWhereTheServerHasThemAlsoOverASlowLine)
{
	EnterFromClient(Here);
	const struct
	{
		const TCHAR* Name;
		double Distance, MinMove;
		bool bIsCarried;
	} Cases[] = {
		{ TEXT("Horns"), 250, 150, false },
		{ TEXT("Fetch"), 1200, 700, false },
		{ TEXT("Seize"), 900, 50, true },
		{ TEXT("Leap"), 900, 200, false },
		{ TEXT("Stampede"), 1200, 300, false },
	};
	for (const double Delay : { 0.0, 0.1 })
	{
		// A delay of 0.1 brings a jitter of 0.025 seconds, and the fixed seed repeats the same
		// jitter in each run.
		NetSockets::SetLocalConditions({ .Delay = Delay, .Jitter = Delay / 4, .Seed = SeedOf(1) });
		for (const auto& Case : Cases)
		{
			SCOPED_TRACE(testing::Message() << testing::PrintToString(FString(Case.Name)) << " with a delay of " << Delay);
			const FVector Start = Here + FVector(Case.Distance, 0, 0);
			MoveTo(Start);
			AKRCreature* const Creature = SpawnBull(*World);
			Advance(0.5);
			UKRCreatureAction* const Action = Prepare(Creature, Case.Name, OnServer);
			SetValue(Action, TEXT("mActionDuration"), FFloatInterval(4.f, 4.f));
			const AKRCreature* const Copy = FindCopy(Creature);
			ASSERT_TRUE(Copy);
			const float WalkSpeed = Copy->GetCharacterMovement()->MaxWalkSpeed;
			ASSERT_TRUE(Action->ExecuteAction());
			bool bWasCarried = false;
			double FarthestMove = 0.0;
			ASSERT_TRUE(AdvanceUntil(
				[&]
				{
					// Looked at on every step, because the victim is released again before the
					// attack is over.
					bWasCarried |= Own->GetAttachParentActor() != nullptr;
					FarthestMove = FMath::Max(FarthestMove, FVector::Dist2D(Own->GetActorLocation(), Start));
					return !Action->IsActionExecuting();
				},
				12.0));
			// Leaves time for a last landing and for corrections to arrive before the two pawns
			// are compared.
			Advance(3.0);
			EXPECT_EQ(Copy->GetCharacterMovement()->MaxWalkSpeed, WalkSpeed);
			EXPECT_EQ(bWasCarried, Case.bIsCarried);
			EXPECT_GT(FarthestMove, Case.MinMove);
			EXPECT_FALSE(Own->GetAttachParentActor());
			EXPECT_TRUE(Own->GetCharacterMovement()->IsMovingOnGround());
			EXPECT_TRUE(OnServer->GetCharacterMovement()->IsMovingOnGround());
			EXPECT_LT(FVector::Dist(Own->GetActorLocation(), OnServer->GetActorLocation()), 5.0);
			Creature->Destroy();
			// The client needs a moment to drop its copy, or FindCopy could take the old bull for
			// the next one at the same spot.
			Advance(0.5);
		}
	}
}

TEST_F(AttackedClients, LearnTheTargetOfAnAttackThatWasChosenBeforeTheyCame)
{
	World = &OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(*World, Here + FVector(800, 0, 0));
	AKRCreature* const Creature = SpawnBull(*World);
	Prepare(Creature, TEXT("Spit"), Ada);
	Client = &OpenClient(*World, TEXT("?Name=Bert"));
	// Bert stands about 1130 units from Ada, so a client that took him for the target would fail
	// the last check.
	Stand(CastChecked<AKRCharacterPlayer>(Client->GetPlayer()->GetPawn()), Here + FVector(0, 800, 0));
	Advance(1.0);
	const AKRCreature* const Copy = FindCopy(Creature);
	ASSERT_TRUE(Copy);
	Attack(Creature, TEXT("Spit"), Ada);
	Advance(0.3);
	const AActor* const Target = Find(Copy, TEXT("Spit"))->GetCurrentTarget();
	ASSERT_TRUE(Target);
	// The client's target is its own copy of Ada, a different object, so places are compared and
	// not pointers.
	EXPECT_LT(FVector::Dist(Target->GetActorLocation(), Ada->GetActorLocation()), 50.0);
}

TEST_F(AttackedClients, CanLeaveWhileTheyAreCarried)
{
	EnterFromClient(Here + FVector(900, 0, 0));
	AKRCreature* const Creature = SpawnBull(*World);
	Advance(0.5);
	const UKRCreatureAction* const Action = Attack(Creature, TEXT("Seize"), OnServer);
	ASSERT_TRUE(AdvanceUntil([&] { return OnServer->GetAttachParentActor() == Creature; }, 5.0));
	// Own belongs to the world that closes here and must not be used any more. The attack still
	// has to come to its end without its captive.
	CloseWorld(*Client);
	WaitFor(Action);
	Advance(1.0);
	TArray<AActor*> Captives;
	Creature->GetAttachedActors(Captives);
	EXPECT_TRUE(Captives.IsEmpty());

	// He comes back to a body that walks.
	Client = &OpenClient(*World, TEXT("?Name=Ada"));
	Advance(2.0);
	EXPECT_TRUE(CastChecked<AKRCharacterPlayer>(Client->GetPlayer()->GetPawn())->GetCharacterMovement()->IsMovingOnGround());
}
