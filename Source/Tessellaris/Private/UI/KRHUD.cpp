#include "UI/KRHUD.h"

#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRHUD)

void AKRHUD::OpenInteractUI( TSubclassOf<UKRInteractWidget> widgetClass, UObject* interactObject )
{
	// TODO(UI): create the widget and push it on the game UI.
}
