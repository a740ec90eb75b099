/*
 * Loads saves and blueprints that are old, damaged or short of a class, and checks that the server
 * goes on and keeps what it can. A packed file is split into its header and its uncompressed body;
 * the tests alter the body, pack it again behind the same header, and load the result. Saves must
 * lie in the server's save folder under the name given to loadgame, so they are copied or written
 * there before a world is opened. The altered rounds run under limits for processor time and
 * memory, and close their worlds or destroy their copies before the next.
 */
#include "AlteredBody.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Character/KRCharacterPlayer.h"
#include "ContentClass.h"
#include "CountActors.h"
#include "Creature/KRCreature.h"
#include "Drones/KRDroneVehicle.h"
#include "GameFramework/PlayerController.h"
#include "HAL/FileManager.h"
#include "HandsFixture.h"
#include "Inventory/KRInventoryComponent.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "PowerGrid.h"
#include "Railroad/KRTrain.h"
#include "Rounds.h"
#include "SampleFactoryFixture.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Serialization/ArchiveSaveCompressedProxy.h"
#include "UObject/ContentFiles.h"
#include "UObject/UObjectIterator.h"
#include "ValueOf.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include <ctime>
#include <set>
#include <string>
#include <sys/resource.h>

namespace
{
	/** A save or blueprint file, which begins with a header and goes on with a compressed body. */
	struct FPackedFile
	{
		// The header is kept as the raw bytes of the file, while the body is held uncompressed.
		TArray64<uint8> Header, Body;
		int32 SaveVersion;
		/** Blueprints store the length of their body in 32 bits. */
		bool bIsBlueprint;

		// Reading the header moves the reader to its end, and that position divides the file: with
		// a header of 100 bytes in a file of 1000, the other 900 are the compressed body.
		explicit FPackedFile(const FString& Path)
			: bIsBlueprint(Path.EndsWith(TEXT(".sbp")))
		{
			TArray64<uint8> Bytes;
			EXPECT_TRUE(FFileHelper::LoadFileToArray(Bytes, *Path));
			FKRMemoryReader64 Reader(Bytes);
			FSaveHeader SaveHeader;
			FBlueprintHeader BlueprintHeader;
			EXPECT_TRUE(
				bIsBlueprint ? AKRBlueprintSubsystem::SerializeBlueprintHeader(Reader, BlueprintHeader) : UKRSaveSession::SerializeHeader(Reader, SaveHeader));
			SaveVersion = bIsBlueprint ? BlueprintHeader.SaveVersion : SaveHeader.SaveVersion;
			Header.Append(Bytes.GetData(), Reader.Tell());
			const TArray64<uint8> Compressed(Bytes.GetData() + Reader.Tell(), Bytes.Num() - Reader.Tell());
			// A blueprint is unpacked as if its version were the last one before LongCounts,
			// whatever its header says, because the length of its body has 32 bits.
			EXPECT_TRUE(UncompressSaveBody(Compressed, bIsBlueprint ? FSaveCustomVersion::LongCounts - 1 : SaveVersion, Body));
		}

		// Writes the unchanged header and then the new body, packed the way the file's kind
		// requires, so that only the body differs from a file the game wrote.
		void WriteAltered(const FString& Path, const TArray64<uint8>& NewBody) const
		{
			TArray64<uint8> Bytes = Header;
			if (bIsBlueprint)
			{
				// Serializing a TArray writes a 32-bit count before its bytes, which is the form a
				// blueprint needs; a TArray64 would write a longer count.
				TArray<uint8> ShortBody(NewBody), Compressed;
				FArchiveSaveCompressedProxy Writer(Compressed, NAME_Zlib);
				Writer << ShortBody;
				// The proxy holds data back in a buffer, so without the flush the end of the body
				// would be missing from Compressed.
				Writer.Flush();
				Bytes.Append(TArray64<uint8>(Compressed));
			}
			else
			{
				TArray64<uint8> Compressed;
				CompressSaveBody(NewBody, Compressed);
				Bytes.Append(Compressed);
			}
			EXPECT_TRUE(FFileHelper::SaveArrayToFile(Bytes, *Path));
		}
	};
}

/** Loads a save of the sample factory that the first version has written, with the player Ada in it. Every later version must load it. */
class SavedFactory : public FSampleFactoryFixture
{
public:
	// Creatures are spawned here too, and the test of the old save expects Ada within 100 units of
	// it.
	static inline const FVector AdasPlace{ -3000.0, -2000.0, 100.0 };
	const FString OldSave = FPaths::ProjectDir() + TEXT("Tests/Whole/Sample/Factory.sav");
	static FString GetPath(const TCHAR* Name) { return UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/") + Name + TEXT(".sav"); }

	/**
	 * Saves the sample factory with what it lacks: a power switch with a lamp at each mast, a creature of each kind, and Ada with all equipment that there is.
	 * Returns the path of the save.
	 */
	FString SaveInhabitedFactory()
	{
		FTestWorld& World = OpenFactory();
		// Loads the content that the factory itself does not use, so that its classes can be
		// listed below.
		FContentFiles::Get().LoadAll(TEXT("/Game/"));
		const TArray<UClass*> Switches = GetContentClasses(AKRBuildableCircuitSwitch::StaticClass());
		int32 NumSwitches = 0;
		for (const AKRBuildablePowerPole* const Mast : TActorRange<AKRBuildablePowerPole>(World))
		{
			const FVector Place = Mast->GetActorLocation() + FVector(0.0, 300.0, 0.0);
			// The index wraps around, so the masts take the switch classes in turn: with two
			// classes they get 0, 1, 0, 1.
			auto* const Switch = SpawnBuilding<AKRBuildableCircuitSwitch>(World, Switches[NumSwitches++ % Switches.Num()], FTransform(Place));
			// The lamp is wired to the mast only through the switch.
			Wire(GetSocket(Mast), Switch->GetConnection0());
			Wire(Switch->GetConnection1(), GetSocket(SpawnBuilding(World, TEXT("Power/Build_YardLamp"), Place + FVector(0.0, 300.0, 0.0))));
			Switch->SetSwitchOn(true);
		}
		for (UClass* const Creature : GetContentClasses(AKRCreature::StaticClass()))
		{
			World->SpawnActor<AKRCreature>(Creature, FTransform(AdasPlace));
		}
		const APlayerController* const Controller = World.Join(TEXT("?Name=Ada"));
		Tick();
		AKRCharacterPlayer* const Ada = CastChecked<AKRCharacterPlayer>(Controller->GetPawn());
		for (UClass* const Gear : GetContentClasses(UKREquipmentDescriptor::StaticClass()))
		{
			// Equipment that does not go into a slot is put into the inventory, so that the save
			// has it either way.
			if (!FHandsFixture::Slot(Ada, FInventoryStack(1, Gear)))
			{
				Ada->GetInventory()->AddStack(FInventoryStack(1, Gear));
			}
		}
		Advance(30.0, 0.1f);
		Save(World);
		CloseWorld(World);
		return GetPath(TEXT("Restart"));
	}

	/**
	 * Calls the function with the seed of each round, and fails when it takes long or needs much memory. When the process dies in a round, its last altered file
	 * stays in its folder for saves.
	 */
	template<class TFunction> void RunRounds(int32 ShortForm, TFunction Run)
	{
		const FRounds Rounds(ShortForm);
		// The peak of a process never falls, so the limit below applies to all rounds so far
		// together, not to each by itself.
		const int64 MegabytesBefore = GetPeakMegabytes();
		// The loop ends at the first failure, which leaves the altered file of that round in
		// place.
		for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
		{
			SCOPED_TRACE(Round);
			const std::clock_t Start = std::clock(); // the time of the processor, which a busy machine does not lengthen
			Run(SeedOf(Round + 1));
			// The time adds up over all threads of the process: four busy threads use 4 s of it in
			// one second.
			EXPECT_LT((std::clock() - Start) / CLOCKS_PER_SEC, 120);
			EXPECT_LT(GetPeakMegabytes() - MegabytesBefore, 2000);
		}
	}

private:
	static int64 GetPeakMegabytes()
	{
		rusage Usage;
		getrusage(RUSAGE_SELF, &Usage);
		// Linux reports this value in kilobytes, so 2097152 becomes 2048 megabytes.
		return Usage.ru_maxrss / 1024;
	}
};

TEST_F(SavedFactory, OfTheFirstVersionLoadsWithoutAWarningAndGoesOn)
{
	const FLogLines Log;
	// The game loads and saves in its own folder, so the test works on a copy and the stored file
	// stays as it is.
	ASSERT_EQ(IFileManager::Get().Copy(*GetPath(TEXT("Old")), *OldSave), COPY_OK);
	FTestWorld& World = Open(TEXT("?loadgame=Old"));
	const APlayerController* const Ada = World.Join(TEXT("?Name=Ada"));
	ASSERT_TRUE(Ada);
	Tick();
	ASSERT_TRUE(Ada->GetPawn());
	// The height is ignored, since a pawn may settle on the ground after it appears.
	EXPECT_LT(FVector::Dist2D(Ada->GetPawn()->GetActorLocation(), AdasPlace), 100.0);
	EXPECT_EQ(CastChecked<AKRCharacterPlayer>(Ada->GetPawn())->GetInventory()->GetNumItems(LoadContentClass(TEXT("Items/Desc_Clay"))), 12);

	// These numbers describe this one stored file and are counted before the factory plays on.
	// Another file would need other numbers.
	EXPECT_EQ(CountActors<AKRBuildable>(World), 220);
	EXPECT_EQ(CountActors<AKRBuildableManufacturer>(World), 10);
	EXPECT_EQ(CountActors<AKRBuildableConveyorBase>(World), 51);
	EXPECT_EQ(CountActors<AKRTrain>(World), 2);
	EXPECT_EQ(CountActors<AKRWheeledVehicle>(World), 1);
	EXPECT_EQ(CountActors<AKRDroneVehicle>(World), 1);

	Ledger.Open(World);
	Advance(60.0, 0.1f);
	EXPECT_GT(Ledger.GetAccounts().Ground.FindRef(TEXT("Tin Plate")), 0);
	EXPECT_TRUE(Ledger.Balances(World));
	EXPECT_EQ(GetWarnings(Log), FString());
}

TEST_F(SavedFactory, WithAnyAlteredBodyNeitherStopsNorSwellsTheServer)
{
	const FLogLines Quiet;
	const FPackedFile File(SaveInhabitedFactory());
	const FBodyAlterer Alterer(File.Body, File.SaveVersion, File.bIsBlueprint);
	int32 NumLoaded = 0;
	RunRounds(5,
		[&](int32 Seed)
		{
			// Each body is altered from the original and not from the last one, so a seed gives
			// the same file whichever rounds ran before.
			File.WriteAltered(GetPath(TEXT("Altered")), Alterer.Alter(Seed, 11));
			FTestWorld& World = Open(TEXT("?loadgame=Altered"));
			// A round counts only if buildings were loaded. A single body may be refused, but the
			// check at the end fails if all were.
			NumLoaded += CountActors<AKRBuildable>(World) > 0;
			FTestWorld& Client = OpenClient(World, TEXT("?Name=Ada"));
			Advance(2.0, 0.1f);
			CloseWorld(Client);
			// What was loaded from the altered body must also survive being saved and loaded
			// again.
			FTestWorld& Restarted = Restart(World);
			Advance(1.0, 0.1f);
			CloseWorld(Restarted);
			// Frees the objects of the closed worlds, which would otherwise add to the peak that
			// RunRounds measures.
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		});
	EXPECT_GT(NumLoaded, 0) << "Every body was refused as a whole";
}

TEST_F(SavedFactory, WithWrongNumbersOfSlotsNeitherStopsNorSwellsTheServer)
{
	const FLogLines Quiet;
	ASSERT_EQ(IFileManager::Get().Copy(*GetPath(TEXT("Old")), *OldSave), COPY_OK);
	const struct
	{
		// NumSaved becomes the length of the saved array of stacks, and NumAdded the stored
		// difference in size. The pairs cover an empty array with a negative difference, a sum of
		// zero, and a sum beyond 32 bits.
		int32 NumSaved, NumAdded;
	} Cases[] = { { 0, -1000 }, { 1, -1 }, { 1000, MAX_int32 } };
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.NumSaved);
		FTestWorld& World = Open(TEXT("?loadgame=Old"));
		for (TObjectIterator<UKRInventoryComponent> It; It; ++It)
		{
			// The iterator finds inventories of every world and also class defaults, which must
			// keep their values.
			if (It->GetWorld() == World.Get())
			{
				ValueOf<TArray<FInventoryStack>>(*It, TEXT("mInventoryStacks")).SetNum(Case.NumSaved);
				ValueOf<int32>(*It, TEXT("mAdjustedSizeDiff")) = Case.NumAdded;
			}
		}
		FTestWorld& Restarted = Restart(World);
		FTestWorld& Client = OpenClient(Restarted, TEXT("?Name=Ada"));
		Advance(30.0, 0.1f);
		EXPECT_TRUE(Client.GetPlayer() && Client.GetPlayer()->GetPawn());
		CloseWorld(Client);
		CloseWorld(Restarted);
	}
}

/** Returns the path of each class and object of the content that a save names, but for those of the map. */
static std::vector<std::string> FindContentPaths(std::string_view Body)
{
	// The set drops repeated paths and sorts the rest, so that an index computed from a seed
	// always means the same class.
	std::set<std::string> Paths;
	for (size_t At = Body.find("/Game/"); At != Body.npos; At = Body.find("/Game/", At + 1))
	{
		// A path ends at its zero byte. If there is none, substr stops at the end of the body.
		const std::string_view Path = Body.substr(At, Body.find('\0', At) - At);
		// A dot separates the package from the object, and a colon marks an object inside another.
		// Thus /Game/A/B.B_C is kept, while /Game/A/B alone and /Game/A/B.B:C are not.
		if (Path.find('.') != Path.npos && Path.find(':') == Path.npos && !Path.starts_with("/Game/Maps/"))
		{
			Paths.insert(std::string(Path));
		}
	}
	return std::vector<std::string>(Paths.begin(), Paths.end());
}

/** Counts the buildings of a world that are not of the class with this path. */
static int32 CountOtherBuildings(UWorld* World, const std::string& Path)
{
	int32 Num = 0;
	for (const AKRBuildable* const Building : TActorRange<AKRBuildable>(World))
	{
		Num += Building->GetClass()->GetPathName() != FString(Path.c_str());
	}
	return Num;
}

TEST_F(SavedFactory, LosesNoOtherBuildingWhenAClassHasLeftTheContent)
{
	const FLogLines Quiet;
	const FPackedFile File(OldSave);
	const std::string Body(reinterpret_cast<const char*>(File.Body.GetData()), File.Body.Num());
	const std::vector<std::string> Paths = FindContentPaths(Body);
	ASSERT_GT(Paths.size(), 100u);
	ASSERT_EQ(IFileManager::Get().Copy(*GetPath(TEXT("Old")), *OldSave), COPY_OK);
	// This world stays open through the rounds, so that the number to expect can be counted for
	// whichever class is lost.
	FTestWorld& Original = Open(TEXT("?loadgame=Old"));

	RunRounds(3,
		[&](int32 Seed)
		{
			// The factor spreads neighbouring seeds over the sorted list: seeds 1, 2 and 3 choose
			// 31, 62 and 93 if there are 100 paths. The unsigned type keeps the index from being
			// negative.
			const std::string& Lost = Paths[uint32(Seed) * 31 % Paths.size()];
			SCOPED_TRACE(Lost);
			std::string NewBody = Body;
			// The zero byte is part of the search, so a longer path that merely begins with the
			// lost one is not changed.
			for (size_t At = NewBody.find(Lost + '\0'); At != NewBody.npos; At = NewBody.find(Lost + '\0', At + 1))
			{
				// One character is exchanged for another, so the length of the string and all
				// offsets in the body stay valid.
				NewBody[At + Lost.size() - 1] = '_'; // No class has this name.
			}
			File.WriteAltered(GetPath(TEXT("Older")), TArray64<uint8>(reinterpret_cast<const uint8*>(NewBody.data()), int64(NewBody.size())));

			FTestWorld& World = Open(TEXT("?loadgame=Older"));
			const int32 NumExpected = CountOtherBuildings(Original, Lost);
			EXPECT_EQ(CountOtherBuildings(World, Lost), NumExpected);
			FTestWorld& Client = OpenClient(World, TEXT("?Name=Ada"));
			EXPECT_TRUE(Client.GetPlayer() && Client.GetPlayer()->GetPawn());
			Advance(5.0, 0.1f);
			CloseWorld(Client);
			FTestWorld& Restarted = Restart(World);
			EXPECT_EQ(CountOtherBuildings(Restarted, Lost), NumExpected);
			CloseWorld(Restarted);
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		});
}

TEST_F(SavedFactory, BlueprintsWithAnyAlteredBodyNeitherStopNorSwellTheServer)
{
	const FLogLines Quiet;
	FTestWorld& World = OpenTinworks();
	Advance(30.0, 0.1f);
	AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(World.Get());
	TArray<AKRBuildable*> Originals;
	for (AKRBuildable* const Building : TActorRange<AKRBuildable>(World.Get()))
	{
		Originals.Add(Building);
	}
	FBlueprintRecord Record;
	Record.BlueprintName = TEXT("Tinworks");
	FBlueprintHeader Header;
	ASSERT_TRUE(Blueprints.WriteBlueprintToArchive(Record, FTransform::Identity, Originals, FIntVector(8), Header));
	UKRBlueprintDescriptor* const Descriptor = Blueprints.CreateBlueprintDescriptor(Record, Header, true);
	Tick();

	const FString Path = Blueprints.GetSessionBlueprintPath() / TEXT("Tinworks.sbp");
	// The path ends in .sbp, so the file is read and later written as a blueprint.
	const FPackedFile File(Path);
	const FBodyAlterer Alterer(File.Body, File.SaveVersion, File.bIsBlueprint);
	int32 NumPlaced = 0, NumBodies = 0;
	RunRounds(20,
		[&](int32 Seed)
		{
			++NumBodies;
			// Overwrites the very file that belongs to the descriptor, so the next loading meets
			// the altered body.
			File.WriteAltered(Path, Alterer.Alter(Seed, 2)); // With more changes, most blueprints would be refused as a whole.
			for (const bool bIsPreview : { true, false })
			{
				TArray<AKRBuildable*> Copies;
				// The copies are placed 20000 units up, clear of the tinworks they were taken
				// from.
				Blueprints.LoadStoredBlueprint(Descriptor, FTransform(FVector(0.0, 0.0, 20000.0)), Copies, bIsPreview);
				NumPlaced += Copies.Num();
				// A copy may be destroyed while time passes. The weak pointers notice this, where
				// the plain ones in Copies would dangle.
				const TArray<TWeakObjectPtr<AKRBuildable>> Placed(Copies);
				Advance(0.5, 0.1f);
				for (const TWeakObjectPtr<AKRBuildable>& Copy : Placed)
				{
					if (Copy.IsValid())
					{
						// The copies are removed after each loading, so that they neither pile up
						// nor stand in the way of the next ones.
						Copy->Destroy();
					}
				}
			}
			Tick();
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		});
	// Fewer than 20 bodies are too few to draw a conclusion from, so a short run may end without
	// any building placed.
	EXPECT_TRUE(NumPlaced > 0 || NumBodies < 20) << "Every body was refused as a whole, which only half of them should be";
}
