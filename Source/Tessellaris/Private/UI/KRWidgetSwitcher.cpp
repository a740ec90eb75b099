/*
 * Switches between pages, giving menus time to animate out and in, and fades the whole switcher
 * out when no page is wanted. SetActiveWidgetIndex first lets an active menu exit and remembers
 * the next page; ExitAnimationTookToLong later enters that page if it is a menu or shows it at
 * once if not. Timers bound both phases, so a menu that doesn't finish can't block the switch. The
 * pending, entering and exiting pointers hold the state of the transition, and EndTransition
 * clears them.
 */
#include "UI/KRWidgetSwitcher.h"

#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "TimerManager.h"
#include "UI/KRMenuBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWidgetSwitcher )

/** How long a menu may take to enter or to leave, in seconds. */
static constexpr float MenuAnimationTimeout = 3.f;
/** The time between two steps of a fade-out, in seconds. */
static constexpr float FadeInterval = 0.05f;

// Null without an owning local player. Timers are then neither started nor stopped, and a fade-out
// isn't begun.
UWorld* UKRWidgetSwitcher::GetPlayerWorld() const
{
	const ULocalPlayer* const Player = GetOwningLocalPlayer();
	return Player ? Player->GetWorld() : nullptr;
}

void UKRWidgetSwitcher::StartTimer( FTimerHandle& handle, void ( UKRWidgetSwitcher::*callback )(), float seconds, bool loop )
{
	if( UWorld* const World = GetPlayerWorld() )
	{
		World->GetTimerManager().SetTimer( handle, this, callback, seconds, loop );
	}
}

void UKRWidgetSwitcher::StopTimer( FTimerHandle& handle )
{
	if( UWorld* const World = GetPlayerWorld() )
	{
		World->GetTimerManager().ClearTimer( handle );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Transitions

void UKRWidgetSwitcher::SetActiveWidgetIndex( int32 index )
{
	UWidget* const OldPage = GetActiveWidget();
	UWidget* const PageAtIndex = GetWidgetAtIndex( index );
	UWidget* const NewPage = IsValid( PageAtIndex ) ? PageAtIndex : nullptr;
	UKRMenuBase* const OldMenu = Cast<UKRMenuBase>( OldPage );
	// Undoes a fade-out in progress. If its timer kept running, it would later switch to page 0
	// over the new page.
	SetRenderOpacity( 1.f );
	StopTimer( mFadeTimerHandle );
	if( IsValid( OldMenu ) )
	{
		StopTimer( mEnterTimerHandle );
		mPendingNewWidget = NewPage;
		mExitingWidget = OldMenu;
		mEnteringWidget = nullptr;
		// The state and the timer are set before MenuExit, so that an exit ending within that call
		// finds the next page and a timer to stop.
		StartTimer( mExitTimerHandle, &UKRWidgetSwitcher::ExitAnimationTookToLong, MenuAnimationTimeout );
		OldMenu->MenuExit( NewPage, false );
	}
	else
	{
		StopTimer( mExitTimerHandle );
		if( UKRMenuBase* const NewMenu = Cast<UKRMenuBase>( NewPage ) )
		{
			EnterMenu( *NewMenu, OldPage );
		}
		else
		{
			ShowAtOnce( NewPage );
		}
	}
	mOnWidgetSet.Broadcast( OldPage, GetActiveWidget() );
}

void UKRWidgetSwitcher::EnterMenu( UKRMenuBase& menu, UWidget* previousPage )
{
	mPendingNewWidget = nullptr;
	mExitingWidget = nullptr;
	mEnteringWidget = &menu;
	// The base class is called because this class's own version would treat the menu now active as
	// one to be left.
	Super::SetActiveWidgetIndex( GetChildIndex( &menu ) );
	StartTimer( mEnterTimerHandle, &UKRWidgetSwitcher::EnterAnimationTookToLong, MenuAnimationTimeout );
	menu.MenuEnter( previousPage );
}

void UKRWidgetSwitcher::ShowAtOnce( UWidget* page )
{
	StopTimer( mExitTimerHandle );
	EndTransition();
	const int32 Index = GetChildIndex( page );
	// Without a page that is a child here, the transition still ends but the active index stays as
	// it was.
	if( Index != INDEX_NONE )
	{
		Super::SetActiveWidgetIndex( Index );
	}
}

void UKRWidgetSwitcher::ExitAnimationTookToLong()
{
	StopTimer( mExitTimerHandle );
	// The pending page may have been removed or destroyed in the meantime.
	UWidget* const NewPage = IsValid( mPendingNewWidget ) && HasChild( mPendingNewWidget ) ? mPendingNewWidget.Get() : nullptr;
	if( UKRMenuBase* const NewMenu = Cast<UKRMenuBase>( NewPage ) )
	{
		EnterMenu( *NewMenu, GetActiveWidget() );
	}
	else
	{
		ShowAtOnce( NewPage );
	}
}

void UKRWidgetSwitcher::EnterAnimationTookToLong()
{
	// A menu that is being left may still report the end of its entry. The page that follows it must not get lost.
	if( !mExitingWidget )
	{
		EndTransition();
	}
}

void UKRWidgetSwitcher::EndTransition()
{
	StopTimer( mEnterTimerHandle );
	mPendingNewWidget = nullptr;
	mEnteringWidget = nullptr;
	mExitingWidget = nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Fading

void UKRWidgetSwitcher::SetActiveWidget( UWidget* widget )
{
	if( widget )
	{
		const int32 Index = GetChildIndex( widget );
		if( Index != INDEX_NONE )
		{
			// Goes through the transitions above. A widget that isn't a child is ignored.
			SetActiveWidgetIndex( Index );
		}
		return;
	}
	if( const UWorld* const World = GetPlayerWorld() )
	{
		// Listeners hear of the empty page at once, while the active index changes when the fade
		// has ended.
		mFadeStartTime = float( World->GetTimeSeconds() );
		StartTimer( mFadeTimerHandle, &UKRWidgetSwitcher::FadeOut, FadeInterval, true );
		mOnWidgetSet.Broadcast( GetActiveWidget(), nullptr );
	}
}

void UKRWidgetSwitcher::FadeOut()
{
	const UWorld* const World = GetPlayerWorld();
	const float ElapsedTime = World ? float( World->GetTimeSeconds() ) - mFadeStartTime : mFadeOutTime;
	// With mFadeOutTime at 0.5, the step after 0.05 seconds gives 1 - 0.05 / 0.5 = 0.9, and at 0.5
	// seconds 0 is reached. A missing world or a fade time of zero also gives 0 and ends the fade
	// at this step.
	const float Alpha = mFadeOutTime > 0.f ? 1.f - ElapsedTime / mFadeOutTime : 0.f;
	if( Alpha <= 0.f )
	{
		StopTimer( mFadeTimerHandle );
		// Calls the base class, since this class's own version would set the opacity back to 1 and
		// start a menu's exit.
		Super::SetActiveWidgetIndex( 0 );
	}
	SetRenderOpacity( FMath::Max( Alpha, 0.f ) );
}

bool UKRWidgetSwitcher::IsFadingOut() const
{
	const UWorld* const World = GetPlayerWorld();
	return World && World->GetTimerManager().IsTimerActive( mFadeTimerHandle );
}

// ---------------------------------------------------------------------------------------------------------------------

bool UKRWidgetSwitcher::CanSwitchWidget( UWidget* buttonWidget ) const
{
	UWidget* const Page = GetActiveWidget();
	// Switching is allowed unless the page implements the interface and answers that it overrides
	// the switch.
	return !Page || !Page->GetClass()->ImplementsInterface( UKRWidgetSwitcherInterface::StaticClass() )
		|| !IKRWidgetSwitcherInterface::Execute_OverrideSwitching( Page, buttonWidget );
}

void UKRWidgetSwitcher::RemoveFromParent()
{
	Super::RemoveFromParent();
	if( UKRMenuBase* const Menu = Cast<UKRMenuBase>( GetActiveWidget() ) )
	{
		Menu->MenuExit( nullptr, true );
	}
}

void UKRWidgetSwitcher::ReleaseSlateResources( bool releaseChildren )
{
	Super::ReleaseSlateResources( releaseChildren );
	// An exit timer that still fires after this finds no pending page and leaves the active index
	// alone.
	mPendingNewWidget = nullptr;
	mEnteringWidget = nullptr;
	mExitingWidget = nullptr;
}
