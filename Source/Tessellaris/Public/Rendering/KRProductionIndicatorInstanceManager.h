#pragma once

#include "Components/SceneComponent.h"
#include "Factory/KRProductionStatus.h"
#include "KRProductionIndicatorInstanceManager.generated.h"

class UHierarchicalInstancedStaticMeshComponent;
class UStaticMesh;

/** Draws indicator lights as instances, with one instanced mesh in the colour of each production status. Game thread only. */
UCLASS()
class TESSELLARIS_API UKRProductionIndicatorInstanceManager : public USceneComponent
{
	GENERATED_BODY()

public:
	/** Refers to one light. The manager keeps its address, so a handle must stay where it is while it is registered. */
	struct InstanceHandle
	{
		bool IsInstanced() const { return HandleID >= 0; }

		/** The index of the instance in the mesh of its status. It changes when other instances are removed. */
		int32 HandleID = INDEX_NONE;
		EProductionStatus Status = EProductionStatus::IS_NONE;
	};

	/** Creates the instanced meshes. Call it once; until then no instance can be added. */
	void SetupInstanceLists( UStaticMesh* mesh );

	/** Adds a light, with a transform relative to the manager. The handle must not be registered. */
	void AddInstance( const FTransform& transform, InstanceHandle& handle, EProductionStatus status );
	/** Removes a light; the last one of its status takes over its index. The handle must be registered. */
	void RemoveInstance( InstanceHandle& handle );
	/** Moves a light to the mesh of another status. Does nothing, not even to its transform, if it has that status already. */
	void MoveInstance( const FTransform& transform, InstanceHandle& handle, EProductionStatus newStatus );
	/** Removes all lights. Their handles are no longer registered afterwards. */
	void ClearInstances();

	/** Returns the instanced mesh of a status; null before SetupInstanceLists. */
	UHierarchicalInstancedStaticMeshComponent* GetInstanceComponent( EProductionStatus status ) const;

private:
	/** The instanced meshes, by status. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UHierarchicalInstancedStaticMeshComponent>> mInstanceComponents;

	/** The registered handles, by status and then by instance index. The callers own them. */
	TArray<InstanceHandle*> mHandles[ int32( EProductionStatus::IS_MAX ) ];
};
