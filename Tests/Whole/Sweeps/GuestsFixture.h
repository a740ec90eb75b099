#pragma once

#include "AlteredProject.h"
#include "Numbers.h"
#include "PlayFixture.h"

/** Two players visit the sample factory of an altered project. They may build everything for free. */
class FGuestsFixture : public FPlayFixture
{
public:
	/** Lets them do a little of everything, then saves the game and loads it again. Nothing of that needs to work, but the game must neither end nor lose its numbers. */
	void PlayForSomeSeconds(const TFunction<void()>& WhenAllAreIn = nullptr);

private:
	/** Lets both players do something. Their content may not allow it. */
	void Try(const TCHAR* Line);
	void ExpectFiniteNumbers();
};
