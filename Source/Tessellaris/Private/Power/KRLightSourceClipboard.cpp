/*
 * Holds copied light settings in a transient object and applies pasted ones on the server. Each
 * paste call takes a target and the data, and changes nothing unless the target passes IsInPlay
 * and the intensity is finite. One sets a single light, the other hands the data to a control
 * panel for the lights it controls.
 */
#include "Power/KRLightSourceClipboard.h"

#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableLightsControlPanel.h"
#include "KRFiniteNumbers.h"
#include "Net/UnrealNetwork.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLightSourceClipboard )

UKRLightSourceClipboardSettings* UKRLightSourceClipboardSettings::Create( const FLightSourceControlData& data )
{
	UKRLightSourceClipboardSettings* const Settings = NewObject<UKRLightSourceClipboardSettings>( GetTransientPackage() );
	Settings->mLightSourceControlData = data;
	return Settings;
}

void UKRLightSourceClipboardRCO::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRLightSourceClipboardRCO, mForceNetField_UKRLightSourceClipboardRCO, COND_InitialOnly );
}

void UKRLightSourceClipboardRCO::Server_PasteSettingsBuildableLight_Implementation( AKRBuildableLightSource* lightSource, FLightSourceControlData data )
{
	// A NaN or infinite intensity drops the whole paste, not just that one value.
	if( IsInPlay( lightSource ) && AreNumbersFinite( data.Intensity ) )
	{
		lightSource->SetLightControlData( data );
	}
}

void UKRLightSourceClipboardRCO::Server_PasteSettingsControlPanel_Implementation( AKRBuildableLightsControlPanel* controlPanel, FLightSourceControlData data )
{
	if( IsInPlay( controlPanel ) && AreNumbersFinite( data.Intensity ) )
	{
		controlPanel->SetLightDataOnControlledLights( data );
	}
}
