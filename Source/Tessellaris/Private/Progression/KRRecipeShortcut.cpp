#include "Progression/KRRecipeShortcut.h"

#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRecipeShortcut )

void UKRRecipeShortcut::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRRecipeShortcut, mRecipeToActivate, COND_OwnerOnly );
}

void UKRRecipeShortcut::SetRecipe( TSubclassOf<UKRRecipe> recipe, bool silent )
{
	mRecipeToActivate = recipe;
	NotifyValueSet( silent );
}

bool UKRRecipeShortcut::IsSame_Implementation( UKRHotbarShortcut* other ) const
{
	return Super::IsSame_Implementation( other ) && CastChecked<UKRRecipeShortcut>( other )->mRecipeToActivate == mRecipeToActivate;
}

FString UKRRecipeShortcut::DescribeShortcut_Implementation() const
{
	return FString::Printf( TEXT( "Recipe '%s'" ), *GetPathNameSafe( mRecipeToActivate.Get() ) );
}
