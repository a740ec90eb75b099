#pragma once

#include "GameFramework/GameSession.h"
#include "KRGameSessionOnline.generated.h"

/** Decides who may join the session and what it publishes online. */
UCLASS()
class TESSELLARIS_API AKRGameSessionOnline : public AGameSession
{
	GENERATED_BODY()

public:
	/** Called when the session's name has changed. Does nothing, because the name is not published here. */
	void UpdateGameSession() {}
};
