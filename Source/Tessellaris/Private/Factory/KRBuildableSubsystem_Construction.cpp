#include "Factory/KRBuildableSubsystem.h"

#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/KRHologram.h"
#include "Replication/KRNetConstructionFunctionLibrary.h"

namespace
{
	/** Advances a serial number through 1 to last and around again. It skips 0, which means "not given". */
	uint16 AdvanceConstructionSerial( uint16& serial, uint16 last )
	{
		// With a last value of 65534, the serial goes from 65533 to 65534 and then to 1. Testing
		// before adding also keeps the 16 bits from overflowing to 0.
		serial = serial >= last ? 1 : serial + 1;
		return serial;
	}
}

FNetConstructionID AKRBuildableSubsystem::GetNewNetConstructionID()
{
	FNetConstructionID ID;
	ID.NetPlayerID = UKRNetConstructionFunctionLibrary::GetLocalNetPlayerID( GetWorld() );
	if( HasAuthority() )
	{
		GetNewNetConstructionID( ID );
	}
	else
	{
		// The replication of lightweights reads the largest client serial as "none".
		ID.Client_ID = AdvanceConstructionSerial( mLastNetConstructionID.Client_ID, MAX_uint16 - 1 );
	}
	return ID;
}

// Writes only the server serial, so an id that came from a client keeps its player and client
// serial.
void AKRBuildableSubsystem::GetNewNetConstructionID( FNetConstructionID& clientID )
{
	check( HasAuthority() );
	clientID.Server_ID = AdvanceConstructionSerial( mLastNetConstructionID.Server_ID, MAX_uint16 );
}

void AKRBuildableSubsystem::SpawnPendingConstructionHologram( FNetConstructionID id, AKRHologram* hologram, AKRBuildGun* buildGun )
{
	// A host builds at once, so it has nothing to wait for.
	if( buildGun->HasAuthority() || !hologram->CanSpawnPendingConstructionHologram() )
	{
		return;
	}
	AKRHologram* const Copy = AKRHologram::SpawnHologramFromRecipe(
		hologram->GetRecipe(), buildGun, buildGun->GetPlacementLocation(), buildGun->GetInstigator() );
	if( Copy )
	{
		Copy->SetActorLocationAndRotation( hologram->GetActorLocation(), hologram->GetActorRotation() );
		Copy->SetActorHiddenInGame( false );
		Copy->SetConstructionID( id );
		// Stored under the client serial alone, which is what the removal looks up later.
		AddPendingConstructionHologram( id, Copy );
		Copy->SetupPendingConstructionHologram( hologram );
	}
}

void AKRBuildableSubsystem::AddPendingConstructionHologram( FNetConstructionID id, AKRHologram* hologram )
{
	check( id.Client_ID > 0 && hologram );
	// A serial that has come around again must not meet a hologram still waiting under it, or that
	// one would lose its entry.
	check( !mPendingConstructionHolograms.Contains( id.Client_ID ) );
	mPendingConstructionHolograms.Add( id.Client_ID, hologram );
}

void AKRBuildableSubsystem::RemovePendingConstructionHologramForLightweight( uint16 clientID )
{
	TObjectPtr<AKRHologram> Hologram;
	// An unknown serial is ignored. The entry goes even if its hologram has been destroyed
	// already.
	if( mPendingConstructionHolograms.RemoveAndCopyValue( clientID, Hologram ) && IsValid( Hologram ) )
	{
		Hologram->SetActorHiddenInGame( true );
		Hologram->Destroy();
	}
}

void AKRBuildableSubsystem::RemovePendingConstructionHologramsOf( const AKRBuildGun& buildGun )
{
	const auto PendingHolograms = mPendingConstructionHolograms; // Each removal changes the original.
	for( const auto& Pending : PendingHolograms )
	{
		if( IsValid( Pending.Value ) && Pending.Value->GetOwner() == &buildGun )
		{
			RemovePendingConstructionHologramForLightweight( Pending.Key );
		}
	}
}

void AKRBuildableSubsystem::OnDesignerBuildableSpawned( AKRBuildable* buildable ) { RemovePendingHologramOf( *buildable ); }

void AKRBuildableSubsystem::RemovePendingHologramOf( const AKRBuildable& buildable )
{
	// The buildings of other players may have the client serials of this player's requests.
	const FNetConstructionID ID = buildable.GetNetConstructionID();
	if( !HasAuthority() && UKRNetConstructionFunctionLibrary::IsRequestOf( GetWorld()->GetFirstPlayerController(), ID ) )
	{
		RemovePendingConstructionHologram( ID );
	}
}
