#pragma once

#include "Components/NamedSlot.h"
#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
#include "MessageTypes.generated.h"

/** A game UI whose place for messages a test may change. */
UCLASS()
class UMessageTestUI : public UKRGameUI
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static UNamedSlot* GetPlace(UMessageTestUI* GameUI) { return GameUI->Place; }

	UPROPERTY()
	TObjectPtr<UNamedSlot> Place;
};

/** Keeps its content, and so takes no other. */
UCLASS()
class UStubbornSlot : public UNamedSlot
{
	GENERATED_BODY()

public:
	virtual void ClearChildren() override {}
};

UCLASS()
class UMessageListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnFinished(UKRMessage* Message)
	{
		Finished += Message->GetName() + TEXT(" ");
		if (Answer)
		{
			GetTypedOuter<UKRGameUI>()->PlayAudioMessage(Answer, nullptr);
		}
	}

	UFUNCTION()
	void OnFinishedForPlayer(AKRPlayerController* Player, UKRMessage* Message) { OnFinished(Message); }

	FString Finished;

	/** Is played at once when a message has finished. */
	UPROPERTY()
	TObjectPtr<UKRMessage> Answer;
};
