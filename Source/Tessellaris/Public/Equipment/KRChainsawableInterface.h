#pragma once

#include "Inventory/InventoryStack.h"
#include "UObject/Interface.h"
#include "KRChainsawableInterface.generated.h"

class UStaticMeshComponent;

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRChainsawableInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by actors that a chainsaw can cut. */
class TESSELLARIS_API IKRChainsawableInterface
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Chainsaw" )
	bool IsChainsawable() const;

	/** Returns the component whose mesh is outlined. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Chainsaw" )
	UStaticMeshComponent* GetMeshComponent() const;

	/** Returns what a player gets for the actor. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Chainsaw" )
	FInventoryStack GetActorChainsawReturn() const;
};
