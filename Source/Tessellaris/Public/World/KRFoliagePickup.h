#pragma once

#include "GameFramework/Actor.h"
#include "KRFoliagePickup.generated.h"

class AKRCharacterPlayer;
class UHierarchicalInstancedStaticMeshComponent;

/** Stands in for the plant that a player looks at, so that the plant can be used. Each player character has one. */
// TODO(World): the useable interface, and picking the plant up.
UCLASS()
class TESSELLARIS_API AKRFoliagePickup : public AActor
{
	GENERATED_BODY()

public:
	AKRFoliagePickup();

	/** Points the proxy at the foliage instance that its character looks at. */
	void SetPickupData( UHierarchicalInstancedStaticMeshComponent* component, int32 instanceIndex, AKRCharacterPlayer* byCharacter );
	UHierarchicalInstancedStaticMeshComponent* GetFoliageComponent() const { return mFoliageComponent; }
	int32 GetInstanceIndex() const { return mInstanceIndex; }

private:
	UPROPERTY( Transient )
	TObjectPtr<UHierarchicalInstancedStaticMeshComponent> mFoliageComponent;

	int32 mInstanceIndex = INDEX_NONE;
};
