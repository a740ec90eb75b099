#pragma once

#include "CoreMinimal.h"
#include "Scalability.h"
#include "UObject/Object.h"
#include "GameUserSettings.generated.h"

/** The settings that a player has chosen on this machine. */
UCLASS(config=GameUserSettings, configdonotcheckdefaults, Blueprintable)
class ENGINE_API UGameUserSettings : public UObject
{
	GENERATED_BODY()

public:
	static UGameUserSettings* GetGameUserSettings();

	virtual void LoadSettings(bool bForceReload = false);
	virtual void SaveSettings();
	virtual void ApplySettings(bool bCheckForCommandLineOverrides);
	/** Applies the quality levels. */
	virtual void ApplyNonResolutionSettings() { Scalability::SetQualityLevels(ScalabilityQuality); }
	virtual void ApplyResolutionSettings(bool bCheckForCommandLineOverrides) {}
	virtual void ValidateSettings() {}
	virtual bool IsDirty() const { return false; }

	/** Confirms that the current video mode works. */
	virtual void ConfirmVideoMode();
	/** Chooses quality levels that suit the hardware. */
	virtual void RunHardwareBenchmark(int32 WorkScale = 10, float CPUMultiplier = 1.f, float GPUMultiplier = 1.f)
	{
		ScalabilityQuality = Scalability::BenchmarkQualityLevels(WorkScale, CPUMultiplier, GPUMultiplier);
	}
	virtual void ApplyHardwareBenchmarkResults() { Scalability::SetQualityLevels(ScalabilityQuality); }
	/** Returns the frame rate limit; 0 for no limit. */
	virtual float GetEffectiveFrameRateLimit() { return FrameRateLimit; }

	FIntPoint GetScreenResolution() const { return FIntPoint(ResolutionSizeX, ResolutionSizeY); }
	void SetScreenResolution(FIntPoint Resolution)
	{
		ResolutionSizeX = Resolution.X;
		ResolutionSizeY = Resolution.Y;
	}

protected:
	Scalability::FQualityLevels ScalabilityQuality;

	UPROPERTY(config)
	bool bUseVSync = false;

	UPROPERTY(config)
	int32 ResolutionSizeX = 0;

	UPROPERTY(config)
	int32 ResolutionSizeY = 0;

	UPROPERTY(config)
	int32 LastUserConfirmedResolutionSizeX = 0;

	UPROPERTY(config)
	int32 LastUserConfirmedResolutionSizeY = 0;

	// 0 fullscreen, 1 windowed fullscreen, 2 windowed

	UPROPERTY(config)
	int32 FullscreenMode = 0;

	UPROPERTY(config)
	int32 LastConfirmedFullscreenMode = 0;

	UPROPERTY(config)
	int32 PreferredFullscreenMode = 0;

	UPROPERTY(config)
	float FrameRateLimit = 0.f;
};
