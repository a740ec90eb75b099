/*
 * Gives tests a world that can be saved, closed and opened again from its save, with helpers to
 * spawn, find and stream, and to take save files apart. Saving goes through the session of the
 * world's game mode and then waits for the background write, so a file can be read as soon as Save
 * returns. Loading is opening a map with a loadgame option. Save folders and known missing classes
 * are cleared before and after each test, as both would otherwise reach the next one.
 */
#pragma once

#include "FindActor.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "SavedCrates.h"
#include "WorldFixture.h"

#include "Containers/StringConv.h"
#include "Engine/LevelStreaming.h"
#include "HAL/FileManager.h"
#include "Misc/FileHelper.h"
#include "Serialization/MemoryWriter.h"
#include "UObject/CoreRedirects.h"

/** A save taken apart. */
struct FSaveFile
{
	FSaveHeader Header;
	TArray64<uint8> Body;
};

/** Plays in worlds that are saved and go on after a restart. */
class FSaveWorld : public FWorldFixture
{
public:
	FSaveWorld()
	{
		Clean();
		ACrate::Events.Reset();
	}
	virtual ~FSaveWorld() override
	{
		// A write still running could put a file back after the folders have been deleted.
		UKRSaveSession::WaitForBackgroundSave();
		Clean();
	}

	static void Clean()
	{
		FCoreRedirects::ClearKnownMissing(ECoreRedirectFlags::Type_Class);
		IFileManager::Get().DeleteDirectory(*UKRSaveSystem::GetSaveDirectoryPath(), false, true);
		IFileManager::Get().DeleteDirectory(*UKRSaveSystem::GetBackupSaveDirectoryPath(), false, true);
	}

	FTestWorld& Open(const FString& Options = FString(), const TCHAR* Map = TEXT("/Tests/Maps/SaveWorld")) { return OpenWorld(Map + Options); }
	FTestWorld& Load(const TCHAR* SaveName, const TCHAR* Map = TEXT("/Tests/Maps/SaveWorld")) { return Open(FString(TEXT("?loadgame=")) + SaveName, Map); }

	/** Saves, ends the world and goes on with it. */
	FTestWorld& Restart(FTestWorld& World, const TCHAR* Map = TEXT("/Tests/Maps/SaveWorld"))
	{
		Save(World, TEXT("Restart"));
		CloseWorld(World);
		// Removes what is left of the closed world, so that the load cannot find old objects in
		// memory under the saved names.
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		return Load(TEXT("Restart"), Map);
	}

	static AKRGameMode& ModeOf(const FTestWorld& World) { return *CastChecked<AKRGameMode>(World->GetAuthGameMode()); }
	static UKRSaveSession& SessionOf(const FTestWorld& World) { return *ModeOf(World).GetSaveSession(); }

	static void Save(FTestWorld& World, const TCHAR* SaveName)
	{
		SessionOf(World).SaveWorldImplementation(SaveName);
		UKRSaveSession::WaitForBackgroundSave();
	}

	template<class T = ACrate> static T* Find(UWorld* World, const TCHAR* Name) { return FindActor<T>(World, Name); }

	template<class T = ACrate>
	static T* Spawn(UWorld* World, const TCHAR* Name, int32 Number, ULevel* Level = nullptr, const FVector& Location = FVector(0, 0, 50))
	{
		FActorSpawnParameters Parameters;
		Parameters.Name = Name;
		Parameters.OverrideLevel = Level;
		T* Crate = World->SpawnActor<T>(Location, FRotator::ZeroRotator, Parameters);
		// Set after spawning, so it replaces whatever the class or its construction has put there.
		Crate->Number = Number;
		return Crate;
	}

	static void Stream(UWorld* World, bool bShouldBeLoaded, bool bShouldBeVisible, const TCHAR* Map = TEXT("/Tests/Maps/SaveWorldLater"))
	{
		// The map must be a streaming level of this world, as the result is used unchecked.
		ULevelStreaming* Streaming = World->GetLevelStreamingForPackageName(Map);
		Streaming->SetShouldBeLoaded(bShouldBeLoaded);
		Streaming->SetShouldBeVisible(bShouldBeVisible);
		// Returns only when the change is complete, so callers can look for actors on the next
		// line.
		World->BlockTillLevelStreamingCompleted();
	}

	// --- Files ---

	static FString GetPath(const TCHAR* SaveName) { return UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/") + SaveName + TEXT(".sav"); }

	static TArray64<uint8> ReadBytes(const TCHAR* SaveName)
	{
		TArray64<uint8> Bytes;
		FFileHelper::LoadFileToArray(Bytes, *GetPath(SaveName), FILEREAD_Silent);
		return Bytes;
	}

	static void WriteBytes(const TCHAR* SaveName, const TArray64<uint8>& Bytes) { EXPECT_TRUE(FFileHelper::SaveArrayToFile(Bytes, *GetPath(SaveName))); }

	static FSaveFile ReadFile(const TCHAR* SaveName)
	{
		FSaveFile File;
		TArray64<uint8> Bytes = ReadBytes(SaveName);
		FKRMemoryReader64 Reader(Bytes);
		EXPECT_TRUE(UKRSaveSession::SerializeHeader(Reader, File.Header)) << TCHAR_TO_UTF8(SaveName);
		// The reader stands right behind the header now; what remains is the compressed body
		// alone.
		Bytes.RemoveAt(0, Reader.Tell());
		EXPECT_TRUE(UncompressSaveBody(Bytes, File.Header.SaveVersion, File.Body)) << TCHAR_TO_UTF8(SaveName);
		return File;
	}

	// The reverse of ReadFile: the header as it was, then the body compressed anew. The file is
	// taken by value, so a test can change its copy and write it under several names.
	static void WriteFile(const TCHAR* SaveName, FSaveFile File)
	{
		TArray64<uint8> Bytes, Compressed;
		FMemoryWriter64 Writer(Bytes);
		UKRSaveSession::SerializeHeader(Writer, File.Header);
		CompressSaveBody(File.Body, Compressed);
		Bytes.Append(Compressed);
		WriteBytes(SaveName, Bytes);
	}
};
