/*
 * Checks how blueprint files are written, read and refused. Except for the check of the size
 * limit, the tests start from SaveGranary, which stores one granary with a known amount of clay;
 * several then alter the file on disk behind the subsystem. FFileParts takes such a file apart
 * into header and unpacked content, and can write it again in an older format or with altered
 * content. New files on disk are listed only after RefreshBlueprintsAndDescriptors, while a listed
 * blueprint can have its file replaced in place.
 */
#include "BlueprintFixture.h"
#include "EngineUtils.h"
#include "KRGameMode.h"
#include "LogLines.h"
#include "Save/KRBlueprintArchiveProxies.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Serialization/ArchiveSaveCompressedProxy.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"

namespace
{
	class BlueprintFiles : public FBlueprintFixture
	{
	public:
		FTestWorld& World = Open();
		AKRBlueprintSubsystem& Blueprints = BlueprintsOf(World);

		/** Saves a granary with 20 clay in it. */
		UKRBlueprintDescriptor* SaveGranary(const TCHAR* Name, int32 NumClay = 20)
		{
			AKRBuildableStorage* const Granary = SpawnBuilding<AKRBuildableStorage>(World, TEXT("Machines/Build_Granary"), FVector(3000, 0, 0),
				[](AKRBuildable& New) { New.SetBuiltWithRecipe(LoadContentClass(TEXT("Machines/Recipe_Granary"))); });
			Granary->GetStorageInventory()->AddStack(FInventoryStack(NumClay, Clay));
			UKRBlueprintDescriptor* const Descriptor = Save(World, Name, { Granary });
			// Destroyed whether or not the save worked, so that the next granary finds the place
			// free and later counts of buildings are not off.
			Granary->Destroy();
			return Descriptor;
		}

		int32 CountBuildings() const
		{
			int32 Num = 0;
			for (TActorIterator<AKRBuildable> It(World.Get()); It; ++It)
			{
				++Num;
			}
			return Num;
		}

		/** Places the blueprint, lets it run for a frame and removes it. Returns the number of buildings, and fails if more were built. */
		int32 PlaceAndRemove(const TCHAR* Name)
		{
			const int32 NumBefore = CountBuildings();
			const TArray<AKRBuildable*> Buildings = Place(World, Name, FTransform::Identity);
			Tick();
			for (AKRBuildable* const Building : Buildings)
			{
				Building->Destroy();
			}
			// A building that was spawned but is missing from the returned array was not destroyed
			// above, and shows here as a surplus.
			EXPECT_EQ(CountBuildings(), NumBefore);
			return Buildings.Num();
		}

		UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	};

	/** The parts of a blueprint file. */
	struct FFileParts
	{
		explicit FFileParts(const TArray<uint8>& File)
		{
			FMemoryReader Reader(File);
			EXPECT_TRUE(AKRBlueprintSubsystem::SerializeBlueprintHeader(Reader, Header));
			// The header has no fixed length, so the position after reading it tells where the
			// compressed body begins.
			const int64 HeaderSize = Reader.Tell();
			TArray64<uint8> Bytes;
			EXPECT_TRUE(UncompressSaveBody(TArray64<uint8>(File.GetData() + HeaderSize, File.Num() - HeaderSize), 40, Bytes));
			Content = TArray<uint8>(Bytes);
		}

		/** Writes the objects of a building anew, as a build of an older save version did. */
		void SetBuilding(AKRBuildable* Building, int32 SaveVersion)
		{
			TArray<uint8> TOCBytes, DataBytes;
			FMemoryWriter TOCWriter(TOCBytes), DataWriter(DataBytes);
			for (FArchive* const Writer : { &TOCWriter, &DataWriter })
			{
				// Set before anything is written, because serialization code asks the archive for
				// its version to choose the layout.
				Writer->SetCustomVersion(FSaveCustomVersion::GUID, SaveVersion, TEXT("SaveVersion"));
			}
			TArray<UObject*> Objects{ Building, CastChecked<AKRBuildableStorage>(Building)->GetStorageInventory() };
			FBlueprintArchiveObjectTOCProxy TOC(TOCWriter, Building->GetWorld(), FTransform::Identity);
			FBlueprintArchiveObjectDataProxy Data(DataWriter, Building->GetWorld());
			TOC << Objects;
			Data << Objects;
			Content.Reset();
			FMemoryWriter Writer(Content);
			Writer << TOCBytes << DataBytes;
		}

		/** Writes a file of an older version, whose header ends earlier. */
		TArray<uint8> Write(int32 HeaderVersion, int32 SaveVersion)
		{
			TArray<uint8> File;
			FMemoryWriter Writer(File);
			int32 NumCosts = 1, NumRecipes = 1, Amount = 7;
			FObjectReferenceDisc Item(LoadContentClass(TEXT("Items/Desc_Clay"))), Recipe(LoadContentClass(TEXT("Machines/Recipe_Granary")));
			// Version 0 ends after these six values, version 1 adds the costs and version 2 also
			// the recipes.
			Writer << HeaderVersion << SaveVersion << Header.BuildVersion << Header.Dimensions.X << Header.Dimensions.Y << Header.Dimensions.Z;
			if (HeaderVersion >= 1)
			{
				Writer << NumCosts << Item << Amount;
			}
			if (HeaderVersion >= 2)
			{
				Writer << NumRecipes << Recipe;
			}
			TArray<uint8> Compressed;
			FArchiveSaveCompressedProxy Compressor(Compressed, NAME_Zlib);
			Compressor << Content;
			// The compressor holds back the last chunk until it is flushed; without this,
			// Compressed would be incomplete.
			Compressor.Flush();
			// Appended directly to the array while Writer keeps its own position, so nothing may
			// be written through Writer after this.
			File.Append(Compressed);
			return File;
		}

		FBlueprintHeader Header;
		TArray<uint8> Content;
	};
}

TEST_F(BlueprintFiles, OfEveryVersionAreListedPricedAndBuilt)
{
	ASSERT_TRUE(SaveGranary(TEXT("Store")));
	AKRBuildableStorage* const Granary = CastChecked<AKRBuildableStorage>(Place(World, TEXT("Store"), FTransform::Identity)[0]);
	FFileParts Parts(ReadFile(GetPath(World, TEXT("Store.sbp"))));
	// A header of version 0 carries no costs, so { 0, 36, 0 } expects an empty price, while { 1,
	// 37, 1 } expects the one cost that Write puts in.
	const struct
	{
		int32 HeaderVersion, SaveVersion, NumCosts;
	} Cases[] = { { 0, 30, 0 }, { 0, 36, 0 }, { 1, 37, 1 }, { 1, 40, 1 }, { 2, 46, 1 } };
	for (const auto& Case : Cases)
	{
		Parts.SetBuilding(Granary, Case.SaveVersion);
		const FString Name = FString::Printf(TEXT("Old%d-%d"), Case.HeaderVersion, Case.SaveVersion);
		FFileHelper::SaveArrayToFile(Parts.Write(Case.HeaderVersion, Case.SaveVersion), *GetPath(World, Name + TEXT(".sbp")));
		Blueprints.RefreshBlueprintsAndDescriptors();
		const UKRBlueprintDescriptor* const Descriptor = Blueprints.FindBlueprintDescriptor(Name);
		ASSERT_TRUE(Descriptor);
		TArray<FItemAmount> Cost;
		Descriptor->GetBlueprintCost(Cost);
		EXPECT_EQ(Cost.Num(), Case.NumCosts);

		const TArray<AKRBuildable*> Buildings = Place(World, *Name, FTransform::Identity);
		ASSERT_EQ(Buildings.Num(), 1);
		EXPECT_EQ(CastChecked<AKRBuildableStorage>(Buildings[0])->GetStorageInventory()->GetNumItems(Clay), 20);
	}
}

TEST_F(BlueprintFiles, ThatAreCutOrFlippedAnywhereBuildAllOrNothing)
{
	ASSERT_TRUE(SaveGranary(TEXT("Store")));
	const FString Path = GetPath(World, TEXT("Store.sbp"));
	const TArray<uint8> File = ReadFile(Path);
	const FLogLines Quiet;
	const auto Try = [&](const TArray<uint8>& Damaged, const TCHAR* Kind, int32 Position)
	{
		FFileHelper::SaveArrayToFile(Damaged, *Path);
		// The blueprint holds one building, so 0 and 1 are the only valid results; PlaceAndRemove
		// reports leftovers by itself.
		EXPECT_LE(PlaceAndRemove(TEXT("Store")), 1) << testing::PrintToString(FString(Kind)) << " at " << Position;
	};
	constexpr int32 Step = 11; // Without it, the test takes a minute.
	for (int32 Position = 0; Position < File.Num(); Position += Step)
	{
		TArray<uint8> Damaged = File;
		// The bit moves with the position: byte 11 gets bit 3 flipped, byte 22 bit 6. Since 11 and
		// 8 share no factor, all eight bits take turns.
		Damaged[Position] ^= uint8(1 << Position % 8);
		Try(Damaged, TEXT("flipped"), Position);
		// The cut drops the flipped byte too, so this file is an intact beginning of the original;
		// at position 0 it is empty.
		Damaged.SetNum(Position);
		Try(Damaged, TEXT("cut"), Position);
	}

	// The checksums of the compression find most damage, but not that of a forged file.
	FFileParts Parts(File);
	const TArray<uint8> Content = Parts.Content;
	constexpr uint8 Flips[] = { 0x01, 0x80, 0xff };
	for (int32 Position = 0; Position < Content.Num(); Position += Step)
	{
		// Starts from the intact content again, so that only one byte differs in each round. Write
		// then compresses it afresh, and the checksums fit the damaged content.
		Parts.Content = Content;
		Parts.Content[Position] ^= Flips[Position % 3];
		Try(Parts.Write(2, FSaveCustomVersion::LatestVersion), TEXT("forged"), Position);
	}
	// The intact file must still build afterwards, which shows that the attempts before left
	// nothing behind that blocks it.
	FFileHelper::SaveArrayToFile(File, *Path);
	EXPECT_EQ(PlaceAndRemove(TEXT("Store")), 1);
}

TEST_F(BlueprintFiles, UnpackOnlyUpToTheGivenSize)
{
	TArray64<uint8> Body, Compressed, Unpacked;
	Body.SetNumZeroed(1'000'000);
	CompressSaveBody(Body, Compressed);
	EXPECT_TRUE(UncompressSaveBody(Compressed, FSaveCustomVersion::LatestVersion, Unpacked, 1'000'000));
	// The limit is inclusive: a body of 1,000,000 bytes passes at 1,000,000 and fails at 999,999.
	// Unpacked still holds the first result here, so the refusal has to empty it.
	EXPECT_FALSE(UncompressSaveBody(Compressed, FSaveCustomVersion::LatestVersion, Unpacked, 999'999));
	EXPECT_TRUE(Unpacked.IsEmpty());
}

TEST_F(BlueprintFiles, WithADamagedHeaderAreNotListed)
{
	ASSERT_TRUE(SaveGranary(TEXT("Store")));
	const TArray<uint8> File = ReadFile(GetPath(World, TEXT("Store.sbp")));
	const int32 MillionItems = 1'000'000;
	TArray<uint8> TooManyCosts = File;
	// Six values of four bytes precede the number of costs, which therefore starts at byte 24.
	FMemory::Memcpy(&TooManyCosts[24], &MillionItems, sizeof(MillionItems));
	TArray<uint8> Cut = File;
	// Ends two bytes after that number, so the header breaks off in what follows it.
	Cut.SetNum(30);
	FFileHelper::SaveArrayToFile(TooManyCosts, *GetPath(World, TEXT("TooManyCosts.sbp")));
	FFileHelper::SaveArrayToFile(Cut, *GetPath(World, TEXT("Cut.sbp")));
	FFileHelper::SaveArrayToFile(TArray<uint8>(), *GetPath(World, TEXT("Empty.sbp")));
	Blueprints.RefreshBlueprintsAndDescriptors();
	EXPECT_EQ(Blueprints.GetAllBlueprintDescriptors().Num(), 1);
}

TEST_F(BlueprintFiles, KeepTheOldContentWhenTheNewOneCannotBeWritten)
{
	UKRBlueprintDescriptor* const Descriptor = SaveGranary(TEXT("Store"));
	const FString Path = GetPath(World, TEXT("Store.sbp"));
	const TArray<uint8> File = ReadFile(Path);
	IFileManager::Get().MakeDirectory(*(Path + TEXT(".new"))); // where the new file would be written
	EXPECT_FALSE(SaveGranary(TEXT("Store"), 99));
	EXPECT_EQ(ReadFile(Path), File);
	EXPECT_FALSE(Save(World, TEXT("Nothing"), {}));

	IFileManager::Get().DeleteDirectory(*(Path + TEXT(".new")));
	// Another case means the same blueprint: the descriptor and the name Store stay, only the
	// content changes.
	EXPECT_EQ(SaveGranary(TEXT("STORE"), 99), Descriptor);
	EXPECT_EQ(Descriptor->GetItemNameFromInstanceAsString(), TEXT("Store"));
	EXPECT_NE(ReadFile(Path), File);
	TArray<FString> Names;
	IFileManager::Get().FindFiles(Names, *GetPath(World, TEXT("*")), true, false);
	EXPECT_EQ(Names.Num(), 2) << "one blueprint and its description";
}

TEST_F(BlueprintFiles, CannotLeaveTheFolderOfTheirSession)
{
	// Slashes, backslashes and colons are dropped and dots stay; without separators, the dots are
	// just a part of the file name.
	const TPair<const TCHAR*, const TCHAR*> Names[] = { { TEXT("../../etc/passwd"), TEXT("....etcpasswd") }, { TEXT("a\\b:c"), TEXT("abc") } };
	for (const auto& [Name, FileName] : Names)
	{
		ASSERT_TRUE(SaveGranary(Name));
		EXPECT_TRUE(IFileManager::Get().FileExists(*GetPath(World, FString(FileName) + TEXT(".sbp"))));
	}
	EXPECT_EQ(AKRBlueprintSubsystem::SanitizeBlueprintFolderName(TEXT("../Dune...")), TEXT("..Dune"));
}

TEST_F(BlueprintFiles, FollowTheSessionToItsNewNameAndIntoTheNextGame)
{
	ASSERT_TRUE(SaveGranary(TEXT("Store")));
	World->GetAuthGameMode<AKRGameMode>()->SetSaveSessionName(TEXT("Dunes"));
	Tick();
	EXPECT_TRUE(GetPath(World, FString()).Contains(TEXT("Dunes")));
	EXPECT_EQ(PlaceAndRemove(TEXT("Store")), 1);

	EXPECT_TRUE(BlueprintsOf(Restart(World)).FindBlueprintDescriptor(TEXT("Store")));
}
