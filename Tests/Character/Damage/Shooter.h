#pragma once

#include "Player/KRPlayerController.h"
#include "ValueOf.h"
#include "Shooter.generated.h"

/** A player who notes the hit feedback that the server sends to him. */
UCLASS()
class AShooter : public AKRPlayerController
{
	GENERATED_BODY()

public:
	virtual void ProcessEvent(UFunction* Function, void* Parms) override
	{
		if (Function->GetFName() == TEXT("Client_NotifyHitFeedback"))
		{
			Feedback.Add(ValueOf<EHitFeedbackType>(Function, Parms, TEXT("feedbackType")));
		}
		else
		{
			Super::ProcessEvent(Function, Parms);
		}
	}

	TArray<EHitFeedbackType> Feedback;
};
