#pragma once

#include "CoreTypes.h"

/** A module's own say when its library comes and goes. */
class IModuleInterface
{
public:
	virtual ~IModuleInterface() = default;

	/** After the library is loaded and its types are known. */
	virtual void StartupModule() {}
	virtual void PreUnloadCallback() {}
	/** While everything that the module depends on is still there. */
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
