/*
 * Holds the building blocks that a query instance works with. Contexts supply actors or locations,
 * generators turn points into items, and tests walk over the items with ItemIterator. The iterator
 * skips items that have already failed and writes each verdict into the item and each score into
 * TestScores at the same index. Failed items therefore have to stay in the array while tests run.
 */
#include "EnvironmentQuery/Contexts/EnvQueryContext_Querier.h"
#include "EnvironmentQuery/EnvQueryContext.h"
#include "EnvironmentQuery/EnvQueryGenerator.h"
#include "EnvironmentQuery/EnvQueryNode.h"
#include "EnvironmentQuery/EnvQueryTest.h"
#include "EnvironmentQuery/EnvQueryTypes.h"
#include "EnvironmentQuery/Generators/EnvQueryGenerator_ProjectedPoints.h"
#include "EnvironmentQuery/Items/EnvQueryItemType.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PawnMovementComponent.h"
#include "NavigationSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryContext)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryContext_Querier)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryGenerator)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryGenerator_ProjectedPoints)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryItemType)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryNode)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryTest)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EnvQueryTypes)

DEFINE_LOG_CATEGORY_STATIC(LogEQS, Log, All);

FText UEnvQueryNode::GetDescriptionTitle() const
{
	// A class named EnvQueryGenerator_ProjectedPoints gets the title ProjectedPoints. Only the
	// part up to the first underscore is cut, and a name without one is shown whole.
	FString Name = GetClass()->GetName();
	int32 Underscore = INDEX_NONE;
	if (Name.FindChar(TEXT('_'), Underscore))
	{
		Name.RightChopInline(Underscore + 1);
	}
	return FText::FromString(Name);
}

// ---------------------------------------------------------------------------------------------------------------------
// Contexts and items

void UEnvQueryContext_Querier::ProvideContext(FEnvQueryInstance& QueryInstance, FEnvQueryContextData& ContextData) const
{
	UObject* const Owner = QueryInstance.Owner.Get();
	const AController* const Controller = Cast<AController>(Owner);
	// A controller stands for its pawn. Without a pawn the controller itself is the querier, and
	// an owner that is no actor adds nothing.
	if (AActor* const Querier = Controller && Controller->GetPawn() ? Controller->GetPawn() : Cast<AActor>(Owner))
	{
		ContextData.Actors.Add(Querier);
	}
}

// An item without an actor gets the invalid location, not the world origin, which would look like
// a real place.
FEnvQueryItem UEnvQueryItemType_Actor::MakeItem(AActor* Actor) { return { Actor ? Actor->GetActorLocation() : FAISystem::InvalidLocation, Actor }; }

FEnvQueryItem UEnvQueryItemType_Point::MakeItem(const FNavLocation& Point) { return { Point.Location }; }

static FEnvQueryContextData AskContext(UClass* Context, FEnvQueryInstance& QueryInstance)
{
	FEnvQueryContextData Data;
	if (Context && Context->IsChildOf(UEnvQueryContext::StaticClass()))
	{
		// The context runs on its class default object, which all queries share, so it must not
		// keep data of a single query in itself.
		GetDefault<UEnvQueryContext>(Context)->ProvideContext(QueryInstance, Data);
	}
	// Done here for both PrepareContext overloads, as the one for locations dereferences each
	// actor.
	Data.Actors.RemoveAll([](const AActor* Actor) { return !IsValid(Actor); });
	return Data;
}

bool FEnvQueryInstance::PrepareContext(UClass* Context, TArray<AActor*>& Data)
{
	Data = AskContext(Context, *this).Actors;
	return Data.Num() > 0;
}

bool FEnvQueryInstance::PrepareContext(UClass* Context, TArray<FVector>& Data)
{
	FEnvQueryContextData Answer = AskContext(Context, *this);
	for (const AActor* const Actor : Answer.Actors)
	{
		// Locations that the context gave directly come first, followed by one for each actor.
		Answer.Locations.Add(Actor->GetActorLocation());
	}
	Data = MoveTemp(Answer.Locations);
	return Data.Num() > 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Projected points

UEnvQueryGenerator_ProjectedPoints::UEnvQueryGenerator_ProjectedPoints() { ItemType = UEnvQueryItemType_Point::StaticClass(); }

void UEnvQueryGenerator_ProjectedPoints::ProjectAndFilterNavPoints(TArray<FNavLocation>& Points, FEnvQueryInstance& QueryInstance) const
{
	// With any other trace mode the points stay as they are, neither moved nor filtered.
	if (ProjectionData.TraceMode != EEnvQueryTrace::Navigation)
	{
		return;
	}
	const UNavigationSystemV1* const Navigation = FNavigationSystem::GetCurrent<UNavigationSystemV1>(QueryInstance.World.Get());
	TArray<AActor*> Queriers;
	QueryInstance.PrepareContext(UEnvQueryContext_Querier::StaticClass(), Queriers);
	const APawn* const Pawn = Queriers.Num() > 0 ? Cast<APawn>(Queriers[0]) : nullptr;
	const UPawnMovementComponent* const Movement = Pawn ? Pawn->GetMovementComponent() : nullptr;
	// A querier that is no pawn, or has no movement component, is treated as the default agent.
	const FNavAgentProperties& Agent = Movement ? Movement->GetNavAgentPropertiesRef() : FNavAgentProperties::DefaultProperties;
	const ANavigationData* const NavData = Navigation ? Navigation->GetNavDataForProps(Agent) : nullptr;

	// The search box has to reach from ProjectDown below the point to ProjectUp above it, which is
	// not symmetric. With 1000 down and 200 up, the half height is 600 and the centre is shifted
	// by 200 - 600 = -400, so the box spans -1000 to +200.
	const double HalfHeight = 0.5 * (ProjectionData.ProjectDown + ProjectionData.ProjectUp);
	const FVector Extent(ProjectionData.ExtentX, ProjectionData.ExtentX, HalfHeight);
	const FVector Offset(0.0, 0.0, ProjectionData.ProjectUp - HalfHeight);
	TArray<FNavLocation> Projected;
	for (const FNavLocation& Point : Points)
	{
		FNavLocation Ground;
		// Points without navigable ground in the box are dropped. Without navigation data that
		// means all of them, and the option yields no items.
		if (NavData && NavData->ProjectPoint(Point.Location + Offset, Ground, Extent))
		{
			Ground.Location.Z += ProjectionData.PostProjectionVerticalOffset;
			Projected.Add(Ground);
		}
	}
	Points = MoveTemp(Projected);
}

void UEnvQueryGenerator_ProjectedPoints::StoreNavPoints(const TArray<FNavLocation>& Points, FEnvQueryInstance& QueryInstance) const
{
	// Tests with a ValidItemType are checked against this type before they run.
	QueryInstance.ItemType = UEnvQueryItemType_Point::StaticClass();
	for (const FNavLocation& Point : Points)
	{
		QueryInstance.AddItemData<UEnvQueryItemType_Point>(Point);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Tests

UEnvQueryTest::UEnvQueryTest()
{
	// By default a Boolean test wants its condition to be true, and a score counts with its full
	// weight.
	BoolValue.DefaultValue = true;
	ScoringFactor.DefaultValue = 1.f;
}

void UEnvQueryTest::SetWorkOnFloatValues(bool bWorkOnFloats)
{
	bWorkOnFloatValues = bWorkOnFloats;
	// The filter type has to fit the kind of test: SetScore for Booleans fails every item unless
	// it is Match, and SetScore for numbers fails every item with Match if it filters.
	FilterType = bWorkOnFloats ? EEnvTestFilterType::Range : EEnvTestFilterType::Match;
}

AActor* UEnvQueryTest::GetItemActor(FEnvQueryInstance& QueryInstance, int32 ItemIndex) const { return QueryInstance.Items[ItemIndex].Actor.Get(); }

FText UEnvQueryTest::DescribeBoolTestParams(const FString& ConditionDesc) const
{
	const TCHAR* const Filter = BoolValue.DefaultValue ? TEXT("require %s") : TEXT("refuse %s");
	const TCHAR* const Score = BoolValue.DefaultValue ? TEXT("prefer %s") : TEXT("avoid %s");
	// A test that only scores and expects false gives "avoid" and the condition. One that filters,
	// even if it scores too, is described by its filter: "require" or "refuse". The text is
	// inserted by Replace, so a percent sign in it does no harm.
	return FText::FromString(FString(TestPurpose == EEnvTestPurpose::Score ? Score : Filter).Replace(TEXT("%s"), *ConditionDesc));
}

FEnvQueryInstance::ItemIterator::ItemIterator(const UEnvQueryTest* QueryTest, FEnvQueryInstance& QueryInstance, int32 StartingItemIndex)
	: Instance(QueryInstance)
	, Index(StartingItemIndex)
{
	// The first items may have failed in an earlier test, so the start is moved to the first valid
	// one or to the end.
	SkipFailed();
}

void FEnvQueryInstance::ItemIterator::SkipFailed()
{
	while (Index < Instance.Items.Num() && !Instance.Items[Index].bIsValid)
	{
		++Index;
	}
}

FEnvQueryInstance::ItemIterator& FEnvQueryInstance::ItemIterator::operator++()
{
	++Index;
	SkipFailed();
	return *this;
}

void FEnvQueryInstance::ItemIterator::ForceItemState(const EEnvItemStatus::Type InStatus, const float Score)
{
	// The iterator must stand on an item here. The index is not checked, and at the end it equals
	// the number of items.
	FEnvQueryItem& Item = Instance.Items[Index];
	Item.bIsValid = InStatus == EEnvItemStatus::Passed;
	Instance.TestScores[Index] = Score;
}

void FEnvQueryInstance::ItemIterator::SetScore(EEnvTestPurpose::Type TestPurpose, EEnvTestFilterType::Type FilterType, bool bScore, bool bExpected)
{
	// If the test expects false, an item for which the condition is false is the one that matches.
	const bool bMatches = bScore == bExpected;
	if (FilterType != EEnvTestFilterType::Match)
	{
		UE_LOG(LogEQS, Warning, TEXT("A Boolean test needs the filter type Match. All items fail."));
		ForceItemState(EEnvItemStatus::Failed);
		return;
	}
	// A test that only scores lets a mismatch pass, but gives it 0 instead of 1.
	ForceItemState(bMatches || TestPurpose == EEnvTestPurpose::Score ? EEnvItemStatus::Passed : EEnvItemStatus::Failed, bMatches ? 1.f : 0.f);
}

void FEnvQueryInstance::ItemIterator::SetScore(EEnvTestPurpose::Type TestPurpose, EEnvTestFilterType::Type FilterType, float Score, float Min, float Max)
{
	// Both limits are inclusive, and Minimum and Maximum each ignore the other limit. With 100 and
	// 500, a score of 501 fails for Range and Maximum but passes for Minimum.
	const bool bAboveMin = FilterType == EEnvTestFilterType::Maximum || Score >= Min;
	const bool bBelowMax = FilterType == EEnvTestFilterType::Minimum || Score <= Max;
	const bool bPasses = TestPurpose == EEnvTestPurpose::Score || (FilterType != EEnvTestFilterType::Match && bAboveMin && bBelowMax);
	// The raw score is stored, even for a failed item. It is scaled later, once the scores of all
	// items are known.
	ForceItemState(bPasses ? EEnvItemStatus::Passed : EEnvItemStatus::Failed, Score);
}
