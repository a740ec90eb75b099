#pragma once

#include "CoreMinimal.h"
#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPath.h"
#include "KROptimizationSettings.generated.h"

class UMaterialInterface;

/** A class of meshes that share their cull distances. */
UENUM( BlueprintType )
enum class EDistanceCullCategory : uint8
{
	KRDDC_NEVERCULL,
	KRDDC_Gameplay,
	KRDCC_BuildingSmall,
	KRDCC_BuildingMedium,
	KRDCC_BuildingBig,
	KRDCC_BuildingSupports,
	KRDCC_Infrastructure,
	KRDDC_ProductionIndicators,
	KRDDC_Decor,
	KRDDC_MAX,
};

/** The distances at which a mesh starts to fade, is gone, and loses its instance. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCullSettings
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Culling" )
	int32 mMinDistance = 0;

	UPROPERTY( EditAnywhere, Category = "Culling" )
	int32 mMaxDistance = 0;

	UPROPERTY( EditAnywhere, Category = "Culling" )
	int32 mInstanceDestroyDistance = 0;
};

/** A material and the cheaper variant that may replace it. */
USTRUCT()
struct TESSELLARIS_API FScalabilityMaterialSwap
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Materials" )
	FSoftObjectPath mBaseMaterial;

	UPROPERTY( EditAnywhere, Category = "Materials" )
	FSoftObjectPath mScalabilityMaterial;
};

/** Settings that trade detail for speed of rendering. */
UCLASS( config = Game, defaultconfig )
class TESSELLARIS_API UKROptimizationSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UPROPERTY( config, EditAnywhere, Category = "Culling" )
	TMap<EDistanceCullCategory, FCullSettings> mCullDistances;

	UPROPERTY( config, EditAnywhere, Category = "Materials" )
	TArray<FScalabilityMaterialSwap> mMaterialSwapList;

	/** Returns the variant of a base material, or the base of a variant. It is unset for a material that is in no pair. */
	TOptional<UMaterialInterface*> FindSwappedMaterial( UMaterialInterface* material, bool toScalabilityMaterial );

private:
	/** The two sides of mMaterialSwapList, loaded. A side that does not load is null. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UMaterialInterface>> mBaseMaterials;
	UPROPERTY( Transient )
	TArray<TObjectPtr<UMaterialInterface>> mScalabilityMaterials;
};
