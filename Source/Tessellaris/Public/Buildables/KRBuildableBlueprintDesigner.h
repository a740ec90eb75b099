#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableBlueprintDesigner.generated.h"

class UBoxComponent;

/** A platform on which players build the contents of a blueprint. Buildings inside it do not run. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableBlueprintDesigner : public AKRBuildable
{
	GENERATED_BODY()

public:
	/** The edge of one cell of the design volume. */
	static constexpr double CellSize = 800.0;

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// TODO(Blueprints): these three functions must schedule the recalculation of the cost.
	void OnBuildableConstructedInsideDesigner( AKRBuildable* buildable ) { mBuildables.AddUnique( buildable ); }
	void OnBuildableChangedInsideDesigner( AKRBuildable* buildable ) {}
	void OnBuildableDismantledInsideDesigner( AKRBuildable* buildable ) { mBuildables.Remove( buildable ); }

	const TArray<TObjectPtr<AKRBuildable>>& GetBuildablesInBlueprintDesigner() const { return mBuildables; }

	/** Returns the box on whose top the buildings stand, or null. */
	UBoxComponent* GetCollisionComponent() const { return mCollisionComponent; }

	/** Returns how far the top of that box lies above the designer's origin; 0 without a box. */
	double GetFloorHeight() const;

	/** Returns the size of the design volume, in cells. The volume stands on the designer's origin, and is centred on it. */
	const FIntVector& GetBlueprintDimensions() const { return mDimensions; }

	/** Returns whether a location lies in the design volume, or within ten centimetres of it. */
	bool IsLocationInsideDesigner( const FVector& location ) const;

	// TODO(Blueprints): the perimeter of the design volume.
	bool IsTransformOnPerimeterOfDesigner( const FTransform& transform ) const { return false; }

private:
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	FIntVector mDimensions = FIntVector( 8, 8, 8 );

	// TODO(Blueprints): creating the box.
	UPROPERTY()
	TObjectPtr<UBoxComponent> mCollisionComponent;

	// TODO(Blueprints): the saved mStorage stands before mBuildables, and the saved mCurrentRecordData behind it.

	/** The buildings inside the designer, in the order in which they were built. */
	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<AKRBuildable>> mBuildables;
};
