/*
 * Runs reflected functions on a block of parameters. A call is validated first and then goes to a
 * body made by content, if there is one, or else to the native body. The content body has its own
 * parameter block, into which the arguments are copied and from which the results are copied back.
 */
#include "UObject/Class.h"
#include "UObject/CoreNet.h"
#include "UObject/Script.h"
#include "UObject/Stack.h"
#include "UObject/UnrealType.h"

FProperty* UFunction::GetReturnProperty() const
{
	for (FField* Field = ChildProperties; Field; Field = Field->Next)
	{
		FProperty* Property = static_cast<FProperty*>(Field);
		if (Property->HasAnyPropertyFlags(CPF_ReturnParm))
		{
			return Property;
		}
	}
	return nullptr;
}

// If validation fails, neither body runs. Without a body the call does nothing.
void UFunction::Invoke(UObject* Object, void* Parms) const
{
	if (Validate && !Validate(Object, Parms))
	{
		RPC_ValidateFailed(*GetPathName());
		return;
	}
	if (ContentBody)
	{
		InvokeContentBody(Object, Parms);
	}
	else if (NativeBody)
	{
		NativeBody(Object, Parms);
	}
}

void UFunction::InvokeContentBody(UObject* Object, void* Parms) const
{
	// The parameters of the body are those of the event, with the object before them.
	void* BodyParms = __builtin_alloca_with_align(ContentBody->ParmsSize + 1, 16 * 8);
	// The values must be constructed before anything is copied over them, and destroyed only after
	// the results are copied back.
	ContentBody->InitializeStruct(BodyParms);

	const FObjectPropertyBase* Self = static_cast<const FObjectPropertyBase*>(ContentBody->ChildProperties);
	Self->SetObjectPropertyValue(Self->ContainerPtrToValuePtr<void>(BodyParms), Object);
	const FField* Own = ChildProperties;
	// Both lists advance in step, so the parameters must agree in order and type, and the event
	// needs at least as many as follow Self.
	for (const FField* Field = Self->Next; Field; Field = Field->Next, Own = Own->Next)
	{
		const FProperty* Property = static_cast<const FProperty*>(Field);
		Property->CopyCompleteValue(Property->ContainerPtrToValuePtr<void>(BodyParms), static_cast<const FProperty*>(Own)->ContainerPtrToValuePtr<void>(Parms));
	}

	const FFrame Frame(Object, const_cast<UFunction*>(this), Parms);
	FBlueprintContextTracker& Tracker = FBlueprintContextTracker::Get();
	// The stack holds a pointer to the local Frame, so it must be popped before this function
	// returns.
	Tracker.ScriptStack.Push(&Frame);
	// The body runs on the default object of its own class; the real object reaches it only as the
	// first parameter.
	ContentBody->Invoke(ContentBody->GetOwnerClass()->GetDefaultObject(), BodyParms);
	Tracker.ScriptStack.Pop();

	Own = ChildProperties;
	for (const FField* Field = Self->Next; Field; Field = Field->Next, Own = Own->Next)
	{
		const FProperty* Property = static_cast<const FProperty*>(Own);
		// Constant references are outputs by flag, but the caller's value must not be overwritten.
		if (Property->HasAnyPropertyFlags(CPF_OutParm | CPF_ReturnParm) && !Property->HasAnyPropertyFlags(CPF_ConstParm))
		{
			Property->CopyCompleteValue(
				Property->ContainerPtrToValuePtr<void>(Parms), static_cast<const FProperty*>(Field)->ContainerPtrToValuePtr<void>(BodyParms));
		}
	}
	ContentBody->DestroyStruct(BodyParms);
}
