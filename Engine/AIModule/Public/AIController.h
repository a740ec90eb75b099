#pragma once

#include "GameFramework/Controller.h"
#include "AIController.generated.h"

/** Controls a pawn that no player drives. It exists on the server only. */
UCLASS(ClassGroup=AI, BlueprintType, Blueprintable)
class AIMODULE_API AAIController : public AController
{
	GENERATED_BODY()

public:
	virtual bool IsLocalController() const override { return true; }
};
