#pragma once

#include "UObject/Interface.h"
#include "KRChainsawableInterface.generated.h"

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
	// TODO(Equipment): the mesh to outline, and the items that the player gets.
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Chainsaw" )
	bool IsChainsawable() const;
};
