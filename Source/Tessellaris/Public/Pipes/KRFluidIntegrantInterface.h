#pragma once

#include "Pipes/KRFluidBox.h"
#include "UObject/Interface.h"
#include "KRFluidIntegrantInterface.generated.h"

class UKRPipeConnectionComponent;

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRFluidIntegrantInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by everything that holds fluid in a pipe network: pipelines, junctions, pumps, tanks and the fluid ports of machines. */
class TESSELLARIS_API IKRFluidIntegrantInterface
{
	GENERATED_BODY()

public:
	/** Returns the integrant's one fluid box. It is never null and never moves. */
	virtual FFluidBox* GetFluidBox() = 0;

	/** Returns the fluid connections in a fixed order. There is at least one once the integrant has begun play. */
	virtual TArray<UKRPipeConnectionComponent*> GetPipeConnections() = 0;

	/** Called on the game thread when a connection of the integrant has received a fluid type, also on clients. */
	virtual void OnFluidDescriptorSet() {}

	/** Returns the network id that the first connection carries, or -1. */
	int32 GetIntegrantNetworkID();

	/** Returns whether exactly one connection is linked, which makes the integrant an open end of its network. */
	bool IsOpenEndOfNetwork();
};
