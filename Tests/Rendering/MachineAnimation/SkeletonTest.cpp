// Machines and stations that bones move.

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "AnimationFixture.h"
#include "Audio/KRAnimNotify_AutoAkEvent.h"
#include "Buildables/KRAnimInstanceTrainDocking.h"
#include "Buildables/KRAnimInstanceTruckStation.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Buildables/KRFAnimInstanceFactory.h"
#include "Components/SkeletalMeshComponent.h"
#include "Factory/KRFactoryCustomization.h"
#include "Net/NetSocket.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "SetValue.h"

namespace
{
	class SkeletalMachines : public FAnimationFixture
	{
	public:
		// The components are tried in turn, and the first animation instance that is a T wins. A
		// mesh without an instance is passed over, because a cast of null gives null. With
		// UAnimInstance as T, an instance of whatever class matches. Null means that no mesh of
		// the building has a fitting one, so callers check before they use it.
		template<class T> static T* GetAnimation(const AActor* Building)
		{
			for (const USkeletalMeshComponent* const Mesh : TInlineComponentArray<USkeletalMeshComponent*>(Building))
			{
				if (T* const Animation = Cast<T>(Mesh->GetAnimInstance()))
				{
					return Animation;
				}
			}
			return nullptr;
		}

		/** Plays frames in which the renderer sees the mesh of an animation. */
		void Watch(UAnimInstance* Animation, double Seconds)
		{
			// The time is rounded to whole frames: a wait of one Step plays exactly one frame, and
			// one of less than half a Step plays none.
			for (int32 Frame = FMath::RoundToInt(Seconds / Step); Frame > 0; --Frame)
			{
				// The mark is renewed before every tick, not once before the loop, so a long wait
				// cannot make the mesh count as unseen and pause for that reason.
				SetSeen(Animation->GetOwningComponent(), 0);
				Tick(Step);
			}
		}
	};
}

TEST_F(SkeletalMachines, StopWithTheirSoundsAndGoOnFromThere)
{
	FTestWorld& World = OpenForPlayer();
	AKRBuildableManufacturer* const Machine = SpawnHammer(World, TEXT("Build_OreStamp"), PlaceAt(World, 1500));
	auto* const Animation = GetAnimation<UKRFAnimInstanceFactory>(Machine);
	ASSERT_TRUE(Animation);
	// Gives the first sound in the map, or null while the map is empty. It looks again on each
	// call, since the entry after a restart need not be the one from before the stop.
	const auto GetSound = [&]() -> const FPlayingAudioEventInfo*
	{
		for (const auto& [Notify, Sound] : Animation->GetPlayingAudioEvents())
		{
			return &Sound;
		}
		return nullptr;
	};
	// Going on frame by frame catches the start of the sound to within one frame, on which the
	// times below are based. The limit of 20 seconds lets a machine that stays silent fail at the
	// assertion instead of hanging the test.
	while (!GetSound() && World->GetTimeSeconds() < 20)
	{
		Watch(Animation, Step);
	}
	ASSERT_TRUE(GetSound());
	Watch(Animation, 1.0);
	// Half a second before the sound and one second with it make 1.5 of the four seconds, or
	// 0.375. The tolerance of 0.05 is worth 0.2 seconds.
	EXPECT_NEAR(Animation->GetProxy().mProductionProgress, 1.5 / 4.0, 0.05) << "the sound starts after half a second of the cycle";
	EXPECT_EQ(Animation->GetProxy().mRecipePlayRate, 1.f);
	bool bCreated = false;
	// FindRef gives zero for a parameter that was not set, so this also fails if the speed never
	// reached the component at the root of the machine.
	EXPECT_EQ(UAkGameplayStatics::GetAkComponent(Machine->GetRootComponent(), bCreated)->GetParameters().FindRef(TEXT("RTPC_Factory_Speed")), 212.5f);

	// Each stop cuts the sound, and each start goes on where the last stop was.
	for (const int32 Seconds : { 1, 2 })
	{
		// The component is held weakly because the stop may destroy it. Below, a component that is
		// gone and one that has no active events both count as cut.
		const TWeakObjectPtr<UAkComponent> Cut = GetSound()->Component.Get();
		GivePower(Machine, false);
		Watch(Animation, 0.25);
		EXPECT_TRUE(Animation->GetOwningComponent()->bPauseAnims);
		EXPECT_TRUE(!Cut.IsValid() || !Cut->HasActiveEvents());
		// This pause is longer than a whole cycle of four seconds. If the time of the sound ran on
		// meanwhile, the seek position below would be off by far more than its tolerance.
		Watch(Animation, 6.0);
		GivePower(Machine);
		Watch(Animation, 0.25);
		ASSERT_TRUE(GetSound() && !GetSound()->IsStopped());
		// The sound had played for one second before the first stop, so it resumes near 1000 ms.
		// The 0.25 seconds above and the 0.75 below add another second, so the second round
		// expects 2000 ms.
		EXPECT_NEAR(GetSound()->Component->GetLastSeekPositionMs(), Seconds * 1000, 300);
		Watch(Animation, 0.75);
	}
}

TEST_F(SkeletalMachines, AClientShowsAStopThatArrivesTogetherWithTheMachine)
{
	const FVector Place(1500, 0, 100);
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	// The delay is longer than the half second played below, so the creation of the machine and
	// its stop are both still under way when the client is checked for the first time.
	NetSockets::SetLocalConditions({ .Delay = 1.0 });
	AKRBuildableManufacturer* const Machine = SpawnHammer(Server, TEXT("Build_OreStamp"), Place);
	Play(0.25);
	EXPECT_TRUE(Machine->IsProducing());
	GivePower(Machine, false);
	Play(0.25);
	EXPECT_FALSE(FindBuildingAt(Client, Place));
	Tick(1.5f); // In this long frame, the client receives the machine, and that it has stopped.
	// Reset ahead of the assertion below, which leaves the test at once when it fails.
	NetSockets::SetLocalConditions({});
	Play(1.0);

	AKRBuildable* const Shown = FindBuildingAt(Client, Place);
	ASSERT_TRUE(Shown);
	// The stop has to arrive in two places: the skeletal mesh pauses, and the instanced main mesh
	// gets a zero in its power slot. Either could be missed without the other.
	EXPECT_TRUE(Shown->FindComponentByClass<USkeletalMeshComponent>()->bPauseAnims);
	EXPECT_EQ(FindComponent<UKRColoredInstanceMeshProxy>(Shown, TEXT("MainMesh"))->GetInstanceCustomData()[KRCustomDataIndex::HasPower], 0.f);
}

TEST_F(SkeletalMachines, TakeTheSoundsAtTheirPlaceAlong)
{
	FTestWorld& World = OpenForPlayer();
	AKRBuildableManufacturer* const Machine = SpawnHammer(World, TEXT("Build_OreStamp"), PlaceAt(World, 1500));
	const auto* const Animation = GetAnimation<UKRFAnimInstanceFactory>(Machine);
	UKRAnimNotify_AutoAkEvent* const Notify = NewObject<UKRAnimNotify_AutoAkEvent>();
	Notify->AudioEvent = NewObject<UAkAudioEvent>();
	Notify->AudioEvent->MaximumDuration = 1000.f;
	// A sound that does not follow the mesh stays at its place, so the end of the mesh alone need
	// not end it. The test shows that the animation still takes it along.
	Notify->bFollow = false;
	// The notify is called by hand, without a sequence and with an empty event reference, so the
	// test need not wait for an animation to reach it.
	Notify->Notify(Animation->GetOwningComponent(), nullptr, FAnimNotifyEventReference());
	const TWeakObjectPtr<UAkComponent> Sound = Animation->GetPlayingAudioEvents().FindChecked(Notify).Component.Get();
	// The sound must be playing here, or the last expectation would prove nothing. Its maximum
	// duration of 1000 rules out that it simply ends during the quarter second after the
	// destruction.
	ASSERT_TRUE(Sound.IsValid() && Sound->HasActiveEvents());
	Machine->Destroy();
	Play(0.25);
	EXPECT_FALSE(Sound.IsValid());
}

TEST_F(SkeletalMachines, AStopEndsNotifyStates)
{
	FTestWorld& World = OpenForPlayer();
	AActor* const Owner = World->SpawnActor<AActor>();
	USkeletalMeshComponent* const Mesh = NewObject<USkeletalMeshComponent>(Owner);
	Mesh->RegisterComponent();
	Mesh->SetAnimInstanceClass(UAnimInstance::StaticClass());
	UAnimMontage* const Montage = NewObject<UAnimMontage>();
	Montage->SequenceLength = 4.f;
	UCountingNotifyState* const Stretch = NewObject<UCountingNotifyState>(Montage);
	FAnimNotifyEvent& Event = Montage->Notifies.AddDefaulted_GetRef();
	// The stretch covers the montage from second 1 to second 3. The times played below lead to the
	// positions 0.5 and 1.5, then a pause, then 2.5 and 3.5.
	Event.TriggerTime = 1.f;
	Event.Duration = 2.f;
	Event.NotifyStateClass = Stretch;
	Mesh->GetAnimInstance()->Montage_Play(Montage);

	const auto ExpectCounts = [&](int32 NumBegun, int32 NumEnded)
	{
		EXPECT_EQ(Stretch->NumBegun, NumBegun);
		EXPECT_EQ(Stretch->NumEnded, NumEnded);
	};
	Play(0.5);
	ExpectCounts(0, 0);
	Play(1.0);
	ExpectCounts(1, 0);
	// The montage stands at 1.5, within the stretch. Pausing must end the state at once, because a
	// halted montage would not reach the end at 3 and the effect would stay on.
	UKRFAnimInstanceFactory::EnableAnimationState(Mesh, false);
	Play(1.0);
	ExpectCounts(1, 1);
	// The montage goes on from 1.5, still within the stretch, so the state begins a second time.
	// At 3.5 it has ended a second time, and the counts are balanced again.
	UKRFAnimInstanceFactory::EnableAnimationState(Mesh, true);
	Play(1.0);
	ExpectCounts(2, 1);
	Play(1.0);
	ExpectCounts(2, 2);
}

TEST_F(SkeletalMachines, RampUpAndTellTheirPotential)
{
	FTestWorld& World = OpenForPlayer();
	AKRBuildableManufacturer* const Machine = SpawnHammer(World, TEXT("Build_OreStamp"), PlaceAt(World, 1500));
	auto* const Animation = GetAnimation<UKRFAnimInstanceFactory>(Machine);
	SetValue(Animation, TEXT("mUseRampUp"), true);
	// A proxy of its own, apart from the one the animation updates in its frames, so the test
	// alone decides how many seconds each update brings.
	FAnimInstanceProxyFactory Values;
	Values.Initialize(Animation);
	// The potential is reduced to three bands: 0 below one, 1 at exactly one and 2 above it. The
	// neighbours at a distance of 0.001 show that the middle band is narrow.
	for (const auto& [Potential, Band] : { std::pair(0.999f, 0), std::pair(1.f, 1), std::pair(1.001f, 2) })
	{
		SetValue(Machine, TEXT("mCurrentPotential"), Potential);
		Values.PreUpdate(Animation, 0.5f);
		EXPECT_EQ(Values.mCurrentPotential, Band);
	}
	Play(0.5);
	ASSERT_TRUE(Machine->IsProducing());
	// PreUpdate comes first because it takes the state of the machine from the animation, and
	// Update then moves the play rate by the same time.
	const auto Update = [&](float Seconds)
	{
		Values.PreUpdate(Animation, Seconds);
		Values.Update(Seconds);
		return Values.mAnimPlayRate;
	};
	// The rate climbs by 0.5 a second: 1.5 seconds give 0.75, and another half second gives the
	// full 1. The way down is equally steep, so one second without power leaves 0.5, which does
	// not yet count as shut down.
	EXPECT_EQ(Update(1.5f), 0.75f);
	EXPECT_EQ(Update(0.5f), 1.f);
	GivePower(Machine, false);
	Play(0.25);
	EXPECT_EQ(Update(1.f), 0.5f);
	EXPECT_FALSE(Values.mIsShutDown);
	Values.mRampDownTime = 0.f;
	EXPECT_EQ(Update(0.f), 0.f) << "without a ramp time, the rate jumps";
	EXPECT_TRUE(Values.mIsShutDown);
}

TEST_F(SkeletalMachines, StationsShowWhatTheyDo)
{
	FTestWorld& World = OpenForPlayer();
	auto* const Quay = SpawnBuilding<AKRBuildableTrainPlatformCargo>(World, TEXT("Railroad/Build_Quay"), PlaceAt(World, 3000));
	auto* const Hoist = GetAnimation<UKRAnimInstanceTrainDocking>(Quay);
	ASSERT_TRUE(Hoist);
	using enum ETrainPlatformDockingStatus;
	// A transfer needs power and the status of loading or unloading. Without power, or with
	// nothing to wait for but time, the platform is offline. Waiting for a transfer is neither, so
	// the two flags are not opposites of each other.
	const struct
	{
		bool bHasPower;
		ETrainPlatformDockingStatus Status;
		bool bTransfers, bIsOffline;
	} Cases[] = {
		{ true, ETPDS_None, false, true },
		{ true, ETPDS_Loading, true, false },
		{ true, ETPDS_Unloading, true, false },
		{ false, ETPDS_Unloading, false, true },
		{ true, ETPDS_WaitingForTransfer, false, false },
		{ true, ETPDS_IdleWaitForTime, false, true },
	};
	for (const auto& Case : Cases)
	{
		SetValue(Quay, TEXT("mHasPower"), Case.bHasPower);
		SetValue(Quay, TEXT("mPlatformDockingStatus"), Case.Status);
		// The animation is updated directly and no frame of the world is played between the cases,
		// so the building has no tick in which to replace the values just set.
		Hoist->UpdateAnimation(0.1f, false);
		EXPECT_EQ(Hoist->GetProxy().ShouldEnterTransferState, Case.bTransfers) << int32(Case.Status);
		EXPECT_EQ(Hoist->GetProxy().ShouldEnterOfflineState, Case.bIsOffline) << int32(Case.Status);
	}

	auto* const Wainhouse = SpawnBuilding<AKRBuildableDockingStation>(World, TEXT("WheeledVehicles/Build_Wainhouse"), PlaceAt(World, 6000));
	auto* const Tackle = GetAnimation<UKRAnimInstanceTruckStation>(Wainhouse);
	ASSERT_TRUE(Tackle);
	const FAnimInstanceProxyTruckStation& Values = Tackle->GetProxy();
	SetValue(Wainhouse, TEXT("mIsProducing"), true);
	SetValue(Wainhouse, TEXT("mIsLoadUnloading"), true);
	SetValue(Wainhouse, TEXT("mIsInLoadMode"), false);
	Tackle->UpdateAnimation(0.5f, false);
	EXPECT_TRUE(Values.IsUnloading && Values.OfflineToUnloadTransition && !Values.IsLoading && !Values.OfflineToLoadTransition);
	EXPECT_EQ(Values.AnimPlayRate, 0.5f);

	// It goes offline only when the animation of its state has almost ended.
	SetValue(Wainhouse, TEXT("mIsLoadUnloading"), false);
	// One second left must hold the station in its state and 0.05 must release it. The test does
	// not pin down the exact limit between them.
	for (const float SecondsLeft : { 1.f, 0.05f })
	{
		Tackle->SetStateMachine({ TEXT("Tackle"), 2, SecondsLeft });
		Tackle->UpdateAnimation(0.1f, false);
		EXPECT_EQ(Values.UnloadToOfflineTransition, SecondsLeft < 0.1f);
	}
	// The station still counts as producing here, so the end of the transfer alone brings the rate
	// to zero.
	EXPECT_EQ(Values.AnimPlayRate, 0.f);
}

TEST_F(SkeletalMachines, StationsGoOnMovingUntilTheyAreAtRest)
{
	FTestWorld& World = OpenForPlayer();
	double Distance = 0.0;
	for (const TCHAR* const Name : { TEXT("WheeledVehicles/Build_Wainhouse"), TEXT("Railroad/Build_Quay"), TEXT("Railroad/Build_Spout") })
	{
		SCOPED_TRACE(testing::PrintToString(FString(Name)));
		// The distance grows with each station, to 5000, 10000 and 15000, so they do not stand in
		// each other.
		auto* const Station = SpawnBuilding<AKRBuildableFactory>(World, Name, PlaceAt(World, Distance += 5000.0));
		const auto* const Animation = GetAnimation<UAnimInstance>(Station);
		ASSERT_TRUE(Animation);
		EXPECT_TRUE(Animation->GetOwningComponent()->bPauseAnims);
		GivePower(Station);
		// With the largest float as minimum time, the station cannot end the production that is
		// forced on the next line while the half second is played. The zero further down lets it
		// end.
		SetValue(Station, TEXT("mMinimumProducingTime"), MAX_flt);
		SetValue(Station, TEXT("mIsProducing"), true);
		Play(0.5);
		EXPECT_FALSE(Animation->GetOwningComponent()->bPauseAnims);
		SetValue(Station, TEXT("mMinimumProducingTime"), 0.f);
		Play(0.5);
		EXPECT_FALSE(Station->IsProducing());
		EXPECT_FALSE(Animation->GetOwningComponent()->bPauseAnims) << "nobody would tell the animation that the vehicle has left";
	}
}
