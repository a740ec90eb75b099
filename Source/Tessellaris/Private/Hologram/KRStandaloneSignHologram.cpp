/*
 * Places a sign on a pole, against another sign, or on a wall or other target of the base class.
 * The pole is a child hologram that finds its own place first, and the sign then follows to its
 * top. Whether the pole is enabled is the state that the other steps depend on: snapping and free
 * placement switch it, and validation of hits, nudging and the height step ask for it. If no pole
 * was spawned, the sign falls back to the placement of the base class.
 */
#include "Hologram/KRStandaloneSignHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableSignBase.h"
#include "Buildables/KRBuildableSignSupport.h"
#include "Buildables/KRBuildableWall.h"
#include "Components/StaticMeshComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRSignPoleHologram.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStandaloneSignHologram )

namespace
{
	constexpr const TCHAR* SignPoleChildName = TEXT( "SignPole" );
	/** The grid along the edge of a sign on which the next one is placed. */
	constexpr float SignEdgeGrid = 25.f;
}

AKRStandaloneSignHologram::AKRStandaloneSignHologram()
{
	mUseGradualFoundationRotations = true;
	mAttachmentPointSnapDistanceThreshold = 10000.f;
	mBeamSnappingMode = EBeamSnappingMode::BSM_AllSides;
	mPillarSnappingMode = EPillarSnappingMode::PSM_AllSides;
	mWallSnapOffset = FVector( 50., 0., 0. );
}

void AKRStandaloneSignHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRStandaloneSignHologram, mChildSignPoleHologram );
}

void AKRStandaloneSignHologram::BeginPlay()
{
	Super::BeginPlay();
	mUseBuildClearanceOverlapSnapp = false;
	if( AKRBuildableSignBase* const Defaults = GetDefaultBuildable<AKRBuildableSignBase>() )
	{
		mSignWorldDimensions = IKRSignInterface::Execute_GetWorldDimensions( Defaults );
		mPoleOffset = Defaults->mPoleOffset;
		mPoleScale = Defaults->mPoleScale;
		mSignToSignOffset = Defaults->mSignToSignOffset;
	}

	AddValidHitClass( AKRBuildableWall::StaticClass() );
	AddValidHitClass( AKRBuildableFoundation::StaticClass() );
	AddValidHitClass( AKRBuildableSignBase::StaticClass() );

	// The scale has to be read from the defaults before this. Z stays at 1, so the scale changes
	// the thickness of the pole and not its height.
	if( IsValid( mChildSignPoleHologram ) )
	{
		for( UStaticMeshComponent* const Mesh : TInlineComponentArray<UStaticMeshComponent*>( mChildSignPoleHologram ) )
		{
			Mesh->SetRelativeScale3D( FVector( mPoleScale.X, mPoleScale.Y, 1. ) );
		}
	}
}

// --- The pole ---

void AKRStandaloneSignHologram::SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	Super::SpawnChildren( hologramOwner, spawnLocation, hologramInstigator );
	mChildSignPoleHologram = Cast<AKRSignPoleHologram>(
		SpawnChildHologramFromRecipe( this, SignPoleChildName, mDefaultSignSupportRecipe, hologramOwner, spawnLocation ) );
	if( mChildSignPoleHologram )
	{
		// The pole starts out disabled, and a placement that needs it turns it on.
		mChildSignPoleHologram->SetDisabled( true );
		mChildSignPoleHologram->ResetBuildSteps();
	}
}

TSubclassOf<AKRHologram> AKRStandaloneSignHologram::GetAllowedChildClass( FName childName ) const
{
	return childName == SignPoleChildName && mDefaultSignSupportRecipe ? AKRSignPoleHologram::StaticClass() : nullptr;
}

bool AKRStandaloneSignHologram::IsPoleActive() const { return IsValid( mChildSignPoleHologram ) && !mChildSignPoleHologram->IsDisabled(); }

void AKRStandaloneSignHologram::SetPoleDisabled( bool disabled )
{
	// Passes on changes alone, so repeated calls during placement don't disable or enable the pole
	// again.
	if( mChildSignPoleHologram && mChildSignPoleHologram->IsDisabled() != disabled )
	{
		mChildSignPoleHologram->SetDisabled( disabled );
	}
}

// Needs a pole hologram, so callers check for one first. The direction factor applies to the
// offset and to the rise: with a mesh height of 300, a factor of 1 puts the sign 300 above the
// pole's origin and a factor of -1 puts it 300 below. Taking over just the yaw keeps the sign
// upright.
void AKRStandaloneSignHologram::PlaceOnPole()
{
	const FTransform& Pole = mChildSignPoleHologram->GetActorTransform();
	const FVector Offset = Pole.TransformVector( mPoleOffset ) * mChildSignPoleHologram->GetDirectionFactor();
	const FVector Rise = FVector::UpVector * ( mChildSignPoleHologram->GetActiveMeshHeight() * mChildSignPoleHologram->GetDirectionFactor() );
	SetActorLocationAndRotation( Pole.GetLocation() + Offset + Rise, FRotator( 0., Pole.Rotator().Yaw, 0. ) );
}

// --- Placement ---

bool AKRStandaloneSignHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	// An active pole may accept surfaces that the sign itself doesn't.
	return Super::IsValidHitResult( hitResult ) || ( IsPoleActive() && mChildSignPoleHologram->IsValidHitResult( hitResult ) );
}

void AKRStandaloneSignHologram::OnInvalidHitResult()
{
	mSnappedBuilding = nullptr;
	if( mChildSignPoleHologram )
	{
		mChildSignPoleHologram->OnInvalidHitResult();
	}
}

void AKRStandaloneSignHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	Super::PreHologramPlacement( hitResult );
	if( mChildSignPoleHologram )
	{
		mChildSignPoleHologram->SetSnapToGuideLines( mSnapToGuideLines );
		mChildSignPoleHologram->SetUseAutomaticClearanceSnapping( mUseAutomaticClearanceSnapping );
	}
}

bool AKRStandaloneSignHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// While the height is being set, this returns before ClearSnapTargets, so the sign keeps the
	// targets it has.
	if( mIsAdjustingPoleHeight )
	{
		return false;
	}
	ClearSnapTargets();

	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( hitResult.GetActor() );
		Foundation && TryStandOnFoundation( *Foundation, hitResult ) )
	{
		return true;
	}
	// From here on the sign hangs directly on its target. The foundation has to be tried first,
	// because that is the case in which the pole is needed.
	SetPoleDisabled( true );
	if( AKRBuildableSignBase* const Sign = Cast<AKRBuildableSignBase>( hitResult.GetActor() ) )
	{
		SnapToSign( *Sign, hitResult.Location );
		return true;
	}

	Super::TrySnapToActor( hitResult );
	if( !mSnappedBuilding )
	{
		mPreviousSnappedAttachmentPoint = nullptr;
	}
	// The answer comes from the snapped building and not from the result of the base class, so it
	// agrees with the state that later steps read.
	return mSnappedBuilding != nullptr;
}

bool AKRStandaloneSignHologram::TryStandOnFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	const EFoundationSide Side = FHologramHelpers::FindHitSide( foundation, hitResult ).Side;
	const bool IsLevel = Side == EFoundationSide::FoundationTop || Side == EFoundationSide::FoundationBottom;
	// A sign that can attach to foundation sides stands on the top or bottom alone, and not while
	// guide lines are in use. Otherwise any side will do that the foundation doesn't exclude. A
	// refusal leaves the hit to the other ways of snapping.
	if( foundation.mDisableAttachmentSnapOn.GetValueForSide( Side ) || ( mCanSnapToFoundationSide && ( !IsLevel || mSnapToGuideLines ) ) )
	{
		return false;
	}
	if( mChildSignPoleHologram && !mChildSignPoleHologram->TrySnapToActor( hitResult ) )
	{
		return false;
	}

	mSnappedBuilding = &foundation;
	if( mChildSignPoleHologram )
	{
		// The pole has already been placed by its own TrySnapToActor, so the sign can take its
		// position from it.
		SetPoleDisabled( false );
		PlaceOnPole();
	}
	else
	{
		FVector Location = hitResult.Location;
		FRotator Rotation = FRotator::ZeroRotator;
		SnapToFloor( &foundation, Location, Rotation );
		SetActorLocationAndRotation( Location, Rotation );
	}
	return true;
}

void AKRStandaloneSignHologram::SnapToSign( AKRBuildableSignBase& other, const FVector& aim )
{
	const FVector2D Half = IKRSignInterface::Execute_GetWorldDimensions( &other ) * 0.5;
	// The distance between the two centres at which the edges touch. Signs 100 and 60 high give
	// 80.
	const FVector2D Reach = Half + mSignWorldDimensions * 0.5;
	const FVector Local = other.GetActorTransform().InverseTransformPositionNoScale( aim );
	// Distances are taken in the other sign's own space, with X across, Z up and Y as depth. Depth
	// counts too, so an aim in front of the sign is further from each edge.
	const auto DistanceToEdge = [ &Local ]( double across ) { return static_cast<float>( FVector2D( across, Local.Y ).Size() ); };
	const float ToTop = DistanceToEdge( Local.Z - Half.Y );
	const float ToBottom = DistanceToEdge( Local.Z + Half.Y );
	const float ToRight = DistanceToEdge( Local.X - Half.X );
	const float ToLeft = DistanceToEdge( Local.X + Half.X );

	FVector Offset( 0., other.mSignToSignOffset - mSignToSignOffset, 0. );
	if( FMath::Min( ToTop, ToBottom ) <= FMath::Min( ToRight, ToLeft ) )
	{
		// Slides along the edge in steps counted from the right end. On a sign 200 wide, an aim at
		// X = 30 on its surface is 70 from the right edge, which snaps to 75 and gives an offset
		// of 25. A tie between the edges goes to top or bottom.
		Offset.X = Half.X - FMath::GridSnap( ToRight, SignEdgeGrid );
		Offset.Z = ToTop <= ToBottom ? Reach.Y : -Reach.Y;
	}
	else
	{
		Offset.X = ToRight <= ToLeft ? Reach.X : -Reach.X;
		Offset.Z = Half.Y - FMath::GridSnap( ToTop, SignEdgeGrid );
	}
	SetActorLocationAndRotation( other.GetActorTransform().TransformPosition( Offset ), other.GetActorQuat() );
	mSnappedBuilding = &other;
}

void AKRStandaloneSignHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( mChildSignPoleHologram )
	{
		// Free placement moves the pole alone. The sign catches up in PostHologramPlacement, which
		// checks that the pole is active.
		SetPoleDisabled( false );
		mChildSignPoleHologram->SetHologramLocationAndRotation( hitResult );
	}
	else
	{
		Super::SetHologramLocationAndRotation( hitResult );
	}
}

void AKRStandaloneSignHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	// The sign moves first, because the base class asks which blueprint designer it stands in.
	if( IsPoleActive() )
	{
		PlaceOnPole();
	}
	Super::PostHologramPlacement( hitResult );
}

bool AKRStandaloneSignHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	// The order matters, because the pole is asked just when it is active and the height step
	// hasn't begun. The first refusal by the pole starts that step, and the next call then returns
	// true.
	if( mIsAdjustingPoleHeight || !IsPoleActive() || mChildSignPoleHologram->DoMultiStepPlacement( isInputFromARelease ) )
	{
		return true;
	}
	mIsAdjustingPoleHeight = true;
	return false;
}

void AKRStandaloneSignHologram::Scroll( int32 delta )
{
	if( mChildSignPoleHologram )
	{
		mChildSignPoleHologram->Scroll( delta );
	}
	Super::Scroll( delta );
}

// Nudging goes to the pole because the sign would be put back on it by PlaceOnPole.
AKRHologram* AKRStandaloneSignHologram::GetNudgeHologramTarget() { return IsPoleActive() ? mChildSignPoleHologram.Get() : Super::GetNudgeHologramTarget(); }

// --- Validation and construction ---

void AKRStandaloneSignHologram::CheckValidFloor()
{
	// With a pole it isn't the sign that stands on the floor, so the check of the base class is
	// left out.
	if( !mChildSignPoleHologram )
	{
		Super::CheckValidFloor();
	}
}

AActor* AKRStandaloneSignHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AActor* const Built = Super::Construct( out_children, constructionID );
	AKRBuildableSignBase* const Sign = Cast<AKRBuildableSignBase>( Built );
	for( AActor* const Child : out_children )
	{
		if( AKRBuildableSignSupport* const Pole = Sign ? Cast<AKRBuildableSignSupport>( Child ) : nullptr )
		{
			// The actor's scale goes back to one, and the thickness is set through SetPoleScale
			// instead, so the two don't multiply. If the built actor isn't a sign, the loop
			// changes nothing.
			Pole->SetActorScale3D( FVector::OneVector );
			Sign->mSignPoles.Add( Pole );
			Pole->SetPoleScale( mPoleScale );
		}
	}
	return Built;
}
