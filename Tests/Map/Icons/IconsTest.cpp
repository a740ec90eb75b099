/*
 * Checks how icon numbers are given out and converted, both in running worlds and in a library
 * built by hand. A global number combines the place of a library in the database's list with the
 * icon's number in that library. The first two tests compare server and client, the second after a
 * restart that reads a saved list. The third compiles a library twice and then clears it, checking
 * which entries and numbers stay.
 */
#include "Buildings.h"
#include "Engine/Texture2D.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "SetValue.h"
#include "UObject/Package.h"
#include "UObject/UnrealType.h"

namespace
{
	// The place of a library counts in steps of 65536: icon 2 of the third library is 2 * 65536 +
	// 2 = 131074.
	constexpr int32 SecondLibrary = 1 << 16;

	UObject* Image(const TCHAR* Name) { return FSoftObjectPath(FString(TEXT("/Game/Icons/Images.")) + Name).TryLoad(); }
	const AKRIconDatabaseSubsystem& IconsOf(FTestWorld& World) { return *AKRIconDatabaseSubsystem::Get(World.Get()); }

	using Icons = FBuildingFixture;
}

TEST_F(Icons, ServerAndClientNumberTheIconsAlikeAndConvertThemBothWays)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	for (FTestWorld* World : { &Server, &Client })
	{
		const AKRIconDatabaseSubsystem& Database = IconsOf(*World);
		ASSERT_TRUE(Database.IsInitialized());
		EXPECT_EQ(Database.GetIconIDForTexture(Image(TEXT("Icon_Clay"))), 2);
		EXPECT_EQ(Database.GetIconIDForTexture(Image(TEXT("Icon_Heron"))), SecondLibrary + 1);
		EXPECT_EQ(Database.GetIconIDForTexture(Image(TEXT("Tex_Ripples"))), 0);

		TArray<FIconData> All, Shown, WithHidden;
		Database.GetIconData(All);
		EXPECT_EQ(All.Num(), 7);
		for (const FIconData& Icon : All)
		{
			EXPECT_EQ(Database.ResolvePersistentGlobalIconId(Database.ResolveLocalIconId(Icon.ID)), Icon.ID);
		}
		Database.GetAllIconDataForType(EIconType::ESIT_Monochrome, false, Shown);
		Database.GetAllIconDataForType(EIconType::ESIT_Monochrome, true, WithHidden);
		EXPECT_EQ(Shown.Num(), 1);
		EXPECT_EQ(WithHidden.Num(), 2);

		// Without a library path the number passes as it is; a path that cannot be found gives 0.
		EXPECT_EQ(Database.ResolvePersistentGlobalIconId({ FTopLevelAssetPath(), 3 }), 3);
		EXPECT_EQ(Database.ResolvePersistentGlobalIconId({ FTopLevelAssetPath(TEXT("/Game/Gone.Gone")), 3 }), 0);
		EXPECT_EQ(Database.ResolveLocalIconId(-1).IconID, -1);
	}
}

TEST_F(Icons, ASaveKeepsItsOrderOfLibrariesAndGetsTheNewOnesBehindThem)
{
	FTestWorld& Old = Open();
	AKRIconDatabaseSubsystem* const Saved = AKRIconDatabaseSubsystem::Get(Old.Get());
	// The first library is swapped for a missing one before the restart. The missing one keeps the
	// first place, so icon 2 finds nothing, Heron's library stays second, and the real first
	// library is added third.
	ValueOf<TArray<TSoftObjectPtr<UKRIconLibrary>>>(Saved, TEXT("mGlobalIconLibraries"))[0] = FSoftObjectPath(TEXT("/Game/Gone.Gone"));

	FTestWorld& Server = Restart(Old);
	FTestWorld& Client = OpenClient(Server);
	for (FTestWorld* World : { &Server, &Client })
	{
		EXPECT_EQ(IconsOf(*World).GetIconTextureFromIconID(2), nullptr);
		EXPECT_EQ(IconsOf(*World).GetIconTextureFromIconID(SecondLibrary + 1), Image(TEXT("Icon_Heron")));
		EXPECT_EQ(IconsOf(*World).GetIconIDForTexture(Image(TEXT("Icon_Clay"))), 2 * SecondLibrary + 2);
	}
}

TEST_F(Icons, CompilingAddsEachImageOnceKeepsItsNumberAndHidesItemsThatAreGone)
{
	UClass* const Plate = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	UKRItemDescriptor* const PlateDefaults = ChangeDefaults<UKRItemDescriptor>(Plate);
	SetValue(PlateDefaults, TEXT("mPersistentBigIcon"), Image(TEXT("Icon_TinPlate")));

	UKRIconLibrary* const Library = NewObject<UKRIconLibrary>(Image(TEXT("Icon_Clay"))->GetOutermost());
	// The item of this entry does not exist. The entry stays in the list but hidden, and its
	// number 7 makes the next new icon 8.
	Library->mIconData.Add({ .ID = 7, .ItemDescriptor = TSoftClassPtr<UKRItemDescriptor>(FSoftObjectPath(TEXT("/Game/Gone.Gone_C"))) });
	Library->mCustomIconData.Add({ .Texture = Image(TEXT("Icon_Heron")) });
	// The same image is also the big icon of the plate. It is added once and counted under parts,
	// yet takes its type and name from this entry.
	Library->mMaterialIconData.Add({ .Texture = Image(TEXT("Icon_TinPlate")), .IconName = FText::FromString(TEXT("Sheen")) });

	const FString First = Library->CompileIconDatabase();
	EXPECT_TRUE(First.Contains(TEXT("+Added 1 New Parts Icons\n+Added 0 New Monochrome Icons\n+Added 1 New Custom Icons\n+Added 0 New Material Icons")));
	EXPECT_TRUE(First.EndsWith(TEXT("-Removed 1 Stale Icons")));
	const FString Second = Library->CompileIconDatabase();
	// A second run must neither add the images again nor report the hidden entry as stale once
	// more.
	EXPECT_FALSE(Second.Contains(TEXT("+Added 1")) || Second.Contains(TEXT("-Removed 1")));

	ASSERT_EQ(Library->mIconData.Num(), 3);
	EXPECT_TRUE(Library->mIconData[0].Hidden);
	EXPECT_EQ(UKRIconLibrary::GetIconNameFromIconData(Library->mIconData[0]).ToString(), TEXT("N/A"));
	EXPECT_EQ(Library->mIconData[1].ID, 8);
	EXPECT_EQ(Library->mIconData[1].IconType, EIconType::ESIT_Material);
	EXPECT_EQ(UKRIconLibrary::GetIconNameFromIconData(Library->mIconData[1]).ToString(), TEXT("Sheen"));

	EXPECT_EQ(Library->ClearIconDatabase(TEXT("")), TEXT("Incorrect Password!"));
	EXPECT_EQ(Library->mIconData.Num(), 3);
	EXPECT_EQ(Library->ClearIconDatabase(TEXT("housekeeping")), TEXT("Icon Data Cleared!"));
	Library->CompileIconDatabase();
	// Clearing also starts the numbering anew.
	EXPECT_EQ(Library->mIconData[0].ID, 1);
	Library->MarkAsGarbage();
}
