/*
 * Ends a popup by button or key and reports the answer. Both ways run through OnConfirm or
 * OnCancel, which close the popup and then call its confirm or close callback.
 */
#include "PopupDialog.h"

#include "Components/Button.h"
#include "GameFramework/PlayerController.h"
#include "UI/KRBaseUI.h"
#include "UI/KRHUDBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( PopupDialog )

void UPopupDialog::NativeConstruct()
{
	Super::NativeConstruct();
	if( UButton* const Confirm = Cast<UButton>( GetWidgetFromName( TEXT( "Confirm" ) ) ) )
	{
		Confirm->OnClicked.AddUniqueDynamic( this, &UPopupDialog::OnConfirm );
	}
	if( UButton* const Cancel = Cast<UButton>( GetWidgetFromName( TEXT( "Cancel" ) ) ) )
	{
		Cancel->OnClicked.AddUniqueDynamic( this, &UPopupDialog::OnCancel );
	}
}

void UPopupDialog::Close()
{
	const APlayerController* const Player = GetOwningPlayer();
	const AKRHUDBase* const HUD = Player ? Player->GetHUD<AKRHUDBase>() : nullptr;
	UKRBaseUI* const BaseUI = HUD ? HUD->GetBaseUI() : nullptr;
	// Another popup may have taken this one's place, and that one must stay open.
	if( BaseUI && BaseUI->GetPopup() == this )
	{
		BaseUI->ClosePopup();
	}
}

void UPopupDialog::OnConfirm()
{
	// The popup goes first, so that it does not take the focus along that these calls restore.
	Close();
	CallPopupConfirmClicked();
}

void UPopupDialog::OnCancel()
{
	Close();
	CallPopupClosedClicked( false );
}

void UPopupDialog::OnEscapePressed_Implementation() { OnCancel(); }

FEventReply UPopupDialog::OnConfirmKey()
{
	// The key counts only while the button is visible, so a popup that hides it cannot be
	// confirmed by key. The key is reported as handled in either case.
	if( const UWidget* const Confirm = GetWidgetFromName( TEXT( "Confirm" ) ); Confirm && Confirm->IsVisible() )
	{
		OnConfirm();
	}
	return FEventReply( true );
}

FEventReply UPopupDialog::OnCancelKey()
{
	OnEscapePressed();
	return FEventReply( true );
}
