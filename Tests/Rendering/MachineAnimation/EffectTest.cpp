// The effects along the animations of machines.

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AnimationFixture.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Math/RandomStream.h"
#include "NiagaraComponent.h"
#include "NiagaraSystem.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRAnimatedNotifyBase.h"
#include "Rendering/VertexAnimationNotifySubsystem.h"
#include "UObject/UObjectIterator.h"
#include "SeedOf.h"

namespace
{
	// Look replaces Present at each call but adds to Seen. Present thus tells what exists now, and
	// Seen what has existed since the test last reset it.
	class MachineEffects : public FAnimationFixture
	{
	public:
		/** Gathers the effects that exist, as pairs of an asset's name and a component's number. */
		void Look(UWorld* World)
		{
			Present.Reset();
			const auto Add = [&](const UObject* Asset, const UActorComponent* Component)
			{
				// Effects of the engine or of other folders would spoil the counts, and a
				// component may have no asset at all.
				if (Asset && Asset->GetPathName().StartsWith(TEXT("/Game/MachineAnimation/")))
				{
					Present.Add(Asset->GetName());
					// The component's number keeps one effect that lasts many frames a single
					// entry, while a new component for the same asset adds another.
					Seen.Add({ Asset->GetName(), static_cast<int32>(Component->GetUniqueID()) });
				}
			};
			for (TObjectIterator<USceneComponent> It; It; ++It)
			{
				// The iterator walks the objects of the whole process, where a server and its
				// client live side by side. Without the check of the world, the server would seem
				// to show the client's effects.
				if (!IsValid(*It) || It->IsTemplate() || It->GetWorld() != World)
				{
					continue;
				}
				if (const auto* const Particles = Cast<UParticleSystemComponent>(*It))
				{
					Add(Particles->Template, Particles);
				}
				else if (const auto* const Niagara = Cast<UNiagaraComponent>(*It))
				{
					Add(Niagara->GetAsset(), Niagara);
				}
				else if (const auto* const Sound = Cast<UAkComponent>(*It))
				{
					// One sound component can play several events at once, so each event makes its
					// own pair.
					for (const UAkAudioEvent* const Event : Sound->GetActiveEvents())
					{
						Add(Event, Sound);
					}
				}
				else if (const auto* const Wire = Cast<USkeletalMeshComponent>(*It))
				{
					Add(Wire->GetSkeletalMeshAsset(), Wire);
				}
			}
		}

		// Counts components, not frames: steam that is seen for 40 frames in one component counts
		// once.
		int32 CountSeen(const TCHAR* Asset) const
		{
			int32 Num = 0;
			for (const TPair<FString, int32>& Each : Seen)
			{
				Num += Each.Key == Asset;
			}
			return Num;
		}

		TSet<FString> Present;
		TSet<TPair<FString, int32>> Seen;
	};
}

TEST_F(MachineEffects, WholeLoopsPlayWhatTheDistanceAllowsAndLeaveNothingBehind)
{
	constexpr int32 NumLoops = 3;
	FTestWorld& World = OpenForPlayer();
	// The distances lie on different sides of the limits 3000, 4000 and 5000. At 1500 everything
	// plays, at 3500 steam and hum remain, at 4500 the hum alone, and at 5500 none of these four.
	for (const double Distance : { 1500.0, 3500.0, 4500.0, 5500.0 })
	{
		SCOPED_TRACE(Distance);
		Seen.Reset();
		AKRBuildableManufacturer* const Machine = SpawnHammer(World, TEXT("Build_TripHammer"), PlaceAt(World, Distance) - FVector(0, 0, 300));
		auto* const Hammer = Machine->FindComponentByClass<UKRVertexAnimatedMeshComponent>();
		// Without variations each loop is the same animation of 4 seconds, so the effects can be
		// counted per loop.
		Hammer->bHasProducingAnimationVariations = false;
		ASSERT_TRUE(
			AdvanceUntil([&] { return Hammer->GetAnimationState() == EState::IS_WINDINGUP || Hammer->GetAnimationState() == EState::IS_PRODUCING; }, 3, Step));

		// Three loops take 12 seconds. If the machine is still winding up, 2 more are added, which
		// makes 14.
		const double End = World->GetTimeSeconds() + 4.0 * NumLoops + (Hammer->GetAnimationState() == EState::IS_WINDINGUP ? 2.0 : 0.0);
		while (World->GetTimeSeconds() < End)
		{
			Tick(Step);
			// Effects may last for a short part of the loop, so a single look at the end would
			// miss them.
			Look(World);
		}
		EXPECT_EQ(CountSeen(TEXT("Particles_Steam")), Distance < 4000 ? NumLoops : 0);
		EXPECT_EQ(CountSeen(TEXT("Niagara_Dust")), Distance < 3000 ? NumLoops : 0);
		EXPECT_EQ(CountSeen(TEXT("Particles_Sparks")), Distance < 3000 ? NumLoops : 0);
		EXPECT_EQ(CountSeen(TEXT("Sound_Hum")), Distance < 5000 ? NumLoops : 0);
		EXPECT_EQ(CountSeen(TEXT("Sound_Thud")), 1) << "all its blows share one component";
		EXPECT_EQ(CountSeen(TEXT("SK_Ropes")), 1);

		// The machine is destroyed during a loop, while its hum sounds and sparks fly.
		Play(1.0);
		Machine->Destroy();
		Play(1.0);
		Look(World);
		EXPECT_TRUE(Present.IsEmpty()) << testing::PrintToString(Present.Array());
	}
}

TEST_F(MachineEffects, EndWithTheMachineAndWithTheirAnimation)
{
	FTestWorld& World = OpenForPlayer();
	AKRBuildableManufacturer* const Machine = SpawnHammer(World, TEXT("Build_TripHammer"), PlaceAt(World, 1500) - FVector(0, 0, 300));
	auto* const Hammer = Machine->FindComponentByClass<UKRVertexAnimatedMeshComponent>();
	Hammer->bHasProducingAnimationVariations = false;
	// Waits up to 20 seconds for a phase of the production loop. A frame seldom hits the phase
	// exactly, so a difference below one frame, 1/32 of a second, is enough.
	const auto PlayTo = [&](float Phase)
	{
		return AdvanceUntil([&]
			{ return Hammer->GetAnimationState() == EState::IS_PRODUCING && FMath::IsNearlyEqual(Hammer->GetLoopPhase(GetNow(Hammer)), Phase, Step); }, 20,
			Step);
	};
	ASSERT_TRUE(PlayTo(1.f));
	ASSERT_TRUE(PlayTo(2.5f));
	Look(World);
	EXPECT_TRUE(Present.Contains(TEXT("Particles_Sparks")));
	// The mesh keeps its spawned particles under the name of the notify, not under that of the
	// asset.
	const UParticleSystemComponent* const Sparks = Hammer->mSpawnedParticleEffects.FindRef(TEXT("Notify_Sparks"));
	// In the hammer's own space the place does not depend on where the machine stands.
	const FVector Place = Hammer->GetComponentTransform().InverseTransformPosition(Sparks->GetComponentLocation());
	EXPECT_TRUE(Place.Equals(FVector(50, 0, 70), 8.0)) << testing::PrintToString(Place.ToString());

	GivePower(Machine, false);
	Play(0.25);
	EXPECT_EQ(Hammer->GetAnimationState(), EState::IS_WINDINGDOWN);
	Look(World);
	EXPECT_FALSE(Present.Contains(TEXT("Particles_Sparks"))) << "they belong to the animation that was cut short";

	// The hum is heard again after a stop.
	Play(8.0);
	GivePower(Machine);
	ASSERT_TRUE(PlayTo(1.f));
	Look(World);
	EXPECT_TRUE(Present.Contains(TEXT("Sound_Hum")));
}

TEST_F(MachineEffects, HappenOnceInEachRunOfTheirAnimation)
{
	FTestWorld& World = OpenForPlayer();
	// 2.02 and 0.52 fall between two frames of 1/16 second. The first, for example, lies between
	// 2.0 and 2.0625, so it is crossed within a frame and not met at its edge.
	const auto MakeNotify = [](float Time)
	{
		URecordingNotify* const Notify = NewObject<URecordingNotify>();
		Notify->NotifyTriggerTime = Time;
		return Notify;
	};
	URecordingNotify* const AtStart = MakeNotify(0.f);
	URecordingNotify* const Later = MakeNotify(2.02f);
	URecordingNotify* const InWind = MakeNotify(0.52f);
	UTestAnimatedMesh* const Mesh = SpawnMesh(World, PlaceAt(World, 1000), TEXT("d"),
		[&](UTestAnimatedMesh& Unfinished)
		{
			Unfinished.mAnimationStateData[EState::IS_PRODUCING].mStateEntries[0].mNotifiesCDO = { AtStart, Later };
			Unfinished.mAnimationStateData[EState::IS_WINDINGDOWN].mStateEntries[0].mNotifiesCDO = { InWind };
		});
	const auto PlayFrames = [&](double Seconds) { Advance(Seconds, 2 * Step); }; // Each frame updates the effects.
	IKRSignificanceInterface::Execute_GainedSignificance(Mesh);
	Mesh->OnProductionStatusChanged(EProductionStatus::IS_PRODUCING);
	PlayFrames(9.0);
	// In 9 seconds the loop of 4 starts at 0, 4 and 8. The later effect is passed at 2.02 and
	// 6.02, and its third turn would come at 10.02.
	EXPECT_EQ(AtStart->NumFired, 3);
	EXPECT_EQ(Later->NumFired, 2);

	// A player who comes back does not get what he has missed.
	IKRSignificanceInterface::Execute_LostSignificance(Mesh);
	// This pause runs from 9 to 11 seconds and covers the turn at 10.02. The effect must not be
	// made up for afterwards.
	PlayFrames(2.0);
	IKRSignificanceInterface::Execute_GainedSignificance(Mesh);
	PlayFrames(0.25);
	EXPECT_EQ(Later->NumFired, 2);

	// A new speed that has waited for the end of the loop does not turn the wind back.
	Mesh->OnBuildingCurrentPotentialChanged(0.5f);
	Mesh->OnProductionStatusChanged(EProductionStatus::IS_STANDBY);
	// At 11.25 seconds the loop has 0.75 left. Even at a speed of 0.75 the wind of 3 seconds takes
	// 4, so both end within 5.
	PlayFrames(5.0);
	EXPECT_EQ(Mesh->GetAnimationState(), EState::IS_IDLE);
	EXPECT_EQ(InWind->NumFired, 1);
	EXPECT_EQ(Mesh->GetAnimationSpeed(), 0.75f);
}

TEST_F(MachineEffects, ShowThePhaseOfTheAnimationWhateverHappenedBefore)
{
	FTestWorld& World = OpenForPlayer();
	FRandomStream Random(SeedOf(3));
	// Each animation has an effect that lasts from half a second to one and a half.
	UTestAnimatedMesh* const Mesh = SpawnMesh(World, PlaceAt(World, 1000), TEXT("ud"),
		[](UTestAnimatedMesh& Unfinished)
		{
			FVTXAnimationStateEntry Variation = MakeEntry(TEXT("Vary"), 3.f);
			Variation.chance = 0.7f;
			Unfinished.bHasProducingAnimationVariations = true;
			Unfinished.mAnimationStateData[EState::IS_PRODUCING].mStateEntries.Add(Variation);
			for (auto& [State, Animations] : Unfinished.mAnimationStateData)
			{
				// Each entry needs a notify of its own, because the mesh finds a spawned effect by
				// the notify's name. With a shared one, the checks below could not tell which
				// animation an effect belongs to.
				for (FVTXAnimationStateEntry& Entry : Animations.mStateEntries)
				{
					UKRAnimatedVFXNotify* const Notify = NewObject<UKRAnimatedVFXNotify>();
					Notify->NotifyTriggerTime = 0.5f;
					Notify->EndTime = 1.5f;
					Notify->PSSystem = NewObject<UParticleSystem>();
					Entry.mNotifiesCDO = { Notify };
				}
			}
		});

	int32 NumShown = 0;
	for (int32 Change = 0; Change < 200; ++Change)
	{
		// The mesh was last seen 0, 6 or 12 seconds ago, so it also changes state after it has
		// been out of view for a while.
		SetSeen(Mesh, Random.RandHelper(3) * 6.0);
		switch (Random.RandHelper(5))
		{
		case 0: IKRSignificanceInterface::Execute_LostSignificance(Mesh); break;
		case 1: Mesh->OnBuildingCurrentPotentialChanged(0.5f + 0.5f * Random.RandHelper(3)); break;
		case 2: Mesh->OnProductionStatusChanged(EProductionStatus::IS_STANDBY); break;
		// Covers the numbers 3 and 4, so that production is asked for twice as often as each other
		// change.
		default: Mesh->OnProductionStatusChanged(EProductionStatus::IS_PRODUCING); break;
		}
		Play(Random.FRandRange(0.f, 2.f));
		if (Random.RandHelper(2) == 0)
		{
			continue; // A player who has left comes back after several changes.
		}
		IKRSignificanceInterface::Execute_GainedSignificance(Mesh);
		// Four frames, an eighth of a second, let the effects catch up before they are compared
		// with the phase.
		Play(4 * Step);

		const float Phase = Mesh->GetLoopPhase(GetNow(Mesh));
		for (const auto& [State, Animations] : Mesh->mAnimationStateData)
		{
			for (int32 Index = 0; Index < Animations.mStateEntries.Num(); ++Index)
			{
				SCOPED_TRACE(testing::Message() << "change " << Change << ", state " << int32(State) << ", entry " << Index << ", phase " << Phase);
				// The state alone is not enough, since production has two entries and one of them
				// plays at a time.
				const bool bPlays = State == Mesh->GetAnimationState() && Index == Mesh->GetAnimationEntryIndex();
				const bool bIsShown = IsValid(Mesh->mSpawnedParticleEffects.FindRef(Animations.mStateEntries[Index].mNotifiesCDO[0]->GetFName()));
				NumShown += bIsShown;
				// The effects are updated a little later than the phase, which may run at double speed.
				ASSERT_FALSE(bIsShown && (!bPlays || Phase < 0.5f || Phase > 1.7f));
				// Between 0.5 and 0.7 and between 1.5 and 1.7 both answers pass. At phase 0.6 the
				// effect may still be missing and at 1.6 it may linger, but at 1.0 it must be
				// there.
				ASSERT_FALSE(!bIsShown && bPlays && Phase > 0.7f && Phase < 1.5f);
			}
		}
	}
	// If no effect ever appeared, most of the checks above would have little to prove.
	EXPECT_GT(NumShown, 5);
}

TEST_F(MachineEffects, AreUpdatedLessOftenFarAway)
{
	FTestWorld& World = OpenForPlayer();
	const struct
	{
		double Distance;
		int32 UpdatesPerSecond;
	} Cases[] = { { 1000, 30 }, { 2000, 20 }, { 4000, 15 }, { 5000, 12 }, { 7000, 10 } };
	TArray<URecordingNotify*> Notifies;
	for (const auto& Case : Cases)
	{
		URecordingNotify* const Notify = NewObject<URecordingNotify>();
		// An effect that lasts fires at each update within its stretch, so NumFired counts the
		// updates. The stretch from -1 to 100 holds the whole loop with its first moment.
		Notify->bIsInstant = false;
		Notify->NotifyTriggerTime = -1.f;
		Notify->EndTime = 100.f;
		Notifies.Add(Notify);
		UTestAnimatedMesh* const Mesh = SpawnMesh(World, PlaceAt(World, Case.Distance), FString(),
			[&](UTestAnimatedMesh& Unfinished) { Unfinished.mAnimationStateData[EState::IS_PRODUCING].mStateEntries[0].mNotifiesCDO = { Notify }; });
		Mesh->OnProductionStatusChanged(EProductionStatus::IS_PRODUCING);
		IKRSignificanceInterface::Execute_GainedSignificance(Mesh);
	}
	// 120 frames a second can be divided by all the expected rates: 30 updates come every 4th
	// frame, 12 every 10th.
	Advance(2.0, 1.f / 120.f);
	for (int32 Index = 0; Index < Notifies.Num(); ++Index)
	{
		// Two seconds give 60, 40, 30, 24 and 20 updates. The margin of 2 allows for the first and
		// last ones.
		EXPECT_NEAR(Notifies[Index]->NumFired, 2 * Cases[Index].UpdatesPerSecond, 2) << Cases[Index].Distance;
	}
}

TEST_F(MachineEffects, FireWithinTheirDistanceAndTime)
{
	// The minimum distance is included and the maximum is not: with 1000 to 4000, an effect fires
	// at 1000 but not at 999 or 4000. An instant effect fires if its trigger lies between the
	// previous and the current time, both included.
	const struct
	{
		bool bIsInstant;
		// A stretch from 1 to 3 does not fire when the current time is just 1, but still does at
		// 3. Once the previous time has reached the end, the effect is deactivated, unless the
		// player is too far away.
		float MinDistance, MaxDistance, Trigger, End, Distance, Previous, Current;
		char Result; // F for fired, D for deactivated.
	} Cases[] = {
		{ true, 5000, 0, 1, -1, 100, 0.9f, 1.1f, 'F' }, // Without a maximum, the minimum does not count either.
		{ true, 1000, 4000, 1, -1, 1000, 0.9f, 1.1f, 'F' },
		{ true, 1000, 4000, 1, -1, 999, 0.9f, 1.1f, '-' },
		{ true, 1000, 4000, 1, -1, 4000, 0.9f, 1.1f, '-' },
		{ true, 0, 0, 1.5f, -1, 0, 1.3f, 1.5f, 'F' },
		{ true, 0, 0, 1.5f, -1, 0, 1.5f, 1.7f, 'F' },
		{ true, 0, 0, 1.5f, -1, 0, 1.6f, 1.9f, '-' },
		{ false, 0, 0, 1, 3, 0, 0, 1, '-' },
		{ false, 0, 0, 1, 3, 0, 2.9f, 3, 'F' },
		{ false, 0, 0, 1, 3, 0, 3, 3.1f, 'D' },
		{ false, 0, 0, 1, -1, 0, 1, 2, 'D' },
		{ false, 0, 2000, 1, 3, 2500, 3, 3.1f, '-' },
	};
	for (const auto& Case : Cases)
	{
		URecordingNotify* const Notify = NewObject<URecordingNotify>();
		Notify->bIsInstant = Case.bIsInstant;
		Notify->MinimumDistance = Case.MinDistance;
		Notify->MaximumDistance = Case.MaxDistance;
		Notify->NotifyTriggerTime = Case.Trigger;
		Notify->EndTime = Case.End;
		// The current time goes before the previous one. The mesh may be null here because the
		// recording notify does not use it.
		UKRNotifyBase::TryFireNotify(Case.Distance, Case.Current, Case.Previous, nullptr, Notify, false);
		// A comparison counts as 1 or 0, so a row with '-' demands that neither method was called.
		EXPECT_EQ(Notify->NumFired, Case.Result == 'F') << &Case - Cases;
		EXPECT_EQ(Notify->NumDeactivated, Case.Result == 'D') << &Case - Cases;
	}
}

TEST_F(MachineEffects, OnlyClientsShowThem)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	// At 1500 from the player, all the effects are near enough to show, so an empty server is not
	// a matter of distance.
	const FVector Location = Client.GetPlayer()->GetPawn()->GetActorLocation() + FVector(1500, 0, 0);
	const AKRBuildableManufacturer* const Machine = SpawnHammer(Server, TEXT("Build_TripHammer"), Location);
	const auto* const Hammer = Machine->FindComponentByClass<UKRVertexAnimatedMeshComponent>();
	const UKRVertexAnimatedMeshComponent* Copy = nullptr;
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			// The client gets its building some time after the server, so the search is repeated
			// until the copy exists and produces.
			const AActor* const Building = FindBuildableAt(Client, Location);
			Copy = Building ? Building->FindComponentByClass<UKRVertexAnimatedMeshComponent>() : nullptr;
			return Copy && Copy->GetAnimationState() == EState::IS_PRODUCING;
		},
		10));
	Play(0.1);
	EXPECT_EQ(Hammer->GetAnimationState(), EState::IS_PRODUCING);
	// Nine seconds hold two whole loops of 4, so each effect of the loop has had its turn on the
	// server.
	for (int32 Frame = 0; Frame < 32 * 9; ++Frame)
	{
		Tick(Step);
		Look(Server);
		ASSERT_TRUE(Present.IsEmpty()) << testing::PrintToString(Present.Array());
	}
	// The server does keep the hammer among the relevant components, although no effects came of
	// it.
	EXPECT_TRUE(Server->GetSubsystem<UVertexAnimationNotifySubsystem>()->GetRelevantComponents().Contains(Hammer));

	Seen.Reset();
	Look(Client);
	EXPECT_TRUE(Present.Contains(TEXT("Sound_Thud")));
	const USkeletalMeshComponent* Ropes = nullptr;
	for (const USceneComponent* const Child : Copy->GetAttachChildren())
	{
		Ropes = Ropes ? Ropes : Cast<USkeletalMeshComponent>(Child);
	}
	ASSERT_TRUE(Ropes);
	// Variations are left on in this test, so another entry may be playing. The ropes are compared
	// with the phase of the first one.
	if (Copy->GetAnimationEntryIndex() == 0)
	{
		EXPECT_NEAR(Ropes->GetPosition(), Copy->GetLoopPhase(GetNow(Copy)), 2 * Step) << "the ropes keep the time of the hammer";
	}
}
