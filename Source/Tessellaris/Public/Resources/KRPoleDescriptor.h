#pragma once

#include "Resources/KRBuildingDescriptor.h"
#include "KRPoleDescriptor.generated.h"

/** The mesh of a pole of one height. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPoleHeightMesh
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Pole" )
	TObjectPtr<UStaticMesh> Mesh;

	/** In centimetres. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Pole" )
	float Height = 0.f;
};

/** Describes a pole that comes in several heights. */
UCLASS()
class TESSELLARIS_API UKRPoleDescriptor : public UKRBuildingDescriptor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Descriptor|Pole" )
	static void GetHeightMeshes( TSubclassOf<UKRPoleDescriptor> inClass, TArray<FPoleHeightMesh>& out_heightMeshes );
	/** The one of the nearest height; the first of two that are as near. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Pole" )
	static FPoleHeightMesh FindBestHeightMesh( TSubclassOf<UKRPoleDescriptor> inClass, float height );
	/** -1 for a class that is none. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Pole" )
	static int32 NumHeightMeshes( TSubclassOf<UKRPoleDescriptor> inClass );

	// Tags of the components that poles are made of
	static const FName mPoleMeshComponentTag;
	static const FName mPoleHeightComponentTag;
	static const FName mPoleTopMeshComponentTag;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	TArray<FPoleHeightMesh> mHeightMeshes;
};
