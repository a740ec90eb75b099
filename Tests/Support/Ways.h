#pragma once

#include "Components/SplineComponent.h"
#include "Hologram/KRSplineBuilder.h"
#include "Hologram/KRSplineUtils.h"
#include "Math/RandomStream.h"

#include <gtest/gtest.h>

/** Returns whether a route bends too sharply for the hologram of a pipeline. A spline measures the length of such a kink wrongly, by some 10 cm. */
inline bool HasKink(const TArray<FSplinePointData>& Points)
{
	constexpr double MinBendRadius = 79.0;
	constexpr int32 NumSteps = 50;
	for (int32 Index = 1; Index < Points.Num(); ++Index)
	{
		const FSplinePointData& Start = Points[Index - 1];
		const FSplinePointData& End = Points[Index];
		FVector Before = Start.LeaveTangent;
		for (int32 Step = 1; Step <= NumSteps; ++Step)
		{
			const double Key = static_cast<double>(Step) / NumSteps;
			const FVector After = FMath::CubicInterpDerivative(Start.Location, Start.LeaveTangent, End.Location, End.ArriveTangent, Key);
			if (FVector::Dist(Before.GetSafeNormal(), After.GetSafeNormal()) * MinBendRadius > After.Size() / NumSteps)
			{
				return true;
			}
			Before = After;
		}
	}
	return false;
}

/** Returns the points that a hologram could give to a belt, or to a pipeline if the route may rise steeply. It begins at the origin, in this direction. */
inline TArray<FSplinePointData> MakeRandomRoute(FRandomStream& Random, const FVector& Direction, bool bMayRiseSteeply)
{
	constexpr float BendRadius = 200.f;
	for (;;)
	{
		FVector End = Random.VRand() * Random.FRandRange(400.f, 5000.f);
		FVector Normal = Random.RandHelper(3) == 0 ? -Direction : Random.VRand();
		if (Random.RandHelper(3) == 0)
		{
			End = Direction * End.Size();
			Normal = -Direction;
		}
		End.Z *= bMayRiseSteeply ? 1.0 : 0.3;
		Normal = bMayRiseSteeply ? Normal : Normal.GetSafeNormal2D();

		TArray<FSplinePointData> Points;
		FSplineBuilder Builder(Points);
		Builder.Start(FVector::ZeroVector, Direction);
		bool bIsBuilt = false;
		if (bMayRiseSteeply)
		{
			bIsBuilt = FSplineUtils::BuildStraightSpline3D(Builder, End, Normal, 0.998f)
				|| (FSplineUtils::BuildBendStraightBendSpline3D(Builder, BendRadius, BendRadius, End, Normal) && !HasKink(Points));
		}
		else
		{
			bIsBuilt = FSplineUtils::BuildStraightSpline2D(Builder, End, Normal, 0.999f)
				|| FSplineUtils::BuildBendStraightBendSpline2D(Builder, BendRadius, BendRadius, End, Normal);
		}
		if (bIsBuilt)
		{
			return Points;
		}
	}
}

/** Returns whether a spline is cut here without a change to the way: no hologram cuts near an end, and an inner point near the cut would go. */
inline bool IsCleanCut(const USplineComponent* Spline, float Distance)
{
	constexpr float UncutZone = 50.f;
	constexpr float AbsorbDistance = 10.f;
	bool bIsClean = Distance > UncutZone && Distance < Spline->GetSplineLength() - UncutZone;
	for (int32 Index = 1; Index < Spline->GetNumberOfSplinePoints() - 1; ++Index)
	{
		bIsClean &= FMath::Abs(Spline->GetDistanceAlongSplineAtSplinePoint(Index) - Distance) > AbsorbDistance;
	}
	return bIsClean;
}

/** The way along a row of buildings with splines. It tells later whether others follow it. */
class FWay
{
public:
	template<class BuildingType> explicit FWay(const TArray<BuildingType*>& Buildings)
	{
		for (const BuildingType* const Building : Buildings)
		{
			const USplineComponent* const Spline = Building->GetSplineComponent();
			for (float Distance = 0.f; Distance < Spline->GetSplineLength(); Distance += 50.f)
			{
				Places.Add(Spline->GetLocationAtDistanceAlongSpline(Distance, ESplineCoordinateSpace::World));
			}
			Length += Spline->GetSplineLength();
		}
	}

	template<class BuildingType> testing::AssertionResult IsFollowedBy(const TArray<BuildingType*>& Buildings, float Tolerance) const
	{
		float NewLength = 0.f;
		for (const BuildingType* const Building : Buildings)
		{
			NewLength += Building->GetSplineComponent()->GetSplineLength();
		}
		if (FMath::Abs(NewLength - Length) > Tolerance)
		{
			return testing::AssertionFailure() << "The way was " << Length << " long and is " << NewLength;
		}
		for (const FVector& Place : Places)
		{
			double Distance = TNumericLimits<double>::Max();
			for (const BuildingType* const Building : Buildings)
			{
				const FVector Nearest = Building->GetSplineComponent()->FindLocationClosestToWorldLocation(Place, ESplineCoordinateSpace::World);
				Distance = FMath::Min(Distance, FVector::Dist(Nearest, Place));
			}
			if (Distance > Tolerance)
			{
				return testing::AssertionFailure() << "The way has moved by " << Distance << " at place " << &Place - Places.GetData();
			}
		}
		return testing::AssertionSuccess();
	}

private:
	TArray<FVector> Places;
	float Length = 0.f;
};
