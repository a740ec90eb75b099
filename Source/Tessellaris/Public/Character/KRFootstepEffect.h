#pragma once

#include "PhysicalMaterials/PhysicalMaterial.h"
#include "KRFootstepEffect.generated.h"

class UMaterialInterface;
class UParticleSystem;

/** What a step leaves behind. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFootstepEffect
{
	GENERATED_BODY()

	/** Clears the particle effect and every decal, but keeps the number of decals. */
	void Reset();

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Footstep" )
	TObjectPtr<UParticleSystem> Particle;

	/** The material of the footprint, for each foot. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Footstep" )
	TArray<TObjectPtr<UMaterialInterface>> GroundDecals;
};

/** The effect of a step on one kind of surface. */
USTRUCT( BlueprintType )
struct FFootstepEffectSurface
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Footstep" )
	TEnumAsByte<EPhysicalSurface> Surface = SurfaceType_Default;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Footstep" )
	FFootstepEffect Effect;
};

/** The effect of a step in water that is deeper than MinWaterDepth. */
USTRUCT( BlueprintType )
struct FFootstepEffectWater
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Footstep" )
	float MinWaterDepth = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Footstep" )
	FFootstepEffect Effect;
};
