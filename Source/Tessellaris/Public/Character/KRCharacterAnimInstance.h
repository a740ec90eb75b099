#pragma once

#include "Animation/AnimInstance.h"
#include "KRCharacterAnimInstance.generated.h"

/** The base class of the animation instances of players and creatures. */
UCLASS()
class TESSELLARIS_API UKRCharacterAnimInstance : public UAnimInstance
{
	GENERATED_BODY()

public:
	// TODO(Character): the update that computes speeds, aim angles and turning for the animation graph.

	/** These three let content react when the character is hurt. They do nothing by default. */
	UFUNCTION( BlueprintNativeEvent, Category = "Damage" )
	void OnAnyDamageTaken();
	UFUNCTION( BlueprintNativeEvent, Category = "Damage" )
	void OnPointDamageTaken( FVector shootDirection );
	UFUNCTION( BlueprintNativeEvent, Category = "Damage" )
	void OnRadialDamageTaken();
};
