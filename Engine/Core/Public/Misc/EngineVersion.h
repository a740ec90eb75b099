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

/** Three numbers and the changelist that a build was made from. A build from a working copy has changelist 0. */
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

	/** Without the mark of a licensee. */
	uint32 GetChangelist() const { return Changelist & 0x7fffffffu; }
	bool HasChangelist() const { return GetChangelist() != 0; }
	bool IsLicenseeVersion() const { return (Changelist & 0x80000000u) != 0; }
	bool IsEmpty() const { return Major == 0 && Minor == 0 && Patch == 0; }

	/** Which one is newer, and the first part in which they differ. */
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

	/** That of the running process. */
	static const FEngineVersion& Current();
	static const FEngineVersion& CompatibleWith() { return Current(); }

	bool IsCompatibleWith(const FEngineVersionBase& Other) const;
	/** "5.3.2-123+++Branch", as far as the component. */
	FString ToString(EVersionComponent LastComponent = EVersionComponent::Branch) const;
	static bool Parse(const FString& Text, FEngineVersion& OutVersion);

	friend CORE_API FArchive& operator<<(FArchive& Ar, FEngineVersion& Version);

private:
	FString Branch;
};
