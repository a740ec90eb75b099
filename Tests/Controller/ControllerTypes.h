/*
 * Declares two map areas and a dialog that add nothing to their parents, which gives tests
 * distinct classes to name, and a counter object whose handlers match the signatures of several
 * delegates.
 */
#pragma once

#include "Character/KRCharacterBase.h"
#include "Map/KRMapArea.h"
#include "Player/KRHotbarShortcut.h"
#include "Player/KRPlayerControllerBase.h"
#include "Player/KRPlayerHotbar.h"
#include "UI/KRInteractWidget.h"
#include "ControllerTypes.generated.h"

UCLASS()
class UMeadowArea : public UKRMapArea
{
	GENERATED_BODY()
};

UCLASS()
class UShoreArea : public UKRMapArea
{
	GENERATED_BODY()
};

UCLASS()
class UMarkerDialog : public UKRInteractWidget
{
	GENERATED_BODY()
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

	/* The handlers share this number, so a counter bound to several delegates holds their sum. */
	int32 Num = 0;
};
