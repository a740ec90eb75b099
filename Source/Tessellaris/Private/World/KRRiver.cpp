/*
 * Builds a river along a spline and pushes swimming characters down it. Construction first
 * corrects the spline points, then makes one bent mesh per segment and a row of overlap boxes that
 * cover the river's length. A character that enters a box switches the actor's tick on, and the
 * tick runs until the boxes hold no character. The Z scale of a spline point is the strength of
 * the current there: the mesh passes it to the material, and the push reads it at the point
 * nearest to the swimmer.
 */
#include "World/KRRiver.h"

#include "Components/BoxComponent.h"
#include "Components/SplineComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Materials/MaterialParameterCollection.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRiver )

/** The Z scale of a spline point at which the current is strongest. */
static constexpr float RiverFullStrength = 100.f;

AKRRiver::AKRRiver()
{
	PrimaryActorTick.bCanEverTick = true;
	// The tick stays off until OnBoxBeginOverlap turns it on, so a river without characters in it
	// costs nothing per frame.
	PrimaryActorTick.bStartWithTickEnabled = false;
	PrimaryActorTick.TickGroup = TG_PrePhysics;

	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "RiverSpline" ) );
	mSplineComponent->SetMobility( EComponentMobility::Static );
	// Meshes and boxes attach to this root, which is why their positions are read from the spline
	// in local space.
	RootComponent = mSplineComponent;
}

void AKRRiver::OnConstruction( const FTransform& transform )
{
	Super::OnConstruction( transform );
	ConstructRiver();
}

void AKRRiver::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	// A river that comes with a map is not constructed in the game, and the map may hold only its spline.
	if( mSplineMeshComponents.IsEmpty() && mOverlappingShapes.IsEmpty() )
	{
		// Reached only when both lists are empty, so a river that was loaded with its parts keeps
		// them.
		ConstructRiver();
	}
}

void AKRRiver::BeginPlay()
{
	Super::BeginPlay();
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRRiver::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
}

void AKRRiver::SetupMaterialValues( UMaterialInstanceDynamic* material )
{
	if( !material )
	{
		return;
	}
	for( const auto& Parameter : mScalarParameters )
	{
		material->SetScalarParameterValue( FName( *Parameter.Key ), Parameter.Value );
	}
	for( const auto& Parameter : mVectorParameters )
	{
		material->SetVectorParameterValue( FName( *Parameter.Key ), Parameter.Value );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Construction

template<class ComponentType> static void DestroyRiverComponents( AActor& river, TArray<TObjectPtr<ComponentType>>& list )
{
	// The actor itself is searched, not the list, so components that the list has lost go too. It
	// follows that a box or spline mesh added to this actor by other means does not survive a
	// rebuild. The components are collected first because destroying one changes the set that the
	// actor owns.
	for( ComponentType* const Component : TInlineComponentArray<ComponentType*>( &river ) )
	{
		Component->DestroyComponent();
	}
	list.Empty();
}

// The points are corrected first because both later steps read their scales. Without a mesh
// nothing is built, as the boxes take their width from its bounds.
void AKRRiver::ConstructRiver()
{
	if( mSplineMesh )
	{
		FixupSplinePoints();
		ConstructMesh();
		ConstructVolumes();
	}
}

void AKRRiver::FixupSplinePoints()
{
	for( int32 Point = 0; Point < mSplineComponent->GetNumberOfSplinePoints(); ++Point )
	{
		// Raises a Z scale below 1 to 1, so 0.4 becomes 1, which is one hundredth of the full
		// strength. X and Y are kept, since Y is the width of the river.
		if( const FVector Scale = mSplineComponent->GetScaleAtSplinePoint( Point ); Scale.Z < 1.0 )
		{
			mSplineComponent->SetScaleAtSplinePoint( Point, FVector( Scale.X, Scale.Y, 1.0 ), false );
		}
	}
	// The calls above pass false to put off the update, so the spline is recalculated once for all
	// points.
	mSplineComponent->UpdateSpline();
}

void AKRRiver::ConstructMesh()
{
	DestroyRiverComponents( *this, mSplineMeshComponents );
	const int32 NumSegments = mSplineComponent->GetNumberOfSplineSegments();
	for( int32 Segment = 0; Segment < NumSegments; ++Segment )
	{
		AddSegmentMesh( Segment, NumSegments );
	}
}

void AKRRiver::AddSegmentMesh( int32 segment, int32 numSegments )
{
	// The indices of the custom primitive data that the river's material reads.
	constexpr int32 StartStrengthIndex = 1, EndStrengthIndex = 2, FadeIndex = 3, SegmentIndex = 4, NumSegmentsIndex = 5;

	// The remainder matters for a closed loop, which has as many segments as points: with 4
	// points, segment 3 runs from point 3 back to point 0. An open spline has one segment fewer
	// and does not wrap.
	const int32 EndPoint = ( segment + 1 ) % mSplineComponent->GetNumberOfSplinePoints();
	FVector Start, StartTangent, End, EndTangent;
	mSplineComponent->GetLocalLocationAndTangentAtSplinePoint( segment, Start, StartTangent );
	mSplineComponent->GetLocalLocationAndTangentAtSplinePoint( EndPoint, End, EndTangent );
	const FVector StartScale = mSplineComponent->GetScaleAtSplinePoint( segment );
	const FVector EndScale = mSplineComponent->GetScaleAtSplinePoint( EndPoint );

	USplineMeshComponent* const Mesh = NewObject<USplineMeshComponent>( this );
	Mesh->SetupAttachment( RootComponent );
	Mesh->SetMobility( EComponentMobility::Static );
	Mesh->SetForwardAxis( ESplineMeshAxis::X, false );
	Mesh->SetStaticMesh( mSplineMesh );
	Mesh->SetMaterial( 0, mBaseMaterial );
	// This and the calls around it pass false to delay the rebuild, which UpdateMesh then does
	// once.
	Mesh->SetStartAndEnd( Start, StartTangent, End, EndTangent, false );
	// The Y scale of a point widens the mesh across the flow, while its height stays unscaled.
	Mesh->SetStartScale( FVector2D( StartScale.Y, 1.0 ), false );
	Mesh->SetEndScale( FVector2D( EndScale.Y, 1.0 ), false );

	// The strength goes to the material on its own scale, up to 100, whereas HandlePush divides it
	// by 100. A Z scale of 250 is sent as 100.
	Mesh->SetCustomPrimitiveDataFloat( StartStrengthIndex, FMath::Clamp( static_cast<float>( StartScale.Z ), 0.01f, RiverFullStrength ) );
	Mesh->SetCustomPrimitiveDataFloat( EndStrengthIndex, FMath::Clamp( static_cast<float>( EndScale.Z ), 0.01f, RiverFullStrength ) );
	// The fade value is 1 or 2 at the first segment and 3 or 4 at the last, the higher of each
	// pair being the side variant. Segments in between leave the value unset.
	if( segment == 0 && bFadeIn )
	{
		Mesh->SetCustomPrimitiveDataFloat( FadeIndex, bSideFadeIn ? 2.f : 1.f );
	}
	else if( segment == numSegments - 1 && bFadeOut )
	{
		Mesh->SetCustomPrimitiveDataFloat( FadeIndex, bSideFadeOut ? 4.f : 3.f );
	}
	Mesh->SetCustomPrimitiveDataFloat( SegmentIndex, static_cast<float>( segment ) );
	Mesh->SetCustomPrimitiveDataFloat( NumSegmentsIndex, static_cast<float>( numSegments ) );

	Mesh->UpdateMesh();
	// Registered last, so that the component enters the world with its mesh, shape and material
	// data complete.
	Mesh->RegisterComponent();
	mSplineMeshComponents.Add( Mesh );
}

void AKRRiver::ConstructVolumes()
{
	DestroyRiverComponents( *this, mOverlappingShapes );
	const float Length = mSplineComponent->GetSplineLength();
	// Rounding up keeps a box from being longer than mVolumePrecision before the margin is added.
	// A length of 2500 with a precision of 1000 gives 3 boxes of about 833, centred at about 417,
	// 1250 and 2083. A precision of zero or less gives no boxes, and then nothing can wake the
	// tick.
	const int32 NumBoxes = mVolumePrecision > 0.f ? FMath::CeilToInt32( Length / mVolumePrecision ) : 0;
	for( int32 Index = 0; Index < NumBoxes; ++Index )
	{
		const float Step = Length / NumBoxes;
		AddVolume( Index * Step + Step * 0.5f, Step );
	}
}

void AKRRiver::AddVolume( float distance, float length )
{
	// The boxes are a little longer and wider than their piece of the river, so that a bend leaves no gap.
	constexpr double LengthMargin = 1.25, WidthMargin = 1.15, HalfDepth = 250.0;
	const FTransform Transform = mSplineComponent->GetTransformAtDistanceAlongSpline( distance, ESplineCoordinateSpace::Local, true );
	// The same Y scale that widens the mesh widens the box, so the two match where the river
	// broadens.
	const double HalfWidth = mSplineMesh->GetBounds().BoxExtent.Y * Transform.GetScale3D().Y;

	UBoxComponent* const Box = NewObject<UBoxComponent>( this );
	Box->SetupAttachment( RootComponent );
	// The centre is lowered by half the depth, so the box hangs below the spline and its top lies
	// about level with it.
	Box->SetRelativeLocationAndRotation( Transform.GetLocation() - FVector::UpVector * HalfDepth, Transform.GetRotation() );
	Box->SetBoxExtent( FVector( length * 0.5 * LengthMargin, HalfWidth * WidthMargin, HalfDepth ) );
	Box->SetMobility( EComponentMobility::Static );
	Box->OnComponentBeginOverlap.AddDynamic( this, &AKRRiver::OnBoxBeginOverlap );
	Box->RegisterComponent();
	mOverlappingShapes.Add( Box );
}

// ---------------------------------------------------------------------------------------------------------------------
// The current

void AKRRiver::OnBoxBeginOverlap( UPrimitiveComponent* overlappedComp, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex, bool fromSweep,
	const FHitResult& sweepResult )
{
	if( Cast<ACharacter>( otherActor ) )
	{
		SetActorTickEnabled( true );
	}
}

void AKRRiver::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );

	TArray<ACharacter*, TInlineAllocator<8>> Characters;
	TArray<AActor*> Overlapping;
	for( const UBoxComponent* const Box : mOverlappingShapes )
	{
		// The call refills the array for each box. Neighbouring boxes overlap, so AddUnique keeps
		// a character in two of them from being pushed twice.
		Box->GetOverlappingActors( Overlapping, ACharacter::StaticClass() );
		for( AActor* const Actor : Overlapping )
		{
			Characters.AddUnique( CastChecked<ACharacter>( Actor ) );
		}
	}
	for( ACharacter* const Character : Characters )
	{
		if( Character->GetMovementComponent() && Character->GetMovementComponent()->IsSwimming() )
		{
			HandlePush( deltaSeconds, Character );
		}
	}
	// Characters who are not swimming count as well. One who starts to swim inside a box causes no
	// new begin overlap, so a tick that had stopped would miss them.
	SetActorTickEnabled( !Characters.IsEmpty() );
}

void AKRRiver::HandlePush( float deltaSeconds, ACharacter* character )
{
	constexpr double FlowForce = 5000.0;
	UCharacterMovementComponent* const Movement = Cast<UCharacterMovementComponent>( character->GetMovementComponent() );
	if( !Movement )
	{
		return;
	}

	const FVector Location = character->GetActorLocation();
	const float Key = mSplineComponent->FindInputKeyClosestToWorldLocation( Location );
	const float Strength = FMath::Clamp( static_cast<float>( mSplineComponent->GetScaleAtSplineInputKey( Key ).Z ) / RiverFullStrength, 0.f, 1.f );
	// The force is meant to grow with the frame time.
	const double Rate = Strength * mDefaultFlowRate * deltaSeconds;
	// With a strength of 0.5, a flow rate of 1 and a frame of 0.02 seconds, the factor is 0.01 and
	// the flow is 50 along the spline.
	const FVector Flow = mSplineComponent->GetDirectionAtSplineInputKey( Key, ESplineCoordinateSpace::World ) * FlowForce * Rate;
	if( Flow.Size() > 0.0 )
	{
		// Draws the swimmer towards the spline in proportion to the distance: 300 units away and a
		// factor of 0.01 give a pull of 3. Where there is no flow there is no pull either.
		const FVector Pull = ( mSplineComponent->GetLocationAtSplineInputKey( Key, ESplineCoordinateSpace::World ) - Location ) * Rate;
		Movement->AddForce( Flow + Pull );
	}
}
