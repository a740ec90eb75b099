#pragma once

#include "Blueprint/UserWidget.h"
#include "Engine/TimerHandle.h"
#include "KRMapWidget.generated.h"

class AKRActorRepresentationManager;
class UKRActorRepresentation;
class UTexture2D;

/**
 * The map. It keeps the list of the representations that the map shows, and content makes a UKRMapObjectWidget for each of them.
 *
 * It waits for the map manager and for the representation manager, which a client receives some time after it has joined.
 */
UCLASS()
class TESSELLARIS_API UKRMapWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void NativeDestruct() override;

	/** Returns null until there is a map manager. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	UTexture2D* GetFogOfWarTexture() const { return mFogOfWarTexture; }
	const TArray<TObjectPtr<UKRActorRepresentation>>& GetMapActors() const { return mMapActors; }

	/** Follows a manager, and adds all of its representations that belong on the map. With null, follows none. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	void BindActorRepresentationManager( AKRActorRepresentationManager* manager );
	UFUNCTION( BlueprintCallable, Category = "Map" )
	void AddMapObject( UKRActorRepresentation* actorRepresentation, bool addedAfterMapOpened );

	// --- The manager's events ---

	/** Adds the representation whether it belongs on the map or not. Its next update removes it if it does not. */
	UFUNCTION()
	void OnActorRepresentationAdded( UKRActorRepresentation* actorRepresentation );
	UFUNCTION()
	void OnActorRepresentationRemoved( UKRActorRepresentation* actorRepresentation );
	UFUNCTION()
	void OnActorRepresentationUpdated( UKRActorRepresentation* actorRepresentation );

	// --- Events for content ---

	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void OnObjectAddedToMap( UKRActorRepresentation* actorRepresentation, bool addedAfterMapOpened );
	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void OnObjectRemovedFromMap( UKRActorRepresentation* actorRepresentation );
	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void OnObjectUpdatedOnMap( UKRActorRepresentation* actorRepresentation );
	/** Both components go from 0 to 1. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void OnMapCentered( FVector2D normalizedWorldLocation );

private:
	/** These two wait until the manager exists. */
	void UpdateFogOfWarTexture();
	void SetupRepresentationManager();
	void RemoveBindings();

	UPROPERTY( Transient )
	TObjectPtr<UTexture2D> mFogOfWarTexture;

	/** The representations on the map. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRActorRepresentation>> mMapActors;

	UPROPERTY( Transient )
	TObjectPtr<AKRActorRepresentationManager> mActorRepresentationManager;
};
