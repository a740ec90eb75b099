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
	Unrationed,
};

struct FCallAllowance::FLimits
{
	const TCHAR* Section;
	double Burst; // the bytes that may be spent at once
	double PerSecond; // the bytes that come back
	double LeastCost; // what even the shortest call costs
	bool bHoldsLatest; // The last call of a burst is held back, and not dropped.
};

const FCallAllowance::FLimits& FCallAllowance::GetLimits(EKind Kind)
{
	static const FLimits Limits[NumKinds] = {
		{ TEXT("ServerCalls.Shared"), 24 * 1024, 8 * 1024, 512, false },
		{ TEXT("ServerCalls.Latest"), 16 * 1024, 4 * 1024, 512, true },
		{ TEXT("ServerCalls.File"), 1024 * 1024, 16 * 1024, 16 * 1024, false },
		{ TEXT("ServerCalls.Request"), 64 * 1024, 32 * 1024, 512, true },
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

	// A subclass may have the call anew, with a body of its own.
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

bool FCallAllowance::Take(EKind Kind, int64 NumBits, double Now)
{
	// A call that costs more than the whole budget, such as a very long sign, needs all of it and uses it up.
	const double Spent = GetSpent(Kind, Now);
	const double Cost = FMath::Max(NumBits / 8.0, GetLimits(Kind).LeastCost);
	if (Spent > 0.0 && Spent + Cost > GetLimits(Kind).Burst)
	{
		return false;
	}
	Budgets[uint8(Kind)] = { FMath::Min(Spent + Cost, GetLimits(Kind).Burst), Now };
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
	HeldCalls.RemoveAll([&](const FHeldCall& Older) { return Older.Target == &Target && Older.Function == &Function; });
	const int64 NumBits = Arguments.GetBitsLeft();
	if (Take(Kind, NumBits, Now))
	{
		return true;
	}
	if (GetLimits(Kind).bHoldsLatest)
	{
		FHeldCall& Held = HeldCalls.Add_GetRef({ &Actor, &Target, &Function, Kind, NumBits, {} });
		Held.Arguments.AddZeroed(int32((NumBits + 7) / 8));
		Arguments.SerializeBits(Held.Arguments.GetData(), NumBits);
	}
	return false;
}

void FCallAllowance::RunHeldCalls(UNetConnection& Connection, double Now)
{
	for (int32 Index = 0; Index < HeldCalls.Num() && Connection.GetConnectionState() != USOCK_Closed; ++Index)
	{
		if (!Take(HeldCalls[Index].Kind, HeldCalls[Index].NumBits, Now))
		{
			continue;
		}
		FHeldCall Call = MoveTemp(HeldCalls[Index]);
		HeldCalls.RemoveAt(Index--);
		UActorChannel* const Channel = Connection.FindActorChannelRef(Call.Actor.Get());
		if (UObject* const Target = Channel ? Call.Target.Get() : nullptr)
		{
			FNetBitReader Arguments(Connection.PackageMap, Call.Arguments.GetData(), Call.NumBits);
			Channel->RunCall(Arguments, Target, Call.Function);
		}
	}
}
