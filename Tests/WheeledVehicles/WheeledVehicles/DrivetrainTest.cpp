/*
 * Steps a gearbox and an engine by hand, without a world, through tables of cases. FGearbox and
 * FEngine give them small, round settings, so that the expected numbers can be worked out on
 * paper. A case sets the inputs, calls Simulate with a fixed time and compares the gear, the speed
 * and, for requested gears, the events in their order.
 */
#include "WheeledVehicles/KRVehicleDrivetrain.h"

#include <gtest/gtest.h>

namespace
{
	/** A gearbox with five forward gears and one reverse, which writes down its events. */
	struct FGearbox
	{
		explicit FGearbox(float ChangeTime)
		{
			// Sim already has the address of Config when this runs, so it must read the settings
			// through the pointer. The lambdas hold this as well, so a gearbox must not be copied
			// or moved.
			Config = { { 3.f, 2.f, 1.5f, 1.f, 0.8f }, { 3.5f }, 4.f, 4000, 2000, ChangeTime, 0.9f };
			Sim.GearChangedImmediateEvent.AddLambda([this](int32 Gear) { Events += "now" + std::to_string(Gear) + " "; });
			Sim.GearChangeBeginEvent.AddLambda([this](int32 Gear) { Events += "begin" + std::to_string(Gear) + " "; });
			Sim.GearChangeEndEvent.AddLambda([this](int32 Gear) { Events += "end" + std::to_string(Gear) + " "; });
		}

		Chaos::FSimpleTransmissionConfig Config;
		FKRSimpleTransmissionSim Sim{ &Config };
		std::string Events;
	};

	struct FEngine : FKRSimpleEngineSim
	{
		FEngine(const Chaos::FSimpleEngineConfig& Config, float RPM)
			: FKRSimpleEngineSim(&Config)
		{
			IdleBounceRange = FInt32Range(50, 150);
			RevLimiterBounceRange = FInt32Range(100, 250);
			// The speed is kept twice, in RPM and as an angular speed, and both must start out
			// equal.
			Omega = Chaos::RPMToOmega(CurrentRPM = RPM);
		}
	};

	const Chaos::FSimpleEngineConfig FlatEngine = { { 1.f, 1.f }, 100.f, 5000, 1000, 2.f, 600.f };
}

TEST(Transmission, RequestsAreClampedAndRaiseTheEventsOfTheirKind)
{
	const struct
	{
		float ChangeTime;
		int32 Gear;
		bool bImmediate;
		// The gears after 0.4 and after 0.6 seconds. A change that takes 0.5 seconds is still in
		// neutral at the first look and done at the second.
		int32 GearAtOnce, GearLater;
		const char* Events;
	} Cases[] = {
		{ 0.5f, 7, true, 5, 5, "now5 " },
		{ 0.5f, -3, true, -1, -1, "now-1 " },
		{ 0.5f, 3, false, 0, 3, "begin3 end3 " },
		{ 0.f, 3, false, 3, 3, "now3 " },
		{ 0.5f, 2, false, 2, 2, "" },
	};
	for (const auto& Case : Cases)
	{
		FGearbox Box(Case.ChangeTime);
		Box.Sim.SetEngineRPM(3000.f);
		Box.Sim.SetGear(2, true);
		// Getting into second gear raises an event too, which does not belong to the case.
		Box.Events.clear();
		Box.Sim.SetGear(Case.Gear, Case.bImmediate);
		Box.Sim.Simulate(0.4f);
		EXPECT_EQ(Box.Sim.GetCurrentGear(), Case.GearAtOnce);
		EXPECT_EQ(Box.Sim.GetTransmissionTorque(100.f) == 0.f, Case.GearAtOnce == 0);
		Box.Sim.Simulate(0.2f);
		EXPECT_EQ(Box.Sim.GetCurrentGear(), Case.GearLater);
		EXPECT_EQ(Box.Events, Case.Events);
	}
}

TEST(Transmission, ShiftsByTheEngineSpeedOnlyWhileThatIsAllowed)
{
	const struct
	{
		// Shifting starts exactly at the limits, 4000 up and 2000 down, so 3999 changes nothing.
		// First gear does not drop to neutral, fifth has nothing above it, and reverse stays.
		int32 From;
		float RPM;
		bool bAllowed;
		int32 To;
	} Cases[] = { { 2, 4000, true, 3 }, { 2, 3999, true, 2 }, { 2, 2000, true, 1 }, { 1, 900, true, 1 }, { 5, 4500, true, 5 }, { -1, 4500, true, -1 },
		{ 2, 4500, false, 2 } };
	for (const auto& Case : Cases)
	{
		FGearbox Box(0.f);
		Box.Sim.SetGear(Case.From, true);
		Box.Sim.SetEngineRPM(Case.RPM);
		Box.Sim.SetAllowedToChangeGear(Case.bAllowed);
		Box.Sim.Simulate(0.1f);
		EXPECT_EQ(Box.Sim.GetCurrentGear(), Case.To) << Case.From << " at " << Case.RPM;
	}
}

TEST(VehicleEngine, RevsFreelyFollowsTheWheelsAndBouncesOffItsLimits)
{
	const struct
	{
		float RPM, Throttle, WheelRPM; // Without a speed from the wheels, the engine runs free.
		// Full throttle adds 100 / 2 * 0.1 = 5 radians per second, about 47.7 RPM. Without
		// throttle, 600 * 0.1 = 60 RPM are lost: 1010 would fall to 950, below the idle speed of
		// 1000, and bounces to between 1050 and 1150.
		float Lowest, Highest;
		bool bBounces;
	} Cases[] = {
		{ 2000, 1, 0, 2047, 2048, false },
		{ 2000, 0, 0, 1939, 1941, false },
		{ 2000, 0, 3000, 2399, 2401, false },
		{ 1010, 0, 0, 1049.9f, 1150.1f, true },
		{ 4980, 1, 0, 4749.9f, 4900.1f, true },
	};
	for (const auto& Case : Cases)
	{
		FEngine Engine(FlatEngine, Case.RPM);
		Engine.SetThrottle(Case.Throttle);
		Engine.SetEngineRPM(Case.WheelRPM == 0, Case.WheelRPM);
		Engine.Simulate(0.1f);
		EXPECT_GE(Chaos::OmegaToRPM(Engine.GetEngineOmega()), Case.Lowest);
		EXPECT_LE(Chaos::OmegaToRPM(Engine.GetEngineOmega()), Case.Highest);
		EXPECT_EQ(Engine.GetEngineRevRate() == 0.f, Case.bBounces);

		const float Rate = Engine.GetEngineRevRate();
		// A step without time must keep the rate and not divide by zero.
		Engine.Simulate(0.f);
		EXPECT_EQ(Engine.GetEngineRevRate(), Rate);
	}
}
