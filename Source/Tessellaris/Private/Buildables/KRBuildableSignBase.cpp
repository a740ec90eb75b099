/*
 * Gives signs a mesh and links them to the poles that carry them. The list of poles is replicated,
 * and each machine hands the sign's pole scale to the poles it knows. Dismantling a sign takes its
 * poles along.
 */
#include "Buildables/KRBuildableSignBase.h"

#include "Buildables/KRBuildableSignSupport.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Signs/KRSignTypeDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSignBase )

AKRBuildableSignBase::AKRBuildableSignBase()
{
	mFactoryTickFunction.bCanEverTick = false;

	mMeshComponentProxy = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( TEXT( "SignMeshProxy" ) );
	mMeshComponentProxy->SetMobility( EComponentMobility::Static );
	mMeshComponentProxy->SetupAttachment( RootComponent );
	mMeshComponentProxy->SetGenerateOverlapEvents( false );
}

void AKRBuildableSignBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableSignBase, mSignPoles );
}

void AKRBuildableSignBase::BeginPlay()
{
	// Called by hand because the server gets no replication callback for its own list, and poles
	// already present when play begins need the scale too.
	OnRep_SignPoles();
	Super::BeginPlay();
}

void AKRBuildableSignBase::OnRep_SignPoles()
{
	for( AKRBuildableSignSupport* const Pole : mSignPoles )
	{
		// A client can receive the list before the pole actors themselves, so entries may still be
		// null.
		if( IsValid( Pole ) )
		{
			Pole->SetPoleScale( mPoleScale );
		}
	}
}

void AKRBuildableSignBase::GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const
{
	Super::GetChildDismantleActors_Implementation( out_childDismantleActors );
	for( AKRBuildableSignSupport* const Pole : mSignPoles )
	{
		if( IsValid( Pole ) )
		{
			// Avoids a second entry for a pole that the parent has already listed.
			out_childDismantleActors.AddUnique( Pole );
		}
	}
}

// The base has no sign type, so callers must expect null unless a subclass overrides this.
TSubclassOf<UKRSignTypeDescriptor> AKRBuildableSignBase::GetSignTypeDescriptor_Implementation() { return nullptr; }
