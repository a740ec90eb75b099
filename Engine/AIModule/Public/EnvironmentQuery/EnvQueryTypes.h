#pragma once

#include "AITypes.h"
#include "AI/Navigation/NavigationTypes.h"
#include "UObject/Object.h"
#include "EnvQueryTypes.generated.h"

class ANavigationData;
class UEnvQuery;
class UEnvQueryContext;
class UEnvQueryItemType;

UENUM()
namespace EEnvTestPurpose
{
	enum Type : int
	{
		Filter,
		Score,
		FilterAndScore,
	};
}

/** The condition that an item must meet to stay in the query. */
UENUM()
namespace EEnvTestFilterType
{
	enum Type : int
	{
		Minimum,
		Maximum,
		Range,
		Match,
	};
}

UENUM(BlueprintType)
namespace EEnvQueryRunMode
{
	enum Type : int
	{
		SingleResult, // returns the best item
		RandomBest5Pct, // returns a random one of the items whose score is within 5 percent of the best
		RandomBest25Pct,
		AllMatching, // returns all items that pass, the best first
	};
}

UENUM(BlueprintType)
namespace EEnvQueryStatus
{
	enum Type : int
	{
		Processing,
		Success,
		Failed, // No item has passed.
		Aborted,
		OwnerLost,
		MissingParam,
	};
}

namespace EEnvItemStatus
{
	enum Type : int
	{
		Passed,
		Failed,
	};
}

UENUM()
namespace EEnvQueryTrace
{
	enum Type : int
	{
		None, // Points stay where they were generated.
		Navigation, // Points are moved onto the navigation data. Those without ground below or above them are dropped.
	};
}

/** How generated points are projected onto the ground. */
USTRUCT()
struct AIMODULE_API FEnvTraceData
{
	GENERATED_BODY()

	UPROPERTY(EditDefaultsOnly, Category=Trace)
	TEnumAsByte<EEnvQueryTrace::Type> TraceMode = EEnvQueryTrace::Navigation;

	/** How far below a point the ground is searched for. */
	UPROPERTY(EditDefaultsOnly, Category=Trace)
	float ProjectDown = 1024.f;

	UPROPERTY(EditDefaultsOnly, Category=Trace)
	float ProjectUp = 1024.f;

	/** How far beside a point the ground is searched for. */
	UPROPERTY(EditDefaultsOnly, Category=Trace)
	float ExtentX = 10.f;

	/** This height is added to the projected points. */
	UPROPERTY(EditDefaultsOnly, Category=Trace)
	float PostProjectionVerticalOffset = 0.f;
};

/** One candidate of a query: a location, and the actor at that location if the items are actors. */
struct FEnvQueryItem
{
	FVector Location = FVector::ZeroVector;
	TWeakObjectPtr<AActor> Actor;
	float Score = 0.f;
	bool bIsValid = true;
};

/** The actors or locations that a context stands for. */
struct FEnvQueryContextData
{
	TArray<AActor*> Actors;
	TArray<FVector> Locations;
};

/** A query while it runs. */
struct AIMODULE_API FEnvQueryInstance
{
	/** Goes through the items that have passed so far. */
	class AIMODULE_API ItemIterator
	{
	public:
		ItemIterator(const class UEnvQueryTest* QueryTest, FEnvQueryInstance& QueryInstance, int32 StartingItemIndex = 0);

		explicit operator bool() const { return Index < Instance.Items.Num(); }
		ItemIterator& operator++();
		int32 GetIndex() const { return Index; }
		int32 operator*() const { return Index; }

		/** Scores 1 if the value is the expected one, and otherwise lets the item fail. Only the filter type Match suits a Boolean value. */
		void SetScore(EEnvTestPurpose::Type TestPurpose, EEnvTestFilterType::Type FilterType, bool bScore, bool bExpected);
		/** Lets the item fail if the score is outside of the limits that the filter type uses. */
		void SetScore(EEnvTestPurpose::Type TestPurpose, EEnvTestFilterType::Type FilterType, float Score, float Min, float Max);
		void ForceItemState(const EEnvItemStatus::Type InStatus, const float Score = 0.f);

	private:
		void SkipFailed();

		FEnvQueryInstance& Instance;
		int32 Index;
	};

	/** The querier. */
	TWeakObjectPtr<UObject> Owner;
	TWeakObjectPtr<UWorld> World;
	int32 QueryID = INDEX_NONE;
	TSubclassOf<UEnvQueryItemType> ItemType;
	TArray<FEnvQueryItem> Items;
	/** The results of the current test, one value for each item. */
	TArray<float> TestScores;

	/** Asks a context for its actors. Returns false if it has none. */
	bool PrepareContext(UClass* Context, TArray<AActor*>& Data);
	/** Asks a context for its locations. If it gives actors, these are their locations. Returns false if it has none. */
	bool PrepareContext(UClass* Context, TArray<FVector>& Data);

	template<typename TypeItem> void AddItemData(const typename TypeItem::FValueType& ItemValue) { Items.Add(TypeItem::MakeItem(ItemValue)); }
};

/** The outcome of a query. */
struct AIMODULE_API FEnvQueryResult
{
	/** Best first. */
	TArray<FEnvQueryItem> Items;
	TSubclassOf<UEnvQueryItemType> ItemType;
	TWeakObjectPtr<UObject> Owner;
	int32 QueryID = INDEX_NONE;
	EEnvQueryStatus::Type Status = EEnvQueryStatus::Processing;

	bool IsFinished() const { return Status != EEnvQueryStatus::Processing; }
	bool IsSuccessful() const { return Status == EEnvQueryStatus::Success; }
	/** Returns null unless the items are actors. */
	AActor* GetItemAsActor(int32 Index) const { return Items.IsValidIndex(Index) ? Items[Index].Actor.Get() : nullptr; }
	FVector GetItemAsLocation(int32 Index) const { return Items.IsValidIndex(Index) ? Items[Index].Location : FAISystem::InvalidLocation; }
};
