/*
 * Lets a representation swap its compass icon for a warning. The server decides in UpdateWarning,
 * at setup and at each update, and the flag and color replicate to clients. There
 * UpdateRepresentationCompassMaterial only reads them, so every machine draws the same state.
 */
#include "Representation/KRWarningIndicatorRepresentation.h"

#include "Engine/Texture2D.h"
#include "GameFramework/Actor.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRCompassMaterialSettings.h"
#include "Representation/KRCompassParameters.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWarningIndicatorRepresentation )

void UKRWarningIndicatorRepresentation::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRWarningIndicatorRepresentation, mIsWarningVisible );
	DOREPLIFETIME( UKRWarningIndicatorRepresentation, mWarningIndicatorColor );
}

void UKRWarningIndicatorRepresentation::SetupActorRepresentation( AActor* realActor, bool isLocal, float lifeSpan )
{
	Super::SetupActorRepresentation( realActor, isLocal, lifeSpan );
	// An actor that was loaded in trouble has no reason to refresh its representation.
	UpdateWarning();
}

void UKRWarningIndicatorRepresentation::UpdateActorRepresentation()
{
	// The warning is worked out before the base update, so that update already runs with the new
	// state.
	UpdateWarning();
	Super::UpdateActorRepresentation();
}

void UKRWarningIndicatorRepresentation::UpdateWarning()
{
	const AActor* const RealActor = GetRealActor();
	// Without authority the replicated values must stand; working them out here would overwrite
	// what the server sent.
	if( RealActor && RealActor->HasAuthority() )
	{
		// The general color goes in first because the next call receives the member by reference
		// and may replace it with one for the exact status.
		mWarningIndicatorColor = GetDefault<UKRCompassMaterialSettings>()->mWarningIconColor;
		mIsWarningVisible = IsWarningIndicatorVisible( RealActor, mWarningIndicatorColor );
	}
}

void UKRWarningIndicatorRepresentation::UpdateRepresentationCompassMaterial(
	UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController ) const
{
	// The background color goes to the primary parameter or to the secondary one, depending on how
	// this representation's material uses them.
	const FName OtherColorParameter = mBackgroundIsPrimaryColor ? KRCompassParameters::ColorPrimary : KRCompassParameters::ColorSecondary;
	UTexture2D* const Icon = mIsWarningVisible ? GetDefault<UKRCompassMaterialSettings>()->mWarningIcon.LoadSynchronous() : GetRepresentationTexture();

	compassMaterialInstance->SetVectorParameterValue( GetIconColorParameter(), GetRepresentationColor() );
	compassMaterialInstance->SetTextureParameterValue( KRCompassParameters::Icon, Icon );
	// In trouble the background takes the warning color and blinks, while the icon keeps the
	// representation's own color. Otherwise the background is white and still.
	compassMaterialInstance->SetVectorParameterValue( OtherColorParameter, mIsWarningVisible ? mWarningIndicatorColor : FLinearColor::White );
	compassMaterialInstance->SetScalarParameterValue( KRCompassParameters::IsBlinking, mIsWarningVisible ? 1.f : 0.f );
}
