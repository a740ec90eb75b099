/*
 * Gives shortcuts that are bound to a class their comparison and description, and lets unlockable
 * ones report a change when the recipe they hold becomes available.
 */
#include "Player/KRClassShortcut.h"

#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRClassShortcut )

bool UKRClassShortcut::IsSame_Implementation( UKRHotbarShortcut* other ) const
{
	// Super must be asked first: the base check turns away null and other classes, on which
	// CastChecked would fail.
	return Super::IsSame_Implementation( other ) && CastChecked<UKRClassShortcut>( other )->GetBoundClass() == GetBoundClass();
}

FString UKRClassShortcut::DescribeShortcut_Implementation() const
{
	return FString::Printf( TEXT( "%s '%s'" ), GetKindName(), *GetPathNameSafe( GetBoundClass() ) );
}

void UKRUnlockableShortcut::OnClientSubsystemsValid()
{
	if( AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() ) )
	{
		// Unique, so that a repeated call does not bind the handler twice.
		// DestroyShortcut_Implementation takes the binding off again.
		Recipes->mOnRecipeAvailable.AddUniqueDynamic( this, &UKRUnlockableShortcut::OnRecipeUnlocked );
	}
	NotifyShortcutChanged();
}

void UKRUnlockableShortcut::DestroyShortcut_Implementation()
{
	Super::DestroyShortcut_Implementation();
	if( AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() ) )
	{
		Recipes->mOnRecipeAvailable.RemoveAll( this );
	}
}

void UKRUnlockableShortcut::OnRecipeUnlocked( TSubclassOf<UKRRecipe> recipeClass )
{
	if( recipeClass.Get() == GetBoundClass() )
	{
		NotifyShortcutChanged();
	}
}
