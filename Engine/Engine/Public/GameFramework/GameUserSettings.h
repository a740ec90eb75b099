#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "GameUserSettings.generated.h"

/** What a player has chosen on this machine. */
UCLASS(config=GameUserSettings, configdonotcheckdefaults, Blueprintable)
class ENGINE_API UGameUserSettings : public UObject
{
	GENERATED_BODY()

public:
	static UGameUserSettings* GetGameUserSettings();

	virtual void LoadSettings(bool bForceReload = false);
	virtual void SaveSettings();
	virtual void ApplySettings(bool bCheckForCommandLineOverrides);
	virtual void ApplyNonResolutionSettings() {}
	virtual void SetToDefaults() {}
	virtual void ValidateSettings() {}
	virtual bool IsDirty() const { return false; }
	FIntPoint GetScreenResolution() const { return FIntPoint(ResolutionSizeX, ResolutionSizeY); }
	void SetScreenResolution(FIntPoint Resolution)
	{
		ResolutionSizeX = Resolution.X;
		ResolutionSizeY = Resolution.Y;
	}

protected:
	UPROPERTY(config)
	int32 ResolutionSizeX = 0;

	UPROPERTY(config)
	int32 ResolutionSizeY = 0;
};
