#pragma once

#include "Builders.h"
#include "WindowCalls.h"

/** Ada plays at a client, and stands within reach of whatever is built at the site. */
class FWindowFixture : public FBuildingFixture
{
public:
	static inline const FVector Site{ 5000, 5000, 0 };

	static UWindowCalls& CallsOf(const FTestBuilder& Player) { return *UKRRemoteCallObject::GetOfFirstPlayer<UWindowCalls>(Player.World); }

	FTestBuilder AddPlayer(const TCHAR* Login, const FVector& Offset) { return FTestBuilder(*this, Server, OpenClient(Server, Login), Site + Offset); }

	/** Lets a player look at the building at the site and ask to use it. Returns the building on his client. */
	template<class T = AKRBuildable> T* Use(const FTestBuilder& Player)
	{
		Advance(1.0);
		T* const Building = FindBuildingAt<T>(Player.World, Site);
		Player.LookAt(Site + FVector(0, 0, 80));
		CallsOf(Player).Server_BeginUse(Building);
		Advance(0.5);
		return Building;
	}

	FTestWorld& Server = Open();
	FTestBuilder Ada = AddPlayer(TEXT("?Name=Ada"), FVector(-280, 0, 0));
	UWindowCalls& Calls = CallsOf(Ada);
};
