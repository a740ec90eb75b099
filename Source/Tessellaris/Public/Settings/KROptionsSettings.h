#pragma once

#include "Engine/DeveloperSettings.h"
#include "Settings/KROptionTypes.h"
#include "UObject/SoftObjectPtr.h"
#include "KROptionsSettings.generated.h"

class UInputAction;
class UMaterialParameterCollection;
class UKRDynamicOptionsRow;
class UKROptionsValueController;
class UKRUserSettingCategory;

/** Names the widget classes and assets that the options menu uses. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Options Settings") )
class TESSELLARIS_API UKROptionsSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Loads the value controller class for an option type; null if the type has none. */
	UClass* LoadValueControllerClass( EOptionType optionType ) const;
	/** Loads a value controller class; null if the loaded class is not a value controller. */
	static UClass* LoadValueControllerClass( const TSoftClassPtr<UKROptionsValueController>& controllerClass );

	/** The widget class of the rows of the options menu. */
	UPROPERTY( EditAnywhere, config, Category = "Widgets" )
	TSoftClassPtr<UKRDynamicOptionsRow> mOptionRowWidgetClass;

	UPROPERTY( EditAnywhere, config, Category = "Widgets" )
	TMap<EOptionType, TSoftClassPtr<UKROptionsValueController>> mOptionTypeWidgetsClasses;

	/** The value controller for selections that are shown as a drop-down list. */
	UPROPERTY( EditAnywhere, config, Category = "Widgets" )
	TSoftClassPtr<UKROptionsValueController> mDropDownWidgetClass;

	/** The category whose reset restores the values of the chosen video quality preset. */
	UPROPERTY( EditAnywhere, config, Category = "Video" )
	TSoftClassPtr<UKRUserSettingCategory> mVideoQualityCategory;

	/**
	 * The lowest score of the graphics hardware for each video quality level. The last entry whose score is reached counts, so the scores must
	 * increase.
	 */
	UPROPERTY( EditAnywhere, config, Category = "Video" )
	TMap<int32, float> mVideoQualityBenchmarkMapping;

	/** The parameter collection from which hologram materials read their colours. */
	UPROPERTY( EditAnywhere, config, Category = "Holograms" )
	TSoftObjectPtr<UMaterialParameterCollection> mHologramColourParameterCollection;

	/** The actions of the three modifier keys, of which the chords that players choose are made. */
	UPROPERTY( EditAnywhere, config, Category = "Input" )
	TSoftObjectPtr<UInputAction> mCtrlInputAction;

	UPROPERTY( EditAnywhere, config, Category = "Input" )
	TSoftObjectPtr<UInputAction> mShiftInputAction;

	UPROPERTY( EditAnywhere, config, Category = "Input" )
	TSoftObjectPtr<UInputAction> mAltInputAction;
};
