/*
 * Implements the store and the subscriber that the settings tests share. Add builds a setting
 * owned by the store, gives it a selector that fits the type of the default, and files its apply
 * type under the key, where lookups and GetAllUserSettings find it.
 */
#include "SettingsTypes.h"

#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingValueSelector.h"

void UTestOptionStore::GetAllUserSettings(TArray<UKRUserSettingApplyType*>& OutSettings) const
{
	OutSettings.Reset();
	for (const auto& Entry : Settings)
	{
		OutSettings.Add(Entry.Value);
	}
}

UKRUserSettingApplyType* UTestOptionStore::Add(const TCHAR* Key, const FVariant& Default, UClass* ApplyType)
{
	UKRUserSetting* Setting = NewObject<UKRUserSetting>(this);
	Setting->StrId = Key;
	Setting->UseCVar = true;
	Setting->ApplyType = ApplyType;
	// The type of the literal decides: 0 makes an integer selector, false a check box and 0.f a
	// slider. Other types get no selector here.
	if (Default.GetType() == EVariantTypes::Int32)
	{
		UKRUserSetting_IntSelector* Selector = NewObject<UKRUserSetting_IntSelector>(Setting);
		Selector->Defaultvalue = Default.GetValue<int32>();
		Setting->ValueSelector = Selector;
	}
	else if (Default.GetType() == EVariantTypes::Bool)
	{
		UKRUserSetting_CheckBox* Selector = NewObject<UKRUserSetting_CheckBox>(Setting);
		Selector->DefaultCheckBoxValue = Default.GetValue<bool>();
		Setting->ValueSelector = Selector;
	}
	else if (Default.GetType() == EVariantTypes::Float)
	{
		UKRUserSetting_Slider* Selector = NewObject<UKRUserSetting_Slider>(Setting);
		// Values and display values have the same range, so the default is not rescaled on its way
		// to the slider.
		Selector->MinValue = Selector->MinDisplayValue = -1e6f;
		Selector->MaxValue = Selector->MaxDisplayValue = 1e6f;
		Selector->DefaultSliderValue = Default.GetValue<float>();
		Setting->ValueSelector = Selector;
	}
	return Settings.Add(Key, UKRUserSettingApplyType::GetUserSettingApplyType(this, Setting));
}

void UTestSubscriber::OnUpdated(FString Key, FVariant Value)
{
	// The value is noted before Reaction runs, so updates that the reaction causes are listed
	// after it.
	Told += (Told.IsEmpty() ? TEXT("") : TEXT(" ")) + UKRUserSettingApplyType::VariantAsString(Value);
	if (Reaction)
	{
		Reaction();
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(SettingsTypes)
