#pragma once

#include "Save/KRObjectReference.h"
#include "KRSaveErrors.generated.h"

class ULevel;

/** The classes, levels and objects that a save refers to but the game no longer has, and the objects whose data is damaged. */
USTRUCT()
struct TESSELLARIS_API FErrors
{
	GENERATED_BODY()

	TSet<FObjectReferenceDisc> UnknownObjects;
	TArray<FString> DamagedObjects;

	UPROPERTY()
	TSet<FString> UnknownLevels;

	UPROPERTY()
	TSet<FString> UnknownClasses;
};

/** Collects the names that a load cannot find, each once, and logs a summary at the end. Game thread only. */
class TESSELLARIS_API FSaveErrors
{
public:
	static void AddUnknownClass( const FString& className );
	static void AddUnknownLevel( const FString& levelName );
	static void AddUnknownObject( const FObjectReferenceDisc& reference );
	static void AddDamagedObject( const FString& pathName );
	/** Returns whether anything has been collected since the last summary. */
	static bool HasErrors();

	/** Sets the level named in the heading of the next summary. Null stands for the objects spawned at run time. */
	static void SetCurrentLoadLevel( const ULevel* level );
	/** Writes the summary to the log and clears the collected errors. */
	static void DumpSaveErrors();

	static FString GetSaveErrorDirectory();
	static FString GetSaveErrorFileName();
	static bool IsAnyErrorsOnDisc();
	/** Reads the error file that an external tool has written. The file does not list unknown objects. */
	static bool GetErrorsFromDisc( FErrors& out_errors );
	static void SetSaveErrors( const FErrors& errors, bool unused );
	/** Does nothing: only the external tool writes the error file. */
	static void DumpErrorsToFile() {}

	static FErrors Errors;
	static FString CurrentLevel;
};
