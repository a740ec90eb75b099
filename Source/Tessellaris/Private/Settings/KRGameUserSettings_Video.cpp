/*
 * Turns chosen video settings into engine state: window mode and resolution, graphics API, quality
 * groups, upscaling, and values that the worlds and materials read. Presets are sections of the
 * scalability ini; their entries are matched by console variable name to settings, which are then
 * filled, compared or marked. The On...Updated handlers react to one setting and pass the effect
 * on to others, so the anti-aliasing method can change the upscaling preset, which in turn sets a
 * group of variables. mUpdateState keeps these chains from running where they would overwrite the
 * player's values.
 */
#include "Settings/KRGameUserSettings_Values.h"

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCameraModifierLimitFOV.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "Factory/KRFactorySettings.h"
#include "GameFramework/PlayerController.h"
#include "HAL/IConsoleManager.h"
#include "Kismet/KismetSystemLibrary.h"
#include "KRConstants.h"
#include "KRGlobalSettings.h"
#include "KRLogCategories.h"
#include "Materials/MaterialParameterCollection.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Misc/App.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/ConfigUtilities.h"
#include "Misc/Parse.h"
#include "Scalability.h"
#include "Settings/KROptionsSettings.h"

/** Groups of the game have as many levels as those of the engine. */
static constexpr int32 NumQualityLevels = 5;

/** Above every other priority: these variables belong to the settings. */
static constexpr EConsoleVariableFlags SetByUserSettings = ECVF_SetByMask;

// ---------------------------------------------------------------------------------------------------------------------
// Video mode

void UKRGameUserSettings::ApplyNonResolutionSettings()
{
	ScalabilityQuality = Scalability::GetQualityLevels(); // The settings have set them through the console variables.
	// The base class writes ScalabilityQuality back to the engine, so levels left from loading
	// would undo the current ones.
	Super::ApplyNonResolutionSettings();
}

void UKRGameUserSettings::ApplyResolutionSettings( bool bCheckForCommandLineOverrides )
{
	// Comes first, because the base class applies the size that is corrected here.
	SanitizeResolution();
	Super::ApplyResolutionSettings( bCheckForCommandLineOverrides );
}

// Replaces the wanted size by the nearest supported one. This concerns exclusive fullscreen (mode
// 0) alone; a window may have any size.
void UKRGameUserSettings::SanitizeResolution()
{
	TArray<FIntPoint> Resolutions;
	if( FullscreenMode != 0 || !UKismetSystemLibrary::GetSupportedFullscreenResolutions( Resolutions ) )
	{
		return;
	}
	// Distance is the difference in width plus that in height. For a wish of 1900x1000, 1920x1080
	// is 20 + 80 = 100 away and 1600x900 is 300 + 100 = 400, so 1920x1080 wins.
	const auto GetDistance = [ this ]( const FIntPoint& Size ) { return FMath::Abs( Size.X - ResolutionSizeX ) + FMath::Abs( Size.Y - ResolutionSizeY ); };
	// As a start value, 0x0 is as far away as width plus height, 2900 in the example. If nothing
	// is nearer, it stays and the size is left alone.
	FIntPoint Nearest( 0, 0 );
	for( const FIntPoint& Resolution : Resolutions )
	{
		if( GetDistance( Resolution ) < GetDistance( Nearest ) )
		{
			Nearest = Resolution;
		}
	}
	if( Nearest.X != 0 && Nearest.Y != 0 )
	{
		SetScreenResolution( Nearest );
	}
}

// The base class overwrites the confirmed mode with the current one. The values are therefore
// copied before the call, which makes the previously confirmed mode the stable one.
void UKRGameUserSettings::ConfirmVideoMode()
{
	mLatestStableFullscreenMode = LastConfirmedFullscreenMode;
	mLatestStableResolutionSizeX = LastUserConfirmedResolutionSizeX;
	mLatestStableResolutionSizeY = LastUserConfirmedResolutionSizeY;
	Super::ConfirmVideoMode();
}

// Unlike ConfirmVideoMode, takes the mode in use now as the one to return to.
void UKRGameUserSettings::ConfirmStableVideoMode()
{
	mLatestStableFullscreenMode = FullscreenMode;
	mLatestStableResolutionSizeX = ResolutionSizeX;
	mLatestStableResolutionSizeY = ResolutionSizeY;
}

bool UKRGameUserSettings::IsStableVideoModeDirty() const
{
	return mLatestStableFullscreenMode != FullscreenMode || mLatestStableResolutionSizeX != uint32( ResolutionSizeX )
		|| mLatestStableResolutionSizeY != uint32( ResolutionSizeY );
}

// Windowed (2) becomes fullscreen (0); both other modes, 0 and 1, become windowed.
void UKRGameUserSettings::ToggleFullscreenMode()
{
	constexpr int32 Fullscreen = 0;
	constexpr int32 Windowed = 2;
	FullscreenMode = GetIntOptionValue( KRUserSettingName::FullScreenMode ) == Windowed ? Fullscreen : Windowed;
	// Writes the variable as well as the field, so that the setting can pick up the new mode
	// through UpdateCvars.
	SetCvarValue( KRUserSettingName::FullScreenMode, int32( FullscreenMode ) );
	ApplyResolutionSettings( true );
	// Must follow the apply step, in which SanitizeResolution may still change the size.
	ConfirmStableVideoMode();
}

// Mode and size are both put back before they are applied, so that SanitizeResolution judges the
// old size by the old mode.
void UKRGameUserSettings::ResetVideoModeToLatestStable()
{
	FullscreenMode = mLatestStableFullscreenMode;
	SetScreenResolution( FIntPoint( mLatestStableResolutionSizeX, mLatestStableResolutionSizeY ) );
	ApplyResolutionSettings( true );
}

// The engine's own limit serves as the fallback when no integer setting exists; its fraction is
// cut off, so 59.9 counts as 59.
float UKRGameUserSettings::GetEffectiveFrameRateLimit() { return GetValue<int32>( KRUserSettingName::MaxFPS, int32( FrameRateLimit ) ); }

// ---------------------------------------------------------------------------------------------------------------------
// Graphics API

static constexpr const TCHAR* GraphicsSection = TEXT( "/Script/WindowsTargetPlatform.WindowsTargetSettings" );
static constexpr const TCHAR* GraphicsKey = TEXT( "DefaultGraphicsRHI" );
static constexpr const TCHAR* GraphicsPreferenceSection = TEXT( "D3DRHIPreference" );
static constexpr const TCHAR* GraphicsPreferenceKey = TEXT( "bPreferD3D12InGame" );

// Combines two entries from two ini files, and DirectX 12 wins in doubt.
// "DefaultGraphicsRHI_Vulkan" gives Vulkan if the preference is stored as false, but DX12 if no
// preference is stored. With a stored false, any name other than those of DX12 and Vulkan means
// DX11.
EGraphicsAPI UKRGameUserSettings::GetCurrentConfigGraphicsAPI() const
{
	const FString Interface = GConfig->GetStr( GraphicsSection, GraphicsKey, GEngineIni );
	bool PrefersDX12 = false;
	const bool HasPreference = GConfig->GetBool( GraphicsPreferenceSection, GraphicsPreferenceKey, PrefersDX12, GGameUserSettingsIni );
	if( Interface.Equals( TEXT( "DefaultGraphicsRHI_DX12" ), ESearchCase::CaseSensitive ) || PrefersDX12 || !HasPreference )
	{
		return EGraphicsAPI::EGR_DX12;
	}
	return Interface.Equals( TEXT( "DefaultGraphicsRHI_Vulkan" ), ESearchCase::CaseSensitive ) ? EGraphicsAPI::EGR_Vulkan : EGraphicsAPI::EGR_DX11;
}

// Writes what GetCurrentConfigGraphicsAPI reads back. The engine picks its interface at start, so
// the running one stays as it is.
void UKRGameUserSettings::SetCurrentConfigGraphicsAPI( EGraphicsAPI graphicsAPI )
{
	if( graphicsAPI == EGraphicsAPI::EGR_DX12 )
	{
		// It is the default.
		GConfig->RemoveKey( GraphicsSection, GraphicsKey, GEngineIni );
		// A missing preference reads as DX12, so removing the keys is enough.
		GConfig->RemoveKey( GraphicsPreferenceSection, GraphicsPreferenceKey, GGameUserSettingsIni );
		return;
	}
	const TCHAR* const Interface = graphicsAPI == EGraphicsAPI::EGR_Vulkan ? TEXT( "DefaultGraphicsRHI_Vulkan" ) : TEXT( "DefaultGraphicsRHI_DX11" );
	GConfig->SetString( GraphicsSection, GraphicsKey, Interface, GEngineIni );
	// The explicit false is needed: without it, the interface written above would be read as DX12.
	GConfig->SetBool( GraphicsPreferenceSection, GraphicsPreferenceKey, false, GGameUserSettingsIni );
}

// Goes by the name of the running interface, not by the config. The name for DX12 may stand within
// a longer text, Vulkan must match exactly, and everything else counts as DX11.
EGraphicsAPI UKRGameUserSettings::GetCurrentActiveGraphicsAPI() const
{
	const FString Interface = FApp::GetGraphicsRHI();
	if( Interface.Contains( TEXT( "DirectX 12" ) ) )
	{
		return EGraphicsAPI::EGR_DX12;
	}
	return Interface.Equals( TEXT( "Vulkan" ), ESearchCase::CaseSensitive ) ? EGraphicsAPI::EGR_Vulkan : EGraphicsAPI::EGR_DX11;
}

// A command line switch decides first. Without one, an active interface that differs from
// mInitialConfigGraphicsAPI counts as forced: DX12 at first and DX11 active gives DX11. When the
// result is false, out_graphicsAPI is left untouched.
bool UKRGameUserSettings::GetForcedGraphicsAPI( EGraphicsAPI& out_graphicsAPI ) const
{
	// The order is the precedence: with both -dx12 and -vulkan given, Vulkan is returned.
	const TPair<const TCHAR*, EGraphicsAPI> Switches[] = { { TEXT( "vulkan" ), EGraphicsAPI::EGR_Vulkan }, { TEXT( "d3d11" ), EGraphicsAPI::EGR_DX11 },
		{ TEXT( "dx11" ), EGraphicsAPI::EGR_DX11 }, { TEXT( "d3d12" ), EGraphicsAPI::EGR_DX12 }, { TEXT( "dx12" ), EGraphicsAPI::EGR_DX12 } };
	for( const TPair<const TCHAR*, EGraphicsAPI>& Switch : Switches )
	{
		if( FParse::Param( FCommandLine::Get(), Switch.Key ) )
		{
			out_graphicsAPI = Switch.Value;
			return true;
		}
	}
	const EGraphicsAPI Active = GetCurrentActiveGraphicsAPI();
	if( !mInitialConfigGraphicsAPI.IsSet() || mInitialConfigGraphicsAPI.GetValue() == Active )
	{
		return false;
	}
	out_graphicsAPI = Active;
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Quality

FString UKRGameUserSettings::ValidateScalabilityValue( const FString& cvar, const FString& value ) const
{
	// Whatever a preset says about the upscaling method, it is taken as 0, so choosing a quality
	// never picks an upscaler.
	return cvar.Equals( KRUserSettingName::UpScalingMethod, ESearchCase::CaseSensitive ) ? TEXT( "0" ) : value;
}

// The console variable decides the type, since variants of different types are never equal and a
// comparison with the setting would fail. Variables that are not int, float or bool give an empty
// variant, which the callers skip.
FVariant UKRGameUserSettings::ReadScalabilityValue( const IConsoleVariable& cvar, const FString& text, const UKRUserSettingApplyType& setting )
{
	FVariant Value;
	if( cvar.IsVariableInt() )
	{
		UKRUserSettingApplyType::StringAsVariant( text, EVariantTypes::Int32, Value );
		// A bool setting may sit on an integer variable: "2" is read as 2 and becomes true.
		return setting.GetAppliedValue().GetType() == EVariantTypes::Bool ? FVariant( Value.GetValue<int32>() != 0 ) : Value;
	}
	if( cvar.IsVariableFloat() || cvar.IsVariableBool() )
	{
		UKRUserSettingApplyType::StringAsVariant( text, cvar.IsVariableFloat() ? EVariantTypes::Float : EVariantTypes::Bool, Value );
	}
	return Value;
}

// Gives the applied preset's values to whatever the player has not set himself. It goes through
// the same section as ForEachPresetValue, but also writes the variables that have no setting.
void UKRGameUserSettings::InitVideoQualityValues()
{
	const FString Section = Scalability::GetScalabilitySectionString(
		KRUserSettingName::VideoQualityGroup, GetValue<int32>( KRUserSettingName::VideoQuality ), NumQualityLevels );
	UE::ConfigUtilities::ForEachCVarInSectionFromIni( *Section, *GScalabilityIni,
		[ this ]( IConsoleVariable* Cvar, const FString& Name, const FString& Text )
		{
			const FString ValidText = ValidateScalabilityValue( Name, Text );
			UKRUserSettingApplyType* const Setting = FindUserSetting( Name );
			if( !Setting )
			{
				Cvar->SetWithCurrentPriority( *ValidText );
				return;
			}
			// A setting with a value to save has been chosen by the player and keeps it; the empty
			// variant skips it.
			const FVariant Value = Setting->GetValueToSave().IsEmpty() ? ReadScalabilityValue( *Cvar, ValidText, *Setting ) : FVariant();
			if( !Value.IsEmpty() )
			{
				Setting->ForceSetValue( Value, true );
			}
		} );
}

// Shared by choosing a preset, comparing with it and marking the values that differ from it.
// Entries without a setting or without a readable value never reach the visitor.
void UKRGameUserSettings::ForEachPresetValue( int32 level, TFunctionRef<void( UKRUserSettingApplyType& setting, const FVariant& value )> visitor ) const
{
	const FString Section = Scalability::GetScalabilitySectionString( KRUserSettingName::VideoQualityGroup, level, NumQualityLevels );
	UE::ConfigUtilities::ForEachCVarInSectionFromIni( *Section, *GScalabilityIni,
		[ this, &visitor ]( IConsoleVariable* Cvar, const FString& Name, const FString& Text )
		{
			UKRUserSettingApplyType* const Setting = FindUserSetting( Name );
			const FVariant Value = Setting ? ReadScalabilityValue( *Cvar, ValidateScalabilityValue( Name, Text ), *Setting ) : FVariant();
			if( !Value.IsEmpty() )
			{
				visitor( *Setting, Value );
			}
		} );
}

// Spreads a newly chosen preset over its settings. In each state but the default one, such as a
// revert, reset or apply, it does nothing, because the other settings get their values in another
// way. The value must hold an int32.
void UKRGameUserSettings::OnVideoQualityUpdated( FString updatedCvar, FVariant value )
{
	if( mUpdateState == EGameUserSettingsState::EGUSS_Default )
	{
		ForEachPresetValue( value.GetValue<int32>(),
			[ this ]( UKRUserSettingApplyType& setting, const FVariant& presetValue ) { SetOptionValue( setting.GetKey(), presetValue ); } );
	}
}

// Acts as if the level on display had just been chosen, which brings settings that have strayed
// from the preset back to it.
void UKRGameUserSettings::UpdateVideoQuality()
{
	if( const UKRUserSettingApplyType* const Quality = FindUserSetting( KRUserSettingName::VideoQuality ) )
	{
		OnVideoQualityUpdated( KRUserSettingName::VideoQuality, Quality->GetDisplayValue() );
	}
}

// One displayed value that differs from the applied preset is enough. Variables without a setting
// are not compared, and without a quality setting the answer is false.
bool UKRGameUserSettings::IsUsingCustomVideoQualitySettings() const
{
	bool IsCustom = false;
	if( FindUserSetting( KRUserSettingName::VideoQuality ) )
	{
		ForEachPresetValue( GetValue<int32>( KRUserSettingName::VideoQuality ),
			[ &IsCustom ]( UKRUserSettingApplyType& setting, const FVariant& presetValue ) { IsCustom |= setting.GetDisplayValue() != presetValue; } );
	}
	return IsCustom;
}

// Sets no variable itself. The preset's row is told because the preset can become custom, or stop
// being so, through a change of any of its settings; which one does not matter.
void UKRGameUserSettings::UpdateVideoQualityCvars( const FString& updatedCvar )
{
	if( const UKRUserSettingApplyType* const Quality = FindUserSetting( KRUserSettingName::VideoQuality ) )
	{
		Quality->TellRowOfNewValue();
	}
}

// Looks through the section of the applied post-process level for the first line that contains the
// name, ignoring case, and ends in a number. Returns INDEX_NONE if there is none.
int32 UKRGameUserSettings::GetDefaultPostProcessQualitySetting( FString settingName ) const
{
	TArray<FString> Lines;
	GConfig->GetSection(
		*FString::Printf( TEXT( "PostProcessQuality@%d" ), GetValue<int32>( KRUserSettingName::PostProcessQuality ) ), Lines, GScalabilityIni );
	for( const FString& Line : Lines )
	{
		int32 Equals;
		// In "Some.Name=3" the last '=' is at index 9, and RightChop( 10 ) leaves "3". Lines whose
		// value is text or empty are passed over.
		if( Line.Contains( settingName ) && Line.FindLastChar( '=', Equals ) && Line.RightChop( Equals + 1 ).IsNumeric() )
		{
			return FCString::Atoi( *Line.RightChop( Equals + 1 ) );
		}
	}
	UE_LOG( LogConfig, Warning, TEXT( "Couldn't read custom setting (%s) from config files" ), *settingName );
	return INDEX_NONE;
}

// Writes all variables of one level with the priority of the settings, so that a later write of
// lower priority cannot replace them. The false refuses cheat variables.
void UKRGameUserSettings::SetGroupQualityLevel( const TCHAR* groupName, int32 level, int32 numLevels )
{
	UE::ConfigUtilities::ApplyCVarSettingsFromIni(
		*Scalability::GetScalabilitySectionString( groupName, level, numLevels ), *GScalabilityIni, SetByUserSettings, false );
}

// When switched on, motion blur gets the strength that belongs to the applied post-process level
// instead of a fixed one.
void UKRGameUserSettings::OnMotionBlurEnabledUpdated( FString updatedCvar )
{
	const int32 Quality = GetValue<bool>( KRUserSettingName::MotionBlurEnabled ) ? GetDefaultPostProcessQualitySetting( KRUserSettingName::MotionBlurQuality )
																				 : 0;
	SetCvarValue( KRUserSettingName::MotionBlurQuality, Quality );
}

// Levels 0 and 1 switch the variable off, 2 and above switch it on. The level is read by the name
// passed in, so updatedCvar must be the key of the foliage setting.
void UKRGameUserSettings::OnFoliageQualityUpdated( FString updatedCvar )
{
	if( IConsoleVariable* const Cvar = IConsoleManager::Get().FindConsoleVariable( TEXT( "foliage.DitheredLOD" ) ) )
	{
		Cvar->Set( GetValue<int32>( *updatedCvar ) < 2 ? TEXT( "0" ) : TEXT( "1" ), EConsoleVariableFlags( 0x0A000000 ) );
	}
}

void UKRGameUserSettings::OnPoolLightQualityUpdated( FString updatedCvar )
{
	SetGroupQualityLevel( KRUserSettingName::PoolLightQualityGroup, GetValue<int32>( KRUserSettingName::PoolLightQuality ), NumQualityLevels );
}

// A negative level switches the clouds off. That variable is written after the group, so it has
// the last word even if the group's section contains it.
void UKRGameUserSettings::OnCloudQualityUpdated( FString updatedCvar )
{
	const int32 Level = GetValue<int32>( KRUserSettingName::CloudQuality );
	SetGroupQualityLevel( KRUserSettingName::CloudQualityGroup, Level, NumQualityLevels );
	SetCvarValue( KRUserSettingName::VolumetricCloud, Level >= 0 ? 1 : 0 );
}

// ---------------------------------------------------------------------------------------------------------------------
// Upscaling

void UKRGameUserSettings::OnAntiAliasingMethodUpdated( FString updatedCvar, FVariant value, bool force )
{
	if( !force && mUpdateState == EGameUserSettingsState::EGUSS_Reverting )
	{
		return; // The preset returns to its applied value by itself.
	}
	const int32 Method = value.GetValue<int32>();
	// Method 4 needs an upscaling preset by itself, method 2 only together with a third-party
	// upscaler.
	const bool IsTemporal = Method == 4 || ( Method == 2 && IsUsingThirdPartyUpscaler() );

	const UKRUserSettingApplyType* const PresetSetting = FindUserSetting( KRUserSettingName::TSRPreset );
	if( !PresetSetting )
	{
		return;
	}
	constexpr int32 NotInUse = 4;
	const int32 Applied = PresetSetting->GetAppliedValue().GetValue<int32>();
	// A forced call goes by the applied preset, otherwise the one on display counts, which may be
	// a choice not yet applied.
	const int32 Current = force ? Applied : PresetSetting->GetDisplayValue().GetValue<int32>();
	// The preset already fits the method. With method 4 and preset 2 both sides are true, and the
	// player's 2 stays.
	if( IsTemporal == ( Current != NotInUse ) )
	{
		return;
	}
	// If the player takes back a method that needs no preset, the applied preset returns with the old method.
	const int32 TemporalPreset = Applied != NotInUse ? Applied : 1;
	// With 3 applied, changing to method 1 shows 4. Going back to method 4 finds Applied still at
	// 3 and restores it. If 4 was applied, there is nothing to restore and the preset becomes 1.
	const FVariant Preset( IsTemporal ? TemporalPreset : NotInUse );
	if( force )
	{
		ForceSetOptionValue( KRUserSettingName::TSRPreset, Preset, this );
	}
	else
	{
		SetOptionValue( KRUserSettingName::TSRPreset, Preset );
	}
}

// Derives the preset from the anti-aliasing method, unless the player has a preset of his own to
// save. The forced call is not held back by a revert.
void UKRGameUserSettings::InitUpscalingPresetValue()
{
	const UKRUserSettingApplyType* const Preset = FindUserSetting( KRUserSettingName::TSRPreset );
	if( Preset && Preset->GetValueToSave().IsEmpty() )
	{
		OnAntiAliasingMethodUpdated( KRUserSettingName::AntiAliasingMethod, GetOptionValue( KRUserSettingName::AntiAliasingMethod, FVariant() ), true );
	}
}

void UKRGameUserSettings::OnUpscalingPresetUpdated( FString updatedCvar, FVariant value )
{
	// A start keeps the percentage that the player has chosen, even if it equals the default.
	const UKRUserSettingApplyType* const Percentage = FindUserSetting( KRUserSettingName::ScreenPercentage );
	// Equal to the default is not enough: a percentage with a value to save was chosen by the
	// player. IsUnchanged is then false, and the group is not written at the start.
	const bool IsUnchanged = Percentage && Percentage->IsDefaultValueApplied() && Percentage->GetValueToSave().IsEmpty();
	// After the start, a new preset is the player's own act, so its group is written whatever the
	// percentage was.
	if( mUpdateState != EGameUserSettingsState::EGUSS_Init || IsUnchanged )
	{
		SetGroupQualityLevel( KRUserSettingName::TSRPresetGroup, value.GetValue<int32>(), NumQualityLevels );
	}
	SetCvarValue( TEXT( "r.NGX.DLSS.Preset" ), 3 );
}

// Compares the applied percentage with the entry for it in the applied preset's section. A section
// without such an entry gives false.
bool UKRGameUserSettings::IsUsingCustomScreenPercentage() const
{
	bool IsCustom = false;
	GConfig->ForEachEntry(
		[ this, &IsCustom ]( const TCHAR* name, const TCHAR* text )
		{
			// Both sides are cut to whole numbers: an entry of "66.7" gives 66 and so does a
			// setting of 66.7, while 70.0 is custom. An entry that gives 0 is ignored.
			const int32 Percentage = FCString::Strtoi( text, nullptr, 10 );
			IsCustom |= FCString::Stricmp( name, KRUserSettingName::ScreenPercentage ) == 0 && Percentage != 0
				&& Percentage != FMath::FloorToInt( GetValue<float>( KRUserSettingName::ScreenPercentage ) );
		},
		*Scalability::GetScalabilitySectionString( KRUserSettingName::TSRPresetGroup, GetValue<int32>( KRUserSettingName::TSRPreset ), NumQualityLevels ),
		GScalabilityIni );
	return IsCustom;
}

// Writes all three switches each time, so that choosing one upscaler turns the others off; any
// other method turns off all three.
void UKRGameUserSettings::SetUpscalerCVars( EUpscalingMethod method )
{
	SetCvarValue( TEXT( "r.XeSS.Enabled" ), int32( method == EUpscalingMethod::EUM_XeSS ) );
	SetCvarValue( TEXT( "r.NGX.DLSS.Enable" ), int32( method == EUpscalingMethod::EUM_DLSS ) );
	SetCvarValue( TEXT( "r.FidelityFX.FSR3.Enabled" ), int32( method == EUpscalingMethod::EUM_FSR ) );
}

// Relies on the order of the enum: each value from EUM_DLSS to EUM_XeSS counts as a third-party
// upscaler.
bool UKRGameUserSettings::IsUsingThirdPartyUpscaler() const
{
	const int32 Method = GetValue<int32>( KRUserSettingName::UpScalingMethod );
	return Method >= int32( EUpscalingMethod::EUM_DLSS ) && Method <= int32( EUpscalingMethod::EUM_XeSS );
}

// The preset keeps its value, but its row is told, as the percentage may no longer be the
// preset's.
void UKRGameUserSettings::OnScreenPercentageUpdated( FString updatedCvar, FVariant value )
{
	if( const UKRUserSettingApplyType* const Preset = FindUserSetting( KRUserSettingName::TSRPreset ) )
	{
		Preset->TellRowOfNewValue();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Worlds

void UKRGameUserSettings::OnFoliageLoadDistanceUpdated( FString updatedCvar, FVariant value )
{
	constexpr int32 Ranges[] = { 38400, 51200, 76800, 102400, 204800 };
	const int32 Level = value.GetValue<int32>();
	// A negative level gets the same range as level 1, and levels above 4 get that of level 4.
	const int32 Range = Level < 0 ? 51200 : Ranges[ FMath::Min( Level, 4 ) ];
	const FString Command = FString::Printf( TEXT( "wp.Runtime.OverrideRuntimeSpatialHashLoadingRange -grid=%d -range=%d" ), 3, Range );
	for( const FWorldContext& Context : GEngine->GetWorldContexts() )
	{
		UWorld* const World = Context.World();
		// Editor and preview worlds are left out.
		if( World && World->IsGameWorld() )
		{
			GEngine->Exec( World, *Command, *GLog );
			// Levels 3 and 4 do not wait; their cells stream in during play.
			if( Level < 3 )
			{
				World->BlockTillLevelStreamingCompleted(); // the shorter range counts before play goes on
			}
		}
	}
}

// The command reaches the worlds that exist when it is sent, so a world created later needs this
// call to get the applied range.
void UKRGameUserSettings::UpdateFoliageLoadingDistance( UObject* worldContext )
{
	if( const UKRUserSettingApplyType* const Distance = FindUserSetting( KRUserSettingName::FoliageLoadDistance ) )
	{
		OnFoliageLoadDistanceUpdated( KRUserSettingName::FoliageLoadDistance, Distance->GetAppliedValue() );
	}
}

// Loads the asset if it is not in memory yet, which holds up the caller. The result is null if
// none is configured.
UMaterialParameterCollection* UKRGameUserSettings::GetHologramMaterialCollectionAsset() const
{
	return GetDefault<UKROptionsSettings>()->mHologramColourParameterCollection.LoadSynchronous();
}

void UKRGameUserSettings::ApplyHologramColoursToCollectionParameterInstance( UObject* worldContext )
{
	const UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	const UMaterialParameterCollection* const Collection = GetHologramMaterialCollectionAsset();
	UMaterialParameterCollectionInstance* const Instance = World && Collection ? World->GetParameterCollectionInstance( Collection ) : nullptr;
	if( Instance )
	{
		// The names must match those in the collection asset; a name that it lacks changes
		// nothing.
		Instance->SetVectorParameterValue( TEXT( "HologramBuildColour" ), FLinearColor( mBuildHologramColour ) );
		Instance->SetVectorParameterValue( TEXT( "DismantleHologramColour" ), FLinearColor( mDismantleHologramColour ) );
		Instance->SetVectorParameterValue( TEXT( "InvalidPlacementHologramColour" ), FLinearColor( mInvalidPlacementHologramColour ) );
		Instance->SetVectorParameterValue( TEXT( "HologramSoftClearance" ), FLinearColor( mSoftClearanceHologramColour ) );
	}
}

void UKRGameUserSettings::UpdatePaniniFOVScaling()
{
	for( const FWorldContext& Context : GEngine->GetWorldContexts() )
	{
		if( Context.World() && Context.World()->IsGameWorld() )
		{
			UpdateFOVScalingForWorld( Context.World() );
		}
	}
}

/** Returns the modifier that holds the field of view of a local player, or null. */
static const UKRCameraModifierLimitFOV* FindActiveFOVLimit( const UWorld& World )
{
	const UKRCameraModifierLimitFOV* Active = nullptr;
	for( FConstPlayerControllerIterator It = World.GetPlayerControllerIterator(); It; ++It )
	{
		const APlayerController* const Controller = It->Get();
		// Controllers of remote players, and those without a camera manager, have no view here
		// that could be limited.
		if( !IsValid( Controller ) || !Controller->IsLocalController() || !Controller->PlayerCameraManager )
		{
			continue;
		}
		Controller->PlayerCameraManager->ForEachCameraModifier(
			[ &Active ]( UCameraModifier* modifier )
			{
				const auto* const Limit = Cast<UKRCameraModifierLimitFOV>( modifier );
				// An inactive modifier keeps the earlier find. If several are active, across all
				// local players, the last one counts.
				Active = Limit && Limit->mIsLimitActive ? Limit : Active;
				// True asks for the next modifier; false would end the loop.
				return true;
			} );
	}
	return Active;
}

void UKRGameUserSettings::UpdateFOVScalingForWorld( UWorld* world )
{
	const UMaterialParameterCollection* const Collection = UKRGlobalSettings::GetFactorySettingsCDO()->mPaniniProjectionCollection;
	if( UMaterialParameterCollectionInstance* const Instance = Collection ? world->GetParameterCollectionInstance( Collection ) : nullptr )
	{
		const float Scale = GetValue<float>( KRUserSettingName::FirstPersonFOVModifier );
		const UKRCameraModifierLimitFOV* const Limit = FindActiveFOVLimit( *world );
		// An active limit may alter the scale, otherwise the material gets the player's value as
		// it is. The limit is looked up anew on each call, so the call has to be repeated when it
		// starts or ends.
		Instance->SetScalarParameterValue( TEXT( "Scale" ), Limit ? Limit->ModifyFOVScaling( Scale ) : Scale );
	}
}
