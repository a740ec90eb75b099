/*
 * Changes video options as a player would and checks what becomes of them. Some tests press the
 * controls of the menu's rows, others set values in the store directly. A press first alters just
 * what the menu shows; ApplyChanges() carries it into the console variables and the config file,
 * and Start() then loads a second store from that file as a restart would. Departures() compares
 * shown values or console variables with the section of a preset and returns an empty text where
 * they agree.
 */
#include "UserSettingsFixture.h"

#include "Blueprint/WidgetTree.h"
#include "Components/TextBlock.h"
#include "Containers/StringConv.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/PlayerController.h"
#include "HAL/IConsoleManager.h"
#include "Settings/KRDynamicOptionsRow.h"
#include "Settings/KROptionsSettings.h"
#include "Settings/KROptionsValueController.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingCategory.h"

/** Chooses options through the rows of the sample game's menu. */
class FVideoMenu : public FUserSettings
{
public:
	FVideoMenu()
	{
		WriteFile(TEXT("()"), TEXT("()"));
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Empty"), { NM_Standalone });
		FString Error;
		APlayerController* Player = World.GetGameInstance()->CreateLocalPlayer(0, Error, true)->PlayerController;
		Menu = TStrongObjectPtr<UUserWidget>(CreateWidget<UKRUserWidget>(Player));
		Mappings = Settings().GetCategorizedSettingWidgets(World, Menu.Get());
		for (const FUserSettingCategoryMapping& Category : Mappings)
		{
			for (const FUserSettingSubCategoryMapping& SubCategory : Category.SubCategories)
			{
				for (UUserWidget* Row : SubCategory.SettingWidgets)
				{
					// The tests look rows up by this key. CastChecked stops the run if a category
					// yields a widget of another class, and a second row with the same key would
					// replace the first.
					Rows.Add(CastChecked<UKRDynamicOptionsRow>(Row)->GetUserSetting()->StrId,
						TStrongObjectPtr<UKRDynamicOptionsRow>(CastChecked<UKRDynamicOptionsRow>(Row)));
				}
			}
		}
	}

	UKROptionsValueController& Control(const TCHAR* Key) { return *Rows.FindChecked(Key)->GetValueControllerWidget(); }
	static FString TextIn(const UUserWidget& Widget, const TCHAR* Name)
	{
		return CastChecked<UTextBlock>(Widget.GetWidgetFromName(Name))->GetText().ToString();
	}
	FString Shown(const TCHAR* Key) { return TextIn(Control(Key), TEXT("Value")); }
	/** What a preset's row says about the settings that the preset chooses. */
	FString PresetState(const TCHAR* Key = TEXT("KR.VideoQuality")) { return TextIn(*Rows.FindChecked(Key), TEXT("State")); }

	/** Tells which settings a store shows, or which values their console variables have, where they differ from a preset's section. */
	static FString Departures(const UKRGameUserSettings& Store, int32 Preset, bool bConsoleVariables)
	{
		FString Result;
		GConfig->ForEachEntry(
			[&](const TCHAR* Key, const TCHAR* Text)
			{
				const FVariant Value = Store.GetOptionDisplayValue(Key, FVariant());
				// The section may hold words as well as numbers. ToBool is true for "True" but
				// also for "3", so the numeric test keeps 3 from becoming 1, while "False" goes
				// through Atoi and gives 0.
				const int32 Expected = FCString::ToBool(Text) && !FCString::IsNumeric(Text) ? 1 : FCString::Atoi(Text);
				// For console variables, each key of the section has to name a registered one. A
				// fraction is cut off, so 2.9 counts as 2. A bool has its own branch because
				// FVariant insists on the type it holds.
				const int32 Actual = bConsoleVariables       ? int32(IConsoleManager::Get().FindConsoleVariable(Key)->GetFloat())
					: Value.GetType() == EVariantTypes::Bool ? int32(Value.GetValue<bool>())
															 : Value.GetValue<int32>();
				Result += Actual == Expected ? FString() : FString::Printf(TEXT("%s=%d "), Key, Actual);
			},
			*FString::Printf(TEXT("VideoQuality@%d"), Preset), GScalabilityIni);
		return Result;
	}

	// The garbage collector does not look into a plain C++ class, so the strong pointers here and
	// in Rows keep the widgets alive during a test.
	TStrongObjectPtr<UUserWidget> Menu;
	TArray<FUserSettingCategoryMapping> Mappings;
	TMap<FString, TStrongObjectPtr<UKRDynamicOptionsRow>> Rows;
};

TEST_F(FVideoMenu, SpreadsAPresetAndShowsWhenThePlayerHasLeftIt)
{
	UKRGameUserSettings& Own = Settings();
	// Joined, the three texts need one comparison, and a failure prints the keys that differ. The
	// starting point is preset 2, which the menu calls High.
	EXPECT_EQ(Departures(Own, 2, false) + Departures(Own, 2, true) + PresetState(), TEXT(""));

	// Chosen
	Control(TEXT("KR.VideoQuality")).OnOptionIncreased();
	EXPECT_EQ(Shown(TEXT("KR.VideoQuality")), TEXT("Ultra"));
	EXPECT_EQ(Departures(Own, 3, false) + PresetState(), TEXT(""));
	// The shown values already follow preset 3 while the option value is still 2, so the two
	// getters disagree as long as a change is pending.
	EXPECT_EQ(Own.GetIntOptionValue(TEXT("sg.PostProcessQuality")), 2) << "It waits until the changes are applied.";

	// Left and reverted
	Control(TEXT("sg.FoliageQuality")).OnOptionDecreased();
	EXPECT_EQ(PresetState(), TEXT("Custom"));
	Own.RevertUnsavedChanges();
	EXPECT_FALSE(Own.HasAnyUnsavedOptionValueChanges());
	EXPECT_EQ(Departures(Own, 2, false) + Departures(Own, 2, true) + PresetState(), TEXT(""));
	EXPECT_EQ(Shown(TEXT("KR.VideoQuality")), TEXT("High"));

	// Applied
	Control(TEXT("KR.VideoQuality")).OnOptionIncreased();
	// The foliage step follows the preset and has to survive the common ApplyChanges(), leaving 2
	// where preset 3 asks for 3.
	Control(TEXT("sg.FoliageQuality")).OnOptionDecreased();
	Own.ApplyChanges();
	Tick();
	EXPECT_FALSE(Own.HasAnyUnsavedOptionValueChanges());
	EXPECT_EQ(Departures(Own, 3, true), TEXT("sg.FoliageQuality=2 "));
	EXPECT_EQ(PresetState(), TEXT("Custom"));
	EXPECT_EQ(IConsoleManager::Get().FindConsoleVariable(TEXT("pool.light.count"))->GetInt(), 100);
	EXPECT_TRUE(ReadFile(TEXT("mIntValues")).Contains(TEXT("(\"KR.VideoQuality\", 3)")));
	EXPECT_EQ(Departures(*Start(), 3, false), TEXT("sg.FoliageQuality=2 ")) << "after a restart too";

	// Reset
	Own.ResetAllSettingsToDefault();
	Own.SaveSettings();
	Tick();
	EXPECT_FALSE(Own.HasAnyUnsavedOptionValueChanges());
	EXPECT_EQ(Departures(Own, 2, false) + Departures(Own, 2, true) + PresetState(), TEXT(""));
	// Defaults are left out of the file, so the list is empty and does not name preset 2.
	EXPECT_EQ(ReadFile(TEXT("mIntValues")), TEXT("()"));
}

TEST_F(FVideoMenu, ChoosesTheUpscalingPresetThatSuitsTheAntiAliasing)
{
	UKRGameUserSettings& Own = Settings();
	const TCHAR* const Method = TEXT("r.AntiAliasingMethod");
	const TCHAR* const Preset = TEXT("sg.TSRPreset");
	ASSERT_EQ(Shown(Preset), TEXT("Balanced"));
	Control(Method).OnOptionDecreased();
	EXPECT_EQ(Shown(Method) + TEXT(" ") + Shown(Preset), TEXT("Temporal Off"));
	EXPECT_FALSE(Control(Preset).IsOptionEditable());
	Control(Method).OnOptionIncreased();
	EXPECT_EQ(Shown(Preset), TEXT("Balanced")) << "taken back";

	Control(Method).OnOptionDecreased();
	Own.RevertUnsavedChanges();
	EXPECT_EQ(Shown(Method) + TEXT(" ") + Shown(Preset), TEXT("Super Resolution Balanced"));
	EXPECT_FALSE(Own.HasAnyUnsavedOptionValueChanges());

	// The preset brings a screen percentage, and a later choice of the player counts.
	Control(Preset).OnOptionIncreased();
	Own.ApplyChanges();
	Tick();
	EXPECT_EQ(Own.GetFloatOptionValue(TEXT("r.ScreenPercentage")), 80.f);
	EXPECT_EQ(PresetState(Preset), TEXT(""));
	// 79.9 lies so near the preset's 80 that a comparison of rounded numbers would miss the
	// difference. The setting's own default is the harder case: it also departs from the preset,
	// so it has to be stored as a choice and not dropped as a default.
	for (const float Percentage : { 79.9f, Own.FindUserSetting(TEXT("r.ScreenPercentage"))->GetDefaultValue().GetValue<float>() })
	{
		Own.SetFloatOptionValue(TEXT("r.ScreenPercentage"), Percentage);
		Own.ApplyChanges();
		EXPECT_EQ(PresetState(Preset), TEXT("Custom"));
		EXPECT_EQ(Start()->GetFloatOptionValue(TEXT("r.ScreenPercentage")), Percentage);
		EXPECT_FLOAT_EQ(IConsoleManager::Get().FindConsoleVariable(TEXT("r.ScreenPercentage"))->GetFloat(), Percentage) << "A start keeps it.";
	}

	Control(Method).OnOptionDecreased();
	Control(Method).OnOptionIncreased();
	EXPECT_EQ(Shown(Preset), TEXT("Quality")) << "The applied preset returns.";
}

TEST_F(FVideoMenu, SetsTheVariablesThatDependOnAQuality)
{
	// The rows run in order on one store and build on each other. The second turns motion blur on
	// again before the next three change the post-processing quality, where 0 gives 1, 4 gives 4
	// and 5 gives -1.
	const struct
	{
		const TCHAR* Key;
		FVariant Value;
		const TCHAR* Variable;
		int32 Expected;
	} Cases[] = { { TEXT("KR.MotionBlurEnabled"), FVariant(false), TEXT("r.MotionBlurQuality"), 0 },
		{ TEXT("KR.MotionBlurEnabled"), FVariant(true), TEXT("r.MotionBlurQuality"), 3 },
		{ TEXT("sg.PostProcessQuality"), FVariant(0), TEXT("r.MotionBlurQuality"), 1 },
		{ TEXT("sg.PostProcessQuality"), FVariant(4), TEXT("r.MotionBlurQuality"), 4 },
		{ TEXT("sg.PostProcessQuality"), FVariant(5), TEXT("r.MotionBlurQuality"), -1 },
		{ TEXT("sg.FoliageQuality"), FVariant(1), TEXT("foliage.DitheredLOD"), 0 }, { TEXT("sg.FoliageQuality"), FVariant(2), TEXT("foliage.DitheredLOD"), 1 },
		{ TEXT("sg.CloudQuality"), FVariant(-1), TEXT("r.VolumetricCloud"), 0 }, { TEXT("sg.CloudQuality"), FVariant(3), TEXT("r.VolumetricCloud"), 1 },
		{ TEXT("sg.CloudQuality"), FVariant(0), TEXT("r.VolumetricCloud.SampleMinCount"), 1 },
		{ TEXT("sg.PoolLightQuality"), FVariant(0), TEXT("pool.light.count"), 10 } };
	for (const auto& Case : Cases)
	{
		Settings().ForceSetOptionValue(Case.Key, Case.Value, nullptr);
		EXPECT_EQ(IConsoleManager::Get().FindConsoleVariable(Case.Variable)->GetInt(), Case.Expected)
			<< TCHAR_TO_UTF8(Case.Key) << "=" << TCHAR_TO_UTF8(*UKRUserSettingApplyType::VariantAsString(Case.Value));
	}
	Settings().SetIntOptionValue(TEXT("sg.CloudQuality"), -1);
	Settings().SetIntOptionValue(TEXT("sg.FoliageQuality"), 1);
	Settings().ApplyChanges();
	for (const TCHAR* Variable : { TEXT("r.VolumetricCloud"), TEXT("foliage.DitheredLOD") })
	{
		// Set to 1 first, the variable cannot pass with a 0 left from before. The priority stays
		// as it is, because the console ignores a write of lower priority than the last one.
		IConsoleManager::Get().FindConsoleVariable(Variable)->SetWithCurrentPriority(TEXT("1"));
		Start();
		EXPECT_EQ(IConsoleManager::Get().FindConsoleVariable(Variable)->GetInt(), 0) << "after a restart too: " << TCHAR_TO_UTF8(Variable);
	}

	SetConfig(TEXT("VideoQuality@1"), TEXT("KR.UpScalingMethod"), TEXT("3"), GScalabilityIni);
	Settings().SetIntOptionValue(TEXT("KR.VideoQuality"), 1);
	EXPECT_EQ(Settings().GetOptionDisplayValue(TEXT("KR.UpScalingMethod"), FVariant()).GetValue<int32>(), 0) << "No preset turns an upscaler on.";
}

TEST_F(FVideoMenu, TellsEachWorldHowFarToLoadPlants)
{
	// A command of the same name takes the place of the engine's.
	FString Told;
	// The delegate refers to the local Told, so the command has to be unregistered before the test
	// returns.
	IConsoleObject* const Command = IConsoleManager::Get().RegisterConsoleCommand(TEXT("wp.Runtime.OverrideRuntimeSpatialHashLoadingRange"), TEXT(""),
		FConsoleCommandWithWorldAndArgsDelegate::CreateLambda(
			[&Told](const TArray<FString>& Args, UWorld* World) { Told += World->GetMapName() + TEXT(" ") + FString::Join(Args, TEXT(" ")) + TEXT("; "); }));
	// -1 gets the range of level 1, and 7 gets that of level 4. Level 3 comes last because the
	// world opened afterwards is expected to be told its 102400.
	const TPair<int32, int32> Ranges[] = { { -1, 51200 }, { 0, 38400 }, { 1, 51200 }, { 2, 76800 }, { 4, 204800 }, { 7, 204800 }, { 3, 102400 } };
	for (const TPair<int32, int32>& Case : Ranges)
	{
		Told.Empty();
		Settings().ForceSetOptionValue(TEXT("sg.FoliageLoadDistance"), FVariant(Case.Key), nullptr);
		EXPECT_TRUE(Told.Contains(FString::Printf(TEXT("Empty -grid=3 -range=%d; "), Case.Value))) << Case.Key;
	}
	Told.Empty();
	OpenWorld(TEXT("/Game/Maps/Start"));
	EXPECT_TRUE(Told.Contains(TEXT("Start -grid=3 -range=102400"))) << "A new world is told when it begins play.";
	IConsoleManager::Get().UnregisterConsoleObject(Command, false);
}

TEST_F(FVideoMenu, SuitsTheHardwareThatABenchmarkHasMeasured)
{
	using FTable = TMap<int32, float>;
	UKROptionsSettings* const Options = ChangeDefaults<UKROptionsSettings>();
	const FTable Rising = { { 0, 0.f }, { 1, 150.f }, { 2, 300.f }, { 3, 600.f } };
	const FTable Falling = { { 3, 600.f }, { 2, 300.f }, { 1, 150.f }, { 0, 0.f } };
	// The expected levels fit a walk through the table that keeps the last threshold reached. In
	// Rising, 450 passes 0, 150 and 300 and ends at level 2; in Falling it passes 300, 150 and 0
	// and ends at level 0. A score equal to a threshold reaches it. The score 200 stands last
	// because its level 1 is needed again below.
	const struct
	{
		const FTable& Table;
		float Score;
		int32 Level;
	} Cases[] = { { Rising, 450.f, 2 }, { Rising, 600.f, 3 }, { Rising, 149.9f, 0 }, { Rising, -1.f, 0 }, { Falling, 450.f, 0 }, { FTable(), 0.f, 3 },
		{ Rising, 200.f, 1 } };
	UKRGameUserSettings& Own = Settings();
	for (const auto& Case : Cases)
	{
		Options->mVideoQualityBenchmarkMapping = Case.Table;
		Scalability::FQualityLevels Result;
		Result.GPUBenchmarkResults = Case.Score;
		Scalability::SetBenchmarkResult(Result);
		const FLogLines Log;
		EXPECT_EQ(Own.RunAndApplyHardwareBenchmark(10, 1.f, 1.f), TEXT("New Graphic Values Selected"));
		EXPECT_EQ(Own.GetIntUIDisplayValue(TEXT("KR.VideoQuality")), Case.Level) << Case.Score;
		EXPECT_EQ(Departures(Own, Case.Level, false), TEXT(""));
		EXPECT_EQ(Log.Count(TEXT("No mappings available for video quality benchmark. Falling back to 3")), int32(Case.Table.IsEmpty()));
	}
	Own.RevertUnsavedChanges();

	// As a default it leaves the player's own choices alone, and a reset returns to it.
	const TStrongObjectPtr<UKRGameUserSettings> Fresh = Start();
	Fresh->SetIntOptionValue(TEXT("sg.FoliageQuality"), 3);
	Fresh->ApplyChanges();
	// The first call runs the benchmark and the second turns its result into defaults. The score
	// is still 200, so these are the values of preset 1, while the chosen foliage keeps its 3
	// until the reset.
	Fresh->RunHardwareBenchmark();
	Fresh->SetDefaultValuesFromHardwareBenchmark();
	EXPECT_EQ(Departures(*Fresh, 1, false), TEXT("sg.FoliageQuality=3 "));
	Fresh->ResetAllSettingsToDefault();
	EXPECT_EQ(Departures(*Fresh, 1, false), TEXT(""));
	Scalability::SetBenchmarkResult({});
}
