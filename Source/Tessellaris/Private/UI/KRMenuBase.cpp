/*
 * Reports the end of the menu's enter or exit animation to the widget switcher that holds it. With
 * another kind of parent, or once the Slate resources are released, nothing is reported.
 */
#include "UI/KRMenuBase.h"

#include "UI/KRWidgetSwitcher.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMenuBase )

void UKRMenuBase::NativeConstruct()
{
	Super::NativeConstruct();
	mCachedOwner = Cast<UKRWidgetSwitcher>( GetParent() );
}

void UKRMenuBase::ReleaseSlateResources( bool releaseChildren )
{
	Super::ReleaseSlateResources( releaseChildren );
	mCachedOwner = nullptr;
}

void UKRMenuBase::OnMenuEnterDone()
{
	if( mCachedOwner )
	{
		mCachedOwner->EnterAnimationTookToLong();
	}
}

void UKRMenuBase::OnMenuExitDone()
{
	if( mCachedOwner )
	{
		mCachedOwner->ExitAnimationTookToLong();
	}
}
