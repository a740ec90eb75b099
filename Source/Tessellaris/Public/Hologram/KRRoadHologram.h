#pragma once

#include "Hologram/KRSplineHologram.h"

#include "KRRoadHologram.generated.h"

class UKRRoadConnectionComponent;
class UKRSplineComponent;

/** The preview of a stretch of road. The first click fixes its start and the second its end. An end near another road's end continues that road. */
UCLASS()
class TESSELLARIS_API AKRRoadHologram : public AKRSplineHologram
{
	GENERATED_BODY()

public:
	/** A longer road is refused, so that one request cannot make the server create meshes without end. */
	static constexpr float MaxLength = 100000.f;

	void BeginPlay() override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;

protected:
	// AKRHologram
	void LimitConstructMessageValues() override;
	void CheckValidPlacement() override;
	void CheckClearance( const FVector& locationOffset ) override {}
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;

	// AKRBuildableHologram
	void CheckValidFloor() override {}
	void ConfigureActor( AKRBuildable* inBuildable ) const override;
	/** Places the road's two connections. They are not joined to those that the hologram has snapped to. */
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;

	// AKRSplineHologram
	/** Also lays the meshes along the spline, and moves the hologram's connections to its ends. */
	void OnRep_SplineData() override;

	/** Returns the road connection of a building that is nearest to the location and within the radius, or null. */
	UKRRoadConnectionComponent* FindOverlappingConnectionComponent( const FVector& location, float radius ) const;

private:
	/** These two route mSplineData. The start is in the world, and all else in the hologram's space. */
	void PlaceStart( const FVector& location, const FVector& direction, const FVector& surfaceNormal );
	void PlaceEnd( const FVector& location, const FVector& surfaceNormal );

	/** Returns the direction, in the hologram's space, in which the connection faces that an end has snapped to; nothing for a free end. */
	TOptional<FVector> GetSnappedDirection( int32 end ) const;

	/** The normal of the ground under the start, in the hologram's space. */
	FVector mStartSurfaceNormal = FVector::UpVector;

	/** The end that is being placed: 0 for the start, then 1. */
	int32 mPlacementStep = 0;

	/** The hologram's own connections at the start and at the end. They are null if the build class is no road. */
	UPROPERTY()
	TObjectPtr<UKRRoadConnectionComponent> mConnectionComponents[ 2 ];

	UPROPERTY()
	TObjectPtr<UKRRoadConnectionComponent> mSnappedConnectionComponents[ 2 ];

	/** The spline of the build class, which names the mesh of the road. */
	UPROPERTY()
	TObjectPtr<UKRSplineComponent> mRoadTemplate;

	UPROPERTY()
	TArray<TObjectPtr<USplineMeshComponent>> mSplineMeshes;
};
