/*
 * Animates machines by their production state in two ways. ConnectAnimatedMeshes subscribes the
 * vertex-animated meshes of a machine to its status and potential events, while
 * UMachineAnimInstance reads its proxy at each update and keeps a montage going at the recipe's
 * rate.
 */
#include "MachineAnimationEvents.h"

#include "Buildables/KRBuildableFactory.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Rendering/KRColoredVTXAnimMesh.h"
#include "Rendering/KRVertexAnimatedMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MachineAnimationEvents )

void UMachineAnimationEvents::ConnectAnimatedMeshes( AKRBuildableFactory* machine )
{
	for( UKRVertexAnimatedMeshComponent* const Mesh : TInlineComponentArray<UKRVertexAnimatedMeshComponent*>( machine ) )
	{
		machine->mOnProductionStatusChanged.AddUObject( Mesh, &UKRVertexAnimatedMeshComponent::OnProductionStatusChanged );
		machine->mOnCurrentPotentialChangedNative.AddUObject( Mesh, &UKRVertexAnimatedMeshComponent::OnBuildingCurrentPotentialChanged );
		// Binding does not fire a delegate, so the present values are passed on by hand. Without
		// this, a mesh on a running machine would not know of it until the next change.
		Mesh->OnBuildingCurrentPotentialChanged( machine->GetCurrentPotential() );
		Mesh->OnProductionStatusChanged( machine->GetProductionIndicatorStatus() );
		if( Mesh->ShouldAddToSignificanceManager() )
		{
			UKRBlueprintFunctionLibrary::AddStaticSignificance( machine, Mesh );
		}
	}
	for( UKRColoredVTXAnimMeshInterface* const Mesh : TInlineComponentArray<UKRColoredVTXAnimMeshInterface*>( machine ) )
	{
		machine->mOnProductionStatusChanged.AddUObject( Mesh, &UKRColoredVTXAnimMeshInterface::OnProductionStateChanged );
		machine->mOnCurrentPotentialChangedNative.AddUObject( Mesh, &UKRColoredVTXAnimMeshInterface::OnCurrentPotentialChanged );
		// The defaults go first, so that they cannot overwrite the state set by the next two
		// calls.
		Mesh->SetupDefaultPrimitiveValues();
		Mesh->OnCurrentPotentialChanged( machine->GetCurrentPotential() );
		Mesh->OnProductionStateChanged( machine->GetProductionIndicatorStatus() );
	}
}

void UMachineAnimInstance::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	const FAnimInstanceProxyFactory& Values = GetProxy();
	if( !mCycleMontage || !Values.mIsProducing )
	{
		return;
	}
	// Playing the montage anew at each update would hold it at its start, so a running one only
	// gets the current rate.
	if( Montage_IsPlaying( mCycleMontage ) )
	{
		Montage_SetPlayRate( mCycleMontage, Values.mRecipePlayRate );
	}
	else
	{
		Montage_Play( mCycleMontage, Values.mRecipePlayRate );
	}
}
