// A library that the tests of modules load and unload.

#include "CoreGlobals.h"
#include "HAL/IConsoleManager.h"
#include "Modules/ModuleManager.h"

DEFINE_LOG_CATEGORY_STATIC(LogTestPlugin, Log, All);

namespace
{
	int32 State = 0;
	// Bound to State itself, so the 1 written by StartupModule shows here without a call to set
	// it.
	FAutoConsoleVariableRef CVarState(TEXT("Plugin.State"), State, TEXT("0 loaded, 1 started"));
	TAutoConsoleVariable<bool> CVarFlag(TEXT("Plugin.Flag"), false, TEXT(""));

	class FTestPlugin final : public FDefaultModuleImpl
	{
	public:
		void StartupModule() override
		{
			State = 1;
			UE_LOG(LogTestPlugin, Verbose, TEXT("started"));
		}
		// This goes to a variable outside the library, since State and the variables above do not
		// outlive its unloading.
		void ShutdownModule() override { IConsoleManager::Get().SetOrRemember(TEXT("Test.PluginIsShutDown"), TEXT("1"), ECVF_SetByCode); }
	};
}

IMPLEMENT_MODULE(FTestPlugin, CorePlugin)
