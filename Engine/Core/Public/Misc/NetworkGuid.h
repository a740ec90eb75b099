#pragma once

#include "Containers/UnrealString.h"
#include "Serialization/Archive.h"

/** Identifies an object in network messages. The server assigns the number. A client only assigns one to an object that has a path and no number yet. */
class FNetworkGUID
{
public:
	uint64 ObjectId = 0;

	static constexpr uint64 StaticBit = 1; // set if the object is found by its path
	static constexpr uint64 ClientBit = 2; // set if the client has assigned the number

	FNetworkGUID() = default;
	explicit FNetworkGUID(uint64 InObjectId)
		: ObjectId(InObjectId)
	{}
	static FNetworkGUID Make(uint64 Index, bool bIsStatic, bool bIsFromClient)
	{
		return FNetworkGUID(Index << 2 | (bIsFromClient ? ClientBit : 0) | (bIsStatic ? StaticBit : 0));
	}
	static FNetworkGUID GetDefault() { return FNetworkGUID(); }

	bool IsValid() const { return ObjectId != 0; }
	bool IsStatic() const { return (ObjectId & StaticBit) != 0; }
	bool IsDynamic() const { return IsValid() && !IsStatic(); }
	bool IsFromClient() const { return (ObjectId & ClientBit) != 0; }
	void Reset() { ObjectId = 0; }
	FString ToString() const { return FString::Printf(TEXT("%llu"), ObjectId); }

	bool operator==(const FNetworkGUID& Other) const { return ObjectId == Other.ObjectId; }
	bool operator!=(const FNetworkGUID& Other) const { return ObjectId != Other.ObjectId; }
	bool operator<(const FNetworkGUID& Other) const { return ObjectId < Other.ObjectId; }
	friend uint32 GetTypeHash(const FNetworkGUID& Guid) { return uint32(Guid.ObjectId * 0x9E3779B97F4A7C15ull >> 32); }
	friend FArchive& operator<<(FArchive& Ar, FNetworkGUID& Guid)
	{
		Ar.SerializeIntPacked64(Guid.ObjectId);
		return Ar;
	}
};
