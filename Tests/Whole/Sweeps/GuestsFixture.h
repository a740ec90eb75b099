#pragma once

#include "AlteredProject.h"
#include "HAL/PlatformMisc.h"
#include "Numbers.h"
#include "PlayFixture.h"

/** Two players visit the sample factory of an altered project. They may build everything for free. */
class FGuestsFixture : public FPlayFixture
{
public:
	/** Returns a number from the environment, such as how many rounds a sweep is to run. */
	static int32 GetNumber(const TCHAR* Variable, int32 Default)
	{
		const FString Value = FPlatformMisc::GetEnvironmentVariable(Variable);
		return Value.IsEmpty() ? Default : FCString::Atoi(*Value);
	}

	/** Lets them do a little of everything, then saves the game and loads it again. Nothing of that needs to work, but the game must neither end nor lose its numbers. */
	void PlayForSomeSeconds(const TFunction<void()>& WhenAllAreIn = nullptr);

private:
	/** Lets both players do something. Their content may not allow it. */
	void Try(const TCHAR* Line);
	void ExpectFiniteNumbers();
};
