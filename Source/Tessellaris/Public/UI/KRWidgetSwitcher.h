#pragma once

#include "Components/WidgetSwitcher.h"
#include "Engine/TimerHandle.h"
#include "UObject/Interface.h"
#include "KRWidgetSwitcher.generated.h"

class UKRMenuBase;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnActiveWidgetSet, UWidget*, oldWidget, UWidget*, newWidget );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnMenuAnimDone );

UINTERFACE( Blueprintable )
class TESSELLARIS_API UKRWidgetSwitcherInterface : public UInterface
{
	GENERATED_BODY()
};

/** A page that can refuse to be left. */
class TESSELLARIS_API IKRWidgetSwitcherInterface
{
	GENERATED_BODY()

public:
	/** Returns whether the page stays, although the player has pressed the button of another one. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Widget Switcher" )
	bool OverrideSwitching( UWidget* buttonWidget );
	virtual bool OverrideSwitching_Implementation( UWidget* buttonWidget ) { return false; }
};

/**
 * Shows one of several pages. A page that is a UKRMenuBase is left only when it reports the end of its animation, or after three seconds. Other pages
 * are left at once.
 *
 * Without an owning local player there are no timers, so a page that never reports stays.
 */
UCLASS()
class TESSELLARIS_API UKRWidgetSwitcher : public UWidgetSwitcher
{
	GENERATED_BODY()

public:
	void SetActiveWidgetIndex( int32 index ) override;
	/** Null fades the switcher out, and then shows the first page, invisibly. Changing the page ends that. */
	void SetActiveWidget( UWidget* widget ) override;
	void RemoveFromParent() override;
	void ReleaseSlateResources( bool releaseChildren ) override;

	/** Shows the page that the old one has made room for. The shown page stays if there is none. */
	void ExitAnimationTookToLong();
	/** Ends the transition, unless the menu is being left already. */
	void EnterAnimationTookToLong();

	UFUNCTION( BlueprintPure, Category = "Widget Switcher" )
	bool IsFadingOut() const;
	/** Returns whether the shown page lets a button change the page. */
	UFUNCTION( BlueprintCallable, Category = "Widget Switcher" )
	bool CanSwitchWidget( UWidget* buttonWidget ) const;

	/** Broadcast after each request, with the page that was shown and the one that is shown now. While a menu leaves, both are that menu. */
	UPROPERTY( BlueprintAssignable, Category = "Widget Switcher" )
	FOnActiveWidgetSet mOnWidgetSet;

	/** For content; no code broadcasts it. */
	UPROPERTY( BlueprintAssignable, BlueprintCallable, Category = "Widget Switcher" )
	FOnMenuAnimDone mOnFadoutDone;

protected:
	/** The duration of a fade-out, in seconds. */
	UPROPERTY( EditAnywhere, Category = "Widget Switcher" )
	float mFadeOutTime = 0.25f;

private:
	void FadeOut();
	/** Shows a menu, and lets it play its entry. */
	void EnterMenu( UKRMenuBase& menu, UWidget* previousPage );
	/** Shows a page without an animation, and ends the transition. Null shows no other page. */
	void ShowAtOnce( UWidget* page );
	void EndTransition();
	/** Returns the world whose timers the switcher uses; null without an owning local player. */
	UWorld* GetPlayerWorld() const;
	void StartTimer( FTimerHandle& handle, void ( UKRWidgetSwitcher::*callback )(), float seconds, bool loop = false );
	void StopTimer( FTimerHandle& handle );

	/** When the fade-out began, in seconds of the world's time. */
	float mFadeStartTime = 0.f;
	FTimerHandle mEnterTimerHandle;
	FTimerHandle mExitTimerHandle;
	FTimerHandle mFadeTimerHandle;

	/** The page that follows the menu that is being left. */
	UPROPERTY( Transient )
	TObjectPtr<UWidget> mPendingNewWidget;

	UPROPERTY( Transient )
	TObjectPtr<UKRMenuBase> mEnteringWidget;

	UPROPERTY( Transient )
	TObjectPtr<UKRMenuBase> mExitingWidget;
};
