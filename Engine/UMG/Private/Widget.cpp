#include "Components/Widget.h"

#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(Widget)

APlayerController* UWidget::GetOwningPlayer() const { return GetTypedOuter<APlayerController>(); }

TSharedRef<SWidget> UWidget::TakeWidget()
{
	TSharedPtr<SWidget> Widget = MyWidget.Pin();
	if (!Widget)
	{
		Widget = RebuildWidget();
		MyWidget = Widget;
	}
	return Widget.ToSharedRef();
}
