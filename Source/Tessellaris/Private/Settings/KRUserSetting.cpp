/*
 * Describes one user setting as an asset and answers questions about it: its default value, its
 * store, its visibility and its widget. Loading converts the older ManagerAvailability enum into
 * the class reference ManagerTypeAvailability, first in Serialize and then in PostLoad, and the
 * rest of the code reads only the class. GetVisibilityDisqualifiers collects the flags for the
 * current environment, which ShouldShowInCurrentConfig then holds against the setting.
 * ToOptionRowData flattens the asset and its value selector into the plain struct that rows and
 * controllers also accept.
 */
#include "Settings/KRUserSetting.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRGameMode.h"
#include "Misc/App.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KROptionsSettings.h"
#include "Settings/KROptionsValueController.h"
#include "Settings/KRUserSettingApplyType.h"
#include "Settings/KRUserSettingValueSelector.h"
#include "UObject/FortniteMainBranchObjectVersion.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUserSetting )

UKRUserSetting::UKRUserSetting()
	: ApplyType( UKRUserSettingApplyType::StaticClass() )
{}

// ---------------------------------------------------------------------------------------------------------------------
// Old assets

void UKRUserSetting::Serialize( FArchive& Ar )
{
	Super::Serialize( Ar );
	// Registering the version also writes it on saving, which is how a later load tells a newer
	// asset from an old one.
	Ar.UsingCustomVersion( FFortniteMainBranchObjectVersion::GUID );
	// Super::Serialize has already read the properties, so USM_None here means that the asset
	// stored no other value. A value that was stored explicitly is kept.
	if( Ar.IsLoading() && Ar.CustomVer( FFortniteMainBranchObjectVersion::GUID ) <= FFortniteMainBranchObjectVersion::BeforeCustomVersionWasAdded
		&& ManagerAvailability == EUserSettingManagers::USM_None )
	{
		ManagerAvailability = EUserSettingManagers::USM_OptionsMenu; // the default of that time, which assets do not store
	}
}

void UKRUserSetting::PostLoad()
{
	Super::PostLoad();
	// This runs after Serialize, so the value filled in there is converted too. An old asset
	// without a stored value goes from USM_None to USM_OptionsMenu and ends up with
	// UKRGameUserSettings.
	if( ManagerAvailability == EUserSettingManagers::USM_OptionsMenu )
	{
		ManagerTypeAvailability = UKRGameUserSettings::StaticClass();
	}
	else if( ManagerAvailability == EUserSettingManagers::USM_Advanced )
	{
		ManagerTypeAvailability = UKRAdvancedGameSettings::StaticClass();
	}
	// Clearing the enum leaves the class as the only source. Otherwise a saved asset would have
	// its ManagerTypeAvailability overwritten on the next load.
	ManagerAvailability = EUserSettingManagers::USM_None;
}

// ---------------------------------------------------------------------------------------------------------------------
// Questions

FVariant UKRUserSetting::GetDefaultValue() const { return ValueSelector ? ValueSelector->GetDefaultValue() : FVariant(); }

IKROptionInterface* UKRUserSetting::GetPrimaryOptionInterface( UWorld* world ) const
{
	// The class default object is enough to call the virtual function, so no store has to exist
	// yet. A class that does not implement the interface gives null.
	const IKROptionInterface* const Manager = ManagerTypeAvailability ? Cast<IKROptionInterface>( ManagerTypeAvailability->GetDefaultObject() ) : nullptr;
	return Manager ? Manager->GetPrimaryOptionInterface( world ) : nullptr;
}

ESettingVisiblityDisqualifier UKRUserSetting::GetVisibilityDisqualifiers( UWorld* world )
{
	ESettingVisiblityDisqualifier Mask = ESettingVisiblityDisqualifier::USAD_NotOnServer;

	const AKRGameMode* const GameMode = world ? world->GetAuthGameMode<AKRGameMode>() : nullptr;
	// The game mode exists only on the authority, so a client, like a null world, is treated as
	// being in a game and gets USAD_NotInGame.
	Mask |= GameMode && GameMode->IsMainMenuGameMode() ? ESettingVisiblityDisqualifier::USAD_NotInMainMenu : ESettingVisiblityDisqualifier::USAD_NotInGame;

	if( FApp::GetGraphicsRHI().Equals( TEXT( "Vulkan" ), ESearchCase::IgnoreCase ) )
	{
		Mask |= ESettingVisiblityDisqualifier::USAD_NotForVulkan;
	}

	const UGameInstance* const GameInstance = world ? world->GetGameInstance() : nullptr;
	Mask |= ESettingVisiblityDisqualifier::USAD_DedicatedServerUIOnly;
	// A missing game instance counts as not being a dedicated server.
	if( !GameInstance || !GameInstance->IsDedicatedServerInstance() )
	{
		Mask |= ESettingVisiblityDisqualifier::USAD_DedicatedServerOnly;
	}
	return Mask;
}

bool UKRUserSetting::ShouldShowInCurrentConfig( ESettingVisiblityDisqualifier disqualifiers ) const
{
	return !HasVisibilityDisqualifier( disqualifiers ) && ShouldShowInBuild();
}

UClass* UKRUserSetting::GetValueSelectorWidgetClass() const
{
	// A custom widget takes precedence over the selector's widget. If its class fails to load, the
	// result is null and the selector is not asked.
	if( !CustomValueSelectorWidget.IsNull() )
	{
		return UKROptionsSettings::LoadValueControllerClass( CustomValueSelectorWidget );
	}
	return ValueSelector ? ValueSelector->GetValueSelectorWidgetClass() : nullptr;
}

FOptionRowData UKRUserSetting::ToOptionRowData() const
{
	FOptionRowData Row;
	Row.OptionName = DisplayName;
	Row.Tooltip = ToolTip;
	Row.ConsoleVariable = StrId;
	if( !ValueSelector )
	{
		// Without a selector the row has just its name, tooltip and key; the other fields keep the
		// defaults of the struct.
		return Row;
	}

	Row.OptionType = ValueSelector->GetOptionType();
	if( const UKRUserSetting_CheckBox* const CheckBox = Cast<UKRUserSetting_CheckBox>( ValueSelector ) )
	{
		Row.DefaultCheckBoxValue = CheckBox->DefaultCheckBoxValue;
	}
	else if( const UKRUserSetting_EnumSelector* const EnumSelector = Cast<UKRUserSetting_EnumSelector>( ValueSelector ) )
	{
		// The call returns the entries and also sets DefaultSelectionIndex through its argument.
		Row.IntegerSelectionValues = EnumSelector->GetIntegerSelectionValues( Row.DefaultSelectionIndex );
	}
	else if( const UKRUserSetting_IntSelector* const IntSelector = Cast<UKRUserSetting_IntSelector>( ValueSelector ) )
	{
		Row.IntegerSelectionValues = IntSelector->IntegerSelectionValues;
		Row.DefaultSelectionIndex = IntSelector->Defaultvalue;
	}
	else if( const UKRUserSetting_Slider* const Slider = Cast<UKRUserSetting_Slider>( ValueSelector ) )
	{
		Row.MinValue = Slider->MinValue;
		Row.MaxValue = Slider->MaxValue;
		Row.MinDisplayValue = Slider->MinDisplayValue;
		Row.MaxDisplayValue = Slider->MaxDisplayValue;
		Row.MaxFractionalDigits = Slider->MaxFractionalDigits;
		Row.ShowZeroAsOff = Slider->ShowZeroAsOff;
		Row.DefaultSliderValue = Slider->DefaultSliderValue;
	}
	else if( ValueSelector->IsA<UKRUserSetting_Custom>() && !CustomValueSelectorWidget.IsNull() )
	{
		// The custom class is passed on only for custom selectors, whereas
		// GetValueSelectorWidgetClass uses it with any selector.
		Row.CustomWidgetClass = CustomValueSelectorWidget.LoadSynchronous();
	}
	return Row;
}
