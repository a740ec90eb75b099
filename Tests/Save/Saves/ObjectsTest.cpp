/*
 * Checks that captured objects come back with the same values and links, and that the helpers
 * underneath cope with missing, moved and malformed data. The larger tests capture objects from
 * one world, close it, open the map anew and restore into that, so nothing can be found left over
 * from the first. Others write a few bytes by hand and feed them to a single reader or proxy.
 * Redirects, load errors, the suppress flag and the map of loaded versions are static state that
 * outlives a world, which is why several tests empty it before or after use.
 */
#include "SaveFixture.h"

#include "GameFramework/GameModeBase.h"
#include "KRLogCategories.h"
#include "Save/KRBlueprintArchiveProxies.h"
#include "Save/KRLoadScope.h"
#include "Save/KRSaveErrors.h"
#include "Save/ObjectReaderFName.h"
#include "UObject/CoreRedirects.h"
#include "UObject/Package.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/UObjectGlobals.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"

namespace
{
	/** Everybody knows everybody, in every way there is. */
	TArray<UObject*> MakeFriends(UWorld* World)
	{
		// The test reads the restored objects by their index in the returned array: 2 is the part,
		// 3 is Thing and 4 is ThingInThing. Reordering the return value means changing those
		// indices too.
		ASavedActor* const Placed = FSaves::Find(World, TEXT("Placed"));
		ASavedActor* const Beside = FSaves::Find(World, TEXT("PlacedBeside"));
		ASavedActor* const Spawned = FSaves::Spawn(World, TEXT("Spawned"), FVector(1, 2, 3));
		// Goes into the level that holds PlacedBeside, so restoring has to pick the right level
		// and not just the right world.
		ASavedActor* const SpawnedBeside = FSaves::Spawn(World, TEXT("SpawnedBeside"), FVector(4, 5, 6), Beside->GetLevel());
		// Spawned holds Thing and Thing holds ThingInThing. This covers objects that are not
		// actors, both directly in an actor and one step deeper.
		USavedThing* const Thing = NewObject<USavedThing>(Spawned, TEXT("Thing"));
		USavedThing* const ThingInThing = NewObject<USavedThing>(Thing, TEXT("ThingInThing"));
		Thing->Number = 7;
		Thing->Owner = Spawned;
		ThingInThing->Number = 8;
		ThingInThing->Owner = Beside;
		Spawned->Part->Number = 9;

		for (ASavedActor* Actor : { Placed, Beside, Spawned, SpawnedBeside })
		{
			// The first of the two characters fits in one byte and the second does not, so text
			// narrowed on its way through the save would come back changed.
			Actor->Text = FString(TEXT("I am ")) + Actor->GetName() + TEXT(" \u00e9\u4e16");
			// An FName splits a trailing number from its text, so "Placed_5" is kept as "Placed"
			// plus a number. Both halves have to survive.
			Actor->Name = *(Actor->GetName() + TEXT("_5"));
			// Placed and SpawnedBeside point at each other, and Placed comes first in the array
			// while SpawnedBeside comes last. Whichever is read first refers to one whose data has
			// not been read yet.
			Actor->Actor = Actor == Placed ? SpawnedBeside : Placed;
			Actor->Thing = ThingInThing;
			Actor->PartOfOther = Spawned->Part;
			Actor->NativeClass = USavedThing::StaticClass();
			Actor->ContentClass = LoadClass<UObject>(nullptr, TEXT("/Tests/MenuGameMode.MenuGameMode_C"));
			Actor->Weak = Beside;
			Actor->Soft = Spawned;
			Actor->Note = { TEXT("Note"), Thing };
			// The same struct field holds an actor, nothing and a class in turn, so a null in the
			// middle must not shift the entries after it.
			Actor->Notes = { { TEXT("First"), Placed }, { TEXT("None"), nullptr }, { TEXT("Class"), ASavedActor::StaticClass() } };
			Actor->ByName = { { TEXT("a"), Beside }, { TEXT("b"), Spawned } };
			Actor->Several = { Placed, SpawnedBeside };
			// A value other than zero, so that the 0 expected after restoring shows the field was
			// left out of the save.
			Actor->NotSaved = 5;
		}
		return { Placed, Spawned, Spawned->Part, Thing, ThingInThing, Beside, SpawnedBeside };
	}
}

TEST_F(FSaves, AGraphOfObjectsComesBackInAnotherWorld)
{
	FTestWorld& Old = Open();
	const FSavedObjects Saved = Capture(MakeFriends(Old));
	CloseWorld(Old);

	FTestWorld& World = Open();
	TArray<UObject*> Objects;
	ASSERT_TRUE(Restore(World, Saved, Objects));
	ASSERT_EQ(Objects.Num(), 7);
	ASavedActor* const Placed = Find(World, TEXT("Placed"));
	ASavedActor* const Beside = Find(World, TEXT("PlacedBeside"));
	ASavedActor* const Spawned = Find(World, TEXT("Spawned"));
	ASavedActor* const SpawnedBeside = Find(World, TEXT("SpawnedBeside"));
	ASSERT_TRUE(Placed && Beside && Spawned && SpawnedBeside);
	EXPECT_EQ(SpawnedBeside->GetLevel(), Beside->GetLevel()) << "others refer to it there";
	EXPECT_EQ(Spawned->GetActorLocation(), FVector(1, 2, 3));
	EXPECT_FALSE(Spawned->HasAnyFlags(RF_WasLoaded));

	USavedThing* const Thing = Cast<USavedThing>(Objects[3]);
	USavedThing* const ThingInThing = Cast<USavedThing>(Objects[4]);
	ASSERT_TRUE(Thing && ThingInThing);
	// Part was captured as an entry of its own, yet spawning the actor already makes one. The
	// entry has to lead to that one, or the actor and the table would hold different parts.
	EXPECT_EQ(Objects[2], Spawned->Part) << "a part is found and not made again";
	EXPECT_EQ(Spawned->Part->Number, 9);
	EXPECT_EQ(Thing->GetPathName(Spawned), TEXT("Thing"));
	EXPECT_EQ(ThingInThing->GetOuter(), Thing);
	EXPECT_EQ(ThingInThing->Number, 8);
	EXPECT_EQ(ThingInThing->Owner, Beside);

	for (ASavedActor* Actor : { Placed, Beside, Spawned, SpawnedBeside })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Actor->GetName()));
		EXPECT_EQ(Actor->Text, FString(TEXT("I am ")) + Actor->GetName() + TEXT(" \u00e9\u4e16"));
		EXPECT_EQ(Actor->Name, FName(*(Actor->GetName() + TEXT("_5"))));
		EXPECT_EQ(Actor->Actor, Actor == Placed ? SpawnedBeside : Placed);
		EXPECT_EQ(Actor->Thing, ThingInThing);
		EXPECT_EQ(Actor->PartOfOther, Spawned->Part);
		EXPECT_EQ(Actor->NativeClass, USavedThing::StaticClass());
		// Compared by path, since the class is loaded from content by that path and has no
		// StaticClass to compare with.
		EXPECT_EQ(GetPathNameSafe(Actor->ContentClass), TEXT("/Tests/MenuGameMode.MenuGameMode_C"));
		EXPECT_EQ(Actor->Weak, Beside);
		EXPECT_EQ(Actor->Soft.Get(), Spawned);
		EXPECT_TRUE(Actor->Note.Title == TEXT("Note") && Actor->Note.Subject == Thing);
		ASSERT_EQ(Actor->Notes.Num(), 3);
		EXPECT_EQ(Actor->Notes[0].Subject, Placed);
		EXPECT_EQ(Actor->Notes[1].Subject, nullptr);
		EXPECT_EQ(Actor->Notes[2].Subject, ASavedActor::StaticClass());
		EXPECT_TRUE(Actor->ByName.FindRef(TEXT("a")) == Beside && Actor->ByName.FindRef(TEXT("b")) == Spawned);
		EXPECT_TRUE(Actor->Several.Num() == 2 && Actor->Several.Contains(Placed) && Actor->Several.Contains(SpawnedBeside));
		EXPECT_EQ(Actor->NotSaved, 0);
		// The version is visible in two places, on the actor itself and in the session's map keyed
		// by the actor, and both have to agree.
		EXPECT_EQ(Actor->LoadedVersion, 46);
		EXPECT_EQ(UKRSaveSession::mObjectToSerailizedVersion.FindRef(Actor), 46);
	}

	// The same objects give the same bytes.
	const FSavedObjects Again = Capture(Objects, 1);
	// Objects still has the order of the first capture, which the comparison needs. A field that
	// was lost or altered without a check of its own above would show up here as differing bytes.
	EXPECT_EQ(Again.TOCBlob64, Saved.TOCBlob64);
	EXPECT_EQ(Again.DataBlob64, Saved.DataBlob64);
}

TEST_F(FSaves, ObjectsInCellsKeepTheirReferences)
{
	FTestWorld& Old = Open(TEXT("/Tests/Maps/SavesCells"));
	// Cells stream in over time, so the world is advanced until both actors exist. Everywhere is
	// not waited for: its level is SavesCells itself, as the check of its LevelName below shows.
	ASSERT_TRUE(AdvanceUntil([&] { return Find(Old, TEXT("Here")) && Find(Old, TEXT("There")); }));
	ASavedActor* const OldHere = Find(Old, TEXT("Here"));
	OldHere->Actor = Find(Old, TEXT("There"));
	OldHere->Weak = Find(Old, TEXT("Everywhere"));
	ASSERT_TRUE(OldHere->GetLevel()->GetWorldPartitionRuntimeCell());
	const FObjectReferenceDisc Reference(OldHere);
	// The two halves of a reference say different things: LevelName is the name of the cell, while
	// PathName goes through the persistent level and does not mention the cell.
	EXPECT_EQ(Reference.LevelName, OldHere->GetLevel()->GetWorldPartitionRuntimeCell()->GetName());
	EXPECT_EQ(Reference.PathName, TEXT("SavesCells:PersistentLevel.Here"));
	EXPECT_EQ(FObjectReferenceDisc(OldHere->Weak.Get()).LevelName, TEXT("SavesCells"));
	const FSavedObjects Saved = Capture({ OldHere });
	CloseWorld(Old);

	FTestWorld& World = Open(TEXT("/Tests/Maps/SavesCells"));
	ASSERT_TRUE(AdvanceUntil([&] { return Find(World, TEXT("Here")) && Find(World, TEXT("There")); }));
	ASavedActor* const Here = Find(World, TEXT("Here"));
	ASavedActor* const There = Find(World, TEXT("There"));
	TArray<UObject*> Objects;
	ASSERT_TRUE(Restore(World, Saved, Objects));
	// The list must hold the very actor that streamed in, not a second one spawned under the same
	// name.
	EXPECT_EQ(Objects, TArray<UObject*>{ Here });
	EXPECT_EQ(Here->Actor, There);
	EXPECT_EQ(Here->Weak, Find(World, TEXT("Everywhere")));

	// An actor whose cell has another name now is found in the level that holds it.
	FObjectReferenceDisc Moved;
	Moved.LevelName = TEXT("OldCell");
	Moved.PathName = TEXT("SavesCells:PersistentLevel.There");
	// There does not lie in the level of Here, so the attempt fails and must leave LevelName
	// alone. With the right level the next attempt returns the actor and also rewrites LevelName,
	// which makes the reference equal to a fresh one.
	EXPECT_FALSE(Moved.TryResolveActorWithNewLevel(World, Here->GetLevel()));
	EXPECT_EQ(Moved.LevelName, TEXT("OldCell"));
	EXPECT_EQ(Moved.TryResolveActorWithNewLevel(World, There->GetLevel()), There);
	EXPECT_EQ(Moved, FObjectReferenceDisc(There));
}

TEST_F(FSaves, WhatTheWorldLacksIsNullAndItsDataIsSkipped)
{
	FTestWorld& Old = Open();
	TArray<UObject*> OldObjects;
	for (const TCHAR* Name : { TEXT("First"), TEXT("Vanished"), TEXT("Last") })
	{
		ASavedActor* const Actor = Spawn(Old, Name);
		Actor->Text = Name;
		OldObjects.Add(Actor);
	}
	// After both inserts the order is First, Placed, Vanished, Thing, Last. OldObjects[2] in the
	// next line is therefore Vanished, and Placed has to be inserted before Thing for that to
	// hold.
	OldObjects.Insert(Find(Old, TEXT("Placed")), 1);
	OldObjects.Insert(NewObject<USavedThing>(OldObjects[2], TEXT("Thing")), 3); // lies in what will be gone
	FSavedObjects Saved = Capture(OldObjects);
	CloseWorld(Old);

	// The class of the third is gone: its name in the table leads nowhere.
	const char ClassName[] = "/Script/TestSaves.SavedActor";
	// First, Placed and Vanished are the first three entries of class SavedActor, so the third
	// match belongs to Vanished. The size compared includes the closing zero, which keeps a longer
	// name with the same beginning from counting.
	int32 NumFound = 0;
	for (int64 At = 0; At + int64(sizeof(ClassName)) <= Saved.TOCBlob64.Num(); ++At)
	{
		if (FMemory::Memcmp(&Saved.TOCBlob64[At], ClassName, sizeof(ClassName)) == 0 && ++NumFound == 3)
		{
			// Turns "TestSaves" into "TeXtSaves". Replacing one character keeps the length, so
			// whatever follows in the table is still read from the right place.
			Saved.TOCBlob64[At + 10] = 'X';
		}
	}

	FTestWorld& World = Open();
	// Plays a level from which the actor has been removed since the save was made.
	Find(World, TEXT("Placed"))->Destroy();
	FLogLines Log(TEXT("LogSave"));
	// The list is static, so it is emptied to make the counts below come from this restore alone.
	FSaveErrors::Errors = FErrors();
	TArray<UObject*> Objects;
	// Raised just for the restore so that detailed messages reach the captured log. It is reset
	// before the first assertion, since a failing ASSERT leaves the test at once and would keep it
	// raised.
	LogSave.SetVerbosity(ELogVerbosity::VeryVerbose);
	const bool bIsRestored = Restore(World, Saved, Objects);
	LogSave.ResetFromDefault();
	ASSERT_TRUE(bIsRestored);
	ASSERT_EQ(Objects.Num(), 5);
	// IsValid also turns down an actor that is destroyed but still in memory, whereas the next two
	// entries must be plain null.
	EXPECT_FALSE(IsValid(Objects[1])) << "what came with the level is never spawned";
	EXPECT_FALSE(Objects[2]);
	EXPECT_FALSE(Objects[3]);
	EXPECT_EQ(CastChecked<ASavedActor>(Objects[0])->Text, TEXT("First"));
	// Last comes after three entries whose data has no object to go to. Its text is right only if
	// exactly their bytes were skipped.
	EXPECT_EQ(CastChecked<ASavedActor>(Objects[4])->Text, TEXT("Last"));
	EXPECT_TRUE(Log.Contains(TEXT("Missing Actor. Deleted or Moved to a new level by Designer [Saves::Saves:PersistentLevel.Placed]")));
	EXPECT_TRUE(Log.Contains(TEXT("Got object [Saves::Saves:PersistentLevel.Vanished] of deleted class")));
	EXPECT_EQ(FSaveErrors::Errors.UnknownClasses.Num(), 1);
	EXPECT_EQ(FSaveErrors::Errors.UnknownObjects.Num(), 0) << "objects about to be made are no errors";
	EXPECT_FALSE(FObjectReferenceDisc::SuppressResolveErrors);
}

TEST_F(FSaves, AReferenceToAnOwnPartAcceptsOnlyWhatTheObjectHasMadeOfTheSameClass)
{
	FTestWorld& World = Open();
	ASavedActor* const Source = Spawn(World, TEXT("Source"));
	ASavedActor* const Target = Find(World, TEXT("Placed"));
	UActorComponent* const Made = NewObject<USavedPart>(Target, TEXT("Made"));
	// Each pair is what the source refers to when written and what the target holds after reading.
	// Null, the target's root component, the source's part and the source's own "Made" leave the
	// target's part in place. The fourth shows that sharing a name with a component of the target
	// is not enough; just the last pair replaces the value.
	const std::pair<UActorComponent*, UActorComponent*> Cases[] = {
		{ nullptr, Target->Part },
		{ Target->GetRootComponent(), Target->Part },
		{ Source->Part, Target->Part },
		{ NewObject<USavedPart>(Source, TEXT("Made")), Target->Part },
		{ Made, Made },
	};
	for (const auto& [Named, Expected] : Cases)
	{
		SCOPED_TRACE(testing::PrintToString(GetNameSafe(Named)));
		Source->PartOfOther = Named;
		TArray<uint8> Bytes;
		FObjectWriterFName(Source, Bytes, FSaveCustomVersion::LatestVersion);
		// Set afresh before each of the two readers, so that a reference that was turned down
		// shows as Part and the second reader cannot pass on the result of the first.
		Target->PartOfOther = Target->Part;
		FObjectReaderFName(Target, Bytes, FSaveCustomVersion::LatestVersion, World, FPackageFileVersion(), false);
		EXPECT_EQ(Target->PartOfOther, Expected);
		Target->PartOfOther = Target->Part;
		FBlueprintObjectReaderFName(Target, Bytes, FSaveCustomVersion::LatestVersion, World, FPackageFileVersion());
		EXPECT_EQ(Target->PartOfOther, Expected);
	}
}

TEST_F(FSaves, PlacesThatNoActorCanHaveAreRepaired)
{
	struct FCase
	{
		FTransform Saved;
		FTransform Expected;
	};
	const FVector Place(10, 20, 30);
	// A zero scale is repaired alone: the place (10, 20, 30) stays and the scale becomes one. A
	// location that is not a number, or a rotation of length 2 such as (1, 1, 1, 1), costs the
	// whole transform, so the last case loses its good place as well.
	const FCase Cases[] = {
		{ FTransform(FQuat::Identity, Place, FVector(2, 2, 2)), FTransform(FQuat::Identity, Place, FVector(2, 2, 2)) },
		{ FTransform(FQuat::Identity, Place, FVector::ZeroVector), FTransform(FQuat::Identity, Place, FVector::OneVector) },
		{ FTransform(FQuat::Identity, FVector(std::numeric_limits<double>::quiet_NaN(), 0, 0)), FTransform::Identity },
		{ FTransform(FQuat(1, 1, 1, 1), Place), FTransform::Identity },
	};
	FTestWorld& World = Open();
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Case.Saved.ToString()));
		FActorSaveHeader Header;
		Header.ObjectHeader.ClassName = TEXT("/Script/TestSaves.SavedActor");
		Header.ObjectHeader.Reference.LevelName = TEXT("Saves");
		Header.ObjectHeader.Reference.PathName = TEXT("Saves:PersistentLevel.Odd");
		// The header stores floats. The finite numbers used here are exact in both widths, so the
		// comparison is not disturbed by rounding.
		Header.Transform = FTransform3f(Case.Saved);
		TArray64<uint8> Bytes;
		FMemoryWriter64 Writer(Bytes);
		bool bIsActor = true;
		// An entry in the table is the flag for an actor followed by its header. Order and types
		// have to match what the proxy reads below.
		Writer << bIsActor << Header;

		FKRMemoryReader64 Reader(Bytes);
		FArchiveObjectTOCProxy TOC(Reader, World);
		UObject* Object = nullptr;
		TOC << Object;
		ASavedActor* const Actor = Cast<ASavedActor>(Object);
		ASSERT_TRUE(Actor);
		EXPECT_EQ(Actor->GetName(), TEXT("Odd"));
		EXPECT_TRUE(Actor->GetActorTransform().Equals(Case.Expected)) << TCHAR_TO_UTF8(*Actor->GetActorTransform().ToString());
		Actor->Destroy();
		// A destroyed actor keeps its name until it is collected, and the next case spawns under
		// the name "Odd" again.
		CollectGarbage(RF_NoFlags);
	}
}

TEST_F(FSaves, AnActorComesBackBesideItsDestroyedNamesake)
{
	FTestWorld& World = Open();
	const FSavedObjects Saved = Capture({ Spawn(World, TEXT("Crate")), Spawn<ARootlessActor>(World, TEXT("Rootless"), FVector(7, 8, 9)) });
	// No garbage is collected here after destroying, so both names may still be taken in memory
	// when the restore asks for them.
	Find(World, TEXT("Crate"))->Destroy();
	Find<ARootlessActor>(World, TEXT("Rootless"))->Destroy();
	TArray<UObject*> Objects;
	ASSERT_TRUE(Restore(World, Saved, Objects));
	ASSERT_TRUE(IsValid(Objects[0]) && IsValid(Objects[1]));
	EXPECT_EQ(CastChecked<AActor>(Objects[1])->GetActorLocation(), FVector(7, 8, 9));
}

TEST_F(FSaves, OldDataHasTheVersionOfItsSave)
{
	FTestWorld& World = Open();
	ASavedActor* const Placed = Find(World, TEXT("Placed"));
	// The two versions lie on either side of a change in the format. At 37 the record adds 4 bytes
	// to the data and the object sees the archive's version, 37. At 38 it adds 12, and the object
	// sees the 40 stored in SaveVersion instead.
	for (const int32 Version : { 37, 38 })
	{
		FObjectSaveData Data;
		Data.SaveVersion = 40;
		Placed->Text = TEXT("old");
		FObjectWriterFName(Placed, Data.Bytes, Version);
		// Changed after writing, so that finding "old" again proves the bytes were read.
		Placed->Text = TEXT("new");
		TArray64<uint8> Bytes;
		FMemoryWriter64 Writer(Bytes);
		Writer.SetCustomVersion(FSaveCustomVersion::GUID, Version, TEXT("SaveVersion"));
		Writer << Data;
		EXPECT_EQ(Bytes.Num(), Data.Bytes.Num() + (Version == 37 ? 4 : 12));

		FKRMemoryReader64 Reader(Bytes);
		Reader.SetCustomVersion(FSaveCustomVersion::GUID, Version, TEXT("SaveVersion"));
		FArchiveObjectDataProxy Proxy(Reader, World);
		UObject* Object = Placed;
		Proxy << Object;
		EXPECT_EQ(Placed->Text, TEXT("old"));
		EXPECT_EQ(Placed->LoadedVersion, Version == 37 ? 37 : 40);
	}
	// The archive is empty, so the engine versions must come from the save version alone, as soon
	// as the proxy is built. One is checked through the proxy and the other on the reader beneath
	// it.
	TArray64<uint8> Nothing;
	FKRMemoryReader64 Reader(Nothing);
	Reader.SetCustomVersion(FSaveCustomVersion::GUID, 36, TEXT("SaveVersion"));
	const FArchiveObjectTOCProxy TOC(Reader, World);
	EXPECT_EQ(TOC.UEVer().FileVersionUE4, 522);
	EXPECT_EQ(Reader.UEVer().FileVersionUE5, 1000);
}

TEST_F(FSaves, TheGameModeIsFoundUnderItsNewName)
{
	FTestWorld& World = Open();
	FObjectReferenceDisc Old(Cast<UObject>(World->GetAuthGameMode()));
	const FString NewPath = Old.PathName;
	FObjectReferenceDisc::AddRedirector(TEXT("Saves:PersistentLevel.OldMode"), NewPath);
	// Written in lower case on purpose: looking up a redirect must not depend on case.
	Old.PathName = TEXT("saves:persistentlevel.oldmode");
	EXPECT_EQ(Old.Resolve(World), Cast<UObject>(World->GetAuthGameMode()));

	// A part moves with what it lies in.
	ASavedActor* const Placed = Find(World, TEXT("Placed"));
	FObjectReferenceDisc::AddRedirector(TEXT("Saves:PersistentLevel.OldPlaced"), TEXT("Saves:PersistentLevel.Placed"));
	FObjectReferenceDisc Part;
	Part.LevelName = TEXT("Saves");
	Part.PathName = TEXT("Saves:PersistentLevel.OldPlaced.Part");
	UObject* Found = nullptr;
	UObject* Outer = nullptr;
	// Only the actor has a redirect, so the front of the path is swapped and ".Part" is kept. The
	// call hands back the object and what it lies in but leaves PathName as it was, which is why
	// the automatic redirect below still finds something to change.
	EXPECT_TRUE(Part.ResolveWithRedirect(World, TEXT("Saves:PersistentLevel.OldPlaced"), Found, Outer));
	EXPECT_EQ(Found, Placed->Part);
	EXPECT_EQ(Outer, Placed);
	EXPECT_TRUE(Part.BlueprintAttemptAutomaticRedirect());
	EXPECT_EQ(Part.PathName, TEXT("Saves:PersistentLevel.Placed.Part"));
	// The path is already the new one and no redirect starts from it, so a second attempt reports
	// that nothing changed.
	EXPECT_FALSE(Part.BlueprintAttemptAutomaticRedirect());

	// A missing object still makes sense, a missing level does not.
	Part.PathName = TEXT("Saves:PersistentLevel.Nobody");
	EXPECT_TRUE(Part.ResolveWithRedirect(World, FString(), Found, Outer));
	EXPECT_FALSE(Found);
	Part.LevelName = TEXT("Nowhere");
	EXPECT_FALSE(Part.ResolveWithRedirect(World, FString(), Found, Outer));
	// Dumping also empties the static list of errors, so failed lookups from here do not turn up
	// in later counts.
	FSaveErrors::DumpSaveErrors();
}

TEST_F(FSaves, ReferencesTakeTheirPathsApart)
{
	struct FCase
	{
		const TCHAR* Path;
		const TCHAR* TopActor;
		const TCHAR* SubPath;
		const TCHAR* Name;
	};
	// The sub path is what follows the colon, and the name is what follows the last dot, or the
	// whole text if there is no dot. A top actor exists just below PersistentLevel, in any case,
	// so "Map:Sub.Actor" has none.
	const FCase Cases[] = {
		{ TEXT("Map:PersistentLevel.Train_12.Inventory"), TEXT("Train_12"), TEXT("PersistentLevel.Train_12.Inventory"), TEXT("Inventory") },
		{ TEXT("Map:persistentlevel.Actor"), TEXT("Actor"), TEXT("persistentlevel.Actor"), TEXT("Actor") },
		{ TEXT("Map:Sub.Actor"), TEXT(""), TEXT("Sub.Actor"), TEXT("Actor") },
		{ TEXT("Map:PersistentLevel"), TEXT(""), TEXT("PersistentLevel"), TEXT("Map:PersistentLevel") },
		{ TEXT("/Game/Item.Item_C"), TEXT(""), TEXT(""), TEXT("Item_C") },
		{ TEXT("Plain"), TEXT(""), TEXT(""), TEXT("Plain") },
		{ TEXT(""), TEXT(""), TEXT(""), TEXT("") },
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Path));
		FObjectReferenceDisc Reference;
		Reference.PathName = Case.Path;
		FString Name, Path;
		Reference.ParseObjectNameAndPath(Path, Name);
		EXPECT_EQ(Reference.GetTopLevelActorName(), Case.TopActor);
		EXPECT_EQ(Reference.GetSubPathString(), Case.SubPath);
		EXPECT_EQ(Name, Case.Name);
	}

	FObjectReferenceDisc Reference;
	Reference.LevelName = TEXT("oldmap");
	Reference.PathName = TEXT("OldMap:PersistentLevel.Crate_3");
	// The level is "oldmap" but the path begins with "OldMap", so the old prefix has to be
	// recognised regardless of case before it is replaced.
	EXPECT_EQ(Reference.MigrateToNewLevel(TEXT("NewMap")).PathName, TEXT("NewMap:PersistentLevel.Crate_3"));

	// Nobody, and who is gone, are two empty texts.
	FTestWorld& World = Open();
	ASavedActor* const Gone = Spawn(World, TEXT("Gone"));
	Gone->Destroy();
	for (const UObject* Object : { static_cast<const UObject*>(nullptr), static_cast<const UObject*>(Gone) })
	{
		Reference.Set(Object);
		EXPECT_TRUE(Reference.IsNullptr() && !Reference.Valid());
		// The text is the level, two colons and the path, so with both empty just the colons
		// remain.
		EXPECT_EQ(Reference.ToString(), TEXT("::"));
	}

	// The engine keeps this list globally, so it is cleared again below. While the class is on it,
	// the reference counts as null and resolving it records no error; the answer follows the list
	// and is not stored in the reference.
	FCoreRedirects::AddKnownMissing(ECoreRedirectFlags::Type_Class, FCoreRedirectObjectName(FString(TEXT("/Game/Gone.Gone_C"))));
	Reference.PathName = TEXT("/Game/Gone.Gone_C");
	EXPECT_TRUE(Reference.IsNullptr());
	EXPECT_FALSE(Reference.Resolve(World));
	EXPECT_EQ(FSaveErrors::Errors.UnknownObjects.Num(), 0);
	FCoreRedirects::ClearKnownMissing(ECoreRedirectFlags::Type_Class);
	EXPECT_FALSE(Reference.IsNullptr());

	// A soft path takes an asset without loading it, and nothing from a level.
	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes);
	FObjectReferenceDisc InLevel(Find(World, TEXT("Placed")));
	// Two references in a row. The second read gives the right result only if the first consumed
	// exactly its own bytes, and it must also clear the path that SoftPath still holds.
	Writer << Reference << InLevel;
	FMemoryReader Reader(Bytes);
	FSoftObjectPath SoftPath;
	FObjectReaderFName::SerializeObjectWithoutLoading(Reader, SoftPath);
	EXPECT_EQ(SoftPath.ToString(), TEXT("/Game/Gone.Gone_C"));
	FObjectReaderFName::SerializeObjectWithoutLoading(Reader, SoftPath);
	EXPECT_TRUE(SoftPath.IsNull());
}

TEST_F(FSaves, MigratedActorsAreListedOnce)
{
	using UList = UKRMigratedActorsList;
	EXPECT_FALSE(UList::AddMigratedActor(nullptr, TEXT("A"), TEXT("B"), TEXT("Crate_1")));
	EXPECT_FALSE(UList::AddMigratedActor(UList::StaticClass(), TEXT("A"), TEXT(""), TEXT("Crate_1")));
	// The name of the actor alone decides, without regard to case: "Crate_1" is refused afterwards
	// although its levels, C and D, are different.
	EXPECT_TRUE(UList::AddMigratedActor(UList::StaticClass(), TEXT("A"), TEXT("B"), TEXT("crate_1")));
	EXPECT_FALSE(UList::AddMigratedActor(UList::StaticClass(), TEXT("C"), TEXT("D"), TEXT("Crate_1")));
	// The entries live on the class default object, which outlasts the test, so they are removed
	// by hand.
	GetMutableDefault<UList>()->mMigratedActorData.Empty();
}

TEST_F(FSaves, ALoadWithinAnotherOneSharesNothingWithIt)
{
	FTestWorld& World = Open();
	UObject* const Placed = Find(World, TEXT("Placed"));
	const UObject& Save = *World.Get();
	const UObject& Blueprint = *Placed;
	FString NewPath;

	// A scope sets the static load state aside, starts with an empty one and puts the old one back
	// when it ends. The object it is given decides whether losses are passed outward: the world
	// stands for a save, the placed actor for a blueprint.
	const FKRLoadScope Outer(Save);
	const FScopedSuppressResolveErrors IsExpected;
	FObjectReferenceDisc::AddRedirector(TEXT("Old"), TEXT("New"));
	FSaveErrors::AddUnknownLevel(TEXT("Gone"));
	UKRSaveSession::mObjectToSerailizedVersion.Add(Placed, 40);
	{
		const FKRLoadScope Inner(Blueprint);
		EXPECT_FALSE(FObjectReferenceDisc::SuppressResolveErrors);
		EXPECT_FALSE(FObjectReferenceDisc::FindRedirect(TEXT("Old"), NewPath));
		EXPECT_FALSE(FSaveErrors::HasErrors());
		FObjectReferenceDisc::ForceUseRedirects = true;
		FObjectReferenceDisc::AddRedirector(TEXT("Old"), TEXT("Other"));
		FSaveErrors::AddUnknownLevel(TEXT("Elsewhere"));
		// The same key as outside with another value, so a scope that merged its state on leaving
		// instead of restoring it would show 41 below.
		UKRSaveSession::mObjectToSerailizedVersion.Add(Placed, 41);
		FKRLoadScope::NoteLostObjects();
		EXPECT_TRUE(Inner.HasLostObjects());
	}
	{
		// Ends while the outer one is still alive. It has to put back the value it found, not
		// simply switch the flag off.
		const FScopedSuppressResolveErrors IsExpectedToo;
	}
	EXPECT_TRUE(FObjectReferenceDisc::SuppressResolveErrors);
	EXPECT_FALSE(FObjectReferenceDisc::ForceUseRedirects);
	EXPECT_TRUE(FObjectReferenceDisc::FindRedirect(TEXT("Old"), NewPath));
	EXPECT_EQ(NewPath, TEXT("New"));
	EXPECT_TRUE(FSaveErrors::Errors.UnknownLevels.Contains(TEXT("Gone")));
	EXPECT_EQ(FSaveErrors::Errors.UnknownLevels.Num(), 1);
	EXPECT_EQ(UKRSaveSession::mObjectToSerailizedVersion.FindRef(Placed), 40);

	EXPECT_FALSE(Outer.HasLostObjects()) << "a blueprint is no part of the save";
	{
		const FKRLoadScope Copy(Blueprint);
		// The inner save lies within a blueprint scope that itself lies within the outer save. The
		// loss has to get past the blueprint in between.
		const FKRLoadScope Level(Save);
		FKRLoadScope::NoteLostObjects();
	}
	EXPECT_TRUE(Outer.HasLostObjects()) << "a level is, wherever it streams in";
}

TEST_F(FSaves, ErrorsAreToldOnceAtTheEnd)
{
	FSaveErrors::Errors = FErrors();
	FLogLines Log(TEXT("LogSave"));
	FObjectReferenceDisc Reference;
	Reference.PathName = TEXT("/Game/Old.old_c");
	FSaveErrors::AddUnknownObject(Reference);
	// The same path as the object above apart from case. The two are expected to count as the same
	// text in the log, once for each kind of error.
	FSaveErrors::AddUnknownClass(TEXT("/game/old.OLD_C"));
	FSaveErrors::SetCurrentLoadLevel(nullptr);
	FSaveErrors::DumpSaveErrors();
	EXPECT_EQ(Log.Count(TEXT("========= [Runtime Spawn] Load error summary =========")), 1);
	EXPECT_EQ(Log.Count(TEXT("/Game/Old.old_c")), 2) << "as a class and as an object";
	EXPECT_TRUE(Log.Contains(TEXT("========= Unknown Levels =========")));
	// Nothing was added since the first dump, so the message that there are no errors proves that
	// dumping emptied the list.
	FSaveErrors::DumpSaveErrors();
	EXPECT_TRUE(Log.Contains(TEXT("========= [] NO LOAD ERRORS FOUND =D =========")));
}
