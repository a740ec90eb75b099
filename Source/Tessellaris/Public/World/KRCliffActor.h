#pragma once

#include "GameFramework/Actor.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRCliffActor.generated.h"

class UFoliageType;
class UGrassInstancedStaticMeshComponent;
class UStaticMesh;
class UStaticMeshComponent;

/**
 * A rock that grows grass on the triangles of its mesh while a player is near. The same cliff grows the same grass on every machine, and nothing of it
 * is saved or replicated. A dedicated server grows none.
 *
 * The grass is prepared in the background. AKRCliffActorManager hands it over to the components.
 */
UCLASS()
class TESSELLARIS_API AKRCliffActor : public AActor, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRCliffActor();

	void OnConstruction( const FTransform& transform ) override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	float GetSignificanceRange() override;

	/** Returns whether the actor has components for its grass, which may still be empty. */
	bool HasGeneratedFoliage() const { return mHasGeneratedFoliage; }

protected:
	UPROPERTY( VisibleAnywhere, Category = "Cliff" )
	TObjectPtr<UStaticMeshComponent> mMeshComponent;

	/** The grass of each foliage type, by the index of the type; null for a type that is not made of static meshes. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UGrassInstancedStaticMeshComponent>> mGeneratedMeshComponent;

	/** The mesh of the cliff. It must allow the processor to read its triangles. */
	UPROPERTY( EditAnywhere, Category = "Cliff" )
	TObjectPtr<UStaticMesh> mStaticMesh;

	UPROPERTY( EditAnywhere, Category = "Cliff" )
	TArray<TObjectPtr<UFoliageType>> mFoliageTypes;

	/** The factor on the density of each foliage type; 1 for a type that is missing. */
	UPROPERTY( EditAnywhere, Category = "Cliff" )
	TMap<TObjectPtr<UFoliageType>, float> mFoliageTypesDensityMultiplier;

	UPROPERTY( EditAnywhere, Category = "Cliff" )
	float mSignificanceRangeMultiplier = 1.25f;

private:
	/** Returns whether the cliff has triangles that can be read. */
	bool CanReadMesh() const;
	/** Creates the empty component for a foliage type; null if the type is not made of static meshes. */
	UGrassInstancedStaticMeshComponent* CreateGrassComponent( const UFoliageType* foliageType );
	void StartGrowing( const UFoliageType& foliageType, UGrassInstancedStaticMeshComponent& grass );

	bool mHasGeneratedFoliage = false;
};
