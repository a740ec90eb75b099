/*
 * Cuts a spline into sections and builds collision shapes or mesh pieces from them. The collision
 * builders, except the one with fixed steps, go through FindStretches, which calls
 * GetNextDistanceExceedingTolerance up to the end of the spline, so that a straight part gets one
 * long shape and a bend several short ones. The mesh builders divide by length instead, evenly or
 * into runs of nearly constant direction, and give neighbouring pieces the same location and
 * direction at their joint. New components are configured and placed before they are registered,
 * while the instanced mesh builders refill a component that the caller supplies.
 */
#include "Rendering/KRSplineMeshGenerationLibrary.h"

#include "Components/CapsuleComponent.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Components/SplineMeshComponent.h"
#include "GameFramework/Actor.h"
#include "InstancedSplineMeshComponent.h"
#include "Math/RotationMatrix.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSplineMeshGenerationLibrary )

namespace SplineGeneration
{
	// How far, in world units, the spline may stray from the line of a stretch before the next
	// shape begins.
	constexpr float BoxTolerance = 22.f;
	constexpr float CapsuleTolerance = 20.f;

	/** A stretch of a spline that counts as straight, in world space. */
	struct FStretch
	{
		FVector Middle;
		FVector Direction;
		float Length;
		float MiddleDistance; // along the spline
		float BendAngle; // radians, against the stretch before it

		/** Returns how far a box must grow backwards to close the wedge that opens on the outside of a bend. */
		double GetBendPadding( const FVector& extent ) const { return 0.5 * BendAngle * extent.Y; }
	};

	/** Walks the whole spline and returns its straight stretches, without those of length 0. */
	static TArray<FStretch> FindStretches( const USplineComponent* spline, float step, float tolerance )
	{
		TArray<FStretch> Stretches;
		FVector Start = spline->GetLocationAtSplinePoint( 0, ESplineCoordinateSpace::World );
		FVector PreviousDirection = spline->GetDirectionAtSplinePoint( 0, ESplineCoordinateSpace::World );
		float StartDistance = 0.f;
		for( bool HasMore = true; HasMore; )
		{
			float EndDistance, Length;
			FVector End;
			HasMore = UKRSplineMeshGenerationLibrary::GetNextDistanceExceedingTolerance(
				spline, Start, StartDistance, step, tolerance, EndDistance, End, Length );
			// A stretch of no length has no direction. It is left out, and the next bend is
			// measured against the last real stretch.
			if( Length > UE_KINDA_SMALL_NUMBER )
			{
				const FVector Direction = ( End - Start ).GetUnsafeNormal();
				const double Cosine = FMath::Clamp( FVector::DotProduct( PreviousDirection, Direction ), -1.0, 1.0 );
				Stretches.Add(
					{ 0.5 * ( Start + End ), Direction, Length, 0.5f * ( StartDistance + EndDistance ), static_cast<float>( FMath::Acos( Cosine ) ) } );
				PreviousDirection = Direction;
			}
			Start = End;
			StartDistance = EndDistance;
		}
		return Stretches;
	}

	/** Returns the name under which server and clients both know a collision shape. */
	static FName GetShapeName( int32 index ) { return FName( *FString::Printf( TEXT( "SplineCollision_%i" ), index ) ); }

	/** Attaches a new collision shape to its parent, places it in the world and registers it. */
	static void PlaceShape(
		UShapeComponent* shape, USceneComponent* parent, FName collisionProfile, const FVector& location, const FVector& offset, const FQuat& rotation )
	{
		shape->SetMobility( parent->Mobility );
		shape->AttachToComponent( parent, FAttachmentTransformRules::SnapToTargetNotIncludingScale );
		shape->SetNetAddressable();
		shape->SetCollisionProfileName( collisionProfile );
		shape->SetWorldLocation( location );
		// The location is in world space, but the offset is added in the parent's space and so
		// turns and scales with it.
		shape->AddRelativeLocation( offset );
		shape->SetWorldRotation( rotation );
		// Attaching kept the world scale; a relative scale of 1 lets the parent's scale act on the
		// shape.
		shape->SetRelativeScale3D( FVector::OneVector );
		shape->RegisterComponent();
	}

	static FSplineMeshPiece MakePiece( const USplineComponent* spline, float startDistance, float endDistance, ESplineCoordinateSpace::Type space )
	{
		const float Length = endDistance - startDistance;
		return { spline->GetLocationAtDistanceAlongSpline( startDistance, space ),
			spline->GetTangentAtDistanceAlongSpline( startDistance, space ).GetSafeNormal() * Length,
			spline->GetLocationAtDistanceAlongSpline( endDistance, space ),
			spline->GetTangentAtDistanceAlongSpline( endDistance, space ).GetSafeNormal() * Length };
	}

	/** Returns the distance up to which the spline keeps the direction that it has at start, probing every half mesh length. */
	static float FindEndOfStraightRun( const USplineComponent* spline, float start, float meshLength )
	{
		// Compared per axis of a unit vector: for a run along X a turn of 3 degrees deviates, as Y
		// is then 0.052, but one of 2 degrees with 0.035 does not.
		constexpr float MaxDeviation = 0.05f;
		const float SplineLength = spline->GetSplineLength();
		if( !( meshLength > 0.f ) )
		{
			return SplineLength;
		}

		const float Step = 0.5f * meshLength;
		// Rounds up, but a rest of less than 1 gets no probe of its own: with steps of 200, a
		// length of 1100 has 6 probes and one of 1000.5 has 5.
		const int32 MaxProbes = FMath::TruncToInt( ( SplineLength - start + Step - 1.f ) / Step );
		const FVector Direction = spline->GetDirectionAtDistanceAlongSpline( start, ESplineCoordinateSpace::Local );
		const auto GetProbe = [ & ]( int32 index ) { return FMath::Min( start + index * Step, SplineLength ); };

		// With steps of 200, a turn seen at probe 3 ends the run at 400. One seen at probe 1 ends
		// it at 200 and not at the start, so that the caller's loop makes progress.
		int32 Probe = 1;
		while( Probe < MaxProbes
			&& spline->GetDirectionAtDistanceAlongSpline( GetProbe( Probe ), ESplineCoordinateSpace::Local ).Equals( Direction, MaxDeviation ) )
		{
			++Probe;
		}
		// A deviating probe belongs to the next run, unless it is the first or the last one.
		const float End = GetProbe( Probe > 1 && Probe < MaxProbes ? Probe - 1 : Probe );
		// A short rest joins the run instead of becoming a sliver: with a mesh length of 400 and
		// 280 left, a turn at the first probe leaves 80, which is within the limit of 100.
		return SplineLength - End <= 0.25f * meshLength ? SplineLength : End;
	}
}

// Follows the spline until it lies further than tolerance from the straight line through
// startLocation and the first point, which is firstStepScale * stepSize further on. The outputs
// are set in every case. False means that no such point was found, or that it is less than one
// first step from the end, and the outputs then describe the end of the spline.
bool UKRSplineMeshGenerationLibrary::GetNextDistanceExceedingTolerance( const USplineComponent* spline, const FVector& startLocation, float startDistance,
	float stepSize, float tolerance, float& out_distance, FVector& out_location, float& out_length, uint8 maxHalvings, float firstStepScale,
	ESplineCoordinateSpace::Type space )
{
	check( spline );
	const float SplineLength = spline->GetSplineLength();
	const float FirstStep = firstStepScale * stepSize;
	const float Limit = SplineLength - FirstStep;

	float Distance = startDistance + FirstStep;
	bool IsFound = false;
	// Unless more than two first steps are left, the rest is taken as straight.
	if( Distance < Limit )
	{
		const FVector Direction = ( spline->GetLocationAtDistanceAlongSpline( Distance, space ) - startLocation ).GetSafeNormal();
		float Step = stepSize;
		// The second condition ends the walk when the step is too small to change the distance.
		for( int32 NumBeyond = 0; Distance < SplineLength && Distance + Step > Distance; )
		{
			Distance = FMath::Min( Distance + Step, SplineLength );
			const FVector ToProbe = spline->GetLocationAtDistanceAlongSpline( Distance, space ) - startLocation;
			if( ( ToProbe - Direction * FVector::DotProduct( ToProbe, Direction ) ).SizeSquared() <= FMath::Square( tolerance ) )
			{
				continue;
			}
			if( ++NumBeyond > maxHalvings )
			{
				IsFound = Distance <= Limit;
				break;
			}
			// Steps back and looks closer. With steps of 100 and maxHalvings of 2, a spline that
			// leaves the tolerance at 310 is probed at 400, 350 and 325, and 325 is the result.
			Distance -= Step;
			Step *= 0.5f;
		}
	}

	out_distance = IsFound ? Distance : SplineLength;
	out_location = spline->GetLocationAtDistanceAlongSpline( out_distance, space );
	out_length = static_cast<float>( FVector::Dist( startLocation, out_location ) );
	return IsFound;
}

// ---------------------------------------------------------------------------------------------------------------------
// Collision

void UKRSplineMeshGenerationLibrary::BuildVariableStepBoxes( UClass* boxClass, USplineComponent* spline, const FVector& extent, float probeStep,
	const FVector& offset, FName collisionProfile, USceneComponent* attachParent, TFunctionRef<void( UBoxComponent* )> onBuilt )
{
	check( spline );
	USceneComponent* const Parent = attachParent ? attachParent : spline;
	int32 Index = 0;
	for( const SplineGeneration::FStretch& Stretch : SplineGeneration::FindStretches( spline, probeStep * 0.7f, SplineGeneration::BoxTolerance ) )
	{
		// Numbers start at 0 for each spline and would clash if several shared one owner, so
		// shapes with a given parent get a name from the engine.
		const FName Name = attachParent ? FName( NAME_None ) : SplineGeneration::GetShapeName( Index++ );
		UBoxComponent* const newComponent = NewObject<UBoxComponent>( Parent->GetOwner(), boxClass, Name );
		check( newComponent );

		const double Padding = Stretch.GetBendPadding( extent );
		// Near the vertical the direction and the up vector are almost parallel and no longer fix
		// a roll, so from a slope of about 53 degrees the matrix picks its own. Flatter boxes stay
		// upright.
		const bool IsSteep = FMath::Abs( Stretch.Direction.Z ) >= 0.8;
		const FQuat Rotation =
			( IsSteep ? FRotationMatrix::MakeFromX( Stretch.Direction ) : FRotationMatrix::MakeFromXZ( Stretch.Direction, FVector::UpVector ) ).ToQuat();
		// With a length of 500, a bend of 0.2 and an extent.Y of 100 the padding is 10. The half
		// length becomes 254.95 and the centre moves back by 5, so the box grows at its start and
		// ends 0.05 short of the next stretch.
		newComponent->SetBoxExtent( FVector( FMath::Max( 0.5 * ( Stretch.Length + Padding ) - 0.05, 0.0 ), extent.Y, extent.Z ) );
		SplineGeneration::PlaceShape( newComponent, Parent, collisionProfile, Stretch.Middle - Stretch.Direction * 0.5 * Padding, offset, Rotation );
		onBuilt( newComponent );
	}
}

void UKRSplineMeshGenerationLibrary::BuildSplineCollisionBoxesWithFixedSteps_DEPRECATED(
	USplineComponent* spline, const FVector& extent, float step, const FVector& offset, FName collisionProfile )
{
	check( spline );
	const float SplineLength = spline->GetSplineLength();
	// Rounded and then spread evenly: a length of 1000 with a step of 300 gives 3 boxes about 333
	// apart. Their size is extent alone, so it must suit the step if they are to meet.
	const int32 NumBoxes = step > 0.f ? FMath::RoundToInt( SplineLength / step ) : 0;
	for( int32 Index = 0; Index < NumBoxes; ++Index )
	{
		UBoxComponent* const newBoxComponent = NewObject<UBoxComponent>( spline->GetOwner(), SplineGeneration::GetShapeName( Index ) );
		check( newBoxComponent );

		const float Distance = ( Index + 0.5f ) * ( SplineLength / NumBoxes );
		newBoxComponent->SetBoxExtent( extent );
		SplineGeneration::PlaceShape( newBoxComponent, spline, collisionProfile, spline->GetWorldLocationAtDistanceAlongSpline( Distance ), offset,
			spline->GetWorldTangentAtDistanceAlongSpline( Distance ).ToOrientationQuat() );
	}
}

void UKRSplineMeshGenerationLibrary::BuildSplineCollisionCapsules(
	USplineComponent* spline, float radius, float stepSize, const FVector& offset, FName collisionProfile )
{
	check( spline );
	const TArray<SplineGeneration::FStretch> Stretches = SplineGeneration::FindStretches( spline, stepSize, SplineGeneration::CapsuleTolerance );
	for( int32 Index = 0; Index < Stretches.Num(); ++Index )
	{
		UCapsuleComponent* const newComponent = NewObject<UCapsuleComponent>( spline->GetOwner(), SplineGeneration::GetShapeName( Index ) );
		check( newComponent );

		// The capsules at the ends are drawn in, so that they stick out less beyond the spline.
		const SplineGeneration::FStretch& Stretch = Stretches[ Index ];
		const float StartInset = Index == 0 ? 0.25f * radius : 0.f;
		const float EndInset = Index == Stretches.Num() - 1 ? 0.25f * radius : 0.f;
		// The half height includes the round ends. With a radius of 40 and a length of 200 an
		// inner capsule has 140. The first of several has 130 and moves 10 forwards, so it sticks
		// out 20 instead of 40 and still reaches as far at its other end.
		newComponent->SetCapsuleSize( radius, 0.5f * Stretch.Length + radius - FMath::Max( StartInset, EndInset ) );
		SplineGeneration::PlaceShape( newComponent, spline, collisionProfile, Stretch.Middle + Stretch.Direction * ( StartInset - EndInset ), offset,
			FRotationMatrix::MakeFromZ( Stretch.Direction ).ToQuat() );
	}
}

UInstancedStaticMeshComponent* UKRSplineMeshGenerationLibrary::BuildSplineMeshCollisionWithDistanceFieldProxies( USplineComponent* spline,
	const FVector& extent, float probeStep, const FVector& offset, FName collisionProfile, UStaticMesh* proxyMesh, USceneComponent* attachParent )
{
	check( spline );
	USceneComponent* const Parent = attachParent ? attachParent : spline;
	UInstancedStaticMeshComponent* const newComp = NewObject<UInstancedStaticMeshComponent>( Parent->GetOwner() );
	check( newComp );
	newComp->SetStaticMesh( proxyMesh );
	newComp->SetMobility( Parent->Mobility );
	newComp->AttachToComponent( Parent, FAttachmentTransformRules::SnapToTargetNotIncludingScale );
	newComp->SetCollisionProfileName( collisionProfile );
	newComp->SetCastShadow( true );
	newComp->SetReceivesDecals( false );
	newComp->SetHiddenInGame( true );

	for( const SplineGeneration::FStretch& Stretch : SplineGeneration::FindStretches( spline, probeStep * 0.8f, SplineGeneration::BoxTolerance ) )
	{
		const double Padding = Stretch.GetBendPadding( extent );
		// The spline's own right vector sets the roll, so the instances bank with the spline.
		const FVector Right = spline->GetRightVectorAtDistanceAlongSpline( Stretch.MiddleDistance, ESplineCoordinateSpace::World );
		// Sized for a proxy mesh with edges of 100. The length is a full one, while the other two
		// are half extents and need twice the factor: an extent.Y of 50 gives a scale of 1.
		const FVector Scale( ( Stretch.Length + Padding - 0.1 ) * 0.01, extent.Y * 0.02, extent.Z * 0.02 );
		const FVector Location = Stretch.Middle - Stretch.Direction * 0.5 * Padding + offset;
		newComp->AddInstance( FTransform( FRotationMatrix::MakeFromXY( Stretch.Direction, Right ).ToQuat(), Location, Scale ), true );
	}
	// Registered last, so that its render and physics state is created once with the instances
	// already in it.
	newComp->RegisterComponent();
	return newComp;
}

// ---------------------------------------------------------------------------------------------------------------------
// Meshes

TArray<FSplineMeshPiece> UKRSplineMeshGenerationLibrary::DivideSplineEvenly(
	const USplineComponent* spline, float meshLength, ESplineCoordinateSpace::Type space )
{
	check( spline );
	const float SplineLength = spline->GetSplineLength();
	// One more piece than the rounded quotient, which keeps the pieces shorter than meshLength:
	// 1200 with 400 gives 4 pieces of 300. Without a usable mesh length the whole spline is one
	// piece.
	const int32 NumPieces = 1 + ( meshLength > UE_KINDA_SMALL_NUMBER ? FMath::Max( 0, FMath::RoundToInt( SplineLength / meshLength ) ) : 0 );
	const float PieceLength = SplineLength / NumPieces;

	TArray<FSplineMeshPiece> Pieces;
	Pieces.Reserve( NumPieces );
	for( int32 Index = 0; Index < NumPieces; ++Index )
	{
		Pieces.Add( SplineGeneration::MakePiece( spline, Index * PieceLength, ( Index + 1 ) * PieceLength, space ) );
	}
	return Pieces;
}

void UKRSplineMeshGenerationLibrary::BuildSplineMeshesInstanced( USplineComponent* spline, float meshLength, UInstancedSplineMeshComponent* splineInstances )
{
	check( spline );
	check( splineInstances );
	splineInstances->ClearInstances();
	splineInstances->SplineUpDir = spline->GetDefaultUpVector( ESplineCoordinateSpace::Local );
	for( const FSplineMeshPiece& Piece : DivideSplineEvenly( spline, meshLength, ESplineCoordinateSpace::Local ) )
	{
		splineInstances->AddSplineInstance( Piece.Start, Piece.StartTangent, Piece.End, Piece.EndTangent, false, true, true );
	}
	splineInstances->SetMobility( EComponentMobility::Static );
}

void UKRSplineMeshGenerationLibrary::BuildSplineMeshesPerSegmentInstanced(
	USplineComponent* spline, UStaticMesh* mesh, float meshLength, UInstancedSplineMeshComponent* splineInstances )
{
	check( spline );
	check( splineInstances );
	splineInstances->ClearInstances();
	splineInstances->SetStaticMesh( mesh );
	splineInstances->SplineUpDir = spline->GetDefaultUpVector( ESplineCoordinateSpace::Local );

	constexpr float NegligibleLength = 0.01f;
	const float SplineLength = spline->GetSplineLength();
	if( SplineLength <= NegligibleLength )
	{
		return;
	}
	for( float Start = 0.f; SplineLength - Start > NegligibleLength; )
	{
		const float End = SplineGeneration::FindEndOfStraightRun( spline, Start, meshLength );
		const FSplineMeshPiece Piece = SplineGeneration::MakePiece( spline, Start, End, ESplineCoordinateSpace::Local );
		const int32 Instance = splineInstances->AddSplineInstance( Piece.Start, Piece.StartTangent, Piece.End, Piece.EndTangent, true, true, true );
		// Value 0 holds where the run starts on the spline, value 1 how far its end lies past the
		// last whole mesh length: 200 for an end at 1000 and a mesh length of 400.
		splineInstances->SetCustomDataValue( Instance, 0, Start, false );
		splineInstances->SetCustomDataValue( Instance, 1, meshLength > 0.f ? FMath::Fmod( End, meshLength ) : 0.f, false );
		Start = End;
	}
	splineInstances->MarkRenderStateDirty();
	splineInstances->SetMobility( EComponentMobility::Static );
}

void UKRSplineMeshGenerationLibrary::BuildNaniteSplineMeshes(
	USplineComponent* spline, UStaticMesh* mesh, float meshLength, TArray<USplineMeshComponent*>& out_meshes )
{
	for( const FSplineMeshPiece& Piece : DivideSplineEvenly( spline, meshLength, ESplineCoordinateSpace::Local ) )
	{
		USplineMeshComponent* const newComponent = NewObject<USplineMeshComponent>( spline );
		check( newComponent );
		newComponent->SetSplineUpDir( spline->GetDefaultUpVector( ESplineCoordinateSpace::Local ), false );
		newComponent->SetStaticMesh( mesh );
		newComponent->SetMobility( spline->Mobility ); // A static component cannot be attached to a movable one.
		// The new component's relative transform is still the identity, so the piece's local
		// points mean the same in it as in the spline.
		newComponent->AttachToComponent( spline, FAttachmentTransformRules::KeepRelativeTransform );
		newComponent->SetStartAndEnd( Piece.Start, Piece.StartTangent, Piece.End, Piece.EndTangent );
		newComponent->RegisterComponent();
		out_meshes.Add( newComponent );
	}
}
