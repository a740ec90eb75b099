/*
 * Lets a decor buildable be placed with its own hologram class and replicates the mesh it shows.
 */
#include "Buildables/KRBuildableDecor.h"

#include "Engine/StaticMesh.h"
#include "Hologram/KRDecorHologram.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableDecor )

AKRBuildableDecor::AKRBuildableDecor( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRDecorHologram::StaticClass();
}

void AKRBuildableDecor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Sent with the first replication alone, so the mesh must be set before then.
	DOREPLIFETIME_CONDITION( AKRBuildableDecor, mDecorMesh, COND_InitialOnly );
}
