#pragma once

#include "Representation/KRWarningIndicatorRepresentation.h"
#include "KRTrainRepresentation.generated.h"

/** The representation of a train. It warns when the train has derailed, or when it drives itself and cannot get on. */
UCLASS()
class TESSELLARIS_API UKRTrainRepresentation : public UKRWarningIndicatorRepresentation
{
	GENERATED_BODY()

public:
	UKRTrainRepresentation() { mBackgroundIsPrimaryColor = false; }

	FVector GetActorLocation() const override;
	void UpdateActorRepresentation() override;
	bool GetShouldShowInCompass() const override { return !mIsDrivenByLocalPlayer && Super::GetShouldShowInCompass(); }
	using Super::IsWarningIndicatorVisible;

protected:
	bool IsWarningIndicatorVisible( const AActor* realActor, FLinearColor& out_warningColor ) const override;

private:
	bool mIsDrivenByLocalPlayer = false;
};
