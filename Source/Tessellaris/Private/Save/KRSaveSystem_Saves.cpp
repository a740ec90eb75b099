// Lists of saves, and what to do with single ones.

#include "Save/KRSaveSystem.h"

#include "Algo/Reverse.h"
#include "Engine/World.h"
#include "HAL/FileManager.h"
#include "KRConstants.h"
#include "KRGameState.h"
#include "Misc/EngineVersion.h"
#include "Misc/Paths.h"
#include "Save/KRSaveSession.h"
#include "Serialization/MemoryReader.h"

// Lists saves, groups and sorts them by session, and checks, reads or deletes single ones. The
// asynchronous list comes back through the shared mOnEnumerateSaveGamesComplete, from where
// NativeEnumerateSessionsCallback builds the sessions. Questions about a file start from
// GetAbsolutePathForSaveGame, and the existence check and the deletion wait for a background save
// before that. GetSaveState and the cached lookups work on headers in memory and touch no file.
FCheckModdedSaveCompatibility UKRSaveSystem::CheckModdedSaveCompatibilityDelegate;

// ---------------------------------------------------------------------------------------------------------------------
// Lists

void UKRSaveSystem::NativeEnumerateSaveGamesAsync() const
{
	TArray<FString> Directories;
	GetSourceSaveDirectoriesPaths( GetWorld(), Directories );
	FKRSavePlatform::FindSaveGames( Directories, mOnEnumerateSaveGamesComplete );
}

TArray<FSaveHeader> UKRSaveSystem::NativeEnumerateSaveGamesSync() const
{
	TArray<FString> Directories;
	GetSourceSaveDirectoriesPaths( GetWorld(), Directories );
	return FKRSavePlatform::FindSaveGamesSync( Directories );
}

void UKRSaveSystem::NativeEnumerateSessionsAsync( FOnEnumerateSessionsComplete onComplete )
{
	// Bound before the search starts, so that the result cannot be missed. The caller's delegate
	// travels along as a payload, and this object is held only weakly.
	mOnEnumerateSaveGamesComplete->AddUObject( this, &UKRSaveSystem::NativeEnumerateSessionsCallback, onComplete );
	NativeEnumerateSaveGamesAsync();
}

void UKRSaveSystem::NativeEnumerateSessionsCallback( bool success, const TArray<FSaveHeader>& saves, FOnEnumerateSessionsComplete onComplete )
{
	TArray<FSessionSaveStruct> Sessions;
	GroupSavesPerSession( saves, Sessions );
	// Puts the session with the newest save first, and the newest save first within its session.
	SortSessions( Sessions, ESaveSortMode::SSM_Time, ESaveSortDirection::SSD_Descending );
	const AKRGameState* const GameState = AKRGameState::Get( this );
	// Must follow the sorting, which moves the sessions and would make an earlier index point to
	// another one.
	const int32 Current = !GameState
		? INDEX_NONE
		: Sessions.IndexOfByPredicate( [ GameState ]( const FSessionSaveStruct& session ) { return session.SessionName == GameState->GetSessionName(); } );
	onComplete.ExecuteIfBound( true, Sessions, Current );
}

void UKRSaveSystem::GroupSavesPerSession( const TArray<FSaveHeader>& saves, TArray<FSessionSaveStruct>& out_sessions )
{
	for( const FSaveHeader& Save : saves )
	{
		// Session names are compared without regard to case. Sessions already in out_sessions are
		// extended, not cleared.
		FSessionSaveStruct* Session = out_sessions.FindByPredicate(
			[ &Save ]( const FSessionSaveStruct& session ) { return session.SessionName == Save.SessionName; } );
		if( !Session )
		{
			// Adding may move the array, so the pointer is valid only for this pass. A session is
			// created only when a save goes into it, so none made here is empty; SortSessions
			// depends on that.
			Session = &out_sessions.AddDefaulted_GetRef();
			Session->SessionName = Save.SessionName;
		}
		Session->SaveHeaders.Add( Save );
	}
}

/** In descending order. */
static bool IsBefore( const FSaveHeader& a, const FSaveHeader& b, ESaveSortMode sortMode )
{
	// The comparisons are strict because sorting needs two equal saves to be before each other in
	// neither direction.
	switch( sortMode )
	{
	case ESaveSortMode::SSM_Name: return a.SaveName > b.SaveName;
	case ESaveSortMode::SSM_Time: return a.SaveDateTime > b.SaveDateTime;
	}
	checkf( false, TEXT( "Unknow sort mode provided" ) );
	return false;
}

void UKRSaveSystem::SortSaves( TArray<FSaveHeader>& saves, ESaveSortMode sortMode, ESaveSortDirection sortDirection )
{
	// Sort is not stable, so saves with equal names or times may end up in any order among
	// themselves.
	saves.Sort( [ sortMode ]( const FSaveHeader& a, const FSaveHeader& b ) { return IsBefore( a, b, sortMode ); } );
	if( sortDirection == ESaveSortDirection::SSD_Ascending )
	{
		Algo::Reverse( saves );
	}
}

void UKRSaveSystem::SortSessions( TArray<FSessionSaveStruct>& sessions, ESaveSortMode sortMode, ESaveSortDirection sortDirection )
{
	// The saves must be sorted first, because sessions are compared by their first save: the
	// newest one when descending by time, the oldest one when ascending. With saves at 1 and 9
	// o'clock in A and at 5 and 6 in B, A comes first both ways, as 9 is later than 6 and 1 is
	// earlier than 5.
	for( FSessionSaveStruct& Session : sessions )
	{
		SortSaves( Session.SaveHeaders, sortMode, sortDirection );
	}
	// Every session needs at least one save here, or the index 0 is out of range.
	sessions.Sort(
		[ sortMode ]( const FSessionSaveStruct& a, const FSessionSaveStruct& b ) { return IsBefore( a.SaveHeaders[ 0 ], b.SaveHeaders[ 0 ], sortMode ); } );
	if( sortDirection == ESaveSortDirection::SSD_Ascending )
	{
		Algo::Reverse( sessions );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Single saves

bool UKRSaveSystem::SaveGameExistsSync( const FString& saveName ) const
{
	UKRSaveSession::WaitForBackgroundSave(); // it may be the one
	FString Path;
	return GetAbsolutePathForSaveGame( GetWorld(), saveName, Path );
}

/** Returns how many letters must be added, removed or replaced to make one name of the other. */
static int32 CountDifferentLetters( const FString& a, const FString& b )
{
	TArray<int32> Counts; // For each beginning of b, and for as much of a as the loop has seen.
	for( int32 Length = 0; Length <= b.Len(); ++Length )
	{
		// To get from an empty beginning of a to the first Length letters of b, all of them must
		// be added.
		Counts.Add( Length );
	}
	for( int32 IndexA = 0; IndexA < a.Len(); ++IndexA )
	{
		// One row of the usual edit distance table is enough, because Before keeps the one old
		// value that would be overwritten too early: the count for both names without their
		// present letters. For "cat" and "cut" the row goes from 0 1 2 3 to 1 0 1 2, then 2 1 1 2
		// and 3 2 2 1, so the result is 1.
		int32 Before = std::exchange( Counts[ 0 ], IndexA + 1 );
		for( int32 IndexB = 0; IndexB < b.Len(); ++IndexB )
		{
			const int32 Replaced = Before + ( a[ IndexA ] == b[ IndexB ] ? 0 : 1 );
			Before = Counts[ IndexB + 1 ];
			// The cheapest of three ways: replace or keep the letter, remove the one of a, or add
			// the one of b. Before now holds the old count of this column, which the next column
			// needs for its replacement.
			Counts[ IndexB + 1 ] = FMath::Min3( Replaced, Before + 1, Counts[ IndexB ] + 1 );
		}
	}
	return Counts.Last();
}

/** Returns the names that somebody may have meant, in quotes and with the nearest one first. */
static TArray<FString> FindSimilarNames( const TArray<FSaveHeader>& saves, const FString& name )
{
	constexpr int32 MaxDifferentLetters = 3;
	constexpr int32 MaxNames = 5;
	// Lower case on both sides, because the letters are compared exactly.
	FString Wanted = name.ToLower();
	// A typed file extension would otherwise count as wrong letters.
	Wanted.RemoveFromEnd( KRFileName::SaveExtension );
	TArray<TPair<int32, FString>> Names;
	for( const FSaveHeader& Save : saves )
	{
		const FString Other = Save.SaveName.ToLower();
		const int32 NumDifferent = CountDifferentLetters( Wanted, Other );
		// The second condition keeps short names from matching everything: "ab" and "xyz" differ
		// by only 3, but that is not less than the 2 letters wanted.
		const bool IsTypo = NumDifferent <= MaxDifferentLetters && NumDifferent < Wanted.Len();
		// A part of a name also counts, however much is left out: "cave" finds "cave of bats",
		// which has 8 more letters. An empty name finds nothing.
		if( IsTypo || ( !Wanted.IsEmpty() && Other.Contains( Wanted ) ) )
		{
			Names.Emplace( NumDifferent, TEXT( "'" ) + Save.SaveName + TEXT( "'" ) );
		}
	}
	// Stable, so names that are equally near keep the order of the list.
	Names.StableSort( []( const auto& a, const auto& b ) { return a.Key < b.Key; } );
	TArray<FString> Nearest;
	for( int32 Index = 0; Index < FMath::Min( Names.Num(), MaxNames ); ++Index )
	{
		Nearest.Add( Names[ Index ].Value );
	}
	return Nearest;
}

bool UKRSaveSystem::CanReadSave( const FString& saveName, FString& out_error ) const
{
	if( !SaveGameExistsSync( saveName ) )
	{
		// Listing all saves is done only on this failure path, to help with the message.
		const TArray<FString> Similar = FindSimilarNames( NativeEnumerateSaveGamesSync(), saveName );
		out_error = FString::Printf( TEXT( "There is no save '%s'" ), *saveName );
		out_error += Similar.IsEmpty() ? FString() : TEXT( ". Similar names: " ) + FString::Join( Similar, TEXT( ", " ) );
		return false;
	}
	FString Path;
	// The result can be ignored, as the check above has just found the file. That check has also
	// waited for a background save, so the file is not read while it is being written.
	GetAbsolutePathForSaveGame( GetWorld(), saveName, Path );
	if( !UKRSaveSession::CanReadFile( Path ) )
	{
		FKRSavePlatform::NoteLoad( Path, false );
		out_error = FString::Printf( TEXT( "The save %s cannot be read%s" ), *Path,
			FKRSavePlatform::IsOfNewerGame( Path ) ? TEXT( ": a newer version of the game has written it" ) : TEXT( "" ) );
		return false;
	}
	return true;
}

bool UKRSaveSystem::LoadSaveGameHeaderSync( const FString& saveName, FSaveHeader& out_header ) const
{
	FString Path;
	if( !GetAbsolutePathForSaveGame( GetWorld(), saveName, Path ) )
	{
		return false;
	}
	const TUniquePtr<FArchive> Reader( IFileManager::Get().CreateFileReader( *Path, FILEREAD_Silent ) );
	// Read into a local header, so that out_header keeps its values if the header cannot be read.
	FSaveHeader Header;
	if( Reader && UKRSaveSession::SerializeHeader( *Reader, Header ) )
	{
		// The name and the location come from the path, so a file that has been renamed or moved
		// is known by where it is now.
		Header.SaveName = FPaths::GetBaseFilename( Path );
		Header.SaveLocationInfo = FKRSavePlatform::ResolveSaveLocationForSaveDirectory( FPaths::GetPath( Path ) + TEXT( "/" ) );
		out_header = MoveTemp( Header );
	}
	return Reader != nullptr;
}

bool UKRSaveSystem::ParseSaveGameHeader( const FString& saveName, const TArray<uint8>& data, FSaveHeader& out_header )
{
	// This reads straight into out_header, which may be partly filled if the result is false.
	FMemoryReader Reader( data );
	if( !UKRSaveSession::SerializeHeader( Reader, out_header ) )
	{
		return false;
	}
	// Bytes in memory have no path, so the name comes from the caller and the location is the
	// default one.
	out_header.SaveName = saveName;
	out_header.SaveLocationInfo = ESaveLocationInfo::SLI_Default;
	return true;
}

ESaveState UKRSaveSystem::GetSaveState( const FSaveHeader& save )
{
	constexpr int32 OldestReliableBuild = 111022;
	const int32 Build = int32( FEngineVersion::Current().GetChangelist() );
	// Tested first, so a save in too old a format is unsupported whatever build wrote it.
	if( save.SaveVersion < FSaveHeader::OldestSupportedSaveVersion )
	{
		return ESaveState::SS_Unsupported;
	}
	// The test of the running build keeps one without a changelist, which reports 0, from calling
	// old saves volatile. Such a build finds no save newer either. For build 200000, a save of
	// build 111021 is volatile, one of 150000 is supported and one of 200001 is newer.
	if( Build >= OldestReliableBuild && save.BuildVersion < OldestReliableBuild )
	{
		return ESaveState::SS_Volatile;
	}
	return Build != 0 && save.BuildVersion > Build ? ESaveState::SS_Newer : ESaveState::SS_Supported;
}

ESaveModCheckResult UKRSaveSystem::CheckModdedSaveCompatibility( const FSaveHeader& save, FText& out_message )
{
	// A bound delegate decides alone, also for saves without mods. Without one, out_message is
	// left as it is.
	if( CheckModdedSaveCompatibilityDelegate.IsBound() )
	{
		return CheckModdedSaveCompatibilityDelegate.Execute( save, out_message );
	}
	return save.IsModdedSave ? ESaveModCheckResult::MCR_Unknown : ESaveModCheckResult::MCR_Supported;
}

ESaveExists UKRSaveSystem::GetCachedSaveExists(
	const TArray<FSaveHeader>& cachedSaves, const FString& saveName, const FString& currentSessionName, FString& out_sessionName )
{
	const FSaveHeader* const Save = cachedSaves.FindByPredicate( [ &saveName ]( const FSaveHeader& save ) { return save.SaveName == saveName; } );
	if( !Save )
	{
		return ESaveExists::SE_DoesntExist;
	}
	// Written only if the save exists, so the caller must look at the result before using it.
	out_sessionName = Save->SessionName;
	return Save->SessionName == currentSessionName ? ESaveExists::SE_ExistsInSameSession : ESaveExists::SE_ExistsInOtherSession;
}

ESaveExists UKRSaveSystem::GetCachedSaveExistsInSessions( const TArray<FSessionSaveStruct>& sessions, const FString& saveName, int32 currentSessionIndex )
{
	const int32 Index = sessions.IndexOfByPredicate( [ &saveName ]( const FSessionSaveStruct& session )
		{ return session.SaveHeaders.ContainsByPredicate( [ &saveName ]( const FSaveHeader& save ) { return save.SaveName == saveName; } ); } );
	// Not found is tested first, because currentSessionIndex may be INDEX_NONE too and would then
	// look like a match.
	return Index == INDEX_NONE         ? ESaveExists::SE_DoesntExist
		: Index == currentSessionIndex ? ESaveExists::SE_ExistsInSameSession
									   : ESaveExists::SE_ExistsInOtherSession;
}

void UKRSaveSystem::DeleteSaveFiles( const TArray<FString>& saveNames, FOnDeleteSaveGameComplete onComplete, void* userData )
{
	UKRSaveSession::WaitForBackgroundSave(); // or a deleted save would come back
	bool Success = true;
	for( const FString& SaveName : saveNames )
	{
		FString Path;
		// The first failed deletion ends the work, but files deleted before it stay deleted. A
		// save without a file is skipped and does not count as a failure.
		if( Success && GetAbsolutePathForSaveGame( GetWorld(), SaveName, Path ) )
		{
			Success = FKRSavePlatform::DeleteSaveGame( Path );
		}
	}
	onComplete.ExecuteIfBound( Success, userData );
	// Sent after a failure as well, since some of the files may be gone by then.
	OnSaveCollectionChanged.Broadcast();
}
