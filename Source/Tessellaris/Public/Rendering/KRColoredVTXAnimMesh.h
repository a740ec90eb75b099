#pragma once

#include "Engine/TimerHandle.h"
#include "Factory/KRProductionStatus.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRColoredVTXAnimMesh.generated.h"

class UAkComponent;
class UAnimationAsset;
class UKRAnimationTimeLineObject;
class UParticleSystemComponent;
class USkeletalMesh;
class USkeletalMeshComponent;

/** What a machine's material plays. The material reads the number. */
UENUM( BlueprintType )
enum class EVTXAnimState : uint8
{
	Production,
	Startup,
	Shutdown,
	Stopped,
};

/**
 * The mesh of a machine that its material moves. It turns the machine's production status and potential into custom primitive data, which the material
 * reads: the animation, the time at which it began, and a speed.
 *
 * Its machine must report each change, and the first values. The mesh is drawn by itself, because each machine is at another time of its animation.
 */
UCLASS( Abstract )
class TESSELLARIS_API UKRColoredVTXAnimMeshInterface : public UKRColoredInstanceMeshProxy
{
	GENERATED_BODY()

public:
	UKRColoredVTXAnimMeshInterface();

	void BeginPlay() override;

	/** Plays the animation for a new production status of the machine. */
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	void OnProductionStateChanged( EProductionStatus newStatus );
	/** Shows whether the machine is underclocked, normal or overclocked. */
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	void OnCurrentPotentialChanged( float potential );

	/** Writes the time at which the animation began. The second argument has no meaning. */
	void UpdateTimeOffset( float timeOffset, float );
	void UpdateAnimationState( EVTXAnimState state );

	// Write the length of an animation for the material.
	void SetStartAnimationDuration( float duration );
	void SetStopAnimationDuration( float duration );
	void SetProductionAnimationDuration( float duration );

	/** Called with true when the mesh of a building begins play. Subclasses may listen to the building from then on. */
	virtual void SetupDelegates( bool isSetup ) {}
	/** Lets the animation begin now. */
	virtual void SetupDefaultPrimitiveValues();

	EVTXAnimState GetAnimationState() const { return mCurrentAnimState; }

protected:
	virtual bool ShouldPlayStartAnimation( EProductionStatus newStatus, EProductionStatus oldStatus ) const;
	virtual bool ShouldPlayEndAnimation( EProductionStatus newStatus, EProductionStatus oldStatus ) const;
	virtual bool ShouldIdle( EProductionStatus newStatus, EProductionStatus oldStatus ) const;

	// Start an animation at a world time.
	virtual void BeginStartAnimation( float time );
	virtual void BeginStopAnimation( float time );
	virtual void StartProductionAnimation( float time );
	virtual void StopAnimation( float time );

	virtual void UpdateState( EProductionStatus newStatus ) { mCurrentProductionStatus = newStatus; }

	/** Returns the world time in seconds. */
	float GetNow() const;
	/** Tells the material which animation it plays, and since when. */
	void WriteAnimation( EVTXAnimState state, float time );

public:
	UPROPERTY( EditAnywhere, Category = "Animation" )
	bool bHasStartupAnimation = false;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	bool bHasEndAnimation = false;

	// The lengths of the animations, in seconds.

	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mDefaultProductionAnimDuration = 1.f;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mDefaultStartupAnimDuration = 0.f;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mDefaultStopAnimDuration = 0.f;

	// Where the material reads its values: indices of the custom primitive data.

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mTimeOffsetPrimitiveID = 0;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mProductionStateID = 0;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mCurrentPotentialID = 0;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mProductionAnimationDurationID = 0;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mStartAnimationDurationID = 0;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mStopAnimationDurationID = 0;

protected:
	EVTXAnimState mCurrentAnimState = EVTXAnimState::Production;
	EProductionStatus mCurrentProductionStatus = EProductionStatus::IS_NONE;
	float mLastStateChangeTime = 0.f;
};

/** A machine's mesh that only its material animates. */
UCLASS( meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRColoredVTXAnimMeshSimple : public UKRColoredVTXAnimMeshInterface
{
	GENERATED_BODY()
};

/**
 * A machine's mesh with start and stop animations for players nearby, sounds and particles along its animations, and cables that a skeleton moves.
 *
 * Effects and cables exist only while the mesh is significant. UVTXAnimManager plays the effects. Without an end animation, a machine that stops freezes in
 * its pose and later goes on from there.
 */
UCLASS( meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRColoredVTXAnimMesh : public UKRColoredVTXAnimMeshInterface, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	UKRColoredVTXAnimMesh();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSignificanceInterface
	float GetSignificanceRange() override { return mSignificanceRange; }
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;

	/** Fires the effects that are due at this world time, deltaTime after the last update, for a view at this distance. */
	void UpdateEffectTimeline( float deltaTime, float distance, float worldTime );
	virtual bool ShouldFireEffects() const { return mCurrentAnimState != EVTXAnimState::Stopped; }
	/** Ends the particle effects and sounds of the timelines. */
	void StopEffects();

	/** Creates the cables, if the mesh has any. */
	virtual void SpawnAndSetupWireMesh();
	virtual bool HasWireMesh() const;
	void CleanupWireMesh();
	USkeletalMeshComponent* GetWireMeshComponent() const { return mSpawnedWireMeshComponent; }

protected:
	void BeginStartAnimation( float time ) override;
	void BeginStopAnimation( float time ) override;
	void StartProductionAnimation( float time ) override;
	void StopAnimation( float time ) override;

private:
	UFUNCTION()
	void OnStartAnimationFinished() { StartProductionAnimation( GetNow() ); }
	UFUNCTION()
	void OnShutdownAnimationFinished() { StopAnimation( GetNow() ); }

	/** Returns whether the first player is near enough to see the machine start and stop. */
	bool IsPlayerNear() const;
	/** Plays a start or stop animation, and calls a function at its end. */
	void PlayTransition( EVTXAnimState state, float time, int32 sequence, float duration, void ( UKRColoredVTXAnimMesh::*onEnd )() );
	void CancelTransition();
	/** Changes the sequence, and ends the effects of the old one that last for a stretch. */
	void SetSequence( int32 sequence );
	const UKRAnimationTimeLineObject* GetTimeline() const;
	/** Returns the length of the current sequence in seconds, or 0 if it has none. */
	float GetSequenceLength() const;
	/** Returns how far the current sequence is at a world time, in seconds. */
	float GetSequenceTime( float worldTime ) const;
	void PlayWireMesh();

public:
	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 5000.f;

	/** The distance up to which the cables are drawn. */
	UPROPERTY( EditAnywhere, Category = "Wires" )
	float mMaxDrawRangeCable = 0.f;

	UPROPERTY( EditAnywhere, Category = "Wires" )
	TObjectPtr<USkeletalMesh> mWireMesh;

	/** The animation of the cables. */
	UPROPERTY( EditAnywhere, Category = "Wires" )
	TObjectPtr<UAnimationAsset> mAnimationAsset;

	/** The effects of each sequence. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	TArray<TObjectPtr<UKRAnimationTimeLineObject>> mAnimationTimelineDataCDO;

	// The sequences of the animations: indices of mAnimationTimelineDataCDO and SequenceLengths.

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mProductionSequenceID = 0;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mStartupSequenceID = 1;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	int32 mShutdownSequenceID = 1;

	/** The length of each sequence, in seconds. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	TArray<float> SequenceLengths;

	/** The distance up to which a player sees the machine start and stop. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mMinimumRangeForStartupAnimation = 20000.f;

	/** The seconds by which the cables are behind the material. */
	UPROPERTY( EditAnywhere, Category = "Wires" )
	float mWireMeshTimeAdjustment = 0.f;

	// What the entries of the timelines have created, by their names. A component may be destroyed already.

	UPROPERTY( Transient )
	TMap<FName, TObjectPtr<UAkComponent>> mSpawnedAkSoundComponents;

	UPROPERTY( Transient )
	TMap<FName, TObjectPtr<UParticleSystemComponent>> mSpawnedParticleEffects;

	/** The seconds since the last update of the timeline, and those that UVTXAnimManager has carried over from the updates before. */
	float mEffectTimeAccumulator = 0.f;

private:
	/** The sequence that is played; -1 while the machine stands still. */
	int32 mCurrentSequence = INDEX_NONE;

	bool mIsSignificant = false;

	/** Whether the material holds a pose. The time offset is then the time in the animation at which it was frozen. */
	bool mAnimationFrozen = false;

	/** The world time at which the current sequence began. After a freeze it is set so that production goes on from the frozen pose. */
	float mProductionStartTime = 0.f;

	/** The world time of the last update of the timeline. */
	float mLastEffectUpdateTime = 0.f;

	UPROPERTY( Transient )
	TObjectPtr<USkeletalMeshComponent> mSpawnedWireMeshComponent;

	FTimerHandle mAnimationTimerHandle;
};
