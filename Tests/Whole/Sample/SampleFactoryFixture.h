#pragma once

#include "Buildings.h"
#include "EngineUtils.h"
#include "Ledger.h"
#include "Math/RandomStream.h"
#include "SampleFactory.h"
#include "SeedOf.h"

/** Returns the text of each warning and error, so that a test that fails shows them. */
inline FString GetWarnings(const FLogLines& Log)
{
	FString Warnings;
	for (const FLogLines::FLine& Line : Log.Get())
	{
		if (Line.Verbosity <= ELogVerbosity::Warning)
		{
			Warnings += Line.Text + TEXT("\n");
		}
	}
	return Warnings;
}

/** Plays in the sample factory. A test that accounts for its items opens the ledger. */
class FSampleFactoryFixture : public FBuildingFixture
{
public:
	FTestWorld& OpenFactory()
	{
		FTestWorld& World = Open(TEXT("?SampleFactory"));
		Tick(); // It builds the factory.
		return World;
	}

	/** Builds only the tinworks, without the far diggings and what drives between the two. */
	FTestWorld& OpenTinworks()
	{
		FTestWorld& World = Open();
		Tick();
		const ASampleFactory& Site = **TActorIterator<ASampleFactory>(World.Get());
		ASampleFactory* const Tinworks = World->SpawnActor<ASampleFactory>(LoadContentClass(TEXT("Sample/Tinworks")), Site.GetActorTransform());
		Tinworks->mResources = Site.mResources;
		EXPECT_TRUE(Tinworks->Build());
		Tinworks->Destroy();
		return World;
	}

	void TickOnOneThread()
	{
		SetConsoleVariable(TEXT("t.UseParallelTick"), TEXT("0"));
		SetConsoleVariable(TEXT("t.UseParallelPipeSimulation"), TEXT("0"));
	}

	FLedger Ledger;

protected:
	/** 0 unless the environment variable TEST_SEED chooses another. */
	const int32 Seed = SeedOf(0);
	FRandomStream Random{ Seed };
};
