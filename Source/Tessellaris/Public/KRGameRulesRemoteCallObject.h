#pragma once

#include "KRRemoteCallObject.h"
#include "KRGameRulesRemoteCallObject.generated.h"

/** Carries a client's changes of the game rules to the server. Each call runs the setter of the same name in AKRGameRulesSubsystem; any player may make it. */
UCLASS()
class TESSELLARIS_API UKRGameRulesRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/** Returns the object of the world's first player controller, or null. On a client, that is the local player's. */
	static UKRGameRulesRemoteCallObject* Get( UWorld* world );

	UFUNCTION( Server, Reliable )
	void Server_SetNoUnlockCost( bool enabled );

	UFUNCTION( Server, Reliable )
	void Server_SetNoPower( bool enabled );

	UFUNCTION( Server, Reliable )
	void Server_UnlockAllMileStoneSchematics();

	UFUNCTION( Server, Reliable )
	void Server_UnlockAllResearchSchematics();

	UFUNCTION( Server, Reliable )
	void Server_UnlockAllResourceSinkSchematics();

	UFUNCTION( Server, Reliable )
	void Server_UnlockInstantAltRecipes( bool enabled );

	UFUNCTION( Server, Reliable )
	void Server_SetGamePhase( int32 gamePhase );

	UFUNCTION( Server, Reliable )
	void Server_SetArachnidCreaturesDisabled( bool disabled );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRGameRulesRemoteCallObject = false;
};
