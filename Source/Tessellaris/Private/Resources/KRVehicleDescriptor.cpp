/*
 * Answers what a vehicle item shows and builds by looking at its vehicle class. Name, description
 * and hologram are read from the default object of that class, so a change to the vehicle shows up
 * here without a second copy to maintain. If no class is set, these three fall back to a fixed
 * result instead of failing.
 */
#include "Resources/KRVehicleDescriptor.h"

#include "Hologram/KRHologram.h"
#include "Resources/DescriptorAccess.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVehicleDescriptor )

const FText UKRVehicleDescriptor::mOverrideDisplayNameAndDescription = FText::FromString( FString() );

UKRVehicleDescriptor::UKRVehicleDescriptor()
{
	mUseDisplayNameAndDescription = false;
	mDisplayName = mOverrideDisplayNameAndDescription;
	mDescription = mOverrideDisplayNameAndDescription;
}

FText UKRVehicleDescriptor::GetItemNameInternal() const
{
	const AKRVehicle* const Vehicle = mVehicleClass.GetDefaultObject();
	if( !Vehicle )
	{
		// The name is the one getter here that logs an unset class itself.
		UE_LOG( LogGame, Warning, TEXT( "KRVehicleDescriptor::GetItemNameInternal: class was nullptr." ) );
		return FText::AsCultureInvariant( TEXT( "N/A" ) );
	}
	return Vehicle->mDisplayName;
}

FText UKRVehicleDescriptor::GetItemDescriptionInternal() const
{
	const AKRVehicle* const Vehicle = mVehicleClass.GetDefaultObject();
	// An unset class gives an empty text.
	return Vehicle ? Vehicle->mDescription : FText();
}

TSubclassOf<AKRHologram> UKRVehicleDescriptor::GetHologramClassInternal() const
{
	const AKRVehicle* const Vehicle = mVehicleClass.GetDefaultObject();
	return Vehicle ? Vehicle->mHologramClass : nullptr;
}

TSubclassOf<AActor> UKRVehicleDescriptor::GetBuildClassInternal() const { return mVehicleClass; }

TSubclassOf<AKRVehicle> UKRVehicleDescriptor::GetVehicleClass( TSubclassOf<UKRVehicleDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRVehicleDescriptor::mVehicleClass, nullptr, TEXT( "KRVehicleDescriptor::GetVehicleClass" ) );
}
