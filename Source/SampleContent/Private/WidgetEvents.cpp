/*
 * Fills the text blocks of widgets from the data that their owners hold, and starts audio
 * messages. The text blocks are found by name, and a widget that lacks one is left as it is.
 */
#include "WidgetEvents.h"

#include "Components/TextBlock.h"
#include "UI/KRAudioMessage.h"
#include "UI/KRDebugOverlayWidget.h"
#include "UI/KRPlayerNameTagWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( WidgetEvents )

void UWidgetEvents::StartMessage( UKRAudioMessage* message ) { message->StartPlayback(); }

FText UWidgetEvents::GetMessageText( UKRAudioMessage* message )
{
	const FText Override = message->GetOverrideText();
	// An override text takes the place of the subtitle. The subtitle is read anew at each call, so
	// a caller must ask again to follow the message.
	return Override.IsEmpty() ? message->GetCurrentSubtitle().Subtitle : Override;
}

void UWidgetEvents::ShowDebugLines( UKRDebugOverlayWidget* overlay, const TArray<FString>& debugOverlayData )
{
	if( UTextBlock* const Lines = Cast<UTextBlock>( overlay->GetWidgetFromName( TEXT( "Lines" ) ) ) )
	{
		// Puts each entry on its own line: "A" and "B" become two lines in one text block, with no
		// line break after the last.
		Lines->SetText( FText::FromString( FString::Join( debugOverlayData, TEXT( "\n" ) ) ) );
	}
}

void UWidgetEvents::ShowPlayerName( UKRPlayerNameTagWidget* nameTag )
{
	if( UTextBlock* const Name = Cast<UTextBlock>( nameTag->GetWidgetFromName( TEXT( "Name" ) ) ) )
	{
		Name->SetText( FText::FromString( nameTag->mPlayerName ) );
		Name->SetColorAndOpacity( nameTag->mPlayerColor );
	}
}
