/*
 * Runs environment queries at once, without a behaviour tree, to test a generator of points along
 * rays and two filters for items. MakeQuery wraps a generator and perhaps a test into a query, and
 * Run returns all the items that pass, so the tests can count them. OpenWithCreature must come
 * first, because the queries need its world and mostly its creature as the querier.
 */
#include "AI/KREnvQueryGenerator_ForAngle.h"
#include "AI/KREnvQueryTest_CreatureFood.h"
#include "AI/KREnvQueryTest_ItemDescription.h"
#include "CreatureFixture.h"
#include "EnvironmentQuery/EnvQueryManager.h"
#include "GameFramework/WorldSettings.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "LogLines.h"
#include "PickupGenerator.h"

class Queries : public FCreatureFixture
{
public:
	void OpenWithCreature()
	{
		World = &OpenWorld(PlainMap);
		Creature = SpawnCreature(*World, Boar, FVector(0, 10000, 0));
	}

	UEnvQuery* MakeQuery(UEnvQueryGenerator* Generator, UEnvQueryTest* Test = nullptr)
	{
		UEnvQuery* const Query = NewObject<UEnvQuery>(World->Get());
		UEnvQueryOption* const Option = Query->Options.Add_GetRef(NewObject<UEnvQueryOption>(Query));
		Option->Generator = Generator;
		Option->Tests.Add(nullptr); // An empty test is skipped.
		if (Test)
		{
			Option->Tests.Add(Test);
		}
		return Query;
	}

	TSharedPtr<FEnvQueryResult> Run(const FEnvQueryRequest& Request)
	{
		return UEnvQueryManager::GetCurrent(World->Get())->RunInstantQuery(Request, EEnvQueryRunMode::AllMatching);
	}

	FTestWorld* World = nullptr;
	AKRCreature* Creature = nullptr;
};

// A ray has floor(distance / step) - 1 points, the nearest one step away. 3000 / 200 gives 15 and
// so 14 points, or 28 with the mirrored ray, while 399 / 200 gives 1 and so none.
TEST_F(Queries, RaysAtAnAngleHaveAPointForEachStepButTheFirst)
{
	OpenWithCreature();
	Creature->SetActorRotation(FRotator(0, 90, 0));
	struct FCase
	{
		float Distance, Step, Angle;
		bool bMirrored;
		int32 NumPoints;
		double FirstYaw;
	};
	// The creature faces yaw 90, so an angle of 60 leads to 150. Angles are kept between 1 and
	// 359: 0 becomes 1 and yields 91, and 400 becomes 359 and yields 449, which is 89. A step of
	// zero or less yields no points.
	const FCase Cases[] = {
		{ 3000, 200, 60, true, 28, 150 },
		{ 3000, 200, 60, false, 14, 150 },
		{ 400, 200, 60, true, 2, 150 },
		{ 399, 200, 60, true, 0, 0 },
		{ 1000, 200, 0, false, 4, 91 },
		{ 1000, 200, 400, false, 4, 89 },
		{ 1000, 0, 60, false, 0, 0 },
		{ 1000, -5, 60, false, 0, 0 },
	};
	for (const FCase& Case : Cases)
	{
		UKREnvQueryGenerator_ForAngle* const Rays = NewObject<UKREnvQueryGenerator_ForAngle>(Creature);
		// Without projection the points stay exactly where they are computed, whatever the ground
		// is like.
		Rays->ProjectionData.TraceMode = EEnvQueryTrace::None;
		FAIDataProviderFloatValue Distance;
		// The binding below has to override this value. If it were ignored, a reach of 1 would
		// give no points at all.
		Distance.DefaultValue = 1.f;
		UAIDataProvider_QueryParams* const Binding = NewObject<UAIDataProvider_QueryParams>(Rays);
		Binding->ParamName = TEXT("Reach");
		Distance.DataBinding = Binding;
		SetValue(Rays, TEXT("mDistance"), Distance);
		// The provider is passed in to choose its type, because the float and the bool properties
		// need different ones.
		const auto Set = [&](const TCHAR* Name, auto Provider, auto Value)
		{
			Provider.DefaultValue = Value;
			SetValue(Rays, Name, Provider);
		};
		Set(TEXT("mStepSize"), FAIDataProviderFloatValue(), Case.Step);
		Set(TEXT("mAngle"), FAIDataProviderFloatValue(), Case.Angle);
		Set(TEXT("mGenerateMirroredPoints"), FAIDataProviderBoolValue(), Case.bMirrored);

		const TSharedPtr<FEnvQueryResult> Result = Run(FEnvQueryRequest(MakeQuery(Rays), Creature).SetFloatParam(TEXT("Reach"), Case.Distance));
		ASSERT_EQ(Result->Items.Num(), Case.NumPoints) << Case.Distance << " " << Case.Step << " " << Case.Angle;
		if (Case.NumPoints > 0)
		{
			const FVector First = Result->GetItemAsLocation(0) - Creature->GetActorLocation();
			EXPECT_NEAR(First.Size(), Case.Step, 0.1);
			EXPECT_NEAR(First.Rotation().Yaw, Case.FirstYaw, 0.1);
		}
	}
}

TEST_F(Queries, RaysEndWhereTheGroundDoes)
{
	OpenWithCreature();
	// A pit of walls: the points behind them are on ground, and those inside are not.
	Advance(3.0);
	// Left at its defaults, which give the same 28 points as the first case above.
	UKREnvQueryGenerator_ForAngle* const Rays = NewObject<UKREnvQueryGenerator_ForAngle>(Creature);
	const auto GetPoints = [&] { return Run(FEnvQueryRequest(MakeQuery(Rays), Creature))->Items; };
	const auto Points = GetPoints();
	EXPECT_EQ(Points.Num(), 28);
	for (const FEnvQueryItem& Item : Points)
	{
		EXPECT_NEAR(Item.Location.Z, 0, 12);
	}
	Rays->ProjectionData.ProjectDown = 10.f;
	Rays->ProjectionData.ProjectUp = 10.f;
	// The ground is now 500 units lower, but the projection searches just 10 up and down, so each
	// point is dropped.
	Creature->SetActorLocation(Creature->GetActorLocation() + FVector(0, 0, 500));
	EXPECT_EQ(GetPoints().Num(), 0);
}

TEST_F(Queries, FoodIsOnlyWhatThisKindOfCreatureEats)
{
	OpenWithCreature();
	UClass* const Food = LoadContentClass(TEXT("Items/Desc_TinOre"));
	UClass* const Other = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	const auto Drop = [&](UClass* Item, double Y)
	{ return AKRItemPickup_Spawnable::CreateItemDrop(nullptr, World->Get(), FInventoryStack(1, Item), FVector(500, 10000 + Y, 50), FRotator::ZeroRotator); };
	const AActor* const Meal = Drop(Food, 0);
	const AActor* const Tool = Drop(Other, 300);
	// The empty entry must be passed over without matching anything or stopping the search.
	SetValue(Creature, TEXT("mCreatureFood"), TArray<TSubclassOf<UKRItemDescriptor>>{ nullptr, Food });
	// Both pickups are offered, so at most one result proves that the test filtered. With no
	// result, GetItemAsActor returns null.
	const auto Find = [&](UEnvQueryTest* Test, UObject* Querier)
	{
		const TSharedPtr<FEnvQueryResult> Result = Run(FEnvQueryRequest(MakeQuery(NewObject<UPickupGenerator>(Creature), Test), Querier));
		EXPECT_LE(Result->Items.Num(), 1);
		return Result->GetItemAsActor(0);
	};

	UKREnvQueryTest_CreatureFood* const IsFood = NewObject<UKREnvQueryTest_CreatureFood>(Creature);
	EXPECT_EQ(Find(IsFood, Creature), Meal);
	FLogLines Log;
	// The world settings are an actor but not a creature, so there is no list of food to compare
	// with and nothing passes.
	EXPECT_FALSE(Find(IsFood, World->Get()->GetWorldSettings()));
	EXPECT_TRUE(Log.Contains(TEXT("Creature Food Query Test Owner is not an AKRCreature. Filtering all tests!")));
	IsFood->FilterType = EEnvTestFilterType::Range;
	EXPECT_FALSE(Find(IsFood, Creature)) << "Only matching suits a test with yes and no.";

	UKREnvQueryTest_ItemDescription* const IsTool = NewObject<UKREnvQueryTest_ItemDescription>(Creature);
	SetValue(IsTool, TEXT("mItemDescriptorClass"), TSubclassOf<UKRItemDescriptor>(Other));
	EXPECT_EQ(Find(IsTool, Creature), Tool);
}
