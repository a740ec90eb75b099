#pragma once

#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "KRPipeConnectionFactory.generated.h"

/**
 * The fluid input or output of a machine: a connector with a fluid box of its own.
 *
 * It never registers by itself. It joins the network of the pipe that it is linked to when that network is next rebuilt.
 */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRPipeConnectionFactory : public UKRPipeConnectionComponent, public IKRFluidIntegrantInterface
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	FFluidBox* GetFluidBox() override { return &mFluidBox; }
	TArray<UKRPipeConnectionComponent*> GetPipeConnections() override { return { this }; }

	/** Leaves the network and loses the port's fluid, because the partner is cutting the link. Does nothing on a client. */
	virtual void OnDisconnectedFrom();

protected:
	UPROPERTY( SaveGame )
	FFluidBox mFluidBox;

	/** The capacity of the port, in cubic metres. It is raised to FFluidBox::MinVolume. */
	UPROPERTY( EditDefaultsOnly, Category = "Connection" )
	float mFluidBoxVolume = FFluidBox::MinVolume;

	/** Whether an output pushes its fluid with the head that the factory settings give to all machines. */
	UPROPERTY( EditDefaultsOnly, Category = "Connection" )
	bool mApplyAdditionalPressure = true;

private:
	void LeaveNetwork();
};
