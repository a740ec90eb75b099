/*
 * Places a floodlight in two steps, first its position and then the tilt of its fixture. The first
 * build input freezes the position and switches scrolling over to mFixtureAngle, and the second
 * one finishes. The angle is replicated, shown on the preview by OnRep_FixtureAngle and handed to
 * the finished building by ConfigureActor. Wall-mounted lights have their own snapping to walls
 * and the sides of foundations, while others use the base's.
 */
#include "Hologram/KRFloodlightHologram.h"

#include "Buildables/KRBuildableFloodlight.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableWall.h"
#include "Components/SceneComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFloodlightHologram )

// In degrees, and inclusive. Scrolling and the construct message share this limit.
static constexpr int32 MaxFloodlightTilt = 60;

void AKRFloodlightHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRFloodlightHologram, mFixtureAngle );
}

void AKRFloodlightHologram::BeginPlay()
{
	Super::BeginPlay();
	if( IsWallMounted() )
	{
		AddValidHitClass( AKRBuildableWall::StaticClass() );
		mUseBuildClearanceOverlapSnapp = false;
	}
	// The other players have received the builder's angle already.
	if( const AKRBuildableFloodlight* const Defaults = HasAuthority() ? GetDefaultBuildable<AKRBuildableFloodlight>() : nullptr )
	{
		mFixtureAngle = Defaults->GetFixtureAngle();
	}

	mLightFixtureComponent = FindObjectFast<USceneComponent>( this, AKRBuildableFloodlight::FIXTURE_COMPONENT_NAME );
	// A replicated angle can arrive before the component has been looked up and is then not shown,
	// so it is applied once more here.
	OnRep_FixtureAngle();
}

void AKRFloodlightHologram::OnRep_FixtureAngle()
{
	if( mLightFixtureComponent )
	{
		mLightFixtureComponent->SetRelativeRotation( FRotator( mFixtureAngle, 0.0, 0.0 ) );
	}
}

bool AKRFloodlightHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// Reports a snap without touching the targets, so the one found in the first step still counts
	// while the player tilts the light.
	if( IsAdjustingAngle() )
	{
		return true;
	}
	if( !IsWallMounted() )
	{
		return Super::TrySnapToActor( hitResult );
	}

	ClearSnapTargets();
	FVector Location = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( hitResult.GetActor() ) )
	{
		SnapToWall( Wall, hitResult.TraceStart - hitResult.Location, hitResult.Location, EAxis::X, FVector::ZeroVector, 0.f, Location, Rotation );
		mSnappedBuilding = Wall;
	}
	else if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( hitResult.GetActor() ) )
	{
		const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( *Foundation, hitResult );
		if( Face.Side == EFoundationSide::FoundationTop || Face.Side == EFoundationSide::FoundationBottom
			|| Foundation->mDisableAttachmentSnapOn.GetValueForSide( Face.Side ) )
		{
			// Placed freely, the light would stand on the foundation and count as snapped.
			return true;
		}
		SnapToFoundationSide( Foundation, Face.LocalNormal, EAxis::X, Location, Rotation );
		mSnappedBuilding = Foundation;
	}
	else
	{
		return false;
	}
	SetActorLocationAndRotation( Location, Rotation );
	return true;
}

void AKRFloodlightHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( !IsAdjustingAngle() )
	{
		Super::SetHologramLocationAndRotation( hitResult );
	}
}

bool AKRFloodlightHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	if( IsAdjustingAngle() )
	{
		return true;
	}
	// Must get the angle before the build step changes, as scrolling from then on writes to
	// mFixtureAngle.
	BeginAngleStep( mFixtureAngle );
	SetIsChanged( true );
	mBuildStep = EFloodlightHologramBuildStep::FHBS_AdjustAngle;
	return false;
}

void AKRFloodlightHologram::ScrollRotate( int32 delta, int32 step )
{
	Super::ScrollRotate( delta, step );
	if( !IsAdjustingAngle() )
	{
		return;
	}
	// Clamps the scroll value itself, not just the angle. Otherwise a scroll to 75 would need 15
	// degrees back before the light moved again.
	mScrollRotation = FMath::Clamp( mScrollRotation, 0, MaxFloodlightTilt );
	if( mScrollRotation != mFixtureAngle )
	{
		mFixtureAngle = mScrollRotation;
		// A change made in C++ does not trigger the notification on the machine that makes it, so
		// the preview is updated by hand.
		OnRep_FixtureAngle();
	}
}

int32 AKRFloodlightHologram::GetRotationStep() const
{
	if( !IsAdjustingAngle() )
	{
		return Super::GetRotationStep();
	}
	return mSnapToGuideLines ? 1 : 5;
}

ENudgeFailReason AKRFloodlightHologram::NudgeHologram( const FVector& nudgeInput, const FHitResult& hitResult )
{
	return IsValid( mSnappedWall ) ? NudgeOnSnappedWall( nudgeInput, hitResult ) : Super::NudgeHologram( nudgeInput, hitResult );
}

void AKRFloodlightHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	// A wall-mounted light has no snapped building after a hit on a foundation's top, bottom or
	// disabled side, although TrySnapToActor returns true there.
	if( IsWallMounted() && !IsValid( mSnappedBuilding ) )
	{
		AddConstructDisqualifier( UKRCDMustSnapWall::StaticClass() );
	}
}

void AKRFloodlightHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// The angle in a message need not have passed through ScrollRotate, so its range is enforced
	// again.
	mFixtureAngle = FMath::Clamp( mFixtureAngle, 0, MaxFloodlightTilt );
}

void AKRFloodlightHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	CastChecked<AKRBuildableFloodlight>( inBuildable )->SetFixtureAngle( mFixtureAngle );
}
