/*
 * Feeds the save system files that it must refuse, survive or convert. The first tests cut, flip
 * or relabel the bytes of a good save, load the result, and check what the world holds and that
 * the file on disk is not overwritten. The later ones build saves of old versions by hand:
 * FOldObjects collects objects from a live world, the helpers wrap them in the old layout, and the
 * test loads the file into a fresh world. Crates report the version they were loaded with through
 * ACrate::Events, which is shared by all worlds and therefore reset before a load whose events are
 * checked by position.
 */
#include "SaveWorldFixture.h"

#include "Misc/CoreDelegates.h"
#include "Save/KRSaveArchiveProxies.h"
#include "Save/ObjectReaderFName.h"

// Files that are damaged, old, or made for another world.

namespace
{
	void AddText(FArchive& Ar, const TCHAR* Text)
	{
		// The stream operator needs a string it could also read into, so the constant text is
		// copied first.
		FString Value = Text;
		Ar << Value;
	}
}

TEST_F(FSaveWorld, ADamagedSaveIsLeftAloneAndAnotherSessionBegins)
{
	FTestWorld* World = &Open(TEXT("?sessionName=Harbor"));
	Stream(*World, true, true);
	for (int32 Index = 0; Index < 20; ++Index)
	{
		Spawn(*World, *FString::Printf(TEXT("Crate_%d"), Index + 1), Index);
	}
	Find(*World, TEXT("Doomed"))->Destroy();
	Save(*World, TEXT("Whole"));
	CloseWorld(*World);
	const FSaveFile Whole = ReadFile(TEXT("Whole"));
	const TArray64<uint8> WholeBytes = ReadBytes(TEXT("Whole"));

	// Loads the bytes as "Damaged" and expects a fresh world of another session, whose autosave
	// and named save both leave the file as it was.
	const auto ExpectRefused = [this](const TArray64<uint8>& Bytes)
	{
		WriteBytes(TEXT("Damaged"), Bytes);
		// Listening has to begin before the load, which writes the line looked for.
		FLogLines Log(TEXT("LogSave"));
		FTestWorld& Restored = Load(TEXT("Damaged"));
		EXPECT_TRUE(Log.Contains(*(TEXT("The save cannot be loaded, and stays as it is: ") + GetPath(TEXT("Damaged")))));
		EXPECT_NE(ModeOf(Restored).GetSaveSessionName(), TEXT("Harbor"));
		// The save holds Doomed as destroyed, so finding it shows the state of the map itself.
		EXPECT_TRUE(Find(Restored, TEXT("Doomed"))) << "nothing was restored";
		EXPECT_FALSE(Find(Restored, TEXT("Crate_1")));
		SessionOf(Restored).Autosave();
		Advance(0.1);
		Save(Restored, TEXT("Damaged"));
		EXPECT_TRUE(ReadBytes(TEXT("Damaged")) == Bytes);
		CloseWorld(Restored);
	};

	// The file: cut, and changed where the compression notices.
	for (const int64 Length : { int64(3), int64(60), WholeBytes.Num() / 2, WholeBytes.Num() - 1 })
	{
		SCOPED_TRACE(Length);
		// Each round cuts a fresh copy: within the first bytes, a little later, in the middle, and
		// just before the last byte.
		TArray64<uint8> Bytes = WholeBytes;
		Bytes.SetNum(Length);
		ExpectRefused(Bytes);
	}
	TArray64<uint8> Flipped = WholeBytes;
	// Turns over one bit at three quarters of the file, at index 750 of 1000 bytes.
	Flipped[Flipped.Num() * 3 / 4] ^= 0x10;
	ExpectRefused(Flipped);

	FSaveFile Newer = Whole;
	// Saves are written with version 46, as the event "Made loaded 46" further down shows, so this
	// one comes from the future.
	Newer.Header.SaveVersion = 47;
	WriteFile(TEXT("Made"), Newer);
	ExpectRefused(ReadBytes(TEXT("Made")));

	// The body, well compressed: cut anywhere.
	const int64 Size = Whole.Body.Num();
	// Takes 25 even steps through a body whose size divides by 25: with 1000 bytes the lengths are
	// 0, 40 and so on to 960. The body must have at least 25 bytes, or the step would be 0.
	for (int64 Length = 0; Length < Size; Length += Size / 25)
	{
		SCOPED_TRACE(Length);
		FSaveFile File = Whole;
		// WriteFile() packs the shortened body anew, so the file around it is intact and the
		// reader of the body has to notice the end.
		File.Body.SetNum(Length);
		WriteFile(TEXT("Made"), File);
		ExpectRefused(ReadBytes(TEXT("Made")));
	}

	// Whoever deletes the damaged file can use its name again.
	FTestWorld& Restored = Load(TEXT("Damaged"));
	// The session has been refused this name until now. Once the file is gone there is nothing
	// left to protect.
	IFileManager::Get().Delete(*GetPath(TEXT("Damaged")));
	Save(Restored, TEXT("Damaged"));
	EXPECT_FALSE(ReadBytes(TEXT("Damaged")).IsEmpty());
}

TEST_F(FSaveWorld, ForeignBytesInABodyNeverStopTheServer)
{
	FTestWorld& World = Open();
	Stream(World, true, true);
	Spawn(World, TEXT("Made"), 1)->Friend = Find(World, TEXT("Kept"));
	Save(World, TEXT("Whole"));
	CloseWorld(World);
	const FSaveFile Whole = ReadFile(TEXT("Whole"));
	const int64 Size = Whole.Body.Num();
	// Tries about 400 places: 4400 bytes give a step of 11. A body of fewer than 400 bytes is
	// changed byte by byte, as the step is at least 1.
	for (int64 Offset = 0; Offset < Size; Offset += FMath::Max<int64>(Size / 400, 1))
	{
		SCOPED_TRACE(Offset);
		FSaveFile File = Whole;
		// An odd offset flips the highest and the lowest bit, an even one all bits: 0x05 becomes
		// 0x84 or 0xfa.
		File.Body[Offset] ^= Offset % 2 ? 0x81 : 0xff;
		WriteFile(TEXT("Changed"), File);
		FTestWorld& Restored = Load(TEXT("Changed")); // loaded or refused: both will do
		// The record of a streamed level is read when the level comes in, so changed bytes may
		// take effect only here.
		Stream(Restored, true, true);
		Advance(0.1);
		// Nothing is expected of the result. The test passes if loading, playing and saving come
		// to an end.
		Save(Restored, TEXT("Next"));
		CloseWorld(Restored);
	}
}

TEST_F(FSaveWorld, NoSessionOverwritesASaveUntilItHasLoadedWhole)
{
	FTestWorld* World = &Open();
	Save(*World, TEXT("Good"));
	Save(*World, TEXT("Older"));
	CloseWorld(*World);
	const TArray64<uint8> Good = ReadBytes(TEXT("Good"));
	TArray64<uint8> Cut = Good, NewerBody, NewerHeader = Good;
	Cut.SetNum(Cut.Num() - 20);
	FSaveFile File = ReadFile(TEXT("Good"));
	File.Header.SaveVersion = FSaveCustomVersion::LatestVersion + 1;
	// The file "Good" merely serves to turn the newer version into bytes. The good bytes were read
	// before and stay in the array.
	WriteFile(TEXT("Good"), File);
	NewerBody = ReadBytes(TEXT("Good"));
	// Here the header itself claims a newer form, through the first byte of the file, while the
	// rest is unchanged.
	NewerHeader[0] = FSaveHeader::EVersion::Latest + 1;

	const struct
	{
		const TCHAR* Name;
		// A reference to one of the arrays above, which must therefore stay as they are until the
		// loop ends.
		const TArray64<uint8>& Bytes;
		bool bIsDamaged;
		const TCHAR* Advice;
	} Cases[] = {
		{ TEXT("Cut"), Cut, true, TEXT("Cut.sav.damaged") },
		{ TEXT("NewerBody"), NewerBody, false, TEXT("newer version") },
		{ TEXT("NewerHeader"), NewerHeader, false, TEXT("newer version") },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Name));
		WriteBytes(Case.Name, Case.Bytes);
		// The refusal must hold for the session that tried the bad file and for one that loaded
		// another save. The mark of damage is expected in both rounds, so it has to outlast the
		// first world.
		for (const TCHAR* const Loaded : { Case.Name, TEXT("Older") })
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(Loaded));
			World = &Load(Loaded);
			EXPECT_EQ(FKRSavePlatform::IsMarkedAsDamaged(GetPath(Case.Name)), Case.bIsDamaged);
			// Created after the load, so that the advice must come from the attempt to save.
			FLogLines Log(TEXT("LogSave"));
			EXPECT_FALSE(SessionOf(*World).SaveAndWait(Case.Name));
			EXPECT_TRUE(Log.Contains(Case.Advice));
			EXPECT_EQ(SessionOf(*World).MakeOwnSaveName(Case.Name), FString(Case.Name) + TEXT("-2"));
			EXPECT_TRUE(ReadBytes(Case.Name) == Case.Bytes);
			CloseWorld(*World);
		}

		WriteBytes(Case.Name, Good); // A good backup is copied over it.
		World = &Load(Case.Name);
		// The mark belongs to the damaged contents and not to the name, so the good bytes must be
		// free of it.
		EXPECT_FALSE(FKRSavePlatform::IsMarkedAsDamaged(GetPath(Case.Name)));
		EXPECT_TRUE(SessionOf(*World).SaveAndWait(Case.Name));
		CloseWorld(*World);
	}
}

TEST_F(FSaveWorld, ADamagedLevelBeginsAnewAndItsStateIsKept)
{
	FTestWorld* World = &Open();
	Stream(*World, true, true);
	Find(*World, TEXT("KeptLater"))->Number = 7;
	Save(*World, TEXT("Whole"));
	CloseWorld(*World);

	FSaveFile File = ReadFile(TEXT("Whole"));
	FMemoryWriter64 Writer(File.Body);
	// After the grids and the number of levels: the level's name, the size of its table and the number of its objects.
	int32 NameLength = 0;
	// The first eight bytes are the grids and the number of levels, four each. Then comes the
	// name, as a length that includes the closing zero, and its characters.
	std::memcpy(&NameLength, &File.Body[8], 4);
	// With a name length of 20 this goes to 8 + 4 + 20 + 8 = 40, where the number of objects
	// stands. The sum holds for names stored with one byte per character.
	Writer.Seek(8 + 4 + NameLength + 8);
	int32 OneMore = 3;
	Writer << OneMore;
	WriteFile(TEXT("Whole"), File);

	FLogLines Log(TEXT("LogSave"));
	World = &Load(TEXT("Whole"));
	// Leaving the level must not replace the kept record by the state of the fresh one, so the
	// second visit has to report the damage again.
	for (int32 Round = 0; Round < 2; ++Round)
	{
		Log.Clear();
		Stream(*World, true, true);
		EXPECT_TRUE(Log.Contains(TEXT("is damaged. It is kept"))) << Round;
		EXPECT_EQ(Find(*World, TEXT("KeptLater"))->Number, 0);
		Stream(*World, false, false);
	}
	Save(*World, TEXT("Next"));
	// A lost or rewritten record would change the length of the body.
	EXPECT_TRUE(ReadFile(TEXT("Next")).Body.Num() == File.Body.Num()) << "the state goes from save to save until somebody can read it";
	EXPECT_FALSE(FKRSavePlatform::IsMarkedAsDamaged(GetPath(TEXT("Whole")))) << "so the first save may be overwritten";
}

// ---------------------------------------------------------------------------------------------------------------------
// Old forms

namespace
{
	/** Writes objects as they stand in saves of an old version. */
	class FOldObjects
	{
	public:
		explicit FOldObjects(int32 InSaveVersion)
			: SaveVersion(InSaveVersion)
		{}

		// Appends one object to both arrays, so that the entry and the data of an object have the
		// same position. The state is written at once; later changes to the crate are not
		// included.
		void Add(ACrate* Crate)
		{
			++Num;
			// The last argument sets the writers to the end of the arrays. Without it each object
			// would overwrite the one before.
			FMemoryWriter64 TOCWriter(TOC, false, true), DataWriter(Data, false, true);
			FArchiveObjectTOCProxy Entry(TOCWriter, nullptr);
			UObject* Object = Crate;
			Entry << Object;
			TArray<uint8> Bytes;
			FObjectWriterFName(Crate, Bytes, SaveVersion);
			// Streaming the array puts its size in front, which separates the data of one object
			// from the next.
			DataWriter << Bytes; // no version of its own
		}

		// Puts the count before the bytes: two objects with 30 bytes make 34. The count is added
		// on request, so objects can still be added afterwards.
		static TArray<uint8> WithCount(int32 Count, const TArray64<uint8>& Bytes)
		{
			TArray<uint8> All;
			FMemoryWriter Writer(All);
			Writer << Count;
			All.Append(Bytes.GetData(), int32(Bytes.Num()));
			return All;
		}
		TArray<uint8> GetTOC() const { return WithCount(Num, TOC); }
		TArray<uint8> GetData() const { return WithCount(Num, Data); }

	private:
		int32 SaveVersion;
		int32 Num = 0;
		TArray64<uint8> TOC, Data;
	};

	/** Up to version 40 the length of the body has 32 bits. */
	TArray64<uint8> CompressOldBody(TArray64<uint8>& Body)
	{
		TArray64<uint8> Compressed;
		FArchiveSaveCompressedProxy64 Compressor(Compressed, NAME_Zlib);
		int32 Length = int32(Body.Num());
		// The length goes through the compressor too, and thus stands at the head of the
		// compressed stream.
		Compressor << Length;
		Compressor.Serialize(Body.GetData(), Length);
		// The compressor collects data in a buffer, whose rest must reach the array before it is
		// returned.
		Compressor.Flush();
		return Compressed;
	}

	FSaveHeader MakeOldHeader(int32 SaveVersion)
	{
		FSaveHeader Header;
		Header.SaveVersion = SaveVersion;
		Header.BuildVersion = 140822;
		Header.SessionName = TEXT("Old");
		return Header;
	}

	/** Writes the save "Oldest", from before levels had records. */
	void WriteOldestSave(int32 SaveVersion, const FOldObjects& Objects, TArray<FObjectReferenceDisc>& Destroyed)
	{
		FSaveHeader Header = MakeOldHeader(SaveVersion);
		TArray64<uint8> Body, Bytes;
		FMemoryWriter64 BodyWriter(Body), Writer(Bytes);
		for (TArray<uint8> Part : { Objects.GetTOC(), Objects.GetData() })
		{
			// Written raw, because the parts bring their own counts. The order is table, data,
			// destroyed actors.
			BodyWriter.Serialize(Part.GetData(), Part.Num());
		}
		BodyWriter << Destroyed;
		UKRSaveSession::SerializeHeader(Writer, Header);
		// Version 20 leaves the body uncompressed, and version 28 compresses it.
		// TheOldestSavesHoldAllObjectsInOneRow goes through both branches.
		Bytes.Append(SaveVersion < 21 ? Body : CompressOldBody(Body));
		FSaveWorld::WriteBytes(TEXT("Oldest"), Bytes);
	}
}

TEST_F(FSaveWorld, LevelsOfAnOldSaveCanStillBeReadAfterTheNextOne)
{
	FOldObjects Runtime(37), Later(37), Always(37);
	TArray<FObjectReferenceDisc> Destroyed, DestroyedAlways;
	{
		FTestWorld& World = Open();
		Stream(World, true, true);
		Find(World, TEXT("KeptLater"))->Number = 7;
		Later.Add(Find(World, TEXT("KeptLater")));
		Find(World, TEXT("KeptAlways"))->Number = 9;
		Always.Add(Find(World, TEXT("KeptAlways"))); // the level came and went when the save was written
		Runtime.Add(Spawn(World, TEXT("Made"), 8));
		// The actor need not be destroyed. It is only there to make a reference, which has to
		// happen before its world closes.
		Destroyed.Add(FObjectReferenceDisc(Find(World, TEXT("DoomedLater"))));
		DestroyedAlways.Add(FObjectReferenceDisc(Find(World, TEXT("DoomedAlways"))));
		CloseWorld(World);
	}
	FSaveFile File{ MakeOldHeader(37), {} };
	FMemoryWriter64 Body(File.Body);
	int32 NumLevels = 2;
	TArray<uint8> LaterTOC = Later.GetTOC(), LaterData = Later.GetData(), AlwaysTOC = Always.GetTOC(), AlwaysData = Always.GetData(),
				  RuntimeTOC = Runtime.GetTOC(), RuntimeData = Runtime.GetData();
	TMap<FString, TArray<FObjectReferenceDisc>> NoneDestroyed;
	TArray<FObjectReferenceDisc> NoneUnresolved;
	// The old order: the number of levels, then name, table, data and destroyed actors for each,
	// and at last the spawned objects with two empty lists.
	Body << NumLevels;
	AddText(Body, TEXT("Level /Tests/Maps/SaveWorldLater.SaveWorldLater:PersistentLevel"));
	Body << LaterTOC << LaterData << Destroyed;
	AddText(Body, TEXT("Level /Tests/Maps/SaveWorldAlways.SaveWorldAlways:PersistentLevel"));
	Body << AlwaysTOC << AlwaysData << DestroyedAlways;
	Body << RuntimeTOC << RuntimeData << NoneDestroyed << NoneUnresolved;

	TArray64<uint8> Bytes;
	FMemoryWriter64 Writer(Bytes);
	UKRSaveSession::SerializeHeader(Writer, File.Header);
	// The file is put together by hand, since its body needs the short length of
	// CompressOldBody().
	Bytes.Append(CompressOldBody(File.Body));
	WriteBytes(TEXT("Old"), Bytes);

	ACrate::Events.Reset();
	FTestWorld* World = &Load(TEXT("Old"));
	EXPECT_EQ(ModeOf(*World).ShouldLoadSave(), true);
	ASSERT_TRUE(Find(*World, TEXT("Made")));
	EXPECT_EQ(Find(*World, TEXT("Made"))->Number, 8);
	EXPECT_TRUE(ACrate::Events.Contains(TEXT("Made loaded 37")));
	// Made was loaded and is saved in the present version. The level of KeptLater was not streamed
	// in, so its record passes through the restart with version 37.
	World = &Restart(*World);
	EXPECT_EQ(Find(*World, TEXT("KeptAlways"))->Number, 9);
	EXPECT_FALSE(Find(*World, TEXT("DoomedAlways")));
	EXPECT_TRUE(ACrate::Events.Contains(TEXT("Made loaded 46")));
	Stream(*World, true, true);
	EXPECT_TRUE(ACrate::Events.Contains(TEXT("KeptLater loaded 37"))) << "nobody has visited it since";
	EXPECT_EQ(Find(*World, TEXT("KeptLater"))->Number, 7);
	EXPECT_FALSE(Find(*World, TEXT("DoomedLater")));
}

TEST_F(FSaveWorld, TheOldestSavesHoldAllObjectsInOneRow)
{
	for (const int32 SaveVersion : { 20, 28 })
	{
		SCOPED_TRACE(SaveVersion);
		FOldObjects Objects(SaveVersion);
		TArray<FObjectReferenceDisc> Destroyed;
		{
			FTestWorld& World = Open();
			Find(World, TEXT("Kept"))->Number = 7;
			Objects.Add(Find(World, TEXT("Kept")));
			Objects.Add(Spawn(World, TEXT("Made"), 8));
			Destroyed.Add(FObjectReferenceDisc(Find(World, TEXT("Doomed"))));
			CloseWorld(World);
		}
		WriteOldestSave(SaveVersion, Objects, Destroyed);

		ACrate::Events.Reset();
		int32 NumChecksumReports = 0;
		const FDelegateHandle Handle = FCoreDelegates::LoadedSaveGameChanged.AddLambda([&](bool) { ++NumChecksumReports; });
		FTestWorld& World = Load(TEXT("Oldest"));
		// The handler refers to a local counter and must be gone before that is.
		FCoreDelegates::LoadedSaveGameChanged.Remove(Handle);
		EXPECT_EQ(NumChecksumReports, 0) << "The save has no checksum.";
		EXPECT_FALSE(Find(World, TEXT("Doomed")));
		ASSERT_TRUE(Find(World, TEXT("Made")));
		EXPECT_EQ(Find(World, TEXT("Kept"))->Number, 7);
		EXPECT_EQ(Find(World, TEXT("Made"))->Number, 8);
		// Kept was added first, and objects are loaded in the order of the table.
		EXPECT_EQ(ACrate::Events[0], FString::Printf(TEXT("Kept loaded %d"), SaveVersion));
		CloseWorld(World);
	}
}

TEST_F(FSaveWorld, TheOldestSavesAreDividedIntoCells)
{
	FOldObjects Objects(28);
	FTestWorld* World = &Open();
	ACrate* const Drifter = Spawn(*World, TEXT("Drifter"), 7);
	// The friend is set before Add(), which writes the reference along with the crate.
	Drifter->Friend = Spawn(*World, TEXT("Made"), 8);
	Objects.Add(Drifter);
	Objects.Add(Find(*World, TEXT("Made")));
	TArray<FObjectReferenceDisc> Destroyed = { FObjectReferenceDisc(Spawn(*World, TEXT("DrifterDoomed"), 0)) };
	CloseWorld(*World);
	WriteOldestSave(28, Objects, Destroyed);

	// The objects come from a map without cells and have to find their places in one that has
	// them.
	World = &Load(TEXT("Oldest"), TEXT("/Tests/Maps/SecondLayout/Isle"));
	ASSERT_TRUE(Find(*World, TEXT("Made")));
	EXPECT_EQ(Find(*World, TEXT("Drifter"))->Number, 7);
	EXPECT_EQ(Find(*World, TEXT("Drifter"))->Friend, Find(*World, TEXT("Made")));
	EXPECT_FALSE(Find(*World, TEXT("DrifterDoomed")));
	EXPECT_TRUE(ACrate::Events.Contains(TEXT("Drifter loaded 28")));
}

TEST_F(FSaveWorld, ASaveWithCellsIsRefusedByAWorldWithoutThem)
{
	FTestWorld* World = &Open(FString(), TEXT("/Tests/Maps/SaveWorldCells"));
	Save(*World, TEXT("Cells"));
	CloseWorld(*World);
	const TArray64<uint8> Before = ReadBytes(TEXT("Cells"));

	FLogLines Log(TEXT("LogSave"));
	World = &Load(TEXT("Cells"));
	EXPECT_TRUE(Log.Contains(TEXT("created for a partitioned world")));
	EXPECT_FALSE(ModeOf(*World).ShouldLoadSave());
	// A refused save must keep its bytes even if the world is told to save under its name.
	Save(*World, TEXT("Cells"));
	EXPECT_TRUE(ReadBytes(TEXT("Cells")) == Before);
}
