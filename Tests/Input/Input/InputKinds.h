/*
 * Turns input into words, so that a test can compare a whole sequence of calls with one string.
 * The recording classes override game handlers and note a word in place of the game's own work.
 * The character and the game UI write to their player's controller, which keeps the calls of all
 * three in order. UInputListener has its own record and is bound to input actions directly. The
 * static functions take the object they work on as an argument.
 */
#pragma once

#include "Character/KRCharacterPlayer.h"
#include "Input/Events.h"
#include "InputAction.h"
#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "InputKinds.generated.h"

/** Collects words, separated by spaces. */
struct FCallRecord
{
	/* The space goes before each word but the first, so two calls give "Previous Next" with
	   nothing to trim. */
	void Add(const FString& Word) { Words += (Words.IsEmpty() ? TEXT("") : TEXT(" ")) + Word; }
	/** Returns the words since the last call. */
	FString Take() { return std::exchange(Words, FString()); }

private:
	FString Words;
};

/** Records the events of input actions and the remapped actions. */
UCLASS(Blueprintable)
class UInputListener : public UObject
{
	GENERATED_BODY()

public:
	void OnEvent(const FInputActionInstance& Instance)
	{
		const ETriggerEvent Event = Instance.GetTriggerEvent();
		const TCHAR* const Sign = Event == ETriggerEvent::Triggered ? TEXT("+") : Event == ETriggerEvent::Completed ? TEXT("-") : TEXT("x");
		/* Mid(3) drops the IA_ that action names start with, so IA_Jump gives "+Jump" when it
		   triggers. Any event other than Triggered or Completed counts as canceled. */
		Calls.Add(Sign + Instance.GetSourceAction()->GetName().Mid(3));
	}
	void OnValue(const FInputActionValue& Value) { Values.Add(Value.Get<FVector2D>()); }
	/* Callback must be set before this runs, because an empty TFunction cannot be called. */
	void OnCall() { Callback(); }

	UFUNCTION()
	void OnScriptEvent(FInputActionValue Value, float ElapsedTime, float TriggeredTime, const UInputAction* Action) { Calls.Add(Action->GetName()); }
	UFUNCTION()
	void OnRemapped(FName ActionName) { Calls.Add(ActionName.ToString()); }
	UFUNCTION()
	static bool ConsumeEscape(UInputListener* Listener, const FKeyEvent& InKeyEvent) { return InKeyEvent.GetKey() == EKeys::Escape; }

	FCallRecord Calls;
	TArray<FVector2D> Values;
	TFunction<void()> Callback;
};

UCLASS(Blueprintable)
class ARecordingController : public AKRPlayerController
{
	GENERATED_BODY()

public:
	virtual void StartRespawn() override { Calls.Add(TEXT("Respawn")); }
	virtual void ExecuteShortcut(int32 Index) override { Calls.Add(FString::Printf(TEXT("Slot%d"), Index)); }
	virtual void CycleToNextHotbar() override { Calls.Add(TEXT("Next")); }
	virtual void CycleToPreviousHotbar() override { Calls.Add(TEXT("Previous")); }
	virtual void OnAddMapMarkerPressed() override { Calls.Add(TEXT("Marker")); }
	virtual void Server_SpawnAttentionPingActor_Implementation(FVector Location, FVector Normal) override
	{
		/* The height is rounded to a whole number, so small errors in the trace do not change the
		   word. */
		Calls.Add(FString::Printf(TEXT("PingAtHeight%.0f"), Location.Z));
	}

	UFUNCTION()
	static void RecordChat(ARecordingController* Controller) { Controller->Calls.Add(TEXT("Chat")); }
	UFUNCTION()
	static void RecordMap(ARecordingController* Controller) { Controller->Calls.Add(TEXT("Map")); }

	FCallRecord Calls;
};

UCLASS()
class ARecordingCharacter : public AKRCharacterPlayer
{
	GENERATED_BODY()

public:
	/* The character must be possessed by a recording controller, since the word goes into that
	   controller's record. */
	virtual void ClipboardCopy() override { GetController<ARecordingController>()->Calls.Add(TEXT("Copy")); }
	virtual void ClipboardPaste() override { GetController<ARecordingController>()->Calls.Add(TEXT("Paste")); }
};

UCLASS(Blueprintable)
class URecordingGameUI : public UKRGameUI
{
	GENERATED_BODY()

public:
	virtual void Native_HandlePauseGamePressed() override { CastChecked<ARecordingController>(GetOwningPlayer())->Calls.Add(TEXT("Pause")); }

	UFUNCTION()
	static void Push(URecordingGameUI* GameUI, UKRInteractWidget* Widget) { GameUI->AddInteractWidget(Widget); }
	UFUNCTION()
	static bool Pop(URecordingGameUI* GameUI, UKRInteractWidget* WidgetToRemove)
	{
		GameUI->RemoveInteractWidget(WidgetToRemove);
		return true;
	}
};

/* Adds nothing but a class of its own, by which a test can find the open menu. */
UCLASS()
class UHotbarMenu : public UKRInteractWidget
{
	GENERATED_BODY()
};

UCLASS()
class UShortcutMenu : public UKRInteractWidget
{
	GENERATED_BODY()
};

UCLASS(Blueprintable)
class UHandheldMenu : public UKRInteractWidget
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static bool ConsumePing(UHandheldMenu* Menu) { return true; }
};
