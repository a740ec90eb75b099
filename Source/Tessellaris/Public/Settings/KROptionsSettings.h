#pragma once

#include "Engine/DeveloperSettings.h"
#include "Settings/KROptionTypes.h"
#include "UObject/SoftObjectPtr.h"
#include "KROptionsSettings.generated.h"

class UMaterialParameterCollection;
class UKROptionsValueController;
class UKRUserSettingCategory;

/** What the options menu is made of. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Options Settings") )
class TESSELLARIS_API UKROptionsSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Null when the type has none. */
	UClass* LoadValueControllerClass( EOptionType optionType ) const;
	/** Loads a value controller; null for every other class. */
	static UClass* LoadValueControllerClass( const TSoftClassPtr<UKROptionsValueController>& controllerClass );

	UPROPERTY( EditAnywhere, config, Category = "Widgets" )
	TMap<EOptionType, TSoftClassPtr<UKROptionsValueController>> mOptionTypeWidgetsClasses;

	/** For selections that are shown as a list to drop down. */
	UPROPERTY( EditAnywhere, config, Category = "Widgets" )
	TSoftClassPtr<UKROptionsValueController> mDropDownWidgetClass;

	/** A reset of its settings brings the values of the chosen video quality back. */
	UPROPERTY( EditAnywhere, config, Category = "Video" )
	TSoftClassPtr<UKRUserSettingCategory> mVideoQualityCategory;

	/** Where the materials of holograms read their colours. */
	UPROPERTY( EditAnywhere, config, Category = "Holograms" )
	TSoftObjectPtr<UMaterialParameterCollection> mHologramColourParameterCollection;
};
