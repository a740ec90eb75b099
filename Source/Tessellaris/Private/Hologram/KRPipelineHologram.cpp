/*
 * Previews a pipe and carries its placement from the start to the far end. Inputs pass through
 * DoMultiStepPlacement, where mBuildStep decides which end or pole is settled next, and a result
 * of true means that nothing is left to place. An end is held by a snapped connection, a
 * passthrough or one of its child poles, which are spawned beforehand and start disabled. The
 * points in mSplineData shape the preview: UpdateSplineComponent brings the spline, the
 * connections at its ends and the meshes up to date, in this order.
 */
#include "Hologram/KRPipelineHologram.h"

#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Components/SplineMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Equipment/KRBuildGunModeDescriptor.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Hologram/KRPipeDisqualifiers.h"
#include "Hologram/KRPipeSnapping.h"
#include "Hologram/KRPipelineSupportHologram.h"
#include "Hologram/KRWallAttachmentHologram.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipelineHologram )

// SpawnChildren, FindPoles and GetAllowedChildClass must agree on these names, because a pole is
// found again only by its name. End 1 gives Pole1.
static FName GetPipePoleName( int32 end ) { return FName( *FString::Printf( TEXT( "Pole%d" ), end ) ); }

static FName GetPipeWallPoleName( int32 end ) { return FName( *FString::Printf( TEXT( "WallPole%d" ), end ) ); }

AKRPipelineHologram::AKRPipelineHologram()
{
	mBuildModeCategory = EHologramBuildModeCategory::HBMC_Pipe;
	mUseBuildClearanceOverlapSnapp = false;
	mUseSimplifiedHologramMaterial = true;
	mUseConveyorConnectionFrameMesh = false;
	mUseConveyorConnectionArrowMesh = false;
	mUsePipeConnectionFrameMesh = false;
	mUsePipeConnectionArrowMesh = false;
}

void AKRPipelineHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPipelineHologram, mChildPoleHologram );
	DOREPLIFETIME( AKRPipelineHologram, mChildWallPoleHologram );
	DOREPLIFETIME( AKRPipelineHologram, mSnappedConnectionComponents );
	DOREPLIFETIME( AKRPipelineHologram, mSnappedPassthroughs );
	DOREPLIFETIME( AKRPipelineHologram, mUpgradedPipeline );
}

// --- Set-up ---

void AKRPipelineHologram::BeginPlay()
{
	mKeepSupportTiltOffFoundations = !KRPipeSnapping::WantsTiltOnlyWhileSnapping() && KRPipeSnapping::IsOptionSet( TEXT( "KR.UsingOnReleaseBuilding" ) );

	// The pipe's look is taken from the class to be built. It must be known before
	// OnRep_SplineData, further down, draws points that have already arrived.
	const AKRBuildablePipeBase* const Defaults = CastChecked<AKRBuildablePipeBase>( mBuildClass.GetDefaultObject() );
	mMesh = Defaults->GetSplineMesh();
	mMeshMaterial = Defaults->GetSplineMeshMaterial();
	mPipeMeshLength = Defaults->GetMeshLength();

	Super::BeginPlay();
	AddValidHitClass( AKRBuildable::StaticClass() );

	const TInlineComponentArray<UKRPipeConnectionComponentBase*> Connections( this );
	checkf( Connections.Num() == 2, TEXT( "The pipe %s must have exactly two pipe connections." ), *mBuildClass->GetName() );
	mConnectionComponents[ StartEnd ] = Connections[ 0 ];
	mConnectionComponents[ FarEnd ] = Connections[ 1 ];
	mSnappedPassthroughs.SetNum( 2 );

	OnRep_SplineData();
	SetMaterialState( mPlacementMaterialState );

	// On a watching client the children get their state from the server.
	if( HasAuthority() && IsValid( mChildPoleHologram[ FarEnd ] ) )
	{
		mChildPoleHologram[ FarEnd ]->ResetBuildSteps();
		mChildPoleHologram[ FarEnd ]->SetSnapToGuideLines( mSnapToGuideLines );
	}
}

void AKRPipelineHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	for( const TSubclassOf<UKRHologramBuildModeDescriptor>& Mode :
		{ mDefaultBuildMode, mBuildModeAuto, mBuildModeAuto2D, mBuildModeNoodle, mBuildModeHorzToVert } )
	{
		if( Mode )
		{
			out_buildModes.AddUnique( Mode );
		}
	}
}

void AKRPipelineHologram::ReplaceHologram( AKRHologram* hologram, bool snapTransform )
{
	Super::ReplaceHologram( hologram, snapTransform );

	// A hypertube cannot start where a pipeline does.
	const AKRPipelineHologram* const Other = Cast<AKRPipelineHologram>( hologram );
	// Progress is taken over only from a pipe hologram that is not upgrading a pipeline and whose
	// start connection this one accepts. Otherwise the hologram keeps just what the base class has
	// carried over.
	if( !Other || Other->mUpgradedPipeline || !mConnectionComponents[ StartEnd ]->CanSnapTo( Other->mConnectionComponents[ StartEnd ] ) )
	{
		return;
	}
	mBuildStep = Other->mBuildStep;
	mEndSupportScrolled = Other->mEndSupportScrolled;
	mSnappedPassthroughs = Other->mSnappedPassthroughs;
	mPassthroughOverrideStartLocation = Other->mPassthroughOverrideStartLocation;
	mPassthroughSnapDirection = Other->mPassthroughSnapDirection;

	// Only the first step moves the hologram to its start.
	SetActorLocation( Other->GetActorLocation() );

	ReplacePolesOf( *Other );
	for( const int32 End : { StartEnd, FarEnd } )
	{
		mSnappedConnectionComponents[ End ] = Other->mSnappedConnectionComponents[ End ];
		mConnectionComponents[ End ]->SetPipeConnectionType( Other->mConnectionComponents[ End ]->GetPipeConnectionType() );
		// This is set in world space, and only after the hologram has moved, because moving it
		// carries the connections along.
		mConnectionComponents[ End ]->SetWorldTransform( Other->mConnectionComponents[ End ]->GetComponentTransform() );
	}
}

// --- Children ---

void AKRPipelineHologram::SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	constexpr float InitialSupportLength = 175.f;

	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	// Wall supports are spawned only if their recipe is available. Without them, the slots for
	// wall poles stay null.
	const bool HasWallSupports = Recipes && mDefaultPipelineWallSupportRecipe && Recipes->IsRecipeAvailable( mDefaultPipelineWallSupportRecipe );
	for( const int32 End : { StartEnd, FarEnd } )
	{
		SpawnChildHologramFromRecipe( this, GetPipePoleName( End ), mDefaultPipelineSupportRecipe, hologramOwner, spawnLocation );
		if( HasWallSupports )
		{
			SpawnChildHologramFromRecipe( this, GetPipeWallPoleName( End ), mDefaultPipelineWallSupportRecipe, hologramOwner, spawnLocation );
		}
	}
	FindPoles();

	for( AKRHologram* const Child : mChildren )
	{
		Child->SetDisabled( true );
		if( AKRBuildableHologram* const Buildable = Cast<AKRBuildableHologram>( Child ) )
		{
			Buildable->SetDisableGuidelines( true );
		}
		if( AKRPipelineSupportHologram* const Support = Cast<AKRPipelineSupportHologram>( Child ) )
		{
			Support->SetSupportLength( InitialSupportLength );
		}
	}
}

void AKRPipelineHologram::FindPoles()
{
	for( const int32 End : { StartEnd, FarEnd } )
	{
		mChildPoleHologram[ End ] = Cast<AKRPipelineSupportHologram>( FindChildHologramByName( GetPipePoleName( End ) ) );
		AKRWallAttachmentHologram* const WallPole = Cast<AKRWallAttachmentHologram>( FindChildHologramByName( GetPipeWallPoleName( End ) ) );
		mChildWallPoleHologram[ End ] = WallPole;
		mChildWallPoleConnection[ End ] = WallPole ? WallPole->FindComponentByClass<UKRPipeConnectionComponentBase>() : nullptr;
	}
}

TSubclassOf<AKRHologram> AKRPipelineHologram::GetAllowedChildClass( FName childName ) const
{
	for( const int32 End : { StartEnd, FarEnd } )
	{
		if( childName == GetPipePoleName( End ) )
		{
			return AKRPipelineSupportHologram::StaticClass();
		}
		if( childName == GetPipeWallPoleName( End ) )
		{
			return AKRWallAttachmentHologram::StaticClass();
		}
	}
	return nullptr;
}

AKRSplineHologram::FEndPoles AKRPipelineHologram::GetPoles( int32 end ) const
{
	FEndPoles Poles( nullptr );
	Poles[ 0 ] = mChildPoleHologram[ end ];
	Poles[ 1 ] = mChildWallPoleHologram[ end ];
	return Poles;
}

AKRPipelineSupportHologram* AKRPipelineHologram::GetUsableSupport( int32 end ) const
{
	return IsUsable( mChildPoleHologram[ end ] ) ? mChildPoleHologram[ end ].Get() : nullptr;
}

// A wall pole without a pipe connection does not count as usable, since the pipe would have
// nothing to join.
AKRWallAttachmentHologram* AKRPipelineHologram::GetUsableWallPole( int32 end ) const
{
	return IsUsable( mChildWallPoleHologram[ end ] ) && mChildWallPoleConnection[ end ] ? mChildWallPoleHologram[ end ].Get() : nullptr;
}

// Where both poles of an end are usable, the wall pole wins. If neither is, the result is null.
UKRPipeConnectionComponentBase* AKRPipelineHologram::FindPoleSnapConnection( int32 end ) const
{
	if( GetUsableWallPole( end ) )
	{
		return mChildWallPoleConnection[ end ];
	}
	const AKRPipelineSupportHologram* const Support = GetUsableSupport( end );
	return Support ? Support->GetSnapConnection() : nullptr;
}

// --- Build steps ---

bool AKRPipelineHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	mIsChanged = true;
	if( mUpgradedPipeline )
	{
		TakeUpgradedLinks();
		return true;
	}
	// The default case serves the steps at the start, among them SHBS_AdjustStartingPole. It
	// returns false because the far end is still to be placed.
	switch( mBuildStep )
	{
	case ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding: return FixFarEnd( isInputFromARelease );
	case ESplineHologramBuildStep::SHBS_AdjustPole: return FixFarPole( isInputFromARelease );
	default: FixStart( isInputFromARelease ); return false;
	}
}

// A support at a free start may take several inputs. While it reports that it is not finished, the
// pipe waits in SHBS_AdjustStartingPole and the next input comes back here. A snapped start needs
// no support, so the pipe goes straight on to the far end.
void AKRPipelineHologram::FixStart( bool isInputFromARelease )
{
	AKRPipelineSupportHologram* const Support = mSnappedConnectionComponents[ StartEnd ] ? nullptr : GetUsableSupport( StartEnd );
	if( Support && !Support->DoMultiStepPlacement( isInputFromARelease ) )
	{
		mBuildStep = ESplineHologramBuildStep::SHBS_AdjustStartingPole;
		return;
	}

	mBuildStep = ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
	if( IsValid( mChildPoleHologram[ FarEnd ] ) )
	{
		mChildPoleHologram[ FarEnd ]->ResetBuildSteps();
	}
}

bool AKRPipelineHologram::FixFarEnd( bool isInputFromARelease )
{
	// A snapped end needs no pole, so this finishes the placement even on a release.
	if( GetSnappedPassthrough( FarEnd ) || mSnappedConnectionComponents[ FarEnd ] )
	{
		return true;
	}
	// A release does not settle a pole. Otherwise, letting go of the input that fixed the start
	// could also fix the far end.
	if( isInputFromARelease )
	{
		return false;
	}
	if( AKRPipelineSupportHologram* const Support = GetUsableSupport( FarEnd ) )
	{
		if( Support->DoMultiStepPlacement( false ) )
		{
			// With a support, the gun offers this step whatever the disqualifiers. The server repeats all tests but the routing's, because it does not route.
			return !mConstructDisqualifiers.Contains( UKRCDPipeInvalidShape::StaticClass() );
		}
		mBuildStep = ESplineHologramBuildStep::SHBS_AdjustPole;
		return false;
	}
	AKRWallAttachmentHologram* const WallPole = GetUsableWallPole( FarEnd );
	// This is reached only without a usable support. If there is no wall pole either, nothing
	// holds the far end and the placement stays open.
	return WallPole && WallPole->DoMultiStepPlacement( false );
}

// The support's own steps advance only while the pipe can be built. If it cannot, a press changes
// nothing and the player can go on adjusting, while a release gives the pole up: the support gets
// a fixed length and the pipe returns to the choice of its far end.
bool AKRPipelineHologram::FixFarPole( bool isInputFromARelease )
{
	constexpr float SupportLengthAfterFailure = 157.5f;

	AKRPipelineSupportHologram* const Support = mChildPoleHologram[ FarEnd ];
	if( !IsValid( Support ) )
	{
		return false;
	}
	if( CanConstruct() )
	{
		return Support->DoMultiStepPlacement( isInputFromARelease );
	}
	if( isInputFromARelease )
	{
		Support->ResetBuildSteps();
		Support->SetSupportLength( SupportLengthAfterFailure );
		mBuildStep = ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
	}
	return false;
}

void AKRPipelineHologram::ResetBuildSteps()
{
	Super::ResetBuildSteps();
	mEndSupportScrolled = false;
	for( AKRPipelineSupportHologram* const Support : mChildPoleHologram )
	{
		if( IsValid( Support ) )
		{
			Support->ResetBuildSteps();
		}
	}

	// The start steps never look at the end, so it would otherwise be validated and charged as it was left.
	UseOnlyPole( FarEnd, nullptr );
	ClearSnappedEnd( FarEnd );
}

// --- Other input ---

void AKRPipelineHologram::Scroll( int32 delta )
{
	// The flag stays set until ResetBuildSteps clears it, so later scrolls turn the poles on
	// without reading their facing anew.
	if( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding && !mEndSupportScrolled )
	{
		// The supports have followed the pipe so far, and now turn on from where they face.
		if( AKRPipelineSupportHologram* const Support = GetUsableSupport( FarEnd ) )
		{
			Support->UpdateRotationValuesFromTransform();
			Support->ResetVerticalRotation();
		}
		if( AKRWallAttachmentHologram* const WallPole = GetUsableWallPole( FarEnd ) )
		{
			WallPole->UpdateRotationValuesFromTransform();
		}
		mEndSupportScrolled = true;
	}
	ForEachPoleBeingPlaced( [ delta ]( AKRHologram& pole ) { pole.Scroll( delta ); } );
}

void AKRPipelineHologram::SetSnapToGuideLines( bool isEnabled )
{
	Super::SetSnapToGuideLines( isEnabled );
	// Poles that are not in use are told too, so that they agree with the hologram if they are
	// enabled later.
	for( const int32 End : { StartEnd, FarEnd } )
	{
		for( AKRHologram* const Pole : GetPoles( End ) )
		{
			if( IsValid( Pole ) )
			{
				Pole->SetSnapToGuideLines( isEnabled );
			}
		}
	}
}

TArray<UKRPipeConnectionComponent*> AKRPipelineHologram::GetRelevantPipeConnectionsForGuidelines() const
{
	if( UKRPipeConnectionComponent* const Connection = Cast<UKRPipeConnectionComponent>( mConnectionComponents[ GetEndForGuidelines() ] ) )
	{
		return { Connection };
	}
	return {};
}

// --- The preview ---

void AKRPipelineHologram::OnRep_SplineData()
{
	// The points may arrive before the hologram has begun play. BeginPlay then shows them.
	if( mConnectionComponents[ StartEnd ] && mSplineData.Num() >= 2 )
	{
		// Two points are the least that will do, because PlaceConnectionAtSplineEnd reads the
		// first and the last of them.
		Super::OnRep_SplineData();
	}
}

void AKRPipelineHologram::UpdateSplineComponent()
{
	Super::UpdateSplineComponent();
	// This comes after the base class has updated the spline, because PlaceConnectionAtSplineEnd
	// may ask the spline for its direction.
	UpdateConnectionComponentsFromSplineData();
	UpdateSplineMeshes(
		mSplineMeshes, mMesh, mPipeMeshLength, mMaxSplineLength, [ this ]( USplineMeshComponent& piece ) { piece.SetMaterial( 0, mMeshMaterial ); } );

	// A bent piece stands on the normal of its bend, so that its mesh does not twist.
	constexpr double StraightCosine = 0.98;
	constexpr double VerticalCosine = 0.95;
	for( USplineMeshComponent* const Piece : mSplineMeshes )
	{
		const FVector Start = Piece->GetStartTangent().GetSafeNormal();
		const FVector End = Piece->GetEndTangent().GetSafeNormal();
		// A cosine of 0.98 is a bend of about 11.5 degrees. In a straighter piece the two tangents
		// hardly define a plane, so it gets a fixed up direction instead of a normal. A nearly
		// vertical piece takes the forward vector, because the up vector would run along the pipe
		// and define no side.
		if( FMath::Abs( Start | End ) >= StraightCosine )
		{
			Piece->SetSplineUpDir( FMath::Abs( Start.Z ) > VerticalCosine ? FVector::ForwardVector : FVector::UpVector );
		}
		else if( FVector Normal = Start ^ End; Normal.Normalize() )
		{
			// A piece that bends from X towards Y gets the normal Z, and one that climbs from X to
			// Z gets -Y. If a tangent is zero there is no normal, and the up direction stays as it
			// was.
			Piece->SetSplineUpDir( Normal );
		}
	}
}

void AKRPipelineHologram::UpdateConnectionComponentsFromSplineData()
{
	for( const int32 End : { StartEnd, FarEnd } )
	{
		// At a passthrough the connection is not placed by the spline, so it keeps the transform
		// it already has.
		if( !GetSnappedPassthrough( End ) )
		{
			PlaceConnectionAtSplineEnd( End );
		}
	}
}

// A connection faces out of the pipe. On a straight pipe from 0 to 400 along X, both tangents
// point to +X, so the start is reversed to -X and the far end keeps +X.
void AKRPipelineHologram::PlaceConnectionAtSplineEnd( int32 end )
{
	constexpr double MinTangentSizeSquared = 0.2;

	const FSplinePointData& Point = end == StartEnd ? mSplineData[ 0 ] : mSplineData.Last();
	FVector Outwards = end == StartEnd ? -Point.LeaveTangent : Point.LeaveTangent;
	// A far tangent no longer than about 0.45 gives no dependable direction, so the spline is
	// asked instead.
	if( end == FarEnd && Outwards.SizeSquared() <= MinTangentSizeSquared )
	{
		Outwards = mSplineComponent->GetDirectionAtSplinePoint( mSplineData.Num() - 1, ESplineCoordinateSpace::Local );
	}
	mConnectionComponents[ end ]->SetRelativeLocationAndRotation( Point.Location, Outwards.ToOrientationQuat() );
}

void AKRPipelineHologram::UpdateClearanceData()
{
	Super::UpdateClearanceData();
	// Drops whatever the base class has entered, so that the data describes only the pipe along
	// its current spline.
	mClearanceData.Reset();
	AKRBuildablePipeBase::CreateClearanceData( mSplineComponent, mSplineData, GetActorTransform(), mClearanceData, mMaxSplineLength );
}
