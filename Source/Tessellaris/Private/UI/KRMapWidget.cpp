/*
 * Keeps mMapActors in step with the representation manager and announces changes through the
 * OnObject events. Construction binds to the manager once it is ready and reconciles the list,
 * because mMapActors is kept when the map closes. Later additions, removals and updates arrive by
 * delegate until destruction removes the bindings.
 */
#include "UI/KRMapWidget.h"

#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRWhenReady.h"
#include "Map/KRMapManager.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapWidget )

void UKRMapWidget::NativeConstruct()
{
	UpdateFogOfWarTexture();
	Super::NativeConstruct();
	// Comes after the Blueprint Construct event, so that event has run before the first
	// OnObjectAddedToMap.
	SetupRepresentationManager();
}

void UKRMapWidget::NativeDestruct()
{
	// The lambdas passed to UKRWhenReady::Call capture a raw this, so none may run once the widget
	// is gone.
	UKRWhenReady::Forget( this );
	RemoveBindings();
	Super::NativeDestruct();
}

void UKRMapWidget::UpdateFogOfWarTexture()
{
	UKRWhenReady::Call( this, [ this ]( AKRMapManager& map ) { mFogOfWarTexture = map.GetFogOfWarTexture(); } );
}

void UKRMapWidget::SetupRepresentationManager()
{
	UKRWhenReady::Call( this, [ this ]( AKRActorRepresentationManager& manager ) { BindActorRepresentationManager( &manager ); } );
}

void UKRMapWidget::BindActorRepresentationManager( AKRActorRepresentationManager* manager )
{
	// Has to happen while mActorRepresentationManager still points to the former manager.
	RemoveBindings();
	if( !manager )
	{
		return;
	}
	mActorRepresentationManager = manager;
	manager->mOnActorRepresentationAdded.AddUniqueDynamic( this, &UKRMapWidget::OnActorRepresentationAdded );
	manager->mOnActorRepresentationRemoved.AddUniqueDynamic( this, &UKRMapWidget::OnActorRepresentationRemoved );
	manager->mOnActorRepresentationUpdated.AddUniqueDynamic( this, &UKRMapWidget::OnActorRepresentationUpdated );

	TArray<UKRActorRepresentation*> Representations;
	manager->GetAllActorRepresentations( Representations );
	// While the map was closed, representations may have gone, or ceased to belong on it.
	for( UKRActorRepresentation* const Listed : TArray<TObjectPtr<UKRActorRepresentation>>( mMapActors ) )
	{
		// The loop runs over a copy because OnActorRepresentationRemoved changes mMapActors. With
		// A and B listed, and B and C reported and to be shown, A is removed here, and B and C are
		// added below.
		if( Listed && !( Representations.Contains( Listed ) && Listed->GetShouldShowOnMap() ) )
		{
			OnActorRepresentationRemoved( Listed );
		}
	}
	for( UKRActorRepresentation* const Representation : Representations )
	{
		if( Representation && Representation->GetShouldShowOnMap() )
		{
			// Runs for listed representations too: AddUnique keeps a single copy, but
			// OnObjectAddedToMap fires again, so its handler must cope with repeats.
			AddMapObject( Representation, false );
		}
	}
}

void UKRMapWidget::RemoveBindings()
{
	if( mActorRepresentationManager )
	{
		mActorRepresentationManager->mOnActorRepresentationAdded.RemoveDynamic( this, &UKRMapWidget::OnActorRepresentationAdded );
		mActorRepresentationManager->mOnActorRepresentationRemoved.RemoveDynamic( this, &UKRMapWidget::OnActorRepresentationRemoved );
		mActorRepresentationManager->mOnActorRepresentationUpdated.RemoveDynamic( this, &UKRMapWidget::OnActorRepresentationUpdated );
	}
}

void UKRMapWidget::AddMapObject( UKRActorRepresentation* actorRepresentation, bool addedAfterMapOpened )
{
	if( actorRepresentation )
	{
		mMapActors.AddUnique( actorRepresentation );
		OnObjectAddedToMap( actorRepresentation, addedAfterMapOpened );
	}
}

void UKRMapWidget::OnActorRepresentationAdded( UKRActorRepresentation* actorRepresentation ) { AddMapObject( actorRepresentation, true ); }

void UKRMapWidget::OnActorRepresentationRemoved( UKRActorRepresentation* actorRepresentation )
{
	if( actorRepresentation )
	{
		mMapActors.Remove( actorRepresentation );
		OnObjectRemovedFromMap( actorRepresentation );
	}
}

void UKRMapWidget::OnActorRepresentationUpdated( UKRActorRepresentation* actorRepresentation )
{
	if( !actorRepresentation )
	{
		return;
	}
	const bool BelongsOnMap = actorRepresentation->GetShouldShowOnMap();
	if( BelongsOnMap == mMapActors.Contains( actorRepresentation ) )
	{
		OnObjectUpdatedOnMap( actorRepresentation );
	}
	else if( BelongsOnMap )
	{
		// It came to belong on the map while the map was open, so it counts as a late addition.
		AddMapObject( actorRepresentation, true );
	}
	else
	{
		// The manager may still have it, and a later update can bring it back.
		OnActorRepresentationRemoved( actorRepresentation );
	}
}
