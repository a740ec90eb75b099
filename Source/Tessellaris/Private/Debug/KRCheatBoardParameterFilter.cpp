/*
 * Turns classes and assets into readable names for the cheat board's parameter lists and keeps
 * unwanted classes out of the list of items. The special filters prefer an item's, test's or
 * phase's own display name and fall back on the base version, which works from the object's name.
 */
#include "Debug/KRCheatBoardParameterFilter.h"

#include "Algo/AnyOf.h"
#include "Creature/KRCreatureDescriptor.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Progression/KRGamePhase.h"
#include "Resources/KRAnyUndefinedDescriptor.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Resources/KRNoneDescriptor.h"
#include "Resources/KROverflowDescriptor.h"
#include "Resources/KRVehicleDescriptor.h"
#include "Resources/KRWildCardDescriptor.h"
#include "Tests/KRGameplayTest.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCheatBoardParameterFilter )

FString IKRCheatBoardParameterFilter::GetPrettifiedClassName( UClass* inClass ) const
{
	// "BP_IronPlate_C" becomes "IronPlate". The prefix is removed wherever it occurs, the ending
	// only at the very end, and case does not matter for either.
	FString Name = GetNameSafe( inClass ).Replace( TEXT( "BP_" ), TEXT( "" ), ESearchCase::IgnoreCase );
	Name.RemoveFromEnd( TEXT( "_C" ), ESearchCase::IgnoreCase );
	return Name;
}

FString IKRCheatBoardParameterFilter::GetPrettifiedAssetName( UObject* asset ) const { return GetNameSafe( asset ); }

FString FKRCheatBoardParameterFilter_ItemDescriptor::GetPrettifiedClassName( UClass* inClass ) const
{
	const FText Name = inClass ? UKRItemDescriptor::GetItemName( inClass ) : FText::GetEmpty();
	// An item without a name, or no class at all, still gets the text of the base version.
	return Name.IsEmpty() ? IKRCheatBoardParameterFilter::GetPrettifiedClassName( inClass ) : Name.ToString();
}

bool FKRCheatBoardParameterFilter_ItemDescriptor::IsClassFilteredOut( UClass* inClass ) const
{
	// These are item descriptors too, so the parent check below would let them through. The list
	// is filled on the first call.
	static const UClass* const NoItems[] = {
		UKRBuildingDescriptor::StaticClass(),
		UKRFactoryCustomizationDescriptor::StaticClass(),
		UKRCreatureDescriptor::StaticClass(),
		UKRVehicleDescriptor::StaticClass(),
		UKRWildCardDescriptor::StaticClass(),
		UKRAnyUndefinedDescriptor::StaticClass(),
		UKROverflowDescriptor::StaticClass(),
		UKRNoneDescriptor::StaticClass(),
	};
	// The null and parent checks have to come first, because the form is read from the class as an
	// item descriptor.
	if( !inClass || !inClass->IsChildOf<UKRItemDescriptor>() || UKRItemDescriptor::GetForm( inClass ) != mForm )
	{
		return true;
	}
	// Classes derived from a listed one are left out as well.
	return Algo::AnyOf( NoItems, [ inClass ]( const UClass* base ) { return inClass->IsChildOf( base ); } );
}

FString FKRCheatBoardParameterFilter_GameplayTest::GetPrettifiedAssetName( UObject* asset ) const
{
	const UKRGameplayTest* const Test = Cast<UKRGameplayTest>( asset );
	// The cast gives null for an asset of another type, which then shows its plain name.
	return Test && !Test->mDisplayName.IsEmpty() ? Test->mDisplayName.ToString() : IKRCheatBoardParameterFilter::GetPrettifiedAssetName( asset );
}

FString FKRCheatBoardParameterFilter_GamePhase::GetPrettifiedAssetName( UObject* asset ) const
{
	const UKRGamePhase* const Phase = Cast<UKRGamePhase>( asset );
	return Phase && !Phase->mDisplayName.IsEmpty() ? Phase->mDisplayName.ToString() : IKRCheatBoardParameterFilter::GetPrettifiedAssetName( asset );
}
