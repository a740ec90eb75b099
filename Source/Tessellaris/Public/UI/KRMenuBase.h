#pragma once

#include "UI/KRUserWidget.h"
#include "KRMenuBase.generated.h"

class UKRWidgetSwitcher;

/**
 * A page of a UKRWidgetSwitcher that enters and leaves with an animation. Content plays it, and calls OnMenuEnterDone or OnMenuExitDone at its end.
 */
UCLASS()
class TESSELLARIS_API UKRMenuBase : public UKRUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void ReleaseSlateResources( bool releaseChildren ) override;

	void MenuEnter( UWidget* prevMenu ) { OnMenuEnter( prevMenu ); }
	void MenuExit( UWidget* prevMenu, bool noAnimation ) { OnMenuExit( prevMenu, noAnimation ); }

	/** Called when the page is shown. prevMenu is the page before it. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Menu" )
	void OnMenuEnter( UWidget* prevMenu );
	/** Called when the page has to go. prevMenu is the page that will follow, or null. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Menu" )
	void OnMenuExit( UWidget* prevMenu, bool noAnimation );

	UFUNCTION( BlueprintCallable, Category = "Menu" )
	void OnMenuEnterDone();
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	void OnMenuExitDone();

private:
	/** Null unless the page is in a UKRWidgetSwitcher. */
	UPROPERTY( Transient )
	TObjectPtr<UKRWidgetSwitcher> mCachedOwner;
};
