#pragma once

#include "InputCoreTypes.h"
#include "EnhancedActionKeyMapping.generated.h"

class UInputAction;
class UInputModifier;
class UInputTrigger;
class UPlayerMappableKeySettings;

/** Gives an action a key. */
USTRUCT(BlueprintType)
struct ENHANCEDINPUT_API FEnhancedActionKeyMapping
{
	GENERATED_BODY()

	bool IsPlayerMappable() const { return PlayerMappableKeySettings != nullptr; }
	/** Returns the name of the player-mappable key settings, or none. */
	FName GetMappingName() const;
	/** Returns the display name of these settings, or an empty text. */
	const FText& GetDisplayName() const;

	bool operator==(const FEnhancedActionKeyMapping& Other) const;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Input)
	TObjectPtr<const UInputAction> Action;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Input)
	FKey Key;

	/** These two work on the value of this key alone. */
	UPROPERTY(EditAnywhere, Instanced, BlueprintReadWrite, Category=Input)
	TArray<TObjectPtr<UInputTrigger>> Triggers;

	UPROPERTY(EditAnywhere, Instanced, BlueprintReadWrite, Category=Input)
	TArray<TObjectPtr<UInputModifier>> Modifiers;

private:
	UPROPERTY(EditAnywhere, Instanced, Category=Input)
	TObjectPtr<UPlayerMappableKeySettings> PlayerMappableKeySettings;
};
