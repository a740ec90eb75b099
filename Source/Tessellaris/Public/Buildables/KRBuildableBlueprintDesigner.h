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
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// TODO(Blueprints): these three functions must schedule the recalculation of the cost.
	void OnBuildableConstructedInsideDesigner( AKRBuildable* buildable ) { mBuildables.AddUnique( buildable ); }
	void OnBuildableChangedInsideDesigner( AKRBuildable* buildable ) {}
	void OnBuildableDismantledInsideDesigner( AKRBuildable* buildable ) { mBuildables.Remove( buildable ); }

	const TArray<TObjectPtr<AKRBuildable>>& GetBuildablesInBlueprintDesigner() const { return mBuildables; }

	/** Returns the box on whose top the buildings stand, or null. */
	UBoxComponent* GetCollisionComponent() const { return mCollisionComponent; }

	// TODO(Blueprints): the designer's volume. Until it has one, it has no perimeter either.
	bool IsTransformOnPerimeterOfDesigner( const FTransform& transform ) const { return false; }

private:
	// TODO(Blueprints): creating the box.
	UPROPERTY()
	TObjectPtr<UBoxComponent> mCollisionComponent;

	// TODO(Blueprints): the saved mStorage stands before mBuildables, and the saved mCurrentRecordData behind it.

	/** The buildings inside the designer, in the order in which they were built. */
	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<AKRBuildable>> mBuildables;
};
