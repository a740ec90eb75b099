#include "BehaviorTree/BlackboardComponent.h"

#include "AITypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(BlackboardComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(BlackboardData)

TSubclassOf<UBlackboardKeyType> UBlackboardData::GetKeyType(const FName& KeyName) const
{
	TSet<const UBlackboardData*> Seen; // content may name parents in a circle
	for (const UBlackboardData* Data = this; Data && !Seen.Contains(Data); Data = Data->Parent)
	{
		Seen.Add(Data);
		for (const FBlackboardEntry& Entry : Data->Keys)
		{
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
	Objects.Empty();
	Numbers.Empty();
	Vectors.Empty();
	Names.Empty();
	return true;
}

bool UBlackboardComponent::HasKeyOfType(const FName& KeyName, const UClass* KeyType) const
{
	return BlackboardAsset && BlackboardAsset->GetKeyType(KeyName) == KeyType;
}

UObject* UBlackboardComponent::GetValueAsObject(const FName& KeyName) const { return Objects.FindRef(KeyName).Get(); }

float UBlackboardComponent::GetValueAsFloat(const FName& KeyName) const
{
	return HasKeyOfType(KeyName, UBlackboardKeyType_Float::StaticClass()) ? float(Numbers.FindRef(KeyName)) : 0.f;
}

int32 UBlackboardComponent::GetValueAsInt(const FName& KeyName) const
{
	return HasKeyOfType(KeyName, UBlackboardKeyType_Int::StaticClass()) ? int32(Numbers.FindRef(KeyName)) : 0;
}

bool UBlackboardComponent::GetValueAsBool(const FName& KeyName) const
{
	return HasKeyOfType(KeyName, UBlackboardKeyType_Bool::StaticClass()) && Numbers.FindRef(KeyName) != 0.0;
}

FVector UBlackboardComponent::GetValueAsVector(const FName& KeyName) const
{
	const FVector* const Value = Vectors.Find(KeyName);
	return Value ? *Value : FAISystem::InvalidLocation;
}

FName UBlackboardComponent::GetValueAsName(const FName& KeyName) const { return Names.FindRef(KeyName); }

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

void UBlackboardComponent::SetValueAsInt(const FName& KeyName, int32 IntValue)
{
	if (HasKeyOfType(KeyName, UBlackboardKeyType_Int::StaticClass()))
	{
		Numbers.Add(KeyName, IntValue);
	}
}

void UBlackboardComponent::SetValueAsBool(const FName& KeyName, bool BoolValue)
{
	if (HasKeyOfType(KeyName, UBlackboardKeyType_Bool::StaticClass()))
	{
		Numbers.Add(KeyName, BoolValue ? 1.0 : 0.0);
	}
}

void UBlackboardComponent::SetValueAsVector(const FName& KeyName, FVector VectorValue)
{
	if (HasKeyOfType(KeyName, UBlackboardKeyType_Vector::StaticClass()))
	{
		Vectors.Add(KeyName, VectorValue);
	}
}

void UBlackboardComponent::SetValueAsName(const FName& KeyName, FName NameValue)
{
	if (HasKeyOfType(KeyName, UBlackboardKeyType_Name::StaticClass()))
	{
		Names.Add(KeyName, NameValue);
	}
}

void UBlackboardComponent::ClearValue(const FName& KeyName)
{
	Objects.Remove(KeyName);
	Numbers.Remove(KeyName);
	Vectors.Remove(KeyName);
	Names.Remove(KeyName);
}

bool UBlackboardComponent::IsVectorValueSet(const FName& KeyName) const { return FAISystem::IsValidLocation(GetValueAsVector(KeyName)); }
