#pragma once

#include "Buildings.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerState.h"
#include "StateOf.h"
#include "TestClock.h"

#include <ctime>

/** Returns how long the processor has worked for this process. A sanitizer makes that many times longer, so it does not count there. */
inline double GetWorkSeconds()
{
#ifdef WITH_SANITIZER
	return 0.0;
#else
	return double(std::clock()) / CLOCKS_PER_SEC;
#endif
}

/** The time of the test program, which also moves while the processor works. So the server notices which calls take long. */
class FWorkingClock final : public ITimeSource
{
public:
	virtual double GetSeconds() override { return FTestClock::Get().GetSeconds() + GetWorkSeconds(); }
	virtual int64 GetUtcTicks() override { return FTestClock::Get().GetUtcTicks(); }
	virtual int64 GetLocalOffsetTicks(int64 UtcTicks) override { return 0; }
};

/** A server with an honest player, and with another one whose changed client sends what it likes. */
class FFloodFixture : public FBuildingFixture
{
protected:
	FFloodFixture() { NetSockets::SetLocalConditions(FNetLineConditions()); }

	/**
	 * Lets the honest player ask the server again and again, and returns the longest time in which he got no answer. An answer is both a value that
	 * has changed and a call. A frame of the server lasts as long as the processor works on it, but at least a step.
	 */
	double MeasureLongestWait(double Seconds, TFunctionRef<void(int32 Frame)> Attack)
	{
		double Start = 0.0, FrameSeconds = 0.0;
		const FDelegateHandle OnStart = FWorldDelegates::OnWorldTickStart.AddLambda([&](UWorld*, ELevelTick, float) { Start = GetWorkSeconds(); });
		const FDelegateHandle OnEnd = FWorldDelegates::OnWorldTickEnd.AddLambda(
			[&](UWorld* World, ELevelTick, float) { FrameSeconds = World == Server.Get() ? GetWorkSeconds() - Start : FrameSeconds; });

		ITimeSource::Set(&Clock);
		APlayerController* const AtServer = Server->GetFirstPlayerController();
		double Longest = 0.0, Waited = 0.0;
		int32 NumQuestions = 0, NumAnswers = 0;
		const auto GetName = [&] { return FString::Printf(TEXT("Ada %d"), NumQuestions); };
		const auto GetYaw = [](int32 Number) { return 1 + Number % 100; };
		for (int32 Frame = 0; Frame * DefaultStep < Seconds && Honest.GetPlayer(); ++Frame)
		{
			const bool bHasAnswer = StateOf(Honest.GetPlayer())->GetPlayerName() == GetName()
				&& FMath::RoundToInt32(Honest.GetPlayer()->GetControlRotation().Yaw) == GetYaw(NumQuestions);
			if (bHasAnswer || NumQuestions == 0)
			{
				++NumQuestions;
				Honest.GetPlayer()->ServerChangeName(GetName());
				Waited = 0.0;
			}
			Attack(Frame);
			Tick();
			if (NumAnswers < NumQuestions && AtServer->PlayerState->GetPlayerName() == GetName())
			{
				AtServer->ClientSetRotation(FRotator(0, GetYaw(++NumAnswers), 0));
			}
			Waited += FMath::Max<double>(DefaultStep, FrameSeconds);
			Longest = FMath::Max(Longest, Waited);
		}
		EXPECT_GT(NumQuestions, 10);
		FWorldDelegates::OnWorldTickStart.Remove(OnStart);
		FWorldDelegates::OnWorldTickEnd.Remove(OnEnd);
		ITimeSource::Set(&FTestClock::Get());
		return Longest;
	}

	FWorkingClock Clock;
	FTestWorld& Server = Open();
	FTestWorld& Honest = OpenClient(Server, TEXT("?Name=Ada"));
	FTestWorld& Attacker = OpenClient(Server, TEXT("?Name=Eve"));
};
