#pragma once

#include "UI/KRPopupWidget.h"
#include "PopupDialog.generated.h"

/** A popup with a button to confirm and one to cancel. */
UCLASS()
class SAMPLECONTENT_API UPopupDialog : public UKRPopupWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	/** Closes the popup as the cancel button does, and leaves the windows below it open. */
	void OnEscapePressed_Implementation() override;

	/** What the two buttons do. */
	UFUNCTION()
	void OnConfirm();
	UFUNCTION()
	void OnCancel();

	/** The keys of the two buttons. The popup keeps all keys from the game, and so must answer the pause key itself. */
	UFUNCTION()
	FEventReply OnConfirmKey();
	UFUNCTION()
	FEventReply OnCancelKey();

private:
	void Close();
};
