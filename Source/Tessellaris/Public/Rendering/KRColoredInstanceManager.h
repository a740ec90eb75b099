#pragma once

#include "Components/SceneComponent.h"
#include "Rendering/KROptimizationSettings.h"
#include "KRColoredInstanceManager.generated.h"

class UHierarchicalInstancedStaticMeshComponent;
class UMaterialInterface;
class UStaticMesh;
class UStaticMeshComponent;

/** Draws all mesh proxies of a world that have the same mesh and the same override materials. The buildable subsystem creates the managers. */
UCLASS()
class TESSELLARIS_API UKRColoredInstanceManager : public USceneComponent
{
	GENERATED_BODY()

public:
	/** The colour index of an instance that takes no colour slot. */
	static constexpr uint8 NoColorSlot = 255;

	/** Refers to one instance. The manager keeps its address, so a handle must stay where it is while it is instanced. */
	struct FInstanceHandle
	{
		bool IsInstanced() const { return HandleID >= 0; }
		/** Replaces the custom data by exactly 20 floats that start with the given ones. */
		void StoreCustomData( const TArray<float>& data );

		TArray<float> CustomData;
		int32 HandleID = INDEX_NONE;
		uint8 ColorIndex = NoColorSlot;
	};

	/** Creates the instanced mesh component, with the mesh, the materials and the render settings of the source. */
	void SetupInstanceList(
		UStaticMeshComponent* source, uint8 numCustomDataFloats, bool castShadow, float maxDrawDistance, float worldPositionOffsetDisableDistance );

	void AddInstance( const FTransform& transform, FInstanceHandle& handle, uint8 colorIndex, int32 numCustomDataFloats );
	/** Removes the instance. The last instance takes over its index. */
	void RemoveInstance( FInstanceHandle& handle );
	/** Empties the instanced mesh only, so call it only when no handle is in use. */
	void ClearInstances();
	void UpdateTransformForInstance( const FTransform& worldTransform, int32 instanceIndex );

	void UpdateColorForInstance( uint8 colorSlot, FInstanceHandle& handle );
	/** Writes the handle's custom data to its instance. */
	void UpdateColorForInstanceFromDataArray( FInstanceHandle& handle );
	void SetColorForInstanceFromDataArray( const TArray<float>& data, FInstanceHandle& handle, bool apply );
	/** Writes to the instance without storing anything in the handle. */
	void SetUserDefinedData( const TArray<float>& data, FInstanceHandle& handle );
	void SetHasPowerData( float hasPower, FInstanceHandle& handle );

	/** Colours all instances from their slots again. */
	void UpdateMaterialColors();
	/** Swaps the materials for their scalability variants, or back. */
	void UpdateScalabilityMaterials( bool useScalabilityMaterials );

	UHierarchicalInstancedStaticMeshComponent* GetInstanceComponent() const { return mInstanceComponent; }
	EDistanceCullCategory GetCullCategory() const { return mCullCategory; }

private:
	UHierarchicalInstancedStaticMeshComponent* CreateHierarchicalInstancingComponent( UStaticMesh* mesh,
		const TArray<TObjectPtr<UMaterialInterface>>& materials, uint8 numCustomDataFloats, bool castShadow, const FVector2D& cullDistances );
	void RefreshColor( FInstanceHandle& handle );

	UPROPERTY( EditAnywhere, Category = "Instancing" )
	TObjectPtr<UHierarchicalInstancedStaticMeshComponent> mInstanceComponent;

	/** The handle of each instance, by instance index. The proxies own them. */
	TArray<FInstanceHandle*> mHandles;

	EDistanceCullCategory mCullCategory = EDistanceCullCategory::KRDDC_NEVERCULL;
};
