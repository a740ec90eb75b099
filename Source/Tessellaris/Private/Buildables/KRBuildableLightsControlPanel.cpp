/*
 * Keeps one set of light settings for a panel and hands it to the lamps that the panel controls.
 * The server stores the settings on the panel first and then passes them to each lamp, which
 * decides by itself whether anything changed. A paste takes the same route, with a client first
 * sending the settings to the server. The panel's own copy is what gets copied to the clipboard
 * and replicated.
 */
#include "Buildables/KRBuildableLightsControlPanel.h"

#include "Buildables/KRBuildableLightSource.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRLightSourceClipboard.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableLightsControlPanel )

void AKRBuildableLightsControlPanel::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableLightsControlPanel, mLightControlData );
	DOREPLIFETIME( AKRBuildableLightsControlPanel, mIsEnabled );
}

void AKRBuildableLightsControlPanel::SetLightEnabled( bool isEnabled )
{
	// The engine calls the OnRep function only on clients, so the server does it here by hand, and
	// only for a real change.
	if( HasAuthority() && mIsEnabled != isEnabled )
	{
		mIsEnabled = isEnabled;
		FlushNetDormancy();
		OnRep_IsEnabled();
	}
}

void AKRBuildableLightsControlPanel::SetLightControlData( const FLightSourceControlData& data )
{
	if( HasAuthority() )
	{
		// This changes the panel alone; SetLightDataOnControlledLights is the way to reach the
		// lamps too.
		mLightControlData = data;
		FlushNetDormancy();
	}
}

void AKRBuildableLightsControlPanel::SetLightDataOnControlledLights( const FLightSourceControlData& data )
{
	SetLightControlData( data );
	// The list is requested for the general building class, so it can hold other things than
	// lamps. The cast drops those, and the validity check drops lamps about to be destroyed.
	for( AKRBuildable* Building : GetControlledBuildables( AKRBuildable::StaticClass() ) )
	{
		AKRBuildableLightSource* const Light = Cast<AKRBuildableLightSource>( Building );
		if( IsValid( Light ) )
		{
			Light->SetLightControlData( data );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The clipboard

UKRFactoryClipboardSettings* AKRBuildableLightsControlPanel::CopySettings_Implementation()
{
	return UKRLightSourceClipboardSettings::Create( mLightControlData );
}

TSubclassOf<UObject> AKRBuildableLightsControlPanel::GetClipboardMappingClass_Implementation() { return UKRLightSourceClipboardSettings::StaticClass(); }

bool AKRBuildableLightsControlPanel::PasteSettings_Implementation( UKRFactoryClipboardSettings* settings )
{
	const UKRLightSourceClipboardSettings* const LightSettings = Cast<UKRLightSourceClipboardSettings>( settings );
	if( !LightSettings )
	{
		return false;
	}
	if( HasAuthority() )
	{
		SetLightDataOnControlledLights( LightSettings->mLightSourceControlData );
	}
	else if( UKRLightSourceClipboardRCO* const RemoteCalls = UKRClipboardRCO::FindForLocalPlayer<UKRLightSourceClipboardRCO>( GetWorld() ) )
	{
		RemoteCalls->Server_PasteSettingsControlPanel( this, LightSettings->mLightSourceControlData );
	}
	return true;
}
