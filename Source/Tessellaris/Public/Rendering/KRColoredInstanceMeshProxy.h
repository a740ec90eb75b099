#pragma once

#include "Components/StaticMeshComponent.h"
#include "KRColoredInstanceMeshProxy.generated.h"

class UKRColoredInstanceManager;
struct FFactoryCustomizationData;

/** The mesh component of a building, meant to be drawn as one instance of a mesh that all such buildings share. */
UCLASS( meta=(BlueprintSpawnableComponent) )
class TESSELLARIS_API UKRColoredInstanceMeshProxy : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	// TODO(Rendering): the instancing itself. Until then no proxy has an instance: each draws itself, and the three setters have nothing to do.
	virtual bool ShouldBlockInstancing() const { return true; }
	bool IsInstanced() const { return false; }
	void SetInstanced( bool instanced ) {}
	void SetCustomizationData( const FFactoryCustomizationData& data ) {}
	void SetHasPowerData( float hasPower ) {}

	/** Returns the floats of the proxy's instance, as they were last written. */
	const TArray<float>& GetInstanceCustomData() const { return mInstanceCustomData; }

	/** Whether the mesh is always drawn by itself. */
	UPROPERTY( EditAnywhere, Category = "Instancing" )
	bool mBlockInstancing = false;

	UPROPERTY( EditAnywhere, Category = "Instancing" )
	uint8 mNumCustomDataFloats = 20;

	/** The manager that draws the proxy's mesh. The buildable subsystem keeps it alive. */
	UKRColoredInstanceManager* mInstanceManager = nullptr;

private:
	TArray<float> mInstanceCustomData;
};
