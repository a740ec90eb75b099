#pragma once

#include "Engine/EngineBaseTypes.h"
#include "Templates/Casts.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "NavigationSystemBase.generated.h"

class AActor;
class UNavArea;
class UWorld;

/** The base of navigation systems. A world has at most one, which only a server creates. */
UCLASS(abstract, config=Engine)
class ENGINE_API UNavigationSystemBase : public UObject
{
	GENERATED_BODY()
};

namespace FNavigationSystem
{
	/** Marks a location that does not exist. */
	inline const FVector InvalidLocation = FVector(MAX_flt);

	inline bool IsValidLocation(const FVector& Location) { return Location != InvalidLocation && !Location.ContainsNaN(); }

	/** Returns the world's navigation system, or null. */
	ENGINE_API UNavigationSystemBase* GetCurrentBase(const UWorld* World);

	/** Returns the kind of ground that no modifier covers. */
	ENGINE_API TSubclassOf<UNavArea> GetDefaultWalkableArea();

	// These functions inform the navigation system of the actor's world, if there is one, about an actor that implements INavRelevantInterface.
	ENGINE_API void OnActorRegistered(AActor& Actor);
	ENGINE_API void OnActorUnregistered(AActor& Actor);
	/** Rebuilds the navigation data around the actor. */
	ENGINE_API void UpdateActorData(AActor& Actor);

	template<typename TNavSys> TNavSys* GetCurrent(const UWorld* World) { return Cast<TNavSys>(GetCurrentBase(World)); }
}
