#pragma once

#include "Engine/HitResult.h"
#include "KRSubsystem.h"
#include "Map/KRMapMarker.h"
#include "KRMapManager.generated.h"

class AKRPlayerController;
class AKRPlayerState;
class UKRActorRepresentation;

/** Keeps the map: its fog of war and its markers. */
UCLASS()
class TESSELLARIS_API AKRMapManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRMapManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRMapManager* Get( const UObject* worldContext );

	// --- Markers ---
	// TODO(Map): saving the markers, their records and stamps, their events and log lines, and updating and removing one for all players.

	/** The limit of a marker's name and of its category name, which every player is sent. */
	static constexpr int32 MaxMarkerNameLength = 128;

	/** Adds a marker that has no ID yet, on all machines. Returns whether it was added, and the stored copy. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	bool AddNewMapMarker( const FMapMarker& mapMarker, FMapMarker& out_NewMapMarker );
	UFUNCTION( BlueprintPure, Category = "Map" )
	bool CanAddNewMapMarker() const { return FindFreeMarkerSlot() < mMaxNumMapMarkers; }
	/**
	 * Stores a marker under its ID, on this machine, and fills a gap below it with free slots. Returns false for an ID beyond the limit, a number
	 * that is not finite, or a name that is too long.
	 */
	bool AddIndexedMapMarker( const FMapMarker& mapMarker );
	/** Frees a slot, on this machine. Returns false if there is no such slot. */
	bool RemoveMapMarkerOnIndex( int32 index );
	/** Returns all slots. A free one holds a marker without an ID. */
	const TArray<FMapMarker>& GetMapMarkerSlots() const { return mMapMarkers; }

	// --- What a client is sent when it joins ---
	// TODO(Map): asking for both, serving the queues, and decompressing the fog of war.

	void RequestMapMarkerData( AKRPlayerController* playerController );
	void RequestFogOfWarData( AKRPlayerController* playerController );
	/** Takes the markers whose slots this client does not have yet. */
	void SyncMapMarkerChanges( const TArray<FMapMarker>& mapMarkers );
	/** Takes a chunk of the compressed fog of war, which has finalIndex bytes in all. */
	void SyncFogOfWarChanges( const TArray<uint8>& chunk, int32 finalIndex ) { mClientFogOfWarBuffer.Append( chunk ); }

	// --- Highlights ---

	/** These two change a player's highlight on this machine, to a record or to a marker. A null record clears it. */
	void OnSetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation );
	void OnSetHighLightMarker( AKRPlayerState* playerState, int32 markerID );
	/** These return null and -1 unless the player's highlight is of their kind. */
	UKRActorRepresentation* GetHighlightedRepresentation( AKRPlayerState* playerState ) const;
	int32 GetHighlightedMarkerID( AKRPlayerState* playerState ) const;

	/** Makes the record the player's highlight. Null clears the highlight. */
	// TODO(Map): the rules of highlights, and sending, showing and saving them. Until then, no record shows as highlighted.
	void SetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation ) {}
	/** Returns whether a player has highlighted the record, and if so in which colour and whether it was the local player. */
	bool IsActorRepresentationHighlighted( const UKRActorRepresentation* representation, FLinearColor& out_color, bool& out_byLocalPlayer ) const
	{
		return false;
	}

	// TODO(Map): the markers in the world, which these four show, hide, find and highlight. Until they exist, no hit is on a marker.
	void SetMapMarkerComponentsVisible( bool isVisible ) {}
	bool FindMapMarkerFromHitResult( const FHitResult& hit, FMapMarker& out_mapMarker ) const { return false; }
	void UpdateHoveredMapMarker( const FHitResult& hit ) { mHoverHit = hit; }
	void ClearHoveredMapMarker() { mHoverHit = FHitResult(); }
	const FHitResult& GetHoverHit() const { return mHoverHit; }

private:
	struct FHighlight
	{
		TWeakObjectPtr<UKRActorRepresentation> Representation;
		int32 MarkerID = INDEX_NONE;
	};

	/** Returns the first free slot, or the number of slots. */
	int32 FindFreeMarkerSlot() const;
	void SyncMapMarkerAdded( const FMapMarker& mapMarker );

	UPROPERTY()
	TArray<FMapMarker> mMapMarkers;

	UPROPERTY( EditDefaultsOnly, Category = "Map" )
	int32 mMaxNumMapMarkers = 250;

	TArray<TWeakObjectPtr<AKRPlayerController>> mMapMarkerRequests;
	TArray<TWeakObjectPtr<AKRPlayerController>> mFogOfWarRequests;
	TArray<uint8> mClientFogOfWarBuffer;
	TMap<TWeakObjectPtr<AKRPlayerState>, FHighlight> mHighlights;
	FHitResult mHoverHit;
};
