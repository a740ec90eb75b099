/*
 * Tests which noises and hits a creature finds worth a look, and how long it remembers them. A
 * player makes a noise at a chosen distance from a listener that stands still, the engine's
 * hearing sense delivers it in the next tick, and the controller is then asked for a place to
 * investigate or to be alert to. OpenWithListener has to come first in each test, since the
 * members are null until then.
 */
#include "AI/KRNoise.h"
#include "BrainComponent.h"
#include "CreatureFixture.h"
#include "LogLines.h"
#include "Perception/AIPerceptionComponent.h"
#include "Perception/AISenseConfig_Damage.h"
#include "Perception/AISense_Damage.h"
#include "Perception/AISense_Hearing.h"

class Noises : public FCreatureFixture
{
public:
	void OpenWithListener()
	{
		World = &OpenWorld(PlainMap);
		Ada = Enter(*World, FVector(-5000, 10000, 0));
		Listener = SpawnCreature(*World, Boar, FVector(0, 10000, 0));
		Mind = Listener->GetCreatureController();
		// Stops the decisions but not the perception, so the creature still hears while the
		// distances stay exact.
		Mind->BrainComponent->StopLogic(TEXT("It shall stay"));
		Shot = LoadContentClass(TEXT("Weapons/Noise_Shot"));
	}

	/** Lets the player make a noise at a distance from the listener, and the listener hear it. */
	void Make(double Distance)
	{
		UKRNoise::MakeNoiseOfType(Shot, Ada, Listener->GetActorLocation() + FVector(0, Distance, 0));
		// Noises are queued and handed to listeners when the perception system ticks, so a
		// question asked before this would find nothing.
		Tick();
	}

	FTestWorld* World = nullptr;
	AKRCharacterPlayer* Ada = nullptr;
	AKRCreature* Listener = nullptr;
	AKRCreatureController* Mind = nullptr;
	TSubclassOf<UKRNoise> Shot;
};

TEST_F(Noises, WithoutAMakerAKindOrARangeAreOnlyLogged)
{
	OpenWithListener();
	int32 NumReported = 0;
	// The handler refers to a local variable, so it must be removed before the test ends.
	const FDelegateHandle Handle = UAISense_Hearing::OnNoiseReported.AddLambda([&](const FAINoiseEvent&) { ++NumReported; });
	const FVector Here = Listener->GetActorLocation();
	FLogLines Log(TEXT("LogGame"));
	UKRNoise::MakeNoiseOfType(Shot, nullptr, Here);
	UKRNoise::MakeNoiseOfType(nullptr, nullptr, Here);
	UKRNoise::MakeNoiseOfType(nullptr, Ada, Here);
	// This class keeps the defaults of UKRNoise, whose loudness or range is zero.
	UKRNoise::MakeNoiseOfType(UKRNoise::StaticClass(), Ada, Here);
	EXPECT_TRUE(Log.Contains(TEXT("Trying to make noise for null actor using noise type: Noise_Shot_C ")));
	EXPECT_TRUE(Log.Contains(TEXT("Trying to make noise for null actor using noise type: NULL ")));
	EXPECT_TRUE(Log.Contains(TEXT("using a null noise class. ")));
	EXPECT_TRUE(Log.Contains(TEXT("but Loudness or Max Range is 0, so it will never be heard.")));
	EXPECT_EQ(NumReported, 0);
	// The counterproof: a complete noise does reach the handler, so the zero above was not due to
	// a deaf one.
	UKRNoise::MakeNoiseOfType(Shot, Ada, Here);
	EXPECT_EQ(NumReported, 1);
	UAISense_Hearing::OnNoiseReported.Remove(Handle);
}

TEST_F(Noises, AreInvestigatedByTheFirstEntryThatNamesTheirKind)
{
	OpenWithListener();
	SetValue(Listener, TEXT("mIsPassiveCreature"), true); // Otherwise it looks for every player whom it hears.
	UClass* const Step = LoadContentClass(TEXT("Character/Noise_Step"));
	// An end of an interval that is 0 sets no limit. (300, 0) asks for at least 300, so 310 passes
	// and 290 fails, while (0, 500) accepts 490 and refuses 510.
	const auto Entry = [](TSubclassOf<UKRNoise> Kind, FFloatInterval Range = FFloatInterval(0, 0), FFloatInterval Loudness = FFloatInterval(0, 0),
						   TArray<TSubclassOf<AActor>> Sources = {})
	{
		FNoiseToInvestigate Result;
		Result.NoiseType = Kind;
		Result.MinMaxRange = Range;
		Result.MinMaxLoudness = Loudness;
		Result.SourceActorFilter = MoveTemp(Sources);
		return Result;
	};
	struct FCase
	{
		const char* Name;
		TArray<FNoiseToInvestigate> Entries;
		double Distance;
		bool bIsWorthIt;
	};
	// The first entry whose kind fits decides alone: a shot at 400 fails its range of 100, and the
	// entry for every noise after it is not asked. An entry of another kind is passed over
	// instead.
	const FCase Cases[] = {
		{ "no entry", {}, 400, false },
		{ "every noise", { Entry(nullptr) }, 2500, true },
		{ "another kind", { Entry(Step) }, 400, false },
		{ "a kind that it derives from", { Entry(UKRNoise::StaticClass()) }, 400, true },
		{ "near enough", { Entry(Shot, FFloatInterval(0, 500)) }, 490, true },
		{ "too far", { Entry(Shot, FFloatInterval(0, 500)) }, 510, false },
		{ "far enough", { Entry(Shot, FFloatInterval(300, 0)) }, 310, true },
		{ "too near", { Entry(Shot, FFloatInterval(300, 0)) }, 290, false },
		{ "too quiet", { Entry(Shot, FFloatInterval(0, 0), FFloatInterval(1.5f, 0)) }, 400, false },
		{ "too loud", { Entry(Shot, FFloatInterval(0, 0), FFloatInterval(0, 0.5f)) }, 400, false },
		{ "another maker", { Entry(Shot, FFloatInterval(0, 0), FFloatInterval(0, 0), { AKRCreature::StaticClass() }) }, 400, false },
		{ "this maker", { Entry(Shot, FFloatInterval(0, 0), FFloatInterval(0, 0), { AKRCreature::StaticClass(), ACharacter::StaticClass() }) }, 400, true },
		{ "the second entry would take it", { Entry(Shot, FFloatInterval(0, 100)), Entry(nullptr) }, 400, false },
		{ "the second entry names it", { Entry(Step), Entry(Shot) }, 400, true },
	};
	for (const FCase& Case : Cases)
	{
		// Without this, the noise of the case before could still answer for this one.
		Mind->GetPerceptionComponent()->ForgetAll();
		SetValue(Listener, TEXT("mNoiseTypesToInvestigate"), Case.Entries);
		Make(Case.Distance);
		FVector Place = FVector::ZeroVector;
		EXPECT_EQ(Mind->GetStimulusLocationToInvestigate(Place), Case.bIsWorthIt) << Case.Name;
		// On a refusal the place must be left as it was, here at zero.
		EXPECT_EQ(Place, Case.bIsWorthIt ? Listener->GetActorLocation() + FVector(0, Case.Distance, 0) : FVector::ZeroVector) << Case.Name;
	}

	// The last case left a noise that was worth a look. Now the same noise no longer counts,
	// because its maker is to be left in peace.
	Ada->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Passive);
	FVector Place;
	EXPECT_FALSE(Mind->GetStimulusLocationToInvestigate(Place));
}

TEST_F(Noises, AlertOnlyWithinTheAlertDistanceAndByTheLatestOne)
{
	OpenWithListener();
	FVector Place = FVector::ZeroVector;
	Make(990);
	EXPECT_TRUE(Mind->GetNearestAlertLocation(Place));
	EXPECT_EQ(Place, Listener->GetActorLocation() + FVector(0, 990, 0));
	// The noise at 990 is nearer and still fresh, but the later one replaces it and lies beyond
	// the alert distance.
	Make(1010);
	EXPECT_FALSE(Mind->GetNearestAlertLocation(Place));
	Make(500);
	EXPECT_TRUE(Mind->GetNearestAlertLocation(Place));
	Advance(9.0);
	EXPECT_FALSE(Mind->GetNearestAlertLocation(Place)) << "The noise is forgotten.";
}

TEST_F(Noises, AnExpiredHitLeadsNowhere)
{
	OpenWithListener();
	SetValue(Listener, TEXT("mIsPassiveCreature"), true);
	UAISenseConfig_Damage* const Pain = NewObject<UAISenseConfig_Damage>(Mind);
	// Hits are forgotten after 2 seconds, so the 3 seconds below are enough to let this one
	// expire.
	Pain->SetMaxAge(2.f);
	Mind->GetPerceptionComponent()->ConfigureSense(*Pain);
	const FVector Muzzle = Ada->GetActorLocation();
	FVector Place = FVector::ZeroVector;
	EXPECT_FALSE(Mind->GetStimulusLocationToInvestigate(Place));
	UAISense_Damage::ReportDamageEvent(Ada, Listener, Ada, 5.f, Muzzle, Listener->GetActorLocation());
	Tick();
	EXPECT_TRUE(Mind->GetStimulusLocationToInvestigate(Place));
	// The creature looks where the hit came from, not where it was struck.
	EXPECT_EQ(Place, Muzzle);
	Advance(3.0);
	// Reset, so that the last check can tell whether the call wrote a place although it failed.
	Place = FVector::ZeroVector;
	EXPECT_FALSE(Mind->GetStimulusLocationToInvestigate(Place));
	EXPECT_EQ(Place, FVector::ZeroVector);
}
