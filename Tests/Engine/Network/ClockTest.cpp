// A client's copy of the server's time moves vehicles, so it must neither jump nor go wrong, whatever the line and the machines do.

#include "NetFixture.h"

#include "GameFramework/GameStateBase.h"
#include "SeedOf.h"

namespace
{
	/** How long the frames of a machine take, in seconds. */
	struct FFrames
	{
		float Min = 1.f / 30.f, Max = 1.f / 30.f;
		/** Every hundredth frame or so takes this long. */
		float Longest = 0.f;
	};

	struct FMachine
	{
		FMachine(FTestWorld& InWorld, const FFrames& InFrames)
			: World(InWorld)
			, Frames(InFrames)
		{
			World->bShouldTick = false; // A machine of its own has frames of its own.
		}

		/** Runs a frame if it is time for one. Returns its length, or 0. */
		double Run(double Now, FRandomStream& Random)
		{
			if (Now < NextFrame)
			{
				return 0.0;
			}
			const double Length = Now - LastFrame;
			LastFrame = Now;
			NextFrame = Now + (Frames.Longest > 0.f && Random.RandHelper(100) == 0 ? Frames.Longest : Random.FRandRange(Frames.Min, Frames.Max));
			World->bShouldTick = true;
			World->Tick(LEVELTICK_All, float(Length));
			World->bShouldTick = false;
			return Length;
		}

		FTestWorld& World;
		const FFrames Frames;
		double LastFrame = 0.0, NextFrame = 0.0;
	};

	struct FClockCase
	{
		const char* Name;
		FNetLineConditions Line;
		FFrames OfServer, OfClient;
		/** The delay from the tenth second to the twentieth, if that is another one. */
		double OtherDelay = 0.0;

		friend void PrintTo(const FClockCase& Case, std::ostream* Stream) { *Stream << Case.Name; }
	};

	class FClocks : public FNetFixture, public testing::WithParamInterface<FClockCase>
	{};

	constexpr FFrames Slow{ .Min = 0.1f, .Max = 0.3f };
	const FClockCase Cases[] = {
		{ "LostPackets", { .Delay = 0.3, .Loss = 0.2 } },
		{ "AFewLostPackets", { .Delay = 0.15, .Loss = 0.03 } },
		{ "PacketsThatOvertakeEachOther", { .Delay = 0.05, .Jitter = 0.3, .Loss = 0.1 } },
		{ "AnotherDelay", { .Delay = 0.03 }, {}, {}, 0.3 },
		{ "AnOverloadedServer", { .Delay = 0.05 }, Slow },
		{ "AServerThatSaves", { .Delay = 0.05 }, { .Longest = 0.4f } },
		{ "AWeakClient", { .Delay = 0.05 }, {}, Slow },
		{ "AClientThatLoads", { .Delay = 0.05 }, {}, { .Longest = 0.4f } },
	};
}

INSTANTIATE_TEST_SUITE_P(All, FClocks, testing::ValuesIn(Cases), [](const auto& Info) { return std::string(Info.param.Name); });

TEST_P(FClocks, OfClientsRunSmoothlyAndRight)
{
	FTestWorld& Server = Open();
	FNetLineConditions Line = GetParam().Line;
	Line.Seed = SeedOf(1);
	NetSockets::SetLocalConditions(Line);
	FTestWorld& Client = Join(Server);
	FRandomStream Random(SeedOf(2));
	FMachine OnServer(Server, GetParam().OfServer), OnClient(Client, GetParam().OfClient);
	const auto GetClock = [&] { return Client->GetGameState()->GetServerWorldTimeSeconds(); };

	constexpr double Step = 1.0 / 120.0, End = 40.0, Beginning = 5.0;
	double LargestJump = 0.0, LargestError = 0.0;
	for (double Now = 0.0; Now < End; Now += Step)
	{
		const bool bHasOtherDelay = GetParam().OtherDelay > 0.0 && Now > 10.0 && Now < 20.0;
		if (const double Delay = bHasOtherDelay ? GetParam().OtherDelay : GetParam().Line.Delay; Delay != Line.Delay || Now == 0.0)
		{
			Line.Delay = Delay;
			NetSockets::SetLocalConditions(Line);
		}
		OnServer.Run(Now, Random);
		const double Before = GetClock();
		const double Length = OnClient.Run(Now, Random);
		if (Length > 0.0 && Now > Beginning)
		{
			const double ServerTime = Server->GetTimeSeconds() + Now - OnServer.LastFrame;
			LargestJump = FMath::Max(LargestJump, FMath::Abs(GetClock() - Before - Length));
			LargestError = FMath::Max(LargestError, FMath::Abs(GetClock() - ServerTime));
		}
		Tick(float(Step));
	}
	EXPECT_LT(LargestJump, 0.09) << "A truck at 40 km/h jumps by more than a metre.";
	EXPECT_LT(LargestError, 0.4) << "The time that packets need is all that the clock may be wrong by.";
	Server->bShouldTick = Client->bShouldTick = true;
}
