/*
 * Ties the physics state of foliage instances to their net significance: registration enters the
 * component in the server-side octree, and the gain and loss events create and destroy its physics
 * state.
 */
#include "World/KRFoliageInstancedSMC.h"

#include "KRBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliageInstancedSMC )

void UKRFoliageInstancedSMC::OnRegister()
{
	Super::OnRegister();
	if( ShouldRegisterToSignificanceManager() )
	{
		UKRBlueprintFunctionLibrary::AddToServerSideSignificanceOctTree( this );
	}
}

void UKRFoliageInstancedSMC::OnUnregister()
{
	Super::OnUnregister();
	// Runs without repeating the test from OnRegister, whose answer may have changed since.
	UKRBlueprintFunctionLibrary::RemoveFromServerSideSignificanceOctTree( this );
	mHasNetSignificance = false; // The manager reports no loss for it.
}

void UKRFoliageInstancedSMC::GainedNetSignificance_Implementation()
{
	mHasNetSignificance = true;
	CreatePhysicsState();
}

void UKRFoliageInstancedSMC::LostNetSignificance_Implementation()
{
	mHasNetSignificance = false;
	DestroyPhysicsState();
}
