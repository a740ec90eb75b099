#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"

#include "KRActorClearanceData.generated.h"

class AActor;
class AKRBlueprintProxy;
class AKRBuildable;
class AKRBuildableHologram;
class AKRHologram;
class UKRConnectionComponent;
class UPrimitiveComponent;
class UStaticMeshComponent;
struct FHitResult;

/** The arrow at a free item or fluid connection. */
USTRUCT()
struct TESSELLARIS_API FConnectionRepresentation
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UKRConnectionComponent> mConnectionComponent;

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mConnectionRepresentation;
};

/** A building or a blueprint proxy near the hologram, with the placement aids that are shown on it. Only the builder's own machine has the meshes. */
USTRUCT()
struct TESSELLARIS_API FActorClearanceData
{
	GENERATED_BODY()

	/** Creates the aids that are of use to the hologram. The hit is that of the overlap. */
	void CreateMeshesFor( AKRBuildable& building, const AKRHologram& hologram, const FHitResult& hit );
	void CreateMeshesFor( AKRBlueprintProxy& proxy );
	void DestroyMeshes();

	/** Shows the aids that are of use where the hologram, which may be null, is now. */
	void UpdateVisibility( const AKRHologram* hologram, bool showClearance, bool showBlueprintProxy ) const;

	UPROPERTY()
	TObjectPtr<AActor> Actor;

	/** The box around a building's combined clearance, or null. */
	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> SnappingBoxMeshVisualization;

	/** The box that shows a proxy's bounds, or null. */
	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> BlueprintProxyMesh;

	UPROPERTY()
	TArray<FConnectionRepresentation> mConnectionComponents;

	UPROPERTY()
	TArray<TObjectPtr<UStaticMeshComponent>> mAttachmentPointMeshes;

	/** The clearance detectors that overlap the actor. The entry lives while there is one. */
	UPROPERTY()
	TArray<TObjectPtr<UPrimitiveComponent>> Detectors;

private:
	void CreateConnectionMarkers( AKRBuildable& building, const AKRBuildableHologram& hologram );
	void UpdateConnectionMarkers( const AKRHologram* hologram ) const;
};
