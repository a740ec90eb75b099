/*
 * Plays montages for the skeletal mesh component that is this object's outer. Each playback is an
 * entry in one array, known by an ID that keeps its meaning while the array changes. An update
 * moves each entry forward, fires the notifies it passed, then starts its blend-out or removes it.
 * Notifies and delegates run foreign code that may start or stop montages, so the loops that reach
 * them walk a copy of the IDs and look the entry up again after such a call.
 */
#include "Animation/AnimInstance.h"

#include "Animation/AnimInstanceProxy.h"
#include "Animation/AnimNotifies/AnimNotify.h"
#include "Components/SkeletalMeshComponent.h"
#include "GameFramework/Pawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AnimInstance)

USkeletalMeshComponent* UAnimInstance::GetOwningComponent() const { return Cast<USkeletalMeshComponent>(GetOuter()); }
AActor* UAnimInstance::GetOwningActor() const { return GetOwningComponent() ? GetOwningComponent()->GetOwner() : nullptr; }
APawn* UAnimInstance::TryGetPawnOwner() const { return Cast<APawn>(GetOwningActor()); }
UWorld* UAnimInstance::GetWorld() const { return GetOwningComponent() ? GetOwningComponent()->GetWorld() : nullptr; }

void UAnimInstance::InitializeAnimation()
{
	AnimInstanceProxy = CreateAnimInstanceProxy();
	if (AnimInstanceProxy)
	{
		AnimInstanceProxy->Initialize(this);
	}
	NativeInitializeAnimation();
	BlueprintInitializeAnimation();
}

// Ends each playback as interrupted, unless it was already blending out, so those who wait for an
// end are still told. The proxy goes last, after the callbacks.
void UAnimInstance::UninitializeAnimation()
{
	NativeUninitializeAnimation();
	for (const int32 InstanceID : GetInstanceIDs())
	{
		StartBlendOut(InstanceID, true, 0.f);
		EndInstance(InstanceID);
	}
	if (FAnimInstanceProxy* const Proxy = AnimInstanceProxy)
	{
		// Cleared before the proxy is destroyed, so that nothing reached from there finds a dying
		// proxy through the member.
		AnimInstanceProxy = nullptr;
		DestroyAnimInstanceProxy(Proxy);
	}
}

void UAnimInstance::UpdateAnimation(float DeltaSeconds, bool bNeedsValidRootMotion, EUpdateAnimationFlag UpdateFlag)
{
	if (AnimInstanceProxy)
	{
		AnimInstanceProxy->PreUpdate(this, DeltaSeconds);
		AnimInstanceProxy->Update(DeltaSeconds);
	}
	// Montages advance before the native and Blueprint updates, so those see this frame's
	// positions.
	UpdateMontage(DeltaSeconds);

	// A notify may have destroyed the mesh, or given it another animation instance.
	if (GetOwningComponent()->GetAnimInstance() == this)
	{
		NativeUpdateAnimation(DeltaSeconds);
		BlueprintUpdateAnimation(DeltaSeconds);
	}
}

void UAnimInstance::UpdateMontage(float DeltaSeconds)
{
	// The IDs are copied first, so a montage that a callback starts here is first advanced in the
	// next update.
	for (const int32 InstanceID : GetInstanceIDs())
	{
		AdvanceInstance(InstanceID, DeltaSeconds);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Starting, stopping and asking

float UAnimInstance::Montage_Play(
	UAnimMontage* MontageToPlay, float InPlayRate, EMontagePlayReturnType ReturnValueType, float InTimeToStartMontageAt, bool bStopAllMontages)
{
	// Written as !(x > 0) so that a NaN rate is refused along with zero and negative ones.
	if (!MontageToPlay || MontageToPlay->GetPlayLength() <= 0.f || !(InPlayRate * MontageToPlay->RateScale > 0.f))
	{
		return 0.f;
	}
	if (bStopAllMontages)
	{
		// Must come before the new entry is added, or it would be stopped too. The old ones fade
		// out over the time in which the new one blends in.
		StopAllMontages(MontageToPlay->GetDefaultBlendInTime());
	}

	const float Length = MontageToPlay->GetPlayLength();
	FAnimMontageInstance& Instance = MontageInstances.AddDefaulted_GetRef();
	Instance.Montage = MontageToPlay;
	Instance.InstanceID = ++LastInstanceID;
	Instance.Position = FMath::Clamp(InTimeToStartMontageAt, 0.f, Length);
	Instance.PlayRate = InPlayRate;
	// A listener may play or stop montages and so move the array: Instance must not be used after
	// this.
	OnMontageStarted.Broadcast(MontageToPlay);
	return ReturnValueType == EMontagePlayReturnType::MontageLength ? Length : Length / (InPlayRate * MontageToPlay->RateScale);
}

// A null montage stops every active playback. Those already blending out are left to finish in
// their own way.
void UAnimInstance::Montage_Stop(float InBlendOutTime, const UAnimMontage* Montage)
{
	for (const int32 InstanceID : GetInstanceIDs())
	{
		const FAnimMontageInstance* const Instance = GetMontageInstanceForID(InstanceID);
		if (Instance && IsActiveInstanceOf(*Instance, Montage))
		{
			StartBlendOut(InstanceID, true, InBlendOutTime);
		}
	}
}

void UAnimInstance::Montage_SetPlayRate(const UAnimMontage* Montage, float NewPlayRate)
{
	// Nothing in this loop calls out, so references into the array hold and no ID copy is needed.
	for (FAnimMontageInstance& Instance : MontageInstances)
	{
		if (IsActiveInstanceOf(Instance, Montage))
		{
			// A negative rate becomes 0, which holds the position, as playback only runs forwards.
			Instance.PlayRate = FMath::Max(NewPlayRate, 0.f);
		}
	}
}

// Reaches only playbacks that are active now, so it has to be called after Montage_Play. The same
// goes for the end delegate.
void UAnimInstance::Montage_SetBlendingOutDelegate(FOnMontageBlendingOutStarted& InOnMontageBlendingOut, UAnimMontage* Montage)
{
	for (FAnimMontageInstance& Instance : MontageInstances)
	{
		if (IsActiveInstanceOf(Instance, Montage))
		{
			Instance.OnMontageBlendingOutStarted = InOnMontageBlendingOut;
		}
	}
}

void UAnimInstance::Montage_SetEndDelegate(FOnMontageEnded& InOnMontageEnded, UAnimMontage* Montage)
{
	for (FAnimMontageInstance& Instance : MontageInstances)
	{
		if (IsActiveInstanceOf(Instance, Montage))
		{
			Instance.OnMontageEnded = InOnMontageEnded;
		}
	}
}

float UAnimInstance::Montage_GetPosition(const UAnimMontage* Montage) const
{
	const FAnimMontageInstance* const Instance = GetActiveInstanceForMontage(Montage);
	return Instance ? Instance->Position : 0.f;
}

UAnimMontage* UAnimInstance::GetCurrentActiveMontage() const
{
	const FAnimMontageInstance* const Instance = GetActiveInstanceForMontage(nullptr);
	return Instance ? Instance->Montage.Get() : nullptr;
}

const FAnimMontageInstance* UAnimInstance::GetActiveInstanceForMontage(const UAnimMontage* Montage) const
{
	// Searches from the back, so of several playbacks of one montage the newest answers. The
	// result points into the array and is good only until an entry is added or removed.
	const int32 Index = MontageInstances.FindLastByPredicate([Montage](const FAnimMontageInstance& Each) { return IsActiveInstanceOf(Each, Montage); });
	return Index == INDEX_NONE ? nullptr : &MontageInstances[Index];
}

bool UAnimInstance::IsActiveInstanceOf(const FAnimMontageInstance& Instance, const UAnimMontage* Montage)
{
	return Instance.IsActive() && (!Montage || Instance.Montage == Montage);
}

// ---------------------------------------------------------------------------------------------------------------------
// Playback

float FAnimMontageInstance::GetWeight() const
{
	if (IsActive())
	{
		return 1.f;
	}
	const float SecondsLeft = bInterrupted ? InterruptedSecondsLeft : Montage->GetPlayLength() - Position;
	const float Seconds = bInterrupted ? InterruptedSeconds : Montage->GetDefaultBlendOutTime() * PlayRate * Montage->RateScale;
	return Seconds > 0.f ? FMath::Clamp(SecondsLeft / Seconds, 0.f, 1.f) : 0.f;
}

// Returns a snapshot that callers can walk while entries come and go. Up to four IDs need no heap
// memory.
TArray<int32, TInlineAllocator<4>> UAnimInstance::GetInstanceIDs() const
{
	TArray<int32, TInlineAllocator<4>> InstanceIDs;
	for (const FAnimMontageInstance& Instance : MontageInstances)
	{
		InstanceIDs.Add(Instance.InstanceID);
	}
	return InstanceIDs;
}

FAnimMontageInstance* UAnimInstance::GetMontageInstanceForID(int32 MontageInstanceID)
{
	return MontageInstances.FindByPredicate([MontageInstanceID](const FAnimMontageInstance& Each) { return Each.InstanceID == MontageInstanceID; });
}

// Takes one playback a step forward. An interrupted one only counts down its fade, with no
// movement and no notifies.
void UAnimInstance::AdvanceInstance(int32 InstanceID, float DeltaSeconds)
{
	FAnimMontageInstance* const Instance = GetMontageInstanceForID(InstanceID);
	if (!Instance)
	{
		return;
	}
	if (Instance->bInterrupted)
	{
		Instance->InterruptedSecondsLeft -= DeltaSeconds;
		if (Instance->InterruptedSecondsLeft <= 0.f)
		{
			EndInstance(InstanceID);
		}
		return;
	}

	const UAnimMontage* const Montage = Instance->Montage;
	const float Rate = Instance->PlayRate * Montage->RateScale;
	const float From = Instance->Position;
	// Stops at the end, so the step never reaches past the montage and the comparison with its
	// length below holds.
	const float To = FMath::Min(From + Rate * DeltaSeconds, Montage->GetPlayLength());
	Instance->Position = To;

	TriggerNotifies(InstanceID, From, To);
	UpdateNotifyStates(InstanceID, From, To, DeltaSeconds);
	// Blend-out time is in real seconds, so the rate turns it into montage time: 0.25 at rate 2
	// starts the fade 0.5 before the end. This is true again on later steps, where StartBlendOut
	// returns at once.
	if (Montage->GetPlayLength() - To <= Montage->GetDefaultBlendOutTime() * Rate)
	{
		StartBlendOut(InstanceID, false, 0.f);
	}
	if (To >= Montage->GetPlayLength())
	{
		EndInstance(InstanceID);
	}
}

void UAnimInstance::TriggerNotifies(int32 InstanceID, float From, float To)
{
	UAnimMontage* const Montage = GetMontageInstanceForID(InstanceID)->Montage;
	USkeletalMeshComponent* const Mesh = GetOwningComponent();
	const bool bReachedEnd = To >= Montage->GetPlayLength();
	for (const FAnimNotifyEvent& Event : Montage->Notifies)
	{
		// The range includes From but not To, so a notify on the border of two steps fires once,
		// in the later one. The last step has no later one and takes in the end itself.
		const bool bPassed = Event.TriggerTime >= From && (Event.TriggerTime < To || bReachedEnd);
		if (!bPassed || !Event.Notify || (!Event.bTriggerOnDedicatedServer && Mesh->IsNetMode(NM_DedicatedServer)))
		{
			continue;
		}
		// The notify before this one may have stopped the montage, and then the rest must not
		// fire.
		const FAnimMontageInstance* const Instance = GetMontageInstanceForID(InstanceID);
		if (!Instance || Instance->bInterrupted)
		{
			return;
		}
		Event.Notify->Notify(Mesh, Montage, FAnimNotifyEventReference(&Event));
	}
}

void UAnimInstance::StartBlendOut(int32 InstanceID, bool bInterrupted, float BlendOutTime)
{
	FAnimMontageInstance* const Instance = GetMontageInstanceForID(InstanceID);
	if (!Instance || Instance->bBlendingOut)
	{
		return;
	}
	// The flags are set before any callback, so a stop requested from inside one returns early
	// above.
	Instance->bBlendingOut = true;
	Instance->bInterrupted = bInterrupted;
	Instance->InterruptedSecondsLeft = Instance->InterruptedSeconds = BlendOutTime;

	// Copied because the calls below may remove the entry or move the array.
	const FAnimMontageInstance Copy = *Instance;
	if (bInterrupted)
	{
		// An interrupted playback no longer advances, so its states end now. In a natural
		// blend-out they run on with the position.
		EndNotifyStates(InstanceID);
	}
	Copy.OnMontageBlendingOutStarted.ExecuteIfBound(Copy.Montage, bInterrupted);
	OnMontageBlendingOut.Broadcast(Copy.Montage, bInterrupted);
}

void UAnimInstance::EndInstance(int32 InstanceID)
{
	EndNotifyStates(InstanceID);
	// Looked up only after the states have ended, since a NotifyEnd may already have removed the
	// entry.
	if (const FAnimMontageInstance* const Instance = GetMontageInstanceForID(InstanceID))
	{
		const FAnimMontageInstance Copy = *Instance;
		// Removed before the delegates run: a listener that asks or plays again finds this
		// playback gone, and a nested call cannot report its end twice.
		MontageInstances.RemoveAll([InstanceID](const FAnimMontageInstance& Each) { return Each.InstanceID == InstanceID; });
		Copy.OnMontageEnded.ExecuteIfBound(Copy.Montage, Copy.bInterrupted);
		OnMontageEnded.Broadcast(Copy.Montage, Copy.bInterrupted);
	}
}
