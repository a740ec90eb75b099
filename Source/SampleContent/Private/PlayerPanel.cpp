/*
 * Shows the crosshair that the HUD announces, by copying its visibility, texture and colour to the
 * image named Crosshair.
 */
#include "PlayerPanel.h"

#include "Components/Image.h"
#include "Engine/Texture2D.h"
#include "GameFramework/PlayerController.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( PlayerPanel )

void UPlayerPanel::NativeConstruct()
{
	Super::NativeConstruct();
	const APlayerController* const Controller = GetOwningPlayer();
	if( AKRHUD* const HUD = Controller ? Controller->GetHUD<AKRHUD>() : nullptr )
	{
		// The binding must come before the state is set again below, or that first announcement
		// would be missed. AddUnique keeps a second construction from binding twice.
		HUD->mOnCrosshairUpdated.AddUniqueDynamic( this, &UPlayerPanel::OnCrosshairUpdated );
		HUD->SetCrosshairState( HUD->GetCrosshairState() ); // The HUD tells the present crosshair only when it is set.
	}
}

void UPlayerPanel::OnCrosshairUpdated( bool visible, UTexture2D* texture, FLinearColor color )
{
	if( UImage* const Crosshair = Cast<UImage>( GetWidgetFromName( TEXT( "Crosshair" ) ) ) )
	{
		Crosshair->SetBrushFromTexture( texture );
		Crosshair->SetColorAndOpacity( color );
		Crosshair->SetVisibility( visible ? ESlateVisibility::HitTestInvisible : ESlateVisibility::Collapsed );
	}
}
