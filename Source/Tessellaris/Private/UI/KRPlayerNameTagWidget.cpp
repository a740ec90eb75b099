/*
 * Holds the data of a player's name tag and hides the tag along with the HUD. UpdatePlayerData
 * stores all values before OnPlayerDataUpdated fires, so that event sees a complete set.
 * Construction asks the owning player's character for an update and binds to his HUD.
 */
#include "UI/KRPlayerNameTagWidget.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/Texture2D.h"
#include "GameFramework/PlayerController.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerNameTagWidget )

void UKRPlayerNameTagWidget::NativeConstruct()
{
	Super::NativeConstruct();
	const APlayerController* const Player = GetOwningPlayer();
	if( !Player )
	{
		return;
	}
	if( AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( Player->GetPawn() ) )
	{
		Character->UpdatePlayerNameWidget();
	}
	if( AKRHUD* const HUD = Player->GetHUD<AKRHUD>() )
	{
		mCachedLocalHUD = HUD;
		HUD->mOnHiddenHUDModeChanged.AddUniqueDynamic( this, &UKRPlayerNameTagWidget::OnHiddenHUDModeChanged );
		// The delegate reports only later changes, so a HUD that is already hidden has to be
		// handled here.
		if( HUD->GetHiddenHUDMode() )
		{
			OnHiddenHUDModeChanged( true );
		}
	}
}

void UKRPlayerNameTagWidget::UpdatePlayerData( const FString& name, FLinearColor color, bool isOnline, bool isCheckmarked )
{
	mPlayerName = name;
	mPlayerColor = color;
	mIsPlayerOnline = isOnline;
	mIsPlayerCheckmarked = isCheckmarked;
	OnPlayerDataUpdated();
}

void UKRPlayerNameTagWidget::OnHiddenHUDModeChanged( bool hideHUD )
{
	if( IsValid( mCachedLocalHUD ) )
	{
		// The HUD's own state decides, not the argument.
		SetVisibility( mCachedLocalHUD->GetHiddenHUDMode() ? ESlateVisibility::Hidden : ESlateVisibility::Visible );
	}
}
