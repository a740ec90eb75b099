/*
 * Serializes player ids and quantized vectors, and binds a material parameter collection instance
 * to its collection and world. An id is written as its string and type, followed by account data
 * if the type calls for it.
 */
#include "GameFramework/OnlineReplStructs.h"

#include "Engine/HitResult.h"
#include "Engine/NetSerialization.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Serialization/Archive.h"
#include "UObject/ReceivedNames.h"

static FName GetAccountIdTypeName()
{
	static const FName Name(TEXT("AccountId"));
	return Name;
}

FUniqueNetIdRepl::FUniqueNetIdRepl(const UE::Online::FAccountId& InAccountId)
{
	if (InAccountId.IsValid())
	{
		Type = GetAccountIdTypeName();
		AccountId = InAccountId;
	}
}

FString FUniqueNetIdRepl::ToString() const
{
	if (!IsValid())
	{
		return TEXT("INVALID");
	}
	return IsV2() ? UE::Online::ToString(AccountId) : Id;
}

void FUniqueNetIdRepl::SerializeAccountId(FArchive& Ar)
{
	using namespace UE::Online;
	if (Ar.IsLoading())
	{
		AccountId = FAccountId();
	}
	// The type decides whether account data follows in the stream, so callers must have read it
	// before. For other types, nothing more is read or written.
	if (Type != GetAccountIdTypeName())
	{
		return;
	}
	uint8 Services = uint8(AccountId.GetOnlineServicesType());
	TArray<uint8> Data = FOnlineIdRegistryRegistry::Get().ToReplicationData(AccountId);
	Ar << Services << Data;
	if (Ar.IsLoading())
	{
		*this = Ar.IsError() ? FAccountId() : FOnlineIdRegistryRegistry::Get().ToAccountId(EOnlineServices(Services), Data);
	}
}

bool FUniqueNetIdRepl::Serialize(FArchive& Ar)
{
	Ar << Id << Type;
	SerializeAccountId(Ar);
	return true;
}

bool FUniqueNetIdRepl::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
	// Over the network the type travels as text, and the receiver makes a name of it.
	FString TypeName = Type.ToString();
	Ar << Id << TypeName;
	if (Ar.IsLoading())
	{
		Type = MakeReceivedName(TypeName);
	}
	SerializeAccountId(Ar);
	bOutSuccess = !Ar.IsError();
	return true;
}

bool FVector_NetQuantize::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
	// Writes whole numbers, each with as many bytes as it needs.
	bOutSuccess = true;
	for (double* Value : { &X, &Y, &Z })
	{
		const int64 Rounded = Ar.IsSaving() ? static_cast<int64>(FMath::Clamp(FMath::RoundToDouble(*Value), -1e15, 1e15)) : 0;
		// Moves the sign to the lowest bit, so that small negative numbers stay short: -3 becomes
		// 5, and 3 becomes 6. When loading, 5 gives 2 ^ -1 = -3.
		uint64 Packed = (uint64(Rounded) << 1) ^ uint64(Rounded >> 63);
		Ar.SerializeIntPacked64(Packed);
		if (Ar.IsLoading())
		{
			*Value = static_cast<double>(int64(Packed >> 1) ^ -int64(Packed & 1));
		}
	}
	bOutSuccess = !Ar.IsError();
	return true;
}

void UMaterialParameterCollectionInstance::SetCollection(UMaterialParameterCollection* InCollection, UWorld* InWorld)
{
	Collection = InCollection;
	World = InWorld;
}
