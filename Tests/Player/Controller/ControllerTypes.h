#pragma once

#include "Character/KRCharacterBase.h"
#include "Map/KRMapArea.h"
#include "Player/KRHotbarShortcut.h"
#include "Player/KRPlayerControllerBase.h"
#include "Player/KRPlayerHotbar.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "ControllerTypes.generated.h"

/** The content of this area makes this class and the next one answer the event OnShortcutPressed with TakeKey. */
UCLASS()
class UKeyTakingGameUI : public UKRGameUI
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static bool TakeKey(UKeyTakingGameUI* GameUI, int32 shortcutIndex) { return GameUI->bTakesKeys; }

	bool bTakesKeys = true;
};

UCLASS()
class UKeyTakingWidget : public UKRInteractWidget
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static bool TakeKey(UKeyTakingWidget* Widget, int32 index)
	{
		++Widget->NumOffered;
		return Widget->bTakesKeys;
	}

	bool bTakesKeys = true;
	int32 NumOffered = 0;
};

/** Counts the broadcasts of any of the delegates that its functions fit. */
UCLASS()
class UEventCounter : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnShortcut(UKRHotbarShortcut* Shortcut) { ++Num; }
	UFUNCTION()
	void OnSlot(UKRPlayerHotbar* Hotbar, int32 Index) { ++Num; }
	UFUNCTION()
	void OnArea(AKRPlayerControllerBase* Controller, TSubclassOf<UKRMapArea> Area) { ++Num; }
	UFUNCTION()
	void OnHit(AKRCharacterBase* Character, AActor* Causer) { ++Num; }

	int32 Num = 0;
};
