/*
 * Shows a status text on a Slate loading screen. The text is stored as well as forwarded, so one
 * set before the Slate widget exists is applied by SynchronizeProperties once RebuildWidget has
 * created it.
 */
#include "UI/KRLoadingScreen.h"

#include "SKRMinimalLoadingScreen.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLoadingScreen )

void UKRLoadingScreen::SetStatusText( const FText& inText )
{
	mStatusText = inText;
	if( mLoadingScreen )
	{
		mLoadingScreen->SetLoadingText( mStatusText );
	}
}

TSharedRef<SWidget> UKRLoadingScreen::RebuildWidget()
{
	SAssignNew( mLoadingScreen, SKRMinimalLoadingScreen );
	return mLoadingScreen.ToSharedRef();
}

void UKRLoadingScreen::SynchronizeProperties()
{
	Super::SynchronizeProperties();
	SetStatusText( mStatusText );
}

void UKRLoadingScreen::ReleaseSlateResources( bool releaseChildren )
{
	Super::ReleaseSlateResources( releaseChildren );
	mLoadingScreen.Reset();
}
