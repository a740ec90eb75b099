/*
 * Writes small text assets into a temporary folder mounted as /Gathered/, lets the asset registry
 * scan them, and checks which settings a store gathers and in what order. Files are written first,
 * then Scan runs, and only then Gather fills a new store and returns its keys as one string. The
 * other tests of the fixture build setting objects in memory instead, and check how old assets
 * load, how defaults and row data are derived, and which conditions hide a setting.
 */
#include "SettingsTypes.h"
#include "WorldFixture.h"

#include "AssetRegistry/AssetRegistryModule.h"
#include "Containers/StringConv.h"
#include "HAL/FileManager.h"
#include "KRGameMode.h"
#include "Misc/FileHelper.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KROptionsLibrary.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingValueSelector.h"
#include "UObject/FortniteMainBranchObjectVersion.h"
#include "UObject/StrongObjectPtr.h"

/** Settings for the test's own store, in a folder that lives as long as the test. */
class FGathering : public FWorldFixture
{
public:
	// CreateTempFilename only makes up a name; the folder appears when the first file is saved.
	// The mount point ties package names to it, so Early.txt is loaded as /Gathered/Early.
	FGathering()
		: Folder(FPaths::ConvertRelativePathToFull(FPaths::CreateTempFilename(*FPaths::ProjectIntermediateDir(), TEXT("Settings"), TEXT(""))))
	{
		FPackageName::RegisterMountPoint(TEXT("/Gathered/"), Folder);
	}

	virtual ~FGathering() override
	{
		FPackageName::UnRegisterMountPoint(TEXT("/Gathered/"), Folder);
		// A test that wrote no file has no folder, so a missing one is no error. The last argument
		// deletes the contents along with the folder.
		IFileManager::Get().DeleteDirectory(*Folder, false, true);
		Scan();
	}

	void Write(const TCHAR* Name, const FString& Text) const { EXPECT_TRUE(FFileHelper::SaveStringToFile(Text, *(Folder / Name + TEXT(".txt")))); }
	// The scan is synchronous, so the assets are known when it returns. The rescan is forced
	// because every test mounts a different folder under the same path, which the registry may
	// have scanned before.
	static void Scan() { FModuleManager::LoadModuleChecked<FAssetRegistryModule>("AssetRegistry").Get().ScanPathsSynchronous({ TEXT("/Gathered/") }, true); }

	/** Keys in the order of the menu. */
	FString Gather() const
	{
		const TStrongObjectPtr<UTestOptionStore> Store(NewObject<UTestOptionStore>());
		UKROptionsLibrary::GatherUserSettings(Store.Get(), Store->Settings, nullptr, false);
		TArray<FString> Keys;
		// A TMap that nothing was removed from lists its keys in the order they were added, so the
		// joined string shows the order in which GatherUserSettings filled the map.
		Store->Settings.GetKeys(Keys);
		return FString::Join(Keys, TEXT(" "));
	}

private:
	FString Folder;
};

TEST_F(FGathering, GivesTheOrderOfTheMenuAndLeavesOutWhatCannotWork)
{
	Write(TEXT("Early"), TEXT("[Class /Script/Tessellaris.KRUserSettingCategory]\nmMenuPriority=5\n"));
	Write(TEXT("Late"), TEXT("[Class /Script/Tessellaris.KRUserSettingCategory]\nmMenuPriority=10\n"));
	// Makes the text of one setting, whose name also serves as its key and display name. Values
	// stands last, so OfAnother and OfNobody can name ManagerTypeAvailability a second time and
	// override the line above.
	const auto Setting = [](const TCHAR* Name, const TCHAR* Values)
	{
		return FString::Printf(
			TEXT(
				"[Object %s Class=/Script/Tessellaris.KRUserSetting]\nStrId=%s\nDisplayName=\"%s\"\nManagerTypeAvailability=/Script/TestSettings.TestOptionStore\n%s\n\n"),
			Name, Name, Name, Values);
	};
	const TCHAR* const Early = TEXT("CategoryClass=/Gathered/Early.Early_C\n");
	const TCHAR* const Late = TEXT("CategoryClass=/Gathered/Late.Late_C\n");
	// The settings are written out of order on purpose, so that the expected order cannot come
	// from the file.
	Write(TEXT("All"),
		Setting(TEXT("Late1"), *(FString(Late) + TEXT("MenuPriority=1"))) + Setting(TEXT("LateB"), Late) + Setting(TEXT("LateA"), Late)
			+ Setting(TEXT("Early9"), *(FString(Early) + TEXT("MenuPriority=9")))
			+ Setting(TEXT("EarlySub"), *(FString(Early) + TEXT("SubCategoryClass=/Gathered/Early.Early_C\nMenuPriority=0")))
			+ Setting(TEXT("Option2"), TEXT("SubOptionTo=/Gathered/All.LateB\nMenuPriority=2"))
			+ Setting(TEXT("Option1"), TEXT("SubOptionTo=/Gathered/All.LateB\nMenuPriority=1"))
			+ Setting(TEXT("OptionOfOption"), TEXT("SubOptionTo=/Gathered/All.Option1")) + Setting(TEXT("NoApplyType"), TEXT("ApplyType=/Script/Engine.Actor"))
			+ Setting(TEXT("OfAnother"), TEXT("ManagerTypeAvailability=/Script/Tessellaris.KRGameUserSettings"))
			+ Setting(TEXT("OfNobody"), TEXT("ManagerTypeAvailability=None")));
	Scan();
	const FLogLines Log;
	// Category priority 5 goes before 10. Early9 precedes EarlySub despite its higher priority,
	// because settings without a subcategory come first. LateA and LateB have equal priority and
	// follow their names; Option1 and Option2 come directly after their parent LateB, ahead of
	// Late1. A sub-option of a sub-option is dropped, as are the settings for other stores.
	EXPECT_EQ(Gather(), TEXT("Early9 EarlySub LateA LateB Option1 Option2 Late1"));
	EXPECT_EQ(Log.Count(TEXT("The setting 'NoApplyType' is left out")), 1);
}

TEST_F(FGathering, SaysWhenThereAreNoSettings)
{
	const FLogLines Log;
	EXPECT_EQ(Gather(), TEXT(""));
	EXPECT_TRUE(Log.Contains(TEXT("The content has no settings for TestOptionStore")));
}

TEST_F(FGathering, FindsTheStoreOfOldAssets)
{
	// Below version 1 an asset without a manager belongs to the game user settings; from version 1
	// on, USM_None stays without a store. USM_PhotoMode has no store either. The old field must be
	// USM_None after loading in each case, so that only ManagerTypeAvailability counts.
	const struct
	{
		int32 Version;
		EUserSettingManagers Manager;
		UClass* Store;
	} Cases[] = { { 0, EUserSettingManagers::USM_None, UKRGameUserSettings::StaticClass() }, { 1, EUserSettingManagers::USM_None, nullptr },
		{ 1, EUserSettingManagers::USM_OptionsMenu, UKRGameUserSettings::StaticClass() },
		{ 1, EUserSettingManagers::USM_Advanced, UKRAdvancedGameSettings::StaticClass() }, { 1, EUserSettingManagers::USM_PhotoMode, nullptr } };
	for (const auto& Case : Cases)
	{
		TArray<uint8> Bytes;
		UKRUserSetting* Saved = NewObject<UKRUserSetting>();
		Saved->ManagerAvailability = Case.Manager;
		FMemoryWriter Writer(Bytes);
		Saved->Serialize(Writer);

		UKRUserSetting* Loaded = NewObject<UKRUserSetting>();
		FMemoryReader Reader(Bytes);
		// The raw bytes carry no version that the reader would know, so the age of the asset is
		// set here, before Serialize asks for it. NewObject does not call PostLoad, hence the
		// explicit call afterwards.
		Reader.SetCustomVersion(FFortniteMainBranchObjectVersion::GUID, Case.Version, TEXT("Main"));
		Loaded->Serialize(Reader);
		Loaded->PostLoad();
		EXPECT_EQ(Loaded->ManagerTypeAvailability.Get(), Case.Store);
		EXPECT_EQ(Loaded->ManagerAvailability, EUserSettingManagers::USM_None);
	}
}

TEST_F(FGathering, KnowsDefaultsAndRows)
{
	// The default is given in display units and mapped to the value range: 5 of 0..120 is 300 of
	// 0..7200. A shown 150 is clamped to the maximum. With an empty display range, a value at or
	// above it gives the maximum and one below gives the minimum. A reversed range works too: a
	// quarter of the way from 1 to 0 is 0.75.
	const struct
	{
		float Min, Max, MinDisplay, MaxDisplay, Shown, Default;
	} Sliders[] = { { 0, 7200, 0, 120, 5, 300 }, { 0, 1, 0, 100, 150, 1 }, { 10, 20, 0, 0, 0, 20 }, { 10, 20, 0, 0, -1, 10 }, { 1, 0, 0, 10, 2.5f, 0.75f } };
	for (const auto& Case : Sliders)
	{
		UKRUserSetting_Slider* Slider = NewObject<UKRUserSetting_Slider>();
		Slider->MinValue = Case.Min;
		Slider->MaxValue = Case.Max;
		Slider->MinDisplayValue = Case.MinDisplay;
		Slider->MaxDisplayValue = Case.MaxDisplay;
		Slider->DefaultSliderValue = Case.Shown;
		EXPECT_EQ(Slider->GetDefaultValue().GetValue<float>(), Case.Default);
	}

	UKRUserSetting_CheckBox* CheckBox = NewObject<UKRUserSetting_CheckBox>();
	CheckBox->PlatformDefaultCheckBoxValues.Add(TEXT("LINUX"), true);
	EXPECT_TRUE(CheckBox->GetDefaultValue().GetValue<bool>());

	UKRUserSetting* Setting = NewObject<UKRUserSetting>();
	UKRUserSetting_EnumSelector* Selector = NewObject<UKRUserSetting_EnumSelector>(Setting);
	Selector->EnumAsString = TEXT("EGraphicsAPI");
	Selector->DefaultEnumValue = TEXT("EGR_Vulkan");
	Setting->ValueSelector = Selector;
	const FOptionRowData Row = Setting->ToOptionRowData();
	// Stops the test here if the list is shorter, since the next line reads index 1.
	ASSERT_EQ(Row.IntegerSelectionValues.Num(), 3);
	EXPECT_EQ(Row.IntegerSelectionValues[1].Name.ToString(), TEXT("EGR_DX12"));
	EXPECT_EQ(Row.DefaultSelectionIndex, 2);
	// Names of enum values are compared with their case, so this spelling matches none and the row
	// falls back to index 0.
	Selector->DefaultEnumValue = TEXT("egr_vulkan");
	EXPECT_EQ(Setting->ToOptionRowData().DefaultSelectionIndex, 0);
}

TEST_F(FGathering, ShowsSettingsWhereTheyBelong)
{
	FTestWorld::FOptions Listening;
	Listening.NetMode = NM_ListenServer;
	// The masks are sums of flags. The game mode of the menu swaps 8 for 4, and a listen server
	// adds 32 to the mask of the plain game.
	const struct
	{
		const TCHAR* URL;
		FTestWorld::FOptions Options;
		int32 Mask;
	} Cases[] = { { TEXT("/Game/Maps/Start"), {}, 1 + 8 + 64 }, { TEXT("/Game/Maps/Start?game=/Tests/MenuGameMode.MenuGameMode_C"), {}, 1 + 4 + 64 },
		{ TEXT("/Game/Maps/Start"), Listening, 1 + 8 + 32 + 64 } };
	for (const auto& Case : Cases)
	{
		FTestWorld& World = OpenWorld(Case.URL, Case.Options);
		EXPECT_EQ(int32(UKRUserSetting::GetVisibilityDisqualifiers(World)), Case.Mask) << TCHAR_TO_UTF8(Case.URL);
		CloseWorld(World);
	}
	UKRUserSetting* Setting = NewObject<UKRUserSetting>();
	Setting->VisibilityDisqualifiers = uint8(ESettingVisiblityDisqualifier::USAD_NotInGame);
	EXPECT_FALSE(Setting->ShouldShowInCurrentConfig(ESettingVisiblityDisqualifier::USAD_None)) << "a new asset is for developers";
	Setting->ShowInBuilds = EIncludeInBuilds::IIB_PublicBuilds;
	EXPECT_TRUE(Setting->ShouldShowInCurrentConfig(ESettingVisiblityDisqualifier::USAD_NotInMainMenu));
	// One flag in common with the setting's own disqualifiers is enough to hide it; the line above
	// passes a flag that the setting does not have.
	EXPECT_FALSE(Setting->ShouldShowInCurrentConfig(ESettingVisiblityDisqualifier::USAD_NotInMainMenu | ESettingVisiblityDisqualifier::USAD_NotInGame));
}
