/*
 * Looks up the display name of a build gun mode on the default object of its class, and returns a
 * placeholder text when the class is null.
 */
#include "Equipment/KRBuildGunModeDescriptor.h"

#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildGunModeDescriptor )

FText UKRBuildGunModeDescriptor::GetDisplayName( TSubclassOf<UKRBuildGunModeDescriptor> modeClass )
{
	if( !modeClass )
	{
		UE_LOG( LogGame, VeryVerbose, TEXT( "UKRBuildGunModeDescriptor::GetDisplayName, class was nullptr." ) );
		return FText::FromString( TEXT( "N/A" ) );
	}
	return modeClass.GetDefaultObject()->mDisplayName;
}
