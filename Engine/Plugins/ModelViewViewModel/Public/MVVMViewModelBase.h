#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "MVVMViewModelBase.generated.h"

namespace UE::FieldNotification
{
	/** Identifies a property or a function of a view model whose changes can be watched. */
	struct FFieldId
	{
		explicit FFieldId(FName InName)
			: Name(InName)
		{}
		FName GetName() const { return Name; }

	private:
		FName Name;
	};
}

/** Notifies the watchers of a property or a function that its value has changed. */
#define UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED(MemberName) BroadcastFieldValueChanged(UE::FieldNotification::FFieldId(TEXT(#MemberName)))
/** Stores a value and notifies the property's watchers if it differs from the old one. Returns whether it did. */
#define UE_MVVM_SET_PROPERTY_VALUE(MemberName, NewValue) SetPropertyValue(MemberName, NewValue, UE::FieldNotification::FFieldId(TEXT(#MemberName)))

/** The base of the objects that a user interface binds to. */
UCLASS(Abstract, BlueprintType, Blueprintable)
class MODELVIEWVIEWMODEL_API UMVVMViewModelBase : public UObject
{
	GENERATED_BODY()

public:
	using FFieldValueChangedDelegate = TDelegate<void(UObject*, UE::FieldNotification::FFieldId)>;

	FDelegateHandle AddFieldValueChangedDelegate(UE::FieldNotification::FFieldId Field, FFieldValueChangedDelegate Delegate);
	/** Ends all subscriptions of an object to the fields of this view model. */
	void RemoveAllFieldValueChangedDelegates(const void* UserObject);
	void BroadcastFieldValueChanged(UE::FieldNotification::FFieldId Field);

protected:
	template<typename T> bool SetPropertyValue(T& Value, const std::type_identity_t<T>& NewValue, UE::FieldNotification::FFieldId Field)
	{
		if (IsSameValue(Value, NewValue))
		{
			return false;
		}
		Value = NewValue;
		BroadcastFieldValueChanged(Field);
		return true;
	}

private:
	using FFieldEvent = TMulticastDelegate<void(UObject*, UE::FieldNotification::FFieldId)>;

	template<typename T> static bool IsSameValue(const T& A, const T& B) { return A == B; }
	static bool IsSameValue(const FText& A, const FText& B) { return A.IdenticalTo(B); }

	/** The events lie on the heap, so that a watcher may subscribe to another field while it is being called. */
	TMap<FName, TSharedPtr<FFieldEvent>> FieldEvents;
};
