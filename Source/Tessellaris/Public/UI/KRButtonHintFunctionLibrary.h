#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "UI/KRKeybinding.h"
#include "KRButtonHintFunctionLibrary.generated.h"

/** The hints that need the same key to be held. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRKeyHintGroup
{
	GENERATED_BODY()

	/** The key to hold; not valid for hints that need none. */
	UPROPERTY( BlueprintReadWrite, Category = "Key Hint" )
	FKey GroupKey;

	UPROPERTY( BlueprintReadWrite, Category = "Key Hint" )
	TArray<FKRKeyHint> KeyHints;
};

/** Functions for widgets that draw key hints. */
UCLASS()
class TESSELLARIS_API UKRButtonHintFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Adds the hints to the groups of their combo keys, in their order. Appends the groups that are missing, and keeps what the groups hold already. */
	UFUNCTION( BlueprintCallable, Category = "Key Hint" )
	static void GroupAndSortKeyHints( const TArray<FKRKeyHint>& KeyHints, UPARAM( ref ) TArray<FKRKeyHintGroup>& out_Groups );
};
