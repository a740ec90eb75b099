/*
 * Gathers what holograms need in common: angles, combined clearance boxes, hit and overlap
 * queries, mesh setup, visual aids and cost sums. The queries first resolve an instanced mesh to
 * the owner of the instance, so callers deal with the building and not with the manager that draws
 * it. Markers and clearance boxes are both built by CreateVisualAid, and markers are then passed
 * to DrawOnTop. Meshes are set up in full before they are registered.
 */
#include "Hologram/HologramHelpers.h"

#include "AbstractInstanceInterface.h"
#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRConnectionComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRFactorySettings.h"
#include "HAL/IConsoleManager.h"
#include "Hologram/KRBuildableHologram.h"
#include "Inventory/ItemAmount.h"
#include "KRConstants.h"
#include "Materials/MaterialInstance.h"
#include "Rendering/KROutlineColor.h"
#include "Settings/KRGameUserSettings.h"

static TAutoConsoleVariable<int32> CVarHologramDebug( TEXT( "KRHologram.Debug" ), 0, TEXT( "Enable / Disable hologram debug information\n" ) );

const FName FHologramHelpers::HologramIgnoreTag( TEXT( "HologramIgnore" ) );

namespace
{
	// These tags keep material overrides, build effects and outlines off the visual aids.
	constexpr const TCHAR* AidCustomMaterialTag = TEXT( "CustomMaterial" );
	constexpr const TCHAR* AidBuildEffectIgnoreTag = TEXT( "BuildEffectIgnore" );
	constexpr const TCHAR* AidOutlineIgnoreTag = TEXT( "OutlineIgnore" );

	/** How far in front of a connection its arrow lies, and how far in front of an attachment point its marker. */
	constexpr double ConnectionArrowDistance = 150.0;
	constexpr double AttachmentMarkerDistance = 50.0;

	// Gives the material to slot 0 only. Without collision, the aid cannot get in the way of the
	// traces that place the hologram.
	UStaticMeshComponent* CreateVisualAid(
		USceneComponent& parent, UStaticMesh* mesh, UMaterialInterface* material, const FTransform& relativeTransform, const TArray<FName>& tags )
	{
		UStaticMeshComponent* const Aid = NewObject<UStaticMeshComponent>( &parent );
		Aid->SetupAttachment( &parent );
		Aid->SetStaticMesh( mesh );
		Aid->SetMaterial( 0, material );
		Aid->SetRelativeTransform( relativeTransform );
		Aid->SetCollisionEnabled( ECollisionEnabled::NoCollision );
		Aid->SetCollisionResponseToAllChannels( ECR_Ignore );
		Aid->ComponentTags = tags;
		Aid->RegisterComponent();
		return Aid;
	}

	// An entry marked ExcludeForSnapping is left out only when the caller asks for that; an
	// invalid one is always left out.
	void AddClearanceToBox( FBox& box, const FKRClearanceData& data, bool skipExcludedForSnapping )
	{
		if( data.IsValid() && !( skipExcludedForSnapping && data.ExcludeForSnapping ) )
		{
			box += data.GetTransformedClearanceBox();
		}
	}
}

bool FHologramHelpers::IsDebugEnabled() { return CVarHologramDebug.GetValueOnGameThread() != 0; }

// Both vectors must have unit length, since their dot product is taken as the cosine. The clamp
// catches a product that rounding has pushed slightly past 1. The result runs from 0 to 180
// degrees and has no sign.
float FHologramHelpers::GetAngleBetween( const FVector& a, const FVector& b )
{
	return static_cast<float>( FMath::RadiansToDegrees( FMath::Acos( FMath::Clamp( a | b, -1.0, 1.0 ) ) ) );
}

// Measures how far the way from a to b, seen from above, is off a right-angled step from
// direction: 135 degrees gives 45, and 90 gives 0.
float FHologramHelpers::FindRightAngleBetweenLocations( const FVector& a, const FVector& b, const FVector& direction )
{
	return FMath::Fmod( GetAngleBetween( ( b - a ).GetSafeNormal2D(), direction.GetSafeNormal() ), 90.f );
}

// Expects a unit vector. Positive towards +Y: (0, 1, 0) gives 90 and (0, -1, 0) gives -90.
// Straight back has a Y of 0 and so gives -180, not 180.
float FHologramHelpers::GetSignedAngleFromWorldForward( const FVector& direction )
{
	const float Angle = GetAngleBetween( direction, FVector::ForwardVector );
	return direction.Y > 0.0 ? Angle : -Angle;
}

// --- Clearance ---

bool FHologramHelpers::WantsClearanceShown()
{
	static const FString OptionName( TEXT( "KR.DisplayHologramClearance" ) );
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	return Settings && Settings->GetBoolOptionValue( OptionName );
}

TArray<FKRClearanceData> FHologramHelpers::GetClearanceDataOf( const UObject* object )
{
	TArray<FKRClearanceData> Data;
	// Asks the class instead of casting, because a blueprint can implement the interface without
	// any C++ base that a cast would find.
	if( object && object->GetClass()->ImplementsInterface( UKRClearanceInterface::StaticClass() ) )
	{
		IKRClearanceInterface::Execute_GetClearanceData( object, Data );
	}
	return Data;
}

// If no entry counts, the box comes back invalid, so check IsValid before using its corners, as
// GetSearchBounds does.
FBox FHologramHelpers::CreateBoxFromCombinedClearanceData( const TArray<FKRClearanceData>& data, bool skipExcludedForSnapping )
{
	FBox Box( ForceInit );
	for( const FKRClearanceData& Entry : data )
	{
		AddClearanceToBox( Box, Entry, skipExcludedForSnapping );
	}
	return Box;
}

FBox FHologramHelpers::CreateBoxFromCombinedClearanceData( const TArray<const FKRClearanceData*>& data, bool skipExcludedForSnapping )
{
	FBox Box( ForceInit );
	for( const FKRClearanceData* const Entry : data )
	{
		AddClearanceToBox( Box, *Entry, skipExcludedForSnapping );
	}
	return Box;
}

// Scales the corners about the origin, not about the centre of the box, and never returns less
// than minExtent to each side. On one axis, a clearance from -100 to 300 with scale 2 and
// minExtent 400 becomes -200 to 600, and the bounds run from -400 to 600.
FBox FHologramHelpers::GetSearchBounds( const FBox& clearance, double scale, double minExtent )
{
	FBox Bounds( FVector( -minExtent ), FVector( minExtent ) );
	if( clearance.IsValid )
	{
		Bounds += FBox( clearance.Min * scale, clearance.Max * scale );
	}
	return Bounds;
}

// --- Queries ---

AActor* FHologramHelpers::GetHitActor( const FHitResult& hit )
{
	FInstanceHandle Instance;
	// For an instance, the actor in the hit is not the building, so the owner stored in the handle
	// is returned instead. The result can be null.
	return AAbstractInstanceManager::ResolveHit( hit, Instance ) ? Instance.GetOwner() : hit.GetActor();
}

FFoundationSideNormal FHologramHelpers::FindHitSide( const AActor& actor, const FHitResult& hit )
{
	// The inverse transform also divides by the actor's scale, so the normal has to be brought
	// back to unit length.
	const FVector LocalNormal = actor.GetActorTransform().InverseTransformVector( hit.Normal ).GetSafeNormal();
	return GetClosestFoundationSideForDirection( LocalNormal, FFoundationSideSelectionFlags::NoEdges );
}

// The extent is half the size of the box on each axis.
TArray<AActor*> FHologramHelpers::FindOverlappingActors(
	const UWorld& world, FName profile, const FVector& centre, const FQuat& rotation, const FVector& extent, const TArray<AActor*>& ignoredActors )
{
	TArray<FOverlapResult> Overlaps;
	world.OverlapMultiByProfile( Overlaps, centre, rotation, profile, FCollisionShape::MakeBox( extent ) );

	TArray<AActor*> Actors;
	FInstanceHandle Instance;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AActor* const Actor = AAbstractInstanceManager::ResolveOverlap( Overlap, Instance ) ? Instance.GetOwner() : Overlap.GetActor();
		if( IsValid( Actor ) && !ignoredActors.Contains( Actor ) )
		{
			// An actor can overlap with several components or instances but is listed once.
			Actors.AddUnique( Actor );
		}
	}
	return Actors;
}

// Null and invalid actors do not stand. A valid actor that is not a buildable always does.
bool FHologramHelpers::IsStanding( const AActor* actor )
{
	const AKRBuildable* const Building = Cast<AKRBuildable>( actor );
	return IsValid( actor ) && !( Building && ( Building->GetIsDismantled() || Building->IsDissolving() ) ); // A client only sees it dissolve.
}

// Without a snapped connection there is no gap to measure, so the answer is true.
bool FHologramHelpers::IsWithinLinkReach( const USceneComponent& ownConnection, const USceneComponent* snapped, float extraReach )
{
	return !snapped || IsWithinLinkReach( ownConnection.GetComponentLocation(), snapped->GetComponentLocation(), extraReach );
}

// The limit itself still counts: with an extraReach of 200, a gap of exactly 1200 is within reach.
bool FHologramHelpers::IsWithinLinkReach( const FVector& ownLocation, const FVector& snappedLocation, float extraReach )
{
	// The widest gap that a snap leaves is that of a lift, which keeps the clearances of both ports.
	constexpr float Reach = 1000.f;
	return FVector::Dist( ownLocation, snappedLocation ) <= Reach + extraReach;
}

FTransform FHologramHelpers::GetInstanceActorTransform( const AActor& actor )
{
	return actor.GetClass()->ImplementsInterface( UAbstractInstanceInterface::StaticClass() )
		? IAbstractInstanceInterface::Execute_GetLightweightInstanceActorTransform( &actor )
		: actor.GetActorTransform();
}

// --- Meshes ---

void FHologramHelpers::MarkAsHologramMesh( UMeshComponent& mesh )
{
	mesh.SetCollisionProfileName( KRCollisionProfile::Hologram );
	mesh.SetGenerateOverlapEvents( false ); // Nobody waits for them, and a blueprint moves thousands of meshes in every frame.
	mesh.SetCastShadow( false );
	mesh.ComponentTags.Add( AKRHologram::HOLOGRAM_MESH_TAG );
	if( UStaticMeshComponent* const StaticMesh = Cast<UStaticMeshComponent>( &mesh ) )
	{
		StaticMesh->bDisallowNanite = true;
	}
}

// Marking comes first, so the mesh is registered with its final collision, shadow and Nanite
// settings and need not be refreshed afterwards.
void FHologramHelpers::RegisterAsHologramMesh( UMeshComponent& mesh )
{
	MarkAsHologramMesh( mesh );
	mesh.RegisterComponent();
}

// Unlike MarkAsHologramMesh, this turns collision off altogether instead of using the hologram
// profile. The component belongs to the parent's owner and comes without a mesh or material, which
// the caller has to set. meshClass must be a static mesh component class.
UStaticMeshComponent* FHologramHelpers::CreateHologramMesh( USceneComponent& parent, UClass* meshClass )
{
	UStaticMeshComponent* const Mesh = NewObject<UStaticMeshComponent>( parent.GetOwner(), meshClass );
	Mesh->SetMobility( EComponentMobility::Movable );
	Mesh->SetupAttachment( &parent );
	Mesh->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Mesh->SetCastShadow( false );
	Mesh->ComponentTags.Add( AKRHologram::HOLOGRAM_MESH_TAG );
	Mesh->RegisterComponent();
	return Mesh;
}

// Writes the mesh to the custom depth buffer with its own stencil value. How it looks in the end
// depends on the post-processing that reads this value.
void FHologramHelpers::DrawOnTop( UMeshComponent& mesh )
{
	mesh.SetRenderCustomDepth( true );
	mesh.SetCustomDepthStencilValue( static_cast<int32>( EOutlineColor::OC_INPUTOUTPUT ) );
	mesh.SetCustomDepthStencilWriteMask( ERendererStencilMask::ERSM_255 );
}

UStaticMeshComponent* FHologramHelpers::CreateMarkerMesh(
	USceneComponent& parent, UStaticMesh* mesh, UMaterialInterface* material, const FTransform& relativeTransform, const TArray<FName>& tags )
{
	UStaticMeshComponent* const Marker = CreateVisualAid( parent, mesh, material, relativeTransform, tags );
	DrawOnTop( *Marker );
	return Marker;
}

// Returns null for an invalid parent or if the settings have no clearance mesh. The transform
// gives the centre of the box, so the mesh is lowered by half the height: an extent of 200 in Z
// moves it down by 200. The scale is a ratio of extents, so 400 against a mesh extent of 50 gives
// 8.
UStaticMeshComponent* FHologramHelpers::CreateBoxMeshComponent( USceneComponent* parent, const FTransform& transform, const FVector& extent )
{
	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	if( !IsValid( parent ) || !Settings.mClearanceMesh )
	{
		return nullptr;
	}

	// The mesh has its pivot at its base.
	const FTransform Relative(
		transform.GetRotation(), transform.GetTranslation() - FVector( 0.0, 0.0, extent.Z ), extent / Settings.mClearanceMesh->GetBoundingBox().GetExtent() );
	return CreateVisualAid( *parent, Settings.mClearanceMesh, Settings.mBlueprintProxyMaterial, Relative,
		{ AidCustomMaterialTag, AidBuildEffectIgnoreTag, HologramIgnoreTag, AidOutlineIgnoreTag } );
}

// Both arrows lie in front of the connection, on its X axis, but that of an input is turned round
// to face it. For an input with height 100, this gives the location (150, 0, 100) and a yaw of
// 180.
FTransform FHologramHelpers::GetConnectionArrowTransform( bool isOutput, float height )
{
	return FTransform( FRotator( 0.0, isOutput ? 0.0 : 180.0, 0.0 ), FVector( ConnectionArrowDistance, 0.0, height ) );
}

// The connection must not be null. The direction tag lets other code tell input arrows from output
// arrows.
UStaticMeshComponent* FHologramHelpers::CreateConnectionRepresentation( UKRConnectionComponent* connection, bool isOutput, float height )
{
	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	const FName DirectionTag = isOutput ? AKRBuildableHologram::mOutputConnectionMeshTag : AKRBuildableHologram::mInputConnectionMeshTag;
	return CreateMarkerMesh( *connection, Settings.mDefaultConveyorConnectionArrowMesh,
		isOutput ? Settings.mDefaultOutputConnectionMaterial : Settings.mDefaultInputConnectionMaterial, GetConnectionArrowTransform( isOutput, height ),
		{ DirectionTag, AidCustomMaterialTag, HologramIgnoreTag, AidOutlineIgnoreTag } );
}

UStaticMeshComponent* FHologramHelpers::CreateAttachmentPointRepresentation( const FKRAttachmentPoint* point, AKRBuildable* buildable )
{
	FTransform Relative = point->RelativeTransform;
	// Moves along the point's own forward direction, so the marker stands clear of the surface
	// however the point is turned.
	Relative.AddToTranslation( Relative.GetRotation().GetForwardVector() * AttachmentMarkerDistance );
	// Multiplied from the right, the roll acts in the point's own frame. It turns the marker about
	// its forward axis and leaves the direction it faces unchanged.
	Relative.SetRotation( Relative.GetRotation() * FRotator( 0.0, 0.0, 90.0 ).Quaternion() );

	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	return CreateMarkerMesh( *buildable->GetRootComponent(), Settings.mDefaultAttachmentPointConnectionMesh, Settings.mDefaultNeutralConnectionMaterial,
		Relative, { AidCustomMaterialTag, HologramIgnoreTag, AidOutlineIgnoreTag } );
}

// --- Cost ---

void FHologramHelpers::AddToCost( TArray<FItemAmount>& cost, const TArray<FItemAmount>& amounts, int64 multiplier )
{
	for( const FItemAmount& Added : amounts )
	{
		FItemAmount* const Known = cost.FindByPredicate( [ &Added ]( const FItemAmount& entry ) { return entry.ItemClass == Added.ItemClass; } );
		// Each item class keeps a single entry. A new one starts at 0, so its first amount passes
		// through the same capped sum. With 2,000,000,000 known, adding 100 times 5,000,000 would
		// give 2,500,000,000 and is held at 2,147,483,647.
		FItemAmount& Entry = Known ? *Known : cost.Emplace_GetRef( Added.ItemClass, 0 );
		// A multiplier can follow from a length that a client has sent, and an overflow would make the building free.
		Entry.Amount = static_cast<int32>( FMath::Min<int64>( Entry.Amount + Added.Amount * multiplier, MAX_int32 ) );
	}
}
