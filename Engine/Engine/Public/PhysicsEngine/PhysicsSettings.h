#pragma once

#include "Engine/DeveloperSettings.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "PhysicsSettings.generated.h"

/** The name that the game gives to a kind of surface. */
USTRUCT()
struct FPhysicalSurfaceName
{
	GENERATED_BODY()

	UPROPERTY()
	TEnumAsByte<EPhysicalSurface> Type = SurfaceType_Default;

	UPROPERTY()
	FName Name;
};

/** The game's settings for physics. */
UCLASS(config=Engine, defaultconfig)
class ENGINE_API UPhysicsSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	static UPhysicsSettings* Get();

	UPROPERTY(config)
	TArray<FPhysicalSurfaceName> PhysicalSurfaces;
};
