#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRBuildEffectSettings.generated.h"

class UKRMaterialEffect_Build;

/** Names the material effects of buildings. Where one is not set, the building appears or vanishes at once. */
UCLASS( config = Game, defaultconfig, meta = ( DisplayName = "Build Effect Settings" ) )
class TESSELLARIS_API UKRBuildEffectSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Played by the classes that set bForceLegacyBuildEffect. */
	UPROPERTY( EditAnywhere, Config, Category = "Build Effect" )
	TSoftClassPtr<UKRMaterialEffect_Build> mDefaultBuildEffect;

	UPROPERTY( EditAnywhere, Config, Category = "Build Effect" )
	TSoftClassPtr<UKRMaterialEffect_Build> mDefaultDismantleEffect;

	UPROPERTY( EditAnywhere, Config, Category = "Build Effect" )
	TSoftClassPtr<UKRMaterialEffect_Build> mWireBuildEffect;
};
