/*
 * Checks the rules of a session, which UKRAdvancedGameSettings keeps separately for each world.
 * Rules chosen in the menu's world are turned into a list of key=value pairs, passed in the URL,
 * and applied by the world that is opened with it. The tests also feed damaged lists to the
 * reader, and check the form as a map and the switch to creative mode. What holds in a world is
 * compared through ChangedIn.
 */
#include "SettingsTypes.h"
#include "WorldFixture.h"

#include "Containers/StringConv.h"
#include "KRGameState.h"
#include "Settings/KRAdvancedGameSettings.h"

class FSessionRules : public FWorldFixture
{
public:
	static UKRAdvancedGameSettings& RulesOf(const FTestWorld& World) { return *World->GetSubsystem<UKRAdvancedGameSettings>(); }
	FTestWorld& OpenMenu() { return OpenWorld(TEXT("/Game/Maps/Start?game=/Tests/MenuGameMode.MenuGameMode_C")); }

	/** All rules that are not at their default, as "key=value". */
	static FString ChangedIn(const FTestWorld& World)
	{
		// Only applied values are looked at, so a pending change does not appear. Each entry ends
		// with a blank, the last one too, and the expected texts must do the same.
		FString Result;
		TArray<UKRUserSettingApplyType*> Rules;
		RulesOf(World).GetAllUserSettings(Rules);
		for (const UKRUserSettingApplyType* Rule : Rules)
		{
			if (!Rule->IsDefaultValueApplied())
			{
				Result += Rule->GetKey() + TEXT("=") + UKRUserSettingApplyType::VariantAsString(Rule->GetAppliedValue()) + TEXT(" ");
			}
		}
		return Result;
	}
};

TEST_F(FSessionRules, HoldInTheSessionThatIsOpenedWithThem)
{
	FTestWorld& Menu = OpenMenu();
	UKRAdvancedGameSettings& Chosen = RulesOf(Menu);
	Chosen.SetIntOptionValue(TEXT("KR.GameRules.StartingTier"), 3);
	Chosen.SetBoolOptionValue(TEXT("KR.GameRules.NoPower"), true);
	Chosen.SetBoolOptionValue(TEXT("KR.PlayerRules.FlightMode"), true);
	Chosen.ApplyChanges();
	EXPECT_FALSE(Chosen.GetBoolOptionValue(TEXT("KR.GameRules.NoPower"))) << "the menu itself has no rules";

	const FString Text = Chosen.SerializeSettingsToString();
	// The exact text is compared because other worlds read it from their URL: a change of the
	// encoding would also break the strings in the next test.
	EXPECT_EQ(Text, TEXT("KR.GameRules.StartingTier=DgAAAAQAAAADAAAA,KR.GameRules.NoPower=AgAAAAQAAAABAAAA,KR.PlayerRules.FlightMode=AgAAAAQAAAABAAAA"));
	FTestWorld& Session = OpenWorld(TEXT("/Game/Maps/Start?advancedGameSettings=") + Text);
	EXPECT_EQ(ChangedIn(Session), TEXT("KR.GameRules.StartingTier=3 KR.GameRules.NoPower=True KR.PlayerRules.FlightMode=True "));
	// Rules from the URL are applied during opening and do not wait as pending changes.
	EXPECT_FALSE(RulesOf(Session).HasAnyUnsavedOptionValueChanges());
	EXPECT_TRUE(Session->GetGameState<AKRGameState>()->IsCreativeModeEnabled());
	EXPECT_EQ(ChangedIn(OpenWorld(TEXT("/Game/Maps/Start"))), TEXT("")) << "each world has its own";
}

TEST_F(FSessionRules, SkipWhatCannotBeRead)
{
	// Keys may differ in case, and a doubled equals sign or a trailing comma does no harm. In the
	// third text, four entries fail: one without a value, one without a key, one with an
	// unreadable value and one with an unknown key. Each costs one warning, and the valid entry
	// after them is still read.
	const struct
	{
		const TCHAR* Text;
		const TCHAR* Rules;
		int32 NumWarnings;
	} Cases[] = { { TEXT(""), TEXT(""), 0 }, { TEXT("kr.gamerules.nopower==AgAAAAQAAAABAAAA,"), TEXT("KR.GameRules.NoPower=True "), 0 },
		{ TEXT("KR.GameRules.NoPower,=,KR.GameRules.NoPower=A=B,KR.Nothing=AgAAAAQAAAABAAAA,KR.GameRules.StartingTier=DgAAAAQAAAACAAAA"),
			TEXT("KR.GameRules.StartingTier=2 "), 4 },
		{ TEXT("KR.GameRules.NoPower=!!!!,KR.GameRules.NoPower=AgAA"), TEXT(""), 2 },
		{ TEXT("KR.GameRules.NoPower=DgAAAAQAAAABAAAA"), TEXT(""), 1 }, // a number for a truth value
		{ TEXT("KR.GameRules.StartingTier=DgAAAAEAAAAC"), TEXT(""), 1 }, // of one byte
		{ TEXT("KR.GameRules.StartingTier=DgAAAP///38CAAAA"), TEXT(""), 1 }, // of two thousand million bytes
		{ TEXT("KR.GameRules.NoPower=AgAAAAQAAAAJAAAA"), TEXT(""), 1 } }; // neither true nor false
	for (const auto& Case : Cases)
	{
		FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start"));
		// Created after the world is opened, so that warnings from the opening are not counted.
		const FLogLines Log(TEXT("LogUserSetting"));
		RulesOf(World).DeserializeSettingsFromString(Case.Text);
		EXPECT_EQ(ChangedIn(World), Case.Rules) << TCHAR_TO_UTF8(Case.Text);
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), Case.NumWarnings) << TCHAR_TO_UTF8(Case.Text);
		CloseWorld(World);
	}
}

TEST_F(FSessionRules, MakeAGameCreativeUnlessItOnlyStartsInTheFirstTier)
{
	FTestWorld& Menu = OpenMenu();
	UKRAdvancedGameSettings& Rules = RulesOf(Menu);
	// InMap is null where the tier must not be written: 0 and 1 leave the map and the text empty
	// and the game normal, while 2 appears in both and asks for creative mode.
	const struct
	{
		int32 Tier;
		const TCHAR* InMap;
	} Cases[] = { { 0, nullptr }, { 1, nullptr }, { 2, TEXT("2") } };
	for (const auto& Case : Cases)
	{
		// The value is never applied in this loop, so the map and the text must come from the
		// pending choice.
		Rules.SetIntOptionValue(TEXT("KR.GameRules.StartingTier"), Case.Tier);
		TMap<FString, FString> Map;
		Rules.SerializeSettingsToMap(Map);
		EXPECT_EQ(Rules.HasChangesThatShouldEnableCreativeMode(), Case.InMap != nullptr) << Case.Tier;
		EXPECT_EQ(Map.Num(), Case.InMap ? 1 : 0);
		EXPECT_EQ(Map.FindRef(TEXT("KR.GameRules.StartingTier")), FString(Case.InMap));
		EXPECT_EQ(Rules.SerializeSettingsToString().IsEmpty(), !Case.InMap);
	}

	FTestWorld& Session = OpenWorld(TEXT("/Game/Maps/Start"));
	const AKRGameState& State = *Session->GetGameState<AKRGameState>();
	// A map holds plain text such as "True" instead of encoded values. Keys match without regard
	// to case and unknown ones are skipped. The rules stay pending, so neither they nor creative
	// mode take effect before ApplyChanges.
	RulesOf(Session).ApplySettingsFromMap({ { TEXT("kr.gamerules.nopower"), TEXT("True") }, { TEXT("KR.Nothing"), TEXT("1") } });
	EXPECT_EQ(ChangedIn(Session), TEXT(""));
	EXPECT_FALSE(State.IsCreativeModeEnabled());
	RulesOf(Session).ApplyChanges();
	EXPECT_EQ(ChangedIn(Session), TEXT("KR.GameRules.NoPower=True "));
	EXPECT_TRUE(State.IsCreativeModeEnabled());
}
