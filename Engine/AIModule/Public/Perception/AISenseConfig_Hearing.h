#pragma once

#include "Perception/AISenseConfig_Sight.h"
#include "AISenseConfig_Hearing.generated.h"

UCLASS(meta=(DisplayName="AI Hearing config"))
class AIMODULE_API UAISenseConfig_Hearing : public UAISenseConfig
{
	GENERATED_BODY()

public:
	/** The farthest distance at which a noise of loudness 1 is heard. */
	UPROPERTY(EditDefaultsOnly, BlueprintReadOnly, Category=Sense, config)
	float HearingRange = 3000.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Sense, config)
	FAISenseAffiliationFilter DetectionByAffiliation;

	virtual TSubclassOf<UAISense> GetSenseImplementation() const override;
};
