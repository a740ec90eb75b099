/*
 * Adds zooping to building holograms: after the first piece is placed, the aim stretches it into
 * rows of copies. DoMultiStepPlacement switches from placement to the zoop step, and from then on
 * the aim changes mDesiredZoop instead of the hologram's location. That replicated cell count is
 * the shared state from which the preview, clearance checks, price and construction are derived.
 * Each change through SetZoopAmount is clamped and then rebuilds the preview, in which instanced
 * twins of the hologram's meshes show the copies.
 */
#include "Hologram/KRFactoryBuildingHologram.h"

#include "Buildables/KRBuildable.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Engine/Engine.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryBuildingHologram )

AKRFactoryBuildingHologram::AKRFactoryBuildingHologram()
{
	mBuildModeCategory = EHologramBuildModeCategory::HBMC_Architecture;
	mCreateClearanceSnapMeshVisualization = false;
}

void AKRFactoryBuildingHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRFactoryBuildingHologram, mDesiredZoop );
	DOREPLIFETIME( AKRFactoryBuildingHologram, mBuildStep );
}

void AKRFactoryBuildingHologram::BeginPlay()
{
	Super::BeginPlay();
	// Snapping adds to these blocked directions later, and UnblockZoopUnlessSnapped returns to the
	// same defaults.
	mBlockedZoopDirections = mDefaultBlockedZoopDirections;

	// A client that begins to watch in the middle of a zoop has received the zoop and the step already.
	OnRep_DesiredZoop();
	SetMaterialState( mPlacementMaterialState );
	// Only the authority sets the first step, since a client would overwrite the step it has
	// received.
	if( HasAuthority() )
	{
		mBuildStep = EFactoryBuildingHologramBuildStep::FBHBS_PlacementAndRotation;
	}
}

// --- Build steps ---

void AKRFactoryBuildingHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	Super::GetSupportedBuildModes_Implementation( out_buildModes );
	if( mBuildModeZoop )
	{
		out_buildModes.Add( mBuildModeZoop );
	}
}

bool AKRFactoryBuildingHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	// During a zoop any hit will do, even one that hits nothing, because the aim then only selects
	// a cell and the first piece stays where it is.
	if( !IsZooping() )
	{
		return Super::IsValidHitResult( hitResult );
	}
	if( FHologramHelpers::IsDebugEnabled() )
	{
		constexpr int32 MessageKey = 3;
		GEngine->AddOnScreenDebugMessage(
			MessageKey, -1.f, FColor::White, FString::Printf( TEXT( "Current Zoop: X: %i, Y: %i, Z: %i" ), mDesiredZoop.X, mDesiredZoop.Y, mDesiredZoop.Z ) );
	}
	return true;
}

void AKRFactoryBuildingHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( IsZooping() )
	{
		SetZoopFromHitresult( hitResult );
	}
	else
	{
		Super::SetHologramLocationAndRotation( hitResult );
	}
}

bool AKRFactoryBuildingHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	// True means that placement is finished. In a zoop mode the first click therefore returns
	// false and starts the zoop, and the second one builds; in the default mode the first click
	// builds.
	if( IsZooping() || !CanBeZooped() || IsCurrentBuildMode( mDefaultBuildMode ) )
	{
		return true;
	}
	mIsChanged = true;
	mBuildStep = EFactoryBuildingHologramBuildStep::FBHBS_Zoop;
	return false;
}

void AKRFactoryBuildingHologram::OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode )
{
	// Going back to the default mode in the middle of a zoop drops the copies and frees the first
	// piece to move again.
	if( IsZooping() && buildMode.Get() == mDefaultBuildMode.Get() )
	{
		SetZoopAmount( FIntVector::ZeroValue );
		mBuildStep = EFactoryBuildingHologramBuildStep::FBHBS_PlacementAndRotation;
		mIsChanged = false;
	}
}

// --- The zoop ---

void AKRFactoryBuildingHologram::ClampZoop( FIntVector& zoop, uint8 blockedDirections ) const
{
	using enum EHologramZoopDirections;
	// A blocked direction gets a limit of 0. With a maximum of 9 and backward blocked, X stays
	// within 0 to 9, so -3 becomes 0. A negative maximum counts as 0, which keeps each range valid
	// for the clamp.
	const auto GetLimit = [ & ]( EHologramZoopDirections direction )
	{ return blockedDirections & static_cast<uint8>( direction ) ? 0 : FMath::Max( mMaxZoopAmount, 0 ); };

	zoop.X = FMath::Clamp( zoop.X, -GetLimit( HZD_Backward ), GetLimit( HZD_Forward ) );
	zoop.Y = FMath::Clamp( zoop.Y, -GetLimit( HZD_Left ), GetLimit( HZD_Right ) );
	zoop.Z = FMath::Clamp( zoop.Z, -GetLimit( HZD_Down ), GetLimit( HZD_Up ) );
}

void AKRFactoryBuildingHologram::SetZoopAmount( const FIntVector& zoop )
{
	FIntVector Clamped = zoop;
	ApplyMaxZoopClamp( Clamped );
	// The preview is rebuilt only for a new value. The notify is called by hand, because the
	// assignment does not trigger it on this machine.
	if( Clamped != mDesiredZoop )
	{
		mDesiredZoop = Clamped;
		OnRep_DesiredZoop();
	}
}

void AKRFactoryBuildingHologram::SetAimedZoop( FIntVector cell )
{
	// The clamp comes first, so that a blocked axis does not win against a free one.
	ApplyMaxZoopClamp( cell );
	SetZoopAmount( GetZoopLayout().Reduce( cell ) );
}

void AKRFactoryBuildingHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// Values from a message are held to the default blocked directions, not to those that snapping
	// has added to mBlockedZoopDirections.
	ClampZoop( mDesiredZoop, mDefaultBlockedZoopDirections );
	mDesiredZoop = GetZoopLayout().Reduce( mDesiredZoop );
}

void AKRFactoryBuildingHologram::OnRep_DesiredZoop()
{
	if( !CanBeZooped() )
	{
		return;
	}
	UpdateZoop();

	const AKRBuildGun* const BuildGun = GetOwningBuildGun();
	// A hologram without an owning build gun still updates its preview; only the report to the
	// build state is left out.
	UKRBuildGunState* const State = BuildGun ? BuildGun->GetBuildGunStateFor( EBuildGunState::BGS_BUILD ) : nullptr;
	if( UKRBuildGunStateBuild* const BuildState = Cast<UKRBuildGunStateBuild>( State ) )
	{
		// The sign does not matter here: a zoop of 3, -5, 0 reports 5.
		const float LongestRow = static_cast<float>( FVector( mDesiredZoop ).GetAbsMax() );
		BuildState->OnZoopUpdated( LongestRow, static_cast<float>( mMaxZoopAmount ), ConvertZoopToWorldLocation( mDesiredZoop ) );
	}
}

void AKRFactoryBuildingHologram::BlockZoopDirectionsBasedOnSnapDirection( const FVector& snapDirection )
{
	if( snapDirection.IsZero() )
	{
		return;
	}

	// In the order of EFoundationSide.
	using enum EHologramZoopDirections;
	// Indexed by the side, so a change in the order of that enum must be repeated here.
	static constexpr EHologramZoopDirections Opposites[] = { HZD_Backward, HZD_Left, HZD_Forward, HZD_Right, HZD_Down, HZD_Up };

	const FVector LocalDirection = GetActorTransform().InverseTransformVector( snapDirection ).GetSafeNormal();
	const EFoundationSide Side = GetClosestFoundationSideForDirection( LocalDirection, FFoundationSideSelectionFlags::NoEdges ).Side;
	if( Side != EFoundationSide::Invalid )
	{
		// Adds to the directions already blocked, so several snaps accumulate until
		// UnblockZoopUnlessSnapped resets them.
		mBlockedZoopDirections |= static_cast<uint8>( Opposites[ static_cast<int32>( Side ) ] );
	}
}

void AKRFactoryBuildingHologram::UnblockZoopUnlessSnapped()
{
	if( !IsValid( mSnappedBuilding ) )
	{
		mBlockedZoopDirections = mDefaultBlockedZoopDirections;
	}
}

FVector AKRFactoryBuildingHologram::FindAimOnPlane( const FHitResult& hitResult, const FVector& planeNormal, const TOptional<FVector>& crossing ) const
{
	const FVector Origin = GetActorLocation();
	// Without a crossing, the end of the trace is dropped perpendicularly onto the plane through
	// the hologram.
	FVector Aim = crossing.Get( FVector::PointPlaneProject( hitResult.TraceEnd, Origin, planeNormal ) );

	const auto GetSquaredDistance = [ & ]( const FVector& point ) { return static_cast<float>( FVector::DistSquared( hitResult.TraceStart, point ) ); };
	const FVector OffSurface = hitResult.Location + hitResult.Normal;
	// A surface nearer to the player than the point on the plane hides that point, so the surface
	// decides instead. With a crossing 5000 away and a wall at 1200, the aim comes from the wall,
	// one unit in front of it.
	if( hitResult.IsValidBlockingHit() && GetSquaredDistance( Aim ) > GetSquaredDistance( OffSurface ) )
	{
		Aim = FVector::PointPlaneProject( OffSurface, Origin, planeNormal );
	}
	// The result is an offset from the hologram in its own axes, ready to be divided into cells.
	return GetActorQuat().UnrotateVector( Aim - Origin );
}

void AKRFactoryBuildingHologram::SetZoopFromAimOnSlope( const FHitResult& hitResult )
{
	const FKRZoopLayout Layout = GetZoopLayout();
	// The cross product gives the normal of the plane in which the rows run. A level step along X
	// gives straight up, and a step of 800 forwards and 200 up gives a normal tilted backwards,
	// about -0.24, 0, 0.97.
	const FVector Normal = GetActorQuat().RotateVector( Layout.Steps[ 0 ].GetSafeNormal() ^ FVector::RightVector );

	TOptional<FVector> Crossing;
	// A view parallel to the plane has no crossing, and the intersection would divide by zero.
	// Crossing then stays unset, and FindAimOnPlane uses its fallback.
	if( !FMath::IsNearlyZero( ( hitResult.TraceEnd - hitResult.TraceStart ) | Normal ) )
	{
		Crossing = FMath::LinePlaneIntersection( hitResult.TraceStart, hitResult.TraceEnd, GetActorLocation(), Normal );
	}
	const FVector Aim = FindAimOnPlane( hitResult, Normal, Crossing );
	// Z stays 0 because the climb is already part of the step along X.
	SetAimedZoop( FIntVector( FKRZoopLayout::FindCell( Aim.X, Layout.Steps[ 0 ].X ), FKRZoopLayout::FindCell( Aim.Y, Layout.Steps[ 1 ].Y ), 0 ) );
}

// --- The preview of the copies ---

USceneComponent* AKRFactoryBuildingHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	USceneComponent* const Component = Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
	if( UStaticMeshComponent* const Mesh = Cast<UStaticMeshComponent>( Component ) )
	{
		// The base class has to finish the component first, since the twin copies its mesh and
		// materials.
		CreateInstancedTwin( *Mesh );
	}
	return Component;
}

void AKRFactoryBuildingHologram::CreateInstancedTwin( UStaticMeshComponent& source )
{
	UInstancedStaticMeshComponent* const Twin = NewObject<UInstancedStaticMeshComponent>( this );
	Twin->SetupAttachment( RootComponent );
	Twin->SetMobility( EComponentMobility::Movable );
	Twin->SetStaticMesh( source.GetStaticMesh() );
	for( int32 Slot = 0; Slot < source.GetNumMaterials(); ++Slot )
	{
		Twin->SetMaterial( Slot, source.GetMaterial( Slot ) );
	}
	FHologramHelpers::RegisterAsHologramMesh( *Twin );
	// The source shows the first piece and its twin shows the copies. The key is needed later to
	// find the source's place within the piece.
	mInstancedMeshComponents.Add( &source, Twin );
}

void AKRFactoryBuildingHologram::UpdateZoop()
{
	// The meshes of abstract instances do not pass through SetupComponent.
	const int32 NumTwins = mInstancedMeshComponents.Num();
	for( UStaticMeshComponent* const Mesh : mGeneratedAbstractComponents )
	{
		if( !mInstancedMeshComponents.Contains( Mesh ) )
		{
			CreateInstancedTwin( *Mesh );
		}
	}
	// New twins start with the materials of their sources, so the placement state has to be
	// applied to them again.
	if( mInstancedMeshComponents.Num() > NumTwins )
	{
		SetMaterialState( mPlacementMaterialState );
	}

	// The copies are built anew from the whole zoop, so the old ones must go first or they would
	// pile up.
	ClearZoopInstances();
	for( const FVector& Offset : GetZoopLayout().GetOffsets( mDesiredZoop ) )
	{
		GenerateZoopInstance( FTransform( Offset ) );
	}
}

void AKRFactoryBuildingHologram::GenerateZoopInstance( const FTransform& instanceTransform )
{
	for( const auto& Twin : mInstancedMeshComponents )
	{
		// The mesh's place within the piece comes first, then the offset of the copy. A mesh 50
		// above the root and a copy 800 ahead give 800, 0, 50.
		Twin.Value->AddInstance( Twin.Key->GetRelativeTransform() * instanceTransform );
	}
}

void AKRFactoryBuildingHologram::ClearZoopInstances()
{
	for( const auto& Twin : mInstancedMeshComponents )
	{
		Twin.Value->ClearInstances();
	}
}

// --- Checks, price and construction ---

void AKRFactoryBuildingHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	if( !HasUsableSize() )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}

	// The need to snap concerns the placement of the first piece, so it is waived during a zoop
	// and for an upgrade.
	const bool MustSnap = mPlacementRequirements == EFactoryBuildingPlacementRequirements::FBPR_MustSnap && !IsZooping() && !GetUpgradedActor();
	if( MustSnap && !IsValid( mSnappedBuilding ) )
	{
		AddConstructDisqualifier( UKRCDMustSnap::StaticClass() );
	}

	for( const FVector& Offset : GetZoopClearanceLayout().GetRowOffsets( mDesiredZoop ) )
	{
		// The layout gives offsets in the hologram's own axes, while CheckClearance adds them to a
		// world location.
		CheckClearance( GetActorQuat().RotateVector( Offset ) );
	}
}

void AKRFactoryBuildingHologram::CheckClearance( const FVector& locationOffset )
{
	Super::CheckClearance( locationOffset );
	// The first piece and its copies must share one designer or all stand outside. A row that
	// crosses the border of a designer is refused.
	if( FindBlueprintDesignerAt( GetActorLocation() ) != FindBlueprintDesignerAt( GetActorLocation() + locationOffset ) )
	{
		AddConstructDisqualifier( UKRCDIntersectingBlueprintDesigner::StaticClass() );
	}
}

// The offsets leave out the first piece, so four copies cost five times the base price.
int32 AKRFactoryBuildingHologram::GetBaseCostMultiplier() const { return GetZoopLayout().GetOffsets( mDesiredZoop ).Num() + 1; }

AActor* AKRFactoryBuildingHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AActor* const MainPiece = Super::Construct( out_children, constructionID );
	// The copies go into out_children, while the first piece remains the return value.
	ConstructZoop( out_children );
	return MainPiece;
}

void AKRFactoryBuildingHologram::ConstructZoop( TArray<AActor*>& out_children )
{
	const FTransform Start = GetActorTransform();
	// Uses the same offsets as the preview and the price, so what is built matches what was shown
	// and paid for.
	for( const FVector& Offset : GetZoopLayout().GetOffsets( mDesiredZoop ) )
	{
		ConstructCopyAt( Start.TransformPositionNoScale( Offset ), out_children );
	}
}
