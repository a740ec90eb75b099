#pragma once

#include "UObject/Object.h"
#include "KRSessionInformationModel.generated.h"

class AKRGameState;
class APlayerController;

/** The session information that the user interface shows. */
UCLASS()
class TESSELLARIS_API UKRSessionInformationModel : public UObject
{
	GENERATED_BODY()

public:
	/** Sets the game state from which the information is read. */
	void InitializeState( APlayerController* playerController, AKRGameState* gameState ) { mGameState = gameState; }

private:
	UPROPERTY( Transient )
	TObjectPtr<AKRGameState> mGameState;
};
