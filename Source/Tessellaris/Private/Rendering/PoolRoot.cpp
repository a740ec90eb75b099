/*
 * Passes the flags of a building to the background thread as eight bits, so 257 arrives as 1.
 */
#include "Rendering/PoolRoot.h"

#include "Buildables/KRBuildable.h"
#include "Components/ActorComponent.h"
#include "Rendering/KRBackgroundThread.h"
#include "Rendering/KRPoolableProxyComponentBase.h"
#include "Rendering/KRPoolDataReaderInterface.h"
#include "Rendering/KRPoolSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPoolableProxyComponentBase )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPoolDataReaderInterface )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPoolSettings )
#include UE_INLINE_GENERATED_CPP_BY_NAME( PoolRoot )

UKRPoolableProxyComponentBase::UKRPoolableProxyComponentBase() { SetCanEverAffectNavigation( false ); }

void APoolRoot::SetFlag( AKRBuildable* Buildable, int32 Flags )
{
	// A null building stops the program here in builds with checks. UpdateBuildingState tests with
	// IsValid first and ignores null or dying buildings.
	check( Buildable );
	FKRBackgroundThread::SetItemFlags( *Buildable, static_cast<uint8>( Flags ) );
}

void APoolRoot::UpdateBuildingState( AKRBuildable* Building, int32 Flags )
{
	if( IsValid( Building ) )
	{
		SetFlag( Building, Flags );
	}
}
