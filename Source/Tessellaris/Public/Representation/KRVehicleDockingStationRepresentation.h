#pragma once

#include "Representation/KRWarningIndicatorRepresentation.h"
#include "KRVehicleDockingStationRepresentation.generated.h"

/** The representation of a docking station's info. It warns when the station is not operational. */
UCLASS()
class TESSELLARIS_API UKRVehicleDockingStationRepresentation : public UKRWarningIndicatorRepresentation
{
	GENERATED_BODY()

public:
	using Super::IsWarningIndicatorVisible;

protected:
	bool IsWarningIndicatorVisible( const AActor* realActor, FLinearColor& out_warningColor ) const override;
};
