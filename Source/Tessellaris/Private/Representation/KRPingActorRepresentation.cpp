/*
 * Gives player pings their own look on the compass: a material and distance text from the
 * settings, tinted with the color the representation was created with. The ping actor names this
 * class when it asks the manager for a new entry.
 */
#include "Representation/KRPingActorRepresentation.h"

#include "Materials/MaterialInstanceDynamic.h"
#include "Representation/KRCompassMaterialSettings.h"
#include "Representation/KRCompassParameters.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPingActorRepresentation )

UMaterialInterface* UKRPingActorRepresentation::GetRepresentationCompassMaterial() const
{
	return GetDefault<UKRCompassMaterialSettings>()->mPlayerPingCompassMaterial.LoadSynchronous();
}

void UKRPingActorRepresentation::UpdateRepresentationCompassMaterial(
	UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController ) const
{
	// Border and primary color take the same value, so the whole ping reads as one player's color.
	compassMaterialInstance->SetVectorParameterValue( KRCompassParameters::BorderColor, GetRepresentationColor() );
	compassMaterialInstance->SetVectorParameterValue( KRCompassParameters::ColorPrimary, GetRepresentationColor() );
}

FText UKRPingActorRepresentation::GetDynamicCompassRepresentationText( APlayerController* ownerPlayerController, float distanceToPlayer ) const
{
	return FormatDistance( GetDefault<UKRCompassMaterialSettings>()->mPlayerPingText, distanceToPlayer );
}
