#pragma once

#include "Misc/Optional.h"
#include "UI/KRPopupData.h"
#include "KRBaseUI.generated.h"

class UKRPopupWidget;

/** The root widget of a local player's user interface. It shows popups one after the other, in the order in which they were queued. */
UCLASS()
class TESSELLARIS_API UKRBaseUI : public UUserWidget
{
	GENERATED_BODY()

public:
	/** Reports what the popup that is being made refers to. */
	static void AddReferencedObjects( UObject* inThis, FReferenceCollector& collector );

	void NativeConstruct() override;
	void NativeTick( const FGeometry& geometry, float deltaTime ) override;

	UFUNCTION( BlueprintCallable, Category = "Popup" )
	void AddPopup( FText Title, FText Body, const FPopupConfirmClicked& ConfirmClickDelegate, EPopupId PopupID, TSubclassOf<UUserWidget> popupClass );
	void AddPopupToQueue( const FPopupData& popupData ) { mPopupDataQueue.Add( popupData ); }
	/** Shows the first popup of the queue. */
	void ShowPopup();

	/** Drops the first popup of the queue, and tells it that it was closed. */
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	void PopPopupQueue();
	/** Drops the queued popups of exactly this class, without telling them. */
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	void ClearPopupQueueOfClass( TSubclassOf<UUserWidget> widgetClass );
	/**
	 * Drops the queued popups with content of this class, without telling them. Closes such a popup if it is shown, or being made. Does nothing for a
	 * class that does not derive from UKRPopupWidgetContent.
	 */
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	void ClearPopupQueueAndPopupOfContentClass( TSubclassOf<UUserWidget> widgetClass );

	/** Returns the popup on the screen, or null. */
	UFUNCTION( BlueprintPure, Category = "Popup" )
	UKRPopupWidget* GetPopup() const { return mActivePopup; }
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	void SetPopup( UKRPopupWidget* inPopup ) { mActivePopup = inPopup; }

	/** Makes the popup and puts it on the screen. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Popup" )
	UKRPopupWidget* CreatePopupWidget( FPopupData popupData );
	/** Takes the popup off the screen. It must call SetPopup with null, or no other popup will be shown. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Popup" )
	void ClosePopup();

protected:
	/** Makes this the base UI of the owning player's HUD. */
	void RegisterWithHUD();
	/** Shows the next popup, unless one is on the screen. */
	void ShowNextPopup();

	UPROPERTY()
	TObjectPtr<UKRPopupWidget> mActivePopup;

	/** The popups that wait, oldest first. */
	UPROPERTY()
	TArray<FPopupData> mPopupDataQueue;

private:
	/** The popup that is being made. It is cleared if the popup is taken back meanwhile. */
	TOptional<FPopupData> mPendingPopupData;
};
