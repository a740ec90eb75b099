#pragma once

#include "GameFramework/Actor.h"
#include "PoolRoot.generated.h"

class AKRBuildable;

/** What has changed about a pooled visual since its component was last updated. */
namespace EPoolInstanceFlags
{
	enum Type : uint8
	{
		None = 0,
		Dirty_EnvironmentContext = 1, // The ground below it.
		Dirty_ColorState = 2,
		Dirty_ForceStateOff = 4,
		Dirty_StateOn = 8,
		Dirty_Any = 15,
		Dirty_Scalability = 22, // Any of these bits stands for a change of the scalability settings.
	};
}

/** Owns the components that draw the pooled visuals of a client's world. */
UCLASS( NotPlaceable, Transient )
class TESSELLARIS_API APoolRoot : public AActor
{
	GENERATED_BODY()

public:
	/** Makes the pooled visuals of a building read its data again. The flags are bits of EPoolInstanceFlags, and tell what has changed. */
	UFUNCTION( BlueprintCallable, Category = "Pool" )
	static void SetFlag( AKRBuildable* Buildable, int32 Flags );

	/** Like SetFlag, but does nothing for a building that is missing or about to be destroyed. */
	static void UpdateBuildingState( AKRBuildable* Building, int32 Flags );

	/** All components of the pools, in the order of their creation. */
	UPROPERTY( EditAnywhere, Transient, Category = "Pool" )
	TArray<TObjectPtr<UActorComponent>> Components;
};
