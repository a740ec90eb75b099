#include "GameFramework/OnlineReplStructs.h"

#include "Engine/HitResult.h"
#include "Engine/NetSerialization.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Serialization/Archive.h"
#include "UObject/ReceivedNames.h"

bool FUniqueNetIdRepl::Serialize(FArchive& Ar)
{
	Ar << Id << Type;
	return true;
}

bool FUniqueNetIdRepl::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
	FString TypeName = Type.ToString();
	Ar << Id << TypeName;
	if (Ar.IsLoading())
	{
		Type = MakeReceivedName(TypeName);
	}
	bOutSuccess = !Ar.IsError();
	return true;
}

bool FVector_NetQuantize::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
	// Whole units, as many bytes as they need.
	bOutSuccess = true;
	for (double* Value : { &X, &Y, &Z })
	{
		const int64 Rounded = Ar.IsSaving() ? static_cast<int64>(FMath::Clamp(FMath::RoundToDouble(*Value), -1e15, 1e15)) : 0;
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
