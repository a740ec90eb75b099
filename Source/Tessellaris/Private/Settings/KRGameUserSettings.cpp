#include "Settings/KRGameUserSettings.h"

#include "Engine/Engine.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGameUserSettings)

UKRGameUserSettings* UKRGameUserSettings::GetKRGameUserSettings()
{
	return GEngine ? Cast<UKRGameUserSettings>( GEngine->GetGameUserSettings() ) : nullptr;
}

bool UKRGameUserSettings::ShouldShowFirstLaunchPopUpScreen() const
{
	static const bool IsAskedFor = FParse::Param( FCommandLine::Get(), TEXT( "ShowFirstLaunchPopup" ) );
	return IsAskedFor || !mHasAcceptedFirstLaunchPopUp;
}

void UKRGameUserSettings::MarkFirstLaunchPopUpScreenAccepted()
{
	mHasAcceptedFirstLaunchPopUp = true;
	SaveSettings();
}
