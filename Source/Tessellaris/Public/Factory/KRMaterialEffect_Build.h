#pragma once

#include "Factory/KRMaterialEffectComponent.h"
#include "Inventory/ItemAmount.h"
#include "KRMaterialEffect_Build.generated.h"

class UStaticMesh;
class UStaticMeshComponent;

/** The material effect with which a thing is built or dismantled. Its creator fills it in and then registers it. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRMaterialEffect_Build : public UKRMaterialEffectComponent
{
	GENERATED_BODY()

public:
	/** Creates and registers a component without collision that shows a mesh at a world transform, for an effect to play on. */
	static UStaticMeshComponent* CreateMeshCopy( AActor& owner, UStaticMesh* mesh, const FTransform& transform );

	/** These are ignored once the component is registered. */
	void SetInstigator( AActor* instigator );
	void SetCost( const TArray<FItemAmount>& cost );
	void SetSpeed( float speed );

	/** Returns who builds or dismantles the thing, or null. */
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	AActor* GetInstigator() const { return mInstigator; }
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	TArray<FItemAmount> GetCost() const { return mCost; }
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	float GetSpeed() const { return mSpeed; }
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	FTransform GetTransform() const { return mTransform; }
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	bool IsUsingInstanceData() const { return mIsUsingInstanceData; }

private:
	UPROPERTY( Transient )
	TObjectPtr<AActor> mInstigator;

	UPROPERTY( Transient )
	TArray<FItemAmount> mCost;

	float mSpeed = 0.f;

public:
	/** Whether the effect plays for a lightweight. Its creator has then set the meshes, and its owner is no building. */
	bool mIsUsingInstanceData = false;

	/** The world transform of the thing that the effect plays on. */
	FTransform mTransform;
};
