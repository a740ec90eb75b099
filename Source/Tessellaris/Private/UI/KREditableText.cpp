/*
 * Focuses the text field and selects its contents, so typing replaces them.
 */
#include "UI/KREditableText.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREditableText )

void UKREditableText::SetKeyboardFocusAndSelectAllText()
{
	SetKeyboardFocus();
	if( MyEditableText )
	{
		MyEditableText->SelectAllText();
	}
}
