/*
 * Carries a hologram through one placement pass: which hits it accepts, how scrolling turns it,
 * how locking and nudging move it, and what blocks building it. Most steps run on the hologram and
 * then on its children, so a tree of holograms acts as one. Checks don't return errors. They
 * collect disqualifier classes in mConstructDisqualifiers, from which CanConstruct and the
 * material state are worked out, so the list has to be reset before a fresh round of checks.
 * Nudging counts from the location stored when the hologram is locked.
 */
#include "Hologram/KRHologram.h"

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Components/StaticMeshComponent.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Hologram/HologramHelpers.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Progression/KRRecipe.h"
#include "WheeledVehicles/KRVehicle.h"

static constexpr int32 DefaultScrollStep = 10;

/** In a turned frame, rounding puts the last allowed nudge a hair beyond the limit. */
static constexpr double NudgeLimitTolerance = 0.01;

// --- Placement ---

bool AKRHologram::IsValidHitActor( AActor* hitActor ) const
{
	return hitActor && mValidHitClasses.ContainsByPredicate( [ hitActor ]( TSubclassOf<AActor> valid ) { return valid && hitActor->IsA( valid ); } );
}

bool AKRHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	AActor* const Actor = hitResult.GetActor();
	// Only buildables and vehicles need a registered class. A blocking hit on anything else
	// passes, even one without an actor, such as plain geometry.
	const bool NeedsValidClass = Cast<AKRBuildable>( Actor ) || Cast<AKRVehicle>( Actor );
	return hitResult.bBlockingHit && ( !NeedsValidClass || IsValidHitActor( Actor ) );
}

void AKRHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	ForEachChild( [ &hitResult ]( AKRHologram& child ) { child.PreHologramPlacement( hitResult ); } );
	if( IsValid( mClearanceSnapMeshVisualization ) )
	{
		mClearanceSnapMeshVisualization->SetVisibility( ( mSnapToGuideLines && mUseBuildClearanceOverlapSnapp ) || FHologramHelpers::WantsClearanceShown() );
	}
}

void AKRHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	AKRBuildableBlueprintDesigner* const Designer = FindBlueprintDesignerAt( GetActorLocation() );
	// Compared before the stored designer is replaced below. Null stands for outside, so moving
	// in, moving out and changing designers all count as a difference.
	if( Designer != mBlueprintDesigner )
	{
		AddConstructDisqualifier( UKRCDDesignerWorldCommingling::StaticClass() );
	}
	mBlueprintDesigner = Designer;

	ForEachChild( [ &hitResult ]( AKRHologram& child ) { child.PostHologramPlacement( hitResult ); } );
	CheckAllowedInBlueprintDesigner();
}

AKRBuildableBlueprintDesigner* AKRHologram::FindBlueprintDesignerAt( const FVector& location ) const
{
	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	return Blueprints ? Blueprints->IsLocationInsideABlueprintDesigner( location ) : nullptr;
}

void AKRHologram::CheckAllowedInBlueprintDesigner()
{
	if( mBlueprintDesigner && !mCanBePlacedInBlueprintDesigner )
	{
		AddConstructDisqualifier( UKRCDNotAllowedInBlueprint::StaticClass() );
	}
}

// --- Rotation ---

int32 AKRHologram::WrapScrollRotation( int64 degrees )
{
	const int32 Angle = static_cast<int32>( degrees % 360 );
	if( FMath::Abs( Angle ) <= 180 )
	{
		return Angle;
	}
	return Angle > 0 ? Angle - 360 : Angle + 360;
}

void AKRHologram::Scroll( int32 delta )
{
	ScrollRotate( delta, DefaultScrollStep );
	UE_LOG( LogHologram, Log, TEXT( "%s::Scroll, delta is '%i', rotate value is '%i'." ), *GetName(), delta, mScrollRotation );
}

// The hologram's own rotation step wins and is added without aligning the old angle. The step
// argument serves only when GetRotationStep gives less than 1. The angle is then moved onto a
// multiple of that step first, so 27 with step 10 goes to 30 and one notch makes it 40. A locked
// hologram ignores scrolling.
void AKRHologram::ScrollRotate( int32 delta, int32 step )
{
	if( mIsHologramLocked )
	{
		return;
	}

	int64 Rotation = mScrollRotation;
	int64 Step = GetRotationStep();
	if( Step < 1 )
	{
		check( step > 0 );
		Step = step;
		const int64 Remainder = Rotation % Step;
		Rotation += Remainder > Step - Remainder ? Step - Remainder : -Remainder;
	}
	mScrollRotation = WrapScrollRotation( Rotation + Step * delta );
}

void AKRHologram::SetScrollRotateValue( int32 rotateValue )
{
	ForEachInTree( [ rotateValue ]( AKRHologram& hologram ) { hologram.mScrollRotation = rotateValue; } );
}

void AKRHologram::AddScrollRotation( int32 degrees )
{
	ForEachInTree(
		[ degrees ]( AKRHologram& hologram )
		{
			// During an angle step mScrollRotation holds the angle being set, so the turn has to
			// go to the stored yaw instead. Each hologram in the tree decides this for itself.
			int32& Yaw = hologram.mYawBeforeAngleStep ? *hologram.mYawBeforeAngleStep : hologram.mScrollRotation;
			Yaw = WrapScrollRotation( int64( Yaw ) + degrees );
		} );
}

void AKRHologram::BeginAngleStep( int32 angle )
{
	// The yaw must be saved before the next line reuses mScrollRotation for the angle.
	mYawBeforeAngleStep = GetScrollRotateValue();
	mScrollRotation = angle;
}

// Snaps to a grid that runs through baseAngle instead of through zero. With base 37, scroll 20 and
// step 10 the remainder is 7, and the result is 57. If the base only aligns, the start is 20,
// which snaps to 17. A step below 1 counts as 1, which also avoids dividing by zero.
float AKRHologram::ApplyScrollRotationTo( float baseAngle, bool onlyUseBaseForAlignment ) const
{
	const float Step = FMath::Max( static_cast<float>( GetRotationStep() ), 1.f );
	const float Remainder = baseAngle - FMath::FloorToFloat( baseAngle / Step ) * Step;
	const float Start = ( onlyUseBaseForAlignment ? 0.f : baseAngle ) + static_cast<float>( mScrollRotation );
	return FMath::UnwindDegrees( FMath::GridSnap( Start - Remainder, Step ) + Remainder );
}

void AKRHologram::UpdateRotationValuesFromTransform() { mScrollRotation = FMath::RoundToInt32( GetActorForwardVector().Rotation().Yaw ); }

// --- Locking and nudging ---

void AKRHologram::LockHologramPosition( bool lock )
{
	// Children are told before the early return, so they get the request even when this hologram
	// is already in that state or may not lock.
	ForEachChild( [ lock ]( AKRHologram& child ) { child.LockHologramPosition( lock ); } );
	if( lock == mIsHologramLocked || ( lock && !CanLockHologram() ) )
	{
		return;
	}

	mIsHologramLocked = lock;
	if( lock )
	{
		// The offset is relative to this location, so both are set together. Unlocking leaves them
		// untouched.
		mHologramLockLocation = GetActorLocation();
		mHologramNudgeOffset = FVector::ZeroVector;
	}
	if( UKRBuildGunStateBuild* const BuildState = GetOwningBuildState() )
	{
		BuildState->OnHologramLockStateChanged( this, mIsHologramLocked );
	}
}

float AKRHologram::GetNudgeDistance() const { return mSnapToGuideLines ? mDefaultNudgeDistance * 0.5f : mDefaultNudgeDistance; }

FVector AKRHologram::GetMaxNudgeDistance() const
{
	TArray<const FKRClearanceData*> Boxes;
	GetClearanceData( Boxes );
	const FVector Limit( mMaxNudgeDistance );
	// Takes the larger value on each axis. With a maximum of 400 and a first box of half size
	// (800, 200, 100) the limit is (800, 400, 400). Further boxes don't count.
	return Boxes.IsEmpty() ? Limit : Limit.ComponentMax( Boxes[ 0 ]->ClearanceBox.GetExtent() );
}

void AKRHologram::SetNudgeOffset( const FVector& offset )
{
	if( !CanNudgeHologram() )
	{
		return;
	}
	mHologramNudgeOffset = offset;
	if( UKRBuildGunStateBuild* const BuildState = GetOwningBuildState() )
	{
		BuildState->OnHologramNudgeOffsetChanged( this, mHologramNudgeOffset );
	}
}

// Works in the nudge frame, where each axis is limited separately. An axis that would pass its
// limit is dropped while the others still move. Only when nothing useful remains does the call
// fail. With a distance of 100 and a limit of 400, a step from 400 to 500 is dropped.
ENudgeFailReason AKRHologram::AddNudgeOffset( const FVector& offset )
{
	const double Distance = GetNudgeDistance();
	// The limit is rounded to whole nudges so that the last step lands on it. Z then borrows the
	// limit of Y.
	FVector Limit = GetMaxNudgeDistance().GridSnap( Distance );
	Limit.Z = Limit.Y;

	const FQuat Frame = GetNudgeSpaceTransform().GetRotation();
	const FVector Current = Frame.UnrotateVector( mHologramNudgeOffset );
	FVector Step = Frame.UnrotateVector( offset ).GridSnap( Distance );

	bool IsLimited = false;
	for( int32 Axis = 0; Axis < 3; ++Axis )
	{
		if( FMath::Abs( Current[ Axis ] + Step[ Axis ] ) > Limit[ Axis ] + NudgeLimitTolerance )
		{
			Step[ Axis ] = 0.0;
			IsLimited = true;
		}
	}
	if( IsLimited && Step.Size() <= 1.0 )
	{
		return ENudgeFailReason::NFR_ExceedMaxDistance;
	}

	SetNudgeOffset( mHologramNudgeOffset + Frame.RotateVector( Step ) );
	return ENudgeFailReason::NFR_Success;
}

// Turns a free direction into one full nudge along the frame's closest axis, and a tie goes to
// forward. A direction with no horizontal part normalizes to zero, and the sign of zero makes the
// step zero too.
ENudgeFailReason AKRHologram::NudgeAlongNearestAxis( const FVector& direction, const FQuat& frame )
{
	const FVector Direction = direction.GetSafeNormal2D();
	const float Forward = static_cast<float>( Direction | frame.GetForwardVector() );
	const float Right = static_cast<float>( Direction | frame.GetRightVector() );
	const FVector Axis = FMath::Abs( Forward ) >= FMath::Abs( Right ) ? frame.GetForwardVector() * FMath::Sign( Forward )
																	  : frame.GetRightVector() * FMath::Sign( Right );
	return AddNudgeOffset( Axis * GetNudgeDistance() );
}

ENudgeFailReason AKRHologram::NudgeTowardsWorldDirection( const FVector& direction ) { return NudgeAlongNearestAxis( direction, GetActorQuat() ); }

ENudgeFailReason AKRHologram::NudgeHologram( const FVector& nudgeInput, const FHitResult& hitResult )
{
	const FVector View = hitResult.TraceEnd - hitResult.TraceStart;
	// Up cross view points to the right and is as long as the horizontal part of the view, so both
	// inputs weigh the same. The length itself is normalized away later.
	return NudgeTowardsWorldDirection( View * nudgeInput.X + ( FVector::UpVector ^ View ) * nudgeInput.Y );
}

void AKRHologram::SetHologramNudgeLocation()
{
	// Rebuilt from the lock location each time, so repeated calls don't add up. Children follow
	// afterwards because each sets a world location of its own, which a later move of an attached
	// parent would shift.
	SetActorLocation( mHologramLockLocation + mHologramNudgeOffset );
	ForEachChild( []( AKRHologram& child ) { child.SetHologramNudgeLocation(); } );
	OnHologramTransformUpdated();
}

// --- Validation and cost ---

void AKRHologram::ValidatePlacementAndCost( UKRInventoryComponent* inventory )
{
	CheckCanAfford( inventory );
	if( IsHidden() )
	{
		AddConstructDisqualifier( UKRCDInvalidAimLocation::StaticClass() );
	}
	else
	{
		CheckValidPlacement();
		if( IsAlreadyBuilt() )
		{
			AddConstructDisqualifier( UKRCDIdenticalOverlappingBuildable::StaticClass() );
		}
	}
	ForEachEnabledChild( [ inventory ]( AKRHologram& child ) { child.ValidatePlacementAndCost( inventory ); } );
	// Must come last, since the state depends on the disqualifiers gathered above, including those
	// of the children.
	SetPlacementMaterialState( GetHologramMaterialState() );
}

void AKRHologram::CheckValidPlacement() { CheckClearance( FVector::ZeroVector ); }

void AKRHologram::CheckCanAfford( UKRInventoryComponent* inventory )
{
	// No inventory counts as unable to pay.
	if( !inventory || !UKRInventoryLibrary::CanAffordWithCentralStorage( *inventory, GetCost( true ) ) )
	{
		AddConstructDisqualifier( UKRCDUnaffordable::StaticClass() );
	}
}

TArray<FItemAmount> AKRHologram::GetBaseCost() const { return UKRRecipe::GetIngredients( mRecipe ); }

TArray<FItemAmount> AKRHologram::GetCost( bool includeChildren ) const
{
	TArray<FItemAmount> Cost;
	FHologramHelpers::AddToCost( Cost, GetBaseCost(), FMath::Max( GetBaseCostMultiplier(), 1 ) );
	if( includeChildren )
	{
		// The child's total already contains its own multiplier and its own children, hence the
		// factor 1.
		ForEachEnabledChild( [ &Cost ]( const AKRHologram& child ) { FHologramHelpers::AddToCost( Cost, child.GetCost( true ), 1 ); } );
	}
	return Cost;
}

void AKRHologram::GetConstructDisqualifiers( TArray<TSubclassOf<UKRConstructDisqualifier>>& out_constructResults ) const
{
	for( const TSubclassOf<UKRConstructDisqualifier>& Disqualifier : mConstructDisqualifiers )
	{
		out_constructResults.AddUnique( Disqualifier );
	}
	ForEachEnabledChild( [ &out_constructResults ]( const AKRHologram& child ) { child.GetConstructDisqualifiers( out_constructResults ); } );
}

void AKRHologram::ResetConstructDisqualifiers()
{
	ForEachInTree( []( AKRHologram& hologram ) { hologram.mConstructDisqualifiers.Reset(); } );
}

bool AKRHologram::CanConstruct() const
{
	// Soft disqualifiers only warn. One hard disqualifier on this hologram or an enabled child
	// blocks the whole tree.
	bool IsAllowed = !mConstructDisqualifiers.ContainsByPredicate(
		[]( TSubclassOf<UKRConstructDisqualifier> disqualifier ) { return !UKRConstructDisqualifier::GetIsSoftDisqualifier( disqualifier ); } );
	ForEachEnabledChild( [ &IsAllowed ]( const AKRHologram& child ) { IsAllowed = IsAllowed && child.CanConstruct(); } );
	return IsAllowed;
}

EHologramMaterialState AKRHologram::GetHologramMaterialState() const
{
	if( !CanConstruct() )
	{
		return EHologramMaterialState::HMS_ERROR;
	}
	if( !mConstructDisqualifiers.IsEmpty() )
	{
		return EHologramMaterialState::HMS_WARNING;
	}
	EHologramMaterialState Worst = EHologramMaterialState::HMS_OK;
	// Taking the maximum relies on HMS_WARNING being a higher enum value than HMS_OK.
	ForEachEnabledChild( [ &Worst ]( const AKRHologram& child ) { Worst = FMath::Max( Worst, child.GetHologramMaterialState() ); } );
	return Worst;
}

void AKRHologram::SetPlacementMaterialState( EHologramMaterialState state )
{
	if( state != mPlacementMaterialState )
	{
		mPlacementMaterialState = state;
		SetMaterialState( state );
	}
	// Passed on even when nothing changed here, because a child may have set a different state
	// during its own validation.
	ForEachChild( [ state ]( AKRHologram& child ) { child.SetPlacementMaterialState( state ); } );
}
