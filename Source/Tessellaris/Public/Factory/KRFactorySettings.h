#pragma once

#include "Curves/CurveFloat.h"
#include "Settings/KRSettings.h"
#include "Templates/SubclassOf.h"
#include "KRFactorySettings.generated.h"

class AKRBoomBoxPlayer;
class AKRBuildGun;
class AKRCrate;
class AKRResourceMiner;
class AKRResourceScanner;
class UActorComponent;
class UAkAudioEvent;
class UKRBlueprintShortcut;
class UKREmoteShortcut;
class UKRFactoryCustomizationShortcut;
class UKRItemDescriptor;
class UKRRecipeShortcut;
class UMaterialInstance;
class UMaterialInterface;
class UMaterialParameterCollection;
class UStaticMesh;

/** How much fluid of a viscosity must gather in a pipe before it flows on. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FViscosityToPuddlePair
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, Category = "Pipes" )
	float Viscosity = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Pipes" )
	float Puddle = 0.f;
};

/** Settings shared by all buildings and holograms. The global settings name the content class that holds the values. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRFactorySettings : public UKRSettings
{
	GENERATED_BODY()

public:
	UKRFactorySettings();

	/** Returns the game's settings; never null. */
	static UKRFactorySettings* Get();

	/** Draw one of the sounds at random; null if there are none. */
	UAkAudioEvent* GetRandomConstructionSound() const;
	UAkAudioEvent* GetRandomDismantleSound() const;

	/** Interpolates between the pairs of mViscosityToPuddlePairs, starting from no puddle at a viscosity of 1. */
	float GetPuddleRequirementForViscosity( float viscosity ) const;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UMaterialInstance> mDefaultValidPlacementMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UMaterialInstance> mDefaultValidPlacementMaterialSimplified;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UMaterialInstance> mDefaultInvalidPlacementMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UMaterialInstance> mDefaultInputConnectionMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UMaterialInstance> mDefaultOutputConnectionMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UMaterialInstance> mDefaultNeutralConnectionMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UMaterialInstance> mDefaultPowerConnectionMaterial;

	/** The colours of things that use the materials of buildings but have no customization. */
	UPROPERTY( EditDefaultsOnly, Category = "Color" )
	FLinearColor mDefaultFactoryColor_Primary = FLinearColor::Transparent;

	UPROPERTY( EditDefaultsOnly, Category = "Color" )
	FLinearColor mDefaultFactoryColor_Secondary = FLinearColor::Transparent;

	UPROPERTY( EditDefaultsOnly, Category = "Connections" )
	TObjectPtr<UStaticMesh> mDefaultAttachmentPointConnectionMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Connections" )
	TObjectPtr<UStaticMesh> mDefaultConveyorConnectionFrameMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Connections" )
	TObjectPtr<UStaticMesh> mDefaultConveyorConnectionArrowMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Connections" )
	TObjectPtr<UStaticMesh> mDefaultPipeConnectionFrameMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Connections" )
	TObjectPtr<UStaticMesh> mDefaultPipeConnectionArrowMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Connections" )
	TObjectPtr<UStaticMesh> mDefaultPowerConnectionMesh;

	/** The arrow that shows which way a blueprint faces while it is placed. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	TObjectPtr<UStaticMesh> mBlueprintDirectionIndicatorMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	TObjectPtr<UMaterialInstance> mBlueprintDirectionIndicatorMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	float mBlueprintDirectionMeshScale = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	float mBlueprintDirectionMeshForwardOffset = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	float mBlueprintDirectionMeshHeightOffset = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	float mBlueprintDirectionMeshRotation = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	bool mBlueprintDirectionMeshPlaceOnGround = true;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	TObjectPtr<UMaterialInstance> mBlueprintProxyMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UStaticMesh> mClearanceMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UMaterialInstance> mClearanceMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UAkAudioEvent> mHologramLoopSound;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	TObjectPtr<UAkAudioEvent> mHologramSnapSound;

	UPROPERTY( EditDefaultsOnly, Category = "Guidelines" )
	TObjectPtr<UStaticMesh> mBuildGuideMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Guidelines" )
	float mBuildGuideWidth = 30.f;

	UPROPERTY( EditDefaultsOnly, Category = "Guidelines" )
	FColor mGuidelineColorInput = FColor( 128, 20, 10, 255 );

	UPROPERTY( EditDefaultsOnly, Category = "Guidelines" )
	FColor mGuidelineColorOutput = FColor( 10, 128, 20, 255 );

	UPROPERTY( EditDefaultsOnly, Category = "Guidelines" )
	TObjectPtr<UMaterialInstance> mBuildGuideMaterial;

	/** The crate in which dropped items and refunds land. */
	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	TSubclassOf<AKRCrate> mInventoryDropCrate;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	TArray<TObjectPtr<UAkAudioEvent>> mConstructionSounds;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	TArray<TObjectPtr<UAkAudioEvent>> mDismantleSounds;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	TSubclassOf<UActorComponent> mBuildEffect;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	TSubclassOf<UActorComponent> mDismantleEffect;

	UPROPERTY( EditDefaultsOnly, Category = "Effects" )
	TObjectPtr<UMaterialInterface> mDismantlePendingMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<AKRBuildGun> mBuildGunClass;

	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<AKRResourceScanner> mResourceScannerClass;

	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<AKRResourceMiner> mResourceMinerClass;

	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<AKRBoomBoxPlayer> mBoomBoxPlayerClass;

	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<UKRItemDescriptor> mBoomBoxEquipmentDesc;

	/** The meshes and the greatest length of legs, for buildings that have none of their own. */
	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	TObjectPtr<UStaticMesh> mLegMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	TObjectPtr<UStaticMesh> mFootMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	float mMaxFeetLength = 1000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hotbar" )
	TSubclassOf<UKRRecipeShortcut> mRecipeShortcutClass;

	UPROPERTY( EditDefaultsOnly, Category = "Hotbar" )
	TSubclassOf<UKRFactoryCustomizationShortcut> mCustomizationShortcutClass;

	UPROPERTY( EditDefaultsOnly, Category = "Hotbar" )
	TSubclassOf<UKREmoteShortcut> mEmoteShortcutClass;

	UPROPERTY( EditDefaultsOnly, Category = "Hotbar" )
	TSubclassOf<UKRBlueprintShortcut> mBlueprintShortcutClass;

	/** The name of the input action of each hotbar slot. */
	UPROPERTY( EditDefaultsOnly, Category = "Hotbar" )
	TArray<FName> mShortcutMap;

	UPROPERTY( EditDefaultsOnly, Category = "Hotbar" )
	int32 mNumHotbars = 2;

	UPROPERTY( EditDefaultsOnly, Category = "Hotbar" )
	int32 mNumSlotsPerHotbar = 10;

	UPROPERTY( EditDefaultsOnly, Category = "Hotbar" )
	int32 mNumSlotsPerHotbarOnConsoles = 8;

	/** How fast fluid moves from a pipe into an inventory, and back. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipes" )
	int32 mFluidToInventoryStackRate = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Pipes" )
	int32 mInventoryStackToFluidRate = 0;

	/** The pressure that a producing building adds at its pipe outputs. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipes" )
	float mAddedPipeProductionPressure = 0.f;

	/** In ascending order of viscosity. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipes" )
	TArray<FViscosityToPuddlePair> mViscosityToPuddlePairs;

	/** The collection whose "Scale" parameter sets the Panini projection of the equipment in the player's hands. */
	UPROPERTY( EditDefaultsOnly, Category = "Rendering" )
	TObjectPtr<UMaterialParameterCollection> mPaniniProjectionCollection;

	UPROPERTY( EditDefaultsOnly, Category = "Guidelines" )
	FRuntimeFloatCurve mGuidelineSnappingDistanceThresholdCurve;

	UPROPERTY( EditDefaultsOnly, Category = "Guidelines" )
	float mGuidelineDisplayDistanceThreshold = 0.f;

	/** In degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Guidelines" )
	float mGuidelineConnectionAngleThreshold = 15.f;
};
