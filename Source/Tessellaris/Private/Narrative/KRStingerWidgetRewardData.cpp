/*
 * Reads the icon text and icon texture of a reward from the default object of its class, so that
 * no instance has to be created.
 */
#include "Narrative/KRStingerWidgetRewardData.h"

#include "Engine/Texture2D.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStingerWidgetRewardData )

FText UKRStingerWidgetRewardData::GetIconText( TSubclassOf<UKRStingerWidgetRewardData> inClass )
{
	UE_CLOG( !inClass, LogGame, VeryVerbose, TEXT( "KRStingerWidgetRewardData::GetIconText: class was nullptr." ) );
	// Without a class the caller still gets a text to show, whereas GetIconTexture returns null.
	return inClass ? inClass.GetDefaultObject()->mIconText : FText::FromString( TEXT( "N/A" ) );
}

UTexture2D* UKRStingerWidgetRewardData::GetIconTexture( TSubclassOf<UKRStingerWidgetRewardData> inClass )
{
	UE_CLOG( !inClass, LogGame, VeryVerbose, TEXT( "KRStingerWidgetRewardData::GetIconTexture: class was nullptr." ) );
	return inClass ? inClass.GetDefaultObject()->mIconTexture.Get() : nullptr;
}
