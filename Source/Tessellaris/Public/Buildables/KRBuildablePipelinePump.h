#pragma once

#include "Buildables/KRBuildablePipelineAttachment.h"
#include "Pipes/KRPipeIndicatorData.h"
#include "KRBuildablePipelinePump.generated.h"

class UAkAudioEvent;
class UAkComponent;

/**
 * Lifts fluid from its input connection onwards, in every factory tick in which it produces, and limits the flow through itself.
 *
 * A pump without head lift and without power consumption is a valve. Flows are in cubic metres per second, head lifts in metres.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipelinePump : public AKRBuildablePipelineAttachment
{
	GENERATED_BODY()

public:
	AKRBuildablePipelinePump();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float dt ) override;

	void Factory_Tick( float dt ) override;
	bool CanProduce_Implementation() const override { return CanRun() && mFluidBox.GetContent_Threadsafe() > 0.f; }
	EProductionStatus GetProductionIndicatorStatus() const override;
	void OnBuildEffectFinished() override;
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void OnFluidDescriptorSet() override;

	/** Returns the limit that applies: the player's, if there is one, and never more than that of the connected pipes. */
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetFlowLimit() const { return mUserFlowLimit >= 0.f ? FMath::Min( mUserFlowLimit, mDefaultFlowLimit ) : mDefaultFlowLimit; }
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetFlowLimitPct() const { return GetFlowLimit() / mDefaultFlowLimit; }
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetUserFlowLimit() const { return mUserFlowLimit; }
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetDefaultFlowLimit() const { return mDefaultFlowLimit; }
	/** Sets the player's limit. A negative rate removes it. */
	UFUNCTION( BlueprintCallable, Category = "Pump" )
	void SetUserFlowLimit( float rate );

	/** Takes the least flow limit of the neighbours that are no pumps or valves, and lowers the player's limit to it for good. */
	void UpdateDefaultFlowLimit();
	void UpdateFlowLimitOnFluidBox() { mFluidBox.FlowLimit = GetFlowLimit(); }

	UFUNCTION( BlueprintCallable, Category = "Pump" )
	void SetMaxHeadLift( float design, float max );
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetMaxHeadLift() const { return mMaxPressure; }
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetDesignHeadLift() const { return mDesignPressure; }

	// The smoothed values. These also work on clients.
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetIndicatorFlowPct() const { return mIndicatorFlowPct; }
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetIndicatorFlow() const { return mIndicatorFlowPct * mDefaultFlowLimit; }
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetIndicatorHeadLiftPct() const { return mIndicatorHeadLiftPct; }
	UFUNCTION( BlueprintPure, Category = "Pump" )
	float GetIndicatorHeadLift() const { return mIndicatorHeadLiftPct * mMaxPressure; }

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Pump" )
	void FluidDescriptorSetNotify( TSubclassOf<UKRItemDescriptor> fluidDesc );
	UFUNCTION( BlueprintImplementableEvent, Category = "Pump" )
	void BuildEffectFinishedEvent();
	UFUNCTION( BlueprintImplementableEvent, Category = "Pump" )
	void OnPumpEngineStarted( float headLiftPct );
	UFUNCTION( BlueprintImplementableEvent, Category = "Pump" )
	void OnPumpEngineUpdated( float headLiftPct );
	UFUNCTION( BlueprintImplementableEvent, Category = "Pump" )
	void OnPumpEngineStopped();

	/** The head that the pump adds. */
	UPROPERTY( EditDefaultsOnly, Category = "Pump" )
	float mMaxPressure = 22.f;

	/** The head lift that players are told. Without one, the network treats the pump as a valve. */
	UPROPERTY( EditDefaultsOnly, Category = "Pump" )
	float mDesignPressure = 20.f;

	/** The limit that the connected pipes set. */
	UPROPERTY( EditDefaultsOnly, SaveGame, Replicated, Category = "Pump" )
	float mDefaultFlowLimit = 10.f;

	/** The limit that a player has set; negative for none. */
	UPROPERTY( EditDefaultsOnly, SaveGame, Replicated, Category = "Pump" )
	float mUserFlowLimit = -1.f;

	/** The flow fraction at or below which a producing pump shows standby. */
	UPROPERTY( EditDefaultsOnly, Category = "Pump" )
	float mMinimumFlowPercentForStandby = 0.05f;

	UPROPERTY( Replicated )
	FQuantizedPumpIndicatorData mIndicatorData;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mPipelinePistonSound;
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mStopPipelinePistonSound;
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mHeadLiftSound;
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mStopHeadLiftSound;
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mPipelineEngineSound;
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mStopPipelineEngineSound;

	/** The seconds between two decisions about the sounds. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	float mUpdateAudioFlowTime = 0.1f;

private:
	// The sounds. All but the last function need the three components.
	void TickSounds( float dt );
	void PlayPipelinePumpSound();
	void StopPipelinePumpSound();
	/** Sends the smoothed flow to the sounds once it has changed by more than a threshold that grows with it. */
	void CheckHeadliftDifferenceSounds();
	void SetHeadliftRTPC( float value );
	/** Starts or stops the sound of a pump that works against a high head. */
	void ResetHeadliftSound();
	void DestroySoundComponents();

	// These components exist only while the pump is significant.
	UPROPERTY()
	TObjectPtr<UAkComponent> mPlayPumpEngineComponent;
	UPROPERTY()
	TObjectPtr<UAkComponent> mPlayHeadLiftComponent;
	UPROPERTY()
	TObjectPtr<UAkComponent> mPlayPipePistonsComponent;

	float mAudioUpdateTimer = 0.f;
	/** The smoothed audio flow that was last sent to the sounds. */
	float mLastHeadLiftRTPC = 0.f;
	float mIndicatorFlowPct = 0.f;
	float mIndicatorHeadLiftPct = 0.f;
	float mTargetAudioFlow = 0.f;
	float mSmoothedAudioFlow = 0.f;
	bool mIsPumpSoundPlaying = false;
	bool mIsHeadLiftSoundPlaying = false;
	bool mIsPumpEngineRunning = false;
};
