/*
 * Connects one row of the options menu with the widget that edits its value. A row is initialised
 * either from plain row data with a given controller class, or from a user setting that names its
 * own class. Both ways create the controller, hand it the row and the option interface, and then
 * call OnOptionRowInit. Afterwards the row forwards applied, reverted and pending queries to that
 * controller.
 */
#include "Settings/KRDynamicOptionsRow.h"

#include "KRLogCategories.h"
#include "CoreGlobals.h"
#include "Settings/KROptionsValueController.h"
#include "Settings/KRUserSetting.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDynamicOptionsRow )

void UKRDynamicOptionsRow::InitOptionRow( const FOptionRowData& optionRowData, TSubclassOf<UKROptionsValueController> valueControllerClass,
	const TScriptInterface<IKROptionInterface>& optionInterface )
{
	mOptionRowData = optionRowData;
	mOptionInterface = optionInterface;
	mValueControllerWidget = CreateWidget<UKROptionsValueController>( this, valueControllerClass.Get() );
	// CreateWidget gives null for a missing class. The row is still initialised then, but has no
	// controller to forward to.
	if( mValueControllerWidget )
	{
		mValueControllerWidget->InitValueController( optionRowData, this, optionInterface );
	}
	OnOptionRowInit();
}

void UKRDynamicOptionsRow::InitOptionRow( UKRUserSetting* userSetting, const TScriptInterface<IKROptionInterface>& optionInterface )
{
	mUserSetting = userSetting;
	mOptionInterface = optionInterface;
	mValueControllerWidget = CreateWidget<UKROptionsValueController>( this, userSetting->GetValueSelectorWidgetClass() );
	if( mValueControllerWidget )
	{
		mValueControllerWidget->InitValueController( userSetting, this, optionInterface );
	}
	OnOptionRowInit();
}

bool UKRDynamicOptionsRow::IsPendingApply() const
{
	// Without a controller the row warns and answers false, so it never blocks as pending.
	UE_CLOG( !mValueControllerWidget, LogConfig, Warning, TEXT( "No value controller widget found for is pending apply for option: %s" ),
		*mOptionRowData.OptionName.ToString() );
	return mValueControllerWidget && mValueControllerWidget->IsPendingApply();
}

bool UKRDynamicOptionsRow::IsPendingRestart() const
{
	UE_CLOG( !mValueControllerWidget, LogConfig, Warning, TEXT( "IsPendingRestart no value controller widget found for is pending restart for option: %s" ),
		*mOptionRowData.OptionName.ToString() );
	return mValueControllerWidget && mValueControllerWidget->IsPendingRestart();
}

void UKRDynamicOptionsRow::OnOptionApplied()
{
	if( mValueControllerWidget )
	{
		mValueControllerWidget->OnOptionApplied();
	}
}

void UKRDynamicOptionsRow::OnOptionReverted()
{
	if( mValueControllerWidget )
	{
		mValueControllerWidget->OnOptionReverted();
	}
}

void UKRDynamicOptionsRow::AddSubOption( UKRDynamicOptionsRow* subOption )
{
	// Adding the same row twice keeps one entry, yet OnSubOptionsUpdated runs each time.
	mSubOptions.AddUnique( subOption );
	OnSubOptionsUpdated();
}

// A row made from a user setting builds its data anew on each call, so it follows the setting's
// present state.
FOptionRowData UKRDynamicOptionsRow::GetOptionRowData() const { return mUserSetting ? mUserSetting->ToOptionRowData() : mOptionRowData; }
