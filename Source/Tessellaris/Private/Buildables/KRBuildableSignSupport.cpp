#include "Buildables/KRBuildableSignSupport.h"

#include "Engine/StaticMesh.h"
#include "Hologram/KRSignPoleHologram.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSignSupport )

void AKRBuildableSignSupport::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( AKRBuildableSignSupport, mHeight, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildableSignSupport, mPoleMesh, COND_InitialOnly );
}

bool AKRBuildableSignSupport::ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const
{
	return Cast<AKRSignPoleHologram>( hologram ) || AKRBuildable::ShouldShowCenterGuidelinesForHologram( hologram );
}
