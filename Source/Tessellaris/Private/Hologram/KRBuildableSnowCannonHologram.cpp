/*
 * Places the building in two steps: the hologram first follows the aim, then stands still while
 * scrolling tilts its head. DoMultiStepPlacement moves from one to the other, after which
 * mScrollRotation holds the head's angle. ConfigureActor hands that angle to the finished
 * building.
 */
#include "Hologram/KRBuildableSnowCannonHologram.h"

#include "Buildables/KRBuildableSnowCannon.h"
#include "Components/StaticMeshComponent.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSnowCannonHologram )

AKRBuildableSnowCannonHologram::AKRBuildableSnowCannonHologram()
{
	mCannonHeadMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "Cannon Head Mesh Component" ) );
	mCannonHeadMeshComponent->SetupAttachment( RootComponent );
	mCannonHeadMeshComponent->SetCollisionProfileName( TEXT( "Hologram" ) );
	mCannonHeadMeshComponent->SetCastShadow( false );
	mCannonHeadMeshComponent->ComponentTags.Add( HOLOGRAM_MESH_TAG );
}

void AKRBuildableSnowCannonHologram::BeginPlay()
{
	// The head's mesh and transform are taken from the building's defaults before the parent's
	// BeginPlay runs, so the parent already finds the component filled in.
	if( const AKRBuildableSnowCannon* const Defaults = GetDefaultBuildable<AKRBuildableSnowCannon>() )
	{
		mAngleLimit = Defaults->GetAngleLimit();
		mAngleOffset = static_cast<float>( Defaults->GetAngleOffset() );
		mCannonHeadMeshComponent->SetStaticMesh( Defaults->GetHeadMeshComponent()->GetStaticMesh() );
		mCannonHeadMeshComponent->SetRelativeTransform( Defaults->GetHeadMeshComponent()->GetRelativeTransform() );
	}
	Super::BeginPlay();
}

void AKRBuildableSnowCannonHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( !IsAdjustingAngle() )
	{
		Super::SetHologramLocationAndRotation( hitResult );
	}
}

bool AKRBuildableSnowCannonHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	if( IsAdjustingAngle() )
	{
		return Super::DoMultiStepPlacement( isInputFromARelease );
	}
	// The head's pitch contains the offset, so it is taken off to get the bare angle: a pitch of
	// 30 with an offset of 10 starts the step at 20. Fractions are cut towards zero.
	BeginAngleStep( FMath::TruncToInt32( mCannonHeadMeshComponent->GetRelativeRotation().Pitch - mAngleOffset ) );
	SetIsChanged( true );
	mBuildStep = ESnowCannonHologramBuildStep::AdjustAngle;
	return false;
}

void AKRBuildableSnowCannonHologram::ScrollRotate( int32 delta, int32 step )
{
	const int32 OldAngle = mScrollRotation;
	Super::ScrollRotate( delta, step );
	if( !IsAdjustingAngle() )
	{
		return;
	}
	// With limits of -10 and 45, a scrolled value of 48 becomes 45. Scrolling on at a limit then
	// leaves the value equal to OldAngle, so nothing is announced or turned.
	mScrollRotation = FMath::Max( FMath::Min( mScrollRotation, mAngleLimit.Max ), mAngleLimit.Min );
	if( mScrollRotation != OldAngle )
	{
		OnCannonAngleAdjusted();
		mCannonHeadMeshComponent->SetRelativeRotation( FRotator( mScrollRotation + mAngleOffset, 0.0, 0.0 ) );
	}
}

int32 AKRBuildableSnowCannonHologram::GetRotationStep() const
{
	if( !IsAdjustingAngle() )
	{
		return Super::GetRotationStep();
	}
	return mSnapToGuideLines ? 1 : 5;
}

void AKRBuildableSnowCannonHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	if( AKRBuildableSnowCannon* const Cannon = Cast<AKRBuildableSnowCannon>( inBuildable ) )
	{
		// The angle is passed without mAngleOffset, which is only added for the hologram's own
		// mesh.
		Cannon->SetCannonAngle( mScrollRotation );
	}
}
