/*
 * Places a pipe support in one or two steps: first its foot, then the length of the pole or the
 * tilt of its top. In zoop mode the length also decides how many further supports are stacked. The
 * aimed length is kept in mSupportLength, while mSupportMesh is the pole mesh chosen for it, whose
 * height is what is shown, checked for clearance and built. Changes of length go through
 * SetSupportLength, which keeps the mesh, the clearance box and the stacked copies in line with
 * each other. Alternatively the foot is computed backwards from a pipe connection that the top has
 * to meet.
 */
#include "Hologram/KRPipelineSupportHologram.h"

#include "Buildables/KRBuildablePipelineSupport.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Hologram/KRPipeSnapping.h"
#include "Hologram/KRPipelineHologram.h"
#include "Hologram/KRPoleStack.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipelineSupportHologram )

namespace PipeSupport
{
	/** The top tilts in steps of this many degrees. */
	constexpr float TiltStep = 22.5f;

	// Leaves four steps of 22.5 degrees to each side of level.
	static float ClampTilt( float degrees ) { return FMath::Clamp( degrees, -90.f, 90.f ); }

	// Takes the first component of the type with the tag. A missing one is logged and gives null,
	// so callers have to test the result.
	template<class T> T* FindTaggedComponent( const AActor& hologram, FName tag )
	{
		const TArray<UActorComponent*> Tagged = hologram.GetComponentsByTag( T::StaticClass(), tag );
		UE_CLOG( Tagged.IsEmpty(), LogHologram, Warning, TEXT( "%s::BeginPlay, no component tagged '%s' found." ), *hologram.GetName(), *tag.ToString() );
		return Tagged.IsEmpty() ? nullptr : CastChecked<T>( Tagged[ 0 ] );
	}
}

AKRPipelineSupportHologram::AKRPipelineSupportHologram()
{
	mInstancedMeshComponent = CreateDefaultSubobject<UInstancedStaticMeshComponent>( TEXT( "Instanced Mesh Component" ) );
	mInstancedMeshComponent->SetCollisionProfileName( KRCollisionProfile::Hologram );
	mInstancedMeshComponent->ComponentTags.Add( HOLOGRAM_MESH_TAG );
	mInstancedMeshComponent->SetupAttachment( RootComponent );

	mUseGradualFoundationRotations = true;
	mAllowEdgePlacementInDesignerEvenOnIntersect = true;
	mCreateClearanceSnapMeshVisualization = false;
}

void AKRPipelineSupportHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The length and the tilt are registered, but not the chosen mesh, which can be found again
	// from the length.
	DOREPLIFETIME( AKRPipelineSupportHologram, mSupportLength );
	DOREPLIFETIME( AKRPipelineSupportHologram, mVerticalAngle );
}

// --- Set-up ---

void AKRPipelineSupportHologram::BeginPlay()
{
	mTiltsOnlyWhileSnapping = KRPipeSnapping::WantsTiltOnlyWhileSnapping();
	Super::BeginPlay();
	// Has to come before the first mesh is shown, because showing it moves and fills the
	// components found here.
	FindSupportComponents();

	mSupportMesh = UKRPoleDescriptor::FindBestHeightMesh( GetPoleDescriptor(), 0.f );
	ShowSupportMesh();

	// This and the stacking values below must be known before the steps are reset, because
	// SetSupportLength uses them to choose a mesh and to count copies.
	mHasMultipleHeightMeshes = UKRPoleDescriptor::NumHeightMeshes( GetPoleDescriptor() ) >= 2;
	if( const AKRBuildablePipelineSupport* const Defaults = GetDefaultBuildable<AKRBuildablePipelineSupport>() )
	{
		mSupportCanStack = Defaults->CanStack();
		mSupportStackHeight = Defaults->GetStackHeight();
	}

	// A client that begins to watch in the middle of a placement has just received the length and the tilt, and would not get them again.
	if( HasAuthority() )
	{
		ResetBuildSteps();
	}
	else
	{
		OnRep_SupportLength();
	}
	// SnapToConnection uses the snap connection without testing it, so a support without one
	// counts as an error in its set-up.
	checkf( mSnapConnection, TEXT( "The support %s has no snap-only pipe connection." ), *mBuildClass->GetName() );
}

void AKRPipelineSupportHologram::OnRep_Owner()
{
	Super::OnRep_Owner();
	ShowStackedCopies();
}

void AKRPipelineSupportHologram::FindSupportComponents()
{
	mSnapConnection = KRPipeSnapping::FindSnapPoint( *this );
	mSupportMeshComponent = PipeSupport::FindTaggedComponent<UStaticMeshComponent>( *this, UKRPoleDescriptor::mPoleMeshComponentTag );
	mSupportLengthComponent = PipeSupport::FindTaggedComponent<USceneComponent>( *this, UKRPoleDescriptor::mPoleHeightComponentTag );
	if( mSupportLengthComponent )
	{
		// Remembered once, so that later updates add the mesh height to the original place and not
		// to the previous result. With a base of 20, a mesh of 400 gives 420 and a later one of
		// 200 gives 220.
		mSupportLengthComponentBaseHeight = static_cast<float>( mSupportLengthComponent->GetRelativeLocation().Z );
	}
}

void AKRPipelineSupportHologram::ReplaceHologram( AKRHologram* hologram, bool snapTransform )
{
	Super::ReplaceHologram( hologram, snapTransform );

	const AKRPipelineSupportHologram* const Other = Cast<AKRPipelineSupportHologram>( hologram );
	// The progress is taken over only if both supports offer the same adjustments. Otherwise this
	// one could land in a second step that has nothing to adjust.
	if( Other && Other->mHasMultipleHeightMeshes == mHasMultipleHeightMeshes && Other->mCanAdjustVerticalAngle == mCanAdjustVerticalAngle )
	{
		mIsInSecondBuildStep = Other->mIsInSecondBuildStep;
		mVerticalAngle = Other->mVerticalAngle;
		SetSupportLength( Other->mSupportLength );
		// SetSupportLength moves the top only when there are several meshes to choose from, so the
		// copied tilt has to be applied here.
		UpdateSupportLengthRelativeLoc();
	}
}

void AKRPipelineSupportHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	Super::GetSupportedBuildModes_Implementation( out_buildModes );
	if( mBuildModeZoop )
	{
		out_buildModes.AddUnique( mBuildModeZoop );
	}
}

void AKRPipelineSupportHologram::OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode )
{
	Super::OnBuildModeChanged( buildMode );
	// Whether there is a second step can depend on the build mode, so a new mode starts again from
	// the first.
	ResetBuildSteps();
}

// --- Length and tilt ---

void AKRPipelineSupportHologram::ResetBuildSteps()
{
	ResetVerticalRotation();
	SetSupportLength( 0.f );
	mIsInSecondBuildStep = false;
}

void AKRPipelineSupportHologram::SetSupportLength( float length )
{
	// The length is stored even when there is just one mesh, because the number of stacked copies
	// is derived from it.
	mSupportLength = length;
	if( mHasMultipleHeightMeshes )
	{
		mSupportMesh = UKRPoleDescriptor::FindBestHeightMesh( GetPoleDescriptor(), length );
		UpdateSupportMesh();
	}
	ShowStackedCopies();
}

void AKRPipelineSupportHologram::UpdateSupportMesh()
{
	// If no mesh was found for the length, the pole shown last and its clearance box stay as they
	// are.
	if( mSupportMesh.Mesh )
	{
		ShowSupportMesh();
		const FVector& Extent = mClearanceExtent;
		// The box starts at the foot and leaves room for the top above the pole. An extent of 50,
		// 50, 75 and a mesh height of 400 give a box 100 wide and 550 high.
		mOwnClearanceData.ClearanceBox = FBox( FVector( -Extent.X, -Extent.Y, 0.0 ), FVector( Extent.X, Extent.Y, mSupportMesh.Height + 2.0 * Extent.Z ) );
	}
}

void AKRPipelineSupportHologram::ShowSupportMesh()
{
	UpdateSupportLengthRelativeLoc();
	if( mSupportMeshComponent )
	{
		mSupportMeshComponent->SetStaticMesh( mSupportMesh.Mesh );
	}
	mInstancedMeshComponent->SetStaticMesh( mSupportMesh.Mesh );
}

void AKRPipelineSupportHologram::UpdateSupportLengthRelativeLoc()
{
	if( mSupportLengthComponent )
	{
		// Keeps X and Y and replaces the height. The tilt is the pitch, and yaw and roll are set
		// to zero.
		FVector Location = mSupportLengthComponent->GetRelativeLocation();
		Location.Z = mSupportMesh.Height + mSupportLengthComponentBaseHeight;
		mSupportLengthComponent->SetRelativeLocationAndRotation( Location, FRotator( mVerticalAngle, 0.0, 0.0 ) );
	}
}

int32 AKRPipelineSupportHologram::GetNumStackedCopies() const
{
	// Zero outside zoop mode or for supports that cannot stack, so the loops over the copies then
	// do nothing.
	return mSupportCanStack && IsCurrentBuildMode( mBuildModeZoop ) ? KRPoleStack::CountCopies( mSupportLength, mSupportStackHeight, mMaxZoopAmount ) : 0;
}

void AKRPipelineSupportHologram::ShowStackedCopies()
{
	const FTransform MeshTransform = mSupportMeshComponent ? mSupportMeshComponent->GetRelativeTransform() : FTransform::Identity;
	KRPoleStack::ShowCopies( *mInstancedMeshComponent, MeshTransform, GetNumStackedCopies(), mSupportStackHeight );
}

float AKRPipelineSupportHologram::GetTiltForAim( float sidewaysOffset ) const
{
	constexpr float DegreesPerOffset = 1.8f;
	// Rounds to the nearest step, with one step for every 12.5 units of offset. An offset of 30
	// gives 2.4 steps, thus 2, which is 45 degrees.
	const auto ToSteps = []( float offset ) { return FMath::FloorToFloat( offset * DegreesPerOffset / PipeSupport::TiltStep + 0.5f ); };

	// A player who tilts without holding anything needs some room in which the top stays level.
	constexpr float DeadZone = 30.f;
	float Steps = 0.f;
	if( mTiltsOnlyWhileSnapping )
	{
		Steps = ToSteps( sidewaysOffset );
	}
	else if( FMath::Abs( sidewaysOffset ) > DeadZone )
	{
		const float Side = FMath::Sign( sidewaysOffset );
		// Adding Side makes the first step start right at the edge of the dead zone. An offset of
		// 31 rounds to 0 and becomes 1 step, and 45 rounds to 1 and becomes 2.
		Steps = ToSteps( sidewaysOffset - Side * DeadZone ) + Side;
	}
	return PipeSupport::ClampTilt( Steps * PipeSupport::TiltStep );
}

void AKRPipelineSupportHologram::Scroll( int32 delta )
{
	// This is the opposite of the condition in SetHologramLocationAndRotation. While the aim sets
	// the length, scrolling tilts the top, and while the aim sets the tilt, scrolling is left to
	// the base class.
	if( mIsInSecondBuildStep && mCanAdjustVerticalAngle && mTiltsOnlyWhileSnapping != mSnapToGuideLines )
	{
		// Cutting off the fraction brings a tilt between two steps back onto the grid. From 30
		// degrees, one step up gives 45 and one step down gives 0.
		const float Steps = FMath::TruncToFloat( mVerticalAngle / PipeSupport::TiltStep ) + static_cast<float>( delta );
		mVerticalAngle = PipeSupport::ClampTilt( Steps * PipeSupport::TiltStep );
		UpdateSupportLengthRelativeLoc();
	}
	else
	{
		Super::Scroll( delta );
	}
}

void AKRPipelineSupportHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// Enforces the range only. A tilt between the steps is kept, as SnapToConnection can set one.
	mVerticalAngle = PipeSupport::ClampTilt( mVerticalAngle );
}

// --- Placement ---

bool AKRPipelineSupportHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	// The foot is fixed by now and the hit serves only to measure length or tilt, so whatever is
	// hit will do.
	if( mIsInSecondBuildStep )
	{
		return true;
	}
	if( const AKRBuildablePoleBase* const Pole = Cast<AKRBuildablePoleBase>( hitResult.GetActor() ); IsValid( Pole ) )
	{
		// Both the support being placed and the pole below it have to allow stacking.
		return mSupportCanStack && Pole->CanStack();
	}
	return Super::IsValidHitResult( hitResult ) && !KRPoleStack::IsSteepFoundationFace( hitResult.GetActor(), hitResult );
}

bool AKRPipelineSupportHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// Limited to the first step, since snapping to a pole in the second would move the foot.
	AKRBuildablePoleBase* const Pole = mSupportCanStack && !mIsInSecondBuildStep ? KRPoleStack::PlaceOnHitPole( *this, hitResult ) : nullptr;
	if( Pole )
	{
		mSnappedBuilding = Pole;
	}
	return Pole != nullptr;
}

void AKRPipelineSupportHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( !mIsInSecondBuildStep )
	{
		if( KRPoleStack::IsSteepFoundationFace( mSnappedBuilding, hitResult ) )
		{
			// The hologram still follows the aim onto such a face, but it cannot be built there.
			AddConstructDisqualifier( UKRCDInvalidFloor::StaticClass() );
		}
		Super::SetHologramLocationAndRotation( hitResult );
		UpdateSupportLengthRelativeLoc();
		return;
	}

	float SidewaysOffset = 0.f;
	const float Height = FHologramHelpers::CalcPoleHeightAndHorisontalOffset( SidewaysOffset, hitResult, GetActorLocation() );
	// Either the tilt or the length follows the aim, so the length stays put while the top is
	// being tilted.
	if( mCanAdjustVerticalAngle && mTiltsOnlyWhileSnapping == mSnapToGuideLines )
	{
		mVerticalAngle = GetTiltForAim( SidewaysOffset );
		UpdateSupportMesh();
	}
	else
	{
		SetSupportLength( Height );
	}
}

void AKRPipelineSupportHologram::SnapToConnection( UKRPipeConnectionComponentBase* connection, AKRPipelineHologram* pipeline )
{
	// The tilt must be applied before the foot is computed, because the transform of the length
	// component enters into that below.
	mVerticalAngle = static_cast<float>( connection->GetComponentRotation().Pitch );
	UpdateSupportLengthRelativeLoc();

	FTransform SnapPoint = mSnapConnection->GetRelativeTransform();
	if( mSupportLengthComponent && mSupportLengthComponent != mSnapConnection )
	{
		// Brings the snap point from the length component's space into the support's own. This is
		// not needed when the connection is itself the length component.
		SnapPoint = SnapPoint * mSupportLengthComponent->GetRelativeTransform();
	}
	// Solves for the place at which the snap point meets the connection. Without rotation, a snap
	// point 420 above the foot and a connection at 1000 put the foot at 580.
	SetActorTransform( SnapPoint.Inverse() * connection->GetComponentTransform() );
	mSnappedBuilding = pipeline ? pipeline->GetSnappedBuilding() : nullptr;
}

bool AKRPipelineSupportHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	mIsChanged = true;
	// Returning true finishes the placement. The first call asks for a second step only if there
	// is a length, a tilt or a number of copies left to set.
	if( mIsInSecondBuildStep || ( !mHasMultipleHeightMeshes && !mCanAdjustVerticalAngle && !IsCurrentBuildMode( mBuildModeZoop ) ) )
	{
		return true;
	}
	mIsInSecondBuildStep = true;
	return false;
}

// A support on another pole stays where the snap put it, as a nudge would take it off that pole.
bool AKRPipelineSupportHologram::CanNudgeHologram() const { return !IsValid( Cast<AKRBuildablePoleBase>( mSnappedBuilding ) ) && Super::CanNudgeHologram(); }

// --- Checks and construction ---

void AKRPipelineSupportHologram::GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const
{
	Super::GetClearanceData( out_clearanceData );
	// Hands out a pointer to the member, so it is valid only as long as the hologram, and
	// UpdateSupportMesh changes the box it refers to.
	out_clearanceData.Add( &mOwnClearanceData );
}

bool AKRPipelineSupportHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	const AKRBuildablePipelineSupport* const Support = Cast<AKRBuildablePipelineSupport>( actor );
	// A support that stacks and one that does not are never taken for the same.
	return Support && Support->CanStack() == mSupportCanStack && Super::IsHologramIdenticalToActor( actor, hologramLocationOffset );
}

void AKRPipelineSupportHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	// Copies count from 1, as the first support stands at the hologram's own location.
	for( int32 Number = 1, NumCopies = GetNumStackedCopies(); Number <= NumCopies; ++Number )
	{
		CheckClearance( GetOffsetOfCopy( Number ) );
	}
}

AActor* AKRPipelineSupportHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AActor* const First = Super::Construct( out_children, constructionID );

	// Read once and restored at the end, so that each copy is offset from the same foot and the
	// hologram finishes where it began.
	const FVector Foot = GetActorLocation();
	for( int32 Number = 1, NumCopies = GetNumStackedCopies(); Number <= NumCopies; ++Number )
	{
		ConstructCopyAt( Foot + GetOffsetOfCopy( Number ), out_children );
	}
	SetActorLocation( Foot );
	return First;
}

void AKRPipelineSupportHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );

	AKRBuildablePipelineSupport* const Support = CastChecked<AKRBuildablePipelineSupport>( inBuildable );
	Support->SetVerticalAngle( mVerticalAngle );
	// Passes on the height of the chosen mesh, not the aimed length, so the support matches its
	// preview. If the best mesh for 370 is 400 high, the support gets 400.
	Support->SetSupportLength( mSupportMesh.Height );
}
