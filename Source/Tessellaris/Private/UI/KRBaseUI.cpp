/*
 * Shows popups one at a time. Requests wait in mPopupDataQueue, and each tick takes the first one
 * if no popup is active. While its widget is being created, the request is held in
 * mPendingPopupData, where it can still be withdrawn; only then do its delegates and content go to
 * the widget.
 */
#include "UI/KRBaseUI.h"

#include "GameFramework/PlayerController.h"
#include "UI/KRHUDBase.h"
#include "UI/KRPopupWidget.h"
#include "UI/KRPopupWidgetContent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBaseUI )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPopupData )

// A pending popup has left the queue, and its widget doesn't hold its objects yet, so they are
// kept from garbage collection here.
void UKRBaseUI::AddReferencedObjects( UObject* inThis, FReferenceCollector& collector )
{
	if( TOptional<FPopupData>& Pending = CastChecked<UKRBaseUI>( inThis )->mPendingPopupData )
	{
		collector.AddReferencedObject( Pending->Instigator );
		collector.AddReferencedObject( Pending->PopupContent );
	}
	Super::AddReferencedObjects( inThis, collector );
}

void UKRBaseUI::NativeConstruct()
{
	RegisterWithHUD();
	Super::NativeConstruct();
}

void UKRBaseUI::RegisterWithHUD()
{
	const APlayerController* const Player = GetOwningPlayer();
	if( AKRHUDBase* const HUD = Player ? Player->GetHUD<AKRHUDBase>() : nullptr )
	{
		HUD->SetBaseUI( this );
	}
}

void UKRBaseUI::NativeTick( const FGeometry& geometry, float deltaTime )
{
	ShowNextPopup();
	Super::NativeTick( geometry, deltaTime );
}

void UKRBaseUI::ShowNextPopup()
{
	if( !mPopupDataQueue.IsEmpty() && !mActivePopup )
	{
		ShowPopup();
	}
}

void UKRBaseUI::AddPopup( FText Title, FText Body, const FPopupConfirmClicked& ConfirmClickDelegate, EPopupId PopupID, TSubclassOf<UUserWidget> popupClass )
{
	FPopupData Data;
	Data.Title = Title;
	Data.Body = Body;
	Data.ID = PopupID;
	Data.PopupClass = popupClass;
	Data.PopupConfirmClickedDelegate = ConfirmClickDelegate;
	AddPopupToQueue( Data );
}

void UKRBaseUI::ShowPopup()
{
	if( mPopupDataQueue.IsEmpty() )
	{
		return;
	}
	mPendingPopupData = mPopupDataQueue[ 0 ];
	mPopupDataQueue.RemoveAt( 0 );
	// Gets a copy, because mPendingPopupData may be reset while the widget is being created.
	mActivePopup = CreatePopupWidget( FPopupData( *mPendingPopupData ) );
	// An empty value means that this content was cleared during creation, so the new widget is
	// closed at once.
	if( !mPendingPopupData )
	{
		ClosePopup();
		return;
	}
	if( mActivePopup )
	{
		mActivePopup->mPopupConfirmClickedDelegate = mPendingPopupData->PopupConfirmClickedDelegate;
		mActivePopup->mPopupClosedDelegate = mPendingPopupData->PopupClosedDelegate;
		mActivePopup->mRestoreFocusWidget = mPendingPopupData->RestoreFocusWidget;
		mActivePopup->mContent = mPendingPopupData->PopupContent;
	}
	// The request is gone from the queue by now, so it is dropped even if no widget was created.
	mPendingPopupData.Reset();
}

// Drops the first waiting popup, not the one on the screen.
void UKRBaseUI::PopPopupQueue()
{
	if( mPopupDataQueue.IsEmpty() )
	{
		return;
	}
	// The delegate may change the queue.
	const FPopupClosed Closed = mPopupDataQueue[ 0 ].PopupClosedDelegate;
	mPopupDataQueue.RemoveAt( 0 );
	Closed.ExecuteIfBound( false );
}

void UKRBaseUI::ClearPopupQueueOfClass( TSubclassOf<UUserWidget> widgetClass )
{
	// Needs the exact class, so popups of a derived class stay. Unlike PopPopupQueue, it doesn't
	// call the closed delegates.
	mPopupDataQueue.RemoveAll( [ widgetClass ]( const FPopupData& popup ) { return popup.PopupClass == widgetClass; } );
}

void UKRBaseUI::ClearPopupQueueAndPopupOfContentClass( TSubclassOf<UUserWidget> widgetClass )
{
	// A base class of all contents, such as UUserWidget, names no kind of content.
	const bool IsContentClass = widgetClass && widgetClass->IsChildOf( UKRPopupWidgetContent::StaticClass() );
	// Derived content classes match too. The test is applied to waiting, active and pending popups
	// alike, since the content can be in any of these places.
	const auto IsOfClass = [ & ]( const UKRPopupWidgetContent* content ) { return content && IsContentClass && content->IsA( widgetClass ); };
	mPopupDataQueue.RemoveAll( [ &IsOfClass ]( const FPopupData& popup ) { return IsOfClass( popup.PopupContent ); } );
	if( mActivePopup && IsOfClass( mActivePopup->GetContent() ) )
	{
		ClosePopup();
	}
	if( mPendingPopupData && IsOfClass( mPendingPopupData->PopupContent ) )
	{
		mPendingPopupData.Reset();
	}
}
