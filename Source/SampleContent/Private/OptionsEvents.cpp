/*
 * Fills the rows of an options menu and passes the player's changes on to the option store.
 * InitRow places the value control and then takes the same path as later updates: RefreshRow has
 * the controller update itself, and RefreshState writes the note beside it. The control functions
 * read the value through the controller and change it through its option interface or its
 * selection. They do not redraw the text, which ShowValue does when it is called.
 */
#include "OptionsEvents.h"

#include "Components/NamedSlot.h"
#include "Components/TextBlock.h"
#include "KRConstants.h"
#include "Settings/KRDynamicOptionsRow.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KROptionsValueController.h"
#include "Settings/KRUserSettingApplyType.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( OptionsEvents )

// The widget may lack a text block of this name. Nothing is written then, so a layout can leave
// parts out.
static void SetTextOf( const UUserWidget* widget, const TCHAR* partName, const FText& text )
{
	if( UTextBlock* const Part = Cast<UTextBlock>( widget->GetWidgetFromName( partName ) ) )
	{
		Part->SetText( text );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Rows

void UOptionsEvents::InitRow( UKRDynamicOptionsRow* row )
{
	SetTextOf( row, TEXT( "Name" ), row->GetOptionRowData().OptionName );
	if( UNamedSlot* const Control = Cast<UNamedSlot>( row->GetWidgetFromName( TEXT( "Control" ) ) ) )
	{
		Control->SetContent( row->GetValueControllerWidget() );
	}
	RefreshRow( row );
}

void UOptionsEvents::RefreshRow( UKRDynamicOptionsRow* row )
{
	if( UKROptionsValueController* const Controller = row->GetValueControllerWidget() )
	{
		Controller->OnOptionValueUpdated();
	}
	RefreshState( row );
}

void UOptionsEvents::RefreshState( UKRDynamicOptionsRow* row )
{
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	const FString Key = row->GetOptionRowData().ConsoleVariable;
	// Only these two rows can read as custom. Without settings no row does.
	const bool IsCustom = Settings
		&& ( ( Key == KRUserSettingName::VideoQuality && Settings->IsUsingCustomVideoQualitySettings() )
			|| ( Key == KRUserSettingName::TSRPreset && Settings->IsUsingCustomScreenPercentage() ) );
	// Stays empty when neither case applies, and is written all the same to clear an older note. A
	// pending restart wins over a custom value.
	FText State;
	if( row->IsPendingRestart() )
	{
		State = NSLOCTEXT( "Options", "AfterRestart", "After a restart" );
	}
	else if( IsCustom )
	{
		State = NSLOCTEXT( "Options", "Custom", "Custom" );
	}
	SetTextOf( row, TEXT( "State" ), State );
}

void UOptionsEvents::ShowSubOptions( UKRDynamicOptionsRow* row )
{
	UPanelWidget* const Panel = Cast<UPanelWidget>( row->GetWidgetFromName( TEXT( "SubOptions" ) ) );
	for( UKRDynamicOptionsRow* const SubOption : row->GetSubOptions() )
	{
		// A repeated call adds no row twice, and without the panel nothing is added.
		if( Panel && !Panel->HasChild( SubOption ) )
		{
			Panel->AddChild( SubOption );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Controls

void UOptionsEvents::ShowValue( UKROptionsValueController* controller )
{
	const TScriptInterface<IKROptionInterface> Store = controller->GetOptionInterface();
	FText Text;
	switch( controller->GetOptionType() )
	{
	case EOptionType::OT_Checkbox: Text = controller->GetBoolOptionValue() ? NSLOCTEXT( "Options", "On", "On" ) : NSLOCTEXT( "Options", "Off", "Off" ); break;
	case EOptionType::OT_Slider:
	{
		const FOptionRowData Row = controller->GetOptionRowData();
		const float Value = Store ? Store->GetFloatUIDisplayValue( controller->GetSettingIndentifier() ) : 0.f;
		// Converts the stored range into the shown one. With a range of 0 to 2 shown as 0 to 100,
		// a value of 0.5 gives a fraction of 0.25 and the text 25.
		const float Fraction = FMath::GetRangePct( Row.MinValue, Row.MaxValue, Value );
		Text = FText::AsNumber( FMath::RoundToInt( FMath::Lerp( Row.MinDisplayValue, Row.MaxDisplayValue, Fraction ) ) );
		break;
	}
	default: Text = controller->GetCurrentSelectionText();
	}
	SetTextOf( controller, TEXT( "Value" ), Text );
}

void UOptionsEvents::ToggleValue( UKROptionsValueController* controller )
{
	const TScriptInterface<IKROptionInterface> Store = controller->GetOptionInterface();
	if( Store && controller->GetOptionType() == EOptionType::OT_Checkbox && controller->IsOptionEditable() )
	{
		Store->SetBoolOptionValue( controller->GetSettingIndentifier(), !controller->GetBoolOptionValue() );
	}
}

static void ChangeValue( UKROptionsValueController& Controller, bool IsIncrease )
{
	const TScriptInterface<IKROptionInterface> Store = Controller.GetOptionInterface();
	if( !Store || !Controller.IsOptionEditable() )
	{
		return;
	}
	// Everything but a slider, checkboxes included, moves through the controller's selection,
	// starting from its current text.
	if( Controller.GetOptionType() != EOptionType::OT_Slider )
	{
		Controller.ChangeSelection( Controller.GetCurrentSelectionText(), IsIncrease );
		return;
	}
	const FOptionRowData Row = Controller.GetOptionRowData();
	const FString Key = Controller.GetSettingIndentifier();
	// A step is a twentieth of the range, so 0.1 for 0 to 2. The clamp turns a rise from 1.95 into
	// 2 and not 2.05.
	const float Step = ( Row.MaxValue - Row.MinValue ) / 20.f;
	Store->SetFloatOptionValue( Key, FMath::Clamp( Store->GetFloatUIDisplayValue( Key ) + ( IsIncrease ? Step : -Step ), Row.MinValue, Row.MaxValue ) );
}

void UOptionsEvents::IncreaseValue( UKROptionsValueController* controller ) { ChangeValue( *controller, true ); }

void UOptionsEvents::DecreaseValue( UKROptionsValueController* controller ) { ChangeValue( *controller, false ); }

void UOptionsEvents::ResetValue( UKROptionsValueController* controller )
{
	const TScriptInterface<IKROptionInterface> Store = controller->GetOptionInterface();
	// Null without a store or a known setting, and the value then stays as it is.
	const UKRUserSettingApplyType* const Setting = Store ? Store->FindUserSetting( controller->GetSettingIndentifier() ) : nullptr;
	if( Setting && controller->IsOptionEditable() )
	{
		Store->SetOptionValue( Setting->GetKey(), Setting->GetDefaultValue() );
	}
}
