/*
 * Loads and unloads a game module twice and checks what it brings along: console variables, a
 * native gameplay tag, a target name and the delegate for the pak signing keys. A callback that
 * runs during loading makes the main comparison against the table Variables. After each unloading,
 * the variables and the binding of the delegate must be gone again.
 */
#include "CoreMinimal.h"

#include "Containers/StringConv.h"
#include "GameplayTagContainer.h"
#include "GameplayTagsManager.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformMisc.h"
#include "Misc/CoreDelegates.h"
#include "Modules/ModuleManager.h"

#include <gtest/gtest.h>

namespace
{
	struct FVariable
	{
		const TCHAR* Name;
		const TCHAR* Kind;
		const TCHAR* Default;
		// Compared as a whole, so a flag too many fails just like a missing one.
		uint32 Flags;
	};

	// One of each sort: every kind of value, owned and bound, with every flag.
	const FVariable Variables[] = {
		{ TEXT("KRGameMode.MinimumGameUptimeBeforeRestart"), TEXT("float"), TEXT("720.0"), ECVF_Default },
		{ TEXT("KRGameMode.PlayerStartOverride"), TEXT("string"), TEXT(""), ECVF_Cheat },
		{ TEXT("kr.ForceMouseAndKeyboardDeviceType"), TEXT("bool"), TEXT("true"), ECVF_Default },
		{ TEXT("Pooler.Enabled"), TEXT("int"), TEXT("1"), ECVF_Cheat | ECVF_RenderThreadSafe },
		{ TEXT("sg.PoolLightQuality"), TEXT("int"), TEXT("3"), ECVF_ScalabilityGroup },
		{ TEXT("pool.light.relevancyMultiplier"), TEXT("float"), TEXT("2.0"), ECVF_Scalability | ECVF_SetByScalability },
		{ TEXT("KR.AllowLightweightManagement"), TEXT("bool"), TEXT("true"), ECVF_Scalability },
		{ TEXT("KR.Lightweight.MaxNumTemporarySpawnsPerFrame"), TEXT("int"), TEXT("16"), ECVF_Default },
		{ TEXT("net.RepresentationManager.NetFrequency"), TEXT("float"), TEXT("30.0"), ECVF_Default },
		{ TEXT("Atmosphere.DebugVolumes"), TEXT("bool"), TEXT("false"), ECVF_Default },
		{ TEXT("SigMan.server.tickrate"), TEXT("float"), TEXT("0.5"), ECVF_Default },
	};

	// Anything that is neither bool, int nor float counts as a string.
	const TCHAR* KindOf(const IConsoleVariable& Variable)
	{
		return Variable.IsVariableBool() ? TEXT("bool") : Variable.IsVariableInt() ? TEXT("int") : Variable.IsVariableFloat() ? TEXT("float") : TEXT("string");
	}

	/** What the library has brought, as seen before its module starts. */
	void ExpectEverythingIsThere()
	{
		for (const FVariable& Expected : Variables)
		{
			const IConsoleVariable* Variable = IConsoleManager::Get().FindConsoleVariable(Expected.Name);
			// ASSERT_TRUE leaves only this function, so a missing variable skips the remaining
			// checks here while the test itself goes on. It also guards the pointer used below.
			ASSERT_TRUE(Variable) << TCHAR_TO_UTF8(Expected.Name);
			EXPECT_EQ(FString(KindOf(*Variable)), Expected.Kind) << TCHAR_TO_UTF8(Expected.Name);
			EXPECT_EQ(Variable->GetString(), Expected.Default) << TCHAR_TO_UTF8(Expected.Name);
			EXPECT_EQ(uint32(Variable->GetFlags()), Expected.Flags) << TCHAR_TO_UTF8(Expected.Name);
		}
		const FGameplayTagNode* Tag = UGameplayTagsManager::Get().FindTagNode(FName(TEXT("Stats.Gameplay.FoundationPlaced")));
		ASSERT_TRUE(Tag);
		EXPECT_TRUE(Tag->IsNative());
		EXPECT_EQ(FString(FPlatformMisc::GetUBTTargetName()), TEXT("TessellarisServer"));

		TArray<uint8> Exponent, Modulus;
		// An unbound delegate must not be executed, so this check has to come before Execute.
		ASSERT_TRUE(FCoreDelegates::GetPakSigningKeysDelegate().IsBound());
		FCoreDelegates::GetPakSigningKeysDelegate().Execute(Exponent, Modulus);
		// Only the lengths are compared, not the keys: 512 bytes make a modulus of 4096 bits.
		EXPECT_EQ(Exponent.Num(), 3);
		EXPECT_EQ(Modulus.Num(), 512);
	}
}

TEST(Library, BringsItsNamesWhenItIsLoadedAndTakesThemWithIt)
{
	FModuleManager& Modules = FModuleManager::Get();
	bool bWasAsked = false;
	const FDelegateHandle BeforeStart = Modules.OnProcessLoadedObjectsCallback().AddLambda(
		[&bWasAsked](FName Module, bool)
		{
			// The callback is told of other modules too, so the name has to be compared first.
			if (Module == TEXT("Tessellaris"))
			{
				bWasAsked = true;
				ExpectEverythingIsThere();
			}
		});

	// The second round shows that unloading left nothing behind that would hinder loading the
	// module again.
	for (int32 Round = 0; Round < 2; ++Round)
	{
		// If the name were there before loading, finding it later would prove nothing. In the
		// second round this also confirms the unloading.
		ASSERT_FALSE(IConsoleManager::Get().FindConsoleVariable(TEXT("SigMan.server.tickrate")));
		ASSERT_TRUE(Modules.LoadModule(TEXT("Tessellaris")));
		EXPECT_TRUE(bWasAsked);
		EXPECT_TRUE(Modules.GetModule(TEXT("Tessellaris"))->IsGameModule());

		EXPECT_TRUE(Modules.UnloadModule(TEXT("Tessellaris"))) << "something still holds the library";
		for (const FVariable& Variable : Variables)
		{
			EXPECT_FALSE(IConsoleManager::Get().FindConsoleVariable(Variable.Name)) << TCHAR_TO_UTF8(Variable.Name);
		}
		EXPECT_FALSE(FCoreDelegates::GetPakSigningKeysDelegate().IsBound());
	}
	// The lambda refers to the local bWasAsked, so it must not outlive the test.
	Modules.OnProcessLoadedObjectsCallback().Remove(BeforeStart);
}
