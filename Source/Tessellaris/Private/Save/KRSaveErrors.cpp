/*
 * Collects what could not be resolved during a load and reports it in one log summary. The lists
 * and the level name are static, so all callers share them. A load names its level with
 * SetCurrentLoadLevel, the Add functions fill the lists, and DumpSaveErrors prints and then
 * empties both. GetErrorsFromDisc stands apart from this: it fills the struct of the caller and
 * leaves the shared lists alone until someone passes the result to SetSaveErrors.
 */
#include "Save/KRSaveErrors.h"

#include "Engine/Level.h"
#include "HAL/FileManager.h"
#include "JsonObjectConverter.h"
#include "KRLogCategories.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSaveErrors )

FErrors FSaveErrors::Errors;
FString FSaveErrors::CurrentLevel;

void FSaveErrors::AddUnknownClass( const FString& className ) { Errors.UnknownClasses.FindOrAdd( className ); }

void FSaveErrors::AddUnknownLevel( const FString& levelName ) { Errors.UnknownLevels.FindOrAdd( levelName ); }

// A class can be referenced like an object. A reference without a level whose path ends in _C,
// such as /Game/Foo.Foo_C, is a Blueprint class, so it is listed under the unknown classes as
// well.
void FSaveErrors::AddUnknownObject( const FObjectReferenceDisc& reference )
{
	Errors.UnknownObjects.FindOrAdd( reference );
	if( reference.LevelName.IsEmpty() && reference.PathName.EndsWith( TEXT( "_C" ) ) )
	{
		AddUnknownClass( reference.PathName );
	}
}

void FSaveErrors::AddDamagedObject( const FString& pathName ) { Errors.DamagedObjects.Add( pathName ); }

bool FSaveErrors::HasErrors()
{
	return Errors.UnknownClasses.Num() > 0 || Errors.UnknownLevels.Num() > 0 || Errors.UnknownObjects.Num() > 0 || Errors.DamagedObjects.Num() > 0;
}

// Null stands for objects that belong to no level, which the summary shows as "Runtime Spawn".
void FSaveErrors::SetCurrentLoadLevel( const ULevel* level ) { CurrentLevel = level ? level->GetPathName() : FString( TEXT( "Runtime Spawn" ) ); }

void FSaveErrors::DumpSaveErrors()
{
	if( !HasErrors() )
	{
		UE_LOG( LogSave, Display, TEXT( "========= [%s] NO LOAD ERRORS FOUND =D =========" ), *CurrentLevel );
		// The name is dropped on this path too, or the next summary could carry the name of this
		// level.
		CurrentLevel.Empty();
		return;
	}
	UE_LOG( LogSave, Warning, TEXT( "========= [%s] Load error summary =========" ), *CurrentLevel );
	UE_LOG( LogSave, Warning, TEXT( "========= Unknown Classes =========" ) );
	for( const FString& Name : Errors.UnknownClasses )
	{
		UE_LOG( LogSave, Warning, TEXT( "%s" ), *Name );
	}
	UE_LOG( LogSave, Warning, TEXT( "========= Unknown Levels =========" ) );
	for( const FString& Name : Errors.UnknownLevels )
	{
		UE_LOG( LogSave, Warning, TEXT( "%s" ), *Name );
	}
	// In one piece, so that the terminal can leave out a list that may have thousands of lines.
	FString Objects = TEXT( "========= Unknown Objects =========" );
	for( const FObjectReferenceDisc& Reference : Errors.UnknownObjects )
	{
		Objects += TEXT( "\n" ) + Reference.ToString();
	}
	UE_LOG( LogSave, Warning, TEXT( "%s" ), *Objects );
	// Unlike the three headings before, this one appears only if entries follow.
	UE_CLOG( Errors.DamagedObjects.Num() > 0, LogSave, Warning, TEXT( "========= Damaged Objects =========" ) );
	for( const FString& Name : Errors.DamagedObjects )
	{
		UE_LOG( LogSave, Warning, TEXT( "%s" ), *Name );
	}
	// Without this reset HasErrors would stay true, and the next level would report these entries
	// again.
	Errors = FErrors();
	CurrentLevel.Empty();
}

FString FSaveErrors::GetSaveErrorDirectory() { return FPaths::Combine( FPaths::ProjectSavedDir(), TEXT( "SaveErrors" ) ); }

FString FSaveErrors::GetSaveErrorFileName() { return FPaths::Combine( GetSaveErrorDirectory(), TEXT( "Errors.json" ) ); }

bool FSaveErrors::IsAnyErrorsOnDisc() { return IFileManager::Get().FileExists( *GetSaveErrorFileName() ); }

bool FSaveErrors::GetErrorsFromDisc( FErrors& out_errors )
{
	FString Text;
	// The steps run in this order and stop at the first failure, so out_errors is not touched
	// unless the file exists and could be read.
	return IsAnyErrorsOnDisc() && FFileHelper::LoadFileToString( Text, *GetSaveErrorFileName() )
		&& FJsonObjectConverter::JsonObjectStringToUStruct( Text, &out_errors );
}

void FSaveErrors::SetSaveErrors( const FErrors& errors, bool unused ) { Errors = errors; }
