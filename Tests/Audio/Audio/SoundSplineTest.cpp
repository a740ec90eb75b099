// Sounds that are heard along a spline.

#include "Audio/KRSoundSplineComponent.h"
#include "Belts.h"
#include "Buildings.h"
#include "Components/SplineComponent.h"
#include "LogLines.h"
#include "Pipes.h"

class SoundSplines : public FBuildingFixture
{
protected:
	UKRSoundSplineComponent* SpawnSpline(UWorld* World, double Length)
	{
		AActor* const Owner = World->SpawnActor<AActor>();
		USplineComponent* const Spline = NewObject<USplineComponent>(Owner);
		Owner->SetRootComponent(Spline);
		// The line is straight along X, so the place of each emitter can be worked out by plain
		// interpolation.
		Spline->SetSplinePoints({ FVector(100, 0, 0), FVector(100 + Length, 0, 0) }, ESplineCoordinateSpace::World);
		Spline->RegisterComponent();
		UKRSoundSplineComponent* const Sound = NewObject<UKRSoundSplineComponent>(Owner);
		Sound->SetupAttachment(Spline);
		// An active component refuses a new interval, so the test has to be the one that activates
		// it.
		Sound->SetAutoActivate(false);
		Sound->RegisterComponent();
		return Sound;
	}
};

TEST_F(SoundSplines, SpreadTheirEmittersEvenlyFromEndToEnd)
{
	struct FCase
	{
		double Length;
		float Interval;
		int32 NumEmitters;
	};
	FTestWorld& World = OpenWorld();
	// The length divided by the interval is rounded to whole steps, and there is one emitter more
	// than steps: 250 / 200 gives 1 step and 2 emitters, 300 / 200 gives 2 steps and 3 emitters.
	// Without a length or a positive interval the two ends remain.
	for (const FCase& Case : { FCase{ 1000, 200, 6 }, { 250, 200, 2 }, { 300, 200, 3 }, { 0, 200, 2 }, { 1000, 0, 2 }, { 1000, -5, 2 } })
	{
		SCOPED_TRACE(testing::Message() << Case.Length << " in steps of " << Case.Interval);
		UKRSoundSplineComponent* const Sound = SpawnSpline(World, Case.Length);
		Sound->SetEmitterInterval(Case.Interval);
		Sound->Activate();
		const TArray<FVector> Emitters = Sound->GetMultiplePositions();
		ASSERT_EQ(Emitters.Num(), Case.NumEmitters);
		for (int32 Index = 0; Index < Emitters.Num(); ++Index)
		{
			// The steps are stretched or shrunk to fit the ends. A length of 300 in steps of 200
			// puts emitters at 100, 250 and 400.
			EXPECT_TRUE(Emitters[Index].Equals(FVector(100 + Case.Length * Index / (Emitters.Num() - 1), 0, 0), 0.5));
		}
		EXPECT_EQ(Sound->GetMultiPositionType(), AkMultiPositionType::MultiDirections);
	}
}

TEST_F(SoundSplines, TakeANewIntervalOnlyWhileTheyAreSilent)
{
	UKRSoundSplineComponent* const Sound = SpawnSpline(OpenWorld(), 1000);
	Sound->Activate();
	const FLogLines Log;
	Sound->SetEmitterInterval(500.f);
	EXPECT_TRUE(Log.Contains(TEXT("already active component")));
	// The restart works the positions out again. Had the refused interval been kept, there would
	// be 3 of them instead of 6.
	Sound->Activate(true);
	EXPECT_EQ(Sound->GetMultiplePositions().Num(), 6);
	Sound->Deactivate();
	Sound->SetEmitterInterval(500.f);
	Sound->Activate();
	EXPECT_EQ(Sound->GetMultiplePositions().Num(), 3);
}

TEST_F(SoundSplines, AreHeardAlongBeltsAndPipesWhileSomebodyIsNear)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	const FVector Start(3000, -8000, 200);
	for (AKRBuildable* const Line : { static_cast<AKRBuildable*>(SpawnBeltRun(World, SlowBelt, Start, { 1000.f })[0]),
			 static_cast<AKRBuildable*>(SpawnPipe(World, Start, Start + FVector(1000, 0, 0))) })
	{
		SCOPED_TRACE(testing::PrintToString(Line->GetName()));
		// The second visit shows that the sound comes back after it was taken away. The component
		// is looked up anew each time, as it need not be the same one.
		for (int32 Visit = 0; Visit < 2; ++Visit)
		{
			IKRSignificanceInterface::Execute_GainedSignificance(Line);
			const UKRSoundSplineComponent* const Sound = Line->FindComponentByClass<UKRSoundSplineComponent>();
			ASSERT_NE(Sound, nullptr);
			const TArray<FVector>& Emitters = Sound->GetMultiplePositions();
			// Both lines are 1000 units long, so the default interval makes 5 steps, as in the
			// test above.
			ASSERT_EQ(Emitters.Num(), 6);
			EXPECT_NEAR(FVector::Dist(Emitters[0], Emitters.Last()), 1000.0, 1.0);
			EXPECT_TRUE(Emitters[0].Equals(Start, 1.0));
			IKRSignificanceInterface::Execute_LostSignificance(Line);
			EXPECT_FALSE(Sound->IsRegistered());
		}
	}
}
