#pragma once

#include "CoreMinimal.h"

/** What the engine sees of its host. */
class IEngineLoop
{
public:
	virtual ~IEngineLoop() = default;
	virtual int32 Init() = 0;
};

/**
 * The life of a process that runs the engine: PreInit once, Init once, Tick for each frame until IsEngineExitRequested, Exit once.
 *
 * The host owns the loop, the game module and the time: a frame lasts as long as it says.
 */
class ENGINE_API FEngineLoop : public IEngineLoop
{
public:
	/** Reads the command line and the configuration, and loads the modules named. @return 0, or what the process should end with. */
	int32 PreInit(const TCHAR* CmdLine);
	/** Makes the engine object and lets it open its first map. @return as above. */
	virtual int32 Init() override;
	/** The first half of Init: an engine without a map. @return false when the configured class does not exist. */
	bool InitEngine();
	/** One frame with the time that has passed since the last one, after a sleep that keeps the tick rate. */
	void Tick();
	/** One frame of a given length, without a sleep. */
	void Tick(float DeltaSeconds);
	/** Ends the worlds, then the engine, then the modules. */
	void Exit();

private:
	void ProcessFrame(float DeltaSeconds);

	double LastTickTime = 0.0;
	TArray<FName> LoadedModules;
};

extern ENGINE_API FEngineLoop GEngineLoop;
