/*
 * Builds the Slate button behind a UButton and passes its clicks on to the listeners of OnClicked.
 */
#include "Components/Button.h"

#include "Widgets/Input/SButton.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(Button)

// Returns false while there is no Slate button, that is, before RebuildWidget and after
// ReleaseSlateResources.
bool UButton::IsPressed() const { return MyButton && MyButton->IsPressed(); }

void UButton::ReleaseSlateResources(bool bReleaseChildren)
{
	Super::ReleaseSlateResources(bReleaseChildren);
	MyButton.Reset();
}

TSharedRef<SWidget> UButton::RebuildWidget()
{
	SAssignNew(MyButton, SButton)
		.IsFocusable(IsFocusable)
		.OnClicked_UObject(this, &UButton::SlateHandleClicked)
		.OnPressed_UObject(this, &UButton::SlateHandlePressed)
		.OnReleased_UObject(this, &UButton::SlateHandleReleased);
	return MyButton.ToSharedRef();
}

FReply UButton::SlateHandleClicked()
{
	OnClicked.Broadcast();
	return FReply::Handled();
}
