/*
 * Keeps a spline as three curves for position, rotation and scale, whose points share the same
 * indices and input keys, and answers queries about it. Edits convert their input to local space,
 * change the points and then ask for a rebuild, which refreshes tangents, loop key and the table
 * from distance to key. A caller that passes false for the update has to call UpdateSpline before
 * it relies on these again. Queries by distance, time or place are first turned into an input key;
 * the curves are evaluated in local space and the component transform comes last.
 */
#include "Components/SplineComponent.h"

#include "Math/RotationMatrix.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(SplineComponent)

// Custom tangents take the default branch, because CIM_CurveUser keeps the tangents that were set
// by hand. GetSplinePointType maps the modes back, so a new point type needs an entry in both.
static EInterpCurveMode ToMode(ESplinePointType::Type Type)
{
	switch (Type)
	{
	case ESplinePointType::Linear: return CIM_Linear;
	case ESplinePointType::Curve: return CIM_CurveAuto;
	case ESplinePointType::Constant: return CIM_Constant;
	case ESplinePointType::CurveClamped: return CIM_CurveAutoClamped;
	default: return CIM_CurveUser;
	}
}

USplineComponent::USplineComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	// A new component starts as a line of 100 units along X, with keys 0 and 1. The three curves
	// get their points in the same order, since the other methods use one index for all of them.
	SplineCurves.Position.Points.Emplace(0.f, FVector(0, 0, 0), FVector::ZeroVector, FVector::ZeroVector, CIM_CurveAuto);
	SplineCurves.Rotation.Points.Emplace(0.f, FQuat::Identity, FQuat::Identity, FQuat::Identity, CIM_CurveAuto);
	SplineCurves.Scale.Points.Emplace(0.f, FVector::OneVector, FVector::ZeroVector, FVector::ZeroVector, CIM_CurveAuto);
	SplineCurves.Position.Points.Emplace(1.f, FVector(100, 0, 0), FVector::ZeroVector, FVector::ZeroVector, CIM_CurveAuto);
	SplineCurves.Rotation.Points.Emplace(1.f, FQuat::Identity, FQuat::Identity, FQuat::Identity, CIM_CurveAuto);
	SplineCurves.Scale.Points.Emplace(1.f, FVector::OneVector, FVector::ZeroVector, FVector::ZeroVector, CIM_CurveAuto);
	SplineCurves.UpdateSpline(false, bStationaryEndpoints, ReparamStepsPerSegment);
	SetGenerateOverlapEvents(false);
	BodyInstance.SetCollisionEnabled(ECollisionEnabled::NoCollision);
}

void USplineComponent::PostLoad()
{
	Super::PostLoad();
	// Without default points the loaded curves are kept and only rebuilt below.
	if (DefaultPoints.Num() > 0)
	{
		// Works on a copy, so that the numbering below does not change DefaultPoints itself.
		TArray<FSplinePoint> Points = DefaultPoints;
		// If no point has a key other than zero, the keys count as unset and become the indices:
		// three points get 0, 1 and 2. Otherwise the points would share key 0 and the segments
		// between them would span no keys. One key that differs from zero is enough to keep them
		// all as they are.
		if (!Points.ContainsByPredicate([](const FSplinePoint& Point) { return Point.InputKey != 0.f; }))
		{
			for (int32 Index = 0; Index < Points.Num(); ++Index)
			{
				Points[Index].InputKey = static_cast<float>(Index);
			}
		}
		// Both calls skip the rebuild, because UpdateSpline follows in any case.
		ClearSplinePoints(false);
		AddPoints(Points, false);
	}
	UpdateSpline();
}

void USplineComponent::OnRegister()
{
	Super::OnRegister();
	// The scale may differ from the one at the last rebuild, for example after loading. The
	// comparison spares a second rebuild if nothing has changed.
	if (MeasuredScale != GetComponentScale())
	{
		UpdateSpline();
	}
}

// Moving or turning the component leaves lengths as they are, so only a change of scale leads to a
// new table.
void USplineComponent::OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport)
{
	Super::OnUpdateTransform(UpdateTransformFlags, Teleport);
	if (MeasuredScale != GetComponentScale()) // the distances are measured in world space, so they depend on the scale
	{
		UpdateSpline();
	}
}

void USplineComponent::UpdateSpline()
{
	// Stored before the rebuild, which measures with it. OnRegister and OnUpdateTransform compare
	// against this value to find out whether the table still fits.
	MeasuredScale = GetComponentScale();
	SplineCurves.UpdateSpline(bClosedLoop, bStationaryEndpoints, ReparamStepsPerSegment, bLoopPositionOverride, LoopPosition, MeasuredScale);
	if (IsRegistered())
	{
		UpdateBounds();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Points

void USplineComponent::AddPoint(const FSplinePoint& Point, bool bUpdateSpline)
{
	// A new point comes after the points with the same key.
	const int32 Index = SplineCurves.Position.GetPointIndexForInputValue(Point.InputKey) + 1;
	// The type shapes the position curve only; rotation and scale are always smoothed
	// automatically. With keys 0, 1 and 2, a point with key 1 gets index 2, and one with key 0.5
	// gets index 1. The same index goes to all three curves, which keeps them parallel.
	const EInterpCurveMode Mode = ToMode(Point.Type);
	SplineCurves.Position.Points.Insert(FInterpCurvePoint<FVector>(Point.InputKey, Point.Position, Point.ArriveTangent, Point.LeaveTangent, Mode), Index);
	SplineCurves.Rotation.Points.Insert(
		FInterpCurvePoint<FQuat>(Point.InputKey, Point.Rotation.Quaternion(), FQuat::Identity, FQuat::Identity, CIM_CurveAuto), Index);
	SplineCurves.Scale.Points.Insert(FInterpCurvePoint<FVector>(Point.InputKey, Point.Scale, FVector::ZeroVector, FVector::ZeroVector, CIM_CurveAuto), Index);
	UpdateIf(bUpdateSpline);
}

void USplineComponent::AddPoints(const TArray<FSplinePoint>& Points, bool bUpdateSpline)
{
	// The points need not be sorted, because AddPoint finds the place of each by its key. The
	// rebuild is left until the end, so that it runs at most once.
	for (const FSplinePoint& Point : Points)
	{
		AddPoint(Point, false);
	}
	UpdateIf(bUpdateSpline);
}

void USplineComponent::AddSplinePoint(const FVector& Position, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline)
{
	// The new key is one above the last, so keys 0, 1 and 4 are followed by 5. An empty spline
	// starts at 0.
	const float Key = GetNumberOfSplinePoints() > 0 ? SplineCurves.Position.Points.Last().InVal + 1.f : 0.f;
	AddPoint(FSplinePoint(Key, ToLocal(Position, CoordinateSpace)), bUpdateSpline);
}

void USplineComponent::AddSplinePointFromData(const FSplinePointData& Point, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline)
{
	// The new point has the highest key and is therefore the last one, which gives the index for
	// the tangents. Setting these also turns the point into one with custom tangents. The rebuild
	// waits for the second call, so that it sees them.
	AddSplinePoint(Point.Location, CoordinateSpace, false);
	SetTangentsAtSplinePoint(GetNumberOfSplinePoints() - 1, Point.ArriveTangent, Point.LeaveTangent, CoordinateSpace, bUpdateSpline);
}

/** Adds Step to the keys of the points from an index on, after a point was inserted or removed. */
void USplineComponent::Renumber(int32 From, float Step)
{
	for (int32 Index = From; Index < GetNumberOfSplinePoints(); ++Index)
	{
		SplineCurves.Position.Points[Index].InVal += Step;
		SplineCurves.Rotation.Points[Index].InVal += Step;
		SplineCurves.Scale.Points[Index].InVal += Step;
	}
}

void USplineComponent::AddSplinePointAtIndex(const FVector& Position, int32 Index, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline)
{
	// An index outside of the range is ignored. One equal to the number of points means appending,
	// which needs its own path because there is no point there whose key could be taken over.
	if (Index < 0 || Index > GetNumberOfSplinePoints())
	{
		return;
	}
	if (Index == GetNumberOfSplinePoints())
	{
		AddSplinePoint(Position, CoordinateSpace, bUpdateSpline);
		return;
	}
	// The key has to be read before Renumber moves it. With keys 0, 1, 2 and Index 1, the new
	// point takes key 1 and the old ones become 0, 2, 3; AddPoint then finds the gap, and the
	// result is 0, 1, 2, 3.
	const float Key = SplineCurves.Position.Points[Index].InVal;
	Renumber(Index, 1.f);
	AddPoint(FSplinePoint(Key, ToLocal(Position, CoordinateSpace)), bUpdateSpline);
}

void USplineComponent::RemoveSplinePoint(int32 Index, bool bUpdateSpline)
{
	if (SplineCurves.Position.Points.IsValidIndex(Index))
	{
		SplineCurves.Position.Points.RemoveAt(Index);
		SplineCurves.Rotation.Points.RemoveAt(Index);
		SplineCurves.Scale.Points.RemoveAt(Index);
		// Closes the gap in the keys: 0, 1, 2, 3 without the point at index 1 is 0, 2, 3, and then
		// 0, 1, 2. After the removal, Index already denotes the first point that has to move.
		Renumber(Index, -1.f);
		UpdateIf(bUpdateSpline);
	}
}

// Each point keeps its type, so a linear or constant point afterwards shapes the segment on its other side.
void USplineComponent::ReverseSpline(bool bUpdateSpline)
{
	const auto ReverseCurve = [](auto& Points)
	{
		const int32 Num = Points.Num();
		// The loop overwrites the points it would still have to read, so it reads from a copy. An
		// empty curve never enters the loop, and Old[0] is not touched.
		const auto Old = Points;
		for (int32 Index = 0; Index < Num; ++Index)
		{
			const auto& Source = Old[Num - 1 - Index];
			Points[Index] = Source;
			// Mirrors the keys within their range, which keeps them ascending and keeps the
			// spacing of the segments: 0, 1, 4 becomes 0, 3, 4.
			Points[Index].InVal = Old[0].InVal + Old.Last().InVal - Source.InVal;
			// What left a point now arrives at it, so the two tangents change places. Their signs
			// are turned further below, for the vector curves only.
			Points[Index].ArriveTangent = Source.LeaveTangent;
			Points[Index].LeaveTangent = Source.ArriveTangent;
		}
	};
	ReverseCurve(SplineCurves.Position.Points);
	ReverseCurve(SplineCurves.Rotation.Points);
	ReverseCurve(SplineCurves.Scale.Points);

	// The tangents of a rotation curve are control rotations, which have no direction.
	for (FInterpCurveVector* const Curve : { &SplineCurves.Position, &SplineCurves.Scale })
	{
		for (FInterpCurvePoint<FVector>& Point : Curve->Points)
		{
			Point.ArriveTangent = -Point.ArriveTangent;
			Point.LeaveTangent = -Point.LeaveTangent;
		}
	}
	UpdateIf(bUpdateSpline);
}

void USplineComponent::SetSplinePoints(const TArray<FVector>& Points, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline)
{
	// Rotations, scales and types of the old points are lost too. As the spline is empty
	// afterwards, the new keys count up from 0.
	ClearSplinePoints(false);
	for (const FVector& Point : Points)
	{
		AddSplinePoint(Point, CoordinateSpace, false);
	}
	UpdateIf(bUpdateSpline);
}

void USplineComponent::ClearSplinePoints(bool bUpdateSpline)
{
	// DefaultPoints is not touched here; ClearSplinePointsData drops it as well.
	SplineCurves.Position.Reset();
	SplineCurves.Rotation.Reset();
	SplineCurves.Scale.Reset();
	UpdateIf(bUpdateSpline);
}

void USplineComponent::ClearSplinePointsData()
{
	// PostLoad refills the curves from DefaultPoints if it has any entries, so clearing the curves
	// alone would not last.
	DefaultPoints.Empty();
	ClearSplinePoints();
}

void USplineComponent::SetLocationAtSplinePoint(int32 PointIndex, const FVector& InLocation, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline)
{
	if (SplineCurves.Position.Points.IsValidIndex(PointIndex))
	{
		SplineCurves.Position.Points[PointIndex].OutVal = ToLocal(InLocation, CoordinateSpace);
		UpdateIf(bUpdateSpline);
	}
}

void USplineComponent::SetTangentsAtSplinePoint(
	int32 PointIndex, const FVector& InArriveTangent, const FVector& InLeaveTangent, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline)
{
	if (SplineCurves.Position.Points.IsValidIndex(PointIndex))
	{
		FInterpCurvePoint<FVector>& Point = SplineCurves.Position.Points[PointIndex];
		// Tangents are vectors and not places, so they are converted without the translation of
		// the component.
		Point.ArriveTangent = VectorToLocal(InArriveTangent, CoordinateSpace);
		Point.LeaveTangent = VectorToLocal(InLeaveTangent, CoordinateSpace);
		// Without this mode the next rebuild could replace the tangents with automatic ones. It
		// also turns a linear or constant point into a curved one.
		Point.InterpMode = CIM_CurveUser;
		UpdateIf(bUpdateSpline);
	}
}

void USplineComponent::SetScaleAtSplinePoint(int32 PointIndex, const FVector& InScaleVector, bool bUpdateSpline)
{
	if (SplineCurves.Scale.Points.IsValidIndex(PointIndex))
	{
		SplineCurves.Scale.Points[PointIndex].OutVal = InScaleVector;
		UpdateIf(bUpdateSpline);
	}
}

void USplineComponent::SetDefaultUpVector(const FVector& UpVector, ESplineCoordinateSpace::Type CoordinateSpace)
{
	// Kept in local space, so the up direction turns with the component.
	// GetQuaternionAtSplineInputKey reads it at each query.
	DefaultUpVector = VectorToLocal(UpVector, CoordinateSpace);
	UpdateSpline();
}

FVector USplineComponent::GetDefaultUpVector(ESplineCoordinateSpace::Type CoordinateSpace) const
{
	// The scale of the component is applied too, so the result in world space need not have unit
	// length.
	return CoordinateSpace == ESplineCoordinateSpace::World ? GetComponentTransform().TransformVector(DefaultUpVector) : DefaultUpVector;
}

ESplinePointType::Type USplineComponent::GetSplinePointType(int32 PointIndex) const
{
	// An invalid index gives the same answer as a constant point, so the result alone cannot tell
	// the two apart.
	if (!SplineCurves.Position.Points.IsValidIndex(PointIndex))
	{
		return ESplinePointType::Constant;
	}
	switch (SplineCurves.Position.Points[PointIndex].InterpMode)
	{
	case CIM_Linear: return ESplinePointType::Linear;
	case CIM_CurveAuto: return ESplinePointType::Curve;
	case CIM_CurveAutoClamped: return ESplinePointType::CurveClamped;
	// Both modes hold tangents set by hand, and there is one point type for them.
	case CIM_CurveUser:
	case CIM_CurveBreak: return ESplinePointType::CurveCustomTangent;
	default: return ESplinePointType::Constant;
	}
}

// The closing segment from the last point to the first counts as well: three points have three
// segments in a closed loop and two in an open spline. The maximum keeps an empty open spline from
// giving -1.
int32 USplineComponent::GetNumberOfSplineSegments() const { return bClosedLoop ? GetNumberOfSplinePoints() : FMath::Max(0, GetNumberOfSplinePoints() - 1); }

FSplinePoint USplineComponent::GetSplinePointAt(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	const int32 Index = NearestPoint(PointIndex);
	return Index < 0 ? FSplinePoint()
					 : FSplinePoint(GetInputKeyValueAtSplinePoint(Index), GetLocationAtSplinePoint(Index, CoordinateSpace),
						   GetArriveTangentAtSplinePoint(Index, CoordinateSpace), GetLeaveTangentAtSplinePoint(Index, CoordinateSpace),
						   GetRotationAtSplinePoint(Index, CoordinateSpace), GetScaleAtSplinePoint(Index), GetSplinePointType(Index));
}

void USplineComponent::SetClosedLoop(bool bInClosedLoop, bool bUpdateSpline)
{
	bClosedLoop = bInClosedLoop;
	// A loop position set earlier is dropped, so the next rebuild places the loop key one above
	// the last key.
	bLoopPositionOverride = false;
	UpdateIf(bUpdateSpline);
}

// ---------------------------------------------------------------------------------------------------------------------
// Lengths and keys

float USplineComponent::GetInputKeyAtDistanceAlongSpline(float Distance) const { return SplineCurves.ReparamTable.Eval(Distance, 0.f); }

float USplineComponent::GetInputKeyValueAtSplinePoint(int32 PointIndex) const
{
	const int32 Last = GetNumberOfSplinePoints() - 1;
	if (bClosedLoop && Last >= 0 && PointIndex == Last + 1) // a closed loop returns to its first point
	{
		// With keys 0, 1, 2 and an offset of 1, index 3 gives key 3, the end of the closing
		// segment. Code that walks the segments relies on this to ask for Index + 1 without a
		// special case.
		return SplineCurves.Position.Points[Last].InVal + SplineCurves.Position.LoopKeyOffset;
	}
	// Other indices are clamped to the nearest point, and an empty spline gives 0.
	return Last < 0 ? 0.f : SplineCurves.Position.Points[FMath::Clamp(PointIndex, 0, Last)].InVal;
}

float USplineComponent::GetDistanceAlongSplineAtSplinePoint(int32 PointIndex) const
{
	const TArray<FInterpCurvePoint<float>>& Table = SplineCurves.ReparamTable.Points;
	const int32 NumSegments = GetNumberOfSplineSegments();
	// PointIndex may equal the number of segments, which is the end of the spline: the last point,
	// or the first one again in a closed loop.
	if (PointIndex < 0 || PointIndex > NumSegments || Table.Num() == 0)
	{
		return 0.f;
	}
	// The table has the same number of steps for each segment and one entry for the end, so the
	// entry of a point follows from its index. With 3 segments and 31 entries there are 10 steps
	// each, and point 2 is at entry 20.
	return Table[NumSegments > 0 ? PointIndex * ((Table.Num() - 1) / NumSegments) : 0].InVal;
}

float USplineComponent::GetDistanceAlongSplineAtSplineInputKey(float InKey) const
{
	const int32 Index = SplineCurves.Position.GetPointIndexForInputValue(InKey);
	// The key lies before the first point, or there are no points.
	if (Index < 0)
	{
		return 0.f;
	}
	if (Index >= GetNumberOfSplineSegments())
	{
		return GetSplineLength();
	}
	// Adds the part of the segment to the distance of its start. For key 2.25 between keys 2 and
	// 3, Param is 0.25, and the first quarter of the segment's parameter range is measured. Two
	// points with the same key have no span, which must not be divided by; keys beyond the end of
	// a closed loop stop at 1.
	const float Start = GetInputKeyValueAtSplinePoint(Index), Span = GetInputKeyValueAtSplinePoint(Index + 1) - Start;
	const float Param = Span > 0.f ? FMath::Min((InKey - Start) / Span, 1.f) : 0.f;
	return GetDistanceAlongSplineAtSplinePoint(Index) + GetSegmentLength(Index, Param);
}

float USplineComponent::GetDistanceAlongSplineAtLocation(const FVector& InLocation, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	float DistanceSq;
	// The nearest key is searched in local space, and the distance is then measured along the
	// spline up to that key. DistanceSq is only there because FindNearest returns it.
	return GetDistanceAlongSplineAtSplineInputKey(SplineCurves.Position.FindNearest(ToLocal(InLocation, CoordinateSpace), DistanceSq));
}

float USplineComponent::GetSegmentLength(const int32 Index, const float Param) const
{
	// Takes the scale of the component, so lengths are in world units even though the points are
	// local.
	return SplineCurves.GetSegmentLength(Index, Param, bClosedLoop, GetComponentScale());
}

float USplineComponent::GetInputKeyAtTime(float Time, bool bUseConstantVelocity) const
{
	// A duration of zero would be a division by zero below, so it stays at the start.
	if (Duration == 0.f)
	{
		return GetInputKeyValueAtSplinePoint(0);
	}
	// With constant velocity, time is a share of the length: 2.5 of 10 seconds on 800 units is
	// distance 200, which the table turns into a key. Otherwise time is a share of the key range,
	// so keys 0 to 4 give key 1, and long segments are passed faster than short ones with the same
	// span. Time is not clamped here.
	if (bUseConstantVelocity)
	{
		return GetInputKeyAtDistanceAlongSpline(Time / Duration * GetSplineLength());
	}
	const float First = GetInputKeyValueAtSplinePoint(0);
	return First + Time / Duration * (GetInputKeyValueAtSplinePoint(GetNumberOfSplineSegments()) - First);
}

// ---------------------------------------------------------------------------------------------------------------------
// Places

FVector USplineComponent::GetLocationAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	const FVector Location = SplineCurves.Position.Eval(InKey, FVector::ZeroVector);
	return CoordinateSpace == ESplineCoordinateSpace::World ? GetComponentTransform().TransformPosition(Location) : Location;
}

FVector USplineComponent::GetTangentAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	const FVector Tangent = SplineCurves.Position.EvalDerivative(InKey, FVector::ZeroVector);
	// A tangent is turned and scaled but not moved, unlike the location above.
	return CoordinateSpace == ESplineCoordinateSpace::World ? GetComponentTransform().TransformVector(Tangent) : Tangent;
}

FVector USplineComponent::GetDirectionAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	const FVector Direction = SplineCurves.Position.EvalDerivative(InKey, FVector::ZeroVector).GetSafeNormal();
	// The scale of the component changes the length of the vector, and its direction too if it is
	// not uniform, so it is normalized again.
	return CoordinateSpace == ESplineCoordinateSpace::World ? GetComponentTransform().TransformVector(Direction).GetSafeNormal() : Direction;
}

FQuat USplineComponent::GetQuaternionAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	// The rotation curve only tilts the up vector. The X axis always follows the curve, and
	// MakeFromXZ corrects Z until it is perpendicular to X. A yaw stored at a point therefore does
	// not turn the spline away from its direction.
	const FQuat Turn = SplineCurves.Rotation.Eval(InKey, FQuat::Identity).GetNormalized();
	const FVector Direction = SplineCurves.Position.EvalDerivative(InKey, FVector::ZeroVector).GetSafeNormal();
	const FQuat Rotation = FRotationMatrix::MakeFromXZ(Direction, Turn.RotateVector(DefaultUpVector)).ToQuat();
	// The right factor is applied first, so the local rotation comes before that of the component.
	return CoordinateSpace == ESplineCoordinateSpace::World ? GetComponentTransform().GetRotation() * Rotation : Rotation;
}

FRotator USplineComponent::GetRotationAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	return GetQuaternionAtSplineInputKey(InKey, CoordinateSpace).Rotator();
}
FVector USplineComponent::GetUpVectorAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	return GetQuaternionAtSplineInputKey(InKey, CoordinateSpace).GetUpVector();
}
FVector USplineComponent::GetRightVectorAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	return GetQuaternionAtSplineInputKey(InKey, CoordinateSpace).GetRightVector();
}
FVector USplineComponent::GetScaleAtSplineInputKey(float InKey) const { return SplineCurves.Scale.Eval(InKey, FVector::OneVector); }

FTransform USplineComponent::GetTransformAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace, bool bUseScale) const
{
	// The parts are taken in local space and moved to the world once as a whole. Without bUseScale
	// only the scale of the spline points is left out; the world result still has that of the
	// component.
	const FTransform Transform(GetQuaternionAtSplineInputKey(InKey, ESplineCoordinateSpace::Local),
		GetLocationAtSplineInputKey(InKey, ESplineCoordinateSpace::Local), bUseScale ? GetScaleAtSplineInputKey(InKey) : FVector::OneVector);
	return CoordinateSpace == ESplineCoordinateSpace::World ? Transform * GetComponentTransform() : Transform;
}

FVector USplineComponent::GetLocationAtSplinePoint(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	return GetLocationAtSplineInputKey(GetInputKeyValueAtSplinePoint(PointIndex), CoordinateSpace);
}

FVector USplineComponent::GetArriveTangentAtSplinePoint(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	// Reads the stored tangent instead of evaluating the curve, because arriving and leaving
	// tangents can differ at the same key.
	const int32 Index = NearestPoint(PointIndex);
	const FVector Tangent = Index < 0 ? FVector::ZeroVector : SplineCurves.Position.Points[Index].ArriveTangent;
	return CoordinateSpace == ESplineCoordinateSpace::World ? GetComponentTransform().TransformVector(Tangent) : Tangent;
}

FVector USplineComponent::GetLeaveTangentAtSplinePoint(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	const int32 Index = NearestPoint(PointIndex);
	const FVector Tangent = Index < 0 ? FVector::ZeroVector : SplineCurves.Position.Points[Index].LeaveTangent;
	return CoordinateSpace == ESplineCoordinateSpace::World ? GetComponentTransform().TransformVector(Tangent) : Tangent;
}

void USplineComponent::GetLocationAndTangentAtSplinePoint(
	int32 PointIndex, FVector& Location, FVector& Tangent, ESplineCoordinateSpace::Type CoordinateSpace) const
{
	Location = GetLocationAtSplinePoint(PointIndex, CoordinateSpace);
	Tangent = GetLeaveTangentAtSplinePoint(PointIndex, CoordinateSpace);
}

float USplineComponent::FindInputKeyClosestToWorldLocation(const FVector& WorldLocation) const
{
	float DistanceSq;
	return SplineCurves.Position.FindNearest(GetComponentTransform().InverseTransformPosition(WorldLocation), DistanceSq);
}

bool USplineComponent::IsSegmentStraight(const FVector& Location0, const FVector& Tangent0, const FVector& Location1, const FVector& Tangent1)
{
	// Allows for an angle of about 0.8 degrees, as the cosine is 0.9999. The tangents have to be
	// unit vectors for this. Only the line counts, so a tangent in the opposite direction passes
	// too, while two equal locations give a zero vector and count as not straight.
	constexpr double Cosine = 1.0 - UE_KINDA_SMALL_NUMBER;
	const FVector Line = (Location1 - Location0).GetSafeNormal();
	return FVector::Parallel(Line, Tangent0, Cosine) && FVector::Parallel(Line, Tangent1, Cosine);
}

FBoxSphereBounds USplineComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	const FInterpCurveVector& Position = SplineCurves.Position;
	if (Position.Points.Num() == 0)
	{
		return FBoxSphereBounds(LocalToWorld.GetLocation(), FVector::ZeroVector, 0.0);
	}

	// A cubic curve lies inside of the box around its four control points.
	FBox Box(ForceInit);
	const int32 NumSegments = GetNumberOfSplineSegments();
	for (int32 Index = 0; Index < Position.Points.Num(); ++Index)
	{
		const FInterpCurvePoint<FVector>& Start = Position.Points[Index];
		Box += Start.OutVal;
		// Linear and constant segments do not leave the box around their ends. The last point of
		// an open spline starts no segment and adds only its place.
		if (Index < NumSegments && Start.IsCurveKey())
		{
			const bool bLast = Index == Position.Points.Num() - 1;
			const FInterpCurvePoint<FVector>& End = Position.Points[bLast ? 0 : Index + 1];
			// The closing segment ends at the first point, whose key is lower, so its span comes
			// from the loop offset.
			const double Span = bLast ? Position.LoopKeyOffset : End.InVal - Start.InVal;
			// The inner control points lie a third of the tangent away from the ends. A leaving
			// tangent of 90 over a span of 1 puts the first one 30 units after the start.
			Box += Start.OutVal + Start.LeaveTangent * (Span / 3.0);
			Box += End.OutVal - End.ArriveTangent * (Span / 3.0);
		}
	}
	return FBoxSphereBounds(Box).TransformBy(LocalToWorld);
}
