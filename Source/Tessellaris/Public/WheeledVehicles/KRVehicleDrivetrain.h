#pragma once

#include "ChaosWheeledVehicleSimulation.h"
#include "Math/Range.h"

/** An engine whose speed bounces off idle and off the rev limiter. Both ranges must be closed before the first step. */
class TESSELLARIS_API FKRSimpleEngineSim : public Chaos::FSimpleEngineSim
{
public:
	using FSimpleEngineSim::FSimpleEngineSim;

	/** The speed bounces at either end of its range, which CurrentRPM shows after the next step. Draws random numbers, so game thread only. */
	void Simulate( float deltaTime ) override;

	/** How many RPM above idle, and below the maximum, a bounce lands. Both bounds are included, whatever their kind. */
	FInt32Range IdleBounceRange = FInt32Range::All();
	FInt32Range RevLimiterBounceRange = FInt32Range::All();
	/** The factors on the rate of change at a bounce. */
	float IdleRevRateBounceFactor = 0.f;
	float RevLimiterRevRateBounceFactor = 0.f;
};

/** A transmission that reports its gear changes. Each event carries the new gear. */
class TESSELLARIS_API FKRSimpleTransmissionSim : public Chaos::FSimpleTransmissionSim
{
public:
	using FSimpleTransmissionSim::FSimpleTransmissionSim;

	void SetGear( int32 gear, bool immediate = false ) override;
	void Simulate( float deltaTime ) override;

	DECLARE_MULTICAST_DELEGATE_OneParam( FGearEvent, int32 );
	FGearEvent GearChangedImmediateEvent;
	FGearEvent GearChangeBeginEvent;
	FGearEvent GearChangeEndEvent;
};

/** A physics vehicle that owns its engine and its transmission. */
class TESSELLARIS_API FKRSimpleWheeledVehicle : public Chaos::FSimpleWheeledVehicle
{
public:
	FKRSimpleWheeledVehicle() = default;
	FKRSimpleWheeledVehicle( const FKRSimpleWheeledVehicle& ) = delete;
	FKRSimpleWheeledVehicle& operator=( const FKRSimpleWheeledVehicle& ) = delete;
	~FKRSimpleWheeledVehicle() override;
};

/** Replaces the suspension traces and the drivetrain of the plugin's step. */
class TESSELLARIS_API UKRWheeledVehicleSimulation : public UChaosWheeledVehicleSimulation
{
protected:
	void PerformSuspensionTraces( const TArray<Chaos::FSuspensionTrace>& suspensionTrace, FCollisionQueryParams& traceParams,
		FCollisionResponseContainer& collisionResponse, TArray<FWheelTraceParams>& wheelTraceParams ) override;
	void ProcessMechanicalSimulation( float deltaTime ) override;

private:
	/** Returns the average over the driven wheels on the ground, or 0 without any. */
	float GetDrivenWheelRPM() const;
};
