#include "FreePlaceSearch.h"

#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"

namespace
{
	/** The distance that is kept to the ground, and to a body that the shape was pushed out of. */
	constexpr double Gap = 0.25;
	/** How far above and below a place surfaces are searched for. */
	constexpr double Reach = 100000.0;

	FCollisionQueryParams MakeParams(const UPrimitiveComponent& Component)
	{
		FCollisionQueryParams Params(SCENE_QUERY_STAT(FreePlaceSearch), false, Component.GetOwner());
		Params.bIgnoreTouches = true;
		for (const AActor* const Actor : Component.MoveIgnoreActors)
		{
			Params.AddIgnoredActor(Actor);
		}
		for (const UPrimitiveComponent* const Ignored : Component.MoveIgnoreComponents)
		{
			Params.AddIgnoredComponent(Ignored);
		}
		return Params;
	}

	bool IsLandscape(const FSpatialScene& Scene, int32 Body, int32 Element)
	{
		const TArray<FCollisionElement>& Elements = Scene.GetGeometry(Body).GetElements();
		return Elements.IsValidIndex(Element) && Elements[Element].Kind == ECollisionElement::HeightField;
	}

	/** Returns whether a body is a pawn. Pawns move away, so nobody is put on top of one, and a place below one counts as open. */
	bool IsPawn(const FSpatialScene& Scene, int32 Body)
	{
		const UPrimitiveComponent* const Component = static_cast<const UPrimitiveComponent*>(Scene.GetInfo(Body).UserData);
		return Component && Cast<APawn>(Component->GetOwner());
	}
}

FFreePlaceSearch::FFreePlaceSearch(const UWorld& World, const UPrimitiveComponent& Component, const FQuat& InRotation)
	: Scene(World.GetPhysicsScene()->Spatial)
	, Geometry(Component.IsQueryCollisionEnabled() ? Component.GetCollisionGeometry() : nullptr)
	, Rotation(InRotation)
	, Scale(Component.GetBodyScale())
	, Bounds(ForceInit)
	, Params(MakeParams(Component))
	, Filter(FPhysicsScene::MakeFilter(Component.GetCollisionObjectType(), Params, Component.GetCollisionResponseToChannels()))
{
	if (Geometry)
	{
		Bounds = Geometry->GetBounds(FTransform(Rotation, FVector::ZeroVector, Scale));
	}
}

bool FFreePlaceSearch::IsFree(const FVector& Place) const
{
	return !Geometry || !Scene.OverlapAny(*Geometry, FTransform(Rotation, Place, Scale), Filter, true);
}

bool FFreePlaceSearch::FindPush(const FVector& Place, FVector& OutPush) const
{
	OutPush = FVector::ZeroVector;
	bool bOverlaps = false;
	TArray<FSpatialOverlap> Overlaps;
	if (Geometry)
	{
		Scene.OverlapMulti(Overlaps, *Geometry, FTransform(Rotation, Place, Scale), Filter);
	}
	for (const FSpatialOverlap& Overlap : Overlaps)
	{
		FSpatialHit Hit;
		if (!Scene.SweepBody(Overlap.Body, Hit, *Geometry, Place, Place, Rotation, Scale) || !Hit.bStartPenetrating)
		{
			continue;
		}
		bOverlaps = true;
		if (Hit.Normal.Z < 0.0 && IsLandscape(Scene, Overlap.Body, Hit.Element))
		{
			// There is nothing below a landscape, so its other side is the only way out.
			Hit.Normal = -Hit.Normal;
			Hit.PenetrationDepth = 2.0 * (Bounds.GetExtent() | Hit.Normal.GetAbs()) - Hit.PenetrationDepth;
		}
		// Earlier pushes may already have covered a part of this distance.
		const double Done = FMath::Max(OutPush | Hit.Normal, 0.0);
		OutPush += Hit.Normal * FMath::Max(Hit.PenetrationDepth + Gap - Done, 0.0);
	}
	return bOverlaps;
}

bool FFreePlaceSearch::PushFree(FVector& InOutPlace, const FVector& FirstPush) const
{
	constexpr int32 MaxPushes = 8;
	FVector Place = InOutPlace, Push = FirstPush;
	for (int32 Try = 0; Try <= MaxPushes; ++Try)
	{
		if (Push.IsZero() && !FindPush(Place, Push))
		{
			if (IsBehindLandscape(Place))
			{
				return false;
			}
			InOutPlace = Place;
			return true;
		}
		if (IsSurfaceBetween(Place, Place + Push))
		{
			return false;
		}
		Place += Push;
		Push = FVector::ZeroVector;
	}
	return false;
}

bool FFreePlaceSearch::IsSurfaceBetween(const FVector& Start, const FVector& End) const
{
	// The bodies around the start are ignored, because this way leads out of them.
	FSpatialFilter OtherBodies = Filter;
	OtherBodies.bFindInitialOverlaps = false;
	FSpatialHit Hit;
	return Scene.LineTraceSingle(Hit, Start, End, OtherBodies);
}

bool FFreePlaceSearch::IsBehindLandscape(const FVector& Place) const
{
	FSpatialFilter Through = Filter;
	Through.bThroughBlocks = true;
	TArray<FSpatialHit> Above;
	Scene.LineTraceMulti(Above, Place, Place + FVector(0.0, 0.0, Reach), Through);
	Above.RemoveAll([this](const FSpatialHit& Hit) { return IsPawn(Scene, Hit.Body); });
	const int32 Landscape = Above.IndexOfByPredicate([this](const FSpatialHit& Hit) { return IsLandscape(Scene, Hit.Body, Hit.Element); });
	if (Landscape <= 0)
	{
		return Landscape == 0;
	}
	// In a cave, there is a ceiling above the place and a floor below it.
	FSpatialHit Floor;
	const bool bHasFloor = Scene.LineTraceSingle(Floor, Place, Place - FVector(0.0, 0.0, Reach), Filter);
	return !bHasFloor || IsLandscape(Scene, Floor.Body, Floor.Element);
}

TArray<int32> FFreePlaceSearch::FindCovers(const FVector& Place) const
{
	// A wall that only touches the side of the shape does not count, because the way out would lead through it.
	FSpatialFilter Through = Filter;
	Through.bThroughBlocks = true;
	TArray<FSpatialHit> Hits;
	Scene.LineTraceMulti(Hits, Place + FVector(0.0, 0.0, Bounds.Max.Z), Place + FVector(0.0, 0.0, Bounds.Min.Z), Through);
	TArray<int32> Covers;
	for (const FSpatialHit& Hit : Hits)
	{
		if (!IsLandscape(Scene, Hit.Body, 0))
		{
			Covers.AddUnique(Hit.Body);
		}
	}
	return Covers;
}

bool FFreePlaceSearch::IsWayOpen(const FVector& Start, const FVector& End, const TArray<int32>& Covers) const
{
	FSpatialFilter Through = Filter;
	Through.bThroughBlocks = true;
	TArray<FSpatialHit> Hits;
	Scene.LineTraceMulti(Hits, Start, End, Through);
	return !Hits.ContainsByPredicate([&](const FSpatialHit& Hit) { return !Covers.Contains(Hit.Body) && !IsPawn(Scene, Hit.Body); });
}

void FFreePlaceSearch::ForEachStandingPlace(const FVector& Point, TFunctionRef<void(const FVector& Place, bool bIsHighest)> Function) const
{
	constexpr double MinNormalZ = 0.71; // the steepest ground that characters can walk on
	const FVector Height(0.0, 0.0, Reach);
	FSpatialFilter Through = Filter;
	Through.bThroughBlocks = true;
	TArray<FSpatialHit> Hits;
	Scene.LineTraceMulti(Hits, Point + Height, Point - Height, Through);

	bool bIsHighest = true;
	for (const FSpatialHit& Hit : Hits)
	{
		if (IsPawn(Scene, Hit.Body))
		{
			continue;
		}
		if (Hit.ImpactNormal.Z >= MinNormalZ)
		{
			// On a slope, a round shape does not touch the ground at its lowest point, but beside it.
			const double Lift = FMath::Min(Bounds.GetExtent().X, Bounds.GetExtent().Y) * (1.0 / Hit.ImpactNormal.Z - 1.0);
			const FVector Place(Point.X, Point.Y, Hit.ImpactPoint.Z - Bounds.Min.Z + Lift + Gap);
			if (IsFree(Place))
			{
				Function(Place, bIsHighest);
			}
		}
		bIsHighest = false;
		if (IsLandscape(Scene, Hit.Body, Hit.Element))
		{
			break;
		}
	}
}

bool FFreePlaceSearch::FindGround(FVector& InOutPlace) const
{
	constexpr double MaxRadius = 20000.0;
	constexpr double Growth = 1.15;
	constexpr int32 NumDirections = 16;
	/** A place behind a wall must be this much nearer than one on the same side. */
	constexpr double WallDistance = 1000.0;
	if (!Geometry)
	{
		return false;
	}

	const FVector Start = InOutPlace;
	const TArray<int32> Covers = FindCovers(Start);
	double BestDistance = TNumericLimits<double>::Max();
	const auto Consider = [&](const FVector& Place, bool bIsHighest)
	{
		const double Distance = FVector::Dist(Start, Place);
		if (Distance >= BestDistance)
		{
			return;
		}
		if (IsWayOpen(Start, Place, Covers))
		{
			BestDistance = Distance;
			InOutPlace = Place;
		}
		else if (bIsHighest && Distance + WallDistance < BestDistance)
		{
			BestDistance = Distance + WallDistance;
			InOutPlace = Place;
		}
	};

	ForEachStandingPlace(Start, Consider);
	const double Step = FMath::Max3(Bounds.GetExtent().X, Bounds.GetExtent().Y, 20.0);
	for (double Radius = Step; Radius < FMath::Min(MaxRadius, BestDistance); Radius = FMath::Max(Radius + Step, Radius * Growth))
	{
		for (int32 Direction = 0; Direction < NumDirections; ++Direction)
		{
			ForEachStandingPlace(Start + FRotator(0.0, 360.0 * Direction / NumDirections, 0.0).Vector() * Radius, Consider);
		}
	}
	return BestDistance < TNumericLimits<double>::Max();
}
