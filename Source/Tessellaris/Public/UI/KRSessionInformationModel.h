#pragma once

#include "UObject/Object.h"
#include "KRSessionInformationModel.generated.h"

class AKRGameState;
class APlayerController;

/** What the user interface shows of a session. */
UCLASS()
class TESSELLARIS_API UKRSessionInformationModel : public UObject
{
	GENERATED_BODY()

public:
	/** Follows the game state from now on. */
	void InitializeState( APlayerController* playerController, AKRGameState* gameState ) { mGameState = gameState; }

private:
	UPROPERTY( Transient )
	TObjectPtr<AKRGameState> mGameState;
};
