#pragma once

#include "CoreMinimal.h"
#include "Misc/DateTime.h"
#include "Misc/SecureHash.h"
#include "UObject/StructOpsTypeTraits.h"
#include "KRSaveHeader.generated.h"

class UPackageMap;

/** The kind of folder that a save was found in. */
UENUM( BlueprintType )
enum class ESaveLocationInfo : uint8
{
	SLI_Default,
	SLI_Common,
	SLI_Server
};

/** The metadata that precedes the body of a save. Lists of saves consist of these headers. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSaveHeader
{
	GENERATED_BODY()

	/** The versions of the header's own layout. Each optional field exists from a certain version on. */
	struct EVersion
	{
		static constexpr int32 Oldest = 1;
		static constexpr int32 SessionIdAsNumber = 2;
		static constexpr int32 PlayDuration = 3;
		static constexpr int32 SessionNameAndDate = 4;
		static constexpr int32 ReservedByte = 5;
		static constexpr int32 EditorObjectVersion = 7;
		static constexpr int32 Mods = 8;
		static constexpr int32 SaveIdentifier = 10;
		static constexpr int32 PartitionedWorld = 11;
		static constexpr int32 DataHash = 12;
		static constexpr int32 CreativeMode = 13;
		static constexpr int32 Latest = 13;
	};
	static const FGuid VersionGuid;

	/** Saves with a lower version can no longer be read. */
	static constexpr int32 OldestSupportedSaveVersion = 10;

	/** Creates a header with a new, unique SaveIdentifier. */
	FSaveHeader();

	/** Version of the body and of all objects in it. */
	UPROPERTY()
	int32 SaveVersion = -1;

	/** Changelist of the build that wrote the save. */
	UPROPERTY()
	int32 BuildVersion = -1;

	/** The name of the save, taken from its file name. */
	UPROPERTY()
	FString SaveName;

	/** The kind of folder that the save was found in. Not stored in the file. */
	UPROPERTY()
	ESaveLocationInfo SaveLocationInfo = ESaveLocationInfo::SLI_Default;

	UPROPERTY()
	FString MapName;

	/** The URL options with which the world was opened. */
	UPROPERTY()
	FString MapOptions;

	UPROPERTY()
	FString SessionName;

	UPROPERTY()
	int32 PlayDurationSeconds = 0;

	/** When the save was written, in UTC. */
	UPROPERTY()
	FDateTime SaveDateTime;

	UPROPERTY()
	int32 EditorObjectVersion = 0;

	UPROPERTY()
	FString ModMetadata;

	/** Whether mods were ever active in this save. */
	UPROPERTY()
	bool IsModdedSave = false;

	/** The hash of the compressed body. */
	FMD5Hash SaveDataHash;

	/** Whether the body was changed outside the game. Not stored in the file. */
	UPROPERTY()
	bool IsEditedSave = false;

	/** Identifies the world: all saves that descend from one another have the same identifier. */
	UPROPERTY()
	FString SaveIdentifier;

	UPROPERTY()
	bool IsPartitionedWorld = false;

	UPROPERTY()
	bool IsCreativeModeEnabled = false;

	/** Serializes the fields that another machine needs to list the save. */
	bool NetSerialize( FArchive& Ar, UPackageMap* map, bool& out_success );

	/** Serializes only the fields. Use UKRSaveSession::SerializeHeader to read or write a complete header. */
	friend TESSELLARIS_API FArchive& operator<<( FArchive& Ar, FSaveHeader& header );
};

template<> struct TStructOpsTypeTraits<FSaveHeader> : public TStructOpsTypeTraitsBase2<FSaveHeader>
{
	enum
	{
		WithNetSerializer = true,
	};
};

/** The saves of one session. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSessionSaveStruct
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Save" )
	FString SessionName;

	UPROPERTY( BlueprintReadOnly, Category = "Save" )
	TArray<FSaveHeader> SaveHeaders;
};
