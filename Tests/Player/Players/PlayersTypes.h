#pragma once

#include "Buildables/KRFactoryClipboard.h"
#include "Character/KRCharacterPlayer.h"
#include "Creature/KRCreature.h"
#include "KRGameMode.h"
#include "UI/KRGameUI.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "PlayersTypes.generated.h"

/** A game mode in which administrators get a cheat manager. */
UCLASS()
class ACheatingGameMode : public AKRGameMode
{
	GENERATED_BODY()

public:
	virtual bool AllowCheats(APlayerController* Controller) override { return bAllowCheats; }

	bool bAllowCheats = false;
};

UCLASS()
class AParkedCart : public AKRDriveablePawn
{
	GENERATED_BODY()
};

UCLASS()
class AMarshHen : public AKRCreature
{
	GENERATED_BODY()
};

/** A game UI that warns its player of radiation. */
UCLASS()
class UWarningGameUI : public UKRGameUI
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Warn(UWarningGameUI* GameUI) { GameUI->bWarns = true; }
	UFUNCTION()
	static void EndWarning(UWarningGameUI* GameUI) { GameUI->bWarns = false; }

	bool bWarns = false;
};

/** Writes down what a character reports about the actors that perceive it. */
UCLASS()
class UPerceptionListener : public UObject
{
	GENERATED_BODY()

public:
	static UPerceptionListener* ListenTo(AKRCharacterPlayer& Character)
	{
		UPerceptionListener* const Listener = NewObject<UPerceptionListener>();
		Character.mOnActorPerceptionInfoAdded.AddDynamic(Listener, &UPerceptionListener::OnAdded);
		Character.mOnActorPerceptionInfoRemoved.AddDynamic(Listener, &UPerceptionListener::OnRemoved);
		Character.mOnCreaturePerceptionStateChanged.AddDynamic(Listener, &UPerceptionListener::OnStateChanged);
		return Listener;
	}

	UFUNCTION()
	void OnAdded(const FKRActorPlayerPerceptionInfo& Info) { Events.Add(TEXT("added")); }

	UFUNCTION()
	void OnRemoved(const FKRActorPlayerPerceptionInfo& Info) { Events.Add(TEXT("removed")); }

	UFUNCTION()
	void OnStateChanged(const FKRActorPlayerPerceptionInfo& Info, ECreatureState State) { Events.Add(FString::Printf(TEXT("state %d"), int32(State))); }

	TArray<FString> Events;
};

/** Writes down the slot indices of the events that it is bound to. */
UCLASS()
class USlotListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnSlot(int32 Index) { Slots.Add(Index); }

	TArray<int32> Slots;
};

UCLASS()
class UDialSettings : public UKRFactoryClipboardSettings
{
	GENERATED_BODY()

public:
	UPROPERTY()
	int32 Value = 0;
};

/** An object with one setting. Pasting spoils the settings that it was given. */
UCLASS()
class UDial : public UObject, public IKRFactoryClipboardInterface
{
	GENERATED_BODY()

public:
	virtual bool CanUseFactoryClipboard_Implementation() override { return bCanUse; }
	virtual TSubclassOf<UObject> GetClipboardMappingClass_Implementation() override { return MappingClass; }
	virtual UKRFactoryClipboardSettings* CopySettings_Implementation() override
	{
		UDialSettings* const Settings = NewObject<UDialSettings>();
		Settings->Value = Value;
		return Settings;
	}
	virtual bool PasteSettings_Implementation(UKRFactoryClipboardSettings* Settings) override
	{
		Value = CastChecked<UDialSettings>(Settings)->Value++;
		return true;
	}

	int32 Value = 0;
	UClass* MappingClass = nullptr;
	bool bCanUse = true;
};
