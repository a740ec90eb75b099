/*
 * Follows a request for a save from the call to the answer and on to the file. A refusal is
 * answered within the call, while an accepted request waits for the end of the frame, is written
 * in the background and is answered later. The tests therefore let time pass with Advance or
 * AdvanceUntil, and call WaitForBackgroundSave before they look at files that nobody reports to
 * them. Further tests let worlds save themselves at intervals, check which file names they may
 * take, and list, sort and delete saves through the save system.
 */
#include "BusyWorkers.h"
#include "SaveWorldFixture.h"

#include "Async/TaskGraphInterfaces.h"
#include "GenericPlatform/GenericPlatformFile.h"
#include "HAL/FileManager.h"
#include "Server/KRNotificationSettings.h"
#include "UObject/StrongObjectPtr.h"

// Who asks for a save, and what he hears.

namespace
{
	/** Notes each answer. */
	struct FAnswers
	{
		TArray<FString> Texts;

		// The answer refers to this object, so it has to outlive each request that it listens to.
		// Then runs after the text is noted, still within the answer.
		FOnSaveWorldComplete Listen(const TCHAR* Name, TFunction<void()> Then = nullptr)
		{
			return FOnSaveWorldComplete::CreateLambda(
				[this, Name, Then](bool bSuccess, const FText& Error, void* UserData)
				{
					// The caller's pointer has to come back unchanged, so each request here passes
					// the address of its FAnswers.
					EXPECT_EQ(UserData, this);
					// A success adds no error text, as in "One saved"; a failure reads like "Two:
					// Failed to save game".
					Texts.Add(FString(Name) + (bSuccess ? TEXT(" saved") : TEXT(": ")) + Error.ToString());
					if (Then)
					{
						Then();
					}
				});
		}
	};

	constexpr const TCHAR* BadName = TEXT(": Failed to save game, game has a invalid filename");
	constexpr const TCHAR* Busy = TEXT(": Failed to save game, another save is under way or the world is ending. Try again in a moment.");
}

TEST_F(FSaveWorld, OneSaveAtATimeAndAnAnswerForEveryone)
{
	FTestWorld& World = Open();
	UKRSaveSession& Session = SessionOf(World);
	FAnswers Answers;
	int32 NumChanges = 0;
	const FDelegateHandle Handle = UKRSaveSystem::OnSaveCollectionChanged.AddLambda([&NumChanges] { ++NumChanges; });

	Session.SaveGame(TEXT("../Out"), Answers.Listen(TEXT("../Out")), &Answers);
	// Within is asked for from inside the answer to One. At that moment One still counts as under
	// way, so Within is refused.
	Session.SaveGame(TEXT("One"), Answers.Listen(TEXT("One"), [&] { Session.SaveGame(TEXT("Within"), Answers.Listen(TEXT("Within")), &Answers); }), &Answers);
	Session.SaveGame(TEXT("Two"), Answers.Listen(TEXT("Two")), &Answers);
	// No time has passed yet: both refusals came during the calls, and One, which was accepted, is
	// still silent.
	EXPECT_EQ(Answers.Texts, TArray<FString>({ FString(TEXT("../Out")) + BadName, FString(TEXT("Two")) + Busy }));
	EXPECT_TRUE(ReadBytes(TEXT("One")).IsEmpty()) << "the frame has to end first";

	Answers.Texts.Reset();
	EXPECT_TRUE(AdvanceUntil([&] { return Answers.Texts.Num() == 2; }));
	EXPECT_EQ(Answers.Texts, TArray<FString>({ TEXT("One saved"), FString(TEXT("Within")) + Busy }));
	// Only the save that was written changes the collection; the three refused ones do not.
	EXPECT_EQ(NumChanges, 1);
	EXPECT_FALSE(ReadBytes(TEXT("One")).IsEmpty());
	EXPECT_TRUE(ReadBytes(TEXT("Two")).IsEmpty());

	// A save by hand in between answers nobody, and takes no answer away.
	Answers.Texts.Reset();
	Session.SaveGame(TEXT("Three"), Answers.Listen(TEXT("Three")), &Answers);
	// Called directly and without a listener, while the request for Three is still waiting.
	Session.SaveWorldImplementation(TEXT("ByHand"));
	Session.SaveWorldImplementation(TEXT("ByHand"));
	EXPECT_TRUE(AdvanceUntil([&] { return Answers.Texts.Num() == 1; }));
	EXPECT_EQ(Answers.Texts, TArray<FString>({ TEXT("Three saved") }));
	EXPECT_EQ(ReadFile(TEXT("ByHand")).Header.MapName, TEXT("SaveWorld"));

	// Somebody has locked the file.
	Answers.Texts.Reset();
	const TArray64<uint8> Before = ReadBytes(TEXT("Three"));
	IPlatformFile::GetPlatformPhysical().SetReadOnly(*GetPath(TEXT("Three")), true);
	Session.SaveGame(TEXT("Three"), Answers.Listen(TEXT("Three")), &Answers);
	EXPECT_TRUE(AdvanceUntil([&] { return Answers.Texts.Num() == 1; }));
	EXPECT_EQ(Answers.Texts, TArray<FString>({ TEXT("Three: The save is write-protected: ") + GetPath(TEXT("Three")) }));
	// A failed save leaves the former file as it was, byte for byte.
	EXPECT_TRUE(ReadBytes(TEXT("Three")) == Before);
	IPlatformFile::GetPlatformPhysical().SetReadOnly(*GetPath(TEXT("Three")), false);
	// The delegate is static and would outlive NumChanges, to which the lambda refers.
	UKRSaveSystem::OnSaveCollectionChanged.Remove(Handle);
}

TEST_F(FSaveWorld, ARequestOfTheLastFrameIsCarriedOut)
{
	FTestWorld& World = Open();
	Spawn(World, TEXT("Made"), 1);
	SessionOf(World).SaveGame(TEXT("Last"), FOnSaveWorldComplete(), nullptr);
	// Asked for in the same frame as the save that it loads, so the save has to be finished before
	// the travel reads it.
	World.Exec(TEXT("servertravel /Tests/Maps/SaveWorld?loadgame=Last"));
	FAnswers Answers;
	// Called while the old world is being torn down. The session is captured beforehand, as World
	// leads to the next one later.
	const FDelegateHandle Handle = FWorldDelegates::OnWorldCleanup.AddLambda(
		[&, Session = &SessionOf(World)](UWorld* Ended, bool, bool)
		{
			Session->SaveWorldImplementation(TEXT("Last")); // too late: half of the world is gone
			Session->SaveGame(TEXT("Late"), Answers.Listen(TEXT("Late")), &Answers);
		});
	Advance(0.1);
	FWorldDelegates::OnWorldCleanup.Remove(Handle);
	// The late request is refused but not ignored.
	EXPECT_EQ(Answers.Texts, TArray<FString>({ FString(TEXT("Late")) + Busy }));
	EXPECT_TRUE(ModeOf(World).ShouldLoadSave());
	// Had the late call replaced the file, the crate could be missing.
	EXPECT_TRUE(Find(World, TEXT("Made")));
}

TEST_F(FSaveWorld, WhatHappensWhileASaveIsWrittenCountsAsUnsaved)
{
	FTestWorld& World = Open();
	// The save is taken at once, but with no free worker its file cannot be written before the
	// five seconds are over.
	WhileAllWorkersAreBusy(
		[&]
		{
			SessionOf(World).SaveWorldImplementation(TEXT("Slow"));
			Advance(5.0);
		});
	UKRSaveSession::WaitForBackgroundSave();
	Advance(0.1);
	// Counts from the moment when the world was captured: 5.0 seconds during the writing and 0.1
	// after it. Counted from the end of the writing, it would be 0.1.
	EXPECT_NEAR(SessionOf(World).GetUnsavedSeconds(), 5.1, 0.1);
}

TEST_F(FSaveWorld, TheWorldSavesItselfAndWarnsThePlayers)
{
	// Deliberately unsorted; the warnings still have to come as 60, 30 and 10.
	ChangeDefaults<UKRNotificationSettings>()->mAutoSaveNotificationTimings = { 10.f, 300.f, 60.f, 30.f };
	FTestWorld& World = Open(TEXT("?sessionName=Har:bor/"));
	const TStrongObjectPtr<UAutosaveListener> Listener(NewObject<UAutosaveListener>());
	World->GetGameState<AKRGameState>()->mOnAutoSaveTimeNotification.AddDynamic(Listener.Get(), &UAutosaveListener::OnWarning);
	World->GetGameState<AKRGameState>()->mOnAutoSaveFinished.AddDynamic(Listener.Get(), &UAutosaveListener::OnFinished);
	// Compares all that was heard since the last call and forgets it, so each call covers only the
	// time just advanced.
	const auto ExpectHeard = [&Listener](const TCHAR* Texts)
	{
		UKRSaveSession::WaitForBackgroundSave();
		EXPECT_EQ(FString::Join(Listener->Heard, TEXT(" ")), Texts);
		Listener->Heard.Reset();
	};

	SessionOf(World).SetAutosaveInterval(300);
	// 61 seconds are left, so nothing is due. The timing of 300 is as long as the interval itself
	// and gives no warning.
	Advance(239.0, 0.5f);
	ExpectHeard(TEXT(""));
	// Now 59 seconds are left, and the 60 has been passed.
	Advance(2.0, 0.5f);
	ExpectHeard(TEXT("60"));
	// At 298 seconds only 2 are left, so both remaining warnings have come.
	Advance(57.0, 0.5f);
	ExpectHeard(TEXT("30 10"));
	Advance(2.5, 0.5f);
	UKRSaveSession::WaitForBackgroundSave();
	// The file is written by now, but the game thread needs another tick to announce it.
	Advance(1.0, 0.5f);
	ExpectHeard(TEXT("finished"));
	// The file name lacks the characters that it may not have, while the header keeps the session
	// name in full.
	EXPECT_EQ(ReadFile(TEXT("Harbor_autosave_0")).Header.SessionName, TEXT("Har:bor/"));

	Advance(250.0, 0.5f);
	ExpectHeard(TEXT("60"));
	SessionOf(World).SetAutosaveInterval(20); // begins to count again, as a warning is on its way
	// 9 of the new 20 seconds are left, so only the warning for 10 fits.
	Advance(11.0, 0.5f);
	ExpectHeard(TEXT("10"));
	Advance(10.0, 0.5f);
	UKRSaveSession::WaitForBackgroundSave();
	EXPECT_FALSE(ReadBytes(TEXT("Harbor_autosave_1")).IsEmpty());

	// The names take turns, also after a restart.
	CloseWorld(World);
	FTestWorld& Restored = Load(TEXT("Harbor_autosave_1"));
	SessionOf(Restored).SetAutosaveInterval(20);
	// Time for two saves at 20 and 40 seconds. The first goes on with number 2 and the second
	// takes a name that was used before, so there are still three files.
	Advance(41.0, 0.5f);
	UKRSaveSession::WaitForBackgroundSave();
	TArray<FString> Names;
	IFileManager::Get().FindFiles(Names, *GetPath(TEXT("*")), true, false);
	Names.Sort();
	EXPECT_EQ(Names, TArray<FString>({ TEXT("Harbor_autosave_0.sav"), TEXT("Harbor_autosave_1.sav"), TEXT("Harbor_autosave_2.sav") }));
	EXPECT_FALSE(IFileManager::Get().DirectoryExists(*UKRSaveSystem::GetBackupSaveDirectoryPath()))
		<< "of what is replaced every few minutes nobody wants copies";
}

TEST_F(FSaveWorld, AnAutosaveThatFailsIsNoFinishedOne)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"));
	const TStrongObjectPtr<UAutosaveListener> Listener(NewObject<UAutosaveListener>());
	World->GetGameState<AKRGameState>()->mOnAutoSaveFinished.AddDynamic(Listener.Get(), &UAutosaveListener::OnFinished);
	IFileManager::Get().MakeDirectory(*GetPath(TEXT("Harbor_autosave_0")), true); // no file can be written there
	FLogLines Log(TEXT("LogSave"));
	SessionOf(World).Autosave();
	// Nobody is answered when an autosave fails, so the log is the only sign to wait for.
	EXPECT_TRUE(AdvanceUntil([&Log] { return Log.Contains(TEXT("couldn't write file to location")); }));
	EXPECT_TRUE(Listener->Heard.IsEmpty());
	SessionOf(World).SetAutoSaveEnabled(false);
	SessionOf(World).SetAutosaveInterval(5);
	// Four intervals of 5 seconds go by, but an autosave that is switched off writes nothing.
	Advance(20.0, 0.5f);
	EXPECT_TRUE(ReadBytes(TEXT("Harbor_autosave_1")).IsEmpty());
}

TEST_F(FSaveWorld, AutosavesNeverTakeThePlaceOfAnotherSession)
{
	// Asks for the save, lets the frame end so that it begins, and waits until it is written.
	const auto Autosave = [this](FTestWorld& World)
	{
		SessionOf(World).Autosave();
		Advance(0.1);
		UKRSaveSession::WaitForBackgroundSave();
	};
	FTestWorld& First = Open(TEXT("?sessionName=Harbor"));
	Spawn(First, TEXT("First"), 1);
	Autosave(First);
	const TArray64<uint8> Before = ReadBytes(TEXT("Harbor_autosave_0"));
	CloseWorld(First);

	// Started anew under the same name, or under one that makes the same file name.
	for (const TCHAR* Name : { TEXT("Harbor"), TEXT("Har:bor") })
	{
		FTestWorld& World = Open(FString(TEXT("?sessionName=")) + Name);
		Autosave(World);
		CloseWorld(World);
	}
	EXPECT_TRUE(ReadBytes(TEXT("Harbor_autosave_0")) == Before);
	// The number 0 is taken by the first world, so each newcomer gets the next free suffix,
	// although all three names lead to the same file name.
	EXPECT_EQ(ReadFile(TEXT("Harbor_autosave_0-2")).Header.SessionName, TEXT("Harbor"));
	EXPECT_EQ(ReadFile(TEXT("Harbor_autosave_0-3")).Header.SessionName, TEXT("Har:bor"));

	// Two servers that go on with the same save.
	FTestWorld& Owner = Load(TEXT("Harbor_autosave_0"));
	FTestWorld& Guest = Load(TEXT("Harbor_autosave_0"));
	Autosave(Owner);
	const TArray64<uint8> OfOwner = ReadBytes(TEXT("Harbor_autosave_1"));
	Autosave(Guest);
	EXPECT_FALSE(OfOwner.IsEmpty());
	EXPECT_TRUE(ReadBytes(TEXT("Harbor_autosave_1")) == OfOwner);
	// The guest finds the file taken by another world and goes on under a session name of its own,
	// which its autosave then carries as well.
	EXPECT_NE(ModeOf(Guest).GetSaveSessionName(), TEXT("Harbor")) << "The next start of the owner would go on with the world of the guest.";
	EXPECT_FALSE(ReadBytes(*(ModeOf(Guest).GetSaveSessionName() + TEXT("_autosave_1"))).IsEmpty());

	// A name that is longer than that of any file.
	ModeOf(Owner).SetSaveSessionName(FString::ChrN(1'000'000, u'\u00e4'));
	FLogLines Log(TEXT("LogSave"));
	Autosave(Owner);
	Advance(0.1);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(FSaveWorld, TheLastSaveIsTheNewestAlsoWhenTheClockWasSetBack)
{
	SetDate(FDateTime(2030, 1, 1));
	FTestWorld& World = Open();
	Save(World, TEXT("First"));
	CloseWorld(World);
	SetDate(FDateTime(2025, 1, 1));
	FTestWorld& Restored = Load(TEXT("First"));
	Save(Restored, TEXT("Second"));
	Save(Restored, TEXT("Third"));
	// By the clock alone, Second would be dated 2025 and stand behind First from 2030, and whoever
	// looks for the newest save would pick the wrong one.
	EXPECT_GT(ReadFile(TEXT("Second")).Header.SaveDateTime, ReadFile(TEXT("First")).Header.SaveDateTime);
	EXPECT_GT(ReadFile(TEXT("Third")).Header.SaveDateTime, ReadFile(TEXT("Second")).Header.SaveDateTime);
}

// ---------------------------------------------------------------------------------------------------------------------
// Lists of saves

TEST_F(FSaveWorld, SavesAreListedBySessionAndDeleted)
{
	struct FCase
	{
		const TCHAR* Name;
		const TCHAR* Session;
	};
	// Alpha and alpha differ only in case and have to end up in one session.
	const FCase Cases[] = { { TEXT("b"), TEXT("Alpha") }, { TEXT("A"), TEXT("Beta") }, { TEXT("c"), TEXT("alpha") } };
	FTestWorld& World = Open(TEXT("?sessionName=Beta"));
	FDateTime Date(2025, 1, 1);
	for (const FCase& Case : Cases)
	{
		ModeOf(World).SetSaveSessionName(Case.Session);
		// Gives b the 2nd, A the 3rd and c the 4th of January, so the order by time differs from
		// that by name.
		SetDate(Date += FTimespan::FromDays(1));
		Save(World, Case.Name);
	}
	// Spelled differently from the saved Beta, which still has to be found as the current session.
	ModeOf(World).SetSaveSessionName(TEXT("beta"));
	Tick(); // The system hears of the last save.

	const auto Describe = [](const TArray<FSessionSaveStruct>& Sessions)
	{
		FString Text;
		for (const FSessionSaveStruct& Session : Sessions)
		{
			Text += Session.SessionName + TEXT(":");
			for (const FSaveHeader& Save : Session.SaveHeaders)
			{
				Text += Save.SaveName;
			}
			Text += TEXT(" ");
		}
		return Text;
	};
	UKRSaveSystem* System = UKRSaveSystem::Get(World.Get());
	EXPECT_TRUE(AdvanceUntil([System] { return System->IsSessionNameUsed(TEXT("ALPHA")); })) << "it lists by itself what is new";
	FString Found;
	System->NativeEnumerateSessionsAsync(FOnEnumerateSessionsComplete::CreateLambda(
		[&](bool, const TArray<FSessionSaveStruct>& Sessions, int32 Current) { Found = FString::Printf(TEXT("%s%d"), *Describe(Sessions), Current); }));
	EXPECT_TRUE(AdvanceUntil([&Found] { return !Found.IsEmpty(); }));
	// The newest session comes first, and within it the newest save; the current one, Beta, has
	// index 1. Either spelling of alpha may stand for the group.
	EXPECT_TRUE(Found.StartsWith(TEXT("alpha:cb Beta:A 1")) || Found.StartsWith(TEXT("Alpha:cb Beta:A 1"))) << TCHAR_TO_UTF8(*Found);
	EXPECT_EQ(System->GetLatestSaveGameVersion(), 46);

	TArray<FSaveHeader> Saves = System->NativeEnumerateSaveGamesSync();
	// Saves is the flat order, Sessions the one after grouping. A session ranks by its first save
	// and not by its own name: by name ascending, A comes before b, so Beta stands before alpha.
	const struct
	{
		ESaveSortMode Mode;
		ESaveSortDirection Direction;
		const TCHAR* Saves;
		const TCHAR* Sessions;
	} Orders[] = {
		{ ESaveSortMode::SSM_Name, ESaveSortDirection::SSD_Ascending, TEXT("Abc"), TEXT("A bc") },
		{ ESaveSortMode::SSM_Name, ESaveSortDirection::SSD_Descending, TEXT("cbA"), TEXT("cb A") },
		{ ESaveSortMode::SSM_Time, ESaveSortDirection::SSD_Ascending, TEXT("bAc"), TEXT("bc A") },
		{ ESaveSortMode::SSM_Time, ESaveSortDirection::SSD_Descending, TEXT("cAb"), TEXT("cb A") },
	};
	for (const auto& Order : Orders)
	{
		UKRSaveSystem::SortSaves(Saves, Order.Mode, Order.Direction);
		FString Names;
		for (const FSaveHeader& Save : Saves)
		{
			Names += Save.SaveName;
		}
		// Plain comparison of FString ignores case, which would hide a wrong letter.
		EXPECT_TRUE(Names.Equals(Order.Saves, ESearchCase::CaseSensitive)) << TCHAR_TO_UTF8(*Names);

		TArray<FSessionSaveStruct> Sessions;
		UKRSaveSystem::GroupSavesPerSession(Saves, Sessions);
		UKRSaveSystem::SortSessions(Sessions, Order.Mode, Order.Direction);
		Names.Reset();
		for (const FSessionSaveStruct& Session : Sessions)
		{
			Names += Names.IsEmpty() ? TEXT("") : TEXT(" ");
			for (const FSaveHeader& Save : Session.SaveHeaders)
			{
				Names += Save.SaveName;
			}
		}
		EXPECT_TRUE(Names.Equals(Order.Sessions, ESearchCase::CaseSensitive)) << TCHAR_TO_UTF8(*Names);
	}

	FSaveHeader Header;
	EXPECT_TRUE(System->LoadSaveGameHeaderSync(TEXT("b"), Header));
	EXPECT_EQ(Header.SaveName, TEXT("b"));
	EXPECT_EQ(Header.SaveLocationInfo, ESaveLocationInfo::SLI_Server);
	FString SessionName;
	// Neither the name of the save nor that of the session depends on case.
	EXPECT_EQ(UKRSaveSystem::GetCachedSaveExists(Saves, TEXT("B"), TEXT("ALPHA"), SessionName), ESaveExists::SE_ExistsInSameSession);
	EXPECT_EQ(UKRSaveSystem::GetCachedSaveExists(Saves, TEXT("B"), TEXT("Beta"), SessionName), ESaveExists::SE_ExistsInOtherSession);
	EXPECT_EQ(UKRSaveSystem::GetCachedSaveExists(Saves, TEXT("Nothing"), TEXT("Beta"), SessionName), ESaveExists::SE_DoesntExist);

	TArray<bool> Results;
	// An empty list still gets its answer. In the second one, only A can be deleted; a save that
	// does not exist does not turn the result into a failure.
	for (const TArray<FString>& Names : { TArray<FString>(), TArray<FString>({ TEXT("A"), TEXT("Nothing"), TEXT("../server/b") }) })
	{
		System->DeleteSaveFiles(Names, FOnDeleteSaveGameComplete::CreateLambda([&Results](bool bSuccess, void*) { Results.Add(bSuccess); }), nullptr);
	}
	// Both answers are there without any time passing, so the deletion is finished when the call
	// returns.
	EXPECT_EQ(Results, TArray<bool>({ true, true }));
	EXPECT_FALSE(System->SaveGameExistsSync(TEXT("A")));
	EXPECT_FALSE(System->SaveGameExistsSync(TEXT("../server/b"))) << "a name is no path";
	// Taken as a path, the last name could have reached this save.
	EXPECT_TRUE(System->SaveGameExistsSync(TEXT("b")));
}

TEST_F(FSaveWorld, TwoServersThatBeginAlikeDoNotShareASession)
{
	SetSeed(7);
	FTestWorld& First = Open();
	const FString Name = ModeOf(First).GetSaveSessionName();
	Save(First, TEXT("First"));
	CloseWorld(First);

	// The same seed would give the same session name again, but a save of that session already
	// exists, so the second world has to choose another.
	SetSeed(7);
	FTestWorld& Second = Open();
	EXPECT_NE(ModeOf(Second).GetSaveSessionName(), Name);
}
