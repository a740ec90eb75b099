/*
 * Lets callers read and write settings as plain bool, int32 or float. The typed functions wrap two
 * shared helpers, which find the store, check the setting and convert between variant and plain
 * type. A missing setting or store is logged and never reaches a store: reads then give 0 or
 * false, and writes do nothing.
 */
#include "Settings/KRUserSettingLibrary.h"

#include "Engine/Engine.h"
#include "KRLogCategories.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingApplyType.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUserSettingLibrary )

/** Returns the given store, or the one that holds the setting in the world; null if there is none. */
static IKROptionInterface* FindSettingStore(
	const TScriptInterface<IKROptionInterface>& optionInterface, const UKRUserSetting* setting, const UObject* worldContext )
{
	// An explicit store wins and is returned even when the setting is null, so callers have to
	// check the setting as well.
	if( optionInterface )
	{
		return optionInterface.GetInterface();
	}
	// A context object without a world is logged by the engine and ends in a null store.
	UWorld* const World = GEngine->GetWorldFromContextObject( worldContext, EGetWorldErrorMode::LogAndReturnNull );
	return setting && World ? setting->GetPrimaryOptionInterface( World ) : nullptr;
}

static FString GetSettingNameForLog( const UKRUserSetting* setting ) { return setting ? setting->StrId : TEXT( "Invalid Setting" ); }

/** Converts a value, and rounds a fraction towards 0 for an integer. Returns 0 for a value that is neither a bool nor a number. */
template<typename T> static T ConvertSettingValue( const FVariant& value )
{
	FVariant Converted;
	// The result is ignored on purpose: for 2.5 as int32 it is false, yet Converted holds the
	// wanted 2. The type check below sorts out values that could not be converted, such as a name,
	// which stays a name and gives 0.
	UKRUserSettingApplyType::ConvertValue( value, TVariantTraits<T>::GetType(), Converted );
	return Converted.GetType() == TVariantTraits<T>::GetType() ? Converted.GetValue<T>() : T();
}

template<typename T>
static T ReadSettingValue( const TCHAR* functionName, const TScriptInterface<IKROptionInterface>& optionInterface, const UKRUserSetting* setting,
	T& out_displayValue, const UObject* worldContext )
{
	const IKROptionInterface* const Store = FindSettingStore( optionInterface, setting, worldContext );
	// On this path out_displayValue is not written, so it keeps what the caller put there.
	if( !setting || !Store )
	{
		UE_LOG( LogGame, Warning, TEXT( "UKRUserSettingLibrary::%s for setting failed: %s " ), functionName, *GetSettingNameForLog( setting ) );
		return T();
	}
	// What the options menu shows and what is in force can differ, so the store is asked for both.
	// Each query passes the setting's own default along.
	out_displayValue = ConvertSettingValue<T>( Store->GetOptionDisplayValue( setting->StrId, setting->GetDefaultValue() ) );
	return ConvertSettingValue<T>( Store->GetOptionValue( setting->StrId, setting->GetDefaultValue() ) );
}

// Passes the variant on unconverted: SetInt32Value on a bool setting hands the store an int32.
// Failure shows only in the log, as there is no return value.
static void WriteSettingValue( const TScriptInterface<IKROptionInterface>& optionInterface, const UKRUserSetting* setting, const FVariant& value, bool forceSet,
	const UObject* worldContext )
{
	IKROptionInterface* const Store = FindSettingStore( optionInterface, setting, worldContext );
	if( !setting || !Store )
	{
		UE_LOG( LogGame, Warning, TEXT( "UKRUserSettingLibrary::SetValue for setting failed: %s " ), *GetSettingNameForLog( setting ) );
	}
	else if( forceSet )
	{
		Store->ForceSetOptionValue( setting->StrId, value, nullptr );
	}
	else
	{
		Store->SetOptionValue( setting->StrId, value );
	}
}

bool UKRUserSettingLibrary::GetBoolValue(
	TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, bool& out_displayValue, UObject* worldContext )
{
	// The type of out_displayValue selects the template's type, here bool; the two getters below
	// work the same way.
	return ReadSettingValue( TEXT( "GetBoolValue" ), optionInterface, setting, out_displayValue, worldContext );
}

int32 UKRUserSettingLibrary::GetInt32Value(
	TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, int32& out_displayValue, UObject* worldContext )
{
	return ReadSettingValue( TEXT( "GetInt32Value" ), optionInterface, setting, out_displayValue, worldContext );
}

float UKRUserSettingLibrary::GetFloatValue(
	TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, float& out_displayValue, UObject* worldContext )
{
	return ReadSettingValue( TEXT( "GetFloatValue" ), optionInterface, setting, out_displayValue, worldContext );
}

void UKRUserSettingLibrary::SetBoolValue(
	TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, bool value, bool forceSet, UObject* worldContext )
{
	WriteSettingValue( optionInterface, setting, FVariant( value ), forceSet, worldContext );
}

void UKRUserSettingLibrary::SetInt32Value(
	TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, int32 value, bool forceSet, UObject* worldContext )
{
	WriteSettingValue( optionInterface, setting, FVariant( value ), forceSet, worldContext );
}

void UKRUserSettingLibrary::SetFloatValue(
	TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, float value, bool forceSet, UObject* worldContext )
{
	WriteSettingValue( optionInterface, setting, FVariant( value ), forceSet, worldContext );
}
