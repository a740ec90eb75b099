#include "Power/KRCircuitConnectionComponent.h"

#include "Buildables/KRBuildableWire.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRCircuit.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCircuitConnectionComponent )

UKRCircuitConnectionComponent::UKRCircuitConnectionComponent()
{
	SetIsReplicatedByDefault( true );
	SetNetAddressable();
}

void UKRCircuitConnectionComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRCircuitConnectionComponent, mCircuitID );
	DOREPLIFETIME( UKRCircuitConnectionComponent, mWires );
	DOREPLIFETIME( UKRCircuitConnectionComponent, mNumWiresConnected );
}

void UKRCircuitConnectionComponent::SetCircuitID( int32 circuitID )
{
	if( OwnerHasAuthority() )
	{
		GetOwner()->ForceNetUpdate();
		mCircuitID = circuitID;
		OnRep_CircuitIDChanged();
	}
}

void UKRCircuitConnectionComponent::OnRep_CircuitIDChanged()
{
	OnCircuitIDChanged();
	ReceiveOnCircuitIDChanged();
}
