#include "Representation/KRTrainRepresentation.h"

#include "Railroad/KRLocomotive.h"
#include "Railroad/KRTrain.h"
#include "Representation/KRCompassMaterialSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainRepresentation )

FVector UKRTrainRepresentation::GetActorLocation() const
{
	// A client has every train, but knows its place only from the locomotive that drives it. A parked train has none, and that of a distant train may be on
	// a track that the client does not know.
	const AKRTrain* const Train = mIsOnClient ? Cast<AKRTrain>( GetRealActor() ) : nullptr;
	const AKRLocomotive* const Master = Train ? Train->GetMultipleUnitMaster() : nullptr;
	return Train && !( Master && Master->GetTrackPosition().IsValid() ) ? GetReceivedLocation() : Super::GetActorLocation();
}

void UKRTrainRepresentation::UpdateActorRepresentation()
{
	const AKRTrain* const Train = Cast<AKRTrain>( GetRealActor() );
	const AKRLocomotive* const Master = Train ? Train->GetMultipleUnitMaster() : nullptr;
	mIsDrivenByLocalPlayer = Master && Master->HasLocalDriver();
	Super::UpdateActorRepresentation();
}

bool UKRTrainRepresentation::IsWarningIndicatorVisible( const AActor* realActor, FLinearColor& out_warningColor ) const
{
	const AKRTrain* const Train = Cast<AKRTrain>( realActor );
	if( !Train )
	{
		return false;
	}
	const ETrainStatus Status = Train->GetTrainStatus();
	const bool IsStuck = Status == ETrainStatus::TS_SelfDriving && Train->GetSelfDrivingError() != ESelfDrivingLocomotiveError::SDLE_NoError;
	if( !IsStuck && Status != ETrainStatus::TS_Derailed )
	{
		return false;
	}

	const UKRCompassMaterialSettings* const Settings = GetDefault<UKRCompassMaterialSettings>();
	FindWarningColor( Settings->mTrainStatusWarningColors, Status, out_warningColor );
	if( IsStuck )
	{
		FindWarningColor( Settings->mTrainSelfDrivingErrorWarningColorOverrides, Train->GetSelfDrivingError(), out_warningColor );
	}
	return true;
}
