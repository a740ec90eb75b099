/*
 * Starts up the user settings and gives access to them. InitUserSettings corrects the saved
 * values, gathers the setting objects into mUserSettings, loads the saved values into them and
 * then brings the dependent systems in line. Only after that does it subscribe to changes and
 * announce that the settings are ready. Saved values live apart from the setting objects, in
 * mIntValues and mFloatValues under the same keys.
 */
#include "Settings/KRGameUserSettings_Values.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "GameFramework/InputSettings.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRConstants.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "Misc/ConfigCacheIni.h"
#include "Modules/ModuleManager.h"
#include "Settings/KROptionsLibrary.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameUserSettings )

// ---------------------------------------------------------------------------------------------------------------------
// Access

UKRGameUserSettings* UKRGameUserSettings::GetKRGameUserSettings() { return GEngine ? Cast<UKRGameUserSettings>( GEngine->GetGameUserSettings() ) : nullptr; }

TScriptInterface<IKROptionInterface> UKRGameUserSettings::GetOptionInterface() { return GetKRGameUserSettings(); }

IKROptionInterface* UKRGameUserSettings::GetPrimaryOptionInterface( UWorld* world ) const { return GetKRGameUserSettings(); }

// Returns the first game world among the engine's contexts; with several, such as in a
// multi-client editor session, the order of the contexts decides.
UWorld* UKRGameUserSettings::GetGameWorld()
{
	for( const FWorldContext& Context : GEngine->GetWorldContexts() )
	{
		if( Context.World() && Context.World()->IsGameWorld() )
		{
			return Context.World();
		}
	}
	return nullptr;
}

void UKRGameUserSettings::GetAllUserSettings( TArray<UKRUserSettingApplyType*>& out_userSettings ) const
{
	out_userSettings.Reset( mUserSettings.Num() );
	for( const auto& Entry : mUserSettings )
	{
		out_userSettings.Add( Entry.Value );
	}
}

UKRUserSettingApplyType* UKRGameUserSettings::FindUserSetting( const FString& key ) const { return mUserSettings.FindRef( key ); }

bool UKRGameUserSettings::IsInMainMenu() const
{
	for( const FWorldContext& Context : GEngine->GetWorldContexts() )
	{
		const UWorld* const World = Context.World();
		// Narrower than IsGameWorld, which also accepts preview worlds; those must not decide
		// whether a game is being played.
		const bool IsPlayed = World && ( World->WorldType == EWorldType::Game || World->WorldType == EWorldType::PIE );
		const AKRGameMode* const GameMode = IsPlayed ? World->GetAuthGameMode<AKRGameMode>() : nullptr;
		// One played world with a game mode other than the menu's settles the answer. If none is
		// found, the result is true.
		if( GameMode && !GameMode->IsMainMenuGameMode() )
		{
			return false;
		}
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Start

void UKRGameUserSettings::InitUserSettings()
{
	// A filled map means the work is done, so repeated calls are harmless. If gathering found
	// nothing, a later call runs through everything again.
	if( !mUserSettings.IsEmpty() )
	{
		return;
	}
	UE_LOG( LogUserSetting, Log, TEXT( "Initializing user settings" ) );
	mUpdateState = EGameUserSettingsState::EGUSS_Init;

	// Has to come before InitSavedValues, which would otherwise load the outdated entries into the
	// settings.
	PreSetup();
	UKROptionsLibrary::GatherUserSettings( this, mUserSettings, nullptr, false );
	InitSavedValues();

	// Set once, so a repeated run does not replace the value found at the first start.
	if( !mInitialConfigGraphicsAPI.IsSet() )
	{
		mInitialConfigGraphicsAPI = GetCurrentConfigGraphicsAPI();
	}
	ConfirmStableVideoMode();
	InitVideoQualityValues();
	// The change handlers are not bound until SetupBindings, so they are called by hand here to
	// bring the loaded values into effect.
	OnArachnophobiaModeUpdated( KRUserSettingName::ArachnophobiaMode );
	OnMotionBlurEnabledUpdated( KRUserSettingName::MotionBlurEnabled );
	OnPoolLightQualityUpdated( KRUserSettingName::PoolLightQuality );
	if( FindUserSetting( KRUserSettingName::FoliageQuality ) )
	{
		OnFoliageQualityUpdated( KRUserSettingName::FoliageQuality );
	}
	if( FindUserSetting( KRUserSettingName::CloudQuality ) )
	{
		OnCloudQualityUpdated( KRUserSettingName::CloudQuality );
	}
	InitUpScalingMethod();
	InitFrameGeneration();
	InitUpscalingPresetValue();
	if( const UKRUserSettingApplyType* const Preset = FindUserSetting( KRUserSettingName::TSRPreset ) )
	{
		OnUpscalingPresetUpdated( KRUserSettingName::TSRPreset, Preset->GetAppliedValue() );
	}
	RefreshNetworkQualityValues();

	if( mPrimaryLanguage.Equals( TEXT( "io" ), ESearchCase::CaseSensitive ) )
	{
		mPrimaryLanguage = TEXT( "en-US-POSIX" ); // another name for it in older builds
	}
	// The language is changed only if one is stored and it differs from the current one, letter
	// case aside.
	if( !mPrimaryLanguage.IsEmpty() && !mPrimaryLanguage.Equals( UKRBlueprintFunctionLibrary::GetLanguage(), ESearchCase::IgnoreCase ) )
	{
		UKRBlueprintFunctionLibrary::ChangeLanguage( mPrimaryLanguage );
	}
	SetupBindings();
	SetupAudioSettingBindings();

	// The state goes back to default before the broadcast, so listeners no longer see the
	// initialisation state.
	mUpdateState = EGameUserSettingsState::EGUSS_Default;
	mOnUserSettingsInitialized.Broadcast();
}

void UKRGameUserSettings::PreSetup()
{
	// Moves a smoothing choice made in the input ini into the saved values: with no entry of its
	// own and smoothing off in the engine, 0 is stored and the ini key removed. An entry that
	// already exists wins.
	if( !mIntValues.Contains( KRUserSettingName::EnableMouseSmoothing ) && !GetDefault<UInputSettings>()->bEnableMouseSmoothing )
	{
		mIntValues.Add( KRUserSettingName::EnableMouseSmoothing, 0 );
		GConfig->RemoveKey( TEXT( "/Script/Engine.InputSettings" ), TEXT( "bEnableMouseSmoothing" ), GInputIni );
	}

	// Values that mean something else now
	if( mIntValues.FindRef( KRUserSettingName::VideoQuality ) == 4 )
	{
		mIntValues.Remove( KRUserSettingName::VideoQuality );
	}
	mIntValues.Remove( KRUserSettingName::EnableSSR );
	// INDEX_NONE tells a missing entry from a stored 0, which FindRef would otherwise return for
	// both.
	if( mIntValues.FindRef( KRUserSettingName::GlobalIlluminationQuality, INDEX_NONE ) == 0 )
	{
		mIntValues.Remove( KRUserSettingName::GlobalIlluminationQuality );
	}
}

void UKRGameUserSettings::InitSavedValues()
{
	const auto Load = [ this ]( const FString& Key, const FVariant& Value )
	{
		if( UKRUserSettingApplyType* const Setting = FindUserSetting( Key ) )
		{
			Setting->LoadValue( Value );
		}
		else if( !mUserSettings.IsEmpty() ) // Without any settings, no saved value can be told to be obsolete.
		{
			UE_LOG( LogUserSetting, Warning, TEXT( "There is no setting '%s': its saved value is forgotten" ), *Key );
		}
	};
	for( const auto& [ Key, Value ] : mIntValues )
	{
		Load( Key, FVariant( Value ) );
	}
	// A key present in both maps is loaded twice, and the float comes last.
	for( const auto& [ Key, Value ] : mFloatValues )
	{
		Load( Key, FVariant( Value ) );
	}
}

// False means that the caller has to stop and try again once the module is there. The flag keeps
// further calls from subscribing to the module event a second time.
bool UKRGameUserSettings::AwaitModuleLoadIfNeeded( FName moduleName )
{
	if( FModuleManager::Get().IsModuleLoaded( moduleName ) )
	{
		return true;
	}
	if( !mIsWaitingForModules )
	{
		mIsWaitingForModules = true;
		FModuleManager::Get().OnModulesChanged().AddUObject( this, &UKRGameUserSettings::OnModuleChanged );
		UE_LOG( LogUserSetting, Log, TEXT( "%s is supported but not loaded, waiting for the module to be loaded before initializing user settings" ),
			*moduleName.ToString() );
	}
	return false;
}
