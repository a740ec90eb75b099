#pragma once

#include "Buildables/KRBuildablePipeBase.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeIndicatorData.h"
#include "TimerManager.h"
#include "KRBuildablePipeline.generated.h"

class AKRBuildablePipelineFlowIndicator;
class UAkAudioEvent;
class UKRPipelineFlowIndicatorComponent;
class UKRSoundSplineComponent;

/** Maps the display name of a fluid to the state of the audio switch that gives it its sound. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FStringPair
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	FString WwiseSafeName;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	FString ActualName;
};

/** One segment of a fluid pipe. The server simulates its fluid; clients receive its flow and fill as two bytes, for the gauge and the sounds. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipeline : public AKRBuildablePipeBase, public IKRFluidIntegrantInterface
{
	GENERATED_BODY()

public:
	/** The names of the two connection components. */
	static const FName mConnectionName0;
	static const FName mConnectionName1;

	AKRBuildablePipeline();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildable. The gauge is painted, highlighted and dismantled together with the pipe.
	void Factory_Tick( float dt ) override;
	void SetCustomizationData_Native( const FFactoryCustomizationData& customizationData, bool replaceAll = false ) override;
	void ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData ) override;
	void StartIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter, bool isValid ) override;
	void StopIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter ) override;
	void GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const override;
	void PreUpgrade_Implementation() override;
	/** Also hands the whole content over, even if the new pipe is too small for it. */
	void Upgrade_Implementation( AActor* newActor ) override;

	// AKRBuildablePipeBase
	UClass* GetConnectionType_Implementation() override { return StaticClass(); }
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	float GetSignificanceRange() override;

	// IKRFluidIntegrantInterface
	FFluidBox* GetFluidBox() override { return &mFluidBox; }
	TArray<UKRPipeConnectionComponent*> GetPipeConnections() override { return { GetPipeConnection0(), GetPipeConnection1() }; }
	void OnFluidDescriptorSet() override { mCachedFluidDescriptor = GetFluidDescriptor(); }

	UKRPipeConnectionComponent* GetPipeConnection0() const { return mPipeConnections[ 0 ]; }
	UKRPipeConnectionComponent* GetPipeConnection1() const { return mPipeConnections[ 1 ]; }

	UFUNCTION( BlueprintPure, Category = "Pipeline" )
	TSubclassOf<UKRItemDescriptor> GetFluidDescriptor() const;
	/** Returns the largest flow, in cubic metres per second. */
	UFUNCTION( BlueprintPure, Category = "Pipeline" )
	float GetFlowLimit() const { return mFlowLimit; }
	UFUNCTION( BlueprintPure, Category = "Pipeline" )
	float GetMaxContent() const { return mFluidBox.MaxContent; }

	// The flow and the fill as they were last packed. These also work on clients.

	void GetRawValues( float& out_flowPct, float& out_contentPct ) const;
	UFUNCTION( BlueprintPure, Category = "Pipeline" )
	float GetIndicatorFlowPct() const { return mIndicatorData.GetFlowPct(); }
	UFUNCTION( BlueprintPure, Category = "Pipeline" )
	float GetIndicatorContentPct() const { return mIndicatorData.GetContentPct(); }
	UFUNCTION( BlueprintPure, Category = "Pipeline" )
	float GetIndicatorFlow() const { return GetIndicatorFlowPct() * mFlowLimit; }
	UFUNCTION( BlueprintPure, Category = "Pipeline" )
	float GetIndicatorContent() const { return GetIndicatorContentPct() * mFluidBox.MaxContent; }
	/** Moves the caller's pair of shown values towards the packed ones, for a frame of dt seconds. */
	void SmoothValues( float& flowPct, float& contentPct, float dt ) const;

	/** Returns the gauge, or null if the pipe had no room for one. */
	UFUNCTION( BlueprintPure, Category = "Pipeline" )
	AKRBuildablePipelineFlowIndicator* GetFlowIndicator() const { return mFlowIndicator; }
	/** Returns null: the gauge of a pipeline is an actor of its own. */
	UKRPipelineFlowIndicatorComponent* GetFlowIndicatorComponent() const { return nullptr; }
	/** Searches outwards from the middle of the pipe for a straight and unobstructed stretch, and gives the world transform of its centre. */
	bool FindBestInidicatorPlacement( FTransform& out_transform ) const;

	/**
	 * Dismantles the pipeline and returns the two empty pipelines that replace it before and after the offset.
	 * Returns nothing and changes nothing if the offset does not lie between the ends. Server only.
	 */
	static TArray<AKRBuildablePipeline*> Split( AKRBuildablePipeline* pipeline, float offset, bool connectNewPipelines, AActor* instigator );

	/**
	 * Dismantles a chain of pipelines, each of whose end 0 is linked to end 1 of the one before, and returns the pipeline that replaces them and holds all their fluid.
	 * Returns null and changes nothing if they cannot be merged. The instigator is the attachment between them, which is about to be destroyed and is no
	 * obstacle for the new gauge. Server only.
	 */
	static AKRBuildablePipeline* Merge( TArray<AKRBuildablePipeline*> pipelines, AActor* instigator );

	/** Sends the fluid, the fill and the flow to the sound. A timer calls it while the pipe is significant. */
	void UpdateSounds();

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mRadius = 65.f;

	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mFlowLimit = 10.f;

	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	TSubclassOf<AKRBuildablePipelineFlowIndicator> mFlowIndicatorClass;

	/** Only a pipe that is longer than this gets a gauge. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mFlowIndicatorMinimumPipeLength = 0.f;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRBuildablePipelineFlowIndicator> mFlowIndicator;

	/** Created when the pipe first becomes significant. */
	UPROPERTY()
	TObjectPtr<UKRSoundSplineComponent> mSoundSplineComponent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	float mSoundSplineComponentEmitterInterval = 200.f;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mSplineAudioEvent;

	/** mConnection0 and mConnection1, as connectors that carry fluid. */
	TArray<UKRPipeConnectionComponent*, TFixedAllocator<2>> mPipeConnections;

	UPROPERTY( SaveGame )
	FFluidBox mFluidBox;

	UPROPERTY( Replicated )
	FQuantizedPipelineIndicatorData mIndicatorData;

	/** The largest bend under the gauge, in degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mMaxIndicatorTurnAngle = 3.f;

	UPROPERTY()
	TSubclassOf<UKRItemDescriptor> mCachedFluidDescriptor;

	/** The actors that are no obstacle for the gauge, because this pipe replaces them. Emptied when the pipe has begun play. */
	TArray<TWeakObjectPtr<AActor>> mIgnoreActorsForIndicator;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TArray<FStringPair> mFluidNames;

	/** The least change of the flow fraction that is sent to the sound. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	float mLastFlowForSoundUpdateThreshold = 0.f;

	/** The flow fraction above which the pipe rattles. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	float mRattleLimit = 0.5f;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mStartRattleSoundEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mStopRattleSoundEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	float mUpdateSoundsTimerInterval = 0.0625f;

private:
	void JoinPipeNetwork();
	void SetupFluidBox();
	void SpawnFlowIndicator();
	/** Returns the angle in degrees between the pipe's directions at two offsets. */
	float GetBendBetween( float offset0, float offset1 ) const;
	bool IsStretchClear( float startOffset, float endOffset ) const;

	/** Wakes the dormant pipe, a few times a second at most, if clients have not been sent its bytes. Runs on a worker. */
	void WakeIfIndicatorChanged( float dt );

	void UpdateFluidSwitch();

	/** The bytes for which the pipe was last woken, and the seconds since then. */
	FQuantizedPipelineIndicatorData mSentIndicatorData;
	float mTimeSinceIndicatorSent = 0.f;

	// What was last sent to the sound.
	FString mCurrentFluid;
	float mLastContentForSound = 0.f;
	float mLastFlowForSound = 0.f;
	/** The frame times of the sound updates since the flow was last sent. */
	float mLastElapsedTime = 0.f;
	bool mIsRattling = false;

	FTimerHandle mUpdateSoundsHandle;
};
