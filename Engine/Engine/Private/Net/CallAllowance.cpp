#include "CallAllowance.h"

#include "Engine/ActorChannel.h"
#include "Engine/NetConnection.h"
#include "GameFramework/Actor.h"
#include "Misc/ConfigCacheIni.h"
#include "UObject/Class.h"
#include "UObject/CoreNet.h"

enum class FCallAllowance::EKind : uint8
{
	Shared,
	Latest,
	File,
	Request,
	Work,
	Unrationed,
};

struct FCallAllowance::FLimits
{
	const TCHAR* Section;
	double Burst; // the bytes that may be spent at once
	double PerSecond; // the bytes by which the budget recovers per second
	double LeastCost; // the bytes that even the shortest call costs
	double MaxHeld; // the number of bytes that may be held back
	double CreditOfLeaver; // how many of the held bytes still run at once when the client leaves
	bool bHoldsOnlyLatest; // A later call replaces a waiting one to the same function.
};

const FCallAllowance::FLimits& FCallAllowance::GetLimits(EKind Kind)
{
	static const FLimits Limits[NumKinds] = {
		{ TEXT("ServerCalls.Shared"), 24 * 1024, 8 * 1024, 512, 128 * 1024, 24 * 1024, false },
		{ TEXT("ServerCalls.Latest"), 16 * 1024, 4 * 1024, 512, 128 * 1024, 128 * 1024, true },
		{ TEXT("ServerCalls.File"), 1024 * 1024, 16 * 1024, 16 * 1024, 512 * 1024, 512 * 1024, false },
		{ TEXT("ServerCalls.Request"), 64 * 1024, 32 * 1024, 512, 256 * 1024, 0, true },
		{ TEXT("ServerCalls.Work"), 2048, 1024, 1024, 8 * 1024, 0, true }, // two calls at once, and then one a second
	};
	return Limits[uint8(Kind)];
}

FCallAllowance::EKind FCallAllowance::FindKind(const UFunction& Function)
{
	using FKindsByClass = TMap<FName, EKind>;
	static const TMap<FName, FKindsByClass> RationedCalls = []
	{
		TMap<FName, FKindsByClass> Calls;
		for (uint8 Kind = 0; Kind < NumKinds; ++Kind)
		{
			const auto AddCalls = [&Calls, Kind](const TCHAR* Class, const TCHAR* Names)
			{
				TArray<FString> Each;
				FString(Names).ParseIntoArrayWS(Each);
				for (const FString& Name : Each)
				{
					Calls.FindOrAdd(FName(*Name)).Add(FName(Class), EKind(Kind));
				}
			};
			GConfig->ForEachEntry(AddCalls, GetLimits(EKind(Kind)).Section, GEngineIni);
		}
		return Calls;
	}();

	// A subclass may override the function. It is listed under the class that declares it.
	const FKindsByClass* const Kinds = RationedCalls.Find(Function.GetFName());
	for (const UClass* Class = Kinds ? Function.GetOwnerClass() : nullptr; Class; Class = Class->GetSuperClass())
	{
		if (const EKind* const Kind = Kinds->Find(Class->GetFName()))
		{
			return *Kind;
		}
	}
	return EKind::Unrationed;
}

double FCallAllowance::GetSpent(EKind Kind, double Now) const
{
	const FBudget& Budget = Budgets[uint8(Kind)];
	return FMath::Max(Budget.Spent - (Now - Budget.Time) * GetLimits(Kind).PerSecond, 0.0);
}

double FCallAllowance::GetCost(EKind Kind, int64 NumBits)
{
	// A call that is larger than the whole budget, such as a very long sign, needs all of it.
	return FMath::Clamp(NumBits / 8.0, GetLimits(Kind).LeastCost, GetLimits(Kind).Burst);
}

bool FCallAllowance::Take(EKind Kind, int64 NumBits, double Now, double MaxSpent)
{
	const double Spent = GetSpent(Kind, Now) + GetCost(Kind, NumBits);
	if (Spent > MaxSpent)
	{
		return false;
	}
	Budgets[uint8(Kind)] = { Spent, Now };
	return true;
}

bool FCallAllowance::IsUntouched(double Now) const
{
	for (uint8 Kind = 0; Kind < NumKinds; ++Kind)
	{
		if (GetSpent(EKind(Kind), Now) > 0.0)
		{
			return false;
		}
	}
	return true;
}

bool FCallAllowance::Admit(AActor& Actor, UObject& Target, UFunction& Function, FNetBitReader& Arguments, double Now)
{
	const EKind Kind = FindKind(Function);
	if (Kind == EKind::Unrationed)
	{
		return true;
	}
	const FLimits& Limits = GetLimits(Kind);
	if (Limits.bHoldsOnlyLatest)
	{
		HeldCalls.RemoveAll([&](const FHeldCall& Older) { return Older.Target == &Target && Older.Function == &Function; });
	}
	double HeldCost = 0.0;
	for (const FHeldCall& Held : HeldCalls)
	{
		HeldCost += Held.Kind == Kind ? GetCost(Kind, Held.NumBits) : 0.0;
	}
	const int64 NumBits = Arguments.GetBitsLeft();
	if (HeldCost == 0.0 && Take(Kind, NumBits, Now, Limits.Burst))
	{
		return true;
	}
	if (HeldCost + GetCost(Kind, NumBits) <= Limits.MaxHeld)
	{
		FHeldCall& Held = HeldCalls.Add_GetRef({ &Actor, &Target, &Function, Kind, NumBits, {} });
		Held.Arguments.AddZeroed(int32((NumBits + 7) / 8));
		Arguments.SerializeBits(Held.Arguments.GetData(), NumBits);
	}
	return false;
}

bool FCallAllowance::RunHeldCall(UNetConnection& Connection, double Now, bool bOnCredit)
{
	const bool bHasLeft = Connection.GetConnectionState() == USOCK_Closed;
	TStaticArray<bool, NumKinds> MustWait;
	for (int32 Index = 0; Index < HeldCalls.Num(); ++Index)
	{
		const EKind Kind = HeldCalls[Index].Kind;
		const FLimits& Limits = GetLimits(Kind);
		// Before the last save of a world, all held calls run. A client that leaves gets less credit, because the other players would notice if it could cause
		// so much at once.
		const double Credit = !bOnCredit ? 0.0 : bHasLeft ? Limits.CreditOfLeaver : Limits.MaxHeld;
		if (MustWait[uint8(Kind)] || !Take(Kind, HeldCalls[Index].NumBits, Now, Limits.Burst + Credit))
		{
			MustWait[uint8(Kind)] = true; // No later call of the kind may overtake this one.
			continue;
		}
		const FHeldCall Call = MoveTemp(HeldCalls[Index]);
		HeldCalls.RemoveAt(Index);
		UActorChannel* const Channel = Connection.FindActorChannelRef(Call.Actor.Get());
		if (UObject* const Target = Channel ? Call.Target.Get() : nullptr)
		{
			FNetBitReader Arguments(Connection.PackageMap, Call.Arguments.GetData(), Call.NumBits);
			Channel->RunCall(Arguments, Target, Call.Function);
		}
		return true;
	}
	return false;
}
