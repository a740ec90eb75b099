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

/** What a save tells of itself before its body: the unit of all lists of saves. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSaveHeader
{
	GENERATED_BODY()

	/** The layout of the header itself. Each optional field is there from a version on. */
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

	/** Saves below it can no longer be read. */
	static constexpr int32 OldestSupportedSaveVersion = 10;

	/** Has an identifier of its own. */
	FSaveHeader();

	/** Version of the body and of all objects in it. */
	UPROPERTY()
	int32 SaveVersion = -1;

	/** Changelist of the build that wrote the save. */
	UPROPERTY()
	int32 BuildVersion = -1;

	/** That of the file. */
	UPROPERTY()
	FString SaveName;

	/** Not stored. */
	UPROPERTY()
	ESaveLocationInfo SaveLocationInfo = ESaveLocationInfo::SLI_Default;

	UPROPERTY()
	FString MapName;

	/** With which the world was opened. */
	UPROPERTY()
	FString MapOptions;

	UPROPERTY()
	FString SessionName;

	UPROPERTY()
	int32 PlayDurationSeconds = 0;

	/** Universal time. */
	UPROPERTY()
	FDateTime SaveDateTime;

	UPROPERTY()
	int32 EditorObjectVersion = 0;

	UPROPERTY()
	FString ModMetadata;

	/** Modifications were active at some time. */
	UPROPERTY()
	bool IsModdedSave = false;

	/** Of the compressed body. */
	FMD5Hash SaveDataHash;

	/** Somebody else has changed the body. Not stored. */
	UPROPERTY()
	bool IsEditedSave = false;

	/** The same in all saves that follow from one another. */
	UPROPERTY()
	FString SaveIdentifier;

	UPROPERTY()
	bool IsPartitionedWorld = false;

	UPROPERTY()
	bool IsCreativeModeEnabled = false;

	/** What lists of saves need on another machine. */
	bool NetSerialize( FArchive& Ar, UPackageMap* map, bool& out_success );

	/** Only the fields: UKRSaveSession::SerializeHeader reads and writes the whole. */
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
