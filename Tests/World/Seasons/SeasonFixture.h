#pragma once

#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRBuildableTradingPost.h"
#include "Buildings.h"
#include "Misc/CommandLine.h"
#include "World/KREventSubsystem.h"

/** Plays at midwinter, and can give the program another command line. */
class FSeasonFixture : public FBuildingFixture
{
public:
	FSeasonFixture() { SetDate(FDateTime(2025, 12, 10, 12)); }
	~FSeasonFixture() override { FCommandLine::Set(*CommandLine); }

	void AddToCommandLine(const TCHAR* Text) const { FCommandLine::Set(*(CommandLine + TEXT(" ") + Text)); }

	static AKREventSubsystem& EventsOf(UWorld* World) { return *AKREventSubsystem::Get(World); }

	/** Builds a HUB of which only the parts of the event matter. */
	static AKRBuildableTradingPost* BuildHub(UWorld* World)
	{
		return SpawnBuilding<AKRBuildableTradingPost>(World, TEXT("Tutorial/Build_Hub"), FVector(2000, 0, 0));
	}

private:
	const FString CommandLine = FCommandLine::Get();
};
