#include "Power/KRPowerCircuit.h"

#include "Power/KRCircuitSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerCircuit )

UKRPowerCircuit* UKRPowerCircuit::Find( const UObject* worldContext, int32 circuitID )
{
	const AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( worldContext );
	return Subsystem ? Cast<UKRPowerCircuit>( Subsystem->FindCircuit( circuitID ) ) : nullptr;
}
