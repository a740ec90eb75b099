#pragma once

#include "GameFramework/GameSession.h"
#include "KRGameSessionOnline.generated.h"

/** Who may take part, and what others read of the session online. */
UCLASS()
class TESSELLARIS_API AKRGameSessionOnline : public AGameSession
{
	GENERATED_BODY()

public:
	/** The session has another name. It is published by nobody here. */
	void UpdateGameSession() {}
};
