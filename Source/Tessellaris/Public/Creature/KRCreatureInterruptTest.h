#pragma once

#include "AI/KRActionTest.h"
#include "KRCreatureInterruptTest.generated.h"

class AKRCreature;
class AKRCreatureController;

/** A test that decides whether an action may interrupt the behavior tree of a creature. */
UCLASS()
class TESSELLARIS_API UKRCreatureInterruptTest : public UKRActionTest
{
	GENERATED_BODY()

public:
	void Initialize( APawn* pawn, AController* controller, UKRAction* ownerAction ) override;
	void Initialize( AKRCreature* creature, AKRCreatureController* creatureController );

	UFUNCTION( BlueprintPure, Category = "Test" )
	AKRCreature* GetCreature() const { return mCreature; }
	UFUNCTION( BlueprintPure, Category = "Test" )
	AKRCreatureController* GetCreatureController() const { return mCreatureController; }

protected:
	UPROPERTY( Transient )
	TObjectPtr<AKRCreature> mCreature;

	/** Null on clients. */
	UPROPERTY( Transient )
	TObjectPtr<AKRCreatureController> mCreatureController;
};
