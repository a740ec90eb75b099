#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"

class AActor;
class UActorComponent;
class USceneComponent;
class UStaticMeshComponent;

namespace KRComponentHelpers
{
	/** Creates, attaches and returns the copy of one component template. Returning null skips the component and all that is attached to it. */
	DECLARE_DELEGATE_RetVal_FourParams( USceneComponent*, FComponentDuplicator, USceneComponent* /* attachParent */, UActorComponent* /* componentTemplate */,
		const FName& /* componentName */, const FName& /* attachSocketName */ );

	/**
	 * Rebuilds the scene components of an actor class below defaultRoot, for a preview that looks like the actor without being one.
	 *
	 * The duplicator gets the native components and then those of content, each parent before its children. If it skips the root, defaultRoot takes
	 * the root's place. The abstract instances of the class bypass it: they become hologram meshes, which are appended to out_instanceMeshes.
	 */
	TESSELLARIS_API void DuplicateComponents( TSubclassOf<AActor> actorClass, USceneComponent* defaultRoot, const FComponentDuplicator& duplicator,
		TArray<UStaticMeshComponent*>* out_instanceMeshes = nullptr, FName rootAttachSocketName = NAME_None );

	/** Creates a hologram mesh below the parent for each abstract instance of a default object, and appends it to out_meshes, which may be null. */
	TESSELLARIS_API void CreateHologramMeshesForInstances(
		AActor& defaults, UObject& outer, USceneComponent& parent, TArray<UStaticMeshComponent*>* out_meshes );
}
