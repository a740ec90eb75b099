#pragma once

#include "Factory/KRNetConstructionID.h"
#include "GameFramework/Actor.h"
#include "Hologram/KRConstructDisqualifier.h"
#include "KRHologram.generated.h"

class AKRBuildableBlueprintDesigner;
class UKRRecipe;

/** The preview that shows where something will stand once it is built. */
UCLASS( Abstract )
class TESSELLARIS_API AKRHologram : public AActor
{
	GENERATED_BODY()

public:
	/** Spawns the hologram of the thing that a recipe builds; null if it has none. */
	static AKRHologram* SpawnHologramFromRecipe(
		TSubclassOf<UKRRecipe> inRecipe, AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator = nullptr );
	TSubclassOf<UKRRecipe> GetRecipe() const { return mRecipe; }

	/** Returns whether a client shows a copy of the hologram until the server has built it. */
	virtual bool CanSpawnPendingConstructionHologram() const { return true; }
	/** Turns this hologram into such a copy. It is removed after a minute if the server never answers. */
	virtual void SetupPendingConstructionHologram( AKRHologram* from );
	void SetConstructionID( FNetConstructionID id ) { mConstructionID = id; }
	/** Returns the class of the actor that the hologram builds. */
	TSubclassOf<AActor> GetBuildClass() const { return mBuildClass; }

	/** Returns the blueprint designer in which the hologram stands, or null in the open world. */
	AKRBuildableBlueprintDesigner* GetBlueprintDesigner() const { return mBlueprintDesigner; }
	void SetInsideBlueprintDesigner( AKRBuildableBlueprintDesigner* designer ) { mBlueprintDesigner = designer; }

	/** Records a reason why the hologram cannot be built, unless it is recorded already. */
	void AddConstructDisqualifier( TSubclassOf<UKRConstructDisqualifier> disqualifier ) { mConstructDisqualifiers.AddUnique( disqualifier ); }
	const TArray<TSubclassOf<UKRConstructDisqualifier>>& GetConstructDisqualifiers() const { return mConstructDisqualifiers; }

protected:
	UPROPERTY()
	TArray<TSubclassOf<UKRConstructDisqualifier>> mConstructDisqualifiers;

	void OnPendingConstructionTimedOut();

	UPROPERTY()
	TSubclassOf<UKRRecipe> mRecipe;

	FNetConstructionID mConstructionID;
	// TODO(Hologram): setting it from the recipe.
	UPROPERTY()
	TSubclassOf<AActor> mBuildClass;

	UPROPERTY()
	TObjectPtr<AKRBuildableBlueprintDesigner> mBlueprintDesigner;
};
