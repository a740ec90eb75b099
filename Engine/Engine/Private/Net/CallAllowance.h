#pragma once

#include "Containers/Array.h"
#include "Containers/StaticArray.h"
#include "Math/UnrealMathUtility.h"
#include "Net/NetSocket.h"
#include "UObject/WeakObjectPtr.h"

class AActor;
class FNetBitReader;
class UFunction;
class UNetConnection;

/**
 * Rations what one client makes the server store, write, pass on to others or work on for long, so that it cannot spoil the game for them.
 *
 * The engine's configuration lists each server call under its kind, in the sections ServerCalls.KIND. Every kind has a budget in bytes, which fills up
 * again with time. A call that comes too early is held back until the budget suffices, because the client may already show what it has asked for. The
 * held calls of a kind run in their order. If only the last call to a function counts, it replaces an earlier one that is still held. What exceeds the
 * room for held calls is dropped, which no honest player reaches.
 *
 * Calls that can wait no longer, because the client has left or the server is about to end, run on credit. The client's next connection begins with the
 * debt, which counts towards the limit of the credit.
 */
class FCallAllowance
{
public:
	/** Returns whether the client's call may run now. If not, it was dropped or held back, and its arguments have been read. */
	bool Admit(AActor& Actor, UObject& Target, UFunction& Function, FNetBitReader& Arguments, double Now);
	/** Runs the first held call that the allowance suffices for, if need be on credit. Returns false if there is none. */
	bool RunHeldCall(UNetConnection& Connection, double Now, bool bOnCredit);

	/** Returns whether nothing is left of what the client has spent. */
	bool IsUntouched(double Now) const;
	/** Takes over what another connection from the same host has spent, so that a client gains nothing by joining again. */
	void InheritFrom(const FCallAllowance& Other)
	{
		Host = Other.Host;
		Budgets = Other.Budgets;
	}

	/** Returns false while the client's messages have to wait, because the last ones have kept the server from its other work for too long. */
	bool HasTimeLeft() const { return SecondsOfWork < 0.03; }
	/** Adds the time that the server has worked on a message. Half of the time that passes is taken off again. The limit lets no client wait for long. */
	void AddWork(double Seconds) { SecondsOfWork = FMath::Clamp(SecondsOfWork + Seconds, 0.0, 0.1); }

	/** The host from which the client has connected. It owes what the client spends, also after the client has moved to another address. */
	FNetAddress Host;

private:
	enum class EKind : uint8;
	struct FLimits;
	struct FBudget
	{
		double Spent = 0.0;
		double Time = 0.0; // the time at which Spent was last updated
	};
	struct FHeldCall
	{
		TWeakObjectPtr<AActor> Actor;
		TWeakObjectPtr<UObject> Target;
		UFunction* Function;
		EKind Kind;
		int64 NumBits;
		TArray<uint8> Arguments;
	};
	static constexpr int32 NumKinds = 5;

	static const FLimits& GetLimits(EKind Kind);
	/** Returns the kind under which the configuration lists the call, or Unrationed. */
	static EKind FindKind(const UFunction& Function);
	double GetSpent(EKind Kind, double Now) const;
	static double GetCost(EKind Kind, int64 NumBits);
	/** Charges the call. Returns false, and charges nothing, if the client would then have spent more than allowed. */
	bool Take(EKind Kind, int64 NumBits, double Now, double MaxSpent);

	double SecondsOfWork = 0.0;
	TStaticArray<FBudget, NumKinds> Budgets;
	TArray<FHeldCall> HeldCalls;
};
