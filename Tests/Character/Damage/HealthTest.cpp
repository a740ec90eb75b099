/*
 * Hurts dummies and players through the engine's damage calls and compares what they report with
 * expected numbers. FRandomRules draws damage rules at random, gives them to a dummy and works out
 * the same hits itself: GetIntake predicts what the damage call returns, and GetLoss carries that
 * on to the health lost. The other tests use fixed cases for listeners, hit feedback, death,
 * blasts and gas zones. Worlds and victims come from FDamageFixture, and effects that need time
 * are checked after Advance or Tick.
 */
#include "DamageFixture.h"
#include "DamageTypes/KRDamageOverTimeVolume.h"
#include "DamageTypes/KRDotComponent.h"
#include "DamageTypes/KRDotReceiverComponent.h"
#include "DamageTypes/KRRadialDamageType.h"
#include "Engine/DamageEvents.h"
#include "KRGameplayEventTags.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Particles/ParticleSystemComponent.h"
#include "Perception/AIPerceptionComponent.h"
#include "Perception/AISense_Damage.h"
#include "SetValue.h"
#include "Shooter.h"
#include "SeedOf.h"

using Health = FDamageFixture;
using Blasts = FDamageFixture;

namespace
{
	/** Random damage rules for a dummy, and a plain model of what they make of a hit. */
	struct FRandomRules
	{
		// Each class derives from the one before, and each bone hangs on the one before.
		const TArray<UClass*> Types = { UKRDamageType::StaticClass(), UKRPointDamageType::StaticClass(), LoadContentClass(TEXT("DamageTypes/DamageType_Hit")) };
		const TArray<FName> Bones = { TEXT("Root"), TEXT("Pelvis"), TEXT("Head") };

		// The caller's stream is shared, not copied, so each draw made here shifts the shots that
		// the test draws afterwards. FRandomStream moves on even when it is const.
		const FRandomStream& Random;
		TArray<TSubclassOf<UDamageType>> Ignored;
		TArray<FBoneDamageModifier> BoneModifiers;
		TArray<FDamageModifier> TypeModifiers;
		TArray<TPair<float, float>> Listeners; // The factor and the addend of each.
		float NormalMultiplier = 0.75f;

		// Keeps each rule for the model and hands the same rule to the dummy. The dummy has to be
		// a fresh one, because modifiers and listeners are added to what it already has, and the
		// model would know nothing of older ones.
		FRandomRules(const FRandomStream& InRandom, ADummy* Dummy)
			: Random(InRandom)
		{
			Ignored = SomeTypes<UDamageType>(0.1f);
			// RandHelper(4) gives 0 to 3, so some rounds have no bone modifier and depend on
			// NormalMultiplier alone.
			for (int32 Index = Random.RandHelper(4); Index > 0; --Index)
			{
				FBoneDamageModifier& Modifier = Randomise(BoneModifiers.AddDefaulted_GetRef());
				Modifier.BoneName = Bones[Random.RandHelper(3)];
				Modifier.IncludeChildBones = Random.RandHelper(2) == 0;
				// Both lists are drawn independently, so a type may stand on both. GetIntake then
				// lets the black list win.
				Modifier.DamageTypesBlackList = SomeTypes<UKRDamageType>(0.2f);
				Modifier.DamageTypesWhiteList = SomeTypes<UKRDamageType>(0.2f);
			}
			for (int32 Index = Random.RandHelper(3); Index > 0; --Index)
			{
				Randomise(TypeModifiers.AddDefaulted_GetRef()).DamageType = Types[Random.RandHelper(3)];
				Dummy->GetHealthComponent()->AddDamageModifier(TypeModifiers.Last());
			}
			for (int32 Index = Random.RandHelper(3); Index > 0; --Index)
			{
				const TPair<float, float> Listener(Random.RandHelper(4) * 0.5f, float(Random.RandHelper(3)));
				Listeners.Add(Listener);
				// The pair is captured by value, because the lambda is called long after this turn
				// of the loop has ended.
				FDamageFixture::Listen(Dummy, [Listener](float Amount) { return Amount * Listener.Key + Listener.Value; });
			}
			SetValue(Dummy, TEXT("mIgnoredDamageTypes"), Ignored);
			SetValue(Dummy, TEXT("mBoneDamageModifiers"), BoneModifiers);
			SetValue(Dummy, TEXT("mNormalDamageMultiplier"), NormalMultiplier);
		}

		// With a chance of 0.2, about half of the lists stay empty (0.8 * 0.8 * 0.8 = 0.512). That
		// matters for the white list, where empty means that every type is admitted.
		template<class T> TArray<TSubclassOf<T>> SomeTypes(float Chance) const
		{
			TArray<TSubclassOf<T>> Some;
			for (UClass* Type : Types)
			{
				if (Random.FRand() < Chance)
				{
					Some.Add(Type);
				}
			}
			return Some;
		}

		template<class T> T& Randomise(T& Modifier) const
		{
			const bool bAdds = Random.RandHelper(2) == 0;
			Modifier.DamageModifierType = bAdds ? EDamageModifierType::DMT_Additive : EDamageModifierType::DMT_Multiplicative;
			// Addends are whole numbers and factors are multiples of a half. Together with whole
			// damage amounts and a NormalMultiplier of 0.75, they keep all results exact in a
			// float, which is why the test can compare with ASSERT_EQ. A factor such as 0.1 would
			// bring in rounding.
			Modifier.DamageModifier = bAdds ? Random.RandRange(-8, 8) : Random.RandHelper(5) * 0.5f;
			return Modifier;
		}

		template<class T> static float Apply(const T& Modifier, float Amount)
		{
			return Modifier.DamageModifierType == EDamageModifierType::DMT_Additive ? Amount + Modifier.DamageModifier : Amount * Modifier.DamageModifier;
		}

		// Predicts the return value of ApplyPointDamage. Matching bone modifiers are applied one
		// after the other, and NormalMultiplier counts only if none matched: 10 on an unmodified
		// bone gives 7.5. The result may be negative, as when -8 is added to 4, and is passed on
		// like that.
		float GetIntake(float Amount, int32 Type, int32 Bone) const
		{
			bool bMatched = false;
			for (const FBoneDamageModifier& Modifier : BoneModifiers)
			{
				// An index in Bones is also a depth, so a larger index means a bone further down
				// the same chain. A modifier on the pelvis (1) with child bones covers the head
				// (2) but not the root (0).
				const int32 Own = Bones.Find(Modifier.BoneName);
				if (!Modifier.DamageTypesBlackList.Contains(Types[Type])
					&& (Modifier.DamageTypesWhiteList.IsEmpty() || Modifier.DamageTypesWhiteList.Contains(Types[Type]))
					&& (Bone == Own || (Modifier.IncludeChildBones && Bone > Own)))
				{
					// List order matters: 10 with +4 and then *2 becomes 28, but with *2 and then
					// +4 it becomes 24.
					Amount = Apply(Modifier, Amount);
					bMatched = true;
				}
			}
			// A match switches NormalMultiplier off even if the modifier left the amount as it
			// was, for instance with a factor of 1.
			return Ignored.Contains(Types[Type]) ? 0.f : Amount * (bMatched ? 1.f : NormalMultiplier);
		}

		// Turns the intake into lost health: first the listeners, then the type modifiers, then
		// the limit of what is left. A dead dummy has nothing left, so the clamp makes each
		// further loss 0.
		float GetLoss(float Intake, int32 Type, float HealthLeft) const
		{
			float Amount = Intake;
			// The listener added last is asked first. With (0.5, 1) added before (1, 2), an intake
			// of 10 becomes 12 and then 7; the other way round it would be 8.
			for (int32 Index = Listeners.Num() - 1; Index >= 0; --Index)
			{
				Amount = Amount * Listeners[Index].Key + Listeners[Index].Value;
			}
			for (const FDamageModifier& Modifier : TypeModifiers)
			{
				// A type modifier also covers derived classes, which have the higher index in
				// Types. The lists of a bone modifier differ here: they compare the exact class.
				Amount = Type >= Types.Find(Modifier.DamageType) ? Apply(Modifier, Amount) : Amount;
			}
			// Without a positive intake the listeners' addends must not count, or an ignored hit
			// could still cost health.
			return Intake > 0.f ? FMath::Clamp(Amount, 0.f, HealthLeft) : 0.f;
		}
	};
}

TEST_F(Health, RandomHitsFollowAPlainModelOfTheRules)
{
	FTestWorld& World = Open();
	const FRandomStream Random(SeedOf(7));
	for (int32 Round = 0; Round < 200; ++Round)
	{
		ADummy* const Dummy = SpawnDummy(World);
		const FRandomRules Rules(Random, Dummy);
		float Left = 100.f;
		int32 NumPointHits = 0;
		TArray<float> Losses;
		for (int32 Shot = 0; Shot < 10; ++Shot)
		{
			const int32 Type = Random.RandHelper(3), Bone = Random.RandHelper(3);
			const float Amount = Random.RandRange(1, 30);
			FHitResult Hit(Dummy, Dummy->GetMesh(), Dummy->GetPelvis(), FVector::UpVector);
			Hit.BoneName = Rules.Bones[Bone];

			const float Intake = Rules.GetIntake(Amount, Type, Bone);
			// The engine call returns the intake, before listeners and type modifiers have changed
			// it. Those show up only in the health and the recorded losses.
			ASSERT_EQ(UGameplayStatics::ApplyPointDamage(Dummy, Amount, FVector::DownVector, Hit, nullptr, nullptr, Rules.Types[Type]), Intake) << Round;
			const float Loss = Rules.GetLoss(Intake, Type, Left);
			Left -= Loss;
			// A hit is counted whenever the intake is not zero. That includes negative intakes,
			// hits that cost no health and hits on a dummy that is already dead.
			NumPointHits += Intake != 0.f;
			// The hit that kills is left out, because the dummy reports it as a death and not as a
			// loss.
			if (Loss > 0.f && Left > 0.f)
			{
				Losses.Add(Loss);
			}
		}
		ASSERT_EQ(Dummy->GetHealth(), Left) << Round;
		ASSERT_EQ(Dummy->Losses, Losses) << Round;
		ASSERT_EQ(Dummy->NumPointHits, NumPointHits) << Round;
		ASSERT_EQ(Dummy->NumDeaths, Left > 0.f ? 0 : 1) << Round;
		Dummy->Destroy();
	}
}

TEST_F(Health, ContentAdjustsDamageLastAndLearnsWhatTheLastBoneModifierMakesOfAHit)
{
	// The mount point has to exist before LoadClass can resolve a path that begins with
	// /DamageTests/.
	FPackageName::RegisterMountPoint(TEXT("/DamageTests/"), FPaths::ProjectDir() + TEXT("Tests/Character/Damage/Content/"));
	FTestWorld& World = Open();
	ADummy* const Dummy = Spawn<ADummy>(World, LoadClass<ADummy>(nullptr, TEXT("/DamageTests/ToughDummy.ToughDummy_C")), FTransform(Site));
	Listen(Dummy, [](float Amount) { return Amount + 2.f; });
	for (const TCHAR* Bone : { TEXT("Head"), TEXT("Foot_L"), TEXT("Root") })
	{
		FHitResult Hit(Dummy, Dummy->GetMesh(), Site, FVector::UpVector);
		Hit.BoneName = Bone;
		UGameplayStatics::ApplyPointDamage(Dummy, 10.f, FVector::DownVector, Hit, nullptr, nullptr, UKRDamageType::StaticClass());
	}
	// Plain damage carries no hit result and so names no bone. It adds a fourth loss, 16, but no
	// fourth word to HitKinds.
	UGameplayStatics::ApplyDamage(Dummy, 10.f, nullptr, World->SpawnActor<ACart>(), UKRDamageType::StaticClass());
	EXPECT_EQ(Dummy->HitKinds, TEXT("weak armour normal "));
	EXPECT_EQ(Dummy->Losses, TArray<float>({ 4.f, 3.f, 6.f, 16.f }));
}

// The hit always lands on the head, and the last modifier that matches decides alone. Raising the
// damage means a weak spot, lowering it means armour, and a factor of 1 is normal. In the fourth
// case the head's factor of 3 is followed by -1 on the pelvis, which covers the head as a child
// bone, while the foot does not match; hence armour.
TEST_F(Health, TheLastMatchingBoneModifierTellsTheShooterWhatHeHit)
{
	using enum EHitFeedbackType;
	const auto OnBone = [](const TCHAR* Bone, EDamageModifierType Type, float Value)
	{
		FBoneDamageModifier Modifier;
		Modifier.BoneName = Bone;
		Modifier.DamageModifierType = Type;
		Modifier.DamageModifier = Value;
		Modifier.IncludeChildBones = true;
		return Modifier;
	};
	const auto Times = [&](const TCHAR* Bone, float Value) { return OnBone(Bone, EDamageModifierType::DMT_Multiplicative, Value); };
	const auto Plus = [&](const TCHAR* Bone, float Value) { return OnBone(Bone, EDamageModifierType::DMT_Additive, Value); };
	const struct
	{
		TArray<FBoneDamageModifier> Modifiers;
		EHitFeedbackType Expected;
	} Cases[] = {
		{ { Times(TEXT("Foot_L"), 2.f) }, Normal },
		{ { Plus(TEXT("Head"), 0.5f) }, WeakSpot },
		{ { Times(TEXT("Head"), 0.5f) }, Armor },
		{ { Times(TEXT("Head"), 3.f), Plus(TEXT("Pelvis"), -1.f), Times(TEXT("Foot_L"), 2.f) }, Armor },
		{ { Times(TEXT("Head"), 3.f), Times(TEXT("Head"), 1.f) }, Normal },
		{ { Times(TEXT("Pelvis"), 0.5f), Times(TEXT("Head"), 1.5f) }, WeakSpot },
	};

	FTestWorld& World = Open();
	ADummy* const Dummy = SpawnDummy(World);
	// The shooter is passed as the instigator below, so the feedback goes to him. He notes it in
	// ProcessEvent instead of carrying out the client call.
	AShooter* const Shooter = Spawn<AShooter>(World, AShooter::StaticClass(), FTransform::Identity);
	FHitResult Hit(Dummy, Dummy->GetMesh(), Dummy->GetPelvis(), FVector::UpVector);
	Hit.BoneName = TEXT("Head");
	TArray<EHitFeedbackType> Expected;
	for (const auto& Case : Cases)
	{
		SetValue(Dummy, TEXT("mBoneDamageModifiers"), Case.Modifiers);
		UGameplayStatics::ApplyPointDamage(Dummy, 2.f, FVector::DownVector, Hit, Shooter, nullptr, UKRDamageType::StaticClass());
		Expected.Add(Case.Expected);
	}

	// A blast never hits a weak spot.
	UGameplayStatics::ApplyRadialDamage(World, 2.f, Dummy->GetActorLocation(), 200.f, UKRDamageType::StaticClass(), {}, nullptr, Shooter);
	// The factor of 1.5 on the head from the last case is still set, so a normal result cannot
	// come from an empty list.
	Expected.Add(Normal);
	EXPECT_EQ(Shooter->Feedback, Expected);
}

TEST_F(Health, ATinyRestOfHealthCanBeTakenButATinyHitDoesNothing)
{
	ADummy* const Dummy = SpawnDummy(Open());
	Hurt(Dummy, 0.00005f);
	// Comparisons with NaN are false, so a check that merely asks whether the amount is too small
	// would let it through and spoil the health for good.
	Hurt(Dummy, NAN);
	EXPECT_EQ(Dummy->GetHealth(), 100.f);

	// About 0.00004 is left, less than the hit of 0.00005 that was ignored above. The next hit can
	// take no more than this rest and must still kill, so the lower limit has to apply to the hit
	// and not to the health taken.
	Hurt(Dummy, 99.99996f);
	ASSERT_GT(Dummy->GetHealth(), 0.f);
	Hurt(Dummy, 1.f);
	EXPECT_EQ(Dummy->NumDeaths, 1);
}

// Listeners run from last to first. On the first hit the remover doubles 10 to 20 and takes out
// itself and its neighbour, the garbage one is skipped, and the first adds 1, giving 21. On the
// second only the first is left, giving 11. Calling either of the listeners that return 0 would
// make the first loss 1.
TEST_F(Health, ListenersMayRemoveListenersOrKillInTheMiddleOfAHit)
{
	ADummy* const Dummy = SpawnDummy(Open());
	UKRHealthComponent* const Component = Dummy->GetHealthComponent();
	Listen(Dummy, [](float Amount) { return Amount + 1.f; });
	Listen(Dummy, [](float) { return 0.f; })->MarkAsGarbage();
	UDamageListener* const Removed = Listen(Dummy, [](float) { return 0.f; });
	// Declared before the lambda exists, so that the lambda can refer to its own listener; it
	// reads the variable only once a hit arrives.
	UDamageListener* Remover = nullptr;
	Remover = Listen(Dummy,
		[&](float Amount)
		{
			Component->RemoveAdjustDamageListener(Remover->GetDelegate());
			Component->RemoveAdjustDamageListener(Removed->GetDelegate());
			return Amount * 2.f;
		});
	Hurt(Dummy, 10.f);
	Hurt(Dummy, 10.f);

	// This listener is added last and so runs first. The hit goes on after the death, but must add
	// neither a loss nor a second death.
	Listen(Dummy,
		[&](float Amount)
		{
			Component->Kill();
			return Amount;
		});
	Hurt(Dummy, 10.f);
	EXPECT_EQ(Dummy->Losses, TArray<float>({ 21.f, 11.f }));
	EXPECT_EQ(Dummy->NumDeaths, 1);
	EXPECT_EQ(Dummy->GetHealth(), 0.f);
}

TEST_F(Health, APlayerStartsFullAndIsHealedLimitedAndRevived)
{
	UKRHealthComponent* const Component = OpenWithPlayer()->GetHealthComponent();
	EXPECT_EQ(Component->GetCurrentHealth(), 100.f);
	Hurt(Component->GetOwner(), 10.f);
	Component->Heal(30.f);
	EXPECT_EQ(Component->GetCurrentHealth(), 100.f);

	FLogLines Log;
	Component->SetMaxHealth(0.f);
	Component->SetMaxHealth(-5.f);
	// The factor of 10 keeps the two messages apart in one number: 11 stands for one of each,
	// while two warnings about zero would give 2.
	EXPECT_EQ(Log.Count(TEXT("zero maximum")) + 10 * Log.Count(TEXT("negative maximum")), 11);
	Component->SetMaxHealth(50.f);
	EXPECT_EQ(Component->GetCurrentHealth(), 50.f);

	// Neither a higher maximum nor healing wakes the dead. ResetHealthFromDeath does, and leaves
	// 15 health rather than the maximum of 80.
	Component->Kill();
	Component->SetMaxHealth(80.f);
	Component->Heal(5.f);
	EXPECT_TRUE(Component->IsDead());
	Component->ResetHealthFromDeath();
	EXPECT_FALSE(Component->IsDead());
	EXPECT_FLOAT_EQ(Component->GetCurrentHealth(), 15.f);
}

// The flag extends a removal to derived classes. Null with the flag removes nothing, and the base
// class without it removes only its own entry, so three remain. The radial one goes with the dummy
// that applied it, the point one with the base class and the flag, and the null entry only when
// null is named without the flag.
TEST_F(Health, ModifiersAreRemovedByClassOrByWhoAddedThem)
{
	ADummy* const Dummy = SpawnDummy(Open());
	UKRHealthComponent* const Component = Dummy->GetHealthComponent();
	for (UClass* Type : { UKRDamageType::StaticClass(), UKRPointDamageType::StaticClass(), UKRRadialDamageType::StaticClass(), (UClass*)nullptr })
	{
		FDamageModifier Modifier;
		Modifier.DamageType = Type;
		Modifier.AppliedBy = Type == UKRRadialDamageType::StaticClass() ? Dummy : nullptr;
		Component->AddDamageModifier(Modifier);
	}
	Component->RemoveDamageModifiersOfType(nullptr, true);
	Component->RemoveDamageModifiersOfType(UKRDamageType::StaticClass(), false);
	EXPECT_EQ(Component->GetDamageModifiers().Num(), 3);
	Component->RemoveDamageModifiersAppliedFromObject(Dummy);
	EXPECT_EQ(Component->GetDamageModifiers().Num(), 2);
	Component->RemoveDamageModifiersOfType(UKRDamageType::StaticClass(), true);
	EXPECT_EQ(Component->GetDamageModifiers().Num(), 1);
	Component->RemoveDamageModifiersOfType(nullptr, false);
	EXPECT_TRUE(Component->GetDamageModifiers().IsEmpty());
}

TEST_F(Health, EveryMachineSeesADeathOnceAndSoDoesALoadedGame)
{
	FTestWorld& Server = Open();
	FTestWorld& Owner = OpenClient(Server, TEXT("?Name=Ada"));
	FTestWorld& Other = OpenClient(Server, TEXT("?Name=Ben"));
	ADummy* const Dummy = SpawnDummy(Server);
	// The body has to outlast all the steps below, including the late client and the restart.
	SetValue(Dummy, TEXT("mDeathRemoveCheckTime"), 100.f);
	Advance(1.0);
	Server->GetFirstPlayerController()->Possess(Dummy);
	Advance(1.0);
	ASSERT_EQ(Owner.GetPlayer()->GetPawn(), FindActor<ADummy>(Owner));

	// This hits only the client's copy. The server must not learn of it, or the dummy would die
	// here and the loss of 30 would be missing.
	Hurt(FindActor<ADummy>(Owner), 500.f);
	const FHitResult Hit(Dummy, Dummy->GetMesh(), Dummy->GetPelvis(), FVector::UpVector);
	UGameplayStatics::ApplyPointDamage(Dummy, 30.f, FVector::DownVector, Hit, Server->GetFirstPlayerController(), nullptr, UKRDamageType::StaticClass());
	UGameplayStatics::ApplyRadialDamage(Server, 500.f, Dummy->GetActorLocation(), 200.f, UKRDamageType::StaticClass(), {});
	Advance(1.0);
	for (FTestWorld* World : { &Server, &Owner, &Other })
	{
		const ADummy* const Seen = FindActor<ADummy>(*World);
		EXPECT_EQ(Seen->Losses, TArray<float>({ 30.f })) << "The killing hit is not announced as a loss.";
		EXPECT_EQ(Seen->NumPointHits, 1);
		EXPECT_EQ(Seen->NumRadialHits, 1);
	}

	// This client joins after the death, so it cannot have received the event and has to learn of
	// the death from the dummy's state.
	FTestWorld& Late = OpenClient(Server, TEXT("?Name=Cy"));
	Advance(1.0);
	for (FTestWorld* World : { &Server, &Owner, &Other, &Late })
	{
		EXPECT_EQ(FindActor<ADummy>(*World)->NumDeaths, 1);
		EXPECT_EQ(FindActor<ADummy>(*World)->GetHealth(), 0.f);
	}

	Hurt(Cast<APawn>(FindActor<AKRCharacterPlayer>(Server)), 40.f);
	// The restart replaces the actors, so the hurt player is found again by name and not through a
	// pointer.
	const FString HurtName = FindActor<AKRCharacterPlayer>(Server)->GetName();
	for (FTestWorld* Client : { &Owner, &Other, &Late })
	{
		CloseWorld(*Client);
	}
	FTestWorld& Loaded = Restart(Server);
	EXPECT_EQ(FindActor<ADummy>(Loaded)->NumDeaths, 1);
	EXPECT_EQ(FindActor<ADummy>(Loaded)->GetHealth(), 0.f);
	EXPECT_EQ(FindActor<AKRCharacterPlayer>(Loaded, *HurtName)->GetHealthComponent()->GetCurrentHealth(), 60.f);
}

TEST_F(Health, ADeadBodyGoesWhenNobodyLooksOrAfterAMinute)
{
	AKRCharacterPlayer* const Player = OpenWithPlayer();
	Player->GetController()->SetControlRotation(FRotator::ZeroRotator);
	const TWeakObjectPtr<ADummy> InFront = SpawnDummy(Player->GetWorld(), FVector(2000, 0, 0));
	const TWeakObjectPtr<ADummy> Behind = SpawnDummy(Player->GetWorld(), FVector(-2000, 0, 0));
	// The list type is spelled out because the three pointers have different types, from which
	// none could be deduced.
	for (AKRCharacterBase* Victim : std::initializer_list<AKRCharacterBase*>{ InFront.Get(), Behind.Get(), Player })
	{
		Hurt(Victim, 100.f);
	}
	Advance(4.9, 0.1f);
	EXPECT_TRUE(Behind.IsValid());
	// The checks fall at 4.9, 58.9 and 66.9 seconds. The body behind the player is gone by the
	// second, while the one in view stays until the minute is over.
	Advance(54.0, 0.1f);
	EXPECT_FALSE(Behind.IsValid());
	EXPECT_TRUE(InFront.IsValid());
	Advance(8.0, 0.1f);
	EXPECT_FALSE(InFront.IsValid());
	EXPECT_TRUE(IsValid(Player));
}

TEST_F(Health, DamagePushesOnlyACharacterThatAsksForItAndIsReportedToTheAI)
{
	AKRCharacterPlayer* const Player = OpenWithPlayer();
	for (const bool bPushed : { false, true })
	{
		// High in the air no ground friction eats up the push. The second dummy stands 500 aside,
		// clear of the first.
		ADummy* const Dummy = SpawnDummy(Player->GetWorld(), FVector(0, bPushed * 500, 5000));
		UAIPerceptionComponent* const Senses = NewObject<UAIPerceptionComponent>(Dummy);
		Senses->RegisterComponent();
		SetValue(Dummy, TEXT("mApplyDamageMomentum"), bPushed);
		Tick();
		UGameplayStatics::ApplyPointDamage(Dummy, 10.f, FVector::ForwardVector, FHitResult(), Player->GetController(), Player, UDamageType::StaticClass());
		Tick();
		EXPECT_NEAR(Dummy->GetVelocity().X, bPushed ? 8.0 : 0.0, 0.5);
		EXPECT_TRUE(Senses->HasActiveStimulus(*Player, UAISense::GetSenseID<UAISense_Damage>()));
	}
}

// The numbers fit a radius of 600 with linear change. At 150 the damage is 60 * 0.75 = 45 and the
// knockback 900 * 0.25 = 225; at 450 they are 60 * 0.25 = 15 and 900 * 0.75 = 675.
TEST_F(Blasts, DamageFallsAndKnockbackGrowsTowardsTheEdgeAndWallsShelter)
{
	FTestWorld& World = Open();
	ADummy* const Near = SpawnDummy(World, FVector(150, 0, 0));
	ADummy* const Far = SpawnDummy(World, FVector(0, 450, 0));
	ADummy* const Sheltered = SpawnDummy(World, FVector(-300, 0, 0));
	ADummy* const Ignored = SpawnDummy(World, FVector(0, -300, 0));
	ADummy* const Outside = SpawnDummy(World, FVector(900, 0, 0));
	AActor* const Wall = SpawnBlock(World, FVector(-150, 0, 100), FVector(0.2, 2, 4))->GetOwner();

	// The blast starts 10 cm off the hit, at the height of the dummies' centres.
	UKRDamageType* const Blast = NewObject<UKRDamageType>(World.Get(), LoadContentClass(TEXT("DamageTypes/DamageType_Blast")));
	const FHitResult Hit(Near, nullptr, Site + FVector(0, 0, 80), FVector::UpVector);
	Blast->ProcessDamage(Hit, nullptr, Outside, 60.f, { Ignored });

	EXPECT_NEAR(Near->GetHealth(), 55.f, 0.1f);
	EXPECT_NEAR(Far->GetHealth(), 85.f, 0.1f);
	EXPECT_EQ(Far->NumRadialHits, 1) << "The capsule and the mesh are one victim.";
	EXPECT_EQ(Sheltered->GetHealth() + Ignored->GetHealth(), 200.f);
	ASSERT_EQ(Far->Launches.Num(), 1);
	EXPECT_TRUE(Far->Launches[0].Equals(FVector(0, 675, 0), 1.0));
	// Near is launched twice: by the blast as one of its victims, and as the actor named in the
	// hit, at 900 against the impact normal.
	ASSERT_EQ(Near->Launches.Num(), 2);
	EXPECT_TRUE(Near->Launches[0].Equals(FVector(225, 0, 0), 1.0));
	EXPECT_TRUE(Near->Launches[1].Equals(FVector(0, 0, -900), 1.0));
	EXPECT_TRUE(Outside->Launches.IsEmpty());

	// With the wall gone the blast would reach Sheltered, so his full health shows that a blast
	// without causer and instigator does no damage.
	Wall->Destroy();
	FLogLines Log;
	Blast->ProcessDamage(Hit, nullptr, nullptr, 60.f, {});
	EXPECT_TRUE(Log.Contains(TEXT("no damage causer or instigator")));
	EXPECT_EQ(Sheltered->GetHealth(), 100.f);
}

TEST_F(Blasts, ABlowSparesIgnoredActorsAndItsSparksStickToTheVictimForAWhile)
{
	ADummy* const Dummy = SpawnDummy(OpenWithPlayer()->GetWorld(), FVector(500, 0, 0));
	UKRDamageType* const Blow = NewObject<UKRDamageType>(Dummy, LoadContentClass(TEXT("DamageTypes/DamageType_Hit")));
	Blow->DamageImpulse = 100.f;
	const FHitResult Hit(Dummy, Dummy->GetMesh(), Dummy->GetPelvis(), FVector::BackwardVector);
	// The first blow names the victim as ignored, so only the second costs health and pushes.
	// Unlike the blast, a blow works without causer and instigator.
	Blow->ProcessDamage(Hit, nullptr, nullptr, 10.f, { Dummy });
	Blow->ProcessDamage(Hit, nullptr, nullptr, 10.f, {});
	EXPECT_EQ(Dummy->GetHealth(), 90.f);
	EXPECT_EQ(Dummy->Launches, TArray<FVector>({ FVector(100, 0, 0) }));

	Blow->SpawnEffects(Hit, nullptr);
	ASSERT_TRUE(Dummy->FindComponentByClass<UParticleSystemComponent>());
	EXPECT_TRUE(Dummy->FindComponentByClass<UParticleSystemComponent>()->GetComponentLocation().Equals(Hit.ImpactPoint));
	Advance(1.5);
	EXPECT_FALSE(Dummy->FindComponentByClass<UParticleSystemComponent>());
}

class Gas : public FDamageFixture
{
public:
	static UClass* GetDot() { return LoadContentClass(TEXT("DamageTypes/Dot_MarshGas")); }
	static UKRDotReceiverComponent* ReceiverOf(AActor* Actor) { return Actor->FindComponentByClass<UKRDotReceiverComponent>(); }
	static AKRDamageOverTimeVolume* SpawnZone(UWorld* World)
	{
		return Spawn<AKRDamageOverTimeVolume>(World, LoadContentClass(TEXT("/Tests/DamageTypes/Zone_MarshGas")), FTransform(Site + FVector(0, 0, 100)));
	}
};

TEST_F(Gas, HurtsAPlayerOnceASecondUntilHeLeaves)
{
	// The class defaults are changed before the zone exists, so that the zone already works with
	// the new value.
	ChangeDefaults<UKRDamageOverTime>(GetDot())->mIsRelevantToPeakGameplayAchievement = true;
	AKRCharacterPlayer* const Player = OpenWithPlayer();
	EXPECT_FALSE(ReceiverOf(Player)->IsComponentTickEnabled());
	AKRDamageOverTimeVolume* const Zone = SpawnZone(Player->GetWorld());
	EXPECT_TRUE(Player->GetWorld()->PostProcessVolumes.Contains(Zone));

	Advance(0.9);
	EXPECT_TRUE(Player->GetIsInGasCloud());
	EXPECT_EQ(Player->GetHealthComponent()->GetCurrentHealth(), 100.f);

	// Leaving and coming back within one frame keeps the timing.
	Player->AddActorWorldOffset(FVector(1000, 0, 0));
	Player->AddActorWorldOffset(FVector(-1000, 0, 0));
	// By now 3.4 seconds have passed in the gas: three hits of 5, leaving 85. Had the short exit
	// restarted the second, only two hits would have fit into these 2.5 seconds.
	Advance(2.5);
	EXPECT_EQ(Player->GetHealthComponent()->GetCurrentHealth(), 85.f);
	EXPECT_EQ(CountEvents(Player->GetWorld(), KRGameplayEventTags::TopOfTheWorldEntered), 1);

	Player->AddActorWorldOffset(FVector(1000, 0, 0));
	Advance(2.0);
	EXPECT_FALSE(Player->GetIsInGasCloud());
	EXPECT_FALSE(ReceiverOf(Player)->IsComponentTickEnabled());
	EXPECT_EQ(Player->GetHealthComponent()->GetCurrentHealth(), 85.f);

	Zone->Destroy();
	EXPECT_FALSE(Player->GetWorld()->PostProcessVolumes.Contains(Zone));
}

// Two zones of one class share a single rhythm: in 4.5 seconds the dummy takes four hits, not
// eight, and the zones alternate as causers.
TEST_F(Gas, ZonesTakeTurnsAndStopWhenDeactivatedOrDestroyed)
{
	FTestWorld& World = Open();
	AKRDamageOverTimeVolume* const First = SpawnZone(World);
	AKRDamageOverTimeVolume* const Second = SpawnZone(World);
	ADummy* const Dummy = SpawnDummy(World);
	Advance(4.5);
	EXPECT_EQ(Dummy->Causers, TArray<AActor*>({ First, Second, First, Second }));

	First->GetDotComponent()->Deactivate();
	Second->Destroy();
	Advance(2.0);
	EXPECT_EQ(Dummy->Causers.Num(), 4);
	// The dummy has not moved, so activating must find victims who are already inside. One hit
	// fits into 1.5 seconds.
	First->GetDotComponent()->Activate();
	Advance(1.5);
	EXPECT_EQ(Dummy->Causers.Num(), 5);

	FLogLines Log;
	ReceiverOf(Dummy)->RegisterActiveDOT(nullptr, First);
	ReceiverOf(Dummy)->UnregisterActiveDOT(GetDot(), nullptr);
	EXPECT_TRUE(Log.Contains(TEXT("to register active DOT with null DotClass")) && Log.Contains(TEXT("to unregister active DOT with null SourceActor")));
	EXPECT_EQ(ReceiverOf(Dummy)->GetActiveDOTs().Num(), 1);
}

TEST_F(Gas, AHitMayClearAllZones)
{
	AKRCharacterPlayer* const Player = OpenWithPlayer();
	UDamageListener* const Listener = NewObject<UDamageListener>(Player);
	// The list of zones is emptied while the receiver is still dealing the damage of one of them.
	// It must not go on with entries that are gone: one hit of 5 lands, and none follows.
	Listener->Function = [&](float Amount)
	{
		ReceiverOf(Player)->ClearAllDOTs();
		return Amount;
	};
	Player->GetHealthComponent()->AddAdjustDamageListener(Listener->GetDelegate());
	// The zone registers its own damage as it appears around the player; the base class is added
	// by hand, which makes two.
	ReceiverOf(Player)->RegisterActiveDOT(UKRDamageOverTime::StaticClass(), SpawnZone(Player->GetWorld()));
	ASSERT_EQ(ReceiverOf(Player)->GetActiveDOTs().Num(), 2);

	Advance(3.0);
	EXPECT_EQ(Player->GetHealthComponent()->GetCurrentHealth(), 95.f);
	EXPECT_FALSE(Player->GetIsInGasCloud());
	EXPECT_FALSE(ReceiverOf(Player)->IsComponentTickEnabled());
}
