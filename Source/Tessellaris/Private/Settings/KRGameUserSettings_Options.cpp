/*
 * Reacts to changed options and passes them on to the engine, the audio device and the config.
 * SetupBindings and SetupAudioSettingBindings connect keys with handlers, which read the current
 * value back through GetValue or GetOptionValue when they are called. Network quality goes through
 * the config: values are copied from the scalability ini into the sections of the network classes,
 * whose default objects are then reloaded. The first-launch, online mode and language methods work
 * on members of the settings object instead of on option keys.
 */
#include "Settings/KRGameUserSettings_Values.h"

#include "AkAudioDevice.h"
#include "Engine/NetDriver.h"
#include "Engine/Player.h"
#include "GameFramework/GameNetworkManager.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/Parse.h"
#include "UObject/UObjectHash.h"

void UKRGameUserSettings::SetupBindings()
{
	// These handlers are bound by function name, so a renamed function is not caught by the
	// compiler and each must stay a UFUNCTION. Two keys share OnMotionBlurEnabledUpdated, so a
	// change of post process quality runs it as well.
	const struct
	{
		const TCHAR* Key;
		const TCHAR* Function;
	} Bindings[] = { { KRUserSettingName::ArachnophobiaMode, TEXT( "OnArachnophobiaModeUpdated" ) },
		{ KRUserSettingName::FoliageQuality, TEXT( "OnFoliageQualityUpdated" ) },
		{ KRUserSettingName::MotionBlurEnabled, TEXT( "OnMotionBlurEnabledUpdated" ) },
		{ KRUserSettingName::PostProcessQuality, TEXT( "OnMotionBlurEnabledUpdated" ) },
		{ KRUserSettingName::NetworkQuality, TEXT( "OnNetworkQualityUpdated" ) }, { KRUserSettingName::PoolLightQuality, TEXT( "OnPoolLightQualityUpdated" ) },
		{ KRUserSettingName::CloudQuality, TEXT( "OnCloudQualityUpdated" ) } };
	for( const auto& Binding : Bindings )
	{
		FOptionUpdated Handler;
		Handler.BindUFunction( this, FName( Binding.Function ) );
		SubscribeToDynamicOptionUpdate( Binding.Key, Handler );
	}

	// The trailing false is a payload that the delegate passes to the handler after its own
	// arguments.
	SubscribeToOptionUpdate(
		KRUserSettingName::AntiAliasingMethod, FOnOptionUpdated::CreateUObject( this, &UKRGameUserSettings::OnAntiAliasingMethodUpdated, false ) );
	SubscribeToOptionUpdate( KRUserSettingName::TSRPreset, FOnOptionUpdated::CreateUObject( this, &UKRGameUserSettings::OnUpscalingPresetUpdated ) );
	SubscribeToOptionUpdate(
		KRUserSettingName::FoliageLoadDistance, FOnOptionUpdated::CreateUObject( this, &UKRGameUserSettings::OnFoliageLoadDistanceUpdated ) );
	SubscribeToOptionUpdate( KRUserSettingName::VideoQuality, FOnOptionUpdated::CreateUObject( this, &UKRGameUserSettings::OnVideoQualityUpdated ) );
	SubscribeToOptionUpdate( KRUserSettingName::FirstPersonFOVModifier, FOnOptionUpdated::CreateUObject( this, &UKRGameUserSettings::OnFOVScalingUpdated ) );
	SubscribeToOptionUpdate( KRUserSettingName::ScreenPercentage, FOnOptionUpdated::CreateUObject( this, &UKRGameUserSettings::OnScreenPercentageUpdated ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Arachnophobia

void UKRGameUserSettings::OnArachnophobiaModeUpdated( FString updatedCvar )
{
	const bool IsOn = GetValue<bool>( *updatedCvar );
	OnArachnophobiaModeChangedDelegate.Broadcast( IsOn );
	if( FAkAudioDevice* const Audio = FAkAudioDevice::Get() )
	{
		// Wwise takes numbers only, so the switch becomes 1 or 0. No interpolation time and no
		// actor mean that it takes effect at once and globally.
		Audio->SetRTPCValue( TEXT( "RTPC_ArachnophobiaMode" ), IsOn ? 1.f : 0.f, 0, nullptr );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Network quality

const TMap<FString, int32> UKRGameUserSettings::NETWORK_QUALITY_CONFIG_MAPPINGS = { { TEXT( "ConfiguredInternetSpeed" ), 0 },
	{ TEXT( "ConfiguredLanSpeed" ), 0 }, { TEXT( "MaxClientRate" ), 1 }, { TEXT( "MaxInternetClientRate" ), 1 }, { TEXT( "TotalNetBandwidth" ), 2 },
	{ TEXT( "MaxDynamicBandwidth" ), 2 }, { TEXT( "MinDynamicBandwidth" ), 2 } };

void UKRGameUserSettings::OnNetworkQualityUpdated( FString updatedCvar ) { RefreshNetworkQualityValues(); }

// Reads the section "NetworkQuality@N" for the chosen quality N and sorts each line by its key.
// For example, "MaxClientRate=100000" has place 1 in the mapping and is written to the three net
// driver sections, while "TotalNetBandwidth" has place 2 and goes to the game network manager.
void UKRGameUserSettings::RefreshNetworkQualityValues()
{
	const int32 Quality = GetValue<int32>( KRUserSettingName::NetworkQuality );
	TArray<FString> Lines;
	GConfig->GetSection( *FString::Printf( TEXT( "NetworkQuality@%d" ), Quality ), Lines, GScalabilityIni );
	UE_CLOG( Lines.IsEmpty(), LogConfig, Warning, TEXT( "There is no %s %d: the network keeps its rates" ), KRUserSettingName::NetworkQuality, Quality );
	for( const FString& Line : Lines )
	{
		FString Key, Text;
		// Null for a line without "=" as well as for a key that is not in the mapping; both are
		// reported and skipped.
		const int32* const Place = Line.Split( TEXT( "=" ), &Key, &Text ) ? NETWORK_QUALITY_CONFIG_MAPPINGS.Find( Key ) : nullptr;
		if( !Place )
		{
			UE_LOG( LogConfig, Warning, TEXT( "Couldn't udpate network quality value: (%s)" ), *Line );
			continue;
		}
		// Atoi gives 0 for a text that does not start with a number.
		const int32 Value = FCString::Atoi( *Text );
		switch( *Place )
		{
		case 0:
			GConfig->SetInt( TEXT( "/Script/Engine.Player" ), *Key, Value, GEngineIni );
			UE_LOG( LogConfig, Verbose, TEXT( "Set Player value %s - %d" ), *Key, Value );
			break;
		case 1:
			// Each driver class reads its own section, so the rate is written for all three,
			// whichever is in use.
			for( const TCHAR* Driver : { TEXT( "/Script/OnlineSubsystemUtils.IpNetDriver" ), TEXT( "/Script/SocketSubsystemEOS.NetDriverEOSBase" ),
					 TEXT( "/Script/SteamSockets.SteamSocketsNetDriver" ) } )
			{
				GConfig->SetInt( Driver, *Key, Value, GEngineIni );
			}
			UE_LOG( LogConfig, Verbose, TEXT( "Set NetDriver value %s - %d" ), *Key, Value );
			break;
		case 2:
			// The game network manager is configured from the game ini, unlike the players and
			// drivers above, which use the engine ini.
			GConfig->SetInt( TEXT( "/Script/Engine.GameNetworkManager" ), *Key, Value, GGameIni );
			UE_LOG( LogConfig, Verbose, TEXT( "Set GameNetworkManager value %s - %d" ), *Key, Value );
			break;
		default: UE_LOG( LogConfig, Verbose, TEXT( "Unvalid config file index %d for %s" ), *Place, *Key );
		}
	}
	// New objects copy the default object of their own class, which is mostly a derived one.
	for( const UClass* BaseClass : { UPlayer::StaticClass(), UNetDriver::StaticClass(), AGameNetworkManager::StaticClass() } )
	{
		// ReloadConfig reads what the loop above has put into GConfig, so it has to come after it.
		BaseClass->GetDefaultObject()->ReloadConfig();
		TArray<UClass*> DerivedClasses;
		GetDerivedClasses( BaseClass, DerivedClasses );
		for( const UClass* DerivedClass : DerivedClasses )
		{
			DerivedClass->GetDefaultObject()->ReloadConfig();
		}
	}
}

void UKRGameUserSettings::SetPreferredOnlineIntegrationMode( EOnlineIntegrationMode mode )
{
	mPreferredOnlineIntegrationMode = mode;
	// Saved before listeners are told. The mode is not compared with the old one, so setting the
	// same mode again also saves and broadcasts.
	SaveSettings();
	OnOnlineIntegrationModeUpdated();
}

void UKRGameUserSettings::OnOnlineIntegrationModeUpdated() { OnOnlineIntegrationModeChangedDelegate.Broadcast( mPreferredOnlineIntegrationMode ); }

// ---------------------------------------------------------------------------------------------------------------------
// First launch

bool UKRGameUserSettings::ShouldShowFirstLaunchPopUpScreen() const
{
	// The command line is read once per process. With the parameter the screen is asked for even
	// after it has been accepted, since it outweighs the stored flag.
	static const bool IsAskedFor = FParse::Param( FCommandLine::Get(), TEXT( "ShowFirstLaunchPopup" ) );
	return IsAskedFor || !mDismissedFirstLaunchPopupScreen;
}

void UKRGameUserSettings::MarkFirstLaunchPopUpScreenAccepted()
{
	mDismissedFirstLaunchPopupScreen = true;
	SaveSettings();
}

// ---------------------------------------------------------------------------------------------------------------------
// Languages

void UKRGameUserSettings::SetPrimaryLanguage( const FString& language )
{
	mPrimaryLanguage = language;
	UKRBlueprintFunctionLibrary::ChangeLanguage( mPrimaryLanguage );
}

void UKRGameUserSettings::QuickSwitchLanguage()
{
	if( !GetValue<bool>( KRUserSettingName::EnableQuickSwitchLanguage ) )
	{
		return;
	}
	const FString Current = UKRBlueprintFunctionLibrary::GetLanguage();
	// Any language other than the secondary one switches to the secondary. With "en" as primary
	// and "fr" as secondary, "en" leads to "fr", "fr" to "en", and a third language such as "de"
	// to "fr".
	const FString& Other = Current == mSecondaryLanguage ? mPrimaryLanguage : mSecondaryLanguage;
	// Nothing happens if the target is not set or both languages are the same.
	if( Other != Current && !Other.IsEmpty() )
	{
		UKRBlueprintFunctionLibrary::ChangeLanguage( Other );
	}
}

void UKRGameUserSettings::ResetLanguageToPrimary()
{
	if( !mPrimaryLanguage.IsEmpty() )
	{
		UKRBlueprintFunctionLibrary::ChangeLanguage( mPrimaryLanguage );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Audio

void UKRGameUserSettings::SetupAudioSettingBindings()
{
	for( const auto& Entry : mUserSettings )
	{
		const FString& Key = Entry.Value->GetKey();
		if( Key.StartsWith( KRUserSettingName::AudioParameterPrefix ) )
		{
			SetupAudioOption( Key );
		}
	}
}

void UKRGameUserSettings::SetupAudioOption( const FString& key )
{
	// AddUnique keeps the key list free of duplicates when an option is set up again.
	mAudioOptionKeys.AddUnique( key );
	FOptionUpdated Handler;
	Handler.BindUFunction( this, TEXT( "UpdateAudioOption" ) );
	SubscribeToDynamicOptionUpdate( key, Handler );
	// The subscription covers later changes only, so the present value is sent to the audio device
	// here.
	UpdateAudioOption( key );
}

void UKRGameUserSettings::UpdateAudioOption( FString updatedCvar )
{
	// The option is looked up under its full key, so this has to happen before the prefix is
	// removed below.
	const FVariant Value = GetOptionValue( updatedCvar, FVariant() );
	FVariant Number;
	// Audio parameters are floats, so integer and bool options are converted; a value that does
	// not convert is reported and not sent.
	if( !UKRUserSettingApplyType::ConvertValue( Value, EVariantTypes::Float, Number ) )
	{
		UE_LOG( LogUserSetting, Error,
			TEXT( "RTPC option '%s' has unsupported Type '%d'. Only Float, Int32 and Bool option types are supported for RTPC options." ), *updatedCvar,
			int32( Value.GetType() ) );
		return;
	}
	// What follows the prefix is the name of the audio parameter: with a prefix "X.", the key
	// "X.Music" would set "Music". updatedCvar is this method's own copy, so the caller's key
	// stays whole.
	updatedCvar.RemoveFromStart( KRUserSettingName::AudioParameterPrefix );
	if( FAkAudioDevice* const Audio = FAkAudioDevice::Get() )
	{
		Audio->SetRTPCValue( *updatedCvar, Number.GetValue<float>(), 0, nullptr );
	}
}
