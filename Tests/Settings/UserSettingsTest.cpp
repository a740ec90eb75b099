/*
 * Supplies the fixture for tests of stored settings and checks how values pass between the config
 * text and a settings store. A test typically puts text into the config with WriteFile(), lets
 * Start() build a fresh store from it, changes or saves that store, and compares the text that
 * ReadFile() returns. What counts as the file here is the section held by GConfig, which outlives
 * a single test.
 */
#include "SettingsTypes.h"
#include "WorldFixture.h"

#include "AssetRegistry/AssetRegistryModule.h"
#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "KRGameMode.h"
#include "Misc/ConfigCacheIni.h"
#include "Save/KRSaveSystem.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KRUserSettingCategory.h"
#include "UObject/StrongObjectPtr.h"
#include "UObject/UnrealType.h"

class FUserSettings : public FWorldFixture
{
public:
	// Unreal names a class's config section after its module and class, so this text has to follow
	// a renaming of either.
	static constexpr const TCHAR* Section = TEXT("/Script/Tessellaris.KRGameUserSettings");

	// Puts the shared store back to its defaults, or the changes of one test would be there in the
	// next. Stores made by Start() go away with their pointers.
	virtual ~FUserSettings() override
	{
		// The one of the engine is everybody's.
		UKRGameUserSettings* Settings = UKRGameUserSettings::GetKRGameUserSettings();
		TArray<UKRUserSettingApplyType*> All;
		Settings->GetAllUserSettings(All);
		for (UKRUserSettingApplyType* Setting : All)
		{
			Setting->ResetToDefaultValue(true);
		}
	}

	void WriteFile(const TCHAR* Ints, const TCHAR* Floats)
	{
		SetConfig(Section, TEXT("mIntValues"), Ints, GGameUserSettingsIni);
		SetConfig(Section, TEXT("mFloatValues"), Floats, GGameUserSettingsIni);
	}

	static FString ReadFile(const TCHAR* Key) { return GConfig->GetStr(Section, Key, GGameUserSettingsIni); }

	/** What a new start of the program makes of the file. */
	static TStrongObjectPtr<UKRGameUserSettings> Start()
	{
		// A new object knows nothing of earlier choices except what the config holds. Loading also
		// sets console variables, so a call can matter even if its result is dropped.
		TStrongObjectPtr<UKRGameUserSettings> Settings(NewObject<UKRGameUserSettings>());
		Settings->LoadSettings();
		return Settings;
	}
};

TEST_F(FUserSettings, TakeAFileChangedByHandAndKeepOnlyWhatWasChosen)
{
	// Each entry is odd in its own way: an interval in lower case and in the wrong list, a key
	// without a setting, 7 for a bool, and 1.5 for a whole number. The interval and the bool are
	// accepted; the unknown key and the 1.5 account for the two warnings.
	WriteFile(TEXT("((\"kr.autosaveinterval\", 120),(\"KR.Nothing\", 4),(\"KR.SendGameplayData\", 7))"),
		TEXT("((\"KR.ServerRestartTimeSlot\", 270.5),(\"KR.PlayerRules.KeepInventory\", 1.5))"));
	const FLogLines Log(TEXT("LogUserSetting"));
	const TStrongObjectPtr<UKRGameUserSettings> First = Start();
	EXPECT_EQ(First->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 120.f);
	EXPECT_TRUE(First->GetBoolOptionValue(TEXT("KR.SendGameplayData")));
	EXPECT_EQ(First->GetFloatOptionValue(TEXT("KR.ServerRestartTimeSlot")), 270.5f);
	EXPECT_EQ(First->GetIntOptionValue(TEXT("KR.PlayerRules.KeepInventory")), 1) << "its default";
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 2) << "a line for each value that does not fit";

	First->SaveSettings();
	// Saving tidies the text: 7 has become 1, the interval has moved to the float list under its
	// proper spelling, and the value that fell back to its default is gone.
	EXPECT_EQ(ReadFile(TEXT("mIntValues")), TEXT("((\"KR.SendGameplayData\", 1))"));
	EXPECT_EQ(ReadFile(TEXT("mFloatValues")), TEXT("((\"KR.AutosaveInterval\", 120),(\"KR.ServerRestartTimeSlot\", 270.5))"));

	// The menu's changes are in the file as soon as they count.
	First->SetIntOptionValue(TEXT("KR.PlayerRules.KeepInventory"), 2);
	First->SetFloatOptionValue(TEXT("KR.AutosaveInterval"), 600.f);
	First->ApplyChanges();
	const TStrongObjectPtr<UKRGameUserSettings> Second = Start();
	EXPECT_EQ(Second->GetIntOptionValue(TEXT("KR.PlayerRules.KeepInventory")), 2);
	EXPECT_EQ(Second->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 600.f);

	Second->ResetAllSettingsInCategory(LoadClass<UKRUserSettingCategory>(nullptr, TEXT("/Game/Settings/Category_Server.Category_Server_C")), nullptr);
	Second->SaveSettings();
	EXPECT_EQ(ReadFile(TEXT("mFloatValues")), TEXT("()"));
	EXPECT_EQ(ReadFile(TEXT("mIntValues")), TEXT("((\"KR.PlayerRules.KeepInventory\", 2))"));
	EXPECT_EQ(Start()->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 300.f);
}

TEST_F(FUserSettings, KeepTheFileWhileThereIsNoContent)
{
	WriteFile(TEXT("((\"KR.SendGameplayData\", 1))"), TEXT("((\"KR.AutosaveInterval\", 120))"));
	SetConfig(Section, TEXT("mDismissedFirstLaunchPopupScreen"), TEXT("False"), GGameUserSettingsIni);
	const TStrongObjectPtr<UKRGameUserSettings> Settings(NewObject<UKRGameUserSettings>());
	// The qualified call runs the engine's loading alone and bypasses the override, so the store
	// has read its section without preparing the settings. Accepting the popup then has to save
	// the flag and leave both value lists untouched.
	Settings->UGameUserSettings::LoadSettings(false);
	EXPECT_TRUE(Settings->ShouldShowFirstLaunchPopUpScreen());
	Settings->MarkFirstLaunchPopUpScreenAccepted();
	EXPECT_EQ(ReadFile(TEXT("mFloatValues")), TEXT("((\"KR.AutosaveInterval\", 120))"));
	EXPECT_EQ(ReadFile(TEXT("mIntValues")), TEXT("((\"KR.SendGameplayData\", 1))"));
	EXPECT_EQ(ReadFile(TEXT("mDismissedFirstLaunchPopupScreen")), TEXT("True"));
}

TEST_F(FUserSettings, LetTheRunningGameFollowTheConsole)
{
	SetDate(FDateTime(2025, 6, 2, 12));
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start?sessionName=Followed"));
	Tick();
	const AKRGameMode& GameMode = *CastChecked<AKRGameMode>(World->GetAuthGameMode());
	const FDateTime Before = GameMode.GetNextSessionRestartTime();
	EXPECT_EQ(Before.GetHour(), 0);

	// The slot counts minutes after midnight: 240 / 60 gives the hour 4 expected after the tick.
	World.Exec(TEXT("KR.ServerRestartTimeSlot 240"));
	World.Exec(TEXT("kr.autosaveinterval 20"));
	EXPECT_EQ(GameMode.GetNextSessionRestartTime(), Before) << "a console command does not reach into the game";
	Tick();
	EXPECT_EQ(GameMode.GetNextSessionRestartTime().GetHour(), 4);
	const FString Autosave = TEXT("Followed_autosave_0");
	EXPECT_FALSE(UKRSaveSystem::Get(World)->SaveGameExistsSync(Autosave));
	// The new interval of 20 has to run out within the limit of 25.
	EXPECT_TRUE(AdvanceUntil([&] { return UKRSaveSystem::Get(World)->SaveGameExistsSync(Autosave); }, 25.0));
}

TEST_F(FUserSettings, FollowTheVideoQualityWhereNothingWasChosen)
{
	// A preset that names a setting, and a variable without one
	IConsoleManager& Console = IConsoleManager::Get();
	IConsoleVariable* Plain = Console.RegisterConsoleVariable(TEXT("Test.PresetVariable"), 1, TEXT(""));
	for (const TCHAR* Preset : { TEXT("VideoQuality@0"), TEXT("VideoQuality@2") })
	{
		SetConfig(Preset, TEXT("KR.AutosaveInterval"), TEXT("77"), GScalabilityIni);
		SetConfig(Preset, TEXT("Test.PresetVariable"), TEXT("5"), GScalabilityIni);
	}
	WriteFile(TEXT("()"), TEXT("()"));
	TStrongObjectPtr<UKRGameUserSettings> Settings = Start();
	EXPECT_EQ(Settings->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 77.f);
	EXPECT_EQ(Plain->GetInt(), 5);
	Settings->SaveSettings();
	EXPECT_EQ(ReadFile(TEXT("mFloatValues")), TEXT("()")) << "nobody chose it";

	WriteFile(TEXT("()"), TEXT("((\"KR.AutosaveInterval\", 120))"));
	Settings = Start();
	EXPECT_EQ(Settings->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 120.f);
	Settings->ResetAllSettingsToDefault();
	// The reset returns to the 77 of the preset, not to the setting's own default of 300.
	EXPECT_EQ(Settings->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 77.f);
	Settings.Reset();
	Console.UnregisterConsoleObject(Plain, false);
}

TEST_F(FUserSettings, WriteTheNetworkQualityWhereTheEngineReadsIt)
{
	SetConfig(TEXT("NetworkQuality@0"), TEXT("MaxClientRate"), TEXT("123456"), GScalabilityIni);
	SetConfig(TEXT("NetworkQuality@0"), TEXT("MaxDynamicBandwidth"), TEXT("654"), GScalabilityIni);
	SetConfig(TEXT("NetworkQuality@0"), TEXT("Nonsense"), TEXT("1"), GScalabilityIni);
	const FLogLines Log;
	UKRGameUserSettings::GetKRGameUserSettings()->RefreshNetworkQualityValues();
	EXPECT_TRUE(Log.Contains(TEXT("Couldn't udpate network quality value: (Nonsense=1)")));
	EXPECT_EQ(GConfig->GetStr(TEXT("/Script/OnlineSubsystemUtils.IpNetDriver"), TEXT("MaxClientRate"), GEngineIni), TEXT("123456"));
	EXPECT_EQ(GConfig->GetStr(TEXT("/Script/Engine.GameNetworkManager"), TEXT("MaxDynamicBandwidth"), GGameIni), TEXT("654"));
	// The refresh wrote to GConfig itself, so its keys are removed here before another test can
	// read them.
	for (const TCHAR* Driver : { TEXT("/Script/OnlineSubsystemUtils.IpNetDriver"), TEXT("/Script/SocketSubsystemEOS.NetDriverEOSBase"),
			 TEXT("/Script/SteamSockets.SteamSocketsNetDriver") })
	{
		GConfig->RemoveKey(Driver, TEXT("MaxClientRate"), GEngineIni);
	}
	GConfig->RemoveKey(TEXT("/Script/Engine.GameNetworkManager"), TEXT("MaxDynamicBandwidth"), GGameIni);
}
