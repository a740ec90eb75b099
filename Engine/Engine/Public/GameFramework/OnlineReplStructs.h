#pragma once

#include "CoreMinimal.h"
#include "Online/CoreOnline.h"
#include "UObject/Class.h"
#include "UObject/ObjectMacros.h"
#include "OnlineReplStructs.generated.h"

/** Identifies a player's account over the network: by the text id of an online subsystem (V1), or by an account id of the online services (V2). */
USTRUCT(BlueprintType)
struct ENGINE_API FUniqueNetIdRepl
{
	GENERATED_USTRUCT_BODY()

	FUniqueNetIdRepl() = default;
	FUniqueNetIdRepl(const FString& InId, FName InType)
		: Id(InId)
		, Type(InType)
	{}
	FUniqueNetIdRepl(const UE::Online::FAccountId& InAccountId);

	bool IsValid() const { return !Id.IsEmpty() || AccountId.IsValid(); }
	bool IsV1() const { return !IsV2(); }
	bool IsV2() const { return AccountId.IsValid(); }
	/** Returns the account id, which is invalid unless this id is of the second kind. */
	const UE::Online::FAccountId& GetV2() const { return AccountId; }
	FString ToString() const;
	FString ToDebugString() const { return Id.IsEmpty() ? ToString() : Type.ToString() + TEXT(":") + Id; }
	FName GetType() const { return Type; }

	bool operator==(const FUniqueNetIdRepl& Other) const
	{
		return Id.Equals(Other.Id, ESearchCase::CaseSensitive) && Type == Other.Type && AccountId == Other.AccountId;
	}
	bool operator!=(const FUniqueNetIdRepl& Other) const { return !(*this == Other); }
	friend uint32 GetTypeHash(const FUniqueNetIdRepl& Value) { return Value.IsV2() ? GetTypeHash(Value.AccountId) : GetTypeHash(Value.Id); }

	bool Serialize(FArchive& Ar);
	bool NetSerialize(FArchive& Ar, class UPackageMap* Map, bool& bOutSuccess);
	friend FArchive& operator<<(FArchive& Ar, FUniqueNetIdRepl& Value)
	{
		Value.Serialize(Ar);
		return Ar;
	}

	static FUniqueNetIdRepl Invalid() { return FUniqueNetIdRepl(); }

private:
	/** Writes or reads the account id, which follows the text id and the type only if the type announces it. */
	void SerializeAccountId(FArchive& Ar);

	UPROPERTY()
	FString Id;

	UPROPERTY()
	FName Type;

	UE::Online::FAccountId AccountId;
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
