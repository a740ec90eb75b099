#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "PlayerMappableKeySettings.generated.h"

/** Lets the player choose the key of a mapping. */
UCLASS(BlueprintType, EditInlineNew)
class ENHANCEDINPUT_API UPlayerMappableKeySettings : public UObject
{
	GENERATED_BODY()

public:
	/** The name under which the player's choice is stored. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Settings)
	FName Name;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Settings)
	FText DisplayName;
};
