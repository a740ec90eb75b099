#pragma once

#include "Components/SceneComponent.h"
#include "KRSignPixelInstanceManager.generated.h"

class AKRBuildablePixelSign;
class UHierarchicalInstancedStaticMeshComponent;
class UStaticMesh;

/** Draws the pixels of all pixel signs of one pixel size as instances of one mesh. The three custom floats of an instance are its colour. */
UCLASS()
class TESSELLARIS_API UKRSignPixelInstanceManager : public USceneComponent
{
	GENERATED_BODY()

public:
	/** The instances of one sign. The manager knows a handle by its address, and updates it when instances move. */
	struct FSignHandle
	{
		/** By pixel index. */
		TArray<int32> InstanceIndices;
	};

	UKRSignPixelInstanceManager();

	/** Creates black instances for the sign's handle. The first sign decides the mesh. */
	void AddPixelSign( AKRBuildablePixelSign* sign );
	/** Removes the instances of a handle, if it is registered here. */
	void RemovePixelSign( const FSignHandle& handle );
	/** Colours the instance of one pixel. An index outside the handle is logged and ignored. */
	void SetColorDataForPixelIndex( const FSignHandle& handle, int32 index, const FLinearColor& color );

	UHierarchicalInstancedStaticMeshComponent* GetInstanceComponent() const { return mInstanceComponent; }

private:
	/** The pixel that an instance draws. */
	struct FPixel
	{
		FSignHandle* Handle;
		int32 Index;
	};

	void CreateHierarchicalInstancingComponent( UStaticMesh* mesh );
	void CreateInstancesForSign( AKRBuildablePixelSign* sign );

	UPROPERTY()
	TObjectPtr<UHierarchicalInstancedStaticMeshComponent> mInstanceComponent;

	TSet<const FSignHandle*> mRegisteredHandles;

	/** By instance index. */
	TArray<FPixel> mPixels;
};
