#pragma once

#include "Containers/UnrealString.h"

class FArchive;

enum class EVersionComponent
{
	Major,
	Minor,
	Patch,
	Changelist,
	Branch
};

enum class EVersionComparison
{
	Neither,
	First,
	Second
};

/** A version with three numbers, and the changelist that it was built from. A build from a working copy has changelist 0. */
class CORE_API FEngineVersionBase
{
public:
	FEngineVersionBase() = default;
	FEngineVersionBase(uint16 InMajor, uint16 InMinor, uint16 InPatch = 0, uint32 InChangelist = 0)
		: Major(InMajor)
		, Minor(InMinor)
		, Patch(InPatch)
		, Changelist(InChangelist)
	{}

	/** Returns the changelist without the bit that marks a licensee's build. */
	uint32 GetChangelist() const { return Changelist & 0x7fffffffu; }
	bool HasChangelist() const { return GetChangelist() != 0; }
	bool IsLicenseeVersion() const { return (Changelist & 0x80000000u) != 0; }
	bool IsEmpty() const { return Major == 0 && Minor == 0 && Patch == 0; }

	/** Returns which version is newer, and the first part in which they differ. */
	static EVersionComparison GetNewest(const FEngineVersionBase& First, const FEngineVersionBase& Second, EVersionComponent* OutComponent);

protected:
	uint16 Major = 0;
	uint16 Minor = 0;
	uint16 Patch = 0;
	uint32 Changelist = 0;
};

/** The version of an engine, with the name of its branch. */
class CORE_API FEngineVersion : public FEngineVersionBase
{
public:
	FEngineVersion() = default;
	FEngineVersion(uint16 InMajor, uint16 InMinor, uint16 InPatch, uint32 InChangelist, const FString& InBranch)
	{
		Set(InMajor, InMinor, InPatch, InChangelist, InBranch);
	}

	void Set(uint16 InMajor, uint16 InMinor, uint16 InPatch, uint32 InChangelist, const FString& InBranch);
	void Empty() { *this = FEngineVersion(); }

	/** Returns the version of the running engine. */
	static const FEngineVersion& Current();
	static const FEngineVersion& CompatibleWith() { return Current(); }

	bool IsCompatibleWith(const FEngineVersionBase& Other) const;
	/** Returns a text such as "5.3.2-123+++Branch", up to and including LastComponent. */
	FString ToString(EVersionComponent LastComponent = EVersionComponent::Branch) const;
	static bool Parse(const FString& Text, FEngineVersion& OutVersion);

	friend CORE_API FArchive& operator<<(FArchive& Ar, FEngineVersion& Version);

private:
	FString Branch;
};
