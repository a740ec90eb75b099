#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRFactoryCustomizationDescriptor.generated.h"

class AKRBuildable;
class UKRRecipe;

/** Describes one customization of a building's appearance. Each is a content class, read through its default object. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	/** The buildings that the customization applies to. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<TSubclassOf<AKRBuildable>> mValidBuildables;

	/** The number by which materials know the customization; INDEX_NONE for none. For a swatch, the index of its colour slot. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	int32 ID = INDEX_NONE;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSoftObjectPtr<UTexture2D> mIcon;
};

/** Describes a swatch, which paints a building with the colours of a colour slot. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Swatch : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()

public:
	/** The ID of the custom swatch. It has no colour slot: each building keeps its colours itself. */
	static constexpr uint8 CustomColorID = 255;
};

/** Describes a paint finish: how glossy and how metallic the paint is. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_PaintFinish : public UKRFactoryCustomizationDescriptor_Swatch
{
	GENERATED_BODY()

public:
	/** Reads the values of a finish. Without one, gives zeroes, false and black. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static void GetPaintFinishSettings( TSubclassOf<UKRFactoryCustomizationDescriptor_PaintFinish> inClass, float& out_roughness, float& out_metallic,
		bool& out_hasForcedColor, FLinearColor& out_forcedColor );

	UPROPERTY( EditDefaultsOnly, Category = "Paint Finish" )
	float RoughnessValue = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Paint Finish" )
	float MetallicValue = 0.f;

	/** Replaces both the primary and the secondary colour, if mHasForcedColor is set. */
	UPROPERTY( EditDefaultsOnly, Category = "Paint Finish" )
	FLinearColor mForcedColor = FLinearColor::Black;

	UPROPERTY( EditDefaultsOnly, Category = "Paint Finish" )
	bool mHasForcedColor = false;
};

/** Describes a pattern. Applying one with the ID 0 or -1 removes a building's pattern. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Pattern : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

/** Describes a building material. Applying one with the ID 0 or -1 removes a building's material. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Material : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()

public:
	/** Returns whether the recipe builds some building in this material. */
	bool BuildableRecipeIsMappedTo( TSubclassOf<UKRRecipe> recipe ) const;

	/** Maps a building to the recipe that builds it in this material; neither may be null. Returns false if it was mapped to that recipe already. */
	bool AddType( TSubclassOf<AKRBuildable> buildable, TSubclassOf<UKRRecipe> recipe );

	/** For each building that the material applies to, the recipe that builds it in this material. */
	UPROPERTY( EditDefaultsOnly, Category = "Material" )
	TMap<TSubclassOf<AKRBuildable>, TSubclassOf<UKRRecipe>> mBuildableMap;

	UPROPERTY( EditDefaultsOnly, Category = "Material" )
	bool IsCategoryDefault = false;
};

/** Describes a skin, which swaps the materials of a building's meshes. Applying one with the ID -1 restores the default look. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Skin : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

/** Lists the customizations of one kind, in the order in which the customizer shows them. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRFactoryCustomizationCollection : public UObject
{
	GENERATED_BODY()

public:
	/** The kind of customization, such as the swatch descriptor class. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor> mCustomizationClass;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>> mCustomizations;
};
