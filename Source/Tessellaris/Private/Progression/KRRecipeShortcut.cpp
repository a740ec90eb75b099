/*
 * Lets a shortcut hold one recipe and hand it to the player's character when it is executed. The
 * recipe class is the state that the other methods work from: validity asks the recipe manager
 * about it, while the active state and the icon go through the recipe's product. Without a recipe
 * there is no product, so the shortcut is neither active nor has an image.
 */
#include "Progression/KRRecipeShortcut.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRecipeShortcut )

void UKRRecipeShortcut::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRRecipeShortcut, mRecipeToActivate, COND_OwnerOnly );
}

void UKRRecipeShortcut::SetRecipe( TSubclassOf<UKRRecipe> recipe, bool silent )
{
	// Stored before the notification, so that whoever reacts to it reads the new recipe.
	mRecipeToActivate = recipe;
	NotifyValueSet( silent );
}

UClass* UKRRecipeShortcut::GetBoundClass() const { return mRecipeToActivate; }

TSubclassOf<UKRItemDescriptor> UKRRecipeShortcut::GetProduct() const
{
	return mRecipeToActivate ? UKRRecipe::GetDescriptorForRecipe( mRecipeToActivate ) : nullptr;
}

void UKRRecipeShortcut::Execute_Implementation( AKRPlayerController* playerController )
{
	if( AKRCharacterPlayer* const Character = GetValidPlayerCharacter( playerController ) )
	{
		Character->HotKeyRecipe( mRecipeToActivate );
	}
}

bool UKRRecipeShortcut::IsValidShortcut_Implementation( AKRPlayerController* playerController ) const
{
	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	// Without a recipe manager in the world the shortcut counts as invalid.
	return IsValid( playerController ) && Recipes && Recipes->IsRecipeAvailable( mRecipeToActivate );
}

bool UKRRecipeShortcut::IsActive_Implementation( AKRPlayerController* playerController ) const
{
	const TSubclassOf<UKRItemDescriptor> Product = GetProduct();
	const AKRBuildGun* const Gun = GetBuildGun( playerController );
	const UKRBuildGunStateBuild* const BuildState = Gun ? Gun->GetBuildState() : nullptr;
	// Compares products, not recipes, so two shortcuts whose recipes make the same product are
	// both active at once.
	return Product && BuildState && BuildState->GetDescriptor() == Product;
}

UTexture2D* UKRRecipeShortcut::GetDisplayImage_Implementation() const
{
	const TSubclassOf<UKRItemDescriptor> Product = GetProduct();
	return Product ? UKRItemDescriptor::GetSmallIcon( Product ) : nullptr;
}
