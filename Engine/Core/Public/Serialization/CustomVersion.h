#pragma once

#include "Containers/Array.h"
#include "Misc/Guid.h"
#include "UObject/NameTypes.h"

class FArchive;

/** The version of one kind of data: who owns the kind counts its changes. */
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

	/** Key and number: what files hold. */
	CORE_API friend FArchive& operator<<(FArchive& Ar, FCustomVersion& Version);
};
using FCustomVersionArray = TArray<FCustomVersion>;

/** How a set of versions is stored. */
struct ECustomVersionSerializationFormat
{
	enum Type
	{
		Guids, // with the names of the kinds
		Optimized,
		Latest = Optimized
	};
};

/** The versions with which data was written. */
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

/** The versions that the loaded libraries write. */
class CORE_API FCurrentCustomVersions
{
public:
	static FCustomVersionContainer GetAll();
	/** False for a kind that nobody registered. */
	static bool Find(const FGuid& CustomKey, FCustomVersion& OutVersion);
};

/** Registers a kind of data for as long as the object lives: a static one for as long as its library is loaded. */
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
