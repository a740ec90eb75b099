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
	/** Combines the data with the stored customization, shows the result and replicates it. Server only. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	void SetCustomizationData( const FFactoryCustomizationData& customizationData );
	/** With replaceAll, the data replaces the stored customization and is not combined with it. */
	virtual void SetCustomizationData_Native( const FFactoryCustomizationData& customizationData, bool replaceAll = false ) = 0;

	/** Shows the data on this machine without storing it. It must have been initialized. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	void ApplyCustomizationData( const FFactoryCustomizationData& customizationData );
	virtual void ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData ) = 0;

	/** Called when a player starts to aim at the object to paint it. isValid says whether the chosen customization can be applied to it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	void StartIsAimedAtForColor( AKRCharacterPlayer* byCharacter, bool isValid );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Customization" )
	void StopIsAimedAtForColor( AKRCharacterPlayer* byCharacter );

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
