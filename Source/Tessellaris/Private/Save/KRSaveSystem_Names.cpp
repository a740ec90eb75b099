// Which names saves may have, and names that have changed since a save was written.

#include "Save/KRSaveSystem.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "UObject/CoreRedirects.h"

// Checks and cleans names, and looks up what old ones have become. Map renames come from two
// separate tables: mMapRedirectors, read from the class default object, and this one, which is
// changed at run time; both are searched by FindNewName. Classes and objects use the engine's core
// redirects instead. The lookups return true and write their output only if there is a new name.
TArray<FMapRedirector> UKRSaveSystem::mBlueprintMapRedirectors;

namespace
{
	const TCHAR* const StandalonePrefix = TEXT( "UEDPIEPC" );

	bool FindNewName( const TArray<FMapRedirector>& redirectors, const FString& oldName, FString& out_newName )
	{
		// The first match wins, and == on FString ignores case. Only one step is followed: with A
		// to B and B to C in the table, A gives B.
		const FMapRedirector* const Found = redirectors.FindByPredicate(
			[ & ]( const FMapRedirector& redirector ) { return redirector.OldMapName == oldName; } );
		if( Found )
		{
			out_newName = Found->NewMapName;
		}
		return Found != nullptr;
	}

	bool FindRedirectedName( ECoreRedirectFlags type, const FString& oldPath, FString& out_newPath )
	{
		const FCoreRedirectObjectName OldName( oldPath );
		const FCoreRedirectObjectName NewName = FCoreRedirects::GetRedirectedName( type, OldName );
		// The engine hands back the same name if no redirect applies.
		if( NewName == OldName )
		{
			return false;
		}
		out_newPath = FCoreRedirectObjectName::CombineObjectName( NewName.PackageName, NewName.OuterName, NewName.ObjectName );
		return true;
	}
}

bool UKRSaveSystem::IsValidSaveName( FString saveName )
{
	// Works on a copy, so the caller's name keeps its leading spaces. A name of nothing but spaces
	// becomes empty and is refused.
	saveName.TrimStartInline();
	// ValidatePath accepts whole paths, including separators and the colon of a drive, so a name
	// such as "a/b" has to be refused separately.
	return !saveName.IsEmpty() && FPaths::ValidatePath( saveName ) && !saveName.Contains( TEXT( ":" ) ) && !saveName.Contains( TEXT( "/" ) )
		&& !saveName.Contains( TEXT( "\\" ) );
}

FString UKRSaveSystem::SanitizeSaveName( const FString& saveName )
{
	// The result can be empty, as for a name made only of slashes, so it does not replace a check
	// with IsValidSaveName.
	return FPaths::MakeValidFileName( saveName ).Replace( TEXT( "/" ), TEXT( "" ) ).Replace( TEXT( "\\" ), TEXT( "" ) );
}

FString UKRSaveSystem::SanitizeMapName( const FString& mapName )
{
	// The prefixes stand before the last part of the path: "/Game/Maps/UEDPIEPCCave" becomes
	// "/Game/Maps/Cave" and then "Cave".
	return FPackageName::GetShortName( RemoveStandalonePrefix( UWorld::RemovePIEPrefix( mapName ) ) );
}

FString UKRSaveSystem::RemoveStandalonePrefix( const FString& mapName )
{
	int32 Slash = INDEX_NONE;
	// For a short name, FindLastChar is not reached and Slash stays -1. Mid( 0 ) is then the whole
	// name and Left( 0 ) is empty, so the code below serves both forms.
	if( !FPackageName::IsShortPackageName( mapName ) && !mapName.FindLastChar( TEXT( '/' ), Slash ) )
	{
		return mapName;
	}
	FString ShortName = mapName.Mid( Slash + 1 );
	return ShortName.RemoveFromStart( StandalonePrefix ) ? mapName.Left( Slash + 1 ) + ShortName : mapName;
}

bool UKRSaveSystem::FindNewMapName( const FString& oldMapName, FString& out_newMapName )
{
	return FindNewName( GetDefault<UKRSaveSystem>()->mMapRedirectors, oldMapName, out_newMapName );
}

FString UKRSaveSystem::GetPresentMapName( const FSaveHeader& save )
{
	FString MapName = save.MapName;
	// A redirector counts only if the stored name leads to no map, so a map that still exists is
	// never redirected. The engine may rewrite MapName while it checks, which is why the stored
	// name is returned otherwise.
	return !GEngine->MakeSureMapNameIsValid( MapName ) && FindNewMapName( save.MapName, MapName ) ? MapName : save.MapName;
}

bool UKRSaveSystem::FindNewBlueprintWorldMapName( const FString& oldMapName, FString& out_newMapName )
{
	return FindNewName( mBlueprintMapRedirectors, oldMapName, out_newMapName );
}

bool UKRSaveSystem::FindNewClassName( const FString& oldClassName, FString& out_newClassName )
{
	return FindRedirectedName( ECoreRedirectFlags::Type_Class, oldClassName, out_newClassName );
}

bool UKRSaveSystem::FindNewObjectName( const FString& oldObjectName, FString& out_newObjectName )
{
	return FindRedirectedName( ECoreRedirectFlags::Type_Object, oldObjectName, out_newObjectName );
}

bool UKRSaveSystem::AddBlueprintMapRedirector( FString oldMapName, FString newMapName )
{
	// Duplicates are not refused, but FindNewName uses the first entry. To change a redirector,
	// remove the old one first.
	mBlueprintMapRedirectors.Add( { oldMapName, newMapName } );
	return true;
}

void UKRSaveSystem::RemoveBlueprintMapRedirector( FString oldMapName )
{
	// Removes all entries with this exact spelling. Case matters here, unlike in the lookup.
	mBlueprintMapRedirectors.RemoveAll(
		[ & ]( const FMapRedirector& redirector ) { return redirector.OldMapName.Equals( oldMapName, ESearchCase::CaseSensitive ); } );
}
