#pragma once

#include "Animation/AnimMontage.h"
#include "Animation/AnimNode_StateMachine.h"
#include "UObject/ScriptDelegates.h"
#include "AnimInstance.generated.h"

class AActor;
class APawn;
struct FAnimInstanceProxy;
class USkeletalMeshComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FOnMontageStartedMCDelegate, UAnimMontage*, Montage);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FOnMontageBlendingOutStartedMCDelegate, UAnimMontage*, Montage, bool, bInterrupted);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FOnMontageEndedMCDelegate, UAnimMontage*, Montage, bool, bInterrupted);

/** What Montage_Play returns. */
UENUM(BlueprintType)
enum class EMontagePlayReturnType : uint8
{
	MontageLength, // The length of the montage at a play rate of 1.
	Duration, // The length of the montage at the rate at which it is played.
};

/**
 * Animates the skeletal mesh component that is its outer. It is updated in that component's tick, also on a dedicated server.
 *
 * Every montage that is played reports the start of its blend-out once and its end once. Notifies and listeners may start and stop montages.
 */
UCLASS(transient, Blueprintable, BlueprintType)
class ENGINE_API UAnimInstance : public UObject
{
	GENERATED_BODY()

public:
	USkeletalMeshComponent* GetOwningComponent() const;
	AActor* GetOwningActor() const;
	APawn* TryGetPawnOwner() const;
	virtual UWorld* GetWorld() const override;

	// --- Lifecycle, driven by the component ---

	void InitializeAnimation();
	/** Interrupts and ends all montages. */
	void UninitializeAnimation();
	/** Whether an update computes the pose on a worker or at once. Without poses, all three do the same. */
	enum class EUpdateAnimationFlag : uint8
	{
		ForceParallelUpdate,
		ForceImmediateUpdate,
		Default,
	};
	/** Advances the montages and updates the proxy. Then calls NativeUpdateAnimation and BlueprintUpdateAnimation. */
	void UpdateAnimation(float DeltaSeconds, bool bNeedsValidRootMotion, EUpdateAnimationFlag UpdateFlag = EUpdateAnimationFlag::Default);
	void UpdateMontage(float DeltaSeconds);

	virtual void NativeInitializeAnimation() {}
	virtual void NativeBeginPlay() {}
	virtual void NativeUpdateAnimation(float DeltaSeconds) {}
	virtual void NativeUninitializeAnimation() {}

	UFUNCTION(BlueprintImplementableEvent)
	void BlueprintInitializeAnimation();
	UFUNCTION(BlueprintImplementableEvent)
	void BlueprintUpdateAnimation(float DeltaTimeX);

	// --- Montages. Where a function takes an optional montage, null stands for all active ones ---

	/** Starts a montage. Returns 0 and plays nothing without a montage, for one without length, and for a rate that is not above 0. */
	float Montage_Play(UAnimMontage* MontageToPlay, float InPlayRate = 1.f, EMontagePlayReturnType ReturnValueType = EMontagePlayReturnType::MontageLength,
		float InTimeToStartMontageAt = 0.f, bool bStopAllMontages = true);
	/** Interrupts a montage. It triggers no more notifies, and ends in the first update after the blend-out time. */
	void Montage_Stop(float InBlendOutTime, const UAnimMontage* Montage = nullptr);
	void StopAllMontages(float BlendOut) { Montage_Stop(BlendOut); }
	/** Changes the rate of a montage. A rate of 0 holds it at its position. */
	void Montage_SetPlayRate(const UAnimMontage* Montage, float NewPlayRate = 1.f);
	void Montage_SetBlendingOutDelegate(FOnMontageBlendingOutStarted& InOnMontageBlendingOut, UAnimMontage* Montage = nullptr);
	void Montage_SetEndDelegate(FOnMontageEnded& InOnMontageEnded, UAnimMontage* Montage = nullptr);

	/** Returns false once the montage blends out. */
	bool Montage_IsPlaying(const UAnimMontage* Montage) const { return GetActiveInstanceForMontage(Montage) != nullptr; }
	/** Returns 0 for a montage that is not active. */
	float Montage_GetPosition(const UAnimMontage* Montage) const;
	/** Returns whether any montage has not ended yet, including those that blend out. */
	bool IsAnyMontagePlaying() const { return !MontageInstances.IsEmpty(); }
	/** Returns the active montage that was started last, or null. */
	UAnimMontage* GetCurrentActiveMontage() const;
	/** Returns the latest active playback of a montage, or null. The pointer is valid until a montage starts or ends. */
	const FAnimMontageInstance* GetActiveInstanceForMontage(const UAnimMontage* Montage) const;
	/** Returns a playback that has not ended yet, or null. The pointer is valid until a montage starts or ends. */
	FAnimMontageInstance* GetMontageInstanceForID(int32 MontageInstanceID);

	/** Ends every notify state that has begun. One that the playback is still in begins again in the next update. */
	void EndNotifyStates();

	// --- The state machines of the animation graph ---

	/** Returns INDEX_NONE if there is no such machine. */
	int32 GetStateMachineIndex(FName MachineName) const;
	/** Returns null if there is no such machine. */
	const FAnimNode_StateMachine* GetStateMachineInstance(int32 MachineIndex) const;
	/** Returns the seconds until the animation of a state ends, or MAX_flt if the machine is not in that state. */
	float GetRelevantAnimTimeRemaining(int32 MachineIndex, int32 StateIndex) const;
	/** Adds a state machine, or replaces the one of the same name. */
	void SetStateMachine(const FAnimNode_StateMachine& Machine);

	UPROPERTY(BlueprintAssignable)
	FOnMontageStartedMCDelegate OnMontageStarted;

	UPROPERTY(BlueprintAssignable)
	FOnMontageBlendingOutStartedMCDelegate OnMontageBlendingOut;

	UPROPERTY(BlueprintAssignable)
	FOnMontageEndedMCDelegate OnMontageEnded;

protected:
	/** Returns the object that gathers the values for the pose. The stand-in needs one only where a subclass has its own. */
	virtual FAnimInstanceProxy* CreateAnimInstanceProxy() { return nullptr; }
	virtual void DestroyAnimInstanceProxy(FAnimInstanceProxy* InProxy) {}

private:
	FAnimInstanceProxy* AnimInstanceProxy = nullptr;

	// Listeners change the list of playbacks, so these functions name a playback by its id and do nothing if it has ended.
	void AdvanceInstance(int32 InstanceID, float DeltaSeconds);
	void TriggerNotifies(int32 InstanceID, float From, float To);
	void UpdateNotifyStates(int32 InstanceID, float From, float To, float DeltaSeconds);
	void EndNotifyStates(int32 InstanceID);
	void StartBlendOut(int32 InstanceID, bool bInterrupted, float BlendOutTime);
	void EndInstance(int32 InstanceID);

	TArray<int32, TInlineAllocator<4>> GetInstanceIDs() const;
	static bool IsActiveInstanceOf(const FAnimMontageInstance& Instance, const UAnimMontage* Montage);

	UPROPERTY(Transient)
	TArray<FAnimMontageInstance> MontageInstances;

	TArray<FAnimNode_StateMachine> StateMachines;

	int32 LastInstanceID = 0;
};
