/*
 * Takes worlds through save, close and load, and checks that actors, references, destroyed actors
 * and streamed levels come back as they were left. A test opens a map, changes crates by name,
 * saves, and looks the crates up again in the new world, because pointers into the old one are
 * useless by then. Where two ways of saving must agree, the uncompressed bodies are compared as
 * bytes. Saves from older or broken games are imitated by patching text inside a body and writing
 * the file back. The hooks and the event list of ACrate are static, so a test that sets a hook
 * also clears it.
 */
#include "BusyWorkers.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "SaveWorldFixture.h"

#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Misc/CommandLine.h"
#include "Misc/ScopeExit.h"
#include "Online/KROnlineAccounts.h"
#include "SetValue.h"
#include "UObject/Package.h"
#include "UObject/UnrealType.h"

#include <string_view>

// What a restart brings back.

namespace
{
	// Searches the raw bytes, since names lie in the body as plain one-byte text. The search goes
	// on one byte after each hit, so overlapping hits count too: "aa" is found twice in "aaa".
	int32 CountText(const TArray64<uint8>& Body, std::string_view Name)
	{
		const std::string_view Text(reinterpret_cast<const char*>(Body.GetData()), Body.Num());
		int32 Count = 0;
		for (size_t Found = Text.find(Name); Found != Text.npos; Found = Text.find(Name, Found + 1))
		{
			++Count;
		}
		return Count;
	}

	/** In place, so it must be of the same length. @return how often it was there. */
	int32 ReplaceText(TArray64<uint8>& Body, std::string_view Old, std::string_view New)
	{
		// The view stays valid while the loop writes, because the array is changed in place and
		// never grows or shrinks.
		const std::string_view Text(reinterpret_cast<const char*>(Body.GetData()), Body.Num());
		int32 Count = 0;
		for (size_t Found = Text.find(Old); Found != Text.npos; Found = Text.find(Old, Found + 1))
		{
			// The number of bytes comes from New: a longer one would run over whatever follows the
			// name, a shorter one would leave the tail of Old behind. Same-length names also keep
			// the stored lengths and offsets right.
			std::memcpy(&Body[Found], New.data(), New.size());
			++Count;
		}
		return Count;
	}
}

// Saves one world in three ways that must give equal bytes, then restores the first save and saves
// again. Equal bytes after the round trip show that neither values nor the order of objects depend
// on how the world came about.
TEST_F(FSaveWorld, SavingARestoredWorldGivesTheSameBytes)
{
	for (const TCHAR* Map : { TEXT("/Tests/Maps/SaveWorld"), TEXT("/Tests/Maps/SaveWorldCells"), TEXT("/Game/Maps/Start") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Map));
		FTestWorld& World = Open(TEXT("?sessionName=Harbor"), Map);
		// Each crate refers to the one spawned before it, so the references form a chain through
		// all 1000: Crate_1000 has number 999 and leads to Crate_999.
		ACrate* Last = nullptr;
		for (int32 Index = 0; Index < 1000; ++Index)
		{
			ACrate* Crate = Spawn(World, *FString::Printf(TEXT("Crate_%d"), Index + 1), Index);
			Crate->Friend = Last;
			Crate->Label = NewObject<UCrateLabel>(Crate, TEXT("Label"));
			Crate->Label->Text = FString::FromInt(Index);
			Last = Crate;
		}
		Save(World, TEXT("First"));
		// Checked right after the first save, because the two saves below call the same crate
		// again.
		EXPECT_EQ(Last->NumPreSaves, 1);
		EXPECT_EQ(Last->NumPostSaves, 1);
		SetConsoleVariable(TEXT("KR.SaveSession.EnableParallelSerialize"), TEXT("0"));
		Save(World, TEXT("OneThread"));
		SetConsoleVariable(TEXT("KR.SaveSession.ParallelSerializeChunkSize"), TEXT("0"));
		// Parallel serialization is still off here, so this save differs from the one before only
		// in the chunk size.
		Save(World, TEXT("OneByOne"));
		CloseWorld(World);
		const FSaveFile First = ReadFile(TEXT("First"));
		EXPECT_EQ(First.Header.SessionName, TEXT("Harbor"));
		EXPECT_TRUE(ReadFile(TEXT("OneThread")).Body == First.Body) << "threads change nothing";
		EXPECT_TRUE(ReadFile(TEXT("OneByOne")).Body == First.Body);

		FTestWorld& Restored = Load(TEXT("First"), Map);
		ACrate* Crate = Find(Restored, TEXT("Crate_1000"));
		ASSERT_TRUE(Crate);
		EXPECT_EQ(Crate->Number, 999);
		EXPECT_TRUE(Crate->Friend == Find(Restored, TEXT("Crate_999")));
		EXPECT_EQ(Crate->Label->Text, TEXT("999"));
		EXPECT_EQ(Crate->GetActorLocation(), FVector(0, 0, 50));
		Save(Restored, TEXT("Second"));
		const FSaveFile Second = ReadFile(TEXT("Second"));
		// The identifier belongs to the saved world, not to the single file, and so has to survive
		// the load.
		EXPECT_EQ(Second.Header.SaveIdentifier, First.Header.SaveIdentifier);
		EXPECT_EQ(Second.Header.SessionName, TEXT("Harbor"));
		// The sizes are compared on their own first, so that a failure shows two numbers before
		// the bare true or false of the byte comparison.
		EXPECT_EQ(Second.Body.Num(), First.Body.Num());
		EXPECT_TRUE(Second.Body == First.Body);
		CloseWorld(Restored);
	}
}

// Takes the same moment twice, once undisturbed and once with the world changing before the save
// is written. The bodies can only be equal if the save has copied what it needs before
// SaveWorldImplementation returns.
TEST_F(FSaveWorld, ASaveHoldsItsMomentWhateverHappensBeforeItIsWritten)
{
	for (const TCHAR* Map : { TEXT("/Tests/Maps/SaveWorld"), TEXT("/Tests/Maps/SaveWorldCells") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Map));
		FTestWorld& World = Open(FString(), Map);
		// Null on a map without this streaming level; the steps for the level are then left out.
		ULevelStreaming* const Later = World->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/SaveWorldLater"));
		if (Later)
		{
			Stream(World, true, true);
			Find(World, TEXT("KeptLater"))->Number = 5;
		}
		AStockedCrate* const Changed = Spawn<AStockedCrate>(World, TEXT("Changed"), 1);
		ACrate* const Renamed = Spawn(World, TEXT("Renamed"), 2);
		// The references run from Changed to Gone to Renamed to Kept. Each actor that is destroyed
		// or renamed below is therefore also the target of a reference, whose saved name must be
		// the old one.
		ACrate* const Gone = Spawn(World, TEXT("Gone"), 3);
		Gone->Label = NewObject<UCrateLabel>(Gone, TEXT("Label"));
		Gone->Friend = Renamed;
		Changed->Friend = Gone;
		Renamed->Friend = Find(World, TEXT("Kept"));
		Save(World, TEXT("Before"));

		WhileAllWorkersAreBusy(
			[&]
			{
				// Called directly, because Save of the fixture would also wait for the background
				// part, and the changes below have to come before that.
				SessionOf(World).SaveWorldImplementation(TEXT("Meanwhile"));
				Changed->Number = 7;
				Changed->Seals.Add(9);
				Renamed->Rename(TEXT("Other"));
				Find(World, TEXT("Kept"))->Destroy();
				Gone->Destroy();
				if (Later)
				{
					Stream(World, false, false);
				}
				// Frees the destroyed actors for good, so that a save which still held pointers to
				// them could not pass by luck.
				CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
				// A new actor under the old name, with 4 instead of 3: a late lookup by name would
				// find this one and change the bytes.
				Spawn(World, TEXT("Gone"), 4);
			});
		UKRSaveSession::WaitForBackgroundSave();
		EXPECT_TRUE(ReadFile(TEXT("Meanwhile")).Body == ReadFile(TEXT("Before")).Body);
		CloseWorld(World);
	}
}

// One crate destroys a second and renames a third from within its own pre-save call. The save has
// to hold the state after these calls, even if the other two had been collected before them.
TEST_F(FSaveWorld, WhatAnObjectChangesInOthersBeforeASaveIsSaved)
{
	FTestWorld& World = Open();
	ACrate* const Crate = Spawn(World, TEXT("Crate"), 1);
	ACrate* const Doomed = Spawn(World, TEXT("Spawned"), 2);
	ACrate* const Renamed = Spawn(World, TEXT("OldName"), 3);
	Crate->Friend = Renamed;
	Renamed->Friend = Doomed;
	ACrate::OnPreSave = [&](ACrate& Each)
	{
		// The hook is called for other crates as well; without this test the destroying and
		// renaming would be repeated for each.
		if (&Each == Crate)
		{
			Doomed->Destroy();
			Renamed->Rename(TEXT("NewName"));
		}
	};
	Save(World, TEXT("Changed"));
	// The lambda holds references to locals of this test, so it must not outlive them.
	ACrate::OnPreSave = nullptr;
	CloseWorld(World);

	FTestWorld& Restored = Load(TEXT("Changed"));
	EXPECT_FALSE(Find(Restored, TEXT("Spawned")) || Find(Restored, TEXT("OldName")));
	ASSERT_TRUE(Find(Restored, TEXT("NewName")));
	EXPECT_EQ(Find(Restored, TEXT("NewName"))->Number, 3);
	// The friend was Doomed, which was gone when the save was made, so the reference comes back
	// empty instead of leading to a missing actor.
	EXPECT_FALSE(Find(Restored, TEXT("NewName"))->Friend);
	EXPECT_EQ(Find(Restored, TEXT("Crate"))->Friend, Find(Restored, TEXT("NewName")));
}

// Saves the same live world with parallel serialization on and then off, and expects equal bytes
// for references in arrays, sets, maps, soft and weak pointers and nested structs.
TEST_F(FSaveWorld, ReferencesOfAllKindsAreCopiedAsTheyAreSerialized)
{
	FTestWorld& World = Open();
	Stream(World, true, true);
	ACrate* const Near = Spawn(World, TEXT("Near"), 1);
	ACrate* const Unsaved = Spawn(World, TEXT("Unsaved"), 2);
	Unsaved->bIsSaved = false;
	ACrate* const Destroyed = Spawn(World, TEXT("Destroyed"), 3);
	ACrate* const Later = Find(World, TEXT("KeptLater"));
	ASSERT_TRUE(Later);

	ATaggedCrate* const Crate = Spawn<ATaggedCrate>(World, TEXT("Tagged"), 4);
	// Six targets that may each be treated differently: none, a saved actor, one that is not
	// saved, one that will be destroyed, one in a streamed level, and the crate itself.
	for (ACrate* const Other : { static_cast<ACrate*>(nullptr), Near, Unsaved, Destroyed, Later, static_cast<ACrate*>(Crate) })
	{
		// Three tags lie inside each other: weight 7 holds weight 6, which holds weight 5. The
		// target of this round is the sender of the outermost and the innermost one, so it is also
		// met two structs deep.
		FCrateTag Inner{ .Sender = Other, .Weight = 5 };
		FCrateTag Outer{ .Sender = Near, .Weight = 6 };
		Outer.More.InitializeAsRaw(FCrateTag::StaticStruct(), &Inner);
		FCrateTag Tag{ .Sender = Other, .Weight = 7 };
		Tag.More.InitializeAsRaw(FCrateTag::StaticStruct(), &Outer);
		Crate->Objects.Add(Other);
		Crate->Soft.Add(Other);
		Crate->Set.Add(Other);
		Crate->Map.Add(Other, Tag);
		Crate->Tags.Add(Tag);
	}
	// Targets that are no actors of the world: a class, a class default object, an object inside
	// an actor that is not saved, and a package.
	Crate->Objects.Append(TArray<UObject*>{ ACrate::StaticClass(), GetMutableDefault<ACrate>(), NewObject<UCrateLabel>(Unsaved), GetTransientPackage() });
	Crate->Type = ACrate::StaticClass();
	Crate->SoftType = ACrate::StaticClass();
	Crate->Weak = Destroyed;
	// Destroyed only after the containers have been filled, so that they still refer to an actor
	// that is on its way out when the save begins.
	Destroyed->Destroy();

	Save(World, TEXT("Copied"));
	SetConsoleVariable(TEXT("KR.SaveSession.EnableParallelSerialize"), TEXT("0"));
	Save(World, TEXT("Serialized"));
	CloseWorld(World);
	EXPECT_TRUE(ReadFile(TEXT("Copied")).Body == ReadFile(TEXT("Serialized")).Body);

	ATaggedCrate* const Restored = Find<ATaggedCrate>(Load(TEXT("Copied")), TEXT("Tagged"));
	ASSERT_TRUE(Restored && Restored->Tags.Num() == 6);
	// Index 5 is the last of the six targets, the crate itself. The reference two structs deep
	// must lead to the restored crate, not to anything of the old world.
	const FCrateTag* const Outer = Restored->Tags[5].More.GetValueAs<FCrateTag>();
	ASSERT_TRUE(Outer && Outer->More.GetValueAs<FCrateTag>());
	EXPECT_TRUE(Outer->More.GetValueAs<FCrateTag>()->Sender == Restored);
}

// Compares both ways of saving for objects of many sizes, so that a mistake in where an object's
// data begins or ends would shift the bytes of its neighbours.
TEST_F(FSaveWorld, AnObjectMayGoBackInItsDataForAnything)
{
	FTestWorld& World = Open();
	ACrate* const Friend = Spawn(World, TEXT("Friend"), 1);
	for (int32 Index = 0; Index < 40; ++Index)
	{
		// Gives each length from 0 to 19 to two crates, one with number 0 and one with 1. Index 6
		// gives number 0 and three entries, index 7 gives number 1 and three entries.
		Spawn<AListingCrate>(World, *FString::Printf(TEXT("Listing_%d"), Index + 1), Index % 2)->Listed.Init(Friend, Index / 2);
	}
	Save(World, TEXT("Copied"));
	SetConsoleVariable(TEXT("KR.SaveSession.EnableParallelSerialize"), TEXT("0"));
	Save(World, TEXT("Serialized"));
	EXPECT_TRUE(ReadFile(TEXT("Copied")).Body == ReadFile(TEXT("Serialized")).Body);
}

// Here a level is captured because it streams out, without a save being asked for. The log must
// name the steps in their order, and the 450 spawned crates must be split into chunks.
TEST_F(FSaveWorld, ALevelThatStreamsOutReportsEachStepOfItsCapture)
{
	FTestWorld& World = Open();
	Stream(World, true, true);
	ULevel* const Level = Find(World, TEXT("KeptLater"))->GetLevel();
	for (int32 Index = 0; Index < 450; ++Index)
	{
		Spawn(World, *FString::Printf(TEXT("Crate_%d"), Index + 1), Index, Level);
	}
	// Raised so that the lines about the steps are written at all; the scope exit sets it back
	// even if the test leaves early.
	LogSave.SetVerbosity(ELogVerbosity::Log);
	ON_SCOPE_EXIT { LogSave.ResetFromDefault(); };
	const FLogLines Log(TEXT("LogSave"));
	Stream(World, false, false);

	FString Steps, Step;
	for (const FLogLines::FLine& Line : Log.Get())
	{
		// Keeps the part before " Complete:" as the name of a step. Lines without that text add
		// nothing.
		Steps += Line.Text.Split(TEXT(" Complete:"), &Step, nullptr) ? Step + TEXT(" ") : FString();
	}
	EXPECT_EQ(Steps, TEXT("CollectObjects PreSaveGame ObjectSerialize ConcatChunkData PostSaveGame "));
	// 450 crates at 200 per chunk fill two chunks and part of a third; the few crates placed in
	// the level do not need a fourth.
	EXPECT_TRUE(Log.Contains(TEXT("(Chunks: 3)"))) << "of 200 objects each";
}

TEST_F(FSaveWorld, WhatTheFrameHasPostedIsDoneBeforeTheSave)
{
	FTestWorld& World = Open();
	// The crate is spawned with 1 and the posted call makes it 2. If the save in Restart ran ahead
	// of posted work, the 1 would come back.
	KRGameThread::Post(Spawn(World, TEXT("Crate"), 1), [](ACrate& Crate) { Crate.Number = 2; });
	EXPECT_EQ(Find(Restart(World), TEXT("Crate"))->Number, 2);
}

// Destroys actors once and then restarts five times. The later saves are made by worlds that never
// had these actors, so the destruction must be handed on from save to save.
TEST_F(FSaveWorld, DestroyedActorsStayDestroyed)
{
	struct FCase
	{
		const TCHAR* Map;
		TArray<const TCHAR*> Kept, Doomed;
	};
	const FCase Cases[] = {
		{ TEXT("/Tests/Maps/SaveWorld"), { TEXT("Kept"), TEXT("KeptAlways") }, { TEXT("Doomed"), TEXT("DoomedAlways") } },
		{ TEXT("/Tests/Maps/SaveWorldCells"), { TEXT("Kept"), TEXT("KeptInCell") }, { TEXT("Doomed"), TEXT("DoomedInCell") } },
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Map));
		// Made before the world is opened, so that warnings from opening and from all the restarts
		// are counted.
		FLogLines Log(TEXT("LogSave"));
		FTestWorld* World = &Open(FString(), Case.Map);
		for (const TCHAR* Name : Case.Doomed)
		{
			// Makes sure that the map has the actor; otherwise its absence after the restart would
			// prove nothing.
			ASSERT_TRUE(Find(*World, Name)) << TCHAR_TO_UTF8(Name);
			Find(*World, Name)->Destroy();
		}
		for (int32 Round = 0; Round < 5; ++Round)
		{
			SCOPED_TRACE(Round);
			World = &Restart(*World, Case.Map);
			for (const TCHAR* Name : Case.Doomed)
			{
				EXPECT_FALSE(Find(*World, Name)) << TCHAR_TO_UTF8(Name);
			}
			for (const TCHAR* Name : Case.Kept)
			{
				ACrate* Crate = Find(*World, Name);
				ASSERT_TRUE(Crate) << TCHAR_TO_UTF8(Name);
				// Compares the number first and raises it afterwards: round 0 sees 0 and leaves 1
				// for the next save, round 1 sees 1, and so on. A restart that lost or repeated a
				// change would break the count.
				EXPECT_EQ(Crate->Number++, Round);
			}
			Advance(0.5);
		}
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
		CloseWorld(*World);
	}
}

TEST_F(FSaveWorld, StandInsForFarThingsAreNotSaved)
{
	const TCHAR* Map = TEXT("/Tests/Maps/SaveWorldCells");
	FTestWorld* World = &Open(FString(), Map);
	Find(*World, TEXT("StandIn"))->Number = 7;
	World = &Restart(*World, Map);
	EXPECT_EQ(Find(*World, TEXT("StandIn"))->Number, 0);
	Find(*World, TEXT("StandIn"))->Destroy();
	World = &Restart(*World, Map);
	EXPECT_TRUE(Find(*World, TEXT("StandIn")));
}

// Compares the whole list of events. All "loaded" lines must come before the first "begins play",
// and the actor that is not saved must not appear in either group.
TEST_F(FSaveWorld, ObjectsAreToldAfterAllAreThereAndBeforePlayBegins)
{
	FTestWorld& World = Open();
	Spawn(World, TEXT("Made"), 1);
	ACrate* Hidden = Spawn(World, TEXT("Hidden"), 2);
	Hidden->bIsSaved = false;
	Hidden->Label = NewObject<UCrateLabel>(Hidden);
	// Drops what opening and spawning have noted, so that the list holds only what happens from
	// the restart on.
	ACrate::Events.Reset();
	Restart(World);
	EXPECT_EQ(FString::Join(ACrate::Events, TEXT(", ")),
		TEXT("Kept loaded 46, Doomed loaded 46, Made loaded 46, KeptAlways loaded 46, DoomedAlways loaded 46, ")
			TEXT("Kept begins play, Doomed begins play, KeptAlways begins play, DoomedAlways begins play, Made begins play"));
}

// Renames a class inside the save so that it cannot be found on loading. The objects saved around
// it must still be read correctly, and the reference to the lost actor must become null.
TEST_F(FSaveWorld, NeighboursOfAVanishedClassStayWhole)
{
	FTestWorld& World = Open();
	ACrate* Before = Spawn(World, TEXT("Before"), 1);
	Before->Friend = Spawn<ABygoneCrate>(World, TEXT("Bygone"), 2);
	Spawn(World, TEXT("After"), 3);
	Save(World, TEXT("Old"));
	CloseWorld(World);

	FSaveFile File = ReadFile(TEXT("Old"));
	EXPECT_GT(ReplaceText(File.Body, "BygoneCrate", "XygoneCrate"), 0);
	WriteFile(TEXT("Old"), File);

	FLogLines Log(TEXT("LogSave"));
	FTestWorld& Restored = Load(TEXT("Old"));
	EXPECT_TRUE(Log.Contains(TEXT("of deleted class [/Script/TestSaveWorld.XygoneCrate]")));
	EXPECT_TRUE(Log.Contains(TEXT("save has been edited")));
	EXPECT_FALSE(Find(Restored, TEXT("Bygone")));
	ASSERT_TRUE(Find(Restored, TEXT("Before")) && Find(Restored, TEXT("After")));
	EXPECT_EQ(Find(Restored, TEXT("Before"))->Number, 1);
	EXPECT_FALSE(Find(Restored, TEXT("Before"))->Friend);
	EXPECT_EQ(Find(Restored, TEXT("After"))->Number, 3);
}

// ---------------------------------------------------------------------------------------------------------------------
// Levels that come and go

TEST_F(FSaveWorld, ALevelThatLeavesComesBackAsItWas)
{
	// The state of a streamed level is followed through unloading, hiding and restarts, some of
	// them made while the level is not loaded.
	FTestWorld* World = &Open();
	Stream(*World, true, true);
	Find(*World, TEXT("KeptLater"))->Number = 7;
	Find(*World, TEXT("DoomedLater"))->Destroy();
	Spawn(*World, TEXT("MadeLater"), 8, Find(*World, TEXT("KeptLater"))->GetLevel(), FVector(1, 2, 3));

	// Takes World by reference because Restart gives it a new value; a copy would still point to
	// the closed world.
	const auto ExpectState = [&World](int32 Number)
	{
		ASSERT_TRUE(Find(*World, TEXT("KeptLater")));
		EXPECT_EQ(Find(*World, TEXT("KeptLater"))->Number, Number);
		EXPECT_FALSE(Find(*World, TEXT("DoomedLater")));
		ASSERT_TRUE(Find(*World, TEXT("MadeLater")));
		EXPECT_EQ(Find(*World, TEXT("MadeLater"))->Number, 8);
		EXPECT_EQ(Find(*World, TEXT("MadeLater"))->GetActorLocation(), FVector(1, 2, 3));
	};
	Stream(*World, false, false); // out of memory
	EXPECT_FALSE(Find(*World, TEXT("KeptLater")));
	Stream(*World, true, true);
	ExpectState(7);

	Stream(*World, true, false); // out of sight only: nothing is restored when it returns
	// Cleared so that the check below sees only events from the level's return to view.
	ACrate::Events.Reset();
	Stream(*World, true, true);
	ExpectState(7);
	EXPECT_FALSE(ACrate::Events.Contains(TEXT("KeptLater loaded 46")));
	Find(*World, TEXT("KeptLater"))->Number = 9;

	World = &Restart(*World);
	World = &Restart(*World); // nobody visits the level in between
	Stream(*World, true, true);
	ExpectState(9);
	// This time the level was visited and restored before the save, so its record is written anew
	// instead of being passed on.
	World = &Restart(*World);
	Stream(*World, true, true);
	ExpectState(9);
}

// The cell is loaded and unloaded by the position of the player instead of by direct calls. It
// must keep its state whether it leaves first, a restart comes first, or both happen.
TEST_F(FSaveWorld, ACellThatFollowsThePlayersComesBackAsItWas)
{
	const TCHAR* const Map = TEXT("/Tests/Maps/SaveWorldStreamed");
	FTestWorld* World = &Open(FString(), Map);
	const auto Visit = [this, &World](double X)
	{
		// A freshly opened or restarted world may have no player yet; then one joins, because it
		// is the pawn's position that brings the cell in.
		const APlayerController* const Player = (*World)->GetFirstPlayerController();
		(Player ? Player : World->Join())->GetPawn()->SetActorLocation(FVector(X, 0, 100));
		Advance(0.5);
	};
	for (int32 Round = 0; Round < 6; ++Round)
	{
		SCOPED_TRACE(Round);
		EXPECT_FALSE(Find(*World, TEXT("KeptInCell")));
		Visit(20000);
		ACrate* const Kept = Find(*World, TEXT("KeptInCell"));
		ASSERT_TRUE(Kept);
		EXPECT_EQ(Kept->Number++, Round);
		// Changed only once: the later rounds must find the destruction, the spawned actor and the
		// reference without any help.
		if (Round == 0)
		{
			Find(*World, TEXT("DoomedInCell"))->Destroy();
			Kept->Friend = Spawn(*World, TEXT("MadeInCell"), 1, Kept->GetLevel());
		}
		EXPECT_FALSE(Find(*World, TEXT("DoomedInCell")));
		ASSERT_TRUE(Find(*World, TEXT("MadeInCell")));
		EXPECT_EQ(Kept->Friend, Find(*World, TEXT("MadeInCell")));
		// The rounds repeat in threes: round 0 restarts with the cell still loaded, round 1 only
		// lets it leave, and round 2 lets it leave and then restarts.
		if (Round % 3 != 0)
		{
			Visit(0); // The cell leaves before the save, or without one.
		}
		if (Round % 3 != 1)
		{
			World = &Restart(*World, Map);
		}
	}
}

// A destruction that happens as part of unloading is not a change made in play. It must not be
// recorded, or the actor would be missing when the level returns.
TEST_F(FSaveWorld, WhatIsDestroyedWhileItsLevelLeavesComesBack)
{
	FTestWorld& World = Open();
	Stream(World, true, true);
	ACrate* Kept = Find(World, TEXT("KeptLater"));
	Kept->Friend = Find(World, TEXT("DoomedLater"));
	Kept->bIsJealous = true;
	Stream(World, false, false);
	Stream(World, true, true);
	EXPECT_TRUE(Find(World, TEXT("DoomedLater")));
}

TEST_F(FSaveWorld, ALevelThatComesWhileTheWorldIsRestoredIsRestoredToo)
{
	FTestWorld& World = Open();
	Stream(World, true, true);
	Find(World, TEXT("KeptLater"))->Number = 7;
	Save(World, TEXT("Restart"));
	CloseWorld(World);

	// Streams the level in from the middle of the load. The name check limits this to one crate;
	// the crates of the arriving level pass through the same hook.
	ACrate::OnLoaded = [](ACrate& Crate)
	{
		if (Crate.GetName() == TEXT("Kept"))
		{
			Stream(Crate.GetWorld(), true, true);
		}
	};
	FTestWorld& Restored = Load(TEXT("Restart"));
	ACrate::OnLoaded = nullptr;
	ASSERT_TRUE(Find(Restored, TEXT("KeptLater")));
	EXPECT_EQ(Find(Restored, TEXT("KeptLater"))->Number, 7);
}

TEST_F(FSaveWorld, ALevelThatComesAfterTheLoadStillFindsGameModeAndGameState)
{
	// Each restart makes a new game mode and game state. References from a level that is streamed
	// in later must lead to those of the current world, which is why they are compared with the
	// new objects.
	FTestWorld* World = &Open();
	Stream(*World, true, true);
	Find(*World, TEXT("KeptLater"))->Friend = (*World)->GetGameState();
	Find(*World, TEXT("DoomedLater"))->Friend = (*World)->GetAuthGameMode();
	// The second save still has the level as the first one had it, because nobody has visited it in between.
	for (int32 Round = 0; Round < 2; ++Round)
	{
		World = &Restart(*World);
	}
	Stream(*World, true, true);
	EXPECT_EQ(Find(*World, TEXT("KeptLater"))->Friend, (*World)->GetGameState());
	EXPECT_EQ(Find(*World, TEXT("DoomedLater"))->Friend, (*World)->GetAuthGameMode());
}

// Two files of equal content are loaded one after the other. The second must be marked as well,
// although the missing level is no news by then, and the untouched save must stay unmarked.
TEST_F(FSaveWorld, ASaveThatLacksALevelIsMarkedWhateverOtherLoadsHaveFound)
{
	FTestWorld* World = &Open();
	Stream(*World, true, true);
	ACrate* const Always = Find(*World, TEXT("KeptAlways"));
	Find(*World, TEXT("KeptLater"))->Friend = Always;
	Spawn(*World, TEXT("Made"), 1, Always->GetLevel());
	Save(*World, TEXT("Whole"));
	CloseWorld(*World);
	FSaveFile File = ReadFile(TEXT("Whole"));
	ASSERT_GT(ReplaceText(File.Body, "SaveWorldAlways", "SaveWorldAbsent"), 0);

	for (const TCHAR* const Name : { TEXT("First"), TEXT("Second") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Name));
		WriteFile(Name, File);
		World = &Load(Name);
		EXPECT_TRUE(FKRSavePlatform::IsMarkedAsDamaged(GetPath(Name)));
		Stream(*World, true, true); // Its reference leads into the missing level.
		CloseWorld(*World);
	}
	Load(TEXT("Whole"));
	EXPECT_FALSE(FKRSavePlatform::IsMarkedAsDamaged(GetPath(TEXT("Whole"))));
}

TEST_F(FSaveWorld, OnlyAnUnexpectedLossOfContentMarksASave)
{
	FTestWorld* World = &Open();
	Spawn<AStockedCrate>(*World, TEXT("Made"), 1)->Pattern = NewObject<UCrateLid>(GetTransientPackage(), TEXT("Sketch"));
	Save(*World, TEXT("Sketched"));
	CloseWorld(*World);
	// Removes the sketch from memory. Otherwise the load would still find it under its name, and
	// the missing reference would not be tested.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	CloseWorld(Load(TEXT("Sketched")));
	EXPECT_FALSE(FKRSavePlatform::IsMarkedAsDamaged(GetPath(TEXT("Sketched")))) << "The object of a session is gone with it.";

	FSaveFile File = ReadFile(TEXT("Sketched"));
	// The leading dot limits the match to the end of a class path.
	ASSERT_GT(ReplaceText(File.Body, ".StockedCrate", ".RetiredCrate"), 0);
	WriteFile(TEXT("Retired"), File);
	// The same file is loaded three times, with the class missing, removed on purpose, and missing
	// again. The mark must follow the latest load in both directions.
	for (const bool bIsRemovedOnPurpose : { false, true, false })
	{
		const ECoreRedirectFlags Removed = bIsRemovedOnPurpose ? ECoreRedirectFlags::Category_Removed : ECoreRedirectFlags::None;
		FCoreRedirects::AddKnownMissing(ECoreRedirectFlags::Type_Class | Removed, FCoreRedirectObjectName(TEXT("/Script/TestSaveWorld.RetiredCrate")));
		CloseWorld(Load(TEXT("Retired")));
		EXPECT_EQ(FKRSavePlatform::IsMarkedAsDamaged(GetPath(TEXT("Retired"))), !bIsRemovedOnPurpose);
		FCoreRedirects::ClearKnownMissing(Removed);
	}
}

// The save names a destroyed actor that the map does not have. The entry must neither be lost nor
// multiply while the world is saved again and again.
TEST_F(FSaveWorld, DestructionsWithoutAnActorAreKeptForEver)
{
	FTestWorld* World = &Open();
	Find(*World, TEXT("Doomed"))->Destroy();
	Save(*World, TEXT("Old"));
	CloseWorld(*World);
	FSaveFile File = ReadFile(TEXT("Old"));
	ReplaceText(File.Body, "Doomed", "Goomed"); // an actor that the map may have again some day
	WriteFile(TEXT("Old"), File);

	FLogLines Log(TEXT("LogSave"));
	World = &Load(TEXT("Old"));
	EXPECT_TRUE(Log.Contains(TEXT("Failed to find destroyed actor (SaveWorld::SaveWorld:PersistentLevel.Goomed)")));
	for (int32 Round = 0; Round < 3; ++Round)
	{
		World = &Restart(*World);
		SessionOf(*World).DumpUnresolvedDestroyedActors();
	}
	// Three saves have been made since the load; exactly one entry is left in the last of them.
	EXPECT_EQ(CountText(ReadFile(TEXT("Restart")).Body, "PersistentLevel.Goomed"), 1);
}

TEST_F(FSaveWorld, APlacedValueThatReturnsToItsClassDefaultStaysThere)
{
	const TCHAR* const Map = TEXT("/Tests/Maps/SaveWorldFilled");
	FTestWorld& World = Open(FString(), Map);
	ASSERT_EQ(Find(World, TEXT("Filled"))->Number, 5);
	// The map places 5 and the class default is 0. If the save left out values that equal the
	// class default, the 5 of the map would come back.
	Find(World, TEXT("Filled"))->Number = 0;
	EXPECT_EQ(Find(Restart(World, Map), TEXT("Filled"))->Number, 0);
}

// Sets values back that the class fills in when it is spawned. Restoring spawns the actor again,
// which fills them in again, so the save must override them; the second crate shows that untouched
// values are kept.
TEST_F(FSaveWorld, WhatASpawnSetsDoesNotReplaceASavedClassDefault)
{
	FTestWorld* World = &Open();
	AStockedCrate* Crate = Spawn<AStockedCrate>(*World, TEXT("Emptied"), 0);
	Crate->Friend = nullptr;
	Crate->Stock.Amount = 0;
	Crate->Seals.Remove(3);
	Crate->Lid->bIsSealed = false;
	Spawn<AStockedCrate>(*World, TEXT("Untouched"), 5);

	World = &Restart(*World);
	Crate = Find<AStockedCrate>(*World, TEXT("Emptied"));
	EXPECT_EQ(Crate->Number, 0);
	EXPECT_FALSE(Crate->Friend);
	EXPECT_EQ(Crate->Stock.Amount, 0);
	EXPECT_EQ(Crate->Stock.Capacity, 10) << "what is not saved stays as the spawn has set it";
	EXPECT_EQ(Crate->Seals.Num(), 2);
	EXPECT_FALSE(Crate->Lid->bIsSealed);
	Crate = Find<AStockedCrate>(*World, TEXT("Untouched"));
	EXPECT_EQ(Crate->Stock.Amount, 6);
	EXPECT_EQ(Crate->Seals.Num(), 3);
	EXPECT_TRUE(Crate->Lid->bIsSealed);
}

TEST_F(FSaveWorld, AComponentThatTheSaveDoesNotMentionStaysTheActorsOwn)
{
	FTestWorld& World = Open();
	Spawn<AStockedCrate>(World, TEXT("Made"), 0);
	Save(World, TEXT("Old"));
	CloseWorld(World);
	FSaveFile File = ReadFile(TEXT("Old"));
	using namespace std::string_view_literals;
	// A stored name is its length in four bytes, low byte first, and then the text: three letters
	// and the closing zero make 4. The sv suffix keeps the zero bytes, at which a plain string
	// would end.
	ASSERT_EQ(ReplaceText(File.Body, "\4\0\0\0Lid"sv, "\4\0\0\0Cap"sv), 1); // The class had no property of today's name.
	WriteFile(TEXT("Old"), File);

	const AStockedCrate* Crate = Find<AStockedCrate>(Load(TEXT("Old")), TEXT("Made"));
	ASSERT_TRUE(Crate->Lid);
	EXPECT_EQ(Crate->Lid->GetOuter(), Crate);
}

TEST_F(FSaveWorld, WhatAPlacedActorRemovesFromTheSetOfItsClassStaysRemoved)
{
	const TCHAR* const Map = TEXT("/Tests/Maps/SaveWorldFilled");
	FTestWorld& World = Open(FString(), Map);
	// A removal leaves no element behind that could be saved, so it has to be recorded as such, or
	// the set would be filled from the class again.
	Find<AStockedCrate>(World, TEXT("Stocked"))->Seals.Remove(1);
	EXPECT_FALSE(Find<AStockedCrate>(Restart(World, Map), TEXT("Stocked"))->Seals.Contains(1));
}

TEST_F(FSaveWorld, ASaveWithADamagedObjectIsReportedAndNeverOverwritten)
{
	FTestWorld* World = &Open();
	// The label lies inside Kept, though Made refers to it. The damage is therefore reported under
	// Kept.Tag.
	Spawn(*World, TEXT("Made"), 1)->Label = NewObject<UCrateLabel>(Find(*World, TEXT("Kept")), TEXT("Tag"));
	Find(*World, TEXT("Made"))->Label->Text = TEXT("Fragile");
	Save(*World, TEXT("Hurt"));
	CloseWorld(*World);
	FSaveFile File = ReadFile(TEXT("Hurt"));
	using namespace std::string_view_literals;
	// Seven letters and the closing zero make 8. The patched length, 0x7f7f, is 32639, far more
	// than the object holds, while the size of the file stays the same.
	ASSERT_EQ(ReplaceText(File.Body, "\x08\0\0\0Fragile"sv, "\x7f\x7f\0\0Fragile"sv), 1); // The text claims more bytes than its object has.
	WriteFile(TEXT("Hurt"), File);
	// Kept to compare at the end: the refused save must not have touched a byte of the file.
	const TArray64<uint8> Damaged = ReadBytes(TEXT("Hurt"));

	FLogLines Log(TEXT("LogSave"));
	World = &Load(TEXT("Hurt"));
	EXPECT_TRUE(Log.Contains(TEXT("Kept.Tag is damaged")));
	EXPECT_TRUE(Log.Contains(TEXT("Damaged Objects")));
	EXPECT_FALSE(Log.Contains(TEXT("NO LOAD ERRORS")));

	World = &Restart(*World); // A later session of the same world must leave the file alone too.
	EXPECT_FALSE(SessionOf(*World).SaveAndWait(TEXT("Hurt")));
	EXPECT_EQ(SessionOf(*World).MakeOwnSaveName(TEXT("Hurt")), TEXT("Hurt-2"));
	EXPECT_TRUE(ReadBytes(TEXT("Hurt")) == Damaged);
}

TEST_F(FSaveWorld, APlayerWithAnAccountLoadsTheSaveThatHeHasWrittenLast)
{
	// Copied into a string of its own, because the pointer leads to the buffer that Set
	// overwrites.
	const FString Offline = FCommandLine::Get();
	ON_SCOPE_EXIT { FCommandLine::Set(*Offline); };
	KRMigrateLastLoginKey(FString::ChrN(32, u'a'));

	FTestWorld* World = &Open();
	ACrate* const Crate = Spawn(*World, TEXT("Made"), 1);
	for (const TCHAR* CommandLine : { *Offline, TEXT("-CustomConfig=EGS"), *Offline, TEXT("-CustomConfig=EGS") })
	{
		FCommandLine::Set(CommandLine); // A player who is not logged in saves into the common folder.
		// Starts at 1 and is raised before each of the four saves, so they hold 2, 3, 4 and 5. The
		// load must give 5; the copy in the other folder still holds 4.
		++Crate->Number;
		Save(*World, TEXT("Mine"));
	}
	CloseWorld(*World);
	World = &Load(TEXT("Mine"));
	EXPECT_EQ(Find(*World, TEXT("Made"))->Number, 5);

	// The mark lies beside the save, whichever folder that is in.
	FCommandLine::Set(*Offline);
	Save(*World, TEXT("Hurt"));
	// Marks the save while the first command line is in force; the refusal is then expected under
	// the other one.
	FKRSavePlatform::NoteLoad(GetPath(TEXT("Hurt")), false);
	FCommandLine::Set(TEXT("-CustomConfig=EGS"));
	EXPECT_FALSE(SessionOf(*World).SaveAndWait(TEXT("Hurt")));
	EXPECT_FALSE(ReadBytes(TEXT("Hurt")).IsEmpty());
}

TEST_F(FSaveWorld, ALevelThatIsNoLongerAlwaysLoadedKeepsItsState)
{
	// Make the save of a map whose streamed level was always loaded: the persistent record holds that level's objects and destroyed actors.
	FTestWorld* World = &Open(FString(), TEXT("/Tests/Maps/SaveWorldOlder"));
	Find(*World, TEXT("DoomedLater"))->Destroy();
	ACrate* Kept = Find(*World, TEXT("KeptLater"));
	Kept->Number = 7;
	Kept->Label = NewObject<UCrateLabel>(Kept, TEXT("Tag"));
	Kept->Label->Text = TEXT("Fragile");
	Spawn(*World, TEXT("MadeLater"), 8, Kept->GetLevel());
	Save(*World, TEXT("Old"));
	CloseWorld(*World);

	for (const bool bIsVisitedAtOnce : { true, false })
	{
		SCOPED_TRACE(bIsVisitedAtOnce);
		// Loads into the usual map, where the level is streamed instead of always loaded, so its
		// objects are not there yet when the persistent record is read.
		World = &Load(TEXT("Old"));
		// In the second case the world is saved again before anybody has visited the level, so its
		// state must also pass through a save that could not place it.
		World = bIsVisitedAtOnce ? World : &Restart(*World);
		for (int32 Round = 0; Round < 2; ++Round)
		{
			SCOPED_TRACE(Round);
			Stream(*World, true, true);
			EXPECT_FALSE(Find(*World, TEXT("DoomedLater")));
			Kept = Find(*World, TEXT("KeptLater"));
			EXPECT_EQ(Kept->Number, 7);
			ASSERT_TRUE(Kept->Label && Find(*World, TEXT("MadeLater")));
			EXPECT_EQ(Kept->Label->Text, TEXT("Fragile"));
			EXPECT_EQ(Find(*World, TEXT("MadeLater"))->Number, 8);
			World = &Restart(*World);
			// A record lists its destroyed actors in its table of contents and once more behind it.
			EXPECT_EQ(CountText(ReadFile(TEXT("Restart")).Body, "PersistentLevel.DoomedLater"), 2) << "the level is saved once";
		}
		CloseWorld(*World);
	}
}

TEST_F(FSaveWorld, AnObjectThatIsDestroyedWhileOthersAreToldIsNoLoadFailure)
{
	FTestWorld& World = Open();
	// The two refer to each other, so whichever is told first destroys the other before its turn.
	// That loss is the game's own doing and must not be logged as an item that failed to load.
	Spawn(World, TEXT("First"), 1)->Friend = Spawn(World, TEXT("Second"), 2);
	Find(World, TEXT("Second"))->Friend = Find(World, TEXT("First"));
	ACrate::OnLoaded = [](ACrate& Crate)
	{
		if (Crate.Friend)
		{
			Crate.Friend->Destroy();
		}
	};
	FLogLines Log(TEXT("LogSave"));
	Restart(World);
	ACrate::OnLoaded = nullptr;
	EXPECT_FALSE(Log.Contains(TEXT("Failed to load item")));
}

TEST_F(FSaveWorld, TravelDoesNotReturnToTheLoadedSave)
{
	FTestWorld& First = Open();
	Find(First, TEXT("Kept"))->Number = 7;
	// The restart matters: only a world that was itself opened from a save could fall back to that
	// save when it travels.
	FTestWorld& World = Restart(First);
	World->ServerTravel(TEXT("/Tests/Maps/SaveWorld"));
	Advance(10.0);
	EXPECT_EQ(Find(World, TEXT("Kept"))->Number, 0);
}

TEST_F(FSaveWorld, WhatAKilledWriteLeftGoesOnceTheSaveIsKnownToBeWhole)
{
	FTestWorld& World = Open();
	Save(World, TEXT("Mine"));
	CloseWorld(World);
	// Leaves what a killed write might leave: a backup copy and a half-written new file. Both may
	// go only once the save itself has been loaded, as until then they could be all that is left.
	WriteBytes(TEXT("Mine_BACK000"), ReadBytes(TEXT("Mine")));
	const FString NewFile = GetPath(TEXT("Mine")) + TEXT(".new");
	FFileHelper::SaveStringToFile(TEXT("half"), *NewFile);
	Load(TEXT("Mine"));
	EXPECT_FALSE(IFileManager::Get().FileExists(*GetPath(TEXT("Mine_BACK000"))));
	EXPECT_FALSE(IFileManager::Get().FileExists(*NewFile));
}

TEST_F(FSaveWorld, TooManyAutosaveSlotsCountAsTheMostThereCanBe)
{
	FTestWorld& World = Open();
	// One more than a byte can hold. The ids must still count up from 0.
	SetValue(&SessionOf(World), TEXT("mNumRotatingAutosaves"), 256);
	EXPECT_EQ(ModeOf(World).GenerateNextAutoSaveId(), 0);
	EXPECT_EQ(ModeOf(World).GenerateNextAutoSaveId(), 1);
}
