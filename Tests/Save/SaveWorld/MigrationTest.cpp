/*
 * Loads saves into a map whose cells differ from those they were written with, and checks that no
 * crate, label, reference or destruction is lost. PlayFirstLayout() writes the save "First", a
 * test may reorder or damage its level records through FSaveWithLevels, and ExpectAllSurvived()
 * compares the loaded world with what was played. The lists of names at the top tie these two
 * methods together and have to fit both maps.
 */
#include "SaveWorldFixture.h"

#include "KRWorldSettings.h"
#include "Save/FWPSaveDataMigrationContext.h"

#include <algorithm>

// Saves that are loaded into a map whose cells have changed.

namespace
{
	const TCHAR* const FirstLayout = TEXT("/Tests/Maps/FirstLayout/Isle");
	const TCHAR* const SecondLayout = TEXT("/Tests/Maps/SecondLayout/Isle");
	const TCHAR* const ChangedCrates[] = { TEXT("Home"), TEXT("Settler"), TEXT("Drifter"), TEXT("Resident"), TEXT("Pioneer"), TEXT("Hermit") };
	const TCHAR* const DoomedCrates[] = { TEXT("HomeDoomed"), TEXT("SettlerDoomed"), TEXT("DrifterDoomed"), TEXT("ResidentDoomed") };

	/** A save whose level records can be changed and put in another order. */
	struct FSaveWithLevels
	{
		struct FLevel
		{
			FString Name;
			FPerLevelSaveData Data;
		};

		FSaveHeader Header;
		FWorldPartitionValidationData Validation;
		std::vector<FLevel> Levels;
		// Whatever follows the level records, carried along unread.
		TArray64<uint8> Rest;

		explicit FSaveWithLevels(const FSaveFile& File)
			: Header(File.Header)
			, Rest(File.Body)
		{
			FKRMemoryReader64 Reader(File.Body);
			Serialize(Reader);
			// Rest began as the whole body. The reader now stands behind the last level record, so
			// what it has passed is cut off.
			Rest.RemoveAt(0, Reader.Tell());
		}

		// Works in both directions. A reader replaces Num and makes room for the levels; for a
		// writer Num is already the size, and resizing changes nothing.
		void Serialize(FArchive& Ar)
		{
			Ar.SetCustomVersion(FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT("SaveVersion"));
			int32 Num = int32(Levels.size());
			Ar << Validation.Grids << Num;
			Levels.resize(Num);
			for (FLevel& Level : Levels)
			{
				Ar << Level.Name << Level.Data;
			}
		}

		void Write(const TCHAR* SaveName)
		{
			// The file is built anew from the parts, so Write() can be called again after each
			// change of order.
			FSaveFile File{ Header, {} };
			FMemoryWriter64 Writer(File.Body);
			Serialize(Writer);
			File.Body.Append(Rest);
			FSaveWorld::WriteFile(SaveName, File);
		}

		/** Makes the data blob of the level claim one object fewer than its table of contents. */
		void Damage(const TCHAR* LevelName) { --std::ranges::find(Levels, FString(LevelName), &FLevel::Name)->Data.DataBlob64[0]; }
	};
}

class FMigration : public FSaveWorld
{
public:
	/** Plays in the first layout and writes the save "First". */
	void PlayFirstLayout()
	{
		FTestWorld& World = Open(TEXT("?sessionName=Isle"), FirstLayout);
		for (const TCHAR* Name : ChangedCrates)
		{
			ACrate* const Crate = Find(World, Name);
			// The expected number follows from the name, as 7 for "Drifter", so the check needs no
			// table of its own.
			Crate->Number = FCString::Strlen(Name);
			// The labels share one name and are told apart by the crate that owns them, which
			// ExpectAllSurvived() checks as well.
			Crate->Label = NewObject<UCrateLabel>(Crate, TEXT("Label"));
			Crate->Label->Text = Name;
			// A default for all crates, including Drifter itself. The lines after the loops
			// replace it for three of them and must stay behind it.
			Crate->Friend = Find(World, TEXT("Drifter"));
		}
		for (const TCHAR* Name : DoomedCrates)
		{
			Find(World, Name)->Destroy();
		}
		// One spawned crate lies in the level of Pioneer and refers to another one that is spawned
		// without naming a level.
		Spawn(World, TEXT("MadeInCell"), 21, Find(World, TEXT("Pioneer"))->GetLevel())->Friend = Spawn(World, TEXT("Made"), 22);
		Find(World, TEXT("Hermit"))->Friend = Find(World, TEXT("Settler")); // Hermit's record is not rebuilt, so it names Settler's old cell.
		Find(World, TEXT("Drifter"))->Friend = Find(World, TEXT("MadeInCell"));
		Find(World, TEXT("Pioneer"))->Friend = Find(World, TEXT("Settler"));
		Save(World, TEXT("First"));
		CloseWorld(World);
	}

	static void ExpectAllSurvived(FTestWorld& World)
	{
		EXPECT_EQ(ModeOf(World).GetSaveSessionName(), TEXT("Isle"));
		for (const TCHAR* Name : ChangedCrates)
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(Name));
			const ACrate* const Crate = Find(World, Name);
			EXPECT_EQ(Crate->Number, FCString::Strlen(Name));
			ASSERT_TRUE(Crate->Label);
			EXPECT_EQ(Crate->Label->Text, Name);
			EXPECT_EQ(Crate->Label->GetOuter(), Crate);
		}
		for (const TCHAR* Name : DoomedCrates)
		{
			EXPECT_FALSE(Find(World, Name)) << TCHAR_TO_UTF8(Name);
		}
		EXPECT_FALSE(Find(World, TEXT("Sunken")));
		const ACrate* const MadeInCell = Find(World, TEXT("MadeInCell"));
		ASSERT_TRUE(MadeInCell && Find(World, TEXT("Made")));
		EXPECT_EQ(MadeInCell->Number, 21);
		EXPECT_EQ(MadeInCell->Friend, Find(World, TEXT("Made")));
		EXPECT_EQ(Find(World, TEXT("Drifter"))->Friend, MadeInCell);
		EXPECT_EQ(Find(World, TEXT("Home"))->Friend, Find(World, TEXT("Drifter")));
		EXPECT_EQ(Find(World, TEXT("Pioneer"))->Friend, Find(World, TEXT("Settler")));
		EXPECT_EQ(Find(World, TEXT("Hermit"))->Friend, Find(World, TEXT("Settler")));
	}
};

TEST_F(FMigration, ChangedDestroyedAndSpawnedActorsSurviveInAnyOrderOfTheRecords)
{
	PlayFirstLayout();
	FSaveWithLevels File(ReadFile(TEXT("First")));
	ASSERT_EQ(File.Levels.size(), 4u);
	// The permutations end when the sorted order comes round again, so starting there covers all
	// 24 orders of the four records.
	std::ranges::sort(File.Levels, {}, &FSaveWithLevels::FLevel::Name);
	const auto ByName = [](const auto& A, const auto& B) { return A.Name < B.Name; };
	do
	{
		File.Write(TEXT("Ordered"));
		FTestWorld& World = Load(TEXT("Ordered"), SecondLayout);
		ExpectAllSurvived(World);
		CloseWorld(World);
	} while (!HasFailure() && std::next_permutation(File.Levels.begin(), File.Levels.end(), ByName));

	// The reordered files had a name of their own, so "First" still has its records in the order
	// in which they were saved.
	FTestWorld& Migrated = Load(TEXT("First"), SecondLayout);
	// Created after the migrating load, whose messages do not count here.
	FLogLines Log(TEXT("LogSave"));
	ExpectAllSurvived(Restart(Migrated, SecondLayout));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0) << "the next save fits the new layout";
}

TEST_F(FMigration, AForcedMigrationOfEverythingLosesNothing)
{
	PlayFirstLayout();
	// Must be set before the load. Records that would otherwise be taken over as they are, such as
	// Hermit's, are then rebuilt too.
	SetConsoleVariable(TEXT("KR.WorldPartitionMigration.ForceFullMigration"), TEXT("1"));
	FLogLines Log(TEXT("LogSave"));
	ExpectAllSurvived(Load(TEXT("First"), SecondLayout));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(FMigration, OnlyADamagedRecordThatMustBeRebuiltFailsTheLoad)
{
	PlayFirstLayout();
	const struct
	{
		const TCHAR* DamagedCell;
		const TCHAR* Map;
		bool bLoads;
	} Cases[] = {
		{ TEXT("Isle_Main_L0_X4_Y4"), FirstLayout, true }, // The same layout decodes nothing.
		{ TEXT("Isle_Main_L0_X0_Y4"), SecondLayout, true }, // This cell has not changed.
		{ TEXT("Isle_Main_L0_X4_Y4"), SecondLayout, false }, // This one is gone.
		{ TEXT("Isle_Main_L0_X5_Y4"), SecondLayout, false }, // This one receives actors.
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		// Read again for each case, so that a single record is damaged at a time.
		FSaveWithLevels File(ReadFile(TEXT("First")));
		File.Damage(Case.DamagedCell);
		File.Write(TEXT("Damaged"));
		const TArray64<uint8> Before = ReadBytes(TEXT("Damaged"));

		FTestWorld& World = Load(TEXT("Damaged"), Case.Map);
		// The same damaged cell occurs with both maps, so the damage alone does not decide: it
		// matters only if the record has to be decoded.
		EXPECT_EQ(ModeOf(World).ShouldLoadSave(), Case.bLoads);
		EXPECT_EQ(Find(World, TEXT("Made")) != nullptr, Case.bLoads);
		if (!Case.bLoads)
		{
			// The refused file must not be replaced by the fresh world.
			Save(World, TEXT("Damaged"));
			EXPECT_TRUE(ReadBytes(TEXT("Damaged")) == Before);
		}
		CloseWorld(World);
	}
}

TEST_F(FMigration, AWorldWithoutCellsIsDividedIntoThem)
{
	FTestWorld* World = &Open();
	Stream(*World, true, true);
	ULevel* const Later = Find(*World, TEXT("KeptLater"))->GetLevel();
	// Both crates are spawned in a streamed level, so their records and the reference between them
	// stand apart from those of the persistent level.
	Spawn(*World, TEXT("Drifter"), 7, Later)->Friend = Spawn(*World, TEXT("Made"), 8, Later);
	Find(*World, TEXT("Doomed"))->Destroy();
	Save(*World, TEXT("Plain"));
	CloseWorld(*World);

	FLogLines Log(TEXT("LogSave"));
	World = &Load(TEXT("Plain"), SecondLayout);
	const ACrate* const Made = Find(*World, TEXT("Made"));
	ASSERT_TRUE(Made);
	// Made was spawned in the streamed level, and belongs to the persistent one after the
	// division.
	EXPECT_EQ(Made->GetLevel(), (*World)->PersistentLevel);
	EXPECT_EQ(Find(*World, TEXT("Drifter"))->Number, 7);
	EXPECT_EQ(Find(*World, TEXT("Drifter"))->Friend, Made);
	EXPECT_FALSE(Find(*World, TEXT("Kept"))) << "the new map does not have it";
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0) << "actors that are gone, kept or destroyed, are dropped quietly";
}
