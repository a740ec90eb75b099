#pragma once

#include "AkGameplayTypes.h"
#include "Animation/AnimInstance.h"
#include "Animation/AnimInstanceProxy.h"
#include "KRFAnimInstanceFactory.generated.h"

class UAkComponent;
class UKRAnimNotify_AutoAkEvent;

/**
 * Turns the state of a machine into the values that its animation reads.
 *
 * PreUpdate reads the machine, on the game thread. Update works only with the proxy's own values, so it may run on a worker.
 */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FAnimInstanceProxyFactory : public FAnimInstanceProxy
{
	GENERATED_BODY()

	void Initialize( UAnimInstance* animInstance ) override;
	void PreUpdate( UAnimInstance* animInstance, float deltaSeconds ) override;
	void Update( float deltaSeconds ) override;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mDeltaTime = 0.f;

	/** How far the production cycle has come, from 0 to 1. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mProductionProgress = 0.f;

	/** The seconds of a cycle, at least 0.01. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mProductionCycleTime = 0.f;

	/** With mUseRampUp, how fast the animation plays, from 0 to 1. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mAnimPlayRate = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mRampUpTime = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mTimeNotProducing = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mRampDownTime = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mLastProductionProgress = 0.f;

	// These three are kept while a machine without mUseRampUp is not producing.

	/** How many times faster than authored the animation must play to fit the cycle. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mRecipePlayRate = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mCycleTime = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mDefaultCycleTime = 0.f;

	/** The seconds that have passed of the cycle. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mStartFrame = 0.f;

	/** How much of its power a generator delivers. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mLoadPercentage = 0.f;

	// 1 and 0 for true and false, for blending.

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mIsFuelGeneratorOnlineFloat = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mHasPowerFloat = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float mIsProducingFloat = 0.f;

	/** 0 for a potential below 100 %, 1 for 100 %, 2 above. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	int32 mCurrentPotential = 0;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mHasFuel = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mHasPower = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mIsProducing = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mIsActivated = false;

	/** Whether a new cycle has begun since the last update. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mCycleComplete = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mUseRampUp = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mIsGenerator = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mIsFuelGeneratorOnline = false;

	/** Whether the machine has stopped and the animation has come to rest. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool mIsShutDown = false;
};

/** A sound that a notify of an animation has started. */
USTRUCT()
struct FPlayingAudioEventInfo
{
	GENERATED_BODY()

	/** 0 while the sound is stopped together with its machine. */
	int32 PlayingID = 0;

	/** The world time at which the sound has started, in seconds. If it was resumed, the time that it had played before is subtracted. */
	float StartTime = 0.f;

	UPROPERTY()
	TObjectPtr<UAkComponent> Component;

	/** The world time at which the sound was stopped together with its machine. */
	float StopTime = 0.f;

	bool IsStopped() const { return PlayingID == 0; }
};

/** Animates a factory machine, and knows the sounds that its animation plays. */
UCLASS()
class TESSELLARIS_API UKRFAnimInstanceFactory : public UAnimInstance
{
	GENERATED_BODY()

public:
	void NativeUninitializeAnimation() override;
	void NativeUpdateAnimation( float deltaSeconds ) override;

	/**
	 * Pauses or resumes the animation of a machine's mesh. Its sounds stop with it, and go on from where they were.
	 * Any other kind of animation instance has no sounds that could go on.
	 */
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	static void EnableAnimationState( USkeletalMeshComponent* meshComponent, bool newState );

	/** Tells the sounds of the machine how fast it works, every mSoundSpeedRTPCInterval seconds while it produces near a player. forceUpdate does it now. */
	UFUNCTION( BlueprintCallable, Category = "Sound" )
	void UpdateSoundRTPC( float DeltaSeconds, bool forceUpdate );

	/** Remembers the sound that a notify has started, in place of its earlier one. */
	void RegisterPlayingAudioEvent( UKRAnimNotify_AutoAkEvent* notify, const FPlayingAudioEventInfo& info );

	/** Forgets a sound that has ended. */
	UFUNCTION()
	void AudioEventCallback( EAkCallbackType cbType, UAkCallbackInfo* cbInfo );

	const TMap<TObjectPtr<UKRAnimNotify_AutoAkEvent>, FPlayingAudioEventInfo>& GetPlayingAudioEvents() const { return mPlayingAudioEvents; }
	const FAnimInstanceProxyFactory& GetProxy() const { return mProxy; }

protected:
	// The proxy is a member, so nothing is created or destroyed.
	FAnimInstanceProxy* CreateAnimInstanceProxy() override { return &mProxy; }
	void DestroyAnimInstanceProxy( FAnimInstanceProxy* proxy ) override {}

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	FAnimInstanceProxyFactory mProxy;

	/** Whether the animation gets faster and slower by itself, instead of following the production cycle. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	bool mUseRampUp = false;

	/** The seconds from standstill to full speed, and back. With 0, the speed changes at once. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mRampUpTime = 2.f;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mRampDownTime = 2.f;

	/** The seconds of the cycle that the animation was made for. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mDefaultCycleTime = 12.f;

	/** The parameter that tells the sounds how fast the machine works; none to tell them nothing. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	FName mSoundSpeedRTPC;

	UPROPERTY( EditAnywhere, Category = "Sound" )
	float mSoundSpeedRTPCInterval = 0.5f;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	bool mIsGenerator = false;

	/** The parameter's value for a machine that stands still. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	float mSoundSpeedRTPCMinValue = 25.f;

	/** The parameter's value for a machine that works at least twice as fast as its animation was made for. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	float mSoundSpeedRTPCMaxValue = 400.f;

private:
	friend struct FAnimInstanceProxyFactory;

	void StopSounds();
	void ResumeSounds( USkeletalMeshComponent& mesh );

	/** The seconds since the last update of the parameter. */
	float mSoundSpeedAccumulator = 0.f;
	float mRTPCValue = 0.f;

	UPROPERTY( Transient )
	TMap<TObjectPtr<UKRAnimNotify_AutoAkEvent>, FPlayingAudioEventInfo> mPlayingAudioEvents;
};
