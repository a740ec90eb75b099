#pragma once

/** Tells how the engine was built. The stand-in is always built from the sources in the game's own repository. */
class FEngineBuildSettings
{
public:
	static bool IsInternalBuild() { return false; }
	static bool IsPerforceBuild() { return false; }
	static bool IsSourceDistribution() { return true; }
};
