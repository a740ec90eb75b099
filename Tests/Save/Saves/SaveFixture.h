/*
 * Captures a list of objects into two byte blobs, a table of contents and the object data, and
 * puts them back into a world. Capture and Restore are the halves of a round trip: one writes both
 * blobs in chunks, the other reads the table to get the objects and then fills them from the data.
 * A load leaves state behind in the process, so Forget runs before each restore and at both ends
 * of the fixture's life.
 */
#pragma once

#include "FindActor.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRObjectReference.h"
#include "Save/KRSaveArchiveProxies.h"
#include "Save/KRSaveErrors.h"
#include "Save/KRSaveRecords.h"
#include "Save/KRSaveSession.h"
#include "SavedTypes.h"
#include "Serialization/MemoryWriter.h"
#include "WorldFixture.h"

#include "Async/ParallelFor.h"
#include "Containers/StringConv.h"
#include "Engine/GameInstance.h"
#include "Templates/UniquePtr.h"
#include "UObject/CoreRedirects.h"

/** Takes objects out of a world and puts them into another. */
class FSaves : public FWorldFixture
{
public:
	FSaves() { Forget(); }
	virtual ~FSaves() override { Forget(); }

	FTestWorld& Open(const TCHAR* Map = TEXT("/Tests/Maps/Saves"))
	{
		return OpenWorld(Map, FTestWorld::FOptions{ NM_DedicatedServer, UGameInstance::StaticClass() });
	}

	/** In chunks on several threads, as a save does it. */
	static FSavedObjects Capture(const TArray<UObject*>& Objects, int32 ChunkSize = 3)
	{
		FSavedObjects Saved;
		FMemoryWriter64 TOC(Saved.TOCBlob64), Data(Saved.DataBlob64);
		int32 Num = Objects.Num();
		/* Both blobs begin with the number of objects, ahead of the chunks that are appended
		   below. */
		TOC << Num;
		Data << Num;
		/* Rounds up, so that a last partial chunk counts: 7 objects in chunks of 3 give (7 + 2) /
		   3 = 3 chunks, and no objects give none. */
		const int32 NumChunks = (Num + ChunkSize - 1) / ChunkSize;
		TArray<TUniquePtr<TArray64<uint8>>> TOCChunks, DataChunks;
		/* Each chunk has its own pair of buffers before the threads start, so they need not share
		   one. */
		for (int32 Index = 0; Index < NumChunks; ++Index)
		{
			TOCChunks.Add(MakeUnique<TArray64<uint8>>());
			DataChunks.Add(MakeUnique<TArray64<uint8>>());
		}
		ParallelFor(NumChunks, [&](int32 Index) { SerializeObjectChunk(Index, ChunkSize, Num, Objects, TOCChunks, DataChunks); });
		/* Appending by index keeps the order of the chunks, whichever thread was done first. */
		for (int32 Index = 0; Index < NumChunks; ++Index)
		{
			Saved.TOCBlob64.Append(*TOCChunks[Index]);
			Saved.DataBlob64.Append(*DataChunks[Index]);
		}
		return Saved;
	}

	/** @return false when the state is damaged; then no object of it is to be trusted. */
	static bool Restore(UWorld* World, const FSavedObjects& Saved, TArray<UObject*>& OutObjects, int32 SaveVersion = FSaveCustomVersion::LatestVersion)
	{
		Forget();
		if (!Saved.IsWhole(SaveVersion))
		{
			return false;
		}
		FKRMemoryReader64 TOCReader(Saved.TOCBlob64), DataReader(Saved.DataBlob64);
		/* Both readers need the version before anything is read from them. A test can pass an
		   older one. */
		TOCReader.SetCustomVersion(FSaveCustomVersion::GUID, SaveVersion, TEXT("SaveVersion"));
		DataReader.SetCustomVersion(FSaveCustomVersion::GUID, SaveVersion, TEXT("SaveVersion"));
		DataReader.ArIsSaveGame = true;
		FArchiveObjectTOCProxy TOC(TOCReader, World);
		FArchiveObjectDataProxy Data(DataReader, World);
		/* The table must come first: it fills OutObjects, which the data is then read into. */
		if (!UKRSaveSession::SerializeTableOfContents(TOC, OutObjects))
		{
			return false;
		}
		UKRSaveSession::SerializeObjectArrayInPlace(Data, OutObjects);
		return !Data.IsError();
	}

	template<class T = ASavedActor> static T* Find(UWorld* World, const TCHAR* Name) { return FindActor<T>(World, Name); }

	template<class T = ASavedActor> static T* Spawn(UWorld* World, const TCHAR* Name, const FVector& Location = FVector::ZeroVector, ULevel* Level = nullptr)
	{
		FActorSpawnParameters Parameters;
		Parameters.Name = Name;
		Parameters.OverrideLevel = Level;
		return World->SpawnActor<T>(Location, FRotator::ZeroRotator, Parameters);
	}

	/** What a load leaves in the process. */
	static void Forget()
	{
		FObjectReferenceDisc::ClearRedirects();
		FCoreRedirects::ClearKnownMissing(ECoreRedirectFlags::Type_Class);
		FSaveErrors::Errors = FErrors();
		UKRSaveSession::mObjectToSerailizedVersion.Empty();
		UKRSaveSession::mRedirectedSingletonCount = 0;
	}
};
