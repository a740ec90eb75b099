#pragma once

#include "GameFramework/GameSession.h"
#include "KRGameSessionOnline.generated.h"

/** Who may take part, and what others read of the session online. */
UCLASS()
class TESSELLARIS_API AKRGameSessionOnline : public AGameSession
{
	GENERATED_BODY()

public:
	/** Publishes the session's name and its other attributes. */
	void UpdateGameSession() {}
};
