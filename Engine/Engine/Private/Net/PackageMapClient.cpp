/*
 * Gives objects network GUIDs and turns GUIDs back into objects. FNetGUIDCache holds those of the
 * server, with Guids leading from object to GUID and Paths from GUID to name and outer, while
 * UPackageMapClient adds those that a client assigns for one connection. Writing a reference notes
 * static GUIDs in Referenced, TakeRequiredPaths numbers their paths and queues them, and SendPaths
 * sends them through the control channel. ReceivedPaths stores them at the other end, where a
 * lookup resolves the outer first and then the name inside it.
 */
#include "Engine/PackageMapClient.h"

#include "Engine/Level.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "Net/ControlChannel.h"
#include "NetPrivate.h"
#include "StaleSweep.h"
#include "UObject/Package.h"
#include "UObject/ReceivedNames.h"
#include "UObject/UObjectHash.h"

// ---------------------------------------------------------------------------------------------------------------------
// GUIDs

FName FNetGUIDCache::GetSharedPackageName(const ULevel* Level) const { return FName(*UWorld::RemovePIEPrefix(Level->GetOutermost()->GetName())); }

UPackage* FNetGUIDCache::FindLevelPackage(FName Name) const
{
	// Searches only the levels of this world, because another world of the process may have loaded the same map.
	for (const TObjectPtr<ULevel>& Level : Driver->World->GetLevels())
	{
		if (GetSharedPackageName(Level) == Name)
		{
			return Level->GetOutermost();
		}
	}
	return nullptr;
}

// Fails for an object whose name may differ between the two ends. An object without an outer is
// taken to be a package.
bool FNetGUIDCache::MakePath(const UObject* Object, FNetObjectPath& OutPath, const UObject*& OutOuter) const
{
	if (!Object->IsNameStableForNetworking())
	{
		return false;
	}
	OutOuter = Object->GetOuter();
	if (OutOuter)
	{
		OutPath.Name = Object->GetFName();
		return true;
	}
	const bool bIsMap = static_cast<const UPackage*>(Object)->HasAnyPackageFlags(PKG_ContainsMap);
	// Play in editor gives map packages a prefix of their own, so /Game/UEDPIE_0_Arena is sent as
	// /Game/Arena. A map is not to be loaded for a reference. The receiver looks for it among the
	// levels of its world.
	OutPath.Name = bIsMap ? FName(*UWorld::RemovePIEPrefix(Object->GetName())) : Object->GetFName();
	OutPath.bMayLoad = !bIsMap;
	return true;
}

FNetworkGUID FNetGUIDCache::GetNetGUID(const UObject* Object) const
{
	const FNetworkGUID* Known = Object ? Guids.Find(Object) : nullptr;
	return Known ? *Known : FNetworkGUID();
}

FNetworkGUID FNetGUIDCache::GetOrAssignNetGUID(const UObject* Object)
{
	if (!IsValid(Object))
	{
		return FNetworkGUID();
	}
	if (const FNetworkGUID* Known = Guids.Find(Object))
	{
		return *Known;
	}

	FNetObjectPath Path;
	Path.Object = const_cast<UObject*>(Object);
	FNetworkGUID Guid;
	const UObject* Outer = nullptr;
	// The persistent level and the world have fixed GUIDs that both ends can make for themselves.
	// Their paths keep an empty name, and TellPath does not send those.
	if (Object == Driver->World->PersistentLevel)
	{
		Guid = FNetworkGUID::Make(LevelIndex, true, false);
	}
	else if (Object == Driver->World)
	{
		Guid = FNetworkGUID::Make(WorldIndex, true, false);
	}
	else if (MakePath(Object, Path, Outer))
	{
		if (Outer)
		{
			// The outer gets its number first. If NextIndex is 20 and a new object lies in a new
			// package, the package gets 20 and the object 21. If the outer cannot have a GUID,
			// nothing is stored for the object.
			Path.Outer = GetOrAssignNetGUID(Outer);
			if (!Path.Outer.IsValid())
			{
				return FNetworkGUID();
			}
		}
		Guid = FNetworkGUID::Make(NextIndex++, true, false);
	}
	else if (Object->IsSupportedForNetworking())
	{
		// A dynamic GUID has no name to search for. The other end learns its object through
		// RegisterObject.
		Guid = FNetworkGUID::Make(NextIndex++, false, false);
	}
	else
	{
		return FNetworkGUID();
	}
	Guids.Add(Object, Guid);
	Paths.Add(Guid, Path);
	return Guid;
}

UObject* FNetGUIDCache::GetObjectFromNetGUID(const FNetworkGUID& Guid)
{
	FNetObjectPath* Path = Paths.Find(Guid);
	// The object may have been destroyed since. A static GUID is then resolved again by name.
	if (UObject* Known = Path ? Path->Object.Get() : nullptr)
	{
		return Known;
	}
	if (Guid == FNetworkGUID::Make(LevelIndex, true, false))
	{
		return Driver->World->PersistentLevel;
	}
	if (Guid == FNetworkGUID::Make(WorldIndex, true, false))
	{
		return Driver->World;
	}
	if (!Path || !Guid.IsStatic())
	{
		return nullptr;
	}
	UObject* Outer = nullptr;
	if (Path->Outer.IsValid())
	{
		Outer = GetObjectFromNetGUID(Path->Outer);
		if (!Outer)
		{
			return nullptr;
		}
		Path = Paths.Find(Guid); // loading may have added other paths, and moved this one
	}
	UObject* Object = Resolve(*Path, Outer);
	if (Object)
	{
		// Lets GetNetGUID find the server's GUID for this object, so that a client does not assign
		// one of its own.
		Guids.Add(Object, Guid);
	}
	return Object;
}

// With an outer, this only searches in memory. Loading concerns packages alone, and needs the
// consent of both the path and the caller.
UObject* FNetGUIDCache::Resolve(FNetObjectPath& Path, UObject* Outer, bool bMayLoad) const
{
	UObject* Object = nullptr;
	if (Outer)
	{
		Object = StaticFindObjectFast(nullptr, Outer, Path.Name);
	}
	else
	{
		Object = Path.bMayLoad ? FindPackage(nullptr, *Path.Name.ToString()) : FindLevelPackage(Path.Name);
		if (!Object && Path.bMayLoad && bMayLoad && !Path.bCannotLoad)
		{
			// A package that is unloaded later may be loaded again, but one that has failed to load is not tried again.
			Object = LoadPackage(nullptr, *Path.Name.ToString(), LOAD_NoWarn | LOAD_Quiet);
			Path.bCannotLoad = !Object;
			UE_CLOG(!Object && !Driver->IsServer(), LogNet, Warning,
				TEXT("The server uses %s, which this client's content lacks. What needs it is not shown here."), *Path.Name.ToString());
		}
	}
	if (!IsValid(Object))
	{
		return nullptr;
	}
	Path.Object = Object;
	return Object;
}

void FNetGUIDCache::RegisterObject(const FNetworkGUID& Guid, UObject* Object)
{
	FNetObjectPath& Path = Paths.FindOrAdd(Guid);
	// Registering the same object again is not an arrival.
	if (Path.Object != Object)
	{
		Path.Object = Object;
		++NumArrivals;
	}
	Guids.Add(Object, Guid);
}

void FNetGUIDCache::RegisterPath(const FNetworkGUID& Guid, const FNetObjectPath& Path)
{
	// Replaces an earlier entry together with its object pointer, so the next lookup goes by name
	// again.
	Paths.Add(Guid, Path);
	++NumArrivals;
}

void FNetGUIDCache::RemoveStale(const FStaleSweep& Sweep)
{
	Sweep.RemoveFrom(Guids,
		[this](const FObjectKey& Object, const FNetworkGUID& Guid)
		{
			if (Object.ResolveObjectPtr())
			{
				return false;
			}
			// On a client, an actor that becomes relevant again is a new object with the same GUID. An object with a path may also be found again.
			const FNetObjectPath* const Path = Paths.Find(Guid);
			// The path stays if another object has taken over the GUID. A client also keeps static
			// paths, since it could not make them itself.
			if (Path && !Path->Object.IsValid() && (Driver->IsServer() || Guid.IsDynamic()))
			{
				Paths.Remove(Guid);
			}
			return true;
		});
}

void FNetGUIDCache::RemoveSubobjectsOf(const UObject* Object, bool bMayReturn)
{
	ForEachObjectWithOuter(Object,
		[this, bMayReturn](UObject* Subobject)
		{
			const FNetworkGUID* const Known = Guids.Find(Subobject);
			if (!Known)
			{
				return;
			}
			// With bMayReturn the GUIDs and paths stay, but the subobjects are marked as garbage
			// all the same. Paths has to come first here, because Known points into Guids.
			if (!bMayReturn)
			{
				Paths.Remove(*Known);
				Guids.Remove(Subobject);
			}
			Subobject->MarkAsGarbage();
		});
}

// ---------------------------------------------------------------------------------------------------------------------
// References of one connection

void UPackageMapClient::Initialize(UNetConnection* InConnection, TSharedPtr<FNetGUIDCache> InGuidCache)
{
	Connection = InConnection;
	GuidCache = InGuidCache;
}

FNetworkGUID UPackageMapClient::GetNetGUIDFromObject(const UObject* InObject) const
{
	if (!IsValid(InObject))
	{
		return FNetworkGUID();
	}
	FNetworkGUID Guid;
	if (!Connection || Connection->Driver->IsServer())
	{
		Guid = GuidCache->GetOrAssignNetGUID(InObject);
	}
	else
	{
		Guid = GuidCache->GetNetGUID(InObject);
		// A GUID from the server takes precedence over one that the client has assigned before.
		const FNetworkGUID* Own = Guid.IsValid() ? nullptr : ClientGuids.Find(InObject);
		FNetObjectPath Path;
		const UObject* Outer = nullptr;
		if (Own)
		{
			Guid = *Own;
		}
		else if (!Guid.IsValid() && GuidCache->MakePath(InObject, Path, Outer))
		{
			// The server has not assigned a GUID, so the client assigns one for this connection.
			Path.Outer = GetNetGUIDFromObject(Outer);
			Path.Object = const_cast<UObject*>(InObject);
			// A package has no outer and passes. For anything else the outer needs a GUID first,
			// from either end, or the path would lead nowhere.
			if (!Outer || Path.Outer.IsValid())
			{
				Guid = FNetworkGUID::Make(NextClientIndex++, true, true);
				ClientGuids.Add(InObject, Guid);
				ClientPaths.Add(Guid, Path);
			}
		}
	}
	// Only static GUIDs depend on a path that the other end must have. The list grows until
	// TakeReferenced or TakeRequiredPaths empties it.
	if (Guid.IsStatic())
	{
		Referenced.AddUnique(Guid);
	}
	return Guid;
}

UObject* UPackageMapClient::GetObjectFromNetGUID(const FNetworkGUID& NetGUID, bool bIgnoreMustBeMapped)
{
	if (!NetGUID.IsValid())
	{
		return nullptr;
	}
	if (!NetGUID.IsFromClient())
	{
		return GuidCache->GetObjectFromNetGUID(NetGUID);
	}
	FNetObjectPath* Path = ClientPaths.Find(NetGUID);
	if (!Path)
	{
		return nullptr;
	}
	UObject* Known = Path->Object.Get();
	if (Known && Known->IsNameStableForNetworking())
	{
		return Known;
	}
	UObject* Outer = Path->Outer.IsValid() ? GetObjectFromNetGUID(Path->Outer, false) : nullptr;
	if (Path->Outer.IsValid() && !Outer)
	{
		return nullptr;
	}
	// A client may refer to content that the server has not loaded yet. The limit keeps it from making the server search for files all the time.
	constexpr int32 MaxLoads = 1000;
	const bool bWasHere = !Path->Object.IsExplicitlyNull();
	// The order of the conditions decides what counts against the limit: only a package that has
	// neither been found nor failed to load before. From the 1001st on, such a package is still
	// found if it is in memory, but not loaded.
	UObject* Object = GuidCache->Resolve(*Path, Outer, Outer || bWasHere || Path->bCannotLoad || ++NumClientLoads <= MaxLoads);
	// The client must not reach objects by name that only exist on the server.
	return Object && Object->IsNameStableForNetworking() ? Object : nullptr;
}

bool UPackageMapClient::SerializeObject(FArchive& Ar, UClass* InClass, UObject*& Obj, FNetworkGUID* OutNetGUID)
{
	FNetworkGUID Guid;
	if (Ar.IsSaving())
	{
		Guid = GetNetGUIDFromObject(Obj);
		Ar << Guid;
		if (OutNetGUID)
		{
			*OutNetGUID = Guid;
		}
		return true;
	}

	Ar << Guid;
	Obj = nullptr;
	if (OutNetGUID)
	{
		*OutNetGUID = Guid;
	}
	// A null reference is a success. Only a broken archive returns false here.
	if (Ar.IsError() || !Guid.IsValid())
	{
		return !Ar.IsError();
	}
	Obj = GetObjectFromNetGUID(Guid, false);
	if (bTracksReferences && (!Obj || Obj->GetWorld()))
	{
		TrackedReferences.Add(Guid, Obj);
	}
	if (!Obj)
	{
		// False tells the caller that the object is not here yet, and the reference has been
		// tracked if tracking is on.
		return false;
	}
	if (InClass && !Obj->IsA(InClass) && !Obj->GetClass()->ImplementsInterface(InClass))
	{
		constexpr int32 MaxToldMismatches = 10; // a limit, because the other end could fill the disk with log lines
		if (NumToldMismatches < MaxToldMismatches)
		{
			++NumToldMismatches;
			UE_LOG(LogNet, Warning, TEXT("The other end has sent a reference to %s, where a %s is expected"), *Obj->GetFullName(), *InClass->GetName());
		}
		// A wrong class gives null but still returns true, because waiting would not change the
		// class.
		Obj = nullptr;
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sending paths

TArray<FNetworkGUID> UPackageMapClient::TakeReferenced() { return MoveTemp(Referenced); }

FNetObjectPath* UPackageMapClient::FindPath(const FNetworkGUID& Guid) { return Guid.IsFromClient() ? ClientPaths.Find(Guid) : GuidCache->FindPath(Guid); }

// Returns the path's place in the order of sending, counted from 1, or 0 if nothing has to be
// sent. The outer goes first: with NumTold at 7, a new outer gets 8 and the object 9, so whoever
// has received 9 paths has both.
uint32 UPackageMapClient::TellPath(const FNetworkGUID& Guid)
{
	if (const uint32* Place = Told.Find(Guid))
	{
		return *Place;
	}
	const FNetObjectPath* Path = FindPath(Guid);
	if (!Path || Path->Name.IsNone() || (!Guid.IsFromClient() && !Connection->Driver->IsServer()))
	{
		return 0; // the other end already has all of them
	}
	if (Path->Outer.IsStatic())
	{
		TellPath(Path->Outer);
	}
	Pending.Add(Guid);
	return Told.Add(Guid, ++NumTold);
}

// Returns the place of the last path that a message with these references depends on, or 0 if all
// of them are known to have arrived.
uint32 UPackageMapClient::TakeRequiredPaths()
{
	uint32 Required = 0;
	for (const FNetworkGUID& Guid : Referenced)
	{
		Required = FMath::Max(Required, TellPath(Guid));
	}
	Referenced.Reset();

	int32 NumArrived = 0;
	const int32 FirstUnacked = Connection->GetControlChannel()->GetFirstUnacked();
	// Entries are in the order of sending. With (Sequence 4, NumTold 10) and (5, 12) and a first
	// unacknowledged sequence of 5, 10 paths have arrived: a required 9 gives 0, a required 11
	// gives 11.
	for (; NumArrived < SentPaths.Num() && SentPaths[NumArrived].Sequence < FirstUnacked; ++NumArrived)
	{
		NumToldAndArrived = SentPaths[NumArrived].NumTold;
	}
	SentPaths.RemoveAt(0, NumArrived);
	return Required > NumToldAndArrived ? Required : 0;
}

void UPackageMapClient::SendPaths()
{
	constexpr int32 MaxPaths = 1024; // So many fit into a message, however long their names are.
	static_assert(MaxPaths * (NAME_SIZE * sizeof(TCHAR) + 64) < NetLimits::MaxBunchBytes);
	for (int32 First = 0; First < Pending.Num(); First += MaxPaths)
	{
		const int32 End = FMath::Min(First + MaxPaths, Pending.Num());
		FOutBunch Bunch = Connection->GetControlChannel()->MakeMessage(ENetMessage::Paths);
		uint32 Num = uint32(End - First);
		Bunch.SerializeIntPacked(Num);
		for (int32 Index = First; Index < End; ++Index)
		{
			FNetObjectPath Path;
			if (const FNetObjectPath* Known = FindPath(Pending[Index]))
			{
				Path = *Known;
			}
			FString Name = Path.Name.ToString();
			Bunch << Pending[Index] << Path.Outer << Name;
			Bunch.WriteBit(Path.bMayLoad);
		}
		Connection->GetControlChannel()->SendBunch(Bunch);
		// Paths still pending after this message are subtracted. With 1500 pending and NumTold at
		// 2000, the first message ends at 2000 - 476 = 1524 and the second at 2000.
		SentPaths.Add({ Connection->GetControlChannel()->GetLastSent(), NumTold - uint32(Pending.Num() - End) });
	}
	Pending.Reset();
}

void UPackageMapClient::ReceivedPaths(FInBunch& Bunch)
{
	const bool bFromClient = Connection->Driver->IsServer();
	uint32 Num = 0;
	Bunch.SerializeIntPacked(Num);
	for (uint32 Count = 0; Count < Num && !Bunch.IsError(); ++Count)
	{
		FNetworkGUID Guid;
		FNetObjectPath Path;
		FString Name;
		Bunch << Guid << Path.Outer << Name;
		Path.bMayLoad = Bunch.ReadBit() != 0;
		// Each end may only name GUIDs of its own kind, so a client cannot replace a path of the
		// server. The limit bounds the memory that one client can take.
		if (Bunch.IsError() || !Guid.IsStatic() || Guid.IsFromClient() != bFromClient || Path.Outer == Guid || Name.IsEmpty() || Name.Len() >= NAME_SIZE
			|| (bFromClient && ClientPaths.Num() >= NetLimits::MaxClientPaths))
		{
			Bunch.SetError();
			return;
		}
		Path.Name = MakeReceivedName(Name);
		if (bFromClient)
		{
			// The path of an outer must have arrived before, so that paths cannot form a circle.
			if (ClientPaths.Contains(Guid) || (Path.Outer.IsFromClient() && !ClientPaths.Contains(Path.Outer)))
			{
				Bunch.SetError();
				return;
			}
			ClientPaths.Add(Guid, Path);
		}
		else
		{
			GuidCache->RegisterPath(Guid, Path);
		}
		// Counts the paths one by one, as NumTold does at the sending end.
		++NumPathsReceived;
	}
}

void UPackageMapClient::RemoveStale(const FStaleSweep& Sweep)
{
	// FindPath looks in the map that fits the GUID's origin, so this covers both kinds.
	Sweep.RemoveFrom(Told, [this](const FNetworkGUID& Guid, uint32) { return !FindPath(Guid); });
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(PackageMapClient)
