#pragma once

#include "KRRemoteCallObject.h"
#include "Progression/KRSchematic.h"
#include "ProgressionCalls.generated.h"

class AKRBuildableResourceSink;
class AKRBuildableResourceSinkShop;

/** The requests with which a player makes progress. Each acts for the owning player only, and is ignored if the menus would not offer it. */
UCLASS()
class SAMPLECONTENT_API UProgressionCalls : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/** Makes an available milestone or upgrade of the HUB the active schematic. */
	UFUNCTION( Server, Reliable )
	void Server_ChooseMilestone( TSubclassOf<UKRSchematic> milestone );
	/** Pays what the player carries of the amount, as far as the active milestone still needs it. */
	UFUNCTION( Server, Reliable )
	void Server_PayMilestone( FItemAmount amount );
	/** Launches the active milestone, if it is paid off and the ship is at the trading post. */
	UFUNCTION( Server, Reliable )
	void Server_LaunchMilestone();

	UFUNCTION( Server, Reliable )
	void Server_PrintCoupons( AKRBuildableResourceSink* sink, int32 numCoupons );
	/** Buys available shop entries with the coupons that the player carries. */
	UFUNCTION( Server, Reliable )
	void Server_Buy( AKRBuildableResourceSinkShop* shop, const TArray<TSubclassOf<UKRSchematic>>& schematics );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

private:
	static constexpr int32 MaxEntriesPerPurchase = 100;

	bool IsOffered( TSubclassOf<UKRSchematic> schematic ) const;
	/** Returns the active schematic if it is still offered, or null. */
	TSubclassOf<UKRSchematic> GetActiveMilestone() const;

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UProgressionCalls = false;
};
