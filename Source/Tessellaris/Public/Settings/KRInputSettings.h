#pragma once

#include "Engine/DeveloperSettings.h"
#include "GameplayTagContainer.h"
#include "InputCoreTypes.h"
#include "Layout/Margin.h"
#include "UObject/SoftObjectPath.h"
#include "KRInputSettings.generated.h"

class UInputAction;
class UTexture2D;
struct FAssetData;

/** Gives an input action asset the gameplay tag by which code asks for it. */
USTRUCT( BlueprintType )
struct FInputActionTagBinding
{
	GENERATED_BODY()

	/** The name of the asset, by which the table follows the asset registry. */
	UPROPERTY( EditAnywhere, Category = "Input" )
	FName BindingName;

	/** Empty until a designer assigns one. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	FGameplayTag GameplayTag;

	UPROPERTY()
	FSoftObjectPath ObjectPath;

	/** Loaded and added to the root set at the first look-up. */
	UPROPERTY( Transient )
	TObjectPtr<UInputAction> CachedInputAction;
};

/** The glyphs that stand for a key. */
USTRUCT( BlueprintType )
struct FKRKeyTextureBinding
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	FKey Key;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	TObjectPtr<UTexture2D> TexturePrimary;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	TObjectPtr<UTexture2D> TextureSecondary;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	FMargin InternalPaddingPrimary;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	FMargin InternalPaddingSecondary;
};

/** The glyphs that stand for a gameplay tag. */
USTRUCT( BlueprintType )
struct FKRTagTextureBinding
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	FGameplayTag Tag;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	TObjectPtr<UTexture2D> TexturePrimary;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	TObjectPtr<UTexture2D> TextureSecondary;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	FMargin InternalPaddingPrimary;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	FMargin InternalPaddingSecondary;
};

/**
 * Maps gameplay tags to input actions, and keys and tags to their glyphs. Only the class default object is used, on the game thread.
 *
 * A tag matches by its whole name, never by a parent. Where several entries match, the first one counts.
 */
UCLASS( config=Input, defaultconfig, meta=(DisplayName="Input Settings") )
class TESSELLARIS_API UKRInputSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UKRInputSettings();

	FName GetCategoryName() const override { return TEXT( "Game" ); }
	void PostInitProperties() override;

	/** Returns the action of a tag, loading it if needed; null if there is none. An empty tag and an asset that the registry lacks are logged as errors. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	UInputAction* GetInputActionForTag( const FGameplayTag& Tag ) const;

	/** These two return false, and leave out_Binding as it is, if there is no such entry. An empty tag has none. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	bool GetKeyTextureBinding( const FKey& Key, FKRKeyTextureBinding& out_Binding ) const;
	UFUNCTION( BlueprintPure, Category = "Input" )
	bool GetTagTextureBinding( const FGameplayTag& Key, FKRTagTextureBinding& out_Binding ) const;

	/** These two keep the table in step with the asset registry. They ignore assets of subclasses of UInputAction. */
	void OnAssetAdded( const FAssetData& assetData );
	void OnAssetRemoved( const FAssetData& assetData );
	/** Appends an entry without a tag, unless an entry has the asset's path. */
	void CreateActionTagBinding( const FAssetData& assetData );
	/** Rebuilds the table from the asset registry, without saving it. An asset that has moved keeps its tag. */
	void RefreshInputActionBindingArray();

	/** Sorted by the binding name after each addition. */
	UPROPERTY( EditAnywhere, config, Category = "Input" )
	TArray<FInputActionTagBinding> mInputActionTagBindings;

	UPROPERTY( EditAnywhere, config, Category = "Glyphs" )
	TArray<FKRKeyTextureBinding> mKeyTextureBindings;

	UPROPERTY( EditAnywhere, config, Category = "Glyphs" )
	TArray<FKRTagTextureBinding> mTagTextureBindings;

	/** The padding of a glyph that is drawn in its hold or long-press variant. */
	UPROPERTY( EditAnywhere, config, Category = "Glyphs" )
	FMargin mVariantTexturePadding;

private:
	FInputActionTagBinding* FindBindingByName( FName bindingName );
	void SortBindings();
};
