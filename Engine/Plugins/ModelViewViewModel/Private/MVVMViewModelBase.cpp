/*
 * Maps field names to multicast events, each created at the first subscription to its field and
 * shared by later ones. Broadcasting a field without an event does nothing.
 */
#include "MVVMViewModelBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(MVVMViewModelBase)

FDelegateHandle UMVVMViewModelBase::AddFieldValueChangedDelegate(UE::FieldNotification::FFieldId Field, FFieldValueChangedDelegate Delegate)
{
	TSharedPtr<FFieldEvent>& Event = FieldEvents.FindOrAdd(Field.GetName());
	if (!Event)
	{
		Event = MakeShared<FFieldEvent>();
	}
	return Event->Add(MoveTemp(Delegate));
}

void UMVVMViewModelBase::RemoveAllFieldValueChangedDelegates(const void* UserObject)
{
	for (const auto& Event : FieldEvents)
	{
		Event.Value->RemoveAll(UserObject);
	}
}

void UMVVMViewModelBase::BroadcastFieldValueChanged(UE::FieldNotification::FFieldId Field)
{
	// FindRef copies the shared pointer, which keeps the event alive while watchers change the
	// map.
	if (const TSharedPtr<FFieldEvent> Event = FieldEvents.FindRef(Field.GetName()))
	{
		Event->Broadcast(this, Field);
	}
}
