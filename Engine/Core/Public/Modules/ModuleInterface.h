#pragma once

#include "CoreTypes.h"

/** A module overrides these functions to run code when its library is loaded and unloaded. */
class IModuleInterface
{
public:
	virtual ~IModuleInterface() = default;

	/** Is called after the library has been loaded and its types are registered. */
	virtual void StartupModule() {}
	virtual void PreUnloadCallback() {}
	/** Is called while all modules that this one depends on are still loaded. */
	virtual void ShutdownModule() {}
	virtual void PostLoadCallback() {}
	virtual bool SupportsDynamicReloading() { return true; }
	virtual bool SupportsAutomaticShutdown() { return true; }
	virtual bool IsGameModule() const { return false; }
};

class FDefaultModuleImpl : public IModuleInterface
{};

class FDefaultGameModuleImpl : public FDefaultModuleImpl
{
public:
	bool IsGameModule() const override { return true; }
};
