#pragma once

#include "GameFramework/Pawn.h"
#include "KRDriveablePawn.generated.h"

class AKRCharacterPlayer;

/** The base of all that a player can drive or sit in. */
UCLASS( Abstract )
class TESSELLARIS_API AKRDriveablePawn : public APawn
{
	GENERATED_BODY()

public:
	/** Returns the seated player character, or null. */
	AKRCharacterPlayer* GetDriver() const { return mDriver; }

	/** Whether the driver is drawn in the seat. */
	UPROPERTY( EditDefaultsOnly, Category = "Driver" )
	bool mIsDriverVisible = false;

protected:
	// TODO(WheeledVehicles): entering and leaving, and replicating the driver.
	UPROPERTY()
	TObjectPtr<AKRCharacterPlayer> mDriver;
};
