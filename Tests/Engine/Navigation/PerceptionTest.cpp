/*
 * Checks what an AI perception component notices by sight, hearing and damage, and how long it
 * remembers. OpenWithListener must come first: it puts a listener in the middle of the floor,
 * looking along +X, and ties an observer to its perception component. A test then takes a config
 * from Configure, sets its ranges and hands it to ConfigureSense. After that it causes a stimulus
 * and ticks the world, since reports are handled in a tick. Results are read from the component's
 * memory or from the stimuli that the observer has collected.
 */
#include "AIObserver.h"
#include "NavigationFixture.h"
#include "Perception/AIPerceptionComponent.h"
#include "Perception/AISenseConfig_Damage.h"
#include "Perception/AISenseConfig_Hearing.h"
#include "Perception/AISenseConfig_Sight.h"
#include "Perception/AISense_Damage.h"
#include "Perception/AISense_Hearing.h"
#include "Perception/AISense_Sight.h"

class Perception : public FNavigationFixture
{
public:
	void OpenWithListener()
	{
		World = &Open();
		AAIController* const Controller = SpawnWalker(*World, FVector::ZeroVector);
		Body = Controller->GetPawn();
		Senses = NewObject<UAIPerceptionComponent>(Controller);
		// A component that is created at run time does nothing until it is registered.
		Senses->RegisterComponent();
		Observer = NewObject<UAIObserver>(Controller);
		Senses->OnTargetPerceptionUpdated.AddDynamic(Observer, &UAIObserver::OnPerception);
	}

	// Makes a config that still has to go to ConfigureSense, after the caller has set its ranges.
	// A MaxAge of 0 lets stimuli never expire.
	template<class ConfigType> ConfigType* Configure(float MaxAge = 0.f)
	{
		ConfigType* const Config = NewObject<ConfigType>(Senses);
		Config->SetMaxAge(MaxAge);
		// The damage config has no such member, so the check at compile time lets one template
		// serve all three senses.
		if constexpr (requires { Config->DetectionByAffiliation; })
		{
			// The actors in these tests are given no team, so neutral ones must be noticed too.
			Config->DetectionByAffiliation.bDetectNeutrals = true;
		}
		return Config;
	}

	FTestWorld* World = nullptr;
	// The listener's pawn. Its location, 90 above the floor, is the point from which the noises
	// are measured.
	APawn* Body = nullptr;
	UAIPerceptionComponent* Senses = nullptr;
	UAIObserver* Observer = nullptr;
};

TEST_F(Perception, SightNeedsDistanceAngleAndAFreeLine)
{
	OpenWithListener();
	UAISenseConfig_Sight* const Config = Configure<UAISenseConfig_Sight>();
	Config->SightRadius = 1000.f;
	Config->LoseSightRadius = 1500.f;
	// This is the angle to either side of the line of sight, so the whole field is 120 degrees
	// wide.
	Config->PeripheralVisionAngleDegrees = 60.f;
	Senses->ConfigureSense(*Config);
	const FAISenseID Sight = UAISense::GetSenseID<UAISense_Sight>();
	APawn* const Target = SpawnWalker(*World, FVector(2500, 0, 0))->GetPawn();

	struct FCase
	{
		FVector Place;
		bool bIsSeen;
	};
	// One walk: what was seen before counts.
	const FCase Cases[] = {
		{ FVector(1100, 0, 0), false },
		{ FVector(900, 0, 0), true },
		{ FVector(1400, 0, 0), true }, // farther than it would be discovered
		{ FVector(1600, 0, 0), false },
		{ FVector(1400, 0, 0), false },
		{ FVector(500, 800, 0), true }, // at 58 degrees
		{ FVector(400, 800, 0), false }, // at 63 degrees
		{ FVector(-500, 0, 0), false },
	};
	// The place at 1400 comes twice. A target in view is kept up to 1500, but a lost one is found
	// again only within 1000, so the answer differs. The place at (400, 800) is only 894 away, so
	// the angle alone hides it.
	int32 NumChanges = 0;
	bool bWasSeen = false;
	for (const FCase& Case : Cases)
	{
		Target->SetActorLocation(Site + Case.Place + FVector(0, 0, 90));
		Tick();
		EXPECT_EQ(Senses->HasActiveStimulus(*Target, Sight), Case.bIsSeen) << Case.Place.X << " " << Case.Place.Y;
		// Counts the changes between seen and unseen, which are four in this walk. The observer
		// must have been told exactly as often.
		NumChanges += Case.bIsSeen != bWasSeen;
		bWasSeen = Case.bIsSeen;
	}
	EXPECT_EQ(Observer->Stimuli.Num(), NumChanges) << "Sight tells only of changes.";

	Target->SetActorLocation(Site + FVector(900, 0, 90));
	// The target has to be seen once before the wall appears, or there would be no place to
	// remember.
	Tick();
	AActor* const Wall = Block(*World, FVector(500, 0, 150), FVector(0.3, 5, 3));
	Tick();
	EXPECT_FALSE(Senses->HasActiveStimulus(*Target, Sight));
	EXPECT_EQ(Senses->GetActorLocation(*Target).X, 900) << "It remembers where the target was.";
	Wall->Destroy();
	// With the wall gone, only the switched-off sense can keep the target unseen.
	Senses->UpdatePerceptionAllowList(Sight, false);
	Tick();
	EXPECT_FALSE(Senses->HasActiveStimulus(*Target, Sight));
	Senses->UpdatePerceptionAllowList(Sight, true);
	Tick();
	EXPECT_TRUE(Senses->HasActiveStimulus(*Target, Sight));
	// Takes effect at once, without a tick.
	Senses->ForgetAll();
	EXPECT_FALSE(Senses->GetActorInfo(*Target));
}

TEST_F(Perception, ANoiseCarriesItsLoudnessTimesTheSmallerRange)
{
	OpenWithListener();
	UAISenseConfig_Hearing* const Config = Configure<UAISenseConfig_Hearing>();
	Config->HearingRange = 1000.f;
	Senses->ConfigureSense(*Config);
	// The bell hangs far out of earshot, so only the place given in the report can decide whether
	// it is heard.
	AActor* const Bell = Block(*World, FVector(0, 0, 3000), FVector(0.1));
	struct FCase
	{
		float Distance, Loudness, MaxRange;
		bool bIsHeard;
	};
	// A noise is heard within Loudness times the smaller of the two ranges, where a MaxRange of 0
	// sets no limit. A loudness of 2 with 1000 and 5000 carries 2000, so 1990 is heard. A loudness
	// of 0.5 with 1000 and 500 carries 250, so 260 is not.
	const FCase Cases[] = {
		{ 990.f, 1.f, 0.f, true },
		{ 1010.f, 1.f, 0.f, false },
		{ 1010.f, 1.f, 5000.f, false }, // The listener's range is the smaller one.
		{ 1990.f, 2.f, 5000.f, true },
		{ 490.f, 1.f, 500.f, true },
		{ 510.f, 1.f, 500.f, false },
		{ 240.f, 0.5f, 500.f, true },
		{ 260.f, 0.5f, 500.f, false },
	};
	for (const FCase& Case : Cases)
	{
		// Empties the list, so that the count below belongs to this case alone.
		Observer->Stimuli.Reset();
		const FVector Place = Body->GetActorLocation() + FVector(0, Case.Distance, 0);
		UAISense_Hearing::ReportNoiseEvent(Bell, Place, Case.Loudness, Bell, Case.MaxRange, TEXT("Ding"));
		Tick();
		ASSERT_EQ(Observer->Stimuli.Num(), Case.bIsHeard) << Case.Distance << " " << Case.Loudness << " " << Case.MaxRange;
		if (Case.bIsHeard)
		{
			EXPECT_EQ(Observer->Stimuli[0].Tag, TEXT("Ding"));
			// The strength is the loudness as reported, not lessened by the distance.
			EXPECT_EQ(Observer->Stimuli[0].Strength, Case.Loudness);
			EXPECT_EQ(Observer->Stimuli[0].StimulusLocation, Place);
		}
	}
}

TEST_F(Perception, AStimulusAgesAndExpiresOnceForEachSense)
{
	OpenWithListener();
	Senses->ConfigureSense(*Configure<UAISenseConfig_Hearing>(2.f));
	Senses->ConfigureSense(*Configure<UAISenseConfig_Damage>(5.f));
	const FAISenseID Hearing = UAISense::GetSenseID<UAISense_Hearing>();
	const FAISenseID Damage = UAISense::GetSenseID<UAISense_Damage>();
	APawn* const Enemy = SpawnWalker(*World, FVector(300, 0, 0))->GetPawn();
	UAISense_Damage::ReportDamageEvent(Enemy, Body, Enemy, 20.f, Enemy->GetActorLocation(), Body->GetActorLocation());
	UAISense_Hearing::ReportNoiseEvent(Enemy, Enemy->GetActorLocation(), 1.f, Enemy);
	Tick();
	const FActorPerceptionInfo* Info = Senses->GetActorInfo(*Enemy);
	ASSERT_TRUE(Info);
	EXPECT_TRUE(Info->IsSenseActive(Hearing) && Info->IsSenseActive(Damage));
	EXPECT_EQ(Info->LastSensedStimuli[Damage].Strength, 20.f);
	EXPECT_EQ(Senses->GetFreshestTrace(Damage), Info);

	Advance(3.0);
	// Asks for the entry anew instead of keeping the pointer across several seconds of play.
	Info = Senses->GetActorInfo(*Enemy);
	// After 3 seconds the noise is past its 2 seconds, while the damage still has 2 of its 5 left.
	EXPECT_TRUE(Info->LastSensedStimuli[Hearing].IsExpired());
	EXPECT_NEAR(Info->LastSensedStimuli[Damage].GetAge(), 3.0, 0.4);
	EXPECT_TRUE(Info->IsSenseActive(Damage));
	Advance(3.0);
	// Six seconds have passed and both stimuli are gone, but the actor still has its entry. Only
	// its destruction below removes that.
	EXPECT_FALSE(Senses->GetActorInfo(*Enemy)->HasAnyKnownStimulus());

	Enemy->Destroy();
	Advance(1.0);
	EXPECT_EQ(Senses->GetPerceptualData().Num(), 0);
}
