#pragma once

#include "Misc/NetworkGuid.h"
#include "UObject/CoreNet.h"
#include "UObject/ObjectKey.h"
#include "UObject/WeakObjectPtr.h"
#include "PackageMapClient.generated.h"

class FInBunch;
class ULevel;
class UNetConnection;
class UNetDriver;

/** How an object is found: by name in its outer, which has a number of its own; a package has none. */
struct FNetObjectPath
{
	FNetworkGUID Outer;
	FName Name;
	bool bMayLoad = false; // content that one side may have in memory and the other not yet
	bool bCannotLoad = false;
	TWeakObjectPtr<UObject> Object;
};

/** The numbers of the objects that a driver's world shares with others. The server's holds for all of its connections. */
class ENGINE_API FNetGUIDCache
{
public:
	explicit FNetGUIDCache(UNetDriver* InDriver)
		: Driver(InDriver)
	{}

	/** On a server: gives the object a number if it has none. Invalid for what cannot travel. */
	FNetworkGUID GetOrAssignNetGUID(const UObject* Object);
	FNetworkGUID GetNetGUID(const UObject* Object) const;
	/** Null if the object is not here (yet). Content is loaded for it. */
	UObject* GetObjectFromNetGUID(const FNetworkGUID& Guid);
	FNetObjectPath* FindPath(const FNetworkGUID& Guid) { return Paths.Find(Guid); }
	/** Finds what a path leads to. @param Outer null for a package */
	UObject* Resolve(FNetObjectPath& Path, UObject* Outer, bool bMayLoad = true) const;

	/** On a client: an object that came over the network. */
	void RegisterObject(const FNetworkGUID& Guid, UObject* Object);
	void RegisterPath(const FNetworkGUID& Guid, const FNetObjectPath& Path);
	/** Goes up whenever references that were missing may be there. */
	int32 GetNumArrivals() const { return NumArrivals; }
	/** Forgets objects that are gone. */
	void RemoveStale();

	/** Describes an object by name and outer; false if it can only be known by number. */
	bool MakePath(const UObject* Object, FNetObjectPath& OutPath, const UObject*& OutOuter) const;
	/** A level's package, as all machines call it, also where several worlds of a process are in the same map. */
	FName GetSharedPackageName(const ULevel* Level) const;

private:
	// Numbers that need no path: every world has one of these.
	static constexpr uint64 LevelIndex = 1;
	static constexpr uint64 WorldIndex = 2;
	static constexpr uint64 FirstIndex = 16;

	UPackage* FindLevelPackage(FName Name) const;

	UNetDriver* Driver;
	TMap<FNetworkGUID, FNetObjectPath> Paths; // of dynamic objects only the object
	TMap<FObjectKey, FNetworkGUID> Guids;
	uint64 NextIndex = FirstIndex;
	int32 NumArrivals = 0;
};

/** The numbers as one connection knows them. Paths are told once, on the control channel; bunches that need them wait for them. */
UCLASS(Transient)
class ENGINE_API UPackageMapClient : public UPackageMap
{
	GENERATED_BODY()

public:
	/** Without a connection: for bytes that several connections share. */
	void Initialize(UNetConnection* InConnection, TSharedPtr<FNetGUIDCache> InGuidCache);
	UNetConnection* GetConnection() const { return Connection; }

	virtual bool SerializeObject(FArchive& Ar, UClass* InClass, UObject*& Obj, FNetworkGUID* OutNetGUID = nullptr) override;
	virtual UObject* GetObjectFromNetGUID(const FNetworkGUID& NetGUID, bool bIgnoreMustBeMapped) override;
	/** The number may be written by hand: the other end will know what it stands for. */
	virtual FNetworkGUID GetNetGUIDFromObject(const UObject* InObject) const override;
	virtual bool IsGUIDBroken(const FNetworkGUID& NetGUID, bool bMustBeRegistered) const override;

	/** The numbers written since the last call, whose paths the reader must know. */
	TArray<FNetworkGUID> TakeReferenced();
	void AddReferenced(const TArray<FNetworkGUID>& InGuids) { Referenced.Append(InGuids); }

	// For the connection

	/** How many paths the other end must have been told to read what was written since the last call. 0 if it has them. */
	uint32 TakeRequiredPaths();
	void SendPaths();
	void ReceivedPaths(FInBunch& Bunch);
	uint32 GetNumPathsReceived() const { return NumPathsReceived; }
	void RemoveStale();

private:
	uint32 TellPath(const FNetworkGUID& Guid);
	FNetObjectPath* FindPath(const FNetworkGUID& Guid);

	UNetConnection* Connection = nullptr;
	TSharedPtr<FNetGUIDCache> GuidCache;

	// Numbers that this connection's client gave
	mutable TMap<FNetworkGUID, FNetObjectPath> ClientPaths;
	mutable TMap<FObjectKey, FNetworkGUID> ClientGuids;
	mutable uint64 NextClientIndex = 1;
	int32 NumClientLoads = 0;
	int32 NumToldMismatches = 0;

	mutable TArray<FNetworkGUID> Referenced;
	TMap<FNetworkGUID, uint32> Told; // with the place among all that were told
	TArray<FNetworkGUID> Pending;
	uint32 NumTold = 0;
	struct FSentPaths
	{
		int32 Sequence;
		uint32 NumTold;
	};
	TArray<FSentPaths> SentPaths; // messages whose arrival is not known
	uint32 NumToldAndArrived = 0;
	uint32 NumPathsReceived = 0;
};
