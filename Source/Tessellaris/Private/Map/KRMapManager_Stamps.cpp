/*
 * Draws stamp markers as instances of a shared mesh, with one component per icon in
 * mMapMarkerComponents that is created for the first stamp and destroyed with the last. A stamp
 * carries no marker ID, so stamps and markers are matched by location, both for removing and
 * highlighting and for finding the marker under a trace. Instance numbers change on removal and
 * are therefore looked up anew; the hovered stamp's number is kept, and is cleared before its
 * component loses a stamp. Visibility is a single value for all components, which fades out over
 * several ticks but comes back at once.
 */
#include "Map/KRMapManager.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Map/KRMapCompassSettings.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Representation/KRMapMarkerRepresentation.h"
#include "TimerManager.h"

/** The channel of the traces that place and find markers. */
static constexpr ECollisionChannel StampTraceChannel = ECC_GameTraceChannel6;

/** What the material reads for each stamp. */
namespace EStampData
{
	enum Type : int32
	{
		Hovered,
		Highlighted,
		Red,
		Green,
		Blue,
		// The values above are positions in a stamp's custom data, so they must agree with the
		// material. Num stays last, as it gives the number of floats, here 5.
		Num,
	};
}

static bool HasStamp( const FMapMarker& marker ) { return marker.MapMarkerType == ERepresentationType::RT_Stamp && marker.IconID != INDEX_NONE; }

static FVector GetStampLocation( const FMapMarker& marker )
{
	// Placing and finding a stamp both use this, and the match fails if they differ in height.
	return marker.Location + FVector( 0.0, 0.0, GetDefault<UKRMapCompassSettings>()->mMapMarkerObjectHeightOffset );
}

/** Returns the component of the stamp that was hit, or null. */
static UHierarchicalInstancedStaticMeshComponent* GetHitStamps( const FHitResult& hit )
{
	UHierarchicalInstancedStaticMeshComponent* const Component = Cast<UHierarchicalInstancedStaticMeshComponent>( hit.GetComponent() );
	const UStaticMesh* const StampMesh = Component ? GetDefault<UKRMapCompassSettings>()->GetMapMarkerMesh() : nullptr;
	// The mesh is compared so that other instanced meshes in the world are not taken for stamps.
	return StampMesh && Component->GetStaticMesh() == StampMesh ? Component : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The stamps of the markers

UHierarchicalInstancedStaticMeshComponent* AKRMapManager::CreateStampComponent( int32 iconID )
{
	const UKRMapCompassSettings* const Settings = GetDefault<UKRMapCompassSettings>();
	UHierarchicalInstancedStaticMeshComponent* const Component = NewObject<UHierarchicalInstancedStaticMeshComponent>( this );
	Component->SetMobility( EComponentMobility::Static );
	Component->SetupAttachment( RootComponent );
	Component->SetCastShadow( false );
	Component->SetStaticMesh( Settings->GetMapMarkerMesh() );
	Component->SetCollisionEnabled( ECollisionEnabled::QueryOnly );
	Component->SetCollisionResponseToAllChannels( ECR_Ignore );
	// Stamps block just this channel, so its traces find them while other channels pass through.
	Component->SetCollisionResponseToChannel( StampTraceChannel, ECR_Block );
	Component->SetNumCustomDataFloats( EStampData::Num );
	// A component created during a fade starts with the present visibility, like the others.
	Component->SetCustomPrimitiveDataFloat( 0, mMarkerComponentVisibility );
	if( UMaterialInterface* const Material = Settings->GetMapMarkerDefaultMaterial() )
	{
		const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( GetWorld() );
		UTexture* const Icon = Icons ? Cast<UTexture>( Icons->GetIconTextureFromIconID( iconID ) ) : nullptr;
		Component->CreateDynamicMaterialInstance( 0, Material )->SetTextureParameterValue( TEXT( "TX_IconTexture" ), Icon );
	}
	Component->RegisterComponent();
	return Component;
}

void AKRMapManager::SpawnMapMarkerObjectOfType( const FMapMarker& mapMarker )
{
	if( !HasStamp( mapMarker ) )
	{
		return;
	}
	// A reference into the map, so that the new component is stored by the assignment below.
	TObjectPtr<UHierarchicalInstancedStaticMeshComponent>& Component = mMapMarkerComponents.FindOrAdd( mapMarker.IconID );
	if( !Component )
	{
		Component = CreateStampComponent( mapMarker.IconID );
	}
	const int32 Instance = Component->AddInstance( FTransform( GetStampLocation( mapMarker ) ) );

	FLinearColor Color = FLinearColor::Black;
	bool IsByLocalPlayer = false;
	const UKRMapMarkerRepresentation* const Representation = FindMapMarkerRepresentation( mapMarker );
	// A new instance starts unlit, so a highlight that outlived the old stamp is applied again
	// here.
	if( Representation && Representation->IsHighlighted( Color, IsByLocalPlayer ) )
	{
		HighlightMapMarkerInstance( Component, Instance, true, Color );
	}
}

int32 AKRMapManager::FindStampInstance( const FMapMarker& mapMarker, int32 firstInstance ) const
{
	const UHierarchicalInstancedStaticMeshComponent* const Component = mMapMarkerComponents.FindRef( mapMarker.IconID );
	// Callers pass the number after the last match to go on searching. For a marker without a
	// stamp or an icon without a component the loop does not run.
	for( int32 Instance = firstInstance; HasStamp( mapMarker ) && Component && Instance < Component->GetInstanceCount(); ++Instance )
	{
		FTransform Transform;
		Component->GetInstanceTransform( Instance, Transform, true );
		if( Transform.GetLocation().Equals( GetStampLocation( mapMarker ) ) )
		{
			return Instance;
		}
	}
	return INDEX_NONE;
}

void AKRMapManager::RemoveMapMarkerObjectOfType( const FMapMarker& mapMarker )
{
	const int32 Instance = FindStampInstance( mapMarker );
	UE_CLOG( HasStamp( mapMarker ) && Instance == INDEX_NONE, LogGame, Warning, TEXT( "Can't remove map marker object with ID: %d, Name: %s, Location: %s " ),
		mapMarker.MarkerID, *mapMarker.Name, *mapMarker.Location.ToString() );
	if( Instance == INDEX_NONE )
	{
		return;
	}
	UHierarchicalInstancedStaticMeshComponent* const Component = mMapMarkerComponents[ mapMarker.IconID ];
	if( Component == mHoveredMarkerComponent )
	{
		// The removal gives other stamps new numbers.
		ClearHoveredMapMarker();
	}
	Component->RemoveInstance( Instance );
	// An empty component is destroyed, and its entry removed so that the next stamp with this icon
	// creates a new one.
	if( Component->GetInstanceCount() == 0 )
	{
		Component->DestroyComponent();
		mMapMarkerComponents.Remove( mapMarker.IconID );
	}
}

void AKRMapManager::HighlightMapMarkerObject( const FMapMarker& mapMarker, bool highlighted, const FLinearColor& color )
{
	// Stamps that look alike may stand in the same place. The removal of one must not leave the wrong one highlighted.
	for( int32 Instance = FindStampInstance( mapMarker ); Instance != INDEX_NONE; Instance = FindStampInstance( mapMarker, Instance + 1 ) )
	{
		// With matches at 2 and 5, the searches after the first start at 3 and 6, and the last one
		// ends the loop.
		HighlightMapMarkerInstance( mMapMarkerComponents[ mapMarker.IconID ], Instance, highlighted, color );
	}
}

void AKRMapManager::HighlightMapMarkerInstance(
	UHierarchicalInstancedStaticMeshComponent* component, int32 instance, bool highlighted, const FLinearColor& color )
{
	component->SetCustomDataValue( instance, EStampData::Highlighted, highlighted ? 1.f : 0.f );
	component->SetCustomDataValue( instance, EStampData::Red, color.R );
	component->SetCustomDataValue( instance, EStampData::Green, color.G );
	// Only the last value marks the render state as changed, so the four are sent together.
	component->SetCustomDataValue( instance, EStampData::Blue, color.B, true );
}

bool AKRMapManager::FindMapMarkerFromHitResult( const FHitResult& hit, FMapMarker& out_mapMarker ) const
{
	FTransform Transform;
	const UHierarchicalInstancedStaticMeshComponent* const Component = GetHitStamps( hit );
	// hit.Item is the number of the instance. The call fails when the component has no such
	// instance.
	if( !Component || !Component->GetInstanceTransform( hit.Item, Transform, true ) )
	{
		return false;
	}
	const auto IsOfStamp = [ &Transform ]( const FMapMarker& marker )
	{ return marker.IsValid() && HasStamp( marker ) && GetStampLocation( marker ).Equals( Transform.GetLocation() ); };
	const FMapMarker* const Marker = mMapMarkers.FindByPredicate( IsOfStamp );
	if( Marker )
	{
		out_mapMarker = *Marker;
	}
	return Marker != nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Hovering

void AKRMapManager::UpdateHoveredMapMarker( const FHitResult& hit )
{
	UHierarchicalInstancedStaticMeshComponent* const Component = hit.bBlockingHit && !hit.bStartPenetrating ? GetHitStamps( hit ) : nullptr;
	if( Component && Component == mHoveredMarkerComponent )
	{
		return;
	}
	// The old stamp is reset before the new one is stored, so at most one stamp shows as hovered.
	ClearHoveredMapMarker();
	if( Component )
	{
		mHoveredMarkerComponent = Component;
		mHoveredMarkerInstance = hit.Item;
		SetMapMarkerHovered( Component, hit.Item, true );
	}
}

void AKRMapManager::ClearHoveredMapMarker()
{
	if( mHoveredMarkerComponent )
	{
		SetMapMarkerHovered( mHoveredMarkerComponent, mHoveredMarkerInstance, false );
		mHoveredMarkerComponent = nullptr;
		mHoveredMarkerInstance = INDEX_NONE;
	}
}

void AKRMapManager::SetMapMarkerHovered( UHierarchicalInstancedStaticMeshComponent* component, int32 instance, bool hovered )
{
	component->SetCustomDataValue( instance, EStampData::Hovered, hovered ? 1.f : 0.f, true );
	component->BuildTreeIfOutdated( true, false );
}

// ---------------------------------------------------------------------------------------------------------------------
// Visibility

void AKRMapManager::SetMapMarkerComponentsVisible( bool isVisible )
{
	// Only the target is set here, and the work starts on the next tick. Showing the stamps again
	// during a fade just changes the target.
	mTargetMarkerComponentVisibility = isVisible ? 1.f : 0.f;
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRMapManager::UpdateMarkerComponentVisiblity );
}

void AKRMapManager::UpdateMarkerComponentVisiblity()
{
	if( mMarkerComponentVisibility == mTargetMarkerComponentVisibility )
	{
		return;
	}
	const float FadeOutDuration = GetDefault<UKRMapCompassSettings>()->mMapMarkerFadeOutDuration;
	const bool IsFading = mTargetMarkerComponentVisibility < mMarkerComponentVisibility && FadeOutDuration > 0.f;
	// With a duration of 0.5 s and a tick of 0.1 s, this takes 0.2 off, from 1 to 0.8. The clamp
	// makes the fade end at exactly 0, which the comparison with the target needs. The maximum
	// avoids a division by zero, since this is computed even when nothing fades.
	const float Faded = FMath::Clamp( mMarkerComponentVisibility - GetWorld()->GetDeltaSeconds() / FMath::Max( FadeOutDuration, UE_SMALL_NUMBER ), 0.f, 1.f );
	SetMarkerComponentVisiblity( IsFading ? Faded : mTargetMarkerComponentVisibility );
	if( mMarkerComponentVisibility != mTargetMarkerComponentVisibility )
	{
		GetWorldTimerManager().SetTimerForNextTick( this, &AKRMapManager::UpdateMarkerComponentVisiblity );
	}
}

void AKRMapManager::SetMarkerComponentVisiblity( float visibility )
{
	mMarkerComponentVisibility = visibility;
	for( const auto& [ IconID, Component ] : mMapMarkerComponents )
	{
		Component->SetCustomPrimitiveDataFloat( 0, visibility );
	}
}
