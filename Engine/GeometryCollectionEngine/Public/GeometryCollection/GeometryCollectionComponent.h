#pragma once

#include "Components/MeshComponent.h"
#include "GeometryCollectionComponent.generated.h"

/** How a radial impulse weakens towards its radius. */
enum ERadialImpulseFalloff : int
{
	RIF_Constant,
	RIF_Linear,
};

/** A mesh that can break into pieces. This is a shell: it keeps the impulses that it gets, and nothing breaks. */
UCLASS(meta=(BlueprintSpawnableComponent))
class ENGINE_API UGeometryCollectionComponent : public UMeshComponent
{
	GENERATED_BODY()

public:
	struct FRecordedRadialImpulse
	{
		FVector Origin;
		float Radius;
		float Strength;
		ERadialImpulseFalloff Falloff;
		bool bVelChange;
	};

	void AddRadialImpulse(FVector Origin, float Radius, float Strength, ERadialImpulseFalloff Falloff, bool bVelChange = false)
	{
		RecordedRadialImpulses.Add({ Origin, Radius, Strength, Falloff, bVelChange });
	}

	/** For tests; the real engine has no such member. */
	TArray<FRecordedRadialImpulse> RecordedRadialImpulses;
};
