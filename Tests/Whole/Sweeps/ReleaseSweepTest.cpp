/*
 * Checks that a save made with the full content still loads after classes are deleted, renamed,
 * made smaller or stripped of components. Outside the altered project, a test plays and saves with
 * PlayBefore, edits the content files of an FAlteredProject, and has PlayAfter start the same test
 * in a second process. There IsPlayed is true and LoadAndPlayOn does the load. The processes share
 * only files in the project's folder: Before.sav goes in and Facts.txt comes back. The verdict
 * comes from comparing the two sets of facts, so both must be described at the same point after a
 * load.
 */
#include "AlteredProject.h"
#include "Buildables/KRBuildableStorage.h"
#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "FindActor.h"
#include "HAL/FileManager.h"
#include "Inventory/KRInventoryComponent.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "SampleFactory.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "SweepFixture.h"
#include "WorldFacts.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <sstream>

namespace
{
	/** Adds how many items of each kind are in the inventories of each class. */
	void AddItems(UWorld* World, FFacts& OutFacts)
	{
		// Sums over all stacks and all actors of a class, so the facts do not depend on how items
		// are split: stacks of 100 and 50 in one inventory give the same "150 ..." as a single
		// stack.
		std::map<std::string, int32> Items;
		for (const AActor* const Actor : TActorRange<AActor>(World))
		{
			for (const UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(Actor))
			{
				TArray<FInventoryStack> Stacks;
				Inventory->GetInventoryStacks(Stacks);
				for (const FInventoryStack& Stack : Stacks)
				{
					Items[TCHAR_TO_UTF8(*(Stack.Item.ItemClass->GetName() + TEXT(" in ") + Actor->GetClass()->GetName()))] += Stack.NumItems;
				}
			}
		}
		for (const auto& [Name, Num] : Items)
		{
			OutFacts.insert(std::to_string(Num) + " " + Name);
		}
	}

	/** Removes the sections of components whose class has this word in its name. */
	void RemoveComponents(const std::filesystem::path& File, const std::string& Word)
	{
		std::string Text = FAlteredProject::Read(File);
		for (size_t Start = Text.find("[Component"); Start != Text.npos; Start = Text.find("[Component", Start))
		{
			// One past the line break before the next section. In the last section find gives
			// npos, so min picks the last character and End becomes the size of the text. For
			// "[Component A]\nx=1\n[Class B]" the break is at 17 and End is 18, which leaves
			// "[Class B]" after the erase.
			const size_t End = std::min(Text.find("\n[", Start), Text.size() - 1) + 1;
			// Only the header up to the bracket is searched, so the word in a property of the
			// section does not remove it.
			const bool bIsMeant = Text.substr(Start, Text.find(']', Start) - Start).find(Word) != Text.npos;
			Text.erase(Start, bIsMeant ? End - Start : 0);
			// After an erase the next section already begins at Start. Otherwise the search must
			// move on to End, or it would find the same section forever.
			Start = bIsMeant ? Start : End;
		}
		FAlteredProject::Write(File, Text);
	}
}

/**
 * Loads a save after a release has changed the content. In the save stand the sample factory and one building of each class, and Ada carries items. Each test
 * runs twice: see FAlteredProject.
 */
class ReleaseSweep : public FSweepFixture
{
public:
	static FString GetSavePath(const TCHAR* Name) { return UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/") + Name + TEXT(".sav"); }

	/** Plays the session that is saved, and returns what is in it after a load with the same content. */
	FFacts PlayBefore()
	{
		FTestWorld& Server = Open(TEXT("?SampleFactory"));
		Tick();
		const FVector Site = FindActor<ASampleFactory>(Server)->GetActorLocation() + FVector(0.0, 0.0, 10.0);
		for (int32 Index = 0; Index < BuildingClasses.Num(); ++Index)
		{
			if (!StandsOnResource(BuildingClasses[Index]))
			{
				// Rows of ten, 1500 apart: index 23 stands at X 4500 and Y 3000 from the site. A
				// class that is skipped leaves its place empty.
				Build(Server, BuildingClasses[Index], Site + FVector(Index % 10 * 1500.0, Index / 10 * 1500.0, 5000.0));
			}
		}
		for (const AKRBuildableStorage* const Storage : TActorRange<AKRBuildableStorage>(Server.Get()))
		{
			UKRInventoryComponent* const Inventory = Storage->GetStorageInventory();
			// The last slot is the first to go when an inventory shrinks, so these seven items
			// show whether a load keeps what no longer has a slot.
			Inventory->AddStackToIndex(Inventory->GetSizeLinear() - 1, FInventoryStack(7, LoadContentClass(TEXT("Items/Desc_Clay"))));
		}
		FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
		// The pawn is there only once the client has joined. The bag is filled in the server's
		// world, since that is the one saved.
		UKRInventoryComponent* const Bag = CastChecked<AKRCharacterPlayer>(Server->GetFirstPlayerController()->GetPawn())->GetInventory();
		for (const TCHAR* const Item : { TEXT("Items/Desc_TinOre"), TEXT("Items/Desc_Clay"), TEXT("Items/Desc_TinPlate"), TEXT("Machines/Desc_TinCan") })
		{
			Bag->AddStack(FInventoryStack(150, LoadContentClass(Item)));
		}
		Advance(60.0, 0.1f);
		// Ada leaves and the server runs on before the save, so the save is made without her
		// client.
		CloseWorld(Client);
		Advance(1.0);
		EXPECT_TRUE(UKRSaveSession::Get(Server)->SaveAndWait(TEXT("Before")));
		CloseWorld(Server);

		// The facts come from a reload and not from the played world. Whatever saving and loading
		// change by themselves is then on both sides, and a difference can only come from the
		// altered content.
		FTestWorld& Loaded = Open(TEXT("?loadgame=Before"));
		const FFacts Facts = Describe(Loaded);
		CloseWorld(Loaded);
		return Facts;
	}

	/** Lets the other process load the save with the altered content, and returns what it has found. */
	FFacts PlayAfter(const FAlteredProject& Project)
	{
		// Copy takes the destination first. PlayBefore must have run, since it writes the save
		// that is handed over here.
		EXPECT_EQ(IFileManager::Get().Copy(UTF8_TO_TCHAR((Project.GetFolder() / "Before.sav").c_str()), *GetSavePath(TEXT("Before"))), COPY_OK);
		EXPECT_EQ(Project.Play(), "");
		FFacts Facts;
		std::istringstream Text(FAlteredProject::Read(Project.GetFolder() / "Facts.txt"));
		// One fact per line, as LoadAndPlayOn writes them, so a fact must not contain a line
		// break.
		for (std::string Line; std::getline(Text, Line);)
		{
			Facts.insert(Line);
		}
		return Facts;
	}

	/** In the other process: loads the save, and plays on for a while. */
	FTestWorld& LoadAndPlayOn()
	{
		EXPECT_EQ(IFileManager::Get().Copy(*GetSavePath(TEXT("Before")), *(FPaths::ProjectDir() / TEXT("Before.sav"))), COPY_OK);
		FTestWorld& World = Open(TEXT("?loadgame=Before"));
		std::string Text;
		// Described before Ada joins and time passes, as in PlayBefore. Later, production or her
		// arrival could change the counts.
		for (const std::string& Fact : Describe(World))
		{
			Text += Fact + "\n";
		}
		// The name is relative, while PlayAfter reads the file from the project's folder, so this
		// process has to run in that folder.
		FAlteredProject::Write("Facts.txt", Text);
		OpenClient(World, TEXT("?Name=Ada"));
		Advance(10.0, 0.1f);
		// Saved under another name, so that "Before" stays as it was for the checks and loads that
		// follow.
		EXPECT_TRUE(UKRSaveSession::Get(World)->SaveAndWait(TEXT("After")));
		return World;
	}

	static bool IsMarked() { return FKRSavePlatform::IsMarkedAsDamaged(GetSavePath(TEXT("Before"))); }

private:
	static FFacts Describe(UWorld* World)
	{
		FFacts Facts = CollectFacts(World);
		AddItems(World, Facts);
		return Facts;
	}
};

TEST_F(ReleaseSweep, LosesOnlyWhatHasLeftTheContentAndKeepsItsSave)
{
	static const char* const Gone[] = { "Machines/Build_Smelter", "Architecture/Recipe_Slab", "Machines/Desc_TinCan", "WheeledVehicles/Vehicle_Dray",
		"Signs/Layout_Notice", "Research/Tree_Relics" };
	if (FAlteredProject::IsPlayed())
	{
		// Must exist before the load, whose messages are searched below.
		const FLogLines Log;
		FTestWorld* World = &LoadAndPlayOn();
		for (const TCHAR* const Name : { TEXT("Build_Smelter_C"), TEXT("Recipe_Slab_C"), TEXT("Desc_TinCan_C"), TEXT("Vehicle_Dray_C") })
		{
			const bool bIsNamed = Log.Get().ContainsByPredicate(
				[Name](const FLogLines::FLine& Line) { return Line.Text.StartsWith(TEXT("The content no longer has")) && Line.Text.Contains(Name); });
			EXPECT_TRUE(bIsNamed) << TCHAR_TO_UTF8(Name);
		}
		// By the second load, the engine has given up looking for these classes.
		for (int32 Load = 1; Load <= 2; ++Load)
		{
			// The first round checks the world from LoadAndPlayOn, the second the one opened at
			// the end of the first. Saving over the marked save has to fail both times, though
			// saving as "After" has worked.
			EXPECT_TRUE(IsMarked()) << "after load " << Load;
			EXPECT_FALSE(UKRSaveSession::Get(*World)->SaveAndWait(TEXT("Before")));
			CloseWorld(*World);
			World = &Open(TEXT("?loadgame=Before"));
		}
		return;
	}
	const FFacts Before = PlayBefore();
	const FAlteredProject Project;
	for (const char* const Package : Gone)
	{
		EXPECT_TRUE(std::filesystem::remove(Project.GetContentFile(Package))) << Package;
	}
	const FFacts After = PlayAfter(Project);
	FFacts Lost = Without(Before, After);
	// Takes out the lost facts that name a deleted class, with the folder cut off:
	// "Machines/Desc_TinCan" is looked for as "Desc_TinCan". At least one must be found, or the
	// deletion had no effect on the save and the test would prove nothing.
	EXPECT_GT(
		std::erase_if(Lost, [](const std::string& Fact)
			{ return std::ranges::any_of(Gone, [&](const std::string& Package) { return Fact.find(Package.substr(Package.find('/') + 1)) != Fact.npos; }); }),
		0u);
	EXPECT_THAT(Lost, testing::IsEmpty());
	// A count is part of its fact, so a remaining item whose number has changed would turn up here
	// as a new fact.
	EXPECT_THAT(Without(After, Before), testing::IsEmpty());
}

TEST_F(ReleaseSweep, KeepsEverythingThatARedirectFindsUnderItsNewName)
{
	if (FAlteredProject::IsPlayed())
	{
		const FLogLines Log;
		LoadAndPlayOn();
		EXPECT_FALSE(IsMarked());
		EXPECT_EQ(DescribeWarnings(Log), FString());
		return;
	}
	const FFacts Before = PlayBefore();
	const FAlteredProject Project;
	// The leading line break keeps the section header on a line of its own, even if the config
	// file does not end with one.
	std::string Redirects = "\n[CoreRedirects]\n";
	FAlteredProject::FReplacements NewNames;
	for (const std::string Folder : { "Architecture", "Conveyors", "Items", "Machines", "Power", "WheeledVehicles" })
	{
		for (const auto& Entry : std::filesystem::directory_iterator(Project.GetFolder() / "Content" / Folder))
		{
			const std::string Name = Entry.path().stem().string();
			// For Desc_Clay in Items this gives "/Game/Items/Desc_Clay.Desc_Clay_C" and
			// "/Game/Items/NewDesc_Clay.NewDesc_Clay_C".
			const std::string Path = "/Game/" + Folder + "/" + Name + "." + Name + "_C", NewPath = "/Game/" + Folder + "/New" + Name + ".New" + Name + "_C";
			if (FAlteredProject::Read(Entry.path()).find("[Class ") != std::string::npos)
			{
				// Only collected here. Renaming during the iteration could make the iterator
				// return the renamed files too.
				NewNames.emplace_back(Path, NewPath);
				Redirects += "+ClassRedirects=(OldName=\"" + Path + "\",NewName=\"" + NewPath + "\")\n";
			}
		}
	}
	Project.ReplaceEverywhere(NewNames);
	for (const auto& [Path, NewPath] : NewNames)
	{
		// "/Game/Items/Desc_Clay.Desc_Clay_C" has its dot at 21, so 15 characters from 6 on give
		// "Items/Desc_Clay".
		const auto GetFile = [&](const std::string& Each) { return Project.GetContentFile(Each.substr(6, Each.find('.') - 6)); }; // without "/Game/"
		std::filesystem::rename(GetFile(Path), GetFile(NewPath));
	}
	const std::filesystem::path Config = Project.GetFolder() / "Config/DefaultEngine.ini";
	FAlteredProject::Write(Config, FAlteredProject::Read(Config) + Redirects);

	FFacts After;
	for (std::string Fact : PlayAfter(Project))
	{
		// Takes the prefix off again wherever it stands in the fact. Before is not treated this
		// way, so no original name may contain "New".
		for (size_t At = Fact.find("New"); At != Fact.npos; At = Fact.find("New"))
		{
			Fact.erase(At, 3);
		}
		After.insert(Fact);
	}
	EXPECT_EQ(After, Before);
}

TEST_F(ReleaseSweep, KeepsAllItemsWhenStacksAndInventoriesAreMadeSmaller)
{
	if (FAlteredProject::IsPlayed())
	{
		LoadAndPlayOn();
		EXPECT_FALSE(IsMarked());
		return;
	}
	const FFacts Before = PlayBefore();
	const FAlteredProject Project;
	// Before and After can be compared whole, because AddItems counts items and not stacks.
	Project.ReplaceEverywhere({ { "mStackSize=SS_BIG", "mStackSize=SS_ONE" }, { "mStackSize=SS_MEDIUM", "mStackSize=SS_ONE" } });
	Project.AddToClass("Machines/Build_Granary", "mInventorySizeX=1\nmInventorySizeY=1");
	// Ada carries four kinds of items, more than two slots can hold, and still none may be lost.
	Project.AddToClass("Character/Char_Player", "mBaseInventorySlots=2");
	Project.AddToClass("WheeledVehicles/Vehicle_Dray", "mInventorySize=1");
	EXPECT_EQ(PlayAfter(Project), Before);
}

TEST_F(ReleaseSweep, KeepsAllBuildingsWhenTheirConnectionsAreGone)
{
	if (FAlteredProject::IsPlayed())
	{
		const FLogLines Quiet;
		LoadAndPlayOn();
		return;
	}
	const auto GetBuildings = [](const FFacts& Facts)
	{
		FFacts Buildings;
		for (const std::string& Fact : Facts)
		{
			if (Fact.starts_with("Build_"))
			{
				// Drops what a building makes, which may change without connections. A fact
				// without ", makes" is kept whole, as find then gives npos. Item facts begin with
				// a number and are left out by the check above.
				Buildings.insert(Fact.substr(0, Fact.find(", makes")));
			}
		}
		return Buildings;
	};
	const FFacts Before = PlayBefore();
	const FAlteredProject Project;
	for (const auto& Entry : std::filesystem::recursive_directory_iterator(Project.GetFolder() / "Content"))
	{
		if (Entry.is_regular_file())
		{
			RemoveComponents(Entry.path(), "Connection");
		}
	}
	EXPECT_EQ(GetBuildings(PlayAfter(Project)), GetBuildings(Before));
}
