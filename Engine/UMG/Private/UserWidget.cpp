#include "Blueprint/UserWidget.h"

#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(UserWidget)

APlayerController* UUserWidget::GetOwningPlayer() const { return GetTypedOuter<APlayerController>(); }
