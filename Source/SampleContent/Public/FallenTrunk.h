/*
 * Answers the chainsaw interface from two fields: the trunk can always be cut, and its mesh and
 * yield are handed out as they stand.
 */
#pragma once

#include "Equipment/KRChainsawableInterface.h"
#include "GameFramework/Actor.h"
#include "Inventory/ItemAmount.h"
#include "FallenTrunk.generated.h"

/** A trunk on the ground, which a chainsaw cuts into items. */
UCLASS( Abstract )
class SAMPLECONTENT_API AFallenTrunk : public AActor, public IKRChainsawableInterface
{
	GENERATED_BODY()

public:
	AFallenTrunk();

	bool IsChainsawable_Implementation() const override { return true; }
	UStaticMeshComponent* GetMeshComponent_Implementation() const override { return mMesh; }
	/* A yield of 20 becomes one stack of 20; nothing here splits it by stack size. */
	FInventoryStack GetActorChainsawReturn_Implementation() const override { return FInventoryStack( mYield.Amount, mYield.ItemClass ); }

private:
	UPROPERTY( VisibleAnywhere, Category = "Trunk" )
	TObjectPtr<UStaticMeshComponent> mMesh;

	/* Set per class, not per placed trunk. */
	UPROPERTY( EditDefaultsOnly, Category = "Trunk" )
	FItemAmount mYield;
};
