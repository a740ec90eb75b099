#pragma once

#include "Save/KRSaveHeader.h"
#include "UObject/Object.h"
#include "KRSaveHeaderWrapper.generated.h"

/** Holds the header of a save for a script. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRSaveHeaderWrapper : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY( BlueprintReadOnly, Category = "Save" )
	FSaveHeader SaveHeader;
};

/** Holds the saves of a session for a script. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRSessionSaveStructWrapper : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY( BlueprintReadOnly, Category = "Save" )
	FSessionSaveStruct SessionSaveStruct;
};
