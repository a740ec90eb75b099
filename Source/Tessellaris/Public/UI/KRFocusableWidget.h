#pragma once

#include "UObject/Interface.h"
#include "KRFocusableWidget.generated.h"

class UWidget;

/** Why a widget to focus is wanted. */
UENUM( BlueprintType )
enum class EKRFocusReason : uint8
{
	Navigation,
	Explicit,
};

UINTERFACE( Blueprintable )
class TESSELLARIS_API UKRFocusableWidget : public UInterface
{
	GENERATED_BODY()
};

/** A widget that says which widget gets the focus in its place. */
class TESSELLARIS_API IKRFocusableWidget
{
	GENERATED_BODY()

public:
	/** Returns null if nothing is to be focused. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Focus" )
	UWidget* GetWidgetToFocus( EKRFocusReason FocusReason );
	virtual UWidget* GetWidgetToFocus_Implementation( EKRFocusReason FocusReason ) { return nullptr; }
};
