#pragma once

#include "Blueprint/UserWidget.h"
#include "KRPopupData.generated.h"

class UKRPopupWidgetContent;

/** The buttons of a popup. */
UENUM( BlueprintType )
enum class EPopupId : uint8
{
	PID_OK,
	PID_OK_CANCEL,
	PID_NONE,
};

DECLARE_DYNAMIC_DELEGATE( FPopupConfirmClicked );
DECLARE_DYNAMIC_DELEGATE_OneParam( FPopupClosed, bool, ConfirmClicked );

/** A popup that is to be shown. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPopupData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Popup" )
	FText Title;

	UPROPERTY( BlueprintReadWrite, Category = "Popup" )
	FText Body;

	UPROPERTY( BlueprintReadWrite, Category = "Popup" )
	EPopupId ID = EPopupId::PID_NONE;

	/** The class of the popup. The content of the base UI has one for null. */
	UPROPERTY( BlueprintReadWrite, Category = "Popup" )
	TSubclassOf<UUserWidget> PopupClass;

	/** Who has asked for the popup. */
	UPROPERTY( BlueprintReadWrite, Category = "Popup" )
	TObjectPtr<UObject> Instigator;

	/** A widget that is placed inside the popup. */
	UPROPERTY( BlueprintReadWrite, Category = "Popup" )
	TObjectPtr<UKRPopupWidgetContent> PopupContent;

	UPROPERTY( BlueprintReadWrite, Category = "Popup" )
	FPopupConfirmClicked PopupConfirmClickedDelegate;

	UPROPERTY( BlueprintReadWrite, Category = "Popup" )
	FPopupClosed PopupClosedDelegate;

	/** Gets the focus back when a button of the popup is clicked. */
	TWeakPtr<SWidget> RestoreFocusWidget;
};
