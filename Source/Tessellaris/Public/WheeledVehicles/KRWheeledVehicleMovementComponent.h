#pragma once

#include "ChaosWheeledVehicleMovementComponent.h"
#include "Math/Range.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "KRWheeledVehicleMovementComponent.generated.h"

class AKRWheeledVehicle;
class UAkAudioEvent;
class UAkComponent;
class UMaterialInterface;
class UParticleSystem;
class UParticleSystemComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FVehicleLandedDelegate );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FVehicleTransmissionEventDelegate, int32, newGear );

/** The friction multiplier of the wheels on some kinds of ground. */
USTRUCT( BlueprintType )
struct FSurfaceForceMultiplierOverride
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Surface" )
	float OverrideForceMultiplier = 0.f;

	UPROPERTY( EditAnywhere, Category = "Surface" )
	TArray<TEnumAsByte<EPhysicalSurface>> Surfaces;
};

/** The tire track on one physical material. */
USTRUCT( BlueprintType )
struct FTireTrackDecalDetails
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Surface" )
	TObjectPtr<UPhysicalMaterial> SurfacePhysicsMaterial;

	UPROPERTY( EditAnywhere, Category = "Surface" )
	TObjectPtr<UMaterialInterface> DecalMaterialOverride;
};

/** What a wheel throws up from one kind of ground. */
USTRUCT( BlueprintType )
struct FSurfaceParticlePair
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Surface" )
	TObjectPtr<UParticleSystem> EmitterTemplate;

	UPROPERTY( EditAnywhere, Category = "Surface" )
	TEnumAsByte<EPhysicalSurface> Surface = SurfaceType_Default;
};

/** The particles at one wheel. */
USTRUCT()
struct FParticleTemplatePair
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UParticleSystem> Template;

	UPROPERTY()
	TObjectPtr<UParticleSystemComponent> Particle;
};

/** The sound of the tires on some kinds of ground. */
USTRUCT( BlueprintType )
struct FWheelSoundSurfacePair
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Surface" )
	TObjectPtr<UAkAudioEvent> PlayEvent;

	UPROPERTY( EditAnywhere, Category = "Surface" )
	TObjectPtr<UAkAudioEvent> StopEvent;

	UPROPERTY( EditAnywhere, Category = "Surface" )
	TArray<TEnumAsByte<EPhysicalSurface>> Surfaces;
};

/**
 * Drives a wheeled vehicle with the game's own drivetrain and gear selection, and retunes its wheels while it has a driver.
 * While the vehicle is significant, it also shows the tire effects and plays the sounds.
 */
UCLASS( ClassGroup=( Physics ), meta=( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRWheeledVehicleMovementComponent : public UChaosWheeledVehicleMovementComponent
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetVehicleMass() const { return Mass; }
	/** These three return the rate-limited inputs that go to physics. Unlike the raw ones, they are known on every machine. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetModifiedSteeringInput() const { return SteeringInput; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetModifiedThrottleInput() const { return ThrottleInput; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetModifiedBrakeInput() const { return BrakeInput; }
	/** Returns whether no wheel touched the ground at the last check. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	bool IsInAir() const { return mLastNumWheelsOnGround == 0; }
	/** Counts the wheels on the ground, and reports a landing. */
	void UpdateAirStatus();

	/** A vehicle with a driver never sleeps, and takes its inputs only on the driver's machine. */
	UFUNCTION( BlueprintCallable, Category = "Vehicle" )
	void SetHasDriver( bool hasDriver, bool isLocalDriver );
	/** Clears the inputs and applies both brakes, on this machine and on the server. */
	void SetClientInputsOnDriverLeave();

	UPROPERTY( BlueprintAssignable, Category = "Vehicle" )
	FVehicleLandedDelegate mOnVehicleLanded;

	/** The three gear events are broadcast at the start of the frame after the change. */
	UPROPERTY( BlueprintAssignable, Category = "Vehicle" )
	FVehicleTransmissionEventDelegate mOnGearChangedImmediate;

	UPROPERTY( BlueprintAssignable, Category = "Vehicle" )
	FVehicleTransmissionEventDelegate mOnGearChangeBegin;

	UPROPERTY( BlueprintAssignable, Category = "Vehicle" )
	FVehicleTransmissionEventDelegate mOnGearChangeEnd;

	// --- Effects and sounds, in KRWheeledVehicleMovementComponent_Effects.cpp ---

	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	UAkComponent* GetEngineAudioComponent() const { return mEngineAudioComponent; }
	/** Returns the material under most wheels. It is known only while the vehicle is significant. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	UPhysicalMaterial* GetPrimarySurfaceMaterial() const { return mPrimarySurfaceMaterial; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	UParticleSystem* GetSurfaceParticleSystem( UPhysicalMaterial* physMat ) const;
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetLargestSkidMagnitude() const;
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetLargestSlipMagnitude() const;
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetLargestTireLoadValue() const;

	/** Builds or tears down the effects and the audio components. */
	void UpdateSignificance( bool isSignificant );
	void ReCreateSoundComponents();
	void DeleteSoundComponents();
	/** Starts or stops the engine as the vehicle's state demands. Does nothing on a client. */
	void HandleEngineSounds( bool hasFuel );
	/** These two set the vehicle's mIsEngineOn, also where no sound plays. The driver's machine tells the server. */
	void PlayStartupEngineAudio();
	void PlayShutDownEngineAudio( bool isOutOfFuel );

protected:
	// UChaosWheeledVehicleMovementComponent
	TUniquePtr<Chaos::FSimpleWheeledVehicle> CreatePhysicsVehicle() override;
	void CreateWheels() override;
	void SetupVehicle( TUniquePtr<Chaos::FSimpleWheeledVehicle>& vehicle ) override;
	void PreTickGT( float deltaTime ) override;
	void UpdateState( float deltaTime ) override;
	void ProcessSleeping( const FControlInputs& controlInputs ) override;

	/** These three may be called inside a physics step. */
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	void OnGearChangedImmediate( int32 newGear );
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	void OnGearChangeBegin( int32 newGear );
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	void OnGearChangeEnd( int32 newGear );

	UFUNCTION( Server, Reliable )
	void Server_PlayStartupEngineAudio();
	UFUNCTION( Server, Reliable )
	void Server_PlayShutDownEngineAudio( bool isOutOfFuel );

	/** The side-slip modifier of the handbrake's wheels while it is held. */
	UPROPERTY( EditDefaultsOnly, Category = "Wheels" )
	float mHandbrakeSideSlipMultiplier = 0.1f;

	/** The first entry that lists a surface applies. */
	UPROPERTY( EditDefaultsOnly, Category = "Wheels" )
	TArray<FSurfaceForceMultiplierOverride> mSurfaceWheelForceMultiplierOverrides;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	float mDistanceBetweenDecals = 15.f;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	float mDecalsLifespan = 5.f;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	TObjectPtr<UMaterialInterface> mDefaultTireTrackDecal;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	TArray<FTireTrackDecalDetails> mTireTrackDecals;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	FVector mDecalSize = FVector::ZeroVector;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	TArray<FSurfaceParticlePair> mVehicleParticleMap;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	FName mSpeedRTPCName = TEXT( "RTPC_Vehicle_Tires_Speed" );

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	FName mSkidRTPCName = TEXT( "RTPC_Vehicle_Tire_Skid" );

	/** The speed in km/h at which both tire parameters reach 100. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	float mTireSoundMaxAtSpeed = 100.f;

	/** Only content reads this and the three crash settings. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Audio" )
	float mTireSkidSoundMaxAtSpeed = 50.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mCrashSoundEvent;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Audio" )
	FName mCrashRTPCName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Audio" )
	float mCrashMaxSpeed = 100.f;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	float mTires3PAttenuationScalingFactor = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TArray<FWheelSoundSurfacePair> mVehicleSoundMap;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mEngineAudioPlayEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mEngineAudioStopEvent;

	/** Played when the engine runs dry or drowns. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mEngineShutdownSoundEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	FName mEngineAudioSocket = TEXT( "exhaustSocket" );

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	FName mEngineRpmRTPC = TEXT( "RTPC_Vehicles_Engine_RPM" );

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	FName mEngineLoadRTPC = TEXT( "RTPC_Vehicle_Load" );

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mTransmissionAudioEventGearChangeBegin;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mTransmissionAudioEventGearChangeEnd;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mTransmissionAudioEventGearChangedImmediate;

	/** The engine copies these four settings when the vehicle is set up. FKRSimpleEngineSim explains them. */
	FInt32Range mIdleBounceRange = FInt32Range( 0, 150 );
	FInt32Range mRevLimiterBounceRange = FInt32Range( 100, 250 );

	UPROPERTY( EditDefaultsOnly, Category = "Engine" )
	float mIdleRevRateBounceFactor = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Engine" )
	float mRevLimiterRevRateBounceFactor = 0.f;

private:
	AKRWheeledVehicle* GetLiveVehicle() const;
	void RetuneWheel( UChaosVehicleWheel& wheel );
	void SelectGear();
	void PostGearEvent( FVehicleTransmissionEventDelegate UKRWheeledVehicleMovementComponent::* event, UAkAudioEvent* sound, int32 newGear );

	void UpdatePrimarySurface();
	void UpdateTireEffects();
	void UpdateWheelParticles( int32 wheelIndex, float strength );
	void DestroyWheelParticles();
	void UpdateTireTrack( int32 wheelIndex );
	void UpdateTireAudio();
	void UpdateEngineAudioParameters() const;
	void UpdateAudioPositions( UAkComponent& audioComponent ) const;
	UAkComponent* CreateAudioComponent( FName socket ) const;
	const FWheelSoundSurfacePair* FindSoundPair( EPhysicalSurface surface ) const;
	void PostEngineSound( UAkAudioEvent* sound ) const;

	UPROPERTY( Transient )
	TObjectPtr<UPhysicalMaterial> mPrimarySurfaceMaterial;

	/** These two maps use only the key 0, since one component sounds from all wheels. */
	UPROPERTY( Transient )
	TMap<int32, TObjectPtr<UAkComponent>> mVehicleWheelAudioComponents;

	UPROPERTY( Transient )
	TMap<int32, FWheelSoundSurfacePair> mActiveWheelSoundPairs;

	UPROPERTY( Transient )
	TObjectPtr<UAkComponent> mEngineAudioComponent;

	/** These three arrays have an entry for each wheel. */
	UPROPERTY( Transient )
	TArray<FParticleTemplatePair> mActiveParticleAndTemplate;

	TArray<FVector> mLastDecalLocations;
	/** The values to which the retuning returns. */
	TArray<Chaos::FSimpleWheelConfig> mBaseWheelConfigs;

	int32 mLastNumWheelsOnGround = 0;
	bool mIsSignificant = false;
	bool mHasDriver = false;
	bool mIsLocalDriver = false;
	float mSavedSleepThreshold = 0.f;
};
