#pragma once

#include "GameFramework/Actor.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRRiver.generated.h"

class ACharacter;
class UBoxComponent;
class UMaterialInstanceDynamic;
class UMaterialInterface;
class UMaterialParameterCollection;
class USplineComponent;
class USplineMeshComponent;
class UStaticMesh;

/**
 * Flowing water along a spline, which carries swimmers downstream. The water that they swim in is a volume of its own.
 *
 * The Y scale of a spline point is the river's width there, and its Z scale is the strength of the current, from 1 to 100. The river does not
 * replicate: every machine builds it and pushes its characters. It ticks only while a character is in it.
 */
UCLASS()
class TESSELLARIS_API AKRRiver : public AActor, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRRiver();

	void OnConstruction( const FTransform& transform ) override;
	void PostInitializeComponents() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;

	/** Sets mScalarParameters and mVectorParameters on a material. */
	UFUNCTION( BlueprintCallable, Category = "River" )
	void SetupMaterialValues( UMaterialInstanceDynamic* material );

protected:
	/** Raises the Z scale of every spline point to at least 1. */
	void FixupSplinePoints();
	/** Replaces all spline meshes of the actor with one for each segment. */
	void ConstructMesh();
	/** Replaces all boxes of the actor with a row that hangs below the spline. */
	void ConstructVolumes();

	/** Pushes a character downstream and towards the centre line. */
	void HandlePush( float deltaSeconds, ACharacter* character );

	UFUNCTION()
	void OnBoxBeginOverlap( UPrimitiveComponent* overlappedComp, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex, bool fromSweep,
		const FHitResult& sweepResult );

	UPROPERTY()
	TArray<TObjectPtr<UBoxComponent>> mOverlappingShapes;

	UPROPERTY( EditAnywhere, Category = "River" )
	TArray<TObjectPtr<USplineMeshComponent>> mSplineMeshComponents;

	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "River" )
	TObjectPtr<USplineComponent> mSplineComponent;

	/** The mesh that is bent along each segment. Without it, nothing is built. */
	UPROPERTY( EditAnywhere, Category = "River" )
	TObjectPtr<UStaticMesh> mSplineMesh;

	/** For content; the native class does not read it. */
	UPROPERTY( EditAnywhere, Category = "River" )
	float mSegmentLengthMultiplier = 1.f;

	/** The greatest length of the spline that one box covers. With 0 or less, no boxes are built. */
	UPROPERTY( EditAnywhere, Category = "River" )
	float mVolumePrecision = 1000.f;

	/** For content; the native class does not read it. */
	UPROPERTY( EditAnywhere, Category = "River" )
	float mVolumeHeightOffset = 0.f;

	/** The strength of the push. */
	UPROPERTY( EditAnywhere, Category = "River" )
	float mDefaultFlowRate = 0.f;

	UPROPERTY( EditAnywhere, Category = "River" )
	TObjectPtr<UMaterialInterface> mBaseMaterial;

	UPROPERTY( EditAnywhere, Category = "River" )
	TMap<FString, float> mScalarParameters;

	UPROPERTY( EditAnywhere, Category = "River" )
	TMap<FString, FLinearColor> mVectorParameters;

	// These three are for content; the native class does not read them.

	UPROPERTY( EditAnywhere, Category = "River" )
	FVector2D BuoyancyScale = FVector2D::ZeroVector;

	UPROPERTY( EditAnywhere, Category = "River" )
	float BuoyancyMaxIntensity = 0.f;

	UPROPERTY( EditAnywhere, Category = "River" )
	TObjectPtr<UMaterialParameterCollection> mDataCollection;

	// Whether the material fades the first segment in and the last one out, and whether it does so from the side.

	UPROPERTY( EditAnywhere, Category = "River" )
	bool bFadeIn = false;

	UPROPERTY( EditAnywhere, Category = "River" )
	bool bSideFadeIn = false;

	UPROPERTY( EditAnywhere, Category = "River" )
	bool bFadeOut = false;

	UPROPERTY( EditAnywhere, Category = "River" )
	bool bSideFadeOut = false;

private:
	void ConstructRiver();
	void AddSegmentMesh( int32 segment, int32 numSegments );
	void AddVolume( float distance, float length );
};
