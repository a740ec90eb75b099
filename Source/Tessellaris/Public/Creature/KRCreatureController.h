#pragma once

#include "Creature/KRCreature.h"
#include "Creature/KRCreatureState.h"
#include "GameFramework/Controller.h"
#include "KRCreatureController.generated.h"

class AKRCreatureController;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(
	FOnCreatureStateChanged, AKRCreatureController*, creatureController, ECreatureState, previousState, ECreatureState, newState );

/** How angry a creature is with one target. */
USTRUCT( BlueprintType )
struct FKRCreatureAggroData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Aggro" )
	TObjectPtr<AActor> Target;

	UPROPERTY( BlueprintReadOnly, Category = "Aggro" )
	float Aggro = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Aggro" )
	bool IsVisible = false;
};

/** The mind of a creature. */
// TODO(Creature): derive from the engine's AI controller, and add the senses, states and actions that fill the table and broadcast the event.
UCLASS()
class TESSELLARIS_API AKRCreatureController : public AController
{
	GENERATED_BODY()

public:
	AKRCreature* GetControlledCreature() const { return Cast<AKRCreature>( GetPawn() ); }

	UPROPERTY( BlueprintAssignable, Category = "Creature" )
	FOnCreatureStateChanged mOnCreatureStateChanged;

	/** One entry for each target, in the order in which the targets were first noticed. */
	UPROPERTY( BlueprintReadOnly, Category = "Aggro" )
	TArray<FKRCreatureAggroData> mAggroTargets;
};
