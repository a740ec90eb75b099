#include "Player/KRPlayerController.h"

#include "Player/KRPlayerHotbar.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"

void AKRPlayerController::SetRecipeShortcutOnIndex( TSubclassOf<UKRRecipe> recipe, int32 onIndex, int32 onHotbarIndex )
{
	if( !recipe )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_SetRecipeShortcutOnIndex( recipe, onIndex, onHotbarIndex );
		return;
	}

	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	if( UKRPlayerHotbar* const Hotbar = State && onHotbarIndex != INDEX_NONE ? State->GetHotbarAtIndex( onHotbarIndex ) : GetActiveHotbar() )
	{
		Hotbar->SetRecipeShortcutAtIndex( onIndex, recipe );
	}
}

void AKRPlayerController::Server_SetRecipeShortcutOnIndex_Implementation( TSubclassOf<UKRRecipe> recipe, int32 onIndex, int32 onHotbarIndex )
{
	SetRecipeShortcutOnIndex( recipe, onIndex, onHotbarIndex );
}

void AKRPlayerController::SetBlueprintShortcutOnIndex( const FString& blueprintName, int32 onIndex )
{
	if( blueprintName.IsEmpty() )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_SetBlueprintShortcutOnIndex( blueprintName, onIndex );
	}
	else if( UKRPlayerHotbar* const Hotbar = GetActiveHotbar() )
	{
		Hotbar->SetBlueprintAtIndex( onIndex, blueprintName );
	}
}

void AKRPlayerController::Server_SetBlueprintShortcutOnIndex_Implementation( const FString& blueprintName, int32 onIndex )
{
	SetBlueprintShortcutOnIndex( blueprintName, onIndex );
}
