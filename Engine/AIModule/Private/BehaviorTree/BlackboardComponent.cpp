/*
 * Stores the values of a blackboard by key name, objects in one map and numbers in another. The
 * typed setters ask the asset for the type of the key and drop a write that does not match it, so
 * nothing is stored before InitializeBlackboard has set an asset.
 */
#include "BehaviorTree/BlackboardComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(BlackboardComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(BlackboardData)

TSubclassOf<UBlackboardKeyType> UBlackboardData::GetKeyType(const FName& KeyName) const
{
	TSet<const UBlackboardData*> Seen; // content may contain blackboards whose parents form a circle
	for (const UBlackboardData* Data = this; Data && !Seen.Contains(Data); Data = Data->Parent)
	{
		Seen.Add(Data);
		for (const FBlackboardEntry& Entry : Data->Keys)
		{
			// An entry without a key type is passed over, so a parent's entry of the same name can
			// still supply the type.
			if (Entry.EntryName == KeyName && Entry.KeyType)
			{
				return Entry.KeyType->GetClass();
			}
		}
	}
	return nullptr;
}

bool UBlackboardComponent::InitializeBlackboard(UBlackboardData& NewAsset)
{
	BlackboardAsset = &NewAsset;
	// Values of the former asset must go, as the new one may declare the same names with other
	// types.
	Objects.Empty();
	Numbers.Empty();
	return true;
}

bool UBlackboardComponent::HasKeyOfType(const FName& KeyName, const UClass* KeyType) const
{
	return BlackboardAsset && BlackboardAsset->GetKeyType(KeyName) == KeyType;
}

UObject* UBlackboardComponent::GetValueAsObject(const FName& KeyName) const { return Objects.FindRef(KeyName).Get(); }

float UBlackboardComponent::GetValueAsFloat(const FName& KeyName) const
{
	return HasKeyOfType(KeyName, UBlackboardKeyType_Float::StaticClass()) ? Numbers.FindRef(KeyName) : 0.f;
}

void UBlackboardComponent::SetValueAsObject(const FName& KeyName, UObject* ObjectValue)
{
	if (HasKeyOfType(KeyName, UBlackboardKeyType_Object::StaticClass()))
	{
		Objects.Add(KeyName, ObjectValue);
	}
}

void UBlackboardComponent::SetValueAsFloat(const FName& KeyName, float FloatValue)
{
	if (HasKeyOfType(KeyName, UBlackboardKeyType_Float::StaticClass()))
	{
		Numbers.Add(KeyName, FloatValue);
	}
}

void UBlackboardComponent::ClearValue(const FName& KeyName)
{
	Objects.Remove(KeyName);
	Numbers.Remove(KeyName);
}
