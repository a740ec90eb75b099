/*
 * Runs a box-shaped design volume, with its floor, its blocking slabs and its storage, in which
 * buildings are put up for a blueprint. Buildings are reported to it when they are constructed,
 * changed or dismantled. These reports are gathered until the next tick and then lead to a new
 * cost, which the server works out and replicates. The geometry functions answer whether a place
 * lies inside the volume or on its perimeter and supply the clearance around it. As long as a
 * listed building still stands, the designer cannot be dismantled.
 */
#include "Buildables/KRBuildableBlueprintDesigner.h"

#include "AbstractInstanceManager.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableStorage.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Hologram/KRBlueprintDesignerHologram.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableBlueprintDesigner )

namespace
{
	/** How far beyond the design volume a location still counts as inside. */
	constexpr double DesignVolumeMargin = 10.0;

	/** How near to the edge or the floor of the design volume a place counts as on its perimeter. */
	constexpr float PerimeterTolerance = 1.f;

	/** How far around the platform nothing else should stand. */
	constexpr double PlatformMargin = 500.0;

	/** The slabs around the design volume are 20 thick, and stand 10 outside its sides. The floor's top lies 1 below that of the platform. */
	constexpr double SlabHalfThickness = 10.0;
	constexpr double SlabGap = 10.0;
	constexpr double FloorSlabGap = 1.0;
}

AKRBuildableBlueprintDesigner::AKRBuildableBlueprintDesigner( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRBlueprintDesignerHologram::StaticClass();

	const auto CreateComponent = [ this ]<class T>( TObjectPtr<T>& out_component, const TCHAR* name )
	{
		out_component = CreateDefaultSubobject<T>( name );
		out_component->SetupAttachment( RootComponent );
		out_component->SetMobility( EComponentMobility::Static );
	};
	CreateComponent( mCollisionComponent, TEXT( "BoxComponent" ) );
	CreateComponent( mDesignerBoxMesh, TEXT( "DesignAreaMesh" ) );
	CreateComponent( mTerminalMesh, TEXT( "TerminalMesh" ) );
	CreateComponent( mFloorMeshComponent, TEXT( "FloorMesh" ) );
	CreateComponent( mRefundLocationComponent, TEXT( "RefundLocation" ) );
	CreateComponent( mStorageLocation, TEXT( "StorageLocation" ) );

	mCollisionComponent->SetCanEverAffectNavigation( false );
	mDesignerBoxMesh->SetCanEverAffectNavigation( false );
	mDesignerBoxMesh->SetCollisionEnabled( ECollisionEnabled::NoCollision );
}

void AKRBuildableBlueprintDesigner::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableBlueprintDesigner, mStorage );
	DOREPLIFETIME( AKRBuildableBlueprintDesigner, mBuildables );
	DOREPLIFETIME( AKRBuildableBlueprintDesigner, mCurrentRecordData );
	DOREPLIFETIME( AKRBuildableBlueprintDesigner, mCurrentCost );
}

// --- Life cycle ---

void AKRBuildableBlueprintDesigner::BeginPlay()
{
	Super::BeginPlay();
	// Passing the pointer to itself is not idle: it runs OnRep_Storage, which makes the designer
	// the parent of a storage that was assigned before play began.
	SetStorage( mStorage );
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		Blueprints->AddBlueprintDesigner( this );
		if( HasAuthority() )
		{
			Blueprints->OnBlueprintDescriptorUpdated.AddUniqueDynamic( this, &AKRBuildableBlueprintDesigner::OnBlueprintDescriptorUpdated );
		}
	}
	ShowFloorTiles();
	GenerateIntersectionBoxes();
	if( HasAuthority() )
	{
		if( const UKRBlueprintDescriptor* const Descriptor = GetCurrentDescriptor() )
		{
			mCurrentRecordData = Descriptor->GetDescriptorAsRecord(); // The blueprint's files may be newer than the save.
		}
		OnRep_RecordData();
		CalculateBlueprintCost( mCurrentCost );
	}
}

void AKRBuildableBlueprintDesigner::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	AKRBlueprintSubsystem* const Blueprints = endPlayReason == EEndPlayReason::Destroyed ? AKRBlueprintSubsystem::Get( GetWorld() ) : nullptr;
	if( Blueprints )
	{
		Blueprints->RemoveBlueprintDesigner( this );
	}
}

void AKRBuildableBlueprintDesigner::ShowFloorTiles()
{
	const float CellEdge = static_cast<float>( CellSize );
	// Centres the row of cells on the component. With an edge of 800 and 4 cells, cell 0 lies at 0
	// - 1600 + 400 = -1200 and cell 3 at 2400 - 1600 + 400 = 1200.
	const auto GetCellCentre = [ CellEdge ]( int32 cell, int32 numCells )
	{ return CellEdge * static_cast<float>( cell ) - CellEdge * 0.5f * static_cast<float>( numCells ) + CellEdge * 0.5f; };

	for( int32 X = 0; X < mDimensions.X; ++X )
	{
		for( int32 Y = 0; Y < mDimensions.Y; ++Y )
		{
			mFloorMeshComponent->AddInstance( FTransform( FVector( GetCellCentre( X, mDimensions.X ), GetCellCentre( Y, mDimensions.Y ), 0.0 ) ) );
		}
	}
	SetFloorMesh();
}

void AKRBuildableBlueprintDesigner::SetFloorMesh()
{
	// A static component takes another mesh only while it is not registered.
	mFloorMeshComponent->UnregisterComponent();
	mFloorMeshComponent->SetStaticMesh( mFloorMeshTile );
	mFloorMeshComponent->RegisterComponent();
}

void AKRBuildableBlueprintDesigner::OnBuildEffectFinished()
{
	Super::OnBuildEffectFinished();
	SetFloorMesh();
}

// Lays two tiles for each column of cells, one at the bottom and one at the height of the volume.
// Dimensions of 4, 4 and 3 give 32 instances, the upper half 3 cells above the lower. Old
// instances are cleared first, so a repeated call replaces them.
void AKRBuildableBlueprintDesigner::BuildTiledMeshes( UInstancedStaticMeshComponent* component, const FIntVector& dimensions ) const
{
	component->ClearInstances();
	const FVector FirstCell = component->GetRelativeLocation() - FVector( dimensions.X - 1, dimensions.Y - 1, 0.0 ) * ( CellSize * 0.5 );
	for( int32 X = 0; X < dimensions.X; ++X )
	{
		for( int32 Y = 0; Y < dimensions.Y; ++Y )
		{
			component->AddInstance( FTransform( FirstCell + FVector( X, Y, 0.0 ) * CellSize ) );
			component->AddInstance( FTransform( FirstCell + FVector( X, Y, dimensions.Z ) * CellSize ) );
		}
	}
	component->MarkRenderStateDirty();
}

// --- The design volume ---

FTransform AKRBuildableBlueprintDesigner::GetOffsetTransform() const
{
	// The origin of the design volume is the middle of its floor, not of the box, so the centre
	// lies half the volume's height above it.
	FTransform Origin = GetActorTransform();
	Origin.AddToTranslation( FVector::UpVector * OriginHeight );
	return Origin;
}

float AKRBuildableBlueprintDesigner::GetFloorHeight() const
{
	return static_cast<float>( mCollisionComponent->GetRelativeLocation().Z ) + static_cast<float>( mCollisionComponent->GetScaledBoxExtent().Z );
}

// Moves the location into the designer's frame, without scale so that distances stay in world
// units, and measures how far it lies beyond each half extent. The worst axis decides: with a half
// extent of 1600, an offset of 1608 is 8 beyond and counts as inside, while 1612 does not.
bool AKRBuildableBlueprintDesigner::IsLocationInsideDesigner( const FVector& location ) const
{
	const FVector Extent = GetBlueprintDesignerSize() * 0.5;
	const FVector FromCentre = GetOffsetTransform().InverseTransformPositionNoScale( location ) - FVector::UpVector * Extent.Z;
	return ( FromCentre.GetAbs() - Extent ).GetMax() <= DesignVolumeMargin;
}

// Returns the corners in order around the outline, so that neighbours share an edge. They are
// reached by turning the half diagonal by 45 degrees and then in quarter turns: with both half
// sides at 1600 it is about 2263 long, and a forward along X gives the offset (1600, 1600) first.
TArray<FVector, TInlineAllocator<4>> AKRBuildableBlueprintDesigner::GetOutlineCorners( const FVector& centre, const FVector& forward ) const
{
	const FVector Extent = GetBlueprintDesignerSize() * 0.5;
	const float HalfDiagonal = FMath::Sqrt( static_cast<float>( FMath::Square( Extent.X ) + FMath::Square( Extent.Y ) ) );
	TArray<FVector, TInlineAllocator<4>> Corners;
	for( int32 Corner = 0; Corner < 4; ++Corner )
	{
		Corners.Add( centre + ( forward * HalfDiagonal ).RotateAngleAxis( 45.0 + 90.0 * Corner, FVector::UpVector ) );
	}
	return Corners;
}

/** Returns whether a point lies within the perimeter's tolerance of an edge of the outline. */
static bool IsNearDesignerOutline( const TArray<FVector, TInlineAllocator<4>>& corners, const FVector& point )
{
	for( int32 Corner = 0; Corner < corners.Num(); ++Corner )
	{
		const FVector Nearest = FMath::ClosestPointOnSegment( point, corners[ Corner ], corners[ ( Corner + 1 ) % corners.Num() ] );
		if( static_cast<float>( FVector::DistSquared( Nearest, point ) ) < FMath::Square( PerimeterTolerance ) )
		{
			return true;
		}
	}
	return false;
}

bool AKRBuildableBlueprintDesigner::IsTransformOnPerimeterOfDesigner( const FTransform& transform ) const
{
	TArray<FVector, TInlineAllocator<4>> Corners = GetOutlineCorners( GetActorLocation(), GetActorForwardVector() );
	for( FVector& Corner : Corners )
	{
		// Corners and location are both flattened to height zero, so a place above or below the
		// outline counts as well.
		Corner.Z = 0.0;
	}
	const FVector Location = transform.GetLocation();
	// Away from the outline, a place must be inside the volume and less than 1 above its floor.
	// Slightly below the floor passes too, within the margin of IsLocationInsideDesigner.
	return IsNearDesignerOutline( Corners, FVector( Location.X, Location.Y, 0.0 ) )
		|| ( IsLocationInsideDesigner( Location ) && ( ( Location - GetOffsetTransform().GetLocation() ) | GetActorUpVector() ) < PerimeterTolerance );
}

bool AKRBuildableBlueprintDesigner::IsLocationOnPerimeterOfDesigner( const FVector& location ) const
{
	const FVector Origin = GetOffsetTransform().GetLocation();
	return IsNearDesignerOutline( GetOutlineCorners( Origin, FVector::ForwardVector ), location )
		|| ( ( location - Origin ) | GetActorUpVector() ) < UE_KINDA_SMALL_NUMBER;
}

static FKRClearanceData MakeClearanceBox( EClearanceType type, const FVector& extent, const FVector& location )
{
	FKRClearanceData Data;
	Data.Type = type;
	Data.ClearanceBox = FBox( -extent, extent );
	Data.RelativeTransform = FTransform( location );
	return Data;
}

FKRClearanceData AKRBuildableBlueprintDesigner::MakeMarginClearance() const
{
	return MakeClearanceBox( EClearanceType::CT_Soft, mCollisionComponent->GetScaledBoxExtent() + FVector( PlatformMargin, PlatformMargin, 0.0 ),
		mCollisionComponent->GetRelativeLocation() );
}

FKRClearanceData AKRBuildableBlueprintDesigner::MakeVolumeClearance() const
{
	const FVector Extent = GetBlueprintDesignerSize() * 0.5;
	return MakeClearanceBox( EClearanceType::CT_BlockEverything, Extent, FVector( 0.0, 0.0, Extent.Z + GetFloorHeight() ) );
}

// Encloses the design volume with thin blocking slabs on six sides rather than one solid box,
// which would also cover the space for the buildings inside.
void AKRBuildableBlueprintDesigner::GenerateIntersectionBoxes()
{
	AddClearanceData( MakeMarginClearance() );

	const FVector Extent = GetBlueprintDesignerSize() * 0.5;
	const FVector Centre( 0.0, 0.0, Extent.Z + GetFloorHeight() );
	// Starts from the full half extent and makes it thin along the given axis only. With a half
	// extent of 1600 along X, the centre of the side slab lies at 1600 + 10 + 10 = 1620, so the
	// slab fills 1610 to 1630.
	const auto AddSlab = [ & ]( int32 axis, double offset )
	{
		FVector SlabExtent = Extent;
		SlabExtent[ axis ] = SlabHalfThickness;
		FVector Location = Centre;
		Location[ axis ] += offset;
		AddClearanceData( MakeClearanceBox( EClearanceType::CT_BlockEverything, SlabExtent, Location ) );
	};
	for( const double Side : { 1.0, -1.0 } )
	{
		AddSlab( 0, Side * ( Extent.X + SlabGap + SlabHalfThickness ) );
		AddSlab( 1, Side * ( Extent.Y + SlabGap + SlabHalfThickness ) );
	}
	AddSlab( 2, Extent.Z + SlabHalfThickness );
	AddSlab( 2, -( Extent.Z + FloorSlabGap + SlabHalfThickness ) );
}

// --- The contents ---

void AKRBuildableBlueprintDesigner::OnBuildableConstructedInsideDesigner( AKRBuildable* buildable )
{
	// A building that is reported twice is listed once, or its cost would count twice.
	mBuildables.AddUnique( buildable );
	ScheduleBuildingsChanged();
}

void AKRBuildableBlueprintDesigner::OnBuildableChangedInsideDesigner( AKRBuildable* buildable )
{
	if( mBuildables.Contains( buildable ) )
	{
		ScheduleBuildingsChanged();
	}
}

void AKRBuildableBlueprintDesigner::OnBuildableDismantledInsideDesigner( AKRBuildable* buildable )
{
	// While everything is being dismantled, the list stays as it is, so a loop over it would not
	// be disturbed by each removal. A building that was not listed changes nothing.
	if( !mIsDismantlingAll && mBuildables.Remove( buildable ) > 0 )
	{
		ScheduleBuildingsChanged();
	}
}

// Gathers the changes of one frame into one recalculation on the next tick: if twenty buildings
// are placed at once, the first starts the timer and the flag turns away the other nineteen calls.
void AKRBuildableBlueprintDesigner::ScheduleBuildingsChanged()
{
	if( !mHasScheduledBuildingsChanged && GetWorld() )
	{
		mHasScheduledBuildingsChanged = true;
		GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableBlueprintDesigner::OnBuildingsChanged );
	}
}

void AKRBuildableBlueprintDesigner::OnBuildingsChanged()
{
	// The flag is cleared first, so a change made by a listener of the cost event is scheduled
	// again and not lost.
	mHasScheduledBuildingsChanged = false;
	RecalculateBlueprintCost();
}

void AKRBuildableBlueprintDesigner::RecalculateBlueprintCost()
{
	if( HasAuthority() )
	{
		// Wakes the dormant actor, so that the new cost is sent to the clients.
		FlushNetDormancy();
		mCurrentCost.Reset();
		CalculateBlueprintCost( mCurrentCost );
		OnBlueprintCostChanged.Broadcast( mCurrentCost );
	}
}

void AKRBuildableBlueprintDesigner::CalculateBlueprintCost( TArray<FItemAmount>& out_cost ) const
{
	if( const AKRBlueprintSubsystem* const Blueprints = HasAuthority() ? AKRBlueprintSubsystem::Get( GetWorld() ) : nullptr )
	{
		TArray<FItemAmount> Cost;
		// Dismantled buildings can still be listed, so they are filtered out of the cost.
		Blueprints->CalculateBlueprintCost( mBuildables.FilterByPredicate( &IsStandingInside ), Cost );
		out_cost.Append( Cost );
	}
}

void AKRBuildableBlueprintDesigner::GatherBuildables( TArray<AKRBuildable*>& out_buildables ) const
{
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByChannel(
		Overlaps, GetActorLocation(), GetActorQuat(), ECC_Pawn, FCollisionShape::MakeBox( mCollisionComponent->GetScaledBoxExtent() ) );
	FInstanceHandle Instance;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		// For an instanced mesh, the overlap has to be resolved to its instance, whose owner is
		// the building; otherwise the actor that was hit counts.
		AActor* const Actor = AAbstractInstanceManager::ResolveOverlap( Overlap, Instance ) ? Instance.GetOwner() : Overlap.GetActor();
		AKRBuildable* const Buildable = Cast<AKRBuildable>( Actor );
		// Designers are left out, as the query can hit this one too. A building with several
		// components can be hit several times but is added once.
		if( Buildable && !Buildable->IsA<AKRBuildableBlueprintDesigner>() )
		{
			out_buildables.AddUnique( Buildable );
		}
	}
}

// --- The storage ---

void AKRBuildableBlueprintDesigner::SetStorage( AKRBuildableStorage* storage )
{
	mStorage = storage;
	OnRep_Storage();
}

void AKRBuildableBlueprintDesigner::OnRep_Storage()
{
	if( mStorage )
	{
		mStorage->SetParentBuildableActor( this );
	}
}

UKRInventoryComponent* AKRBuildableBlueprintDesigner::GetInteractingPlayerInventory() const
{
	return mInteractingPlayers.IsEmpty() || !IsValid( mInteractingPlayers[ 0 ] ) ? nullptr : mInteractingPlayers[ 0 ]->GetInventory();
}

void AKRBuildableBlueprintDesigner::RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	Super::RegisterInteractingPlayer_Implementation( player );
	if( mStorage )
	{
		// A client learns what a storage holds only while it is used, and needs that to know what he can afford.
		IKRUseableInterface::Execute_RegisterInteractingPlayer( mStorage, player );
	}
	RecalculateBlueprintCost();
}

void AKRBuildableBlueprintDesigner::UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	Super::UnregisterInteractingPlayer_Implementation( player );
	if( mStorage )
	{
		IKRUseableInterface::Execute_UnregisterInteractingPlayer( mStorage, player );
	}
}

// --- Dismantling ---

bool AKRBuildableBlueprintDesigner::IsStandingInside( const AKRBuildable* buildable ) { return IsValid( buildable ) && !buildable->GetIsDismantled(); }

// The listed buildings must be gone or dismantled before the designer may go; only then is the
// base class asked.
bool AKRBuildableBlueprintDesigner::CanDismantle_Implementation() const
{
	return !mBuildables.ContainsByPredicate( &IsStandingInside ) && Super::CanDismantle_Implementation();
}

// Objects only to buildings that would be left behind. If three stand inside and all three are
// selected with the designer, nothing is added; with only two of them selected, the disqualifier
// appears once.
void AKRBuildableBlueprintDesigner::GetDismantleDisqualifiers_Implementation(
	TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const
{
	const auto IsLeftBehind = [ &allSelectedActors ]( AKRBuildable* buildable )
	{ return IsStandingInside( buildable ) && !allSelectedActors.Contains( buildable ); };
	if( mBuildables.ContainsByPredicate( IsLeftBehind ) )
	{
		out_dismantleDisqualifiers.AddUnique( UKRDDBuildablesInsideBlueprintDesigner::StaticClass() );
	}
}

void AKRBuildableBlueprintDesigner::GetDismantleDependencies_Implementation( TArray<AActor*>& out_dismantleDependencies ) const
{
	Super::GetDismantleDependencies_Implementation( out_dismantleDependencies );
	for( AKRBuildable* const Buildable : mBuildables )
	{
		// The list may still hold buildings that are already dismantled, and those must not be
		// named again.
		if( IsStandingInside( Buildable ) )
		{
			out_dismantleDependencies.Add( Buildable );
		}
	}
}

void AKRBuildableBlueprintDesigner::GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const
{
	Super::GetChildDismantleActors_Implementation( out_childDismantleActors );
	// The storage goes together with the designer.
	if( mStorage )
	{
		out_childDismantleActors.Add( mStorage );
	}
}
