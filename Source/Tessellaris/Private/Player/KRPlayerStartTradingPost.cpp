/*
 * Sets up a player start with a movable root and a fixed tag by which it can be told apart.
 */
#include "Player/KRPlayerStartTradingPost.h"

#include "Components/SceneComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerStartTradingPost )

const FName AKRPlayerStartTradingPost::STATIC_PLAYER_START_TAG( TEXT( "TRADING_POST" ) );

AKRPlayerStartTradingPost::AKRPlayerStartTradingPost()
{
	GetRootComponent()->SetMobility( EComponentMobility::Movable );
	PlayerStartTag = STATIC_PLAYER_START_TAG;
}
