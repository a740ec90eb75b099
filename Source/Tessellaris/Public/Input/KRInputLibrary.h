#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRInputLibrary.generated.h"

class APlayerController;

/** Functions that show players which keys are bound to which input actions. */
UCLASS()
class TESSELLARIS_API UKRInputLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Replaces the action names in braces, as in "Hold {Use}", with the keys that the player has bound to them. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FText FormatStringWithInputActionNames( APlayerController* playerController, const FText& textToFormat, bool abbreviateKeyNames );

	/** Returns the names of the keys that the player has bound to an input action. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FText GetInputActionNameAsText( APlayerController* playerController, FName actionName, bool abbreviateKeyNames );
};
