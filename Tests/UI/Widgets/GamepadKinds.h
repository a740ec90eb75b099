#pragma once

#include "Blueprint/WidgetTree.h"
#include "UI/KRControllerDragWidget.h"
#include "UI/KREditableText.h"
#include "GamepadKinds.generated.h"

/** The content of this area makes this class answer the event HandleFocusChanged with Count. */
UCLASS()
class UCountingDragWidget : public UKRControllerDragWidget
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Count(UCountingDragWidget* Widget) { ++Widget->NumChanges; }

	int32 NumChanges = 0;
};

/** Two text boxes. */
UCLASS()
class UTextForm : public UUserWidget
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UKREditableText> Name;

	UPROPERTY()
	TObjectPtr<UKREditableText> Note;
};
