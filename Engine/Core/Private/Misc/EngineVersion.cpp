/*
 * Compares, prints, parses and stores engine versions, and derives the network version from them.
 * GetNewest is the basis of the compatibility check, and ToString and Parse share the form
 * "5.3.2-123+Branch". The current engine version and the project version live in function statics,
 * which are created on first use. The network version is computed anew on each call, so a new
 * project version takes effect at once.
 */
#include "Misc/EngineVersion.h"

#include "BuildSettings.h"
#include "Misc/Crc.h"
#include "Misc/NetworkVersion.h"
#include "Serialization/Archive.h"

EVersionComparison FEngineVersionBase::GetNewest(const FEngineVersionBase& First, const FEngineVersionBase& Second, EVersionComponent* OutComponent)
{
	// The rows must keep the order of EVersionComponent, because the index is cast to it below.
	const uint32 Parts[][2] = {
		{ First.Major, Second.Major },
		{ First.Minor, Second.Minor },
		{ First.Patch, Second.Patch },
		{ First.GetChangelist(), Second.GetChangelist() },
	};
	for (int32 Index = 0; Index < 4; ++Index)
	{
		// Changelists can only be compared if both have the same owner, and if neither is that of a working copy.
		const bool bComparable = Index < 3 || (First.IsLicenseeVersion() == Second.IsLicenseeVersion() && First.HasChangelist() && Second.HasChangelist());
		// The first difference decides: 5.3.2 against 5.4.0 ends at the minor number with Second.
		// Changelists that cannot be compared count as equal. If nothing differs, OutComponent is
		// not written.
		if (bComparable && Parts[Index][0] != Parts[Index][1])
		{
			if (OutComponent)
			{
				*OutComponent = static_cast<EVersionComponent>(Index);
			}
			return Parts[Index][0] > Parts[Index][1] ? EVersionComparison::First : EVersionComparison::Second;
		}
	}
	return EVersionComparison::Neither;
}

void FEngineVersion::Set(uint16 InMajor, uint16 InMinor, uint16 InPatch, uint32 InChangelist, const FString& InBranch)
{
	Major = InMajor;
	Minor = InMinor;
	Patch = InPatch;
	Changelist = InChangelist;
	Branch = InBranch;
}

namespace
{
	FEngineVersion& MutableCurrent()
	{
		static FEngineVersion Version(5, 3, 2, static_cast<uint32>(BuildSettings::GetCurrentChangelist()), BuildSettings::GetBranchName());
		return Version;
	}
}

const FEngineVersion& FEngineVersion::Current() { return MutableCurrent(); }

bool FEngineVersion::IsCompatibleWith(const FEngineVersionBase& Other) const
{
	// An empty version on either side fits everything. Otherwise this version must not be older
	// than Other, so swapping the two can change the answer.
	return IsEmpty() || Other.IsEmpty() || GetNewest(*this, Other, nullptr) != EVersionComparison::Second;
}

// Writes the parts up to LastComponent, which relies on the enum running from Major to Branch. An
// empty branch gets no plus sign.
FString FEngineVersion::ToString(EVersionComponent LastComponent) const
{
	FString Result = FString::Printf(TEXT("%u"), Major);
	if (LastComponent >= EVersionComponent::Minor)
	{
		Result.Appendf(TEXT(".%u"), Minor);
	}
	if (LastComponent >= EVersionComponent::Patch)
	{
		Result.Appendf(TEXT(".%u"), Patch);
	}
	if (LastComponent >= EVersionComponent::Changelist)
	{
		Result.Appendf(TEXT("-%u"), GetChangelist());
	}
	if (LastComponent >= EVersionComponent::Branch && !Branch.IsEmpty())
	{
		Result += TEXT("+") + Branch;
	}
	return Result;
}

bool FEngineVersion::Parse(const FString& Text, FEngineVersion& OutVersion)
{
	const auto Number = [](const FString& Digits) { return static_cast<uint32>(FCString::Strtoui64(*Digits, nullptr, 10)); };
	// Starts as the whole text for the case that there is no plus sign. The branch is split off
	// first, so a hyphen within it is not taken for the start of the changelist.
	FString Numbers = Text;
	FString Branch;
	Text.Split(TEXT("+"), &Numbers, &Branch);
	FString Changelist;
	Numbers.Split(TEXT("-"), &Numbers, &Changelist);

	TArray<FString> Parts;
	// Empty parts are kept, so "5..3.2" counts as four parts and is refused.
	if (Numbers.ParseIntoArray(Parts, TEXT("."), false) != 3 || (!Changelist.IsEmpty() && !Changelist.IsNumeric()))
	{
		return false;
	}
	for (const FString& Part : Parts)
	{
		// Set takes 16 bits for each of these numbers, and the casts below would cut a larger one.
		if (!Part.IsNumeric() || Number(Part) > 0xffff)
		{
			return false;
		}
	}
	OutVersion.Set(
		static_cast<uint16>(Number(Parts[0])), static_cast<uint16>(Number(Parts[1])), static_cast<uint16>(Number(Parts[2])), Number(Changelist), Branch);
	return true;
}

FArchive& operator<<(FArchive& Ar, FEngineVersion& Version)
{
	// This order is the stored format; a change makes data written before unreadable.
	return Ar << Version.Major << Version.Minor << Version.Patch << Version.Changelist << Version.Branch;
}

namespace
{
	FString& ProjectVersion()
	{
		static FString Version(TEXT("1.0.0"));
		return Version;
	}
}

void FNetworkVersion::SetProjectVersion(const TCHAR* Version) { ProjectVersion() = Version; }

const FString& FNetworkVersion::GetProjectVersion() { return ProjectVersion(); }

uint32 FNetworkVersion::GetLocalNetworkVersion(bool bAllowOverrideDelegate)
{
	const FString Version = FString::Printf(
		TEXT("%s, NetCL: %u, Protocol: %u"), *ProjectVersion(), GetNetworkCompatibleChangelist(), GetEngineNetworkProtocolVersion());
	// Lower case makes the hash ignore the case of the project version. A difference in any of the
	// three values changes the hashed text.
	return FCrc::StrCrc32(*Version.ToLower());
}

uint32 FNetworkVersion::GetNetworkCompatibleChangelist() { return FEngineVersion::CompatibleWith().GetChangelist(); }
