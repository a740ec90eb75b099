#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Class.h"
#include "KRShoppingListTypes.generated.h"

class UKRRecipe;

/** How many times a player wants to build a factory blueprint. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FShoppingListBlueprintEntry
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	FString BlueprintName;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	int32 Amount = 0;
};

/** How many times a player wants a recipe, a schematic or any other class. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FShoppingListClassEntry
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	TSubclassOf<UObject> ObjectClass;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	int32 Amount = 0;
};

/** An entry as old saves hold it. Loading turns it into a class entry. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FShoppingListRecipeEntry
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	TSubclassOf<UKRRecipe> RecipeClass;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	int32 Amount = 0;
};

/** How a player's shopping list panel is shown. The player state keeps it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FShoppingListSettings
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	bool PublicTodoListVisibilty = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	bool PrivateTodoListVisibilty = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	bool RecipeListVisibilty = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Shopping List" )
	float Size = 0.f;
};
