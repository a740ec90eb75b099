#pragma once

#include "Buildables/KRConnectionComponent.h"
#include "KRTrainPlatformConnection.generated.h"

class AKRBuildableTrainPlatform;
class UKRRailroadTrackConnectionComponent;

/** The side of a station at which the platforms for its trains stand. */
UENUM( BlueprintType )
enum class ETrainPlatformConnectionType : uint8
{
	/** The side where the row of platforms begins. */
	ETPC_Out,
	ETPC_In,
	ETPC_Neutral,
};

/** An end of a platform, which faces into it. Platforms that stand end to end are joined here and form a row. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRTrainPlatformConnection : public UKRConnectionComponent
{
	GENERATED_BODY()

public:
	/** Joins this side only, so the caller must join the other side too. Does nothing for null. */
	void AttachToConnection( UKRTrainPlatformConnection* toConnection );
	void DetachFromConnection() { mConnectedTo = nullptr; }

	/** Returns the connection of the neighbouring platform, or null. */
	UKRTrainPlatformConnection* GetConnectedTo() const { return mConnectedTo; }
	void SetConnectedTo( UKRTrainPlatformConnection* toConnection ) { mConnectedTo = toConnection; }

	/** Returns whether a platform or a track is joined to this side. */
	bool IsConnected() const;

	ETrainPlatformConnectionType GetConnectionType() const { return mPlatformConnectionStatus; }
	void SetConnectionType( ETrainPlatformConnectionType type ) { mPlatformConnectionStatus = type; }

	/** Returns the platform that the connection belongs to. */
	AKRBuildableTrainPlatform* GetPlatformOwner();

	void SetRailroadTrackConnection( UKRRailroadTrackConnectionComponent* connection ) { mRailroadTrackConnection = connection; }

private:
	UPROPERTY( EditDefaultsOnly, SaveGame, Category = "Platform Connection" )
	bool mComponentDirection = false;

	UPROPERTY( EditDefaultsOnly, Category = "Platform Connection" )
	ETrainPlatformConnectionType mPlatformConnectionStatus = ETrainPlatformConnectionType::ETPC_Out;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableTrainPlatform> platformOwner;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRRailroadTrackConnectionComponent> mRailroadTrackConnection;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRTrainPlatformConnection> mConnectedTo;
};
