/*
 * Describes the kinds of settings that the options menu can show: check box, enumeration, integer
 * choice and slider. Each one names the widget class for its control, mostly through the project's
 * options settings, and supplies the default value or the list of choices. Enumeration and integer
 * entries are numbered from 0 by their position in the list.
 */
#include "Settings/KRUserSettingValueSelector.h"

#include "Kismet/GameplayStatics.h"
#include "Settings/KROptionsSettings.h"
#include "UObject/Class.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUserSettingValueSelector )

// ---------------------------------------------------------------------------------------------------------------------
// Check box

UClass* UKRUserSetting_CheckBox::GetValueSelectorWidgetClass() const
{
	return GetDefault<UKROptionsSettings>()->LoadValueControllerClass( EOptionType::OT_Checkbox );
}

// A default for the current platform wins over the general one.
FVariant UKRUserSetting_CheckBox::GetDefaultValue() const
{
	const bool* const OfPlatform = PlatformDefaultCheckBoxValues.Find( UGameplayStatics::GetPlatformName() );
	return FVariant( OfPlatform ? *OfPlatform : DefaultCheckBoxValue );
}

// ---------------------------------------------------------------------------------------------------------------------
// Enumeration

UClass* UKRUserSetting_EnumSelector::GetValueSelectorWidgetClass() const
{
	return GetDefault<UKROptionsSettings>()->LoadValueControllerClass( EOptionType::OT_IntegerSelection );
}

TArray<FString> UKRUserSetting_EnumSelector::GetEnumOptions() const
{
	TArray<FString> Names;
	const UEnum* const Enum = EnumAsString.IsEmpty() ? nullptr : FindFirstObject<UEnum>( *EnumAsString );
	// Stops before the highest value, which in a reflected enum is normally the generated MAX
	// entry. A gap in the values gives an empty name, which keeps each position equal to its enum
	// value. An unknown enum gives an empty list.
	for( int64 Value = 0; Enum && Value < Enum->GetMaxEnumValue(); ++Value )
	{
		Names.Add( Enum->GetNameStringByValue( Value ) );
	}
	return Names;
}

// Writes out_defaultIndex only when a name matches DefaultEnumValue including case, so the caller
// must set a fallback first.
TArray<FIntegerSelection> UKRUserSetting_EnumSelector::GetIntegerSelectionValues( int32& out_defaultIndex ) const
{
	TArray<FIntegerSelection> Selection;
	for( const FString& Name : GetEnumOptions() )
	{
		const int32 Index = Selection.Num();
		FIntegerSelection& Entry = Selection.AddDefaulted_GetRef();
		Entry.Name = FText::FromString( Name );
		Entry.Value = Index;
		if( Name.Equals( DefaultEnumValue, ESearchCase::CaseSensitive ) )
		{
			out_defaultIndex = Index;
		}
	}
	return Selection;
}

// ---------------------------------------------------------------------------------------------------------------------
// Integers

UKRUserSetting_IntSelector::UKRUserSetting_IntSelector()
{
	for( const TCHAR* Key : { TEXT( "QualityLow" ), TEXT( "QualityMedium" ), TEXT( "QualityHigh" ), TEXT( "QualityUltra" ) } )
	{
		// Read before the entry is added, so the values run from 0 for QualityLow to 3 for
		// QualityUltra.
		const int32 Value = IntegerSelectionValues.Num();
		FIntegerSelection& Entry = IntegerSelectionValues.AddDefaulted_GetRef();
		Entry.Name = FText::FromStringTable( TEXT( "ST_Options" ), Key );
		Entry.Value = Value;
	}
}

UClass* UKRUserSetting_IntSelector::GetValueSelectorWidgetClass() const
{
	const UKROptionsSettings* const Settings = GetDefault<UKROptionsSettings>();
	return ShowAsDropdown ? UKROptionsSettings::LoadValueControllerClass( Settings->mDropDownWidgetClass )
						  : Settings->LoadValueControllerClass( EOptionType::OT_IntegerSelection );
}

// ---------------------------------------------------------------------------------------------------------------------
// Slider

UClass* UKRUserSetting_Slider::GetValueSelectorWidgetClass() const
{
	return GetDefault<UKROptionsSettings>()->LoadValueControllerClass( EOptionType::OT_Slider );
}

// Converts the default from the displayed scale to the real one. With a display of 0 to 100,
// values of 0.5 to 2 and a default of 50, the fraction is 0.5 and the result 1.25. A default
// outside the scale is clamped to its nearer end, and a reversed scale works because both
// differences change sign.
FVariant UKRUserSetting_Slider::GetDefaultValue() const
{
	const double Range = double( MaxDisplayValue ) - MinDisplayValue;
	// A display range without width would divide by zero, so the default then picks one of the two
	// ends.
	const double Fraction = FMath::Abs( Range ) <= 1e-8 ? ( DefaultSliderValue >= MaxDisplayValue ? 1.0 : 0.0 )
														: FMath::Clamp( ( double( DefaultSliderValue ) - MinDisplayValue ) / Range, 0.0, 1.0 );
	return FVariant( float( MinValue + ( double( MaxValue ) - MinValue ) * Fraction ) );
}
