#pragma once

#include "GameFramework/CheatManager.h"
#include "KRCheatManager.generated.h"

/** While set, every work bench of the process multiplies its progress by the game state's mTurboModeMultiplier. */
extern TESSELLARIS_API bool GCheatTurboProductionMode;

/** While set, the interface shows no messages. Grants of many schematics at once hold it on. */
extern TESSELLARIS_API bool GCheatNoMessages;

/** The game's cheats. */
UCLASS()
class TESSELLARIS_API UKRCheatManager : public UCheatManager
{
	GENERATED_BODY()

public:
	bool IsSupportedForNetworking() const override { return true; }

	// TODO(Debug): the other cheats, and their server calls.
	UFUNCTION( Exec )
	void TurboProductionMode( bool enabled ) { GCheatTurboProductionMode = enabled; }
	UFUNCTION( Exec )
	bool TurboProductionMode_Get() { return GCheatTurboProductionMode; }
};
