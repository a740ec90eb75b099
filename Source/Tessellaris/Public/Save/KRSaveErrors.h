#pragma once

#include "Save/KRObjectReference.h"
#include "KRSaveErrors.generated.h"

class ULevel;

/** What a save names and the game no longer has. */
USTRUCT()
struct TESSELLARIS_API FErrors
{
	GENERATED_BODY()

	TSet<FObjectReferenceDisc> UnknownObjects;

	UPROPERTY()
	TSet<FString> UnknownLevels;

	UPROPERTY()
	TSet<FString> UnknownClasses;
};

/** Collects what a load does not find, each name once, and tells of it at the end. Game thread only. */
class TESSELLARIS_API FSaveErrors
{
public:
	static void AddUnknownClass( const FString& className );
	static void AddUnknownLevel( const FString& levelName );
	static void AddUnknownObject( const FObjectReferenceDisc& reference );

	/** Heads the next summary. Null: what was spawned at run time. */
	static void SetCurrentLoadLevel( const ULevel* level );
	/** Writes the summary to the log and begins anew. */
	static void DumpSaveErrors();

	static FString GetSaveErrorDirectory();
	static FString GetSaveErrorFileName();
	static bool IsAnyErrorsOnDisc();
	/** Reads what a tool has written; the objects are not in the file. */
	static bool GetErrorsFromDisc( FErrors& out_errors );
	static void SetSaveErrors( const FErrors& errors, bool unused );
	/** The file is the tool's: the game writes none. */
	static void DumpErrorsToFile() {}

	static FErrors Errors;
	static FString CurrentLevel;
};
