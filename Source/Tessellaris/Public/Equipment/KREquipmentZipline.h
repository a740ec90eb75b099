#pragma once

#include "Equipment/KREquipment.h"
#include "KREquipmentZipline.generated.h"

/** Hand equipment for riding along wires. */
// TODO(Equipment): grabbing a wire, and starting and ending the ride.
UCLASS()
class TESSELLARIS_API AKREquipmentZipline : public AKREquipment
{
	GENERATED_BODY()

public:
	/** Ends the ride, with a launch unless exitForce is zero. */
	virtual void ZiplineEnd( FVector exitForce ) {}

	UFUNCTION( BlueprintImplementableEvent, Category = "Zipline" )
	void OnZiplineSprintStatusChanged( bool isSprinting );
};
