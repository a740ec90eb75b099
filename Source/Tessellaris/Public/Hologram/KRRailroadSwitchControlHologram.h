#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRRailroadSwitchControlHologram.generated.h"

class UKRRailroadTrackConnectionComponent;

/** The preview of the lever of a switch. It is a child of the track that forms the switch, which places it. Players cannot aim it. */
UCLASS()
class TESSELLARIS_API AKRRailroadSwitchControlHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRRailroadSwitchControlHologram();

	/** Stands the lever at a connection, which must exist, and lets it control that. */
	void SetHologramLocationAndRotationFromConnection( UKRRailroadTrackConnectionComponent* controlledConnection );

	UKRRailroadTrackConnectionComponent* GetControlledConnection() const { return mControlledConnection; }

protected:
	// AKRHologram
	/** Refuses a lever without a connection, or for one that has a lever already. */
	void CheckValidPlacement() override;
	void CheckClearance( const FVector& locationOffset ) override {}

	// AKRBuildableHologram
	void CheckValidFloor() override {}
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

private:
	/** A connection of a track, or one of the parent hologram that its track will replace. */
	UPROPERTY( CustomSerialization )
	TObjectPtr<UKRRailroadTrackConnectionComponent> mControlledConnection;
};
