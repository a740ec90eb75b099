/*
 * Shows and hides the arc that a jump pad throws along, drawn as arrow meshes on a spline with a
 * marker at the landing point. SetTrajectoryVisibility drives it all: a show simulates the arc,
 * writes its points into the spline, lays arrows along that and places the marker. The components
 * are built on the first show and reused afterwards, so later shows only refill them. A hide makes
 * them invisible at once and leaves their destruction to a timer, which spares a rebuild when the
 * preview soon returns.
 */
#include "Buildables/KRBuildableJumppad.h"

#include "Buildables/KRTrajectoryArrows.h"
#include "Engine/StaticMesh.h"
#include "TimerManager.h"

void AKRBuildableJumppad::SetTrajectoryVisibility( bool Visible )
{
	constexpr float SecondsUntilDestroyed = 10.f;
	// Shows and hides are counted, so one of two viewers can leave without ending the preview for
	// the other. The floor at zero keeps an unmatched hide from swallowing the next show: from 0 a
	// hide stays at 0, and a show then gives 1.
	mShowTrajectoryCounter = FMath::Max( mShowTrajectoryCounter + ( Visible ? 1 : -1 ), 0 );
	if( ShouldDisplayTrajectory() )
	{
		ResimulateTrajectory(); // What stands below the arc may have come after the pad, and on a client it often arrives later.
		if( mSplineComponent )
		{
			// The arrows of the last preview still show the old arc.
			mSplineComponent->SetSplinePoints( mTrajectoryData.Points, ESplineCoordinateSpace::World );
			DestroySplineMesh();
			GenerateSplineMesh();
		}
		// The spline must exist before the meshes, because CreatePreviewMeshes lays the arrows
		// along it. Both calls return early when their component is already there.
		ConstructSplineFromTrajectoryData();
		CreatePreviewMeshes();
	}
	else
	{
		// The timer loops and is not stopped by a new show. DestroyVisualizer does nothing while
		// the arc is displayed, and a further hide restarts the ten seconds.
		GetWorldTimerManager().SetTimer( mKillTimer, this, &AKRBuildableJumppad::DestroyVisualizer, SecondsUntilDestroyed, true );
	}

	if( mTrajectorySplineComponent )
	{
		mTrajectorySplineComponent->SetVisibility( ShouldDisplayTrajectory(), true );
		mDestinationMeshComponent->SetVisibility( ShouldDisplayTrajectory(), true );
	}
}

void AKRBuildableJumppad::ConstructSplineFromTrajectoryData()
{
	if( mSplineComponent )
	{
		return;
	}
	mSplineComponent = NewObject<USplineComponent>( this );
	mSplineComponent->SetMobility( EComponentMobility::Static );
	mSplineComponent->SetupAttachment( RootComponent );
	mSplineComponent->RegisterComponent();
	mSplineComponent->SetSplinePoints( mTrajectoryData.Points, ESplineCoordinateSpace::World );
}

void AKRBuildableJumppad::CreatePreviewMeshes()
{
	if( mTrajectorySplineComponent )
	{
		return;
	}
	const auto Prepare = [ this ]( UStaticMeshComponent& component, UStaticMesh* mesh )
	{
		component.ComponentTags.Add( TEXT( "BuildEffectIgnore" ) );
		component.SetupAttachment( RootComponent );
		component.SetStaticMesh( mesh );
		component.SetCollisionEnabled( ECollisionEnabled::NoCollision );
		component.SetMobility( EComponentMobility::Static );
	};

	mTrajectorySplineComponent = NewObject<UInstancedSplineMeshComponent>( this );
	Prepare( *mTrajectorySplineComponent, mTrajectorySplineMesh );
	mTrajectorySplineComponent->SetNumCustomDataFloats( mTrajectorySplineMeshNumPrimitiveDataFloats );
	mTrajectorySplineComponent->SplineDataSettings = mTrajectorySplineMeshSplineDataSettings;
	GenerateSplineMesh();
	mTrajectorySplineComponent->RegisterComponent();

	mDestinationMeshComponent = NewObject<UStaticMeshComponent>( this );
	Prepare( *mDestinationMeshComponent, mDestinationMesh );
	mDestinationMeshComponent->SetRelativeScale3D( mTrajectoryMeshScale );
	UpdateDestinationLocation();
	mDestinationMeshComponent->RegisterComponent();
}

void AKRBuildableJumppad::GenerateSplineMesh()
{
	mSplineComponent->Duration = 1.f;
	const bool IsVertical = KRTrajectoryArrows::IsVertical( mLaunchAngle );
	// A vertical arc runs parallel to the world's up axis, which then cannot fix the roll of the
	// arrows, so a sideways axis takes its place.
	mTrajectorySplineComponent->SplineUpDir = IsVertical ? FVector::RightVector : FVector::UpVector;

	const TArray<FSplineMeshParams> Arrows = IsVertical ? KRTrajectoryArrows::LayOutColumn( *mSplineComponent, mNumArrows / 2, mDestinationMeshHeightOffset )
														: KRTrajectoryArrows::LayOutArch( *mSplineComponent, mNumArrows );
	for( const FSplineMeshParams& Arrow : Arrows )
	{
		mTrajectorySplineComponent->AddSplineInstance( Arrow.StartPos, Arrow.StartTangent, Arrow.EndPos, Arrow.EndTangent, true, true, true );
	}
}

void AKRBuildableJumppad::UpdateDestinationLocation()
{
	if( mDestinationMeshComponent )
	{
		// The landing point is in world space and the component wants actor space. For an
		// unrotated, unscaled pad at height 1000, a landing at 1500 with an offset of 50 becomes a
		// relative height of 550.
		const FVector Location = mTrajectoryData.LandingLocation + FVector::UpVector * mDestinationMeshHeightOffset;
		// A registered static component refuses to move, so it is movable just for this step.
		mDestinationMeshComponent->SetMobility( EComponentMobility::Movable );
		mDestinationMeshComponent->SetRelativeLocation( GetActorTransform().InverseTransformPosition( Location ) );
		mDestinationMeshComponent->SetMobility( EComponentMobility::Static );
	}
}

void AKRBuildableJumppad::DestroySplineMesh()
{
	if( mTrajectorySplineComponent )
	{
		mTrajectorySplineComponent->ClearInstances();
	}
}

void AKRBuildableJumppad::DestroyVisualizer()
{
	if( ShouldDisplayTrajectory() )
	{
		return;
	}
	for( USceneComponent* const Component : std::initializer_list<USceneComponent*>{ mTrajectorySplineComponent, mDestinationMeshComponent, mSplineComponent } )
	{
		if( IsValid( Component ) )
		{
			Component->DestroyComponent();
		}
	}
	// The null pointers are what lets the next show build everything anew.
	mTrajectorySplineComponent = nullptr;
	mDestinationMeshComponent = nullptr;
	mSplineComponent = nullptr;
	GetWorldTimerManager().ClearTimer( mKillTimer );
}
