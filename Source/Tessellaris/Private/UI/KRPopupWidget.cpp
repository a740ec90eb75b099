/*
 * Reports the outcome of a popup through two delegates. CallPopupConfirmClicked runs the confirm
 * delegate before the closed one; CallPopupClosedClicked runs the closed one first, and the other
 * only if confirmed.
 */
#include "UI/KRPopupWidget.h"

#include "Framework/Application/SlateApplication.h"
#include "UI/KRPopupWidgetContent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPopupWidget )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPopupWidgetContent )

void UKRPopupWidget::RestoreFocus() const
{
	const TSharedPtr<SWidget> Widget = mRestoreFocusWidget.Pin();
	if( Widget && FSlateApplication::IsInitialized() )
	{
		FSlateApplication::Get().SetUserFocus( 0, Widget, EFocusCause::SetDirectly );
	}
}

void UKRPopupWidget::CallPopupConfirmClicked()
{
	// Focus goes back first, so a handler that moves it elsewhere has the last word.
	RestoreFocus();
	mPopupConfirmClickedDelegate.ExecuteIfBound();
	mPopupClosedDelegate.ExecuteIfBound( true );
}

void UKRPopupWidget::CallPopupClosedClicked( bool confirm )
{
	RestoreFocus();
	mPopupClosedDelegate.ExecuteIfBound( confirm );
	if( confirm )
	{
		mPopupConfirmClickedDelegate.ExecuteIfBound();
	}
}
