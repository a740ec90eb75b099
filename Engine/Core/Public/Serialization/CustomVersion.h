#pragma once

#include "Containers/Array.h"
#include "Misc/Guid.h"
#include "UObject/NameTypes.h"

class FArchive;

/** The version of one kind of data. The code that owns this kind increases it with each change of the format. */
struct FCustomVersion
{
	FGuid Key;
	int32 Version = 0;
	FName FriendlyName;

	FCustomVersion() = default;
	FCustomVersion(const FGuid& InKey, int32 InVersion, FName InFriendlyName)
		: Key(InKey)
		, Version(InVersion)
		, FriendlyName(InFriendlyName)
	{}

	FName GetFriendlyName() const { return FriendlyName; }
	bool operator==(const FCustomVersion& Other) const { return Key == Other.Key; }

	/** Writes or reads the key and the number. */
	CORE_API friend FArchive& operator<<(FArchive& Ar, FCustomVersion& Version);
};
using FCustomVersionArray = TArray<FCustomVersion>;

/** How a list of versions is stored. */
struct ECustomVersionSerializationFormat
{
	enum Type
	{
		Guids, // also stores the names of the kinds
		Optimized,
		Latest = Optimized
	};
};

/** The versions with which some data was written. */
class CORE_API FCustomVersionContainer
{
public:
	const FCustomVersionArray& GetAllVersions() const { return Versions; }
	const FCustomVersion* GetVersion(const FGuid& CustomKey) const;
	FName GetFriendlyName(const FGuid& CustomKey) const;
	void SetVersion(const FGuid& CustomKey, int32 NewVersion, FName FriendlyName);
	void SetVersionUsingRegistry(const FGuid& CustomKey);
	void Empty() { Versions.Empty(); }

	void Serialize(FArchive& Ar, ECustomVersionSerializationFormat::Type Format = ECustomVersionSerializationFormat::Latest);
	friend FArchive& operator<<(FArchive& Ar, FCustomVersionContainer& Container)
	{
		Container.Serialize(Ar);
		return Ar;
	}

private:
	FCustomVersionArray Versions;
};

/** The versions in which the loaded libraries write data. */
class CORE_API FCurrentCustomVersions
{
public:
	static FCustomVersionContainer GetAll();
	/** Returns false if nobody has registered this kind of data. */
	static bool Find(const FGuid& CustomKey, FCustomVersion& OutVersion);
};

/** Registers a kind of data while this object exists. A static one lasts until its library is unloaded. */
class CORE_API FCustomVersionRegistration
{
public:
	FCustomVersionRegistration(const FGuid& InKey, int32 Version, const TCHAR* InFriendlyName);
	~FCustomVersionRegistration();
	FCustomVersionRegistration(const FCustomVersionRegistration&) = delete;
	FCustomVersionRegistration& operator=(const FCustomVersionRegistration&) = delete;

private:
	const FGuid Key;
};
