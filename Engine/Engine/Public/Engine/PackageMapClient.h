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
struct FStaleSweep;

/** Identifies an object by its name and the GUID of its outer. A package has no outer. */
struct FNetObjectPath
{
	FNetworkGUID Outer;
	FName Name;
	bool bMayLoad = false; // Set for content, which one side may have loaded while the other has not.
	bool bCannotLoad = false;
	TWeakObjectPtr<UObject> Object;
};

/** The network GUIDs of the objects that a driver's world shares with others. A server uses one cache for all its connections. */
class ENGINE_API FNetGUIDCache
{
public:
	explicit FNetGUIDCache(UNetDriver* InDriver)
		: Driver(InDriver)
	{}

	/** Returns the object's GUID, assigning one if it has none. Server only. The GUID is invalid for an object that cannot be referenced remotely. */
	FNetworkGUID GetOrAssignNetGUID(const UObject* Object);
	FNetworkGUID GetNetGUID(const UObject* Object) const;
	/** Returns the object of a GUID, loading content if necessary; null if the object does not exist here, or not yet. */
	UObject* GetObjectFromNetGUID(const FNetworkGUID& Guid);
	FNetObjectPath* FindPath(const FNetworkGUID& Guid) { return Paths.Find(Guid); }
	/** Finds the object of a path within Outer, which is null for a package. */
	UObject* Resolve(FNetObjectPath& Path, UObject* Outer, bool bMayLoad = true) const;

	/** Registers an object that has replicated to this client. */
	void RegisterObject(const FNetworkGUID& Guid, UObject* Object);
	void RegisterPath(const FNetworkGUID& Guid, const FNetObjectPath& Path);
	/** Returns a counter that increases whenever missing references may have become resolvable. */
	int32 GetNumArrivals() const { return NumArrivals; }
	/** Removes the entries of destroyed objects from a part of the cache. */
	void RemoveStale(const FStaleSweep& Sweep);
	/**
	 * On a client, marks the subobjects that the server can refer to as garbage, because an actor that becomes relevant again gets new ones. If the actor cannot
	 * return, their GUIDs are removed, too.
	 */
	void RemoveSubobjectsOf(const UObject* Object, bool bMayReturn);

	/** Describes an object by its name and outer. Returns false if it can only be identified by its GUID. */
	bool MakePath(const UObject* Object, FNetObjectPath& OutPath, const UObject*& OutOuter) const;
	/** Returns the name of a level's package that all machines share, even if several worlds of one process have loaded the same map. */
	FName GetSharedPackageName(const ULevel* Level) const;

private:
	// Fixed GUIDs that need no path, because every world has exactly one of each of these objects.
	static constexpr uint64 LevelIndex = 1;
	static constexpr uint64 WorldIndex = 2;
	static constexpr uint64 FirstIndex = 16;

	UPackage* FindLevelPackage(FName Name) const;

	UNetDriver* Driver;
	TMap<FNetworkGUID, FNetObjectPath> Paths; // For dynamic objects, only the object is set.
	TMap<FObjectKey, FNetworkGUID> Guids;
	uint64 NextIndex = FirstIndex;
	int32 NumArrivals = 0;
};

/** The GUIDs as one connection knows them. Each path is sent once, on the control channel; bunches that need a path wait for it. */
UCLASS(Transient)
class ENGINE_API UPackageMapClient : public UPackageMap
{
	GENERATED_BODY()

public:
	/** Initialises the map. InConnection is null for a map that writes bytes shared by several connections. */
	void Initialize(UNetConnection* InConnection, TSharedPtr<FNetGUIDCache> InGuidCache);
	UNetConnection* GetConnection() const { return Connection; }

	virtual bool SerializeObject(FArchive& Ar, UClass* InClass, UObject*& Obj, FNetworkGUID* OutNetGUID = nullptr) override;
	virtual UObject* GetObjectFromNetGUID(const FNetworkGUID& NetGUID, bool bIgnoreMustBeMapped) override;
	/** Returns the object's GUID. The caller may serialize it directly: the other end will be able to resolve it. */
	virtual FNetworkGUID GetNetGUIDFromObject(const UObject* InObject) const override;

	/** Returns and clears the GUIDs written since the last call, whose paths the reader must know. */
	TArray<FNetworkGUID> TakeReferenced();
	void AddReferenced(const TArray<FNetworkGUID>& InGuids) { Referenced.Append(InGuids); }

	// For the connection

	/** Returns how many paths the other end must have received to read what was written since the last call; 0 if it already has them. */
	uint32 TakeRequiredPaths();
	void SendPaths();
	void ReceivedPaths(FInBunch& Bunch);
	uint32 GetNumPathsReceived() const { return NumPathsReceived; }
	void RemoveStale(const FStaleSweep& Sweep);

private:
	uint32 TellPath(const FNetworkGUID& Guid);
	FNetObjectPath* FindPath(const FNetworkGUID& Guid);

	UNetConnection* Connection = nullptr;
	TSharedPtr<FNetGUIDCache> GuidCache;

	// The GUIDs that this connection's client has assigned.
	mutable TMap<FNetworkGUID, FNetObjectPath> ClientPaths;
	mutable TMap<FObjectKey, FNetworkGUID> ClientGuids;
	mutable uint64 NextClientIndex = 1;
	int32 NumClientLoads = 0;
	int32 NumToldMismatches = 0;

	mutable TArray<FNetworkGUID> Referenced;
	TMap<FNetworkGUID, uint32> Told; // The GUIDs whose paths were sent, each with its position in the sending order.
	TArray<FNetworkGUID> Pending;
	uint32 NumTold = 0;
	struct FSentPaths
	{
		int32 Sequence;
		uint32 NumTold;
	};
	TArray<FSentPaths> SentPaths; // The path messages that are not acknowledged yet.
	uint32 NumToldAndArrived = 0;
	uint32 NumPathsReceived = 0;
};
