#include "Components/EditableText.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EditableText)

void UEditableText::SetText(FText InText)
{
	Text = InText;
	if (MyEditableText)
	{
		MyEditableText->SetText(Text);
	}
}

void UEditableText::SynchronizeProperties()
{
	Super::SynchronizeProperties();
	MyEditableText->SetText(Text);
}

void UEditableText::ReleaseSlateResources(bool bReleaseChildren)
{
	Super::ReleaseSlateResources(bReleaseChildren);
	MyEditableText.Reset();
}

TSharedRef<SWidget> UEditableText::RebuildWidget()
{
	MyEditableText = MakeShared<SEditableText>();
	MyEditableText->SetTypeName(TEXT("SEditableText"));
	return MyEditableText.ToSharedRef();
}
