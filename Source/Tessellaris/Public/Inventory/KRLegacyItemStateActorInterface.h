#pragma once

#include "KRDynamicStruct.h"
#include "Templates/SubclassOf.h"
#include "UObject/Interface.h"
#include "KRLegacyItemStateActorInterface.generated.h"

class UKRItemDescriptor;

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRLegacyItemStateActorInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by the actors that held the state of an item in old saves. */
class TESSELLARIS_API IKRLegacyItemStateActorInterface
{
	GENERATED_BODY()

public:
	/** Returns the actor's state as the struct that items now hold themselves. */
	virtual FKRDynamicStruct ConvertToItemState( TSubclassOf<UKRItemDescriptor> itemClass ) const = 0;
};
