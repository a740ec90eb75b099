// The music hears of the player's situation, and the meters of what is loud.

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkRtpc.h"
#include "AkSwitchValue.h"
#include "Audio/KRAudioMeteringSubsystem.h"
#include "Audio/KRMusicManager.h"
#include "AudioTypes.h"
#include "Buildings.h"
#include "GameFramework/Pawn.h"
#include "LocalPlayer.h"
#include "SetValue.h"
#include "UObject/Package.h"
#include "UObject/StrongObjectPtr.h"

namespace
{
	class Music : public FBuildingFixture
	{
	protected:
		Music() { FAkAudioDevice::SetDevice(&Device); }
		// This body runs before the members are destroyed, so the sound code never keeps a pointer
		// to a dead Device.
		virtual ~Music() override { FAkAudioDevice::SetDevice(nullptr); }

		/** Returns whether a switch of the music is in a position. */
		bool IsSwitchOn(const TCHAR* Switch, const TCHAR* Position) const
		{
			// A switch that was never set is not found, so it counts as being in no position at
			// all.
			const uint32* const Value = GetObject().Switches.Find(UAkAudioType::GetIDFromString(Switch));
			return Value && *Value == UAkAudioType::GetIDFromString(Position);
		}
		const IWwiseSoundEngineAPI::FGameObject& GetObject() const
		{
			// The function returns a reference, so it needs an object that outlives the call when
			// the engine does not know the music's object yet. The empty one has no name, switches
			// or events, and so fails the checks instead of crashing them.
			static const IWwiseSoundEngineAPI::FGameObject Empty;
			const IWwiseSoundEngineAPI::FGameObject* const Found = IWwiseSoundEngineAPI::Get()->FindGameObject(16);
			return Found ? *Found : Empty;
		}

		FAkAudioDevice Device;
	};
}

TEST_F(Music, HearsOfTheBaseAlsoAfterATravel)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	AddLocalPlayer(World);
	EXPECT_EQ(GetObject().Name, TEXT("MusicManager"));
	const auto StandInBase = [&]
	{
		// This also runs right after a travel, when the new world may not have a player or a pawn
		// yet.
		ASSERT_TRUE(AdvanceUntil([&] { return World.GetPlayer() && World.GetPlayer()->GetPawn(); }));
		const FVector Place = World.GetPlayer()->GetPawn()->GetActorLocation();
		for (int32 Index = 0; Index < 8; ++Index)
		{
			// The smelters stand in a row from 2000 to 9000 units away from the pawn.
			SpawnBuilding(World, TEXT("Machines/Build_Smelter"), Place + FVector(2000 + 1000 * Index, 0, 0));
		}
		Advance(6.0, 0.1f);
		EXPECT_TRUE(IsSwitchOn(TEXT("Place"), TEXT("Base")));
	};
	StandInBase();
	World.GetPlayer()->GetPawn()->TeleportTo(FVector(-30000, 30000, 200), FRotator::ZeroRotator);
	Advance(6.0, 0.1f);
	EXPECT_TRUE(IsSwitchOn(TEXT("Place"), TEXT("Wilds")));

	// The travel must lead to exactly one more posted event, which shows that the music starts
	// again, and only once. The count is taken before the travel for that reason.
	const int32 NumPlays = GetObject().PostedEvents.Num();
	ASSERT_TRUE(World->ServerTravel(StartMap));
	ASSERT_TRUE(AdvanceUntil([&] { return GetObject().PostedEvents.Num() == NumPlays + 1; }));
	StandInBase();
}

TEST_F(Music, CombatBeginsWithTheFirstAttackerAndEndsWithTheLast)
{
	UKRMusicManager* const Manager = UKRMusicManager::Get(Open().Get());
	const struct
	{
		int32 NumAttackers;
		bool bIsFight;
	} Cases[] = { { 3, true }, { 5, true }, { 0, false }, { -1, false }, { 2, false }, { 0, false }, { 1, true } };
	for (const auto& Case : Cases)
	{
		Manager->UpdateIncomingAttackers(Case.NumAttackers);
		EXPECT_EQ(Manager->IsInCombat(), Case.bIsFight) << Case.NumAttackers;
		EXPECT_EQ(IsSwitchOn(TEXT("Danger"), TEXT("Fight")), Case.bIsFight) << Case.NumAttackers;
	}
}

TEST_F(Music, KnowsTheAreasOfTheLocalPlayerAndItsAssets)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	UKRMusicManager* const Manager = UKRMusicManager::Get(World.Get());
	APlayerController* const Controller = AddLocalPlayer(World);
	const auto WasVisitedBefore = [&](const FVector& Place)
	{
		Controller->GetPawn()->TeleportTo(Place, FRotator::ZeroRotator);
		// The manager needs some time to notice the new place before its flag tells about it.
		Advance(2.5, 0.1f);
		return bool(ValueOf<bool>(Manager, TEXT("mHasPlayerAlreadyVisitedArea")));
	};
	const FVector Meadow(0, 0, 200), Shore(30000, 20000, 200);
	EXPECT_FALSE(WasVisitedBefore(Meadow));
	EXPECT_FALSE(WasVisitedBefore(Shore));
	// Only the return to the meadow finds an area that was entered earlier in this test.
	EXPECT_TRUE(WasVisitedBefore(Meadow));

	UAkRtpc* const Parameter = NewObject<UAkRtpc>(GetTransientPackage(), UAkRtpc::StaticClass(), TEXT("Volume"));
	// Without a name the parameter goes by the name of its asset. The lookup in lower case shows
	// that case does not matter for the id.
	Manager->SetRTPCValue(Parameter, 0.5f, 0, FString());
	EXPECT_EQ(GetObject().Parameters.FindRef(UAkAudioType::GetIDFromString(TEXT("volume"))), 0.5f);
	// Without an asset the name alone must lead to the same id, so 0.75 replaces the 0.5 set
	// above.
	Manager->SetRTPCValue(nullptr, 0.75f, 0, TEXT("VOLUME"));
	EXPECT_EQ(GetObject().Parameters.FindRef(Parameter->GetShortID()), 0.75f);
	UAkSwitchValue* const Switch = NewObject<UAkSwitchValue>(GetTransientPackage(), UAkSwitchValue::StaticClass(), TEXT("Night"));
	// The group gives the switch and the name of the asset gives the position.
	Switch->GroupName = TEXT("Hour");
	Manager->SetSwitch(Switch, FString(), FString());
	EXPECT_TRUE(IsSwitchOn(TEXT("Hour"), TEXT("Night")));

	const FLogLines Log(TEXT("LogGame"));
	Manager->PostEvent(nullptr, 0, FOnAkPostEventCallback());
	EXPECT_TRUE(Log.Contains(TEXT("without a valid event")));
}

TEST_F(Music, TheVoiceMeterPassesOnWhatItHearsAndMayGoWhileItListens)
{
	FTestWorld& World = Open();
	ATestMeterSubsystem* const Subsystem = World->SpawnActor<ATestMeterSubsystem>();
	UAkRtpc* const Level = NewObject<UAkRtpc>();
	UAkRtpc* const Gate = NewObject<UAkRtpc>();
	SetValue<TObjectPtr<UAkRtpc>>(Subsystem, TEXT("mAudioMeterPeakRtpc"), Level);
	SetValue<TObjectPtr<UAkRtpc>>(Subsystem, TEXT("mAudioMeterRtpc"), Gate);
	FTestMeter& Meter = Subsystem->GetMeter();
	EXPECT_TRUE(Meter.bIsMetering);
	Advance(0.2);
	EXPECT_EQ(Meter.NumPeaks, 0) << "it is off";

	// The meter was started at spawn, but nobody asks it for a peak until this variable is set.
	SetConsoleVariable(TEXT("KRAudio.AudioMeter.ProcessSelector"), TEXT("1"));
	const auto GetValue = [](const UAkRtpc* Parameter)
	{
		const IWwiseSoundEngineAPI::FGameObject* const All = IWwiseSoundEngineAPI::Get()->FindGameObject(AK_INVALID_GAME_OBJECT);
		// No case below expects 1, so a missing object cannot pass for a right value.
		return All ? All->Parameters.FindRef(Parameter->GetShortID()) : 1.f;
	};
	const struct
	{
		// The levels fit (Peak - 1) * 100, so 0.5 gives -50. A peak of 0.500001 would give
		// -49.9999, but the comparison is exact and still expects -50: so small a change must not
		// show. The gate falls to -100 only at silence.
		float Peak, Level, Gate;
	} Cases[] = { { 0.5f, -50.f, 0.f }, { 0.500001f, -50.f, 0.f }, { 1.f, 0.f, 0.f }, { 0.f, -100.f, -100.f } };
	for (const auto& Case : Cases)
	{
		Meter.Peak = Case.Peak;
		const int32 NumPeaks = Meter.NumPeaks;
		// A reading may already be under way with the old peak, so several more are awaited before
		// the values are compared.
		ASSERT_TRUE(AdvanceUntil([&] { return Meter.NumPeaks >= NumPeaks + 3; }));
		EXPECT_EQ(GetValue(Level), Case.Level) << Case.Peak;
		EXPECT_EQ(GetValue(Gate), Case.Gate) << Case.Peak;
	}

	Meter.bIsHeld = true;
	const int32 NumPeaks = Meter.NumPeaks, NumDestroyed = FTestMeter::NumDestroyed;
	// This ends once a reading is stuck in GetPeak. The test can go on only because that reading
	// runs on another thread.
	while (Meter.NumPeaks == NumPeaks)
	{
		Tick();
	}
	Subsystem->Destroy();
	CollectGarbage(RF_NoFlags);
	// The reference Meter is still good here only because the running measurement shares the
	// ownership of the meter. After the release below it must not be used again.
	EXPECT_EQ(FTestMeter::NumDestroyed, NumDestroyed) << "the measurement still needs it";
	Meter.bIsHeld = false;
	EXPECT_TRUE(AdvanceUntil([&] { return FTestMeter::NumDestroyed > NumDestroyed; }));
}

TEST_F(Music, BusMonitorsForwardTheirReadings)
{
	UKRAudioMeteringSubsystem* const Metering = Open().GetGameInstance()->GetSubsystem<UKRAudioMeteringSubsystem>();
	// The monitors are made while there is no device, so they have to cope with one that comes
	// later.
	FAkAudioDevice::SetDevice(nullptr);
	UKRAudioBusMonitor* const Monitor = Metering->GetAudioBusMonitor(TEXT("Machines"));
	EXPECT_EQ(Metering->GetAudioBusMonitor(TEXT("MACHINES")), Monitor);
	EXPECT_NE(Metering->GetAudioBusMonitor(TEXT("Music")), Monitor);
	FAkAudioDevice::SetDevice(&Device);

	const TStrongObjectPtr<USoundListener> Listener(NewObject<USoundListener>());
	Monitor->OnBusMeteringInfoUpdate.AddDynamic(Listener.Get(), &USoundListener::OnBusMetering);
	// No flags are set yet, so this reading must not arrive.
	Device.SendBusMetering(TEXT("Machines"), { .Peak = 1.f });
	Monitor->SetMeteringFlags(EAkMeteringFlags::Peak);
	// A second call changes the flags but must not subscribe twice, or the 2 would be heard two
	// times.
	Monitor->SetMeteringFlags(EAkMeteringFlags::RMS);
	Device.SendBusMetering(TEXT("Machines"), { .Peak = 2.f });
	Device.SendBusMetering(TEXT("Music"), { .Peak = 3.f });
	EXPECT_EQ(Listener->Peaks, TArray<float>({ 2.f }));
}
