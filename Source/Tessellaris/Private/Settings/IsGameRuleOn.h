#pragma once

#include "Engine/World.h"
#include "KRConstants.h"
#include "Settings/KRAdvancedGameSettings.h"

/** Returns whether a boolean rule of KRGameRules is on in the world. A rule that is not defined is off. */
inline bool IsGameRuleOn( const UWorld* world, const FString& rule )
{
	const UKRAdvancedGameSettings* const Rules = world ? world->GetSubsystem<UKRAdvancedGameSettings>() : nullptr;
	return Rules && Rules->GetBoolOptionValue( rule );
}
