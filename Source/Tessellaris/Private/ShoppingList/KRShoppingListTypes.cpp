#include "ShoppingList/KRShoppingListTypes.h"

#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRShoppingListTypes )
