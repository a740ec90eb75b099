// Machines whose effects are on timelines.

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AnimationFixture.h"
#include "Components/SkeletalMeshComponent.h"
#include "Math/RandomStream.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRAnimationTimeLineObject.h"
#include "Rendering/KRColoredVTXAnimMesh.h"
#include "Rendering/VTXAnimManager.h"
#include "SeedOf.h"

namespace
{
	class MachineTimelines : public FAnimationFixture
	{
	protected:
		using EPlayed = EVTXAnimState;
		using EStatus = EProductionStatus;
		// SpawnShears hands the potential slot to the mesh, but not the state slot, which has to
		// agree with the one the mesh uses by itself.
		static constexpr int32 PotentialSlot = 21, StateSlot = 22;

		// Builds an actor with nothing but this mesh as its root. The settings are made before the
		// mesh is registered, so that registration already finds them. The production loop lasts
		// four seconds, the start two and the stop three, which the waits in the tests rely on.
		UKRColoredVTXAnimMesh* SpawnShears(UWorld* World, const FVector& Location, bool bHasStart, bool bHasEnd)
		{
			AActor* const Owner = World->SpawnActor<AActor>();
			UKRColoredVTXAnimMesh* const Mesh = NewObject<UKRColoredVTXAnimMesh>(Owner);
			Mesh->mTimeOffsetPrimitiveID = TimeSlot;
			Mesh->mCurrentPotentialID = PotentialSlot;
			Mesh->bHasStartupAnimation = bHasStart;
			Mesh->bHasEndAnimation = bHasEnd;
			Mesh->mDefaultStartupAnimDuration = 2.f;
			Mesh->mDefaultStopAnimDuration = 3.f;
			Mesh->SequenceLengths = { 4.f, 2.f };
			Mesh->SetRelativeLocation(Location);
			Owner->SetRootComponent(Mesh);
			Mesh->RegisterComponent();
			return Mesh;
		}

		// Each reading also checks that the custom data, from which the material knows the state,
		// agrees with the component. The data must already reach up to the state slot, so the mesh
		// must have been told a status that writes it.
		static EPlayed GetPlayed(const UKRColoredVTXAnimMesh* Mesh)
		{
			EXPECT_EQ(Mesh->GetCustomPrimitiveData().Data[StateSlot], static_cast<float>(Mesh->GetAnimationState()));
			return Mesh->GetAnimationState();
		}
	};
}

TEST_F(MachineTimelines, StartAndStopAsTheirStatusAndThePlayerDemand)
{
	struct FCase
	{
		EStatus From, To;
		bool bHasStart, bHasEnd, bIsNear;
		EPlayed AtOnce, InTheEnd;
	};
	// The start plays only if the mesh has one, the player is near and the machine was in a known
	// status before. The end follows the same rule, with a known status after it. In the other
	// rows, the mesh goes straight to production or to a stop.
	const FCase Cases[] = {
		{ EStatus::IS_STANDBY, EStatus::IS_PRODUCING, true, true, true, EPlayed::Startup, EPlayed::Production },
		{ EStatus::IS_ERROR, EStatus::IS_PRODUCING_WITH_CRYSTAL, true, false, true, EPlayed::Startup, EPlayed::Production },
		{ EStatus::IS_STANDBY, EStatus::IS_PRODUCING, true, true, false, EPlayed::Production, EPlayed::Production },
		{ EStatus::IS_STANDBY, EStatus::IS_PRODUCING, false, true, true, EPlayed::Production, EPlayed::Production },
		{ EStatus::IS_NONE, EStatus::IS_PRODUCING, true, true, true, EPlayed::Production, EPlayed::Production },
		{ EStatus::IS_PRODUCING, EStatus::IS_STANDBY, true, true, true, EPlayed::Shutdown, EPlayed::Stopped },
		{ EStatus::IS_PRODUCING, EStatus::IS_ERROR, true, true, false, EPlayed::Stopped, EPlayed::Stopped },
		{ EStatus::IS_PRODUCING, EStatus::IS_STANDBY, true, false, true, EPlayed::Stopped, EPlayed::Stopped },
		{ EStatus::IS_PRODUCING, EStatus::IS_NONE, true, true, true, EPlayed::Stopped, EPlayed::Stopped },
	};
	FTestWorld& World = OpenForPlayer();
	for (const FCase& Case : Cases)
	{
		// The loop variable is a reference into the array, so the difference of the addresses is
		// the number of the row.
		SCOPED_TRACE(&Case - Cases);
		UKRColoredVTXAnimMesh* const Mesh = SpawnShears(World, PlaceAt(World, Case.bIsNear ? 10000 : 30000), Case.bHasStart, Case.bHasEnd);
		Mesh->OnProductionStateChanged(Case.From);
		// Five seconds outlast both the start of two seconds and the stop of three, so the mesh
		// has settled before the change, and again before the last check.
		Play(5.0);
		Mesh->OnProductionStateChanged(Case.To);
		EXPECT_EQ(GetPlayed(Mesh), Case.AtOnce);
		Play(5.0);
		EXPECT_EQ(GetPlayed(Mesh), Case.InTheEnd);
	}

	UKRColoredVTXAnimMesh* const Mesh = SpawnShears(World, PlaceAt(World, 1000), true, true);
	// The potential is turned into speeds in steps: 0.7 still gives 0.5, while 0.75 and 1.5 both
	// give 1.
	for (const auto& [Potential, Speed] : { std::pair(0.7f, 0.5f), { 0.75f, 1.f }, { 1.5f, 1.f }, { 2.5f, 2.f } })
	{
		Mesh->OnCurrentPotentialChanged(Potential);
		EXPECT_EQ(Mesh->GetCustomPrimitiveData().Data[PotentialSlot], Speed);
	}
}

TEST_F(MachineTimelines, EndInTheStateOfTheirMachineAfterAnyChanges)
{
	FTestWorld& World = OpenForPlayer();
	FRandomStream Random(SeedOf(5));
	for (int32 Round = 0; Round < 60; ++Round)
	{
		SCOPED_TRACE(Round);
		// The lowest two bits of the round choose whether there is a start and an end, and the
		// third chooses a stop of three seconds or of none. The 60 rounds go through these eight
		// combinations several times.
		UKRColoredVTXAnimMesh* const Mesh = SpawnShears(World, PlaceAt(World, 3000), Round & 1, Round & 2);
		Mesh->mDefaultStopAnimDuration = Round & 4 ? 3.f : 0.f;
		EStatus Status = EStatus::IS_NONE;
		for (int32 Change = 0; Change < 6; ++Change)
		{
			Status = static_cast<EStatus>(Random.RandHelper(static_cast<int32>(EStatus::IS_MAX)));
			Mesh->OnProductionStateChanged(Status);
			// Zero to three whole seconds: with zero, the next status follows in the same frame,
			// and with one, it arrives in the middle of a start or a stop.
			Play(Random.RandHelper(4));
		}
		Play(5.0);
		const bool bProduces = Status == EStatus::IS_PRODUCING || Status == EStatus::IS_PRODUCING_WITH_CRYSTAL;
		// A mesh that has heard of nothing but the empty status may not have written its custom
		// data yet, and GetPlayed would read past the end of the empty array.
		const bool bWasNeverTold = Status == EStatus::IS_NONE && Mesh->GetCustomPrimitiveData().Data.IsEmpty();
		if (!bWasNeverTold)
		{
			EXPECT_EQ(GetPlayed(Mesh), bProduces ? EPlayed::Production : EPlayed::Stopped);
		}
		Mesh->GetOwner()->Destroy();
	}
}

TEST_F(MachineTimelines, WithoutAnEndTheyFreezeAndGoOnFromThere)
{
	FTestWorld& World = OpenForPlayer();
	UKRColoredVTXAnimMesh* const Mesh = SpawnShears(World, PlaceAt(World, 3000), false, false);
	Mesh->OnProductionStateChanged(EStatus::IS_PRODUCING);
	Play(2.5);
	Mesh->OnProductionStateChanged(EStatus::IS_STANDBY);
	// The stop replaces the start time in the slot with the phase, here the 2.5 seconds that were
	// played.
	EXPECT_EQ(Mesh->GetCustomPrimitiveData().Data[TimeSlot], 2.5f);
	Play(7.0);
	// A change from one stopped status to another must not freeze the mesh anew. Otherwise, the
	// seven seconds since the stop would get into the phase.
	Mesh->OnProductionStateChanged(EStatus::IS_ERROR);
	EXPECT_EQ(Mesh->GetCustomPrimitiveData().Data[TimeSlot], 2.5f);
	Mesh->OnProductionStateChanged(EStatus::IS_PRODUCING);
	// The slot holds a start time again, set back by 2.5 seconds so that the loop goes on where it
	// stood.
	EXPECT_EQ(GetNow(Mesh) - Mesh->GetCustomPrimitiveData().Data[TimeSlot], 2.5f);

	// An effect from before the stop does not come again.
	UKRAnimationTimeLineObject* const Timeline = NewObject<UKRAnimationTimeLineObject>(Mesh);
	URecordingTimelineEntry* const Entry = NewObject<URecordingTimelineEntry>(Timeline);
	Entry->NotifyTriggerTime = 2.f;
	Timeline->mTimelineData = { Entry };
	Mesh->mAnimationTimelineDataCDO = { Timeline };
	// The phase is now 2.75. The effect at 2 lies before the 2.5 at which production resumed, so
	// the update must not make up for it.
	Play(0.25);
	Mesh->UpdateEffectTimeline(2.f, 1000.f, GetNow(Mesh));
	EXPECT_EQ(Entry->NumFired, 0);
	// The loop has gone on from 2.75 to 6.75. It passed the effect once, at 4 + 2 = 6, so exactly
	// one firing is due.
	Play(4.0);
	Mesh->UpdateEffectTimeline(2.f, 1000.f, GetNow(Mesh));
	EXPECT_EQ(Entry->NumFired, 1);
}

TEST_F(MachineTimelines, PlayTheirEffectsNearThePlayerAndLeaveNothingBehind)
{
	FTestWorld& World = OpenForPlayer();
	AKRBuildableManufacturer* const Machine = SpawnHammer(World, TEXT("Build_PlateShears"), PlaceAt(World, 1500) - FVector(0, 0, 300));
	UKRColoredVTXAnimMesh* const Shears = Machine->FindComponentByClass<UKRColoredVTXAnimMesh>();
	// The machine may play its start first, so the frames are counted only from production on.
	ASSERT_TRUE(AdvanceUntil([&] { return Shears->GetAnimationState() == EPlayed::Production; }, 10, Step));
	ASSERT_NE(Shears->GetWireMeshComponent(), nullptr);

	// The sparks fly from the first to the third second of the four, and the blades snap once in between.
	TSet<FName> Sounds;
	int32 NumWithSparks = 0;
	constexpr int32 NumFrames = 384;
	for (int32 Frame = 0; Frame < NumFrames; ++Frame)
	{
		Tick(Step);
		for (const auto& [Name, Sparks] : Shears->mSpawnedParticleEffects)
		{
			// The map may still name a component that has ended, so its validity is checked before
			// it is asked.
			NumWithSparks += IsValid(Sparks) && Sparks->IsActive();
		}
		for (const auto& [Name, Sound] : Shears->mSpawnedAkSoundComponents)
		{
			if (IsValid(Sound) && Sound->HasActiveEvents())
			{
				// The names are gathered over all the frames, because a short sound need not be
				// playing in the last one.
				Sounds.Add(Sound->GetActiveEvents()[0]->GetFName());
			}
		}
	}
	EXPECT_TRUE(Sounds.Contains(TEXT("Sound_Snap")));
	// Two of the four seconds have sparks, so about 192 of the 384 frames should count. The
	// tolerance of 38 leaves room for where in the loop the counting begins and ends.
	EXPECT_NEAR(NumWithSparks, NumFrames / 2, NumFrames / 10);

	// The sparks end with production, and everything with the machine.
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			for (const auto& [Name, Sparks] : Shears->mSpawnedParticleEffects)
			{
				if (IsValid(Sparks) && Sparks->IsActive())
				{
					return true;
				}
			}
			return false;
		},
		10, Step));
	GivePower(Machine, false);
	Play(1.0);
	for (const auto& [Name, Sparks] : Shears->mSpawnedParticleEffects)
	{
		EXPECT_FALSE(IsValid(Sparks) && Sparks->IsActive());
	}
	Machine->Destroy();
	Play(1.0);
	EXPECT_EQ(Shears->GetWireMeshComponent(), nullptr);
	// The manager keeps a list of its own, from which the mesh has to be taken when its machine
	// goes.
	EXPECT_FALSE(World->GetSubsystem<UVTXAnimManager>()->GetRelevantMeshes().Contains(Shears));
}

TEST_F(MachineTimelines, FireEachEffectOnceInALoopAtAnyDistance)
{
	FTestWorld& World = OpenForPlayer();
	UKRAnimationTimeLineObject* Timelines[4];
	for (UKRAnimationTimeLineObject*& Timeline : Timelines)
	{
		// The difference of the addresses picks the distance for each timeline, from 30 right
		// beside the player to 4900.
		const double Distances[] = { 30, 2000, 3000, 4900 };
		UKRColoredVTXAnimMesh* const Mesh = SpawnShears(World, PlaceAt(World, Distances[&Timeline - Timelines]), false, false);
		Timeline = NewObject<UKRAnimationTimeLineObject>(Mesh);
		// The times lie at the very beginning of the loop, within it and 0.05 seconds before its
		// end. The outer two are the ones that an update across the end of a loop could skip or
		// fire twice.
		for (const float Time : { 0.f, 1.f, 3.95f })
		{
			Timeline->mTimelineData.Add(NewObject<URecordingTimelineEntry>(Timeline));
			Timeline->mTimelineData.Last()->NotifyTriggerTime = Time;
		}
		Mesh->mAnimationTimelineDataCDO = { Timeline };
		// Called by hand, before production starts, so that the mesh is already significant when
		// its first loop begins.
		Mesh->GainedSignificance_Implementation();
		Mesh->OnProductionStateChanged(EStatus::IS_PRODUCING);
	}
	Play(82.5); // Twenty loops of four seconds, and the longest pause between two updates.
	for (int32 Index = 0; Index < 4; ++Index)
	{
		SCOPED_TRACE(Index);
		for (const UKRAnimationTimeLineEntryBase* const Entry : Timelines[Index]->mTimelineData)
		{
			const int32 NumFired = CastChecked<URecordingTimelineEntry>(Entry)->NumFired;
			// After 82.5 seconds, the loop that began at 80 has passed the effects at 0 and 1, so
			// these may have fired a 21st time if an update has come since. The one at 3.95 is not
			// due before 83.95 and must have fired exactly 20 times.
			EXPECT_TRUE(NumFired == 20 || (NumFired == 21 && Entry->NotifyTriggerTime < 2.f)) << NumFired << " times at " << Entry->NotifyTriggerTime;
		}
	}
}

TEST_F(MachineTimelines, EndALastingEffectWhenThePlayerIsTooFarAwayOrTheLoopBeginsAgain)
{
	FTestWorld& World = OpenForPlayer();
	UKRColoredVTXAnimMesh* const Mesh = SpawnShears(World, PlaceAt(World, 1000), false, false);
	UKRAnimationTimeLineObject* const Timeline = NewObject<UKRAnimationTimeLineObject>(Mesh);
	URecordingTimelineEntry* const Entry = NewObject<URecordingTimelineEntry>(Timeline);
	Entry->bIsInstant = false;
	Entry->MaximumDistance = 2000.f;
	Entry->NotifyTriggerTime = 2.f;
	// The effect lasts until the very end of the loop of four seconds. The phase starts again
	// there instead of passing the end time, so the new loop has to end the effect.
	Entry->EndTime = 4.f;
	Timeline->mTimelineData = { Entry };
	Mesh->mAnimationTimelineDataCDO = { Timeline };
	Mesh->GainedSignificance_Implementation();
	Mesh->OnProductionStateChanged(EStatus::IS_PRODUCING);
	Play(3.0);
	EXPECT_TRUE(Entry->bIsOn);
	// Five seconds in all are phase 1 of the second loop, before the effect begins. The next wait
	// leads to 6.5, or phase 2.5, where it is on again.
	Play(2.0);
	EXPECT_FALSE(Entry->bIsOn);
	Play(1.5);
	EXPECT_TRUE(Entry->bIsOn);
	// The new distance of 2500 is beyond the maximum of 2000. The phase after the wait is 3, still
	// between 2 and 4, so only the distance can have ended the effect.
	Mesh->GetOwner()->SetActorLocation(PlaceAt(World, 2500));
	Play(0.5);
	EXPECT_FALSE(Entry->bIsOn);
}

TEST_F(MachineTimelines, KeepThePathOfAnEffectWithFewerKeys)
{
	UKRAnimationTimeLineAnimatedEntry* const Entry = NewObject<UKRAnimationTimeLineAnimatedEntry>();
	for (int32 Index = 0; Index <= 20; ++Index)
	{
		// The path runs along X and bends sharply at key 10, from where Y grows by 20 per key: key
		// 15 is at (150, 100, 5). The pieces on both sides are straight and the angles grow
		// evenly, so keys between can go without a loss, but the corner must stay.
		Entry->SetCurveInfoAtTime(Index * 0.1f, FVector(Index * 10, Index < 10 ? 0 : (Index - 10) * 20, 5), FRotator(Index, 2 * Index, 3 * Index));
	}
	Entry->ResampleCurve();
	for (int32 Index = 0; Index <= 20; ++Index)
	{
		// The path is read at the times of all 21 original keys, so places whose keys were dropped
		// are checked by interpolation. They may be off by one unit or one degree.
		const FTransform Place = Entry->GetTransformAtTime(Index * 0.1f);
		EXPECT_TRUE(Place.GetLocation().Equals(FVector(Index * 10, Index < 10 ? 0 : (Index - 10) * 20, 5), 1.0));
		EXPECT_TRUE(Place.Rotator().Equals(FRotator(Index, 2 * Index, 3 * Index), 1.0));
	}
}
