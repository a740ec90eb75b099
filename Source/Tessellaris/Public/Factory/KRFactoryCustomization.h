#pragma once

#include "CoreMinimal.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Templates/SubclassOf.h"
#include "KRFactoryCustomization.generated.h"

class UKRRecipe;

/** The paint of one colour slot. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFactoryCustomizationColorSlot
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor PrimaryColor = FLinearColor::Black;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor SecondaryColor = FLinearColor::Black;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_PaintFinish> PaintFinish;

	friend bool operator==( const FFactoryCustomizationColorSlot& A, const FFactoryCustomizationColorSlot& B )
	{
		return A.PrimaryColor == B.PrimaryColor && A.SecondaryColor == B.SecondaryColor && A.PaintFinish.Get() == B.PaintFinish.Get();
	}
};

/** A colour that players have saved to pick again. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FGlobalColorPreset
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FText PresetName;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor Color = FLinearColor::Black;
};

/** The appearance that players have given a building or vehicle. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFactoryCustomizationData
{
	GENERATED_BODY()

	// TODO(Factory): Initialize, InlineCombine, UpdateHasPowerData, the applied recipes and their refunds.

	bool HasSwatch() const { return SwatchDesc.Get() != nullptr; }

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> SwatchDesc;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Pattern> PatternDesc;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> MaterialDesc;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> SkinDesc;

	/** The custom colours, which are used when ColorSlot is 255. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	FFactoryCustomizationColorSlot OverrideColorData;

	/** The number of steps by which the pattern is turned. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	uint8 PatternRotation = 0;

	/** The parameters that the materials read, derived from the fields above. Empty until the record is initialized. */
	UPROPERTY()
	TArray<float> Data;

	/** Further material parameters, supplied by the owner. */
	UPROPERTY()
	TArray<float> ExtraData;

	UPROPERTY()
	uint8 ColorSlot = 0;

	UPROPERTY()
	bool NeedsSkinUpdate = false;

	UPROPERTY()
	uint8 HasPower = 0;
};

/** The recipe that replaces a building's own when a material is applied to it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCustomizationDescToRecipeData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> mMaterial;

	UPROPERTY( EditAnywhere, Category = "Customization" )
	TSubclassOf<UKRRecipe> mRecipe;
};

/** The materials that each skin gives the meshes of one class of buildings. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRFactorySkinActorData : public UObject
{
	GENERATED_BODY()

	// TODO(Factory): the map from skins to the materials of named components.
};
