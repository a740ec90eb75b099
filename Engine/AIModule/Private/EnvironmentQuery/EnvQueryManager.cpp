/*
 * Runs environment queries, either queued by RunQuery and worked off in Tick, or at once through
 * RunInstantQuery. The options of a query are tried in order until one leaves items that pass its
 * tests; these are scored, sorted and then reduced by PickItems to what the run mode asks for.
 * While a query runs, CurrentQueryID and CurrentParams make its named parameters available to data
 * providers.
 */
#include "EnvironmentQuery/EnvQueryManager.h"

#include "AISystem.h"
#include "Engine/World.h"
#include "EnvironmentQuery/EnvQueryGenerator.h"
#include "EnvironmentQuery/EnvQueryTest.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQuery)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryManager)

FEnvQueryRequest& FEnvQueryRequest::SetFloatParam(FName ParamName, float Value)
{
	NamedParams.Add(ParamName, Value);
	return *this;
}

int32 FEnvQueryRequest::Execute(EEnvQueryRunMode::Type Mode, FQueryFinishedSignature const& FinishDelegate)
{
	UEnvQueryManager* const Manager = UEnvQueryManager::GetCurrent(Owner.Get());
	return Manager ? Manager->RunQuery(*this, Mode, FinishDelegate) : INDEX_NONE;
}

UEnvQueryManager* UEnvQueryManager::GetCurrent(const UObject* WorldContextObject)
{
	const UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	const UAISystem* const System = World ? UAISystem::GetCurrent(*World) : nullptr;
	return System ? System->GetEnvironmentQueryManager() : nullptr;
}

// The outer of the class default object is a package, which belongs to no world.
UWorld* UEnvQueryManager::GetWorld() const { return HasAnyFlags(RF_ClassDefaultObject) ? nullptr : GetOuter()->GetWorld(); }

int32 UEnvQueryManager::RunQuery(const FEnvQueryRequest& Request, EEnvQueryRunMode::Type RunMode, FQueryFinishedSignature const& FinishDelegate)
{
	if (!Request.QueryTemplate.IsValid() || !Request.Owner.IsValid())
	{
		return INDEX_NONE;
	}
	// IDs rise along the queue, and Tick relies on this when it looks only at the first entry.
	PendingQueries.Add({ ++LastQueryID, Request, RunMode, FinishDelegate });
	return LastQueryID;
}

void UEnvQueryManager::Tick(float DeltaSeconds)
{
	// The delegate of a query may abort other pending queries. It may also request new ones, which run in the next frame.
	const int32 LastOfFrame = LastQueryID;
	// RunInstantQuery takes an ID of its own as well. With 4 and 5 pending, running 4 uses up 6,
	// and a query requested by its delegate gets 7. That is above the limit of 5, so it waits.
	while (PendingQueries.Num() > 0 && PendingQueries[0].QueryID <= LastOfFrame)
	{
		// Copied and removed before the delegate runs, because the delegate may change the array.
		const FPendingQuery Query = PendingQueries[0];
		PendingQueries.RemoveAt(0);
		const TSharedPtr<FEnvQueryResult> Result = RunInstantQuery(Query.Request, Query.RunMode);
		// The caller knows the query by the ID that RunQuery returned, so it replaces the one from
		// RunInstantQuery.
		Result->QueryID = Query.QueryID;
		Query.FinishDelegate.ExecuteIfBound(Result);
	}
}

bool UEnvQueryManager::HasNamedParam(int32 RequestId, FName ParamName) const { return RequestId == CurrentQueryID && CurrentParams.Contains(ParamName); }

float UEnvQueryManager::FindNamedParam(int32 RequestId, FName ParamName) const { return RequestId == CurrentQueryID ? CurrentParams.FindRef(ParamName) : 0.f; }

/** Adds the results of a test to the scores of the items. If the test gives numbers, they are scaled so that the best and the worst item differ by 1. */
static void AddTestScores(const UEnvQueryTest& Test, FEnvQueryInstance& Instance)
{
	if (Test.TestPurpose == EEnvTestPurpose::Filter)
	{
		return;
	}
	// Boolean tests keep this range, so their scores of 0 and 1 go through unscaled.
	float Lowest = 0.f;
	float Highest = 1.f;
	if (Test.GetWorkOnFloatValues())
	{
		Lowest = MAX_flt;
		Highest = -MAX_flt;
		for (int32 Index = 0; Index < Instance.Items.Num(); ++Index)
		{
			// Failed items are left out, so that they do not stretch the range of the others.
			if (Instance.Items[Index].bIsValid)
			{
				Lowest = FMath::Min(Lowest, Instance.TestScores[Index]);
				Highest = FMath::Max(Highest, Instance.TestScores[Index]);
			}
		}
	}
	Test.ScoringFactor.BindData(Instance.Owner.Get(), Instance.QueryID);
	for (int32 Index = 0; Index < Instance.Items.Num(); ++Index)
	{
		// Scores of 200, 300 and 600 become 0, 0.25 and 1 before the factor is applied. If all are
		// equal, the share is 0, which also avoids a division by zero.
		const float Share = Highest > Lowest ? (Instance.TestScores[Index] - Lowest) / (Highest - Lowest) : 0.f;
		Instance.Items[Index].Score += Share * Test.ScoringFactor.GetValue();
	}
}

static void RunOption(const UEnvQueryOption& Option, FEnvQueryInstance& Instance)
{
	Instance.Items.Reset();
	Instance.ItemType = Option.Generator->ItemType;
	Option.Generator->GenerateItems(Instance);
	for (const UEnvQueryTest* const Test : Option.Tests)
	{
		if (!Test)
		{
			UE_LOG(LogTemp, Warning, TEXT("%s has an empty test, which is skipped."), *Option.GetPathName());
			continue;
		}
		if (!Test->ValidItemType || (Instance.ItemType && Instance.ItemType->IsChildOf(Test->ValidItemType)))
		{
			// The tests share this array, so it is cleared for each one. An item that a test does
			// not score counts as 0.
			Instance.TestScores.Init(0.f, Instance.Items.Num());
			Test->RunTest(Instance);
			AddTestScores(*Test, Instance);
		}
	}
	// Failed items stay until all tests are done, because TestScores uses the same indices as
	// Items.
	Instance.Items.RemoveAll([](const FEnvQueryItem& Item) { return !Item.bIsValid; });
	// PickItems needs the best item first. Items with equal scores keep the order in which they
	// were generated.
	Instance.Items.StableSort([](const FEnvQueryItem& A, const FEnvQueryItem& B) { return A.Score > B.Score; });
}

static void PickItems(TArray<FEnvQueryItem>& Items, EEnvQueryRunMode::Type RunMode)
{
	if (RunMode == EEnvQueryRunMode::AllMatching || Items.Num() == 0)
	{
		return;
	}
	int32 Picked = 0;
	if (RunMode != EEnvQueryRunMode::SingleResult)
	{
		// A best score of 2.0 gives a limit of 1.9 for RandomBest5Pct and 1.5 otherwise. NumGood
		// starts at 1, so the best item is a candidate whatever the limit is, and the random range
		// is not empty.
		const float LowestScore = Items[0].Score * (RunMode == EEnvQueryRunMode::RandomBest5Pct ? 0.95f : 0.75f);
		int32 NumGood = 1;
		while (NumGood < Items.Num() && Items[NumGood].Score >= LowestScore)
		{
			++NumGood;
		}
		Picked = FMath::RandRange(0, NumGood - 1);
	}
	// Copied first, because the assignment to Items destroys the element it comes from.
	const FEnvQueryItem Item = Items[Picked];
	Items = { Item };
}

TSharedPtr<FEnvQueryResult> UEnvQueryManager::RunInstantQuery(const FEnvQueryRequest& Request, EEnvQueryRunMode::Type RunMode)
{
	const TSharedPtr<FEnvQueryResult> Result = MakeShared<FEnvQueryResult>();
	const UEnvQuery* const Query = Request.QueryTemplate.Get();
	Result->Owner = Request.Owner;
	Result->QueryID = ++LastQueryID;
	// Owner and template can vanish while a query is pending. A result is returned even then,
	// since Tick uses it without a null check.
	if (!Query || !Request.Owner.IsValid())
	{
		Result->Status = EEnvQueryStatus::OwnerLost;
		return Result;
	}

	FEnvQueryInstance Instance;
	Instance.Owner = Request.Owner;
	Instance.World = GetWorld();
	Instance.QueryID = Result->QueryID;
	CurrentQueryID = Instance.QueryID;
	CurrentParams = Request.NamedParams;
	for (int32 Index = 0; Index < Query->Options.Num() && Instance.Items.Num() == 0; ++Index)
	{
		const UEnvQueryOption* const Option = Query->Options[Index];
		if (Option && Option->Generator)
		{
			RunOption(*Option, Instance);
		}
	}
	// From here on HasNamedParam and FindNamedParam no longer answer for the ID of this query.
	CurrentQueryID = INDEX_NONE;

	PickItems(Instance.Items, RunMode);
	Result->Items = MoveTemp(Instance.Items);
	Result->ItemType = Instance.ItemType;
	Result->Status = Result->Items.Num() > 0 ? EEnvQueryStatus::Success : EEnvQueryStatus::Failed;
	return Result;
}
