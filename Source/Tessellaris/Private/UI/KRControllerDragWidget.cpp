/*
 * Calls HandleFocusChanged whenever Slate is about to move the focus, from NativeConstruct until
 * NativeDestruct, regardless of which widgets lose or gain it.
 */
#include "UI/KRControllerDragWidget.h"

#include "Framework/Application/SlateApplication.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRControllerDragWidget )

void UKRControllerDragWidget::NativeConstruct()
{
	Super::NativeConstruct();
	if( FSlateApplication::IsInitialized() )
	{
		mFocusChangingHandle = FSlateApplication::Get().OnFocusChanging().AddUObject( this, &UKRControllerDragWidget::HandleSlateFocusChanging );
	}
}

void UKRControllerDragWidget::NativeDestruct()
{
	Super::NativeDestruct();
	// Slate may already be shut down when the widget goes; then there is no delegate to leave and
	// the handle is merely reset.
	if( mFocusChangingHandle.IsValid() && FSlateApplication::IsInitialized() )
	{
		FSlateApplication::Get().OnFocusChanging().Remove( mFocusChangingHandle );
	}
	mFocusChangingHandle.Reset();
}

void UKRControllerDragWidget::HandleSlateFocusChanging( const FFocusEvent& focusEvent, const FWeakWidgetPath& oldPath, const TSharedPtr<SWidget>& oldWidget,
	const FWidgetPath& newPath, const TSharedPtr<SWidget>& newWidget )
{
	HandleFocusChanged();
}
