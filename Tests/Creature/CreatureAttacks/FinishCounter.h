#pragma once

#include "UObject/Object.h"
#include "FinishCounter.generated.h"

/** Listens to the end of an action. */
UCLASS()
class UFinishCounter : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnFinished(bool bInSuccess)
	{
		++NumFinished;
		bSuccess = bInSuccess;
	}

	int32 NumFinished = 0;
	bool bSuccess = false;
};
