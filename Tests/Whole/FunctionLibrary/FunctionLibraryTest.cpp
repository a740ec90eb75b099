/*
 * Tests the static functions of the blueprint library. The Queries run in an open world with real
 * buildings and players, while the Values mostly need only their arguments. Several expectations
 * record surprising results as they are, such as odd rounding, so a change in them means that
 * callers see another behaviour.
 */
#include "Buildings.h"
#include "Components/DirectionalLightComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/OverlapResult.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Math/RandomStream.h"
#include "SetValue.h"
#include "SeedOf.h"

#include <limits>

namespace
{
	using FLibrary = UKRBlueprintFunctionLibrary;

	class Queries : public FBuildingFixture
	{
	public:
		// Opened when the fixture is constructed, so each test begins with a world of its own.
		FTestWorld& World = Open();
	};
}

TEST_F(Queries, TheBaseTestAgreesWithAPlainLoopOverRandomBuildings)
{
	FRandomStream Random(SeedOf(3));
	const auto RandomPlace = [&] { return FVector(Random.FRandRange(0.0, 20000.0), Random.FRandRange(0.0, 20000.0), 0); };
	TArray<AKRBuildable*> Buildings;
	for (int32 Index = 0; Index < 60; ++Index)
	{
		// Every third building is a mast, so 20 masts stand among 40 smelters, and the two kinds
		// may differ in whether they count for a base.
		Buildings.Add(SpawnBuilding(World, Index % 3 ? TEXT("Machines/Build_Smelter") : TEXT("Power/Build_Mast"), RandomPlace()));
	}
	Advance(1);
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(World.Get());
	SetValue(Subsystem, TEXT("mDistanceConsideredClose"), 3000.f);

	int32 NumNear = 0;
	for (int32 Try = 0; Try < 400; ++Try)
	{
		const FVector Place = RandomPlace();
		// About a sixth of the radii are not positive. For these the subsystem's distance of 3000
		// has to step in, as the next line expects.
		const float Asked = Random.FRandRange(-1000.f, 5000.f);
		const float Radius = Asked > 0.f ? Asked : 3000.f;
		const int32 Needed = Random.RandRange(0, 4);
		SetValue(Subsystem, TEXT("mNumFactoriesNeededForCloseCheck"), Needed);

		TArray<AActor*> Touched;
		FLibrary::GetActorsInRadius(World, Place, Radius, AKRBuildable::StaticClass(), Touched);
		int32 NumInReach = 0, NumCounting = 0;
		for (AKRBuildable* Building : Buildings)
		{
			// A building is in reach a little beyond the radius, depending on its size: with a
			// radius of 3000 and an extent of length 400, up to about 3027.
			const double Reach = FMath::Sqrt(FMath::Square(Radius) + Building->GetCachedBounds().GetExtent().SizeSquared());
			const bool bIsInReach = Touched.Contains(Building) && FVector::Dist(Place, Building->GetActorLocation()) < Reach;
			NumInReach += bIsInReach;
			NumCounting += bIsInReach && Building->ShouldBeConsideredForBase();
		}
		// Even if no building is needed, at least one must be in reach.
		const bool bExpected = NumInReach > 0 && NumCounting >= Needed;
		ASSERT_EQ(FLibrary::IsLocationNearABase(World, Place, Asked), bExpected) << "Try " << Try;
		NumNear += bExpected;
	}
	// Guards the test itself: if nearly all places gave the same answer, a function that returns a
	// constant could almost pass.
	EXPECT_TRUE(NumNear > 80 && NumNear < 320) << NumNear;

	const FLogLines Log;
	EXPECT_FALSE(FLibrary::IsLocationNearABase(nullptr, FVector::ZeroVector, 0.f));
	EXPECT_TRUE(Log.Contains(TEXT("Invalid world context passed to IsLocationNearABase")));
}

TEST_F(Queries, ActorsInARadiusAreAppendedOnceEachAndPlayersAreFound)
{
	AKRBuildable* const Smelter = SpawnBuilding(World, TEXT("Machines/Build_Smelter"), FVector(5000, 0, 0));
	TArray<AActor*> Found = { Smelter };
	FLibrary::GetActorsInRadius(World, FVector(5000, 0, 0), 1000.f, nullptr, Found);
	FLibrary::GetActorsInRadius(World, FVector(5000, 0, 0), 1000.f, AKRBuildable::StaticClass(), Found);
	// The first entry was there before. The calls keep it, and together add the smelter once more.
	EXPECT_EQ(Found, (TArray<AActor*>{ Smelter, Smelter }));

	EXPECT_EQ(FLibrary::GetOuterActor(Smelter->GetRootComponent()), Smelter);
	// The outer of an actor is its level, so there is no actor to find.
	EXPECT_EQ(FLibrary::GetOuterActor(Smelter), nullptr);
	EXPECT_TRUE(FLibrary::IsInAlwaysLoadedLevel(Smelter));

	// Must come before the first join: without players, the result is this huge number and not
	// zero, which would mean a player on the spot.
	EXPECT_FLOAT_EQ(FLibrary::FindClosestPlayerSq(Smelter), 7.7371252e25f);
	World.Join(TEXT("?Name=Ada"));
	World.Join(TEXT("?Name=Bo"))->GetPawn()->SetActorLocation(FVector(5000, 2000, 100));
	Advance(0.2);
	// Bo stands 2000 to the side and 100 up, about 2002 away. This holds only while Ada starts
	// farther off.
	EXPECT_NEAR(FMath::Sqrt(FLibrary::FindClosestPlayerSq(Smelter)), 2000.f, 50.f);
	EXPECT_EQ(FLibrary::GetAllPlayerControllersInSession(World).Num(), 2);
}

TEST_F(Queries, PrimitiveDataSetAtRunTimeIsNotTheDefault)
{
	UStaticMeshComponent* const Mesh = NewObject<UStaticMeshComponent>(World.Get());
	Mesh->SetCustomPrimitiveDataFloat(1, 4.f);
	EXPECT_EQ(FLibrary::GetPrimitiveDataFromIndex(1, Mesh), 4.f);
	EXPECT_EQ(FLibrary::GetPrimitiveDataFromIndex(2, Mesh), -1.f);
	// The value 4 was set at run time, so the default of the same index still reads as -1, like an
	// index that was never set.
	EXPECT_EQ(FLibrary::GetPrimitiveDefaultDataFromIndex(1, Mesh), -1.f);
}

TEST_F(Queries, TheSettersOfComponentsIgnoreNullAndChangeOthers)
{
	UStaticMeshComponent* const Mesh = NewObject<UStaticMeshComponent>(World.Get());
	UDirectionalLightComponent* const Light = NewObject<UDirectionalLightComponent>(World.Get());
	// Starts from the opposite, so that the change by SetWaterCollisionSettings shows.
	Mesh->SetCanEverAffectNavigation(false);
	for (const bool bIsNull : { true, false })
	{
		FLibrary::SetWaterCollisionSettings(bIsNull ? nullptr : Mesh);
		FLibrary::ED_SetMinDrawDistance(bIsNull ? nullptr : Mesh, 300.f);
		FLibrary::SetTraceDistance(bIsNull ? nullptr : Light, 700.f);
	}
	EXPECT_TRUE(Mesh->CanEverAffectNavigation());
	EXPECT_EQ(int32(Mesh->HasCustomNavigableGeometry()), 2);
	EXPECT_EQ(Mesh->MinDrawDistance, 300.f);
	EXPECT_EQ(Light->TraceDistance, 700.f);
}

TEST(Values, SecondsBecomeATimeWhateverTheirSize)
{
	// Fractions round down, also below zero: -60.5 becomes -61, which is -1 minute and -1 second.
	// Values too large for an int32 stop at its limits: 2147483647 seconds are 596523:14:07. Hours
	// may have more than two digits, and NaN counts as zero.
	const TPair<float, const TCHAR*> Cases[] = {
		{ 59.9f, TEXT("00:00:59") },
		{ 360000.f, TEXT("100:00:00") },
		{ -60.5f, TEXT("00:-1:-1") },
		{ 1e20f, TEXT("596523:14:07") },
		{ -std::numeric_limits<float>::infinity(), TEXT("-596523:-14:-8") },
		{ std::numeric_limits<float>::quiet_NaN(), TEXT("00:00:00") },
	};
	for (const auto& [Seconds, Expected] : Cases)
	{
		EXPECT_EQ(FLibrary::SecondsToTimeString(Seconds), Expected);
	}
}

TEST(Values, RoundingAndColoursKeepTheirOddRules)
{
	// The second argument is no number of decimals, for two of them would give 1.23. A negative
	// one rounds to a whole number.
	EXPECT_FLOAT_EQ(FLibrary::RoundFloatWithPrecision(1.234f, 2), 1.25f);
	EXPECT_FLOAT_EQ(FLibrary::RoundFloatWithPrecision(1.5f, -3), 2.f);
	// Linear 0.5 is written as sRGB, hence BC or 188. The way back only divides by 255, so it
	// yields about 0.74 and not 0.5.
	EXPECT_TRUE(FLibrary::LinearColorToHex(FLinearColor(0.5f, 0.f, 1.f, 1.f)).Equals(TEXT("BC00FFFF")));
	EXPECT_FLOAT_EQ(FLibrary::HexToLinearColor(TEXT("#BC00FFFF")).R, 188 / 255.f);
}

TEST(Values, AFailedExpressionLeavesTheLastResult)
{
	FText Result;
	EXPECT_TRUE(FLibrary::EvaluateMathExpression(TEXT("60 / (2 + 3)"), Result));
	EXPECT_FALSE(FLibrary::EvaluateMathExpression(TEXT("2+"), Result));
	// Still 60 / 5 from the first call, as the failed one must not clear it.
	EXPECT_EQ(Result.ToString(), TEXT("12"));
}

TEST(Values, StringsSortWithoutCaseAndDigitsAsCharacters)
{
	TArray<FString> Strings = { TEXT("b"), TEXT("a2"), TEXT("A"), TEXT("A10"), TEXT("_"), TEXT("") };
	FLibrary::SortStrings(Strings, true);
	// A10 comes before a2 because 1 is less than 2. The underscore precedes the letters, as it
	// does only when they are compared in lower case.
	EXPECT_EQ(FString::Join(Strings, TEXT(",")), TEXT(",_,A,A10,a2,b"));
	FLibrary::SortStrings(Strings, false);
	EXPECT_EQ(FString::Join(Strings, TEXT(",")), TEXT("b,a2,A10,A,_,"));
}

TEST(Values, ATextIsCutSoThatItFitsWithItsSuffix)
{
	// Text is measured through Slate, which must run before the first call and is shut down at the
	// end.
	FSlateApplication::Create();
	// Every character of this font is ten pixels wide.
	const FSlateFontInfo Font(TEXT("Font"), 20.f);
	// The nine characters need 90 pixels. At 89 there is room for eight, six of them text. At 60
	// four remain, and the space at the cut is dropped. The suffix stays even where it does not
	// fit.
	const TPair<int32, const TCHAR*> Cases[] = { { 90, TEXT("tin plate") }, { 89, TEXT("tin pl..") }, { 60, TEXT("tin..") }, { 5, TEXT("..") } };
	for (const auto& [Pixels, Expected] : Cases)
	{
		EXPECT_EQ(FLibrary::CutTextByPixelOffset(FText::FromString(TEXT("tin plate")), Font, Pixels, TEXT("..")).ToString(), Expected);
	}
	FSlateApplication::Shutdown();
}
