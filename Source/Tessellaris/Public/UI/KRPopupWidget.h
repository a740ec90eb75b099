#pragma once

#include "UI/KRInteractWidget.h"
#include "UI/KRPopupData.h"
#include "KRPopupWidget.generated.h"

/** A popup on the screen. Content builds it from its FPopupData, and calls these functions for its buttons. */
UCLASS( config=Game )
class TESSELLARIS_API UKRPopupWidget : public UKRInteractWidget
{
	GENERATED_BODY()

public:
	/** Calls the confirm delegate, and then the close delegate with true. */
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	void CallPopupConfirmClicked();
	/** Calls the close delegate and then, if the popup was confirmed, the confirm delegate. */
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	void CallPopupClosedClicked( bool confirm );

	UKRPopupWidgetContent* GetContent() const { return mContent; }

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Popup" )
	TObjectPtr<UObject> mInstigator;

private:
	friend class UKRBaseUI;

	void RestoreFocus() const;

	UPROPERTY()
	FPopupConfirmClicked mPopupConfirmClickedDelegate;

	UPROPERTY()
	FPopupClosed mPopupClosedDelegate;

	UPROPERTY( Transient )
	TObjectPtr<UKRPopupWidgetContent> mContent;

	TWeakPtr<SWidget> mRestoreFocusWidget;
};
