/*
 * Checks how the user settings work with their file, the console, the quality presets and the
 * language. Most tests write config values, let Start load them into a new object as a fresh
 * program would, and read the file again after saving. Others change the console or the shared
 * settings and then look at the running game, the net driver or class defaults. Changes made
 * through the console reach the game with the next Tick, so those tests tick before they compare.
 */
#include "SettingsTypes.h"
#include "UserSettingsFixture.h"

#include "AssetRegistry/AssetRegistryModule.h"
#include "HAL/FileManager.h"
#include "Engine/LocalPlayer.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "GameFramework/GameNetworkManager.h"
#include "HAL/IConsoleManager.h"
#include "Internationalization/Internationalization.h"
#include "IpNetDriver.h"
#include "KRGameMode.h"
#include "Save/KRSaveSystem.h"
#include "Settings/KRUserSettingCategory.h"
#include "UObject/UnrealType.h"

TEST_F(FUserSettings, TakeAFileChangedByHandAndKeepOnlyWhatWasChosen)
{
	// Three entries are accepted or corrected: the interval has the wrong case and stands among
	// the integers, and 7 becomes true. Two entries fail and give a warning each: the unknown key,
	// and 1.5 for an integer setting, which keeps its default.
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
	// Saving writes each value under the setting's own spelling and in the list of its own type,
	// so the interval has moved to the floats and 7 has become 1. The two rejected entries are
	// gone.
	EXPECT_EQ(ReadFile(TEXT("mIntValues")), TEXT("((\"KR.SendGameplayData\", 1))"));
	EXPECT_EQ(ReadFile(TEXT("mFloatValues")), TEXT("((\"KR.AutosaveInterval\", 120),(\"KR.ServerRestartTimeSlot\", 270.5))"));

	// The menu's changes are in the file as soon as they count.
	First->SetIntOptionValue(TEXT("KR.PlayerRules.KeepInventory"), 2);
	First->SetFloatOptionValue(TEXT("KR.AutosaveInterval"), 600.f);
	First->ApplyChanges();
	const TStrongObjectPtr<UKRGameUserSettings> Second = Start();
	EXPECT_EQ(Second->GetIntOptionValue(TEXT("KR.PlayerRules.KeepInventory")), 2);
	EXPECT_EQ(Second->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 600.f);

	// Resetting the category removes both floats and KR.SendGameplayData from the file, while
	// KR.PlayerRules.KeepInventory is outside it and stays. The next start then finds no interval
	// and uses the default of 300.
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
	// The qualified call runs only the loading of the base class and passes over the override, so
	// the object has the values of the file but has not matched them to settings. Accepting the
	// pop-up saves, and must not empty the lists in doing so.
	Settings->UGameUserSettings::LoadSettings(false);
	EXPECT_TRUE(Settings->ShouldShowFirstLaunchPopUpScreen());
	Settings->MarkFirstLaunchPopUpScreenAccepted();
	EXPECT_EQ(ReadFile(TEXT("mFloatValues")), TEXT("((\"KR.AutosaveInterval\", 120))"));
	EXPECT_EQ(ReadFile(TEXT("mIntValues")), TEXT("((\"KR.SendGameplayData\", 1))"));
	EXPECT_EQ(ReadFile(TEXT("mDismissedFirstLaunchPopupScreen")), TEXT("True"));
}

TEST_F(FUserSettings, LetTheRunningGameFollowTheConsole)
{
	// With the time fixed at noon, the next restart is at hour 0 by default. A slot of 240 is
	// counted in minutes, which gives hour 4.
	SetDate(FDateTime(2025, 6, 2, 12));
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start?sessionName=Followed"));
	Tick();
	const AKRGameMode& GameMode = *CastChecked<AKRGameMode>(World->GetAuthGameMode());
	const FDateTime Before = GameMode.GetNextSessionRestartTime();
	EXPECT_EQ(Before.GetHour(), 0);

	World.Exec(TEXT("KR.ServerRestartTimeSlot 240"));
	World.Exec(TEXT("kr.autosaveinterval 20"));
	EXPECT_EQ(GameMode.GetNextSessionRestartTime(), Before) << "a console command does not reach into the game";
	Tick();
	EXPECT_EQ(GameMode.GetNextSessionRestartTime().GetHour(), 4);
	const FString Autosave = TEXT("Followed_autosave_0");
	EXPECT_FALSE(UKRSaveSystem::Get(World)->SaveGameExistsSync(Autosave));
	// The limit of 25 lies above the new interval of 20 and far below the default of 300, so an
	// autosave in this time shows that the running game took over the change.
	EXPECT_TRUE(AdvanceUntil([&] { return UKRSaveSystem::Get(World)->SaveGameExistsSync(Autosave); }, 25.0));
}

TEST_F(FUserSettings, FollowTheVideoQualityWhereNothingWasChosen)
{
	// A preset that names a setting, and a variable without one
	IConsoleManager& Console = IConsoleManager::Get();
	IConsoleVariable* Plain = Console.RegisterConsoleVariable(TEXT("Test.PresetVariable"), 1, TEXT(""));
	// Both presets get the same values, so the result is the same whichever of these two is in
	// use.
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

	// A value in the file outranks the preset, so 120 wins over 77. After the reset the setting
	// returns to the 77 of the preset and not to its own default of 300.
	WriteFile(TEXT("()"), TEXT("((\"KR.AutosaveInterval\", 120))"));
	Settings = Start();
	EXPECT_EQ(Settings->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 120.f);
	Settings->ResetAllSettingsToDefault();
	EXPECT_EQ(Settings->GetFloatOptionValue(TEXT("KR.AutosaveInterval")), 77.f);
	Settings.Reset();
	// The variable belongs to the whole process, so it is removed again, without keeping its state
	// for a later registration.
	Console.UnregisterConsoleObject(Plain, false);
}

/** What a client gets is limited by its own speed and by the rate of the server. Both come from the chosen quality when the world is opened. */
TEST_F(FUserSettings, GiveEachNewServerTheRatesOfItsNetworkQuality)
{
	// Read before the loop, because changing the quality writes to the class defaults.
	const int32 DefaultRate = GetDefault<UIpNetDriver>()->MaxClientRate;
	// Level 1 comes last so that the loop ends on the default rates, which the check after it
	// compares.
	for (const int32 Level : { 0, 3, 1 })
	{
		SetConsoleVariable(TEXT("KR.NetworkQuality"), *FString::FromInt(Level));
		Tick();
		const FString Quality = FString::Printf(TEXT("NetworkQuality@%d"), Level);
		// The expected rates are read from the same config section, so the test still holds when
		// the numbers of a preset are changed.
		const auto Read = [&Quality](const TCHAR* Key) { return FCString::Atoi(*GConfig->GetStr(*Quality, Key, GScalabilityIni)); };
		FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Empty"));
		OpenClient(Server);
		// Stops the test if no client is connected, since the lines below use the first
		// connection.
		ASSERT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1);
		EXPECT_EQ(Server->GetNetDriver()->MaxClientRate, Read(TEXT("MaxClientRate")));
		EXPECT_EQ(Server->GetNetDriver()->ClientConnections[0]->CurrentNetSpeed, FMath::Min(Read(TEXT("ConfiguredInternetSpeed")), Read(TEXT("MaxClientRate"))))
			<< Level;
		EXPECT_EQ(GetDefault<AGameNetworkManager>()->TotalNetBandwidth, Read(TEXT("TotalNetBandwidth")));
		EXPECT_EQ(GetDefault<ULocalPlayer>()->ConfiguredInternetSpeed, Read(TEXT("ConfiguredInternetSpeed")));
	}
	EXPECT_EQ(GetDefault<UIpNetDriver>()->MaxClientRate, DefaultRate) << "1 is the default.";
}

TEST_F(FUserSettings, SkipBadLinesOfTheNetworkQuality)
{
	// Level 7 exists only through these lines. The unknown key gives the single warning, and its
	// text must match the log letter by letter. The key in lower case is accepted, and "many" is
	// read as 0 without a warning. The last line must still be applied.
	const struct
	{
		const TCHAR* Key;
		const TCHAR* Value;
		const TCHAR* Warning;
	} Lines[] = { { TEXT("Nonsense"), TEXT("1"), TEXT("Couldn't udpate network quality value: (Nonsense=1)") },
		{ TEXT("maxclientrate"), TEXT("many"), nullptr }, { TEXT("MaxDynamicBandwidth"), TEXT("654"), nullptr } };
	for (const auto& Line : Lines)
	{
		SetConfig(TEXT("NetworkQuality@7"), Line.Key, Line.Value, GScalabilityIni);
	}
	const FLogLines Log(TEXT("LogConfig"));
	Settings().ForceSetOptionValue(TEXT("KR.NetworkQuality"), FVariant(7), nullptr);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 1);
	EXPECT_TRUE(Log.Contains(Lines[0].Warning));
	// The rate goes to the config section of each of these drivers, whichever one a session will
	// use.
	for (const TCHAR* Driver : { TEXT("/Script/OnlineSubsystemUtils.IpNetDriver"), TEXT("/Script/SocketSubsystemEOS.NetDriverEOSBase"),
			 TEXT("/Script/SteamSockets.SteamSocketsNetDriver") })
	{
		EXPECT_EQ(GConfig->GetStr(Driver, TEXT("MaxClientRate"), GEngineIni), TEXT("0"));
	}
	EXPECT_EQ(GetDefault<AGameNetworkManager>()->MaxDynamicBandwidth, 654);
}

TEST_F(FUserSettings, SwitchBetweenTwoLanguagesUntilTheProgramEnds)
{
	FInternationalization& Cultures = FInternationalization::Get();
	// The culture belongs to the whole process, so it is remembered here and set again at the end.
	const FString Before = Cultures.GetCurrentCulture()->GetName();
	SetConfig(TEXT("Internationalization"), TEXT("Culture"), *Before, GEngineIni);
	const TStrongObjectPtr<UKRGameUserSettings> Own = Start();
	const auto Switch = [&]
	{
		Own->QuickSwitchLanguage();
		return Cultures.GetCurrentCulture()->GetName();
	};
	Own->SetPrimaryLanguage(TEXT("de"));
	Own->SetSecondaryLanguage(TEXT("FR"));
	EXPECT_EQ(Switch(), TEXT("de")) << "It is not enabled.";
	// From here on each switch goes to the other language: de to fr, back to de, and to fr again.
	// The code given as "FR" is reported as "fr".
	Own->ForceSetOptionValue(TEXT("KR.EnableQuickSwitchLanguage"), FVariant(true), nullptr);
	EXPECT_EQ(Switch(), TEXT("fr"));
	EXPECT_EQ(Switch(), TEXT("de"));
	EXPECT_EQ(Switch(), TEXT("fr"));
	// The current language is fr, yet the exit stores de: a quick switch lasts only for the run,
	// and the next start uses the primary language.
	Own->OnExitToDesktop();
	EXPECT_EQ(GConfig->GetStr(TEXT("Internationalization"), TEXT("Culture"), GEngineIni), TEXT("de"));

	Own->SetSecondaryLanguage(FString());
	// Without a secondary language the switch leads to the primary one.
	EXPECT_EQ(Switch(), TEXT("de"));
	EXPECT_EQ(GConfig->GetStr(TEXT("Internationalization"), TEXT("Culture"), GEngineIni), TEXT("de")) << "There is no other language.";
	Own->SetPrimaryLanguage(Before);
	Own->SaveSettings();
}
