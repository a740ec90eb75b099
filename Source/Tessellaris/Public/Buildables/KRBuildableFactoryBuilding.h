#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableFactoryBuilding.generated.h"

class UKRColoredInstanceMeshProxy;

/** The base class of the architecture pieces that factories are built on and around: foundations, walls, beams and the like. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableFactoryBuilding : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableFactoryBuilding( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	/** The name of mMeshComponentProxy. The lightweight variants suppress the subobject of this name. */
	static const FName MeshComponentFName;

protected:
	/** Null in the lightweight variants. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Building" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mMeshComponentProxy;

	/** An optional mesh whose bounds keep off the rain. */
	UPROPERTY( EditDefaultsOnly, Category = "Building" )
	TObjectPtr<UStaticMesh> mCustomRainBoundsMesh;
};

/** An architecture piece without a mesh component, for classes that are drawn through their instance data. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableFactoryBuildingLightweight : public AKRBuildableFactoryBuilding
{
	GENERATED_BODY()

public:
	AKRBuildableFactoryBuildingLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};
