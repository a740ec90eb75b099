/*
 * Loads, applies and saves a user's game settings through the config system. Loading ends in
 * validation, and applying sets the resolution first, then the rest, then writes the result to
 * config.
 */
#include "GameFramework/GameUserSettings.h"

#include "Engine/Engine.h"

UGameUserSettings* UGameUserSettings::GetGameUserSettings() { return GEngine ? GEngine->GetGameUserSettings() : nullptr; }

void UGameUserSettings::LoadSettings(bool bForceReload)
{
	if (bForceReload)
	{
		ReloadConfig(GetClass());
	}
	else
	{
		LoadConfig(GetClass());
	}
	ValidateSettings();
}

void UGameUserSettings::SaveSettings() { SaveConfig(); }

void UGameUserSettings::ApplySettings(bool bCheckForCommandLineOverrides)
{
	ApplyResolutionSettings(bCheckForCommandLineOverrides);
	ApplyNonResolutionSettings();
	SaveSettings();
}

void UGameUserSettings::ConfirmVideoMode()
{
	// The three values are copied together, so the confirmed mode and size match.
	LastConfirmedFullscreenMode = FullscreenMode;
	LastUserConfirmedResolutionSizeX = ResolutionSizeX;
	LastUserConfirmedResolutionSizeY = ResolutionSizeY;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameUserSettings)
