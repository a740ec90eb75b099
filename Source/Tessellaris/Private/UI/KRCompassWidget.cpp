/*
 * Puts a Slate compass on the screen and answers its questions about the game through the HUD of
 * the owning player. The player or the HUD may be missing; then there are no entries and the
 * compass is not hidden.
 */
#include "UI/KRCompassWidget.h"

#include "GameFramework/PlayerController.h"
#include "UI/KRHUD.h"
#include "UI/SCompassWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCompassWidget )

TSharedRef<SWidget> UKRCompassWidget::RebuildWidget()
{
	mCompass = SNew( SCompassWidget, this ).AnchorPoint( CompassAnchorPoint ).Width( CompassWidth );
	return mCompass.ToSharedRef();
}

void UKRCompassWidget::ReleaseSlateResources( bool releaseChildren )
{
	Super::ReleaseSlateResources( releaseChildren );
	mCompass.Reset();
}

TArray<FCompassEntry>& UKRCompassWidget::GetCompassEntries()
{
	AKRHUD* const HUD = GetOwningHUD();
	// The result is a reference, so mNoEntries stands in when there is no HUD to own the array.
	return HUD ? HUD->GetCompassEntries() : mNoEntries;
}

AKRHUD* UKRCompassWidget::GetOwningHUD() const
{
	const APlayerController* const Controller = GetOwningPlayer();
	return Controller ? Controller->GetHUD<AKRHUD>() : nullptr;
}

bool UKRCompassWidget::ShouldHideCompass() const
{
	const AKRHUD* const HUD = GetOwningHUD();
	return HUD && ( HUD->GetHiddenHUDMode() || HUD->GetTavriMode() || HUD->GetPartialTavriMode() );
}
