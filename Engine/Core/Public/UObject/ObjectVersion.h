#pragma once

#include "CoreTypes.h"

class FArchive;

/** Versions of the engine's formats in its fourth generation. Only those that readers ask for are listed. */
enum EUnrealEngineObjectUE4Version
{
	VER_UE4_OLDEST_LOADABLE_PACKAGE = 214,
	VER_UE4_CORRECT_LICENSEE_FLAG = 522,
	VER_UE4_AUTOMATIC_VERSION = VER_UE4_CORRECT_LICENSEE_FLAG
};

/** Versions of the engine's formats in its fifth generation. Only those that readers ask for are listed. */
enum class EUnrealEngineObjectUE5Version : uint32
{
	INITIAL_VERSION = 1000,
	LARGE_WORLD_COORDINATES = 1004, // vectors and transforms are stored with double precision
	FSOFTOBJECTPATH_REMOVE_ASSET_PATH_FNAMES = 1007, // soft paths store the names of the package and of the asset separately
	AUTOMATIC_VERSION = 1009
};

/** The version of the engine's formats. It has one number for each generation of the engine. */
struct FPackageFileVersion
{
	int32 FileVersionUE4 = 0;
	int32 FileVersionUE5 = 0;

	constexpr FPackageFileVersion() = default;
	constexpr FPackageFileVersion(int32 UE4Version, EUnrealEngineObjectUE5Version UE5Version)
		: FileVersionUE4(UE4Version)
		, FileVersionUE5(int32(UE5Version))
	{}

	constexpr void Reset() { *this = FPackageFileVersion(); }

	constexpr bool operator==(const FPackageFileVersion& Other) const = default;

	constexpr bool operator==(EUnrealEngineObjectUE4Version Version) const { return FileVersionUE4 == Version; }
	constexpr bool operator<(EUnrealEngineObjectUE4Version Version) const { return FileVersionUE4 < Version; }
	constexpr bool operator<=(EUnrealEngineObjectUE4Version Version) const { return FileVersionUE4 <= Version; }
	constexpr bool operator>(EUnrealEngineObjectUE4Version Version) const { return FileVersionUE4 > Version; }
	constexpr bool operator>=(EUnrealEngineObjectUE4Version Version) const { return FileVersionUE4 >= Version; }

	constexpr bool operator==(EUnrealEngineObjectUE5Version Version) const { return FileVersionUE5 == int32(Version); }
	constexpr bool operator<(EUnrealEngineObjectUE5Version Version) const { return FileVersionUE5 < int32(Version); }
	constexpr bool operator<=(EUnrealEngineObjectUE5Version Version) const { return FileVersionUE5 <= int32(Version); }
	constexpr bool operator>(EUnrealEngineObjectUE5Version Version) const { return FileVersionUE5 > int32(Version); }
	constexpr bool operator>=(EUnrealEngineObjectUE5Version Version) const { return FileVersionUE5 >= int32(Version); }

	CORE_API friend FArchive& operator<<(FArchive& Ar, FPackageFileVersion& Version);
};

inline constexpr FPackageFileVersion GPackageFileUEVersion(VER_UE4_AUTOMATIC_VERSION, EUnrealEngineObjectUE5Version::AUTOMATIC_VERSION);
inline constexpr int32 GPackageFileLicenseeUEVersion = 0;
