#include "WheeledVehicles/KRVehicle.h"

#include "Hologram/KRHologram.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRVehicle)

void AKRVehicle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( AKRVehicle, mBuiltWithRecipe, COND_InitialOnly );
}

TSubclassOf<UKRItemDescriptor> AKRVehicle::GetBuiltWithDescriptor() const
{
	return mBuiltWithRecipe ? UKRRecipe::GetDescriptorForRecipe( mBuiltWithRecipe ).Get() : nullptr;
}

bool AKRVehicle::CanBeSampled() const
{
	const AKRRecipeManager* const Recipes = mBuiltWithRecipe ? AKRRecipeManager::Get( GetWorld() ) : nullptr;
	return Recipes && Recipes->IsRecipeAvailable( mBuiltWithRecipe );
}
