/*
 * Serializes names, object references and soft paths for network connections, and tracks which
 * references have no object yet. Names and paths travel as text, while object references are left
 * to the package map of the archive. The writer and the reader share one set of operators, so both
 * sides keep to the same format. What arrives is checked before it becomes a name or a path. The
 * reason for the last failed RPC check is kept for each thread.
 */
#include "UObject/CoreNet.h"

#include "Serialization/Archive.h"
#include "UObject/ObjectPtr.h"
#include "UObject/ReceivedNames.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/WeakObjectPtr.h"

static thread_local FString LastFailedReason;

INetDeltaBaseState::~INetDeltaBaseState() = default;
INetSerializeCB::~INetSerializeCB() = default;

void RPC_ResetLastFailedReason() { LastFailedReason.Reset(); }

void RPC_ValidateFailed(const TCHAR* Reason) { LastFailedReason = Reason; }

// An empty reason counts as none. The pointer leads into the string of this thread and holds only
// until that is set or reset.
const TCHAR* RPC_GetLastFailedReason() { return LastFailedReason.IsEmpty() ? nullptr : *LastFailedReason; }

bool FNetReferences::HasMissing() const
{
	for (const auto& [Guid, Object] : Objects)
	{
		if (!Object.IsValid())
		{
			return true;
		}
	}
	return false;
}

bool FNetReferences::HasArrivals(UPackageMap& Map) const
{
	for (const auto& [Guid, Object] : Objects)
	{
		// Asks the map only about references without an object, so true means that at least one of
		// them can be resolved now.
		if (!Object.IsValid() && Map.GetObjectFromNetGUID(Guid, false))
		{
			return true;
		}
	}
	return false;
}

// With true this gives the references that have an object, and with false those that are missing
// or whose object is gone.
TSet<FNetworkGUID> FNetReferences::GetGuids(bool bMapped) const
{
	TSet<FNetworkGUID> Guids;
	for (const auto& [Guid, Object] : Objects)
	{
		if (Object.IsValid() == bMapped)
		{
			Guids.Add(Guid);
		}
	}
	return Guids;
}

bool UPackageMap::SerializeName(FArchive& Ar, FName& InName)
{
	FString Text = Ar.IsLoading() ? FString() : InName.ToString();
	Ar << Text;
	if (Ar.IsLoading())
	{
		// A name is never freed, and a text that is too long cannot be one.
		const bool bIsName = Text.Len() < NAME_SIZE;
		// The text must be shorter than NAME_SIZE. Otherwise the archive gets an error and the
		// name becomes empty, so the caller never sees an old value.
		if (!bIsName)
		{
			Ar.SetError();
		}
		InName = bIsName ? MakeReceivedName(Text) : FName();
	}
	return !Ar.IsError();
}

// ---------------------------------------------------------------------------------------------------------------------
// The archives of connections. Writing and reading use the same formats.

namespace
{
	constexpr int64 MaxNetString = 16 * 1024 * 1024;

	void SerializeNetName(FArchive& Ar, UPackageMap* Map, FName& Value)
	{
		if (Map)
		{
			Map->SerializeName(Ar, Value);
			return;
		}
		FString Text = Ar.IsLoading() ? FString() : Value.ToString();
		Ar << Text;
		if (Ar.IsLoading())
		{
			Value = Text.Len() < NAME_SIZE ? MakeReceivedName(Text) : FName();
		}
	}

	void SerializeNetObject(FArchive& Ar, UPackageMap* Map, UObject*& Value)
	{
		if (Map)
		{
			Map->SerializeObject(Ar, UObject::StaticClass(), Value);
		}
		else
		{
			// A reference has no form without a map, so the archive fails instead of writing or
			// reading nothing unnoticed.
			Ar.SetError();
		}
	}

	/** Parses "/Package.Asset:SubPath". The path is null if one of its names is refused. */
	FSoftObjectPath MakeReceivedPath(const FString& Text)
	{
		// "/Game/Lamp.Lamp_C:Body" gives the package /Game/Lamp, the asset Lamp_C and the subpath
		// Body. Without a dot the whole text stays the package, and without a colon all that
		// follows the dot is the asset.
		FString Package = Text, Asset, SubPath;
		if (FString Rest; Text.Split(TEXT("."), &Package, &Rest) && !Rest.Split(TEXT(":"), &Asset, &SubPath))
		{
			Asset = Rest;
		}
		// Checked before the names are made, so a text that is no path adds nothing to the table
		// of names.
		if (!Package.StartsWith(TEXT("/")))
		{
			return FSoftObjectPath();
		}
		const FName PackageName = MakeReceivedName(Package);
		const FName AssetName = MakeReceivedName(Asset);
		// An asset may be missing, as in the path of a package. It is refused only if there was a
		// text and no name came of it.
		const bool bIsRefused = PackageName.IsNone() || (AssetName.IsNone() && !Asset.IsEmpty());
		return bIsRefused ? FSoftObjectPath() : FSoftObjectPath(FTopLevelAssetPath(PackageName, AssetName), SubPath);
	}

	void SerializeNetPath(FArchive& Ar, FSoftObjectPath& Value)
	{
		FString Text = Ar.IsLoading() ? FString() : Value.ToString();
		Ar << Text;
		if (Ar.IsLoading())
		{
			Value = MakeReceivedPath(Text);
		}
	}
}

// The pointer types pass through a plain UObject*, and soft pointers through their path. Each is
// then set again from that local value, which matters when reading, as only the local has received
// the result.
#define DEFINE_NET_ARCHIVE(Archive) \
	FArchive& Archive::operator<<(FName& Value) \
	{ \
		SerializeNetName(*this, PackageMap, Value); \
		return *this; \
	} \
	FArchive& Archive::operator<<(UObject*& Value) \
	{ \
		SerializeNetObject(*this, PackageMap, Value); \
		return *this; \
	} \
	FArchive& Archive::operator<<(FSoftObjectPath& Value) \
	{ \
		SerializeNetPath(*this, Value); \
		return *this; \
	} \
	FArchive& Archive::operator<<(FObjectPtr& Value) \
	{ \
		UObject* Object = Value.Get(); \
		SerializeNetObject(*this, PackageMap, Object); \
		Value = FObjectPtr(Object); \
		return *this; \
	} \
	FArchive& Archive::operator<<(FWeakObjectPtr& Value) \
	{ \
		UObject* Object = Value.Get(); \
		SerializeNetObject(*this, PackageMap, Object); \
		Value = Object; \
		return *this; \
	} \
	FArchive& Archive::operator<<(FSoftObjectPtr& Value) \
	{ \
		FSoftObjectPath Path = Value.ToSoftObjectPath(); \
		SerializeNetPath(*this, Path); \
		Value = FSoftObjectPtr(Path); \
		return *this; \
	}

DEFINE_NET_ARCHIVE(FNetBitWriter)
DEFINE_NET_ARCHIVE(FNetBitReader)

FNetBitWriter::FNetBitWriter()
	: FNetBitWriter(nullptr, 0)
{}

// The second argument of the base lets the buffer grow, so InMaxBits is the starting size and not
// a limit. That is why the default constructor can pass 0.
FNetBitWriter::FNetBitWriter(UPackageMap* InPackageMap, int64 InMaxBits)
	: FBitWriter(InMaxBits, true)
	, PackageMap(InPackageMap)
{
	ArIsNetArchive = true;
}

FNetBitReader::FNetBitReader(UPackageMap* InPackageMap, const uint8* Src, int64 CountBits)
	: FBitReader(Src, CountBits)
	, PackageMap(InPackageMap)
{
	ArIsNetArchive = true;
	// Bounds the length that a received string may claim, so a wrong length does not lead to a
	// huge allocation.
	ArMaxSerializeSize = MaxNetString;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(CoreNet)
