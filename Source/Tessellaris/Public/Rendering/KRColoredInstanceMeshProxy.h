#pragma once

#include "Components/StaticMeshComponent.h"
#include "Rendering/KRColoredInstanceManager.h"
#include "KRColoredInstanceMeshProxy.generated.h"

struct FFactoryCustomizationData;

/** The mesh component of a building, drawn as one instance of a mesh that all such buildings share. */
UCLASS( meta=(BlueprintSpawnableComponent) )
class TESSELLARIS_API UKRColoredInstanceMeshProxy : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	UKRColoredInstanceMeshProxy();

	void BeginPlay() override;
	bool ShouldCreateRenderState() const override { return ShouldBlockInstancing(); }

	virtual bool ShouldBlockInstancing() const;
	bool IsInstanced() const { return mInstanceHandle.IsInstanced(); }
	/** Adds or removes the instance. While the proxy or its owner is hidden in game, it only removes. */
	void SetInstanced( bool instanced );
	void SetCustomizationData( const FFactoryCustomizationData& data );
	/** Writes one of the floats that the mesh's material reads. Without an instance, the proxy keeps it for the next one. */
	void SetCustomDataFloat( int32 index, float value );
	void SetHasPowerData( float hasPower );
	void SetUserDefinedData( const TArray<float>& data );

	UFUNCTION( BlueprintPure, Category = "Instancing" )
	uint8 GetNumCustomDataFloats() const { return mNumCustomDataFloats; }

	/** Returns the floats of the proxy's instance, as they were last written. */
	const TArray<float>& GetInstanceCustomData() const { return mInstanceHandle.CustomData; }

	/** Whether the mesh is always drawn by itself. */
	UPROPERTY( EditAnywhere, Category = "Instancing" )
	bool mBlockInstancing = false;

	/** Whether the mesh is drawn by itself while diffuse indirect lighting is allowed. */
	UPROPERTY( EditAnywhere, Category = "Instancing" )
	bool mBlockInstancingWithLumen = false;

	/** Whether the instance takes no colour slot. */
	UPROPERTY( EditAnywhere, Category = "Instancing" )
	bool mBlockColoring = false;

	/** Marks a mesh whose materials have scalability variants. */
	UPROPERTY( EditAnywhere, Category = "Instancing" )
	bool mHasScalabilityMaterial = false;

	/** The cull category of the mesh. It is not passed on to the manager. */
	UPROPERTY( EditAnywhere, Category = "Instancing" )
	EDistanceCullCategory mOptimizationCategory = EDistanceCullCategory::KRDDC_NEVERCULL;

	UPROPERTY( EditAnywhere, Category = "Instancing" )
	uint8 mNumCustomDataFloats = 20;

	/** The manager that draws the proxy's mesh. The buildable subsystem keeps it alive. */
	UKRColoredInstanceManager* mInstanceManager = nullptr;

	UKRColoredInstanceManager::FInstanceHandle mInstanceHandle;

protected:
	void OnUnregister() override;
	void OnUpdateTransform( EUpdateTransformFlags updateTransformFlags, ETeleportType teleport ) override;
	void OnHiddenInGameChanged() override;

private:
	void InstantiateInternal();
	void RemoveInstance();
	uint8 FindColorIndex() const;
};
