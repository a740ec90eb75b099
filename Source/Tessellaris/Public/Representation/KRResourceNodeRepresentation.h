#pragma once

#include "Representation/KRActorRepresentation.h"
#include "KRResourceNodeRepresentation.generated.h"

class AKRResourceNodeBase;

/** The representation of a revealed resource node, or of a cluster of nodes that the resource scanner has found. Each machine makes its own. */
UCLASS()
class TESSELLARIS_API UKRResourceNodeRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	UKRResourceNodeRepresentation();

	/** Binds the representation to the actor if that is a resource node. The representation has no real actor and no life span. */
	void SetupActorRepresentation( AActor* realActor, bool isLocal, float lifeSpan = 0.f ) override;
	/** Makes this a local representation of the node, at the node's place and with the compass texture of its resource. */
	void SetupResourceNodeRepresentation( AKRResourceNodeBase* resourceNode );

	/** Returns null for a cluster. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	AKRResourceNodeBase* GetResourceNode() const { return mResourceNode; }
	void SetResourceNode( AKRResourceNodeBase* resourceNode ) { mResourceNode = resourceNode; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	bool IsCluster() const { return mIsCluster; }
	void SetIsCluster( bool isCluster ) { mIsCluster = isCluster; }
	/** Returns whether the node is occupied. A fracking core is when all of its satellites are. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	bool IsOccupied() const;
	/** Sets what IsOccupied answers for a representation without a node. */
	void SetIsOccupied( bool isOccupied ) { mIsOccupied = isOccupied; }

	UMaterialInterface* GetRepresentationCompassMaterial() const override;
	void UpdateRepresentationCompassMaterial( UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController ) const override;
	float GetCompassHeightAlignment() const override { return -0.7f; }
	bool NeedsDynamicCompassRepresentationScale() const override { return true; }
	float CalculateCompassRepresentationScale( APlayerController* ownerPlayerController, float distanceToPlayer ) const override;
	bool NeedsDynamicCompassRepresentationText() const override { return true; }
	bool IsImportantCompassRepresentation() const override { return true; }
	FText GetDynamicCompassRepresentationText( APlayerController* ownerPlayerController, float distanceToPlayer ) const override;
	bool GetShouldShowOnMap() const override { return Super::GetShouldShowOnMap() && !mIsCluster; }
	UMaterialInterface* GetRepresentationCompassEffectMaterial() const override;
	FVector2f GetRepresentationCompassEffectSize() const override;
	bool UpdateRepresentationCompassEffectMaterial(
		UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController, float distanceToPlayer, float totalTime ) override;

private:
	UPROPERTY()
	TObjectPtr<AKRResourceNodeBase> mResourceNode;

	bool mIsCluster = false;
	bool mIsOccupied = false;
};
