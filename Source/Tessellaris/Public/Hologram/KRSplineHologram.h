#pragma once

#include "Components/SplineComponent.h"
#include "Containers/StaticArray.h"
#include "Hologram/KRBuildableHologram.h"
#include "KRSplineHologram.generated.h"

class USplineMeshComponent;
class UStaticMesh;

/** The steps in which a spline is placed. Each kind of hologram passes through those that it needs. */
UENUM( BlueprintType )
enum class ESplineHologramBuildStep : uint8
{
	SHBS_FindStart,
	SHBS_AdjustStartingPole,
	SHBS_PlacePoleOrSnapEnding,
	SHBS_AdjustPole,
};

/**
 * The base of the holograms whose building follows a spline.
 *
 * A subclass routes into mSplineData and calls UpdateSplineComponent. Where the points arrive by replication or in a construct message,
 * OnRep_SplineData does that.
 *
 * Where an end is not snapped to anything, it can rest on a pole. That is a child hologram, such as a conveyor pole, a pipeline support or an attachment for
 * walls. A subclass with such children returns them from GetPoles, and ends every way of placing an end with UseOnlyPole.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRSplineHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	/** The end that the player places first, and the other. */
	static constexpr int32 StartEnd = 0;
	static constexpr int32 FarEnd = 1;

	AKRSplineHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	/** Never takes over the transform, because a spline starts where the player first clicks. */
	void ReplaceHologram( AKRHologram* hologram, bool snapTransform ) override { Super::ReplaceHologram( hologram, false ); }
	bool CanNudgeHologram() const override { return false; }
	/** Also accepts what a pole of the active end accepts. */
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	/** A refused spline may still go on to adjust the pole of its far end, which can make it valid. */
	bool CanTakeNextBuildStep() const override;
	/** Returns the usable pole of the active end, or else the hologram itself. */
	AKRHologram* GetNudgeHologramTarget() override;

	/** Returns whether the start of the spline, or with lastConnection its end, is snapped to a connection. */
	virtual bool IsConnectionSnapped( bool lastConnection ) const { return false; }

	/** Returns the placement to its first step. */
	virtual void ResetBuildSteps() { mBuildStep = ESplineHologramBuildStep::SHBS_FindStart; }
	ESplineHologramBuildStep GetCurrentBuildStep() const { return mBuildStep; }

	/** Copies the last point of the spline. Without points, out_data is left as it is. */
	void GetLastSplineData( FSplinePointData& out_data ) const;

	/**
	 * Covers a spline, up to maxLength, with a whole number of bent meshes of about meshLength. The components are reused: only the difference in number
	 * is destroyed, or created and handed to setUpNewMesh.
	 */
	static void FitSplineMeshes( USplineComponent& spline, TArray<TObjectPtr<USplineMeshComponent>>& meshes, UStaticMesh* mesh, float meshLength,
		float maxLength, TFunctionRef<void( USplineMeshComponent& )> setUpNewMesh );

protected:
	// AKRHologram
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override { return false; }
	bool HasShapeOf( AActor& building ) const override;
	/** Refuses a spline with fewer than two points or without a finite length. A length of 0 is legal, and how long is too long is up to the subclass. */
	bool AreConstructMessageValuesValid() const override;
	/** Replaces a refused spline by that of a fresh hologram, so that it never replicates. */
	void LimitConstructMessageValues() override;

	/** Shows the current mSplineData. It also runs once in BeginPlay. Subclasses extend it to rebuild their meshes. */
	UFUNCTION()
	virtual void OnRep_SplineData();

	/** Makes the spline component equal to mSplineData, and then calls UpdateClearanceData. */
	virtual void UpdateSplineComponent();

	/** Lets a subclass rebuild its clearance boxes along the spline component. */
	virtual void UpdateClearanceData() {}

	/** Places two connections of the hologram at the first and the last point of the spline, facing away from it. Does nothing if either is null. */
	void PlaceConnectionsAtSplineEnds( USceneComponent* start, USceneComponent* end ) const;

	/** Fits the meshes to the hologram's spline, and gives them its looks. */
	void UpdateSplineMeshes( TArray<TObjectPtr<USplineMeshComponent>>& meshes, UStaticMesh* mesh, float meshLength, float maxLength,
		TFunctionRef<void( USplineMeshComponent& )> setUpNewMesh );

	/**
	 * Replaces a spline that is many times longer than maxLength by a straight one that is still too long, because the work of following
	 * a spline grows with its length. Call it from LimitConstructMessageValues.
	 */
	void LimitHugeSpline( float maxLength );

	/** Gives the hologram the spline of a fresh one. */
	void ResetSplineData();

	// --- The poles ---

	/** The poles of one end: those on the ground, on a wall and under a ceiling. Any may be null. */
	using FEndPoles = TStaticArray<AKRBuildableHologram*, 3>;

	virtual FEndPoles GetPoles( int32 end ) const { return FEndPoles( nullptr ); }

	/** Returns the end that the present step places or adjusts. */
	int32 GetActiveEnd() const { return mBuildStep >= ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding ? FarEnd : StartEnd; }
	/** Returns the end whose connection guidelines start from in the present step. */
	int32 GetEndForGuidelines() const;
	/** Returns whether the present step adjusts a ground pole whose foot is fixed. */
	bool IsAdjustingPole() const;

	/** Returns whether a pole is alive and enabled. */
	static bool IsUsable( const AKRHologram* pole ) { return IsValid( pole ) && !pole->IsDisabled(); }
	AKRBuildableHologram* FindUsablePole( int32 end ) const;
	/**
	 * Enables one pole of the end, or none, and disables the others. The pole that stays in use is never hidden in between, because the build gun would then
	 * destroy and create the markers around it in every frame.
	 */
	void UseOnlyPole( int32 end, const AKRHologram* pole );
	/** Uses this pole of the end, which may be null, if it snaps to the hit. */
	bool TrySnapPole( int32 end, AKRHologram* pole, const FHitResult& hitResult );
	void PassSnappingOptionsTo( AKRHologram& pole ) const;
	/** Calls a function for the poles that the present step places: all of the active end, or only the one on the ground while that is adjusted. */
	void ForEachPoleBeingPlaced( TFunctionRef<void( AKRHologram& )> function ) const;
	/** Lets the poles go on where those of the hologram that is being replaced have been. */
	void ReplacePolesOf( const AKRSplineHologram& old );

	// --- The spline ---

	/** Measures the spline. It has no points until the first UpdateSplineComponent. */
	UPROPERTY( EditAnywhere, Category = "Spline" )
	TObjectPtr<USplineComponent> mSplineComponent;

	/** The points of the spline, in the hologram's space. A fresh hologram has two at its origin. */
	UPROPERTY( ReplicatedUsing = OnRep_SplineData, CustomSerialization )
	TArray<FSplinePointData> mSplineData;

	UPROPERTY( Replicated )
	ESplineHologramBuildStep mBuildStep = ESplineHologramBuildStep::SHBS_FindStart;
};
