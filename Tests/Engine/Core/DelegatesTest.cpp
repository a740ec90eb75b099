/*
 * Checks single, multicast and thread-safe delegates: what reaches a bound function, when a
 * binding counts as dead, and what happens if a listener changes the list that is calling it.
 * Minimal object types supply a garbage flag, a weak pointer that honours it and a function call
 * through a raw parameter block. The tests read the outcome from sums and strings that the
 * listeners build up.
 */
#include "Delegates/Delegate.h"
#include "Misc/Optional.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <thread>
#include <vector>

// The objects live in a library above: here is just as much of them as delegates use.
class FName
{
public:
	FName(const char* InText)
		: Text(InText)
	{}
	std::string Text;
};
struct UFunction
{
	std::string Name;
};
class UObject
{
public:
	virtual ~UObject() = default;
	bool bGarbage = false;

	UFunction* FindFunctionChecked(const FName& Name)
	{
		Function.Name = Name.Text;
		return &Function;
	}
	void ProcessEvent(UFunction* InFunction, void* Parms)
	{
		// int32 Test(uint8 A, double& B, int32 C)
		struct FParms
		{
			uint8 A;
			double B;
			int32 C;
			int32 Result;
		};
		// The caller's block must match FParms in member order and alignment, because the cast
		// checks nothing. A=1, B=2.0, C=30 and the name Test give 33 + 4 = 37; B is overwritten
		// only after the sum has read it.
		FParms& Block = *static_cast<FParms*>(Parms);
		Block.Result = int32(Block.A + Block.B + Block.C) + int32(InFunction->Name.size());
		Block.B = 0.5;
	}

private:
	UFunction Function;
};
struct FWeakObjectPtr
{
	FWeakObjectPtr(const UObject* InObject)
		: Object(const_cast<UObject*>(InObject))
	{}
	// Reads the flag through the raw pointer, so the object must still exist; a garbage object is
	// reported as null although its memory is valid.
	UObject* Get() const { return Object->bGarbage ? nullptr : Object; }
	UObject* Object;
};

namespace
{
	DECLARE_DELEGATE_RetVal_TwoParams(int32, FSum, int32, int32) DECLARE_MULTICAST_DELEGATE_OneParam(FOnValue, int32)
		DECLARE_TS_MULTICAST_DELEGATE_OneParam(FOnValueFromAnywhere, int32)

			int32 AddAll(int32 A, int32 B, int32 C)
	{
		return A + B + C;
	}

	struct FListener : UObject, TSharedFromThis<FListener>
	{
		int32 Add(int32 A, int32 B) { return A + B + Base; }
		int32 AddConst(int32 A, int32 B, int32 C) const { return A + B + C; }
		void OnValue(int32 Value) { Sum += Value; }
		void OnValueWith(int32 Value, std::string Text) { Sum += Value * int32(Text.size()); }
		int32 Base = 100;
		int32 Sum = 0;
	};
	struct FDerivedListener : FListener
	{};
}

TEST(Delegates, CallWhatTheyAreBoundTo)
{
	FSum Sum;
	EXPECT_FALSE(Sum.IsBound());
	EXPECT_DEATH(Sum.Execute(1, 2), "unbound");
	Sum.BindStatic(&AddAll, 10);
	EXPECT_EQ(Sum.Execute(1, 2), 13);
	Sum.BindLambda([](int32 A, int32 B) { return A * B; });
	EXPECT_EQ(Sum.Execute(3, 4), 12);

	FDerivedListener Listener;
	Sum.BindRaw(&Listener, &FDerivedListener::Add);
	EXPECT_EQ(Sum.Execute(1, 2), 103);
	EXPECT_TRUE(Sum.IsBoundToObject(&Listener));
	Sum.BindUObject(&Listener, &FDerivedListener::AddConst, 7);
	EXPECT_EQ(Sum.Execute(1, 2), 10);
	Listener.bGarbage = true;
	EXPECT_FALSE(Sum.IsBound());

	TSharedPtr<FListener> Shared = MakeShared<FListener>();
	Sum.BindSP(Shared.Get(), &FListener::Add);
	EXPECT_EQ(Sum.Execute(1, 2), 103);
	Sum = FSum::CreateSP(Shared.ToSharedRef(), &FListener::Add);
	EXPECT_TRUE(Sum.IsBound());
	Shared.Reset();
	EXPECT_FALSE(Sum.IsBound());

	FSimpleDelegate Simple;
	EXPECT_FALSE(Simple.ExecuteIfBound());
	int32 Calls = 0;
	// The lambda owns the 100 characters, so reading Text after Unbind works only if the delegate
	// keeps the function alive until it returns.
	Simple.BindLambda(
		[&Simple, &Calls, Text = std::string(100, 'x')]
		{
			Simple.Unbind();
			Calls += int32(Text.size());
		});
	EXPECT_TRUE(Simple.ExecuteIfBound()); // the function outlives its own unbinding
	EXPECT_EQ(Calls, 100);
	EXPECT_FALSE(Simple.IsBound());
}

TEST(Delegates, CallReflectedFunctionsByName)
{
	FListener Listener;
	TDelegate<int32(uint8, double&)> Delegate;
	Delegate.BindUFunction(&Listener, "Test", 30);
	double Value = 2.0;
	EXPECT_EQ(Delegate.Execute(1, Value), 37);
	EXPECT_EQ(Value, 0.5); // what the function wrote comes back
}

TEST(Delegates, MulticastReachesTheLivingOnly)
{
	FOnValue OnValue;
	FListener A, B;
	OnValue.AddUObject(&A, &FListener::OnValue);
	OnValue.AddUObject(&B, &FListener::OnValueWith, std::string("xxx"));
	const FDelegateHandle Handle = OnValue.AddWeakLambda(&A, [&A](int32 Value) { A.Sum += 1000 * Value; });
	OnValue.Broadcast(1);
	EXPECT_EQ(A.Sum, 1001);
	EXPECT_EQ(B.Sum, 3);
	EXPECT_TRUE(OnValue.Remove(Handle));
	EXPECT_FALSE(OnValue.Remove(Handle));
	B.bGarbage = true;
	OnValue.Broadcast(1);
	EXPECT_EQ(A.Sum, 1002);
	EXPECT_EQ(B.Sum, 3);
	EXPECT_TRUE(OnValue.IsBoundToObject(&A));
	// Only one binding of A is left to count, since its weak lambda went with the handle.
	EXPECT_EQ(OnValue.RemoveAll(&A), 1);
	EXPECT_FALSE(OnValue.IsBound());
}

TEST(Delegates, ListenersMayChangeTheListTheyAreIn)
{
	FOnValue OnValue;
	std::string Calls;
	FDelegateHandle First, Second;
	// The latest binding is called first.
	First = OnValue.AddLambda([&](int32) { Calls += "1"; });
	Second = OnValue.AddLambda(
		[&, Text = std::string(50, 'x')](int32 Depth)
		{
			Calls += "2";
			OnValue.Remove(Second); // itself
			OnValue.Remove(First); // one that would come later
			for (int32 Index = 0; Index < 100; ++Index)
				OnValue.AddLambda([&](int32) { Calls += "n"; });
			if (Depth == 0)
				OnValue.Broadcast(1);
			EXPECT_EQ(Text.size(), 50u);
		});
	// Newer than Second but older than the 100 added during the call, so it runs first in the
	// outer broadcast and last in the inner one.
	OnValue.AddLambda([&](int32) { Calls += "3"; });
	OnValue.Broadcast(0);
	// The inner broadcast reaches the new ones, the outer does not; nobody removed is called.
	EXPECT_EQ(Calls, "32" + std::string(100, 'n') + "3");

	Calls.clear();
	// The newest listener runs first and empties the list, so the 101 older ones still bound must
	// stay silent.
	OnValue.AddLambda([&](int32) { OnValue.Clear(); });
	OnValue.Broadcast(0);
	EXPECT_EQ(Calls, "");
	EXPECT_FALSE(OnValue.IsBound());
}

TEST(Delegates, WhatDiesWhileTheListIsTidiedMayChangeIt)
{
	struct FLeaver
	{
		~FLeaver() { OnValue.Remove(Other); }
		FOnValue& OnValue;
		FDelegateHandle Other;
	};

	FOnValue OnValue;
	int32 Sum = 0;
	auto Owner = MakeShared<FListener>();
	const FDelegateHandle Other = OnValue.AddLambda([&](int32 Value) { Sum += 1000 * Value; });
	// Copies of the lambda share one leaver, so its destructor runs once, when the last copy goes,
	// and then removes Other from the list.
	OnValue.AddSPLambda(&Owner.Get(), [Leaver = MakeShared<FLeaver>(OnValue, Other)](int32) {});
	OnValue.AddLambda([&](int32 Value) { Sum += Value; });
	// Replacing the owner kills the first listener and so the binding above. The additions that
	// follow give the list occasion to drop it, which runs the leaver in the middle of that work.
	Owner = MakeShared<FListener>();
	for (int32 Index = 0; Index < 20; ++Index)
	{
		OnValue.AddLambda([&](int32 Value) { Sum += Value; });
	}
	OnValue.Broadcast(1);
	// 1 comes from the lambda before the loop and 20 from those in it; another 1000 would mean
	// that Other was still bound.
	EXPECT_EQ(Sum, 21);
}

TEST(Delegates, ThreadSafeMulticast)
{
	FOnValueFromAnywhere OnValue;
	int32 Sum = 0;
	// Broadcasts overlap across threads, so the sum needs an atomic add. Relaxed order is enough
	// because the joins come before the plain read: 4 threads * 500 rounds = 2000.
	OnValue.AddLambda([&Sum](int32 Value) { __atomic_fetch_add(&Sum, Value, __ATOMIC_RELAXED); });
	std::vector<std::thread> Threads;
	for (int32 Thread = 0; Thread < 4; ++Thread)
	{
		Threads.emplace_back(
			[&]
			{
				for (int32 Round = 0; Round < 500; ++Round)
				{
					const FDelegateHandle Handle = OnValue.AddLambda([](int32) {});
					OnValue.Broadcast(1);
					OnValue.Remove(Handle);
				}
			});
	}
	for (std::thread& Thread : Threads)
		Thread.join();
	EXPECT_EQ(Sum, 2000);
}
