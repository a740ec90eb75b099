/*
 * Keeps a process-wide list of version numbers by key, and containers that carry such numbers in
 * archives. Registration objects add an entry when they are constructed and drop it when the last
 * one for that key is destroyed. Readers copy entries out under the shared lock, so no pointer
 * into the registry leaves this code. A container is filled by hand, from the registry or by
 * loading, and holds at most one entry per key as long as SetVersion does the adding.
 */
#include "Serialization/CustomVersion.h"

#include "CoreGlobals.h"
#include "HAL/CriticalSection.h"
#include "Misc/ScopeRWLock.h"
#include "Serialization/Archive.h"

#include <algorithm>

namespace
{
	struct FRegisteredVersion
	{
		FCustomVersion Version;
		int32 NumRegistrations = 1;
	};

	// It is never destroyed, because static objects unregister from it until the very end.
	struct FRegistry
	{
		FRWLock Lock;
		TArray<FRegisteredVersion> Versions;

		// The caller must hold the lock for as long as it uses the result, because adding or
		// removing an entry can move the others.
		FRegisteredVersion* Find(const FGuid& Key)
		{
			return Versions.FindByPredicate([&Key](const FRegisteredVersion& Entry) { return Entry.Version.Key == Key; });
		}

		static FRegistry& Get()
		{
			// Created on first use, so static objects in other files can register whatever order
			// they are constructed in.
			static FRegistry& Registry = *new FRegistry();
			return Registry;
		}
	};
}

FCustomVersionRegistration::FCustomVersionRegistration(const FGuid& InKey, int32 Version, const TCHAR* InFriendlyName)
	: Key(InKey)
{
	FRegistry& Registry = FRegistry::Get();
	FWriteScopeLock Guard(Registry.Lock);
	if (FRegisteredVersion* Found = Registry.Find(InKey))
	{
		++Found->NumRegistrations;
		// The first number stays in force. If 5 is registered and then 7, the entry keeps 5 and
		// counts two registrations.
		if (Found->Version.Version != Version)
		{
			UE_LOG(LogSerialization, Error, TEXT("The version %s is registered with the numbers %d and %d"), InFriendlyName, Found->Version.Version, Version);
		}
		return;
	}
	Registry.Versions.Add({ FCustomVersion(InKey, Version, InFriendlyName) });
}

FCustomVersionRegistration::~FCustomVersionRegistration()
{
	FRegistry& Registry = FRegistry::Get();
	FWriteScopeLock Guard(Registry.Lock);
	FRegisteredVersion* Found = Registry.Find(Key);
	// With two registrations, the first destructor lowers the count to 1 and keeps the entry; the
	// second reaches 0 and removes it.
	if (Found && --Found->NumRegistrations == 0)
	{
		Registry.Versions.RemoveAt(int32(Found - Registry.Versions.GetData()));
	}
}

FCustomVersionContainer FCurrentCustomVersions::GetAll()
{
	FRegistry& Registry = FRegistry::Get();
	FReadScopeLock Guard(Registry.Lock);
	FCustomVersionContainer All;
	for (const FRegisteredVersion& Entry : Registry.Versions)
	{
		All.SetVersion(Entry.Version.Key, Entry.Version.Version, Entry.Version.FriendlyName);
	}
	return All;
}

// OutVersion is left as it was if the key is not registered.
bool FCurrentCustomVersions::Find(const FGuid& CustomKey, FCustomVersion& OutVersion)
{
	FRegistry& Registry = FRegistry::Get();
	FReadScopeLock Guard(Registry.Lock);
	const FRegisteredVersion* Found = Registry.Find(CustomKey);
	if (Found)
	{
		OutVersion = Found->Version;
	}
	return Found != nullptr;
}

FArchive& operator<<(FArchive& Ar, FCustomVersion& Version) { return Ar << Version.Key << Version.Version; }

// The result points into Versions, so it may dangle once an entry is added or the container is
// loaded.
const FCustomVersion* FCustomVersionContainer::GetVersion(const FGuid& CustomKey) const
{
	return Versions.FindByPredicate([&CustomKey](const FCustomVersion& Version) { return Version.Key == CustomKey; });
}

FName FCustomVersionContainer::GetFriendlyName(const FGuid& CustomKey) const
{
	const FCustomVersion* Found = GetVersion(CustomKey);
	return Found ? Found->FriendlyName : FName();
}

void FCustomVersionContainer::SetVersion(const FGuid& CustomKey, int32 NewVersion, FName FriendlyName)
{
	if (FCustomVersion* Found = const_cast<FCustomVersion*>(GetVersion(CustomKey)))
	{
		Found->Version = NewVersion;
		Found->FriendlyName = FriendlyName;
		return;
	}
	Versions.Add(FCustomVersion(CustomKey, NewVersion, FriendlyName));
}

void FCustomVersionContainer::SetVersionUsingRegistry(const FGuid& CustomKey)
{
	FCustomVersion Registered;
	if (FCurrentCustomVersions::Find(CustomKey, Registered))
	{
		SetVersion(CustomKey, Registered.Version, Registered.FriendlyName);
	}
	else
	{
		UE_LOG(LogSerialization, Error, TEXT("The version %s is used, but nobody has registered it"), *CustomKey.ToString());
	}
}

void FCustomVersionContainer::Serialize(FArchive& Ar, ECustomVersionSerializationFormat::Type Format)
{
	int32 Num = Versions.Num();
	Ar << Num;
	if (!Ar.IsLoading())
	{
		for (FCustomVersion& Version : Versions)
		{
			Ar << Version;
			if (Format == ECustomVersionSerializationFormat::Guids)
			{
				FString Name = Version.FriendlyName.ToString();
				Ar << Name;
			}
		}
		return;
	}

	Versions.Empty();
	// The least that an entry takes: 16 bytes of key and 4 of number. The Guids format adds a name
	// to that.
	constexpr int64 StoredSize = sizeof(FGuid) + sizeof(int32);
	constexpr int32 MaxKinds = 4096; // far more than all libraries together register
	// The count comes from the archive, so it is checked before the loop relies on it.
	if (!Ar.CheckCount(Num, StoredSize) || Num > MaxKinds)
	{
		Ar.SetError();
		return;
	}
	for (int32 Index = 0; Index < Num && !Ar.IsError(); ++Index)
	{
		FCustomVersion Version;
		Ar << Version;
		FCustomVersion Registered;
		if (Format == ECustomVersionSerializationFormat::Guids)
		{
			FString Name;
			Ar << Name;
			Version.FriendlyName = FName(*Name);
		}
		else if (FCurrentCustomVersions::Find(Version.Key, Registered))
		{
			// This format stores no name, so it is looked up here. An unregistered key keeps its
			// number all the same.
			Version.FriendlyName = Registered.FriendlyName;
		}
		// If a key occurs twice in the archive, the later entry replaces the earlier one.
		SetVersion(Version.Key, Version.Version, Version.FriendlyName);
	}
}
