#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildablePassthrough.generated.h"

class UKRConnectionComponent;

/** A hole through a floor. */
// TODO(Buildables): the tube, its collision, its clearance and its cost.
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePassthroughBase : public AKRBuildable
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

protected:
	/** The thickness of the building that the hole goes through. */
	UPROPERTY( EditDefaultsOnly, SaveGame, Replicated, Category = "Passthrough" )
	float mSnappedBuildingThickness = 0.f;
};

/** A floor hole into whose top and bottom a lift or a pipe is snapped. */
// TODO(Buildables): the free direction, and highlighting and dismantling what is snapped into it.
UCLASS()
class TESSELLARIS_API AKRBuildablePassthrough : public AKRBuildablePassthroughBase
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UKRConnectionComponent* GetBottomSnappedConnection() const { return mBottomSnappedConnection; }
	UKRConnectionComponent* GetTopSnappedConnection() const { return mTopSnappedConnection; }
	void SetBottomSnappedConnection( UKRConnectionComponent* connection );
	void SetTopSnappedConnection( UKRConnectionComponent* connection );

	/** Frees the side into which the building is snapped. */
	void OnAttachedBuildableDismantled( AKRBuildable* buildable );

private:
	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<UKRConnectionComponent> mBottomSnappedConnection;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<UKRConnectionComponent> mTopSnappedConnection;
};
