#pragma once

#include "Factory/KRLightweightBuildableTypes.h"
#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "KRBlueprintProxy.generated.h"

class AKRBuildable;

/** Groups the buildings that one placement of a blueprint created. It destroys itself when the last of them is gone. */
UCLASS()
class TESSELLARIS_API AKRBlueprintProxy : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRBlueprintProxy();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	void RegisterBuildable( AKRBuildable* buildable ) { mBuildables.AddUnique( buildable ); }
	void UnregisterBuildable( AKRBuildable* buildable );
	const TArray<TObjectPtr<AKRBuildable>>& GetBuildables() const { return mBuildables; }

	void RegisterLightweightInstance( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	void UnregisterLightweightInstance( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	bool HasAnyLightweightInstances() const;
	const TArray<FBuildableClassLightweightIndices>& GetLightweightClassAndIndices() const { return mLightweightClassAndIndices; }

	// TODO(Blueprints): the bounding box, the descriptor and dismantling as a unit.

private:
	FBuildableClassLightweightIndices& FindOrAddLightweightIndiceEntry( TSubclassOf<AKRBuildable> buildableClass );
	void OnMemberRemoved();

	UFUNCTION()
	void OnRep_LightweightIndices();

	UPROPERTY( SaveGame, Replicated )
	FText mBlueprintName;

	/** The bounds of the blueprint, relative to the proxy. */
	UPROPERTY( SaveGame, Replicated )
	FBox mLocalBounds = FBox( ForceInit );

	/** Not saved: the buildings register again when they begin play. */
	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRBuildable>> mBuildables;

	/** Not saved either: the indices change at a load, and the lightweight subsystem registers the records again. */
	UPROPERTY( ReplicatedUsing=OnRep_LightweightIndices )
	TArray<FBuildableClassLightweightIndices> mLightweightClassAndIndices;
};
