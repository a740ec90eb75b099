#pragma once

#include "Engine/TimerHandle.h"
#include "Factory/KRProductionStatus.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRVertexAnimatedMeshComponent.generated.h"

class UAkComponent;
class UAnimationAsset;
class UKRNotifyBase;
class UMaterialInterface;
class UParticleSystemComponent;
class USkeletalMesh;
class USkeletalMeshComponent;

/** What the animation of a machine shows. */
UENUM( BlueprintType )
enum class EVTXAnimProductionStatus : uint8
{
	IS_UNKNOWN,
	IS_WINDINGUP,
	IS_PRODUCING,
	IS_WINDINGDOWN,
	IS_IDLE,
};

/** The bands of a machine's potential, each of which has an animation speed. */
enum class EVTXAnimOverclockState : uint8
{
	IS_NORMAL,
	IS_OVERCLOCKED,
	IS_UNDERCLOCKED,
};

/** One animation of a state. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FVTXAnimationStateEntry
{
	GENERATED_BODY()

	/** Entry 1 and above of IS_PRODUCING are variations, which can be chosen if this is greater than a random number from 0 to 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	float chance = 0.f;

	/** The seconds of one run at speed 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	float AnimationLength = 0.f;

	/** The material that plays the animation. It is put into slot 0. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UMaterialInterface> AnimationMaterialInstance;

	/** The effects along the animation. All meshes of the class share these objects. */
	UPROPERTY( VisibleDefaultsOnly, Category = "Animation" )
	TArray<TObjectPtr<UKRNotifyBase>> mNotifiesCDO;
};

/** The animations of one state. Entry 0 is the one that plays by default. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FVTXAnimationStates
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TArray<FVTXAnimationStateEntry> mStateEntries;
};

/**
 * The mesh of a machine whose materials animate it: while the machine works, the mesh winds up, produces, winds down and rests.
 *
 * A material moves the vertices by itself, from a start time and a speed that the component writes to its custom primitive data. So the component does
 * not tick: it changes the material with the machine's state, and timers end what does not loop. Near a player it also has a wire mesh, and
 * UVertexAnimationNotifySubsystem fires the effects of the playing animation.
 *
 * The building that owns the component must report its production status and its potential, also the first values, and must register the component with
 * UKRBlueprintFunctionLibrary::AddStaticSignificance. All times are world seconds as floats, like in the materials. Game thread only.
 */
UCLASS( meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRVertexAnimatedMeshComponent : public UKRColoredInstanceMeshProxy, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	UKRVertexAnimatedMeshComponent();

	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	/** Returns whether the building should register the component with the significance manager. */
	virtual bool ShouldAddToSignificanceManager() const { return mSignificanceRange > 0.f; }

	// --- What the building reports ---

	UFUNCTION()
	void OnProductionStatusChanged( EProductionStatus NewState );
	UFUNCTION()
	void OnBuildingCurrentPotentialChanged( float NewPotential );

	/** May start a variation of the producing animation when the running loop ends. Does nothing for a mesh that nobody has seen for a while. */
	void RandomizeAnimation();

	/** Fires and ends the effects that lie between two phases of the playing animation. viewDistance is the distance of the player's view. */
	void UpdateEffectTimeline( float previousTime, float viewDistance, float worldTime );

	EVTXAnimProductionStatus GetAnimationState() const { return mCurrentAnimationState; }
	/** Returns which entry of its state is playing. */
	int32 GetAnimationEntryIndex() const { return mCurrentStateEntryIndex; }
	float GetAnimationSpeed() const { return mCurrentAnimationSpeed; }
	/** Returns how far the playing animation has come at a world time, in seconds at speed 1. Returns 0 for an animation without a length. */
	float GetLoopPhase( float worldTime ) const;

	/** With 0 or less, the component stays out of the significance manager. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	float mSignificanceRange = 6000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TMap<EVTXAnimProductionStatus, FVTXAnimationStates> mAnimationStateData;

	/** The cables of the machine, which are shown near a player; none for no cables. */
	UPROPERTY( EditDefaultsOnly, Category = "Wire" )
	TObjectPtr<USkeletalMesh> mWireMesh;

	/** The loop that the cables play. */
	UPROPERTY( EditDefaultsOnly, Category = "Wire" )
	TObjectPtr<UAnimationAsset> mAnimationAsset;

	UPROPERTY( EditDefaultsOnly, Category = "Wire" )
	float mMaxDrawRangeCable = 5000.f;

	/** The seconds by which the cables are ahead of the material. */
	UPROPERTY( EditDefaultsOnly, Category = "Wire" )
	float mWireMeshTimeAdjustment = 0.f;

	// The custom primitive data that the materials read. A negative index writes nothing.

	/** Receives the start time of the animation or, while that is frozen, its phase. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	int8 TimePrimitiveDataBindID = -1;

	/** Receives the speed of the animation, which is 0 while that is frozen. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	int8 TimeSpeedPrimitiveDataBindID = -1;

	/** Nothing reads this: a wind always starts at its beginning. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	uint8 bAllowWindUpDownInterpolation : 1 = false;

	// Nothing reads these two: the speeds of the potential's bands are fixed.

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	float mOverClockedAnimationSpeed = 2.f;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	float mUnderClockedAnimationSpeed = 0.5f;

	/** Whether the cables are simulated. */
	UPROPERTY( EditDefaultsOnly, Category = "Wire" )
	uint8 bNeedsSimulationForWires : 1 = false;

	// Nothing reads these three: mAnimationStateData and mWireMesh say what there is.

	UPROPERTY()
	uint8 bHasWindDownSequence : 1 = false;

	UPROPERTY()
	uint8 bHasWindUpSequence : 1 = false;

	UPROPERTY()
	uint8 bHasWire : 1 = false;

	/** Whether variations of the producing animation are played. */
	UPROPERTY( VisibleDefaultsOnly, Category = "Animation" )
	uint8 bHasProducingAnimationVariations : 1 = false;

	// What the effects have created for this mesh, by the name of the notify. An entry can be null or destroyed.

	UPROPERTY()
	TMap<FName, TObjectPtr<UAkComponent>> mSpawnedAkSoundComponents;

	UPROPERTY()
	TMap<FName, TObjectPtr<UParticleSystemComponent>> mSpawnedParticleEffects;

protected:
	// --- The states, in KRVertexAnimatedMeshComponent_States.cpp ---

	/** Leads the animation to a state. Only IS_PRODUCING and IS_IDLE can always be asked for: the winds are on the way to them. */
	virtual void OnUpdateState( EVTXAnimProductionStatus newState );

	// These play an animation, and leave the current state to the caller. Without the animation's entry, they change no material.

	/** Plays an entry of IS_PRODUCING, from its beginning or from the phase at which the animation was frozen. */
	virtual void StartProducing( bool bResumeFromFrozenTime, int32 entryIndex );
	virtual void StartWindup();
	virtual void StartWindDown();
	virtual void StartIdle();
	/** Holds the animation at its phase or, in the state IS_UNKNOWN, at its beginning. Ends its effects if a player is near. */
	virtual void FreezeAnimation( float animationLength );

	/** Creates the cables and puts them at the phase of the material. */
	virtual void SetupWireMesh();
	virtual void KillWireMesh();

	// The ends of timers.

	UFUNCTION()
	void StartRandomizedProductionAnimation();
	UFUNCTION()
	void UpdateStateToProducing();
	UFUNCTION()
	void UpdateStateToIdle();
	UFUNCTION()
	void DelayedOverclockingChanged();

	/**
	 * Takes the speed of a band of potentials. A mesh that somebody may see gets it when the running loop ends, and any other one at once.
	 *
	 * @param bForceDeferredChange waits for the end of the loop even if the mesh was not rendered lately.
	 */
	void OnOverclockingChanged( EVTXAnimOverclockState newOverclockState, bool bForceDeferredChange );

	/** Makes the length of an entry the current one, and returns the entry's material as the only element. Without the entry, both are empty. */
	TArray<UMaterialInterface*> GetMaterialsFromState( EVTXAnimProductionStatus state, int32 index );
	/** Puts the first material into slot 0. Does nothing without one. */
	void UpdateMaterial( TArray<UMaterialInterface*> materials );

private:
	friend class UVertexAnimationNotifySubsystem;
	using FTimerEnd = void ( UKRVertexAnimatedMeshComponent::* )();

	bool HasAnimation( EVTXAnimProductionStatus state ) const { return mAnimationStateData.Contains( state ); }
	/** Returns null if the state has no such entry. */
	const FVTXAnimationStateEntry* FindEntry( EVTXAnimProductionStatus state, int32 index ) const;
	float GetNow() const;
	bool WasSeenWithin( float seconds ) const;
	float GetSecondsToLoopEnd() const;
	void WriteAnimationData( float time, float speed );

	void GoToProducing();
	void GoToIdle();
	void StartWind( EVTXAnimProductionStatus wind, FTimerEnd onEnd );
	/** Forgets the end of a wind, and a variation that waits or plays. */
	void CancelAnimationTimers();
	/** Takes a speed that waits for the end of the loop, because another animation takes its place. */
	void TakePendingSpeed();

	/** Ends the effects that last for a stretch of an animation, because another one takes its place. */
	void EndLastingEffects();
	/** Destroys everything that the effects have recorded. */
	void DestroySpawnedEffects();
	void SetWirePaused( bool isPaused );

	int8 mCurrentStateEntryIndex = 0;
	uint8 bIsInAnimationRandomizationList : 1 = false;

	/** Whether a player is near. */
	UPROPERTY()
	uint8 bIsSignificant : 1 = false;

	UPROPERTY( VisibleInstanceOnly, Transient, Category = "Wire" )
	TObjectPtr<USkeletalMeshComponent> mSpawnedWireMeshComponent;

	EVTXAnimProductionStatus mCurrentAnimationState = EVTXAnimProductionStatus::IS_UNKNOWN;
	/** The variation that was chosen last. */
	int32 mRandomizedAnimationIndex = INDEX_NONE;
	/** The phase at which the animation was frozen last. */
	float mFrozenAnimationTime = 0.f;
	/** The time from which the phase of the playing animation is counted. */
	float mAnimationStartTime = 0.f;
	float mCurrentAnimationLength = 0.f;

	// These belong to the notify subsystem.
	float mTimeSinceNotifyUpdate = 0.f;
	float mLastNotifyAnimationTime = 0.f;
	float mRandomizationStartTime = -1.f;

	float mCurrentAnimationSpeed = 1.f;
	/** The speed that the potential asks for. It may wait for the end of the loop. */
	float mPendingAnimationSpeed = 1.f;
	float mCurrentPotential = 1.f;

	/** Ends a wind or a variation. */
	FTimerHandle mStateTransitionTimerHandle;
	FTimerHandle mDelayedOverclockingTimerHandle;
	/** Starts a variation. */
	FTimerHandle mRandomizedAnimationTimerHandle;
};
