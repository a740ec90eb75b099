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

static FName GetPipeSupportName( int32 end ) { return FName( *FString::Printf( TEXT( "Pole%d" ), end ) ); }

static FName GetPipeWallSupportName( int32 end ) { return FName( *FString::Printf( TEXT( "WallPole%d" ), end ) ); }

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

	const AKRBuildablePipeBase* const Defaults = CastChecked<AKRBuildablePipeBase>( mBuildClass.GetDefaultObject() );
	mMesh = Defaults->GetSplineMesh();
	mMeshMaterial = Defaults->GetSplineMeshMaterial();
	mPipeMeshLength = Defaults->GetMeshLength();

	Super::BeginPlay();
	AddValidHitClass( AKRBuildable::StaticClass() );

	const TInlineComponentArray<UKRPipeConnectionComponentBase*> Connections( this );
	checkf( Connections.Num() == 2, TEXT( "The pipe %s must have exactly two pipe connections." ), *mBuildClass->GetName() );
	mConnectionComponents[ 0 ] = Connections[ 0 ];
	mConnectionComponents[ 1 ] = Connections[ 1 ];
	mSnappedPassthroughs.SetNum( 2 );

	OnRep_SplineData();
	SetMaterialState( mPlacementMaterialState );

	// On a watching client the children get their state from the server.
	if( HasAuthority() && IsValid( mChildPoleHologram[ 1 ] ) )
	{
		mChildPoleHologram[ 1 ]->ResetBuildSteps();
		mChildPoleHologram[ 1 ]->SetSnapToGuideLines( mSnapToGuideLines );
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
	if( !Other || Other->mUpgradedPipeline || !mConnectionComponents[ 0 ]->CanSnapTo( Other->mConnectionComponents[ 0 ] ) )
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

	for( const int32 End : { 0, 1 } )
	{
		ForEachSupport( End,
			[ Other ]( AKRHologram& support )
			{
				if( AKRHologram* const Old = Other->FindChildHologramByName( support.GetNameWithinParent() ); IsValid( Old ) )
				{
					support.ReplaceHologram( Old, true );
					support.SetDisabled( Old->IsDisabled() );
					CastChecked<AKRBuildableHologram>( &support )->SetSnappedBuilding( CastChecked<AKRBuildableHologram>( Old )->GetSnappedBuilding() );
				}
			} );
		mSnappedConnectionComponents[ End ] = Other->mSnappedConnectionComponents[ End ];
		mConnectionComponents[ End ]->SetPipeConnectionType( Other->mConnectionComponents[ End ]->GetPipeConnectionType() );
		mConnectionComponents[ End ]->SetWorldTransform( Other->mConnectionComponents[ End ]->GetComponentTransform() );
	}
}

// --- Children ---

void AKRPipelineHologram::SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	constexpr float InitialSupportLength = 175.f;

	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	const bool HasWallSupports = Recipes && mDefaultPipelineWallSupportRecipe && Recipes->IsRecipeAvailable( mDefaultPipelineWallSupportRecipe );
	for( const int32 End : { 0, 1 } )
	{
		SpawnChildHologramFromRecipe( this, GetPipeSupportName( End ), mDefaultPipelineSupportRecipe, hologramOwner, spawnLocation );
		if( HasWallSupports )
		{
			SpawnChildHologramFromRecipe( this, GetPipeWallSupportName( End ), mDefaultPipelineWallSupportRecipe, hologramOwner, spawnLocation );
		}
	}
	FindSupportChildren();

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

void AKRPipelineHologram::FindSupportChildren()
{
	for( const int32 End : { 0, 1 } )
	{
		mChildPoleHologram[ End ] = Cast<AKRPipelineSupportHologram>( FindChildHologramByName( GetPipeSupportName( End ) ) );
		AKRWallAttachmentHologram* const WallSupport = Cast<AKRWallAttachmentHologram>( FindChildHologramByName( GetPipeWallSupportName( End ) ) );
		mChildWallPoleHologram[ End ] = WallSupport;
		mChildWallPoleConnection[ End ] = WallSupport ? WallSupport->FindComponentByClass<UKRPipeConnectionComponentBase>() : nullptr;
	}
}

TSubclassOf<AKRHologram> AKRPipelineHologram::GetAllowedChildClass( FName childName ) const
{
	for( const int32 End : { 0, 1 } )
	{
		if( childName == GetPipeSupportName( End ) )
		{
			return AKRPipelineSupportHologram::StaticClass();
		}
		if( childName == GetPipeWallSupportName( End ) )
		{
			return AKRWallAttachmentHologram::StaticClass();
		}
	}
	return nullptr;
}

AKRPipelineSupportHologram* AKRPipelineHologram::GetUsableSupport( int32 end ) const
{
	AKRPipelineSupportHologram* const Support = mChildPoleHologram[ end ];
	return IsValid( Support ) && !Support->IsDisabled() ? Support : nullptr;
}

AKRWallAttachmentHologram* AKRPipelineHologram::GetUsableWallSupport( int32 end ) const
{
	AKRWallAttachmentHologram* const Support = mChildWallPoleHologram[ end ];
	return IsValid( Support ) && !Support->IsDisabled() && mChildWallPoleConnection[ end ] ? Support : nullptr;
}

UKRPipeConnectionComponentBase* AKRPipelineHologram::GetSupportConnection( int32 end ) const
{
	if( GetUsableWallSupport( end ) )
	{
		return mChildWallPoleConnection[ end ];
	}
	const AKRPipelineSupportHologram* const Support = GetUsableSupport( end );
	return Support ? Support->GetSnapConnection() : nullptr;
}

void AKRPipelineHologram::ForEachSupport( int32 end, TFunctionRef<void( AKRHologram& )> function ) const
{
	for( AKRHologram* const Support : std::initializer_list<AKRHologram*>{ mChildPoleHologram[ end ], mChildWallPoleHologram[ end ] } )
	{
		if( IsValid( Support ) )
		{
			function( *Support );
		}
	}
}

void AKRPipelineHologram::ForEachSupportBeingPlaced( TFunctionRef<void( AKRHologram& )> function ) const
{
	ForEachSupport( GetCurrentEnd(),
		[ & ]( AKRHologram& support )
		{
			if( !IsAdjustingSupport() || support.IsA<AKRPipelineSupportHologram>() )
			{
				function( support );
			}
		} );
}

void AKRPipelineHologram::UseOnlySupport( int32 end, const AKRHologram* support )
{
	ForEachSupport( end, [ support ]( AKRHologram& child ) { child.SetDisabled( &child != support ); } );
}

// --- Build steps ---

bool AKRPipelineHologram::IsAdjustingSupport() const
{
	return mBuildStep == ESplineHologramBuildStep::SHBS_AdjustStartingPole || mBuildStep == ESplineHologramBuildStep::SHBS_AdjustPole;
}

bool AKRPipelineHologram::CanTakeNextBuildStep() const
{
	// The length and the tilt of the support may still make the pipe valid.
	return ( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding && GetUsableSupport( 1 ) ) || CanConstruct();
}

bool AKRPipelineHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	mIsChanged = true;
	if( mUpgradedPipeline )
	{
		TakeEndsOfUpgradedPipeline();
		return true;
	}
	switch( mBuildStep )
	{
	case ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding: return DoEndStep( isInputFromARelease );
	case ESplineHologramBuildStep::SHBS_AdjustPole: return DoAdjustEndSupportStep( isInputFromARelease );
	default: return DoStartStep( isInputFromARelease );
	}
}

bool AKRPipelineHologram::DoStartStep( bool isInputFromARelease )
{
	AKRPipelineSupportHologram* const Support = mSnappedConnectionComponents[ 0 ] ? nullptr : GetUsableSupport( 0 );
	if( Support && !Support->DoMultiStepPlacement( isInputFromARelease ) )
	{
		mBuildStep = ESplineHologramBuildStep::SHBS_AdjustStartingPole;
		return false;
	}

	mBuildStep = ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
	if( IsValid( mChildPoleHologram[ 1 ] ) )
	{
		mChildPoleHologram[ 1 ]->ResetBuildSteps();
	}
	return false;
}

bool AKRPipelineHologram::DoEndStep( bool isInputFromARelease )
{
	if( GetSnappedPassthrough( 1 ) || mSnappedConnectionComponents[ 1 ] )
	{
		return true;
	}
	if( isInputFromARelease )
	{
		return false;
	}
	if( AKRPipelineSupportHologram* const Support = GetUsableSupport( 1 ) )
	{
		if( Support->DoMultiStepPlacement( false ) )
		{
			// With a support, the gun offers this step whatever the disqualifiers. The server repeats all tests but the routing's, because it does not route.
			return !mConstructDisqualifiers.Contains( UKRCDPipeInvalidShape::StaticClass() );
		}
		mBuildStep = ESplineHologramBuildStep::SHBS_AdjustPole;
		return false;
	}
	AKRWallAttachmentHologram* const WallSupport = GetUsableWallSupport( 1 );
	return WallSupport && WallSupport->DoMultiStepPlacement( false );
}

bool AKRPipelineHologram::DoAdjustEndSupportStep( bool isInputFromARelease )
{
	constexpr float SupportLengthAfterFailure = 157.5f;

	AKRPipelineSupportHologram* const Support = mChildPoleHologram[ 1 ];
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
	UseOnlySupport( 1, nullptr );
	ClearSnappedEnd( 1 );
}

// --- Other input ---

void AKRPipelineHologram::Scroll( int32 delta )
{
	if( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding && !mEndSupportScrolled )
	{
		// The supports have followed the pipe so far, and now turn on from where they face.
		if( AKRPipelineSupportHologram* const Support = GetUsableSupport( 1 ) )
		{
			Support->UpdateRotationValuesFromTransform();
			Support->ResetVerticalRotation();
		}
		if( AKRWallAttachmentHologram* const WallSupport = GetUsableWallSupport( 1 ) )
		{
			WallSupport->UpdateRotationValuesFromTransform();
		}
		mEndSupportScrolled = true;
	}
	ForEachSupportBeingPlaced( [ delta ]( AKRHologram& support ) { support.Scroll( delta ); } );
}

void AKRPipelineHologram::SetSnapToGuideLines( bool isEnabled )
{
	Super::SetSnapToGuideLines( isEnabled );
	for( const int32 End : { 0, 1 } )
	{
		ForEachSupport( End, [ isEnabled ]( AKRHologram& support ) { support.SetSnapToGuideLines( isEnabled ); } );
	}
}

AKRHologram* AKRPipelineHologram::GetNudgeHologramTarget()
{
	if( AKRHologram* const Support = GetUsableSupport( GetCurrentEnd() ) )
	{
		return Support;
	}
	AKRHologram* const WallSupport = GetUsableWallSupport( GetCurrentEnd() );
	return WallSupport ? WallSupport : this;
}

TArray<UKRPipeConnectionComponent*> AKRPipelineHologram::GetRelevantPipeConnectionsForGuidelines() const
{
	const bool UsesEnd = mBuildStep == ESplineHologramBuildStep::SHBS_AdjustStartingPole || mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
	if( UKRPipeConnectionComponent* const Connection = Cast<UKRPipeConnectionComponent>( mConnectionComponents[ UsesEnd ? 1 : 0 ] ) )
	{
		return { Connection };
	}
	return {};
}

// --- The preview ---

void AKRPipelineHologram::OnRep_SplineData()
{
	// The points may arrive before the hologram has begun play. BeginPlay then shows them.
	if( mConnectionComponents[ 0 ] && mSplineData.Num() >= 2 )
	{
		Super::OnRep_SplineData();
	}
}

void AKRPipelineHologram::UpdateSplineComponent()
{
	Super::UpdateSplineComponent();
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
		if( FMath::Abs( Start | End ) >= StraightCosine )
		{
			Piece->SetSplineUpDir( FMath::Abs( Start.Z ) > VerticalCosine ? FVector::ForwardVector : FVector::UpVector );
		}
		else if( FVector Normal = Start ^ End; Normal.Normalize() )
		{
			Piece->SetSplineUpDir( Normal );
		}
	}
}

void AKRPipelineHologram::UpdateConnectionComponentsFromSplineData()
{
	for( const int32 End : { 0, 1 } )
	{
		if( !GetSnappedPassthrough( End ) )
		{
			PlaceConnectionAtSplineEnd( End );
		}
	}
}

void AKRPipelineHologram::PlaceConnectionAtSplineEnd( int32 end )
{
	constexpr double MinTangentSizeSquared = 0.2;

	const FSplinePointData& Point = end == 0 ? mSplineData[ 0 ] : mSplineData.Last();
	FVector Outwards = end == 0 ? -Point.LeaveTangent : Point.LeaveTangent;
	if( end == 1 && Outwards.SizeSquared() <= MinTangentSizeSquared )
	{
		Outwards = mSplineComponent->GetDirectionAtSplinePoint( mSplineData.Num() - 1, ESplineCoordinateSpace::Local );
	}
	mConnectionComponents[ end ]->SetRelativeLocationAndRotation( Point.Location, Outwards.ToOrientationQuat() );
}

void AKRPipelineHologram::UpdateClearanceData()
{
	Super::UpdateClearanceData();
	mClearanceData.Reset();
	AKRBuildablePipeBase::CreateClearanceData( mSplineComponent, mSplineData, GetActorTransform(), mClearanceData, mMaxSplineLength );
}
