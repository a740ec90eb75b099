/*
 * Keeps Text and the Slate text box in step. SetText and SynchronizeProperties push the text down,
 * and edits come back through HandleOnTextChanged.
 */
#include "Components/EditableText.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EditableText)

void UEditableText::SetText(FText InText)
{
	Text = InText;
	// Without a Slate widget the text is only stored, and RebuildWidget passes it on later.
	if (MyEditableText)
	{
		MyEditableText->SetText(Text);
	}
}

void UEditableText::SynchronizeProperties()
{
	Super::SynchronizeProperties();
	// Requires that RebuildWidget has run, since the pointer is used untested.
	MyEditableText->SetText(Text);
}

void UEditableText::ReleaseSlateResources(bool bReleaseChildren)
{
	Super::ReleaseSlateResources(bReleaseChildren);
	MyEditableText.Reset();
}

TSharedRef<SWidget> UEditableText::RebuildWidget()
{
	SAssignNew(MyEditableText, SEditableText)
		.Text(Text)
		.OnTextChanged_UObject(this, &UEditableText::HandleOnTextChanged)
		.OnTextCommitted_UObject(this, &UEditableText::HandleOnTextCommitted);
	return MyEditableText.ToSharedRef();
}

void UEditableText::HandleOnTextChanged(const FText& InText)
{
	// Stored before the broadcast, so Text is already current when the listeners run.
	Text = InText;
	OnTextChanged.Broadcast(InText);
}

void UEditableText::HandleOnTextCommitted(const FText& InText, ETextCommit::Type CommitMethod) { OnTextCommitted.Broadcast(InText, CommitMethod); }
