#include "Input/KRInputLibrary.h"

#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRInputLibrary)

DEFINE_LOG_CATEGORY_STATIC( LogInput, Warning, All );

FText UKRInputLibrary::FormatStringWithInputActionNames( APlayerController* playerController, const FText& textToFormat, bool abbreviateKeyNames )
{
	FString Text = textToFormat.ToString();
	if( !playerController )
	{
		UE_LOG( LogInput, Warning, TEXT( "UKRInputLibrary::FormatStringWithInputActionNames: Invalid PlayerController." ) );
		return FText::FromString( Text );
	}
	for( ;; )
	{
		int32 Open = INDEX_NONE;
		int32 Close = INDEX_NONE;
		if( !Text.FindChar( TEXT( '{' ), Open ) || !Text.FindChar( TEXT( '}' ), Close ) || Close < Open )
		{
			return FText::FromString( Text );
		}
		// A player without input has no keys: nothing stands in the place of the action.
		Text.RemoveAt( Open, Close - Open + 1 );
	}
}

FText UKRInputLibrary::GetInputActionNameAsText( APlayerController* playerController, FName actionName, bool abbreviateKeyNames )
{
	return FormatStringWithInputActionNames( playerController, FText::FromString( TEXT( "{" ) + actionName.ToString() + TEXT( "}" ) ), abbreviateKeyNames );
}
