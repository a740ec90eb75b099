/*
 * Puts two of the class named by the default FirstWish on a server player state's shopping list.
 */
#include "CostsTypes.h"

#include "Engine/Texture2D.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CostsTypes)

void ASavedPlayerState::PostActorCreated()
{
	Super::PostActorCreated();
	if (HasAuthority())
	{
		GetShoppingListComponent()->Server_SetNumForClassInShoppingList_Implementation(GetDefault<ASavedPlayerState>()->FirstWish, 2);
	}
}
