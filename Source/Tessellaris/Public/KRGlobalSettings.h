#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRGlobalSettings.generated.h"

class UKRDropPodSettings;
class UKREnvironmentSettings;
class UKRFactorySettings;
class UKRHardDriveSettings;

/**
 * Names the content classes that hold the game's settings, and returns their default objects.
 * 
 * Each class is loaded on first use and stays loaded. The getters never return null: if the configuration names no usable class, they return the
 * default object of the native class.
 */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Global Settings") )
class TESSELLARIS_API UKRGlobalSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Settings" )
	static UKRFactorySettings* GetFactorySettingsCDO();

	UFUNCTION( BlueprintPure, Category = "Settings" )
	static UKRDropPodSettings* GetDropPodSettingsCDO();

	UFUNCTION( BlueprintPure, Category = "Settings" )
	static UKRHardDriveSettings* GetHardDriveSettingsCDO();

	UFUNCTION( BlueprintPure, Category = "Settings" )
	static UKREnvironmentSettings* GetEnvironmentSettingsCDO();

protected:
	UPROPERTY( EditAnywhere, config, Category = "Settings" )
	TSoftClassPtr<UKRFactorySettings> mFactorySettings;

	UPROPERTY( EditAnywhere, config, Category = "Settings" )
	TSoftClassPtr<UKRDropPodSettings> mDropPodSettings;

	UPROPERTY( EditAnywhere, config, Category = "Settings" )
	TSoftClassPtr<UKRHardDriveSettings> mHardDriveSettings;

	UPROPERTY( EditAnywhere, config, Category = "Settings" )
	TSoftClassPtr<UKREnvironmentSettings> mEnvironmentSettings;
};
