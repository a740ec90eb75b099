/*
 * Hands focus that this widget receives on to its inner button, and leaves the event to the base
 * class when there is no button.
 */
#include "UI/KRButtonWidget.h"

#include "Components/Button.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRButtonWidget )

FReply UKRButtonWidget::NativeOnFocusReceived( const FGeometry& geometry, const FFocusEvent& focusEvent )
{
	if( !mButton.IsValid() )
	{
		return Super::NativeOnFocusReceived( geometry, focusEvent );
	}
	mButton->SetUserFocus( GetOwningPlayer() );
	return FReply::Unhandled();
}
