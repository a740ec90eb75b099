#pragma once

#include "MVVMViewModelBase.h"
#include "SessionInformation.h"
#include "OnlineFriend.generated.h"

/** A friend of a local user. The field "GameSession" is notified when the friend enters or leaves a session. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API UOnlineFriend : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	USessionInformation* GetGameSession() const { return GameSession; }
	void SetGameSession(USessionInformation* InGameSession) { UE_MVVM_SET_PROPERTY_VALUE(GameSession, InGameSession); }

private:
	UPROPERTY(Transient)
	TObjectPtr<USessionInformation> GameSession;
};
