/*
 * Lines a spline with mesh pieces, and if asked also with a second set for the custom depth pass
 * and with collision boxes. An update first brings the number of pieces in line with the spline's
 * length, then bends each one along its share and places the boxes last. Parts that exist are
 * reused; missing ones are added and surplus ones destroyed at the end of the arrays. The index
 * ties them together: piece and twin of one index cover the same share, so with the extra pass
 * both arrays must be equally long.
 */
#include "Rendering/KRSplineComponent.h"

#include "Components/BoxComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "GameFramework/Actor.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSplineComponent )

namespace
{
	/** Returns how many parts of about the given length make up a spline, or 0 if that length is not above 0. */
	int32 CountSplineParts( float splineLength, float partLength ) { return partLength > 0.f ? FMath::FloorToInt( splineLength / partLength + 0.5f ) : 0; }

	template<class T> void DestroySplinePartsBeyond( TArray<TObjectPtr<T>>& parts, int32 numToKeep )
	{
		while( parts.Num() > numToKeep )
		{
			parts.Pop()->DestroyComponent();
		}
	}
}

void UKRSplineComponent::UpdateSplineMeshes()
{
	if( GetNumberOfSplinePoints() < 2 )
	{
		UE_LOG(
			LogGame, Warning, TEXT( "The spline %s has %i points and needs two, so it is left without pieces." ), *GetPathName(), GetNumberOfSplinePoints() );
		SetNumberOfMeshes( 0 );
		DestroySplinePartsBeyond( mSplineCollisionComponents, 0 );
		return;
	}

	// At least one piece remains, even if the spline is shorter than half a piece. Otherwise the
	// count is rounded: a length of 1000 with pieces of 300 gives 3 pieces, which ShapeMeshes
	// makes 333 long.
	SetNumberOfMeshes( FMath::Max( 1, CountSplineParts( GetSplineLength(), mSplineMeshLength ) ) );
	ShapeMeshes();
	if( mGenerateCollisions )
	{
		GenerateSplineCollisions();
	}
}

void UKRSplineComponent::SetOverrideMaterial( UMaterialInterface* material )
{
	mOverrideMaterial = material;
	for( USplineMeshComponent* const Piece : mSplineMeshComponents )
	{
		ApplyOverrideMaterial( *Piece );
	}
}

void UKRSplineComponent::SetAdditionalCustomDepthPass( bool additionalPass )
{
	if( IsRegistered() )
	{
		UE_LOG( LogGame, Log, TEXT( "Trying to change if the spline component should do a additional pass after it has been registered, bailing out" ) );
		return;
	}
	mAdditionalCustomDepthPass = additionalPass;
}

USplineMeshComponent* UKRSplineComponent::GetMesh( int32 index ) const
{
	check( mSplineMeshComponents.IsValidIndex( index ) );
	return mSplineMeshComponents[ index ];
}

USplineMeshComponent* UKRSplineComponent::CreateSplineMeshComponent()
{
	USplineMeshComponent* const Piece = NewObject<USplineMeshComponent>( GetOwner() );
	check( Piece );
	Piece->SetupAttachment( this );
	Piece->SetMobility( EComponentMobility::Movable );
	Piece->SetStaticMesh( mSplineMesh );
	// Needs the mesh to be set, because the mesh decides how many material slots there are to
	// fill.
	ApplyOverrideMaterial( *Piece );
	// Returned unregistered, so that the caller can set collision and render flags first.
	return Piece;
}

void UKRSplineComponent::ApplyOverrideMaterial( USplineMeshComponent& piece ) const
{
	for( int32 Slot = 0; Slot < piece.GetNumMaterials(); ++Slot )
	{
		piece.SetMaterial( Slot, mOverrideMaterial );
	}
}

void UKRSplineComponent::SetNumberOfMeshes( int32 numMeshes )
{
	DestroySplinePartsBeyond( mSplineMeshComponents, numMeshes );
	DestroySplinePartsBeyond( mCustomDepthSplineMeshComponents, numMeshes );

	while( mSplineMeshComponents.Num() < numMeshes )
	{
		USplineMeshComponent* const Piece = CreateSplineMeshComponent();
		// With generated boxes the spline's collision profile goes to them instead of the pieces.
		if( !mGenerateCollisions )
		{
			Piece->SetCollisionProfileName( GetCollisionProfileName() );
		}
		Piece->RegisterComponent();
		mSplineMeshComponents.Add( Piece );
	}

	while( mAdditionalCustomDepthPass && mCustomDepthSplineMeshComponents.Num() < numMeshes )
	{
		USplineMeshComponent* const Twin = CreateSplineMeshComponent();
		Twin->SetRenderCustomDepth( true );
		Twin->SetRenderInMainPass( false );
		Twin->SetCastShadow( false );
		Twin->RegisterComponent();
		mCustomDepthSplineMeshComponents.Add( Twin );
	}
}

void UKRSplineComponent::ShapeMeshes()
{
	constexpr ESplineCoordinateSpace::Type Space = ESplineCoordinateSpace::Local;
	const float PieceLength = GetSplineLength() / mSplineMeshComponents.Num();
	for( int32 Index = 0; Index < mSplineMeshComponents.Num(); ++Index )
	{
		const float StartDistance = Index * PieceLength;
		const float EndDistance = ( Index + 1 ) * PieceLength;
		const FVector Start = GetLocationAtDistanceAlongSpline( StartDistance, Space );
		const FVector End = GetLocationAtDistanceAlongSpline( EndDistance, Space );
		// Tangents as long as the piece keep the mesh from bunching up along it, and neighbours
		// share location and direction at their joint, so no gap or kink appears there.
		const FVector StartTangent = GetTangentAtDistanceAlongSpline( StartDistance, Space ).GetSafeNormal() * PieceLength;
		const FVector EndTangent = GetTangentAtDistanceAlongSpline( EndDistance, Space ).GetSafeNormal() * PieceLength;

		// False puts off the mesh update, which SetStartAndEnd then does once for both changes.
		mSplineMeshComponents[ Index ]->SetSplineUpDir( GetUpVectorAtDistanceAlongSpline( StartDistance, Space ), false );
		mSplineMeshComponents[ Index ]->SetStartAndEnd( Start, StartTangent, End, EndTangent );
		if( mAdditionalCustomDepthPass )
		{
			mCustomDepthSplineMeshComponents[ Index ]->SetStartAndEnd( Start, StartTangent, End, EndTangent );
		}
	}
}

void UKRSplineComponent::GenerateSplineCollisions()
{
	const float Length = GetSplineLength();
	const int32 NumCollisions = CountSplineParts( Length, mCollisionSpacing );

	// A static spline creates and places its boxes once.
	if( !mSplineCollisionComponents.IsEmpty() && mSplineCollisionComponents.Num() != NumCollisions )
	{
		check( Mobility != EComponentMobility::Static );
	}
	DestroySplinePartsBeyond( mSplineCollisionComponents, NumCollisions );

	const int32 NumKept = mSplineCollisionComponents.Num();
	for( int32 Index = NumKept; Index < NumCollisions; ++Index )
	{
		UBoxComponent* const Box = NewObject<UBoxComponent>( GetOwner(), *FString::Printf( TEXT( "SplineCollision_%i" ), Index ) );
		Box->SetupAttachment( this );
		// The box has to be in the array before GenerateCollisionIdx looks it up, and in place
		// before it can become static and is registered.
		mSplineCollisionComponents.Add( Box );
		GenerateCollisionIdx( Index, Length, NumCollisions );
		Box->SetMobility( Mobility );
		Box->SetBoxExtent( mCollisionExtent );
		Box->SetCollisionProfileName( GetCollisionProfileName() );
		Box->SetNetAddressable();
		Box->RegisterComponent();
	}

	// A changed length or count shifts the middle of the sections, so the kept boxes have to move
	// as well.
	if( Mobility != EComponentMobility::Static )
	{
		for( int32 Index = 0; Index < NumKept; ++Index )
		{
			GenerateCollisionIdx( Index, Length, NumCollisions );
		}
	}
}

void UKRSplineComponent::GenerateCollisionIdx( int32 index, float splineLength, int32 numCollisions )
{
	// The middle of the box's section: 4 boxes on a length of 1000 sit at 125, 375, 625 and 875.
	const float Distance = ( index + 0.5f ) * splineLength / numCollisions;
	const FVector Location = GetLocationAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::Local ) + mCollisionOffset;
	// A rotator made from a direction has no roll, so the box stays upright in the world even if
	// the component is tilted. The inverse below turns the result into a relative rotation.
	const FQuat WorldRotation = GetTangentAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::World ).Rotation().Quaternion();
	mSplineCollisionComponents[ index ]->SetRelativeLocationAndRotation( Location, GetComponentQuat().Inverse() * WorldRotation );
}
