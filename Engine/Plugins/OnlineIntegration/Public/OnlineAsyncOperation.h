#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "OnlineAsyncOperation.generated.h"

/** A named sequence of steps at an online service, such as a login. A shell: it waits until a test finishes it. */
UCLASS()
class ONLINEINTEGRATION_API UOnlineAsyncOperation : public UObject
{
	GENERATED_BODY()

public:
	DECLARE_MULTICAST_DELEGATE_OneParam(FOnFinished, UOnlineAsyncOperation*);

	void FinishOperation(bool bSucceeded)
	{
		bHasFailed = !bSucceeded;
		OnFinished.Broadcast(this);
	}
	bool HasFailed() const { return bHasFailed; }

	FName SequenceName;
	int32 PlatformUser = 0;
	FOnFinished OnFinished;

private:
	bool bHasFailed = false;
};
