#pragma once

#include "Character/KRUseState.h"
#include "KRUseState_Revive.generated.h"

/** The state of a dead player who can be revived. */
UCLASS()
class TESSELLARIS_API UKRUseState_ReviveValid : public UKRUseState
{
	GENERATED_BODY()

public:
	UKRUseState_ReviveValid() { mIsUsableState = true; }
};

/** The state of a player who is alive, or who has left his dead body behind. */
UCLASS()
class TESSELLARIS_API UKRUseState_ReviveInvalid_PlayerNotDead : public UKRUseState
{
	GENERATED_BODY()
};
