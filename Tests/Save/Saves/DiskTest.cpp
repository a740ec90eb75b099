/*
 * Writes saves to the real disk and checks which files are left, what they hold and what the
 * caller is told. FSaveFiles empties the save and backup folders around each of its tests, so the
 * counts of files start at zero. FFailingDisk takes the place of the platform's disk for as long
 * as it lives and makes chosen operations fail, while the plain reads and lists go through. The
 * last tests need no disk: they check names and the redirects that lead old names to new ones.
 */
#include "SaveFixture.h"

#include "GenericPlatform/GenericPlatformFile.h"
#include "HAL/FileManager.h"
#include "HAL/PlatformFileManager.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSystem.h"
#include "SetValue.h"
#include "UObject/CoreRedirects.h"
#include "UObject/UnrealType.h"

#include <memory>

namespace
{
	/** A disk whose operation of a number fails: that one, or all from there on, as if the process were gone. */
	class FFailingDisk final : public IPlatformFile
	{
	public:
		// Shares the counter of its disk, so that writes to an open file are counted along with
		// operations on names. It refers to the disk and must not outlive it, and it owns the
		// inner handle.
		class FHandle final : public IFileHandle
		{
		public:
			FHandle(FFailingDisk& InDisk, IFileHandle* InInner)
				: Disk(InDisk)
				, Inner(InInner)
			{}
			int64 Tell() override { return Inner->Tell(); }
			bool Seek(int64 Position) override { return Inner->Seek(Position); }
			bool SeekFromEnd(int64 Position) override { return Inner->SeekFromEnd(Position); }
			bool Read(uint8* Destination, int64 Num) override { return Inner->Read(Destination, Num); }
			bool Write(const uint8* Source, int64 Num) override
			{
				// A failing write still stores the first half, as a full disk or a sudden end
				// might: of the 5 bytes of "newer", 2 arrive.
				const bool bWorks = Disk.Works();
				Inner->Write(Source, bWorks ? Num : Num / 2);
				return bWorks;
			}
			bool Flush(bool bFull) override { return Disk.Works() && Inner->Flush(bFull); }
			bool Truncate(int64 Size) override { return Disk.Works() && Inner->Truncate(Size); }
			int64 Size() override { return Inner->Size(); }

		private:
			FFailingDisk& Disk;
			std::unique_ptr<IFileHandle> Inner;
		};

		FFailingDisk(int32 InNumWorking, bool bInForGood)
			: NumWorking(InNumWorking)
			, bForGood(bInForGood)
		{
			// From here on the file functions of the whole process end up at this object, so it
			// has to be a local in a narrow scope. The destructor puts the physical disk back.
			FPlatformFileManager::Get().SetPlatformFile(*this);
		}
		~FFailingDisk() override { FPlatformFileManager::Get().SetPlatformFile(Inner); }

		/** Whether everything has worked. */
		bool IsWhole() const { return NumWorking > 0; }

		bool FileExists(const TCHAR* Name) override { return Inner.FileExists(Name); }
		int64 FileSize(const TCHAR* Name) override { return Inner.FileSize(Name); }
		bool DeleteFile(const TCHAR* Name) override { return Works() && Inner.DeleteFile(Name); }
		bool IsReadOnly(const TCHAR* Name) override { return Inner.IsReadOnly(Name); }
		bool SetReadOnly(const TCHAR* Name, bool bValue) override { return Works() && Inner.SetReadOnly(Name, bValue); }
		bool MoveFile(const TCHAR* To, const TCHAR* From) override { return Works() && Inner.MoveFile(To, From); }
		FDateTime GetTimeStamp(const TCHAR* Name) override { return Inner.GetTimeStamp(Name); }
		void SetTimeStamp(const TCHAR* Name, FDateTime Time) override { Inner.SetTimeStamp(Name, Time); }
		FDateTime GetAccessTimeStamp(const TCHAR* Name) override { return Inner.GetAccessTimeStamp(Name); }
		// Counts although it only reads, so a failure here looks like a file that is not there.
		FFileStatData GetStatData(const TCHAR* Name) override { return Works() ? Inner.GetStatData(Name) : FFileStatData(); }
		IFileHandle* OpenRead(const TCHAR* Name, bool bAllowWrite) override { return Inner.OpenRead(Name, bAllowWrite); }
		IFileHandle* OpenWrite(const TCHAR* Name, bool bAppend, bool bAllowRead) override
		{
			// A handle for writing is wrapped so that its later calls are counted too. Handles for
			// reading are passed on bare, since reads are never made to fail.
			IFileHandle* const Handle = Works() ? Inner.OpenWrite(Name, bAppend, bAllowRead) : nullptr;
			return Handle ? new FHandle(*this, Handle) : nullptr;
		}
		bool DirectoryExists(const TCHAR* Name) override { return Inner.DirectoryExists(Name); }
		bool CreateDirectory(const TCHAR* Name) override { return Works() && Inner.CreateDirectory(Name); }
		bool DeleteDirectory(const TCHAR* Name) override { return Works() && Inner.DeleteDirectory(Name); }
		using IPlatformFile::IterateDirectory;
		bool IterateDirectory(const TCHAR* Name, FDirectoryVisitor& Visitor) override { return Inner.IterateDirectory(Name, Visitor); }

	private:
		bool Works()
		{
			--NumWorking;
			// With 2 to begin with, the calls leave 1, 0, -1, -2: two work and the third fails.
			// The fourth works again unless the disk is broken for good.
			return bForGood ? NumWorking >= 0 : NumWorking != -1;
		}

		IPlatformFile& Inner = IPlatformFile::GetPlatformPhysical();
		int32 NumWorking;
		bool bForGood;
	};

	TArray64<uint8> Bytes(const char* Text)
	{
		TArray64<uint8> Result;
		// The closing zero is left out, so an empty text gives an empty array, which one test
		// relies on.
		Result.Append(reinterpret_cast<const uint8*>(Text), std::strlen(Text));
		return Result;
	}

	class FSaveFiles : public FSaves
	{
	public:
		FSaveFiles() { Clean(); }
		virtual ~FSaveFiles() override
		{
			// Has to come before the last Clean, so that files which late work still writes are
			// removed too.
			AdvanceUntil([] { return false; }, 0.1); // messages of background work
			Clean();
		}

		void Clean()
		{
			// A folder that does not exist is no error, and one that does goes with all it holds.
			IFileManager::Get().DeleteDirectory(*Folder, false, true);
			IFileManager::Get().DeleteDirectory(*UKRSaveSystem::GetBackupSaveDirectoryPath(), false, true);
		}

		static FString Read(const FString& Path)
		{
			FString Text;
			// A missing file gives an empty text, just like an empty one, and logs nothing. Tests
			// for a missing save rely on that.
			FFileHelper::LoadFileToString(Text, *Path, FFileHelper::EHashOptions::None, FILEREAD_Silent);
			return Text;
		}

		static TArray<FString> List(const FString& Directory)
		{
			TArray<FString> Names;
			// Lists files but no folders, as bare names without their path.
			IFileManager::Get().FindFiles(Names, *(Directory + TEXT("*")), true, false);
			return Names;
		}

		// Folder is set before Base, which is made from it, and both are ready when the
		// constructor calls Clean.
		const FString Folder = UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/");
		const FString Base = Folder + TEXT("Base.sav");
	};
}

// A copy is made only if there is an old save, the player saves by hand and copies are wanted.
// Each case but the first lacks one of these.
TEST_F(FSaveFiles, ReplacingASaveLeavesOneFileAndACopy)
{
	struct FCase
	{
		const TCHAR* What;
		bool bExists, bIsAutosave, bCreateBackup;
		int32 NumBackups;
	};
	const FCase Cases[] = {
		{ TEXT("by hand"), true, false, true, 1 },
		{ TEXT("under a new name"), false, false, true, 0 },
		{ TEXT("by itself"), true, true, true, 0 },
		{ TEXT("without copies"), true, false, false, 0 },
	};
	// The name of a copy holds the time, month first, so the clock is fixed to make it
	// predictable.
	SetDate(FDateTime(2024, 7, 3, 14, 5, 9));
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.What));
		Clean();
		if (Case.bExists)
		{
			// Asks for no copy, so that the copies counted below come from the second write alone.
			ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("old"), Base, false, false));
		}
		EXPECT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("newer"), Base, Case.bIsAutosave, Case.bCreateBackup));
		EXPECT_EQ(List(Folder), TArray<FString>{ TEXT("Base.sav") });
		EXPECT_EQ(Read(Base), TEXT("newer"));
		const TArray<FString> Backups = List(UKRSaveSystem::GetBackupSaveDirectoryPath());
		EXPECT_EQ(Backups.Num(), Case.NumBackups);
		EXPECT_TRUE(Backups.IsEmpty() || Backups[0] == TEXT("Base-07.03.24-14.05.09.sav"));
	}
}

// Breaks the write at its first operation, then at its second, and so on until it gets through
// untouched. This needs no knowledge of how many steps a write has or what they are.
TEST_F(FSaveFiles, AWholeSaveIsThereWhateverFails)
{
	for (const bool bForGood : { false, true })
	{
		for (const bool bExists : { true, false })
		{
			bool bIsWhole = false;
			int32 NumWorking = 0;
			for (; !bIsWhole; ++NumWorking)
			{
				SCOPED_TRACE(testing::Message() << "operation " << NumWorking << (bForGood ? " and all later ones" : "") << (bExists ? ", replacing" : ""));
				Clean();
				if (bExists)
				{
					ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("old"), Base, false, false));
				}
				// The scope ends the failing disk before the result is looked at: reading it and
				// the next write must use the real one.
				bool bSuccess;
				{
					FFailingDisk Disk(NumWorking, bForGood);
					bSuccess = FKRSavePlatform::WriteSaveGame(Bytes("newer"), Base, false, true);
					bIsWhole = Disk.IsWhole();
				}
				const FString Found = Read(Base);
				const bool bIsNew = Found == TEXT("newer");
				// A torn file is neither of the two texts and fails here. Without an old save,
				// nothing at all is also fine.
				EXPECT_TRUE(bIsNew || Found == (bExists ? TEXT("old") : TEXT(""))) << TCHAR_TO_UTF8(*Found);
				EXPECT_TRUE(bIsNew || !bSuccess) << "a failure is told";
				// After a single failure the writer can still put the old save back. With all
				// later operations failing it cannot, so then the new save may be in place
				// although a failure is told.
				EXPECT_TRUE(bForGood || !bExists || bIsNew == bSuccess) << "a failure leaves the old save";

				// Whatever was left behind, the next save works.
				ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("next"), Base, false, false));
				EXPECT_EQ(Read(Base), TEXT("next"));
			}
			// Proves that the write went through the failing disk. Had it gone past it, round 1
			// would already count as whole and the loop would end at 2.
			EXPECT_GT(NumWorking, 5);
		}
	}
}

TEST_F(FSaveFiles, LeftoversOfABrokenWriteAreKeptUntilAWriteSucceeds)
{
	ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("old"), Base, false, false));
	ASSERT_TRUE(FFileHelper::SaveStringToFile(TEXT("precious"), *(Folder + TEXT("Base_BACK000.sav"))));
	// Refused before anything is touched: both the old save and the leftover are still there
	// afterwards.
	EXPECT_FALSE(FKRSavePlatform::WriteSaveGame(Bytes(""), Base, false, false)) << "an empty file is no save";
	EXPECT_EQ(Read(Base), TEXT("old"));
	EXPECT_EQ(Read(Folder + TEXT("Base_BACK000.sav")), TEXT("precious"));
	FLogLines Log(TEXT("LogSave"));
	EXPECT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("new"), Base, false, false));
	// The leftover holds the name that the write would like to use for itself, so it is mentioned
	// once. It goes only when the new save is in place.
	EXPECT_EQ(Log.Count(TEXT("A file already exists with the name")), 1);
	EXPECT_EQ(List(Folder).Num(), 1);

	// Takes all the names from 000 to 999. Without a free one the write has to give up and leave
	// all as it was: 1000 leftovers and the save make 1001 files.
	for (int32 Number = 0; Number < 1000; ++Number)
	{
		FFileHelper::SaveStringToFile(TEXT("x"), *FString::Printf(TEXT("%sBase_BACK%.3d.sav"), *Folder, Number));
	}
	EXPECT_FALSE(FKRSavePlatform::WriteSaveGame(Bytes("newest"), Base, false, false));
	EXPECT_EQ(Read(Base), TEXT("new"));
	EXPECT_EQ(List(Folder).Num(), 1001);
}

TEST_F(FSaveFiles, AWriteDeletesItsOwnLeftoversWhateverTheirNumbers)
{
	ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("old"), Base, false, false));
	// Only the name of the save, "_BACK" and a number make a leftover. "_BACKUP" has no number,
	// and the third file belongs to another save.
	const std::pair<const TCHAR*, bool> Files[] = { { TEXT("Base_BACK007.sav"), false }, { TEXT("Base_BACKUP.sav"), true },
		{ TEXT("Other_BACK000.sav"), true } };
	for (const auto& [Name, bStays] : Files)
	{
		ASSERT_TRUE(FFileHelper::SaveStringToFile(TEXT("left"), *(Folder + Name)));
	}
	ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("new"), Base, false, false));
	for (const auto& [Name, bStays] : Files)
	{
		EXPECT_EQ(FKRSavePlatform::SaveExists(Folder + Name), bStays) << TCHAR_TO_UTF8(Name);
	}
}

TEST_F(FSaveFiles, ALongNameServesLikeAnyOther)
{
	// The longest name of a file has 255 bytes.
	for (const FString& Name : { FString::ChrN(233, u'n'), FString::ChrN(244, u'n'), FString::ChrN(251, u'n'), FString::ChrN(125, u'\u00e4') })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Name));
		Clean();
		const FString Path = FKRSavePlatform::SaveNameToFileName(Folder, Name);
		// Differs in the last letter only. Names that are merely cut short would become the same
		// for both, and the mark of damage set below would hit the wrong save.
		const FString Other = FKRSavePlatform::SaveNameToFileName(Folder, Name.LeftChop(1) + TEXT("o"));
		ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("old"), Path, false, true));
		ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("new"), Path, false, true));
		EXPECT_EQ(Read(Path), TEXT("new"));
		EXPECT_EQ(List(Folder).Num(), 1);
		EXPECT_EQ(List(UKRSaveSystem::GetBackupSaveDirectoryPath()).Num(), 1);

		ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("other"), Other, false, true));
		FKRSavePlatform::NoteLoad(Path, false);
		EXPECT_TRUE(FKRSavePlatform::IsMarkedAsDamaged(Path));
		EXPECT_FALSE(FKRSavePlatform::IsMarkedAsDamaged(Other));
	}
}

TEST_F(FSaveFiles, ListsHoldWhatCanBeRead)
{
	// Written in the order b, A, so the list cannot come out sorted by chance of writing. A header
	// alone is enough for a save to be listed.
	for (const TCHAR* Name : { TEXT("b"), TEXT("A") })
	{
		FSaveHeader Header;
		Header.SaveVersion = 46;
		Header.SessionName = FString(TEXT("Session ")) + Name;
		TArray64<uint8> Data;
		FMemoryWriter64 Writer(Data);
		UKRSaveSession::SerializeHeader(Writer, Header);
		ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Data, FKRSavePlatform::SaveNameToFileName(Folder, Name), false, false));
	}
	ASSERT_TRUE(FFileHelper::SaveStringToFile(TEXT("no save"), *(Folder + TEXT("bad.sav"))));

	int32 NumCalls = 0;
	TArray<FSaveHeader> Saves;
	const TSharedPtr<FOnFindSaveGamesComplete> Delegate = MakeShared<FOnFindSaveGamesComplete>();
	// The lambda holds the delegate by reference. A shared pointer in it would keep the delegate
	// alive through its own binding.
	Delegate->AddLambda(
		[&](bool bSuccess, const TArray<FSaveHeader>& Found)
		{
			++NumCalls;
			Saves = Found;
			Delegate->AddLambda([&](bool, const TArray<FSaveHeader>&) { NumCalls += 10; });
		});
	// A folder that does not exist adds nothing and does not spoil the others, as little as the
	// file that is no save.
	const TArray<FString> Folders = { Folder + TEXT("Nowhere/"), Folder };
	FKRSavePlatform::FindSaveGames(Folders, Delegate);
	ASSERT_TRUE(AdvanceUntil([&] { return NumCalls > 0; }));
	ASSERT_EQ(Saves.Num(), 2);
	EXPECT_EQ(Saves[0].SaveName, TEXT("A"));
	EXPECT_EQ(Saves[0].SessionName, TEXT("Session A"));
	EXPECT_EQ(Saves[0].SaveLocationInfo, ESaveLocationInfo::SLI_Server);
	FKRSavePlatform::FindSaveGames(Folders, Delegate);
	// The first list adds 1 and the second 10, from the binding made during the first call. A sum
	// of 12 would mean that the first binding was still there.
	EXPECT_TRUE(AdvanceUntil([&] { return NumCalls == 11; })) << "who binds himself while he is called hears of the next list";

	// The last folder of the path decides, and its case does not matter.
	EXPECT_EQ(FKRSavePlatform::ResolveSaveLocationForSaveDirectory(TEXT("/x/COMMON/")), ESaveLocationInfo::SLI_Common);
	EXPECT_EQ(FKRSavePlatform::ResolveSaveLocationForSaveDirectory(TEXT("/x/123/")), ESaveLocationInfo::SLI_Default);
}

TEST_F(FSaveFiles, SavesLieInTheFolderOfTheServer)
{
	FTestWorld& World = Open();
	ASSERT_TRUE(FKRSavePlatform::WriteSaveGame(Bytes("x"), Base, false, false));
	TArray<FString> Folders;
	UKRSaveSystem::GetSourceSaveDirectoriesPaths(World, Folders);
	EXPECT_EQ(Folders, TArray<FString>{ Folder });
	EXPECT_TRUE(FKRSavePlatform::CheckSaveInCommon(World, TEXT("Base"))) << "there is no other folder to move it to";
	EXPECT_EQ(UKRSaveSystem::CreateAbsolutePath(World, TEXT("Base"), false), Base);
	FString Path;
	EXPECT_TRUE(UKRSaveSystem::GetAbsolutePathForSaveGame(World, TEXT("Base"), Path));
	EXPECT_EQ(Path, Base);
	// The path would lead back to the very file that exists, so it is the form of the name that is
	// refused.
	EXPECT_FALSE(UKRSaveSystem::GetAbsolutePathForSaveGame(World, TEXT("../server/Base"), Path)) << "a name never leads out of the folder";

	UKRSaveSystem::mIsUsingBundledSaves = true;
	EXPECT_TRUE(UKRSaveSystem::CreateAbsolutePath(World, TEXT("Base"), true).EndsWith(TEXT("/BundledSaves/Base.sav")));
	EXPECT_FALSE(UKRSaveSystem::GetAbsolutePathForSaveGame(World, TEXT("Base"), Path));
	// The flag is static. It has to be off again for the migration below and for later tests.
	UKRSaveSystem::mIsUsingBundledSaves = false;

	const FString Old = UKRSaveSystem::GetSaveDirectoryPath() + TEXT("Older/");
	FFileHelper::SaveStringToFile(TEXT("a"), *(Old + TEXT("a.sav")));
	FFileHelper::SaveStringToFile(TEXT("other"), *(Old + TEXT("Base.sav")));
	// One file is new to the folder and one name is taken there. The first is copied over, the
	// second is not, and both end up in the folder with "_bak".
	NewObject<UKRSaveSystem>()->MigrateSavesToNewLocation(World, Old);
	EXPECT_EQ(Read(Folder + TEXT("a.sav")), TEXT("a"));
	EXPECT_EQ(Read(Base), TEXT("x")) << "a newer one stays";
	EXPECT_EQ(List(Old).Num(), 0);
	EXPECT_EQ(List(Old.LeftChop(1) + TEXT("_bak/")).Num(), 2);
}

TEST_F(FSaveFiles, OnlyTheNewestCopiesSurvive)
{
	const FString Backups = UKRSaveSystem::GetBackupSaveDirectoryPath();
	// The names run against the dates: e.sav is the oldest and a.sav the newest. With 3 to keep,
	// e.sav and d.sav have to go.
	const TCHAR* const Names[] = { TEXT("e.sav"), TEXT("d.sav"), TEXT("c.sav"), TEXT("b.sav"), TEXT("a.sav") };
	for (int32 Index = 0; Index < 5; ++Index)
	{
		FFileHelper::SaveStringToFile(TEXT("x"), *(Backups + Names[Index]));
		IFileManager::Get().SetTimeStamp(*(Backups + Names[Index]), FDateTime(2024, 1, 1 + Index));
	}
	UKRSaveSystem* const System = NewObject<UKRSaveSystem>();
	// Zero and negative numbers mean no limit. Taken literally, they would delete all copies.
	for (const int32 MaxNum : { 0, -2 })
	{
		SetValue(System, TEXT("mMaxNumBackupSaves"), MaxNum);
		System->BackupSaveCleanup();
		EXPECT_EQ(List(Backups).Num(), 5) << MaxNum << " deletes nothing";
	}
	SetValue(System, TEXT("mMaxNumBackupSaves"), 3);
	System->BackupSaveCleanup();
	EXPECT_EQ(List(Backups), (TArray<FString>{ TEXT("a.sav"), TEXT("b.sav"), TEXT("c.sav") }));
}

// ---------------------------------------------------------------------------------------------------------------------

TEST(SaveNames, WrongNamesAreRefused)
{
	struct FCase
	{
		const TCHAR* Name;
		bool bIsValid;
	};
	// Spaces before a name are fine but not alone, and letters need not be Latin. Separators,
	// colons and stars are refused wherever they stand.
	for (const FCase& Case : { FCase{ TEXT("Harbor"), true }, { TEXT(" Harbor 2"), true }, { TEXT("\u6e2f"), true }, { TEXT(""), false },
			 { TEXT("   "), false }, { TEXT("a:b"), false }, { TEXT("a/b"), false }, { TEXT("a\\b"), false }, { TEXT("../b"), false }, { TEXT("a*b"), false } })
	{
		EXPECT_EQ(UKRSaveSystem::IsValidSaveName(Case.Name), Case.bIsValid) << TCHAR_TO_UTF8(Case.Name);
	}
	EXPECT_EQ(UKRSaveSystem::SanitizeSaveName(TEXT("a/b\\c:d")), TEXT("abcd"));
	EXPECT_EQ(UKRSaveSystem::SanitizeMapName(TEXT("/Game/Maps/UEDPIE_1_Start")), TEXT("Start"));
	// The prefix is removed in any case of letters, but only at the start of the map's own name,
	// with or without a path before it.
	EXPECT_EQ(UKRSaveSystem::RemoveStandalonePrefix(TEXT("/Game/Maps/uedpiepcStart")), TEXT("/Game/Maps/Start"));
	EXPECT_EQ(UKRSaveSystem::RemoveStandalonePrefix(TEXT("/Game/Maps/MyUEDPIEPCStart")), TEXT("/Game/Maps/MyUEDPIEPCStart"));
	EXPECT_EQ(UKRSaveSystem::RemoveStandalonePrefix(TEXT("UEDPIEPCStart")), TEXT("Start"));
}

TEST(SaveNames, OldNamesLeadToNewOnes)
{
	FString Name = TEXT("kept");
	EXPECT_FALSE(UKRSaveSystem::FindNewBlueprintWorldMapName(TEXT("Foo"), Name));
	UKRSaveSystem::AddBlueprintMapRedirector(TEXT("Foo"), TEXT("First"));
	// The first redirector wins, and the second call does not replace it. One removal spelled
	// "foo" leaves it in place, and the one spelled "Foo" ends it.
	UKRSaveSystem::AddBlueprintMapRedirector(TEXT("Foo"), TEXT("Second"));
	UKRSaveSystem::RemoveBlueprintMapRedirector(TEXT("foo"));
	EXPECT_TRUE(UKRSaveSystem::FindNewBlueprintWorldMapName(TEXT("foo"), Name));
	EXPECT_EQ(Name, TEXT("First"));
	UKRSaveSystem::RemoveBlueprintMapRedirector(TEXT("Foo"));
	EXPECT_FALSE(UKRSaveSystem::FindNewBlueprintWorldMapName(TEXT("Foo"), Name));

	// A search without a result leaves the name as it was, so a caller can pass the old name in
	// and go on with it.
	EXPECT_FALSE(UKRSaveSystem::FindNewClassName(TEXT("/Script/TestSaves.OldThing"), Name));
	EXPECT_EQ(Name, TEXT("First"));
	const FCoreRedirect Redirect(ECoreRedirectFlags::Type_Class, TEXT("/Script/TestSaves.OldThing"), TEXT("/Script/TestSaves.SavedThing"));
	FCoreRedirects::AddRedirectList(MakeArrayView(&Redirect, 1), TEXT("Test"));
	EXPECT_TRUE(UKRSaveSystem::FindNewClassName(TEXT("/Script/TestSaves.OldThing"), Name));
	EXPECT_EQ(Name, TEXT("/Script/TestSaves.SavedThing"));
	FObjectBaseSaveHeader Header;
	Header.ClassName = TEXT("/Script/TestSaves.OldThing");
	EXPECT_EQ(Header.ResolveClass(), USavedThing::StaticClass());
	// Redirects hold for the whole process, so this one must not stay behind for other tests.
	FCoreRedirects::RemoveRedirectList(MakeArrayView(&Redirect, 1), TEXT("Test"));
}
