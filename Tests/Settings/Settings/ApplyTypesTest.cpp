/*
 * Puts single settings through picks, applies, resets, restarts and forced values, and compares
 * what is then in force, shown, saved, held by the console variable and told to subscribers. A
 * test adds a setting to the store, acts on it directly or through the store by its key, and reads
 * the result back. SetValue makes a pick that waits for OnApply, except with the instant type,
 * while ForceSetValue needs no OnApply. The tables add their setting anew for each case, so that
 * none starts from what the one before it left.
 */
#include "SettingsTypes.h"
#include "WorldFixture.h"

#include "Containers/StringConv.h"
#include "HAL/IConsoleManager.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingApplyTypes.h"
#include "UObject/StrongObjectPtr.h"

#include <limits>

// The store and the subscriber are objects of the engine in a plain C++ class, where the garbage
// collector sees no references. The strong pointers keep them alive for the whole test.
class FApplyTypes : public FWorldFixture
{
public:
	// Gives a value as text for comparison. A variant without a value reads "Empty", which is how
	// the table below tells "nothing saved" from a saved default.
	static FString Say(const FVariant& Value) { return UKRUserSettingApplyType::VariantAsString(Value); }

	TStrongObjectPtr<UTestOptionStore> Store{ NewObject<UTestOptionStore>() };
	TStrongObjectPtr<UTestSubscriber> Subscriber{ NewObject<UTestSubscriber>() };
};

/**
 * What becomes of a choice. The default is 1, the user had chosen 5 before, and now chooses 7. Each cell tells the value in
 * force, the one that a menu shows, the one that is saved, the one of the console variable, and what subscribers were told.
 */
TEST_F(FApplyTypes, DecideWhenAChoiceCounts)
{
	struct FStep
	{
		const TCHAR* Name;
		// A plain function pointer, so the lambdas of the table cannot capture anything.
		void (*Do)(UKRUserSettingApplyType& Setting);
	};
	// Static, because a lambda without captures may use a local variable only if it is static.
	static const auto Pick = [](UKRUserSettingApplyType& Setting) { Setting.SetValue(FVariant(7)); };
	static const auto PickAndApply = [](UKRUserSettingApplyType& Setting)
	{
		Pick(Setting);
		Setting.OnApply(true);
	};
	const FStep Steps[] = { { TEXT("pick"), [](UKRUserSettingApplyType& Setting) { Pick(Setting); } },
		{ TEXT("apply"), [](UKRUserSettingApplyType& Setting) { PickAndApply(Setting); } },
		{ TEXT("revert"),
			[](UKRUserSettingApplyType& Setting)
			{
				Pick(Setting);
				Setting.ClearPendingChanges();
			} },
		{ TEXT("reset"),
			[](UKRUserSettingApplyType& Setting)
			{
				Pick(Setting);
				Setting.ResetToDefaultValue(false);
			} },
		{ TEXT("forced reset"),
			[](UKRUserSettingApplyType& Setting)
			{
				Pick(Setting);
				Setting.ResetToDefaultValue(true);
			} },
		{ TEXT("end of the session"),
			[](UKRUserSettingApplyType& Setting)
			{
				PickAndApply(Setting);
				// For the type that waits for a session restart this is where the applied 7 comes
				// into force: 5 7 7 5 before it, 7 7 7 7 after it.
				Setting.OnPreSessionRestart();
			} },
		{ TEXT("new start"),
			[](UKRUserSettingApplyType& Setting)
			{
				PickAndApply(Setting);
				// Taken before Init, so that only the saved value crosses over, as between two
				// runs of the game. The plain type then tells 7 twice, once for the apply and once
				// for the new start; the restart types, which held the 7 back, tell it once.
				const FVariant Saved = Setting.GetValueToSave();
				Setting.Init(Setting.UserSetting);
				Setting.LoadValue(Saved);
			} },
		{ TEXT("reset until the end of the session"),
			[](UKRUserSettingApplyType& Setting)
			{
				// Nothing is picked first, so the instant type tells only the 1 here, and not 7
				// and 1 as in the resets above.
				Setting.ResetToDefaultValue(false);
				Setting.OnPreSessionRestart();
			} },
		{ TEXT("force"),
			[](UKRUserSettingApplyType& Setting)
			{
				Pick(Setting);
				// The forced 9 also drops the waiting 7: the menu shows 9 and not the pick.
				Setting.ForceSetValue(FVariant(9), true);
			} },
		{ TEXT("force what is in force"), [](UKRUserSettingApplyType& Setting)
			{
				Pick(Setting);
				// 5 is already in force, so the plain type tells nobody, yet the pick is dropped.
				// The instant type had put 7 in force and so tells 7 and then 5.
				Setting.ForceSetValue(FVariant(5), true);
			} } };
	const struct
	{
		UClass* Class;
		bool bIsInMainMenu;
		// One cell for each entry of Steps, in the same order, so a new step needs a new cell in
		// every row. "5 7 5 5 ()" after a pick means that 7 is only shown, while 5 is in force,
		// saved and in the console variable, and nobody was told.
		const TCHAR* Expected[UE_ARRAY_COUNT(Steps)];
	} Types[] = { { UKRUserSettingApplyType::StaticClass(), false,
					  { TEXT("5 7 5 5 ()"), TEXT("7 7 7 7 (7)"), TEXT("5 5 5 5 ()"), TEXT("1 1 Empty 1 (1)"), TEXT("1 1 Empty 1 (1)"), TEXT("7 7 7 7 (7)"),
						  TEXT("7 7 7 7 (7 7)"), TEXT("1 1 Empty 1 (1)"), TEXT("9 9 9 9 (9)"), TEXT("5 5 5 5 ()") } },
		{ UKRUserSettingApplyType_UpdateInstantly::StaticClass(), false,
			{ TEXT("7 7 5 7 (7)"), TEXT("7 7 7 7 (7)"), TEXT("5 5 5 5 (7 5)"), TEXT("1 1 Empty 1 (7 1)"), TEXT("1 1 Empty 1 (7 1)"), TEXT("7 7 7 7 (7)"),
				TEXT("7 7 7 7 (7 7)"), TEXT("1 1 Empty 1 (1)"), TEXT("9 9 9 9 (7 9)"), TEXT("5 5 5 5 (7 5)") } },
		{ UKRUserSettingApplyType_RequireGameRestart::StaticClass(), false,
			{ TEXT("5 7 5 5 ()"), TEXT("5 7 7 5 ()"), TEXT("5 5 5 5 ()"), TEXT("5 1 1 5 ()"), TEXT("1 1 Empty 1 (1)"), TEXT("5 7 7 5 ()"), TEXT("7 7 7 7 (7)"),
				TEXT("5 1 1 5 ()"), TEXT("9 9 9 9 (9)"), TEXT("5 5 5 5 ()") } },
		{ UKRUserSettingApplyType_RequireSessionRestart::StaticClass(), false,
			{ TEXT("5 7 5 5 ()"), TEXT("5 7 7 5 ()"), TEXT("5 5 5 5 ()"), TEXT("5 1 5 5 ()"), TEXT("1 1 Empty 1 (1)"), TEXT("7 7 7 7 (7)"), TEXT("7 7 7 7 (7)"),
				TEXT("1 1 1 1 (1)"), TEXT("9 9 9 9 (9)"), TEXT("5 5 5 5 ()") } },
		{ UKRUserSettingApplyType_RequireSessionRestart::StaticClass(), true,
			{ TEXT("5 7 5 5 ()"), TEXT("7 7 7 7 (7)"), TEXT("5 5 5 5 ()"), TEXT("1 1 Empty 1 (1)"), TEXT("1 1 Empty 1 (1)"), TEXT("7 7 7 7 (7)"),
				TEXT("7 7 7 7 (7 7)"), TEXT("1 1 Empty 1 (1)"), TEXT("9 9 9 9 (9)"), TEXT("5 5 5 5 ()") } } };

	for (const auto& Type : Types)
	{
		// The session type is listed twice, as the store's answer decides how it acts. In the main
		// menu its row is the same as that of the plain type: an apply counts at once.
		Store->bIsInMainMenu = Type.bIsInMainMenu;
		for (int32 Step = 0; Step < int32(UE_ARRAY_COUNT(Steps)); ++Step)
		{
			UKRUserSettingApplyType& Setting = *Store->Add(TEXT("Test.Choice"), FVariant(1), Type.Class);
			// Loaded before anyone subscribes, or the 5 would stand at the head of what was told.
			Setting.LoadValue(FVariant(5));
			UTestSubscriber* Told = NewObject<UTestSubscriber>();
			Setting.AddSubscriber(FOnOptionUpdated::CreateUObject(Told, &UTestSubscriber::OnUpdated));

			Steps[Step].Do(Setting);
			// All five results go into one string, so that a failure shows the whole state and not
			// just the part that differs.
			const FString Outcome = FString::Printf(TEXT("%s %s %s %d (%s)"), *Say(Setting.GetAppliedValue()), *Say(Setting.GetDisplayValue()),
				*Say(Setting.GetValueToSave()), IConsoleManager::Get().FindConsoleVariable(TEXT("Test.Choice"))->GetInt(), *Told->Told);
			EXPECT_EQ(Outcome, Type.Expected[Step]) << TCHAR_TO_UTF8(*Type.Class->GetName()) << (Type.bIsInMainMenu ? " in the main menu, " : ", ")
													<< TCHAR_TO_UTF8(Steps[Step].Name);
		}
	}
}

// Applies a 3 over a default of 1 and checks that only the two restart types report a restart,
// each its own kind, and record the waiting value once.
TEST_F(FApplyTypes, RecordWhatWaitsForARestart)
{
	const struct
	{
		UClass* Class;
		bool bGame, bSession;
	} Cases[] = { { UKRUserSettingApplyType::StaticClass(), false, false }, { UKRUserSettingApplyType_UpdateInstantly::StaticClass(), false, false },
		{ UKRUserSettingApplyType_RequireGameRestart::StaticClass(), true, false },
		{ UKRUserSettingApplyType_RequireSessionRestart::StaticClass(), false, true } };
	for (const auto& Case : Cases)
	{
		UKRUserSettingApplyType& Setting = *Store->Add(TEXT("Test.Restart"), FVariant(1), Case.Class);
		FString Recorded;
		// Recorded belongs to this round of the loop and is captured by reference, so the setting
		// must not record anything after the round. Entries are joined without a separator, so a
		// second one would spoil the comparison below.
		Setting.OnRestartValueRecorded.AddLambda([&Recorded](const FString& Key, const FVariant& Value) { Recorded += Key + TEXT("=") + Say(Value); });
		// The key is written in lower case on purpose: it must find the setting, and the record
		// must still carry the spelling given to Add.
		Store->SetIntOptionValue(TEXT("test.restart"), 3);
		EXPECT_TRUE(Store->HasAnyUnsavedOptionValueChanges());
		Store->ApplyChanges();
		EXPECT_FALSE(Store->HasAnyUnsavedOptionValueChanges());
		EXPECT_EQ(Store->GetRequireGameRestart(), Case.bGame);
		EXPECT_EQ(Store->GetRequireSessionRestart(), Case.bSession);
		EXPECT_EQ(Store->HasAnyPendingRestartOptionValue(TEXT("Test.Restart")), Case.bGame || Case.bSession);
		EXPECT_EQ(Recorded, Case.bGame || Case.bSession ? TEXT("Test.Restart=3") : TEXT(""));

		// The value in force, chosen again, needs no restart.
		Store->SetIntOptionValue(TEXT("Test.Restart"), Store->GetIntOptionValue(TEXT("Test.Restart")));
		// For the restart types the value in force is still the 1, so applying it takes back the
		// waiting 3 and the need for a restart with it.
		Store->ApplyChanges();
		EXPECT_FALSE(Store->GetRequireGameRestart() || Store->GetRequireSessionRestart());
	}
}

// A given value is converted to the type of the default if it fits, and otherwise refused, which
// leaves the default in force. Forcing and choosing must agree on this.
TEST_F(FApplyTypes, KeepTheTypeOfTheSetting)
{
	const float Infinite = std::numeric_limits<float>::infinity();
	const struct
	{
		// For an integer 2.f becomes 2, but 2.5f has a fraction and 3e9f is above the largest
		// int32, 2147483647, so both leave the 4. A text is not parsed, even if it reads as a
		// number, and infinity is refused for a float.
		FVariant Default, Given;
		const TCHAR* InForce;
	} Cases[] = { { FVariant(300.f), FVariant(120), TEXT("120.0") }, { FVariant(300.f), FVariant(true), TEXT("1.0") },
		{ FVariant(300.f), FVariant(Infinite), TEXT("300.0") }, { FVariant(300.f), FVariant(TEXT("120")), TEXT("300.0") },
		{ FVariant(300.f), FVariant(), TEXT("300.0") }, { FVariant(4), FVariant(2.f), TEXT("2") }, { FVariant(4), FVariant(2.5f), TEXT("4") },
		{ FVariant(4), FVariant(3e9f), TEXT("4") }, { FVariant(4), FVariant(true), TEXT("1") }, { FVariant(false), FVariant(7), TEXT("True") },
		{ FVariant(true), FVariant(0.f), TEXT("False") } };
	for (const auto& Case : Cases)
	{
		for (const bool bForced : { true, false })
		{
			UKRUserSettingApplyType& Setting = *Store->Add(TEXT("Test.Type"), Case.Default);
			if (bForced)
			{
				Setting.ForceSetValue(Case.Given, true);
			}
			else
			{
				// A refused value leaves nothing to apply, so OnApply then changes nothing.
				Setting.SetValue(Case.Given);
				Setting.OnApply(true);
			}
			EXPECT_EQ(Say(Setting.GetAppliedValue()), Case.InForce) << TCHAR_TO_UTF8(*Say(Case.Given)) << " for " << TCHAR_TO_UTF8(*Say(Case.Default));
		}
	}

	// One without a default takes the type of its first value.
	UKRUserSettingApplyType& Free = *Store->Add(TEXT("Test.Free"), FVariant());
	Free.LoadValue(FVariant(2));
	Free.LoadValue(FVariant(3.f));
	// Variants are equal only if their types are too, so this also proves that 3.f was stored as
	// an integer, the type that the 2 had set.
	EXPECT_TRUE(Free.GetAppliedValue() == FVariant(3));
}

TEST_F(FApplyTypes, IgnoreTheJitterOfASliderUntilItMoves)
{
	UKRUserSettingApplyType& Setting = *Store->Add(TEXT("Test.Slider"), FVariant(0.5f));
	// 0.0009 away from the value in force, which is too little to count as a pick; the 0.002 of
	// the next one is enough.
	Setting.SetValue(FVariant(0.5009f));
	EXPECT_TRUE(Setting.GetPendingValue().IsEmpty());
	Setting.SetValue(FVariant(0.502f));
	EXPECT_TRUE(Setting.HasPendingChanges());
	// With a pick waiting, even a step back to the old value must be taken, or the slider would be
	// stuck at 0.502. The pending value is then there but equals the one in force, so it is no
	// change and there is nothing to apply.
	Setting.SetValue(FVariant(0.5f));
	EXPECT_TRUE(Setting.GetPendingValue() == FVariant(0.5f)) << "back to where it was";
	EXPECT_FALSE(Setting.HasPendingChanges());
	EXPECT_FALSE(Setting.OnApply(true));
	EXPECT_TRUE(Setting.GetValueToSave().IsEmpty()) << "nothing was chosen";
}

TEST_F(FApplyTypes, KeepWhatCannotBeReversedAndFollowAnotherDefault)
{
	UKRUserSettingApplyType& Setting = *Store->Add(TEXT("Test.Kept"), FVariant(1));
	// Nothing has been chosen, so the value in force and the console variable move with the
	// default.
	Setting.OverrideDefaultValue(FVariant(8));
	EXPECT_EQ(Store->GetIntOptionValue(TEXT("Test.Kept")), 8);
	EXPECT_EQ(IConsoleManager::Get().FindConsoleVariable(TEXT("Test.Kept"))->GetInt(), 8);
	// A chosen 9.f would be converted to an integer, but a default must come in the setting's own
	// type.
	Setting.OverrideDefaultValue(FVariant(9.f));
	EXPECT_TRUE(Setting.GetDefaultValue() == FVariant(8)) << "of another type";

	Setting.UserSetting->EditabilityDisqualifiers = uint8(ESettingEditabilityDisqualifier::USED_NonReversible);
	Setting.LoadValue(FVariant(2));
	// The ordinary reset leaves the 2 in force because the setting cannot be reversed, but what
	// was saved is cleared all the same.
	Setting.ResetToDefaultValue(false);
	EXPECT_EQ(Store->GetIntOptionValue(TEXT("Test.Kept")), 2);
	EXPECT_TRUE(Setting.GetValueToSave().IsEmpty());
	// The forced reset passes over that rule and goes to the overridden default, 8, not to the 1
	// given at first.
	Setting.ResetToDefaultValue(true);
	EXPECT_EQ(Store->GetIntOptionValue(TEXT("Test.Kept")), 8);
}

TEST_F(FApplyTypes, TellThoseWhoListenedWhenTheChangeBegan)
{
	UKRUserSettingApplyType& Setting = *Store->Add(TEXT("Test.Told"), FVariant(1));
	const FOnOptionUpdated Listen = FOnOptionUpdated::CreateUObject(Subscriber.Get(), &UTestSubscriber::OnUpdated);
	Setting.AddSubscriber(Listen);
	FOptionUpdated ListenByName;
	ListenByName.BindUFunction(Subscriber.Get(), TEXT("OnDynamicUpdated"));
	Store->SubscribeToDynamicOptionUpdate(TEXT("test.told"), ListenByName);

	// Who answers with the same value is not told again, and a new listener waits for the next change.
	Subscriber->Reaction = [&]
	{
		// Runs while the 2 is being told. If an equal value were told again, this would call
		// itself without end.
		Setting.ForceSetValue(Setting.GetAppliedValue(), true);
		Setting.AddSubscriber(Listen);
	};
	Setting.ForceSetValue(FVariant(2), true);
	EXPECT_EQ(Subscriber->Told, TEXT("2"));
	EXPECT_EQ(Subscriber->DynamicKeys, TArray<FString>({ TEXT("Test.Told") }));

	// Without this each further change would add one more listener.
	Subscriber->Reaction = nullptr;
	// The subscriber is now listed twice, once from the start and once by its own reaction, and
	// hears the 3 twice.
	Setting.ForceSetValue(FVariant(3), true);
	EXPECT_EQ(Subscriber->Told, TEXT("2 3 3"));

	// Ends the subscriptions made with AddSubscriber as well as the dynamic one: the 4 reaches
	// neither list.
	Store->UnsubscribeToAllDynamicOptionUpdate(Subscriber.Get());
	Setting.ForceSetValue(FVariant(4), true);
	EXPECT_EQ(Subscriber->Told, TEXT("2 3 3"));
	EXPECT_EQ(Subscriber->DynamicKeys.Num(), 2);
}

TEST_F(FApplyTypes, FollowTheConsoleAndNotTheirOwnRounding)
{
	UKRUserSettingApplyType& Setting = *Store->Add(TEXT("Test.Console"), FVariant(0.5f));
	IConsoleVariable* Variable = IConsoleManager::Get().FindConsoleVariable(TEXT("Test.Console"));
	// The variable keeps a shortened text of the number. Taking that difference for a change from
	// the console would round the setting by itself.
	Setting.ForceSetValue(FVariant(0.123456789f), true);
	EXPECT_FALSE(Setting.CheckCvarValueForUpdates()) << "the variable has six digits of it";
	EXPECT_TRUE(Setting.GetAppliedValue() == FVariant(0.123456789f));

	Variable->Set(TEXT("2"), ECVF_SetByConsole);
	EXPECT_TRUE(Setting.CheckCvarValueForUpdates());
	EXPECT_EQ(Store->GetFloatOptionValue(TEXT("Test.Console")), 2.f);
	// A change from the console is taken over once; the next check finds nothing new.
	EXPECT_FALSE(Setting.CheckCvarValueForUpdates());
	EXPECT_TRUE(Setting.GetValueToSave().IsEmpty()) << "to force a value is not to choose it";

	// The console has the highest priority among those that set a variable, so an ordinary write
	// from code would be ignored here. The setting's must get through.
	Setting.ForceSetValue(FVariant(3.f), true);
	EXPECT_EQ(Variable->GetFloat(), 3.f) << "whoever set it last";

	// Too large for a float, so the setting refuses it and writes its own 3 back to the variable.
	Variable->Set(TEXT("1e99"), ECVF_SetByConsole);
	Setting.CheckCvarValueForUpdates();
	EXPECT_EQ(Store->GetFloatOptionValue(TEXT("Test.Console")), 3.f);
	EXPECT_EQ(Variable->GetFloat(), 3.f) << "what is refused does not stay there";

	// A store that is not global makes no console variables for its settings.
	Store->bIsGlobal = false;
	Store->Add(TEXT("Test.NoConsole"), FVariant(1));
	EXPECT_FALSE(IConsoleManager::Get().FindConsoleVariable(TEXT("Test.NoConsole")));
}

TEST_F(FApplyTypes, AnswerTypedQuestionsAndRefuseOtherTypes)
{
	Store->Add(TEXT("Test.Number"), FVariant(4));
	const struct
	{
		const TCHAR* Key;
		// The types appear as numbers: a float, 10, was asked of a setting that holds an int32,
		// 14.
		const TCHAR* Line;
	} Cases[] = { { TEXT("Test.Number"), TEXT("Attempt to access option 'Test.Number' value as type '10' but it's type was '14' on Option Interface") },
		{ TEXT("Test.Nothing"), TEXT("Attempt to access non-existent option 'Test.Nothing' on Option Interface") } };
	for (const auto& Case : Cases)
	{
		const FLogLines Log;
		EXPECT_EQ(Store->GetFloatOptionValue(Case.Key), 0.f);
		EXPECT_TRUE(Log.Contains(Case.Line));
	}
	// The store's typed setters are stricter than SetValue, which turns true into 1 for an
	// integer: here the value is refused and nothing waits.
	Store->SetBoolOptionValue(TEXT("Test.Number"), true);
	EXPECT_FALSE(Store->HasPendingApplyOptionValue(TEXT("Test.Number")));
	EXPECT_EQ(Store->GetIntOptionValue(TEXT("TEST.number")), 4) << "keys ignore case";
	EXPECT_FALSE(Store->IsDefaultValueApplied(TEXT("Test.Nothing")));
}
