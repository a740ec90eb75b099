/*
 * Checks which pawns each listener can see. The sense keeps a weak list of the world's pawns,
 * filled from the loaded levels and then by spawn and level events. Each update walks the pairs of
 * listener and pawn, runs the cheap tests of distance and angle first, and traces a line only for
 * pairs that pass. The number of traces per tick is limited, so the walk stops there and NextPair
 * carries its place over to the next update.
 */
#include "Perception/AISense_Sight.h"

#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "Perception/AIPerceptionComponent.h"
#include "Perception/AIPerceptionSystem.h"
#include "Perception/AISenseConfig_Sight.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AISense_Sight)

void UAISense_Sight::PostInitProperties()
{
	Super::PostInitProperties();
	UWorld* const World = HasAnyFlags(RF_ClassDefaultObject) ? nullptr : GetWorld();
	if (!World)
	{
		return;
	}
	// Pawns that already exist raise no spawn event, so they are collected here.
	for (const ULevel* const Level : World->GetLevels())
	{
		AddPawns(Level->Actors);
	}
	ActorSpawnedHandle = World->AddOnActorSpawnedHandler(FOnActorSpawned::FDelegate::CreateWeakLambda(this,
		[this](AActor* Actor)
		{
			if (APawn* const Pawn = Cast<APawn>(Actor))
			{
				Pawns.AddUnique(Pawn);
			}
		}));
	LevelAddedHandle = FWorldDelegates::LevelAddedToWorld.AddWeakLambda(this,
		[this](ULevel* Level, UWorld* LevelWorld)
		{
			// The delegate is global and reports levels of other worlds too.
			if (Level && LevelWorld == GetWorld())
			{
				AddPawns(Level->Actors);
			}
		});
}

void UAISense_Sight::BeginDestroy()
{
	FWorldDelegates::LevelAddedToWorld.Remove(LevelAddedHandle);
	Super::BeginDestroy();
}

void UAISense_Sight::AddPawns(const TArray<TObjectPtr<AActor>>& Actors)
{
	for (AActor* const Actor : Actors)
	{
		if (APawn* const Pawn = Cast<APawn>(Actor))
		{
			// A pawn may arrive both by its spawn event and with its level, and a second entry
			// would have it checked twice.
			Pawns.AddUnique(Pawn);
		}
	}
}

namespace
{
	/** The values of a listener that are the same for all actors it looks at. */
	struct FListenerView
	{
		const AActor* Body;
		const UAISenseConfig_Sight* Config;
		FVector Eyes;
		FVector Direction;
		double MinCosine = 1.0;

		explicit FListenerView(const UAIPerceptionComponent& Listener)
			: Body(Listener.GetBodyActor())
			, Config(Listener.GetSenseConfig<UAISenseConfig_Sight>())
		{
			Listener.GetLocationAndDirection(Eyes, Direction);
			if (Config)
			{
				const double Angle = FMath::Clamp(double(Config->PeripheralVisionAngleDegrees), 0.0, 180.0);
				// The small margin absorbs rounding at the edge of the cone. At 180 degrees the
				// limit falls just below -1, so no direction is excluded.
				MinCosine = FMath::Cos(FMath::DegreesToRadians(Angle)) - UE_KINDA_SMALL_NUMBER;
			}
		}
	};
}

void UAISense_Sight::Update(UAIPerceptionSystem& System, float DeltaSeconds)
{
	// Must come before the pairs are counted: the loop dereferences the pawns without a null
	// check.
	Pawns.RemoveAll([](const TWeakObjectPtr<APawn>& Pawn) { return !Pawn.IsValid(); });
	const TArray<UAIPerceptionComponent*> Listeners = System.GetListeners(GetSenseID());
	const int32 NumPairs = Listeners.Num() * Pawns.Num();
	const UWorld* const World = GetWorld();
	int32 NumTraces = 0;
	int32 Pair = NextPair;
	TOptional<FListenerView> View;
	int32 ViewIndex = INDEX_NONE;
	for (int32 Looked = 0; Looked < NumPairs && NumTraces < MaxTracesPerTick; ++Looked, ++Pair)
	{
		// Wraps around, and also brings a NextPair from a longer list back into range. With 3
		// listeners and 4 pawns there are 12 pairs, and pair 7 is listener 1 with pawn 3.
		Pair %= NumPairs;
		UAIPerceptionComponent& Listener = *Listeners[Pair / Pawns.Num()];
		// The pairs of one listener follow each other, so its view is built once per run of pairs
		// and not for each pawn.
		if (ViewIndex != Pair / Pawns.Num())
		{
			ViewIndex = Pair / Pawns.Num();
			View.Emplace(Listener);
		}
		const auto& [Body, Config, Eyes, Direction, MinCosine] = *View;
		APawn& Target = *Pawns[Pair % Pawns.Num()].Get();
		if (Body == &Target || !Config || !Config->DetectionByAffiliation.bDetectNeutrals)
		{
			continue;
		}

		const FVector Place = Target.GetActorLocation();
		const bool bWasSeen = Listener.HasActiveStimulus(Target, GetSenseID());
		// A pawn that is already seen is kept up to the larger radius, so that it does not flicker
		// in and out at the edge of SightRadius.
		const double Radius = bWasSeen ? FMath::Max(Config->LoseSightRadius, Config->SightRadius) : Config->SightRadius;
		bool bIsSeen = FVector::DistSquared(Eyes, Place) <= FMath::Square(Radius) && (Direction | (Place - Eyes).GetSafeNormal()) >= MinCosine;
		if (bIsSeen)
		{
			++NumTraces;
			FCollisionQueryParams Params(FName(TEXT("AILineOfSight")), true, Body);
			FHitResult Hit;
			// A clear line counts as seen, and so does a hit on the target itself or on something
			// it owns, such as a held weapon, because IsOwnedBy() is also true for the actor
			// itself.
			bIsSeen = !World->LineTraceSingleByChannel(Hit, Eyes, Place, ECC_Visibility, Params) || (Hit.GetActor() && Hit.GetActor()->IsOwnedBy(&Target));
		}
		// A failure is reported only for a pawn that was seen before, which tells the listener
		// that sight was lost. Pawns that stay unseen cause no stimulus.
		if (bIsSeen || bWasSeen)
		{
			Listener.RegisterStimulus(&Target, FAIStimulus(*this, 1.f, Place, Eyes, bIsSeen ? FAIStimulus::SensingSucceeded : FAIStimulus::SensingFailed));
		}
	}
	NextPair = Pair;
}
