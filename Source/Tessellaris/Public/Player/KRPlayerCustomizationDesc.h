#pragma once

#include "Resources/KRItemDescriptor.h"
#include "UObject/SoftObjectPtr.h"
#include "KRPlayerCustomizationDesc.generated.h"

class AKREquipment;
class UAddOnEntitlement;
class UMaterialInterface;
class USkeletalMesh;
class UStaticMesh;

/** Describes one choice for the look of a player. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRPlayerCustomizationDesc : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	/** Returns the add-on that provides the customization, loading it if needed; null for the base game. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static UAddOnEntitlement* GetSourceDLCForCustomization( TSubclassOf<UKRPlayerCustomizationDesc> customizationDesc );
	/** Returns whether players have the customization without unlocking it; true for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static bool IsUnlockedByDefault( TSubclassOf<UKRPlayerCustomizationDesc> desc );
	/** Returns whether the customization is listed before it is unlocked; true for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static bool IsVisibleByDefault( TSubclassOf<UKRPlayerCustomizationDesc> desc );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSoftObjectPtr<UAddOnEntitlement> mAddOnEntitlement;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	bool mIsUnlockedByDefault = true;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	bool mIsVisibleOnDefault = true;
};

/** Describes a helmet. For an invalid class, the accessors return null, empty or identity values. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRPlayerHelmetCustomizationDesc : public UKRPlayerCustomizationDesc
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static UStaticMesh* GetHelmetMesh( TSubclassOf<UKRPlayerHelmetCustomizationDesc> desc );
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static FTransform GetHelmetOffset( TSubclassOf<UKRPlayerHelmetCustomizationDesc> desc );
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static TArray<UMaterialInterface*> GetHelmetMaterialOverrides( TSubclassOf<UKRPlayerHelmetCustomizationDesc> desc );
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static FName GetHelmetSocketName( TSubclassOf<UKRPlayerHelmetCustomizationDesc> desc );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TObjectPtr<UStaticMesh> mMesh;

	/** The placement of the mesh relative to its socket. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	FTransform mOffset;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<TObjectPtr<UMaterialInterface>> mMaterialOverrides;

	/** The character's socket to which the helmet is attached. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	FName SocketName;
};

/** Describes a trinket that hangs from the equipment on a chain. For an invalid class, the accessors return null or no name. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRPlayerTrinketCustomizationDesc : public UKRPlayerCustomizationDesc
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static USkeletalMesh* GetTrinketChainMesh( TSubclassOf<UKRPlayerTrinketCustomizationDesc> desc );
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static FName GetTrinketChainSocketName( TSubclassOf<UKRPlayerTrinketCustomizationDesc> desc );
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static UStaticMesh* GetTrinketMesh( TSubclassOf<UKRPlayerTrinketCustomizationDesc> desc );
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static FName GetTrinketSocketName( TSubclassOf<UKRPlayerTrinketCustomizationDesc> desc );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TObjectPtr<USkeletalMesh> mTrinketChainMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	FName mTrinketChainSocketName;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TObjectPtr<UStaticMesh> mTrinketMesh;

	/** The chain's socket to which the trinket is attached. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	FName mTrinketSocketName;
};

/** Describes a skin for one class of equipment. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRPlayerEquipmentSkinCustomizationDesc : public UKRPlayerCustomizationDesc
{
	GENERATED_BODY()

public:
	/** Returns the materials, and the names of the mesh components that get them. For an invalid class, returns none and leaves the names alone. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static TArray<UMaterialInterface*> GetSkinMaterial(
		TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> desc, bool firstPerson, TArray<FName>& out_expectedComponentNames );
	/** Returns whether the skin is made for exactly this class and has third-person materials. A class that is not equipment counts as null. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static bool IsSkinSupportedForEquipment( TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> desc, TSubclassOf<AKREquipment> targetEquipment );

protected:
	/** Null for a skin of things that are not equipment, such as a placed portable miner. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSubclassOf<AKREquipment> EquipmentClass;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<TObjectPtr<UMaterialInterface>> mFirstPersonMaterialData;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<TObjectPtr<UMaterialInterface>> mMaterialData;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TArray<FName> MeshNames;
};

/** The look that a player has chosen. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPlayerCustomizationData
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	FLinearColor PrimaryColor = FLinearColor::Transparent;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	FLinearColor SecondaryColor = FLinearColor::Transparent;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	FLinearColor DetailColor = FLinearColor::Transparent;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRPlayerHelmetCustomizationDesc> HelmetCustomizationDesc;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TSubclassOf<UKRPlayerTrinketCustomizationDesc> TrinketCustomizationDesc;

	/** The chosen skins. A class of equipment wears the first one that supports it. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Customization" )
	TArray<TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc>> EquipmentCustomizationDesc;
};
