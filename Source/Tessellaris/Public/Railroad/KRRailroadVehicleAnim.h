#pragma once

#include "Animation/AnimInstance.h"
#include "Animation/AnimInstanceProxy.h"
#include "KRRailroadVehicleAnim.generated.h"

class AKRLocomotive;
class AKRRailroadVehicle;
class UAkAudioEvent;
class UCurveFloat;
class UMaterialInstanceDynamic;
class UParticleSystem;
class UParticleSystemComponent;

/**
 * Turns the state of a railroad vehicle into the values that its animation reads.
 *
 * PreUpdate reads the vehicle and its train, on the game thread. Update works only with the proxy's own values, so it may run on a worker.
 */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FAnimInstanceProxyRailroadVehicle : public FAnimInstanceProxy
{
	GENERATED_BODY()

	void PreUpdate( UAnimInstance* animInstance, float deltaSeconds ) override;
	void Update( float deltaSeconds ) override;

	// What the train does, smoothed: its speed in centimetres per second, and the shares of its forces.
	float mSmoothedSpeed = 0.f;
	float mMaxSpeed = 0.f;
	float mSmoothedTractionPct = 0.f;
	float mSmoothedAirBrakingPct = 0.f;
	float mSmoothedDynamicBrakePct = 0.f;

	// In the space of the mesh.
	FVector mFrontWheelsetDirection = FVector::ZeroVector;
	FVector mBackWheelsetDirection = FVector::ZeroVector;
	FVector mFrontCouplerDirection = FVector::ZeroVector;
	FVector mBackCouplerDirection = FVector::ZeroVector;
	float mFrontCouplerExtension = 0.f;
	float mBackCouplerExtension = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	FRotator mFrontBogieRotation = FRotator::ZeroRotator;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	FRotator mBackBogieRotation = FRotator::ZeroRotator;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	FRotator mWheelRotation = FRotator::ZeroRotator;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	FRotator mFrontConnectorRotation = FRotator::ZeroRotator;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	FVector mFrontConnectorTranslation = FVector::ZeroVector;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	FRotator mBackConnectorRotation = FRotator::ZeroRotator;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	FVector mBackConnectorTranslation = FVector::ZeroVector;

	/** How far the body leans in a curve. */
	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	FRotator mTrackCurvature = FRotator::ZeroRotator;

	/** 1 stands for 30 metres per second. */
	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	float mForwardSpeed = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	float mTractiveForce = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	float mHandBrakeForce = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	float mBrakeForce = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	float mHandBrakeForceSpeed = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	float mHandBrakeGlow = 0.f;

	/** How many sparks the brakes throw. */
	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	float mHandBrakeVfxSpawn = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	float mAGBrakePlayRate = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mIsMoving = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mIsUsingHandBrake = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mIsLocomotive = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mHasPower = false;

	// The conditions of the animation's state machine.

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGThrottleZero = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGThrottlePositive = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGStartToRunningTransition = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGHandBrakeTransition01 = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGHandBrakeTransition02 = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGBrakeForcePositive = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGBrakeToRunningTransition = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGHandBrakeReset01 = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGHandBrakeReset02 = false;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation" )
	bool mAGHandBrakeStop = false;
};

/** The animation of a railroad vehicle's mesh, with the sparks, the steam and the glow of its brakes. Only a significant vehicle gets new effects. */
UCLASS( Transient )
class TESSELLARIS_API UKRRailroadVehicleAnim : public UAnimInstance
{
	GENERATED_BODY()

public:
	// UAnimInstance
	void NativeInitializeAnimation() override;
	void NativeUpdateAnimation( float deltaSeconds ) override;

	UFUNCTION( BlueprintCallable, Category = "Brakes" )
	void SetUsingHandBrake( bool inValue ) { mUsingHandBrake = inValue; }
	/** Applies the brakes, with sparks at their sockets. */
	UFUNCTION( BlueprintCallable, Category = "Brakes" )
	void SetupHandBrakeEffects();
	/** Releases the brakes, with a sound and steam. The sparks die down. */
	UFUNCTION( BlueprintCallable, Category = "Brakes" )
	void RemoveBrakeEffects();
	/** Shows the emergency brake, unless it is shown already. */
	UFUNCTION( BlueprintCallable, Category = "Brakes" )
	void TriggerHandBrakeVfx();
	UFUNCTION( BlueprintCallable, Category = "Brakes" )
	void RemoveHandBrakeEffects();

protected:
	// UAnimInstance. The proxy is a member, so nothing is created or destroyed.
	FAnimInstanceProxy* CreateAnimInstanceProxy() override { return &mProxy; }
	void DestroyAnimInstanceProxy( FAnimInstanceProxy* proxy ) override {}

private:
	friend struct FAnimInstanceProxyRailroadVehicle;

	/** Returns whether the vehicle exists and a player is near. */
	bool IsVehicleSignificant() const;
	UParticleSystemComponent* SpawnEffect( UParticleSystem* effect, FName socket ) const;

	/** Turns the speed times the share of the dynamic brake into the force of the brake animation. */
	UPROPERTY( EditAnywhere, Category = "Brakes" )
	TObjectPtr<UCurveFloat> mBrakeCurve;

	UPROPERTY( Transient )
	TObjectPtr<AKRRailroadVehicle> mVehicle;

	UPROPERTY( Transient )
	TObjectPtr<AKRLocomotive> mLocomotive;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Animation", meta = ( AllowPrivateAccess = "true" ) )
	FAnimInstanceProxyRailroadVehicle mProxy;

	bool mUsingHandBrake = false;

	/** The first material of the mesh, whose parameter BrakeBoost is the glow. */
	UPROPERTY( Transient )
	TObjectPtr<UMaterialInstanceDynamic> mTrainMaterial;

	/** Where sparks, steam and the sound of a release come from. */
	UPROPERTY( EditAnywhere, Category = "Brakes" )
	TArray<FName> mBrakeSocketNames;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UParticleSystemComponent>> mBrakeEffects;

	/** Only its length counts: so many of the brake sockets give off steam. */
	UPROPERTY( EditAnywhere, Category = "Brakes" )
	TArray<FName> mSteamSocketNames;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UParticleSystemComponent>> mSteamEffects;

	UPROPERTY( EditAnywhere, Category = "Brakes" )
	TObjectPtr<UParticleSystem> mBrakeSparkTemplate;

	UPROPERTY( EditAnywhere, Category = "Brakes" )
	TObjectPtr<UParticleSystem> mSteamTemplate;

	UPROPERTY( EditAnywhere, Category = "Brakes" )
	TObjectPtr<UAkAudioEvent> mBrakeSound;

	UPROPERTY( EditAnywhere, Category = "Brakes" )
	TObjectPtr<UParticleSystem> mHandBrakeVfxTemplate;

	UPROPERTY( Transient )
	TObjectPtr<UParticleSystemComponent> mHandBrakeVfxComponent;
};
