#pragma once

#include "Rendering/KRSignificanceActor.h"
#include "SignificanceCounter.generated.h"

/** A significance actor that counts how often players have come and gone. */
UCLASS()
class SAMPLECONTENT_API ASignificanceCounter : public AKRSignificanceActor
{
	GENERATED_BODY()

public:
	void GainedSignificance_Implementation() override { ++mNumGains; }
	void LostSignificance_Implementation() override { ++mNumLosses; }

	UPROPERTY( VisibleInstanceOnly, Transient, Category = "Significance" )
	int32 mNumGains = 0;

	UPROPERTY( VisibleInstanceOnly, Transient, Category = "Significance" )
	int32 mNumLosses = 0;
};
