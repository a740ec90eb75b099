#pragma once

#include "Engine/Scene.h"
#include "UObject/Interface.h"
#include "Interface_PostProcessVolume.generated.h"

/** How a post-process volume changes the picture of a camera in or near it. */
struct FPostProcessVolumeProperties
{
	const FPostProcessSettings* Settings = nullptr;
	float Priority = 0.f;
	float BlendRadius = 0.f;
	float BlendWeight = 0.f;
	bool bIsEnabled = false;
	bool bIsUnbound = false; // The volume applies everywhere.
};

UINTERFACE(meta=(CannotImplementInterfaceInBlueprint))
class ENGINE_API UInterface_PostProcessVolume : public UInterface
{
	GENERATED_BODY()
};

/** A region in which the picture is post-processed. */
class ENGINE_API IInterface_PostProcessVolume
{
	GENERATED_BODY()

public:
	virtual bool EncompassesPoint(FVector Point, float SphereRadius, float* OutDistanceToPoint) = 0;
	virtual FPostProcessVolumeProperties GetProperties() const = 0;
};
