/*
 * Answers questions about a map area class from its class default object, so no instance is
 * needed. The getters go through FindMapArea, which logs the getter's name and returns null when
 * the class is null; the getter then gives back an empty text or a null class.
 */
#include "Map/KRMapArea.h"

#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapArea )

static const UKRMapArea* FindMapArea( TSubclassOf<UKRMapArea> inClass, const TCHAR* function )
{
	UE_CLOG( !inClass, LogGame, Warning, TEXT( "KRMapArea::%s: class was nullptr." ), function );
	return inClass ? inClass.GetDefaultObject() : nullptr;
}

FText UKRMapArea::GetAreaDisplayName( TSubclassOf<UKRMapArea> inClass )
{
	const UKRMapArea* const Area = FindMapArea( inClass, TEXT( "GetAreaDisplayName" ) );
	return Area ? Area->mDisplayName : FText();
}

FText UKRMapArea::GetUserSetAreaDisplayName( TSubclassOf<UKRMapArea> inClass )
{
	const UKRMapArea* const Area = FindMapArea( inClass, TEXT( "GetUserSetAreaDisplayName" ) );
	return Area ? Area->mUserSetDisplayName : FText();
}

TSubclassOf<UKRMapAreaZoneDescriptor> UKRMapArea::GetZoneType( TSubclassOf<UKRMapArea> inClass )
{
	const UKRMapArea* const Area = FindMapArea( inClass, TEXT( "GetZoneType" ) );
	return Area ? Area->mZoneType : nullptr;
}
