/*
 * Gives users of the module the one shared registry, and holds no state itself.
 */
#pragma once

#include "AssetRegistry/IAssetRegistry.h"
#include "Modules/ModuleInterface.h"
#include "Modules/ModuleManager.h"

/** The module "AssetRegistry". */
class ENGINE_API FAssetRegistryModule : public IModuleInterface
{
public:
	virtual IAssetRegistry& Get() const { return IAssetRegistry::GetChecked(); }
};
