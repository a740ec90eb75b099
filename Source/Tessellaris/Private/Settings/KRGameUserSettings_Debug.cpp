/*
 * Collects the state of the settings as lines of text for debugging. GetOptionsDebugData lists the
 * settings that differ from an untouched state, then the window and resolution values, and lets
 * GetVideoSettingsDebugData add the video options before it ends with the languages.
 * DumpDynamicOptionsSettings writes the same lines to the log. Nothing here changes a setting.
 */
#include "Settings/KRGameUserSettings_Values.h"

#include "HAL/IConsoleManager.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Misc/App.h"
#include "SceneUtils.h"
#include "Settings/KRUserSettingApplyType.h"

void UKRGameUserSettings::GetOptionsDebugData( TArray<FString>& out_debugData ) const
{
	for( const TPair<FString, TObjectPtr<UKRUserSettingApplyType>>& Entry : mUserSettings )
	{
		const UKRUserSettingApplyType& Setting = *Entry.Value;
		const int32* const SavedInt = mIntValues.Find( Entry.Key );
		const float* const SavedFloat = mFloatValues.Find( Entry.Key );
		// A setting is left out only if it has nothing to save, nothing pending, its default
		// applied and no entry in either saved map. A leftover saved value therefore shows up even
		// when the setting itself is at its default.
		if( Setting.GetValueToSave().IsEmpty() && !Setting.HasPendingChanges() && Setting.IsDefaultValueApplied() && !SavedInt && !SavedFloat )
		{
			continue;
		}
		Setting.GetDebugData( out_debugData );
		if( SavedInt )
		{
			// Appended to the line that the setting has just added, so GetDebugData must add at
			// least one; the saved values would otherwise land on another setting's line.
			out_debugData.Last() += FString::Printf( TEXT( " | Saved int value: %d" ), *SavedInt );
		}
		if( SavedFloat )
		{
			out_debugData.Last() += FString::Printf( TEXT( " | Saved float value: %f" ), *SavedFloat );
		}
	}

	const FString DesiredAPI = StaticEnum<EGraphicsAPI>()->GetNameStringByValue( static_cast<int64>( GetCurrentConfigGraphicsAPI() ) );
	// The empty string sets the list of settings apart from what follows. Window modes are printed
	// as plain enum numbers.
	out_debugData.Append( {
		FString(),
		FString::Printf( TEXT( "Current Graphics API: %s - Desired Graphics Api: %s" ), *FApp::GetGraphicsRHI(), *DesiredAPI ),
		FString::Printf( TEXT( "Last stable resolution %dx%d" ), mLatestStableResolutionSizeX, mLatestStableResolutionSizeY ),
		FString::Printf( TEXT( "Last stable window mode %d" ), mLatestStableFullscreenMode ),
		FString( TEXT( "Settings from base Game User Setting:" ) ),
		FString::Printf( TEXT( "Resolution %dx%d" ), ResolutionSizeX, ResolutionSizeY ),
		FString::Printf( TEXT( "Last confirmed resolution %dx%d" ), LastUserConfirmedResolutionSizeX, LastUserConfirmedResolutionSizeY ),
		FString::Printf( TEXT( "Fullscreen mode %d" ), FullscreenMode ),
		FString::Printf( TEXT( "Last confirmed fullscreen mode %d" ), LastConfirmedFullscreenMode ),
		FString::Printf( TEXT( "Use Vsync %s" ), bUseVSync ? TEXT( "true" ) : TEXT( "false" ) ),
	} );
	GetVideoSettingsDebugData( out_debugData );
	out_debugData.Add( FString::Printf( TEXT( "Primary Language %s" ), *mPrimaryLanguage ) );
	out_debugData.Add( FString::Printf( TEXT( "Secondary Language %s" ), *mSecondaryLanguage ) );
}

void UKRGameUserSettings::GetVideoSettingsDebugData( TArray<FString>& out_debugData ) const
{
	using namespace KRUserSettingName;

	// A console variable that this build does not have shows as 0.
	const auto IntVariable = []( const TCHAR* name )
	{
		const IConsoleVariable* const Variable = IConsoleManager::Get().FindConsoleVariable( name );
		return Variable ? Variable->GetInt() : 0;
	};
	// The setting's key is also the name of its console variable, so both values can be shown side
	// by side. A setting of 2 whose variable is still 0 reads "title 2=NameOfTwo
	// (cvar:0=NameOfZero)", which reveals a value that has not reached the engine.
	const auto DescribeChoice = [ & ]( const TCHAR* title, const TCHAR* name, const UEnum* choices )
	{
		const int32 Setting = GetValue<int32>( name );
		const int32 Variable = IntVariable( name );
		return FString::Printf(
			TEXT( "%s %d=%s (cvar:%d=%s)" ), title, Setting, *choices->GetNameStringByValue( Setting ), Variable, *choices->GetNameStringByValue( Variable ) );
	};
	// Looked up separately because IntVariable would cut off the fraction: 66.7 would show as 66.
	const IConsoleVariable* const Percentage = IConsoleManager::Get().FindConsoleVariable( ScreenPercentage );

	out_debugData.Append( {
		DescribeChoice( TEXT( "Anti Aliasing Method" ), AntiAliasingMethod, StaticEnum<EAntiAliasingMethod>() ),
		DescribeChoice( TEXT( "Upscaling method" ), UpScalingMethod, StaticEnum<EUpscalingMethod>() ),
		FString::Printf( TEXT( "Upscaling Preset %d(cvar:%d)" ), GetValue<int32>( TSRPreset ), IntVariable( TSRPreset ) ),
		FString::Printf( TEXT( "Screen Percentage %f(cvar:%f)" ), GetValue<float>( ScreenPercentage ), Percentage ? Percentage->GetFloat() : 0.f ),
		FString::Printf( TEXT( "Global Illumination %d (%d)" ), GetValue<int32>( GlobalIlluminationQuality ), IntVariable( GlobalIlluminationQuality ) ),
		FString::Printf( TEXT( "Max FPS %d (%d)" ), GetValue<int32>( MaxFPS ), IntVariable( MaxFPS ) ),
	} );
}

void UKRGameUserSettings::DumpDynamicOptionsSettings() const
{
	TArray<FString> Lines;
	// Gathered in full first, so each line becomes a log entry of its own.
	GetOptionsDebugData( Lines );
	for( const FString& Line : Lines )
	{
		UE_LOG( LogGame, Log, TEXT( "%s" ), *Line );
	}
}
