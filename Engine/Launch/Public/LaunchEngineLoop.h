#pragma once

#include "CoreMinimal.h"

/** The interface through which the engine reaches its host program. */
class IEngineLoop
{
public:
	virtual ~IEngineLoop() = default;
	virtual int32 Init() = 0;
};

/**
 * Runs the engine in a process. The host program calls PreInit and Init once, then Tick for each frame until IsEngineExitRequested, and then Exit.
 *
 * The host program decides when a frame runs and which game module is loaded. It may also set the length of each frame.
 */
class ENGINE_API FEngineLoop : public IEngineLoop
{
public:
	/** Reads the command line and the configuration, and loads the configured modules. @return 0, or the exit code with which the process should end */
	int32 PreInit(const TCHAR* CmdLine);
	/** Creates the engine object, which opens the first map. @return the same as PreInit */
	virtual int32 Init() override;
	/** Does the first half of Init, which opens no map. @return false if the configured engine class does not exist */
	bool InitEngine();
	/** Sleeps until the next frame is due, and then runs it with the time that has passed since the last one. */
	void Tick();
	/** Runs a frame of the given length, without sleeping. */
	void Tick(float DeltaSeconds);
	/** Destroys the worlds, then the engine, and then unloads the modules. */
	void Exit();

private:
	void ProcessFrame(float DeltaSeconds);

	double LastTickTime = 0.0;
	TArray<FName> LoadedModules;
};

extern ENGINE_API FEngineLoop GEngineLoop;
