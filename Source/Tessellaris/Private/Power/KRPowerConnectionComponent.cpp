/*
 * Ties a power info to the circuit that this connection belongs to. A change of circuit is passed
 * on to the power info, to the players interacting with the building and to the listeners of the
 * power state.
 */
#include "Power/KRPowerConnectionComponent.h"

#include "Buildables/KRBuildable.h"
#include "KRLogCategories.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPowerInfoComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerConnectionComponent )

UKRPowerConnectionComponent::UKRPowerConnectionComponent() { mCircuitType = UKRPowerCircuit::StaticClass(); }

UKRPowerCircuit* UKRPowerConnectionComponent::GetPowerCircuit() const { return UKRPowerCircuit::Find( this, GetCircuitID() ); }

void UKRPowerConnectionComponent::SetPowerInfo( UKRPowerInfoComponent* powerInfo )
{
	check( powerInfo );
	// The old power info has to leave its circuit, as this connection will no longer pass changes
	// on to it.
	if( mPowerInfo && mPowerInfo->IsConnected() )
	{
		UE_LOG( LogPower, Log, TEXT( "%s::SetPowerInfo, disconnecting old power info." ), *GetName() );
		mPowerInfo->SetCircuitID( INDEX_NONE );
	}
	if( powerInfo->IsConnected() )
	{
		UE_LOG( LogPower, Warning,
			TEXT( "%s::SetPowerInfo, new power info is already connected to circuit '%i', power might not work as expected. Outer = '%s'." ), *GetName(),
			powerInfo->GetCircuitID(), *GetFullNameSafe( GetOuter() ) );
		powerInfo->SetCircuitID( INDEX_NONE );
	}

	mPowerInfo = powerInfo;
	mPowerInfo->SetCircuitID( GetCircuitID() );
	if( UKRPowerCircuit* const Circuit = GetPowerCircuit() )
	{
		UE_LOG( LogPower, Log, TEXT( "%s::SetPowerInfo, marking circuit as changed." ), *GetName() );
		Circuit->MarkAsChanged();
	}
}

void UKRPowerConnectionComponent::SetHasPower( bool hasPower )
{
	// Listeners hear of real changes only; the same value again does nothing.
	if( mHasPower != hasPower )
	{
		mHasPower = hasPower;
		mOnHasPowerChanged.Broadcast( hasPower );
	}
}

void UKRPowerConnectionComponent::OnCircuitIDChanged()
{
	Super::OnCircuitIDChanged();
	if( mPowerInfo )
	{
		mPowerInfo->SetCircuitID( GetCircuitID() );
	}

	const UKRPowerCircuit* const Circuit = GetPowerCircuit();
	// GetCircuitID already returns the new circuit here, so the former one is known only from the
	// ID kept at the last change. It must be read before the next line overwrites it.
	const int32 FormerCircuitID = mBoundCircuitID;
	mBoundCircuitID = Circuit ? GetCircuitID() : INDEX_NONE;

	AKRBuildable* const Building = Cast<AKRBuildable>( GetOwner() );
	if( Building && !Building->GetInteractingPlayers().IsEmpty() )
	{
		Building->MoveInteractingPlayersFromCircuit( UKRPowerCircuit::Find( this, FormerCircuitID ) );
	}
	SetHasPower( Circuit && Circuit->HasPower() );
}
