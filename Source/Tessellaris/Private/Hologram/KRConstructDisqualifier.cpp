/*
 * Reads the text and the softness of a disqualifier from its class's default object, so callers
 * pass classes around and need no instance.
 */
#include "Hologram/KRConstructDisqualifier.h"

#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConstructDisqualifier )

FText UKRConstructDisqualifier::GetDisqualifyingText( TSubclassOf<UKRConstructDisqualifier> inClass )
{
	if( !inClass )
	{
		UE_LOG( LogGame, Warning, TEXT( "UKRConstructDisqualifier::GetDisqualifyingText, class was nullptr." ) );
		return FText::FromString( TEXT( "N/A" ) );
	}
	return inClass.GetDefaultObject()->mDisqfualifyingText;
}

bool UKRConstructDisqualifier::GetIsSoftDisqualifier( TSubclassOf<UKRConstructDisqualifier> inClass )
{
	// A null class counts as a hard disqualifier, after a warning.
	if( !inClass )
	{
		UE_LOG( LogGame, Warning, TEXT( "UKRConstructDisqualifier::GetIsSoftDisqualifier, class was nullptr." ) );
		return false;
	}
	return inClass.GetDefaultObject()->mIsSoftDisqualifier;
}
