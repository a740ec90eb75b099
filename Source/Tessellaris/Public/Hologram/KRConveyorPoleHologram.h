#pragma once

#include "Hologram/KRPoleHologram.h"

#include "KRConveyorPoleHologram.generated.h"

class AKRConveyorBeltHologram;

/** The preview of a pole that carries the end of a belt. It is placed alone, or as a child of a belt's hologram. */
UCLASS()
class TESSELLARIS_API AKRConveyorPoleHologram : public AKRPoleHologram
{
	GENERATED_BODY()

public:
	AKRConveyorPoleHologram();

	void BeginPlay() override;

	/** Moves the pole so that its snap connection has the transform of the connection. The pole takes over what the belt, which may be null, is snapped to. */
	void SnapToConnection( UKRFactoryConnectionComponent* connection, AKRConveyorBeltHologram* belt );

	void SetSnappBuilding( AKRBuildable* building ) { SetSnappedBuilding( building ); }

	/** Returns the point at the top to which a belt snaps. It exists from BeginPlay on. */
	UKRFactoryConnectionComponent* GetSnapConnection() const { return mSnapConnection; }

private:
	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> mSnapConnection;
};
