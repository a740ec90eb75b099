#pragma once

#include "Components/SplineComponent.h"
#include "KRSplineComponent.generated.h"

class UMaterialInterface;
class UShapeComponent;
class USplineMeshComponent;
class UStaticMesh;

/** A spline that carries evenly spaced mesh pieces along its length and, optionally, a row of collision boxes. */
UCLASS( meta=(BlueprintSpawnableComponent) )
class TESSELLARIS_API UKRSplineComponent : public USplineComponent
{
	GENERATED_BODY()

public:
	/** Fits the pieces and the boxes to the spline. Existing ones are reused; only the difference is created or destroyed. */
	UFUNCTION( BlueprintCallable, Category = "Spline" )
	void UpdateSplineMeshes();

	/** Puts the material on every slot of all present and future pieces. Existing custom depth twins keep their material. */
	UFUNCTION( BlueprintCallable, Category = "Spline" )
	void SetOverrideMaterial( UMaterialInterface* material );

	/** Gives each piece a twin that renders only custom depth. The call is ignored once the component is registered. */
	void SetAdditionalCustomDepthPass( bool additionalPass );

	int32 GetNumberOfMeshes() const { return mSplineMeshComponents.Num(); }
	USplineMeshComponent* GetMesh( int32 index ) const;

	/** A debug aid that content may call. It draws nothing. */
	UFUNCTION( BlueprintCallable, Category = "Spline" )
	void DrawDebugSpline( FColor splineColor, FColor pointColor, float thickness ) {}

	/** The mesh that is repeated along the spline. */
	UPROPERTY( EditAnywhere, Category = "Spline" )
	TObjectPtr<UStaticMesh> mSplineMesh;

	/** The nominal length of a piece. A length that is not above 0 gives one piece. */
	UPROPERTY( EditAnywhere, Category = "Spline" )
	float mSplineMeshLength = 100.f;

	/** Whether boxes collide in place of the pieces. */
	UPROPERTY( EditAnywhere, Category = "Collision" )
	bool mGenerateCollisions = false;

	/** The nominal distance between boxes. A spacing that is not above 0 gives no boxes. */
	UPROPERTY( EditAnywhere, Category = "Collision" )
	float mCollisionSpacing = 100.f;

	/** The half extent of a box. */
	UPROPERTY( EditAnywhere, Category = "Collision" )
	FVector mCollisionExtent = FVector::OneVector;

	/** Added to the relative location of each box. */
	UPROPERTY( EditAnywhere, Category = "Collision" )
	FVector mCollisionOffset = FVector::ZeroVector;

private:
	/** Returns a new piece that is attached but not yet registered. */
	USplineMeshComponent* CreateSplineMeshComponent();
	void ApplyOverrideMaterial( USplineMeshComponent& piece ) const;
	void SetNumberOfMeshes( int32 numMeshes );
	void ShapeMeshes();

	void GenerateSplineCollisions();
	/** Places a box at the centre of its share of the spline. */
	void GenerateCollisionIdx( int32 index, float splineLength, int32 numCollisions );

	UPROPERTY()
	TObjectPtr<UMaterialInterface> mOverrideMaterial;

	bool mAdditionalCustomDepthPass = false;

	/** The pieces, their custom depth twins and the boxes, each in spline order. */
	UPROPERTY()
	TArray<TObjectPtr<USplineMeshComponent>> mSplineMeshComponents;
	UPROPERTY()
	TArray<TObjectPtr<USplineMeshComponent>> mCustomDepthSplineMeshComponents;
	UPROPERTY()
	TArray<TObjectPtr<UShapeComponent>> mSplineCollisionComponents;
};
