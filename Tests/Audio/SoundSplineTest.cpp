// Sounds that are heard along a spline.

#include "Audio/KRSoundSplineComponent.h"
#include "Components/SplineComponent.h"
#include "LogLines.h"
#include "WorldFixture.h"

class SoundSplines : public FWorldFixture
{
protected:
	UKRSoundSplineComponent* SpawnSpline(UWorld* World, double Length)
	{
		AActor* const Owner = World->SpawnActor<AActor>();
		USplineComponent* const Spline = NewObject<USplineComponent>(Owner);
		Owner->SetRootComponent(Spline);
		// The spline runs from X = 100 to 100 + Length in world space, and the emitters are
		// expected along this line.
		Spline->SetSplinePoints({ FVector(100, 0, 0), FVector(100 + Length, 0, 0) }, ESplineCoordinateSpace::World);
		Spline->RegisterComponent();
		UKRSoundSplineComponent* const Sound = NewObject<UKRSoundSplineComponent>(Owner);
		Sound->SetupAttachment(Spline);
		// The interval can be set only before the activation, so registering must not start the
		// sound.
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
	// Steps are rounded to the nearest whole number: 1000 / 200 makes 5 steps and 6 emitters,
	// while 1.25 becomes 1 step and 1.5 becomes 2. A length of 0, or an interval of 0 or less,
	// still leaves an emitter for each end.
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
			// The divisor is never 0, since no case expects fewer than 2 emitters and the
			// assertion above stops the test otherwise.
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
	Sound->Activate(true);
	// Six emitters mean that the refused 500 was not remembered for the restart.
	EXPECT_EQ(Sound->GetMultiplePositions().Num(), 6);
	Sound->Deactivate();
	// The same call is accepted once the sound is inactive: 1000 / 500 makes 2 steps and 3
	// emitters.
	Sound->SetEmitterInterval(500.f);
	Sound->Activate();
	EXPECT_EQ(Sound->GetMultiplePositions().Num(), 3);
}
