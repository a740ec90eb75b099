#pragma once

#include "KRRemoteCallObject.h"
#include "KRSignificantNetworkRCO.generated.h"

class AKRBuildable;

/**
 * Tells the server which buildings are near a client's player, so that their ladders and trigger boxes exist there too.
 * The server acts for the controller that owns this object, whichever controller a call names.
 */
UCLASS()
class TESSELLARIS_API UKRSignificantNetworkRCO : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	UFUNCTION( Server, Reliable )
	void Server_RequestDecoratorSignificantComponents( AKRBuildable* buildable, AKRPlayerController* controller );

	UFUNCTION( Server, Reliable )
	void Server_RemoveDecoratorSignificantComponents( AKRBuildable* buildable, AKRPlayerController* controller );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRSignificantNetworkRemoteCallObject = false;
};
