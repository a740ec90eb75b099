#pragma once

#include "GameFramework/Actor.h"
#include "Inventory/InventoryStack.h"
#include "QAPickableItem.generated.h"

/** A helper for test levels: when play begins, it drops its stack where it stands. */
UCLASS()
class TESSELLARIS_API AQAPickableItem : public AActor
{
	GENERATED_BODY()

public:
	AQAPickableItem();

	void BeginPlay() override;

	UPROPERTY( EditAnywhere, Category = "Item" )
	FInventoryStack Stack;
};
