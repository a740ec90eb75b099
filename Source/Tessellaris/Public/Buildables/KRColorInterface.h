#pragma once

#include "Factory/KRFactoryCustomization.h"
#include "UObject/Interface.h"
#include "KRColorInterface.generated.h"

class AKRCharacterPlayer;
class APlayerController;

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRColorInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by everything that a player can paint. The _Native functions bypass content and are faster. */
class TESSELLARIS_API IKRColorInterface
{
	GENERATED_BODY()

public:
	// TODO(Factory): SetCustomizationData, ApplyCustomizationData, their native forms, and the highlight of StartIsAimedAtForColor and StopIsAimedAtForColor.

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	FFactoryCustomizationData GetCustomizationData();
	virtual FFactoryCustomizationData& GetCustomizationData_Native() = 0;

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	TSubclassOf<UKRFactorySkinActorData> GetFactorySkinClass();
	virtual TSubclassOf<UKRFactorySkinActorData> GetFactorySkinClass_Native() = 0;

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> GetActiveSkin();
	virtual TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> GetActiveSkin_Native() = 0;

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	bool GetCanBeColored();

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	bool GetCanBePatterned();

	/** Returns whether the object paints only the spot that was hit, through the two functions below, in place of taking a whole customization. */
	virtual bool IsColorApplicationDeferred() { return false; }
	virtual bool CanApplyDeferredColorToBuildable(
		FVector hitLocation, FVector hitNormal, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch, APlayerController* playerController )
	{
		return false;
	}
	virtual void ApplyDeferredColorToBuildable(
		FVector hitLocation, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch, APlayerController* playerController )
	{}
};
