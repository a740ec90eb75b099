/*
 * Gives a pipe part the support mesh that is chosen for its length, by creating the mesh component
 * in the constructor and filling it in BeginPlay before the base class begins play.
 */
#include "Buildables/KRBuildablePipePart.h"

#include "Buildables/KRBuildablePipelineSupport.h"
#include "Buildables/KRPipeSupportMesh.h"
#include "Engine/StaticMesh.h"
#include "Hologram/KRPipePartHologram.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipePart )

AKRBuildablePipePart::AKRBuildablePipePart()
{
	mHologramClass = AKRPipePartHologram::StaticClass();
	mSupportComponentDefaultMesh = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( AKRBuildablePipelineSupport::SupportMeshName );
	KRPipeSupportMesh::Construct( *mSupportComponentDefaultMesh, RootComponent );
}

void AKRBuildablePipePart::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Both values travel only with the actor's first replication, so a change made on the server
	// later would not reach clients.
	DOREPLIFETIME_CONDITION( AKRBuildablePipePart, mLength, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildablePipePart, mSupportMesh, COND_InitialOnly );
}

void AKRBuildablePipePart::BeginPlay()
{
	KRPipeSupportMesh::Choose( *this, mLength, mSupportMesh );
	// Without a mesh the component keeps what the constructor gave it.
	if( mSupportMesh )
	{
		KRPipeSupportMesh::SetPlainMesh( *mSupportComponentDefaultMesh, mSupportMesh );
	}

	Super::BeginPlay();

	mSupportComponentDefaultMesh->mBlockInstancing = false;
	SetupConnectionComponent();
	SetNetDormancy( DORM_Initial );
}
