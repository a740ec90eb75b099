#pragma once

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

	/** The collision of the instances, which begins as none. */
	UPROPERTY(EditAnywhere, Category=InstanceSettings)
	FBodyInstance BodyInstance;

	/** Returns what the instances show: a mesh or an actor class. */
	virtual UObject* GetSource() const { return nullptr; }
};
