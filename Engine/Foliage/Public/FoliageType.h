#pragma once

#include "Math/Interval.h"
#include "PhysicsEngine/BodyInstance.h"
#include "UObject/Object.h"
#include "FoliageType.generated.h"

/** A kind of foliage, such as a bush. Levels hold its instances in their foliage actors. */
UCLASS(Abstract, hidecategories=Object, editinlinenew, MinimalAPI)
class FOLIAGE_API UFoliageType : public UObject
{
	GENERATED_BODY()

public:
	UFoliageType(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** The collision of the instances. By default, they have none. */
	UPROPERTY(EditAnywhere, Category=InstanceSettings)
	FBodyInstance BodyInstance;

	/** The number of instances on a square of ten metres. */
	UPROPERTY(EditAnywhere, Category=Painting)
	float Density = 100.f;

	/** The smallest and the largest scale of an instance. */
	UPROPERTY(EditAnywhere, Category=Painting)
	FFloatInterval ScaleX = FFloatInterval(1.f, 1.f);

	/** How steep the ground may be, in degrees. */
	UPROPERTY(EditAnywhere, Category=Placement)
	FFloatInterval GroundSlopeAngle = FFloatInterval(0.f, 45.f);

	/** The distances at which the instances begin to fade out and at which they are no longer drawn; 0 for never. */
	UPROPERTY(EditAnywhere, Category=InstanceSettings)
	FInt32Interval CullDistance = FInt32Interval(0, 0);

	UPROPERTY(EditAnywhere, Category=InstanceSettings)
	bool CastShadow = true;

	/** Returns what the instances show: a mesh or an actor class. */
	virtual UObject* GetSource() const { return nullptr; }
};
