#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRInputLibrary.generated.h"

class APlayerController;

/** Tells players which keys do what. */
UCLASS()
class TESSELLARIS_API UKRInputLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Puts the player's keys in place of the actions that the text names in braces: "Hold {Use}". */
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FText FormatStringWithInputActionNames( APlayerController* playerController, const FText& textToFormat, bool abbreviateKeyNames );
};
