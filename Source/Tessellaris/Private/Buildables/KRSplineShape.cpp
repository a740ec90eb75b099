/*
 * Checks, repairs, cuts, joins and simplifies lists of spline points, and derives mesh instances,
 * skin materials and clearance boxes for buildings along a spline. The list functions change plain
 * arrays, so a spline component has to be filled again afterwards. SplitPoints scales tangents so
 * that both parts keep the curve, and AppendPoints relies on that scaling to recognise a cut and
 * undo it through RemoveCut. What MakeInstances returns is meant for AddInstances, which creates
 * the instances and collects their handles.
 */
#include "Buildables/KRSplineShape.h"

#include "AbstractInstanceManager.h"
#include "Hologram/KRSplineUtils.h"
#include "KRLogCategories.h"
#include "Math/RotationMatrix.h"
#include "Rendering/KRSplineMeshGenerationLibrary.h"

/** No player can build anything nearly as long. What is made along a spline of this length, 50 km, still fits into memory. */
static constexpr double FarthestReach = 5.e6;

static bool IsDamagedPoint( const FSplinePointData& point )
{
	return KRSplineShape::IsBeyondAnyWorld( point.Location ) || KRSplineShape::IsBeyondAnyWorld( point.ArriveTangent )
		|| KRSplineShape::IsBeyondAnyWorld( point.LeaveTangent );
}

// NaN needs its own test, because a comparison with it is false and would let it pass. The limit
// holds for each axis, not for the length of the vector.
bool KRSplineShape::IsBeyondAnyWorld( const FVector& vector ) { return vector.ContainsNaN() || vector.GetAbsMax() > FarthestReach; }

bool KRSplineShape::AreUsable( const FPoints& points )
{
	// A segment is no longer than the way between its ends and both of its tangents together.
	double Length = 0.0;
	for( int32 Index = 1; Index < points.Num(); ++Index )
	{
		// For ends 100 apart with tangents of 50 each, this adds 200, though the segment itself
		// may be shorter.
		Length += FVector::Dist( points[ Index - 1 ].Location, points[ Index ].Location ) + points[ Index - 1 ].LeaveTangent.Size()
			+ points[ Index ].ArriveTangent.Size();
	}
	// A sum that has become NaN or infinite fails the comparison as well.
	return points.Num() >= 2 && Length <= FarthestReach && !points.ContainsByPredicate( &IsDamagedPoint );
}

void KRSplineShape::EnsureTwoPoints( const AActor& building, FPoints& points )
{
	// Only a damaged save holds such a point. It would leave the spline without a length, or with one that no memory holds.
	points.RemoveAll( &IsDamagedPoint );
	// Points that are fine one by one can still be too few, or add up to too long a spline, so the
	// rest is tested again.
	if( !AreUsable( points ) )
	{
		UE_LOG( LogGame, Warning,
			TEXT( "%s::BeginPlay, not enough spline points '%i', at least 2 is required, or too long a spline, making up some new values." ),
			*building.GetName(), points.Num() );
		const FVector Tangent( 50.0, 0.0, 0.0 );
		points = { FSplinePointData( FVector::ZeroVector, Tangent ), FSplinePointData( FVector( 100.0, 0.0, 0.0 ), Tangent ) };
	}
}

void KRSplineShape::BakeRotationIntoPoints( USceneComponent& root, FPoints& points )
{
	// Read before the root is turned, since the points need the old rotation. With a yaw of 90
	// degrees, a point at (100, 0, 0) moves to (0, 100, 0), and stays where it was in the world
	// once the root is unrotated.
	const FQuat Rotation = root.GetComponentQuat();
	for( FSplinePointData& Point : points )
	{
		Point = FSplinePointData(
			Rotation.RotateVector( Point.Location ), Rotation.RotateVector( Point.ArriveTangent ), Rotation.RotateVector( Point.LeaveTangent ) );
	}

	// A static component can only be turned while it is not registered.
	root.UnregisterComponent();
	root.SetWorldRotation( FQuat::Identity );
	root.RegisterComponent();
}

// The points must be those of the spline, index by index, and the offset must not exceed its
// length, or the second list lacks its end. With points at 0, 400 and 1000 and an absorbDistance
// of 10, an offset of 600 gives 0, 400, 600 and 600, 1000. An offset of 405 gives 0, 405 and 405,
// 1000: the point at 400 goes, and the split point takes its tangents.
float KRSplineShape::SplitPoints(
	const USplineComponent& spline, const FPoints& points, float offset, FPoints& out_first, FPoints& out_second, float absorbDistance )
{
	FSplinePointData SplitPoint( spline.GetLocationAtDistanceAlongSpline( offset, ESplineCoordinateSpace::Local ),
		spline.GetTangentAtDistanceAlongSpline( offset, ESplineCoordinateSpace::Local ) );
	bool IsPointAbsorbed = false;

	for( int32 Index = 0; Index < points.Num(); ++Index )
	{
		const float Distance = spline.GetDistanceAlongSplineAtSplinePoint( Index );
		// The two ends are never absorbed, since each part needs its outer end.
		const bool IsInner = Index > 0 && Index < points.Num() - 1;
		if( IsInner && FMath::Abs( Distance - offset ) <= absorbDistance )
		{
			// If several inner points are this near, all of them go, and the tangents of the last
			// one remain.
			SplitPoint.ArriveTangent = points[ Index ].ArriveTangent;
			SplitPoint.LeaveTangent = points[ Index ].LeaveTangent;
			IsPointAbsorbed = true;
		}
		else
		{
			( Distance < offset ? out_first : out_second ).Add( points[ Index ] );
		}
	}
	out_first.Add( SplitPoint );
	out_second.Insert( SplitPoint, 0 );

	// The tangents of an absorbed point fit the whole segments on both sides. At offset 0, there is no segment to divide.
	if( !IsPointAbsorbed && out_first.Num() >= 2 )
	{
		// With tangents that shrink like the segment, both parts follow the same curve.
		const float Ratio = FSplineUtils::CalcTangentRatioAtSplit( &spline, offset );
		// At a ratio of 0.25, tangents of 400 become 100 in the first part and 300 in the second.
		out_first.Last( 1 ).LeaveTangent *= Ratio;
		out_first.Last().ArriveTangent *= Ratio;
		out_second[ 0 ].LeaveTangent *= 1.f - Ratio;
		out_second[ 1 ].ArriveTangent *= 1.f - Ratio;
	}
	return spline.GetDistanceAlongSplineAtSplineInputKey( spline.GetInputKeyAtDistanceAlongSpline( offset ) );
}

/** Makes the two segments at an inner point one, if they follow one curve that was cut there. Returns false if not. */
static bool RemoveCut( KRSplineShape::FPoints& points, int32 cut )
{
	// An end of the list is no cut. This also stops the loop in AppendPoints when its index runs
	// below 1.
	if( cut < 1 || cut >= points.Num() - 1 )
	{
		return false;
	}
	const FSplinePointData Middle = points[ cut ];
	FSplinePointData& Start = points[ cut - 1 ];
	FSplinePointData& End = points[ cut + 1 ];
	// SplitPoints scaled one tangent by the ratio and by the rest, so the two lengths give the
	// ratio back: 100 and 300 make 0.25.
	const double Ratio = Middle.ArriveTangent.Size() / ( Middle.ArriveTangent.Size() + Middle.LeaveTangent.Size() );

	// The comparisons also fail if a tangent is 0.
	const auto IsCurve = [ & ]( const FVector& leave, const FVector& arrive, double key )
	{
		constexpr double Tolerance = 1.0;
		// The candidate curve must pass the middle point at this key, and its tangent there,
		// shared out by the ratio, must match both tangents of the point. A corner or a bend of
		// its own fails and is kept.
		const FVector Tangent = FMath::CubicInterpDerivative( Start.Location, leave, End.Location, arrive, key );
		return FMath::CubicInterp( Start.Location, leave, End.Location, arrive, key ).Equals( Middle.Location, Tolerance )
			&& ( Tangent * Ratio ).Equals( Middle.ArriveTangent, Tolerance ) && ( Tangent * ( 1.0 - Ratio ) ).Equals( Middle.LeaveTangent, Tolerance );
	};

	// This is SplitPoints backwards.
	const FVector Leave = Start.LeaveTangent / Ratio;
	// With a ratio of 0.25, a leave tangent of 100 and an arrive tangent of 300 both grow back to
	// 400.
	const FVector Arrive = End.ArriveTangent / ( 1.0 - Ratio );
	if( IsCurve( Leave, Arrive, Ratio ) )
	{
		Start.LeaveTangent = Leave;
		End.ArriveTangent = Arrive;
		points.RemoveAt( cut );
		return true;
	}

	// Older versions left the outer tangents as they were, and shared out the one at the cut by length.
	FSplineCurves Whole;
	Whole.Position.Points.Emplace( 0.f, Start.Location, FVector::ZeroVector, Start.LeaveTangent, CIM_CurveUser );
	Whole.Position.Points.Emplace( 1.f, End.Location, End.ArriveTangent, FVector::ZeroVector, CIM_CurveUser );
	Whole.UpdateSpline();
	// Here the ratio is a share of the length, not a key. On a curve 800 long, 0.25 means a
	// distance of 200, and the table turns that into the key.
	const float Key = Whole.ReparamTable.Eval( Ratio * Whole.GetSplineLength(), 0.f );
	if( IsCurve( Start.LeaveTangent, End.ArriveTangent, Key ) )
	{
		points.RemoveAt( cut );
		return true;
	}
	return false;
}

// Neither list may be empty. The joint keeps its arrive tangent and takes the leave tangent of the
// next list, whose first point is dropped: 3 and 2 points make 4. The loop then tries the joint.
// After a removal, the same index names the following point, which is tried next; after a failure,
// the point before gets its turn. Two failures in a row end it.
void KRSplineShape::AppendPoints( FPoints& points, const FPoints& next, const FVector& shift )
{
	int32 Cut = points.Num() - 1;
	points[ Cut ].LeaveTangent = next[ 0 ].LeaveTangent;
	for( int32 Index = 1; Index < next.Num(); ++Index )
	{
		points.Add_GetRef( next[ Index ] ).Location += shift;
	}

	// An older cut beside this one may only fit now.
	while( RemoveCut( points, Cut ) || RemoveCut( points, --Cut ) )
	{
	}
}

FVector KRSplineShape::MoveToOrigin( FPoints& points )
{
	// A copy, because the loop sets the first point itself to zero. The list must not be empty.
	const FVector Origin = points[ 0 ].Location;
	for( FSplinePointData& Point : points )
	{
		Point.Location -= Origin;
	}
	return Origin;
}

void KRSplineShape::Straighten( FPoints& points )
{
	constexpr double MaxShift = 1.0; // IsSegmentStraight only compares directions. At the joint of two long segments, that allows half a metre.
	const auto IsStraight = []( const FSplinePointData& later, const FSplinePointData& earlier )
	{
		return USplineComponent::IsSegmentStraight(
			later.Location, later.LeaveTangent.GetSafeNormal(), earlier.Location, earlier.ArriveTangent.GetSafeNormal() );
	};

	// Going backwards, End keeps its place in the next round after a removal, so a whole run
	// collapses. Of four points in line, index 3 removes the third, index 2 the second, and the
	// two ends remain.
	for( int32 Index = points.Num() - 1; Index >= 2; --Index )
	{
		FSplinePointData& End = points[ Index ];
		const FSplinePointData& Middle = points[ Index - 1 ];
		FSplinePointData& Start = points[ Index - 2 ];
		if( IsStraight( End, Middle ) && IsStraight( Middle, Start ) && FMath::PointDistToSegment( Middle.Location, Start.Location, End.Location ) <= MaxShift )
		{
			// The joined segment is longer, so its tangents get a new length but keep their
			// directions. This comes before RemoveAt, which shifts what End refers to.
			const float Magnitude = FSplineUtils::CalcStraightTangentMagnitude( End.Location, Start.Location, 1.f );
			End.ArriveTangent = End.ArriveTangent.GetSafeNormal() * Magnitude;
			Start.LeaveTangent = Start.LeaveTangent.GetSafeNormal() * Magnitude;
			points.RemoveAt( Index - 1 );
		}
	}
}

TArray<TObjectPtr<UMaterialInterface>> KRSplineShape::CollectSkinMaterials(
	TSubclassOf<UKRFactorySkinActorData> skinClass, TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin )
{
	TArray<TObjectPtr<UMaterialInterface>> Materials;
	// A missing skin or skin class leads to null here, and so to an empty list. Materials that
	// occur twice are kept twice.
	if( const FFactorySkinComponentGroup* const Group = skin && skinClass ? skinClass.GetDefaultObject()->mSkinToComponentGroupData.Find( skin ) : nullptr )
	{
		for( const FFactorySkinComponentData& Component : Group->mComponentData )
		{
			for( const FIndexToMaterialData& Element : Component.IndexToMaterialData )
			{
				Materials.Add( Element.Material );
			}
		}
	}
	return Materials;
}

TArray<FInstanceData> KRSplineShape::MakeInstances(
	const USplineComponent& spline, float meshLength, const FInstanceData& instanceTemplate, float lengthScale, int32 firstBendFloat )
{
	TArray<FInstanceData> Instances;
	for( const FSplineMeshPiece& Piece : UKRSplineMeshGenerationLibrary::DivideSplineEvenly( &spline, meshLength, ESplineCoordinateSpace::World ) )
	{
		FInstanceData& Instance = Instances.Add_GetRef( instanceTemplate );
		// The mesh points from the start of the piece to its end, and only its X axis is
		// stretched. The rotation is a world one beside a relative location, which agrees because
		// spline buildings stand unrotated.
		Instance.RelativeTransform = FTransform( FRotationMatrix::MakeFromXZ( Piece.End - Piece.Start, FVector::UpVector ).ToQuat(),
			spline.GetComponentTransform().InverseTransformPosition( Piece.Start ), FVector( lengthScale, 1.0, 1.0 ) );

		TArray<float>& Floats = Instance.DefaultPerInstanceCustomData;
		// Cuts or pads the customization to a fixed count, so that the bend floats start at a
		// known index. From 20, the four vectors take 20 to 31 and the length scale takes 32,
		// which makes 33 floats.
		Floats.SetNumZeroed( firstBendFloat );
		for( const FVector& Vector : { Piece.Start, Piece.StartTangent, Piece.End, Piece.EndTangent } )
		{
			Floats.Append( { static_cast<float>( Vector.X ), static_cast<float>( Vector.Y ), static_cast<float>( Vector.Z ) } );
		}
		Floats.Add( lengthScale );
		Instance.NumCustomDataFloats = FMath::Max( Floats.Num(), instanceTemplate.NumCustomDataFloats );
	}
	return Instances;
}

void KRSplineShape::AddInstances( AActor& building, const TArray<FInstanceData>& instances, TArray<FInstanceHandle*>& out_handles, bool hidden )
{
	for( const FInstanceData& Instance : instances )
	{
		FInstanceHandle* Handle = nullptr;
		AAbstractInstanceManager::SetInstanceFromDataStatic( &building, building.GetActorTransform(), Instance, Handle, hidden );
		// Instances without a handle are left out, so the handles need not match the instances by
		// index.
		if( Handle )
		{
			out_handles.Add( Handle );
		}
	}
}

void KRSplineShape::AppendClearance( const USplineComponent* splineComponent, const FPoints& splinePoints, const FTransform& transform,
	const FVector2D& halfCrossSection, float maxDistance, TArray<FKRClearanceData>& out_clearanceData )
{
	if( splinePoints.Num() < 2 )
	{
		return;
	}
	constexpr float ProbeStep = 50.f;
	constexpr float Tolerance = 20.f;

	FVector Start = splinePoints[ 0 ].Location + transform.GetTranslation();
	float Distance = 0.f;
	// The limit is tested before a stretch, not within it. If stretches end at 300 and 700, a
	// maxDistance of 500 still gives two boxes, and the last reaches 700.
	for( bool HasMore = true; HasMore && ( maxDistance < 0.f || Distance < maxDistance ); )
	{
		FVector End;
		float EndDistance, Length;
		HasMore = UKRSplineMeshGenerationLibrary::GetNextDistanceExceedingTolerance(
			splineComponent, Start, Distance, ProbeStep, Tolerance, EndDistance, End, Length );
		// A stretch without length would give an empty box and no direction for its rotation.
		if( Length <= 0.01f )
		{
			return;
		}

		// The box is centred on the middle of the stretch, so each extent is half a size: a
		// stretch of 300 reaches 150 both ways.
		const FVector Extent( 0.5 * Length, halfCrossSection.X, halfCrossSection.Y );
		const FTransform StretchToWorld( FRotationMatrix::MakeFromX( End - Start ).ToQuat(), 0.5 * ( Start + End ) );
		FKRClearanceData& Clearance = out_clearanceData.AddDefaulted_GetRef();
		Clearance.Type = EClearanceType::CT_Soft;
		Clearance.ClearanceBox = FBox( -Extent, Extent );
		Clearance.RelativeTransform = StretchToWorld.GetRelativeTransform( transform );
		Clearance.ExcludeForSnapping = true;

		Start = End;
		Distance = EndDistance;
	}
}
