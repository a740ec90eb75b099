/*
 * Builds rows of the options menu for a store that each test fills itself, and checks which rows
 * appear, how their controls step and lock, and how the script library reads and writes values.
 * The fixture opens an empty world and creates a local player, whose controller owns the menu
 * widget that the rows are made for. Settings go into the store before their rows are built. Store
 * and controls share the values, so a change made on one side is checked on the other.
 */
#include "SettingsTypes.h"
#include "WorldFixture.h"

#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/PlayerController.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KROptionsLibrary.h"
#include "Settings/KROptionsValueController.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingCategory.h"
#include "Settings/KRUserSettingLibrary.h"
#include "Settings/KRUserSettingValueSelector.h"
#include "UObject/StrongObjectPtr.h"

/** Builds rows for a store with settings of the test's own. */
class FOptionsMenu : public FWorldFixture
{
public:
	FOptionsMenu()
		: World(OpenWorld(TEXT("/Tests/Maps/Empty"), { NM_Standalone }))
	{
		FString Error;
		// The last argument spawns the player controller at once; without it there would be no
		// owner to create the widget for.
		Menu = TStrongObjectPtr<UUserWidget>(CreateWidget<UKRUserWidget>(World.GetGameInstance()->CreateLocalPlayer(0, Error, true)->PlayerController.Get()));
	}

	UKRUserSetting& AddSetting(const TCHAR* Key, const TCHAR* Category, const TCHAR* Parent = nullptr, uint8 Disqualifiers = 0)
	{
		// The integer zero makes Add choose an integer selector, which the locking test relies on
		// when it casts.
		UKRUserSetting& Setting = *Store->Add(Key, FVariant(0))->UserSetting;
		Setting.CategoryClass = LoadClass<UKRUserSettingCategory>(nullptr, Category);
		// A new setting is not shown in public builds, so without this line its row would be
		// missing whatever its disqualifiers say.
		Setting.ShowInBuilds = EIncludeInBuilds::IIB_PublicBuilds;
		Setting.VisibilityDisqualifiers = Disqualifiers;
		// The parent's entry is dereferenced, so a parent must be added before its sub-options.
		Setting.SubOptionTo = Parent ? Store->FindUserSetting(Parent)->UserSetting : nullptr;
		return Setting;
	}

	/** Lists the rows by category, each with its sub-options. */
	static FString Describe(const TArray<FUserSettingCategoryMapping>& Mappings)
	{
		// A row is written as its key, then its sub-options with a plus sign, then a blank. "A+A1
		// A1 " therefore means that A holds A1 and that A1 is also listed as a row. Subcategories
		// run together without a mark.
		FString Result;
		for (const FUserSettingCategoryMapping& Category : Mappings)
		{
			Result += GetNameSafe(Category.Category) + TEXT(": ");
			for (const FUserSettingSubCategoryMapping& SubCategory : Category.SubCategories)
			{
				for (UUserWidget* const Widget : SubCategory.SettingWidgets)
				{
					const UKRDynamicOptionsRow* const Row = CastChecked<UKRDynamicOptionsRow>(Widget);
					Result += Row->GetUserSetting()->StrId;
					for (const UKRDynamicOptionsRow* const SubOption : Row->GetSubOptions())
					{
						Result += TEXT("+") + SubOption->GetUserSetting()->StrId;
					}
					Result += TEXT(" ");
				}
			}
		}
		return Result;
	}

	/** Makes a control for an option that has no setting. */
	UKROptionsValueController& MakeControl(const FOptionRowData& Row)
	{
		// The row gets no setting object: it finds its value in the store through the
		// ConsoleVariable of the row data, so that key must have been added to the store.
		UClass* const RowClass = LoadClass<UKRDynamicOptionsRow>(nullptr, TEXT("/Game/UI/OptionsRow.OptionsRow_C"));
		UClass* const ControlClass = LoadClass<UKROptionsValueController>(nullptr, TEXT("/Game/UI/OptionsControl.OptionsControl_C"));
		UKRDynamicOptionsRow* const Widget = CreateWidget<UKRDynamicOptionsRow>(Menu.Get(), RowClass);
		Widget->InitOptionRow(Row, ControlClass, Store.Get());
		return *Widget->GetValueControllerWidget();
	}

	FTestWorld& World;
	// The garbage collector does not see the members of a fixture, so strong pointers keep the
	// menu and the store alive until they are reset.
	TStrongObjectPtr<UUserWidget> Menu;
	TStrongObjectPtr<UTestOptionStore> Store{ NewObject<UTestOptionStore>() };
};

TEST_F(FOptionsMenu, HasARowForEachVisibleSetting)
{
	const TCHAR* const Late = TEXT("/Game/Settings/Category_Gameplay.Category_Gameplay_C");
	const TCHAR* const Early = TEXT("/Game/Settings/Category_Video.Category_Video_C");
	// A and B are plain parents. Menu is hidden in the game while its sub-option Menu1 is not, and
	// B1 is a hidden sub-option of a visible parent, so both ways of losing one half of a pair
	// occur.
	AddSetting(TEXT("A"), Late);
	AddSetting(TEXT("B"), Early);
	AddSetting(TEXT("A1"), Late, TEXT("A"));
	AddSetting(TEXT("Menu"), Early, nullptr, uint8(ESettingVisiblityDisqualifier::USAD_NotInGame));
	AddSetting(TEXT("Menu1"), Early, TEXT("Menu"));
	AddSetting(TEXT("B1"), Early, TEXT("B"), uint8(ESettingVisiblityDisqualifier::USAD_NotInGame));

	// The main menu shows all of them, and its rows may still exist when the game builds its own.
	TMap<FString, UKRUserSettingApplyType*> All;
	// The function takes a map of raw pointers, while the store holds TObjectPtr values, so the
	// entries are copied one by one.
	for (const auto& Entry : Store->Settings)
	{
		All.Add(Entry.Key, Entry.Value);
	}
	TArray<FUserSettingCategoryMapping> Mappings = UKROptionsLibrary::GetCategorizedUserSettingsWidgets(
		ESettingVisiblityDisqualifier::USAD_NotInMainMenu, Menu.Get(), Store.Get(), All);
	// Until they are sorted, categories come in the order in which their first setting was added,
	// and so do the rows within them.
	EXPECT_EQ(Describe(Mappings), TEXT("Category_Gameplay_C: A+A1 A1 Category_Video_C: B+B1 Menu+Menu1 Menu1 B1 "));

	const FLogLines Log(TEXT("LogUserSetting"));
	// The row of Menu from the first pass has not been collected yet, but it must not serve as a
	// parent now. Menu1 therefore stands alone, and the log names a null parent widget.
	Mappings = Store->GetCategorizedSettingWidgets(World, Menu.Get());
	EXPECT_EQ(Describe(Mappings), TEXT("Category_Gameplay_C: A+A1 A1 Category_Video_C: B Menu1 "));
	EXPECT_TRUE(Log.Contains(TEXT("parent setting: Menu, parent widget: nullptr, sub option setting: Menu1, sub option widget: valid")));
	UKRUserSettingCategory::SortByCategoryPriority(Mappings);
	EXPECT_EQ(Describe(Mappings), TEXT("Category_Video_C: B Menu1 Category_Gameplay_C: A+A1 A1 "));

	// A closed menu is forgotten.
	Mappings.Empty();
	// Mappings is a local array that the collector does not see, so it is emptied before its
	// widget pointers can dangle. With the menu released as well, nothing here holds the rows,
	// while the store survives and must report no row for A.
	Menu.Reset();
	GEngine->ForceGarbageCollection();
	Tick();
	EXPECT_FALSE(Store->FindUserSetting(TEXT("A"))->GetOptionRowWidget());
	EXPECT_FALSE(UKROptionsLibrary::SetupUserSetting(nullptr, Store->FindUserSetting(TEXT("A"))->UserSetting, Store.Get()));
}

TEST_F(FOptionsMenu, StepsThroughSelectionsAndStopsAtTheirEnds)
{
	Store->Add(TEXT("Int"), FVariant(0));
	Store->Add(TEXT("Float"), FVariant(0.f));
	const auto Name = [](int32 Index) { return FText::FromString(FString::Printf(TEXT("Entry%d"), Index)); };
	for (const bool bIsFloat : { false, true })
	{
		// Selectable lists the indices that CanSelectIndex accepts. Blocking the last index takes
		// effect for the values 0, 1, 2, but with 10, 20, 30 the last entry stays selectable
		// although the flag is set.
		const struct
		{
			int32 Values[3];
			bool bBlocksLast;
			const TCHAR* Selectable;
		} Cases[] = { { { 0, 1, 2 }, true, TEXT("01") }, { { 0, 1, 2 }, false, TEXT("012") }, { { 10, 20, 30 }, true, TEXT("012") } };
		for (const auto& Case : Cases)
		{
			FOptionRowData Row;
			Row.ConsoleVariable = bIsFloat ? TEXT("Float") : TEXT("Int");
			Row.OptionType = bIsFloat ? EOptionType::OT_FloatSelection : EOptionType::OT_IntegerSelection;
			Row.BlockLastIndexFromManualSelection = Case.bBlocksLast;
			for (int32 Index = 0; Index < 3; ++Index)
			{
				// Both lists are filled in each round; OptionType decides which of them the
				// control uses.
				Row.IntegerSelectionValues.Add({ Name(Index), Case.Values[Index] });
				Row.FloatSelectionValues.Add({ Name(Index), float(Case.Values[Index]) });
			}
			UKROptionsValueController& Control = MakeControl(Row);
			FString Selectable;
			// The range goes one step beyond both ends, so -1 and 3 must be refused.
			for (int32 Index = -1; Index < 4; ++Index)
			{
				Selectable += Control.CanSelectIndex(Index) ? FString::FromInt(Index) : FString();
			}
			EXPECT_EQ(Selectable, Case.Selectable);

			// Starts at the first entry. ChangeSelection takes the name of the entry to step from
			// and whether to go forward: back from Entry0 and on from an unknown name both fail,
			// forward leads to Entry1, and the next step succeeds only if index 2 is selectable.
			Store->SetOptionValue(Row.ConsoleVariable, bIsFloat ? FVariant(float(Case.Values[0])) : FVariant(Case.Values[0]));
			EXPECT_FALSE(Control.ChangeSelection(Name(0), false));
			EXPECT_FALSE(Control.ChangeSelection(Name(7), true));
			EXPECT_TRUE(Control.ChangeSelection(Name(0), true));
			EXPECT_EQ(Control.GetCurrentSelectionText().ToString(), TEXT("Entry1"));
			EXPECT_EQ(Control.ChangeSelection(Name(1), true), FString(Case.Selectable).Len() == 3);
			EXPECT_TRUE(Control.IsPendingApply());
			// None of the lists contains 5, so the control has no text to show.
			Store->SetOptionValue(Row.ConsoleVariable, bIsFloat ? FVariant(5.f) : FVariant(5));
			EXPECT_TRUE(Control.GetCurrentSelectionText().IsEmpty());
			// The store is shared by all rounds, so the pending value must not reach the next one.
			Store->RevertUnsavedChanges();
		}
	}
}

TEST_F(FOptionsMenu, LocksWhatCannotBeChangedBack)
{
	UKRUserSetting& OneWay = AddSetting(TEXT("OneWay"), TEXT("/Game/Settings/Category_Video.Category_Video_C"));
	OneWay.EditabilityDisqualifiers = uint8(ESettingEditabilityDisqualifier::USED_NonReversible);
	UKRUserSetting& Locked = AddSetting(TEXT("Locked"), TEXT("/Game/Settings/Category_Video.Category_Video_C"));
	UKRUserSetting_IntSelector* const Selector = CastChecked<UKRUserSetting_IntSelector>(Locked.ValueSelector);
	Selector->BlockLastIndexFromManualSelection = Selector->LockLastIndexWhenSelected = true;
	const auto MakeRow = [&](UKRUserSetting& Setting)
	{ return UKROptionsLibrary::SetupUserSetting(Menu.Get(), &Setting, Store.Get())->GetValueControllerWidget(); };
	// The controls are made before any value changes, so they have to follow the store rather than
	// what they saw at creation.
	UKROptionsValueController* const OneWayControl = MakeRow(OneWay);
	UKROptionsValueController* const LockedControl = MakeRow(Locked);

	Store->SetIntOptionValue(TEXT("OneWay"), 1);
	Store->SetIntOptionValue(TEXT("Locked"), 2);
	EXPECT_TRUE(OneWayControl->IsOptionEditable()) << "not applied yet";
	EXPECT_TRUE(LockedControl->IsOptionEditable());
	// A pending value can still be taken back, so the lock of a setting that cannot be reversed
	// takes hold only here, when the value is applied.
	Store->ApplyChanges();
	EXPECT_FALSE(OneWayControl->IsOptionEditable());
	// The applied value is 2 and 3 is pending; this pending change does not unlock the control.
	Store->SetIntOptionValue(TEXT("Locked"), 3);
	EXPECT_FALSE(LockedControl->IsOptionEditable());
}

TEST_F(FOptionsMenu, LetsScriptsReachASettingWhereverItIsStored)
{
	using FLibrary = UKRUserSettingLibrary;
	UKRUserSetting* const Setting = Store->Add(TEXT("Value"), FVariant(2))->UserSetting;
	float Shown = 0.f;
	// With false the value stays pending, so the getter returns the applied 2 and puts the pending
	// 5 into Shown. With true, as below, 7 is applied at once. The setting holds an integer
	// although it is accessed as a float.
	FLibrary::SetFloatValue(Store.Get(), Setting, 5.f, false, nullptr);
	EXPECT_EQ(FLibrary::GetFloatValue(Store.Get(), Setting, Shown, nullptr), 2.f);
	EXPECT_EQ(Shown, 5.f);
	FLibrary::SetInt32Value(Store.Get(), Setting, 7, true, nullptr);
	EXPECT_EQ(FLibrary::GetFloatValue(Store.Get(), Setting, Shown, nullptr), 7.f);

	// Without a store, the setting names its own; a key that this store does not know has the setting's default.
	Setting->ManagerTypeAvailability = UKRGameUserSettings::StaticClass();
	int32 ShownNumber = 0;
	// The test's store holds 7 by now, so the answer 2 proves that it was not asked.
	EXPECT_EQ(FLibrary::GetInt32Value(nullptr, Setting, ShownNumber, World.Get()), 2);

	const FLogLines Log(TEXT("LogGame"));
	// Starts as true so that a write by the failing getter would be noticed: without a setting it
	// returns false and leaves the shown value alone.
	bool bShown = true;
	EXPECT_FALSE(FLibrary::GetBoolValue(nullptr, nullptr, bShown, World.Get()));
	EXPECT_TRUE(bShown);
	FLibrary::SetBoolValue(nullptr, Setting, true, true, nullptr);
	EXPECT_TRUE(Log.Contains(TEXT("UKRUserSettingLibrary::GetBoolValue for setting failed: Invalid Setting ")));
	EXPECT_TRUE(Log.Contains(TEXT("UKRUserSettingLibrary::SetValue for setting failed: Value ")));
}
