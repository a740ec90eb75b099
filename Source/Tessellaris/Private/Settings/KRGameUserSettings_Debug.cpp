#include "Settings/KRGameUserSettings.h"

#include "KRLogCategories.h"
#include "Misc/App.h"
#include "Settings/KRUserSettingApplyType.h"

void UKRGameUserSettings::GetOptionsDebugData( TArray<FString>& out_debugData ) const
{
	for( const TPair<FString, TObjectPtr<UKRUserSettingApplyType>>& Entry : mUserSettings )
	{
		const UKRUserSettingApplyType& Setting = *Entry.Value;
		const int32* const SavedInt = mIntValues.Find( Entry.Key );
		const float* const SavedFloat = mFloatValues.Find( Entry.Key );
		if( Setting.GetValueToSave().IsEmpty() && !Setting.HasPendingChanges() && Setting.IsDefaultValueApplied() && !SavedInt && !SavedFloat )
		{
			continue;
		}
		Setting.GetDebugData( out_debugData );
		if( SavedInt )
		{
			out_debugData.Last() += FString::Printf( TEXT( " | Saved int value: %d" ), *SavedInt );
		}
		if( SavedFloat )
		{
			out_debugData.Last() += FString::Printf( TEXT( " | Saved float value: %f" ), *SavedFloat );
		}
	}

	const FString DesiredAPI = StaticEnum<EGraphicsAPI>()->GetNameStringByValue( static_cast<int64>( GetCurrentConfigGraphicsAPI() ) );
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
	// TODO(Settings): the six lines that compare a video setting with its console variable, once those settings and variables exist.
	out_debugData.Add( FString::Printf( TEXT( "Primary Language %s" ), *mPrimaryLanguage ) );
	out_debugData.Add( FString::Printf( TEXT( "Secondary Language %s" ), *mSecondaryLanguage ) );
}

void UKRGameUserSettings::DumpDynamicOptionsSettings() const
{
	TArray<FString> Lines;
	GetOptionsDebugData( Lines );
	for( const FString& Line : Lines )
	{
		UE_LOG( LogGame, Log, TEXT( "%s" ), *Line );
	}
}
