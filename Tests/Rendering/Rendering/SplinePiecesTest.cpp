/*
 * These tests check how a spline is divided into mesh pieces and collision boxes, and what is kept
 * when its length changes. Most build a straight spline on a bare path actor, change its points
 * and count the components on the actor; the last one uses a real road.
 */
#include "Belts.h"
#include "Buildables/KRBuildableRoad.h"
#include "Buildings.h"
#include "Components/BoxComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Materials/Material.h"
#include "Rendering/KRSplineComponent.h"
#include "Rendering/KRSplinePath.h"

class SplinePieces : public FBuildingFixture
{
protected:
	/** Makes a spline with boxes and custom depth twins, on an actor that stands away from the origin. */
	void MakeSpline(EComponentMobility::Type Mobility)
	{
		// The turn of 90 degrees makes the spline's own X axis point along the world's Y axis, so
		// mixing up local and world space shows.
		Owner = OpenWorld()->SpawnActor<AKRSplinePath>(FVector(0, 500, 0), FRotator(0, 90, 0));
		// The parent gets its mobility first, since a static component cannot be attached to a
		// movable one.
		Owner->mSpline->SetMobility(Mobility);
		Spline = NewObject<UKRSplineComponent>(Owner);
		Spline->SetupAttachment(Owner->mSpline);
		Spline->SetMobility(Mobility);
		Spline->SetAdditionalCustomDepthPass(true);
		Spline->mGenerateCollisions = true;
		Spline->mCollisionOffset = FVector(0, 0, 10);
		// Registered last, so that all settings above are in place by then.
		Spline->RegisterComponent();
	}

	void SetLength(double Length)
	{
		Spline->SetSplineLocalPoints({ FVector::ZeroVector, FVector(Length, 0, 0) });
		Spline->UpdateSplineMeshes();
	}

	template<class T> int32 Count() const
	{
		TArray<T*> Components;
		Owner->GetComponents(Components);
		return Components.Num();
	}

	// Stays null in the road test, which sets only the spline, so Count cannot be used there.
	AKRSplinePath* Owner = nullptr;
	UKRSplineComponent* Spline = nullptr;
};

TEST_F(SplinePieces, ASplineThatGrowsAndShrinksKeepsItsPieces)
{
	MakeSpline(EComponentMobility::Movable);
	SetLength(100);
	const USplineMeshComponent* const First = Spline->GetMesh(0);
	const struct
	{
		double Length;
		int32 Pieces, Boxes;
	} Cases[] = { { 260, 3, 3 }, { 1000, 10, 10 }, { 40, 1, 0 }, { 420, 4, 4 } };
	for (const auto& Case : Cases)
	{
		SetLength(Case.Length);
		ASSERT_EQ(Spline->GetNumberOfMeshes(), Case.Pieces);
		// Each piece has a twin for custom depth.
		EXPECT_EQ(Count<USplineMeshComponent>(), 2 * Case.Pieces);
		EXPECT_EQ(Count<UBoxComponent>(), Case.Boxes);
		EXPECT_EQ(Spline->GetMesh(0), First);
		EXPECT_NEAR(First->GetEndPosition().X, Case.Length / Case.Pieces, 2.0);
	}
}

TEST_F(SplinePieces, BoxesStandAtTheCentreOfTheirShare)
{
	for (const EComponentMobility::Type Mobility : { EComponentMobility::Static, EComponentMobility::Movable })
	{
		MakeSpline(Mobility);
		SetLength(80);
		SetLength(120);
		const UBoxComponent* const Box = Owner->FindComponentByClass<UBoxComponent>();
		ASSERT_NE(Box, nullptr);
		// The box first stands at 40, the middle of 80. A movable one then moves to 60, the middle
		// of 120, while a static one stays. The actor's 500 is added to both.
		EXPECT_TRUE(Box->GetComponentLocation().Equals(FVector(0, Mobility == EComponentMobility::Static ? 540 : 560, 10), 1.0));
		EXPECT_NEAR(Box->GetComponentRotation().Yaw, 90.0, 0.1);
	}
}

TEST_F(SplinePieces, ZeroLengthsGiveOnePieceAndASinglePointGivesNone)
{
	MakeSpline(EComponentMobility::Movable);
	// Both values are divisors for the number of parts, so zero needs its own rule.
	Spline->mSplineMeshLength = Spline->mCollisionSpacing = 0.f;
	SetLength(500);
	EXPECT_EQ(Spline->GetNumberOfMeshes(), 1);
	EXPECT_EQ(Count<UBoxComponent>(), 0);

	Spline->SetSplineLocalPoints({ FVector::ZeroVector });
	Spline->UpdateSplineMeshes();
	EXPECT_EQ(Count<USplineMeshComponent>(), 0);
}

TEST_F(SplinePieces, ARoadCanBeHitAlongItsLengthAndItsNewPiecesTakeTheOverrideMaterial)
{
	FTestWorld& World = Open();
	const FVector Start(0, 0, 5000);
	const AKRBuildableRoad* const Road = SpawnBuilding<AKRBuildableRoad>(
		World, TEXT("Architecture/Build_Road"), Start, [](AKRBuildableRoad& New) { New.mSplineData = MakeStraightSpline(FVector(1200, 0, 0)); });
	Spline = Road->mSplineComponent;
	ASSERT_EQ(Spline->GetNumberOfMeshes(), 3);
	FHitResult Hit;
	// Hits the last of three pieces, away from the centre line.
	World->LineTraceSingleByChannel(Hit, Start + FVector(1100, 200, 100), Start + FVector(1100, 200, -100), ECC_Visibility);
	EXPECT_EQ(Hit.GetActor(), Road);

	UMaterial* const Paint = NewObject<UMaterial>();
	Spline->SetOverrideMaterial(Paint);
	// Pieces 3 and 4 are created after the material was set and must take it over.
	SetLength(2000);
	ASSERT_EQ(Spline->GetNumberOfMeshes(), 5);
	EXPECT_EQ(Spline->GetMesh(0)->GetMaterial(0), Paint);
	EXPECT_EQ(Spline->GetMesh(4)->GetMaterial(0), Paint);
}
