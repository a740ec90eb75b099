/*
 * Checks console variables and commands through the global console manager, mostly by typing lines
 * as a user would. Two variables live as long as the program and keep their values from test to
 * test; the others are registered inside a test and vanish with their scope. Covered are parsing,
 * priorities, several registrations of one name, values set before their variable exists, change
 * notices and commands.
 */
#include "CoreMinimal.h"

#include "HAL/IConsoleManager.h"
#include "Misc/StringOutputDevice.h"

#include <gtest/gtest.h>

namespace
{
	// Variables are bound to these floats by reference, so the console writes straight into them.
	float TestRadius = 800.f;
	float OtherRadius = 1.f;
	const FString NoText;

	TAutoConsoleVariable<int32> CVarWorkers(TEXT("Test.Workers"), 4, TEXT("Number of workers"), ECVF_Scalability);
	FAutoConsoleVariableRef CVarRadius(TEXT("Test.Radius"), TestRadius, TEXT("Radius"), ECVF_Default);

	// Returns whether the console knew the name, not whether the value was accepted: a known
	// variable with a useless value still gives true. The reply goes to Answer if one is given.
	bool Enter(const TCHAR* Line, FString* Answer = nullptr)
	{
		FStringOutputDevice Output;
		const bool bKnown = IConsoleManager::Get().ProcessUserConsoleInput(Line, Output, nullptr);
		if (Answer)
		{
			*Answer = Output;
		}
		return bKnown;
	}
}

TEST(Console, ChangesOwnedAndBoundVariables)
{
	// Names are found whatever their case.
	EXPECT_TRUE(Enter(TEXT("test.workers 7")));
	EXPECT_EQ(CVarWorkers.GetValueOnAnyThread(), 7);
	EXPECT_TRUE(Enter(TEXT("Test.Radius 12.5")));
	EXPECT_EQ(TestRadius, 12.5f);

	TestRadius = 3.f; // its owner may write it too
	EXPECT_EQ(CVarRadius->GetFloat(), 3.f);

	FString Answer;
	EXPECT_TRUE(Enter(TEXT("Test.Workers ?"), &Answer));
	EXPECT_TRUE(Answer.Contains(TEXT("Number of workers")));
	EXPECT_FALSE(Enter(TEXT("Test.Nothing 1")));
	// The line is answered, but the variable keeps its 7.
	EXPECT_TRUE(Enter(TEXT("Test.Workers many"), &Answer));
	EXPECT_TRUE(Answer.Contains(TEXT("'many' is no number")));
	EXPECT_EQ(CVarWorkers->GetInt(), 7);
	EXPECT_TRUE(Enter(TEXT("Test.Workers on")));
	EXPECT_EQ(CVarWorkers->GetInt(), 1);
	// Leaves a value other than 1 behind. The test of the sinks begins by setting 1 and counts
	// that as a change.
	Enter(TEXT("Test.Workers 7"));
	// Values that suffer on a detour through short text or an integer: 1.e-9 would become 0 and so
	// false.
	for (const float Value : { 1.e-9f, 0.1f, 123456789.f })
	{
		CVarRadius->Set(Value, ECVF_SetByConsole);
		EXPECT_EQ(TestRadius, Value);
		EXPECT_TRUE(CVarRadius->GetBool());
	}
}

TEST(Console, GivesTheHigherPriorityItsWay)
{
	TAutoConsoleVariable<FString> Name(TEXT("Test.Name"), NoText, TEXT(""), ECVF_SetByScalability);
	Name->Set(TEXT("Code"), ECVF_SetByCode);
	// A device profile ranks below code, so this call changes nothing.
	Name->Set(TEXT("Profile"), ECVF_SetByDeviceProfile);
	EXPECT_TRUE(Name.GetValueOnGameThread().Equals(TEXT("Code")));
	// Uses the priority that the variable already has, so it gets through and leaves that priority
	// as it was.
	Name->SetWithCurrentPriority(FString(TEXT("Setting")));
	EXPECT_TRUE(Name->GetString().Equals(TEXT("Setting")));
	EXPECT_EQ(uint32(Name->GetFlags()) & ECVF_SetByMask, uint32(ECVF_SetByCode));
}

TEST(Console, JoinsRegistrationsOfOneName)
{
	{
		// Both names mean the variable that CVarRadius registered, so a single Set reaches both
		// floats and Second.
		TAutoConsoleVariable<float> Second(TEXT("test.radius"), 55.f, TEXT(""));
		FAutoConsoleVariableRef Third(TEXT("Test.Radius"), OtherRadius, TEXT(""));
		Second->Set(20.f, ECVF_SetByConsole);
		EXPECT_EQ(TestRadius, 20.f);
		EXPECT_EQ(OtherRadius, 20.f);
		EXPECT_EQ(Second.GetValueOnGameThread(), 20.f);
	}
	EXPECT_TRUE(Enter(TEXT("Test.Radius 30")));
	EXPECT_EQ(TestRadius, 30.f);
	EXPECT_EQ(OtherRadius, 20.f) << "its registration is gone";
}

TEST(Console, VariableGoesWithItsRegistrationAndItsValueWaits)
{
	IConsoleManager& Console = IConsoleManager::Get();
	// No such variable exists yet, so the text is kept for it. It replaces the value at
	// registration but not the default, and is still there for the second registration below.
	Console.SetOrRemember(TEXT("Test.Late"), TEXT("8"), ECVF_SetByCommandline);
	{
		TAutoConsoleVariable<int32> Late(TEXT("Test.Late"), 1, TEXT(""));
		EXPECT_EQ(Late.GetValueOnGameThread(), 8);
		EXPECT_TRUE(Late->GetDefaultValue().Equals(TEXT("1")));
	}
	EXPECT_FALSE(Console.FindConsoleVariable(TEXT("Test.Late")));
	TAutoConsoleVariable<int32> Again(TEXT("Test.Late"), 1, TEXT(""));
	EXPECT_EQ(Again.GetValueOnGameThread(), 8);
}

TEST(Console, CallsSinksOnceAfterAnyNumberOfChanges)
{
	IConsoleManager& Console = IConsoleManager::Get();
	int32 NumCalls = 0;
	int32 NumChanges = 0;
	FAutoConsoleVariableSink Sink(FConsoleCommandDelegate::CreateLambda([&NumCalls] { ++NumCalls; }));
	// Uses up changes left pending by earlier tests, which would otherwise be counted here.
	Console.CallAllConsoleVariableSinks();
	NumCalls = 0;

	const FDelegateHandle Listener = CVarWorkers->OnChangedDelegate().AddLambda([&NumChanges](IConsoleVariable*) { ++NumChanges; });
	Enter(TEXT("Test.Workers 1"));
	Enter(TEXT("Test.Workers 2"));
	// The same value again is no change, so the listener counts 2. The sinks wait for the explicit
	// call and then run once for all changes.
	Enter(TEXT("Test.Workers 2"));
	EXPECT_EQ(NumCalls, 0);
	Console.CallAllConsoleVariableSinks();
	Console.CallAllConsoleVariableSinks();
	EXPECT_EQ(NumCalls, 1);
	EXPECT_EQ(NumChanges, 2);
	// The listener refers to a local counter, while the variable outlives this test.
	CVarWorkers->OnChangedDelegate().Remove(Listener);
}

TEST(Console, CommandsGetTheirWordsWorldAndOutput)
{
	// Only an address to compare with; nothing may be read through it.
	UWorld* const World = reinterpret_cast<UWorld*>(&TestRadius);
	FAutoConsoleCommand Command(TEXT("Test.Say"), TEXT("Says it"),
		FConsoleCommandWithWorldArgsAndOutputDeviceDelegate::CreateLambda([World](const TArray<FString>& Args, UWorld* InWorld, FOutputDevice& Output)
			{ Output.Logf(TEXT("%s %d"), *FString::Join(Args, TEXT("|")), InWorld == World); }));
	FStringOutputDevice Output;
	// The quotes make "two three" one argument, and the 1 at the end says that the world came
	// through.
	IConsoleManager::Get().ProcessUserConsoleInput(TEXT("test.say one \"two three\""), Output, World);
	EXPECT_EQ(static_cast<const FString&>(Output), TEXT("one|two three 1"));

	bool bCalled = false;
	{
		// The newer command of the same name answers as long as it lives; after that the first one
		// is back.
		FAutoConsoleCommand Hiding(TEXT("Test.Say"), TEXT(""), FConsoleCommandDelegate::CreateLambda([&bCalled] { bCalled = true; }));
		Enter(TEXT("Test.Say"));
		EXPECT_TRUE(bCalled);
	}
	FString Answer;
	Enter(TEXT("Test.Say again"), &Answer);
	EXPECT_TRUE(Answer.StartsWith(TEXT("again")));
}
