/*
 * Shows or collapses the child widget named mBackground; while shown it takes no hit tests, and a
 * layout without one is left as it is.
 */
#include "Signs/KRSignPrefabWidget.h"

#include "Components/Image.h"
#include "Components/RichTextBlock.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignPrefabWidget )

void UKRSignPrefabWidget::OnToggleBackground( bool show )
{
	if( UWidget* const Background = GetWidgetFromName( TEXT( "mBackground" ) ) )
	{
		Background->SetVisibility( show ? ESlateVisibility::HitTestInvisible : ESlateVisibility::Collapsed );
	}
}
