/*
 * Answers questions about a building from the class default object of the buildable class that its
 * descriptor names, so nothing has to be spawned. The static getters take a descriptor class, find
 * its descriptor and go on to the building through FindBuilding. The power getters then cast that
 * building to the kinds that use or produce power, and fall back to zero for the rest.
 */
#include "Resources/KRBuildingDescriptor.h"

#include "Buildables/KRBuildableFactory.h"
#include "Buildables/KRBuildableGenerator.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableManufacturerVariablePower.h"
#include "Hologram/KRHologram.h"
#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildingDescriptor )

const FText UKRBuildingDescriptor::mOverrideDisplayNameAndDescription = FText::FromString( FString() );

UKRBuildingDescriptor::UKRBuildingDescriptor()
{
	// The name and description come from the buildable, through GetItemNameInternal and
	// GetItemDescriptionInternal, so the descriptor's own two texts only hold a shared
	// placeholder.
	mUseDisplayNameAndDescription = false;
	mDisplayName = mOverrideDisplayNameAndDescription;
	mDescription = mOverrideDisplayNameAndDescription;
}

// Null as long as no buildable class is set, because TSubclassOf then has no default object to
// give. Callers must check for it.
const AKRBuildable* UKRBuildingDescriptor::GetBuilding() const { return mBuildableClass.GetDefaultObject(); }

FText UKRBuildingDescriptor::GetItemNameInternal() const
{
	const AKRBuildable* const Building = GetBuilding();
	// Without a buildable the visible text is the literal word nullptr, not an empty text.
	return Building ? Building->mDisplayName : FText::FromString( TEXT( "nullptr" ) );
}

FText UKRBuildingDescriptor::GetItemDescriptionInternal() const
{
	const AKRBuildable* const Building = GetBuilding();
	return Building ? Building->mDescription : FText::FromString( TEXT( "nullptr" ) );
}

TSubclassOf<AKRHologram> UKRBuildingDescriptor::GetHologramClassInternal() const
{
	const AKRBuildable* const Building = GetBuilding();
	return Building ? Building->mHologramClass : nullptr;
}

TSubclassOf<AActor> UKRBuildingDescriptor::GetBuildClassInternal() const { return mBuildableClass; }

TSubclassOf<AKRBuildable> UKRBuildingDescriptor::GetBuildableClass( TSubclassOf<UKRBuildingDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRBuildingDescriptor::mBuildableClass, nullptr, TEXT( "KRBuildingDescriptor::GetBuildableClass" ) );
}

// The lookup can fail in two ways: there is no descriptor for the class, or the descriptor names
// no buildable. Both return null, and the second is logged here under the accessor name that the
// caller passes in.
const AKRBuildable* UKRBuildingDescriptor::FindBuilding( const UClass* inClass, const TCHAR* accessor )
{
	const UKRBuildingDescriptor* const Descriptor = FindDescriptor<UKRBuildingDescriptor, EMissingClass::Warns>( inClass, accessor );
	const AKRBuildable* const Building = Descriptor ? Descriptor->GetBuilding() : nullptr;
	// UE_CLOG evaluates its arguments only when the condition holds, so inClass is dereferenced
	// only after a descriptor was found for it.
	UE_CLOG( Descriptor && !Building, LogGame, Warning, TEXT( "%s: '%s' has no Buildable Class set." ), accessor, *inClass->GetName() );
	return Building;
}

float UKRBuildingDescriptor::GetPowerConsumption( TSubclassOf<UKRBuildingDescriptor> inClass )
{
	const AKRBuildable* const Building = FindBuilding( inClass, TEXT( "KRBuildingDescriptor::GetPowerConsumption" ) );
	// Cast passes null through, so a missing building falls through both casts and ends at 0, the
	// same as a building that is neither a factory nor a light.
	if( const AKRBuildableFactory* const Factory = Cast<AKRBuildableFactory>( Building ) )
	{
		return Factory->GetDefaultProducingPowerConsumption();
	}
	const AKRBuildableLightSource* const Light = Cast<AKRBuildableLightSource>( Building );
	return Light ? Light->GetDefaultPowerConsumption() : 0.f;
}

bool UKRBuildingDescriptor::HasVariablePowerConsumption( TSubclassOf<UKRBuildingDescriptor> inClass )
{
	const AKRBuildable* const Building = FindBuilding( inClass, TEXT( "KRBuildingDescriptor::HasVariablePowerConsumption" ) );
	return Building && Building->IsA<AKRBuildableManufacturerVariablePower>();
}

float UKRBuildingDescriptor::GetMinimumPowerConsumption( TSubclassOf<UKRBuildingDescriptor> inClass )
{
	// The check must come first: it proves that the buildable class is set and derives from the
	// variable power type, which GetDefault with that type relies on. For a building of constant
	// power the minimum and the maximum are both GetPowerConsumption.
	return HasVariablePowerConsumption( inClass )
		? GetDefault<AKRBuildableManufacturerVariablePower>( GetBuildableClass( inClass ) )->mEstimatedMininumPowerConsumption
		: GetPowerConsumption( inClass );
}

float UKRBuildingDescriptor::GetMaximumPowerConsumption( TSubclassOf<UKRBuildingDescriptor> inClass )
{
	return HasVariablePowerConsumption( inClass )
		? GetDefault<AKRBuildableManufacturerVariablePower>( GetBuildableClass( inClass ) )->mEstimatedMaximumPowerConsumption
		: GetPowerConsumption( inClass );
}

float UKRBuildingDescriptor::GetPowerProduction( TSubclassOf<UKRBuildingDescriptor> inClass )
{
	// Anything that is not a generator, a missing building included, produces 0.
	const AKRBuildableGenerator* const Generator = Cast<AKRBuildableGenerator>( FindBuilding( inClass, TEXT( "KRBuildingDescriptor::GetPowerProduction" ) ) );
	return Generator ? Generator->GetDefaultPowerProductionCapacity() : 0.f;
}
