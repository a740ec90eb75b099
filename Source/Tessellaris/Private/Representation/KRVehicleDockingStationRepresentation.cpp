/*
 * Decides whether a docking station shows a warning and in which color, judged by the status of
 * its info actor.
 */
#include "Representation/KRVehicleDockingStationRepresentation.h"

#include "Representation/KRCompassMaterialSettings.h"
#include "WheeledVehicles/KRDockingStationInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVehicleDockingStationRepresentation )

bool UKRVehicleDockingStationRepresentation::IsWarningIndicatorVisible( const AActor* realActor, FLinearColor& out_warningColor ) const
{
	const AKRDockingStationInfo* const Info = Cast<AKRDockingStationInfo>( realActor );
	// An actor of another class never warns, and the color is left as the caller set it.
	if( !Info || Info->GetStationStatus() == EDockingStationStatus::DSS_Operational )
	{
		return false;
	}
	FindWarningColor( GetDefault<UKRCompassMaterialSettings>()->mDockingStationWarningColors, Info->GetStationStatus(), out_warningColor );
	return true;
}
