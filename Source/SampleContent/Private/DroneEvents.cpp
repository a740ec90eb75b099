/*
 * Turns the building tag kept by a drone station's info object into text for display.
 */
#include "DroneEvents.h"

#include "Buildables/KRBuildableDroneStation.h"
#include "Drones/KRDroneStationInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( DroneEvents )

FText UDroneEvents::GetStationName( AKRBuildableDroneStation* station )
{
	return FText::FromString( IKRBuildingTagInterface::Execute_GetBuildingTag( station->GetInfo() ) );
}
