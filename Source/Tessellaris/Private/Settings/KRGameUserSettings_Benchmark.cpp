/*
 * Turns a hardware benchmark into a video quality level. RunHardwareBenchmark stores its result in
 * mHardwareBenchmarkResults, and the other methods read it from there, so it has to run first. The
 * level can then be set as the option's value or become the new default of the preset and the
 * settings it controls.
 */
#include "Settings/KRGameUserSettings_Values.h"

#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Settings/KROptionsSettings.h"

void UKRGameUserSettings::RunHardwareBenchmark( int32 WorkScale, float CPUMultiplier, float GPUMultiplier )
{
	mHardwareBenchmarkResults = Scalability::BenchmarkQualityLevels( WorkScale, CPUMultiplier, GPUMultiplier );
}

int32 UKRGameUserSettings::GetVideoQualityLevelFromHardwareBenchmark()
{
	const TMap<int32, float>& LowestScores = GetDefault<UKROptionsSettings>()->mVideoQualityBenchmarkMapping;
	if( LowestScores.IsEmpty() )
	{
		UE_LOG( LogUserSetting, Error, TEXT( "No mappings available for video quality benchmark. Falling back to 3" ) );
		return 3;
	}
	int32 Level = 0;
	// The last entry met in map order wins, so the scores must rise along the map. With 1:50,
	// 2:100 and 3:200, a GPU result of 150 gives 2, and 40 gives 0.
	for( const TPair<int32, float>& Entry : LowestScores )
	{
		if( mHardwareBenchmarkResults.GPUBenchmarkResults >= Entry.Value )
		{
			Level = Entry.Key;
		}
	}
	return Level;
}

void UKRGameUserSettings::ApplyHardwareBenchmarkResults()
{
	SetOptionValue( KRUserSettingName::VideoQuality, FVariant( GetVideoQualityLevelFromHardwareBenchmark() ) );
}

FString UKRGameUserSettings::RunAndApplyHardwareBenchmark( int32 workScale, float cpuMultiplier, float gpuMultiplier )
{
	RunHardwareBenchmark( workScale, cpuMultiplier, gpuMultiplier );
	ApplyHardwareBenchmarkResults();
	return TEXT( "New Graphic Values Selected" );
}

void UKRGameUserSettings::SetDefaultValuesFromHardwareBenchmark()
{
	const int32 Level = GetVideoQualityLevelFromHardwareBenchmark();
	if( UKRUserSettingApplyType* const Preset = FindUserSetting( KRUserSettingName::VideoQuality ) )
	{
		Preset->OverrideDefaultValue( FVariant( Level ) );
	}
	ForEachPresetValue( Level, []( UKRUserSettingApplyType& setting, const FVariant& value ) { setting.OverrideDefaultValue( value ); } );
}
