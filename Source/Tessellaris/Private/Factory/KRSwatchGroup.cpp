/*
 * Supplies the display names of swatch groups: each constructor stores its text, and GetGroupName
 * reads it from the class default object, so no instance has to be made.
 */
#include "Factory/KRSwatchGroup.h"

#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSwatchGroup )

FText UKRSwatchGroup::GetGroupName( TSubclassOf<UKRSwatchGroup> inClass )
{
	if( !inClass )
	{
		UE_LOG( LogGame, Warning, TEXT( "KRSwatchGroup::GetGroupName: class was null" ) );
		return FText::FromString( TEXT( "N/A" ) );
	}
	return inClass.GetDefaultObject()->mGroupName;
}

// Translations are found by namespace and key, so changing either one detaches the existing ones.
UKRSwatchGroup_Standard::UKRSwatchGroup_Standard() { mGroupName = NSLOCTEXT( "SwatchGroups", "Standard", "Standard" ); }

UKRSwatchGroup_KorvalFoundation::UKRSwatchGroup_KorvalFoundation() { mGroupName = NSLOCTEXT( "SwatchGroups", "Foundations", "Foundations" ); }

UKRSwatchGroup_Pipeline::UKRSwatchGroup_Pipeline() { mGroupName = NSLOCTEXT( "SwatchGroups", "Pipelines", "Pipelines" ); }

UKRSwatchGroup_Vehicle::UKRSwatchGroup_Vehicle() { mGroupName = NSLOCTEXT( "SwatchGroups", "Vehicles", "Vehicles" ); }
