#pragma once

#include "CoreMinimal.h"
#include "Engine/DeveloperSettings.h"
#include "KRBuildableLightSettings.generated.h"

/** The default settings of the lights of buildings. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Buildable Light Settings") )
class TESSELLARIS_API UKRBuildableLightSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** The colours of the light slots in a new world. */
	UPROPERTY( config, EditAnywhere, Category = "Light" )
	TArray<FLinearColor> mDefaultColorSlots;
};
