/*
 * Builds railroads for tests and lists their state as text. Every track goes through
 * LayTrackAlong, which holds back its begin play until both ends are joined to the tracks already
 * there. Levers and signals are then placed beside an end and tied to it while they spawn.
 */
#include "Tracks.h"

#include "Algo/Count.h"
#include "Algo/Sort.h"
#include "Belts.h"
#include "Buildings.h"
#include "EngineUtils.h"

namespace
{
	/** Joins an end to the ends that lie at the same place and face it. */
	void JoinToTouchingEnds(UKRRailroadTrackConnectionComponent* End)
	{
		// Ends join if they are less than 1 unit apart and point in opposite directions. Where one
		// track stops facing (1,0,0) and the next starts facing (-1,0,0), the product is -1 and
		// they join. Two branches that leave the same point have a product near 1, so they join
		// the track before them but not each other. The same holds for an end compared with
		// itself.
		for (const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : AKRRailroadSubsystem::Get(End->GetWorld())->GetTracks())
		{
			for (const int32 Index : { 0, 1 })
			{
				UKRRailroadTrackConnectionComponent* const Other = Track->GetConnection(Index);
				if (FVector::Dist(Other->GetComponentLocation(), End->GetComponentLocation()) < 1.0
					&& (Other->GetForwardVector() | End->GetForwardVector()) < 0.0)
				{
					End->AddConnection(Other);
				}
			}
		}
	}
}

AKRBuildableRailroadTrack* LayTrackAlong(UWorld* World, const FVector& Location, const TArray<FSplinePointData>& Points)
{
	auto* const Track = SpawnBuilding<AKRBuildableRailroadTrack>(World, TEXT("Railroad/Build_Track"), Location,
		[&Points](AKRBuildableRailroadTrack& Unfinished)
		{
			*Unfinished.GetMutableSplinePointData() = Points;
			Unfinished.SetBuiltWithRecipe(LoadContentClass(TEXT("Railroad/Recipe_Track")));
			Unfinished.bDeferBeginPlay = true;
		});
	// Joining compares the places and directions of ends, so they are set up first.
	Track->SetupConnections();
	JoinToTouchingEnds(Track->GetConnection(0));
	JoinToTouchingEnds(Track->GetConnection(1));
	Track->DeferredBeginPlay();
	return Track;
}

AKRBuildableRailroadTrack* LayTrack(UWorld* World, const FVector& From, const FVector& To) { return LayTrackAlong(World, From, MakeStraightSpline(To - From)); }

AKRBuildableRailroadTrack* LayCurve(UWorld* World, const FVector& From, const FVector& LeaveDirection, const FVector& To, const FVector& ArriveDirection)
{
	// Both tangents get the length of the straight distance, whatever the length of the given
	// directions. From (0,0,0) to (3000,4000,0), each is 5000 long.
	const double Span = FVector::Dist(From, To);
	return LayTrackAlong(World, From,
		{ FSplinePointData(FVector::ZeroVector, LeaveDirection.GetSafeNormal() * Span), FSplinePointData(To - From, ArriveDirection.GetSafeNormal() * Span) });
}

TArray<AKRBuildableRailroadTrack*> LayLine(UWorld* World, const TArray<FVector>& Points)
{
	TArray<AKRBuildableRailroadTrack*> Tracks;
	// Four points give three tracks; one point or none gives an empty list. Each track finds the
	// end of the one before it when it is laid, so the order matters.
	for (int32 Index = 1; Index < Points.Num(); ++Index)
	{
		Tracks.Add(LayTrack(World, Points[Index - 1], Points[Index]));
	}
	return Tracks;
}

AKRBuildableRailroadSwitchControl* PlaceLever(UKRRailroadTrackConnectionComponent* End)
{
	// The lever stands 400 units to the right of the end: for an end at the origin that faces +X,
	// at (0,400,0).
	return SpawnBuilding<AKRBuildableRailroadSwitchControl>(End->GetWorld(), TEXT("Railroad/Build_PointsLever"),
		End->GetComponentLocation() + End->GetRightVector() * 400.0, [End](AKRBuildableRailroadSwitchControl& Lever) { Lever.SetControlledConnection(End); });
}

AKRBuildableRailroadSignal* PlaceSignal(UKRRailroadTrackConnectionComponent* End, const TCHAR* Package)
{
	return SpawnBuilding<AKRBuildableRailroadSignal>(End->GetWorld(), Package, End->GetComponentLocation() + End->GetRightVector() * 400.0,
		[End](AKRBuildableRailroadSignal& Signal) { Signal.AddGuardedConnection(End); });
}

TArray<FString> DescribeRailroad(UWorld* World)
{
	TArray<FString> Lines;
	for (const AKRBuildableRailroadTrack* const Track : TActorRange<AKRBuildableRailroadTrack>(World))
		Lines.Add(FString::Printf(TEXT("Track %s: %i"), *Track->GetActorTransform().ToString(), Track->GetSignalBlockID()));
	for (const AKRBuildableRailroadSignal* const Signal : TActorRange<AKRBuildableRailroadSignal>(World))
	{
		const int32 NumGuarded = Algo::CountIf(Signal->GetGuardedConnections(), [](const UObject* Connection) { return IsValid(Connection); });
		Lines.Add(FString::Printf(TEXT("Signal %s: %s, %s, %i, guards %i"), *Signal->GetActorTransform().ToString(),
			*UEnum::GetValueAsString(Signal->GetAspect()), *UEnum::GetValueAsString(Signal->GetBlockValidation()), Signal->GetVisualState(), NumGuarded));
	}
	// Sorting removes the order in which the actors are iterated, so that lists from two worlds
	// can be compared.
	Algo::Sort(Lines);
	return Lines;
}
