/*
 * Runs the notifies that last for a stretch of a montage, and keeps the state machines' reported
 * status. A playback remembers which states it has begun, so each begin is paired with one end,
 * whether the position passes the end or the playback is cut short. The list holds pointers into
 * the montage's notify array, which therefore must not be changed or re-sorted during playback.
 */
#include "Animation/AnimInstance.h"
#include "Animation/AnimNotifies/AnimNotifyState.h"
#include "Components/SkeletalMeshComponent.h"

void UAnimInstance::UpdateNotifyStates(int32 InstanceID, float From, float To, float DeltaSeconds)
{
	const FAnimMontageInstance* const Playback = GetMontageInstanceForID(InstanceID);
	UAnimMontage* const Montage = Playback ? Playback->Montage.Get() : nullptr;
	USkeletalMeshComponent* const Mesh = GetOwningComponent();
	for (int32 Index = 0; Montage && Index < Montage->Notifies.Num(); ++Index)
	{
		const FAnimNotifyEvent& Event = Montage->Notifies[Index];
		const float End = Event.TriggerTime + Event.Duration;
		// True when the step overlaps the state. With a state from 1.0 to 1.5, a step from 0.9 to
		// 1.6 begins and ends it in one go, without a tick.
		const bool bWasEntered = Event.TriggerTime < To && From < End;
		if (!Event.NotifyStateClass || !bWasEntered || (!Event.bTriggerOnDedicatedServer && Mesh->IsNetMode(NM_DedicatedServer)))
		{
			continue;
		}
		// Each call may end the playback.
		const FAnimNotifyEventReference Reference(&Event);
		FAnimMontageInstance* Instance = GetMontageInstanceForID(InstanceID);
		if (!Instance || Instance->bInterrupted)
		{
			return;
		}
		if (!Instance->ActiveNotifyStates.Contains(&Event))
		{
			// Listed before NotifyBegin, so that if that call stops the montage, EndNotifyStates
			// finds the state and ends it.
			Instance->ActiveNotifyStates.Add(&Event);
			Event.NotifyStateClass->NotifyBegin(Mesh, Montage, Event.Duration, Reference);
		}
		// NotifyBegin may have removed the entry or moved the array, so the old pointer is not
		// used again.
		Instance = GetMontageInstanceForID(InstanceID);
		if (Instance && Instance->ActiveNotifyStates.Contains(&Event))
		{
			if (To < End)
			{
				Event.NotifyStateClass->NotifyTick(Mesh, Montage, DeltaSeconds, Reference);
			}
			else
			{
				// Taken off the list first, or a stop from within NotifyEnd would end the state a
				// second time.
				Instance->ActiveNotifyStates.Remove(&Event);
				Event.NotifyStateClass->NotifyEnd(Mesh, Montage, Reference);
			}
		}
	}
}

void UAnimInstance::EndNotifyStates(int32 InstanceID)
{
	FAnimMontageInstance* const Instance = GetMontageInstanceForID(InstanceID);
	if (!Instance)
	{
		return;
	}
	UAnimMontage* const Montage = Instance->Montage;
	// The list is emptied before the calls, so a nested call finds nothing left to end, and the
	// loop walks memory that no callback can change.
	const TArray<const FAnimNotifyEvent*> Ended = MoveTemp(Instance->ActiveNotifyStates);
	Instance->ActiveNotifyStates.Reset();
	for (const FAnimNotifyEvent* const Event : Ended)
	{
		Event->NotifyStateClass->NotifyEnd(GetOwningComponent(), Montage, FAnimNotifyEventReference(Event));
	}
}

void UAnimInstance::EndNotifyStates()
{
	for (const int32 InstanceID : GetInstanceIDs())
	{
		EndNotifyStates(InstanceID);
	}
}

// ---------------------------------------------------------------------------------------------------------------------

int32 UAnimInstance::GetStateMachineIndex(FName MachineName) const
{
	return StateMachines.IndexOfByPredicate([MachineName](const FAnimNode_StateMachine& Each) { return Each.MachineName == MachineName; });
}

const FAnimNode_StateMachine* UAnimInstance::GetStateMachineInstance(int32 MachineIndex) const
{
	return StateMachines.IsValidIndex(MachineIndex) ? &StateMachines[MachineIndex] : nullptr;
}

float UAnimInstance::GetRelevantAnimTimeRemaining(int32 MachineIndex, int32 StateIndex) const
{
	const FAnimNode_StateMachine* const Machine = GetStateMachineInstance(MachineIndex);
	// A state that is not current reports the largest float, so a test for little time left fails
	// for it.
	return Machine && Machine->CurrentState == StateIndex ? Machine->SecondsLeft : MAX_flt;
}

// Replaces the machine of the same name in place, so an index obtained earlier still means the
// same machine.
void UAnimInstance::SetStateMachine(const FAnimNode_StateMachine& Machine)
{
	const int32 Index = GetStateMachineIndex(Machine.MachineName);
	if (Index == INDEX_NONE)
	{
		StateMachines.Add(Machine);
	}
	else
	{
		StateMachines[Index] = Machine;
	}
}
