#pragma once

#include "Representation/KRWarningIndicatorRepresentation.h"
#include "KRWheeledVehicleRepresentation.generated.h"

/** The representation of a wheeled vehicle's info. It warns when the vehicle is out of fuel or deadlocked. */
UCLASS()
class TESSELLARIS_API UKRWheeledVehicleRepresentation : public UKRWarningIndicatorRepresentation
{
	GENERATED_BODY()

public:
	UKRWheeledVehicleRepresentation() { mBackgroundIsPrimaryColor = false; }

	void UpdateActorRepresentation() override;
	bool GetShouldShowInCompass() const override { return !mIsDrivenByLocalPlayer && Super::GetShouldShowInCompass(); }
	using Super::IsWarningIndicatorVisible;

protected:
	bool IsWarningIndicatorVisible( const AActor* realActor, FLinearColor& out_warningColor ) const override;

private:
	bool mIsDrivenByLocalPlayer = false;
};
