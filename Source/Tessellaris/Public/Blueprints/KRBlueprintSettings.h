#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRBlueprintSettings.generated.h"

class UKRRecipe;

/** Names the recipes that the game needs for factory blueprints. */
UCLASS( config = Game, defaultconfig, meta = ( DisplayName = "KR Blueprint Settings" ) )
class TESSELLARIS_API UKRBlueprintSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	static const UKRBlueprintSettings* Get() { return GetDefault<UKRBlueprintSettings>(); }

	/** The one recipe that stands for building any blueprint. */
	UPROPERTY( EditAnywhere, Config, Category = "Blueprint" )
	TSoftClassPtr<UKRRecipe> mBlueprintRecipeClass;

	/** The recipe of the designer. Once it is available, the build gun can dismantle whole blueprints. */
	UPROPERTY( EditAnywhere, Config, Category = "Blueprint" )
	TSoftClassPtr<UKRRecipe> mBlueprintDesignerRecipeClass;
};
