#pragma once

#include "Blueprint/UserWidget.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRMapObjectWidget.generated.h"

class AKRMinimapCaptureActor;
class AKRPlayerState;
class UKRActorRepresentation;
class UKRMapWidget;

/** Shows one representation on the map. Whoever creates it sets the first three properties before it is constructed. */
UCLASS()
class TESSELLARIS_API UKRMapObjectWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	/** Moves the widget after its representation, unless the representation is static. */
	void NativeTick( const FGeometry& geometry, float deltaTime ) override;

	// --- Highlights ---

	UFUNCTION( BlueprintPure, Category = "Map" )
	bool CanBeHighlighted() const;
	UFUNCTION( BlueprintCallable, Category = "Map" )
	void SetHighlighted( bool highlighted );
	/** Returns the colour of the highlight. Without a representation, returns black and writes neither output. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	FLinearColor IsHighlighted( bool& out_IsHighlighted, bool& out_HighlightedByLocalPlayer ) const;

	// --- Events of the managers ---

	UFUNCTION()
	void OnActorRepresentationFiltered( ERepresentationType representationType, bool visible );
	UFUNCTION()
	void OnMarkerHighlightUpdated( UKRActorRepresentation* actorRepresentation, bool highlighted, AKRPlayerState* playerState );

	// --- Events for content ---

	/** Both components go from 0 to 1. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void OnObjectMoved( FVector2D normalizedLocation );
	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void OnActorRepresentationUpdated();
	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void OnObjectFiltered( bool visible );
	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void OnHighlightedUpdated( bool highlighted, bool IsHighlightedByLocalPlayer, FLinearColor color );
	/** Called at the construction of a widget that was added while the map was open. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Map" )
	void WhenAddedConstruct( bool markerCreatedByOwningPlayer );

	UPROPERTY( BlueprintReadWrite, Category = "Map", meta = ( ExposeOnSpawn ) )
	TObjectPtr<UKRActorRepresentation> mActorRepresentation;

	UPROPERTY( BlueprintReadWrite, Category = "Map", meta = ( ExposeOnSpawn ) )
	TObjectPtr<UKRMapWidget> mMapWidget;

	/** Whether the map was already open when the representation was added. */
	UPROPERTY( BlueprintReadWrite, Category = "Map", meta = ( ExposeOnSpawn ) )
	bool mAddedAfterMapOpened = false;

	/** Whether the player's filter of the map lets the representation's type pass. */
	UPROPERTY( BlueprintReadOnly, Category = "Map" )
	bool mFilteredVisibility = false;

private:
	/** Waits until the widget's parent has a size. */
	void InitMapObject();
	/** Places the widget, and centres the map on it if it shows the local player. */
	void InitMapObjectPostion();
	FVector2D GetNormalizedLocation() const;

	bool mIsStatic = false;

	/** Defines the square of the world that the map shows. */
	UPROPERTY( Transient )
	TObjectPtr<AKRMinimapCaptureActor> mMinimapCaptureActor;
};
