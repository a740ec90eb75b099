/*
 * Writes small content files into a temporary folder, loads them through the engine's usual ways
 * and checks the classes, actors, assets and tables that come of them, along with the messages for
 * mistakes. The folder is mounted under a root of its own in each test, so paths such as
 * /Classes/Ore.Ore_C lead to its files. The log helper hears only what is said while it exists, so
 * it has to be made before the loading. The last test checks curves by numbers and needs no files.
 */
#include "ContentKinds.h"

#include "AssetRegistry/AssetRegistryModule.h"
#include "Components/SceneComponent.h"
#include "Containers/StringConv.h"
#include "Curves/CurveFloat.h"
#include "Curves/CurveLinearColor.h"
#include "Engine/AssetManager.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "HAL/FileManager.h"
#include "Misc/FileHelper.h"
#include "Misc/OutputDevice.h"
#include "CoreGlobals.h"
#include "Misc/OutputDeviceRedirector.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "UObject/ContentClass.h"
#include "UObject/ContentFiles.h"
#include "UObject/Package.h"

#include <gtest/gtest.h>

namespace
{
	// Turns engine strings into ones that the messages of the tests can print.
	std::string Say(const FString& Text) { return TCHAR_TO_UTF8(*Text); }

	/** A folder of content files that lives as long as the test. */
	class FContentFolder
	{
	public:
		// The folder gets a fresh temporary name. The root is chosen by the test and has to differ
		// from the other mounted ones.
		explicit FContentFolder(const TCHAR* InRoot)
			: Root(InRoot)
			, Folder(FPaths::ConvertRelativePathToFull(FPaths::CreateTempFilename(*FPaths::ProjectIntermediateDir(), TEXT("Content"), TEXT(""))))
		{
			FPackageName::RegisterMountPoint(Root, Folder);
		}

		~FContentFolder()
		{
			// First the root goes, so that no path leads here any more, then the files, and at
			// last the objects loaded from them.
			FPackageName::UnRegisterMountPoint(Root, Folder);
			IFileManager::Get().DeleteDirectory(*Folder, false, true);
			CollectGarbage(RF_NoFlags); // another test may bring files of the same names
		}

		void Write(const TCHAR* Name, const TCHAR* Text) const { EXPECT_TRUE(FFileHelper::SaveStringToFile(Text, *(Folder / Name + TEXT(".txt")))); }

	private:
		FString Root;
		FString Folder;
	};

	/** What content says while it is loaded. */
	struct FContentLog : public FOutputDevice
	{
		TArray<FString> Lines;

		FContentLog() { GLog->AddOutputDevice(this); }
		~FContentLog() override { GLog->RemoveOutputDevice(this); }
		void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override
		{
			if (Category == TEXT("LogContent"))
			{
				// Without the folder
				const FString Line(V);
				// A line without ".txt" gives -1, which Max turns into 0, so File is empty and the
				// whole line is kept.
				const FString File = Line.Left(FMath::Max(Line.Find(TEXT(".txt")), 0));
				// For "/tmp/Content1/Broken.txt(3)" File has 20 characters and its last part 6, so
				// the line is cut from 14 on and begins with "Broken.txt(3)".
				Lines.Add(Line.Mid(File.Len() - FPaths::GetCleanFilename(File).Len()));
			}
		}
	};
}

TEST(Content, ClassGetsValuesPartsAndEvents)
{
	const FContentFolder Folder(TEXT("/Classes/"));
	Folder.Write(TEXT("Ore"), TEXT(R"(
; the raw material
[Class /Script/TestContent.ContentItem Implements=/Script/TestContent.ContentMarker]
DisplayName=NSLOCTEXT("Items", "Ore", "Iron Ore")
StackSize=50
+Labels=Raw
Tag=Item.Ore
+Unlocks=/Script/TestContent.ContentUnlock(Items=(/Classes/Ingot.Ingot_C,/Classes/Ore.Ore_C))
[Event GetPoints Function=/Script/TestContent.ContentBodies:TenPoints]
)"));
	// Both files name each other, and the child is named by its parent.
	Folder.Write(TEXT("Ingot"), TEXT(R"(
[Class /Classes/Ore.Ore_C]
StackSize=\
  200
!Labels
MadeFrom=/Classes/Ore.Ore_C
)"));

	// The child is asked for first, so its parent has to be loaded on the way, although the
	// parent's unlock names the child again.
	UClass* const Ingot = LoadClass<UContentItem>(nullptr, TEXT("/Classes/Ingot.Ingot_C"));
	UClass* const Ore = LoadClass<UContentItem>(nullptr, TEXT("/Classes/Ore.Ore_C"));
	ASSERT_TRUE(Ingot && Ore);
	EXPECT_EQ(Ingot->GetSuperClass(), Ore);
	EXPECT_TRUE(Ingot->ImplementsInterface(UContentMarker::StaticClass()));

	const UContentItem* const OreDefaults = GetDefault<UContentItem>(Ore);
	EXPECT_EQ(OreDefaults->DisplayName.ToString(), TEXT("Iron Ore"));
	EXPECT_EQ(OreDefaults->StackSize, 50);
	// The + adds to the native list instead of replacing it.
	EXPECT_TRUE(OreDefaults->Labels == TArray<FName>({ TEXT("Native"), TEXT("Raw") }));
	EXPECT_EQ(OreDefaults->Tag.ToString(), TEXT("Item.Ore"));

	const UContentItem* const IngotDefaults = GetDefault<UContentItem>(Ingot);
	EXPECT_EQ(IngotDefaults->DisplayName.ToString(), TEXT("Iron Ore")); // from its parent
	// The value stands on the line after the backslash.
	EXPECT_EQ(IngotDefaults->StackSize, 200);
	// The ! empties the list that came from the parent.
	EXPECT_EQ(IngotDefaults->Labels.Num(), 0);
	EXPECT_EQ(IngotDefaults->MadeFrom, Ore);

	const UContentItem* const Item = NewObject<UContentItem>(GetTransientPackage(), Ingot);
	ASSERT_EQ(Item->Unlocks.Num(), 1);
	// The new item has an unlock of its own with the name of the one in the class default, not a
	// pointer to that one.
	EXPECT_EQ(Item->Unlocks[0]->GetOuter(), Item);
	EXPECT_NE(Item->Unlocks[0], OreDefaults->Unlocks[0]);
	EXPECT_EQ(Item->Unlocks[0]->GetFName(), OreDefaults->Unlocks[0]->GetFName());
	EXPECT_EQ(Item->Unlocks[0]->Items[0], Ingot);
	// The child inherits the event bound in Ore, but it counts with its own stack size: 200 * 3 =
	// 600. The native class still gives the bare factor.
	EXPECT_EQ(Item->GetPoints(3), 600);
	EXPECT_EQ(NewObject<UContentItem>()->GetPoints(3), 3);
	// Loading content must leave the defaults of the native class alone.
	EXPECT_EQ(UContentItem::StaticClass()->GetDefaultObject<UContentItem>()->StackSize, 100);
}

TEST(Content, ActorsGetTheirParts)
{
	const FContentFolder Folder(TEXT("/Parts/"));
	Folder.Write(TEXT("Crane"), TEXT(R"([Class /Script/Engine.Actor]
[Component Base Class=/Script/Engine.SceneComponent]
[Component Arm Class=/Script/Engine.SceneComponent Parent=Base]
RelativeLocation=(X=1,Y=2,Z=3)
)"));
	// No Class= here: the heading changes the inherited component and sets only its scale, so
	// location and parent must come from Crane.
	Folder.Write(TEXT("BigCrane"), TEXT("[Class /Parts/Crane.Crane_C]\n[Component Arm]\nRelativeScale3D=(X=2,Y=2,Z=2)\n"));

	UWorld* const World = UWorld::CreateWorld(EWorldType::Game, false);
	// The child is spawned first, so that a change which leaked into the parent's component would
	// show in the second actor.
	const AActor* const Actors[] = { World->SpawnActor(LoadClass<AActor>(nullptr, TEXT("/Parts/BigCrane.BigCrane_C"))),
		World->SpawnActor(LoadClass<AActor>(nullptr, TEXT("/Parts/Crane.Crane_C"))) };
	for (const AActor* Actor : Actors)
	{
		ASSERT_TRUE(Actor);
		const USceneComponent* const Arm = FindObject<USceneComponent>(const_cast<AActor*>(Actor), TEXT("Arm"));
		ASSERT_TRUE(Arm);
		EXPECT_EQ(Actor->GetRootComponent()->GetName(), TEXT("Base"));
		EXPECT_EQ(Arm->GetAttachParent(), Actor->GetRootComponent());
		EXPECT_EQ(Arm->GetRelativeLocation(), FVector(1, 2, 3));
		// Only the first actor, the big crane, is scaled by 2.
		EXPECT_EQ(Arm->GetRelativeScale3D(), FVector(Actor == Actors[0] ? 2 : 1));
	}
	World->DestroyWorld(false);
}

TEST(Content, AssetsReferToEachOtherInAnyOrder)
{
	const FContentFolder Folder(TEXT("/Assets/"));
	// A and B name each other, so whichever is loaded first meets one that is not finished.
	Folder.Write(TEXT("A"), TEXT("[Object A Class=/Script/TestContent.ContentAsset]\nOther=/Assets/B.B\nNumber=1\n"));
	Folder.Write(TEXT("B"), TEXT("[Object B Class=/Script/TestContent.ContentAsset]\nOther=/Assets/A.A\nNumber=2\n"));

	const UContentAsset* const A = LoadObject<UContentAsset>(nullptr, TEXT("/Assets/A.A"));
	ASSERT_TRUE(A && A->Other);
	EXPECT_EQ(A->Other->Other, A);
	// Each saw the other's number in its own PostLoad. So the values of both must be set before
	// PostLoad runs on either.
	EXPECT_EQ(A->OtherNumberInPostLoad, 2);
	EXPECT_EQ(A->Other->OtherNumberInPostLoad, 1);
	EXPECT_TRUE(A->HasAnyFlags(RF_WasLoaded));
}

TEST(Content, IsFoundOnceItsFolderIsThere)
{
	const TCHAR* const Path = TEXT("/Late/A.A");
	// This failure must not be remembered, for the same path has to work once the folder is
	// mounted.
	EXPECT_EQ(LoadObject<UContentAsset>(nullptr, Path, nullptr, LOAD_Quiet), nullptr);

	const FContentFolder Folder(TEXT("/Late/"));
	Folder.Write(TEXT("A"), TEXT("[Object A Class=/Script/TestContent.ContentAsset]\n"));
	EXPECT_NE(LoadObject<UContentAsset>(nullptr, Path), nullptr);
}

TEST(Content, MistakesAreNamedAndStopNothingElse)
{
	const FContentFolder Folder(TEXT("/Broken/"));
	Folder.Write(TEXT("Broken"), TEXT(R"(StackSize=1
[Class /Script/TestContent.ContentItem]
StackSize=many
Colour=Red
Labels=(One,"Two)
MadeFrom=/Script/CoreUObject.Object
what is this
StackSize=7 8
DisplayName="kept"
[Component Mesh]
[Event GetPoints Function=/Script/TestContent.ContentBodies:Nothing]
[Thing Other]
StackSize=9
[Object Table Class=/Script/Engine.DataTable]
+Rows=(Early,(Points=1))
RowStruct=/Script/TestContent.ContentRow
+Rows=(Good,(Points=2))
+Rows=(Bad,(Points=two))
)"));
	Folder.Write(TEXT("Orphan"), TEXT("[Class /Broken/Nowhere.Nowhere_C]\nStackSize=1\n"));
	Folder.Write(TEXT("Soft"), TEXT("[Class /Script/TestContent.ContentItem]\nMadeInto=/Broken/Nowhere.Nowhere_C\n"));
	// This file and the next two are left out with a message. The hidden one is passed over
	// without a word, so it is missing from the expected lines.
	Folder.Write(TEXT("Old Copy"), TEXT("[Class /Script/TestContent.ContentItem]\n"));
	Folder.Write(TEXT("Notes"), TEXT("Ask Ada before you change this.\n"));
	Folder.Write(TEXT("Emptied"), TEXT(""));
	Folder.Write(TEXT(".Hidden"), TEXT("left by an editor"));

	FContentLog Log;
	const int32 NumMistakes = FContentFiles::Get().LoadAll(TEXT("/Broken/"));
	const TCHAR* const Expected[] = {
		TEXT("Broken.txt(1): expected a heading like"),
		TEXT("Broken.txt(3): StackSize: expected a whole number from -2147483648 to 2147483647, found 'many'"),
		TEXT("Broken.txt(4): Broken_C has no property 'Colour'"),
		TEXT("Broken.txt(5): Labels[1]: expected a closing quote"),
		TEXT("Broken.txt(6): MadeFrom: expected a class of ContentItem, found"),
		TEXT("Broken.txt(7): expected Property=Value, found 'what is this'"),
		TEXT("Broken.txt(8): StackSize: expected nothing behind the value, found ' 8'"),
		TEXT("Broken.txt(10): expected Class=, ContentItem has no component 'Mesh' to change"),
		TEXT("Broken.txt(11): GetPoints: "),
		TEXT("Broken.txt(12): expected [Class Parent], [Component Name], [Event Name] or [Object Name]"),
		TEXT("Broken.txt(15): Rows: expected RowStruct= before the first row"),
		TEXT("Broken.txt(18): Rows.Bad.Points: expected a whole number"),
		TEXT("Orphan.txt(1): expected the path of a class that exists, found '/Broken/Nowhere.Nowhere_C'"),
		TEXT("Soft.txt(2): MadeInto: expected a class of ContentItem that exists, found '/Broken/Nowhere.Nowhere_C'"),
		TEXT("Old Copy.txt is left out: "),
		TEXT("Notes.txt is left out: "),
		TEXT("Emptied.txt is left out: "),
	};
	constexpr int32 NumLeftOut = 3; // These are no mistakes.
	for (const TCHAR* Line : Expected)
	{
		// Only the beginnings are compared, so some expected lines stop where the wording is not
		// fixed.
		EXPECT_TRUE(Log.Lines.ContainsByPredicate([Line](const FString& Found) { return Found.StartsWith(Line); })) << Say(Line);
	}
	// The search above finds missing messages; the number also finds surplus ones.
	EXPECT_EQ(Log.Lines.Num(), int32(UE_ARRAY_COUNT(Expected))) << Say(FString::Join(Log.Lines, TEXT("\n")));
	// 17 lines were logged, 3 of them about files left out, which makes 14 mistakes.
	EXPECT_EQ(NumMistakes, Log.Lines.Num() - NumLeftOut);

	// Nothing came of the orphan, so its file is read again.
	EXPECT_EQ(FContentFiles::Get().LoadAll(TEXT("/Broken/")), 0);
	EXPECT_EQ(Log.Lines.Num(), int32(UE_ARRAY_COUNT(Expected))) << "each is told once:\n" << Say(FString::Join(Log.Lines, TEXT("\n")));

	const UContentItem* const Defaults = GetDefault<UContentItem>(LoadClass<UContentItem>(nullptr, TEXT("/Broken/Broken.Broken_C")));
	// 'many' changed nothing, "7 8" gave its 7 in spite of the rest, and the 9 stood under a
	// heading that was refused.
	EXPECT_EQ(Defaults->StackSize, 7);
	EXPECT_EQ(Defaults->DisplayName.ToString(), TEXT("kept"));
	// The rows before and after it failed, but the good one is there.
	EXPECT_TRUE(LoadObject<UDataTable>(nullptr, TEXT("/Broken/Broken.Table"))->FindRow<FContentRow>(TEXT("Good"), TEXT("test")));
}

TEST(Content, OfTwoFilesWhoseNamesDifferOnlyInCapitalsOneCounts)
{
	const FContentFolder Folder(TEXT("/Twins/"));
	// Package names ignore capitals, so both files would give the same package.
	Folder.Write(TEXT("ORE"), TEXT("[Class /Script/TestContent.ContentItem]\n"));
	Folder.Write(TEXT("Ore"), TEXT("[Class /Script/TestContent.ContentItem]\n"));
	const FContentLog Log;
	TArray<FString> PackageNames;
	FContentFiles::FindPackages(TEXT("/Twins/"), PackageNames);
	EXPECT_EQ(PackageNames.Num(), 1);
	EXPECT_EQ(Log.Lines.Num(), 1) << "and the log names the other";
}

TEST(Content, TableKeepsItsRowsInOrder)
{
	const FContentFolder Folder(TEXT("/Tables/"));
	// Zinc comes before Alum, so a table sorted by name would be noticed.
	Folder.Write(TEXT("Points"), TEXT(R"([Object Points Class=/Script/Engine.DataTable]
RowStruct=/Script/TestContent.ContentRow
+Rows=(Zinc,(Points=3,Item=/Tables/Zinc.Zinc_C))
+Rows=(Alum,(Points=1))
)"));
	Folder.Write(TEXT("Zinc"), TEXT("[Class /Script/TestContent.ContentItem]\n"));

	UDataTable* const Table = LoadObject<UDataTable>(nullptr, TEXT("/Tables/Points.Points"));
	ASSERT_TRUE(Table);
	// Nothing else refers to the table, so the collection below would destroy it, and the pointers
	// in Rows with it.
	Table->AddToRoot();
	TArray<FContentRow*> Rows;
	Table->GetAllRows<FContentRow>(TEXT("test"), Rows);
	ASSERT_EQ(Rows.Num(), 2);
	EXPECT_EQ(Rows[0]->Points, 3);
	EXPECT_EQ(Table->GetRowNames()[1], FName(TEXT("Alum")));
	// The last argument keeps the table from warning about the missing row.
	EXPECT_FALSE(Table->FindRow<FContentRow>(TEXT("Lead"), TEXT("test"), false));

	// The row alone keeps the class.
	CollectGarbage(RF_NoFlags);
	EXPECT_TRUE(IsValid(Rows[0]->Item.Get()));
	EXPECT_EQ(Rows[0]->Item->GetName(), TEXT("Zinc_C"));
	// Lets the table go again, or it would outlive the test.
	Table->RemoveFromRoot();
}

TEST(Content, RegistryKnowsFilesWithoutLoadingThem)
{
	const FContentFolder Folder(TEXT("/Registry/"));
	Folder.Write(TEXT("Base"), TEXT("[Class /Script/TestContent.ContentItem]\n"));
	Folder.Write(TEXT("Sub/Child"), TEXT("[Class /Registry/Base.Base_C]\n"));
	Folder.Write(TEXT("Sub/Asset"), TEXT("[Object Asset Class=/Script/TestContent.ContentAsset Group=Tools]\n"));
	IAssetRegistry& Registry = FModuleManager::LoadModuleChecked<FAssetRegistryModule>("AssetRegistry").Get();
	Registry.ScanPathsSynchronous({ TEXT("/Registry/") }, true);

	TSet<FTopLevelAssetPath> Classes;
	// The second set holds the classes to leave out. It names one that does not exist, which must
	// not disturb the answer.
	Registry.GetDerivedClassNames({ UContentItem::StaticClass()->GetClassPathName() }, { FTopLevelAssetPath(TEXT("/Registry/Nothing.Nothing_C")) }, Classes);
	EXPECT_TRUE(Classes.Contains(FTopLevelAssetPath(TEXT("/Registry/Sub/Child.Child_C"))));
	// Has to be asked before GetAsset below, which does load the class.
	EXPECT_FALSE(FindPackage(nullptr, TEXT("/Registry/Sub/Child")));

	FARFilter Filter;
	Filter.PackagePaths.Add(TEXT("/Registry"));
	Filter.bRecursivePaths = true;
	Filter.ClassPaths.Add(FTopLevelAssetPath(TEXT("/Script/Engine.BlueprintGeneratedClass")));
	TArray<FAssetData> Assets;
	Registry.GetAssets(Filter, Assets);
	// Base and Child are classes; the asset beside them is an object and does not count here.
	ASSERT_EQ(Assets.Num(), 2);
	// The tag names the first native class above the child, not its direct parent Base.
	EXPECT_EQ(Assets[1].GetTagValueRef(FBlueprintTags::NativeParentClassPath), TEXT("/Script/CoreUObject.Class'/Script/TestContent.ContentItem'"));
	EXPECT_EQ(Assets[1].GetAsset(), LoadClass<UContentItem>(nullptr, TEXT("/Registry/Sub/Child.Child_C")));

	Assets.Empty();
	Registry.GetAssetsByClass(UDataAsset::StaticClass()->GetClassPathName(), Assets, true);
	// Group= in the heading has become a tag. Its value is "Tools" and is found as "tools", so
	// capitals do not matter.
	EXPECT_TRUE(Assets.ContainsByPredicate(
		[](const FAssetData& Asset) { return Asset.AssetName == TEXT("Asset") && Asset.TagsAndValues.ContainsKeyValue(TEXT("Group"), TEXT("tools")); }));

	TArray<FPrimaryAssetId> Ids;
	EXPECT_TRUE(UAssetManager::Get().GetPrimaryAssetIdList(TEXT("ContentAsset"), Ids));
	// A primary data asset is known by its native class and its own name.
	EXPECT_TRUE(Ids.Contains(FPrimaryAssetId(TEXT("ContentAsset"), TEXT("Asset"))));
}

TEST(Curves, Evaluation)
{
	FRichCurve Curve;
	// A curve without keys gives back the default that was passed in.
	EXPECT_EQ(Curve.Eval(1.f, 5.f), 5.f);
	Curve.SetKeys({ { 0.f, 0.f }, { 2.f, 4.f }, { 3.f, 0.f } });
	// Halfway between 0 at time 0 and 4 at time 2. Behind the last key its value 0 is held.
	EXPECT_FLOAT_EQ(Curve.Eval(1.f), 2.f);
	EXPECT_FLOAT_EQ(Curve.Eval(9.f), 0.f);
	Curve.PostInfinityExtrap = RCCE_Cycle;
	// The keys span 3, so time 4 is read as 4 - 3 = 1, where the curve is 2.
	EXPECT_FLOAT_EQ(Curve.Eval(4.f), 2.f);
	Curve.PostInfinityExtrap = RCCE_Oscillate;
	// Now every second pass runs backwards: time 4 is 1 behind the end, so it is read at 3 - 1 =
	// 2, the key with 4.
	EXPECT_FLOAT_EQ(Curve.Eval(4.f), 4.f);
	Curve.PreInfinityExtrap = RCCE_Linear;
	// Goes on with the slope of the first piece, 2 for each unit of time, so -1 gives -2.
	EXPECT_FLOAT_EQ(Curve.Eval(-1.f), -2.f);

	Curve.SetKeyInterpMode(0, RCIM_Constant);
	// The first key holds its 0 right up to the next one at time 2.
	EXPECT_FLOAT_EQ(Curve.Eval(1.99f), 0.f);

	// A cubic between level ends is the smooth step.
	FRichCurve Smooth;
	Smooth.SetKeys({ { 0.f, 0.f, 0.f, 0.f, RCIM_Cubic }, { 2.f, 1.f, 0.f, 0.f, RCIM_Cubic } });
	// Time 0.5 is a quarter of the way: 3 * 0.25² - 2 * 0.25³ = 0.1875 - 0.03125 = 0.15625.
	EXPECT_FLOAT_EQ(Smooth.Eval(0.5f), 0.15625f);
	FRichCurve Hill;
	Hill.SetKeys({ { 0.f, 0.f, 0.f, 3.f, RCIM_Cubic }, { 1.f, 0.f, -3.f, 0.f, RCIM_Cubic } });
	Hill.Keys[0].LeaveTangent = 3.f;
	Hill.Keys[1].ArriveTangent = -3.f;
	float Min, Max;
	Hill.GetValueRange(Min, Max);
	// Both keys are 0, so the top lies between them. With tangents 3 and -3 the curve is 3t(1 -
	// t), which is 0.75 at t = 0.5.
	EXPECT_FLOAT_EQ(Max, 0.75f);

	const UCurveLinearColor* const Colour = NewObject<UCurveLinearColor>();
	// Without keys the colour is black, but opaque.
	EXPECT_EQ(Colour->GetLinearColorValue(0.f), FLinearColor(0, 0, 0, 1));
}
