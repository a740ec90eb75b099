#pragma once

#include "Resources/KRItemDescriptor.h"
#include "UObject/Interface.h"
#include "KRRecipeProducerInterface.generated.h"

UINTERFACE( Blueprintable )
class TESSELLARIS_API UKRRecipeProducerInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by the buildings, equipment and components that can run a recipe. */
class TESSELLARIS_API IKRRecipeProducerInterface
{
	GENERATED_BODY()

public:
	/** Returns the item descriptor that stands for this producer in menus, or null if there is none. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Recipe" )
	TSubclassOf<UKRItemDescriptor> GetRecipeProducerItemDescriptor( UObject* worldContext ) const;
};
