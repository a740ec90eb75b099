/*
 * Drives a wall hologram through aiming, zooping, replacing and building. Sizes are copied from
 * the default object of the shown class into cached fields, which the zoop layout, the identity
 * test and the snap rules read, so a change of class has to go through ShowVariant. Two classes
 * are kept apart: the original one found in BeginPlay, and the shown one, which may be an angled
 * variant chosen for a ramp. Replacing a wall returns to the original class and takes over the old
 * wall's frame.
 */
#include "Hologram/KRWallHologram.h"

#include "Buildables/KRBuildableCornerWall.h"
#include "Buildables/KRBuildableRamp.h"
#include "Buildables/KRColorInterface.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRComponentHelpers.h"
#include "KRArchitectureGeometry.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWallHologram )

AKRWallHologram::AKRWallHologram()
{
	mPlacementRequirements = EFactoryBuildingPlacementRequirements::FBPR_MustSnap;
	mAllowEdgePlacementInDesignerEvenOnIntersect = true;
}

void AKRWallHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRWallHologram, mUpgradeTarget );
}

void AKRWallHologram::BeginPlay()
{
	// The base shows the copies and blocks the default directions, for which it needs the sizes.
	if( const AKRBuildableWall* const Defaults = GetDefaultBuildable<AKRBuildableWall>() )
	{
		mOriginalBuildClass = Defaults->GetClass();
		CacheWallDefaults( *Defaults );
	}
	if( mCachedElevation > 0.f )
	{
		mDefaultBlockedZoopDirections |= VerticalZoopDirections;
	}
	Super::BeginPlay();

	// Foundations, pillars and designers are valid for every buildable hologram.
	AddValidHitClass( AKRBuildableWall::StaticClass() );
	AddValidHitClass( AKRBuildableCornerWall::StaticClass() );
}

void AKRWallHologram::PostNetReceive()
{
	Super::PostNetReceive();

	// The first values arrive before BeginPlay, which makes the meshes of that build class.
	const TSubclassOf<AKRBuildableWall> Variant = mBuildClass.Get();
	if( mShownVariant && Variant && Variant.Get() != mShownVariant.Get() )
	{
		ShowVariant( Variant );
	}
}

void AKRWallHologram::CacheWallDefaults( const AKRBuildableWall& defaults )
{
	mShownVariant = defaults.GetClass();
	mCachedWidth = defaults.mWidth;
	mCachedHeight = defaults.mHeight;
	mCachedElevation = defaults.mElevation;
	mCachedAngularDepth = defaults.mAngularDepth;
	mCachedWallType = defaults.mWallType;

	float FaceLength = 0.f;
	defaults.CalculateLocalSnapOffset( mLocalSnapOffset, FaceLength );
	// Direction and length become one local vector from the wall's foot to its top. A direction of
	// (0, 0, 1) and a length of 400 give (0, 0, 400).
	mLocalSnapOffset *= FaceLength;
}

// --- Input ---

bool AKRWallHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	return mUpgradeTarget ? !isInputFromARelease : Super::DoMultiStepPlacement( isInputFromARelease );
}

void AKRWallHologram::ScrollRotate( int32 delta, int32 step )
{
	Super::ScrollRotate( delta, step );

	// Once the wall is fixed, no snap shows another variant, so the message must not name one either.
	if( !IsZooping() && !IsHologramLocked() )
	{
		// The sum is made in 64 bits, so scrolling up at MAX_int32 stays there rather than
		// overflowing. Wrapping into the list of variants happens later, when its size is known.
		mVariantIndex = static_cast<int32>( FMath::Clamp<int64>( int64( mVariantIndex ) + delta, MIN_int32, MAX_int32 ) );
	}
}

// Half turns keep a snapped or replacing wall in the plane it was fitted to. The snap rules rely
// on this, so they set mSnappedBuilding before they turn a facing by the scroll.
int32 AKRWallHologram::GetRotationStep() const { return mUpgradeTarget || ( mIsSnapped && IsValid( mSnappedBuilding ) ) ? 180 : Super::GetRotationStep(); }

// --- Variants ---

void AKRWallHologram::SelectWallVariantForElevation( float elevation )
{
	constexpr float ElevationTolerance = 0.1f;
	if( !mOriginalBuildClass )
	{
		return;
	}

	TSubclassOf<AKRBuildableWall> Chosen = mOriginalBuildClass;
	if( elevation != 0.f )
	{
		// The list belongs to the original class, so the variant that is shown at the moment does
		// not affect the choice. If none fits the slope, the original wall is used.
		const TArray<TSubclassOf<AKRBuildableWall>> Fitting = mOriginalBuildClass.GetDefaultObject()->mAngledVariants.FilterByPredicate(
			[ & ]( TSubclassOf<AKRBuildableWall> variant )
			{ return variant && FMath::IsNearlyEqual( variant.GetDefaultObject()->mElevation, elevation, ElevationTolerance ); } );
		if( const int32 Num = Fitting.Num() )
		{
			// The two steps also wrap negative indices: with three variants, -1 becomes 2 and 4
			// becomes 1. Storing the result lets scrolling go on from an index within the list.
			mVariantIndex = ( mVariantIndex % Num + Num ) % Num;
			Chosen = Fitting[ mVariantIndex ];
		}
	}
	if( Chosen.Get() != mBuildClass.Get() )
	{
		ShowVariant( Chosen );
	}
}

void AKRWallHologram::ShowVariant( TSubclassOf<AKRBuildableWall> variant )
{
	// The class must not be null. Its sizes have to be cached before the clearance and the zoop
	// are made again, and the paint and placement material come last because they are meant for
	// the new meshes.
	SetBuildClass( variant.Get() );
	CacheWallDefaults( *variant.GetDefaultObject() );
	InitializeClearanceData();

	ReplaceVariantMeshes();
	// The zoop copies were destroyed with the old meshes, so an existing zoop is laid out again.
	if( !mDesiredZoop.IsZero() )
	{
		UpdateZoop();
	}
	ApplyMeshPrimitiveData( mCustomizationData );
	OnRep_PlacementMaterialState();
}

void AKRWallHologram::ReplaceVariantMeshes()
{
	for( const auto& Twin : mInstancedMeshComponents )
	{
		// The key is also in the list of generated components. Taking it out keeps the next loop
		// from destroying it a second time.
		mGeneratedAbstractComponents.Remove( Twin.Key );
		Twin.Key->DestroyComponent();
		Twin.Value->DestroyComponent();
	}
	for( UStaticMeshComponent* const Mesh : mGeneratedAbstractComponents )
	{
		Mesh->DestroyComponent();
	}
	mInstancedMeshComponents.Empty();
	mGeneratedAbstractComponents.Empty();

	// A destroyed mesh keeps its name until it is collected.
	const auto CopyMesh = [ this ]( USceneComponent* parent, UActorComponent* source, const FName& name, const FName& socketName ) -> USceneComponent*
	{
		return source->IsA<UStaticMeshComponent>() ? SetupComponent( parent, source, MakeUniqueObjectName( this, source->GetClass(), name ), socketName )
												   : nullptr;
	};
	KRComponentHelpers::DuplicateComponents(
		mBuildClass, RootComponent, KRComponentHelpers::FComponentDuplicator::CreateLambda( CopyMesh ), &mGeneratedAbstractComponents );
}

void AKRWallHologram::PostConstructMessageDeserialization()
{
	using namespace KRArchitectureGeometry;
	Super::PostConstructMessageDeserialization();

	// The aim is not at hand here, so the facing tells the case: on a ramp's side a straight wall
	// faces along the ramp's right axis, as FindSnapToRamp places it.
	const AKRBuildableRamp* const Ramp = Cast<AKRBuildableRamp>( mSnappedBuilding );
	const bool IsStraight = mOriginalBuildClass && FMath::IsNearlyZero( mOriginalBuildClass.GetDefaultObject()->mAngularDepth );
	const bool IsOnRampSide = Ramp && mFollowsRampSides && IsStraight && FMath::Abs( GetAxisDot( *this, EAxis::X, *Ramp, EAxis::Y ) ) > AlignedDot;
	SelectWallVariantForElevation( IsOnRampSide ? Ramp->mElevation : 0.f );
}

// --- Replacing a wall ---

bool AKRWallHologram::TryUpgrade( const FHitResult& hitResult )
{
	const bool IsReplacing = SetUpgradeTarget( mSnapToGuideLines && !IsZooping() ? FHologramHelpers::GetHitActor( hitResult ) : nullptr );
	if( IsReplacing )
	{
		MoveToUpgradeTarget( ApplyScrollRotationTo( 0.f ) );
	}
	return IsReplacing;
}

bool AKRWallHologram::TakeUpgradeTargetFromMessage( AActor* target )
{
	if( !SetUpgradeTarget( target ) )
	{
		return target == nullptr;
	}

	// The sent facing is kept, as far as scrolling could have given it.
	const FVector SentFacing = FHologramHelpers::GetInstanceActorTransform( *mUpgradeTarget ).InverseTransformVectorNoScale( GetActorForwardVector() );
	// The angle is rounded to half turns, so a sent yaw of 80 becomes 0 and one of 170 becomes
	// 180. Pitch and roll relative to the old wall are dropped.
	MoveToUpgradeTarget( FMath::GridSnap( static_cast<float>( SentFacing.Rotation().Yaw ), static_cast<float>( GetRotationStep() ) ) );
	SetZoopAmount( FIntVector::ZeroValue );
	return true;
}

bool AKRWallHologram::SetUpgradeTarget( AActor* actor )
{
	AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( actor );
	// A wall of the original class is no target, even while an angled variant is shown.
	mUpgradeTarget = Wall && Wall->GetClass() != mOriginalBuildClass.Get() ? Wall : nullptr;
	if( mUpgradeTarget )
	{
		// No snap attempt follows, which would give back the variant of a ramp that the aim has just left.
		ClearSnapTargets();
		SelectWallVariantForElevation( 0.f );
	}
	return mUpgradeTarget != nullptr;
}

void AKRWallHologram::MoveToUpgradeTarget( float angle )
{
	const FTransform Frame = FHologramHelpers::GetInstanceActorTransform( *mUpgradeTarget );
	// The scroll angle is on the right of the product, so it turns the wall about its own up axis
	// even when the frame is tilted.
	SetActorLocationAndRotation( Frame.GetLocation(), Frame.GetRotation() * FRotator( 0.0, angle, 0.0 ).Quaternion() );
}

// --- Zoop ---

FKRZoopLayout AKRWallHologram::GetZoopLayout() const
{
	// A sideways step also climbs, so a row follows the slope: two steps of a wall that is 800
	// wide and rises 400 come to (0, 1600, 800). Upward steps follow the snap offset, which keeps
	// stacked leaning walls in line.
	return {
		.Steps = { FVector::ZeroVector, FVector( 0.0, mCachedWidth, mCachedElevation ), mLocalSnapOffset }, .RectangleAxis = 1, .IsLineOnly = mOnlyAllowLineZoop
	};
}

void AKRWallHologram::SetZoopFromHitresult( const FHitResult& hitResult )
{
	UnblockZoopUnlessSnapped();

	// The cross product of the right axis and the foot-to-top vector is the normal of the wall's
	// own face, so for a leaning wall the aim is measured on the leaning plane.
	const FVector Normal = GetActorRightVector() ^ GetActorTransform().TransformVector( mLocalSnapOffset ).GetSafeNormal();
	const FVector Aim = FindAimOnPlane(
		hitResult, Normal, KRArchitectureGeometry::FindPlaneCrossing( hitResult.TraceStart, hitResult.TraceEnd, GetActorLocation(), Normal ) );

	// A wall stands on its origin, so the centre of its own cell is half its height above that.
	SetAimedZoop( FIntVector( 0, FKRZoopLayout::FindCell( Aim.Y, mCachedWidth ), FKRZoopLayout::FindCell( Aim.Z - mCachedHeight * 0.5, mCachedHeight ) ) );
}

FVector AKRWallHologram::ConvertZoopToWorldLocation( const FIntVector& zoop ) const
{
	return GetActorTransform().TransformPositionNoScale( FVector( zoop ) * FVector( 0.0, mCachedWidth, mCachedHeight ) );
}

// --- Checks and construction ---

bool AKRWallHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	using enum EBuildableWallType;
	const auto IsSameSize = []( float a, float b ) { return FMath::Abs( a - b ) <= 1.f; };

	const AKRBuildableWall* const Other = Cast<AKRBuildableWall>( actor );
	if( !Other || !Super::IsHologramIdenticalToActor( actor, hologramLocationOffset ) || !IsSameSize( Other->mAngularDepth, mCachedAngularDepth )
		|| !IsSameSize( Other->mElevation, mCachedElevation ) )
	{
		return false;
	}

	// A plain wall covers all that any other wall would, except for a frame.
	const auto IsEither = [ & ]( EBuildableWallType type ) { return Other->mWallType == type || mCachedWallType == type; };
	if( IsEither( BWT_Normal ) && !IsEither( BWT_Frame ) )
	{
		return true;
	}
	const bool IsAngled = Other->mAngularDepth > 0.f;
	if( Other->mWallType != mCachedWallType || ( IsAngled && !IsSameSize( Other->mHeight, mCachedHeight ) ) )
	{
		return false;
	}

	const double Facing = KRArchitectureGeometry::GetFacingDot( *this, *Other );
	// Straight glass may face either way, as a facing dot of -1 then counts as 1. An angled pane
	// must face the same way, since it leans.
	const bool LooksSameFromBehind = !IsAngled && mCachedWallType == BWT_Glass;
	return ( LooksSameFromBehind ? FMath::Abs( Facing ) : Facing ) > KRArchitectureGeometry::AlignedDot;
}

void AKRWallHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	inBuildable->SetOriginalBuildableVariant( mOriginalBuildClass.Get() );

	if( mUpgradeTarget && IKRColorInterface::Execute_GetCanBeColored( inBuildable ) )
	{
		// The replaced wall's customization carries over, except for its pattern and material
		// descriptors.
		FFactoryCustomizationData Paint = mUpgradeTarget->GetCustomizationData_Native();
		Paint.PatternDesc = nullptr;
		Paint.MaterialDesc = nullptr;
		inBuildable->SetCustomizationData_Native( Paint, false );
	}
}
