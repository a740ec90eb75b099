/*
 * Takes actors through spawning, play, attachment, damage and destruction in an empty
 * dedicated-server world and checks what became of them. GoogleTest builds a new fixture object
 * for each test, so no test sees the actors of another. Most checks rest on ARecorder: it copies
 * its Value when play begins, counts its ticks, writes its steps to the shared FRecord::Events and
 * runs hooks that a test has set. The world plays already when a test body starts, so a finished
 * spawn begins play at once, and whatever must be in place by then has to be set during a deferred
 * spawn. Time moves on through Tick and Advance.
 */
#include "Recorders.h"

#include "Engine/GameInstance.h"
#include "Engine/Level.h"
#include "EngineUtils.h"
#include "Kismet/GameplayStatics.h"
#include "WorldFixture.h"

namespace
{
	class Actors : public FWorldFixture
	{
	protected:
		// Opened while the fixture object is constructed, after its base class is ready and before
		// the test body runs. The arrow reaches the UWorld inside, the dot reaches the test's own
		// wrapper around it.
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Empty"), { NM_DedicatedServer, UGameInstance::StaticClass() });

		// Leaves the name mode at its default, so the name must not belong to a living actor of
		// the level. An actor that was destroyed no longer blocks its name.
		ARecorder* Spawn(const TCHAR* Name, const FVector& Location = FVector::ZeroVector)
		{
			FActorSpawnParameters Params;
			Params.Name = Name;
			return World->SpawnActor<ARecorder>(Location, FRotator::ZeroRotator, Params);
		}
	};

	TEST_F(Actors, SeeWhatWasSetDuringADeferredSpawn)
	{
		// Rotation, location and scale all differ from the identity, so that losing one of them
		// would show in the comparisons below.
		const FTransform Place(FRotator(0, 90, 0), FVector(1, 2, 3), FVector(2));
		ARecorder* Actor = World->SpawnActorDeferred<ARecorder>(ARecorder::StaticClass(), Place);
		EXPECT_FALSE(Actor->IsActorInitialized());
		// The actor exists but is not initialised yet. A value written in this gap is there when
		// BeginPlay copies it, so ValueAtBeginPlay becomes 9 and not the default 0.
		Actor->Value = 9;
		Actor->FinishSpawning(Place);
		EXPECT_EQ(Actor->ValueAtBeginPlay, 9);
		EXPECT_TRUE(Actor->GetActorTransform().Equals(Place));

		// Finished elsewhere.
		Actor = World->SpawnActorDeferred<ARecorder>(ARecorder::StaticClass(), Place);
		// A transform that differs from the one of the beginning wins: the actor ends at (10, 0,
		// 0) and not at (1, 2, 3).
		Actor->FinishSpawning(FTransform(FVector(10, 0, 0)));
		EXPECT_EQ(Actor->GetActorLocation(), FVector(10, 0, 0));

		// "The default transform" is the one that the spawn was begun with.
		Actor = World->SpawnActorDeferred<ARecorder>(ARecorder::StaticClass(), Place);
		Actor->FinishSpawning(FTransform::Identity, true);
		EXPECT_TRUE(Actor->GetActorTransform().Equals(Place));
	}

	TEST_F(Actors, HoldTheirPlayBackUntilItIsReleased)
	{
		ARecorder* Actor = World->SpawnActorDeferred<ARecorder>(ARecorder::StaticClass(), FTransform::Identity);
		// Has to be set before FinishSpawning, which would otherwise begin play at once, as the
		// world is playing.
		Actor->bDeferBeginPlay = true;
		Actor->FinishSpawning(FTransform::Identity);
		EXPECT_TRUE(Actor->IsActorInitialized());
		Tick();
		EXPECT_FALSE(Actor->HasActorBegunPlay());
		// An initialised actor whose play is held back does not tick either, although a whole
		// frame has passed.
		EXPECT_EQ(Actor->NumTicks, 0);

		Actor->Value = 4;
		Actor->DeferredBeginPlay();
		EXPECT_EQ(Actor->ValueAtBeginPlay, 4);
		Actor->Value = 5;
		// A second release must do nothing. If BeginPlay ran again, it would copy the 5 and the
		// check below would fail.
		Actor->DeferredBeginPlay();
		EXPECT_EQ(Actor->ValueAtBeginPlay, 4);
		Tick();
		EXPECT_EQ(Actor->NumTicks, 1);
	}

	TEST_F(Actors, TakeTheNamesThatTheyAreGiven)
	{
		ARecorder* First = Spawn(TEXT("Fixed"));
		FActorSpawnParameters Params;
		Params.Name = TEXT("Fixed");
		// Two ways to meet a name that is taken: Required_ReturnNull gives up and returns null,
		// Requested spawns the actor under another name.
		Params.NameMode = FActorSpawnParameters::ESpawnActorNameMode::Required_ReturnNull;
		EXPECT_FALSE(World->SpawnActor<ARecorder>(Params));
		Params.NameMode = FActorSpawnParameters::ESpawnActorNameMode::Requested;
		ARecorder* Second = World->SpawnActor<ARecorder>(Params);
		ASSERT_TRUE(Second);
		EXPECT_NE(Second->GetFName(), First->GetFName());

		// The name of a destroyed actor is free at once.
		First->Destroy();
		EXPECT_TRUE(Spawn(TEXT("Fixed"))->GetName() == TEXT("Fixed"));
	}

	TEST_F(Actors, EndWithTheirMemoryValidAndTheirReasonTold)
	{
		ARecorder* Actor = Spawn(TEXT("Ending"));
		ARecorder* Owned = Spawn(TEXT("Owned"));
		ARecorder* Attached = Spawn(TEXT("Attached"), FVector(50, 0, 0));
		// Ownership and attachment are separate ties to the same actor. Its destruction has to
		// undo both, and must destroy neither of the two others.
		Owned->SetOwner(Actor);
		Attached->AttachToActor(Actor, FAttachmentTransformRules::KeepWorldTransform);
		// Moving the parent from 0 to 100 takes the attached actor along, from 50 to 150.
		Actor->SetActorLocation(FVector(100, 0, 0));
		EXPECT_EQ(Attached->GetActorLocation(), FVector(150, 0, 0));
		const TWeakObjectPtr<ARecorder> Weak = Actor;
		// Clears what the spawns above have written, as the whole list is compared below.
		FRecord::Events.Reset();

		EXPECT_TRUE(Actor->Destroy());
		// The 0 is EEndPlayReason::Destroyed. The actor's line comes first because
		// ARecorder::EndPlay writes it before it calls Super, where the components end their play.
		EXPECT_EQ(FRecord::Events, (TArray<FString>{ TEXT("Ending ends play: 0"), TEXT("Ending component ends play") }));
		EXPECT_FALSE(IsValid(Actor));
		// The weak pointer gives up on the actor at once, while the raw pointer can still be read
		// until the garbage is collected. That is why the reads of Actor stand before
		// CollectGarbage.
		EXPECT_FALSE(Weak.IsValid());
		EXPECT_TRUE(Actor->IsPendingKillPending());
		EXPECT_EQ(Actor->Value, 0); // still there to be read
		EXPECT_TRUE(Actor->GetName() == TEXT("Ending"));
		EXPECT_FALSE(Actor->Destroy());
		EXPECT_FALSE(Owned->GetOwner());
		EXPECT_FALSE(Attached->GetAttachParentActor());
		// Losing the parent keeps the place in the world, and does not bring back the 50 from
		// before the move.
		EXPECT_EQ(Attached->GetActorLocation(), FVector(150, 0, 0));
		for (TActorIterator<ARecorder> It(World); It; ++It)
		{
			EXPECT_NE(*It, Actor);
		}
		// Actor may be freed here and must not be touched any more. The attached actor survives,
		// as the level still holds it.
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		EXPECT_TRUE(IsValid(Attached));
	}

	TEST_F(Actors, MayBeDestroyedAtAnyTime)
	{
		// While they begin play: it begins, then it ends.
		ARecorder* Actor = World->SpawnActorDeferred<ARecorder>(ARecorder::StaticClass(), FTransform::Identity);
		// The hook has to be set before FinishSpawning, since BeginPlay runs within that call.
		Actor->InBeginPlay = [Actor]
		{
			Actor->Destroy();
			EXPECT_TRUE(IsValid(Actor)); // Its class may go on to add it to lists.
		};
		Actor->FinishSpawning(FTransform::Identity);
		EXPECT_FALSE(IsValid(Actor));

		// While their components are registered: they neither begin play nor tick.
		ARecorder* Unborn = nullptr;
		FActorSpawnParameters Params;
		// Runs within SpawnActor, after the constructor has made Part and before Part is
		// registered, so this is the moment to set its hook. It also hands out the pointer, which
		// SpawnActor will not return for an actor that died on the way.
		Params.CustomPreSpawnInitalization = [&Unborn](AActor* Spawned)
		{
			Unborn = static_cast<ARecorder*>(Spawned);
			Unborn->Part->InRegister = [Spawned] { Spawned->Destroy(); };
		};
		EXPECT_FALSE(World->SpawnActor<ARecorder>(Params));
		ASSERT_TRUE(Unborn);
		EXPECT_FALSE(IsValid(Unborn) || Unborn->Part->IsRegistered());
		// The initial -1 is overwritten in BeginPlay, so it proves that play did not begin.
		EXPECT_EQ(Unborn->ValueAtBeginPlay, -1);

		// By their own tick, by another's tick of the same frame, and by their life span.
		ARecorder* Killer = Spawn(TEXT("Killer"));
		ARecorder* Victim = Spawn(TEXT("Victim"));
		// The pointers are copied into the hook here, so both actors must be spawned first. The
		// killer destroys itself while its own hook is running, which works because its memory
		// stays until garbage collection.
		Killer->InTick = [=]
		{
			Victim->Destroy();
			Killer->Destroy();
		};
		ARecorder* Mayfly = Spawn(TEXT("Mayfly"));
		Mayfly->SetLifeSpan(1.f);
		Mayfly->SetLifeSpan(2.f); // the later call counts
		Tick();
		EXPECT_FALSE(IsValid(Killer) || IsValid(Victim));
		// The victim was destroyed before its turn in the same frame, and a tick already due must
		// be dropped.
		EXPECT_EQ(Victim->NumTicks, 0);
		// After 1.5 seconds and one frame the first span of 1 second would have ended the actor,
		// the second one of 2 has not. Another 0.6 brings the sum past 2.
		Advance(1.5);
		EXPECT_TRUE(IsValid(Mayfly));
		Advance(0.6);
		EXPECT_FALSE(IsValid(Mayfly));
	}

	TEST_F(Actors, KeepTheirComponentsInTheOrderOfTheirMaking)
	{
		ARecorder* Actor = Spawn(TEXT("Owner"), FVector(100, 0, 0));
		TArray<URecorderComponent*> Made{ Actor->Part };
		// The names are out of alphabetical order, so a list sorted by name would not pass for one
		// in order of making.
		for (const TCHAR* Name : { TEXT("B"), TEXT("A"), TEXT("C") })
		{
			URecorderComponent* Component = NewObject<URecorderComponent>(Actor, Name);
			// Each component hangs on the one before, 10 further along X. The third one is
			// therefore at 100 + 3 * 10 = 130. The parent is set before registration, as
			// SetupAttachment is meant for components that are not registered.
			Component->SetupAttachment(Made.Last());
			Component->SetRelativeLocation(FVector(10, 0, 0));
			EXPECT_FALSE(Component->HasBegunPlay());
			Component->RegisterComponent();
			EXPECT_TRUE(Component->HasBeenInitialized() && Component->HasBegunPlay()); // it catches up with its actor
			Made.Add(Component);
		}
		TArray<URecorderComponent*> Found;
		Actor->GetComponents(Found);
		EXPECT_EQ(Found, Made);
		EXPECT_EQ(Actor->FindComponentByClass<URecorderComponent>(), Made[0]);
		EXPECT_EQ(Made[3]->GetComponentLocation(), FVector(130, 0, 0));

		Made[1]->DestroyComponent();
		Made[1]->DestroyComponent(); // harmless
		// The array is filled anew: four components less the destroyed one make 3, whereas adding
		// to the old content would give 7.
		Actor->GetComponents(Found);
		EXPECT_EQ(Found.Num(), 3);
		// It was at 100 + 20 and remains there, although the parent that its offset counted from
		// is gone.
		EXPECT_EQ(Made[2]->GetComponentLocation(), FVector(120, 0, 0)); // its child stays where it was
	}

	TEST_F(Actors, FollowTheirParentsThroughEveryAttachment)
	{
		ARecorder* Parent = World->SpawnActor<ARecorder>(FVector(100, 0, 0), FRotator(0, 90, 0));
		const FTransform Before(FRotator(0, 0, 45), FVector(100, 50, 0), FVector(3));

		struct FCase
		{
			FAttachmentTransformRules Rules;
			// Where the child is expected to be in world space once it is attached.
			FTransform World;
		};
		// With the relative rule, Before is read as an offset from the parent: (100, 50, 0) turned
		// by a yaw of 90 is (-50, 100, 0), and the parent's 100 along X makes it (50, 100, 0). The
		// two snapping rules differ in scale alone: one takes the parent's 1, the other keeps the
		// child's 3.
		const FCase Cases[] = {
			{ FAttachmentTransformRules::KeepWorldTransform, Before },
			{ FAttachmentTransformRules::KeepRelativeTransform, Before * Parent->GetActorTransform() },
			{ FAttachmentTransformRules::SnapToTargetIncludingScale, Parent->GetActorTransform() },
			{ FAttachmentTransformRules::SnapToTargetNotIncludingScale, FTransform(FRotator(0, 90, 0), FVector(100, 0, 0), FVector(3)) },
		};
		for (const FCase& Case : Cases)
		{
			ARecorder* Child = World->SpawnActor<ARecorder>(ARecorder::StaticClass(), Before);
			ASSERT_TRUE(Child->AttachToActor(Parent, Case.Rules));
			EXPECT_TRUE(Child->GetActorTransform().Equals(Case.World, 1e-6)) << testing::PrintToString(Child->GetActorTransform().ToString());
			// The child hangs on the parent already, so the reverse attachment would close a loop.
			EXPECT_FALSE(Parent->AttachToActor(Child, Case.Rules)); // no circles
			Child->DetachFromActor(FDetachmentTransformRules::KeepWorldTransform);
			EXPECT_TRUE(Child->GetActorTransform().Equals(Case.World, 1e-6));
		}
	}

	TEST_F(Actors, WithoutARootHaveAPlaceToo)
	{
		// AActor itself makes no root component, so the place must be kept by other means.
		AActor* Actor = World->SpawnActor<AActor>(FVector(1, 2, 3), FRotator(0, 45, 0));
		EXPECT_FALSE(Actor->GetRootComponent());
		EXPECT_EQ(Actor->GetActorLocation(), FVector(1, 2, 3));
		EXPECT_NEAR(Actor->GetActorRotation().Yaw, 45, 1e-9);
	}

	TEST_F(Actors, KeepTheirOrderWhileALargeLevelClosesItsGaps)
	{
		// A reference to the living array, which changes as the level works, while Expected is a
		// copy that the test keeps up by hand.
		const TArray<TObjectPtr<AActor>>& InLevel = World->PersistentLevel->Actors;
		TArray<TObjectPtr<AActor>> Expected = InLevel;
		// The index of the first actor spawned here. No smaller index is used below, so the actors
		// that came with the map stay alive.
		const int32 NumOfMap = Expected.Num();
		while (Expected.Num() < 4000)
		{
			Expected.Add(World->SpawnActor<AActor>());
		}

		// New gaps open before, inside and behind the stretch that the earlier frames have moved.
		for (const int32 Index : { NumOfMap, 3000, 500, NumOfMap, 3995, 1500 })
		{
			Expected[Index]->Destroy();
			Expected.RemoveAt(Index);
			Tick();
			// Destroyed actors may leave null entries for some frames. These are filtered out, but
			// the living ones must be in their old order after every frame.
			EXPECT_TRUE(InLevel.FilterByPredicate([](const AActor* Actor) { return Actor != nullptr; }) == Expected);
			EXPECT_EQ(World->GetActorCount(), Expected.Num());
		}
		Advance(0.5);
		// Compared without the filter: by now no null entry may be left.
		EXPECT_TRUE(InLevel == Expected);
	}

	TEST_F(Actors, LeaveNoEverLongerListWhenTheOldestAreReplacedInEveryFrame)
	{
		constexpr int32 NumAlive = 1500, NumFrames = 3000;
		TArray<AActor*> Spawned;
		while (Spawned.Num() < NumAlive)
		{
			Spawned.Add(World->SpawnActor<AActor>());
		}
		for (int32 Frame = 0; Frame < NumFrames; ++Frame)
		{
			// The array grows by one per frame and entries before Frame are dead, so this is the
			// oldest one alive. NumAlive actors of this test live at the end of each frame.
			Spawned[Frame]->Destroy();
			Spawned.Add(World->SpawnActor<AActor>());
			Tick();
		}
		// 4500 actors are spawned in total. A list that kept every gap would have at least that
		// many entries, against a limit of 3000 plus twice the number of actors that belong to the
		// map.
		EXPECT_LT(World->PersistentLevel->Actors.Num(), 2 * World->GetActorCount());
	}

	TEST_F(Actors, TakeDamageOnceAndTellOfIt)
	{
		ARecorder* Actor = Spawn(TEXT("Hurt"));
		EXPECT_EQ(UGameplayStatics::ApplyDamage(Actor, 12.f, nullptr, nullptr, nullptr), 12.f);
		EXPECT_EQ(UGameplayStatics::ApplyDamage(nullptr, 12.f, nullptr, nullptr, nullptr), 0.f);
	}

	TEST_F(Actors, AreRefusedWithALineInTheLog)
	{
		// Must exist before the refused calls, whose lines it counts. The three calls have no
		// class, an abstract class and a location that is not a number, and each is to give
		// exactly one line.
		FLogLines Log;
		EXPECT_FALSE(World->SpawnActor<AActor>(static_cast<UClass*>(nullptr)));
		EXPECT_FALSE(World->SpawnActor(AInfo::StaticClass()));
		EXPECT_FALSE(World->SpawnActor<AActor>(AActor::StaticClass(), FVector(NAN, 0, 0), FRotator::ZeroRotator));
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 3);
	}
}
