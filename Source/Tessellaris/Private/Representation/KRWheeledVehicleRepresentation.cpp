/*
 * Tracks a wheeled vehicle through its info actor, which stands in as the real actor. The update
 * notes whether the local player drives, and the warning test reads the vehicle's status from the
 * same info.
 */
#include "Representation/KRWheeledVehicleRepresentation.h"

#include "Representation/KRCompassMaterialSettings.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWheeledVehicleRepresentation )

void UKRWheeledVehicleRepresentation::UpdateActorRepresentation()
{
	const AKRWheeledVehicleInfo* const Info = Cast<AKRWheeledVehicleInfo>( GetRealActor() );
	// The vehicle itself may be missing on this machine; then the flag becomes false instead of
	// keeping an old value.
	const AKRWheeledVehicle* const Vehicle = Info ? Info->GetVehicleOnClient_MayReturnNull() : nullptr;
	mIsDrivenByLocalPlayer = Vehicle && Vehicle->HasLocalDriver();
	Super::UpdateActorRepresentation();
}

bool UKRWheeledVehicleRepresentation::IsWarningIndicatorVisible( const AActor* realActor, FLinearColor& out_warningColor ) const
{
	const AKRWheeledVehicleInfo* const Info = Cast<AKRWheeledVehicleInfo>( realActor );
	if( !Info || Info->GetVehicleStatus() == EVehicleStatus::VS_Operational )
	{
		return false;
	}
	// Reached only for a status other than operational.
	FindWarningColor( GetDefault<UKRCompassMaterialSettings>()->mVehicleStatusWarningColors, Info->GetVehicleStatus(), out_warningColor );
	return true;
}
