#pragma once

#include "CoreMinimal.h"

/** The models of a wheeled vehicle's parts. They know no world. Lengths are in centimetres, and configured torques in newton-metres. */
namespace Chaos
{
	constexpr float RPMToOmega(float RPM) { return RPM * UE_PI / 30.f; }
	constexpr float OmegaToRPM(float Omega) { return Omega * 30.f / UE_PI; }
	constexpr float CmSToKmH(float Speed) { return Speed * 3600.f / 100000.f; }
	constexpr float KmHToCmS(float Speed) { return Speed * 100000.f / 3600.f; }
	constexpr float TorqueMToCm(float Torque) { return Torque * 10000.f; }

	/** A model that works on a configuration, which must outlive it. */
	template<class ConfigType> class TVehicleSystem
	{
	public:
		explicit TVehicleSystem(const ConfigType* InSetup)
			: SetupPtr(InSetup)
		{}
		const ConfigType& Setup() const { return *SetupPtr; }

	private:
		const ConfigType* SetupPtr;
	};

	struct FSimpleEngineConfig
	{
		TArray<float> TorqueCurve; // Shares of MaxTorque, at equal distances from 0 to MaxRPM.
		float MaxTorque = 0.f;
		uint16 MaxRPM = 0;
		uint16 EngineIdleRPM = 0;
		float EngineRevUpMOI = 1.f;
		float EngineRevDownRate = 0.f; // In RPM per second.
	};

	/** An engine, which either runs free or follows the speed of the wheels. */
	class CHAOSVEHICLES_API FSimpleEngineSim : public TVehicleSystem<FSimpleEngineConfig>
	{
	public:
		using TVehicleSystem::TVehicleSystem;
		virtual ~FSimpleEngineSim() = default;
		virtual void Simulate(float DeltaTime);

		void StartEngine() { EngineStarted = true; }
		void StopEngine() { EngineStarted = false; }
		void SetThrottle(float InThrottle) { ThrottlePosition = FMath::Clamp(InThrottle, 0.f, 1.f); }
		float GetThrottle() const { return ThrottlePosition; }
		/** Lets the engine run free, or couples it to a speed, which is kept between idle and maximum. */
		void SetEngineRPM(bool bFreeRunning, float InEngineRPM);
		float GetEngineRPM() const { return EngineStarted ? CurrentRPM : 0.f; }
		float GetEngineOmega() const { return Omega; }
		float GetEngineRevRate() const { return RevRate; }
		float GetEngineTorque() const { return EngineStarted ? ThrottlePosition * GetTorqueFromRPM(CurrentRPM) : 0.f; }
		/** Returns the torque at full throttle, which is 0 from the maximum RPM on. */
		float GetTorqueFromRPM(float RPM, bool bLimitToIdle = true) const;

	protected:
		bool EngineStarted = true;
		bool FreeRunning = true;
		float ThrottlePosition = 0.f;
		float TargetSpeed = 0.f; // In radians per second, like Omega.
		float Omega = 0.f;
		float CurrentRPM = 0.f;
		float RevRate = 0.f; // The change of Omega per second.
	};

	enum class ETransmissionType : uint8
	{
		Manual,
		Automatic,
	};

	struct FSimpleTransmissionConfig
	{
		TArray<float> ForwardRatios;
		TArray<float> ReverseRatios;
		float FinalDriveRatio = 1.f;
		uint32 ChangeUpRPM = 0;
		uint32 ChangeDownRPM = 0;
		float GearChangeTime = 0.f;
		float TransmissionEfficiency = 1.f;
		ETransmissionType TransmissionType = ETransmissionType::Automatic;
	};

	/** A gearbox. Gear 0 is neutral, and reverse gears are negative. It is in neutral while a timed change runs. */
	class CHAOSVEHICLES_API FSimpleTransmissionSim : public TVehicleSystem<FSimpleTransmissionConfig>
	{
	public:
		using TVehicleSystem::TVehicleSystem;
		virtual ~FSimpleTransmissionSim() = default;
		virtual void SetGear(int32 InGear, bool bImmediate = false);
		/** Shifts automatically if that is allowed, and advances a timed change. */
		virtual void Simulate(float DeltaTime);

		int32 GetCurrentGear() const { return CurrentGear; }
		int32 GetTargetGear() const { return TargetGear; }
		bool IsCurrentlyChangingGear() const { return CurrentGear != TargetGear; }
		void SetEngineRPM(float InRPM) { EngineRPM = InRPM; }
		void SetAllowedToChangeGear(bool bAllowed) { AllowedToChangeGear = bAllowed; }
		/** Returns the ratio with the final drive: negative in reverse, and 0 in neutral. */
		float GetGearRatio(int32 InGear) const;
		float GetTransmissionTorque(float EngineTorque) const { return EngineTorque * GetGearRatio(CurrentGear) * Setup().TransmissionEfficiency; }

	protected:
		void ShiftAutomatically();
		/** Advances a timed change. Returns whether it has ended in this step. */
		bool AdvanceGearChange(float DeltaTime);

		int32 CurrentGear = 0;
		int32 TargetGear = 0;
		float CurrentGearChangeTime = 0.f; // The seconds that are left of a timed change.
		float EngineRPM = 0.f;
		bool AllowedToChangeGear = true;
	};

	struct FSimpleWheelConfig
	{
		float WheelRadius = 30.f;
		float MaxSteeringAngle = 0.f; // In degrees.
		float MaxBrakeTorque = 0.f;
		float HandbrakeTorque = 0.f;
		float TorqueRatio = 0.f; // The wheel's share of the transmission's torque.
		float FrictionMultiplier = 1.f;
		float SideSlipModifier = 1.f; // The share of the sideways grip that is left while the wheel spins or is locked.
		bool SteeringEnabled = false;
		bool BrakeEnabled = false;
		bool HandbrakeEnabled = false;
		bool EngineEnabled = false;
		bool TractionControlEnabled = false;
	};

	/** The state of a wheel. It starts with copies of the values that may be retuned while it runs. */
	class FSimpleWheelSim : public TVehicleSystem<FSimpleWheelConfig>
	{
	public:
		explicit FSimpleWheelSim(const FSimpleWheelConfig* InSetup)
			: TVehicleSystem(InSetup)
			, FrictionMultiplier(InSetup->FrictionMultiplier)
			, SideSlipModifier(InSetup->SideSlipModifier)
			, EngineEnabled(InSetup->EngineEnabled)
			, TractionControlEnabled(InSetup->TractionControlEnabled)
		{}

		float GetEffectiveRadius() const { return Setup().WheelRadius; }
		float GetWheelRPM() const { return OmegaToRPM(Omega); }
		bool InContact() const { return bInContact; }
		void SetDriveTorque(float Torque) { DriveTorque = Torque; }

		float FrictionMultiplier;
		float SideSlipModifier;
		bool EngineEnabled;
		bool TractionControlEnabled;

		bool bInContact = false;
		bool bSpinning = false;
		float Omega = 0.f;
		float SteeringAngle = 0.f;
		float DriveTorque = 0.f; // In centimetre units, like BrakeTorque and Load.
		float BrakeTorque = 0.f;
		float Load = 0.f; // The force with which the wheel presses on the ground.
		float SlipMagnitude = 0.f; // The speed at which the tire slides along its direction.
		float SkidMagnitude = 0.f; // The speed at which it slides sideways.
	};

	struct FSuspensionTrace
	{
		FVector Start;
		FVector End;
	};

	/** A spring with a damper that carries one wheel. */
	struct FSimpleSuspensionSim
	{
		/** Returns the line from the wheel's highest centre to the lowest point that its tire can reach. */
		FSuspensionTrace GetTrace(const FTransform& BodyTransform, float WheelRadius) const
		{
			return { BodyTransform.TransformPosition(RestingPosition + FVector(0, 0, MaxRaise)),
				BodyTransform.TransformPosition(RestingPosition - FVector(0, 0, MaxDrop + WheelRadius)) };
		}
		/** Returns the force for a compression, which counts from the full drop, and for its speed. A spring never pulls. */
		float GetForce(float Compression, float CompressionSpeed) const { return FMath::Max(SpringRate * Compression + Damping * CompressionSpeed, 0.f); }

		FVector RestingPosition = FVector::ZeroVector;
		float MaxRaise = 0.f;
		float MaxDrop = 0.f;
		float SpringRate = 0.f;
		float Damping = 0.f;
	};

	/** The parts of one vehicle. It only refers to its engine and transmission, which the owner must keep alive. */
	class FSimpleWheeledVehicle
	{
	public:
		virtual ~FSimpleWheeledVehicle() = default;

		bool HasEngine() const { return !Engine.IsEmpty(); }
		bool HasTransmission() const { return !Transmission.IsEmpty(); }
		FSimpleEngineSim& GetEngine() const
		{
			check(Engine.Num() == 1);
			return *Engine[0];
		}
		FSimpleTransmissionSim& GetTransmission() const
		{
			check(Transmission.Num() == 1);
			return *Transmission[0];
		}

		TArray<FSimpleEngineSim*> Engine;
		TArray<FSimpleTransmissionSim*> Transmission;
		TArray<FSimpleWheelSim> Wheels;
		TArray<FSimpleSuspensionSim> Suspension;
	};
}
