#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRCombatFunctionLibrary.generated.h"

class AActor;
class AKRCharacterBase;

/** Functions for the handling of damage in content. */
UCLASS()
class TESSELLARIS_API UKRCombatFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Returns the character behind a damage causer: the causer itself, the pawn that it controls, or its instigator. Null if that is no character. */
	UFUNCTION( BlueprintCallable, Category = "Combat" )
	static AKRCharacterBase* TryGetCharacterFromDamageCauser( AActor* damageCauser );
};
