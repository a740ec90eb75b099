#pragma once

#include "KRRemoteCallObject.h"
#include "KRRailroadRemoteCallObject.generated.h"

class AKRTrain;

/** Carries a player's request to put a derailed train back on its track. */
UCLASS()
class TESSELLARIS_API UKRRailroadRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UFUNCTION( Server, Reliable, WithValidation )
	void Server_RerailTrain( AKRTrain* train );

private:
	/** An object needs a replicated property to take part in replication at all. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRRailroadRemoteCallObject = false;
};
