/*
 * Moves the settings through their life: loading them, applying or reverting the player's changes,
 * resetting them, and saving them at exit. The objects in mUserSettings hold the values. Saving
 * writes them to mIntValues and mFloatValues, and applying also copies some to the engine's own
 * fields. mUpdateState names the operation under way, so that the handlers for a changed preset or
 * anti-aliasing method know when to hold back. A console variable sink catches changes made from
 * outside and saves them.
 */
#include "Settings/KRGameUserSettings_Values.h"

#include "HAL/IConsoleManager.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/CoreDelegates.h"
#include "Settings/KROptionsSettings.h"
#include "Settings/KRUserSettingCategory.h"
#include "UObject/UObjectGlobals.h"

// ---------------------------------------------------------------------------------------------------------------------
// The file

void UKRGameUserSettings::LoadSettings( bool bForceReload )
{
	Super::LoadSettings( false );
	if( !IsRunningCommandlet() )
	{
		FCoreDelegates::OnPreExit.AddUObject( this, &UKRGameUserSettings::OnExitToDesktop );
		FCoreUObjectDelegates::PreLoadMap.AddUObject( this, &UKRGameUserSettings::OnPreMapLoad );
		InitUserSettings();
	}
}

void UKRGameUserSettings::SaveSettings()
{
	// Without settings nobody knows which of the loaded values still count: all are kept.
	if( !mUserSettings.IsEmpty() )
	{
		// Filled anew, so that a setting with nothing to save drops out instead of keeping its old
		// entry.
		mIntValues.Empty();
		mFloatValues.Empty();
	}
	for( const auto& [ Key, Setting ] : mUserSettings )
	{
		const FVariant& Value = Setting->GetValueToSave();
		switch( Value.GetType() )
		{
		case EVariantTypes::Int32: mIntValues.Add( Setting->GetKey(), Value.GetValue<int32>() ); break;
		// There is no map for bools: true is kept as 1 and false as 0 among the integers.
		case EVariantTypes::Bool: mIntValues.Add( Setting->GetKey(), Value.GetValue<bool>() ); break;
		case EVariantTypes::Float: mFloatValues.Add( Setting->GetKey(), Value.GetValue<float>() ); break;
		// An empty variant, or one of another type, leaves no entry.
		default: break;
		}
	}
	GConfig->Flush( false, GEngineIni ); // the language and the network quality
	Super::SaveSettings();
}

// The settings are told before the save, so that whatever they change in OnPreSessionRestart is
// written as well.
void UKRGameUserSettings::OnExitToMainMenu()
{
	for( const auto& Entry : mUserSettings )
	{
		Entry.Value->OnPreSessionRestart();
	}
	SaveSettings();
}

// Leaving the game ends the session too, so the settings get both calls. The language is reset
// before the save for the same reason.
void UKRGameUserSettings::OnExitToDesktop()
{
	for( const auto& Entry : mUserSettings )
	{
		Entry.Value->OnPreSessionRestart();
		Entry.Value->OnPreRestartGame();
	}
	ResetLanguageToPrimary();
	SaveSettings();
}

// ---------------------------------------------------------------------------------------------------------------------
// Changes

void UKRGameUserSettings::ApplySettings( bool bCheckForCommandLineOverrides )
{
	// With no settings, CheckForCvarOverrides would replace the loaded window mode and VSync by
	// GetValue's fallback values.
	if( mUserSettings.IsEmpty() )
	{
		return;
	}
	// While this state holds, OnVideoQualityUpdated does nothing, so a preset that is being
	// applied cannot overwrite the values chosen beside it.
	mUpdateState = EGameUserSettingsState::EGUSS_Applying;
	ApplyNonResolutionSettings();
	// A value that the player keeps against the chosen preset is his choice, too. Otherwise the next start would replace it by the preset's.
	ForEachPresetValue( GetValue<int32>( KRUserSettingName::VideoQuality ), []( UKRUserSettingApplyType& setting, const FVariant& presetValue )
		{ setting.bHasUserValue |= !setting.GetPendingValue().IsEmpty() && setting.GetPendingValue() != presetValue; } );
	for( const auto& Entry : mUserSettings )
	{
		Entry.Value->OnApply( true );
	}
	// Needs the values that OnApply has just applied, and must precede ApplyResolutionSettings,
	// which works with the FullscreenMode set here.
	CheckForCvarOverrides();
	ApplyResolutionSettings( bCheckForCommandLineOverrides );
	SaveSettings();
	mUpdateState = EGameUserSettingsState::EGUSS_Default;
}

void UKRGameUserSettings::SetOptionValue( const FString& key, const FVariant& value )
{
	if( UKRUserSettingApplyType* const Setting = FindUserSetting( key ) )
	{
		Setting->SetValue( value );
		// Any option may belong to the video preset, so its row is told after each change.
		UpdateVideoQualityCvars( key );
	}
}

void UKRGameUserSettings::RevertUnsavedChanges()
{
	// A reverted preset must not choose new values for other settings.
	const TGuardValue<EGameUserSettingsState> Guard( mUpdateState, EGameUserSettingsState::EGUSS_Reverting );
	IKROptionInterfaceImpl::RevertUnsavedChanges();
	// Told once at the end, with no name, because many settings may have changed.
	UpdateVideoQualityCvars( FString() );
}

void UKRGameUserSettings::ResetAllSettingsToDefault()
{
	// Restored afterwards instead of set to the default, as a reset may run inside another
	// operation.
	const EGameUserSettingsState Before = mUpdateState;
	mUpdateState = EGameUserSettingsState::EGUSS_Reset;
	IKROptionInterfaceImpl::ResetAllSettingsToDefault();
	// Settings without a value to save take the preset's values again. The upscaling preset comes
	// second, because it follows from the anti-aliasing method, which the video preset may have
	// set.
	InitVideoQualityValues();
	InitUpscalingPresetValue();
	mUpdateState = Before;
	UpdateVideoQualityCvars( FString() );
}

void UKRGameUserSettings::ResetAllSettingsInCategory( TSubclassOf<UKRUserSettingCategory> category, TSubclassOf<UKRUserSettingCategory> subCategory )
{
	const EGameUserSettingsState Before = mUpdateState;
	mUpdateState = EGameUserSettingsState::EGUSS_Reset;
	IKROptionInterfaceImpl::ResetAllSettingsInCategory( category, subCategory );

	const UClass* const VideoQualityCategory = GetDefault<UKROptionsSettings>()->mVideoQualityCategory.Get();
	// The null check matters: without a configured category, a call with a null category would
	// match. A sub-category is not looked at, since the refill skips settings that still have a
	// value to save.
	if( VideoQualityCategory && category.Get() == VideoQualityCategory )
	{
		InitVideoQualityValues();
		InitUpscalingPresetValue();
	}
	mUpdateState = Before;
	UpdateVideoQualityCvars( FString() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Console variables

FAutoConsoleVariableSink UKRGameUserSettings::mCVarSink( FConsoleCommandDelegate::CreateStatic( &UKRGameUserSettings::CVarSinkHandler ) );

// The engine runs the sinks after console variables have changed but does not say which, so the
// settings must compare their values themselves.
void UKRGameUserSettings::CVarSinkHandler()
{
	if( UKRGameUserSettings* const UserSettings = GetKRGameUserSettings() )
	{
		UserSettings->UpdateCvars();
	}
}

void UKRGameUserSettings::UpdateCvars()
{
	bool HasChanged = false;
	for( const auto& Entry : mUserSettings )
	{
		// The |= makes the call for each setting, even after a change has been found.
		HasChanged |= Entry.Value->CheckCvarValueForUpdates();
	}
	if( HasChanged )
	{
		SaveSettings();
	}
}

void UKRGameUserSettings::CheckForCvarOverrides()
{
	FullscreenMode = PreferredFullscreenMode = GetValue<int32>( KRUserSettingName::FullScreenMode );
	bUseVSync = GetValue<bool>( TEXT( "r.VSync" ) );
}

// Keeps the priority of the last write, so that the new value is not refused as too weak. An
// unknown name is ignored.
static void SetByName( const FString& Name, const FString& Value )
{
	if( IConsoleVariable* const Cvar = IConsoleManager::Get().FindConsoleVariable( *Name, true ) )
	{
		Cvar->SetWithCurrentPriority( *Value );
	}
}

void UKRGameUserSettings::SetCvarValue( const FString& cvar, int32 value ) { SetByName( cvar, FString::Printf( TEXT( "%d" ), value ) ); }

// %g drops trailing zeros and keeps six significant digits: 100.0 becomes "100" and 0.5 stays
// "0.5".
void UKRGameUserSettings::SetCvarValue( const FString& cvar, float value ) { SetByName( cvar, FString::Printf( TEXT( "%g" ), value ) ); }

// White space alone counts as blank too; whether the variable exists is not checked.
bool UKRGameUserSettings::ValidateCVar( FString cvar )
{
	const bool IsBlank = cvar.TrimStart().IsEmpty();
	UE_CLOG( IsBlank, LogConfig, Verbose, TEXT( "Trying to use empty CVAR" ) );
	return !IsBlank;
}
