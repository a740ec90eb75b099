#pragma once

#include "UObject/Interface.h"
#include "KRCheatBoardFunctionCategoryProvider.generated.h"

UINTERFACE()
class TESSELLARIS_API UKRCheatBoardFunctionCategoryProvider : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by an object with cheats or console commands, to tell the cheat board where to file them. */
class TESSELLARIS_API IKRCheatBoardFunctionCategoryProvider
{
	GENERATED_BODY()

public:
	/** Returns the category path for each function name. A function without an entry is listed at the top of the board. */
	virtual TMap<FString, FString> GetFunctionCategories() const = 0;
};
