// A library that the tests of modules load and unload.

#include "CoreGlobals.h"
#include "HAL/IConsoleManager.h"
#include "Modules/ModuleManager.h"

DEFINE_LOG_CATEGORY_STATIC(LogTestPlugin, Log, All);

namespace
{
	int32 State = 0;
	FAutoConsoleVariableRef CVarState(TEXT("Plugin.State"), State, TEXT("0 loaded, 1 started"));

	// Shared with the test, which changes it after this library has gone.
	TAutoConsoleVariable<int32> CVarIsShutDown(
		TEXT("Test.PluginIsShutDown"), 0, TEXT(""), FConsoleVariableDelegate::CreateLambda([](IConsoleVariable*) { ++State; }));

	class FTestPlugin final : public FDefaultModuleImpl
	{
	public:
		void StartupModule() override
		{
			State = 1;
			UE_LOG(LogTestPlugin, Verbose, TEXT("started"));
		}
		void ShutdownModule() override { CVarIsShutDown->Set(1); }
	};
}

IMPLEMENT_MODULE(FTestPlugin, CorePlugin)
