#pragma once

#include "Resources/KRBuildingDescriptor.h"
#include "KRPoleDescriptor.generated.h"

/** The mesh of a pole of one height. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPoleHeightMesh
{
	GENERATED_BODY()

	/** Returns the variant whose height is nearest to the given one, the first of them in a tie, or an empty one if there are none. */
	static FPoleHeightMesh FindNearest( const TArray<FPoleHeightMesh>& variants, float height );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Pole" )
	TObjectPtr<UStaticMesh> Mesh;

	/** The height of the pole, in centimetres. */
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
	/** Returns the mesh whose height is nearest to the given one; the first of them in a tie. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Pole" )
	static FPoleHeightMesh FindBestHeightMesh( TSubclassOf<UKRPoleDescriptor> inClass, float height );
	/** Returns the number of height meshes; -1 for an invalid class. */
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
