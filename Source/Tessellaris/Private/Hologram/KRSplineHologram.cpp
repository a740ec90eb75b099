/*
 * Places a building that follows a spline, together with the pole holograms at its two ends.
 * mSplineData holds the shape and is replicated; UpdateSplineComponent copies it into the spline
 * component, which the meshes and the comparison with other buildings then read. So after a change
 * to mSplineData the component must be updated before either is used. The build step, also
 * replicated, affects which poles take part and whether the placement can go on.
 */
#include "Hologram/KRSplineHologram.h"

#include "Components/SplineMeshComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSplineHologram )

namespace
{
	bool IsUsableSpline( const TArray<FSplinePointData>& points )
	{
		// The spline component and the builder measure in single precision. This sum bounds the spline's length, and also each single vector:
		// the two outer tangents add nothing to the length, but a route may be continued along them.
		double MaxLength = 0.0;
		for( const FSplinePointData& Point : points )
		{
			// Two neighbours are never further apart than the sum of their distances from the
			// origin, so counting each location twice covers the stretches on both sides of it.
			MaxLength += 2.0 * Point.Location.Size() + Point.ArriveTangent.Size() + Point.LeaveTangent.Size();
		}
		// A NaN in any vector makes the sum NaN, and the comparison then fails, so such a spline
		// is refused as well.
		return points.Num() >= 2 && MaxLength < UE_BIG_NUMBER;
	}
}

AKRSplineHologram::AKRSplineHologram()
{
	ResetSplineData();

	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "mSplineComponent" ) );
	mSplineComponent->SetMobility( EComponentMobility::Movable );
	mSplineComponent->SetupAttachment( RootComponent );
	mSplineComponent->ClearSplinePointsData();
}

void AKRSplineHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRSplineHologram, mSplineData );
	DOREPLIFETIME( AKRSplineHologram, mBuildStep );
}

void AKRSplineHologram::BeginPlay()
{
	Super::BeginPlay();

	// A client that begins to watch in the middle of a placement has just received the step, and would not get it again.
	if( HasAuthority() )
	{
		mBuildStep = ESplineHologramBuildStep::SHBS_FindStart;
	}
	check( mSplineComponent );
	// The server gets no replication callback for its own data, so the component, which the
	// constructor left without points, is filled here by hand.
	OnRep_SplineData();
}

void AKRSplineHologram::GetLastSplineData( FSplinePointData& out_data ) const
{
	if( !mSplineData.IsEmpty() )
	{
		out_data = mSplineData.Last();
	}
}

// Compares both splines in world space at each point and halfway to the next. The halfway samples
// catch splines that share their points but bend differently between them. Points are compared in
// order, so the same path laid in reverse does not count as equal.
bool AKRSplineHologram::HasShapeOf( AActor& building ) const
{
	constexpr double Tolerance = 1.0;
	const USplineComponent* const Other = building.FindComponentByClass<USplineComponent>();
	const int32 NumPoints = mSplineComponent->GetNumberOfSplinePoints();
	if( !Other || Other->GetNumberOfSplinePoints() != NumPoints )
	{
		return false;
	}
	for( int32 Point = 0; Point < NumPoints; ++Point )
	{
		const auto IsSameAt = [ & ]( float key )
		{
			return mSplineComponent->GetLocationAtSplineInputKey( key, ESplineCoordinateSpace::World )
				.Equals( Other->GetLocationAtSplineInputKey( key, ESplineCoordinateSpace::World ), Tolerance );
		};
		// For the last point of an open spline, the half step beyond it is clamped to the end, so
		// that sample just repeats the end point.
		if( !IsSameAt( Point ) || !IsSameAt( Point + 0.5f ) )
		{
			return false;
		}
	}
	return true;
}

// --- The poles ---

int32 AKRSplineHologram::GetEndForGuidelines() const
{
	const bool LooksAhead = mBuildStep == ESplineHologramBuildStep::SHBS_AdjustStartingPole
		|| mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
	return LooksAhead ? FarEnd : StartEnd;
}

bool AKRSplineHologram::IsAdjustingPole() const
{
	return mBuildStep == ESplineHologramBuildStep::SHBS_AdjustStartingPole || mBuildStep == ESplineHologramBuildStep::SHBS_AdjustPole;
}

bool AKRSplineHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	if( Super::IsValidHitResult( hitResult ) )
	{
		return true;
	}
	// Disabled poles are asked too, because TrySnapPole can still switch to one of them.
	for( const AKRHologram* const Pole : GetPoles( GetActiveEnd() ) )
	{
		if( IsValid( Pole ) && Pole->IsValidHitResult( hitResult ) )
		{
			return true;
		}
	}
	return false;
}

void AKRSplineHologram::ForEachPoleBeingPlaced( TFunctionRef<void( AKRHologram& )> function ) const
{
	const FEndPoles Poles = GetPoles( GetActiveEnd() );
	for( AKRHologram* const Pole : Poles )
	{
		// While a pole's height is being adjusted, the choice of pole has been made and only the
		// first kind takes part. In other steps each valid pole does.
		if( IsValid( Pole ) && ( !IsAdjustingPole() || Pole == Poles[ 0 ] ) )
		{
			function( *Pole );
		}
	}
}

bool AKRSplineHologram::CanTakeNextBuildStep() const
{
	// A usable first pole at the far end is enough to go on to the next step, even while the whole
	// hologram cannot be constructed yet. Other steps need the full check.
	return ( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding && IsUsable( GetPoles( FarEnd )[ 0 ] ) ) || CanConstruct();
}

AKRBuildableHologram* AKRSplineHologram::FindUsablePole( int32 end ) const
{
	for( AKRBuildableHologram* const Pole : GetPoles( end ) )
	{
		if( IsUsable( Pole ) )
		{
			return Pole;
		}
	}
	return nullptr;
}

AKRHologram* AKRSplineHologram::GetNudgeHologramTarget()
{
	// The pole comes first, so that a nudge moves the pole in use at the active end. The spline
	// hologram itself is the target only where no pole is usable.
	AKRHologram* const Pole = FindUsablePole( GetActiveEnd() );
	return Pole ? Pole : this;
}

// Enables one pole of an end and disables its siblings. A null pole disables them all.
void AKRSplineHologram::UseOnlyPole( int32 end, const AKRHologram* pole )
{
	for( AKRHologram* const Child : GetPoles( end ) )
	{
		if( IsValid( Child ) )
		{
			Child->SetDisabled( Child != pole );
		}
	}
}

bool AKRSplineHologram::TrySnapPole( int32 end, AKRHologram* pole, const FHitResult& hitResult )
{
	if( !IsValid( pole ) )
	{
		return false;
	}
	// The options go to the pole before its attempt, so that it snaps by the current settings. A
	// failed attempt leaves the other poles enabled or disabled as they were.
	PassSnappingOptionsTo( *pole );
	if( !pole->TrySnapToActor( hitResult ) )
	{
		return false;
	}
	UseOnlyPole( end, pole );
	return true;
}

void AKRSplineHologram::PassSnappingOptionsTo( AKRHologram& pole ) const
{
	pole.SetSnapToGuideLines( mSnapToGuideLines );
	pole.SetUseAutomaticClearanceSnapping( mUseAutomaticClearanceSnapping );
}

void AKRSplineHologram::ReplacePolesOf( const AKRSplineHologram& old )
{
	for( const int32 End : { StartEnd, FarEnd } )
	{
		const FEndPoles Poles = GetPoles( End );
		const FEndPoles OldPoles = old.GetPoles( End );
		// Old and new poles are paired by their position in the list of their end, so both
		// holograms must keep the kinds in the same order. A pair with a missing pole is skipped.
		for( int32 Kind = 0; Kind < Poles.Num(); ++Kind )
		{
			if( IsValid( Poles[ Kind ] ) && IsValid( OldPoles[ Kind ] ) )
			{
				Poles[ Kind ]->ReplaceHologram( OldPoles[ Kind ], true );
				Poles[ Kind ]->SetDisabled( OldPoles[ Kind ]->IsDisabled() );
				// A fixed pole is not snapped again, and one on a wall or a ceiling is refused without its building.
				Poles[ Kind ]->SetSnappedBuilding( OldPoles[ Kind ]->GetSnappedBuilding() );
			}
		}
	}
}

// --- The construct message ---

bool AKRSplineHologram::AreConstructMessageValuesValid() const { return Super::AreConstructMessageValuesValid() && IsUsableSpline( mSplineData ); }

void AKRSplineHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// An unusable spline is replaced as a whole, so later code still finds two points with finite
	// values.
	if( !IsUsableSpline( mSplineData ) )
	{
		ResetSplineData();
	}
}

void AKRSplineHologram::LimitHugeSpline( float maxLength )
{
	// The tangents of an honest route add up to a few times its length.
	constexpr double HugeFactor = 20.0;

	// The sum starts from the local origin, so a short spline placed far from its actor also
	// counts as huge.
	double LengthBound = 0.0;
	FVector Previous = FVector::ZeroVector;
	for( const FSplinePointData& Point : mSplineData )
	{
		LengthBound += FVector::Dist( Previous, Point.Location ) + Point.ArriveTangent.Size() + Point.LeaveTangent.Size();
		Previous = Point.Location;
	}
	if( LengthBound > HugeFactor * maxLength )
	{
		ResetSplineData();
		// The replacement is cheap to measure but still longer than allowed, so it does not turn
		// an overlong route into an acceptable one. For a maxLength of 10000, a bound above 200000
		// gives a straight line of 20000.
		mSplineData.Last().Location = FVector::ForwardVector * 2.0 * maxLength;
	}
}

// --- The spline ---

void AKRSplineHologram::OnRep_SplineData() { UpdateSplineComponent(); }

void AKRSplineHologram::UpdateSplineComponent()
{
	// A refresh measures the whole spline, so there is only one, after the last point. The points are overwritten to keep their memory.
	constexpr bool Refresh = false;
	while( mSplineComponent->GetNumberOfSplinePoints() > mSplineData.Num() )
	{
		mSplineComponent->RemoveSplinePoint( mSplineComponent->GetNumberOfSplinePoints() - 1, Refresh );
	}
	while( mSplineComponent->GetNumberOfSplinePoints() < mSplineData.Num() )
	{
		mSplineComponent->AddSplinePoint( FVector::ZeroVector, ESplineCoordinateSpace::Local, Refresh );
	}

	for( int32 Index = 0; Index < mSplineData.Num(); ++Index )
	{
		const FSplinePointData& Point = mSplineData[ Index ];
		mSplineComponent->SetLocationAtSplinePoint( Index, Point.Location, ESplineCoordinateSpace::Local, Refresh );
		mSplineComponent->SetTangentsAtSplinePoint( Index, Point.ArriveTangent, Point.LeaveTangent, ESplineCoordinateSpace::Local, Refresh );
	}
	mSplineComponent->UpdateSpline();

	// This has to follow UpdateSpline, since until then the component's length table still
	// describes the old shape.
	UpdateClearanceData();
}

void AKRSplineHologram::PlaceConnectionsAtSplineEnds( USceneComponent* start, USceneComponent* end ) const
{
	if( start && end && !mSplineData.IsEmpty() )
	{
		// The start's tangent is negated so that both connections face away from the route: for
		// one along +X, the start faces -X and the end +X.
		start->SetRelativeLocationAndRotation( mSplineData[ 0 ].Location, ( -mSplineData[ 0 ].LeaveTangent ).ToOrientationQuat() );
		end->SetRelativeLocationAndRotation( mSplineData.Last().Location, mSplineData.Last().ArriveTangent.ToOrientationQuat() );
	}
}

// Covers the spline, up to maxLength, with equal pieces whose length is as near to meshLength as a
// whole number of pieces allows. Meshes are reused from the pool, and only added ones go through
// setUpNewMesh.
void AKRSplineHologram::FitSplineMeshes( USplineComponent& spline, TArray<TObjectPtr<USplineMeshComponent>>& meshes, UStaticMesh* mesh, float meshLength,
	float maxLength, TFunctionRef<void( USplineMeshComponent& )> setUpNewMesh )
{
	const float Length = FMath::Min( spline.GetSplineLength(), maxLength );
	int32 Num = 0;
	if( Length > UE_SMALL_NUMBER )
	{
		// A length of 1100 with meshes of 400 gives 2.75, so 3 pieces of about 367. A very short
		// spline would round to 0 and still gets one piece.
		Num = meshLength > 0.f ? FMath::Max( FMath::RoundToInt32( Length / meshLength ), 1 ) : 1;
	}

	const int32 NumBefore = meshes.Num();
	FHologramHelpers::ResizeMeshPool( meshes, Num, spline );

	// With no pieces, the divisor of 1 avoids a division by zero, as GetPointAt is called once
	// even then.
	const float PieceLength = Length / FMath::Max( Num, 1 );
	const auto GetPointAt = [ &spline, PieceLength ]( int32 index )
	{
		const float Key = spline.GetInputKeyAtDistanceAlongSpline( index * PieceLength );
		// A tangent as long as the piece spreads the mesh evenly along it. The spline's own
		// tangents span whole segments and would distort a shorter piece.
		return FSplinePointData( spline.GetLocationAtSplineInputKey( Key, ESplineCoordinateSpace::Local ),
			spline.GetDirectionAtSplineInputKey( Key, ESplineCoordinateSpace::Local ) * PieceLength );
	};
	FSplinePointData Start = GetPointAt( 0 );
	for( int32 Index = 0; Index < Num; ++Index )
	{
		USplineMeshComponent& Piece = *meshes[ Index ];
		if( Index >= NumBefore )
		{
			setUpNewMesh( Piece );
		}
		const FSplinePointData End = GetPointAt( Index + 1 );
		Piece.SetStartAndEnd( Start.Location, Start.LeaveTangent, End.Location, End.ArriveTangent );
		Piece.SetStaticMesh( mesh );
		// Handing the end on as the next start makes neighbouring pieces meet exactly and saves a
		// second lookup.
		Start = End;
	}
}

void AKRSplineHologram::UpdateSplineMeshes( TArray<TObjectPtr<USplineMeshComponent>>& meshes, UStaticMesh* mesh, float meshLength, float maxLength,
	TFunctionRef<void( USplineMeshComponent& )> setUpNewMesh )
{
	FitSplineMeshes( *mSplineComponent, meshes, mesh, meshLength, maxLength, setUpNewMesh );
	// Both calls follow the fitting because pieces just added to the pool have neither the
	// placement material nor the customization yet.
	SetMaterialState( mPlacementMaterialState );
	ApplyMeshPrimitiveData( mCustomizationData );
}

// Two points are the fewest that IsUsableSpline accepts. They coincide, so the route has no
// extent, but their tangents still give it a direction.
void AKRSplineHologram::ResetSplineData() { mSplineData.Init( FSplinePointData( FVector::ZeroVector, FVector::ForwardVector ), 2 ); }
