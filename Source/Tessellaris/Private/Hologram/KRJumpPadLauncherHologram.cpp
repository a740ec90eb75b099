/*
 * Places a jump pad in two steps and draws the arc it would throw along. The first step finds the
 * position and yaw, either by snapping to a wall or foundation or by free placement.
 * DoMultiStepPlacement then freezes the position, and scrolling changes the launch angle instead
 * of the yaw. SimulateTrajectory reads the current transform and angle, so it has to run after
 * either has changed. The angle is replicated, and OnRep_LaunchAngle tilts the launcher mesh to
 * match.
 */
#include "Hologram/KRJumpPadLauncherHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableJumppad.h"
#include "Buildables/KRBuildableWall.h"
#include "Buildables/KRTrajectoryArrows.h"
#include "Components/BoxComponent.h"
#include "Hologram/HologramHelpers.h"
#include "KRConstants.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRJumpPadLauncherHologram )

namespace
{
	constexpr int32 MaxLaunchAngle = 90;
}

AKRJumpPadLauncherHologram::AKRJumpPadLauncherHologram()
{
	mLauncherMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "LauncherMeshComponent" ) );
	mLauncherMeshComponent->ComponentTags.Add( HOLOGRAM_MESH_TAG );
	mLauncherMeshComponent->SetCollisionProfileName( KRCollisionProfile::Hologram );
	mLauncherMeshComponent->SetCastShadow( false );

	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->ClearSplinePoints();

	mDestinationMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "DestinationMeshComponent" ) );
	mDestinationMeshComponent->SetCollisionEnabled( ECollisionEnabled::NoCollision );

	for( USceneComponent* const Component : std::initializer_list<USceneComponent*>{ mLauncherMeshComponent, mSplineComponent, mDestinationMeshComponent } )
	{
		Component->SetMobility( EComponentMobility::Movable );
		Component->SetupAttachment( RootComponent );
	}
}

void AKRJumpPadLauncherHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRJumpPadLauncherHologram, mLaunchAngle );
}

void AKRJumpPadLauncherHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildableWall::StaticClass() );
	AddValidHitClass( AKRBuildableFoundation::StaticClass() );

	if( const AKRBuildableJumppad* const Pad = GetDefaultBuildable<AKRBuildableJumppad>() )
	{
		mLauncherMeshComponent->SetStaticMesh( Pad->GetLauncherMeshComponent()->GetStaticMesh() );
		mLauncherMeshComponent->SetRelativeLocation( Pad->GetLauncherMeshComponent()->GetRelativeLocation() );
		mTrajectoryMeshScale = Pad->GetTrajectoryMeshScale();
	}
	// The arc starts from the launcher mesh, so its location and tilt must be set before the
	// simulation.
	OnRep_LaunchAngle();
	SimulateTrajectory();
}

// --- Placement ---

bool AKRJumpPadLauncherHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// The position is fixed in the angle step, so the snap found earlier is kept rather than
	// cleared.
	if( IsAdjustingAngle() )
	{
		return false;
	}
	ClearSnapTargets();
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( hitResult.GetActor() ) )
	{
		SnapToWallFace( *Wall, hitResult );
	}
	else if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( hitResult.GetActor() ) )
	{
		TrySnapToFoundationFace( *Foundation, hitResult );
	}

	if( mSnappedBuilding )
	{
		SimulateTrajectory();
	}
	return mSnappedBuilding != nullptr;
}

// Moves mScrollRotation itself onto a multiple of the step, so later scrolling continues from the
// rounded value. With step 45, 30 becomes 45 and 20 becomes 0. The step is at least 1 because the
// modulo can't take zero.
float AKRJumpPadLauncherHologram::RoundScrollRotation()
{
	const int32 Step = FMath::Max( GetRotationStep(), 1 );
	const int32 Remainder = mScrollRotation % Step;
	mScrollRotation += Remainder <= Step - Remainder ? -Remainder : Step - Remainder;
	return FMath::UnwindDegrees( static_cast<float>( mScrollRotation ) );
}

void AKRJumpPadLauncherHologram::SnapToWallFace( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	mSnappedBuilding = &wall;
	const float Angle = FMath::GridSnap( RoundScrollRotation(), static_cast<float>( GetRotationStep() ) );
	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	SnapToWall( &wall, hitResult.TraceStart - hitResult.Location, hitResult.Location, EAxis::Z, FVector( 0., 0., 50. ), Angle, Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
}

void AKRJumpPadLauncherHologram::TrySnapToFoundationFace( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( foundation, hitResult );
	// Returning before mSnappedBuilding is set is what tells TrySnapToActor that there was no
	// snap.
	if( Face.Side == EFoundationSide::Invalid || Face.Side == EFoundationSide::FoundationTop
		|| foundation.mDisableAttachmentSnapOn.GetValueForSide( Face.Side ) )
	{
		return;
	}

	mSnappedBuilding = &foundation;
	const float Angle = RoundScrollRotation();
	FVector Location = hitResult.Location;
	FRotator UnusedRotation = FRotator::ZeroRotator;
	// Only the location is used. The rotation is built below, so that the scroll angle turns the
	// pad around the face normal.
	SnapToFoundationSide( &foundation, Face.LocalNormal, EAxis::X, Location, UnusedRotation );

	const FVector Outward = foundation.GetActorQuat().RotateVector( Face.LocalNormal );
	// The reference must not be parallel to the normal, or it gives no X axis. Up suits the sides,
	// but on the bottom face it lies along the normal, so forward takes its place. For an unturned
	// foundation hit on its +X side at angle 0, the pad's Z points along +X and its X points up.
	const FVector Reference = Face.Side == EFoundationSide::FoundationBottom ? foundation.GetActorForwardVector() : foundation.GetActorUpVector();
	SetActorLocationAndRotation( Location, FRotationMatrix::MakeFromZX( Outward, Reference.RotateAngleAxis( Angle, Outward ) ).ToQuat() );
}

void AKRJumpPadLauncherHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( !IsAdjustingAngle() )
	{
		Super::SetHologramLocationAndRotation( hitResult );
	}
	SimulateTrajectory();
}

// --- The angle ---

bool AKRJumpPadLauncherHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	if( IsAdjustingAngle() )
	{
		// The first call only opens the angle step. Releasing the button that opened it must not
		// also finish the placement, so a release returns false here.
		return !isInputFromARelease;
	}
	// Starts scrolling from the current launch angle and puts the yaw aside, since both use
	// mScrollRotation.
	BeginAngleStep( mLaunchAngle );
	SetIsChanged( true );
	mBuildStep = EJumpPadHologramBuildStep::JPHBS_AdjustAngle;
	return false;
}

int32 AKRJumpPadLauncherHologram::GetRotationStep() const
{
	if( IsAdjustingAngle() )
	{
		// At least 1 in this step, so the base ScrollRotate adds it without first aligning the
		// angle: 37 goes to 42 with a step of 5.
		return mSnapToGuideLines ? 1 : 5;
	}
	return Super::GetRotationStep();
}

void AKRJumpPadLauncherHologram::ScrollRotate( int32 delta, int32 step )
{
	Super::ScrollRotate( delta, step );
	if( !IsAdjustingAngle() )
	{
		return;
	}
	// The clamped value is written back so that scrolling the other way works at once. From 88 a
	// step of 5 gives 93, which is held at 90, and the next step down gives 85.
	mScrollRotation = FMath::Clamp( mScrollRotation, 0, MaxLaunchAngle );
	if( mScrollRotation != mLaunchAngle )
	{
		mLaunchAngle = mScrollRotation;
		OnLaunchAngleAdjusted();
		// Changing a replicated value in C++ doesn't run its notify on the machine that changes
		// it, so it is called by hand.
		OnRep_LaunchAngle();
	}
}

void AKRJumpPadLauncherHologram::OnRep_LaunchAngle()
{
	mLauncherMeshComponent->SetRelativeRotation( AKRBuildableJumppad::MakeLauncherRotation( static_cast<float>( mLaunchAngle ) ) );
}

void AKRJumpPadLauncherHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// Keeps the same range as ScrollRotate, for a value that didn't come through scrolling here.
	mLaunchAngle = FMath::Clamp( mLaunchAngle, 0, MaxLaunchAngle );
}

void AKRJumpPadLauncherHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	CastChecked<AKRBuildableJumppad>( inBuildable )->SetLaunchAngle( static_cast<float>( mLaunchAngle ) );
}

// --- The arc ---

void AKRJumpPadLauncherHologram::SimulateTrajectory()
{
	const AKRBuildableJumppad* const Pad = GetDefaultBuildable<AKRBuildableJumppad>();
	if( !Pad )
	{
		return;
	}

	const float Angle = static_cast<float>( mLaunchAngle );
	// The launcher box is placed through the preview mesh's transform, so the start point moves
	// along as the launcher tilts.
	const FVector Start = mLauncherMeshComponent->GetComponentTransform().TransformPosition( Pad->GetLauncherBoxComponent()->GetRelativeLocation() );
	const FVector Velocity = AKRBuildableJumppad::MakeLaunchDirection( GetActorQuat(), Angle ) * Pad->GetLaunchVelocity();
	const FTrajectoryData Trajectory = AKRBuildableJumppad::SimulateTrajectory( GetWorld(), Start, Velocity, Pad->GetTrajectoryGravityMultiplier(), nullptr );
	// The arrows below are laid out along this spline, so it has to be filled first.
	mSplineComponent->SetSplinePoints( Trajectory.Points, ESplineCoordinateSpace::World );
	mSplineComponent->Duration = 1.f;

	const TArray<FSplineMeshParams> Arrows = KRTrajectoryArrows::IsVertical( Angle )
		? KRTrajectoryArrows::LayOutColumn( *mSplineComponent, mNumArrows, mDestinationMeshHeightOffset )
		: KRTrajectoryArrows::LayOutArch( *mSplineComponent, mNumArrows );
	// Must precede the loop, which indexes the components by arrow. The layouts may therefore
	// return no more than mNumArrows entries.
	CreateArrows( Pad->GetTrajectorySplineMesh() );
	const FTransform& ToWorld = GetActorTransform();
	for( int32 Index = 0; Index < Arrows.Num(); ++Index )
	{
		const FSplineMeshParams& Arrow = Arrows[ Index ];
		// The layout is relative to the hologram, but the arrow components are attached to nothing
		// and stay at the world origin. Their local space is thus world space, and points and
		// tangents are converted to it.
		mTrajectorySplineMeshComponents[ Index ]->SetStartAndEnd( ToWorld.TransformPosition( Arrow.StartPos ), ToWorld.TransformVector( Arrow.StartTangent ),
			ToWorld.TransformPosition( Arrow.EndPos ), ToWorld.TransformVector( Arrow.EndTangent ) );
	}

	mDestinationMeshComponent->SetWorldLocationAndRotation(
		Trajectory.LandingLocation + FVector::UpVector * mDestinationMeshHeightOffset, GetActorRotation() + mDestinationMeshRotation );
	mDestinationMeshComponent->SetRelativeScale3D( mTrajectoryMeshScale );
	// New arrows still wear the mesh's own material, and SetPlacementMaterialState applies one
	// only when the state changes.
	SetMaterialState( mPlacementMaterialState );
}

void AKRJumpPadLauncherHologram::CreateArrows( UStaticMesh* mesh )
{
	// Adds only what is lacking, so after the first call the arrows are reused and keep the mesh
	// they were given.
	while( mTrajectorySplineMeshComponents.Num() < mNumArrows )
	{
		USplineMeshComponent* const Arrow = NewObject<USplineMeshComponent>( this );
		Arrow->SetMobility( EComponentMobility::Movable );
		Arrow->SetCollisionEnabled( ECollisionEnabled::NoCollision );
		Arrow->ComponentTags.Add( HOLOGRAM_MESH_TAG );
		Arrow->SetStaticMesh( mesh );
		Arrow->RegisterComponent();
		mTrajectorySplineMeshComponents.Add( Arrow );
	}
}
