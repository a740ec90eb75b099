/*
 * Links the two power connections of a tower and supplies the colour, intensity and shadow
 * settings of a lamp.
 */
#include "PowerEvents.h"

#include "Buildables/KRBuildableLightSource.h"
#include "Power/KRPowerConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( PowerEvents )

void UPowerEvents::JoinTowerConnections( AKRBuildable* tower )
{
	const TInlineComponentArray<UKRPowerConnectionComponent*> Connections( tower );
	// The tower needs at least two power connections. Only the server links them, and the check
	// avoids adding the same link twice.
	if( tower->HasAuthority() && !Connections[ 0 ]->HasHiddenConnection( Connections[ 1 ] ) )
	{
		Connections[ 0 ]->AddHiddenConnection( Connections[ 1 ] );
	}
}

FLinearColor UPowerEvents::GetLampColor( AKRBuildableLightSource* lamp ) { return lamp->GetCurrentLightColor(); }

float UPowerEvents::GetLampIntensity( AKRBuildableLightSource* lamp ) { return lamp->GetLightControlData().Intensity; }

FPoolLightSettings UPowerEvents::GetLampSettings( AKRBuildableLightSource* lamp )
{
	FPoolLightSettings Settings;
	// Of the three entries, the second casts distance field shadows and the third ordinary ones.
	Settings.mCastShadows.Values = { false, false, true };
	Settings.mCastDFShadows.Values = { false, true, false };
	return Settings;
}
