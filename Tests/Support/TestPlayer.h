#pragma once

#include "Engine/Player.h"
#include "TestPlayer.generated.h"

/** Somebody who plays from elsewhere, without a line in between: for tests of what the server does with its players. */
UCLASS()
class UTestPlayer : public UPlayer
{
	GENERATED_BODY()
};
