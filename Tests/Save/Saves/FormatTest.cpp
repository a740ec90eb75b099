/*
 * Checks the bytes of saves: headers, compressed blocks, level records and objects. Most tests
 * build the expected or old bytes field by field with FFile and hold them against the real reader
 * or writer, so a changed layout fails even if both sides change together. FDamagedSaves makes
 * small but whole saves, damages them at one place after another and restores them into an open
 * world. RemoveSpawned has to clear that world between the attempts.
 */
#include "SaveFixture.h"

#include "KRWorldSettings.h"
#include "Misc/SecureHash.h"
#include "Save/FWPSaveDataMigrationContext.h"
#include "Save/ObjectReaderFName.h"
#include "Serialization/ArchiveSaveCompressedProxy.h"
#include "UObject/UObjectGlobals.h"

namespace
{
	// Values are taken by copy because an archive wants variables, not constants. The type decides
	// the number of bytes, hence the casts in the tests. Bytes has to be declared before Writer,
	// which refers to it.
	struct FFile
	{
		TArray64<uint8> Bytes;
		FMemoryWriter64 Writer{ Bytes };

		template<typename T> FFile& operator<<(T Value)
		{
			Writer << Value;
			return *this;
		}
		// A literal is written as an FString: its length with the closing zero, then the letters.
		// "Map" takes 4 + 4 bytes.
		FFile& operator<<(const TCHAR* Text) { return *this << FString(Text); }
	};

	TArray64<uint8> MakeBytes(int64 Num)
	{
		TArray64<uint8> Bytes;
		Bytes.SetNumUninitialized(Num);
		uint32 State = 1;
		for (uint8& Byte : Bytes)
		{
			State = State * 1664525 + 1013904223;
			// The numbers are the same in each run. Only 6 bits of each byte are used, so the
			// content can be compressed but is not trivial.
			Byte = uint8(State >> 24) & 0x3f;
		}
		return Bytes;
	}
}

/** A header as each version wrote it: the fields in their order, and what a version lacks keeps its default. */
TEST(SaveFormat, HeadersOfAllVersionsAreRead)
{
	for (int32 Version = 1; Version <= 13; ++Version)
	{
		SCOPED_TRACE(Version);
		FFile File;
		File << Version << int32(46) << int32(123456) << TEXT("Map") << TEXT("?a=1");
		// These two versions have a number where later ones have the name of the session, and it
		// is read as the text "4711".
		if (Version == 2 || Version == 3)
			File << int32(4711);
		if (Version >= 4)
			File << TEXT("Harbor");
		if (Version >= 3)
			File << int32(3600);
		if (Version >= 4)
			File << FDateTime(2024, 7, 3).GetTicks();
		if (Version >= 5)
			File << uint8(9);
		if (Version >= 7)
			File << int32(40);
		if (Version >= 8)
			File << TEXT("{}") << uint32(1);
		if (Version >= 10)
			File << TEXT("Line");
		if (Version >= 11)
			File << uint32(1);
		// A zero with no hash after it. From this version on, such a header counts as edited.
		if (Version >= 12)
			File << uint32(0);
		if (Version >= 13)
			File << uint32(1);

		FKRMemoryReader64 Reader(File.Bytes);
		FSaveHeader Header;
		ASSERT_TRUE(UKRSaveSession::SerializeHeader(Reader, Header));
		// Shows that no field was skipped: a version that reads too little would stop before the
		// end.
		EXPECT_TRUE(Reader.AtEnd());
		EXPECT_EQ(Header.MapName, TEXT("Map"));
		EXPECT_EQ(Header.SessionName, Version == 1 ? TEXT("INVALID_SESSIONNAME") : Version <= 3 ? TEXT("4711") : TEXT("Harbor"));
		EXPECT_EQ(Header.PlayDurationSeconds, Version >= 3 ? 3600 : 0);
		EXPECT_EQ(Header.SaveDateTime.GetTicks(), Version >= 4 ? FDateTime(2024, 7, 3).GetTicks() : 0);
		EXPECT_EQ(Header.EditorObjectVersion, Version >= 7 ? 40 : 0);
		EXPECT_EQ(Header.ModMetadata, Version >= 8 ? TEXT("{}") : TEXT("INVALID_METADATA"));
		EXPECT_EQ(Header.IsModdedSave, Version >= 8);
		// A header without an identifier gets one of 22 letters. The one written here, "Line", has
		// 4.
		EXPECT_EQ(Header.SaveIdentifier.Len(), Version >= 10 ? 4 : 22);
		EXPECT_EQ(Header.IsPartitionedWorld, Version >= 11);
		EXPECT_EQ(Header.IsEditedSave, Version >= 12) << "a missing hash shows in the save";
		EXPECT_EQ(Header.IsCreativeModeEnabled, Version >= 13);
	}
}

TEST(SaveFormat, ForeignAndTooOldHeadersAreRefused)
{
	struct FCase
	{
		int32 HeaderVersion, SaveVersion;
		bool bIsAccepted, bIsRead;
	};
	// Header versions 1 to 13 are known, and beyond them reading stops before the name of the map.
	// A save version below 10 is refused as well, but the header is read by then. The boundary is
	// tested with 9 and 10.
	for (const FCase& Case :
		{ FCase{ 0, 46, false, false }, FCase{ 14, 46, false, false }, FCase{ -1, 46, false, false }, FCase{ 1, 9, false, true }, FCase{ 1, 10, true, true } })
	{
		SCOPED_TRACE(Case.HeaderVersion);
		FFile File;
		File << Case.HeaderVersion << Case.SaveVersion << int32(1) << TEXT("Map") << TEXT("");
		FKRMemoryReader64 Reader(File.Bytes);
		FSaveHeader Header;
		EXPECT_EQ(UKRSaveSession::SerializeHeader(Reader, Header), Case.bIsAccepted);
		EXPECT_EQ(Header.MapName, Case.bIsRead ? TEXT("Map") : TEXT("INVALID_MAP"));
	}
}

TEST(SaveFormat, StreamsAreCutIntoBlocks)
{
	struct FCase
	{
		int64 Num;
		int64 NumBlocks;
	};
	// A block holds up to 131072 bytes, so one byte more starts a second. A million bytes fill 7
	// blocks and part of an eighth, and no bytes make no block.
	for (const FCase& Case : { FCase{ 0, 0 }, FCase{ 1, 1 }, FCase{ 131072, 1 }, FCase{ 131073, 2 }, FCase{ 1000000, 8 } })
	{
		SCOPED_TRACE(Case.Num);
		TArray64<uint8> Plain = MakeBytes(Case.Num);
		// The scope ends the writer before its output is looked at, since the last, partly filled
		// block is written out only then.
		TArray64<uint8> Compressed;
		{
			FArchiveSaveCompressedProxy64 Writer(Compressed, NAME_Zlib);
			Writer.Serialize(Plain.GetData(), Plain.Num());
			EXPECT_EQ(Writer.Tell(), Case.Num);
		}
		// Each block: tag, chunk size, format, sizes of the whole, sizes of its chunk, the chunk.
		int64 NumBlocks = 0;
		for (int64 At = 0; At < Compressed.Num(); ++NumBlocks)
		{
			// Tag and chunk size take 16 bytes, the format 1 and the four sizes 32, which makes
			// 49. The single byte puts the sizes at an odd place, so they are copied on their own.
			int64 Numbers[7];
			FMemory::Memcpy(Numbers, &Compressed[At], 16);
			FMemory::Memcpy(Numbers + 2, &Compressed[At + 17], 32);
			EXPECT_EQ(Numbers[0], 0x222222229E2A83C1);
			EXPECT_EQ(Numbers[1], 131072);
			EXPECT_EQ(Compressed[At + 16], 3);
			// A block has just one chunk, so the sizes of the whole and of the chunk agree, first
			// compressed and then plain.
			EXPECT_EQ(Numbers[2], Numbers[4]);
			EXPECT_EQ(Numbers[3], Numbers[5]);
			At += 49 + Numbers[2];
		}
		EXPECT_EQ(NumBlocks, Case.NumBlocks);

		TArray64<uint8> Read;
		// One byte more than the content, as a place for the read beyond the end.
		Read.SetNumZeroed(Case.Num + 1);
		FArchiveLoadCompressedProxy64 Reader(Compressed, NAME_Zlib);
		Reader.Serialize(Read.GetData(), Case.Num);
		EXPECT_FALSE(Reader.IsError());
		EXPECT_EQ(FMemory::Memcmp(Read.GetData(), Plain.GetData(), Case.Num), 0);
		Reader.Serialize(&Read[Case.Num], 1);
		EXPECT_TRUE(Reader.IsError()) << "there is nothing beyond the end";

		if (Case.Num > 140000)
		{
			// Only the case of a million bytes comes here. Position 400000 lies in the fourth
			// block, so three are passed over.
			FArchiveLoadCompressedProxy64 Skipping(Compressed, NAME_Zlib);
			uint8 Byte = 0;
			Skipping.Seek(400000);
			Skipping << Byte;
			EXPECT_EQ(Byte, Plain[400000]);
			// The read has moved on by one byte, so this is where the reader already stands. Only
			// going back is an error.
			Skipping.Seek(400001);
			EXPECT_FALSE(Skipping.IsError());
			Skipping.Seek(5);
			EXPECT_TRUE(Skipping.IsError()) << "what was expanded is gone";
		}
	}
}

TEST(SaveFormat, BodiesOfOldSavesHaveShortLengths)
{
	TArray64<uint8> Plain = MakeBytes(300000);
	TArray<uint8> Compressed;
	{
		FArchiveSaveCompressedProxy Writer(Compressed, NAME_Zlib);
		// Old bodies begin with a length of 4 bytes, newer ones with 8. Version 40 makes the
		// reader expect the short one.
		int32 Num = int32(Plain.Num());
		Writer << Num;
		Writer.Serialize(Plain.GetData(), Num);
	}
	TArray64<uint8> Read;
	EXPECT_TRUE(UncompressSaveBody(TArray64<uint8>(Compressed), 40, Read));
	EXPECT_EQ(Read, Plain);
}

TEST(SaveFormat, ALongBodyIsReadWholeOrNotAtAll)
{
	const TArray64<uint8> Plain = MakeBytes(5'000'000);
	TArray64<uint8> Compressed, Read;
	CompressSaveBody(Plain, Compressed);
	EXPECT_TRUE(UncompressSaveBody(Compressed, FSaveCustomVersion::LatestVersion, Read));
	EXPECT_EQ(Read, Plain);

	// One byte is changed in each field that the reader relies on, and one in the content.
	const int64 Tag = 0x222222229E2A83C1;
	std::vector<int64> Blocks;
	// The blocks have different compressed lengths, so each byte is tried as a start of the tag.
	for (int64 Index = 0; Index + 8 <= Compressed.Num(); ++Index)
	{
		if (FMemory::Memcmp(Compressed.GetData() + Index, &Tag, sizeof(Tag)) == 0)
		{
			Blocks.push_back(Index);
		}
	}
	// The body is its length and the content, 5,000,008 bytes. 38 blocks hold 4,980,736 of them,
	// and the rest needs one more.
	ASSERT_EQ(Blocks.size(), 39);
	for (const int64 Block : { Blocks[1], Blocks[20], Blocks.back() })
	{
		// Tag, format, plain size of the whole, compressed and plain size of the chunk, and a byte
		// of the content, which starts at 49. Changing the lowest bit makes a size wrong by just
		// one.
		for (const int32 Offset : { 0, 16, 25, 33, 41, 80 })
		{
			TArray64<uint8> Damaged = Compressed;
			Damaged[Block + Offset] ^= 1;
			EXPECT_FALSE(UncompressSaveBody(Damaged, FSaveCustomVersion::LatestVersion, Read)) << Block << " " << Offset;
			// The result of the last good read is gone as well, so a caller never goes on with
			// half a body or an old one.
			EXPECT_EQ(Read.Num(), 0);
		}
	}
	// Even the last byte alone is missed.
	Compressed.SetNum(Compressed.Num() - 1);
	EXPECT_FALSE(UncompressSaveBody(Compressed, FSaveCustomVersion::LatestVersion, Read));
}

TEST(SaveFormat, AFalseLengthTakesNoMemory)
{
	// The stream holds nothing but the length. It claims far too much, a negative number, or one
	// more than 32 bits with a sign can hold, and has to be refused before memory is taken for it.
	for (const int64 Length : { int64(1) << 60, int64(-1), int64(1) << 31 })
	{
		TArray64<uint8> Compressed, Body;
		{
			FArchiveSaveCompressedProxy64 Writer(Compressed, NAME_Zlib);
			int64 Claimed = Length;
			Writer << Claimed;
		}
		EXPECT_FALSE(UncompressSaveBody(Compressed, 46, Body));
		EXPECT_EQ(Body.Num(), 0);
	}
}

TEST(SaveFormat, RecordsOfLevelsKeepTheirForms)
{
	FPerLevelSaveData Level;
	Level.TOCBlob64 = { 1, 2, 3 };
	Level.DataBlob64 = { 4 };
	Level.DestroyedActors.AddDefaulted_GetRef().PathName = TEXT("Map:PersistentLevel.Gone");
	FFile File;
	File.Writer << Level;
	// Both blobs have a length of 8 bytes. Then come the number of destroyed actors, an empty
	// level name and the path with its length: 24 letters and a zero make 25.
	EXPECT_EQ(File.Bytes.Num(), 8 + 3 + 8 + 1 + 4 + 4 + 4 + 25);
	FPerLevelSaveData Read;
	FKRMemoryReader64 Reader(File.Bytes);
	Reader << Read;
	EXPECT_TRUE(Reader.AtEnd() && Read.TOCBlob64 == Level.TOCBlob64 && Read.DataBlob64 == Level.DataBlob64 && Read.DestroyedActors == Level.DestroyedActors);

	// Runtime data ends after the blobs: the destroyed actor is still in the record but is not
	// written.
	Level.IsRuntimeData = true;
	FFile Runtime;
	Runtime.Writer << Level;
	EXPECT_EQ(Runtime.Bytes.Num(), 8 + 3 + 8 + 1);

	FFile Old;
	Old << int32(2) << uint8(7) << uint8(8) << int32(0) << int32(0);
	FKRMemoryReader64 OldReader(Old.Bytes);
	// The version travels with the archive, and 40 makes it read lengths of 4 bytes. The record
	// still holds the data from above, so the empty blob shows that it is replaced.
	OldReader.SetCustomVersion(FSaveCustomVersion::GUID, 40, TEXT("SaveVersion"));
	OldReader << Read;
	EXPECT_TRUE(OldReader.AtEnd() && Read.TOCBlob64 == (TArray64<uint8>{ 7, 8 }) && Read.DataBlob64.IsEmpty());
}

/** Files outlive every build: what an object is stored as never changes. */
TEST_F(FSaves, ObjectsHaveTheirLastingForm)
{
	FTestWorld& World = Open();
	ASavedActor* const Placed = Find(World, TEXT("Placed"));
	Placed->ClearFlags(RF_WasLoaded); // Like a spawned actor, it now writes only what differs from its class.
	Placed->Name = TEXT("Box_5");
	Placed->Actor = Placed;
	Placed->Soft = Placed;
	TArray<uint8> Bytes;
	FObjectWriterFName(Placed, Bytes, 46);

	FFile Expected;
	// The size counts the value alone, not the fields between size and value. Each text in it
	// takes 4 bytes for its length, then its letters and a zero: "Box_5" makes 4 + 6.
	Expected << TEXT("Name") << TEXT("NameProperty") << int32(4 + 6) << int32(0) << uint8(0) << TEXT("Box_5");
	Expected << TEXT("Actor") << TEXT("ObjectProperty") << int32(4 + 6 + 4 + 29) << int32(0) << uint8(0) << TEXT("Saves")
			 << TEXT("Saves:PersistentLevel.Placed");
	Expected << TEXT("Soft") << TEXT("SoftObjectProperty") << int32(4 + 18 + 4 + 6 + 4 + 23) << int32(0) << uint8(0) << TEXT("/Tests/Maps/Saves")
			 << TEXT("Saves") << TEXT("PersistentLevel.Placed");
	Expected << TEXT("None") << uint32(0);
	EXPECT_EQ(TArray64<uint8>(Bytes), Expected.Bytes);

	// The engine's previous generation wrote package and asset of a soft path as one.
	FFile Old;
	Old << TEXT("Soft") << TEXT("SoftObjectProperty") << int32(4 + 24 + 4 + 23) << int32(0) << uint8(0) << TEXT("/Tests/Maps/Saves.Saves")
		<< TEXT("PersistentLevel.Placed");
	Old << TEXT("None") << uint32(0);
	// Cleared so that the check below can only pass if the reader finds the actor by the old path.
	Placed->Soft = nullptr;
	FObjectReaderFName(Placed, TArray<uint8>(Old.Bytes), 36, World, FPackageFileVersion(), false);
	EXPECT_EQ(Placed->Soft.Get(), Placed);
}

// ---------------------------------------------------------------------------------------------------------------------

/** A whole save in small: header, level records, objects. */
class FDamagedSaves : public FSaves
{
public:
	static TArray64<uint8> MakeFile(const FSavedObjects& Saved)
	{
		FPersistentAndRuntimeSaveData Persistent;
		Persistent.TOCBlob64 = Saved.TOCBlob64;
		Persistent.DataBlob64 = Saved.DataBlob64;
		// One destroyed actor, so that this part of the body is there to be damaged too.
		Persistent.LevelToDestroyedActorsMap.Add(TEXT("Map")).AddDefaulted_GetRef().PathName = TEXT("Gone");
		FFile Body;
		Body.Writer << Persistent;
		TArray64<uint8> Compressed;
		CompressSaveBody(Body.Bytes, Compressed);

		FSaveHeader Header;
		Header.SaveVersion = 46;
		FMD5 Md5;
		// The hash covers the compressed body, so the body has to be finished before the header
		// that carries the hash. The header itself is not covered.
		Md5.Update(Compressed.GetData(), Compressed.Num());
		Header.SaveDataHash.Set(Md5);
		FFile File;
		EXPECT_TRUE(UKRSaveSession::SerializeHeader(File.Writer, Header));
		File.Bytes.Append(Compressed);
		return File.Bytes;
	}

	/** @return whether everything was read without a mistake, with the hash of the body. */
	static bool ReadFile(UWorld* World, const TArray64<uint8>& Bytes, TArray<UObject*>& OutObjects, bool& bOutHasHash)
	{
		FKRMemoryReader64 Reader(Bytes);
		FSaveHeader Header;
		if (!UKRSaveSession::SerializeHeader(Reader, Header))
		{
			// Leaves bOutHasHash as it was, so a caller who looks at it after a failure has to
			// reset it first.
			return false;
		}
		TArray64<uint8> Compressed, Body;
		Compressed.Append(Bytes.GetData() + Reader.Tell(), Bytes.Num() - Reader.Tell());
		FMD5 Md5;
		Md5.Update(Compressed.GetData(), Compressed.Num());
		FMD5Hash Hash;
		Hash.Set(Md5);
		// A wrong hash is only noted. Reading goes on, so that the checks beneath have to deal
		// with the damage.
		bOutHasHash = Hash == Header.SaveDataHash;
		if (!UncompressSaveBody(Compressed, Header.SaveVersion, Body))
		{
			return false;
		}
		FKRMemoryReader64 BodyReader(Body);
		FPersistentAndRuntimeSaveData Persistent;
		BodyReader << Persistent;
		return !BodyReader.IsError() && Restore(World, Persistent, OutObjects);
	}

	static void RemoveSpawned(UWorld* World)
	{
		for (TActorIterator<AActor> It(World); It; ++It)
		{
			// Actors that came with the map stay, as does whatever has no part in saving. Each
			// attempt then starts with the same world.
			if (!It->HasAnyFlags(RF_WasLoaded) && It->GetClass()->ImplementsInterface(UKRSaveInterface::StaticClass()))
			{
				It->Destroy();
			}
		}
	}
};

TEST_F(FDamagedSaves, EveryCutAndEveryFlippedBitIsNoticedOrHarmless)
{
	FTestWorld& World = Open();
	ASavedActor* const Actor = Spawn(World, TEXT("Spawned"));
	Actor->Notes = { { TEXT("A"), Actor }, { TEXT("B"), nullptr } };
	const FSavedObjects Saved = Capture({ Actor, NewObject<USavedThing>(Actor, TEXT("Thing")) });
	RemoveSpawned(World);
	const TArray64<uint8> File = MakeFile(Saved);
	TArray<UObject*> Objects;
	bool bHasHash = false;
	// The undamaged file has to work first, or the failures below would prove nothing.
	ASSERT_TRUE(ReadFile(World, File, Objects, bHasHash));
	ASSERT_TRUE(bHasHash && IsValid(Objects[0]) && IsValid(Objects[1]));
	RemoveSpawned(World);

	// Every length from 0 to one byte less than the whole is tried, and none may pass as a
	// complete save.
	for (int64 Num = 0; Num < File.Num(); ++Num)
	{
		TArray64<uint8> Cut;
		Cut.Append(File.GetData(), Num);
		ASSERT_FALSE(ReadFile(World, Cut, Objects, bHasHash)) << "cut after " << Num;
	}
	for (int64 Index = 0; Index < File.Num() * 8; ++Index)
	{
		TArray64<uint8> Flipped = File;
		// Index counts bits: 1603 is bit 3 of byte 200.
		Flipped[Index / 8] ^= uint8(1 << (Index % 8));
		bHasHash = false;
		const bool bIsRead = ReadFile(World, Flipped, Objects, bHasHash);
		// The first 200 bytes are treated as header. A change there can go unnoticed, as in a
		// name, because the hash does not cover it.
		const bool bIsInHeader = Index / 8 < 200;
		ASSERT_TRUE(!bIsRead || !bHasHash || bIsInHeader) << "bit " << Index;
		RemoveSpawned(World);
	}
	// Destroyed actors stay in memory until they are collected, and the loops leave many of them.
	CollectGarbage(RF_NoFlags);
}

/** Whoever writes saves by hand gets past hash and compression: the bytes beneath are as hostile. */
TEST_F(FDamagedSaves, DamagedObjectsStopNothing)
{
	FTestWorld& World = Open();
	ASavedActor* const Actor = Spawn(World, TEXT("Spawned"));
	ASavedActor* const Placed = Find(World, TEXT("Placed"));
	Actor->Notes = { { TEXT("A"), Actor }, { TEXT("B"), Placed } };
	Actor->ByName = { { TEXT("a"), Placed } };
	Actor->Several = { Placed };
	const FSavedObjects Saved = Capture({ Actor, Placed, NewObject<USavedThing>(Actor, TEXT("Thing")), Actor->Part });
	RemoveSpawned(World);

	TArray<UObject*> Objects;
	// Both blobs get the same treatment, one at a time, while the other stays whole.
	for (TArray64<uint8> FSavedObjects::* Part : { &FSavedObjects::TOCBlob64, &FSavedObjects::DataBlob64 })
	{
		const int64 NumBytes = (Saved.*Part).Num();
		for (int64 Num = 0; Num < NumBytes; ++Num)
		{
			FSavedObjects Cut = Saved;
			(Cut.*Part).SetNum(Num);
			ASSERT_FALSE(Restore(World, Cut, Objects)) << "cut after " << Num;
			RemoveSpawned(World);
		}
		for (int64 Index = 0; Index < NumBytes; ++Index)
		{
			// The masks change a value by little, flip its top bit and turn all bits over. In the
			// last byte of a length, the second makes it negative.
			for (const uint8 Mask : { 0x01, 0x80, 0xff })
			{
				FSavedObjects Flipped = Saved;
				(Flipped.*Part)[Index] ^= Mask;
				// The result does not matter: a changed number may well be read as a valid one.
				// What counts is that the restore comes back.
				Restore(World, Flipped, Objects);
				RemoveSpawned(World);
			}
		}
		CollectGarbage(RF_NoFlags);
	}
	// The flag is static, and a restore that gives up early must not leave it set.
	EXPECT_FALSE(FObjectReferenceDisc::SuppressResolveErrors);
	// Whatever the damaged data did to the placed actor, the world still has to run.
	Tick();
}

TEST_F(FDamagedSaves, HostileEntriesChangeNoClassAndNoStranger)
{
	FTestWorld& World = Open();
	struct FCase
	{
		bool bIsActor;
		const TCHAR* ClassName;
		const TCHAR* Level;
		const TCHAR* Path;
		const TCHAR* Outer;
	};
	const FCase Cases[] = {
		{ false, TEXT("/Script/TestSaves.SavedThing"), TEXT(""), TEXT("/Script/TestSaves.Default__SavedThing"), TEXT("") }, // a default object
		{ false, TEXT("/Script/TestSaves.SavedThing"), TEXT("Saves"), TEXT("Saves:PersistentLevel.PlayerStart"), TEXT("Saves:PersistentLevel") }, // never saved
		{ false, TEXT("/Script/TestSaves.SavedActor"), TEXT("Saves"), TEXT("Saves:PersistentLevel.Fake"),
			TEXT("Saves:PersistentLevel") }, // an actor that is none
		{ true, TEXT("/Script/TestSaves.SavedThing"), TEXT("Saves"), TEXT("Saves:PersistentLevel.Thing"), TEXT("") },
		{ true, TEXT("/Script/Tessellaris.KRSubsystem"), TEXT("Saves"), TEXT("Saves:PersistentLevel.Abstract"), TEXT("") },
		{ true, TEXT("/Script/TestSaves.SavedActor"), TEXT("Saves"), TEXT("Other:PersistentLevel.PlayerStart"), TEXT("") }, // a name that is taken
		{ true, TEXT("SavedActor"), TEXT("Saves"), TEXT("Saves:PersistentLevel.Short"), TEXT("") },
		{ true, TEXT("/Script/TestSaves.SavedActor"), TEXT(""), TEXT("Placed"), TEXT("") }, // from anywhere
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Path));
		FFile File;
		// One entry of the table of objects, written by hand. An actor goes on with a flag, its
		// transform and another flag, any other object with the path of its outer.
		File << Case.bIsActor << Case.ClassName << Case.Level << Case.Path;
		if (Case.bIsActor)
		{
			File << false;
			// A transform that changes nothing: rotation 0, 0, 0, 1, then position 0, 0, 0 and
			// scale 1, 1, 1.
			for (const float Value : { 0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 1.f, 1.f, 1.f })
				File << Value;
			File << false;
		}
		else
		{
			File << Case.Outer;
		}
		FKRMemoryReader64 Reader(File.Bytes);
		FArchiveObjectTOCProxy TOC(Reader, World);
		// Starts with an object, so that a null afterwards shows that the entry was refused and
		// not just passed over.
		UObject* Object = World;
		TOC << Object;
		// A refused entry is still read to its end without an error, so the entries after it keep
		// their places.
		EXPECT_TRUE(Reader.AtEnd() && !Reader.IsError());
		const bool bIsHarmless = FString(Case.Path) == TEXT("Placed"); // it has no level of its own: a new actor under the name
		EXPECT_TRUE(!Object || bIsHarmless) << TCHAR_TO_UTF8(*GetFullNameSafe(Object));
		RemoveSpawned(World);
	}
}

TEST_F(FDamagedSaves, TablesAndDataMustHaveAsManyObjects)
{
	FTestWorld& World = Open();
	const FSavedObjects One = Capture({ Spawn(World, TEXT("One")) });
	FSavedObjects Two = Capture({ Find(World, TEXT("One")), Spawn(World, TEXT("Two")) });
	RemoveSpawned(World);
	// The table now names two objects, but the data has only one.
	Two.DataBlob64 = One.DataBlob64;
	TArray<UObject*> Objects;
	EXPECT_FALSE(Restore(World, Two, Objects));
	EXPECT_FALSE(Find(World, TEXT("One"))) << "nothing is made before";

	// The same mismatch without the table: two places for objects, and data for one. The reader
	// tells it through its error flag.
	Objects = { nullptr, nullptr };
	FKRMemoryReader64 Reader(One.DataBlob64);
	UKRSaveSession::SerializeObjectArrayInPlace(Reader, Objects);
	EXPECT_TRUE(Reader.IsError());
}

// ---------------------------------------------------------------------------------------------------------------------

TEST_F(FSaves, ASaveIsComparedWithTheCellsOfItsWorld)
{
	FTestWorld& World = Open(TEXT("/Tests/Maps/SavesCells"));
	AKRWorldSettings* const Settings = CastChecked<AKRWorldSettings>(World->GetWorldSettings());
	FWPGridValidationData& Grid = Settings->SaveGameValidationData.Grids.Add(TEXT("Main"));
	Grid = {};
	Grid.CellSize = 1000;
	Grid.GridHash = 1;
	Grid.CellHashes = { { TEXT("A"), 11 }, { TEXT("B"), 12 } };

	struct FCase
	{
		const TCHAR* What;
		int32 SaveVersion;
		int32 CellSize;
		uint32 GridHash, HashOfB;
		int32 NumToRepack;
		bool bMigrateAll;
	};
	// Against the grid above, a changed hash of B means repacking one cell. Another cell size
	// means repacking both, though their hashes agree. Without any grid in the save there are no
	// cells to name, so all is migrated.
	const FCase Cases[] = {
		{ TEXT("the same world"), 46, 1000, 1, 12, 0, false },
		{ TEXT("one cell has changed"), 46, 1000, 2, 13, 1, false },
		{ TEXT("another size of cells"), 46, 2000, 1, 12, 2, false },
		{ TEXT("a world without cells"), 46, 0, 0, 0, 0, true },
		{ TEXT("before there were cells"), 37, 0, 0, 0, 0, true },
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.What));
		TMap<FName, FWPGridValidationData> Saved;
		// A size of 0 stands for a save without a grid. The map is then written empty, but it
		// still takes up bytes.
		if (Case.CellSize)
		{
			FWPGridValidationData& SavedGrid = Saved.Add(TEXT("Main"));
			SavedGrid.CellSize = Case.CellSize;
			SavedGrid.GridHash = Case.GridHash;
			SavedGrid.CellHashes = { { TEXT("A"), 11 }, { TEXT("B"), Case.HashOfB } };
		}
		FFile File;
		File.Writer << Saved;
		FKRMemoryReader64 Reader(File.Bytes);
		FSaveHeader Header;
		Header.SaveVersion = Case.SaveVersion;
		FWPSaveDataMigrationContext Context(Settings, Header);
		EXPECT_TRUE(Context.ValidateSaveData(Reader));
		// Cells are read from version 38 on. Before that the reader must not move, since the bytes
		// belong to whatever comes next.
		EXPECT_EQ(Reader.Tell(), Case.SaveVersion >= 38 ? File.Bytes.Num() : 0);
		EXPECT_EQ(Context.CellsToRepack.Num(), Case.NumToRepack);
		EXPECT_EQ(Context.bMigrateAll, Case.bMigrateAll);
	}
}
