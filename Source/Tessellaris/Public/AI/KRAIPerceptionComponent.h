#pragma once

#include "Perception/AIPerceptionComponent.h"
#include "KRAIPerceptionComponent.generated.h"

class AKRCreatureController;

/** The senses of a creature. When it forgets something, its controller reconsiders the creature's state. */
UCLASS()
class TESSELLARIS_API UKRAIPerceptionComponent : public UAIPerceptionComponent
{
	GENERATED_BODY()

public:
	void OnRegister() override;

protected:
	void HandleExpiredStimulus( FAIStimulus& stimulusStore ) override;

private:
	AKRCreatureController* mOwningController = nullptr; // The owner of this component, if it is one.
};
