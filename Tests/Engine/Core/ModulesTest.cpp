/*
 * Loads and unloads a small library twice and checks what each step leaves behind: the mapped
 * file, the console variable it registers and the changes that a listener records. The second
 * round shows that a complete unload can be followed by a fresh load.
 */
#include "CoreMinimal.h"

#include "HAL/IConsoleManager.h"
#include "HAL/PlatformProcess.h"
#include "Modules/ModuleManager.h"

#include <gtest/gtest.h>

TEST(Modules, ALibraryComesStartsAndReallyGoes)
{
	FModuleManager& Modules = FModuleManager::Get();
	IConsoleManager& Console = IConsoleManager::Get();
	// Registered here under the name that the library uses too, so the flag can still be read
	// after the library has gone.
	TAutoConsoleVariable<int32> IsShutDown(TEXT("Test.PluginIsShutDown"), 0, TEXT(""));
	TArray<EModuleChangeReason> Changes;
	const FDelegateHandle Listener = Modules.OnModulesChanged().AddLambda([&Changes](FName, EModuleChangeReason Reason) { Changes.Add(Reason); });

	for (int32 Round = 0; Round < 2; ++Round)
	{
		ASSERT_TRUE(Modules.LoadModule(TEXT("CorePlugin")));
		EXPECT_TRUE(FPlatformProcess::IsLibraryMapped(TEXT("libCorePlugin.so")));
		ASSERT_TRUE(Console.FindConsoleVariable(TEXT("Plugin.State")));
		EXPECT_EQ(Console.FindConsoleVariable(TEXT("Plugin.State"))->GetInt(), 1);

		EXPECT_TRUE(Modules.UnloadModule(TEXT("CorePlugin")));
		EXPECT_EQ(IsShutDown.GetValueOnGameThread(), 1);
		EXPECT_FALSE(FPlatformProcess::IsLibraryMapped(TEXT("libCorePlugin.so")));
		EXPECT_FALSE(Console.FindConsoleVariable(TEXT("Plugin.State")));
		EXPECT_FALSE(Modules.IsModuleLoaded(TEXT("CorePlugin")));
		// Clears the flag for the next round. The library's change callback must be gone by now,
		// or this would call into unmapped code.
		IsShutDown->Set(0);
	}
	EXPECT_EQ(Changes.Num(), 4);
	// The lambda refers to the local Changes and must not outlive it.
	Modules.OnModulesChanged().Remove(Listener);

	EModuleLoadResult Result;
	EXPECT_FALSE(Modules.LoadModuleWithFailureReason(TEXT("NoSuchModule"), Result));
	EXPECT_EQ(Result, EModuleLoadResult::FileNotFound);
	EXPECT_FALSE(Modules.UnloadModule(TEXT("NoSuchModule")));
}
