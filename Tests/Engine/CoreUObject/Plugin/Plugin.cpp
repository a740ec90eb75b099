// A library with types of its own, which the tests load and unload.

#include "PluginTypes.h"

#include "Modules/ModuleManager.h"
#include "UObject/Package.h"

void UPluginObject::BeginDestroy()
{
	// The library is still whole when its objects end.
	GetTransientPackage()->SetDirtyFlag(true);
	Super::BeginDestroy();
}

IMPLEMENT_MODULE(FDefaultModuleImpl, CoreUObjectPlugin)

#include UE_INLINE_GENERATED_CPP_BY_NAME(PluginTypes)
