/*
 * Lets a listener's configuration name its own sense class, adding no settings to the inherited
 * ones.
 */
#pragma once

#include "Perception/AISenseConfig.h"
#include "AISenseConfig_Damage.generated.h"

UCLASS(meta=(DisplayName="AI Damage sense config"))
class AIMODULE_API UAISenseConfig_Damage : public UAISenseConfig
{
	GENERATED_BODY()

public:
	virtual TSubclassOf<UAISense> GetSenseImplementation() const override;
};
