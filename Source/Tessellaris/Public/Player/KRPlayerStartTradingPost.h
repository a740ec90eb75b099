#pragma once

#include "GameFramework/PlayerStart.h"
#include "KRPlayerStartTradingPost.generated.h"

/** The player start at the trading post. While a world has one, players start there and not in the session's starting area. */
UCLASS()
class TESSELLARIS_API AKRPlayerStartTradingPost : public APlayerStart
{
	GENERATED_BODY()

public:
	static const FName STATIC_PLAYER_START_TAG;

	AKRPlayerStartTradingPost();
};
