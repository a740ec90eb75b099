#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Templates/SubclassOf.h"
#include "DepositEvents.generated.h"

class AKRResourceDeposit;
class UKRResourceDescriptor;

/** The bodies of the events that the boulder answers. */
UCLASS()
class SAMPLECONTENT_API UDepositEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Takes a boulder that is mined out from sight and out of the way. The actor stays, so that the save remembers it as empty. */
	UFUNCTION()
	static void Crumble( AKRResourceDeposit* deposit, TSubclassOf<UKRResourceDescriptor> descriptor );
};
