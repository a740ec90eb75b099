#pragma once

#include "KRRemoteCallObject.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "TransportCalls.generated.h"

class AKRBuildablePortalBase;
class AKRDroneStationInfo;
class AKRTrain;

/**
 * The requests that the windows of vehicles, stations, ports and portals send to the server.
 *
 * Each acts for the owning player's living character only, on the vehicle that he drives or else on what he has open (see UWindowCalls). Only this needs to
 * be at hand: a station, port or portal that a call names can be anywhere. A request that no window would offer is ignored.
 */
UCLASS()
class SAMPLECONTENT_API UTransportCalls : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	static constexpr int32 MaxNameLength = 100;
	/** The longest stay that a window offers for a stop, in seconds. */
	static constexpr float MaxDockingDuration = 3600.f;
	static constexpr int32 MaxItemsInFilter = 100;

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Names a portal, a truck station, a train station, a drone port, a train or a power switch. No two train stations have the same name, and no two drone ports. */
	UFUNCTION( Server, Reliable )
	void Server_SetName( const FString& name );

	/** Sets whether a truck station or a freight platform loads its vehicles or unloads them. */
	UFUNCTION( Server, Reliable )
	void Server_SetLoadMode( bool isInLoadMode );
	/** Docks a truck, or a train that the player drives by hand, at the station at which it stands. */
	UFUNCTION( Server, Reliable )
	void Server_Dock();
	/** Asks to end a docking early: that of a train or a station at all platforms, or that of one platform. */
	UFUNCTION( Server, Reliable )
	void Server_CancelDocking();

	/** Links a portal to another one, in place of its present partner; null only parts them. */
	UFUNCTION( Server, Reliable )
	void Server_LinkPortal( AKRBuildablePortalBase* otherPortal );
	/** Makes another drone port the one to which a port's drone flies; null for none. */
	UFUNCTION( Server, Reliable )
	void Server_PairPort( AKRDroneStationInfo* otherPort );

	// The time table of a train, which keeps heading for the same stop while others come and go.

	/** Inserts a stop before the one at index, or at the end. If the train is heading for the one at index, it serves the new one first. */
	UFUNCTION( Server, Reliable )
	void Server_AddStop( int32 index, const FTimeTableStop& stop );
	/** Removes a stop. If the train is heading for it, it goes to the next one instead. */
	UFUNCTION( Server, Reliable )
	void Server_RemoveStop( int32 index );
	UFUNCTION( Server, Reliable )
	void Server_SetStopRules( int32 index, const FTrainDockingRuleSet& rules );
	/** Sends the train to another stop. */
	UFUNCTION( Server, Reliable )
	void Server_SetCurrentStop( int32 index );
	UFUNCTION( Server, Reliable )
	void Server_SetSelfDriving( bool isSelfDriving );

private:
	/** Returns the vehicle that the player drives or the thing that he has open if it is of this class, or null. */
	template<class T> T* GetAtHand() const;
	AKRTrain* GetTrainAtHand() const;
	static bool IsOffered( const FTrainDockingRuleSet& rules );

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UTransportCalls = false;
};
