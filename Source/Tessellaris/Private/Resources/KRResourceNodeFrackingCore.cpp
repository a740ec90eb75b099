/*
 * Ties a fracking core to its satellites and its activator. Satellites register themselves when
 * they begin play, and the core holds them weakly, so its queries and commands walk the list
 * through one helper that passes over those that no longer exist. Occupation is not stored here
 * but asked of each satellite at the time of the call.
 */
#include "Resources/KRResourceNodeFrackingCore.h"

#include "Buildables/KRBuildableFrackingActivator.h"
#include "Resources/KRResourceNodeFrackingSatellite.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceNodeFrackingCore )

/** Calls the function with every satellite that still exists. */
template<class FunctionType>
static void ForEachLiveSatellite( const TArray<TWeakObjectPtr<AKRResourceNodeFrackingSatellite>>& satellites, FunctionType function )
{
	for( const TWeakObjectPtr<AKRResourceNodeFrackingSatellite>& Entry : satellites )
	{
		// The entry does not keep the satellite alive, so it has to be resolved on each visit.
		if( AKRResourceNodeFrackingSatellite* const Satellite = Entry.Get() )
		{
			function( *Satellite );
		}
	}
}

void AKRResourceNodeFrackingCore::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	mSatellites.Empty();
	Super::EndPlay( endPlayReason );
}

void AKRResourceNodeFrackingCore::RegisterSatellite( AKRResourceNodeFrackingSatellite* satellite ) { mSatellites.Emplace( satellite ); }

void AKRResourceNodeFrackingCore::GetSatellites( TArray<AKRResourceNodeFrackingSatellite*>& out_Satellites ) const
{
	// Results are appended, so an array that already holds entries keeps them.
	ForEachLiveSatellite( mSatellites, [ & ]( AKRResourceNodeFrackingSatellite& satellite ) { out_Satellites.Add( &satellite ); } );
}

int32 AKRResourceNodeFrackingCore::CountSatellites( TFunctionRef<bool( const AKRResourceNodeFrackingSatellite& )> predicate ) const
{
	int32 Count = 0;
	ForEachLiveSatellite( mSatellites, [ & ]( const AKRResourceNodeFrackingSatellite& satellite ) { Count += predicate( satellite ) ? 1 : 0; } );
	return Count;
}

int32 AKRResourceNodeFrackingCore::GetNumOccupiedSatellites( int32& numSatellites ) const
{
	numSatellites = mSatellites.Num();
	return CountSatellites( []( const AKRResourceNodeFrackingSatellite& satellite ) { return satellite.IsOccupied(); } );
}

bool AKRResourceNodeFrackingCore::IsAllSatellitesOccupied() const
{
	// This looks for a live satellite that is free and succeeds when there is none, so a core
	// without live satellites counts as fully occupied.
	return CountSatellites( []( const AKRResourceNodeFrackingSatellite& satellite ) { return !satellite.IsOccupied(); } ) == 0;
}

void AKRResourceNodeFrackingCore::Factory_SetSatellitesActive( bool active )
{
	// Each satellite decides for itself whether to post the request, so the states may not have
	// changed when this returns.
	ForEachLiveSatellite( mSatellites, [ active ]( AKRResourceNodeFrackingSatellite& satellite ) { satellite.Factory_SetActive( active ); } );
}

AKRBuildableFrackingActivator* AKRResourceNodeFrackingCore::GetActivator() const { return mActivator.Get(); }

void AKRResourceNodeFrackingCore::SetActivator( AKRBuildableFrackingActivator* activator ) { mActivator = activator; }
