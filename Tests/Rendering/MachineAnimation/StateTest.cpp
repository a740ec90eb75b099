// The states of a vertex-animated mesh.

#include "AnimationFixture.h"
#include "Math/RandomStream.h"
#include "Rendering/VertexAnimationNotifySubsystem.h"
#include "SeedOf.h"

using AnimationStates = FAnimationFixture;

namespace
{
	/** What a mesh shows after a request. */
	enum class EShows
	{
		// The first three each start at the current time and run at speed 1.
		Up, // One of the animations, from its beginning
		Down,
		Make,
		MakeResumed, // production from the phase at which it was frozen
		// The idle animation, with the slots for time and speed left as they were
		Rest,
		Frozen, // the old animation, held at its phase
		FrozenAtStart,
		// Neither state nor material nor slots differ from before.
		NoChange,
	};
}

TEST_F(AnimationStates, FollowTheTableOfTransitions)
{
	using enum EVTXAnimProductionStatus;
	constexpr bool Seen = true, Unseen = false;
	// A wind plays only if the mesh has an animation for it, and none plays from the unknown
	// state. Winding up also needs a mesh that was seen lately, while winding down into idle plays
	// unseen too. An idle animation is shown on the way from production or the unknown state if
	// there is no wind down. A wind that is broken off without its counterpart freezes instead.
	const struct
	{
		EState From, Request;
		// The letters u, d and i stand for the animations of winding up, winding down and resting.
		// The one for production is there in every row, even with an empty string.
		const TCHAR* Animations;
		bool bSeen;
		EState To;
		EShows Shows;
		EState End; // After the winds.
	} Cases[] = {
		{ IS_UNKNOWN, IS_PRODUCING, TEXT("ud"), Seen, IS_PRODUCING, EShows::Make, IS_PRODUCING },
		{ IS_WINDINGUP, IS_PRODUCING, TEXT("u"), Seen, IS_PRODUCING, EShows::Make, IS_PRODUCING },
		{ IS_WINDINGDOWN, IS_PRODUCING, TEXT("ud"), Seen, IS_WINDINGUP, EShows::Up, IS_PRODUCING },
		{ IS_WINDINGDOWN, IS_PRODUCING, TEXT("ud"), Unseen, IS_PRODUCING, EShows::Make, IS_PRODUCING },
		{ IS_WINDINGDOWN, IS_PRODUCING, TEXT("d"), Seen, IS_PRODUCING, EShows::Make, IS_PRODUCING },
		{ IS_IDLE, IS_PRODUCING, TEXT("u"), Seen, IS_WINDINGUP, EShows::Up, IS_PRODUCING },
		{ IS_IDLE, IS_PRODUCING, TEXT("u"), Unseen, IS_PRODUCING, EShows::MakeResumed, IS_PRODUCING },
		{ IS_IDLE, IS_PRODUCING, TEXT(""), Seen, IS_PRODUCING, EShows::MakeResumed, IS_PRODUCING },
		{ IS_PRODUCING, IS_IDLE, TEXT("di"), Unseen, IS_WINDINGDOWN, EShows::Down, IS_IDLE },
		{ IS_PRODUCING, IS_IDLE, TEXT("i"), Seen, IS_IDLE, EShows::Rest, IS_IDLE },
		{ IS_PRODUCING, IS_IDLE, TEXT("u"), Seen, IS_IDLE, EShows::Frozen, IS_IDLE },
		{ IS_UNKNOWN, IS_IDLE, TEXT("i"), Seen, IS_IDLE, EShows::Rest, IS_IDLE },
		{ IS_UNKNOWN, IS_IDLE, TEXT("di"), Seen, IS_IDLE, EShows::FrozenAtStart, IS_IDLE },
		{ IS_UNKNOWN, IS_IDLE, TEXT(""), Seen, IS_IDLE, EShows::FrozenAtStart, IS_IDLE },
		{ IS_WINDINGUP, IS_IDLE, TEXT("ud"), Seen, IS_WINDINGDOWN, EShows::Down, IS_IDLE },
		{ IS_WINDINGUP, IS_IDLE, TEXT("ui"), Seen, IS_IDLE, EShows::Frozen, IS_IDLE },
		{ IS_WINDINGDOWN, IS_IDLE, TEXT("di"), Seen, IS_IDLE, EShows::Frozen, IS_IDLE },
		{ IS_PRODUCING, IS_WINDINGDOWN, TEXT("d"), Unseen, IS_WINDINGDOWN, EShows::Frozen, IS_WINDINGDOWN },
		{ IS_UNKNOWN, IS_WINDINGDOWN, TEXT("d"), Unseen, IS_WINDINGDOWN, EShows::FrozenAtStart, IS_WINDINGDOWN },
		{ IS_PRODUCING, IS_WINDINGDOWN, TEXT("d"), Seen, IS_PRODUCING, EShows::NoChange, IS_PRODUCING },
		{ IS_PRODUCING, IS_WINDINGUP, TEXT("u"), Seen, IS_PRODUCING, EShows::NoChange, IS_PRODUCING },
		{ IS_IDLE, IS_UNKNOWN, TEXT(""), Seen, IS_IDLE, EShows::NoChange, IS_IDLE },
	};
	FTestWorld& World = OpenForPlayer();
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(
			testing::Message() << "from " << int32(Case.From) << " to " << int32(Case.Request) << " with " << testing::PrintToString(FString(Case.Animations)));
		UTestAnimatedMesh* const Mesh = SpawnMesh(World, FVector::ZeroVector, Case.Animations);
		// The mesh is marked as seen before each step of the preparation, because an unseen one
		// would skip the wind up that some rows start from.
		const auto Request = [&](EState State)
		{
			SetSeen(Mesh, 0);
			Mesh->OnUpdateState(State);
		};
		// Production comes first for these three states. Its 1.25 seconds are the phase at which a
		// later stop freezes the mesh, and from which MakeResumed expects it to go on.
		if (Case.From == IS_PRODUCING || Case.From == IS_WINDINGDOWN || Case.From == IS_IDLE)
		{
			Request(IS_PRODUCING);
			Play(1.25);
		}
		// This one request leads to two states: a row with a wind down is still in it after half a
		// second, and a row without one is idle. Rows that start from winding up come here from
		// the unknown state, since a mesh winds up out of rest, not on its first request.
		if (Case.From == IS_WINDINGDOWN || Case.From == IS_IDLE || Case.From == IS_WINDINGUP)
		{
			Request(IS_IDLE);
			Play(0.5);
		}
		if (Case.From == IS_WINDINGUP)
		{
			Request(IS_PRODUCING);
			Play(0.5);
		}
		// A row whose preparation went wrong would test another transition than it names, so it
		// stops here.
		ASSERT_EQ(Mesh->GetAnimationState(), Case.From);

		const UMaterialInterface* const OldMaterial = Mesh->GetMaterial(0);
		const float OldTime = Mesh->GetCustomPrimitiveDataFloat(TimeSlot), OldSpeed = Mesh->GetCustomPrimitiveDataFloat(SpeedSlot);
		// The phase is taken before the request, which may overwrite the start time it is computed
		// from.
		const float Now = GetNow(Mesh), Phase = Mesh->GetLoopPhase(Now);
		// The two values lie just on either side of ten seconds, the age up to which a mesh still
		// counts as seen.
		SetSeen(Mesh, Case.bSeen ? 9.9 : 10.1);
		Mesh->OnUpdateState(Case.Request);

		const auto ExpectShows = [&](const TCHAR* Material, float Time, float Speed)
		{
			EXPECT_EQ(Mesh->GetAnimationState(), Case.To);
			// Without a name, the material must be the very same object as before. With one, the
			// beginning of the name is enough.
			EXPECT_TRUE(Material ? Mesh->GetMaterial(0)->GetName().StartsWith(Material) : Mesh->GetMaterial(0) == OldMaterial);
			EXPECT_FLOAT_EQ(Mesh->GetCustomPrimitiveDataFloat(TimeSlot), Time);
			EXPECT_EQ(Mesh->GetCustomPrimitiveDataFloat(SpeedSlot), Speed);
		};
		switch (Case.Shows)
		{
		case EShows::Up: ExpectShows(TEXT("Up"), Now, 1.f); break;
		case EShows::Down: ExpectShows(TEXT("Down"), Now, 1.f); break;
		case EShows::Make: ExpectShows(TEXT("Make"), Now, 1.f); break;
		// While the speed is not zero, the slot holds the time at which the loop began. A start
		// 1.25 seconds ago puts the mesh back at the phase 1.25 where it was frozen.
		case EShows::MakeResumed: ExpectShows(TEXT("Make"), Now - 1.25f, 1.f); break;
		case EShows::Rest: ExpectShows(TEXT("Rest"), OldTime, OldSpeed); break;
		// At speed zero, the same slot holds the phase itself, not a start time.
		case EShows::Frozen: ExpectShows(nullptr, Phase, 0.f); break;
		case EShows::FrozenAtStart: ExpectShows(nullptr, 0.f, 0.f); break;
		case EShows::NoChange: ExpectShows(nullptr, OldTime, OldSpeed); break;
		}

		// The timer of an earlier wind must not fire into the new state.
		const float Time = Mesh->GetCustomPrimitiveDataFloat(TimeSlot);
		// Only a wind may still change the time slot, as the state after it starts its own
		// animation. In the other rows, a changed slot would mean that an old timer has fired.
		const bool bIsWind = Case.Shows == EShows::Up || Case.Shows == EShows::Down;
		Play(3.5);
		EXPECT_EQ(Mesh->GetAnimationState(), Case.End);
		EXPECT_TRUE(bIsWind || Mesh->GetCustomPrimitiveDataFloat(TimeSlot) == Time);
		Mesh->GetOwner()->Destroy();
	}
}

TEST_F(AnimationStates, EndWhereTheMachineEndsWhateverItsStatusAndSpeedDid)
{
	struct FWatched
	{
		UTestAnimatedMesh* Mesh;
		EProductionStatus Status = EProductionStatus::IS_NONE;
		float Potential = 1.f;
	};
	FTestWorld& World = OpenForPlayer();
	FRandomStream Random(SeedOf(7));
	std::vector<FWatched> All;
	// The five bits of the index give every combination once: 1 for a wind up, 2 for a wind down,
	// 4 for a rest, 8 for variations and 16 for winds without content. Mesh 19, for example, is 16
	// + 2 + 1: it has both winds, but the first lasts no time and the second has no entries.
	for (int32 Index = 0; Index < 32; ++Index)
	{
		const FString Animations = FString(Index & 1 ? TEXT("u") : TEXT("")) + (Index & 2 ? TEXT("d") : TEXT("")) + (Index & 4 ? TEXT("i") : TEXT(""));
		const auto Vary = [&](UTestAnimatedMesh& Mesh)
		{
			Mesh.bHasProducingAnimationVariations = Index & 8;
			FVTXAnimationStateEntry Variation = MakeEntry(TEXT("Vary"), 1.5f);
			Variation.chance = 0.7f;
			Mesh.mAnimationStateData[EState::IS_PRODUCING].mStateEntries.Add(Variation);
			if (FVTXAnimationStates* const Up = Index & 16 ? Mesh.mAnimationStateData.Find(EState::IS_WINDINGUP) : nullptr)
			{
				Up->mStateEntries[0].AnimationLength = 0.f;
			}
			if (FVTXAnimationStates* const Down = Index & 16 ? Mesh.mAnimationStateData.Find(EState::IS_WINDINGDOWN) : nullptr)
			{
				Down->mStateEntries.Reset();
			}
		};
		All.push_back({ SpawnMesh(World, FVector::ZeroVector, Animations, Vary) });
	}

	for (int32 Change = 0; Change < 1500; ++Change)
	{
		// On average, each mesh gets about 47 of the 1500 changes.
		FWatched& Each = All[Random.RandHelper(32)];
		switch (Random.RandHelper(5))
		{
		// Ages up to 20 seconds fall on both sides of the ten at which a mesh stops counting as
		// seen.
		case 0: SetSeen(Each.Mesh, Random.FRandRange(0.f, 20.f)); break;
		case 1: IKRSignificanceInterface::Execute_GainedSignificance(Each.Mesh); break;
		case 2: IKRSignificanceInterface::Execute_LostSignificance(Each.Mesh); break;
		// The potential is 0.5, 1 or 1.5. It is recorded within the call, so that the expectation
		// at the end matches the last value the mesh was told. The status below is kept in the
		// same way.
		case 3: Each.Mesh->OnBuildingCurrentPotentialChanged(Each.Potential = 0.5f + 0.5f * Random.RandHelper(3)); break;
		default: Each.Mesh->OnProductionStatusChanged(Each.Status = EProductionStatus(1 + Random.RandHelper(4))); break;
		}
		// Time passes after only about one change in eight, so many changes meet within the same
		// frame or in the middle of a wind.
		if (Random.RandHelper(8) == 0)
		{
			Play(Random.FRandRange(0.f, 1.f));
		}
	}
	// Long enough for the last winds to run out, so that only the final status and potential
	// count.
	Play(15.0);

	const auto& Randomized = World->GetSubsystem<UVertexAnimationNotifySubsystem>()->GetRandomizedComponents();
	for (const FWatched& Each : All)
	{
		const bool bProduces = Each.Status == EProductionStatus::IS_PRODUCING || Each.Status == EProductionStatus::IS_PRODUCING_WITH_CRYSTAL;
		// The speed comes in steps and is not the potential itself. Exact comparisons are fine, as
		// 0.5, 1 and 1.5 have exact floats.
		const float Speed = Each.Potential == 0.5f ? 0.75f : Each.Potential == 1.5f ? 2.f : 1.f;
		// A mesh that was never given a status has not left the unknown state, so it cannot be
		// expected to be idle.
		const EState Resting = Each.Status == EProductionStatus::IS_NONE ? EState::IS_UNKNOWN : EState::IS_IDLE;
		EXPECT_EQ(Each.Mesh->GetAnimationState(), bProduces ? EState::IS_PRODUCING : Resting);
		EXPECT_EQ(Each.Mesh->GetAnimationSpeed(), Speed);
		EXPECT_EQ(Randomized.Contains(Each.Mesh), bProduces && Each.Mesh->bHasProducingAnimationVariations);
		// A resting mesh with an idle animation is left out, because that animation takes over
		// whatever speed was in the slot, as the table above shows for Rest.
		if (bProduces || !Each.Mesh->mAnimationStateData.Contains(EState::IS_IDLE))
		{
			EXPECT_EQ(Each.Mesh->GetCustomPrimitiveDataFloat(SpeedSlot), bProduces ? Speed : 0.f);
		}
	}
}

TEST_F(AnimationStates, AVariationPlaysOnceBetweenTwoLoops)
{
	FTestWorld& World = OpenForPlayer();
	UTestAnimatedMesh* const Mesh = SpawnMesh(World, FVector::ZeroVector, FString(),
		[](UTestAnimatedMesh& Unfinished)
		{
			Unfinished.bHasProducingAnimationVariations = true;
			FVTXAnimationStateEntry Variation = MakeEntry(TEXT("Vary"), 6.f);
			// A chance above one cannot be missed by a draw between zero and one, so the test does
			// not depend on luck.
			Variation.chance = 1.1f;
			Unfinished.mAnimationStateData[EState::IS_PRODUCING].mStateEntries.Add(Variation);
		});
	SetSeen(Mesh, 0);
	Mesh->OnBuildingCurrentPotentialChanged(1.5f);
	Mesh->OnProductionStatusChanged(EProductionStatus::IS_PRODUCING);
	const double Start = World->GetTimeSeconds();

	// At double speed, the loop lasts two seconds and the variation three.
	TArray<double> Changes;
	for (int32 Frame = 0, Entry = 0; Frame < 32 * 16; ++Frame)
	{
		Tick(Step);
		// The entry index is 0 during the loop, so the changes alternate: those with an even index
		// in the list are starts of the variation, and those with an odd one are its ends.
		if (Mesh->GetAnimationEntryIndex() != Entry)
		{
			Entry = Mesh->GetAnimationEntryIndex();
			Changes.Add(World->GetTimeSeconds() - Start);
		}
	}
	ASSERT_GE(Changes.Num(), 4);
	// The shift by one keeps the remainder away from its jump at the end of a loop: 1.97 and 2.03
	// become 0.97 and 1.03, where the plain remainders would be 1.97 and 0.03.
	EXPECT_NEAR(FMath::Fmod(Changes[0] + 1.0, 2.0), 1.0, 2 * Step) << "it starts where a loop ends";
	// Steps from end to end, so that each difference is the length of one variation: six seconds
	// at double speed, or three.
	for (int32 Index = 1; Index < Changes.Num(); Index += 2)
	{
		EXPECT_NEAR(Changes[Index] - Changes[Index - 1], 3.0, 2 * Step);
	}
}
