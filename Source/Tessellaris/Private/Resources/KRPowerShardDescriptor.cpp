/*
 * Gives the type of a power shard and the one boost value that goes with that type.
 */
#include "Resources/KRPowerShardDescriptor.h"

#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerShardDescriptor )

EPowerShardType UKRPowerShardDescriptor::GetPowerShardType( TSubclassOf<UKRPowerShardDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRPowerShardDescriptor::mPowerShardType, EPowerShardType::PST_None, nullptr );
}

float UKRPowerShardDescriptor::GetBoostValue( TSubclassOf<UKRPowerShardDescriptor> inClass )
{
	// A missing class has the type PST_None and ends in the default case, so the default object is
	// read only for a class that was found.
	switch( GetPowerShardType( inClass ) )
	{
	case EPowerShardType::PST_Overclock: return inClass.GetDefaultObject()->mExtraPotential;
	case EPowerShardType::PST_ProductionBoost: return inClass.GetDefaultObject()->mExtraProductionBoost;
	default: return 0.f;
	}
}
