#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRCheatBoardSelectionData.generated.h"

/** What a player last typed and picked in a list of the cheat board. */
USTRUCT()
struct TESSELLARIS_API FCheatBoardParamSelectionData
{
	GENERATED_BODY()

	/** Returns whether there is nothing to remember. */
	bool IsEmpty() const { return LastInputValue.IsEmpty() && LastFilterValue.IsEmpty() && LastItemSelectedName.IsEmpty(); }

	/** The text that was committed as the value. */
	UPROPERTY( Config )
	FString LastInputValue;

	/** The text that the list was filtered by. */
	UPROPERTY( Config )
	FString LastFilterValue;

	/** The name of the element that was clicked. */
	UPROPERTY( Config )
	FString LastItemSelectedName;
};

/** What a player last chose for the parameters of one cheat. */
USTRUCT()
struct TESSELLARIS_API FCheatBoardFunctionSelectionData
{
	GENERATED_BODY()

	/** By the name of the parameter. */
	UPROPERTY( Config )
	TMap<FName, FCheatBoardParamSelectionData> ParamSelections;
};
