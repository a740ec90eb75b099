/*
 * Models an engine and a gearbox that know nothing of each other. The caller gives the engine a
 * target RPM or lets it run free, simulates it, then hands its RPM to the transmission and
 * simulates that.
 */
#include "SimpleVehicle.h"

namespace Chaos
{
	void FSimpleEngineSim::Simulate(float DeltaTime)
	{
		if (!EngineStarted)
		{
			return;
		}
		const float PreviousOmega = Omega;
		if (FreeRunning)
		{
			const float Rise = GetTorqueFromRPM(CurrentRPM) * ThrottlePosition / Setup().EngineRevUpMOI;
			const float Fall = -RPMToOmega(Setup().EngineRevDownRate);
			// The throttle blends between falling and rising revs.
			Omega += DeltaTime * FMath::Lerp(Fall, Rise, ThrottlePosition);
		}
		else
		{
			constexpr float CouplingRate = 4.f;
			// Closes a share of the gap in each step, for example 20% in 0.05 seconds, so a gear
			// change does not make the revs jump.
			Omega += (TargetSpeed - Omega) * CouplingRate * DeltaTime;
		}
		CurrentRPM = OmegaToRPM(Omega);
		if (DeltaTime > 0.f)
		{
			RevRate = (Omega - PreviousOmega) / DeltaTime;
		}
		Omega = FMath::Clamp(Omega, RPMToOmega(Setup().EngineIdleRPM), RPMToOmega(Setup().MaxRPM));
	}

	void FSimpleEngineSim::SetEngineRPM(bool bFreeRunning, float InEngineRPM)
	{
		FreeRunning = bFreeRunning;
		if (!FreeRunning)
		{
			// A standing vehicle in gear still aims for idle speed, not zero.
			TargetSpeed = RPMToOmega(FMath::Clamp<float>(InEngineRPM, Setup().EngineIdleRPM, Setup().MaxRPM));
		}
	}

	float FSimpleEngineSim::GetTorqueFromRPM(float RPM, bool bLimitToIdle) const
	{
		const TArray<float>& Curve = Setup().TorqueCurve;
		if (RPM >= Setup().MaxRPM || Curve.IsEmpty())
		{
			return 0.f;
		}
		// The curve's points are spread evenly from 0 to MaxRPM. With 10 points and a maximum of
		// 4500, 2250 RPM gives 4.5, halfway between points 4 and 5.
		const float Position = FMath::Max<float>(RPM, bLimitToIdle ? Setup().EngineIdleRPM : 0) / Setup().MaxRPM * (Curve.Num() - 1);
		const int32 Index = FMath::Min(static_cast<int32>(Position), Curve.Num() - 1);
		return Setup().MaxTorque * FMath::Lerp(Curve[Index], Curve[FMath::Min(Index + 1, Curve.Num() - 1)], Position - Index);
	}

	void FSimpleTransmissionSim::SetGear(int32 InGear, bool bImmediate)
	{
		TargetGear = FMath::Clamp(InGear, -Setup().ReverseRatios.Num(), Setup().ForwardRatios.Num());
		if (TargetGear == CurrentGear)
		{
			return;
		}
		if (bImmediate || Setup().GearChangeTime == 0.f)
		{
			CurrentGear = TargetGear;
		}
		else
		{
			// The gearbox stays in neutral until AdvanceGearChange has counted the time down.
			CurrentGear = 0;
			CurrentGearChangeTime = Setup().GearChangeTime;
		}
	}

	void FSimpleTransmissionSim::Simulate(float DeltaTime)
	{
		ShiftAutomatically();
		AdvanceGearChange(DeltaTime);
	}

	void FSimpleTransmissionSim::ShiftAutomatically()
	{
		if (Setup().TransmissionType != ETransmissionType::Automatic || IsCurrentlyChangingGear() || !AllowedToChangeGear || CurrentGearChangeTime > 0.f)
		{
			return;
		}
		// Up leads away from neutral, so reverse shifts from -1 to -2. Gear 0 would count as
		// reverse, but ProcessMechanicalSimulation allows no shifts in neutral.
		const int32 Up = CurrentGear > 0 ? 1 : -1;
		if (EngineRPM >= Setup().ChangeUpRPM)
		{
			SetGear(CurrentGear + Up);
		}
		else if (EngineRPM <= Setup().ChangeDownRPM && FMath::Abs(CurrentGear) >= 2)
		{
			SetGear(CurrentGear - Up);
		}
	}

	bool FSimpleTransmissionSim::AdvanceGearChange(float DeltaTime)
	{
		if (!IsCurrentlyChangingGear() && CurrentGearChangeTime <= 0.f)
		{
			return false;
		}
		CurrentGearChangeTime = FMath::Max(CurrentGearChangeTime - DeltaTime, 0.f);
		if (CurrentGearChangeTime > 0.f)
		{
			return false;
		}
		CurrentGear = TargetGear;
		return true;
	}

	float FSimpleTransmissionSim::GetGearRatio(int32 InGear) const
	{
		const TArray<float>& Ratios = InGear > 0 ? Setup().ForwardRatios : Setup().ReverseRatios;
		const int32 Index = FMath::Abs(InGear) - 1;
		// Neutral yields index -1 and thus 0. Reverse gear -1 with ratio 3 and final drive 3
		// yields -9.
		return Ratios.IsValidIndex(Index) ? FMath::Sign(InGear) * Ratios[Index] * Setup().FinalDriveRatio : 0.f;
	}
}
