#pragma once

#include "Chaos/ChaosNotifyHandlerInterface.h"
#include "Components/MeshComponent.h"
#include "GeometryCollectionComponent.generated.h"

class UGeometryCollection;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FOnChaosPhysicsCollision, const FChaosPhysicsCollisionInfo&, CollisionInfo);

/** How a radial impulse weakens towards its radius. */
enum ERadialImpulseFalloff : int
{
	RIF_Constant,
	RIF_Linear,
};

/** A mesh that can break into pieces. This is a shell: it keeps its pieces and the impulses that it gets, and nothing breaks or collides. */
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

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ChaosPhysics)
	TObjectPtr<const UGeometryCollection> RestCollection;

	void SetRestCollection(const UGeometryCollection* RestCollectionIn) { RestCollection = RestCollectionIn; }

	/** Whether OnChaosPhysicsCollision is broadcast. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Collision)
	bool bNotifyCollisions = false;

	UPROPERTY(BlueprintAssignable, Category=Collision)
	FOnChaosPhysicsCollision OnChaosPhysicsCollision;

	void AddRadialImpulse(FVector Origin, float Radius, float Strength, ERadialImpulseFalloff Falloff, bool bVelChange = false)
	{
		RecordedRadialImpulses.Add({ Origin, Radius, Strength, Falloff, bVelChange });
	}

	/** For tests; the real engine has no such member. */
	TArray<FRecordedRadialImpulse> RecordedRadialImpulses;
};
