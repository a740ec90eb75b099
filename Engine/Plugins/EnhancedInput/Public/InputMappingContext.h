#pragma once

#include "EnhancedActionKeyMapping.h"
#include "Engine/DataAsset.h"
#include "InputMappingContext.generated.h"

/** A set of key mappings that is added to a player's input and removed from it as a whole. */
UCLASS(BlueprintType)
class ENHANCEDINPUT_API UInputMappingContext : public UDataAsset
{
	GENERATED_BODY()

public:
	const TArray<FEnhancedActionKeyMapping>& GetMappings() const { return Mappings; }
	/** Appends a mapping. Players who have the context get it at their next rebuild. */
	FEnhancedActionKeyMapping& MapKey(const UInputAction* Action, FKey ToKey);

protected:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Mappings)
	TArray<FEnhancedActionKeyMapping> Mappings;
};
