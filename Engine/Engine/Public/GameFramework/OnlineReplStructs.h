#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "UObject/ObjectMacros.h"
#include "OnlineReplStructs.generated.h"

/** Identifies a player's account over the network, by the online service and the player's id there. */
USTRUCT(BlueprintType)
struct ENGINE_API FUniqueNetIdRepl
{
	GENERATED_USTRUCT_BODY()

	FUniqueNetIdRepl() = default;
	FUniqueNetIdRepl(const FString& InId, FName InType)
		: Id(InId)
		, Type(InType)
	{}

	bool IsValid() const { return !Id.IsEmpty(); }
	FString ToString() const { return IsValid() ? Id : FString(TEXT("INVALID")); }
	FString ToDebugString() const { return IsValid() ? Type.ToString() + TEXT(":") + Id : FString(TEXT("INVALID")); }
	FName GetType() const { return Type; }

	bool operator==(const FUniqueNetIdRepl& Other) const { return Id.Equals(Other.Id, ESearchCase::CaseSensitive) && Type == Other.Type; }
	bool operator!=(const FUniqueNetIdRepl& Other) const { return !(*this == Other); }
	friend uint32 GetTypeHash(const FUniqueNetIdRepl& Value) { return GetTypeHash(Value.Id); }

	bool Serialize(FArchive& Ar);
	bool NetSerialize(FArchive& Ar, class UPackageMap* Map, bool& bOutSuccess);
	friend FArchive& operator<<(FArchive& Ar, FUniqueNetIdRepl& Value)
	{
		Value.Serialize(Ar);
		return Ar;
	}

	static FUniqueNetIdRepl Invalid() { return FUniqueNetIdRepl(); }

private:
	UPROPERTY()
	FString Id;

	UPROPERTY()
	FName Type;
};

template<> struct TStructOpsTypeTraits<FUniqueNetIdRepl> : public TStructOpsTypeTraitsBase2<FUniqueNetIdRepl>
{
	enum
	{
		WithSerializer = true,
		WithNetSerializer = true,
		WithIdenticalViaEquality = true
	};
};
