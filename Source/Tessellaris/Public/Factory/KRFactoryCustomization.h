#pragma once

#include "CoreMinimal.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Templates/SubclassOf.h"
#include "KRFactoryCustomization.generated.h"

class AKRGameState;
class UKRCustomizationRecipe;
class UMaterialInterface;
class UWorld;
struct FInventoryStack;

/** The indices of the floats that the materials of buildings read. */
namespace KRCustomDataIndex
{
	/** A colour takes three floats: red, green and blue. */
	inline constexpr int32 PrimaryColor = 0;
	inline constexpr int32 SecondaryColor = 3;
	inline constexpr int32 HasPower = 6;

	// A customization holds the pattern before the material. The primitive data of meshes and abstract instances has them the other way round.
	inline constexpr int32 CustomizationPattern = 7;
	inline constexpr int32 CustomizationMaterial = 8;
	inline constexpr int32 MeshMaterial = 7;
	inline constexpr int32 MeshPattern = 8;

	inline constexpr int32 Metallic = 9;
	inline constexpr int32 Roughness = 10;

	/** The number of floats above. A building's own floats follow them. */
	inline constexpr int32 NumFixed = 11;
	/** The number of floats that an instance usually has. */
	inline constexpr int32 NumPerInstance = 20;
}

/** The paint of one colour slot: two colours and a finish. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFactoryCustomizationColorSlot
{
	GENERATED_BODY()

	/** Writes the two colours and the finish to their indices in out_data, which must have KRCustomDataIndex::NumFixed floats or more. */
	void WriteCustomData( TArrayView<float> out_data ) const;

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

/** All that a building or vehicle wears: its swatch, pattern, material and skin. A descriptor of the wrong kind counts as none. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFactoryCustomizationData
{
	GENERATED_BODY()

	/**
	 * Builds Data and ColorSlot from the descriptors and the game state's colour slots. Without a game state, a slot is black.
	 * Data gets forceDataSize floats, or with -1 as many as the fixed layout and ExtraData need, and one spare.
	 */
	void Initialize( const AKRGameState* gameState, int32 forceDataSize = INDEX_NONE );
	bool HasSwatch() const { return SwatchDesc.Get() != nullptr; }
	bool IsInitialized() const { return !Data.IsEmpty(); }

	/** Copies HasPower into Data, if that was built. */
	void UpdateHasPowerData();

	/** Takes over the parts that are set in other, and keeps the rest. Call Initialize afterwards. */
	void InlineCombine( const FFactoryCustomizationData& other );

	/** Appends the recipes of the swatch, the pattern, the material and the skin, as far as the recipe manager knows them. */
	void GetAppliedRecipes( UWorld* world, TArray<TSubclassOf<UKRCustomizationRecipe>>& out_recipes ) const;

	/**
	 * Returns what the customizations of data cost, leaving out those that previous has too. The stacks are not merged.
	 * The material that is linked to builtWithRecipe is left out as well, because it is refunded with the ingredients of that recipe.
	 */
	static TArray<FInventoryStack> GetCustomizationRefunds( UWorld* world, const FFactoryCustomizationData& data,
		const FFactoryCustomizationData* previous = nullptr, TSubclassOf<UKRRecipe> builtWithRecipe = nullptr );

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> SwatchDesc;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Pattern> PatternDesc;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> MaterialDesc;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> SkinDesc;

	/** The paint of the custom swatch. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	FFactoryCustomizationColorSlot OverrideColorData;

	/** The number of steps by which the pattern is turned. Materials read it from the first decimal of the pattern's float. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	uint8 PatternRotation = 0;

	/** The floats that materials read, see KRCustomDataIndex. Empty until Initialize is called. */
	UPROPERTY( BlueprintReadOnly, Category = "Customization" )
	TArray<float> Data;

	/** The owner's own floats, which follow the fixed layout. */
	UPROPERTY( BlueprintReadWrite, Category = "Customization" )
	TArray<float> ExtraData;

	/** The colour slot of the swatch. 255 stands for the custom colour, which is also what a customization without a swatch shows. */
	UPROPERTY( BlueprintReadWrite, Category = "Customization" )
	uint8 ColorSlot = 255;

	/** Whether applying the customization also swaps the skin. */
	UPROPERTY( BlueprintReadWrite, Category = "Customization" )
	bool NeedsSkinUpdate = false;

	/** 1 while the owner has power, else 0. */
	UPROPERTY( BlueprintReadWrite, Category = "Customization" )
	uint8 HasPower = 0;
};

/** The recipe that builds a building in another material. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCustomizationDescToRecipeData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> mMaterial;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Customization" )
	TSubclassOf<UKRRecipe> mRecipe;
};

/** The material of one element of a mesh. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FIndexToMaterialData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Skin" )
	int32 Index = 0;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Skin" )
	TObjectPtr<UMaterialInterface> Material;
};

/** The materials that a skin gives to one mesh component. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFactorySkinComponentData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Skin" )
	FName ComponentName;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Skin" )
	TArray<FIndexToMaterialData> IndexToMaterialData;
};

/** The materials that a skin gives to all mesh components of an actor. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFactorySkinComponentGroup
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Skin" )
	TArray<FFactorySkinComponentData> mComponentData;
};

/** Says what each skin looks like on one class of buildings or vehicles. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRFactorySkinActorData : public UObject
{
	GENERATED_BODY()

public:
	/** Collects the materials that the meshes of a class have without any skin. */
	static FFactorySkinComponentGroup GatherDefaultSkin( UClass* actorClass );

	/** Copies the skins of the class into out_skins. Leaves it untouched for a null class. */
	UFUNCTION( BlueprintCallable, Category = "Skin" )
	static void GetSkinComponentDataForSkinActorData(
		TSubclassOf<UKRFactorySkinActorData> skinClass, TMap<TSubclassOf<UKRFactoryCustomizationDescriptor_Skin>, FFactorySkinComponentGroup>& out_skins );

	UPROPERTY( EditDefaultsOnly, Category = "Skin" )
	TMap<TSubclassOf<UKRFactoryCustomizationDescriptor_Skin>, FFactorySkinComponentGroup> mSkinToComponentGroupData;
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
