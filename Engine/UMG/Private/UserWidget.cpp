#include "Blueprint/UserWidget.h"

#include "Blueprint/WidgetTree.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(UserWidget)

UWidget* UUserWidget::GetWidgetFromName(const FName& Name) const { return WidgetTree ? FindObject<UWidget>(WidgetTree, *Name.ToString()) : nullptr; }
