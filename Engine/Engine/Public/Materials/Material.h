#pragma once

#include "Materials/MaterialInterface.h"
#include "Material.generated.h"

/** What a material can be used for. */
UENUM()
enum EMaterialDomain : int
{
	MD_Surface,
	MD_DeferredDecal,
	MD_PostProcess,
	MD_UI,
};

/** A material that is not derived from another. A shell. */
UCLASS(BlueprintType)
class ENGINE_API UMaterial : public UMaterialInterface
{
	GENERATED_BODY()

public:
	/** Returns the material that the engine uses where there is none. The shell has one for all domains. */
	static UMaterial* GetDefaultMaterial(EMaterialDomain Domain) { return GetMutableDefault<UMaterial>(); }

	UPROPERTY(EditAnywhere, Category=Material)
	TEnumAsByte<EMaterialDomain> MaterialDomain = MD_Surface;
};
