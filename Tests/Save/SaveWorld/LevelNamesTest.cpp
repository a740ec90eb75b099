/*
 * Checks that a save finds its levels and crates by name, both after the maps were renamed and
 * while the world that wrote it is still open. The first test saves under the old names, shows
 * that the session's saves are protected while the renaming is unknown, and then loads the same
 * save with redirectors in place. The second lets two open worlds share one save.
 */
#include "SaveWorldFixture.h"
#include "SetValue.h"

// Saves know levels, and the objects in them, by name.

TEST_F(FSaveWorld, ASaveLoadsWholeAfterItsMapsWereRenamed)
{
	FTestWorld* World = &Open(TEXT("?sessionName=Harbor"));
	Stream(*World, true, true);
	for (const TCHAR* Suffix : { TEXT(""), TEXT("Always"), TEXT("Later") })
	{
		Find(*World, *(FString(TEXT("Doomed")) + Suffix))->Destroy();
		ACrate* const Kept = Find(*World, *(FString(TEXT("Kept")) + Suffix));
		// Made goes into the level of Kept, so that the two refer to each other within one level,
		// and its record has to bring it back there.
		ACrate* const Made = Spawn(*World, *(FString(TEXT("Made")) + Suffix), 8, Kept->GetLevel());
		Kept->Number = 7;
		Kept->Friend = Made;
		Made->Friend = Kept;
		Made->Label = NewObject<UCrateLabel>(Made);
		Made->Label->Text = TEXT("Fragile");
	}
	// Only "Old" is loaded later. "Older" stands for the other saves of the session, whose names
	// must be just as protected.
	Save(*World, TEXT("Older"));
	Save(*World, TEXT("Old"));
	CloseWorld(*World);

	// Until the new names are known, the world lacks everything, and must not take the place of the session's saves.
	const TCHAR* const Map = TEXT("/Tests/Maps/SaveWorldRenamed");
	World = &Load(TEXT("Old"), Map);
	EXPECT_FALSE(Find(*World, TEXT("Made")));
	EXPECT_EQ(ModeOf(*World).GetSaveSessionName(), TEXT("Harbor"));
	EXPECT_FALSE(SessionOf(*World).SaveAndWait(TEXT("Old")));
	EXPECT_EQ(SessionOf(*World).MakeOwnSaveName(TEXT("Older")), TEXT("Older-2"));
	CloseWorld(*World);

	// One pair of old and new name for each of the three levels. It is set after the load above,
	// which has to fail for want of it.
	SetValue(ChangeDefaults<UKRSaveSystem>(), TEXT("mMapRedirectors"),
		TArray<FMapRedirector>{ { TEXT("SaveWorld"), TEXT("SaveWorldRenamed") }, { TEXT("SaveWorldAlways"), TEXT("AlwaysRenamed") },
			{ TEXT("SaveWorldLater"), TEXT("LaterRenamed") } });
	World = &Load(TEXT("Old"), Map);
	World = &Restart(*World, Map); // Nobody has visited the streamed level yet.
	// The first round streams in a level that was carried through a restart unvisited, the second
	// one that was visited before the restart.
	for (int32 Round = 0; Round < 2; ++Round)
	{
		SCOPED_TRACE(Round);
		Stream(*World, true, true, TEXT("/Tests/Maps/LaterRenamed"));
		for (const TCHAR* Suffix : { TEXT(""), TEXT("Always"), TEXT("Later") })
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(Suffix));
			const ACrate* const Kept = Find(*World, *(FString(TEXT("Kept")) + Suffix));
			const ACrate* const Made = Find(*World, *(FString(TEXT("Made")) + Suffix));
			ASSERT_TRUE(Made);
			EXPECT_EQ(Kept->Number, 7);
			EXPECT_EQ(Kept->Friend, Made);
			EXPECT_EQ(Made->Friend, Kept);
			EXPECT_EQ(Made->GetLevel(), Kept->GetLevel());
			EXPECT_TRUE(Made->Label && Made->Label->Text == TEXT("Fragile"));
			EXPECT_FALSE(Find(*World, *(FString(TEXT("Doomed")) + Suffix)));
		}
		World = &Restart(*World, Map);
	}
}

TEST_F(FSaveWorld, AWorldCanLoadTheSaveOfAnotherOneThatIsStillOpen)
{
	FTestWorld& First = Open();
	Stream(First, true, true);
	Find(First, TEXT("KeptLater"))->Number = 7;
	Find(First, TEXT("DoomedLater"))->Destroy();
	Find(First, TEXT("DoomedAlways"))->Destroy();
	Save(First, TEXT("Shared"));

	// First is not closed before this, so objects of the same names exist twice, and each lookup
	// has to name its world.
	FTestWorld& Second = Load(TEXT("Shared"));
	Stream(Second, true, true);
	EXPECT_EQ(Find(Second, TEXT("KeptLater"))->Number, 7);
	EXPECT_FALSE(Find(Second, TEXT("DoomedLater")));
	EXPECT_FALSE(Find(Second, TEXT("DoomedAlways")));
}
